// Commands of menus, chosen with the mouse or by their keys. Each becomes the message MenuItemSelected for
// the viewer, which scripts may answer. Otherwise the message of the item goes to the page, and in the end to
// the system's own handler.
#pragma once

#include "app/shell/menus/viewer_menus.h"
#include "platform/messages.h"

namespace app {

// The number of a message, or of an item in the viewer's menu bar. Nothing happens for any other.
void sendCommand(Program &program, Viewer &viewer, int command);

// True: the key stands for a command that can be given now, and it has been.
bool takesAccelerator(Program &program, const platform::Message &message);
// What a key does wherever texts are written, whatever the menus say: a command of the clipboard, or undoing.
// 0: nothing.
int editingCommand(const platform::Message &message);

// What the status bar says of an item, or of a popup; empty: nothing.
std::string menuHelp(Viewer &viewer, int command);
std::string menuHelp(Viewer &viewer, platform::Menu popup);
std::string menuHelp(int message);

} // namespace app
