/*
 * Moves activation, focus and capture from window to window and sends the messages that go with
 * each change. The three handles lie in the window tree, which all tasks share. Handlers of these
 * messages may change the same handles or destroy windows, so the code reads the tree again after
 * sending and looks records up anew by handle. Setting the active window, focusing a window in
 * another top-level one, hiding and leaving for another program all go through activate(), and the
 * focus normally follows from the window's own answer to WM_ACTIVATE.
 */
#include "platform/windows/activation.h"

#include "platform/default_work.h"
#include "platform/hooks.h"
#include "platform/machine.h"
#include "platform/windows/positions.h"
#include "platform/windows/queue.h"

#include <utility>

namespace platform {
namespace {

// A window that an earlier handler has destroyed belongs to task 0 by now and is passed over.
void tellTask(Task task, bool gains, Task other) {
    if (!task) return;
    for (const Window top : childrenOf(tree().screen))
        if (GetWindowTask(top) == task) SendMessage(top, WM_ACTIVATEAPP, gains, other);
}

// Who is active after a window that goes, or has gone.
Window successor(const WindowRecord *window) {
    // A usable owner comes before all others, so closing a dialog leads back to the window it was
    // opened from.
    if (window && canBeActive(window->owner)) return window->owner;
    Window other;
    // A window of the same task wins wherever it lies; the first usable one of another task is
    // only the fallback. Without a record to compare with, the first usable window is taken.
    for (const WindowRecord *top : tree().screen.children) {
        if (top == window || !canBeActive(top->window)) continue;
        if (window && top->task == window->task) return top->window;
        if (!other) other = top->window;
    }
    return other;
}

// Changes the focus without checks or hooks. The tree is changed before any message goes out, so a
// handler that asks already sees the new focus.
void setFocus(Window window) {
    const Window old = tree().focus;
    tree().focus = window;
    if (old) SendMessage(old, WM_KILLFOCUS, window);
    // The old window's handler may have moved the focus itself.
    if (window && tree().focus == window) SendMessage(window, WM_SETFOCUS, old);
    if (tree().focus == window) focusMoved(old, window);
}

} // namespace

bool canBeActive(Window window) {
    const WindowRecord *record = findWindow(window);
    return record && isTopLevel(*record) && !record->isChild() && record->isVisible() &&
           !(record->style & WS_DISABLED) && !record->destroying;
}

bool activate(Window wanted, int how) {
    WindowTree &all = tree();
    // Also covers none to none: nothing is sent and no hook is asked.
    if (all.active == wanted) return true;
    // Only a real window is put to the hook, so taking activation away altogether cannot be
    // refused here.
    if (wanted && callHooks(WH_CBT, HCBT_ACTIVATE, wanted, 0)) return false;

    const Window old = all.active;
    const Task oldTask = GetWindowTask(old);
    Window window = wanted;
    if (old) {
        const bool isReady = canBeActive(wanted); // else it gets the focus while it is still hidden
        SendMessage(old, WM_NCACTIVATE, false, wanted);
        SendMessage(old, WM_ACTIVATE, WA_INACTIVE, pack(wanted.number(), IsIconic(old)));
        // A handler has activated something itself, and that inner call has done the work. It
        // counts as success only if it ended at the same window.
        if (all.active != old) return all.active == wanted;
        // The old window's handler may have closed or hidden the new one.
        if (isReady ? !canBeActive(wanted) : wanted && !IsWindow(wanted))
            window = canBeActive(old) ? old : successor(findWindow(old));
    }
    all.active = IsWindow(window) ? window : Window();
    const Task newTask = GetWindowTask(window);
    if (oldTask != newTask) {
        // The capture goes before either task hears of the switch, while the tree already names
        // the new active window.
        if (oldTask && GetWindowTask(GetCapture()) == oldTask) cancelCapture();
        tellTask(oldTask, false, newTask);
        tellTask(newTask, true, oldTask);
    }

    // Asked before each further message, since the one before may have destroyed the window or
    // activated another.
    const auto stillActive = [&] { return window && all.active == window && IsWindow(window); };
    if (stillActive()) {
        WindowRecord &record = *findWindow(window);
        // The whole chain is told: a question owned by a dialog becomes the last active popup of
        // the dialog and of the dialog's owner.
        for (WindowRecord *owner = findWindow(record.owner); owner; owner = findWindow(owner->owner))
            owner->lastActivePopup = window;
        bringToFront(record);
        if (machine().options().format == ScreenFormat::palette) SendMessage(window, WM_QUERYNEWPALETTE);
    }
    if (stillActive()) SendMessage(window, WM_NCACTIVATE, true, old);
    if (stillActive()) SendMessage(window, WM_ACTIVATE, how, pack(old.number(), IsIconic(window)));

    // By default the window has taken the focus. If it has not, at least the old one must not keep it.
    WindowRecord *focus = findWindow(all.focus), *now = findWindow(all.active);
    if (focus && !(now && isInside(*focus, *now)) && !topLevelOf(*focus).isChild()) setFocus({});
    return window == wanted && stillActive();
}

void cancelCapture(Window within) {
    const Window capture = GetCapture();
    if (!capture || (within && capture != within && !IsChild(within, capture))) return;
    SendMessage(capture, WM_CANCELMODE);
    ReleaseCapture();
}

// Capture goes first, then activation, then the focus if it is still inside. A child window is
// never active, so for it only the first and last steps matter.
void leaveWindow(Window window) {
    cancelCapture(window);
    WindowRecord *record = findWindow(window);
    if (record && tree().active == window) {
        activate(successor(record), WA_ACTIVE);
        if (tree().active == window && !canBeActive(window)) activate({}, WA_INACTIVE); // a hook refuses
        if (tree().active == window) return; // somebody who was told has brought it back
    }

    // The handlers run by activate() may have destroyed the window, so the earlier record must not
    // be used any more.
    record = findWindow(window);
    const WindowRecord *focus = findWindow(tree().focus);
    if (record && focus && isInside(*focus, *record))
        SetFocus(isTopLevel(*record) ? Window() : record->parent->window);
}

namespace {

struct LeftBehind {
    Window active;
};

} // namespace

void leaveAllWindows() {
    cancelCapture();
    if (!tree().active) return;
    // Set only while a window is active; leaving twice in a row therefore keeps the window of the
    // first time.
    shared<LeftBehind>().active = tree().active;
    activate({}, WA_INACTIVE);
}

void comeBackToWindows() {
    if (tree().active) return;
    // Programs may have hidden or closed it meanwhile.
    const Window last = shared<LeftBehind>().active;
    // If the window is merely hidden, its owner is tried first; if it is gone there is no record,
    // and the first usable window of any task is taken.
    activate(canBeActive(last) ? last : successor(findWindow(last)), WA_ACTIVE);
}

Window GetActiveWindow() {
    return tree().active;
}

Window SetActiveWindow(Window window) {
    if (!canBeActive(window)) return {};
    const Window old = tree().active;
    return activate(window, WA_ACTIVE) ? old : Window();
}

Window GetFocus() {
    return tree().focus;
}

// The top-level window is activated first, which may already bring the focus to the wanted window
// or destroy it. Hence the checks afterwards, which also avoid a second round of focus messages.
Window SetFocus(Window window) {
    const Window old = tree().focus;
    if (window == old) return old;
    if (window) {
        WindowRecord *record = findWindow(window);
        if (!record || !isUsable(*record) || callHooks(WH_CBT, HCBT_SETFOCUS, window, old)) return {};
        const WindowRecord &top = topLevelOf(*record);
        if (!top.isChild() && top.window != tree().active && !activate(top.window, WA_ACTIVE)) return {};
        if (!IsWindow(window)) return {};
    }
    if (window != tree().focus) setFocus(window);
    return old;
}

Window GetCapture() {
    return tree().capture;
}

Window SetCapture(Window window) {
    const Window old = tree().capture;
    // A stale handle leaves the capture as it is, while 0 clears it.
    if (!window || IsWindow(window)) tree().capture = window;
    return old;
}

void ReleaseCapture() {
    const Window before = std::exchange(tree().capture, {});
    // A loop that follows the mouse, like that of a menu, learns of it with its next message.
    if (MessageQueue *queue = queueOf(GetWindowTask(before))) queue->wakeLoop();
}

} // namespace platform
