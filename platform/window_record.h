// One window as the platform layer itself sees it. Only the layer's own code includes this: default work,
// menus, dialogs and controls keep a window's data here instead of asking through calls.
//
// A record lives until WM_NCDESTROY has been answered. Any message may end it, so after each one look it up
// again with findWindow.
#pragma once

#include "platform/boxes.h"
#include "platform/windows.h"

#include <map>
#include <string>
#include <vector>

namespace platform {

struct ClassRecord {
    WindowClass data;
    uint16_t atom = 0;
    std::map<int, int64_t> extra;
    int windows = 0;
};

struct ScrollBar {
    int least = 0, greatest = 0, position = 0;
};

struct WindowRecord {
    Window window;
    ClassRecord *windowClass = nullptr;
    Task task;
    WindowProcedure procedure = nullptr;
    Module module;
    uint32_t style = 0, extendedStyle = 0;
    MessageValue menuOrId; // a top-level window's Menu, a child's id
    std::string text;      // what DefWindowProc answers for WM_GETTEXT
    ScrollBar bars[3];     // SB_HORZ, SB_VERT, SB_CTL

    WindowRecord *parent = nullptr; // the screen's record for top-level windows
    Window owner;
    std::vector<WindowRecord *> children; // front to back

    Rect rect, client; // on the screen

    bool isChild() const { return style & WS_CHILD; }
    bool isVisible() const { return style & WS_VISIBLE; } // this window alone
    Menu menu() const { return isChild() ? Menu() : Menu(menuOrId.lo()); }
};

WindowRecord *findWindow(Window window); // null for a stale handle

// WM_SETREDRAW: while off, the window and its children paint nothing and keep no damage.
void setRedraw(Window window, bool on);

} // namespace platform
