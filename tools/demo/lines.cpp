/*
 * Shows 200 numbered lines in a window that scrolls by whole lines. The scroll bar holds the only
 * state, the number of the top line, counted from 0. Keys and the bar both go through scroll to
 * scrollTo, which moves the pixels and has just the uncovered strip painted, while a change of
 * size sets a new range.
 */
#include "tools/demo/demo.h"

#include "platform/fonts.h"
#include "platform/images.h"
#include "platform/input.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/windows.h"

#include <algorithm>
#include <string>

namespace demo {

namespace {

constexpr int lineCount = 200, lineHeight = 16, margin = 8;

// Only whole lines count: a height of 230 gives 14, although part of a fifteenth is seen.
int visibleLines(Window window) {
    return GetClientRect(window).bottom / lineHeight;
}

void paint(Window window) {
    PaintData data;
    const DeviceContext context = BeginPaint(window, data);
    const int top = GetScrollPos(window, SB_VERT);
    const int first = top + data.rect.top / lineHeight, last = top + (data.rect.bottom - 1) / lineHeight;
    for (int line = first; line <= std::min(last, lineCount - 1); ++line)
        TextOut(context, margin, (line - top) * lineHeight,
                "Line " + std::to_string(line + 1) + (line % 10 == 9 ? " ----------" : ""));
    EndPaint(window, data);
}

// Only the lines that come into view are painted.
void scrollTo(Window window, int line) {
    const int old = GetScrollPos(window, SB_VERT);
    SetScrollPos(window, SB_VERT, line, true);
    // The position is read again because the bar keeps it within its range. From 10 to 13 the way
    // is -48, so the picture moves up; at either end it may be 0, and nothing is done.
    const int way = (old - GetScrollPos(window, SB_VERT)) * lineHeight;
    if (!way) return;
    Rect uncovered;
    const DeviceContext context = GetDC(window);
    ScrollDC(context, 0, way, nullptr, nullptr, {}, &uncovered);
    ReleaseDC(window, context);
    InvalidateRect(window, uncovered);
    // Paints the strip at once, before another scroll could move pixels that are not drawn yet.
    UpdateWindow(window);
}

void scroll(Window window, int code, int position) {
    // A page is one line less than is visible, so that one line stays in view for the reader, but
    // at least 1, so that a very low window still moves.
    const int now = GetScrollPos(window, SB_VERT), page = std::max(visibleLines(window) - 1, 1);
    switch (code) {
    case SB_LINEUP: scrollTo(window, now - 1); break;
    case SB_LINEDOWN: scrollTo(window, now + 1); break;
    case SB_PAGEUP: scrollTo(window, now - page); break;
    case SB_PAGEDOWN: scrollTo(window, now + page); break;
    case SB_THUMBTRACK: scrollTo(window, position); break;
    case SB_TOP: scrollTo(window, 0); break;
    // This is beyond the range, and the bar reduces it to the last position.
    case SB_BOTTOM: scrollTo(window, lineCount); break;
    default: break;
    }
}

LResult procedure(Window window, unsigned message, WParam wParam, LParam lParam) {
    switch (message) {
    case WM_PAINT: paint(window); return 0;
    case WM_SIZE:
        SetScrollRange(window, SB_VERT, 0, std::max(lineCount - visibleLines(window), 1), true);
        return 0;
    case WM_VSCROLL: scroll(window, static_cast<int>(wParam), lParam.lo()); return 0;
    case WM_KEYDOWN: {
        // Keys become scroll codes, so they behave just like the bar. None of these codes uses a
        // position, and 0 is passed.
        constexpr std::pair<int, int> keys[] = {{VK_UP, SB_LINEUP},    {VK_DOWN, SB_LINEDOWN},
                                                {VK_PRIOR, SB_PAGEUP}, {VK_NEXT, SB_PAGEDOWN},
                                                {VK_HOME, SB_TOP},     {VK_END, SB_BOTTOM}};
        for (const auto &[key, code] : keys)
            if (wParam == key) scroll(window, code, 0);
        break;
    }
    default: break;
    }
    return DefWindowProc(window, message, wParam, lParam);
}

} // namespace

// This has to run before openLines, which names the class.
void registerLines(Module instance) {
    RegisterClass({.name = "DemoLines",
                   .procedure = procedure,
                   .module = instance,
                   .cursor = LoadCursor({}, IDC_ARROW),
                   .background = Brush(COLOR_WINDOW + 1)});
}

// Each call opens another window. The system destroys it together with its owner.
Window openLines(Module instance, Window owner) {
    return CreateWindow("DemoLines", "Lines",
                        WS_POPUP | WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_VSCROLL | WS_VISIBLE, 420,
                        120, 260, 260, owner, 0, instance);
}

} // namespace demo
