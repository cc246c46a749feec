// How a built-in routine of the script language is written: as an ordinary C++ function.
//
//     Value opCat(CallRecord &call, std::string_view a, std::string_view b) { ... }
//     Number sine(Number angle) { ... }
//
//     constexpr Binding list[] = {
//         bind<builtin::opCat, opCat>,
//         bind<builtin::sin, sine>,
//     };
//     extern constinit const std::span<const Binding> textRoutines = list; // and a line in builtins.cpp
//
// The parameters are those of the routine's row in data/builtins.tsv, in the C++ types of stack_forms.h; the
// compiler refuses others. Before them a function may ask for the Runtime or for its call record. Special
// arguments (1000 and up) are a Value (1000), or a uint16_t or uint32_t by their size. A counted routine has
// a last parameter that is a Span of what follows its listed arguments: `Span<uint16_t> sizes`.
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
#include "data/builtins.h"

#include <span>
#include <tuple>
#include <utility>
#include <vector>

namespace app {

namespace builtin = data::builtin;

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

namespace binding {

// A result through a pointer: the near address of the place, which lies on top of the arguments.
constexpr uint16_t throughPointer = 0x80;
constexpr uint16_t continuesElsewhere = 0x100;
constexpr int firstSpecial = 1000;

constexpr StackForm argumentForm(int type) {
    if (type < firstSpecial) return formOf(type);
    switch (type) {
    case 1000: return StackForm::value;
    case 1002:
    case 1004:
    case 1005: return StackForm::dword;
    default: return StackForm::word;
    }
}

// 30 to 32 have the first argument on top and leave them to the caller; 33 to 35 have the last one there.
constexpr bool isReversed(const data::Builtin &routine) {
    return routine.callKind <= 32;
}

// Where an argument lies above the top of the stack.
constexpr int offsetOf(const data::Builtin &routine, size_t argument) {
    int offset = !isReversed(routine) && routine.flags & throughPointer ? 2 : 0;
    for (size_t i = 0; i < routine.arguments.size(); ++i)
        if (isReversed(routine) ? i < argument : i > argument)
            offset += sizeOf(argumentForm(routine.arguments[i]));
    return offset;
}

template<class T>
inline constexpr bool isSpan = false;
template<class T>
inline constexpr bool isSpan<Span<T>> = true;

template<class... T>
struct List {};

// The parameters without the context that a function may ask for first.
template<class... T>
List<T...> withoutContext(List<T...>);
template<class... T>
List<T...> withoutContext(List<Runtime &, T...>);
template<class... T>
List<T...> withoutContext(List<engine::CallRecord &, T...>);

template<uint16_t slot, auto function, class Result, class... Parameters>
struct Bound {
    static constexpr const data::Builtin &routine = data::builtins[slot];
    using Listed = decltype(withoutContext(List<Parameters...>()));

    // A chunk descriptor stands for six arguments of the table.
    static constexpr size_t chunkArguments = 6;
    static constexpr size_t width(StackForm form) { return form == StackForm::chunk ? chunkArguments : 1; }

    static constexpr bool isChunk(size_t first) {
        if (first + chunkArguments > routine.arguments.size()) return false;
        for (size_t i = first; i < first + chunkArguments - 1; ++i)
            if (argumentForm(routine.arguments[i]) != StackForm::word) return false;
        return sizeOf(argumentForm(routine.arguments[first + chunkArguments - 1])) == 4;
    }

    template<class... T>
    static consteval bool fits(List<T...>) {
        static_assert(routine.callKind != 0, "Scripts can't call this slot.");
        size_t next = 0;
        [[maybe_unused]] const auto takes = [&](StackForm form, bool isSpanned) {
            if (isSpanned) return routine.countedStep != 0 && next == routine.arguments.size();
            if (next >= routine.arguments.size()) return false;
            const bool fits =
                form == StackForm::chunk ? isChunk(next) : form == argumentForm(routine.arguments[next]);
            next += width(form);
            return fits;
        };
        return (takes(stackForm<T>, isSpan<T>) && ...) && next == routine.arguments.size() &&
               (routine.countedStep != 0) == (isSpan<T> || ... || false);
    }
    static_assert(fits(Listed()), "The arguments have other types in data/builtins.tsv.");

    // Where a parameter lies above the top of the stack.
    template<class... T>
    static consteval int place(List<T...>, size_t parameter) {
        constexpr StackForm forms[] = {stackForm<T>..., StackForm::none};
        size_t first = 0;
        for (size_t i = 0; i < parameter; ++i) first += width(forms[i]);
        const size_t last = first + width(forms[parameter]) - 1;
        return offsetOf(routine, isReversed(routine) ? first : last);
    }

    // Instead of its result, a text that is to run answers where its code begins.
    static constexpr StackForm result =
        routine.flags & continuesElsewhere ? StackForm::pointer : formOf(routine.result);
    static_assert(std::is_void_v<Result> ? result == StackForm::none : stackForm<Result> == result,
                  "The result has another type in data/builtins.tsv.");

    template<class T, size_t index>
    static T argument(Runtime &runtime, const std::byte *arguments, unsigned size) {
        if constexpr (isSpan<T>) {
            return T(runtime, arguments + routine.countedBase,
                     (size - routine.countedBase) / routine.countedStep);
        } else {
            constexpr int offset = place(Listed(), index);
            return load<T>(runtime, arguments + offset);
        }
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
        } else if constexpr (routine.flags & throughPointer) {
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
        const uint16_t place =
            isReversed(routine) ? Runtime::resultPlace : load<uint16_t>(runtime, arguments);
        if constexpr (std::is_same_v<Made, engine::Number>)
            storeNumber(runtime.stack + place, made);
        else
            std::memcpy(runtime.stack + place, &made, sizeof made);
        return place;
    }
};

template<uint16_t slot, auto function, class Result, class... Parameters>
constexpr Binding make(Result (*)(Parameters...)) {
    return {slot, Bound<slot, function, Result, Parameters...>::adapter};
}

} // namespace binding

template<uint16_t slot, auto function>
inline constexpr Binding bind = binding::make<slot, function>(function);

} // namespace app
