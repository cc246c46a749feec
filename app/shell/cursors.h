// The cursor over pages. Scripts choose it by a number, for all viewers together.
#pragma once

#include "platform/handles.h"

#include <cstdint>

namespace app {

class Program;

// 0 is none, 1 the usual one. False, with the script error recorded: there is no such cursor, and the old one
// stays.
bool setCursorNumber(Program &program, uint16_t number);

// For a client window that is asked for its cursor. False: the usual one is wanted.
bool showChosenCursor(Program &program);

} // namespace app
