/*
 * Shows a text, an icon, a filled rectangle or a frame, as the low bits of the style say. The icon
 * is the only state kept here; text and kind are read anew at each painting. Changes come through
 * handle(), which stores them first and then asks for a new picture.
 */
#include "platform/controls.h"
#include "platform/controls/control.h"
#include "platform/images.h"

#include <cstdlib>

namespace platform {

namespace {

// These bits hold one number, not flags: SS_ICON is 3 and SS_CENTER is 1, so kinds must be
// compared whole.
constexpr uint32_t kindBits = 0xF;

class Static : public Control {
public:
    using Control::Control;
    LResult handle(unsigned message, WParam wParam, LParam lParam) override;

private:
    uint32_t kind() const { return style() & kindBits; }
    void setIcon(Icon icon);
    void loadIcon(std::string_view name);
    void paint(DeviceContext context, const Rect &damaged) override;

    Icon icon_;
};

// The control becomes as large as its icon.
void Static::setIcon(Icon icon) {
    icon_ = icon;
    // The zeros for the place are ignored because of SWP_NOMOVE.
    SetWindowPos(window(), {}, 0, 0, GetSystemMetrics(SM_CXICON), GetSystemMetrics(SM_CYICON),
                 SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    redraw();
}

// "#43" is the icon of that number in the dialog's module, or a system icon.
void Static::loadIcon(std::string_view name) {
    if (!name.starts_with('#')) return;
    // The copy gives atoi the closing zero that a view lacks. Without digits the number is 0.
    const int id = std::atoi(std::string(name.substr(1)).c_str());
    const Icon icon = LoadIcon(Module(GetWindowWord(window(), GWW_HINSTANCE)), id);
    setIcon(icon ? icon : LoadIcon({}, id));
}

LResult Static::handle(unsigned message, WParam wParam, LParam lParam) {
    switch (message) {
    case WM_GETDLGCODE: return DLGC_STATIC;
    // Lets the mouse through to the window below, so a label takes no clicks.
    case WM_NCHITTEST: return HTTRANSPARENT;
    case WM_CREATE:
        if (kind() == SS_ICON) loadIcon(GetWindowText(window()));
        return 0;
    case WM_SETTEXT: {
        const LResult answer = DefWindowProc(window(), message, wParam, lParam);
        redraw();
        return answer;
    }
    case STM_SETICON: {
        // Must be read before setIcon() overwrites it. The sender gets the old icon back, and
        // nothing here destroys it.
        const Icon old = icon_;
        setIcon(Icon(wParam.lo()));
        return old.number();
    }
    case STM_GETICON: return icon_.number();
    default: return Control::handle(message, wParam, lParam);
    }
}

void Static::paint(DeviceContext context, const Rect &) {
    Rect box = GetClientRect(window());
    const Brush brush = askColours(context, CTLCOLOR_STATIC);
    constexpr int colours[] = {COLOR_WINDOWFRAME, COLOR_BTNSHADOW, COLOR_WINDOW};
    switch (const uint32_t shape = kind()) {
    case SS_BLACKRECT:
    case SS_GRAYRECT:
    // The kinds follow each other in the order of the colours: SS_GRAYRECT is 5, less 4 gives 1,
    // COLOR_BTNSHADOW.
    case SS_WHITERECT: FillRect(context, box, systemBrush(colours[shape - SS_BLACKRECT])); return;
    case SS_BLACKFRAME:
    case SS_GRAYFRAME:
    case SS_WHITEFRAME: drawOutline(context, box, colours[shape - SS_BLACKFRAME]); return;
    case SS_ICON:
        FillRect(context, box, brush);
        DrawIcon(context, 0, 0, icon_);
        return;
    default: break;
    }
    FillRect(context, box, brush);
    int format = DT_EXPANDTABS;
    if (style() & SS_NOPREFIX) format |= DT_NOPREFIX;
    switch (kind()) {
    case SS_CENTER: format |= DT_CENTER | DT_WORDBREAK; break;
    case SS_RIGHT: format |= DT_RIGHT | DT_WORDBREAK; break;
    // Replaces the format instead of adding to it, so tabs aren't expanded and & is always shown
    // as it is.
    case SS_SIMPLE: format = DT_SINGLELINE | DT_NOPREFIX; break;
    case SS_LEFTNOWORDWRAP: break;
    default: format |= DT_WORDBREAK;
    }
    std::string text = GetWindowText(window());
    const bool severalLines = box.height() >= 2 * labelSize(context, "x").height;
    if (format & DT_WORDBREAK && severalLines) text = withLongWordsCut(context, text, box.width());
    drawLabel(context, text, box, format, isEnabled());
}

} // namespace

void registerStatic() {
    RegisterClass(
        {.name = "STATIC", .procedure = controlProcedure<Static>, .style = CS_HREDRAW | CS_VREDRAW});
}

} // namespace platform
