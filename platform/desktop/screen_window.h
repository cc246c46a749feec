// One ordinary window of the desktop, which holds all of ours.
//
// The program's main window fills it, without its own frame, and it grows while other windows need room.
#pragma once

#include "platform/desktop/screen_view.h"

namespace platform {

class ScreenWindow : public ScreenView {
public:
    ScreenWindow(SDL_Window *window, int magnification);

    std::vector<Monitor> monitors() const override;
    void show(const Surface &screen, const Boxes &changed) override;
    void follow(const SDL_Event &event) override;
    Point toScreen(const PointerPlace &place) const override;
    void movePointer(Point screen) override;

private:
    Size size() const; // in pixels of the screen

    const TopWindow *findMain(const std::vector<TopWindow> &tops);
    void standFor(const TopWindow &main, const std::vector<TopWindow> &tops);
    void moveTo(const Rect &view);
    void sizeChanged();

    Rect view_;                // the part of the screen that the window shows
    Boxes shown_;              // windows in it
    TopWindow main_;           // as it was shown last; it stays the same for as long as it is there
    bool isMinimised_ = false; // by a program
    bool isShown_ = false, isSpoilt_ = false; // the desktop has lost its picture
};

} // namespace platform
