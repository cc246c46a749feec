/*
 * Gives the SCROLLBAR class its behaviour as a child window; the drawing, the mouse tracking and
 * the sending of scroll messages are left to the shared functions that window bars can use too,
 * told apart by SB_CTL. The control itself keeps no state: handle() fits the size once at
 * WM_CREATE, then turns keys and clicks into scrolling.
 */
#include "platform/controls.h"
#include "platform/controls/control.h"
#include "platform/frames/scroll_bar.h"
#include "platform/input.h"

namespace platform {

namespace {

class ScrollBarControl : public Control {
public:
    using Control::Control;
    LResult handle(unsigned message, WParam wParam, LParam lParam) override;

private:
    void align();
    void paint(DeviceContext context, const Rect &) override {
        paintScrollBar(context, window(), SB_CTL, GetClientRect(window()));
    }
};

// An aligned bar is as thick as a window's own, at one edge of the place that it was given.
void ScrollBarControl::align() {
    const uint32_t now = style();
    // SBS_LEFTALIGN and SBS_RIGHTALIGN have the same bits as the top and bottom ones, so this test
    // serves upright bars too.
    if (!(now & (SBS_TOPALIGN | SBS_BOTTOMALIGN))) return;
    // MoveWindow wants a child's place in its parent's coordinates, but GetWindowRect answers in
    // those of the screen.
    Rect place = MapWindowPoints({}, parent(), GetWindowRect(window()));
    const bool atStart = now & SBS_TOPALIGN;
    if (now & SBS_VERT) {
        const int width = GetSystemMetrics(SM_CXVSCROLL);
        (atStart ? place.right : place.left) = atStart ? place.left + width : place.right - width;
    } else {
        const int height = GetSystemMetrics(SM_CYHSCROLL);
        (atStart ? place.bottom : place.top) = atStart ? place.top + height : place.bottom - height;
    }
    MoveWindow(window(), place.left, place.top, place.width(), place.height(), false);
}

LResult ScrollBarControl::handle(unsigned message, WParam wParam, LParam lParam) {
    switch (message) {
    case WM_GETDLGCODE: return DLGC_WANTARROWS;
    case WM_CREATE: align(); return 0;
    case WM_SETFOCUS:
    case WM_KILLFOCUS: redraw(); return 0;
    case WM_LBUTTONDBLCLK:
    case WM_LBUTTONDOWN: {
        // Taken before the focus moves, so the point stays where the user clicked. With the corner
        // at (100, 50), a click at (5, 8) is (105, 58) on the screen.
        const Point corner = ClientToScreen(window(), {});
        if (style() & WS_TABSTOP && !takeFocus()) return 0;
        trackScrollBar(window(), SB_CTL, GetClientRect(window()), corner, lParam.point() + corner);
        return 0;
    }
    case WM_KEYDOWN: {
        constexpr std::pair<int, int> codes[] = {
            {VK_UP, SB_LINEUP},    {VK_LEFT, SB_LINEUP},   {VK_DOWN, SB_LINEDOWN}, {VK_RIGHT, SB_LINEDOWN},
            {VK_PRIOR, SB_PAGEUP}, {VK_NEXT, SB_PAGEDOWN}, {VK_HOME, SB_TOP},      {VK_END, SB_BOTTOM}};
        for (const auto &[key, code] : codes) {
            if (wParam != key) continue;
            sendScroll(window(), SB_CTL, code);
            // A key has no release to wait for, so each step is closed at once.
            sendScroll(window(), SB_CTL, SB_ENDSCROLL);
            return 0;
        }
        break;
    }
    default: break;
    }
    return Control::handle(message, wParam, lParam);
}

} // namespace

void registerScrollBar() {
    RegisterClass({.name = "SCROLLBAR",
                   .procedure = controlProcedure<ScrollBarControl>,
                   .style = CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW});
}

} // namespace platform
