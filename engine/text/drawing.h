// Drawing a text into its field: its lines, what is selected in them, and the lines to write on.
//
// Background and border are there already. Only what lies inside of the clip is drawn, so whoever damages
// little paints little.
#pragma once

#include "engine/display/painting.h"
#include "engine/text/text.h"

namespace engine {

void TextDrawLines(const Text &text, PaintRecord &paint);

// The argument of objectMessage::printLines: as many lines as fit into a box, from one of them on. Page
// units.
struct TextOutput {
    platform::DeviceContext context; // 0: they are only measured
    platform::Rect box;
    int line = 0;        // the first one; afterwards the next, or -1 behind the last
    bool isAtTop = true; // of the paper: a line that is higher than the box shows as far as it goes
    int bottom = 0;      // afterwards: of the lines
    bool asBars = false; // instead of letters, for pages that are too small to be read
};
void TextPrintLines(CallRecord &call, data::Field &field, TextOutput &output);

// Of letters without a colour of their own, and of the ground below them; those on a selected line of a list
// stand out.
ColorRef TextColour(const Text &text, bool isSelected);
ColorRef TextGround(const Text &text, bool isSelected);

} // namespace engine
