// Arrays: declaring them, their elements, and filling and copying them as a whole.
//
// An element is reached through one number for each dimension, counted from 1, the first dimension first.
#include "engine/values/arrays.h"
#include "app/runtime/builtin.h"
#include "app/runtime/machine/raw_values.h"
#include "data/types.h"
#include "engine/values/chunks.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "engine/values/operations.h"
#include "engine/values/strings.h"

#include <algorithm>
#include <array>
#include <vector>

namespace app {
namespace {

using engine::ArrayInfo;
using engine::CallRecord;
using engine::largestElement;
using engine::Number;
using engine::TypeCode;
using engine::Value;
using Numbers = std::span<const uint16_t>;

constexpr uint16_t repeatedKind = 8181, notInitialized = 8271, redefined = 8275, notDynamic = 8384,
                   onlyDynamic = 8388, tooLargeForText = 8409;

// Sizes or numbers as the calls on arrays want them. On the stack they may lie at odd addresses, when the
// code is damaged.
class Row {
public:
    // Copies number by number into storage of its own, and stops at 64: of 70 numbers given, the
    // first 64 are kept.
    Row(Span<uint16_t> given) : count_(std::min(given.size(), std::size(numbers_))) {
        for (size_t i = 0; i < count_; ++i) numbers_[i] = given[i];
    }
    // The view points into this Row and lasts no longer than it does. A Row made within the
    // arguments of a call lives until that call has returned, which is enough for the uses below.
    operator Numbers() const { return {numbers_, count_}; }

private:
    uint16_t numbers_[64];
    size_t count_;
};

// Built at compile time and looked up by the low byte of a type code. Types that have no run-time
// code (it is negative) are passed over, and codes that no type claims keep the size of a Value.
constexpr std::array<uint8_t, 256> elementSizes = [] {
    std::array<uint8_t, 256> sizes;
    sizes.fill(sizeof(Value));
    for (const data::Type &type : data::types)
        if (type.runtimeCode >= 0) sizes[static_cast<size_t>(type.runtimeCode)] = type.runtimeSize;
    return sizes;
}();

// ---- Declaring ----

Value newArray(CallRecord &call, uint16_t type, uint16_t, Span<uint16_t> sizes) {
    // The mask keeps the index within the table's 256 entries: type 0x0105 looks up entry 5.
    return VALUENEWARRAY(call, static_cast<TypeCode>(type), elementSizes[type & 0xFF], Row(sizes));
}

// The high byte of the dimensions word tells it: 0x0102 may grow, 0x0002 may not.
bool mayGrow(uint16_t dimensions) {
    return dimensions & 0xFF00;
}

// For system variables, whose declaration runs again in each handler: the array that is there stays.
Value declareArray(CallRecord &call, Value current, uint16_t type, uint16_t dimensions,
                   Span<uint16_t> sizes) {
    // With nothing there yet, the array is made while `global` puts frame 0 in force, so it
    // doesn't belong to the frame of the handler that happens to declare it.
    if (current.isNull()) {
        const engine::InFrame global(call, 0);
        return newArray(call, type, dimensions, sizes);
    }
    ArrayInfo info;
    if (!VALUEARRAYINFO(call, current, info)) return current;
    bool fits;
    {
        // The attempt ends with this block, before the errors below are set, so they are set
        // outside of it.
        const engine::TryOnly attempt(call);
        fits = VALUEARRAYCHKDIMS(call, current, static_cast<TypeCode>(type), {Row(sizes)});
    }
    // Sizes that fit can still be refused: a first size of 0, declared without leave to grow,
    // doesn't go with an array that isn't open. The array that is there is returned even when an
    // error is set.
    if (!fits)
        CDBSETPLERR(call, redefined);
    else if (sizes.size() && sizes[0] == 0 && !mayGrow(dimensions) && !info.open)
        CDBSETPLERR(call, engine::errorNumber::otherArray);
    return current;
}

// An array that a handler gets must be as its parameter says.
Value conformArray(CallRecord &call, Value array, uint16_t type, uint16_t dimensions, Span<uint16_t> sizes) {
    ArrayInfo info;
    if (!VALUEARRAYINFO(call, array, info)) return array;
    // A fixed first size, a declaration that may grow or an open array goes on to the comparison
    // of type and sizes. What remains is a first size of 0, or no sizes at all, without leave to
    // grow and against an array that isn't open: that is refused outright. Unlike in declareArray,
    // no TryOnly surrounds the check and its answer isn't looked at.
    if ((sizes.size() && sizes[0] != 0) || mayGrow(dimensions) || info.open)
        VALUEARRAYCHKDIMS(call, array, static_cast<TypeCode>(type), {Row(sizes)});
    else
        CDBSETPLERR(call, engine::errorNumber::otherArray);
    return array;
}

// Doesn't empty the given array but returns a new one with the same element type and as many
// dimensions.
Value resetArray(CallRecord &call, Value array) {
    ArrayInfo info;
    if (array.type() != engine::valueType::array) {
        CDBSETPLERR(call, notDynamic, array);
    } else if (VALUEARRAYINFO(call, array, info) && !info.open) {
        CDBSETPLERR(call, onlyDynamic);
    } else {
        // The new array goes to the frame in which the old one lies, not to the current one.
        // Otherwise an array of an outer frame would be replaced by one that belongs to the
        // running handler.
        const engine::InFrame where(call, HEAPVALUETOFRAME(*call.heap, array));
        // The vector holds zeros, one for each dimension: an array of 5 by 7 is followed by one
        // with the sizes 0 and 0.
        return VALUENEWARRAY(call, info.elementType, info.elementSize,
                             std::vector<uint16_t>(info.sizes.size()));
    }
    return engine::nullValue;
}

Value dimensions(CallRecord &call, Value array) {
    ArrayInfo info;
    if (!VALUEARRAYINFO(call, array, info)) return engine::nullValue;
    // The list gets one integer for each dimension, so an array of 3 by 4 gives the numbers 3 and
    // 4.
    const Value list = engine::VALUENEWSTACK(call);
    for (const uint16_t size : info.sizes) appendBelow(call, list, Value::integer(size));
    return list;
}

// ---- Elements ----

// Raw elements of a size, or values when it is 0.
bool requireArrayOf(CallRecord &call, Value array, size_t rawSize) {
    ArrayInfo info;
    if (!VALUEARRAYINFO(call, array, info)) return false;
    // Scripts take points as values, though arrays hold them as two numbers.
    const bool hasValues = info.holdsValues || info.elementType == engine::valueType::point;
    // For raw access the size must match exactly, 2 for a word, 4 for a double word, 10 for a
    // number, and types of equal size aren't told apart. Points count as values here, so raw
    // access to them is refused whatever their size.
    const bool fits = rawSize ? !hasValues && info.elementSize == rawSize : hasValues;
    if (!fits) CDBSETPLERR(call, engine::errorNumber::otherArray);
    return fits;
}

template<class Item>
Item getItem(CallRecord &call, Value array, uint16_t, Span<uint16_t> numbers) {
    // Starts as zero, which is what a refused array answers, beside the error that requireArrayOf
    // sets.
    Item item{};
    if (requireArrayOf(call, array, sizeof item)) VALUEARRAYGET(call, &item, array, {Row(numbers)});
    return item;
}
template<class Item>
void setItem(CallRecord &call, Value array, Item item, uint16_t, Span<uint16_t> numbers) {
    if (requireArrayOf(call, array, sizeof item)) VALUEARRAYSET(call, array, {Row(numbers)}, &item);
}

Number getNumber(CallRecord &call, Value array, uint16_t, Span<uint16_t> numbers) {
    // Ten bytes are the form that loadNumber and storeNumber work with, and the size that the
    // array's elements must have. The zeros are there for loadNumber to read when the array is
    // refused.
    std::byte item[10] = {};
    if (requireArrayOf(call, array, sizeof item)) VALUEARRAYGET(call, item, array, {Row(numbers)});
    return loadNumber(item);
}
void setNumber(CallRecord &call, Value array, Number number, uint16_t, Span<uint16_t> numbers) {
    std::byte item[10];
    storeNumber(item, number);
    if (requireArrayOf(call, array, sizeof item)) VALUEARRAYSET(call, array, {Row(numbers)}, item);
}

// The form in which an array holds a value.
bool toElement(Runtime &runtime, const ArrayInfo &info, Value value, std::byte *element) {
    if (!info.holdsValues) {
        valueToRaw(runtime, value, info.elementType, element);
    } else {
        // An array of `any` takes the value as it is. Other arrays of values first have it turned
        // into their own type.
        if (info.elementType != engine::valueType::any)
            value = VALUEAS(runtime.call, info.elementType, value);
        put(element, value);
    }
    // The conversions report failure through the call's error, so an error that stood there before
    // also gives false.
    return !runtime.call.error;
}

Value getValue(CallRecord &call, Value array, uint16_t, Span<uint16_t> numbers) {
    // The size 0 asks for an array of values, points included.
    return requireArrayOf(call, array, 0) ? VALUEARRAYGETVALUE(call, array, {Row(numbers)})
                                          : engine::nullValue;
}
void setValue(Runtime &runtime, Value array, Value value, uint16_t, Span<uint16_t> numbers) {
    ArrayInfo info;
    std::byte element[largestElement];
    // The order matters: the kind of array is checked, then its info is read, then the value is
    // converted by that info. The array is written last, so a value that can't be converted leaves
    // the old element in place.
    if (requireArrayOf(runtime.call, array, 0) && VALUEARRAYINFO(runtime.call, array, info) &&
        toElement(runtime, info, value, element))
        VALUEARRAYSET(runtime.call, array, {Row(numbers)}, element);
}

// ---- Whole arrays ----

// Calls visit(numbers) for each element until it answers false.
template<class Visit>
void forEachElement(Numbers sizes, Visit visit) {
    // An array with a size of 0 has no elements, yet the numbers below start at 1 and would name
    // one.
    if (std::ranges::count(sizes, 0)) return;
    std::vector<uint16_t> numbers(sizes.size(), 1);
    while (visit(Numbers(numbers))) {
        // Counts like an odometer whose first dimension turns fastest: numbers that have reached
        // their size go back to 1, and the next one goes up. Sizes 2 and 3 give (1,1), (2,1),
        // (1,2), (2,2), (1,3), (2,3).
        size_t i = 0;
        while (i < sizes.size() && numbers[i] == sizes[i]) numbers[i++] = 1;
        // All numbers stood at their sizes, so that was the last element.
        if (i == sizes.size()) return;
        ++numbers[i];
    }
}

void copyArray(CallRecord &call, Value from, Value to) {
    ArrayInfo info;
    // The tests must come in this order. An array copied to itself has to leave before emptyArray,
    // which would empty the source as well, and the target is emptied only after its type and
    // sizes have been accepted.
    if (!VALUEARRAYINFO(call, from, info) || from == to ||
        !VALUEARRAYCHKDIMS(call, to, info.elementType, {info.sizes}) || (info.open && !emptyArray(call, to)))
        return;
    std::byte element[largestElement];
    // Elements move in the form in which the arrays hold them, without conversion. The first
    // failure ends the copying, and what was copied until then stays.
    forEachElement(info.sizes, [&](Numbers numbers) {
        return VALUEARRAYGET(call, element, from, {numbers}) && VALUEARRAYSET(call, to, {numbers}, element);
    });
}

void fillWithValue(Runtime &runtime, Value array, Value value) {
    CallRecord &call = runtime.call;
    ArrayInfo info;
    std::byte element[largestElement];
    // The value is converted once, and the same bytes then go into each element.
    if (!VALUEARRAYINFO(call, array, info) || !toElement(runtime, info, value, element)) return;
    forEachElement(info.sizes, [&](Numbers numbers) {
        constexpr uint16_t firstTooLarge = 16374;
        // Looks at the value given, not at the type of the elements, and at the last dimension. In
        // an array of 20000 elements the first 16373 are filled before the error ends the work.
        if (value.isText() && numbers.back() == firstTooLarge) {
            CDBSETPLERR(call, tooLargeForText);
            return false;
        }
        return VALUEARRAYSET(call, array, {numbers}, element);
    });
}

// `fill` knows what stands between tabs, too.
constexpr engine::ChunkType betweenTabs{4};

// Divides a text into the chunks of one dimension, and each of them into those of the next one.
class TextFiller {
public:
    // Info and kinds are kept by reference, so both must outlive the filler. There is one kind,
    // and one place in numbers_, for each dimension.
    TextFiller(Runtime &runtime, Value array, const ArrayInfo &info, std::span<const engine::ChunkType> kinds)
        : runtime_(runtime), array_(array), info_(info), kinds_(kinds), numbers_(kinds.size()) {}

    bool fill(std::string_view text, size_t dimension = 0) {
        const engine::ChunkType kind = kinds_[dimension];
        if (kind == betweenTabs) return fillFromTabs(text, dimension);
        // A text that ends with a comma has one more item, without characters.
        for (size_t count = CDBCHUNKLAST(kind, text).count, i = 0; i < count; ++i) {
            // It is the first chunk that is asked for each time, because the text is cut behind
            // the one just used: with items, "a,b" gives "a", leaves ",b", and without its
            // separator "b".
            const engine::Chunk chunk = engine::CDBCHUNKFIND(kind, 1, 0, text);
            if (!fillNumber(i + 1, text.substr(chunk.offset, chunk.length), dimension)) return false;
            text.remove_prefix(chunk.offset + chunk.length);
            text.remove_prefix(CDBSKIPSEP(kind, text));
        }
        return true;
    }

private:
    bool fillFromTabs(std::string_view text, size_t dimension) {
        // An empty text stores nothing, but an empty rest behind a tab still counts: "a", a tab,
        // "b" and a tab give three elements, the last one empty.
        for (size_t number = 1; !text.empty() || number > 1; ++number) {
            const size_t end = std::min(text.find('\t'), text.size());
            if (!fillNumber(number, text.substr(0, end), dimension)) return false;
            // No tab is left. Going on would cut one character more than the text has.
            if (end == text.size()) break;
            text.remove_prefix(end + 1);
        }
        return true;
    }
    bool fillNumber(size_t number, std::string_view text, size_t dimension) {
        // All levels of the recursion share numbers_. Each writes the place of its own dimension,
        // so those of the outer dimensions still stand when the last one stores its text.
        numbers_[dimension] = static_cast<uint16_t>(number);
        return dimension + 1 < kinds_.size() ? fill(text, dimension + 1) : store(text);
    }
    bool store(std::string_view text) {
        std::byte element[largestElement];
        return toElement(runtime_, info_, VALUENEWSTRING(runtime_.call, text), element) &&
               VALUEARRAYSET(runtime_.call, array_, {numbers_}, element);
    }

    Runtime &runtime_;
    Value array_;
    const ArrayInfo &info_;
    std::span<const engine::ChunkType> kinds_;
    std::vector<uint16_t> numbers_;
};

void fill(Runtime &runtime, Value array, std::string_view text, uint16_t count, uint16_t first,
          uint16_t second, uint16_t third, uint16_t fourth) {
    using Kind = engine::ChunkType;
    const Kind given[] = {Kind(first), Kind(second), Kind(third), Kind(fourth)};
    // A count above 4 is cut to the four kinds that can be given.
    const std::span kinds(given, std::min<size_t>(count, std::size(given)));
    ArrayInfo info;
    if (!VALUEARRAYINFO(runtime.call, array, info)) return;
    for (const Kind kind : kinds)
        if (std::ranges::count(kinds, kind) > 1) return CDBSETPLERR(runtime.call, repeatedKind);
    // There must be exactly one kind for each dimension, since the filler takes the kinds as its
    // dimensions.
    if (kinds.size() != info.sizes.size() || std::ranges::max(kinds) > betweenTabs)
        return CDBSETPLERR(runtime.call, notInitialized);
    TextFiller(runtime, array, info, kinds).fill(text);
}

constexpr Binding list[] = {
    {"newArray", bind<newArray>},
    {"declareArray", bind<declareArray>},
    {"conformArray", bind<conformArray>},
    {"resetArray", bind<resetArray>},
    {"dimensions", bind<dimensions>},
    {"getArrayWord", bind<getItem<uint16_t>>},
    {"setArrayWord", bind<setItem<uint16_t>>},
    {"getArrayDword", bind<getItem<uint32_t>>},
    {"setArrayDword", bind<setItem<uint32_t>>},
    {"getArrayNumber", bind<getNumber>},
    {"setArrayNumber", bind<setNumber>},
    {"getArrayValue", bind<getValue>},
    {"setArrayValue", bind<setValue>},
    {"copyArray", bind<copyArray>},
    {"fillConst", bind<fillWithValue>},
    {"fill", bind<fill>},
};

} // namespace

// A const object at namespace scope is otherwise known in its own source file alone; `extern`
// makes it visible to others. `constinit` has it ready before any code runs at start-up.
extern constinit const std::span<const Binding> arrayRoutines = list;

} // namespace app
