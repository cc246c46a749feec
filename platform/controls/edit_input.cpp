/*
 * Turns window messages into calls of the editing methods and answers queries about the text. Keys
 * take two ways: WM_KEYDOWN goes to key for movement and commands, WM_CHAR to character for text,
 * Backspace, Return and Tab. A mouse selection lasts as long as the window holds the capture, with
 * a timer that goes on scrolling while the pointer is outside the text. Messages that are not
 * dealt with here end in Control::handle.
 */
#include "platform/controls/edit.h"
#include "platform/images.h"
#include "platform/input.h"

#include <algorithm>
#include <cstring>

namespace platform {

namespace {

constexpr unsigned scrollTimer = 1, scrollPause = 50; // while the mouse selects beyond the edge

} // namespace

// ---- Keys and mouse ----

LResult Edit::dialogCode(WParam key) const {
    int code = DLGC_WANTCHARS | DLGC_HASSETSEL | DLGC_WANTARROWS;
    // Without ES_WANTRETURN the dialog keeps Return for its default button.
    if (isMultiline() && style() & ES_WANTRETURN && key == VK_RETURN) code |= DLGC_WANTALLKEYS;
    return code;
}

// Returns false for keys it does not use, which handle then passes on to Control.
bool Edit::key(int code) {
    // Ctrl and Alt together make characters on many keyboards.
    const bool control = GetKeyState(VK_CONTROL) < 0 && GetKeyState(VK_MENU) >= 0;
    const bool shift = GetKeyState(VK_SHIFT) < 0;
    const int line = text_.lineAt(caret_);
    // Refers into the list of lines, so it must not be used after the text has changed.
    const EditText::Line &place = text_.lines()[static_cast<size_t>(line)];
    switch (code) {
    case VK_LEFT: moveCaret(control ? text_.previousWord(caret_) : text_.previousPosition(caret_)); break;
    case VK_RIGHT: moveCaret(control ? text_.nextWord(caret_) : text_.nextPosition(caret_)); break;
    case VK_UP: isMultiline() ? moveLines(-1) : moveCaret(text_.previousPosition(caret_)); break;
    case VK_DOWN: isMultiline() ? moveLines(1) : moveCaret(text_.nextPosition(caret_)); break;
    case VK_PRIOR:
    case VK_NEXT:
        if (!isMultiline()) return false;
        // The view moves by a page first and the caret follows by as many rows, which keeps it at
        // about the same height. Near the end the view stops while the caret still goes on to the
        // last line.
        scrolled(SB_VERT, code == VK_PRIOR ? SB_PAGEUP : SB_PAGEDOWN, 0);
        moveLines(code == VK_PRIOR ? -rows() : rows());
        break;
    case VK_HOME: moveCaret(control ? 0 : place.start); break;
    // No line is that wide, so this finds the last position of the line.
    case VK_END: moveCaret(control ? text_.length() : text_.positionAt(line, INT32_MAX)); break;
    case VK_DELETE:
        if (!selection().empty()) {
            // Sent as messages, so that they pass through the procedure of the window like
            // commands from outside. Shift+Delete without a selection does nothing.
            SendMessage(window(), shift ? WM_CUT : WM_CLEAR);
        } else if (!shift) {
            erase(caret_, text_.nextPosition(caret_));
        }
        break;
    case VK_INSERT:
        if (control) SendMessage(window(), WM_COPY);
        if (shift) SendMessage(window(), WM_PASTE);
        break;
    case 'A':
        if (!control) return false;
        select(0, text_.length());
        break;
    case 'C':
    case 'V':
    case 'X':
    case 'Z': {
        if (!control) return false;
        const unsigned commands[] = {WM_COPY, WM_PASTE, WM_CUT, WM_UNDO};
        // The letters stand in the order of the commands: 'X' is at index 2, which is WM_CUT.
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
        // At the start of the text both positions are equal and erase does nothing.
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
        // Ctrl with a letter also arrives as a code below the space; key has dealt with it
        // already, so it must not become text.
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
    // The first two bytes of the buffer hold its size and have to be read before the text
    // overwrites them. With room for 10, a line of 25 gives 10 characters. No zero is added; the
    // result is the length.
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
        // wParam counts the closing zero: 5 with "abcdef" copies "abcd" and returns 4.
        const size_t length = std::min(text_.text().size(), static_cast<size_t>(wParam) - 1);
        std::memcpy(lParam.to<char>(), text_.text().data(), length);
        lParam.to<char>()[length] = '\0';
        return static_cast<LResult>(length);
    }
    case WM_SETFOCUS:
        // Created anew with each focus, so its height follows the current font.
        CreateCaret(window(), {}, GetSystemMetrics(SM_CXBORDER), rowHeight());
        placeCaret();
        ShowCaret(window());
        // The selection may be hidden without focus and has to be painted again when that changes.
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
        // Belongs to the Alt+Backspace that WM_SYSKEYDOWN has already turned into an undo.
        if (wParam == VK_BACK) return 0;
        break;
    case WM_CHAR: character(static_cast<unsigned char>(wParam)); return 0;

    case WM_LBUTTONDOWN:
        // If the focus is refused, there is no capture, and later moves select nothing.
        if (!takeFocus()) return 0;
        SetCapture(window());
        moveCaret(positionAt(lParam.point()));
        return 0;
    case WM_LBUTTONDBLCLK: {
        const int position = positionAt(lParam.point());
        // One position is added before looking back, so that a click at the very start of a word
        // finds this word and not the one before.
        select(text_.previousWord(text_.nextPosition(position)), text_.nextWord(position));
        return 0;
    }
    case WM_MOUSEMOVE:
        if (isTracking()) track(lParam.point());
        return 0;
    case WM_TIMER:
        if (isTracking())
            track(ScreenToClient(window(), GetCursorPos()));
        else
            KillTimer(window(), scrollTimer);
        return 0;
    case WM_LBUTTONUP:
    case WM_CANCELMODE:
        if (!isTracking()) break;
        if (message == WM_LBUTTONUP) track(lParam.point()); // the last move may not have come
        // Has to follow track, which may start the timer again.
        KillTimer(window(), scrollTimer);
        ReleaseCapture();
        return 0;

    case WM_CUT:
        // Nothing is erased unless it reached the clipboard, so a password cannot be cut.
        // Read-only text is copied, and erase then refuses with a sound.
        if (!copy()) return 0;
        [[fallthrough]];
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
        constexpr uint16_t none = 0xFFFF; // a text may have more than 32,767 characters
        // 0xFFFF as the start removes the selection where the caret stands; as the end it means
        // the end of the text, so 0 and 0xFFFF select everything. A wParam other than zero
        // prevents scrolling.
        if (lParam.lo() == none)
            select(caret_, caret_, !wParam);
        else
            select(lParam.lo(), lParam.hi() == none ? text_.length() : lParam.hi(), !wParam);
        return 1;
    }
    case EM_GETRECT:
        if (lParam) *lParam.to<Rect>() = rect_;
        return 0;
    case EM_SETRECT: setRect(lParam.to<const Rect>()); return 0;
    case EM_LINESCROLL:
        if (!isMultiline()) return 0;
        // Both halves are signed, and negative values scroll back. The horizontal one counts
        // characters and is turned into pixels.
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
        // Counts what is not selected in the lines the selection touches. With lines of 10
        // characters at 0 and 8 at 12, a selection from 4 to 15 leaves 4 before and 5 after, so 9.
        return range.start - first.start + last.start + last.length - range.end;
    }
    // Follows the same rules as typing, including the limit and ES_READONLY. Null deletes the
    // selection.
    case EM_REPLACESEL: insert(lParam ? lParam.to<const char>() : ""); return 0;
    case EM_GETLINE: return getLine(isMultiline() ? static_cast<int>(wParam) : 0, lParam.to<char>());
    // Applies to later insertions; a text that is already longer is not cut.
    case EM_LIMITTEXT: limit_ = wParam > 0 ? static_cast<int>(wParam) : usualLimit; return 0;
    case EM_CANUNDO: return undo_.known;
    case EM_EMPTYUNDOBUFFER: undo_ = {}; return 0;
    case EM_LINEFROMCHAR:
        // Here -1 means the start of the selection, while EM_LINEINDEX takes the caret.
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
        // The style is the only record of this state; insert, erase and undo read it each time.
        SetWindowLong(window(), GWL_STYLE, wParam ? style() | ES_READONLY : style() & ~ES_READONLY);
        return 1;
    default: break;
    }
    return Control::handle(message, wParam, lParam);
}

void registerEdit() {
    // Without CS_DBLCLKS the window would get no WM_LBUTTONDBLCLK, and selecting a word would not
    // work.
    RegisterClass({.name = "EDIT",
                   .procedure = controlProcedure<Edit>,
                   .style = CS_DBLCLKS,
                   .cursor = LoadCursor({}, IDC_IBEAM)});
}

} // namespace platform
