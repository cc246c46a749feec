/*
 * Keeps which lines of a list are selected and moves the reader's line, the one with the frame.
 * Selection is one flag per line in `TextLines::selected`; the reader's line is in `TextEdit` and
 * can differ from it. Keys and the mouse move the reader's line first, and then the selection
 * follows, toggles or stays, depending on `multipleSelect`. Only lines that change are damaged.
 */
#include "engine/text/lists.h"

#include "engine/text/scrolling.h"
#include "engine/values/lists.h"
#include "platform/input.h"
#include "platform/text.h"

#include <algorithm>

namespace engine {
namespace {

bool isSelected(const Text &text, int line) {
    return text.lines().selected[static_cast<size_t>(line)];
}

void select(Text &text, int line, bool on) {
    // Without this a line that stays as it is would be damaged for nothing.
    if (isSelected(text, line) == on) return;
    text.lines().selected[static_cast<size_t>(line)] = on;
    TextDamageLines(text, line, line);
}

// What keys and the mouse do in a list of single lines: the line that they reach is the selected one.
void selectOnly(Text &text, int line) {
    // The list of selected lines is a copy, so flags can be changed during the loop. The wanted
    // line is skipped, or it would go off and on again and be damaged.
    for (const int other : SelectedLines(text))
        if (other != line) select(text, other, false);
    select(text, line, true);
}

} // namespace

std::vector<int> SelectedLines(const Text &text) {
    std::vector<int> lines;
    for (int line = 0; line < LineCount(text); ++line)
        if (isSelected(text, line)) lines.push_back(line);
    return lines;
}

int FirstSelectedLine(const Text &text) {
    const std::vector<int> lines = SelectedLines(text);
    return lines.empty() ? -1 : lines[0];
}

void ListSetSelection(Text &text, std::span<const int> lines) {
    // The whole selection is worked out before any line is touched. In a single-selection list of
    // five, {9, 2, 4} skips 9, takes 2 and stops.
    std::vector<bool> wanted(static_cast<size_t>(LineCount(text)));
    int last = -1;
    for (const int line : lines) {
        if (line < 0 || line >= LineCount(text)) continue;
        wanted[static_cast<size_t>(last = line)] = true;
        if (!text.is(textFlag::multipleSelect)) break;
    }
    for (int line = 0; line < LineCount(text); ++line) select(text, line, wanted[static_cast<size_t>(line)]);
    // The reader's line goes to the last line taken, or to the first visible one when the
    // selection is cleared. If numbers were given but none exists, it stays.
    if (text.edit() && text.selectsLines() && (last >= 0 || lines.empty()))
        ListFocusLine(text, last >= 0 ? last : FirstVisibleLine(text));
}

Value ListSelectionValue(const Text &text) {
    std::vector<Value> lines;
    // Lines count from 1 in values, from 0 here.
    for (const int line : SelectedLines(text)) lines.push_back(Value::integer(line + 1));
    return lines.empty() ? nullValue : ValuesToList(text.call, lines);
}

int ListFindByFirstChar(const Text &text, unsigned char character, int line) {
    const int count = LineCount(text);
    for (int step = 1; step < count; ++step) {
        const int each = (line + step) % count, start = LineAt(text, each).start;
        // An empty last line begins at the end of the text and has no character to compare.
        if (start < text.length() &&
            platform::AnsiUpper(static_cast<unsigned char>(text.characters()[static_cast<size_t>(start)])) ==
                platform::AnsiUpper(character))
            return each;
    }
    return line;
}

// ---- For readers ----

void ListFocusLine(Text &text, int line) {
    // There has to be an edit, here and in the functions below.
    TextEdit &edit = *text.edit();
    const int before = std::exchange(edit.line, std::clamp(line, 0, LineCount(text) - 1));
    coverLine(text, edit);
    if (before == edit.line) return;
    // The frame around it moves.
    TextDamageLines(text, before, before);
    TextDamageLines(text, edit.line, edit.line);
    ScrollToCaret(text);
}

// The line may have been scrolled out of view since the last key.
static void moveByKey(Text &text, int line) {
    ListFocusLine(text, line);
    // Needed although `ListFocusLine` scrolls, since that returns early when the line stays the
    // same.
    ScrollToCaret(text);
}

void ListTypeKey(Text &text, unsigned char character) {
    const int line = text.edit()->line;
    // In a single-selection list a blank is searched for like any other character.
    const bool isToggled = character == ' ' && text.is(textFlag::multipleSelect);
    moveByKey(text, isToggled ? line : ListFindByFirstChar(text, character, line));
    if (isToggled)
        select(text, line, !isSelected(text, line));
    else if (!text.is(textFlag::multipleSelect))
        selectOnly(text, text.edit()->line);
}

// The line stays where it is in the field while the list moves on by a page.
static int lineOnNextPage(Text &text, bool down) {
    // The height is taken before scrolling; afterwards the line found there is the new one.
    const int line = text.edit()->line, y = LineTop(text, line);
    // With the top already showing, paging up goes to the first line.
    if (!down && line > 0 && FirstVisibleLine(text) == 0) return 0;
    return (down ? ScrollPageDown(text) : ScrollPageUp(text)) ? LineAtHeight(text, y) : line;
}

void ListKeyDown(Text &text, uint16_t key) {
    const int line = text.edit()->line;
    allowBeep();
    int next = line;
    switch (key) {
    case platform::VK_PRIOR:
    case platform::VK_NEXT: next = lineOnNextPage(text, key == platform::VK_NEXT); break;
    case platform::VK_END: next = LineCount(text) - 1; break;
    case platform::VK_HOME: next = 0; break;
    case platform::VK_LEFT:
    case platform::VK_UP: --next; break;
    case platform::VK_RIGHT:
    case platform::VK_DOWN: ++next; break;
    default: return;
    }
    moveByKey(text, next);
    // The selection goes along only if the line just left was selected; otherwise only the frame
    // moves.
    if (!text.is(textFlag::multipleSelect) && isSelected(text, line)) selectOnly(text, text.edit()->line);
}

void ListPointAt(Text &text, platform::Point point, bool isNew) {
    if (text.length() == 0) return;
    const int before = text.edit()->line;
    ListFocusLine(text, LineAtHeight(text, point.y));
    const int line = text.edit()->line;
    if (!text.is(textFlag::multipleSelect)) {
        // While the point moves on within the same line, nothing is selected anew.
        if (isNew || line != before) selectOnly(text, line);
    } else if (isNew) {
        select(text, line, !isSelected(text, line));
    }
}

} // namespace engine
