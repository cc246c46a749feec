// Fonts: one table for the texts, buttons and combo boxes of all open books.
//
// A font is held by its number and given back with UNLOCKFONT. Equal descriptions in one book share one. A
// number always leads to a font that can be drawn with: where the right one cannot be made, the display's own
// stands in, so no text is ever lost for want of a font.
//
// All figures are page units, rounded to whole pixels of the screen. Each character has two widths: on the
// screen, and at the resolution in which the book measures its lines (`wordWrapUnits`). Both have to fit on a
// line; so lines break in the same places on every screen.
#pragma once

#include "data/records.h"
#include "engine/call_record.h"
#include "engine/store/store.h"
#include "platform/drawing_objects.h"

#include <array>
#include <cstdint>

namespace engine {

using data::FontDescription;

// FontDescription::style
namespace fontStyle {
inline constexpr uint8_t bold = 1, italic = 2, underline = 4, strikeout = 8, attributes = 15,
                         scalable = 0x10, // told by FontFillFromDisplay, no part of what a font is
    position = 0x60, subscript = 0x20, superscript = 0x40, look = attributes | position;
}
// Faces are compared without regard to case, styles without the bits that say nothing about the look.
bool sameFont(const FontDescription &a, const FontDescription &b);

// Changes one attribute: 1 bold, 2 italic, 3 strikeout, 4 underline, 7 subscript, 8 superscript on or off, 6
// the position (0 normal, 1 sub-, 2 superscript), 9 back to the normal one; other kinds change nothing.
void StyleApply(FontDescription &font, uint16_t kind, uint16_t value);

struct FontTableEntry {
    FontDescription description;
    StoreFile book;
    uint32_t uses = 0; // 0: free
    platform::Font font;

    int ascent = 0, descent = 0;
    int shift = 0;            // the cell of a character begins at baseline - ascent + shift
    int overhang = 0;         // how far letters may lean out of their cells
    int above = 0, below = 0; // what a line needs on both sides of its baseline
    bool reachesDown = false; // some letters are a pixel lower than that
    std::array<int16_t, 256> widths{}, pageWidths{};
};

// A font for a book, counted once more. 0: the table is full.
uint16_t FontTableAdd(data::Book &book, const FontDescription &description);
const FontTableEntry &FontEntry(uint16_t font);

// ---- Exports ----

uint16_t CDBLOCKFONT(CallRecord &call, Client client, const FontDescription &description);
void UNLOCKFONT(uint16_t font);
platform::Font GETFONTHANDLE(uint16_t font);
int FONTASCENT(uint16_t font);
int FONTDESCENT(uint16_t font);
int FONTCHARWIDTH(uint16_t font, unsigned char character);

// ---- For the engine itself ----

// The resolution in which the book measures lines has changed. Its texts want a new layout then.
void FontRemeasureBook(data::Book &book);

// What the letters of an entry are drawn with: on a printer a font of its own, in the size that they have
// there.
platform::Font FontToDraw(const FontTableEntry &entry);
void FontsDropPrinted();
// For windows that show text beside a magnified page. It belongs to the caller.
platform::Font FontMagnified(const FontTableEntry &entry, int magnification);

// The family and the character set of a face, as the display has them.
void FontFillFromDisplay(FontDescription &description, std::string_view face);

} // namespace engine
