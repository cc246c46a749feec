// The host side of the machine: who shows the screen and brings input. There are two back ends, a window on
// the user's desktop (a module, loaded only when a window is wanted) and the headless one, which replays
// scenarios.
//
// The thread that called Machine::run serves the host. It gets the baton when all tasks wait, and when 16 ms
// have passed at a drawing or message call.
#pragma once

#include "platform/boxes.h"
#include "platform/handles.h"
#include "platform/surface.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

namespace platform {

struct InputEvent {
    enum Kind { move, press, release, keyDown, keyUp, character, closeRequest, screenSize } kind;
    Point point;      // mouse: screen pixels; screenSize: the new size
    int button = 0;   // press, release: 0 left, 1 right, 2 middle
    uint16_t key = 0; // a VK_ code
    uint8_t scanCode = 0;
    bool extended = false;
    unsigned char character_ = 0; // Windows-1252
};

// Takes an event into the machine's input, in order of arrival (input.cpp). Called with the baton held.
void takeInput(const InputEvent &event);

// What has changed on the screen since the last call.
Boxes takeScreenChanges();

class Host {
public:
    virtual ~Host() = default;
    // Shows the changed part of the screen.
    virtual void show(const Surface &screen, const Boxes &changed) = 0;
    // All tasks wait: hand waiting input to takeInput, or wait for some until the given tick (empty: for
    // ever). False: the host is finished and wants all tasks to end.
    virtual bool serve(std::optional<uint64_t> until) = 0;
    // Wakes serve() from another thread.
    virtual void interrupt() = 0;

    virtual void setCursor(Cursor cursor) = 0; // 0: none
    virtual void movePointer(Point point) = 0;
    virtual void setTitle(const std::string &title) = 0; // Windows-1252
    virtual void beep() = 0;
};

// Who serves the running machine; null when nobody does.
Host *machineHost();
// No user sees the windows: the machine is headless, or runs a console program. Boxes answer themselves then.
bool isUnseen();

} // namespace platform
