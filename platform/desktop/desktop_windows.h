// Each top window of ours is a window of the user's desktop: it goes to any monitor, and stands in task bars.
#pragma once

#include "platform/desktop/desktop_window.h"
#include "platform/desktop/screen_view.h"
#include "platform/desktop/x11_desktop.h"

#include <unordered_map>

namespace platform {

class DesktopWindows : public ScreenView {
public:
    DesktopWindows(SDL_Window *first, std::unique_ptr<X11Desktop> desktop);

    std::vector<Monitor> monitors() const override { return monitors_; }
    void show(const Surface &screen, const Boxes &changed) override;
    void follow(const SDL_Event &event) override;
    std::optional<uint64_t> tellPrograms() override;
    void hasHeard(Window window, const Rect &place) override;
    void activate(Window window) override;
    bool hasActivated(Window window) override;
    bool movesWindows() const override { return movesWindows_; }
    bool showsIcons() const override { return true; }
    void drag(const WindowDrag &drag) override;
    Window windowOf(uint32_t window) const override;
    Point toScreen(const PointerPlace &place) const override;
    void holdMouse(bool on) override { desktop_->holdMouse(on); }
    void movePointer(Point screen) override { desktop_->movePointer(screen_.toHost(screen)); }

private:
    void lookAtMonitors();
    std::vector<TopWindow> topsOnDesktop() const;
    void putInOrder(const std::vector<TopWindow> &tops);
    std::optional<uint64_t> tellOrder(); // as tellPrograms

    const std::unique_ptr<X11Desktop> desktop_;
    const bool movesWindows_ = desktop_->movesWindows();
    std::vector<Monitor> monitors_;
    std::unordered_map<Window, std::unique_ptr<DesktopWindow>> windows_;
    std::vector<Window> order_; // front to back, without icons and what comes and goes
    bool hasNewOrder_ = false;
    uint64_t orderPatience_ = 0;
    Window active_, asked_; // as programs want it; and what the desktop hasn't done yet of that
};

} // namespace platform
