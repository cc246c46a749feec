// How pages get into their windows: the engine paints them, and the viewer says where.
#pragma once

#include "platform/geometry.h"
#include "support/effects/info.h"

#include <optional>

namespace engine {
struct PaintRequest;
}

namespace app {

class Program;
struct Viewer;

struct ScreenState {
    bool isLocked = false;                         // nothing is painted
    platform::Rect missed;                         // what should have been painted meanwhile
    platform::Rect caret;                          // in page units; empty: there is none
    platform::Rect focusFrame;                     // dotted, around a button; in pixels of the page
    platform::Rect drawnFrame;                     // the same, as it is on the screen, which may be locked
    std::optional<support::EffectInfo> transition; // by which the screen changes when it is unlocked
    std::optional<platform::ColorRef> colour;      // instead of the page: a transition has ended in it
    bool hasPainted = false;                       // something, since a transition began
};

// The engine wants to paint what has changed. While the screen is locked it is put off.
void paintPage(Viewer &viewer, engine::PaintRequest &request);

void paintClientWindow(Viewer &viewer); // WM_PAINT of the client window
void paintMat(const Viewer &viewer);    // and of the frame

// Where the next character will stand, in page units. Empty: there is no caret.
void showCaret(Viewer &viewer, const platform::Rect &box);
void moveCaret(const Viewer &viewer); // the page has been scrolled
void showCaretAgain(Viewer &viewer);  // or magnified

// The dotted rectangle around the button that has the focus, in pixels of the page; empty: none.
void showFocusFrame(Viewer &viewer, const platform::Rect &frame);

// Nothing is painted, and the window stays as it is, until the screen is no longer locked.
void lockScreen(Program &program, Viewer &viewer, bool on);
// By the wish of a script: the current viewer's until scripts have ended, which unlocks all of them.
void lockAllScreens(Program &program, bool on);

} // namespace app
