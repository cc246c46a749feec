// The menu bar of a viewer's window: where it comes from, and when it shows.
//
// A viewer object may name a bar that its book holds. The main window has that of the system when its book
// names none, other windows have none then. Children and windows that look like dialogs show no bar.
#pragma once

#include "app/shell/menus/menu_bar.h"

#include <cstddef>
#include <memory>
#include <span>
#include <vector>

namespace app {

class Program;
struct Viewer;

struct ViewerMenu {
    std::unique_ptr<MenuBar> bar;
    std::vector<StoredMenuItem> stored; // as the bar was before scripts have changed it
    std::unique_ptr<MenuBar> replaced;  // is in the window still, since the screen is locked
    bool isHidden = false;              // by a script
    bool isKept = false;                // when the window gets the next book
};

// Gives a viewer the bar that its object wants: its window has been opened, or shows another book.
void readMenuBar(Program &program, Viewer &viewer);
// The same with a stored bar, a resource with its header. A damaged one is told, and the viewer has no bar.
void takeMenuBar(Viewer &viewer, std::span<const std::byte> block);
void restoreMenuBar(Viewer &viewer);

void showMenuBar(Viewer &viewer, bool on);
// The window shows the bar as it is now: another one, one that has changed, or none. The page keeps its room.
void updateMenuBar(Viewer &viewer);

// That of the viewer, or of the main one when it has none; null: neither has.
MenuBar *menuBarFor(Program &program, Viewer &viewer);

} // namespace app
