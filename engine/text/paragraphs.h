// What concerns whole paragraphs: indents, alignment, spacing and tabs. A text has one setting for all of its
// paragraphs, which stands in the record of its field.
#pragma once

#include "data/records.h"
#include "engine/call_record.h"

#include <cstdint>
#include <string_view>

namespace engine {

class Text;

// As it is copied from field to field.
struct ParagraphLook {
    int16_t leftIndent = 0, rightIndent = 0, firstIndent = 0, tabSpacing = 0;
    uint8_t alignment = 0, spacing = 0;
    bool decimalTabs = false;

    friend bool operator==(const ParagraphLook &, const ParagraphLook &) = default;
};
ParagraphLook ParagraphGet(const data::Field &field);
void ParagraphSet(data::Field &field, const ParagraphLook &look);
void TextSetParagraph(Text &text, const ParagraphLook &look); // and shows it

// First line, left and right, as a list of three numbers. Error 8047 for any other value.
Value IndentsToValue(CallRecord &call, const ParagraphLook &look);
bool IndentsFromValue(CallRecord &call, ParagraphLook &look, Value indents);

// How the text of a new object looks. Without a face it has the font of the display.
struct TextDefaults {
    data::FontDescription font{};
    ParagraphLook paragraph{.tabSpacing = 720};

    bool hasFont() const { return !std::string_view(font.face).empty(); }
};

} // namespace engine
