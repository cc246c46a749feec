/*
 * Turns mouse messages into caret moves and selections. A press or double click sets `drag` in the
 * edit state, moves and the repeated scrolling message act while it is set, and the release clears
 * it. `mouse` keeps the last point as it came, and `dragWord` the word from which a selection by
 * words grows. Points are brought inside the text's area before they are looked up, and lists
 * branch off to `ListPointAt`.
 */
#include "engine/text/mouse.h"

#include "engine/text/keys.h"
#include "engine/text/lists.h"
#include "engine/text/scrolling.h"

#include <algorithm>

namespace engine {
namespace {

using platform::Point, platform::Rect;
using Drag = TextEdit::Drag;

// The nearest point of an area, which may be empty.
Point insideOf(const Rect &area, Point point) {
    // Right and bottom are exclusive. The lower bound is applied last, so in an area from 10 to 10
    // the result is 10, not 9.
    return {std::max(std::min(point.x, area.right - 1), area.left),
            std::max(std::min(point.y, area.bottom - 1), area.top)};
}

// The one below the mouse, though the caret may stand nearer to the next one. Behind a line it is the last
// one there; if the line has none, nothing is picked.
TextRange wordBelow(const Text &text, Point point) {
    const int line = TextPointAt(text, point).line, end = LineTextEnd(text, line);
    int at = LinePositionAtX(text, line, point.x, true);
    if (at < end) return WordAt(text, at);
    const auto isBreak = [&](int position) {
        return IsWordBreakChar(static_cast<unsigned char>(text.characters()[static_cast<size_t>(position)]));
    };
    // Steps back over blanks at the end of the line: in a line of "one two" and two blanks, `at`
    // goes from 9 to 7, and the word at 6 is taken.
    const int start = LineAt(text, line).start;
    while (at > start && isBreak(at - 1)) --at;
    return at > start ? WordAt(text, at - 1) : TextRange{end, end};
}

// The selection grows by whole words from the one that was picked first.
void dragWords(Text &text, Point to) {
    // The anchor moves to the far end of the first word, so that word stays selected in both
    // directions. With {4, 7} picked first, the word {0, 3} gives anchor 7 and caret 0, and {8,
    // 11} gives anchor 4 and caret 11.
    TextEdit &edit = *text.edit();
    const TextRange word = wordBelow(text, to);
    const bool isBefore = word.from < edit.dragWord.from;
    const TextRange before = edit.selection();
    edit.anchor = isBefore ? edit.dragWord.to : edit.dragWord.from;
    edit.caret = isBefore ? word.from : std::max(word.to, edit.dragWord.to);
    edit.line = LineOfPosition(text, edit.caret);
    TextDamageSelection(text, before);
    ScrollToCaret(text);
}

void dragTo(Text &text, Point point) {
    // Lists are asked first, since their lines are selected whatever kind of drag is set.
    if (text.selectsLines()) return ListPointAt(text, point, false);
    if (text.edit()->drag == Drag::words) return dragWords(text, point);
    const TextPoint to = TextPointAt(text, point);
    CaretPlace(text, to.position, {.extend = true, .line = to.line});
}

} // namespace

void TextMouseDown(Text &text, Point point, uint16_t keyFlags) {
    TextEdit *const edit = text.edit();
    if (!edit) return;
    TextShowTyped(text);
    edit->drag = Drag::characters;
    // Kept before the point is moved inside, because `TextMouseUp` compares it with a point as the
    // message brings it.
    edit->mouse = point;
    allowBeep();
    point = insideOf(text.area(), point); // not on the border
    if (text.selectsLines()) return ListPointAt(text, point, true);
    const TextPoint at = TextPointAt(text, point);
    CaretPlace(text, at.position, {.extend = (keyFlags & keyFlag::shift) != 0, .line = at.line});
}

void TextDoubleClick(Text &text, Point point) {
    TextEdit *const edit = text.edit();
    if (!edit) return;
    // In a list the second click counts as another press, without any keys.
    if (text.selectsLines()) return TextMouseDown(text, point, 0);
    edit->dragWord = wordBelow(text, insideOf(text.area(), point));
    edit->drag = Drag::words;
    edit->mouse = point;
    TextSetSelection(text, edit->dragWord.to, edit->dragWord.from);
}

// The selection follows the clipped point, but the direction comes from the real one. With an area
// from 0 to 100, 99 is inside, 100 is forward and -1 is back.
DragDirection TextMouseMove(Text &text, Point point) {
    TextEdit *const edit = text.edit();
    if (!edit || edit->drag == Drag::none) return DragDirection::inside;
    edit->mouse = point;
    const Rect &area = text.area();
    const bool sideways = text.scrollsSideways();
    const int at = sideways ? point.x : point.y;
    const int first = sideways ? area.left : area.top, last = (sideways ? area.right : area.bottom) - 1;
    dragTo(text, insideOf(area, point));
    return at < first ? DragDirection::back : at > last ? DragDirection::forward : DragDirection::inside;
}

void TextMouseUp(Text &text, Point point) {
    if (!text.edit() || text.edit()->drag == Drag::none) return;
    // What a script has selected since the button went down stays.
    if (point != text.edit()->mouse) TextMouseMove(text, point);
    // Cleared last, as `TextMouseMove` does nothing once the drag is over.
    text.edit()->drag = Drag::none;
}

void TextMouseStillDown(Text &text, DragDirection direction) {
    TextEdit *const edit = text.edit();
    if (!edit || edit->drag == Drag::none || direction == DragDirection::inside) return;
    const bool back = direction == DragDirection::back;
    if (text.scrollsSideways()) {
        CaretPlace(text, back ? edit->caret - 1 : wholePosition(text, edit->caret + 1, true),
                   {.extend = true});
        return;
    }
    if (!back && FirstOverflowingLine(text) == LineCount(text)) return; // its end can be seen
    if (!(back ? ScrollLineUp(text) : ScrollLineDown(text))) return;
    const int line = back ? FirstVisibleLine(text) : LastVisibleLine(text) - 1;
    // After scrolling, the selection is extended to the line at the edge, at the caret's own x,
    // since no mouse point comes with this message.
    dragTo(text, {PositionToX(text, edit->line, edit->caret), LineTop(text, line)});
}

} // namespace engine
