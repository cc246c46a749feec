// Reads the pixels of a device-independent picture, whose sizes and indexes are not to be trusted.
#pragma once

#include "platform/bitmaps.h"
#include "platform/drawing/context.h"

#include <array>
#include <optional>
#include <span>
#include <vector>

namespace platform {

class DibReader {
public:
    // `bits` begins with the stored row `firstRow`. Nothing when the header is not sound or the rows are not
    // all there.
    static std::optional<DibReader> open(std::span<const std::byte> info, std::span<const std::byte> bits,
                                         int usage, int firstRow = 0, int rows = -1);

    const DibFacts &facts() const { return facts_; }
    Rect box() const { return {0, 0, facts_.size.width, facts_.size.height}; }

    // The pixels of a part, counted from the top, in the format of the context.
    Surface read(const Context &context, const Rect &part) const;

private:
    DibReader() = default;
    void unpack();

    DibFacts facts_;
    int usage_ = DIB_RGB_COLORS;
    std::span<const std::byte> table_, bits_;
    int firstRow_ = 0;
    std::vector<std::byte> unpacked_; // of run-length data: one byte a pixel
};

// A part of a surface as a picture in one piece, with a header of 40 bytes: 24 bits a pixel, or 1 bit and
// these two colours.
std::vector<std::byte> packedDib(const Surface &surface, const Rect &part, ColorRef zero, ColorRef one);

} // namespace platform
