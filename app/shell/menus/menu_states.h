// Which items of a menu can be chosen now, which are checked, and how some are called.
//
// Items whose message is a command of the system follow the focus, the selection and the clipboard whenever
// their menu opens. Others stay as scripts have left them.
#pragma once

#include "app/shell/menus/viewer_menus.h"

namespace app {

// A popup of a viewer's menu bar is about to open: its items get their states, and then the viewer's scripts
// learn which menu it is. They may change it.
void openMenu(Program &program, Viewer &viewer, platform::Menu popup);

void updateMenuItem(Program &program, Viewer &viewer, MenuBar &bar, const MenuPlace &place);

// Whether a command can be given by a key: the number of an item of the bar, or of a message.
bool isCommandEnabled(Program &program, Viewer &viewer, MenuBar &bar, int command);

// What a command means at the moment: there may be something to redo in place of to undo.
uint16_t commandForState(const Viewer &viewer, uint16_t command);

} // namespace app
