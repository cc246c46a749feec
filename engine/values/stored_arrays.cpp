/*
 * Turns arrays in the heap into a run of bytes, reads such bytes into new arrays, and copies them
 * with references changed. ArrayWriter, ArrayReader and ArrayCopier go through header, chunks and
 * contents in the same order, so a change to the form concerns all three. Elements that are values
 * go to writeValue, readValue or copyValue, which come back here for an array inside an array.
 * Writer and copier fill in links and positions once the place is known; the reader only moves
 * forward and compares positions with where it stands.
 */
#include "engine/values/stored_arrays.h"

#include "engine/values/arrays.h"
#include "engine/values/datum.h"
#include "engine/values/operations.h"

#include <algorithm>

namespace engine {
namespace {

// With elements of one byte a chunk takes 32,768 of them, which still fits the 16 bits of capacity
// and used.
constexpr size_t largestChunk = 32768;
// The kind of the type of the elements; constraint and keyword types are stored less 34.
constexpr uint8_t kindValueType = 1, kindOther = 2, firstOther = 34;
// The fields before them take 4 + 2 + 1 + 1 + 2 + 2 = 12 bytes, so these offsets depend on the
// order of the puts in ArrayWriter::write and ArrayCopier::copy.
constexpr size_t firstChunkField = 12, lastChunkField = 16; // of the header

// Writes the chunks of one level, each linked with its neighbours.
class ChunkRing {
public:
    ChunkRing(StoredWriter &writer, size_t array) : writer_(writer), array_(array) {}

    // The answer is where the elements stand.
    size_t add(const std::byte *elements, size_t count, size_t elementSize) {
        const auto chunk = static_cast<uint32_t>(writer_.bytes.size() - array_);
        // 0 can mean "no chunk yet" because position 0 is the header. The first chunk becomes its
        // own next and previous, a ring of one.
        if (!first_) first_ = last_ = chunk;
        // With chunks at 26 and 100, a third one at 200 is written with next 26 and previous 100;
        // the two changes below then set the next of 100 and the previous of 26 to 200.
        writer_.put(first_);
        writer_.put(last_);
        writer_.put(static_cast<uint16_t>(count));
        writer_.put(static_cast<uint16_t>(count));
        const size_t place = writer_.bytes.size();
        writer_.put({elements, count * elementSize});
        if (chunk != first_) writer_.change(array_ + last_, chunk);
        writer_.change(array_ + first_ + sizeof(uint32_t), chunk);
        last_ = chunk;
        return place;
    }
    void tellHeader() {
        writer_.change(array_ + firstChunkField, first_);
        writer_.change(array_ + lastChunkField, last_);
    }

private:
    StoredWriter &writer_;
    size_t array_;
    uint32_t first_ = 0, last_ = 0;
};

class ArrayWriter {
public:
    ArrayWriter(CallRecord &call, StoredWriter &writer, const ArrayDatum &array)
        : call_(call), writer_(writer), array_(array), origin_(writer.bytes.size()) {}

    bool write() {
        writer_.put(static_cast<uint32_t>(array_.open ? 0 : elementCount(array_)));
        writer_.put(uint16_t{array_.open});
        const bool isValue = isValueType(array_.elementType);
        writer_.put(static_cast<uint8_t>(isValue ? array_.elementType : array_.elementType - firstOther));
        writer_.put(isValue ? kindValueType : kindOther);
        writer_.put(array_.elementSize);
        writer_.put(uint16_t{array_.holdsValues});
        // The chunks come behind the dimensions, so their positions are not known yet; tellHeader
        // overwrites these 8 bytes.
        writer_.put(uint64_t{0}); // first and last chunk
        writer_.put(array_.dimensions);
        for (size_t i = 0; i < array_.dimensions; ++i) {
            size_t stride = 1;
            // The product of the sizes behind this dimension: sizes 3, 4 and 5 give the strides
            // 20, 5 and 1.
            for (size_t j = i + 1; j < array_.dimensions && !array_.open; ++j) stride *= array_.sizes[j];
            // The field has 16 bits. Sizes 2, 300 and 300 would need 90,000 for the first stride,
            // so such an array is not stored.
            if (stride > 0xFFFF) {
                CDBSETPLERR(call_, errorNumber::arrayMisused);
                return false;
            }
            writer_.put(array_.sizes[i]);
            writer_.put(static_cast<uint16_t>(array_.open ? 0 : stride));
        }
        const std::byte *block = call_.heap->base + array_.elements;
        // The elements of a fixed array stand in one run over all dimensions, so they are written
        // as if they were the last dimension. An open array starts with the level of its first
        // one.
        if (!array_.open) return writeChunks(block, elementCount(array_), array_.dimensions);
        return writeLevel(array_.elements, 1);
    }

private:
    uint32_t position() const { return static_cast<uint32_t>(writer_.bytes.size() - origin_); }

    bool writeLevel(uint32_t payload, size_t dimension) {
        // Only the first dimension can come here without a level, since writeContents skips empty
        // positions. It still gets one chunk, with no elements.
        if (!payload) return writeChunks(nullptr, 0, dimension);
        const auto &level = *reinterpret_cast<const ArrayLevel *>(call_.heap->base + payload);
        return writeChunks(reinterpret_cast<const std::byte *>(&level + 1), level.used, dimension);
    }

    bool writeChunks(const std::byte *elements, size_t count, size_t dimension) {
        const bool last = dimension == array_.dimensions;
        const size_t size = last ? array_.elementSize : sizeof(uint32_t);
        const size_t most = largestChunk / size;
        ChunkRing chunks(writer_, origin_);
        // Runs at least once, because the reader and the copier expect a chunk even where there
        // are no elements. With elements of 8 bytes a chunk takes 4,096, so 10,000 are split into
        // 4,096, 4,096 and 1,808.
        do {
            const size_t part = std::min(count, most);
            // The contents of a chunk must be complete before the next chunk is added: the reader
            // looks for the next one directly behind them.
            if (!writeContents(elements, part, chunks.add(elements, part, size), dimension)) return false;
            elements += part * size;
            count -= part;
        } while (count);
        // The header knows only the ring of the first dimension; deeper rings are found through
        // the elements of the level above.
        if (dimension == 1 || !array_.open) chunks.tellHeader();
        return true;
    }

    // What the elements of a chunk stand for, behind it.
    bool writeContents(const std::byte *elements, size_t count, size_t slots, size_t dimension) {
        const bool last = dimension == array_.dimensions;
        if (last && !array_.holdsValues) return true;
        for (size_t i = 0; i < count; ++i) {
            const uint32_t word = reinterpret_cast<const uint32_t *>(elements)[i];
            // A level that was never made: its element stays 0 in the chunk, and nothing is
            // written for it.
            if (!last && !word) continue;
            // The chunk still holds the word from the heap, which means nothing outside it. The
            // position has to be taken before the content is written, as that is where the content
            // begins.
            writer_.change(slots + i * sizeof word, position());
            if (!(last ? writeValue(call_, writer_, Value(word)) : writeLevel(word, dimension + 1)))
                return false;
        }
        return true;
    }

    CallRecord &call_;
    StoredWriter &writer_;
    const ArrayDatum &array_;
    size_t origin_;
};

// Everything must stand exactly where the writer puts it. So nothing is read twice, and no position can lead
// astray.
class ArrayReader {
public:
    ArrayReader(CallRecord &call, StoredReader &reader, unsigned depth)
        : call_(call), reader_(reader), depth_(depth), origin_(reader.position()) {}

    Value read() {
        const auto count = reader_.get<uint32_t>();
        const bool open = reader_.get<uint16_t>();
        const auto code = reader_.get<uint8_t>(), kind = reader_.get<uint8_t>();
        const auto size = reader_.get<uint16_t>();
        holdsValues_ = reader_.get<uint16_t>();
        const auto first = reader_.get<uint32_t>();
        reader_.get<uint32_t>(); // the last chunk is found on the way
        dimensions_ = reader_.get<uint16_t>();
        std::vector<uint16_t> sizes;
        uint64_t product = 1;
        for (size_t i = 0; i < dimensions_ && reader_.sound(); ++i) {
            sizes.push_back(reader_.get<uint16_t>());
            // Held at the largest 32-bit number, so that neither a long row of sizes nor the
            // multiplication by the element size below overflows 64 bits.
            product = std::min<uint64_t>(product * sizes.back(), UINT32_MAX);
            reader_.get<uint16_t>(); // the stride follows from the sizes
        }
        // All elements of a fixed array are stored, so it cannot have more than there are bytes.
        if (!reader_.sound() || !size ||
            (!open && (product != count || !count || product * size > reader_.rest())))
            return noValue;
        // ArrayWriter sets one of the two bits. With neither of them the code has another
        // numbering: below 33 it is the type itself, from there on one less than the type, so 33
        // is read as 34.
        const auto type = static_cast<TypeCode>(kind & kindValueType ? code
                                                : kind & kindOther   ? code + firstOther
                                                : code < 33          ? code
                                                                     : code + 1);
        // The stored sizes of an open array are ignored; it gets its extent from the elements
        // stored into it.
        if (open) std::ranges::fill(sizes, uint16_t{0});
        const Value value = VALUENEWARRAY(call_, type, size, sizes);
        if (!value) return noValue;
        array_ = reinterpret_cast<ArrayDatum *>(HEAPVALUETOPOINTER(*call_.heap, value));
        // Whether elements are values follows from the type of the new array. If the header says
        // otherwise, they would be read in the wrong form.
        if (array_->holdsValues != holdsValues_ || first != position()) return noValue;
        index_.assign(dimensions_, 1);
        // A fixed array must bring exactly `count` elements. With more of them, advance would
        // start again at the first index and overwrite it.
        return readChunks(1) && (open || seen_ == count) ? value : noValue;
    }

private:
    uint32_t position() const { return static_cast<uint32_t>(reader_.position() - origin_); }

    // Stores the elements one by one through the calls that scripts use: an open array grows by itself.
    bool readChunks(size_t dimension) {
        const bool last = !array_->open || dimension == dimensions_;
        const size_t size = last ? array_->elementSize : sizeof(uint32_t);
        const uint32_t first = position();
        // Each round takes at least the 12 bytes of a chunk's head and the next chunk must begin
        // right where the reading stopped, so a false link cannot lead round in circles.
        for (uint32_t next = first; next == position();) {
            next = reader_.get<uint32_t>();
            reader_.get<uint32_t>();
            const auto capacity = reader_.get<uint16_t>(), used = reader_.get<uint16_t>();
            // Takes the whole capacity, because the contents stand behind the unused room too.
            // Only the first `used` elements are read.
            const std::span<const std::byte> elements = reader_.take(capacity * size);
            if (!reader_.sound() || used > capacity) return false;
            for (size_t i = 0; i < used; ++i)
                if (!readElement(elements.data() + i * size, dimension, last)) return false;
            if (next == first) return true;
        }
        return false;
    }

    bool readElement(const std::byte *element, size_t dimension, bool last) {
        uint32_t place = 0;
        if (!last || holdsValues_) std::memcpy(&place, element, sizeof place);
        if (!last) {
            // 0 is a missing level: nothing is read, but its index is still passed over below.
            if (place && (place != position() || !readInner(dimension + 1))) return false;
        } else {
            Value value;
            if (holdsValues_) {
                // The stored word is only a position to compare; the element that goes into the
                // array is the new value made from the bytes there.
                value = place == position() ? readValue(call_, reader_, depth_ + 1) : noValue;
                if (!value) return false;
                element = reinterpret_cast<const std::byte *>(&value);
            }
            ++seen_;
            if (!VALUEARRAYSET(call_, Value(HEAPPOINTERTOVALUE(*call_.heap, array_)), {index_}, element))
                return false;
        }
        advance(dimension);
        return true;
    }

    bool readInner(size_t dimension) {
        // Dimensions count from 1, index_ from 0. Each inner level begins again at its first
        // element.
        index_[dimension - 1] = 1;
        return readChunks(dimension);
    }

    // On to the next element of this dimension; in a fixed array over all dimensions. Behind the 65,535th one
    // comes 0, which no array takes.
    void advance(size_t dimension) {
        if (array_->open) {
            ++index_[dimension - 1];
            return;
        }
        // The last dimension runs fastest: with sizes 2 and 3 the order is 1,1 then 1,2 then 1,3
        // then 2,1. Behind the last element all indexes are 1 again.
        for (size_t i = dimensions_; i-- > 0;) {
            if (index_[i] < array_->sizes[i]) {
                ++index_[i];
                return;
            }
            index_[i] = 1;
        }
    }

    CallRecord &call_;
    StoredReader &reader_;
    unsigned depth_;
    size_t origin_;
    bool holdsValues_ = false;
    size_t dimensions_ = 0;
    // Kept while readValue makes further values in the same heap, so the datum must not move
    // meanwhile.
    ArrayDatum *array_ = nullptr;
    std::vector<uint16_t> index_; // of the element that is read next
    size_t seen_ = 0;
};

// Copies the stored form with other references in it, after which nothing stands where it was.
class ArrayCopier {
public:
    ArrayCopier(StoredReader &from, StoredWriter &to, const ChangeReference &change, unsigned depth)
        : from_(from), to_(to), change_(change), depth_(depth), oldArray_(from.position()),
          newArray_(to.bytes.size()) {}

    bool copy() {
        to_.put(from_.get<uint32_t>());
        to_.put(open_ = from_.get<uint16_t>());
        to_.put(from_.get<uint16_t>()); // the type
        to_.put(elementSize_ = from_.get<uint16_t>());
        to_.put(holdsValues_ = from_.get<uint16_t>());
        // The old chunk positions only keep the room; tellHeader replaces them at the end of the
        // first dimension.
        to_.put(from_.get<uint64_t>());
        to_.put(dimensions_ = from_.get<uint16_t>());
        to_.put(from_.take(dimensions_ * sizeof(uint32_t)));
        // copyContent reads 4 bytes from an element that holds a value, so its size must be that
        // of a Value. The limit on dimensions also bounds the recursion of copyChunks.
        const bool isSound = from_.sound() && dimensions_ && dimensions_ <= mostDimensions &&
                             (!holdsValues_ || elementSize_ == sizeof(Value));
        return isSound && copyChunks(1);
    }

private:
    bool copyChunks(size_t dimension) {
        const bool last = !open_ || dimension == dimensions_;
        const size_t size = last ? elementSize_ : sizeof(uint32_t);
        const size_t first = from_.position() - oldArray_;
        ChunkRing chunks(to_, newArray_);
        // The links are not followed, only compared with the first chunk to find the end of the
        // ring. If that never comes, the reader runs out of bytes and the copy fails.
        for (size_t next = 0; next != first;) {
            next = from_.get<uint32_t>();
            from_.get<uint32_t>();
            const auto capacity = from_.get<uint16_t>(), used = from_.get<uint16_t>();
            const std::span<const std::byte> elements = from_.take(capacity * size);
            if (!from_.sound() || used > capacity) return false;
            // Only the used elements go over, so a chunk with capacity 10 and 3 in use has
            // capacity 3 in the copy.
            const size_t place = chunks.add(elements.data(), used, size);
            for (size_t i = 0; i < used && (!last || holdsValues_); ++i)
                if (!copyContent(elements.data() + i * size, place + i * size, dimension)) return false;
        }
        if (dimension == 1) chunks.tellHeader();
        return true;
    }

    // What an element stands for, behind its chunk.
    bool copyContent(const std::byte *element, size_t place, size_t dimension) {
        uint32_t old = 0;
        std::memcpy(&old, element, sizeof old);
        if (!old) return true;
        // The old position serves only to tell that there is a content; the new one is the present
        // end of the copy.
        to_.change(place, static_cast<uint32_t>(to_.bytes.size() - newArray_));
        if (open_ && dimension < dimensions_) return copyChunks(dimension + 1);
        return copyValue(from_, to_, change_, depth_ + 1);
    }

    StoredReader &from_;
    StoredWriter &to_;
    const ChangeReference &change_;
    unsigned depth_;
    size_t oldArray_, newArray_; // where they begin
    uint16_t open_ = 0, elementSize_ = 0, holdsValues_ = 0, dimensions_ = 0;
};

} // namespace

// `array` must be an array value, as its datum is taken for an ArrayDatum without a test. After
// false, the writer holds a part of the array.
bool writeArray(CallRecord &call, StoredWriter &writer, Value array) {
    return ArrayWriter(call, writer,
                       *reinterpret_cast<const ArrayDatum *>(HEAPVALUETOPOINTER(*call.heap, array)))
        .write();
}

Value readArray(CallRecord &call, StoredReader &reader, unsigned depth) {
    return ArrayReader(call, reader, depth).read();
}

bool copyArray(StoredReader &from, StoredWriter &to, const ChangeReference &change, unsigned depth) {
    return ArrayCopier(from, to, change, depth).copy();
}

} // namespace engine
