// A small program that shows what the platform layer can do: windows, menus, drawing, scrolling, and a dialog
// with every control.
#pragma once

#include "platform/drawing.h"
#include "platform/handles.h"

namespace demo {

using namespace platform;

void paintShapes(DeviceContext context); // shapes.cpp

void registerLines(Module instance); // lines.cpp: a window that scrolls
Window openLines(Module instance, Window owner);

void openClipboard(Module instance, Window owner); // clipboard.cpp
void showControls(Module instance, Window owner);  // controls.cpp

} // namespace demo
