// The forms in which things lie on the evaluation stack, and the C++ types that stand for them.
//
//   Value                  a value word
//   std::string_view       raw String: the far address of characters that end with a NUL. The null value has
//                          no data()
//   engine::Number         raw Number: a word that is 1 for an integer, then the integer or an 8-byte real
//   double                 raw Double, raw Float
//   bool                   raw Bool
//   int16_t, uint16_t      the other raw forms of 2 bytes: signed for Int alone; keywords are their numbers
//   int32_t, uint32_t      the other raw forms of 4 bytes: signed for Long alone
//   engine::Point          raw Point
//   platform::FarAddress   raw Pointer
//   ChunkRange             a chunk descriptor: five words, then a raw Dword or an object
//
// The stack grows down, and what takes several words has the lowest one at the lowest address.
#pragma once

#include "app/runtime/runtime.h"
#include "data/types.h"
#include "engine/values/native.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string_view>
#include <type_traits>

namespace app {

enum class StackForm : uint8_t {
    none,
    value,
    text,
    number,
    real,
    boolean,
    signedWord,
    word,
    signedLong,
    dword,
    point,
    pointer,
    chunk
};

// Some characters of a text that lies in memory or in an object, as chunk instructions leave them on the
// stack.
struct ChunkRange {
    uint16_t kind = 0;           // engine::ChunkType
    uint16_t missingOutside = 0; // lines before the missing items, or items before the missing lines
    uint16_t start = 0, length = 0;
    uint16_t missing = 0; // items or lines that the text needs before the chunk could begin
    uint16_t holder[2] = {};

    bool isThere() const { return missing == 0 && missingOutside == 0; }

    // The far address of the text, or the object as a value word.
    uint32_t holderWord() const { return holder[0] | uint32_t{holder[1]} << 16; }
    void setHolder(uint32_t word) {
        holder[0] = static_cast<uint16_t>(word);
        holder[1] = static_cast<uint16_t>(word >> 16);
    }
};
static_assert(sizeof(ChunkRange) == 14);

template<class T>
inline constexpr StackForm stackForm = StackForm::none;
template<>
inline constexpr StackForm stackForm<engine::Value> = StackForm::value;
template<>
inline constexpr StackForm stackForm<std::string_view> = StackForm::text;
template<>
inline constexpr StackForm stackForm<engine::Number> = StackForm::number;
template<>
inline constexpr StackForm stackForm<double> = StackForm::real;
template<>
inline constexpr StackForm stackForm<bool> = StackForm::boolean;
template<>
inline constexpr StackForm stackForm<int16_t> = StackForm::signedWord;
template<>
inline constexpr StackForm stackForm<uint16_t> = StackForm::word;
template<>
inline constexpr StackForm stackForm<int32_t> = StackForm::signedLong;
template<>
inline constexpr StackForm stackForm<uint32_t> = StackForm::dword;
template<>
inline constexpr StackForm stackForm<engine::Point> = StackForm::point;
template<>
inline constexpr StackForm stackForm<platform::FarAddress> = StackForm::pointer;
template<>
inline constexpr StackForm stackForm<ChunkRange> = StackForm::chunk;

// The form of a type of data/types.tsv, negative for its raw form.
constexpr StackForm formOf(int type) {
    if (type > 0) return StackForm::value;
    const auto *row = std::ranges::lower_bound(data::types, -type, {}, &data::Type::number);
    switch (-type) {
    case data::type::Void: return StackForm::none;
    case data::type::String: return StackForm::text;
    case data::type::Number: return StackForm::number;
    case data::type::Bool: return StackForm::boolean;
    case data::type::Int: return StackForm::signedWord;
    case data::type::Long: return StackForm::signedLong;
    case data::type::Point: return StackForm::point;
    case data::type::Pointer: return StackForm::pointer;
    default:
        return row->rawSize == 2 ? StackForm::word : row->rawSize == 8 ? StackForm::real : StackForm::dword;
    }
}

constexpr int sizeOf(StackForm form) {
    switch (form) {
    case StackForm::none: return 0;
    case StackForm::number: return 10;
    case StackForm::chunk: return 14;
    case StackForm::real: return 8;
    case StackForm::boolean:
    case StackForm::signedWord:
    case StackForm::word: return 2;
    default: return 4;
    }
}

// Plain items at any address.
template<class T>
T get(const std::byte *at) {
    T item;
    std::memcpy(&item, at, sizeof item);
    return item;
}
template<class T>
void put(std::byte *at, T item) {
    std::memcpy(at, &item, sizeof item);
}

// Numbers are always moved as 2 + 8 bytes: the processor can't forward parts that were written otherwise, and
// a loop would take more than twice as long.
inline engine::Number loadNumber(const std::byte *at) {
    uint16_t isInteger;
    engine::Number number;
    std::memcpy(&isInteger, at, 2);
    std::memcpy(&number.real, at + 2, 8);
    std::memcpy(&number.integer, &number.real, 4);
    number.isInteger = isInteger;
    return number;
}
inline void storeInteger(std::byte *at, int32_t number) {
    put<uint16_t>(at, 1);
    put<uint64_t>(at + 2, static_cast<uint32_t>(number));
}
inline void storeReal(std::byte *at, double number) {
    put<uint16_t>(at, 0);
    put(at + 2, number);
}
inline void storeNumber(std::byte *at, const engine::Number &number) {
    if (number.isInteger)
        storeInteger(at, number.integer);
    else
        storeReal(at, number.real);
}

// The characters at a far address that came from the stack: up to their NUL, or up to the end of their block.
// For a text in the heap it costs nothing to know their number.
std::string_view textAt(const Runtime &runtime, platform::FarAddress address);

// Words on the stack may come from damaged code. The value itself, or null for one that names nothing.
inline engine::Value sound(const Runtime &runtime, engine::Value value) {
    const bool isInHeap = value.isHeapValue() || value.type() == engine::valueType::propertyEnumeration;
    return isInHeap && !HeapCheckValue(*runtime.call.heap, value) ? engine::nullValue : value;
}

// The object that holds the characters.
inline engine::Value objectOf(const Runtime &runtime, const ChunkRange &chunk) {
    return sound(runtime, engine::Value(chunk.holderWord()));
}

template<class T>
T load(const Runtime &runtime, const std::byte *at) {
    if constexpr (std::is_same_v<T, engine::Number>) {
        return loadNumber(at);
    } else if constexpr (std::is_same_v<T, bool>) {
        return load<uint16_t>(runtime, at) != 0;
    } else if constexpr (std::is_same_v<T, engine::Value>) {
        return sound(runtime, get<engine::Value>(at));
    } else if constexpr (std::is_same_v<T, std::string_view>) {
        return textAt(runtime, load<platform::FarAddress>(runtime, at));
    } else {
        return get<T>(at);
    }
}

} // namespace app
