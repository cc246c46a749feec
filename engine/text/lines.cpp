/*
 * Answers where lines and characters lie, from the lines that `Text::lines` keeps laid out. Down
 * the field, a line's stored top counts from the first line of the text, so what is scrolled away
 * above is taken off to get a place on the page and added to get back. Along a line, indent,
 * alignment and slack give the left edge, and a `TextWalk` goes from character to character. The
 * rectangles at the end join both directions and are clipped to the field's area.
 */
#include "engine/text/lines.h"

#include "engine/engine_start.h"
#include "engine/text/walk.h"
#include "utilities/units.h"

#include <algorithm>

namespace engine {
namespace {

using platform::Rect;

const std::vector<Line> &linesOf(const Text &text) {
    return text.lines().all;
}
// From the top of the first line to the top of the field's area.
int hiddenHeight(const Text &text) {
    return LineAt(text, FirstVisibleLine(text)).top;
}
// Texts that have been moved to the left begin at the left.
bool isMoved(const Text &text) {
    return text.scrollsSideways() && text.lines().firstCharacter != 0;
}

} // namespace

int LineCount(const Text &text) {
    return static_cast<int>(linesOf(text).size());
}
const Line &LineAt(const Text &text, int line) {
    const std::vector<Line> &all = linesOf(text);
    return all[std::min(static_cast<size_t>(std::max(line, 0)), all.size() - 1)];
}

// ---- Down the field ----

int FirstVisibleLine(const Text &text) {
    // Called for its effect: laying out may move `topLine`, so it has to come before the field is
    // read.
    text.lines();
    return text.field().topLine;
}

int LineTop(const Text &text, int line) {
    const int margin = text.is(textFlag::comboBox) ? utilities::CYTTOPYT(1) : 0;
    return text.area().top + margin + LineAt(text, line).top - hiddenHeight(text);
}

int LineHeight(const Text &text, int line) {
    return LineAt(text, line).height();
}

int LineAtHeight(const Text &text, int y) {
    const std::vector<Line> &all = linesOf(text);
    // Finds the first line whose bottom lies below the height; a height exactly on a bottom
    // belongs to the next line. The last line is left out of the search, so it is the answer for
    // everything further down.
    const auto found = std::upper_bound(all.begin() + FirstVisibleLine(text), all.end() - 1,
                                        y - text.area().top + hiddenHeight(text),
                                        [](int height, const Line &line) { return height < line.bottom(); });
    return static_cast<int>(found - all.begin());
}

int LineOfPosition(const Text &text, int position) {
    const std::vector<Line> &all = linesOf(text);
    const auto behind = std::upper_bound(all.begin() + 1, all.end(), position,
                                         [](int before, const Line &line) { return before < line.start; });
    return static_cast<int>(behind - all.begin()) - 1;
}

int FirstOverflowingLine(const Text &text) {
    const int below = hiddenHeight(text) + text.area().height();
    int line = FirstVisibleLine(text);
    while (line < LineCount(text) && LineAt(text, line).bottom() <= below) ++line;
    return line;
}
int LastVisibleLine(const Text &text) {
    // A first line that is higher than the area still counts as visible.
    return std::max(FirstOverflowingLine(text), FirstVisibleLine(text) + 1);
}
bool IsAllVisible(const Text &text) {
    return FirstVisibleLine(text) == 0 && FirstOverflowingLine(text) == LineCount(text);
}

// The first line from which on everything down to the end of this one fits.
static int firstAbove(const Text &text, int line) {
    const int above = LineAt(text, line).bottom() - text.area().height();
    int first = line;
    while (first > 0 && LineAt(text, first - 1).top >= above) --first;
    return first;
}

int LastPageFirstLine(const Text &text) {
    return firstAbove(text, LineCount(text) - 1);
}

// ---- Along a line ----

uint8_t LineAlignment(const Text &text, int number) {
    const data::Field &field = text.field();
    if (text.is(textFlag::noWrap)) return textAlignment::left;
    if (field.alignment != textAlignment::justify) return field.alignment;
    const Line &line = LineAt(text, number);
    // The order matters: the single line of an empty text ends its paragraph, so the character
    // before its end is not asked for.
    const bool isFull = !line.endsParagraph && text.characters()[static_cast<size_t>(line.end) - 1] != '\n';
    return isFull ? textAlignment::justify : textAlignment::left;
}

int LineIndent(const Text &text, int line) {
    return LineAt(text, line).startsParagraph ? text.field().firstIndent : text.field().leftIndent;
}

int LineAvailWidth(const Text &text, int line) {
    return text.area().width() - LineIndent(text, line) - text.field().rightIndent;
}

int LineSlack(const Text &text, int number) {
    if (isMoved(text)) return 0;
    const Line &line = LineAt(text, number);
    // The width includes the blanks at the end, so they are added back: 1148 - 360 + 120 = 908 for
    // "ab " in the layout test.
    return LineAvailWidth(text, number) - line.width + line.blanks;
}

int LineLeft(const Text &text, int line) {
    const int left = text.area().left + LineIndent(text, line);
    // Justified lines begin at the left too.
    switch (LineAlignment(text, line)) {
    case textAlignment::right: return left + LineSlack(text, line);
    case textAlignment::center: return left + LineSlack(text, line) / 2;
    default: return left;
    }
}

int LineTextEnd(const Text &text, int number) {
    const Line &line = LineAt(text, number);
    const std::string_view characters =
        text.characters().substr(static_cast<size_t>(line.start), static_cast<size_t>(line.end - line.start));
    // The pair is tried first, or its `\r` would stay in the text: "one\r\n" with its end at 5
    // gives 3.
    return line.end - (characters.ends_with("\r\n") ? 2 : characters.ends_with('\n') ? 1 : 0);
}

int PositionToX(const Text &text, int line, int position) {
    // A position at the end of the line stops no step; the result is then where the finished walk
    // stands.
    TextWalk walk(text, line);
    while (walk.next())
        if (walk.position >= position) break;
    return walk.x;
}

int LinePositionAtX(const Text &text, int line, int x, bool inside) {
    const int end = LineTextEnd(text, line);
    // Doubling avoids halving odd widths. For a character from 120 to 240, x = 180 still gives its
    // position and 181 the next one. Points left of the line give its first position, points
    // beyond it the end before the line break.
    for (TextWalk walk(text, line); walk.next() && walk.position < end;)
        if (inside ? x <= walk.right() : 2 * (x - walk.x) <= walk.width) return walk.position;
    return end;
}

int SelectionRight(const Text &text, int line, int to) {
    const int end = LineTextEnd(text, line);
    const bool isEmpty = LineAt(text, line).start == end;
    return isEmpty ? LineLeft(text, line) + LineAt(text, line).ascent / 2
                   : PositionToX(text, line, std::min(to, end));
}

// ---- What changes take up ----

Rect MarkedArea(const Text &text) {
    Rect area = text.area();
    area.right += displayMetrics().pixelWidth;
    return area;
}

Rect LinesRect(const Text &text, int first, int last) {
    Rect rect = text.area();
    rect.top = std::max(rect.top, LineTop(text, first));
    // Lines entirely above or below the area leave top and bottom crossed, which becomes an empty
    // rectangle.
    rect.bottom = std::min(rect.bottom, LineTop(text, last) + LineHeight(text, last));
    return rect.top < rect.bottom ? rect : Rect{};
}

Rect CharsRect(const Text &text, TextRange range) {
    const int first = LineOfPosition(text, range.from);
    // The end is exclusive: a range that stops where the next line begins doesn't take that line
    // in. An empty range stays on its own line.
    const int last = LineOfPosition(text, std::max(range.to - 1, range.from));
    Rect rect = LinesRect(text, first, last);
    // Several lines take the full width; only within a single line are the sides narrowed.
    if (first != last || platform::IsRectEmpty(rect)) return rect;
    rect.left = std::max(rect.left, PositionToX(text, first, range.from));
    rect.right = std::min(
        rect.right, std::max(PositionToX(text, first, range.to), SelectionRight(text, first, range.to)));
    return rect.left < rect.right ? rect : Rect{};
}

} // namespace engine
