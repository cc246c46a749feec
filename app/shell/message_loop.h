// The messages of the program, one by one, and what it does while there are none.
//
// The mouse has no message for leaving a window. So the loop watches in which client window it is, and sends
// that one WM_NCMOUSEMOVE when it has gone.
//
// While nothing happens and the main window is the active one, scripts get the messages FirstIdle, once, and
// Idle again and again. Only this loop makes them: who waits for a dialog or a menu has other loops.
#pragma once

#include "engine/clients/references.h"
#include "engine/values/code_image.h"
#include "platform/messages.h"

namespace app {

class Program;

class MessageLoop {
public:
    explicit MessageLoop(Program &program) : program_(program) {}

    // Deals with one message, or waits for the next. False: the program ends.
    bool turn();

    int exitCode = 0;
    bool hasClosedWindow = false; // the user, since scripts have last ended

private:
    void noticeWork(const platform::Message &message);
    void followMouse(const platform::Message &message);
    void noticeLeaving();
    void workWhileIdle();
    bool isUntouched() const;
    void watchForIdleHandlers();
    void tellIdle();

    Program &program_;
    platform::Window hovered_; // the client window that had the mouse last

    bool hasBeenIdle_ = false;
    unsigned idleTimer_ = 0;         // of no window; 0: no script wants to know
    engine::CodePointer idleScript_; // which does
    // Whose last error the user knows: it is not told again and again.
    engine::CodePointer failedScript_;
    engine::Reference failedPage_;
};

} // namespace app
