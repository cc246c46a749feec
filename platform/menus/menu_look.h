// Where the items of an open menu lie, and how they are painted.
#pragma once

#include "platform/drawing.h"
#include "platform/menus/menu_record.h"

#include <vector>

namespace platform {

// Boxes count from the menu's own corner. The owner is asked for the size of what it draws itself.
struct MenuLayout {
    std::vector<Rect> items;
    Size size;                 // of a popup with its outline; of a bar with the line below it
    std::vector<int> keyTexts; // popups: where the key text of each item begins

    int itemAt(Point point) const; // -1 when there is none
};
MenuLayout layOutBar(Menu menu, Window owner, int width); // wraps into as many rows as it needs
MenuLayout layOutPopup(Menu menu, Window owner);

struct MenuPainting {
    DeviceContext context;
    Window owner;
    Menu menu;
    const MenuLayout &layout;
    Point corner; // of the menu, in the context
    bool isBar;
    int selected; // -1: none
};
void paintMenu(const MenuPainting &painting);

} // namespace platform
