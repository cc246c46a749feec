// How the arguments of a script become those of a C++ function, and its result a word again. Texts and
// records are resolved with their bounds; an address that leads nowhere gives an empty one.
#pragma once

#include "platform/far_space.h"
#include "platform/geometry.h"
#include "platform/handles.h"

#include <array>
#include <bit>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <type_traits>
#include <vector>

namespace platform {

// Records of 16-bit numbers, as points and rectangles are for scripts. All of them, or nothing is stored.
void storeWords(FarAddress to, std::span<const int> words);
std::vector<int> wordsAt(FarAddress from, size_t count); // signed; zeros when they are out of reach

inline Rect rectAt(FarAddress from) {
    const std::vector<int> words = wordsAt(from, 4);
    return {words[0], words[1], words[2], words[3]};
}
inline void storeRect(FarAddress to, const Rect &rect) {
    storeWords(to, std::array{rect.left, rect.top, rect.right, rect.bottom});
}

template<class T>
struct ScriptArgument;
template<class T>
requires std::is_integral_v<T> || std::is_enum_v<T>
struct ScriptArgument<T> {
    static T from(int64_t word) { return static_cast<T>(word); }
    static int64_t to(T value) { return static_cast<int64_t>(value); }
};
template<class Kind>
struct ScriptArgument<Handle<Kind>> {
    static Handle<Kind> from(int64_t word) { return Handle<Kind>(static_cast<uint16_t>(word)); }
    static int64_t to(Handle<Kind> value) { return value.number(); }
};
template<>
struct ScriptArgument<FarAddress> {
    static FarAddress from(int64_t word) { return FarAddress(static_cast<uint32_t>(word)); }
    static int64_t to(FarAddress value) { return value.value; }
};
template<>
struct ScriptArgument<std::string_view> {
    static std::string_view from(int64_t word) {
        return farSpace().resolveText(FarAddress(static_cast<uint32_t>(word)));
    }
};

// Their bits.
template<>
struct ScriptArgument<float> {
    static float from(int64_t word) { return std::bit_cast<float>(static_cast<int32_t>(word)); }
    static int64_t to(float value) { return std::bit_cast<int32_t>(value); }
};
template<>
struct ScriptArgument<double> {
    static double from(int64_t word) { return std::bit_cast<double>(word); }
    static int64_t to(double value) { return std::bit_cast<int64_t>(value); }
};

// A pair travels in one long: x or the width in its low half.
template<>
struct ScriptArgument<Point> {
    static Point from(int64_t word) { return {static_cast<int16_t>(word), static_cast<int16_t>(word >> 16)}; }
    static int64_t to(Point point) {
        return static_cast<uint32_t>(point.y) << 16 | static_cast<uint16_t>(point.x);
    }
};
template<>
struct ScriptArgument<Size> {
    static int64_t to(Size size) { return ScriptArgument<Point>::to({size.width, size.height}); }
};

template<>
struct ScriptArgument<const Rect &> {
    static Rect from(int64_t word) { return rectAt(FarAddress(static_cast<uint32_t>(word))); }
};
template<>
struct ScriptArgument<std::optional<Rect>> {
    static std::optional<Rect> from(int64_t word) {
        return word ? std::optional(ScriptArgument<const Rect &>::from(word)) : std::nullopt;
    }
};
// One that the function changes goes back to its place after the call.
template<>
struct ScriptArgument<Rect &> {
    struct Changing {
        const FarAddress place;
        Rect rect = rectAt(place);
        ~Changing() { storeRect(place, rect); }
        operator Rect &() { return rect; }
    };
    static Changing from(int64_t word) { return {FarAddress(static_cast<uint32_t>(word))}; }
};

} // namespace platform
