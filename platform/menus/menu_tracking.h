// An open menu: a loop that takes the task's messages until the user has chosen or given up.
#pragma once

#include "platform/menus.h"

namespace platform {

struct MenuRecord;

// The press at a point of the screen lies on the menu bar, on the box of the system menu or on an icon.
void openMenuByMouse(Window window, Point press);
// 0: the bar is entered and waits for a letter; a blank: the system menu; else the item with that letter.
void openMenuByKey(Window window, unsigned char letter);
bool isMenuOpen();
// The item of the window's bar that is selected now; -1: none.
int selectedInBar(Window window);
// An item has changed while popups may be open.
void repaintOpenMenus();
// Items come or go: what the user points at would be another one.
void closeIfOpen(const MenuRecord &menu);
// The window has another size, and so its bar.
void closeMenuOf(Window owner);

constexpr char menuClass[] = "#32768"; // of popups
void registerMenuClass();

} // namespace platform
