// How a built-in routine of the script language is written: as an ordinary C++ function.
//
//     Value opCat(CallRecord &call, std::string_view a, std::string_view b) { ... }
//     Number sine(Number angle) { ... }
//
//     constexpr Binding list[] = {
//         {"opCat", bind<opCat>},
//         {"sin", bind<sine>},
//     };
//     extern constinit const std::span<const Binding> textRoutines = list; // and a line in builtins.cpp
//
// The name is that of the routine's row in data/builtins.tsv, and the parameters are the arguments there, in
// the C++ types of stack_forms.h. Nothing else knows the table here, so that a new row doesn't build every
// function again; no program starts with a function that has other types. Before the arguments a function may
// ask for the Runtime or for its call record. Special arguments (1000 and up) are a Value (1000), or a
// uint16_t or uint32_t by their size. A counted routine has a last parameter that is a Span of what follows
// the other arguments: `Span<uint16_t> sizes`.
//
// A function that fails records the script error (CDBSETPLERR) and may answer anything: the machine then
// leaves the statement. What it makes in the heap survives until it has returned; texts and values that it
// gets stay where they are until then. A text that it gets may lie in the code: copy what is to be kept
// (VALUECOPY). Anything may happen to objects while a function sends messages or shows a dialog.
//
// A slot that nobody has written raises "Cannot execute this command in runtime version".
#pragma once

#include "app/runtime/feature.h"
#include "app/runtime/machine/stack_forms.h"

#include <array>
#include <span>
#include <tuple>
#include <utility>
#include <vector>

namespace app {

// Items of one size on the stack, the one at the lowest address first: what counted routines get.
template<class T>
class Span {
public:
    Span(const Runtime &runtime, const std::byte *first, size_t count)
        : runtime_(&runtime), first_(first), count_(count) {}
    size_t size() const { return count_; }
    T operator[](size_t index) const { return load<T>(*runtime_, first_ + index * sizeof(T)); }
    std::vector<T> all() const {
        std::vector<T> items;
        for (size_t i = 0; i < count_; ++i) items.push_back((*this)[i]);
        return items;
    }

private:
    const Runtime *runtime_;
    const std::byte *first_;
    size_t count_;
};

// What a function takes from the stack, and what it answers.
struct Signature {
    std::span<const StackForm> arguments;
    int countedBytes = 0; // of each argument that follows them; 0: none do
    StackForm result = StackForm::none;
};

namespace binding {

template<class T>
inline constexpr bool isSpan = false;
template<class T>
inline constexpr bool isSpan<Span<T>> = true;
template<class T>
inline constexpr int countedBytes = 0;
template<class T>
inline constexpr int countedBytes<Span<T>> = sizeof(T);

template<class... T>
struct List {};

// The parameters without the context that a function may ask for first.
template<class... T>
List<T...> withoutContext(List<T...>);
template<class... T>
List<T...> withoutContext(List<Runtime &, T...>);
template<class... T>
List<T...> withoutContext(List<engine::CallRecord &, T...>);

template<auto function, class Result, class... Parameters>
struct Bound {
    using Listed = decltype(withoutContext(List<Parameters...>()));

    // Routines with a counted argument find the first one on top, and leave all to the caller. The others
    // find the last one there; above it lies the near address of the place for a result that is larger than a
    // register.
    static constexpr bool isCounted = (isSpan<Parameters> || ... || false);
    static constexpr bool isThroughPointer =
        stackForm<Result> == StackForm::number || stackForm<Result> == StackForm::real;

    template<class... T>
    static consteval auto formsOf(List<T...>) {
        std::array<StackForm, sizeof...(T) - isCounted> forms{};
        const StackForm all[] = {stackForm<T>..., StackForm::none};
        std::copy_n(all, forms.size(), forms.begin());
        return forms;
    }
    static constexpr auto forms = formsOf(Listed());
    static constexpr Signature signature{forms, (countedBytes<Parameters> + ... + 0),
                                         std::is_void_v<Result> ? StackForm::none : stackForm<Result>};

    // Where an argument lies above the top of the stack.
    static consteval int place(size_t argument) {
        int offset = !isCounted && isThroughPointer ? 2 : 0;
        for (size_t i = 0; i < forms.size(); ++i)
            if (isCounted ? i < argument : i > argument) offset += sizeOf(forms[i]);
        return offset;
    }

    template<class T, size_t index>
    static T argument(Runtime &runtime, const std::byte *arguments, unsigned size) {
        constexpr int offset = place(index);
        if constexpr (isSpan<T>)
            return T(runtime, arguments + offset, (size - offset) / countedBytes<T>);
        else
            return load<T>(runtime, arguments + offset);
    }

    template<class... T, size_t... index>
    static Result call(Runtime &runtime, const std::byte *arguments, unsigned size, List<T...>,
                       std::index_sequence<index...>) {
        if constexpr (sizeof...(T) == sizeof...(Parameters))
            return function(argument<T, index>(runtime, arguments, size)...);
        else if constexpr (std::is_same_v<std::tuple_element_t<0, std::tuple<Parameters...>>, Runtime &>)
            return function(runtime, argument<T, index>(runtime, arguments, size)...);
        else
            return function(runtime.call, argument<T, index>(runtime, arguments, size)...);
    }

    template<class... T>
    static Result call(Runtime &runtime, const std::byte *arguments, unsigned size, List<T...> list) {
        return call(runtime, arguments, size, list, std::index_sequence_for<T...>());
    }

    static uint32_t adapter(Runtime &runtime, const std::byte *arguments, unsigned size) {
        if constexpr (std::is_void_v<Result>) {
            call(runtime, arguments, size, Listed());
            return 0;
        } else if constexpr (isThroughPointer) {
            return storeResult(runtime, arguments, call(runtime, arguments, size, Listed()));
        } else {
            const Result made = call(runtime, arguments, size, Listed());
            uint32_t word = 0;
            std::memcpy(&word, &made, sizeof made);
            return word;
        }
    }

    // Routines whose arguments the caller drops have no place for it and answer where it lies instead.
    template<class Made>
    static uint32_t storeResult(Runtime &runtime, const std::byte *arguments, Made made) {
        const uint16_t place = isCounted ? Runtime::resultPlace : load<uint16_t>(runtime, arguments);
        if constexpr (std::is_same_v<Made, engine::Number>)
            storeNumber(runtime.stack + place, made);
        else
            std::memcpy(runtime.stack + place, &made, sizeof made);
        return place;
    }
};

template<auto function, class Result, class... Parameters>
constexpr Routine make(Result (*)(Parameters...)) {
    using Made = Bound<function, Result, Parameters...>;
    return {Made::adapter, &Made::signature};
}

} // namespace binding

template<auto function>
inline constexpr Routine bind = binding::make<function>(function);

} // namespace app
