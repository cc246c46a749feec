// The messages of the program, one by one, and what it does while there are none.
//
// The mouse has no message for leaving a window. So the loop watches in which client window it is, and sends
// that one WM_NCMOUSEMOVE when it has gone.
#pragma once

#include "platform/messages.h"

namespace app {

class Program;

class MessageLoop {
public:
    explicit MessageLoop(Program &program) : program_(program) {}

    // Deals with one message, or waits for the next. False: the program ends.
    bool turn();

    int exitCode = 0;

private:
    void followMouse(const platform::Message &message);
    void noticeLeaving();
    void workWhileIdle();
    void watchForIdleHandlers();

    Program &program_;
    platform::Window hovered_; // the client window that had the mouse last
    bool hasIdleTimer_ = false;
};

} // namespace app
