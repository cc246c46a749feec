// A top window of ours as a window of the user's desktop.
//
// What a program changes, the desktop is asked for once, and may do otherwise. What the desktop has in the
// end, the program is told once. So neither pushes the window to and fro.
#pragma once

#include "platform/desktop/pictures.h"
#include "platform/desktop/screen_view.h"
#include "platform/desktop/x11_window.h"

#include <optional>
#include <vector>

#include <SDL.h>

namespace platform {

class DesktopWindow {
public:
    // So long the desktop may still be at what it was asked for. A busy machine takes its time.
    static constexpr uint64_t patience = 1000;

    // It shows when it has been given its place, and an owner, if any.
    DesktopWindow(const TopWindow &top, const ScreenPlace &screen);
    ~DesktopWindow();
    DesktopWindow(const DesktopWindow &) = delete;
    DesktopWindow &operator=(const DesktopWindow &) = delete;

    operator SDL_Window *() const { return window_; }
    const X11Window &x11() const { return x11_; }
    const TopWindow &top() const { return now_; }

    void take(const TopWindow &now, SDL_Window *owner); // what programs have made of it
    void paint(const Surface &screen, const Boxes &changed);
    void follow(const SDL_WindowEvent &event);
    void lookAtDesktop();
    Point corner() const { return there_.place.topLeft(); } // on the desktop
    bool isIcon() const { return there_.isIcon; }
    // Tells the program what the desktop has made of it. Answers when to look again.
    std::optional<uint64_t> tellProgram();
    void hasHeard(const Rect &place); // the program, that it is there

private:
    struct Standing {
        Rect place;
        bool isIcon = false, isMaximised = false;
        friend bool operator==(const Standing &, const Standing &) = default;
    };
    Standing standing() const; // on the desktop, its place as one on the screen
    void want(const Standing &wanted);
    void ask(); // the desktop for what is wanted

    const ScreenPlace &screen_;
    SDL_Window *const window_;
    const X11Window x11_;
    Standing there_; // on the desktop
    TopWindow now_;
    SDL_Window *owner_ = nullptr;
    bool isShown_ = false;
    bool hasCome_ = false;       // the desktop shows it; before, it may lie anywhere while it gets its frame
    Standing wanted_, known_;    // by the program; and what it knows of the desktop
    std::vector<Standing> told_; // what it has been told and not done yet
    uint64_t patience_ = 0;      // ends then
    Rect refused_;               // by the program, when, and how often in a row
    uint64_t refusedAt_ = 0;
    int refusals_ = 0;

    // The last picture. Other windows of ours hide parts of this one on the screen, but maybe not on the
    // desktop.
    OwnedSdl<SDL_Surface> picture_;
    Boxes seen_, missing_;  // from the window's corner: what showed on the screen; what changed meanwhile
    bool isSpoilt_ = false; // the desktop has lost the picture
};

} // namespace platform
