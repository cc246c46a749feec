// The look of letters: of a range, of what is selected, and of the whole text, which is that of all letters
// that have no look of their own.
#pragma once

#include "engine/text/caret.h"

namespace engine {

// Some attributes of a font; the others stay as they are.
struct FontChange {
    static constexpr uint8_t face = 1, size = 2, style = 4, all = 7;
    uint8_t what = all;
    FontDescription font{};
    uint8_t styles = fontStyle::look; // the bits of the style that change with it
};
void changeFont(FontDescription &font, const FontChange &change);

// What a run of characters has of its own.
TextLook lookOf(const Text &text, const data::StyleRun &run);
// Letters that look like the text as a whole have nothing of their own, so they follow it when it changes.
uint16_t formatFor(const Text &text, const FontDescription &font); // counted; 0: as FormatFindOrAdd
void setColor(const Text &text, data::StyleRun &run, uint32_t color);

// ---- Ranges ----

bool TextRangeSetFormat(Text &text, TextRange range, const FontChange &change);
bool TextSetRangeColor(Text &text, TextRange range, uint32_t color);
// Of its first character. Where somebody has selected nothing, it is 0.
uint32_t TextRangeColor(const Text &text, TextRange range);

// What several letters have in common. What differs is empty, 0 or off, and is named in `mixed`.
struct CommonFont {
    FontDescription font{};
    uint8_t mixed = 0, mixedStyles = 0; // as FontChange::what and `styles`

    void add(const FontDescription &other);
    bool changesWith(const FontChange &change) const; // any of the letters
};
CommonFont TextMergeFormats(const Text &text, TextRange range);

// What stands out from a colour: letters on a selected line, and the line itself.
uint32_t TextInverseColour(uint32_t color);

// ---- What is selected ----

// Where nothing is, these concern what is typed next. The changes can be undone.
bool TextSetFormat(Text &text, const FontChange &change);
bool TextSetStyle(Text &text, uint16_t kind, uint16_t value); // as StyleApply
CommonFont TextGetFormat(const Text &text);

// ---- The whole text ----

FontDescription TextDefaultFormat(const Text &text);
bool TextSetDefaultFormat(Text &text, const FontDescription &font);

} // namespace engine
