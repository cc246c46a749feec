// How the next object looks that is drawn. A class takes what it has; the message `initialise` brings the
// address of the style, or 0 for an object that nobody has drawn.
#pragma once

#include "data/records.h"
#include "engine/display/line_ends.h"
#include "engine/display/pens_and_brushes.h"
#include "engine/text/paragraphs.h"

#include <string>

namespace engine {

struct DrawingStyle {
    uint8_t lineStyle = lineStyle::hairline;
    uint8_t pattern = fillPattern::solidFill;
    ColorRef stroke = 0x000000, fill = 0xFFFFFF;
    LineEnds lineEnds{.start = {lineEnd::none, 20}, .finish = {lineEnd::none, 20}};
    uint16_t sides = 4; // of a Polygon
    bool isDirect = false, isTransparent = false;

    // Of texts and buttons.
    TextDefaults text{};
    std::string caption;
    bool usesWindowsColors = false;
};

} // namespace engine
