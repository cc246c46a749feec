#include "engine/text/scrolling.h"

#include "engine/text/caret.h"
#include "engine/text/walk.h"
#include "platform/input.h"
#include "platform/machine.h"

#include <algorithm>
#include <ranges>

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

// What goes past the field when the text moves: its lines, or the letters of its only one.
class Strip {
public:
    Strip(const Text &text, const TextLines &lines)
        : text_(text), lines_(lines), isSideways_(text.scrollsSideways()),
          end_(isSideways_ ? shownPosition(text, text.length()) : static_cast<int>(lines.all.size())),
          room_(isSideways_ ? text.area().width() - text.field().firstIndent - text.field().rightIndent
                            : text.area().height()) {}

    int roomBehind(int first) const { return room_ - extent(first, end_); }

    // Where somebody has left it, unless there is more room behind the end now.
    int settled(int first, int roomBefore) const {
        if (first < end_ && roomBehind(first) <= roomBefore) return first;
        first = roomBehind(0) >= 0 ? 0 : std::min(first, end_);
        while (first > 0 && (first == end_ || (roomBehind(first) > room_ / 4 && roomBehind(first - 1) >= 0)))
            --first;
        return first;
    }

    int toShow(int first, int from, int behind) const {
        const auto isTooFar = [&](int at) { return extent(at, behind) > room_; };
        if (from <= first || !isTooFar(first)) return std::min(first, from);
        return *std::ranges::partition_point(std::views::iota(first, from), isTooFar);
    }

private:
    // Of what doesn't fit, at least that much.
    int extent(int first, int behind) const {
        if (first >= behind) return 0;
        if (!isSideways_)
            return lines_.all[static_cast<size_t>(behind) - 1].bottom() -
                   lines_.all[static_cast<size_t>(first)].top;
        const int left = text_.area().left + text_.field().firstIndent;
        int width = 0;
        for (TextWalk walk(text_, first, left); width <= room_ && walk.next() && walk.position < behind;)
            width = std::max(width, walk.x - left + std::max(walk.width, walk.pageWidth));
        return width;
    }

    const Text &text_;
    const TextLines &lines_;
    const bool isSideways_;
    const int end_, room_;
};

int firstShown(const Text &text, const TextLines &lines) {
    return text.scrollsSideways() ? lines.firstCharacter : int{text.field().topLine};
}

void showFrom(Text &text, int first) {
    TextLines &lines = text.lines();
    lines.unseen.reset();
    lines.roomBehind = std::max(Strip(text, lines).roomBehind(first), 0);
    if (text.scrollsSideways()) {
        if (std::exchange(lines.firstCharacter, first) == first) return;
        lines.stale = TextRange{0, INT_MAX};
        TextDamageAll(text);
    } else {
        const int before = FirstVisibleLine(text);
        text.field().topLine = static_cast<uint16_t>(first);
        TextDamageScroll(text, before);
    }
}

bool isMouseDown(const Text &text) {
    return text.edit()->drag != TextEdit::Drag::none;
}

// Letters of a line that moves sideways, or lines: from one to before another. No line moves away below the
// mouse, or a double click would hit the next one.
void show(Text &text, int from, int behind) {
    if (isMouseDown(text) && !text.scrollsSideways()) return;
    const TextLines &lines = text.lines();
    const int before = firstShown(text, lines), first = Strip(text, lines).toShow(before, from, behind);
    if (first == before) return;
    showFrom(text, first);
    text.keepTopLine(0); // who comes back wants to see the text from its start
}

bool scrollTo(Text &text, int line) {
    if (text.is(textFlag::singleLine)) return false;
    const int before = FirstVisibleLine(text), first = std::clamp(line, 0, std::max(lastTop(text), 0));
    showFrom(text, first);
    text.keepTopLine(first);
    return first != before;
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

void ScrollToShow(Text &text, TextRange range) {
    if (text.scrollsSideways()) // with the letter before them, which Backspace takes next
        show(text, std::max(range.from - !isMouseDown(text), 0), range.to);
    else
        show(text, LineOfPosition(text, range.from),
             LineOfPosition(text, std::max(range.to - 1, range.from)) + 1);
}

void ScrollToCaret(Text &text) {
    const TextEdit &edit = *text.edit();
    if (text.scrollsSideways())
        ScrollToShow(text, {edit.caret, edit.caret});
    else
        show(text, edit.line, edit.line + 1);
}

int FirstToShow(const Text &text, TextLines &lines) {
    const int wanted = lines.unseen.value_or(firstShown(text, lines)),
              first = Strip(text, lines).settled(wanted, lines.roomBehind);
    lines.unseen = first == wanted ? std::nullopt : std::optional(wanted);
    return first;
}

} // namespace engine
