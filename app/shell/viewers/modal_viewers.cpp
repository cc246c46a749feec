/*
 * Lets a script wait for a viewer by running a nested message loop while other windows are
 * disabled. Each ModalWait lives on the stack of showModal and links to the one before it, so
 * program.modal leads from the innermost wait to the outermost. The functions at the end walk this
 * chain by frame, when a viewer is about to go, comes back or is minimised.
 */
#include "app/shell/viewers/modal_viewers.h"

#include "app/shell/messages.h"
#include "app/shell/viewers/painting.h"
#include "app/shell/viewers/placement.h"
#include "engine/values/objects.h"
#include "platform/painting.h"
#include "platform/windows.h"

namespace app {

using platform::Window;

// others_ is built from windowsToDisable, which reads program_, frame_ and outer_; these must stay
// declared before it in the class.
ModalWait::ModalWait(Program &program, const Viewer &viewer)
    : program_(program), frame_(viewer.frame), outer_(program.modal), others_(windowsToDisable(), frame_) {
    program.modal = this;
    EnableWindow(frame_, true); // nobody could end it otherwise
}

ModalWait::~ModalWait() {
    program_.modal = outer_;
}

std::vector<Window> ModalWait::windowsToDisable() const {
    std::vector<Window> windows;
    // Becomes true if an outer wait still goes on. That one has already disabled the windows that
    // were usable before it, so only the frames of the chain are added here.
    bool isInside = false;
    for (const ModalWait *wait = outer_; wait; wait = wait->outer_) {
        windows.push_back(wait->frame_); // also one that is hidden now: it may come back
        isInside = isInside || !wait->isOver();
    }
    // What an outer one has opened meanwhile stays usable.
    if (!isInside) std::ranges::copy(usableWindows(frame_), std::back_inserter(windows));
    return windows;
}

bool ModalWait::isOver() const {
    const Viewer *const viewer = program_.viewers.of(frame_);
    return !viewer || !(IsWindowVisible(frame_) || viewer->isHiddenWithProgram);
}

void ModalWait::run() {
    const ScriptPause pause(program_);
    Viewers &viewers = program_.viewers;
    while (!isOver()) {
        // The user may have gone to another viewer that is still usable, so the current one
        // follows the active one before each turn.
        if (viewers.active && viewers.active->isOpen() && viewers.active != &viewers.current())
            viewers.makeCurrent(*viewers.active);
        if (!program_.loop.turn()) break;
    }
}

bool showModal(Program &program, Viewer &viewer) {
    constexpr uint16_t notModal = 8390;
    engine::CallRecord &call = program.runtime.call;
    if (&viewer == &program.viewers.main()) return refuse(program, errorNumber::notForMainWindow);
    if (viewer.isChild()) return refuse(program, notModal, VALUEFROMCDBVALUE(call, viewer.object));
    const CurrentViewer current(program.viewers, viewer);
    lockScreen(program, viewer, false); // nobody could end what nobody sees
    if (!show(program, viewer, Showing::active)) return false;
    // Showing it may already have led to its being closed; then there is nothing to wait for.
    if (!viewer.isOpen()) return true;
    // Asked for now, because the frame may no longer exist after the wait.
    const Window before = GetWindow(viewer.frame, platform::GW_OWNER);
    UpdateWindow(viewer.client);
    {
        ModalWait wait(program, viewer);
        BringWindowToTop(viewer.frame); // it may have been open before
        wait.run();
    }
    // The script has waited in vain when the user has left the program meanwhile.
    if (program.phase == Program::Phase::closing) {
        engine::setSilentError(call);
        return false;
    }
    if (!platform::GetActiveWindow()) returnKeyboard(before);
    return true;
}

void stopWaitingFor(Program &program, const Viewer &viewer) {
    for (ModalWait *wait = program.modal; wait; wait = wait->outer_)
        if (wait->frame_ == viewer.frame) wait->others_.enable();
    // The loop may wait for a message.
    if (program.modal) PostMessage(program.viewers.main().frame, platform::WM_NULL);
}

void waitAgainFor(Program &program, const Viewer &viewer) {
    for (ModalWait *wait = program.modal; wait; wait = wait->outer_)
        if (wait->frame_ == viewer.frame) wait->others_.disable();
}

void waitOnBehind(Program &program, const Viewer &minimised) {
    // The mark keeps isOver false for a window that is hidden only along with its parent. A wait
    // that isn't over still has its viewer, so the pointer can be used.
    for (const ModalWait *wait = program.modal; wait; wait = wait->outer_)
        for (Window above = GetParent(wait->frame_); above; above = GetParent(above))
            if (above == minimised.frame && !wait->isOver())
                program.viewers.of(wait->frame_)->isHiddenWithProgram = true;
}

} // namespace app
