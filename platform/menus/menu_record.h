// Menus as the platform layer itself sees them. Laying out, painting and tracking read the records; only the
// calls in menu.cpp change them.
#pragma once

#include "platform/handle_table.h"
#include "platform/menus.h"

#include <vector>

namespace platform {

struct MenuItem {
    unsigned flags = 0;
    unsigned id = 0;
    Menu popup;
    MenuContent content;

    bool is(unsigned flag) const { return flags & flag; }
    bool canBeChosen() const { return !is(MF_GRAYED | MF_DISABLED | MF_SEPARATOR); }
};

struct MenuRecord {
    Task task;
    std::vector<MenuItem> items;
    bool isSystemMenu = false; // its commands come as WM_SYSCOMMAND
};

MenuRecord *findMenu(Menu menu); // null for a stale handle

struct MenuPlace {
    MenuRecord *menu = nullptr;
    size_t index = 0;
    explicit operator bool() const { return menu; }
    MenuItem &item() const { return menu->items[index]; }
};
// By command, also inside popups, or by position. Empty when there is none.
MenuPlace findItem(Menu menu, int item, unsigned flags);

// Grays what the window's state does not allow now.
void updateSystemMenu(Window window);

} // namespace platform
