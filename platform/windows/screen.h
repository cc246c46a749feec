// The composed screen: its background, who is told when it changes, and what happens when it gets another
// size.
#pragma once

#include "platform/boxes.h"

namespace platform {

void prepareScreen(); // before the first window comes; later calls do nothing
void paintBackground(const Boxes &where);
void noteScreenChange(const Rect &touched);
void resizeScreen(Size size);
// host_work.cpp
void restoreMainWindow(); // opens it when it is an icon
void resizeMainWindow(Size inside);

} // namespace platform
