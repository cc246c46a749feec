#include "platform/drawing/display_palette.h"

namespace platform {

uint8_t DisplayPalette::place(uint32_t pixel, int &changed) {
    const uint8_t there = nearest(pixel);
    const bool inUse = there < firstFree + used_ || there > lastFree;
    if ((inUse && pixels_[there] == pixel) || firstFree + used_ > lastFree) return there;
    const int taken = firstFree + used_++;
    if (pixels_[taken] != pixel) ++changed;
    pixels_[taken] = pixel;
    return static_cast<uint8_t>(taken);
}

uint8_t DisplayPalette::nearest(uint32_t pixel) const {
    int best = 0;
    for (int i = 1; i < 256; ++i)
        if (colourDistance(pixels_[i], pixel) < colourDistance(pixels_[best], pixel)) best = i;
    return static_cast<uint8_t>(best);
}

uint8_t DisplayPalette::nearestFixed(uint32_t pixel) const {
    int best = 0;
    for (int i = 1; i < 256; ++i)
        if ((i < firstFree || i > lastFree) &&
            colourDistance(pixels_[i], pixel) < colourDistance(pixels_[best], pixel))
            best = i;
    return static_cast<uint8_t>(best);
}

} // namespace platform
