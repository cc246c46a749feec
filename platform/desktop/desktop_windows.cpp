#include "platform/desktop/desktop_windows.h"

#include "platform/clock.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace platform {

DesktopWindows::DesktopWindows(SDL_Window *first, std::unique_ptr<X11Desktop> desktop)
    : ScreenView(first, {}), desktop_(std::move(desktop)) {
    lookAtMonitors();
}

void DesktopWindows::lookAtMonitors() {
    std::vector<Monitor> all = desktop_->monitors();
    screen_ = {all.front().room.topLeft(), desktop_->magnification()};
    for (Monitor &monitor : all) monitor = {screen_.toScreen(monitor.whole), screen_.toScreen(monitor.room)};
    monitors_ = std::move(all);
}

namespace {

// SDL refuses windows above some size, and each pixel takes memory, seen or not. Of larger ones the desktop
// gets the part around its monitors, from `begin` to `end`.
void cut(int &from, int &to, int begin, int end, int magnification) {
    constexpr int plenty = 4096, largest = 16384;
    const int most = std::min(std::max(plenty, 2 * (end - begin)), largest / magnification);
    if (to - from <= most) return;
    from = std::clamp((begin + end - most) / 2, from, to - most);
    to = from + most;
}

} // namespace

std::vector<TopWindow> DesktopWindows::topsOnDesktop() const {
    std::vector<TopWindow> tops = topWindows();
    Rect all;
    for (const Monitor &monitor : monitors_) UnionRect(all, all, monitor.whole);
    for (TopWindow &top : tops)
        for (Rect *const place : {&top.place, &top.openPlace}) {
            cut(place->left, place->right, all.left, all.right, screen_.magnification);
            cut(place->top, place->bottom, all.top, all.bottom, screen_.magnification);
        }
    return tops;
}

void DesktopWindows::show(const Surface &screen, const Boxes &changed) {
    std::vector<TopWindow> tops = topsOnDesktop();
    const auto active = std::ranges::find(tops, true, &TopWindow::isActive);
    // A program may start with a dialog. Some desktops give it the keyboard only if its owner could have it.
    if (windows_.empty() && active != tops.end())
        for (TopWindow &top : tops) top.isActive |= top.window == active->owner;
    const auto windowFor = [&](Window window) {
        const auto found = windows_.find(window);
        return found == windows_.end() ? nullptr : found->second.get();
    };
    // Owners come first: others ask for them.
    for (const TopWindow &top : tops | std::views::reverse) {
        auto &window = windows_[top.window];
        if (!window || window->top().kind != top.kind) window = std::make_unique<DesktopWindow>(top, screen_);
        const DesktopWindow *const owner = windowFor(top.owner);
        window->take(top, owner ? static_cast<SDL_Window *>(*owner) : nullptr);
        window->paint(screen, changed);
    }
    putInOrder(tops);
    const Window before = std::exchange(active_, active == tops.end() ? Window() : active->window);
    const auto last = std::ranges::find(tops, before, &TopWindow::window);
    // Who minimises a window leaves it to the desktop who is next.
    const bool isChosen = active_ != before && !(last != tops.end() && last->isIcon);
    const auto isGone = [&](const auto &entry) {
        return std::ranges::find(tops, entry.first, &TopWindow::window) == tops.end();
    };
    // Before a window goes, the keyboard leaves it for the chosen one: some desktops would give it to another
    // one of ours, or of another program. None takes it from a modal one.
    const auto left = windows_.find(windowOf(SDL_GetWindowID(SDL_GetKeyboardFocus())));
    const bool awaits = isChosen && left != windows_.end() && isGone(*left);
    if (awaits) left->second->x11().setModal(false);
    if (isChosen) activate(active_);
    constexpr uint64_t mostWait = 60; // the desktop may be busy, or not want to
    const uint64_t end = ticksNow() + mostWait;
    while (awaits && asked_ && SDL_GetKeyboardFocus() == *left->second && ticksNow() < end) {
        SDL_Delay(1);
        SDL_PumpEvents();
    }
    std::erase_if(windows_, isGone);
    // Some desktops have given it to the owner of a window that goes.
    if (isChosen && asked_) windows_.at(asked_)->x11().activate();
}

namespace {

// Who is to be raised, one after the other, so that another order comes out: whoever lies now before one that
// lay before him, and all that lie before him still.
std::vector<Window> raisedBetween(const std::vector<Window> &before, const std::vector<Window> &now) {
    std::vector<Window> raised;
    ptrdiff_t foremost = std::ssize(before); // of those behind
    for (const Window window : now | std::views::reverse) {
        const auto known = std::ranges::find(before, window);
        const ptrdiff_t place = known == before.end() ? -1 : known - before.begin(); // new ones are in front
        if (place > foremost || !raised.empty()) raised.push_back(window);
        foremost = std::min(foremost, place);
    }
    return raised;
}

} // namespace

void DesktopWindows::putInOrder(const std::vector<TopWindow> &tops) {
    std::vector<Window> order;
    for (const TopWindow &top : tops)
        if (top.kind != TopWindow::loose && !top.isIcon) order.push_back(top.window);
    const std::vector<Window> before = std::exchange(order_, order);
    if (before == order || !SDL_GetKeyboardFocus()) return; // those of other programs may lie before them
    for (const Window window : raisedBetween(before, order))
        if (windows_.at(window)->top().isActive) windows_.at(window)->x11().raise();
    orderPatience_ = ticksNow() + DesktopWindow::patience;
    hasNewOrder_ = true; // maybe another one than we want
}

std::optional<uint64_t> DesktopWindows::tellOrder() {
    if (!hasNewOrder_) return std::nullopt;
    if (ticksNow() < orderPatience_) return orderPatience_;
    hasNewOrder_ = false;
    std::vector<Window> there;
    for (const unsigned long id : desktop_->order())
        for (const Window window : order_)
            if (windows_.at(window)->x11().id() == id) there.push_back(window);
    if (there.size() != order_.size()) return std::nullopt; // some are on their way
    const std::vector<Window> raised = raisedBetween(std::exchange(order_, there), there);
    for (const Window window : raised)
        takeInput({.kind = InputEvent::windowChange, .change = InputEvent::raised, .window = window});
    // Others wait for a modal one, and must not hide it while the user is there.
    const Window focus = windowOf(SDL_GetWindowID(SDL_GetKeyboardFocus()));
    if (!raised.empty() && focus && windows_.at(focus)->top().isModal) windows_.at(focus)->x11().raise();
    return std::nullopt;
}

void DesktopWindows::hasHeard(Window window, const Rect &place) {
    if (const auto found = windows_.find(window); found != windows_.end()) found->second->hasHeard(place);
}

void DesktopWindows::activate(Window window) {
    const auto found = windows_.find(window);
    // The user may be in another program, and stays there.
    SDL_Window *const focus = SDL_GetKeyboardFocus();
    const bool asks = found != windows_.end() && focus && focus != *found->second;
    if (asks) found->second->x11().activate();
    asked_ = asks ? window : Window();
}

// Some desktops go there by way of another window.
bool DesktopWindows::hasActivated(Window window) {
    const bool isThere = asked_ && windowOf(SDL_GetWindowID(SDL_GetKeyboardFocus())) == asked_;
    if (!isThere || window == asked_) asked_ = {};
    return isThere;
}

void DesktopWindows::drag(const WindowDrag &drag) {
    const auto found = windows_.find(drag.window);
    if (found == windows_.end()) return;
    const auto inHost = [&](Size size) { return screen_.toHost({0, 0, size.width, size.height}).size(); };
    found->second->x11().drag(screen_.toHost(drag.press), drag.edge, inHost(drag.least),
                              inHost(drag.greatest));
}

void DesktopWindows::follow(const SDL_Event &event) {
    if (event.type == SDL_WINDOWEVENT)
        if (const Window window = windowOf(event.window.windowID)) windows_.at(window)->follow(event.window);
    if (const std::optional<unsigned long> changed = changedWindow(event))
        for (const auto &[window, own] : windows_)
            if (own->x11().id() == *changed) own->lookAtDesktop();
    hasNewOrder_ |= desktop_->changesOrder(event);
    if (!desktop_->changesMonitors(event)) return;
    const std::vector<Monitor> before = monitors_;
    lookAtMonitors();
    if (monitors_ != before) takeInput({.kind = InputEvent::newMonitors, .monitors = monitors_});
}

std::optional<uint64_t> DesktopWindows::tellPrograms() {
    if (SDL_GetMouseState(nullptr, nullptr)) return std::nullopt; // the user may be moving one by its caption
    std::optional<uint64_t> next = tellOrder();
    for (const auto &[window, own] : windows_) {
        // Minimised together, they are told of the owner only, which takes the others along.
        const auto owner = windows_.find(own->top().owner);
        if (owner == windows_.end() || !owner->second->isIcon()) next = earlier(next, own->tellProgram());
    }
    return next;
}

Window DesktopWindows::windowOf(uint32_t id) const {
    const SDL_Window *const window = SDL_GetWindowFromID(id);
    for (const auto &[handle, own] : windows_)
        if (window && *own == window) return handle;
    return {};
}

Point DesktopWindows::toScreen(const PointerPlace &place) const {
    if (place.onDesktop) return screen_.toScreen(*place.onDesktop);
    const auto found = windows_.find(windowOf(place.window));
    const Point corner = found == windows_.end() ? Point() : found->second->corner();
    return screen_.toScreen(corner + place.inWindow);
}

} // namespace platform
