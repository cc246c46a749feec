// Viewers that close with the next click, wherever it goes, or with the next key, as menus do.
//
// While one is shown it has the mouse. A press on its page still reaches the object there; a press elsewhere
// does nothing else.
#pragma once

#include "app/shell/program.h"

namespace app {

// The mouse goes to a viewer that closes by itself, if one is shown, as soon as no button is held.
void catchNextClick(Program &program);
// True: the message has closed such viewers, or belongs to the click that has, and nobody else gets it.
bool takesClick(Program &program, Viewer &viewer, unsigned message, platform::Point point);
bool takesKey(Program &program, const platform::Message &message);

} // namespace app
