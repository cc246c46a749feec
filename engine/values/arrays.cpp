/*
 * Stores script arrays on the script heap and checks, reads, writes, copies and frees them. An
 * ArrayDatum holds the shape; a fixed array has one more block with its elements in a row, while
 * an open one has a tree of ArrayLevel blocks, one level per dimension, whose upper levels hold
 * the payloads of the levels below and whose last level holds the elements. A payload of 0 means
 * that there is no block. Reading and writing go through arrayOf, which checks the type, and then
 * find, which turns the indexes into an address or records an error. Blocks and copies of values
 * are made in the call's current frame, so VALUEARRAYSET has to switch to the frame of the array
 * before it looks for the place.
 */
#include "engine/values/arrays.h"

#include "engine/values/colors.h"
#include "engine/values/conversion.h"
#include "engine/values/datum.h"
#include "engine/values/numbers.h"
#include "engine/values/objects.h"
#include "engine/values/operations.h"
#include "engine/values/points.h"

#include <algorithm>
#include <cstddef>
#include <cstring>

namespace engine {
namespace {

// Where elementInPlace looks for them.
static_assert(offsetof(ArrayDatum, holdsValues) == 2 && offsetof(ArrayDatum, elementSize) == 4 &&
              offsetof(ArrayDatum, dimensions) == 6);

// Types whose elements are data although they have the size of a value.
bool isData(TypeCode type) {
    constexpr TypeCode types[] = {valueType::color,        valueType::longInteger, valueType::point,
                                  valueType::rgbColor,     constraintType::long_,  constraintType::dword,
                                  constraintType::plusLong};
    return std::ranges::find(types, type) != std::end(types);
}

// Looks at the type of the value alone. When the result is null the error is already recorded, so
// callers just return.
ArrayDatum *arrayOf(CallRecord &call, Value array) {
    if (array.type() == valueType::array)
        return reinterpret_cast<ArrayDatum *>(HEAPVALUETOPOINTER(*call.heap, array));
    CDBSETPLERR(call, errorNumber::noArray, array);
    return nullptr;
}

// A payload is the distance in bytes from the heap's base. Test for 0 before coming here: 0 would
// give the base itself.
std::byte *blockAt(const CallRecord &call, uint32_t payload) {
    return call.heap->base + payload;
}
ArrayLevel &levelAt(const CallRecord &call, uint32_t payload) {
    return *reinterpret_cast<ArrayLevel *>(blockAt(call, payload));
}
// The elements follow directly behind the level's header, which is why growLevel asks for
// sizeof(ArrayLevel) on top of their bytes.
std::byte *elementsOf(ArrayLevel &level) {
    return reinterpret_cast<std::byte *>(&level + 1);
}

// Elements that nobody has written: null values, or zeros.
void clearElements(const ArrayDatum &array, std::byte *elements, size_t count) {
    if (array.holdsValues)
        std::fill_n(reinterpret_cast<Value *>(elements), count, nullValue);
    else
        std::memset(elements, 0, count * array.elementSize);
    // A Number of 10 bytes is an integer when its first word is 1.
    if (array.elementType == constraintType::number)
        for (size_t i = 0; i < count; ++i) elements[i * array.elementSize] = std::byte{1};
}

// Returns false so that an error can be recorded and passed on in one expression; within the
// braces of a Place it becomes `sound`.
bool fail(CallRecord &call, uint16_t error) {
    CDBSETPLERR(call, error);
    return false;
}

// Lets a level have at least `count` elements; where it does not exist yet, it is made.
bool growLevel(CallRecord &call, const ArrayDatum &array, uint32_t &payload, size_t count, bool last) {
    // Above the last dimension a level holds payloads, whatever the type of the elements.
    const size_t size = last ? array.elementSize : sizeof(uint32_t);
    if (!payload || levelAt(call, payload).capacity < count) {
        // Twice as many as before, and 1 KB at first, so that filling an array in order costs little.
        const size_t before = payload ? levelAt(call, payload).capacity : 0;
        // With elements of 4 bytes the first block has room for 256. Writing number 257 then gives
        // max(257, 512, 256) = 512, while a jump to number 1000 gives exactly 1000.
        const size_t capacity = std::max({count, 2 * before, 1024 / size});
        // The old block is still untouched here, so when there is no memory the array keeps all it
        // had.
        void *block = newBlock(call, sizeof(ArrayLevel) + capacity * size, valueType::any);
        if (!block) return false;
        auto *level = new (block) ArrayLevel{0, static_cast<uint32_t>(capacity)};
        if (payload) {
            // Only the elements in use move over. The new header keeps its own capacity, so `used`
            // is taken across alone.
            level->used = levelAt(call, payload).used;
            std::memcpy(elementsOf(*level), elementsOf(levelAt(call, payload)), level->used * size);
            QVHEAPFREE(*call.heap, blockAt(call, payload));
        }
        // `payload` refers to the slot in the level above or to the datum's `elements`, so this
        // assignment hangs the new block into the tree.
        payload = HEAPPOINTERTOVALUE(*call.heap, block).payload();
    }
    ArrayLevel &level = levelAt(call, payload);
    // Everything between the old end and the new one is cleared, not just the element asked for.
    // With 3 in use and 6 wanted, numbers 4 to 6 become empty, and in an upper level their zeros
    // say that no level hangs there yet.
    if (level.used < count) {
        std::byte *added = elementsOf(level) + level.used * size;
        if (last)
            clearElements(array, added, count - level.used);
        else
            std::memset(added, 0, (count - level.used) * size);
        level.used = static_cast<uint32_t>(count);
    }
    return true;
}

// The outcome of looking for an element. A Place made with empty braces is not sound, so callers
// test `sound` first and `element` after it.
struct Place {
    bool sound = false;           // false: the error is recorded
    std::byte *element = nullptr; // null: an open array does not have it yet
};

Place placeInFixed(CallRecord &call, const ArrayDatum &array, std::span<const uint16_t> numbers) {
    size_t place = 0;
    // The last index runs fastest. In an array of 3 by 4, the indexes 2, 3 give 0 * 3 + 1 = 1,
    // then 1 * 4 + 2 = 6: the seventh element. As each number is checked against its own size, the
    // place stays below elementCount.
    for (size_t i = 0; i < array.dimensions; ++i) {
        if (numbers[i] == 0 || numbers[i] > array.sizes[i]) return {fail(call, errorNumber::outsideArray)};
        place = place * array.sizes[i] + numbers[i] - 1;
    }
    return {true, blockAt(call, array.elements) + place * array.elementSize};
}

// Goes down one level per dimension. `payload` points at the slot that names the current level, so
// that growLevel can fill or replace it there. Without `create` nothing in the array changes.
Place placeInOpen(CallRecord &call, ArrayDatum &array, ArrayIndex index, bool create) {
    uint32_t *payload = &array.elements;
    for (size_t i = 0;; ++i) {
        const uint16_t number = index.numbers[i];
        const bool last = i + 1 == array.dimensions;
        if (number == 0) return {fail(call, errorNumber::outsideArray)};
        // A slot may exist and still be 0, when a higher number was written before this one; so
        // both the level and its length are tested.
        if (!*payload || levelAt(call, *payload).used < number) {
            // `bounded` comes before `create`: with it even a write cannot make the array longer.
            if (index.bounded) return {fail(call, errorNumber::outsideArray)};
            if (!create) return {true, nullptr};
            if (!growLevel(call, array, *payload, number, last)) return {};
        }
        // Each dimension keeps its own highest index: writing (2, 5) and then (4, 1) leaves the
        // sizes 4 and 5, though the fourth row has one element. elementInPlace relies on this
        // size, so it is raised only once the level is long enough.
        if (create) array.sizes[i] = std::max(array.sizes[i], number);
        std::byte *elements = elementsOf(levelAt(call, *payload));
        if (last) return {true, elements + (number - 1u) * array.elementSize};
        payload = reinterpret_cast<uint32_t *>(elements) + number - 1;
    }
}

// Both searches read one number per dimension without looking at the length of the span, so the
// count has to be compared here.
Place find(CallRecord &call, ArrayDatum &array, ArrayIndex index, bool create) {
    if (index.numbers.size() != array.dimensions) return {fail(call, errorNumber::otherArray)};
    return array.open ? placeInOpen(call, array, index, create) : placeInFixed(call, array, index.numbers);
}

// Calls visit(value) for each value of an open array's level and of those below it.
template<class Visit>
void forEachValue(const CallRecord &call, const ArrayDatum &array, uint32_t payload, size_t dimension,
                  Visit &visit) {
    // `dimension` counts from 1. Slots of rows that were never written are 0 and end here. In an
    // array of data the levels are walked but nothing is visited.
    if (!payload) return;
    ArrayLevel &level = levelAt(call, payload);
    if (dimension < array.dimensions)
        for (uint32_t i = 0; i < level.used; ++i)
            forEachValue(call, array, reinterpret_cast<uint32_t *>(elementsOf(level))[i], dimension + 1,
                         visit);
    else if (array.holdsValues)
        for (uint32_t i = 0; i < level.used; ++i) visit(reinterpret_cast<Value *>(elementsOf(level))[i]);
}

// Frees the levels below before the block that holds their payloads. The values in the last level
// are not freed; freeArray does that beforehand.
void freeLevels(CallRecord &call, const ArrayDatum &array, uint32_t payload, size_t dimension) {
    if (!payload) return;
    ArrayLevel &level = levelAt(call, payload);
    if (dimension < array.dimensions)
        for (uint32_t i = 0; i < level.used; ++i)
            freeLevels(call, array, reinterpret_cast<uint32_t *>(elementsOf(level))[i], dimension + 1);
    QVHEAPFREE(*call.heap, &level);
}

void freeStorage(CallRecord &call, ArrayDatum &array) {
    if (array.open)
        freeLevels(call, array, array.elements, 1);
    else if (array.elements)
        QVHEAPFREE(*call.heap, blockAt(call, array.elements));
    // Later calls then find an array without storage instead of a freed block.
    array.elements = 0;
}

// Copies a level with all below it into the call's frame. False: no memory is left.
bool copyLevel(CallRecord &call, const ArrayDatum &array, uint32_t from, uint32_t &to, size_t dimension) {
    // Starting from 0 makes growLevel allocate a new level instead of enlarging one.
    to = 0;
    if (!from) return true;
    const bool last = dimension == array.dimensions;
    const uint32_t used = levelAt(call, from).used;
    // growLevel also clears the new level, so if a copy fails halfway, the rest of it holds null
    // values or empty slots.
    if (!growLevel(call, array, to, used, last)) return false;
    std::byte *source = elementsOf(levelAt(call, from)), *target = elementsOf(levelAt(call, to));
    if (!last) {
        for (uint32_t i = 0; i < used; ++i)
            if (!copyLevel(call, array, reinterpret_cast<uint32_t *>(source)[i],
                           reinterpret_cast<uint32_t *>(target)[i], dimension + 1))
                return false;
        return true;
    }
    return copyElements(call, array, source, target, used);
}

// Copies the bytes out because they may not be aligned for the type: the value in a Number starts
// at its third byte.
template<class Datum>
Datum read(const std::byte *bytes) {
    Datum datum;
    std::memcpy(&datum, bytes, sizeof datum);
    return datum;
}

} // namespace

// For a fixed array this is the number of elements in its block, 12 for 3 by 4. For an open one it
// is only the product of the highest indexes, as its rows can differ in length.
size_t elementCount(const ArrayDatum &array) {
    size_t count = 1;
    for (size_t i = 0; i < array.dimensions; ++i) count *= array.sizes[i];
    return count;
}

// Data is copied as bytes, but each value needs a copy of its own in the call's frame. When one
// fails, those before it are already in `to` and the rest of `to` is as it was, so callers clear
// it first.
bool copyElements(CallRecord &call, const ArrayDatum &array, const std::byte *from, std::byte *to,
                  size_t count) {
    if (!array.holdsValues) {
        std::memcpy(to, from, count * array.elementSize);
        return true;
    }
    for (size_t i = 0; i < count; ++i) {
        const Value copy = copyOf(call, call.frame, reinterpret_cast<const Value *>(from)[i]);
        if (!copy) return false;
        reinterpret_cast<Value *>(to)[i] = copy;
    }
    return true;
}

Value VALUENEWARRAY(CallRecord &call, TypeCode elementType, uint16_t elementSize,
                    std::span<const uint16_t> sizes) {
    if (!elementSize || elementSize > largestElement || sizes.empty() || sizes.size() > mostDimensions) {
        CDBSETPLERR(call, errorNumber::otherArray);
        return noValue;
    }
    // One size of 0 opens every dimension; sizes given for the others are then dropped, and all of
    // them start at 0 as the highest index used.
    const bool open = std::ranges::find(sizes, 0) != sizes.end();
    void *block = newBlock(call, ArrayDatum::size(sizes.size()), valueType::array);
    if (!block) return noValue;
    auto &array = *new (block) ArrayDatum{elementType,
                                          open,
                                          elementSize == sizeof(Value) && !isData(elementType),
                                          elementSize,
                                          static_cast<uint16_t>(sizes.size()),
                                          0,
                                          {}};
    for (size_t i = 0; i < sizes.size(); ++i) array.sizes[i] = open ? 0 : sizes[i];
    const Value value = HEAPPOINTERTOVALUE(*call.heap, block);
    // An open array gets its first level when something is written.
    if (open) return value;

    size_t bytes = elementSize;
    // Compared after every factor, so that the product stops growing at the limit instead of
    // running on through up to 255 dimensions. Only after this may elementCount be multiplied out.
    for (const uint16_t size : sizes)
        if ((bytes *= size) > mostHeapBytes) {
            CDBSETPLERR(call, errorNumber::noMemory);
            return noValue;
        }
    void *elements = newBlock(call, bytes, valueType::any);
    if (!elements) return noValue;
    // Cleared before `elements` points to them, so the array never shows bytes that nobody has
    // set.
    clearElements(array, static_cast<std::byte *>(elements), elementCount(array));
    array.elements = HEAPPOINTERTOVALUE(*call.heap, elements).payload();
    return value;
}

bool VALUEARRAYINFO(CallRecord &call, Value array, ArrayInfo &info) {
    const ArrayDatum *datum = arrayOf(call, array);
    if (!datum) return false;
    info = {datum->open,
            datum->holdsValues,
            datum->elementType,
            datum->elementSize,
            {datum->sizes, datum->dimensions}};
    return true;
}

bool VALUEARRAYGET(CallRecord &call, void *element, Value array, ArrayIndex index) {
    ArrayDatum *datum = arrayOf(call, array);
    // A value that is no array yields an unsound Place, so one test covers both errors.
    const Place place = datum ? find(call, *datum, index, false) : Place{};
    if (!place.sound) return false;
    if (!place.element) {
        // Reading beyond what an open array has gives an empty element and does not make the array
        // grow.
        clearElements(*datum, static_cast<std::byte *>(element), 1);
    } else if (datum->holdsValues) {
        // The caller gets a copy in its own frame, never the value that the array owns. If copying
        // fails, the result is written all the same and the false return tells of it.
        const Value copy = VALUECOPY(call, call.frame, read<Value>(place.element));
        std::memcpy(element, &copy, sizeof copy);
        return static_cast<bool>(copy);
    } else {
        std::memcpy(element, place.element, datum->elementSize);
    }
    return true;
}

bool VALUEARRAYSET(CallRecord &call, Value array, ArrayIndex index, const void *element) {
    ArrayDatum *datum = arrayOf(call, array);
    if (!datum) return false;
    // Has to come before find, which may make new levels: these and the copy of the value belong
    // in the frame of the array, not in that of the running call.
    const InFrame inFrame(call, HEAPVALUETOFRAME(*call.heap, array));
    const Place place = find(call, *datum, index, true);
    if (!place.sound) return false;
    if (!datum->holdsValues) {
        std::memcpy(place.element, element, datum->elementSize);
        return true;
    }
    // The old value may be known to others: the collector takes it.
    const Value own = copyOf(call, call.frame, read<Value>(static_cast<const std::byte *>(element)));
    // The copy is made first, so when that fails the element keeps its old value. An open array
    // may have grown by then, with empty elements.
    if (own) std::memcpy(place.element, &own, sizeof own);
    return static_cast<bool>(own);
}

Value VALUEARRAYGETVALUE(CallRecord &call, Value array, ArrayIndex index) {
    const ArrayDatum *datum = arrayOf(call, array);
    if (!datum) return noValue;
    // Large enough for any array, because VALUENEWARRAY refuses elements above largestElement. For
    // values, the copy made by VALUEARRAYGET is handed on as it is.
    alignas(8) std::byte bytes[largestElement] = {};
    if (!VALUEARRAYGET(call, bytes, array, index)) return noValue;
    return datum->holdsValues ? read<Value>(bytes) : valueOfData(call, datum->elementType, bytes);
}

// Reads as many bytes as the type calls for, so `data` must really hold an element of that type.
Value valueOfData(CallRecord &call, TypeCode type, const std::byte *data) {
    switch (type) {
    case valueType::color:
    case valueType::rgbColor: return VALUENEWCOLOR(call, read<uint32_t>(data), type == valueType::rgbColor);
    case valueType::integer:
    case constraintType::int_:
    case constraintType::plusInt:
    case constraintType::lineEndSize: return Value::integer(read<int16_t>(data));
    case constraintType::word:
    case constraintType::nonZeroWord: return Value::integer(read<uint16_t>(data));
    case valueType::longInteger:
    case constraintType::long_:
    case constraintType::plusLong: return VALUENEWFROMLONG(call, read<int32_t>(data));
    // Goes by way of a double because a dword such as 3,000,000,000 does not fit into a signed
    // 32-bit integer.
    case constraintType::dword: return VALUENEWFROMDOUBLE(call, read<uint32_t>(data));
    case constraintType::float_: return VALUENEWFROMDOUBLE(call, read<float>(data));
    case valueType::double_: return VALUENEWFROMDOUBLE(call, read<double>(data));
    case constraintType::number:
        // A first word other than 0 means a 32-bit integer behind it, and the last 4 bytes are
        // ignored; 0 means a double in all 8. A cleared Number therefore reads as the integer 0.
        return read<uint16_t>(data) ? VALUENEWFROMLONG(call, read<int32_t>(data + 2))
                                    : VALUENEWFROMDOUBLE(call, read<double>(data + 2));
    case valueType::point: return VALUENEWPOINT(call, read<Point>(data));
    case valueType::rect: return VALUENEWRECT(call, read<Rect>(data));
    case keywordType::bool_: return Value::boolean(read<uint16_t>(data) != 0);
    }
    // Other keyword types hold a 16-bit number. A type known to neither the switch nor
    // isKeywordType gives the null value.
    return isKeywordType(type) ? Value::keyword(type, read<uint16_t>(data)) : nullValue;
}

bool VALUEARRAYCHKDIMS(CallRecord &call, Value array, TypeCode elementType, ArrayIndex sizes) {
    const ArrayDatum *datum = arrayOf(call, array);
    if (!datum) return false;
    bool fits = datum->elementType == elementType && sizes.numbers.size() == datum->dimensions;
    // An open array that may grow fits by type and number of dimensions alone. With `bounded` its
    // highest indexes count: after use up to 4 and 5, the sizes {4, 0} fit and {4, 6} do not.
    if (fits && !(datum->open && !sizes.bounded))
        for (size_t i = 0; i < datum->dimensions; ++i)
            fits &= sizes.numbers[i] == 0 || sizes.numbers[i] == datum->sizes[i];
    return fits || fail(call, errorNumber::otherArray);
}

bool emptyArray(CallRecord &call, Value array) {
    ArrayDatum *datum = arrayOf(call, array);
    if (!datum) return false;
    if (!datum->open) return true;
    freeStorage(call, *datum); // the values may be known to others
    // Needed along with freeing the storage: elementInPlace tests only the size before it computes
    // an address, and `elements` is now 0.
    std::fill_n(datum->sizes, datum->dimensions, uint16_t{0});
    return true;
}

// ---- For the general calls ----

Value copyArray(CallRecord &call, Value value) {
    // The type is not checked here: the caller must pass an array.
    const auto &array = *reinterpret_cast<const ArrayDatum *>(HEAPVALUETOPOINTER(*call.heap, value));
    const size_t size = ArrayDatum::size(array.dimensions);
    void *block = newBlock(call, size, valueType::array);
    if (!block) return noValue;
    auto &copy = *static_cast<ArrayDatum *>(std::memcpy(block, &array, size));
    // The copied header still names the storage of the original. Cut off at once, or freeing one
    // array would free the elements of the other.
    copy.elements = 0;
    const Value result = HEAPPOINTERTOVALUE(*call.heap, block);
    if (array.open) return copyLevel(call, array, array.elements, copy.elements, 1) ? result : noValue;

    const size_t count = elementCount(array);
    void *elements = newBlock(call, count * array.elementSize, valueType::any);
    if (!elements) return noValue;
    clearElements(array, static_cast<std::byte *>(elements), count); // the collector may look at them
    copy.elements = HEAPPOINTERTOVALUE(*call.heap, elements).payload();
    return copyElements(call, array, blockAt(call, array.elements), static_cast<std::byte *>(elements), count)
               ? result
               : noValue;
}

// Frees the values first, since they can only be reached through the blocks, then the storage, and
// the datum last because freeStorage still reads it. Unlike emptyArray, this leaves no values to
// the collector.
void freeArray(CallRecord &call, Value value) {
    auto &array = *reinterpret_cast<ArrayDatum *>(HEAPVALUETOPOINTER(*call.heap, value));
    auto release = [&](Value element) { VALUEFREE(call, element); };
    if (array.open)
        forEachValue(call, array, array.elements, 1, release);
    else if (array.holdsValues && array.elements)
        std::for_each_n(reinterpret_cast<Value *>(blockAt(call, array.elements)), elementCount(array),
                        release);
    freeStorage(call, array);
    QVHEAPFREE(*call.heap, &array);
}

} // namespace engine
