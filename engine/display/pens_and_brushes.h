// Pens and brushes: what the line styles and fill patterns of objects, pages and backgrounds are drawn with.
//
// Everybody who wants the same pen or brush gets the same one, and gives it back when done. It goes with its
// last use. Very few are left when the system is short of drawing resources: then these calls answer 0, and
// whatever was in use before goes on being used.
#pragma once

#include "platform/drawing_objects.h"

#include <cstdint>

namespace engine {

using platform::ColorRef;
struct BookFile;

// On a display with two colours all grounds are white, and all lines and letters black.
bool isMonochrome();

// ---- Fill patterns: 1 to 128 are pictures (fill_patterns.h), and three need none ----

namespace fillPattern {
inline constexpr uint8_t none = 253, solidFill = 254, solidStroke = 255;
}
bool ValidPattern(int pattern);

// The pattern with its lines in the first colour, on the second one.
platform::Brush LOCKPATTERN(uint8_t pattern, ColorRef stroke, ColorRef fill);
void UNLOCKPATTERN(uint8_t pattern, platform::Brush brush);

// ---- Line styles, also called pen indexes: 1 to 9 ----

namespace lineStyle {
inline constexpr uint8_t none = 1, dotted = 2, dashed = 3, hairline = 4; // 5 to 9 are wider
}
bool ValidPenIndex(int penIndex);
int PenWidthOfIndex(int penIndex); // in pixels; 0 for no line
int PrinterPenWidth(int penIndex); // the same for the printer in use

// A width in pixels other than that of the style is for printers.
platform::Pen LockPen(uint8_t penIndex, ColorRef color, int width = 0);
void UnlockPen(platform::Pen pen);

// Whether a book wants its colours unmixed on displays with a palette.
bool wantsSolidColors(const BookFile &book);
// The colour as pens and brushes take it there.
ColorRef deviceColor(ColorRef color);

} // namespace engine
