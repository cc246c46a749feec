// Viewers for which the rest of the program waits, as for a dialog.
//
// The script that shows one goes on when it has been hidden or closed. Such viewers nest: each one keeps the
// windows disabled that were usable before it, as long as it is there to be answered.
#pragma once

#include "app/shell/dialogs/dialogs.h"

namespace app {

class ModalWait {
public:
    ModalWait(Program &program, const Viewer &viewer);
    ~ModalWait();
    ModalWait(const ModalWait &) = delete;
    ModalWait &operator=(const ModalWait &) = delete;

    // Until the window has gone or has been hidden.
    void run();

private:
    friend void stopWaitingFor(Program &program, const Viewer &viewer);
    friend void waitAgainFor(Program &program, const Viewer &viewer);
    friend void waitOnBehind(Program &program, const Viewer &minimised);
    bool isOver() const;
    std::vector<platform::Window> windowsToDisable() const;
    Program &program_;
    const platform::Window frame_;
    ModalWait *const outer_;
    DisabledWindows others_;
};

// Shows a viewer and waits for it. False, with the script error recorded: only a window of its own can be
// modal, and the main one can't.
bool showModal(Program &program, Viewer &viewer);

// A modal viewer is about to be hidden or closed: another window can take over from it.
void stopWaitingFor(Program &program, const Viewer &viewer);
// A viewer has been shown: the script that waits for it may not have noticed that it was hidden.
void waitAgainFor(Program &program, const Viewer &viewer);
// The user minimises a viewer, and those that belong to it go along: nobody has answered them yet.
void waitOnBehind(Program &program, const Viewer &minimised);

} // namespace app
