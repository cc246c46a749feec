// The stored form of arrays, and the cursors that stored values are written and read with.
//
// An array is a header, its chunks and its values, one behind the other. Positions count from the header:
//
//   header   u32 elements (0: open)   u16 open   u8 type, u8 kind of type   u16 element size   u16 holds
//   values
//            u32 first chunk   u32 last chunk   u16 dimensions, then for each: u16 size, u16 stride
//   chunk    u32 next, u32 previous (a ring)   u16 capacity, u16 used   the elements, at most 32 KB
//
// Behind each chunk follows, in the order of its elements, what they stand for: stored values, or, above the
// last dimension of an open array, the chunks of the next one. The element then is the position, 0 for none.
#pragma once

#include "engine/call_record.h"
#include "engine/values/stored_values.h"

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <vector>

namespace engine {

class StoredWriter {
public:
    template<class Number>
    void put(Number number) {
        put(std::as_bytes(std::span(&number, 1)));
    }
    void put(std::span<const std::byte> more) { bytes.insert(bytes.end(), more.begin(), more.end()); }
    template<class Number>
    void change(size_t position, Number number) {
        std::memcpy(&bytes[position], &number, sizeof number);
    }

    std::vector<std::byte> bytes;
    const ChangeReference *changeReference = nullptr; // before its length matters; null: all stay
};

// Never leaves its bytes. Whatever is read beyond them is zero, and nothing is sound afterwards.
class StoredReader {
public:
    explicit StoredReader(std::span<const std::byte> stored) : stored_(stored) {}

    bool sound() const { return sound_; }
    void refuse() { sound_ = false; }
    size_t position() const { return position_; }
    size_t rest() const { return stored_.size() - position_; }

    std::span<const std::byte> take(size_t count) {
        if (!sound_ || count > rest()) {
            sound_ = false;
            return {};
        }
        position_ += count;
        return stored_.subspan(position_ - count, count);
    }
    template<class Number>
    Number get() {
        Number number{};
        const std::span<const std::byte> bytes = take(sizeof number);
        if (sound_) std::memcpy(&number, bytes.data(), sizeof number);
        return number;
    }

private:
    std::span<const std::byte> stored_;
    size_t position_ = 0;
    bool sound_ = true;
};

// False, or noValue: the value cannot be stored, or what is stored is damaged.
bool writeValue(CallRecord &call, StoredWriter &writer, Value value);
Value readValue(CallRecord &call, StoredReader &reader, unsigned depth);
bool writeArray(CallRecord &call, StoredWriter &writer, Value array);
Value readArray(CallRecord &call, StoredReader &reader, unsigned depth);
bool copyValue(StoredReader &from, StoredWriter &to, const ChangeReference &change, unsigned depth);
bool copyArray(StoredReader &from, StoredWriter &to, const ChangeReference &change, unsigned depth);

} // namespace engine
