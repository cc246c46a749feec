// How a class of objects is written: functions, and two small tables that say what they answer.
//
//     // Functions get the record of the object, and what the sender passes in the types they want it in.
//     uint16_t pageCount(const data::Book &book) { return book.pageCount; }
//     bool setControlStyle(Request<data::Book> book, uint16_t style) {
//         if (style > 2) return book.fail(status::wrongControlStyle);
//         ...
//     }
//     void movePage(Request<data::Book> book, uint16_t from, uint16_t to) { ... }
//
//     constexpr MessageAnswer messages[] = {
//         answer<objectMessage::movePage, movePage>,
//     };
//     constexpr PropertyAccess properties[] = {
//         has<property::pageCount, pageCount>,                        // can be read
//         has<property::controlStyle, controlStyle, setControlStyle>, // and set
//         field<property::hotwordcolor, &data::Book::hotwordColor>,   // is a field of the record
//         bits<property::saveonclose, &data::Book::flags, 4, 2>,      // or some bits of one, from bit 4
//     };
//     constinit const ClassProcedures bookClass{&userClass, messages, properties};
//
// Then the class gets its line in built_in_classes.cpp. What a class does not list, its base answers; a
// function that handles only some cases hands the others on with `passOn`.
//
// What holds while a function runs:
//   - The record is locked. It stays where it is unless it is itself resized (then set `record`).
//   - Every call out of the engine (an event, a script) may do anything, even end the client for whom the
//     engine works: ask the context again afterwards (clients.h).
//   - A function that fails leaves a status; its answer then means nothing.
//   - Before a set, the undo log has been told. After one the record counts as changed, unless the function
//     answers false (nothing changed) or has failed.
#pragma once

#include "engine/call_record.h"
#include "engine/classes/names.h"
#include "engine/status.h"
#include "engine/store/store.h"
#include "engine/values/native.h"

#include <algorithm>
#include <array>
#include <concepts>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

namespace engine {

class ClassProcedures;

enum class DispatchMode : uint8_t { send, get, set };

// A message, or a property to get or set, on its way to an object.
struct AnyRequest {
    CallRecord &call;
    std::byte *record; // of the object; its class id stands in the word before
    DispatchMode mode;
    uint16_t number; // of the message or property
    MessageValue a, b;
    const ClassProcedures *answeredBy = nullptr; // the class whose turn it is

    // Lets the base class answer, with the arguments as they now are.
    int64_t passOn();
    // For `return page.fail(status::damaged);`
    bool fail(uint8_t status) const { return engine::fail(call, status); }
    StoreFile file() const { return OBJGETFILE(record); }
    // A record that this one names. Null, with status 116, when there is none of that size.
    template<class T>
    T *part(Near<T> place) const {
        T *const found = nearRecord(record, place);
        if (!found) fail(status::damaged);
        return found;
    }
};

// The same for functions that know the record of their class.
template<class Record>
struct Request : AnyRequest {
    explicit Request(const AnyRequest &request) : AnyRequest(request) {}
    Record *operator->() const { return reinterpret_cast<Record *>(record); }
    Record &operator*() const { return *reinterpret_cast<Record *>(record); }
};

using Procedure = int64_t (*)(AnyRequest &request);

struct MessageAnswer {
    uint16_t number;
    Procedure procedure;
};
struct PropertyAccess { // null: the base class answers
    uint16_t number;
    Procedure get, set;
};

// From here on, properties are known to their library alone.
inline constexpr uint16_t firstLibraryProperty = 0x9000;

// Answer, before the base does, whatever the tables of a class don't list: for classes that forward to
// another object, and for those that come from libraries.
struct OtherProcedures {
    Procedure send = nullptr, get = nullptr, set = nullptr;
};

class ClassProcedures {
public:
    constexpr ClassProcedures(const ClassProcedures *base, std::span<const MessageAnswer> messages,
                              std::span<const PropertyAccess> properties, OtherProcedures others = {})
        : base_(base), messages_(messages), properties_(properties), others_(others) {
        for (size_t i = 0; i < messages.size(); ++i)
            messageAt_.at(messageSlot(messages[i].number)) = static_cast<uint8_t>(i + 1);
        for (size_t i = 0; i < properties.size(); ++i)
            propertyAt_.at(propertySlot(properties[i].number)) = static_cast<uint8_t>(i + 1);
    }

    // Whether these numbers have a place in the tables; for those from libraries, which nobody has compiled
    // here.
    static constexpr bool canList(std::span<const MessageAnswer> messages,
                                  std::span<const PropertyAccess> properties) {
        return std::ranges::all_of(
                   messages,
                   [](const MessageAnswer &one) { return messageSlot(one.number) < messageSlots; }) &&
               std::ranges::all_of(properties, [](const PropertyAccess &one) {
                   return propertySlot(one.number) < propertySlots;
               });
    }

    const ClassProcedures *base() const { return base_; }
    // Null: the base class answers.
    Procedure find(DispatchMode mode, uint16_t number) const {
        if (mode == DispatchMode::send) {
            const size_t slot = messageSlot(number);
            const size_t at = slot < messageAt_.size() ? messageAt_[slot] : 0;
            return at ? messages_[at - 1].procedure : others_.send;
        }
        const size_t slot = propertySlot(number);
        const size_t at = slot < propertyAt_.size() ? propertyAt_[slot] : 0;
        const bool isGet = mode == DispatchMode::get;
        const Procedure found = !at ? nullptr : isGet ? properties_[at - 1].get : properties_[at - 1].set;
        return found ? found : isGet ? others_.get : others_.set;
    }

private:
    static constexpr size_t messageSlots = 0x160;
    // Messages below 0x3000 are few and old: 10, destroy.
    static constexpr size_t messageSlot(uint16_t number) {
        constexpr size_t first = 0x3000;
        return number == data::objectMessage::destroy ? 0 : number - first;
    }
    // Properties are numbered in three ranges: most of them, a few of the text that has the focus, and those
    // of libraries. Any other number is beyond the slots.
    static constexpr size_t commonProperties = 0x290, focusProperties = 0x10, libraryProperties = 0x40,
                            propertySlots = commonProperties + focusProperties + libraryProperties;
    static constexpr size_t propertySlot(uint16_t number) {
        constexpr size_t firstCommon = 0x4000, firstOfFocus = 0x5000;
        if (number - firstCommon < commonProperties) return number - firstCommon;
        if (number - firstOfFocus < focusProperties) return commonProperties + (number - firstOfFocus);
        const size_t ofLibrary = number - size_t{firstLibraryProperty};
        return ofLibrary < libraryProperties ? commonProperties + focusProperties + ofLibrary : propertySlots;
    }

    const ClassProcedures *base_;
    std::span<const MessageAnswer> messages_;
    std::span<const PropertyAccess> properties_;
    OtherProcedures others_;
    // The way from a number to its line, counted from 1.
    std::array<uint8_t, messageSlots> messageAt_{};
    std::array<uint8_t, propertySlots> propertyAt_{};
};

// ---- The types in which functions take and answer ----
//
// Arguments are numbers, handles, store references, near handles, points and values as they travel in a
// message; pointers to what the sender has; std::string_view (the sender passes the address of one, or
// nothing for the empty text). Who wants halves takes the MessageValue.
//
// Numbers, references, points, colours, values and pointers are answered as they are. Texts, rectangles and
// lists go into an object of the sender's, whose address is `a`: std::string, Rect, std::vector. The answer
// is then the length, so a sender who passes no address learns how much there is.

namespace procedure {

template<class T>
inline constexpr bool isNear = false;
template<class T>
inline constexpr bool isNear<Near<T>> = true;
template<class T>
inline constexpr bool isHandle = false;
template<class Kind>
inline constexpr bool isHandle<platform::Handle<Kind>> = true;
template<class T>
inline constexpr bool isList = false;
template<class T>
inline constexpr bool isList<std::vector<T>> = true;

template<class T>
T argument(MessageValue value) {
    if constexpr (std::is_same_v<T, MessageValue>)
        return value;
    else if constexpr (std::is_same_v<T, bool>)
        return value != 0;
    else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>)
        return static_cast<T>(static_cast<int64_t>(value));
    else if constexpr (std::is_pointer_v<T>)
        return value.to<std::remove_pointer_t<T>>();
    else if constexpr (std::is_same_v<T, std::string_view>)
        return value ? *value.to<const std::string_view>() : std::string_view();
    else if constexpr (std::is_same_v<T, Point> || std::is_same_v<T, platform::Point>)
        return {static_cast<int16_t>(value.lo()), static_cast<int16_t>(value.hi())};
    else if constexpr (isNear<T> || isHandle<T>)
        return T(value.lo());
    else // ObjRef and Value
        return T(static_cast<uint32_t>(static_cast<int64_t>(value)));
}

template<class Place, class T>
int64_t give(const AnyRequest &request, const T &made) {
    if (Place *const place = request.a.to<Place>()) *place = made;
    if constexpr (requires { made.size(); })
        return static_cast<int64_t>(made.size());
    else
        return 1;
}

template<class T>
int64_t result(const AnyRequest &request, const T &made) {
    if constexpr (std::is_integral_v<T> || std::is_enum_v<T>)
        return static_cast<int64_t>(made);
    else if constexpr (std::is_pointer_v<T>)
        return reinterpret_cast<intptr_t>(made);
    else if constexpr (std::is_same_v<T, MessageValue>)
        return made;
    else if constexpr (std::is_convertible_v<T, std::string_view>)
        return give<std::string>(request, std::string_view(made));
    else if constexpr (isList<T>)
        return give<T>(request, made);
    else if constexpr (std::is_same_v<T, Rect>)
        return give<Rect>(request, made);
    else if constexpr (std::is_same_v<T, data::StoredRectangle>)
        return give<Rect>(request, Rect{made.left, made.top, made.right, made.bottom});
    else if constexpr (std::is_same_v<T, Point> || std::is_same_v<T, platform::Point> ||
                       std::is_same_v<T, data::StoredPoint>)
        return pack(made.x, made.y);
    else if constexpr (std::is_same_v<T, data::StoredColor>)
        return made.red | made.green << 8 | made.blue << 16;
    else if constexpr (std::is_same_v<T, Value>)
        return made.word;
    else if constexpr (std::is_same_v<T, ObjRef>)
        return made.number();
    else if constexpr (isNear<T>)
        return made.offset;
    else if constexpr (isHandle<T>)
        return made.number();
    else // a stored number
        return static_cast<int64_t>(made);
}

// The object, as a function wants it: a Request, or the record alone.
template<class T>
struct Object {
    static T &of(AnyRequest &request) { return *reinterpret_cast<T *>(request.record); }
};
template<class Record>
struct Object<Request<Record>> {
    static Request<Record> of(AnyRequest &request) { return Request<Record>(request); }
};
template<>
struct Object<AnyRequest> {
    static AnyRequest &of(AnyRequest &request) { return request; }
};

template<auto function, class Result, class First, class... Rest>
int64_t call(AnyRequest &request, Result (*)(First, Rest...)) {
    static_assert(sizeof...(Rest) <= 2, "A message has two arguments.");
    const MessageValue arguments[] = {request.a, request.b};
    return [&]<size_t... I>(std::index_sequence<I...>)->int64_t {
        const auto run = [&]() -> Result {
            return function(Object<std::remove_reference_t<First>>::of(request),
                            argument<Rest>(arguments[I])...);
        };
        if constexpr (std::is_void_v<Result>)
            return run(), 0;
        else
            return result(request, static_cast<std::remove_cvref_t<Result>>(run()));
    }
    (std::index_sequence_for<Rest...>());
}

template<auto function>
int64_t run(AnyRequest &request) {
    return call<function>(request, function);
}

template<auto member>
struct Member;
template<class Record, class Type, Type Record::*member>
struct Member<member> {
    using Field = Type;
    static Field &of(AnyRequest &request) { return reinterpret_cast<Record *>(request.record)->*member; }
};

template<auto member>
int64_t getField(AnyRequest &request) {
    return result(request, Member<member>::of(request));
}
template<class Number>
Number plain(const data::Stored<Number> &stored) {
    return stored;
}
template<std::integral Number>
Number plain(Number number) {
    return number;
}
template<size_t size>
std::string_view plain(const data::StoredText<size> &text) {
    return text;
}

template<auto member>
int64_t setField(AnyRequest &request) {
    auto &place = Member<member>::of(request);
    using Field = std::remove_reference_t<decltype(place)>;
    if constexpr (std::is_same_v<Field, data::StoredColor>)
        place = {static_cast<uint8_t>(request.a), static_cast<uint8_t>(request.a >> 8),
                 static_cast<uint8_t>(request.a >> 16), 0};
    else if constexpr (std::is_same_v<Field, data::StoredPoint>)
        place = {static_cast<int16_t>(request.a.lo()), static_cast<int16_t>(request.a.hi())};
    else
        place = argument<decltype(plain(place))>(request.a);
    return 1;
}

template<auto member, int first, int count>
int64_t getBits(AnyRequest &request) {
    return plain(Member<member>::of(request)) >> first & ((1 << count) - 1);
}
template<auto member, int first, int count>
int64_t setBits(AnyRequest &request) {
    auto &place = Member<member>::of(request);
    constexpr int mask = ((1 << count) - 1) << first;
    const int bits = static_cast<int>(static_cast<int64_t>(request.a) << first & mask);
    place = static_cast<decltype(plain(place))>((plain(place) & ~mask) | bits);
    return 1;
}

// After a set the record counts as changed, unless the function says that it is not.
template<auto function>
struct Setter {
    template<class Result, class... Parameters>
    static consteval bool answersWhether(Result (*)(Parameters...)) {
        return std::is_same_v<Result, bool>;
    }
    static int64_t run(AnyRequest &request) {
        const int64_t done = procedure::run<function>(request);
        if (!request.call.status && (done || !answersWhether(function))) OBJTOUCH(request.record);
        return done;
    }
};
template<auto function>
int64_t touched(AnyRequest &request) {
    const int64_t done = function(request);
    OBJTOUCH(request.record);
    return done;
}

template<auto getter>
constexpr Procedure reader() {
    if constexpr (std::is_member_object_pointer_v<decltype(getter)>)
        return getField<getter>;
    else
        return run<getter>;
}
template<auto setter>
constexpr Procedure writer() {
    if constexpr (std::is_null_pointer_v<decltype(setter)>)
        return nullptr;
    else
        return Setter<setter>::run;
}

} // namespace procedure

// ---- The lines of the two tables ----

template<uint16_t number, auto function>
inline constexpr MessageAnswer answer{number, procedure::run<function>};

template<uint16_t number, auto getter, auto setter = nullptr>
inline constexpr PropertyAccess has{number, procedure::reader<getter>(), procedure::writer<setter>()};
// A property that can only be set here; the base class answers gets.
template<uint16_t number, auto setter>
inline constexpr PropertyAccess setting{number, nullptr, procedure::writer<setter>()};

template<uint16_t number, auto member>
inline constexpr PropertyAccess field{number, procedure::getField<member>,
                                      procedure::touched<procedure::setField<member>>};
template<uint16_t number, auto member, int first, int count = 1>
inline constexpr PropertyAccess bits{number, procedure::getBits<member, first, count>,
                                     procedure::touched<procedure::setBits<member, first, count>>};

} // namespace engine
