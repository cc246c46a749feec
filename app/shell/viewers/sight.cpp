#include "app/shell/viewers/sight.h"

#include "app/shell/program.h"
#include "app/shell/viewers/painting.h"
#include "app/shell/viewers/placement.h"
#include "app/shell/viewers/viewer_windows.h"
#include "platform/clock.h"
#include "platform/dialogs.h"
#include "platform/host.h"
#include "platform/machine.h"
#include "platform/monitors.h"
#include "platform/windows.h"

namespace app {

using platform::Rect, platform::Window;

namespace {

// Those of the running program, shown or not. Users can answer and close them.
std::vector<Window> dialogs() {
    std::vector<Window> found;
    EnumTaskWindows(platform::GetCurrentTask(),
                    [&](Window window, platform::MessageValue) {
                        if (GetClassWord(window, platform::GCW_ATOM) == platform::DIALOG_CLASS)
                            found.push_back(window);
                        return true;
                    },
                    {});
    return found;
}

void bringToScreen(Window window) {
    const Rect room = platform::roomAround(Window()), place = GetWindowRect(window);
    constexpr int least = 200;
    if (!isOnScreen(window))
        MoveWindow(window, room.left, room.top, std::max(place.width(), least),
                   std::max(place.height(), least), true);
}

} // namespace

bool isOnScreen(Window window) {
    constexpr int enough = 16; // pixels to get hold of it
    const Rect place = GetWindowRect(window);
    return IsWindowVisible(window) &&
           (IsIconic(window) ||
            std::ranges::any_of(platform::monitors(), [&](const platform::Monitor &monitor) {
                Rect part;
                return IntersectRect(part, place, monitor.whole) && part.width() >= enough &&
                       part.height() >= enough;
            }));
}

Sight::~Sight() {
    if (clock_) platform::KillTimer({}, clock_);
}

void Sight::look() {
    constexpr uint64_t patience = 5000;
    constexpr unsigned second = 1000;
    if (program_.phase != Program::Phase::running) return;
    const bool isSeen = isInSight(program_);
    hasBeenSeen_ |= isSeen;
    // Help is shown when it has found its page.
    const bool isWanted = hasBeenSeen_ || program_.start.show != platform::SW_HIDE;
    if (isSeen || !isWanted) {
        unseenSince_.reset();
        if (clock_) platform::KillTimer({}, std::exchange(clock_, 0));
        return;
    }
    if (!clock_)
        clock_ = platform::SetTimer({}, 0, second,
                                    [](Window, unsigned, unsigned, uint32_t) { program().sight.look(); });
    const uint64_t now = platform::ticksNow();
    if (!unseenSince_ || std::ranges::any_of(dialogs(), isOnScreen)) unseenSince_ = now;
    if (now - *unseenSince_ >= patience) comeBack();
}

void Sight::comeBack() {
    Viewer &main = program_.viewers.main();
    unseenSince_.reset();
    lockScreen(program_, main, false);
    showMainWindow(program_);
    if (!isInSight(program_)) show(program_, main, Showing::active);
    bringToScreen(main.frame);
    // Where one waits for an answer, no other window can be used.
    for (const Window dialog : dialogs()) {
        ShowWindow(dialog, platform::SW_SHOW);
        bringToScreen(dialog);
    }
    if (!std::exchange(hasComeBack_, true)) return;
    program_.leaving.isByForce = true;
    platform::takeInput({.kind = platform::InputEvent::windowChange,
                         .change = platform::InputEvent::closed,
                         .window = main.frame});
}

} // namespace app
