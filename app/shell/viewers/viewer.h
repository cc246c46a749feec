// Viewers: the windows in which the program shows books. Each is a frame with a client window, in which the
// engine draws the page, and two scroll bars.
//
// One viewer is current: `this page` and `this book` of scripts are its own. Messages to scripts may show
// another page or close a viewer, so whoever sends some asks again afterwards: isOpen, and what the viewer
// shows. The record of a closed viewer stays until the program is idle.
#pragma once

#include "app/shell/input/mouse.h"
#include "app/shell/menus/viewer_menus.h"
#include "app/shell/viewers/drawn_frames.h"
#include "app/shell/viewers/frame_window.h"
#include "app/shell/viewers/layout.h"
#include "app/shell/viewers/painting.h"
#include "app/shell/viewers/placement.h"
#include "app/shell/viewers/status_bar.h"
#include "app/shell/viewers/tiling.h"
#include "engine/clients/references.h"
#include "engine/editing/selection.h"
#include "platform/geometry.h"
#include "platform/handles.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace app {

struct Runtime;

struct Viewer {
    platform::Window frame, client;
    engine::Client instance;

    // What it shows. Without a book there is no page; a book that has just been opened has none yet.
    engine::Reference object; // the viewer in the book whose settings the window has
    engine::Reference book, page, background;
    bool showsBackground = false;     // alone, without the page
    engine::Reference focus;          // the object that gets the keys
    engine::SelectionState selection; // of objects, and what can be undone

    // Each belongs to the file in whose header it stands.
    FrameKind frameKind = FrameKind::system;
    PageLayout layout;
    ScreenState screen;
    Placement placement;
    Tiling tiling;
    WindowNews told;
    MouseMachine mouse;
    ViewerMenu menu;
    StatusBar statusBar;

    platform::Icon icon; // from the book; none: the program's

    bool isClosing = false;
    bool isEnteringBook = false;      // scripts are being told that the book opens here
    bool hasEnteredBook = false;      // they have been told
    bool isHiddenWithProgram = false; // while another program is active
    bool closesByClick = false;       // the next one, wherever it goes
    bool givesFocusBack = false;      // the keyboard goes back to the viewer that had it before
    platform::Window focusBefore;     // had the keyboard when another window became active

    // Objects and pages that are being told that they are left, and by which message.
    struct LeftObject {
        uint16_t message;
        engine::Reference object;
    };
    std::vector<LeftObject> leftObjects;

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

    Viewer *showing(engine::Value book) const; // one of those that do; null: none

    // All that are open, to be gone through while anything may happen.
    std::vector<Viewer *> open() const;
    Viewer &add();
    void forgetClosed(); // for the idle program: nobody holds one now

    Viewer *active = nullptr; // whose client window had the keyboard last
    bool hadKeyboard = false; // any, also one that has closed since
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
