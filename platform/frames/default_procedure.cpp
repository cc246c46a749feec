// What happens with the messages that a window procedure leaves alone.
#include "platform/controls.h"
#include "platform/frames/frame.h"
#include "platform/frames/look.h"
#include "platform/frames/scroll_bar.h"
#include "platform/images.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/menus/menu_tracking.h"
#include "platform/painting.h"
#include "platform/wheel.h"
#include "platform/windows.h"
#include "platform/windows/input_queue.h"
#include "platform/windows/tree.h"

#include <algorithm>
#include <cstring>

namespace platform {

namespace {

// The class names either a brush or a system colour plus 1, so that 0 can mean "none":
// COLOR_WINDOW + 1 becomes the brush of COLOR_WINDOW. False tells the sender that the background
// is still to be erased.
bool eraseBackground(const WindowRecord &window, DeviceContext context) {
    const uint16_t number = window.windowClass->data.background.number();
    if (!number) return false;
    const Brush brush = number <= COLOR_3DLIGHT + 1 ? systemBrush(number - 1) : Brush(number);
    Rect box;
    GetClipBox(context, box);
    FillRect(context, box, brush);
    return true;
}

// Even with nothing to draw, BeginPaint and EndPaint are needed: they mark the area as painted,
// and without them WM_PAINT would keep coming.
void paintNothing(Window window) {
    PaintData paint;
    const DeviceContext context = BeginPaint(window, paint);
    // Looked up only now, because BeginPaint can send messages, and their handlers may destroy the
    // window.
    const WindowRecord *record = findWindow(window);
    if (record && record->isIconic()) {
        // The margin at the side serves at the top, too: a window 40 wide with an icon of 32 gives
        // 4 for both.
        const int inset = (record->rect.width() - GetSystemMetrics(SM_CXICON)) / 2;
        DrawIcon(context, inset, inset, record->icon());
    }
    EndPaint(window, paint);
}

// The colours go into the context for the control's text; the brush answered is for the area
// behind it.
Brush controlColours(DeviceContext context, int kind) {
    SetTextColor(context, GetSysColor(COLOR_WINDOWTEXT));
    SetBkColor(context, GetSysColor(COLOR_WINDOW));
    if (kind == CTLCOLOR_SCROLLBAR) return systemBrush(COLOR_SCROLLBAR);
    return systemBrush(kind == CTLCOLOR_BTN ? COLOR_BTNFACE : COLOR_WINDOW);
}

// The question climbs first: each child passes it to its parent before it acts itself, and the
// first ancestor that answers true settles the cursor. `under` stays the same on the way, so it
// tells the window with the pointer from those that are merely asked.
bool setCursor(Window window, Window under, int hit, unsigned mouseMessage) {
    const WindowRecord *record = findWindow(window);
    if (record && record->isChild() &&
        SendMessage(GetParent(window), WM_SETCURSOR, under, pack(hit, static_cast<int>(mouseMessage))))
        return true;
    // A parent that was only asked leaves the cursor to the window that the pointer is in.
    if (window != under || !(record = findWindow(window))) return false;
    int cursor = IDC_ARROW;
    switch (hit) {
    case HTCLIENT:
        if (const Cursor own = record->windowClass->data.cursor) {
            SetCursor(own);
            return true;
        }
        // Without a cursor of the class, the window is left to set its own.
        return false;
    case HTLEFT:
    case HTRIGHT: cursor = IDC_SIZEWE; break;
    case HTTOP:
    case HTBOTTOM: cursor = IDC_SIZENS; break;
    case HTTOPLEFT:
    case HTBOTTOMRIGHT:
    case HTSIZE: cursor = IDC_SIZENWSE; break;
    case HTTOPRIGHT:
    case HTBOTTOMLEFT: cursor = IDC_SIZENESW; break;
    default: break;
    }
    SetCursor(LoadCursor({}, cursor));
    return true;
}

// Each press becomes a WM_SYSCOMMAND to the window itself rather than a direct call, so its
// procedure can refuse or replace the action before systemCommand carries it out.
void pressFrame(Window window, int hit, LParam point) {
    const auto command = [&](unsigned number) { SendMessage(window, WM_SYSCOMMAND, number, point); };
    switch (hit) {
    case HTCAPTION: {
        // The move is over when the command returns, so comparing the two places tells a drag from
        // a mere click.
        const Rect before = GetWindowRect(window);
        command(SC_MOVE | HTCAPTION);
        // An icon that was not moved shows its menu.
        if (IsIconic(window) && GetWindowRect(window) == before) command(SC_MOUSEMENU | HTSYSMENU);
        break;
    }
    case HTSYSMENU:
    case HTMENU: command(SC_MOUSEMENU | static_cast<unsigned>(hit)); break;
    case HTHSCROLL: command(SC_HSCROLL); break;
    case HTVSCROLL: command(SC_VSCROLL); break;
    case HTREDUCE:
        if (trackBox(window, hit)) command(SC_MINIMIZE);
        break;
    case HTZOOM:
        // The state is asked after the tracking, when the command is chosen.
        if (trackBox(window, hit)) command(IsZoomed(window) ? SC_RESTORE : SC_MAXIMIZE);
        break;
    case HTSIZE: command(SC_SIZE | (HTBOTTOMRIGHT - HTLEFT + 1)); break;
    default:
        // The edge goes into the low four bits of the command: HTLEFT gives 1, HTBOTTOMRIGHT gives
        // 8. HTSIZE above counts as the bottom right corner.
        if (hit >= HTLEFT && hit <= HTBOTTOMRIGHT) command(SC_SIZE | static_cast<unsigned>(hit - HTLEFT + 1));
    }
}

void doubleClickFrame(Window window, int hit, LParam point) {
    const WindowRecord *record = findWindow(window);
    if (!record) return;
    // This comes first, since an icon is restored wherever it is hit.
    if (record->isIconic())
        SendMessage(window, WM_SYSCOMMAND, SC_RESTORE, point);
    else if (hit == HTSYSMENU)
        SendMessage(window, WM_SYSCOMMAND, SC_CLOSE, point);
    else if (hit == HTCAPTION && record->style & WS_MAXIMIZEBOX)
        SendMessage(window, WM_SYSCOMMAND, IsZoomed(window) ? SC_RESTORE : SC_MAXIMIZE, point);
    else if (hit != HTCAPTION)
        pressFrame(window, hit, point);
}

void activateNext() {
    // The one that stands last comes to the front, so repeating it visits all.
    Window last;
    // The walk runs from front to back and keeps the last match. With A, B, C it picks C, which
    // makes C, A, B; next comes B, then A.
    for (Window window = GetWindow({}, GW_CHILD); window; window = GetWindow(window, GW_HWNDNEXT))
        if (IsWindowVisible(window) && IsWindowEnabled(window) && !GetWindow(window, GW_OWNER) &&
            !(GetWindowLong(window, GWL_STYLE) & WS_CHILD)) // lists and titles of icons lie there, too
            last = window;
    // Owned windows were passed over above; if one of them, such as a dialog, was active last, it
    // gets the activation instead of its owner.
    if (last) SetActiveWindow(GetLastActivePopup(last));
}

void systemCommand(Window window, unsigned command, LParam lParam) {
    const WindowRecord *record = findWindow(window);
    if (!record) return;
    const auto scroll = [&](int bar) {
        const Rect rect = record->rect;
        trackScrollBar(window, bar, frameParts(*record, rect.size()).bars[bar], rect.topLeft(),
                       lParam.point());
    };
    // The low four bits hold the part or edge that was hit and must not disturb the choice:
    // SC_SIZE with 8 is still SC_SIZE. moveOrSize gets the whole command, because it needs them.
    switch (command & 0xFFF0) {
    case SC_CLOSE: SendMessage(window, WM_CLOSE); break;
    case SC_MINIMIZE: ShowWindow(window, SW_MINIMIZE); break;
    case SC_MAXIMIZE: ShowWindow(window, SW_SHOWMAXIMIZED); break;
    case SC_RESTORE: ShowWindow(window, SW_RESTORE); break;
    case SC_MOVE:
    case SC_SIZE: moveOrSize(window, command, lParam.point()); break;
    case SC_HSCROLL: scroll(SB_HORZ); break;
    case SC_VSCROLL: scroll(SB_VERT); break;
    case SC_MOUSEMENU: openMenuByMouse(window, lParam.point()); break;
    case SC_KEYMENU: openMenuByKey(window, static_cast<unsigned char>(lParam)); break;
    case SC_NEXTWINDOW:
    case SC_TASKLIST: activateNext(); break;
    default: break;
    }
}

// Alt or F10 alone only arms the menu here; DefWindowProc opens it when the key is released and
// releaseMenuKey agrees.
void keyDown(Window window, int key, int64_t state) {
    // The right Alt key makes characters on many keyboards.
    if (key == VK_F10 || (key == VK_MENU && !(state & KEY_EXTENDED))) armMenuKey(key);
    if (!(state & KEY_ALT)) return;
    if (key == VK_F4)
        SendMessage(topLevelOf(window), WM_SYSCOMMAND, SC_CLOSE);
    else if (key == VK_ESCAPE || key == VK_TAB)
        SendMessage(topLevelOf(window), WM_SYSCOMMAND, SC_NEXTWINDOW);
}

// The buffer's size includes the closing zero: "Hello" with size 4 stores "Hel" and answers 3. A
// size of 0 must end here, since the subtraction below would wrap around.
LResult copyText(const std::string &text, int64_t size, char *buffer) {
    if (size <= 0 || !buffer) return 0;
    const size_t length = std::min(text.size(), static_cast<size_t>(size) - 1);
    std::memcpy(buffer, text.data(), length);
    buffer[length] = '\0';
    return static_cast<LResult>(length);
}

void placeChanged(Window window, unsigned flags) {
    if (!(flags & SWP_NOCLIENTMOVE)) {
        // Each half looks up the record for itself, because a handler of WM_MOVE may have
        // destroyed the window before WM_SIZE is due.
        const WindowRecord *record = findWindow(window);
        if (!record) return;
        // WM_MOVE tells the client area's corner as seen from the parent, while the record holds
        // it in the coordinates of the parent's own origin.
        const Point corner = record->client.topLeft() - record->parent->origin();
        SendMessage(window, WM_MOVE, 0, pack(corner));
    }
    if (!(flags & SWP_NOCLIENTSIZE)) {
        const WindowRecord *record = findWindow(window);
        if (!record) return;
        const int kind = record->isIconic()            ? SIZE_MINIMIZED
                         : record->style & WS_MAXIMIZE ? SIZE_MAXIMIZED
                                                       : SIZE_RESTORED;
        const Rect client = GetClientRect(window);
        SendMessage(window, WM_SIZE, kind, pack(client.right, client.bottom));
    }
}

} // namespace

LResult DefWindowProc(Window window, unsigned message, WParam wParam, LParam lParam) {
    // The record is good only until a handler destroys the window. Cases that send messages
    // therefore read what they need first and don't touch it afterwards; a new case must do the
    // same.
    WindowRecord *record = findWindow(window);
    if (!record) return 0;
    switch (message) {
    case WM_NCCREATE:
        // A window's own bars show at once.
        for (const auto &[bar, style] : {std::pair{SB_HORZ, WS_HSCROLL}, std::pair{SB_VERT, WS_VSCROLL}})
            if (record->style & style) record->bars[bar] = {0, 100, 0};
        // Zero would make the creation fail.
        return 1;
    case WM_NCCALCSIZE: {
        if (!lParam) return 0;
        // The rectangle comes in as the whole window and leaves as its client area. frameParts
        // knows only the size and counts from the window's corner, hence the shift.
        Rect &rect = lParam.to<FrameSizes>()->rect;
        Rect client = frameParts(*record, rect.size()).client;
        OffsetRect(client, rect.left, rect.top);
        rect = client;
        return 0;
    }
    case WM_NCHITTEST: return hitFrame(window, lParam.point());
    case WM_NCPAINT: paintFrame(window, wParam); return 0;
    case WM_NCACTIVATE:
        // Must be stored before painting, as paintFrame isn't told the new look. The answer 1 lets
        // the change of activation go on.
        record->activeLook = wParam;
        paintFrame(window, 1);
        updateIconTitle(window);
        return 1;
    case WM_NCLBUTTONDOWN: pressFrame(window, static_cast<int>(wParam), lParam); return 0;
    case WM_NCLBUTTONDBLCLK: doubleClickFrame(window, static_cast<int>(wParam), lParam); return 0;

    case WM_PAINT: paintNothing(window); return 0;
    case WM_ERASEBKGND: return eraseBackground(*record, DeviceContext(wParam.lo()));
    case WM_ICONERASEBKGND: {
        const DeviceContext context(wParam.lo());
        Rect box;
        GetClipBox(context, box);
        FillRect(context, box, systemBrush(COLOR_BACKGROUND));
        return 1;
    }
    case WM_CTLCOLOR: return controlColours(DeviceContext(wParam.lo()), lParam.hi()).number();
    case WM_SETREDRAW: setRedraw(window, wParam); return 0;

    case WM_SETTEXT:
        record->text = lParam ? lParam.to<const char>() : "";
        repaintCaption(window);
        updateIconTitle(window);
        return 1;
    case WM_GETTEXT: return copyText(record->text, wParam, lParam.to<char>());
    case WM_GETTEXTLENGTH: return static_cast<LResult>(record->text.size());

    case WM_CLOSE: DestroyWindow(window); return 0;
    case WM_QUERYOPEN:
    case WM_QUERYENDSESSION: return 1;
    case WM_SHOWWINDOW:
        // lParam is 0 when ShowWindow was called for this very window; only a change that comes
        // from its owner needs action.
        if (lParam) showWithOwner(window, wParam);
        return 0;
    case WM_WINDOWPOSCHANGED:
        // WM_MOVE and WM_SIZE arise from this message, so a procedure that keeps it to itself gets
        // neither.
        if (lParam) placeChanged(window, lParam.to<WindowPosition>()->flags);
        updateIconTitle(window);
        return 0;
    case WM_NCDESTROY: updateIconTitle(window); return 0;
    case WM_ACTIVATE:
        if (wParam && !record->isIconic()) SetFocus(window);
        return 0;
    case WM_MOUSEACTIVATE:
        if (record->isChild())
            if (const LResult answer = SendMessage(GetParent(window), message, wParam, lParam)) return answer;
        return MA_ACTIVATE;
    case WM_SETCURSOR:
        // Hit codes can be negative, such as HTERROR, so the 16 bits are widened with their sign.
        return setCursor(window, Window(wParam.lo()), static_cast<int16_t>(lParam.lo()), lParam.hi());
    case WM_MOUSEWHEEL: scrollByWheel(*record, static_cast<int>(wParam), lParam.point()); return 0;
    case WM_CANCELMODE:
        if (GetCapture() == window) ReleaseCapture(); // whatever tracks the mouse ends with that
        return 0;

    case WM_SYSCOMMAND: systemCommand(window, static_cast<unsigned>(wParam), lParam); return 0;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN: keyDown(window, static_cast<int>(wParam), lParam); return 0;
    case WM_KEYUP:
    case WM_SYSKEYUP:
        if (releaseMenuKey(static_cast<int>(wParam)))
            SendMessage(topLevelOf(window), WM_SYSCOMMAND, SC_KEYMENU);
        return 0;
    case WM_SYSCHAR:
        // Without Alt they are letters that no window with the focus has taken.
        if (lParam & KEY_ALT && wParam != VK_RETURN && wParam != VK_ESCAPE && wParam != VK_TAB)
            SendMessage(topLevelOf(window), WM_SYSCOMMAND, SC_KEYMENU, letterOfKey(wParam, lParam));
        return 0;
    case WM_VKEYTOITEM:
    // Tells the list box to do with the key what it usually does.
    case WM_CHARTOITEM: return -1;
    default: return 0;
    }
}

} // namespace platform
