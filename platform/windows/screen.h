// The composed screen: its background, who is told when it changes, and what happens when it gets other
// monitors.
#pragma once

#include "platform/host.h"

namespace platform {

void prepareScreen(); // before the first window comes; later calls do nothing
void paintBackground(const Boxes &where);
void noteScreenChange(const Rect &touched);
void changeMonitors(std::vector<Monitor> now);
void takeWindowChange(const InputEvent &event); // host_work.cpp

} // namespace platform
