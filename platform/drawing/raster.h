// The inner loops behind all drawing. A pixel is joined from pattern, source and destination bit by bit, by a
// truth table: result bit = bit (4 P + 2 S + D) of it. This works on bytes, whatever the surface's format, so
// there are three loops in all: fill, copy, and one for every other table.
//
// Nothing here clips: boxes must lie within the surface.
#pragma once

#include "platform/boxes.h"
#include "platform/surface.h"

#include <array>
#include <cstddef>
#include <cstdint>

namespace platform {

using Truth = uint8_t;
inline constexpr Truth truthPattern = 0xF0, truthSource = 0xCC, truthInvert = 0x55;

constexpr bool needsPattern(Truth table) {
    return ((table >> 4 ^ table) & 0x0F) != 0;
}
constexpr bool needsSource(Truth table) {
    return ((table >> 2 ^ table) & 0x33) != 0;
}
constexpr bool needsDestination(Truth table) {
    return ((table >> 1 ^ table) & 0x55) != 0;
}
// A pen operation (R2_...) as such a table: result bit = bit (2 P + D) of (number - 1).
constexpr Truth truthOfPenOperation(int operation) {
    const int bits = operation - 1;
    return static_cast<Truth>((bits & 3) * 0b0101 | (bits >> 2 & 3) * 0b01010000);
}

// Eight by eight pixels that repeat over a surface, in its format.
class Pattern {
public:
    using Cell = std::array<std::array<uint32_t, 8>, 8>;

    Pattern(PixelFormat format, uint32_t pixel);                 // one colour
    Pattern(PixelFormat format, const Cell &cell, Point origin); // the cell's corner lies at the origin

    // The bytes that repeat along a row, from the surface's left edge on.
    static constexpr size_t period = 32;
    const std::byte *row(int y) const { return rows_[y & rowMask_].data(); }
    bool plain() const { return rowMask_ == 0; }

private:
    void setRow(PixelFormat format, int row, const std::array<uint32_t, 8> &pixels);

    int rowMask_;
    std::array<std::array<std::byte, 2 * period>, 8> rows_; // one colour needs and fills only the first
};

// A pattern and how it meets the pixels that are there, made ready to fill many boxes.
class Ink {
public:
    // The table must not need a source. Pixels whose bits are 0 in the mask stay as they are.
    Ink(PixelFormat format, const Pattern &pattern, Truth table, const Pattern *mask = nullptr);
    Ink(PixelFormat format, uint32_t pixel, Truth table = truthPattern)
        : Ink(format, Pattern(format, pixel), table) {}

    // What is filled has one colour then, whatever was there.
    bool isPlain() const { return blind_ && rowMask_ == 0; }

private:
    friend void fillBox(Surface &to, const Rect &box, const Ink &ink);

    // New pixel = constant ^ (factor & old pixel); both repeat as the pattern does.
    struct Row {
        std::array<std::byte, 2 * Pattern::period> constant, factor;
    };
    bool blind_; // the old pixel does not matter
    int rowMask_;
    std::array<Row, 8> rows_;
};

// The bytes of a row that hold the pixels from left to right; only a monochrome row has masks.
struct RowPart {
    size_t first, count;
    std::byte firstMask{0xFF}, lastMask{0xFF};
};
RowPart monochromePart(int left, int right);
inline RowPart rowPart(PixelFormat format, int left, int right) {
    const auto l = static_cast<size_t>(left), count = static_cast<size_t>(right - left);
    switch (format) {
    case PixelFormat::colour: return {l * 4, count * 4};
    case PixelFormat::index: return {l, count};
    case PixelFormat::mono: break;
    }
    return monochromePart(left, right);
}

// Pixels as such bytes, the first one standing for pixel `left`. Bits beside them become 0.
void packPixels(PixelFormat format, std::span<const uint32_t> pixels, int left, std::byte *out);

void fillBox(Surface &to, const Rect &box, const Ink &ink);

// One row of a copy, plain or by a table that needs the source. `from` points to the byte that meets the
// first byte of the part.
void copyRow(Surface &to, int y, const RowPart &part, const std::byte *from);
void joinRow(Surface &to, int y, const RowPart &part, const std::byte *from, const Pattern &pattern,
             Truth table);

// Visits the rows of an area, box by box: visit(y, left, right). Backwards is what a copy within one surface
// needs when it moves pixels down, or right along a row, so that none is overwritten before it was read.
template<class Visit>
void eachRow(const Boxes &area, bool backwards, Visit visit) {
    const auto boxes = area.list();
    const auto at = [&](size_t i) -> const Rect & { return boxes[backwards ? boxes.size() - 1 - i : i]; };
    for (size_t first = 0, last = 0; first < boxes.size(); first = last) {
        const Rect &band = at(first);
        while (last < boxes.size() && at(last).top == band.top) ++last;
        for (int n = 0; n < band.height(); ++n) {
            const int y = backwards ? band.bottom - 1 - n : band.top + n;
            for (size_t i = first; i < last; ++i) visit(y, at(i).left, at(i).right);
        }
    }
}

} // namespace platform
