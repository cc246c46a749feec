/*
 * Finds entries by colour distance alone, through all 256, and hands out those between the fixed
 * colours to colours that have no exact match.
 */
#include "platform/drawing/display_palette.h"

#include <algorithm>

namespace platform {

uint8_t DisplayPalette::place(uint32_t pixel, int &changed) {
    uint8_t found = nearest(pixel);
    const auto free = std::find(used_.begin() + firstFree, used_.begin() + lastFree + 1, false);
    if (pixels_[found] != pixel && free <= used_.begin() + lastFree) {
        found = static_cast<uint8_t>(free - used_.begin());
        pixels_[found] = pixel;
        ++changed;
    }
    // Marked also when it was found and not taken, so that a later call can't give this entry
    // another colour.
    used_[found] = true;
    return found;
}

uint8_t DisplayPalette::nearest(uint32_t pixel) const {
    int best = 0;
    for (int i = 1; i < 256; ++i)
        if (colourDistance(pixels_[i], pixel) < colourDistance(pixels_[best], pixel)) best = i;
    return static_cast<uint8_t>(best);
}

uint8_t DisplayPalette::nearestFixed(uint32_t pixel) const {
    // Entry 0 is a fixed one, so the search begins, and stays, among those.
    int best = 0;
    for (int i = 1; i < 256; ++i)
        if ((i < firstFree || i > lastFree) &&
            colourDistance(pixels_[i], pixel) < colourDistance(pixels_[best], pixel))
            best = i;
    return static_cast<uint8_t>(best);
}

} // namespace platform
