/*
 * Converts colours between packed red, green, blue numbers and hue, lightness, saturation, and
 * makes colour values and tables of them. The conversions work in whole numbers and round at each
 * division. Text from a script is split into three parts, checked against their ranges, then
 * packed directly or sent through COLORHLSTORGB. In the other direction COLORSTRINGS goes through
 * COLORRGBTOHLS and writes percentages.
 */
#include "engine/values/colors.h"

#include "engine/values/numbers.h"
#include "engine/values/operations.h"
#include "engine/values/strings.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace engine {
namespace {

constexpr int full = 1020;             // of lightness and saturation
constexpr int fullLight = full * full; // of a component while it is computed
constexpr size_t tableSize = 64;

// Rounded half away from zero.
int divide(int number, int divisor) {
    // Half the divisor is added with the sign of the number, since division cuts towards zero: -5
    // by 2 gives (-5 - 1) / 2 = -3.
    return (number + (number < 0 ? -divisor : divisor) / 2) / divisor;
}

// One colour part by its place on the wheel: it rises for 60 degrees, stays high until 180, falls
// until 240 and is low for the rest. Adding 360 first keeps the remainder positive for hue - 120.
int component(int low, int high, int hue) {
    hue = (hue + 360) % 360;
    int light = low;
    if (hue < 60)
        light += divide((high - low) * hue, 60);
    else if (hue < 180)
        light = high;
    else if (hue < 240)
        light += divide((high - low) * (240 - hue), 60);
    return divide(light * 255, fullLight);
}

} // namespace

uint32_t COLORHLSTORGB(HlsColor color) {
    const int l = color.lightness, s = color.saturation;
    // Both bounds are scaled by 1,020. Pure red has lightness 510 and saturation 1,020, so high is
    // 510 * 2,040 = fullLight and low is 0.
    const int high = l <= full / 2 ? l * (full + s) : (full - s) * l + s * full;
    const int low = l * 2 * full - high;
    const int red = component(low, high, color.hue + 120), green = component(low, high, color.hue),
              blue = component(low, high, color.hue - 120);
    return static_cast<uint32_t>(red | green << 8 | blue << 16);
}

HlsColor COLORRGBTOHLS(uint32_t color) {
    const int red = color & 0xFF, green = color >> 8 & 0xFF, blue = color >> 16 & 0xFF;
    const int highest = std::max({red, green, blue}), lowest = std::min({red, green, blue});
    const int sum = highest + lowest, difference = highest - lowest;
    HlsColor result;
    result.lightness = (sum * full + 255) / 510;
    // A grey has no hue, and the divisions by the difference below would fail.
    if (!difference) return result;

    // The largest difference possible at this lightness. It is above 0, because black and white
    // have left already.
    const int range = result.lightness <= full / 2 ? sum : 510 - sum;
    result.saturation = (difference * full + range / 2) / range;
    // A turn has 1,530 steps here.
    const auto distance = [&](int part) { return ((highest - part) * 255 + difference / 2) / difference; };
    // Red, green and blue begin their sectors at 0, 510 and 1,020. Magenta gives 0 - 255 = -255,
    // which becomes -60 and then 300 degrees.
    const int hue = highest == red     ? distance(blue) - distance(green)
                    : highest == green ? 510 + distance(red) - distance(blue)
                                       : 1020 + distance(green) - distance(red);
    result.hue = (hue * 60 + (hue < 0 ? -127 : 127)) / 255;
    if (result.hue < 0) result.hue += 360;
    return result;
}

ColorTexts COLORSTRINGS(uint32_t color) {
    const HlsColor hls = COLORRGBTOHLS(color);
    // Steps of 1/16 percent tell all values apart.
    const auto percent = [](int part) { return textOfReal(std::floor(part * 1600.0 / full + 0.5) / 16); };
    return {std::to_string(hls.hue), percent(hls.lightness), percent(hls.saturation)};
}

std::optional<uint32_t> colorFromText(CallRecord &call, Value text, bool rgb) {
    if (text.isNull()) {
        CDBSETPLERR(call, errorNumber::noNumber, text);
        return std::nullopt;
    }
    std::string_view rest = textOf(call, text);
    while (!rest.empty() && std::string_view(" \t\r\n\v\f").find(rest.back()) != std::string_view::npos)
        rest.remove_suffix(1);
    std::array<double, 3> parts;
    // Without exactly two commas no part is read at all.
    bool sound = std::ranges::count(rest, ',') == 2;
    {
        const TryOnly attempt(call);
        for (double &part : parts) {
            const size_t comma = std::min(rest.find(','), rest.size());
            const std::optional<double> number =
                sound ? LPSTRTODOUBLE(call, rest.substr(0, comma)) : std::nullopt;
            const double highest = rgb ? 255 : 100;
            const bool isHue = !rgb && &part == parts.data();
            // A hue may be any number, as it is wrapped later; the other parts must lie in their
            // range.
            sound = number && (isHue || (*number >= 0 && *number <= highest));
            if (!sound) break;
            part = *number;
            // The last part has no comma behind it, so the step is cut to what is left.
            rest.remove_prefix(std::min(comma + 1, rest.size()));
        }
    }
    if (!sound) {
        CDBSETPLERR(call, errorNumber::noColor, text);
        return std::nullopt;
    }
    if (rgb)
        return static_cast<uint32_t>(parts[0]) | static_cast<uint32_t>(parts[1]) << 8 |
               static_cast<uint32_t>(parts[2]) << 16;
    // Rounded before the remainder is taken, so that 359.6 becomes 0 and not 360. The remainder
    // keeps its sign: -30 becomes 330.
    const double hue = std::fmod(std::round(parts[0]), 360);
    const auto part = [](double percent) { return static_cast<int>(std::lround(percent * full / 100)); };
    return COLORHLSTORGB({static_cast<int>(hue < 0 ? hue + 360 : hue), part(parts[1]), part(parts[2])});
}

Value VALUENEWCOLOR(CallRecord &, uint32_t color, bool rgb) {
    return {rgb ? valueType::rgbColor : valueType::color, color};
}

Value VALUENEWCOLORTABLE(CallRecord &call, std::span<const uint32_t> colors) {
    void *block = newBlock(call, tableSize * sizeof(uint32_t), valueType::colorTable);
    if (!block) return noValue;
    // Entries that the caller does not supply are 0.
    auto &table = *new (block) std::array<uint32_t, tableSize>{};
    std::ranges::copy(colors.first(std::min(colors.size(), tableSize)), table.begin());
    return HEAPPOINTERTOVALUE(*call.heap, block);
}

} // namespace engine
