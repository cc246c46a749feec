// Colours: numbers with red in the low byte, then green, then blue. Scripts see them in one of two ways, as
// red, green, blue or as hue, lightness, saturation; the colour is the same.
#pragma once

#include "engine/call_record.h"

#include <span>
#include <string>

namespace engine {

Value VALUENEWCOLOR(CallRecord &call, uint32_t color, bool rgb);
Value VALUENEWCOLORTABLE(CallRecord &call, std::span<const uint32_t> colors); // the first 64 of them

// Hue in degrees, 0 to 359; lightness and saturation from 0 to 1,020.
struct HlsColor {
    int hue = 0, lightness = 0, saturation = 0;
};
uint32_t COLORHLSTORGB(HlsColor color);
HlsColor COLORRGBTOHLS(uint32_t color);

// Hue in degrees, lightness and saturation in percent, as scripts see them.
struct ColorTexts {
    std::string hue, lightness, saturation;
};
ColorTexts COLORSTRINGS(uint32_t color);

} // namespace engine
