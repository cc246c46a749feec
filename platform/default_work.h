// What the window calls need of frames, menus and controls. Only the platform layer's own code includes this.
#pragma once

#include "platform/handles.h"

namespace platform {

// Registers the dialogs, the controls and the popups of menus. The table of classes calls it when it is made.
void registerSystemClasses();

// The range, position or state of a scroll bar has changed: draws it anew. SB_CTL: the window is the control.
void redrawScrollBar(Window window, int bar);

// The focus has gone from one window to another, or to none: the default button of a dialog follows it.
void focusMoved(Window from, Window to);

// Closes the open list of a combo box that lies in the window, since that moves or goes. 0: wherever it lies.
void closeListIn(Window window);

} // namespace platform
