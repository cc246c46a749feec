// Viewers: the windows in which the program shows books. Each is a frame with a client window, in which the
// engine draws the page, and two scroll bars.
//
// One viewer is current: `this page` and `this book` of scripts are its own. Messages to scripts may show
// another page or close a viewer, so whoever sends some asks again afterwards: isOpen, and what the viewer
// shows. The record of a closed viewer stays until the program is idle.
#pragma once

#include "app/shell/mouse.h"
#include "engine/core/references.h"
#include "platform/geometry.h"
#include "platform/handles.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace app {

struct Runtime;

struct Viewer {
    platform::Window frame, client, verticalBar, horizontalBar;
    engine::Client instance;

    // What it shows. Without a book there is no page; a book that has just been opened has none yet.
    engine::Reference object; // the viewer in the book whose settings the window has
    engine::Reference book, page, background;
    engine::Reference focus; // the object that gets the keys

    platform::Size pageSize;        // in pixels
    platform::Point origin;         // the pixel of the page in the corner of the client window
    platform::Point furthest;       // to which it can be scrolled
    uint32_t matColor = 0x00808080; // around the page
    bool centersPage = true;        // in a window that is larger
    bool fitsPage = false;          // the window takes the size of the page
    bool hasBars = true;            // where the page is larger
    bool hasEnteredBook = false;    // scripts know that the book is open here
    bool givesFocusBack = false;    // the keyboard goes back to the viewer that had it before
    bool isShown = false;           // its window
    bool hasBeenShown = false;      // at some time; before, scripts are not told of sizes and places,
    bool owesSize = false, owesMove = false; // but then
    platform::Size frameSize;                // of which scripts know
    platform::Window focusBefore;            // had the keyboard when another window became active
    bool isLocked = false;                   // nothing is painted
    platform::Rect focusFrame;               // dotted, around a button; in pixels of the page
    platform::Rect missed;                   // what should have been painted meanwhile

    MouseMachine mouse;

    bool isOpen() const { return static_cast<bool>(frame); }
    bool isChild() const; // its window lies within that of another viewer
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
    // By its frame or client window, or by its object in the book; null for any other.
    Viewer *of(platform::Window window);
    Viewer *of(engine::Value object);

    // All that are open, to be gone through while anything may happen.
    std::vector<Viewer *> open() const;
    Viewer &add();
    void forgetClosed(); // for the idle program: nobody holds one now

    Viewer *active = nullptr; // whose client window had the keyboard last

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
    ~CurrentViewer() {
        if (&viewers_.current() != &before_)
            viewers_.makeCurrent(before_.isOpen() ? before_ : viewers_.main());
    }
    CurrentViewer(const CurrentViewer &) = delete;
    CurrentViewer &operator=(const CurrentViewer &) = delete;

private:
    Viewers &viewers_;
    Viewer &before_;
};

} // namespace app
