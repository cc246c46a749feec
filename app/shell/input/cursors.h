// The cursor over pages. Usually it says what the mouse would do; scripts can choose another one by a number,
// for all viewers together, and long work shows the hourglass.
#pragma once

#include "platform/handles.h"

#include <cstdint>

namespace app {

class Program;
struct Viewer;

// 0 is none, 1 the usual one. False, with the script error recorded: there is no such cursor, and the old one
// stays.
bool setCursorNumber(Program &program, uint16_t number);

// For the client window of a viewer, when the mouse has moved over it.
void showCursor(const Program &program, const Viewer &viewer);

// The hourglass, while it lives.
class WaitCursor {
public:
    explicit WaitCursor(Program &program);
    ~WaitCursor();
    WaitCursor(const WaitCursor &) = delete;
    WaitCursor &operator=(const WaitCursor &) = delete;

private:
    Program &program_;
    const platform::Cursor before_;
};

} // namespace app
