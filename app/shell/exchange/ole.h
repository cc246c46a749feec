// Objects of other programs, as readers and authors meet them.
#pragma once

#include "app/shell/menus/menu_bar.h"
#include "app/shell/program.h"

namespace app {

// Whether something on the page of a viewer, or on its background, is linked to a document.
bool hasOleLinks(const Viewer &viewer);

// The item of a menu for the selected object says what its program can do with it.
void updateOleItem(const Viewer &viewer, MenuBar &bar, const MenuPlace &place);

} // namespace app
