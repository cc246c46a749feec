// The button or hotword that the mouse or a key holds: it looks pressed as long as that lasts.
//
// That is none of its properties. Scripts may save it, copy it or take it away meanwhile, and it is found
// again as it was.
#pragma once

namespace engine {

// Of an object with this flag.
bool looksInverted(const void *object, bool isInverted);

void holdPressed(const void *object, bool looksInverted);
void letGo(); // also when the object has gone

} // namespace engine
