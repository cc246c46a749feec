// The small dialog that is there while the program works on something long, and can cancel it. No other
// window of the program takes input meanwhile.
#pragma once

#include "app/shell/dialogs/dialogs.h"

namespace app {

class WorkDialog {
public:
    explicit WorkDialog(Program &program);
    ~WorkDialog(); // the keyboard is where it was
    WorkDialog(const WorkDialog &) = delete;
    WorkDialog &operator=(const WorkDialog &) = delete;

    // Nobody sees it before.
    void show(int dialog);
    platform::Window window() const { return window_; }
    // Does what waits for the program, so that windows are painted and Cancel works. False: it was clicked.
    bool takeMessages();
    bool isCancelled() const { return isCancelled_; }

private:
    static platform::LResult procedure(platform::Window window, unsigned message, platform::WParam wParam,
                                       platform::LParam lParam);

    Program &program_;
    const platform::Window focus_;
    DisabledWindows others_;
    platform::Window window_;
    bool isCancelled_ = false;
};

} // namespace app
