/*
 * Turns positions in a text into places where the caret may stand, and keeps the caret and
 * selection valid while the text changes. A wanted position first passes through wholePosition or
 * shownPosition, then the edit state gets its new ends and line, and only then are damage and
 * scrolling worked out, since both need the new state. After a change of the characters
 * followChange shifts the stored positions; followLayout then corrects line and box from the laid
 * out lines. The searches for words and text lines at the end read the characters and not the
 * wrapped lines.
 */
#include "engine/text/caret.h"
#include "engine/text/hotwords.h"

#include "engine/clients/clients.h"
#include "engine/engine_start.h"
#include "engine/text/ranges.h"
#include "engine/text/scrolling.h"
#include "platform/text.h"

#include <algorithm>

namespace engine {
namespace {

using platform::Point, platform::Rect;

// With "a\r\nb" only position 2 is between. At the end of the text substr yields a single
// character, so the comparison fails as it should. Positions beyond the end must be clamped
// before, because substr throws for them.
bool isBetween(std::string_view characters, int position) {
    return position > 0 && characters.substr(static_cast<size_t>(position) - 1, 2) == "\r\n";
}

// A caret at the end of a line that words were wrapped from may stand there or on the next line.
bool holds(const Text &text, int line, int position) {
    const Line &there = LineAt(text, line);
    return line < LineCount(text) && position >= there.start && position <= LineTextEnd(text, line);
}

// Both characters of a line break count as blanks, so stepping by words does not stop between
// them.
bool isBlank(unsigned char character) {
    return character == ' ' || character == '\t' || character == '\r' || character == '\n';
}

} // namespace

TextEdit *editOf(const Instance &instance, const data::Field &field) {
    TextEdit *const edit = instance.textEdit.get();
    return edit && edit->field == nameOf(field) ? edit : nullptr;
}

// All who are in the same words.
template<class Visit>
static void forEachEdit(const Text &text, Visit visit) {
    for (const Client client : allInstances())
        if (TextEdit *const edit = editOf(*instanceOf(client), text.field()))
            if (edit->segment == text.segment()) visit(*edit);
}

// Positions at or behind the end of the removed part move by the net change; those inside it fall
// back to its start, and earlier ones stay. With 3 to 6 removed and 2 characters inserted, 8
// becomes 7, 4 becomes 3 and 1 stays. A caret exactly where something is inserted ends up behind
// it.
void followChange(const Text &text, TextRange removed, int inserted) {
    const auto follow = [&](int &position) {
        if (position >= removed.to)
            position += inserted - removed.length();
        else
            position = std::min(position, removed.from);
    };
    forEachEdit(text, [&](TextEdit &edit) {
        for (int *const position : {&edit.anchor, &edit.caret, &edit.dragWord.from, &edit.dragWord.to})
            follow(*position);
        // Whoever wants typing to go on in the same undo step has to set this again after the
        // change.
        edit.typingStep.reset();
    });
}

// The caret ends up where the next line starts, so in a list edit.line tells which line is meant,
// and the caret does not.
void coverLine(const Text &text, TextEdit &edit) {
    const int next = edit.line + 1;
    edit.anchor = LineAt(text, edit.line).start;
    edit.caret = next < LineCount(text) ? LineAt(text, next).start : text.length();
}

void followLayout(const Text &text) {
    forEachEdit(text, [&](TextEdit &edit) {
        if (text.selectsLines()) {
            const int last = LineCount(text) - 1;
            if (edit.line > last) TextDamageLines(text, edit.line = last, last); // has a frame now
            coverLine(text, edit);
        } else if (!holds(text, edit.line, edit.caret)) {
            // Only a caret without a selection is pulled out of the part that is cut off; a
            // selection keeps both its ends.
            if (text.scrollsSideways() && edit.selection().isEmpty())
                edit.anchor = edit.caret = shownPosition(text, edit.caret);
            // Looked up only when the old line no longer holds the caret. Otherwise a caret at a
            // wrap would jump to the other of its two possible lines.
            edit.line = LineOfPosition(text, edit.caret);
        }
        edit.box = CaretRect(text, edit);
    });
}

int wholePosition(const Text &text, int position, bool behind) {
    position = std::clamp(position, 0, text.length());
    // In "a\r\nb" position 2 becomes 1, or 3 with behind.
    return isBetween(text.characters(), position) ? position + (behind ? 1 : -1) : position;
}

int shownPosition(const Text &text, int position, bool behind) {
    if (text.scrollsSideways()) {
        const size_t lineBreak = text.characters().find('\n'); // shows no more than what is before it
        // The limit itself lies between the two characters of the break: in "ab\r\ncd" position 5
        // is first cut to 3, then becomes 2. Passing behind on would give 4, which is not shown.
        return wholePosition(text, lineBreak == std::string_view::npos
                                       ? position
                                       : std::min(position, static_cast<int>(lineBreak)));
    }
    position = wholePosition(text, position, behind);
    const int line = LineOfPosition(text, position), end = LineAt(text, line).end;
    if (position <= end) return position;
    // Behind the last line there is no next one to go to, so its end is taken even with behind.
    return behind && line + 1 < LineCount(text) ? LineAt(text, line + 1).start : end;
}

// ---- Moving ----

void CaretPlace(Text &text, int position, CaretMove how) {
    TextEdit &edit = *text.edit();
    const TextRange before = edit.selection();
    edit.caret = shownPosition(text, position);
    // A given line counts only if it holds the corrected position, which may differ from the one
    // asked for.
    edit.line = how.line && holds(text, *how.line, edit.caret) ? *how.line : LineOfPosition(text, edit.caret);
    if (!how.extend) edit.anchor = edit.caret;
    if (!how.keepGoal) edit.goalX = std::nullopt;
    edit.typing = std::nullopt;
    edit.typingStep.reset();
    // Compares the old selection with the one now stored, so it has to come after the assignments
    // above.
    TextDamageSelection(text, before);
    ScrollToCaret(text);
}

void TextSetSelection(Text &text, int caret, int anchor) {
    TextEdit *const edit = text.edit();
    if (!edit) return;
    // Passing the line on keeps a caret at a wrap on the line where it is.
    if (caret == -1 && anchor == -1) return CaretPlace(text, edit->caret, {.line = edit->line});
    // -1 alone is the end of the text.
    for (int *const position : {&caret, &anchor})
        if (*position == -1) *position = text.length();
    const TextRange before = edit->selection();
    // Both ends move outwards, so a line break that is half selected becomes selected as a whole:
    // in "a\r\nb" caret 2 and anchor 3 give 1 to 3. Equal values both move to the front and stay
    // equal.
    edit->anchor = wholePosition(text, anchor, anchor > caret);
    edit->caret = wholePosition(text, caret, caret > anchor);
    edit->line = LineOfPosition(text, edit->caret);
    edit->goalX = std::nullopt;
    edit->typing = std::nullopt;
    edit->typingStep.reset();
    TextDamageSelection(text, before);
    ScrollToShow(text, edit->selection());
}

TextPoint TextPointAt(const Text &text, Point point) {
    const int line = LineAtHeight(text, point.y);
    const bool isBelow = point.y >= LineTop(text, line) + LineHeight(text, line);
    // A single line has nothing below it, so there the horizontal place still decides.
    if (isBelow && !text.is(textFlag::singleLine)) return {text.length(), line};
    return {LinePositionAtX(text, line, point.x), line};
}

Rect CaretRect(const Text &text, const TextEdit &edit) {
    const Rect &area = text.area();
    const int pixel = displayMetrics().pixelWidth;
    if (edit.mode != TextEdit::edited || text.selectsLines() || edit.drag != TextEdit::Drag::none ||
        area.width() < pixel || !(text.field().displayFlags & displayFlag::visible))
        return {};
    const int top = LineTop(text, edit.line);
    if (top < area.top || top >= area.bottom) return {};
    // The test of the width above ensures that the upper limit is not less than the lower one, as
    // std::clamp requires.
    const int x = std::clamp(PositionToX(text, edit.line, edit.caret), area.left, area.right - pixel);
    return {x, top, x + pixel, std::min(top + LineHeight(text, edit.line), area.bottom)};
}

// ---- By lines of text ----

SelectionInfo TextSelectionInfo(const Text &text) {
    if (!text.edit()) return {};
    TextRange selected = text.edit()->selection();
    // The last line has no next one, so its selection ends with the text and nothing is taken off.
    // In "ab\r\ncd" the first line covers 0 to 4 and is reported as 0 to 2.
    const bool isLineOfList = text.selectsLines() && text.edit()->line + 1 < LineCount(text);
    if (isLineOfList && text.characters().substr(0, static_cast<size_t>(selected.to)).ends_with("\r\n"))
        selected.to -= 2;
    const auto word = [](int number) { return static_cast<uint16_t>(number); };
    return {.from = word(selected.from),
            .to = word(selected.to),
            .firstLine = word(TextLineNumberOf(text, selected.from)),
            .lastLine = word(TextLineNumberOf(text, selected.to)),
            .touchesHotword = HotwordRangeKind(text, selected) != HotwordKind::none};
}

TextLinePlace TextLineOfSelection(const Text &text) {
    if (!text.edit()) return {};
    const int from = text.edit()->selection().from;
    // Looks for the last line break before the selection, so wrapping plays no part. In "ab\r\ncd"
    // position 5 finds the break at 2; the line starts at 4 and the offset is 1.
    const size_t lineBreak = text.characters().substr(0, static_cast<size_t>(from)).rfind("\r\n");
    const int start = lineBreak == std::string_view::npos ? 0 : static_cast<int>(lineBreak) + 2;
    return {TextLineNumberOf(text, from), from - start};
}

bool CaretToTextLine(Text &text, TextLinePlace place) {
    if (!text.edit() || text.selectsLines() || text.length() == 0) return true;
    // Line numbers below 1 are taken as the first line.
    const auto before = static_cast<size_t>(std::max(place.line, 1) - 1);
    const Chunk line = CDBCHUNKFIND(ChunkType::line, 1, before, text.characters());
    const int start = static_cast<int>(line.offset), length = static_cast<int>(line.length);
    if (line.count == 0)
        CaretPlace(text, text.length());
    else if (place.offset > length + 1)
        return fail(text.call, status::numberOutOfRange);
    else
        CaretPlace(text, start + place.offset + (place.offset > length));
    return true;
}

// ---- Words ----

bool IsWordBreakChar(unsigned char character) {
    if (character < 128)
        return !platform::IsCharAlphaNumeric(character) &&
               std::string_view("'^_`|~\1").find(static_cast<char>(character)) == std::string_view::npos;
    // The two lists work in opposite ways: below 162 the listed characters are the ones that
    // belong to words, from 162 on the listed ones are the breaks.
    constexpr std::string_view letters = "\x80\x8A\x8C\x9A\x9C\x9F", signs = "\xB6\xBF\xD7\xF7";
    return character < 162 ? letters.find(static_cast<char>(character)) == letters.npos
                           : signs.find(static_cast<char>(character)) != signs.npos;
}

TextRange WordAt(const Text &text, int position) {
    const std::string_view characters = text.characters();
    const auto isBreak = [&](int at) {
        return IsWordBreakChar(static_cast<unsigned char>(characters[static_cast<size_t>(at)]));
    };
    const int length = text.length();
    // Behind a final line break there is no word to pick, so the range is empty. At the end of
    // other texts the last character is used.
    if (length == 0 || (position >= length && characters.back() == '\n')) return {length, length};
    const int at = std::clamp(position, 0, length - 1);
    // Widens a hit on either half of a line break to both: in "a\r\nb" 1 and 2 each give 1 to 3.
    if (isBreak(at)) return {wholePosition(text, at), wholePosition(text, at + 1, true)};
    TextRange word{at, at + 1};
    while (word.from > 0 && !isBreak(word.from - 1)) --word.from;
    while (word.to < length && !isBreak(word.to)) ++word.to;
    return word;
}

// Goes back over blanks first, then over the word: in "ab cd " position 6 gives 3. With only
// blanks before it the result is 0.
int WordBefore(const Text &text, int position) {
    const std::string_view before = text.characters().substr(0, static_cast<size_t>(position));
    size_t at = before.size();
    while (at > 0 && isBlank(static_cast<unsigned char>(before[at - 1]))) --at;
    while (at > 0 && !isBlank(static_cast<unsigned char>(before[at - 1]))) --at;
    return static_cast<int>(at);
}

int WordAfter(const Text &text, int position) {
    const std::string_view characters = text.characters();
    const auto skip = [&](size_t at, bool blanks) {
        while (at < characters.size() && isBlank(static_cast<unsigned char>(characters[at])) == blanks) ++at;
        return at;
    };
    const size_t end = skip(static_cast<size_t>(position), false), next = skip(end, true);
    // Behind the last word the blanks are no goal.
    const bool wasInWord = end > static_cast<size_t>(position);
    // In "ab  cd  " position 0 gives 4, the next word. Position 4 gives 6, the end of the last
    // word, and only from there does the next step reach 8.
    return static_cast<int>(next == characters.size() && wasInWord ? end : next);
}

} // namespace engine
