/*
 * Keeps text, selection, scroll position and a single undo step in agreement and draws the result.
 * Typing and pasting pass through insert, deletion through erase, and both end in change, as undo
 * does; change records the undo step, replaces the text, moves the caret, repaints and notifies.
 * Layout comes first, because the line breaks, the scroll bars and the caret position depend on
 * the measured font and the text rectangle. Horizontal positions inside a line are relative to its
 * beginning, and leftOf turns them into client coordinates.
 */
#include "platform/controls/edit.h"

#include "platform/clipboard.h"
#include "platform/dialogs/dialog_items.h"
#include "platform/input.h"
#include "platform/memory.h"
#include "platform/text.h"
#include "platform/window_record.h"

#include <algorithm>
#include <cstring>

namespace platform {

namespace {

constexpr int usualTab = 32; // dialog units

} // namespace

// The password character and the one-line mode are set before layOut measures anything, and
// setText runs last because the bars and the caret need the metrics.
void Edit::create() {
    if (style() & ES_PASSWORD) text_.setPassword('*');
    text_.setOneLine(!isMultiline());
    layOut();
    if (const WindowRecord *record = findWindow(window())) setText(record->text.c_str());
}

// Does not go through change: neither the limit nor ES_READONLY is looked at, and no notification
// is sent from here. The undo step is dropped because its positions belong to the old text.
void Edit::setText(const char *text) {
    text_.replace(0, text_.length(), text ? text : "");
    anchor_ = caret_ = top_ = left_ = 0;
    undo_ = {};
    modified_ = false;
    showBars();
    placeCaret();
    redraw();
}

void Edit::layOut() {
    const Measuring context(font());
    metrics_ = context.metrics();
    // A rectangle given from outside survives a change of size or font. Otherwise it is derived
    // again: with one line, a client height of 24 and rows of 16, free is 8, so 4 pixels go above
    // and below. If the row is higher than the window, nothing is taken away.
    if (!ownRect_) {
        rect_ = GetClientRect(window());
        const int free = rect_.height() - rowHeight();
        // One line stands in the middle; several begin near the top.
        InflateRect(rect_, -2, isMultiline() ? -1 : -std::max(free / 2, 0));
    }
    text_.setFont(context, usualTab * dialogUnits(font()).width / 4);
    // Zero means no wrapping, so a rectangle without width still passes 1. This needs the final
    // rectangle and therefore comes after it.
    text_.setWrap(wraps() ? std::max(rect_.width(), 1) : 0);
    showBars();
    placeCaret();
    redraw();
}

// Null returns to the rectangle that layOut derives from the client area.
void Edit::setRect(const Rect *rect) {
    ownRect_ = rect != nullptr;
    if (rect) rect_ = *rect;
    layOut();
}

// ---- Changes ----

bool Edit::fits() const {
    // Without automatic scrolling the text has to stay within the rectangle, one line by its width
    // and several by their number.
    if (!isMultiline()) return style() & ES_AUTOHSCROLL || text_.widthOf(0) <= rect_.width();
    return style() & (ES_AUTOVSCROLL | WS_VSCROLL) || lineCount() <= rows();
}

// Must run before the text is replaced, since the removed part is read from it.
void Edit::remember(Range range, std::string_view text) {
    const auto removed =
        std::string_view(text_.text())
            .substr(static_cast<size_t>(range.start), static_cast<size_t>(range.end - range.start));
    const int length = static_cast<int>(text.size());
    // With start 5 and inserted 2, a character typed at 7 makes inserted 3. Text typed right where
    // something was just deleted joins that step too, because inserted is then 0, and one undo
    // restores the deleted part.
    if (undo_.known && range.empty() && range.start == undo_.start + undo_.inserted) {
        undo_.inserted += length; // typing goes on
    } else if (undo_.known && !undo_.inserted && text.empty() && range.end == undo_.start) {
        // If "f" was removed at 5 and Backspace now removes "e" at 4, the step becomes "ef" at 4.
        // Deleting forwards does not match here and begins a new step.
        undo_.removed.insert(0, removed); // so does deleting backwards
        undo_.start = range.start;
    } else {
        undo_ = {range.start, length, std::string(removed), true};
    }
}

// Whether the text could be longer by this.
bool Edit::hasRoom(Range range, std::string_view text) {
    // Replacing 3 characters by 5 grows the text by 2. A change that does not lengthen it is
    // accepted even when the text is already over the limit.
    const int grown = static_cast<int>(text.size()) - (range.end - range.start);
    if (grown <= 0) return true;
    if (text_.length() + grown > limit_) return false;
    const std::string old = text_.text();
    // Whether the new text fits depends on its widths and line breaks, so it is put in for a
    // moment, measured and taken out again. Nothing is drawn or notified meanwhile, and the caret
    // keeps its place.
    text_.replace(range.start, range.end, text);
    const bool isSeen = fits();
    text_.replace(0, text_.length(), old);
    return isSeen;
}

void Edit::change(Range range, std::string_view text) {
    // Both values describe the old text and have to be taken before the replacement.
    const int first = text_.lineAt(range.start), linesBefore = lineCount();
    remember(range, text);
    text_.replace(range.start, range.end, text);
    modified_ = true;
    anchor_ = caret_ = range.start + static_cast<int>(text.size());
    goal_.reset();
    // EN_UPDATE goes out before the new text is painted; EN_CHANGE follows UpdateWindow, when it
    // is on the screen.
    notify(EN_UPDATE);
    // A wrapped word may have gone back to the line before.
    const bool keepsLines = lineCount() == linesBefore && !wraps();
    // If the number of lines is the same and nothing wraps, the lines below the caret have not
    // moved and need no painting. INT32_MAX stands for everything down to the bottom.
    redrawLines(std::max(first - 1, 0), keepsLines ? text_.lineAt(caret_) : INT32_MAX);
    showBars();
    scrollToCaret();
    UpdateWindow(window());
    notify(EN_CHANGE);
}

void Edit::insert(std::string_view text) {
    if (style() & ES_READONLY) return MessageBeep();
    std::string clean(text);
    // A single line takes the text up to the first line break: "ab\r\ncd" gives "ab". Without a
    // break the search returns npos and the smaller size keeps everything.
    if (!isMultiline()) clean.resize(std::min(clean.find_first_of("\r\n"), clean.size()));
    if (style() & ES_UPPERCASE) clean = AnsiUpper(clean);
    if (style() & ES_LOWERCASE) clean = AnsiLower(clean);
    // It is all or nothing: text without enough room is refused as a whole, and the selection
    // stays.
    if (hasRoom(selection(), clean)) return change(selection(), clean);
    MessageBeep();
    notify(EN_MAXTEXT);
}

void Edit::erase(int start, int end) {
    if (style() & ES_READONLY) return MessageBeep();
    // An empty range, such as Delete at the end of the text, leaves the undo step and the modified
    // flag alone.
    if (start != end) change({start, end}, {});
}

// What was there before comes back even if it is more than the user could write.
void Edit::undo() {
    if (!undo_.known || style() & ES_READONLY) return MessageBeep();
    select(caret_, caret_, false);              // the change may lie elsewhere
    // The step is emptied first, so that remember begins a new one instead of joining this one. If
    // "abc" replaced "x" at 5, change puts "x" over 5 to 8 and remembers "abc" with inserted 1,
    // which the next undo swaps back.
    const Undo step = std::exchange(undo_, {}); // undoing again brings it back
    change({step.start, step.start + step.inserted}, step.removed);
    // After change the caret stands behind the restored text, so this selects exactly that text.
    select(step.start, caret_);
}

// The result tells WM_CUT whether it may erase the selection.
bool Edit::copy() const {
    const Range range = selection();
    if (range.empty() || text_.password()) return false; // passwords stay where they are
    const std::string part =
        text_.text().substr(static_cast<size_t>(range.start), static_cast<size_t>(range.end - range.start));
    // The extra byte stays zero and ends the string.
    const Block block = GlobalAlloc(GMEM_MOVEABLE | GMEM_DDESHARE | GMEM_ZEROINIT, part.size() + 1);
    if (!block) {
        notify(EN_ERRSPACE);
        return false;
    }
    std::memcpy(blockBytes(block).data(), part.data(), part.size());
    if (!OpenClipboard(window())) {
        // The block is still ours until the clipboard takes it over in SetClipboardData; after
        // that it is not freed here.
        GlobalFree(block);
        return false;
    }
    EmptyClipboard();
    SetClipboardData(CF_TEXT, block.number());
    CloseClipboard();
    return true;
}

void Edit::paste() {
    if (!OpenClipboard(window())) return;
    const std::span<const std::byte> bytes = blockBytes(Block(GetClipboardData(CF_TEXT)));
    // Copied before the clipboard closes, because the block does not belong to us. The text ends
    // at the first zero byte, or at the end of the block if there is none.
    const std::string text(reinterpret_cast<const char *>(bytes.data()),
                           static_cast<size_t>(std::ranges::find(bytes, std::byte{0}) - bytes.begin()));
    CloseClipboard();
    // Inserting an empty text would delete the selection.
    if (!text.empty()) insert(text);
}

// ---- Selection and scrolling ----

void Edit::select(int anchor, int caret, bool scroll) {
    const Range old = selection();
    anchor_ = text_.nearestPosition(anchor);
    caret_ = text_.nearestPosition(caret);
    const Range now = selection();
    if (old.start != now.start || old.end != now.end) {
        // Only the lines whose look changes.
        if (!old.empty()) redrawLines(text_.lineAt(old.start), text_.lineAt(old.end));
        if (!now.empty()) redrawLines(text_.lineAt(now.start), text_.lineAt(now.end));
    }
    // Any selection ends a run of vertical moves; moveLines sets its goal again afterwards.
    goal_.reset();
    if (scroll)
        scrollToCaret();
    else
        placeCaret();
}

void Edit::moveCaret(int position) {
    select(GetKeyState(VK_SHIFT) < 0 ? anchor_ : position, position);
}

void Edit::moveLines(int lines) {
    // The goal is kept in client coordinates since centred and right-aligned lines begin at
    // different places. A goal of 60 is looked up at 50 in a line that begins at 10, and at 30 in
    // one that begins at 30.
    const int goal = goal_.value_or(text_.xOf(caret_) + leftOf(text_.lineAt(caret_)));
    const int line = std::clamp(text_.lineAt(caret_) + lines, 0, lineCount() - 1);
    moveCaret(text_.positionAt(line, goal - leftOf(line)));
    // Has to follow moveCaret, which clears the goal through select.
    goal_ = goal;
}

int Edit::leftOf(int line) const {
    // One pixel is kept back for the caret. With a width of 101 and a line of 40, free is 60:
    // centring adds 30, right alignment 60. A line that is too wide begins at the left edge.
    const int free = rect_.width() - 1 - text_.widthOf(line);
    int left = rect_.left - left_;
    if (free > 0 && style() & ES_CENTER) left += free / 2;
    if (free > 0 && style() & ES_RIGHT) left += free;
    return left;
}

int Edit::positionAt(Point client) const {
    // Division rounds towards zero, so a point just above the rectangle would give row 0; -1 lets
    // dragging there scroll up.
    const int row = client.y < rect_.top ? -1 : (client.y - rect_.top) / std::max(rowHeight(), 1);
    const int line = std::clamp(top_ + row, 0, lineCount() - 1);
    return text_.positionAt(line, client.x - leftOf(line));
}

void Edit::scrollTo(int line, int x) {
    const int oldTop = std::exchange(top_, std::clamp(line, 0, std::max(lineCount() - 1, 0)));
    const int oldLeft = std::exchange(left_, std::max(x, 0));
    if (oldTop != top_ || oldLeft != left_) {
        showBars();
        redraw(rect_);
    }
    placeCaret();
}

void Edit::scrollToCaret() {
    const int line = text_.lineAt(caret_), x = text_.xOf(caret_);
    int top = isMultiline() ? std::clamp(top_, line - rows() + 1, line) : 0;
    top = std::max(std::min(top, lineCount() - rows()), 0);
    int left = left_;
    if (wraps()) {
        left = 0;
    } else if (x < left || x >= left + rect_.width()) {
        // A third of the width becomes visible at once, so that not every character scrolls.
        left = std::max(x < left ? x - rect_.width() / 3 : x - rect_.width() * 2 / 3, 0);
    }
    scrollTo(top, left);
}

void Edit::placeCaret() {
    // The caret exists only between WM_SETFOCUS and WM_KILLFOCUS.
    if (!hasFocus()) return;
    const int line = text_.lineAt(caret_);
    SetCaretPos({leftOf(line) + text_.xOf(caret_), rect_.top + (line - top_) * rowHeight()});
}

void Edit::showBars() {
    // The bars stay where they are, so that the width of the lines does not change with their number.
    if (!isMultiline()) return;
    const uint32_t now = style();
    // scrollTo lets the last line stand at the top, so the range has to include top_ even beyond
    // the last full page.
    if (now & WS_VSCROLL)
        setScrollBar(window(), SB_VERT, {0, std::max({lineCount() - rows(), top_, 0}), top_});
    if (now & WS_HSCROLL)
        setScrollBar(window(), SB_HORZ, {0, std::max({text_.widest() - rect_.width() + 1, left_, 0}), left_});
}

void Edit::scrolled(int bar, int code, int position) {
    const bool vertical = bar == SB_VERT;
    const int now = vertical ? top_ : left_;
    const int line = vertical ? 1 : metrics_.tmAveCharWidth * 2,
              page = vertical ? rows() : rect_.width() * 2 / 3;
    // The last position fills the page: 10 lines in 4 rows give 6.
    const int last = std::max(vertical ? lineCount() - rows() : text_.widest() - rect_.width(), 0);
    int next = now;
    switch (code) {
    case SB_LINEUP: next -= line; break;
    case SB_LINEDOWN: next += line; break;
    case SB_PAGEUP: next -= page; break;
    case SB_PAGEDOWN: next += page; break;
    case SB_THUMBTRACK:
    case SB_THUMBPOSITION: next = position; break;
    case SB_TOP: next = 0; break;
    case SB_BOTTOM: next = last; break;
    default: return;
    }
    next = std::clamp(next, 0, last);
    if (vertical)
        scrollTo(next, left_);
    else
        scrollTo(top_, next);
}

void Edit::redrawLines(int first, int last) const {
    Rect part = GetClientRect(window());
    // Computed in 64 bits, as line numbers times the height could overflow, then limited to the
    // client area. Lines scrolled away above it shrink to nothing.
    const auto rowTop = [&](int64_t line) {
        return static_cast<int>(std::clamp<int64_t>(rect_.top + (line - top_) * rowHeight(), 0, part.bottom));
    };
    redraw(Rect{0, rowTop(first), part.right, last == INT32_MAX ? part.bottom : rowTop(int64_t(last) + 1)});
}

// ---- Painting ----

void Edit::paint(DeviceContext context, const Rect &damaged) {
    const Brush brush = askColours(context, CTLCOLOR_EDIT);
    FillRect(context, GetClientRect(window()), brush);
    // Comes after askColours so that grey wins over the colour chosen there.
    if (!isEnabled()) SetTextColor(context, GetSysColor(COLOR_GRAYTEXT));
    SetBkMode(context, TRANSPARENT);
    IntersectClipRect(context, rect_.left, rect_.top, rect_.right, rect_.bottom);
    const int height = std::max(rowHeight(), 1);
    const int first = top_ + std::max(damaged.top - rect_.top, 0) / height;
    // Rounded up to include a partly damaged row: 40 pixels with rows of 16 give 3.
    const int end =
        std::min(top_ + (std::max(damaged.bottom - rect_.top, 0) + height - 1) / height, lineCount());
    for (int line = first; line < end; ++line)
        paintLine(context, line, {leftOf(line), rect_.top + (line - top_) * height});
}

void Edit::paintLine(DeviceContext context, int line, Point corner) const {
    const EditText::Line &place = text_.lines()[static_cast<size_t>(line)];
    const int start = place.start, end = place.start + place.length;
    const bool shows = hasFocus() || style() & ES_NOHIDESEL;
    const Range range = shows ? selection() : Range{0, 0};
    // Limits the selection to this line: for a line from 10 to 20 and a selection from 5 to 14,
    // the part is 10 to 14. If they do not meet, both ends coincide and the line is drawn plainly.
    const int from = std::clamp(range.start, start, end), to = std::clamp(range.end, start, end);

    drawText(context, corner.x, corner.y, start, from, start);
    drawText(context, corner.x, corner.y, to, end, start);
    if (from == to) return;
    // In wrapped text the end of one line can be the start of the next, so the edges come from the
    // line itself and not from xOf.
    const int left = corner.x + (from == start ? 0 : text_.xOf(from));
    const int right = corner.x + (to == end ? text_.widthOf(line) : text_.xOf(to));
    FillRect(context, {left, corner.y, right, corner.y + rowHeight()}, systemBrush(COLOR_HIGHLIGHT));
    const ColorRef old = SetTextColor(context, GetSysColor(COLOR_HIGHLIGHTTEXT));
    drawText(context, corner.x, corner.y, from, to, start);
    SetTextColor(context, old);
}

// A part of a line that begins at x. Tabs only move on.
void Edit::drawText(DeviceContext context, int x, int y, int start, int end, int lineStart) const {
    int offset = 0;
    const auto character = [&](int position) {
        return static_cast<unsigned char>(text_.text()[static_cast<size_t>(position)]);
    };
    // Tab stops count from the beginning of the line, so the offset is worked out from there even
    // when drawing starts in the middle.
    for (int i = lineStart; i < start; ++i) offset = text_.advance(offset, character(i));
    for (int i = start; i < end;) {
        const int runStart = i, runLeft = offset;
        while (i < end && character(i) != '\t') offset = text_.advance(offset, character(i++));
        const auto length = static_cast<size_t>(i - runStart);
        if (length)
            TextOut(context, x + runLeft, y,
                    text_.password() ? std::string(length, static_cast<char>(text_.password()))
                                     : text_.text().substr(static_cast<size_t>(runStart), length));
        if (i < end) offset = text_.advance(offset, character(i++));
    }
}

} // namespace platform
