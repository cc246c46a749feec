/*
 * Does what the controls have in common: it takes the focus, talks with the owner, paints and
 * answers the messages that are alike for them. Messages reach handle, which sends WM_PAINT
 * through paintNow to the derived paint and leaves to DefWindowProc what it does not know. The
 * font is kept here for painting and for measuring tab stops.
 */
#include "platform/controls/control.h"

#include "platform/controls.h"
#include "platform/default_work.h"
#include "platform/dialogs/dialog_items.h"
#include "platform/dialogs/directory_list.h"
#include "platform/input.h"

#include <algorithm>

namespace platform {

bool Control::takeFocus() const {
    if (hasFocus()) return true;
    const bool held = GetKeyState(VK_LBUTTON) < 0; // not when a program sends the press
    SetFocus(window_);
    // SetFocus runs the handlers of other windows before it returns, so the button is read again.
    // A press that a program sent has no button to watch and goes on.
    return !held || (isEnabled() && GetKeyState(VK_LBUTTON) < 0);
}

void Control::notify(int notification) const {
    SendMessage(owner(), WM_COMMAND, id(), pack(window_.number(), notification));
}

Brush Control::askColours(DeviceContext context, int kind, Window asked) const {
    const LParam which = pack(window_.number(), kind);
    LResult brush = SendMessage(asked ? asked : owner(), WM_CTLCOLOR, context, which);
    if (!brush) brush = DefWindowProc(window_, WM_CTLCOLOR, context, which);
    return Brush(static_cast<uint16_t>(brush));
}

std::vector<int> Control::readTabStops(WParam count, LParam stops) const {
    std::vector<int> pixels;
    const int unit = dialogUnits(font_).width;
    // Stops come in quarters of the unit's width: at a width of 8, a stop of 10 gives 10 * 8 / 4 =
    // 20 pixels. A null pointer gives no stops.
    for (int i = 0; stops && i < count; ++i)
        pixels.push_back(std::clamp(stops.to<const int>()[i], 0, INT16_MAX) * unit / 4);
    std::ranges::sort(pixels);
    return pixels;
}

LResult Control::addFiles(unsigned adding, WParam attributes, LParam pattern) const {
    LResult last = LB_ERR;
    for (const std::string &name :
         listDirectory(pattern ? pattern.to<const char>() : "", static_cast<unsigned>(attributes))) {
        last = SendMessage(window_, adding, 0, name.c_str());
        // A negative answer is an error: the first refused text ends the filling, and the caller
        // gets that answer. Without files it gets LB_ERR.
        if (last < 0) break;
    }
    return last;
}

void Control::paintNow() {
    PaintData data;
    const DeviceContext context = BeginPaint(window_, data);
    if (context) {
        const Selected font(context, font_ ? font_ : GetStockObject(SYSTEM_FONT));
        paint(context, data.rect);
    }
    EndPaint(window_, data);
}

LResult Control::handle(unsigned message, WParam wParam, LParam lParam) {
    switch (message) {
    case WM_PAINT: paintNow(); return 0;
    case WM_ERASEBKGND: return 1; // painting covers everything
    case WM_SETFONT:
        font_ = Font(wParam.lo());
        fontChanged();
        if (lParam.lo()) redraw();
        return 0;
    case WM_GETFONT: return font_.number();
    case WM_ENABLE:
        redraw();
        for (const int bar : {SB_HORZ, SB_VERT}) redrawScrollBar(window_, bar);
        return 0;
    default: return DefWindowProc(window_, message, wParam, lParam);
    }
}

} // namespace platform
