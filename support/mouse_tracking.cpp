/*
 * Follows the mouse through a hook that compares the window of each mouse event with the one
 * before and sends the leave and enter messages to those on a list. The list and the last window
 * are shared by all tasks, while the hook handle is the calling task's own. Adding a window also
 * sets the caller's hook if it has none. The entries at the end hand the same functions to callers
 * by name, with small wrappers that write results to far addresses.
 */
#include "support/mouse_tracking.h"

#include "platform/hooks.h"
#include "platform/machine.h"
#include "platform/messages.h"
#include "platform/windows.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace support {
namespace {

using namespace platform;

struct Tracked {
    Window window, notified;
};
struct Tracking {
    std::vector<Tracked> all;
    Window last; // that the mouse was over
};
struct OwnHook {
    Hook hook;
};

// The pointer leads into the shared vector, so it holds only until the list changes.
const Tracked *find(Window window) {
    const auto &all = shared<Tracking>().all;
    const auto found = std::ranges::find(all, window, &Tracked::window);
    return found == all.end() ? nullptr : &*found;
}

// Sends nothing to a window that is gone or not listed. The window itself gets 0 in lParam; only
// the notified one gets `about`.
void tell(unsigned message, Window window, Window other, Window about) {
    const Tracked *const tracked = IsWindow(window) ? find(window) : nullptr;
    if (!tracked) return;
    const Window notified = tracked->notified; // whoever is told may change the list
    SendMessage(window, message, other.number(), 0);
    if (notified) SendMessage(notified, message, other.number(), about.number());
}

// A negative code must be passed on untouched. The last window is exchanged before anything is
// sent, so another task's hook that sees the same move finds no change. At the first move the last
// window is null, and only the enter message can find a receiver.
LResult ZMTRKMOUSEPROC(int code, WParam wParam, LParam lParam) {
    if (code >= 0)
        if (const Window now = lParam.to<MouseEvent>()->window; IsWindowVisible(now))
            if (const Window last = std::exchange(shared<Tracking>().last, now); last != now) {
                tell(trackingMessages().leave, last, now, now);
                tell(trackingMessages().enter, now, last, now);
            }
    return CallNextHookEx(own<OwnHook>().hook, code, wParam, lParam);
}

} // namespace

TrackingMessages trackingMessages() {
    return {RegisterWindowMessage("zorvmtrkentermsg"), RegisterWindowMessage("zorvmtrkleavemsg")};
}

int ZORVMTRKHOOKONBEHALFOF(Window window, Window notified) {
    auto &all = shared<Tracking>().all;
    // Removing the old entry keeps each window listed once, with the newest `notified`; windows
    // that no longer exist are swept out as well.
    std::erase_if(all, [&](const Tracked &one) { return one.window == window || !IsWindow(one.window); });
    all.push_back({window, notified});
    Hook &hook = own<OwnHook>().hook;
    if (!hook) hook = SetWindowsHookEx(WH_MOUSE, ZMTRKMOUSEPROC, {}, {});
    return hook ? 0 : 1;
}
// A window already listed keeps its entry, including whoever is notified for it.
int ZORVMTRKHOOK(Window window) {
    return find(window) ? 0 : ZORVMTRKHOOKONBEHALFOF(window, {});
}
int ZORVMTRKUNHOOK(Window window) {
    std::erase_if(shared<Tracking>().all, [window](const Tracked &one) { return one.window == window; });
    return 0;
}
int ZORVMTRKISHOOKED(Window window) {
    return find(window) ? 0 : 1;
}
int ZORVMTRKUNINIT() {
    // The last window is forgotten too, so the next move counts as coming from nowhere. The
    // caller's hook stays and serves later windows.
    shared<Tracking>() = {};
    return 0;
}

namespace {

void write(FarAddress to, uint16_t value) {
    if (std::byte *const place = farSpace().resolve(to, sizeof value, Access::write))
        std::memcpy(place, &value, sizeof value);
}
int init(Module) {
    return 0; // each task's hook comes with its first window
}
int getMessages(FarAddress enter, FarAddress leave) {
    const TrackingMessages messages = trackingMessages();
    write(enter, static_cast<uint16_t>(messages.enter));
    write(leave, static_cast<uint16_t>(messages.leave));
    return messages.enter && messages.leave ? 0 : 1;
}
// Callers count up from 0 until the answer is 1: with three windows, 0 to 2 succeed and 3 ends the
// list.
int enumHooks(uint16_t index, FarAddress window) {
    const auto &all = shared<Tracking>().all;
    if (index >= all.size()) return 1;
    write(window, all[index].window.number());
    return 0;
}

} // namespace

std::vector<Entry> trackingEntries() {
    return {{"ZORVMTRKINIT", init},
            {"ZORVMTRKUNINIT", ZORVMTRKUNINIT},
            {"ZORVMTRKGETMESSAGES", getMessages},
            {"ZORVMTRKHOOK", ZORVMTRKHOOK},
            {"ZORVMTRKHOOKONBEHALFOF", ZORVMTRKHOOKONBEHALFOF},
            {"ZORVMTRKUNHOOK", ZORVMTRKUNHOOK},
            {"ZORVMTRKISHOOKED", ZORVMTRKISHOOKED},
            {"ZORVMTRKENUMHOOKS", enumHooks}};
}

} // namespace support
