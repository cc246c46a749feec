// The button or hotword that the mouse or a key holds: it looks pressed as long as that lasts.
//
// That is none of its properties. Scripts may save it, copy it or take it away meanwhile, and it is found
// again as it was.
#pragma once

namespace engine {

// Of an object with this flag.
bool looksInverted(const void *object, bool isInverted);
bool isHeld(const void *object);

// The mouse may hold one and a key another. The holder is only told apart from others.
void holdPressed(const void *object, bool looksInverted, const void *holder);
void letGo(const void *object);
void letGoBy(const void *holder); // also when the object has gone

} // namespace engine
