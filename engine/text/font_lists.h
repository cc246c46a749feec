// Font styles and sizes as scripts have them: `set fontStyle of button "OK" to bold, italic`.
#pragma once

#include "engine/text/fonts.h"

namespace engine {

// A list of keywords; that of a plain font says `regular`.
Value FontStyleToList(CallRecord &call, const FontDescription &font);
// Takes bold, italic, underlined, struck out and the position from a list, or from one word. False, with
// status 54, when it holds anything else.
bool FontStyleFromList(CallRecord &call, FontDescription &font, Value list);

// Takes the font of that name as the display has it. False, with the script error recorded, for a name that
// is too long.
bool FontFaceFromText(CallRecord &call, FontDescription &font, std::string_view face);

// The height that a font of so many points has in its description, and the other way round.
int16_t FontHeightFromPoints(int points);
int PointsFromFontHeight(int height);

} // namespace engine
