// How pages get into their windows: the engine paints them, and the viewer says where.
#pragma once

#include "app/shell/program.h"
#include "engine/display/paint_pass.h"

namespace app {

// The engine wants to paint what has changed. While the screen is locked it is put off.
void paintPage(Viewer &viewer, engine::PaintRequest &request);

void paintClientWindow(Viewer &viewer); // WM_PAINT of the client window
void paintMat(const Viewer &viewer);    // and of the frame

// Where the next character will stand, in page units. Empty: there is no caret.
void showCaret(Viewer &viewer, const platform::Rect &box);
void moveCaret(const Viewer &viewer); // the page has been scrolled

// The dotted rectangle around the button that has the focus, in pixels of the page; empty: none.
void showFocusFrame(Viewer &viewer, const platform::Rect &frame);

// Nothing is painted, and the window stays as it is, until the screen is no longer locked.
void lockScreen(Program &program, Viewer &viewer, bool on);
// By the wish of a script: the current viewer's until scripts have ended, which unlocks all of them.
void lockAllScreens(Program &program, bool on);

} // namespace app
