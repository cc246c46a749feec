#include "engine/text/scrolling.h"

#include "engine/text/caret.h"
#include "engine/text/walk.h"
#include "platform/input.h"
#include "platform/machine.h"

#include <algorithm>

namespace engine {
namespace {

struct Beep {
    bool isAllowed = false;
};

bool refuse() {
    if (takeBeep()) platform::MessageBeep(0);
    return false;
}

// The last page of a list is always full. Other texts can be moved up until their last line is at the top.
int lastTop(const Text &text) {
    return text.is(textFlag::list) ? LastPageFirstLine(text) : LineCount(text) - 1;
}

bool scrollTo(Text &text, int line) {
    data::Field &field = text.field();
    const int before = FirstVisibleLine(text), last = text.is(textFlag::singleLine) ? 0 : lastTop(text);
    field.topLine = static_cast<uint16_t>(std::clamp(line, 0, std::max(last, 0)));
    TextDamageScroll(text, before);
    return field.topLine != before;
}

// How far a position lies from the start of a text of one line.
int distance(const Text &text, int position) {
    TextWalk walk(text, 0, 0);
    while (walk.next())
        if (walk.position == position) break;
    return walk.x;
}

} // namespace

void allowBeep() {
    platform::shared<Beep>().isAllowed = true;
}
bool takeBeep() {
    return std::exchange(platform::shared<Beep>().isAllowed, false);
}

bool ScrollLineDown(Text &text) {
    return (!IsAllVisible(text) && scrollTo(text, FirstVisibleLine(text) + 1)) || refuse();
}
bool ScrollLineUp(Text &text) {
    return scrollTo(text, FirstVisibleLine(text) - 1) || refuse();
}
bool ScrollPageDown(Text &text) {
    const int next = LastVisibleLine(text);
    return (next < LineCount(text) && scrollTo(text, next)) || refuse();
}

bool ScrollPageUp(Text &text) {
    const int top = FirstVisibleLine(text);
    const int wanted = LineAt(text, top).bottom() - text.area().height();
    int line = std::max(top - 1, 0);
    while (line > 0 && LineAt(text, line).top > wanted) --line;
    return scrollTo(text, line) || refuse();
}

void ScrollToLine(Text &text, int line) {
    scrollTo(text, line);
}

void ScrollSideways(Text &text, int position, int eighths) {
    const int wanted = std::max(distance(text, position) - LineAvailWidth(text, 0) * eighths / 8, 0);
    int first = 0;
    for (TextWalk walk(text, 0, 0); walk.next() && 2 * (wanted - walk.x) > walk.width;)
        first = walk.position + 1;
    TextLines &lines = text.lines();
    if (std::exchange(lines.firstCharacter, first) == first) return;
    lines.stale = TextRange{0, INT_MAX};
    TextDamageAll(text);
}

void ScrollToCaret(Text &text) {
    const TextEdit &edit = *text.edit();
    if (text.scrollsSideways()) {
        const int hidden = distance(text, text.lines().firstCharacter),
                  x = distance(text, edit.caret) - hidden;
        if (x < 0) ScrollSideways(text, edit.caret, 2);
        if (x > LineAvailWidth(text, 0)) ScrollSideways(text, edit.caret, 6);
        return;
    }
    const int top = FirstVisibleLine(text), behind = LastVisibleLine(text), line = edit.line;
    if (line <= top || line < behind) {
        if (line < top) scrollTo(text, line);
        return;
    }
    if (line == behind || text.is(textFlag::list)) {
        scrollTo(text, FirstLineToShow(text, line));
        return;
    }
    const int first = std::min(LineOfPosition(text, edit.selection().from), line);
    const int selected =
        LineAt(text, LineOfPosition(text, edit.selection().to)).bottom() - LineAt(text, first).top;
    scrollTo(text, selected <= text.area().height() ? first : line);
}

} // namespace engine
