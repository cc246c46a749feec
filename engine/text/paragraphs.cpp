/*
 * Carries the paragraph settings between a field's record, a `ParagraphLook` and the list of
 * indents that scripts see. `TextSetParagraph` is the way for a text that is open, as it also lays
 * out and redraws; `ParagraphSet` changes the record alone.
 */
#include "engine/text/paragraphs.h"

#include "engine/text/damage.h"
#include "engine/text/text.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"

#include <algorithm>
#include <array>

namespace engine {

Value IndentsToValue(CallRecord &call, const ParagraphLook &look) {
    return ValuesToList(call, std::array{Value::integer(look.firstIndent), Value::integer(look.leftIndent),
                                         Value::integer(look.rightIndent)});
}

// The numbers are gathered in `wanted` first, so `look` is unchanged if the list has the wrong
// size or an element is refused.
bool IndentsFromValue(CallRecord &call, ParagraphLook &look, Value indents) {
    int16_t wanted[3];
    if (STACKGETSIZE(call, indents) != std::size(wanted)) {
        CDBSETPLERR(call, errorNumber::notValidHere, indents);
        return false;
    }
    for (uint32_t i = 0; i < std::size(wanted); ++i) {
        const auto indent = VALUEASC<uint16_t>(call, constraintType::word, STACKELEMENT(call, indents, i));
        if (!indent) return false;
        // The number is read as unsigned but stored as signed: 40000 becomes 32767 instead of
        // turning negative.
        wanted[i] = static_cast<int16_t>(std::min<int>(*indent, INT16_MAX));
    }
    look.firstIndent = wanted[0];
    look.leftIndent = wanted[1];
    look.rightIndent = wanted[2];
    return true;
}

ParagraphLook ParagraphGet(const data::Field &field) {
    return {.leftIndent = field.leftIndent,
            .rightIndent = field.rightIndent,
            .firstIndent = field.firstIndent,
            .tabSpacing = field.tabSpacing,
            .alignment = field.alignment,
            .spacing = field.spacing,
            .decimalTabs = (field.textFlags & textFlag::tabs) == textFlag::decimalTabs};
}

// Not everything comes back from `ParagraphGet` as it was set: without wrapping, the alignment
// becomes left. All tab bits are cleared first, so any other tab setting is lost.
void ParagraphSet(data::Field &field, const ParagraphLook &look) {
    field.leftIndent = look.leftIndent;
    field.rightIndent = look.rightIndent;
    field.firstIndent = look.firstIndent;
    field.tabSpacing = look.tabSpacing;
    field.alignment = field.textFlags & textFlag::noWrap ? textAlignment::left : look.alignment;
    field.spacing = look.spacing;
    field.textFlags = static_cast<uint8_t>((field.textFlags & ~textFlag::tabs) |
                                           (look.decimalTabs ? textFlag::decimalTabs : 0));
}

void TextSetParagraph(Text &text, const ParagraphLook &look) {
    // An equal look costs no new layout.
    if (ParagraphGet(text.field()) == look) return;
    ParagraphSet(text.field(), look);
    text.layOutAgain();
    TextDamageAll(text);
}

} // namespace engine
