// The source of a copy, row by row as the destination needs it: in the destination's format, stretched,
// mirrored, and shifted to where the destination's bytes begin.
#pragma once

#include "platform/drawing/raster.h"
#include "platform/surface.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace platform {

class DisplayPalette;

// How pixels change between formats.
struct PixelConversion {
    uint32_t zero = 0, one = 1; // what the bits of a monochrome source become
    uint32_t key = 0; // the source pixel that becomes 1 in a monochrome destination; all others are 0
    const DisplayPalette *palette = nullptr; // between true colour and palette indexes
};

// Boxes in pixels of their surfaces, neither empty. Column i of the destination takes column
// (i x source width) div (destination width), rows likewise; shrinking may join the columns between.
struct Stretch {
    Rect to, from;
    bool mirrorX = false, mirrorY = false;
    enum Join { drop, byAnd, byOr } join = drop;

    bool plain() const { return to.size() == from.size() && !mirrorX && !mirrorY; }
};

class SourceRows {
public:
    // `needed` is the part of stretch.to that will be asked for.
    SourceRows(const Surface &from, PixelFormat to, const Stretch &stretch, const PixelConversion &conversion,
               const Rect &needed);

    // The part of stretch.to whose pixels have a source within the surface.
    static Rect available(const Surface &from, const Stretch &stretch);
    // The part of the source that a part of stretch.to is made of.
    static Rect needed(const Stretch &stretch, const Rect &part);

    // The bytes that meet those of rowPart(left, right) of destination row y. Valid until the next call.
    const std::byte *row(int y, int left, int right);
    // Needed when a row is written from itself with an operation that reads both.
    const std::byte *copyOfRow(int y, int left, int right);

private:
    struct Range {
        int first, last; // source columns or rows; one, unless several are joined
    };
    static Range sourceOf(int i, int size, int sourceSize, bool mirrored, bool joined);

    void fetch(int sourceY, int left, int right);
    void convert();
    const std::byte *pack(int left);

    const Surface &from_;
    const PixelFormat to_;
    const Stretch stretch_;
    const PixelConversion conversion_;
    const bool asItIs_; // same format, same size: nothing to compute
    int firstColumn_ = 0;
    std::vector<Range> columns_;   // of the needed part, when stretched
    std::vector<uint32_t> pixels_; // of the row at hand
    std::vector<std::byte> bytes_;
};

// Copies pixels of the same format to `area`, each from its own place less dx, dy. All must lie within the
// surfaces, which may be one and the same.
void copyArea(Surface &to, const Boxes &area, const Surface &from, int dx, int dy);

} // namespace platform
