// What the window calls need of frames, menus and controls. Only the platform layer's own code includes this.
#pragma once

#include "platform/handles.h"

namespace platform {

// Registers the dialogs, the controls and the popups of menus. The table of classes calls it when it is made.
void registerSystemClasses();

// The range, position or state of a scroll bar has changed: draws it anew. SB_CTL: the window is the control.
void redrawScrollBar(Window window, int bar);

} // namespace platform
