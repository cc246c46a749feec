#include "platform/clipboard.h"
#include "platform/controls.h"
#include "platform/controls/control.h"
#include "platform/controls/edit_text.h"
#include "platform/default_work.h"
#include "platform/dialogs/dialog_items.h"
#include "platform/images.h"
#include "platform/input.h"
#include "platform/memory.h"
#include "platform/text.h"
#include "platform/window_record.h"

#include <algorithm>
#include <cstring>

namespace platform {

namespace {

constexpr int usualLimit = 32000;
constexpr unsigned scrollTimer = 1, scrollPause = 50; // while the mouse selects beyond the edge
constexpr int usualTab = 32;                          // dialog units

class Edit : public Control {
public:
    using Control::Control;
    LResult handle(unsigned message, WParam wParam, LParam lParam) override;

private:
    struct Range {
        int start, end;
        bool empty() const { return start == end; }
    };
    // One step back: what stood in the place of `inserted` characters.
    struct Undo {
        int start = 0, inserted = 0;
        std::string removed;
        bool known = false;
    };

    bool isMultiline() const { return style() & ES_MULTILINE; }
    bool wraps() const { return isMultiline() && !(style() & (ES_AUTOHSCROLL | WS_HSCROLL)); }
    Range selection() const { return {std::min(anchor_, caret_), std::max(anchor_, caret_)}; }

    void create();
    void setText(const char *text);
    void layOut();
    void setRect(const Rect *rect);

    // Changes by the user; refused changes make a sound.
    void insert(std::string_view text);
    void erase(int start, int end);
    bool change(Range range, std::string_view text);
    bool fits() const;
    void remember(Range range, std::string_view text);
    void undo();
    void copy() const;
    void paste();

    void select(int anchor, int caret, bool scroll = true);
    void moveCaret(int position) { select(GetKeyState(VK_SHIFT) < 0 ? anchor_ : position, position); }
    void moveLines(int lines);
    void scrollTo(int line, int x);
    void scrollToCaret();
    void placeCaret();
    void showBars();
    void scrolled(int bar, int code, int position);

    int rowHeight() const { return metrics_.tmHeight; }
    int rows() const { return std::max(rect_.height() / std::max(rowHeight(), 1), 1); }
    int lineCount() const { return static_cast<int>(text_.lines().size()); }
    int leftOf(int line) const; // where the line begins in the client area
    int positionAt(Point client) const;
    void redrawLines(int first, int last) const;

    bool key(int code);
    void character(unsigned char code);
    void track(Point point);
    LResult dialogCode(WParam key) const;
    LResult getLine(int line, char *buffer) const;
    void paint(DeviceContext context, const Rect &damaged) override;
    void paintLine(DeviceContext context, int line, Point corner) const;
    void drawText(DeviceContext context, int x, int y, int start, int end, int lineStart) const;
    void fontChanged() override { layOut(); }

    EditText text_;
    TEXTMETRIC metrics_;
    Rect rect_; // where the text shows, in the client area
    bool ownRect_ = false;
    int anchor_ = 0, caret_ = 0;
    int top_ = 0, left_ = 0;  // first line and pixels that are scrolled away
    std::optional<int> goal_; // the distance from the left that moving up and down keeps
    int limit_ = usualLimit;
    bool modified_ = false, tracking_ = false;
    Undo undo_;
};

void Edit::create() {
    if (style() & ES_PASSWORD) text_.setPassword('*');
    layOut();
    if (const WindowRecord *record = findWindow(window())) setText(record->text.c_str());
}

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
    if (!ownRect_) {
        rect_ = GetClientRect(window());
        const int free = rect_.height() - rowHeight();
        // One line stands in the middle; several begin near the top.
        InflateRect(rect_, -2, isMultiline() ? -1 : -std::max(free / 2, 0));
    }
    text_.setFont(context, usualTab * dialogUnits(font()).width / 4);
    text_.setWrap(wraps() ? std::max(rect_.width(), 1) : 0);
    showBars();
    placeCaret();
    redraw();
}

void Edit::setRect(const Rect *rect) {
    ownRect_ = rect != nullptr;
    if (rect) rect_ = *rect;
    layOut();
}

// --- changes

bool Edit::fits() const {
    if (!isMultiline()) return style() & ES_AUTOHSCROLL || text_.widthOf(0) <= rect_.width();
    return style() & (ES_AUTOVSCROLL | WS_VSCROLL) || lineCount() <= rows();
}

void Edit::remember(Range range, std::string_view text) {
    const auto removed =
        std::string_view(text_.text())
            .substr(static_cast<size_t>(range.start), static_cast<size_t>(range.end - range.start));
    const int length = static_cast<int>(text.size());
    if (undo_.known && range.empty() && range.start == undo_.start + undo_.inserted) {
        undo_.inserted += length; // typing goes on
    } else if (undo_.known && !undo_.inserted && text.empty() && range.end == undo_.start) {
        undo_.removed.insert(0, removed); // so does deleting backwards
        undo_.start = range.start;
    } else {
        undo_ = {range.start, length, std::string(removed), true};
    }
}

bool Edit::change(Range range, std::string_view text) {
    const int first = text_.lineAt(range.start), linesBefore = lineCount();
    const std::string old = text_.text();
    const int grown = static_cast<int>(text.size()) - (range.end - range.start);
    const bool tooLong = grown > 0 && text_.length() + grown > limit_;
    if (!tooLong) text_.replace(range.start, range.end, text);
    if (tooLong || (grown > 0 && !fits())) {
        if (!tooLong) text_.replace(0, text_.length(), old);
        MessageBeep();
        notify(EN_MAXTEXT);
        return false;
    }
    modified_ = true;
    anchor_ = caret_ = range.start + static_cast<int>(text.size());
    goal_.reset();
    notify(EN_UPDATE);
    // A wrapped word may have gone back to the line before.
    redrawLines(std::max(first - 1, 0), lineCount() == linesBefore && !wraps() ? first : INT32_MAX);
    showBars();
    scrollToCaret();
    UpdateWindow(window());
    notify(EN_CHANGE);
    return true;
}

void Edit::insert(std::string_view text) {
    if (style() & ES_READONLY) return MessageBeep();
    std::string clean(text);
    if (!isMultiline()) clean.resize(std::min(clean.find_first_of("\r\n"), clean.size()));
    if (style() & ES_UPPERCASE) clean = AnsiUpper(clean);
    if (style() & ES_LOWERCASE) clean = AnsiLower(clean);
    const Range range = selection();
    const Undo before = undo_;
    remember(range, clean);
    if (!change(range, clean)) undo_ = before;
}

void Edit::erase(int start, int end) {
    if (style() & ES_READONLY) return MessageBeep();
    if (start == end) return;
    remember({start, end}, {});
    change({start, end}, {});
}

void Edit::undo() {
    if (!undo_.known) return MessageBeep();
    const Undo step = undo_;
    const Range range{step.start, step.start + step.inserted};
    undo_ = {};
    remember(range, step.removed); // undoing again brings it back
    change(range, step.removed);
    select(step.start, caret_);
}

void Edit::copy() const {
    const Range range = selection();
    if (range.empty() || text_.password()) return;
    const std::string part =
        text_.text().substr(static_cast<size_t>(range.start), static_cast<size_t>(range.end - range.start));
    const Block block = GlobalAlloc(GMEM_MOVEABLE | GMEM_DDESHARE | GMEM_ZEROINIT, part.size() + 1);
    if (!block) return notify(EN_ERRSPACE);
    std::memcpy(blockBytes(block).data(), part.data(), part.size());
    if (!OpenClipboard(window())) {
        GlobalFree(block);
        return;
    }
    EmptyClipboard();
    SetClipboardData(CF_TEXT, block.number());
    CloseClipboard();
}

void Edit::paste() {
    if (!OpenClipboard(window())) return;
    const std::span<const std::byte> bytes = blockBytes(Block(GetClipboardData(CF_TEXT)));
    const std::string text(reinterpret_cast<const char *>(bytes.data()),
                           static_cast<size_t>(std::ranges::find(bytes, std::byte{0}) - bytes.begin()));
    CloseClipboard();
    if (!text.empty()) insert(text);
}

// --- selection and scrolling

void Edit::select(int anchor, int caret, bool scroll) {
    const Range old = selection();
    anchor_ = std::clamp(anchor, 0, text_.length());
    caret_ = std::clamp(caret, 0, text_.length());
    const Range now = selection();
    if (old.start != now.start || old.end != now.end) {
        // Only the lines whose look changes.
        if (!old.empty()) redrawLines(text_.lineAt(old.start), text_.lineAt(old.end));
        if (!now.empty()) redrawLines(text_.lineAt(now.start), text_.lineAt(now.end));
    }
    goal_.reset();
    if (scroll)
        scrollToCaret();
    else
        placeCaret();
}

void Edit::moveLines(int lines) {
    const int goal = goal_.value_or(text_.xOf(caret_) + leftOf(text_.lineAt(caret_)));
    const int line = std::clamp(text_.lineAt(caret_) + lines, 0, lineCount() - 1);
    moveCaret(text_.positionAt(line, goal - leftOf(line)));
    goal_ = goal;
}

int Edit::leftOf(int line) const {
    const int free = rect_.width() - 1 - text_.widthOf(line);
    int left = rect_.left - left_;
    if (free > 0 && style() & ES_CENTER) left += free / 2;
    if (free > 0 && style() & ES_RIGHT) left += free;
    return left;
}

int Edit::positionAt(Point client) const {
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
    if (!hasFocus()) return;
    const int line = text_.lineAt(caret_);
    SetCaretPos({leftOf(line) + text_.xOf(caret_), rect_.top + (line - top_) * rowHeight()});
}

void Edit::showBars() {
    // The bars stay where they are, so that the width of the lines does not change with their number.
    WindowRecord *record = findWindow(window());
    if (!record || !isMultiline()) return;
    const auto show = [&](int bar, int greatest, int position) {
        const ScrollBar now{0, std::max(greatest, 0), position};
        ScrollBar &old = record->bars[bar];
        if (old.greatest == now.greatest && old.position == now.position) return;
        old = now;
        redrawScrollBar(window(), bar);
    };
    const uint32_t now = style();
    if (now & WS_VSCROLL) show(SB_VERT, std::max(lineCount() - rows(), top_), top_);
    if (now & WS_HSCROLL) show(SB_HORZ, std::max(text_.widest() - rect_.width() + 1, left_), left_);
}

void Edit::scrolled(int bar, int code, int position) {
    const bool vertical = bar == SB_VERT;
    const int now = vertical ? top_ : left_;
    const int line = vertical ? 1 : metrics_.tmAveCharWidth * 2,
              page = vertical ? rows() : rect_.width() * 2 / 3;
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
    const auto rowTop = [&](int64_t line) {
        return static_cast<int>(std::clamp<int64_t>(rect_.top + (line - top_) * rowHeight(), 0, part.bottom));
    };
    redraw(Rect{0, rowTop(first), part.right, last == INT32_MAX ? part.bottom : rowTop(int64_t(last) + 1)});
}

// --- keys and mouse

LResult Edit::dialogCode(WParam key) const {
    int code = DLGC_WANTCHARS | DLGC_HASSETSEL | DLGC_WANTARROWS;
    if (isMultiline() && style() & ES_WANTRETURN && key == VK_RETURN) code |= DLGC_WANTALLKEYS;
    return code;
}

bool Edit::key(int code) {
    const bool control = GetKeyState(VK_CONTROL) < 0, shift = GetKeyState(VK_SHIFT) < 0;
    const int line = text_.lineAt(caret_);
    const EditText::Line &place = text_.lines()[static_cast<size_t>(line)];
    switch (code) {
    case VK_LEFT: moveCaret(control ? text_.previousWord(caret_) : text_.previousPosition(caret_)); break;
    case VK_RIGHT: moveCaret(control ? text_.nextWord(caret_) : text_.nextPosition(caret_)); break;
    case VK_UP: isMultiline() ? moveLines(-1) : moveCaret(text_.previousPosition(caret_)); break;
    case VK_DOWN: isMultiline() ? moveLines(1) : moveCaret(text_.nextPosition(caret_)); break;
    case VK_PRIOR:
    case VK_NEXT:
        if (!isMultiline()) return false;
        scrolled(SB_VERT, code == VK_PRIOR ? SB_PAGEUP : SB_PAGEDOWN, 0);
        moveLines(code == VK_PRIOR ? -rows() : rows());
        break;
    case VK_HOME: moveCaret(control ? 0 : place.start); break;
    case VK_END: moveCaret(control ? text_.length() : text_.positionAt(line, INT32_MAX)); break;
    case VK_DELETE:
        if (!selection().empty()) {
            SendMessage(window(), shift ? WM_CUT : WM_CLEAR);
        } else if (!shift) {
            erase(caret_, text_.nextPosition(caret_));
        }
        break;
    case VK_INSERT:
        if (control) SendMessage(window(), WM_COPY);
        if (shift) SendMessage(window(), WM_PASTE);
        break;
    case 'C':
    case 'V':
    case 'X':
    case 'Z': {
        if (!control) return false;
        const unsigned commands[] = {WM_COPY, WM_PASTE, WM_CUT, WM_UNDO};
        SendMessage(window(), commands[std::string_view("CVXZ").find(static_cast<char>(code))]);
        break;
    }
    default: return false;
    }
    return true;
}

void Edit::character(unsigned char code) {
    const Range range = selection();
    switch (code) {
    case VK_BACK:
        if (range.empty())
            erase(text_.previousPosition(caret_), caret_);
        else
            erase(range.start, range.end);
        break;
    case VK_RETURN:
        if (isMultiline()) insert("\r\n");
        break;
    case VK_TAB:
        if (isMultiline()) insert("\t");
        break;
    default:
        if (code >= ' ' && code != 127) insert(std::string(1, static_cast<char>(code)));
    }
}

void Edit::track(Point point) {
    select(anchor_, positionAt(point));
    if (PtInRect(rect_, point))
        KillTimer(window(), scrollTimer);
    else
        SetTimer(window(), scrollTimer, scrollPause);
}

LResult Edit::getLine(int line, char *buffer) const {
    if (line < 0 || line >= lineCount() || !buffer) return 0;
    uint16_t room;
    std::memcpy(&room, buffer, sizeof room);
    const std::string_view text = text_.lineText(line).substr(0, room);
    std::memcpy(buffer, text.data(), text.size());
    return static_cast<LResult>(text.size());
}

LResult Edit::handle(unsigned message, WParam wParam, LParam lParam) {
    switch (message) {
    case WM_CREATE: create(); return 0;
    case WM_SIZE: layOut(); return 0;
    case WM_GETDLGCODE: return dialogCode(wParam);
    case WM_SETTEXT: setText(lParam.to<const char>()); return 1;
    case WM_GETTEXTLENGTH: return text_.length();
    case WM_GETTEXT: {
        if (wParam <= 0 || !lParam) return 0;
        const size_t length = std::min(text_.text().size(), static_cast<size_t>(wParam) - 1);
        std::memcpy(lParam.to<char>(), text_.text().data(), length);
        lParam.to<char>()[length] = '\0';
        return static_cast<LResult>(length);
    }
    case WM_SETFOCUS:
        CreateCaret(window(), {}, GetSystemMetrics(SM_CXBORDER), rowHeight());
        placeCaret();
        ShowCaret(window());
        if (!selection().empty()) redraw();
        notify(EN_SETFOCUS);
        return 0;
    case WM_KILLFOCUS:
        DestroyCaret();
        if (!selection().empty()) redraw();
        notify(EN_KILLFOCUS);
        return 0;

    case WM_KEYDOWN:
        if (key(static_cast<int>(wParam))) return 0;
        break;
    case WM_SYSKEYDOWN:
        if (wParam != VK_BACK) break;
        SendMessage(window(), WM_UNDO);
        return 0;
    case WM_SYSCHAR:
        if (wParam == VK_BACK) return 0;
        break;
    case WM_CHAR: character(static_cast<unsigned char>(wParam)); return 0;

    case WM_LBUTTONDOWN:
        if (!hasFocus()) SetFocus(window());
        SetCapture(window());
        tracking_ = true;
        moveCaret(positionAt(lParam.point()));
        return 0;
    case WM_LBUTTONDBLCLK: {
        const int position = positionAt(lParam.point());
        select(text_.previousWord(text_.nextPosition(position)), text_.nextWord(position));
        return 0;
    }
    case WM_MOUSEMOVE:
        if (tracking_) track(lParam.point());
        return 0;
    case WM_TIMER:
        if (tracking_) track(ScreenToClient(window(), GetCursorPos()));
        return 0;
    case WM_LBUTTONUP:
    case WM_CANCELMODE:
        if (tracking_ && message == WM_LBUTTONUP) track(lParam.point()); // the last move may not have come
        if (!std::exchange(tracking_, false)) break;
        KillTimer(window(), scrollTimer);
        if (GetCapture() == window()) ReleaseCapture();
        return 0;

    case WM_CUT: copy(); [[fallthrough]];
    case WM_CLEAR: erase(selection().start, selection().end); return 0;
    case WM_COPY: copy(); return 0;
    case WM_PASTE: paste(); return 0;
    case WM_UNDO:
    case EM_UNDO: undo(); return 1;
    case WM_VSCROLL:
    case WM_HSCROLL:
        scrolled(message == WM_VSCROLL ? SB_VERT : SB_HORZ, static_cast<int>(wParam), lParam.lo());
        return 0;

    case EM_GETSEL: return pack(selection().start, selection().end);
    case EM_SETSEL: {
        const int start = static_cast<int16_t>(lParam.lo()), end = static_cast<int16_t>(lParam.hi());
        if (start == -1)
            select(caret_, caret_, !wParam);
        else
            select(start, end == -1 ? text_.length() : end, !wParam);
        return 1;
    }
    case EM_GETRECT:
        if (lParam) *lParam.to<Rect>() = rect_;
        return 0;
    case EM_SETRECT: setRect(lParam.to<const Rect>()); return 0;
    case EM_LINESCROLL:
        if (!isMultiline()) return 0;
        scrollTo(top_ + static_cast<int16_t>(lParam.lo()),
                 left_ + static_cast<int16_t>(lParam.hi()) * metrics_.tmAveCharWidth);
        return 1;
    case EM_GETMODIFY: return modified_;
    case EM_SETMODIFY: modified_ = wParam; return 0;
    case EM_GETLINECOUNT: return lineCount();
    case EM_LINEINDEX: {
        const int line =
            static_cast<int16_t>(wParam.lo()) == -1 ? text_.lineAt(caret_) : static_cast<int>(wParam);
        return line >= 0 && line < lineCount() ? text_.lines()[static_cast<size_t>(line)].start : -1;
    }
    case EM_LINELENGTH: {
        const auto lengthAt = [&](int position) {
            return text_.lines()[static_cast<size_t>(text_.lineAt(std::clamp(position, 0, text_.length())))]
                .length;
        };
        if (static_cast<int16_t>(wParam.lo()) != -1) return lengthAt(static_cast<int>(wParam));
        const Range range = selection();
        const auto &first = text_.lines()[static_cast<size_t>(text_.lineAt(range.start))];
        const auto &last = text_.lines()[static_cast<size_t>(text_.lineAt(range.end))];
        return range.start - first.start + last.start + last.length - range.end;
    }
    case EM_REPLACESEL: insert(lParam ? lParam.to<const char>() : ""); return 0;
    case EM_GETLINE: return getLine(isMultiline() ? static_cast<int>(wParam) : 0, lParam.to<char>());
    case EM_LIMITTEXT: limit_ = wParam > 0 ? static_cast<int>(wParam) : usualLimit; return 0;
    case EM_CANUNDO: return undo_.known;
    case EM_EMPTYUNDOBUFFER: undo_ = {}; return 0;
    case EM_LINEFROMCHAR:
        return text_.lineAt(static_cast<int16_t>(wParam.lo()) == -1 ? selection().start
                                                                    : static_cast<int>(wParam));
    case EM_SETTABSTOPS:
        text_.setTabStops(readTabStops(wParam, lParam));
        redraw();
        return 1;
    case EM_SETPASSWORDCHAR:
        text_.setPassword(static_cast<unsigned char>(wParam));
        redraw();
        return 0;
    case EM_GETFIRSTVISIBLELINE: return isMultiline() ? top_ : 0;
    case EM_SETREADONLY:
        SetWindowLong(window(), GWL_STYLE, wParam ? style() | ES_READONLY : style() & ~ES_READONLY);
        return 1;
    default: break;
    }
    return Control::handle(message, wParam, lParam);
}

// --- painting

void Edit::paint(DeviceContext context, const Rect &damaged) {
    const Brush brush = askColours(context, CTLCOLOR_EDIT);
    FillRect(context, GetClientRect(window()), brush);
    if (!isEnabled()) SetTextColor(context, GetSysColor(COLOR_GRAYTEXT));
    SetBkMode(context, TRANSPARENT);
    IntersectClipRect(context, rect_.left, rect_.top, rect_.right, rect_.bottom);
    const int height = std::max(rowHeight(), 1);
    const int first = top_ + std::max(damaged.top - rect_.top, 0) / height;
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
    const int from = std::clamp(range.start, start, end), to = std::clamp(range.end, start, end);

    drawText(context, corner.x, corner.y, start, from, start);
    drawText(context, corner.x, corner.y, to, end, start);
    if (from == to) return;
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

} // namespace

void registerEdit() {
    RegisterClass({.name = "EDIT",
                   .procedure = controlProcedure<Edit>,
                   .style = CS_DBLCLKS,
                   .cursor = LoadCursor({}, IDC_IBEAM)});
}

} // namespace platform
