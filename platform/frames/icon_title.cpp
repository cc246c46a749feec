// The title below a minimised window: a small window of its own beside it.
#include "platform/frames/frame.h"
#include "platform/frames/look.h"
#include "platform/host.h"
#include "platform/machine.h"
#include "platform/painting.h"

#include <algorithm>
#include <unordered_map>

namespace platform {

namespace {

// Only `gap` is vertical; `padding` widens the window left and right of the text, which therefore
// wraps at the icon spacing less 4.
constexpr int gap = 2, padding = 2;

struct IconTitles {
    std::unordered_map<Window, Window> titles; // by their icon
};

// The title keeps its icon's handle in its extra bytes, written once by updateIconTitle; a handle
// has 16 bits, so the low half is enough.
Window iconOf(Window title) {
    return Window(GetWindowLong(title, 0).lo());
}

// If the icon is already gone, only the background is filled; BeginPaint and EndPaint stay paired
// either way.
void paint(Window title) {
    PaintData data;
    const DeviceContext context = BeginPaint(title, data);
    const WindowRecord *icon = findWindow(iconOf(title));
    const bool active = icon && icon->activeLook;
    const Selected font(context, GetStockObject(ANSI_VAR_FONT));
    const Rect box = GetClientRect(title);
    FillRect(context, box, systemBrush(active ? COLOR_ACTIVECAPTION : COLOR_BACKGROUND));
    SetBkMode(context, TRANSPARENT);
    SetTextColor(context, GetSysColor(active ? COLOR_CAPTIONTEXT : COLOR_WINDOWTEXT));
    if (icon) drawLabel(context, icon->text, box, DT_CENTER | DT_WORDBREAK | DT_NOPREFIX);
    EndPaint(title, data);
}

LResult titleProcedure(Window title, unsigned message, WParam wParam, LParam lParam) {
    switch (message) {
    case WM_PAINT: paint(title); return 0;
    // paint() fills the whole client area itself, so erasing first would only flicker.
    case WM_ERASEBKGND: return 1;
    case WM_MOUSEACTIVATE: return MA_NOACTIVATE;
    // Every point counts as caption, so presses arrive below as WM_NCLBUTTONDOWN and can be handed
    // to the icon unchanged.
    case WM_NCHITTEST: return HTCAPTION;
    case WM_NCLBUTTONDOWN:
    case WM_NCLBUTTONDBLCLK: // as if the icon had been hit
        SetActiveWindow(iconOf(title));
        return SendMessage(iconOf(title), message, wParam, lParam);
    default: return DefWindowProc(title, message, wParam, lParam);
    }
}

} // namespace

void registerIconTitles() {
    RegisterClass({.name = "#32772", .procedure = titleProcedure, .style = CS_DBLCLKS, .windowExtra = 4});
}

// Brings the title in line with the icon's present state, so it can be called again after a change
// of text, place or look.
void updateIconTitle(Window window) {
    auto &titles = shared<IconTitles>().titles;
    const WindowRecord *record = findWindow(window);
    if (!record || record->destroying || !record->isIconic() || !record->isVisible() ||
        record->text.empty() || (!record->isChild() && showsIcons())) {
        // The entry leaves the table before the window is destroyed, so a call that comes back
        // here meanwhile finds nothing to destroy twice.
        if (const auto gone = titles.extract(window)) DestroyWindow(gone.mapped());
        return;
    }
    const Measuring context(GetStockObject(ANSI_VAR_FONT));
    Rect text{0, 0, GetSystemMetrics(SM_CXICONSPACING) - 2 * padding, 0};
    DrawText(context, record->text, text, DT_CALCRECT | DT_WORDBREAK | DT_NOPREFIX);
    const int width = text.width() + 2 * padding;
    const Rect icon = record->place();
    // Centred under the icon: edges 100 and 136 with a width of 80 give a left edge of 78.
    const Point corner{(icon.left + icon.right - width) / 2, icon.bottom + gap};
    // An icon at the bottom has no room for all lines of a long title: none is shown in part.
    const int line = context.metrics().tmHeight, room = record->parent->client.height() - corner.y;
    // With 40 units of room and lines of 13, a text 52 high is cut to 39; one line remains even
    // where there is no room.
    const int height = std::min(text.height(), std::max(room / line, 1) * line);
    // A new entry starts as handle 0, which IsWindow rejects like the handle of a destroyed title,
    // so both cases create a window.
    Window &title = titles[window];
    if (!IsWindow(title)) {
        // A child of the screen is nobody's top-level window: it is never activated.
        title = CreateWindowEx(WS_EX_NOPARENTNOTIFY, "#32772", "", WS_CHILD | WS_CLIPSIBLINGS, 0, 0, 0, 0,
                               record->parent->window, 0, {});
        SetWindowLong(title, 0, window);
    }
    // Inserting it after the icon puts the title directly behind it in the stacking order.
    SetWindowPos(title, window, corner.x, corner.y, width, height, SWP_NOACTIVATE | SWP_SHOWWINDOW);
    // A new text or active look may leave the size as it was, so the repaint is asked for
    // explicitly.
    InvalidateRect(title);
}

} // namespace platform
