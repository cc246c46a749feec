// The 256 colours of a palette display. The first and last ten are fixed; the others go to the palettes that
// programs realise.
#pragma once

#include "platform/colours.h"

#include <array>
#include <cstdint>

namespace platform {

// A colour surface's pixel is 0x00RRGGBB, a colour reference 0x00BBGGRR.
constexpr uint32_t swapRedAndBlue(uint32_t colour) {
    return (colour & 0xFF) << 16 | (colour & 0xFF00) | (colour >> 16 & 0xFF);
}

class DisplayPalette {
public:
    static constexpr int firstFree = 10, lastFree = 245;

    constexpr DisplayPalette() : pixels_{} {
        for (int i = 0; i < 10; ++i) {
            pixels_[i] = swapRedAndBlue(fixedColours[i]);
            pixels_[lastFree + 1 + i] = swapRedAndBlue(fixedColours[10 + i]);
        }
    }

    using Pixels = std::array<uint32_t, 256>; // as 0x00RRGGBB

    uint32_t pixel(uint32_t index) const { return pixels_[index & 0xFF]; }
    const Pixels &pixels() const { return pixels_; }

    // Finds the entry of a colour, or gives it a free one while there are any, and counts it as changed; else
    // the nearest.
    uint8_t place(uint32_t pixel, int &changed);
    bool has(uint32_t pixel) const { return pixels_[nearest(pixel)] == pixel; }
    void free() { used_ = {}; } // colours stay until others take their entries

    // The entry with the least sum of squared differences; of equal ones the first.
    uint8_t nearest(uint32_t pixel) const;
    uint8_t nearestFixed(uint32_t pixel) const;

private:
    Pixels pixels_;
    std::array<bool, 256> used_{}; // by a palette
};

// The distance that decides which colour is nearest, for pixels as well as colour references.
constexpr int colourDistance(uint32_t a, uint32_t b) {
    int sum = 0;
    for (int shift = 0; shift < 24; shift += 8) {
        const int difference = static_cast<int>(a >> shift & 0xFF) - static_cast<int>(b >> shift & 0xFF);
        sum += difference * difference;
    }
    return sum;
}

} // namespace platform
