/*
 * Answers how large the parts of windows are and which colours they have. Both tables are built at
 * compile time; GetSystemMetrics replaces the entries that depend on the monitors or the user's
 * settings, and SystemColours adapts its copy of the colours to the screen's format. frameWidths
 * derives a frame from the window's styles, and AdjustWindowRectEx uses it to get from a client
 * area to the whole window.
 */
#include "platform/metrics.h"

#include "platform/colours.h"
#include "platform/ini.h"
#include "platform/machine.h"
#include "platform/monitors.h"
#include "platform/painting.h"
#include "platform/text.h"
#include "platform/windows.h"

#include <array>

namespace platform {
namespace {

// In pixels. The screen's size and the user's settings are filled in when asked.
constexpr std::array<int, 43> metrics = [] {
    // Starts as zeros, so an index that is not set below answers 0. An index past the end would
    // not compile, since this runs at compile time.
    std::array<int, 43> m{};
    m[SM_CXVSCROLL] = m[SM_CYHSCROLL] = m[SM_CYVSCROLL] = m[SM_CXHSCROLL] = m[SM_CYVTHUMB] = m[SM_CXHTHUMB] =
        17;
    m[SM_CYCAPTION] = 20;
    m[SM_CXBORDER] = m[SM_CYBORDER] = 1;
    m[SM_CXDLGFRAME] = m[SM_CYDLGFRAME] = m[SM_CXFRAME] = m[SM_CYFRAME] = 4;
    m[SM_CXICON] = m[SM_CYICON] = m[SM_CXCURSOR] = m[SM_CYCURSOR] = 32;
    m[SM_CYMENU] = m[SM_CXSIZE] = m[SM_CYSIZE] = 18;
    m[SM_CXMIN] = m[SM_CXMINTRACK] = 100;
    m[SM_CYMIN] = m[SM_CYMINTRACK] = 28;
    m[SM_CXDOUBLECLK] = m[SM_CYDOUBLECLK] = 4;
    m[SM_CXICONSPACING] = m[SM_CYICONSPACING] = 75;
    m[SM_MOUSEPRESENT] = 1;
    return m;
}();

constexpr ColorRef black = RGB(0, 0, 0), white = RGB(0xFF, 0xFF, 0xFF), gray = RGB(0xC0, 0xC0, 0xC0),
                   darkGray = RGB(0x80, 0x80, 0x80), darkBlue = RGB(0, 0, 0x80);

constexpr std::array<ColorRef, 23> usualColours = [] {
    std::array<ColorRef, 23> c{}; // black: frames and most texts
    c[COLOR_INACTIVECAPTION] = c[COLOR_MENU] = c[COLOR_WINDOW] = c[COLOR_CAPTIONTEXT] =
        c[COLOR_APPWORKSPACE] = c[COLOR_HIGHLIGHTTEXT] = c[COLOR_BTNHIGHLIGHT] = white;
    c[COLOR_SCROLLBAR] = c[COLOR_BACKGROUND] = c[COLOR_ACTIVEBORDER] = c[COLOR_INACTIVEBORDER] =
        c[COLOR_BTNFACE] = c[COLOR_3DLIGHT] = gray;
    c[COLOR_BTNSHADOW] = c[COLOR_GRAYTEXT] = darkGray;
    c[COLOR_ACTIVECAPTION] = c[COLOR_HIGHLIGHT] = darkBlue;
    return c;
}();

struct SystemColours {
    std::array<ColorRef, 23> colours = usualColours;
    SystemColours() {
        // Gray would be drawn as black or white; callers have another way to show what is disabled.
        if (machine().options().format == ScreenFormat::monochrome) colours[COLOR_GRAYTEXT] = black;
    }
};

} // namespace

int GetSystemMetrics(int index) {
    if (index < 0 || index >= static_cast<int>(metrics.size())) return 0;
    switch (index) {
    case SM_CXSCREEN:
    // The first monitor is the main one. Its room counts, which may be less than the whole
    // monitor.
    case SM_CXFULLSCREEN: return monitors().front().room.width();
    case SM_CYSCREEN: return monitors().front().room.height();
    // A maximized window's client area lies below its caption: a room 570 high leaves 570 - 20 =
    // 550.
    case SM_CYFULLSCREEN: return monitors().front().room.height() - metrics[SM_CYCAPTION];
    case SM_SWAPBUTTON:
        // The first letter decides, in either case, so "Yes" and "y" both swap the buttons.
        return AnsiLower(GetProfileString("windows", "SwapMouseButtons", "")).starts_with('y');
    default: return metrics[static_cast<size_t>(index)];
    }
}

FrameWidths frameWidths(uint32_t style, uint32_t extendedStyle) {
    const int border = metrics[SM_CXBORDER];
    int width = 0;
    // WS_CAPTION is WS_BORDER and WS_DLGFRAME together. Comparing both bits finds WS_DLGFRAME
    // without WS_BORDER; a window with a full caption goes on to the cases below.
    if (extendedStyle & WS_EX_DLGMODALFRAME || (style & WS_CAPTION) == WS_DLGFRAME)
        width = border + metrics[SM_CXDLGFRAME];
    else if (style & WS_THICKFRAME)
        width = metrics[SM_CXFRAME];
    else if (style & WS_BORDER)
        width = border;
    // Caption and border share one row, so the caption adds 20 - 1 = 19. With WS_THICKFRAME the
    // sides are 4 wide and the top is 4 + 19 = 23.
    const int caption = (style & WS_CAPTION) == WS_CAPTION ? metrics[SM_CYCAPTION] - border : 0;
    return {width, width + caption, width, width};
}

void AdjustWindowRect(Rect &rect, uint32_t style, bool menu) {
    AdjustWindowRectEx(rect, style, menu, 0);
}

void AdjustWindowRectEx(Rect &rect, uint32_t style, bool menu, uint32_t extendedStyle) {
    const FrameWidths frame = frameWidths(style, extendedStyle);
    rect.left -= frame.left;
    // A menu bar counts as one line of 18 + 1 = 19. With the top of 23 from above, a client area
    // that begins at 100 gives a window that begins at 58.
    rect.top -= frame.top + (menu ? metrics[SM_CYMENU] + metrics[SM_CYBORDER] : 0);
    rect.right += frame.right;
    rect.bottom += frame.bottom;
}

uint32_t GetSysColor(int index) {
    const auto &colours = shared<SystemColours>().colours;
    // An unknown index gives 0, which is also black; callers cannot tell the two apart.
    return index >= 0 && index < static_cast<int>(colours.size()) ? colours[static_cast<size_t>(index)] : 0;
}

} // namespace platform
