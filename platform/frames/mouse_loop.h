// A loop that follows the mouse until the user lets go: it holds the capture and takes all messages of the
// task. The caller uses up what belongs to the tracking and passes everything else on, so that timers and
// paintings go on meanwhile.
#pragma once

#include "platform/messages.h"
#include "platform/windows.h"

namespace platform {

class MouseLoop {
public:
    explicit MouseLoop(Window window) : window_(window) { SetCapture(window); }
    ~MouseLoop() {
        if (GetCapture() == window_) ReleaseCapture();
    }
    MouseLoop(const MouseLoop &) = delete;
    MouseLoop &operator=(const MouseLoop &) = delete;

    // False when the tracking is over: the capture or the window is gone, or the program is to end.
    bool next(Message &message) {
        if (GetCapture() != window_) return false;
        if (!GetMessage(message)) {
            PostQuitMessage(static_cast<int>(message.wParam)); // for the loop outside
            return false;
        }
        if (GetCapture() == window_) return true;
        // The capture went while the message was looked for: it is for the loop outside.
        if (message.number != WM_PAINT)
            PostMessage(message.window, message.number, message.wParam, message.lParam);
        return false;
    }
    static void pass(const Message &message) {
        TranslateMessage(message);
        DispatchMessage(message);
    }

private:
    Window window_;
};

} // namespace platform
