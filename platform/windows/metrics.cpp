#include "platform/metrics.h"

#include "platform/colours.h"
#include "platform/ini.h"
#include "platform/machine.h"
#include "platform/painting.h"
#include "platform/surface.h"
#include "platform/windows.h"

#include <array>

namespace platform {
namespace {

// By index; the screen's size and the user's settings are filled in when asked.
constexpr std::array<int, 43> metrics = {0,  0,  17, 17, 20,  1,  1,  4, 4,  17, 17, 32, 32, 32,  32,
                                         18, 0,  0,  0,  1,   17, 17, 0, 0,  0,  0,  0,  0,  100, 28,
                                         18, 18, 4,  4,  100, 28, 4,  4, 75, 75, 0,  0,  0};

constexpr std::array<ColorRef, 23> usualColours = {
    RGB(0xC0, 0xC0, 0xC0), RGB(0xC0, 0xC0, 0xC0), RGB(0x00, 0x00, 0x80), RGB(0xFF, 0xFF, 0xFF),
    RGB(0xFF, 0xFF, 0xFF), RGB(0xFF, 0xFF, 0xFF), RGB(0x00, 0x00, 0x00), RGB(0x00, 0x00, 0x00),
    RGB(0x00, 0x00, 0x00), RGB(0xFF, 0xFF, 0xFF), RGB(0xC0, 0xC0, 0xC0), RGB(0xC0, 0xC0, 0xC0),
    RGB(0xFF, 0xFF, 0xFF), RGB(0x00, 0x00, 0x80), RGB(0xFF, 0xFF, 0xFF), RGB(0xC0, 0xC0, 0xC0),
    RGB(0x80, 0x80, 0x80), RGB(0x80, 0x80, 0x80), RGB(0x00, 0x00, 0x00), RGB(0x00, 0x00, 0x00),
    RGB(0xFF, 0xFF, 0xFF), RGB(0x00, 0x00, 0x00), RGB(0xC0, 0xC0, 0xC0)};

struct SystemColours {
    std::array<ColorRef, 23> colours = usualColours;
    SystemColours() {
        // Gray would be drawn as black or white; callers have another way to show what is disabled.
        if (machine().options().format == ScreenFormat::monochrome) colours[COLOR_GRAYTEXT] = 0;
    }
};

} // namespace

int GetSystemMetrics(int index) {
    if (index < 0 || index >= static_cast<int>(metrics.size())) return 0;
    const auto at = static_cast<size_t>(index);
    switch (index) {
    case SM_CXSCREEN:
    case SM_CXFULLSCREEN: return screenSurface().size().width;
    case SM_CYSCREEN: return screenSurface().size().height;
    case SM_CYFULLSCREEN: return screenSurface().size().height - metrics[SM_CYCAPTION];
    case SM_SWAPBUTTON: return GetProfileInt("windows", "SwapMouseButtons", 0) != 0;
    default: return metrics[at];
    }
}

FrameWidths frameWidths(uint32_t style, uint32_t extendedStyle) {
    const int border = metrics[SM_CXBORDER];
    int width = 0;
    if (extendedStyle & WS_EX_DLGMODALFRAME || (style & WS_CAPTION) == WS_DLGFRAME)
        width = border + metrics[SM_CXDLGFRAME];
    else if (style & WS_THICKFRAME)
        width = metrics[SM_CXFRAME];
    else if (style & WS_BORDER)
        width = border;
    const int caption = (style & WS_CAPTION) == WS_CAPTION ? metrics[SM_CYCAPTION] - border : 0;
    return {width, width + caption, width, width};
}

void AdjustWindowRect(Rect &rect, uint32_t style, bool menu) {
    AdjustWindowRectEx(rect, style, menu, 0);
}

void AdjustWindowRectEx(Rect &rect, uint32_t style, bool menu, uint32_t extendedStyle) {
    const FrameWidths frame = frameWidths(style, extendedStyle);
    rect.left -= frame.left;
    rect.top -= frame.top + (menu ? metrics[SM_CYMENU] + metrics[SM_CYBORDER] : 0);
    rect.right += frame.right;
    rect.bottom += frame.bottom;
}

uint32_t GetSysColor(int index) {
    const auto &colours = shared<SystemColours>().colours;
    return index >= 0 && index < static_cast<int>(colours.size()) ? colours[static_cast<size_t>(index)] : 0;
}

void setSystemColour(int index, uint32_t colour) {
    auto &colours = shared<SystemColours>().colours;
    if (index < 0 || index >= static_cast<int>(colours.size())) return;
    colours[static_cast<size_t>(index)] = colour;
    SendMessage(HWND_BROADCAST, WM_SYSCOLORCHANGE);
    InvalidateRect({});
}

} // namespace platform
