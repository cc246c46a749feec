// From mouse and keys to the messages of scripts.
//
// Each viewer has a machine that knows which object is under the mouse and which one has been pressed. A
// press ends with its release wherever that happens: the object that was pressed gets it, and a click follows
// when the mouse is still over it.
//
// A handler may show a dialog, and so let further input come while a press is being told. Of that, only what
// completes the press is kept, and told when the handler has ended.
#pragma once

#include "engine/core/references.h"
#include "platform/geometry.h"

#include <cstdint>
#include <vector>

namespace app {

class Program;
struct Viewer;

class MouseMachine {
public:
    // A mouse message of the client window, at a point of it.
    void take(Program &program, Viewer &viewer, unsigned message, platform::Point point);
    // The mouse is held outside of a text that it selects.
    void scrollText(Program &program, Viewer &viewer);
    // Nothing has happened for a while.
    void idle(Program &program, Viewer &viewer);
    // It would select text there, or place the caret.
    bool isOverText() const;
    // Forgets the press and what was under the mouse: another page is shown.
    void reset();

private:
    struct Input {
        unsigned message;
        platform::Point point;
    };

    void obey(Program &program, Viewer &viewer, Input input);
    bool moveTo(Program &program, Viewer &viewer, platform::Point page);
    void press(Program &program, Viewer &viewer, Input input, platform::Point page);
    void drag(Program &program, Viewer &viewer, platform::Point page);
    void selectText(Program &program, Viewer &viewer, uint16_t command, platform::Point page);
    void showPressed(Viewer &viewer, bool on);
    void release(Program &program, Viewer &viewer, platform::Point page);
    bool keepForLater(Input input);

    engine::Reference under_, pressed_; // an object; the page where there is none
    unsigned awaited_ = 0;              // the message that ends the press; 0: nothing is pressed
    // Text that the press selects; a list tells scripts of the press as well.
    enum class Selecting : uint8_t { nothing, text, list } selecting_ = Selecting::nothing;
    uint16_t scrolling_ = 0; // where the text goes while the mouse is outside of it
    bool looksPressed_ = false;
    unsigned told_ = 0; // the press that a handler is being told of
    std::vector<Input> later_;
    uint32_t pressedAt_ = 0; // ticks
    bool isDoubleClick_ = false, hasBeenIdle_ = false;
    uint16_t generation_ = 0; // changes with each reset
};

// What lies at a point of the page; empty for the page itself.
engine::Reference objectAt(const Viewer &viewer, platform::Point page);

// A message with a point of the page and the states of Shift and Ctrl. False: it has ended what runs.
bool sendMouseMessage(Program &program, Viewer &viewer, uint16_t message, engine::Value receiver,
                      platform::Point page);
// KeyDown, KeyUp or KeyChar, to the object with the focus or to the page.
void sendKeyMessage(Program &program, Viewer &viewer, unsigned windowMessage, uint16_t key);

} // namespace app
