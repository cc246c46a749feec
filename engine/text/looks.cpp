/*
 * Reads and changes the font and colour of letters. A run whose format is `plainFormat`, or which
 * lacks `ownColor`, has nothing of its own and takes what the field's record says; a font or
 * colour equal to the field's is therefore turned back into that state. Changes to a range work on
 * the runs of a `RunList` and end with its `store`. Changes to the selection pass through
 * `changeSelected`, which records undo first, or, where nothing is selected, alters the look kept
 * in the edit state for typing.
 */
#include "engine/text/looks.h"

#include "engine/display/record_styles.h"
#include "engine/text/runs.h"
#include "engine/text/text_undo.h"

namespace engine {
namespace {

// A plain run names no font, so the field's default is described in its place.
FontDescription fontOf(const Text &text, const data::StyleRun &run) {
    return FormatDescribe(text.book(), run.format == plainFormat ? text.field().defaultFormat : run.format);
}

// Gives each run of a range the font that `change` makes of its own.
template<class Change>
bool changeFonts(Text &text, TextRange range, Change change) {
    // Each run starts from its own font, so what `change` does not touch may go on differing
    // between runs. If a format cannot be had, the loop stops and `store` is not called.
    RunList runs(text);
    std::vector<uint16_t> made;
    bool done = true;
    for (data::StyleRun &run : runs.range(range)) {
        FontDescription font = fontOf(text, run);
        change(font);
        const uint16_t format = formatFor(text, font);
        made.push_back(format);
        done = format != 0;
        if (!done) break;
        run.format = format;
    }
    done = done && runs.store();
    // `formatFor` hands out counted formats. They are given back after `store`, not before, so
    // that none can vanish while the runs wait to be stored; a change that failed halfway gives
    // back what it had got.
    for (const uint16_t format : made) FormatRelease(text.book(), format);
    return done;
}

// What is typed next, or what is selected.
TextLook typingLook(const Text &text) {
    // Until a look is set for typing, it is that of the character before the caret. Callers must
    // have checked that there is an edit state.
    const TextEdit &edit = *text.edit();
    return edit.typing ? *edit.typing : lookOf(text, styleBefore(text, edit.caret));
}

// Both callables make the same change: `changeRange` in the selected runs, `changeLook` in the
// look for typing. If undo cannot be recorded, the runs stay as they are. Without an edit state
// the answer is false.
template<class ChangeRange, class ChangeLook>
bool changeSelected(Text &text, ChangeRange changeRange, ChangeLook changeLook) {
    if (!text.edit()) return false;
    if (!text.edit()->selection().isEmpty())
        return TextUndoRecord(text, textChange::format) && changeRange(text.edit()->selection());
    // Nothing has changed that could be undone, but what is typed next is a step of its own.
    TextLook look = typingLook(text);
    changeLook(look);
    text.edit()->typing = look;
    text.edit()->typingStep.reset();
    return true;
}

template<class Change>
bool changeSelectedFont(Text &text, Change change) {
    return changeSelected(
        text, [&](TextRange range) { return changeFonts(text, range, change); },
        [&](TextLook &look) {
            // An empty font stands for that of the text, but `change` needs a real one to start
            // from.
            if (!look.font) look.font = TextDefaultFormat(text);
            change(*look.font);
        });
}

} // namespace

// Style bits outside the mask survive: if a font is bold and underlined, and `styles` names bold
// alone while `change.font` has it off, the underline remains. Without `FontChange::style` the
// mask is 0 and the style stays whole.
void changeFont(FontDescription &font, const FontChange &change) {
    if (change.what & FontChange::face) {
        font.face = std::string_view(change.font.face);
        font.pitchAndFamily = change.font.pitchAndFamily;
        font.characterSet = change.font.characterSet;
    }
    if (change.what & FontChange::size) font.height = change.font.height;
    const int styles = change.what & FontChange::style ? change.styles & fontStyle::look : 0;
    font.style = static_cast<uint8_t>((font.style & ~styles) | (change.font.style & styles));
}

uint16_t formatFor(const Text &text, const FontDescription &font) {
    if (sameFont(font, TextDefaultFormat(text))) return plainFormat;
    return FormatFindOrAdd(text.call, text.book(), font);
}

// Letters set to the field's stroke colour lose the flag, so they follow the field when its colour
// changes later.
void setColor(const Text &text, data::StyleRun &run, uint32_t color) {
    const bool isPlain = color == colorOf(text.field().strokeColor);
    setFlag(run.flags, runFlag::ownColor, !isPlain);
    run.value = isPlain ? 0 : color;
}

TextLook lookOf(const Text &text, const data::StyleRun &run) {
    TextLook look{.hotword = run.hotword};
    if (run.format != plainFormat) look.font = FormatDescribe(text.book(), run.format);
    if (run.flags & runFlag::ownColor) look.color = run.value;
    return look;
}

// ---- Ranges ----

bool TextRangeSetFormat(Text &text, TextRange range, const FontChange &change) {
    return changeFonts(text, range, [&](FontDescription &font) { changeFont(font, change); });
}

bool TextSetRangeColor(Text &text, TextRange range, uint32_t color) {
    RunList runs(text);
    // Runs with an object are passed over, because `setColor` would overwrite their `value`.
    for (data::StyleRun &run : runs.range(range))
        if (!(run.flags & runFlag::object)) setColor(text, run, color);
    return runs.store();
}

uint32_t TextRangeColor(const Text &text, TextRange range) {
    if (range.isEmpty() && text.edit()) return 0;
    const data::StyleRun &run = text.runs()[text.runAt(range.from)];
    return run.flags & runFlag::ownColor ? uint32_t{run.value} : colorOf(text.field().strokeColor);
}

// Keeps in `font` what all fonts so far share. Bold and underline merged with italic and underline
// leave underline, with bold and italic in `mixedStyles`. These marks only accumulate, so a later
// font that happens to match the emptied value does not clear them.
void CommonFont::add(const FontDescription &other) {
    if (std::string_view(other.face) != std::string_view(font.face)) {
        font.face = "";
        mixed |= FontChange::face;
    }
    if (other.height != font.height) {
        font.height = 0;
        mixed |= FontChange::size;
    }
    if (other.pitchAndFamily != font.pitchAndFamily) font.pitchAndFamily = 0;
    if (other.characterSet != font.characterSet) font.characterSet = 0;
    int differs = other.style ^ font.style;
    // The position bits count as one setting: if one of them differs, all are switched off, so no
    // part of a combination is left over.
    if (differs & fontStyle::position) differs |= fontStyle::position;
    differs &= fontStyle::look;
    font.style = static_cast<uint8_t>(font.style & ~differs);
    mixedStyles = static_cast<uint8_t>(mixedStyles | differs);
    if (mixedStyles) mixed |= FontChange::style;
}

// A face or size that differs among the letters must change for some of them, whatever the new one
// is. Mixed style bits matter only if the change touches them. Otherwise it is enough to try the
// change on the common font.
bool CommonFont::changesWith(const FontChange &change) const {
    const int styles = change.what & FontChange::style ? change.styles : 0;
    FontDescription changed = font;
    changeFont(changed, change);
    return (mixed & change.what & ~FontChange::style) || (mixedStyles & styles) || !sameFont(changed, font);
}

CommonFont TextMergeFormats(const Text &text, TextRange range) {
    // `to` is exclusive, so the last run is the one at `to - 1`; an empty range still gives the
    // run at `from`.
    const size_t first = text.runAt(range.from), last = text.runAt(std::max(range.to - 1, range.from));
    CommonFont common{fontOf(text, text.runs()[first])};
    for (size_t run = first + 1; run <= last; ++run) common.add(fontOf(text, text.runs()[run]));
    return common;
}

// A colour is pure if its parts that are not 0 are equal and at least one part is 0. So 0x000080
// gives 0x808000, keeping the strength of the colour, while 0x123456 gives 0xEDCBA9. Black and
// greys take the second way too.
uint32_t TextInverseColour(uint32_t color) {
    // Pure colours turn into their opposites, others into what is missing to white.
    uint32_t used = 0, value = 0;
    bool isPure = true;
    for (int shift = 0; shift < 24; shift += 8) {
        const uint32_t part = color >> shift & 0xFF;
        if (!part) continue;
        isPure &= !value || part == value;
        value = part;
        used |= 0xFFu << shift;
    }
    if (!isPure || used == 0 || used == 0xFFFFFF) return color ^ 0xFFFFFF;
    return (value * 0x010101) & ~used & 0xFFFFFF;
}

// ---- What is selected ----

bool TextSetFormat(Text &text, const FontChange &change) {
    return changeSelectedFont(text, [&](FontDescription &font) { changeFont(font, change); });
}

bool TextSetStyle(Text &text, uint16_t kind, uint16_t value) {
    return changeSelectedFont(text, [&](FontDescription &font) { StyleApply(font, kind, value); });
}

CommonFont TextGetFormat(const Text &text) {
    const TextRange selected = text.edit() ? text.edit()->selection() : TextRange();
    if (!selected.isEmpty()) return TextMergeFormats(text, selected);
    const std::optional<FontDescription> font = text.edit() ? typingLook(text).font : std::nullopt;
    return {font.value_or(TextDefaultFormat(text))};
}

// ---- The whole text ----

FontDescription TextDefaultFormat(const Text &text) {
    return FormatDescribe(text.book(), text.field().defaultFormat);
}

bool TextSetDefaultFormat(Text &text, const FontDescription &font) {
    // The new format is obtained before the old one is released. On failure the field keeps its
    // old format, and setting the same font again cannot drop the last count in between.
    const uint16_t format = FormatFindOrAdd(text.call, text.book(), font);
    if (!format) return false;
    data::Field &field = text.field();
    const uint16_t before = std::exchange(field.defaultFormat, format);
    FormatRelease(text.book(), before);
    text.layOutAgain();
    return true;
}

} // namespace engine
