// Where the windows of viewers lie, how large they are, and in which state.
//
// Books, scripts and users change that at any time. While the screen of a viewer is locked its window stays
// as it is, and an icon or a window that fills the screen has no place of its own: what is wanted then is
// kept with the viewer and done as soon as it can be. Whoever asks gets what is wanted. Everything is in
// pixels; a child lies in its parent, any other window on the screen.
#pragma once

#include "engine/values/value.h"
#include "platform/geometry.h"
#include "platform/handles.h"

#include <cstdint>
#include <optional>

namespace engine {
struct WindowDescription;
}

namespace app {

class Program;
struct Viewer;

// As scripts number them. A viewer that is locked as an icon can't be opened by the user; `none`, in a book,
// leaves the window as it is.
enum class WindowState : uint8_t { normal, maximized, minimized, lockMinimized, none };

enum class Showing : uint8_t { hidden, active, inactive };

// What a window is to become as soon as it may: its screen is locked, it has not been shown yet, or as an
// icon or filling the screen it has no place of its own.
struct Postponed {
    std::optional<platform::Point> position;
    std::optional<platform::Size> size, clientSize; // one of them
    std::optional<platform::Window> parent;
    std::optional<WindowState> state;
    std::optional<Showing> showing;
    bool frame = false; // the book describes another one
    bool menuBar = false;
    bool layout = false; // an effect comes first
    std::optional<bool> statusBar;
};

struct Placement {
    WindowState state = WindowState::normal;
    Postponed postponed;
};

// How small and how large the window may become, where the book says so.
struct ViewerLimits {
    std::optional<platform::Size> least, greatest;
};
ViewerLimits sizeLimitsOf(const Viewer &viewer);

platform::Rect placeOf(const Viewer &viewer);
platform::Size clientSizeOf(const Viewer &viewer);

// So that all of a window is seen, or at least its corner.
platform::Point pulledBack(const platform::Rect &area, platform::Point place, platform::Size size);

void moveTo(Viewer &viewer, platform::Point position);
void resize(Viewer &viewer, platform::Size size);
// Makes the window so large that its page has this room, as far as the screen and the book allow it.
void fitClient(Viewer &viewer, platform::Size client);
// The same for a page that has another size: the window must not end up outside of the screen.
void fitPage(Viewer &viewer);
// The same when something around the page has changed. An icon, or a window that fills the screen, stays.
void keepRoom(Viewer &viewer, platform::Size room);

platform::Size pageSizeOf(engine::Value page);
// Gives a new window, or the main one with its new book, the place and size that its description wants.
void placeWindow(Program &program, Viewer &viewer, const engine::WindowDescription &description);

void setState(Program &program, Viewer &viewer, WindowState state);
// The user, or the system, may have changed the state of the window.
void noticeState(Program &program, Viewer &viewer);

// Shows or hides the window. False, with the script error recorded: it is being closed.
bool show(Program &program, Viewer &viewer, Showing how);
// When the program has started, unless a script has decided about that.
void showMainWindow(Program &program);

// Moves a child into another window, or gives any other window another owner; 0: none. False, with the script
// error recorded: it can't be.
bool setParent(Program &program, Viewer &viewer, platform::Window parent);

// Does what has waited: the screen is no longer locked.
void doPostponed(Program &program, Viewer &viewer);

} // namespace app
