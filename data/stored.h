// Stored: the building blocks of records in a book file.
//
// A record in memory is its file form: little-endian, packed, at any address. Every field is made of bytes,
// so it reads and is assigned like a plain number (`page->id`, `book->pageCount += 1`) and needs no
// alignment; take a copy by its plain type (`std::uint16_t count = list->count`) where a value is to be kept.
#pragma once

#include <algorithm>
#include <bit>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>
#include <type_traits>

namespace data {

static_assert(std::endian::native == std::endian::little, "Records are used in their file form.");

template<class Number>
class Stored {
public:
    Stored() = default;
    Stored(Number value) { *this = value; }

    operator Number() const {
        Number value;
        std::memcpy(&value, bytes, sizeof value);
        return value;
    }
    Stored &operator=(Number value) {
        std::memcpy(bytes, &value, sizeof value);
        return *this;
    }
    Stored &operator+=(Number value) { return *this = static_cast<Number>(*this + value); }
    Stored &operator-=(Number value) { return *this = static_cast<Number>(*this - value); }
    Stored &operator|=(Number value) { return *this = static_cast<Number>(*this | value); }
    Stored &operator&=(Number value) { return *this = static_cast<Number>(*this & value); }
    Stored &operator++() { return *this += 1; }
    Stored &operator--() { return *this -= 1; }

private:
    std::uint8_t bytes[sizeof(Number)];
};

// The place of a Record (without its class word) in the same segment; 0 is none. The store turns it into a
// pointer.
template<class Record>
struct Near {
    Stored<std::uint16_t> offset;

    Near() = default;
    explicit Near(std::uint16_t offset) : offset(offset) {}
    template<class Other>
    requires std::is_void_v<Record> Near(Near<Other> other) : offset(other.offset) {}

    explicit operator bool() const { return offset != 0; }
    friend bool operator==(Near a, Near b) { return a.offset == b.offset; }
};

// The place of a record anywhere in the book, for as long as it exists; all zero is none.
struct ObjRef {
    Stored<std::uint16_t> offset, segment;

    ObjRef() = default;
    ObjRef(std::uint16_t segment, std::uint16_t offset) : offset(offset), segment(segment) {}
    explicit ObjRef(std::uint32_t number)
        : ObjRef(static_cast<std::uint16_t>(number >> 16), static_cast<std::uint16_t>(number)) {}

    std::uint32_t number() const { return std::uint32_t{segment} << 16 | offset; }
    explicit operator bool() const { return number() != 0; }
    friend bool operator==(ObjRef a, ObjRef b) { return a.number() == b.number(); }
    friend auto operator<=>(ObjRef a, ObjRef b) { return a.number() <=> b.number(); }
};

struct StoredPoint {
    Stored<std::int16_t> x, y;
};

struct StoredRectangle {
    Stored<std::int16_t> left, top, right, bottom;
};

struct StoredColor {
    std::uint8_t red, green, blue, zero;
};

// A text in a field of fixed size, ended by a NUL unless it fills the field.
template<std::size_t size>
class StoredText {
public:
    operator std::string_view() const {
        return {bytes, static_cast<std::size_t>(std::find(bytes, bytes + size, 0) - bytes)};
    }

    // A longer text is cut; callers that must refuse it check before.
    StoredText &operator=(std::string_view text) {
        std::fill(std::copy_n(text.data(), std::min(size, text.size()), bytes), bytes + size, 0);
        return *this;
    }

private:
    char bytes[size];
};

// What stands behind a record: count items, which the caller has checked against the end of the block.
template<class Item, class Record>
std::span<Item> behind(Record *record, std::size_t count) {
    return {reinterpret_cast<Item *>(record + 1), count};
}

// The same for a count that is not checked yet, in a record that takes up `size` bytes: as many as there are.
template<class Item, class Record>
std::span<Item> itemsBehind(Record &record, std::size_t size, std::size_t count) {
    const std::size_t room = std::max(size, sizeof record) - sizeof record;
    return behind<Item>(&record, std::min(count, room / sizeof(Item)));
}

} // namespace data
