// Drawing a text into its field: its lines, what is selected in them, and the lines to write on.
//
// Background and border are there already. Only what lies inside of the clip is drawn, so whoever damages
// little paints little.
#pragma once

#include "engine/display/painting.h"
#include "engine/text/text.h"

namespace engine {

void TextDrawLines(const Text &text, PaintRecord &paint);

// Of letters without a colour of their own, and of the ground below them; those on a selected line of a list
// stand out.
ColorRef TextColour(const Text &text, bool isSelected);
ColorRef TextGround(const Text &text, bool isSelected);

} // namespace engine
