// Viewers: the windows in which the program shows books. Each is a frame with a client window, in which the
// engine draws the page, and two scroll bars.
//
// One viewer is current: `this page` and `this book` of scripts are its own. Messages to scripts may show
// another page or close a viewer, so whoever sends some asks again afterwards: isOpen, and what the viewer
// shows. The record of a closed viewer stays until the program is idle.
#pragma once

#include "app/shell/input/mouse.h"
#include "engine/clients/references.h"
#include "platform/geometry.h"
#include "platform/handles.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

namespace app {

struct Runtime;

// As scripts number them. A viewer that is locked as an icon can't be opened by the user; `none`, in a book,
// leaves the window as it is.
enum class WindowState : uint8_t { normal, maximized, minimized, lockMinimized, none };

// Along which edge of its parent a viewer lies, as a strip beside the page.
enum class Edge : uint8_t { none, top, left, bottom, right };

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
};

struct Viewer {
    platform::Window frame, client, verticalBar, horizontalBar;
    engine::Client instance;

    // What it shows. Without a book there is no page; a book that has just been opened has none yet.
    engine::Reference object; // the viewer in the book whose settings the window has
    engine::Reference book, page, background;
    engine::Reference focus; // the object that gets the keys

    platform::Size pageSize;                 // in pixels
    platform::Point origin;                  // the pixel of the page in the corner of the client window
    platform::Rect caret;                    // in page units; empty: there is none
    platform::Point furthest;                // to which it can be scrolled
    uint32_t matColor = 0x00808080;          // around the page
    bool centersPage = true;                 // in a window that is larger
    bool fitsPage = false;                   // the window takes the size of the page
    bool hasBars = true;                     // where the page is larger, as the book wants it
    bool wantsBars = true;                   // no script has hidden them
    bool isEnteringBook = false;             // scripts are being told that the book opens here
    bool hasEnteredBook = false;             // they have been told
    bool givesFocusBack = false;             // the keyboard goes back to the viewer that had it before
    bool isShown = false;                    // its window
    bool hasBeenShown = false;               // at some time; only then scripts learn of sizes and places
    bool owesSize = false, owesMove = false; // what they are to learn when it is first shown
    platform::Size frameSize;                // that scripts know
    platform::Window focusBefore;            // had the keyboard when another window became active
    bool isLocked = false;                   // nothing is painted
    platform::Rect focusFrame;               // dotted, around a button; in pixels of the page
    platform::Rect drawnFrame;               // the same, as it is on the screen, which may be locked
    platform::Rect missed;                   // what should have been painted meanwhile
    bool isClosing = false;
    bool isHiddenWithProgram = false; // while another program is active
    bool closesByClick = false;       // the next one, wherever it goes

    WindowState state = WindowState::normal;
    Postponed postponed;
    platform::Size room;                 // for the page, with the mat around it
    std::vector<platform::Window> tiles; // the viewers along its edges, from the outside in
    bool placesTiles = false;
    Edge edge = Edge::none; // of its parent, along which it lies
    int extent = 0;         // how many pixels it takes from the parent there

    MouseMachine mouse;

    bool isOpen() const { return static_cast<bool>(frame); }
    bool isChild() const; // its window lies within that of another viewer
    // Between pixels of the client window and page units.
    platform::Point toPage(platform::Point client) const;
    platform::Point toClient(platform::Point page) const;
    bool shows(engine::Value otherBook) const {
        return isOpen() && book && CDBSAMEVALUEP(book, otherBook, engine::Sameness::book);
    }
};

class Viewers {
public:
    explicit Viewers(Runtime &runtime);

    Viewer &main() { return *list_.front(); }
    Viewer &current() { return *current_; }
    // Scripts see the pages of this one from now on. Call it again when the current one shows another page.
    void makeCurrent(Viewer &viewer);
    // What happens in another viewer is over. Outside of scripts the one with the keyboard is the current
    // one.
    void bringBack(Viewer &before);
    // By its frame or client window, or by its object in the book; null for any other.
    Viewer *of(platform::Window window);
    Viewer *of(engine::Value object);

    // All that are open, to be gone through while anything may happen.
    std::vector<Viewer *> open() const;
    Viewer &add();
    void forgetClosed(); // for the idle program: nobody holds one now

    Viewer *active = nullptr; // whose client window had the keyboard last
    // Where the next window without a place of its own goes: on the screen, and in another viewer.
    platform::Point cascade[2];

private:
    Runtime &runtime_;
    std::vector<std::unique_ptr<Viewer>> list_; // the main one is always there
    Viewer *current_;
};

// Makes a viewer current for as long as it lives, and then the one that was.
class CurrentViewer {
public:
    CurrentViewer(Viewers &viewers, Viewer &viewer) : viewers_(viewers), before_(viewers.current()) {
        if (&before_ != &viewer) viewers.makeCurrent(viewer);
    }
    ~CurrentViewer() { viewers_.bringBack(before_); }
    CurrentViewer(const CurrentViewer &) = delete;
    CurrentViewer &operator=(const CurrentViewer &) = delete;

private:
    Viewers &viewers_;
    Viewer &before_;
};

} // namespace app
