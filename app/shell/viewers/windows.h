// The windows that make up a viewer, and the messages that they send each other.
#pragma once

#include "app/shell/program.h"
#include "engine/books/viewers.h"

namespace app {

void registerWindowClasses(platform::Module module);
// Makes frame, client window and scroll bars of a viewer, all hidden. Without a description the frame is that
// of a main window. False: there is no room, which the user has been told.
bool createWindows(Program &program, Viewer &viewer, const engine::WindowDescription *description = nullptr,
                   platform::Window parent = {});
// What lies in a frame: for the frame itself, when it is made.
bool createParts(Program &program, Viewer &viewer);

// Sent to a client window by a timer while the mouse selects text.
inline constexpr unsigned textTimer = 2;
// And to that of an object which is being dragged.
inline constexpr unsigned dragTimer = 3;

// To the main window: the program has become the active one (1), or another has.
inline constexpr unsigned programActivated = 1231;
// To the main window: F1 was pressed in a window that shows no page.
inline constexpr unsigned helpWanted = 1232;
// To the client window of the main viewer: that one, which has the keyboard, does not want to keep it. The
// client window that had it before.
inline constexpr unsigned giveFocusBack = 1216;

// To a frame: the status bar may have to say something else.
inline constexpr unsigned updateStatus = 1199;

// To a client window: Alt and this character have been typed, and no menu has them.
inline constexpr unsigned mnemonicTyped = 1128;

} // namespace app
