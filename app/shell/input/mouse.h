// From mouse and keys to the messages of scripts.
//
// Each viewer has a machine that knows which object is under the mouse and which one has been pressed. A
// press ends with its release wherever that happens: the object that was pressed gets it, and a click follows
// when the mouse is still over it.
//
// A handler may show a dialog, and so let further input come while a press is being told. Of that, only what
// completes the press is kept, and told when the handler has ended. When the window has lost the keyboard to
// the dialog, the press is over.
#pragma once

#include "engine/clients/references.h"
#include "engine/display/hit_testing.h"
#include "platform/geometry.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace app {

class Program;
struct Viewer;

// Makes a button look as if it were pressed while it lives, if the button wants that.
class PressedLook {
public:
    PressedLook(const Viewer &viewer, const engine::Reference &button);
    ~PressedLook();
    PressedLook(const PressedLook &) = delete;
    PressedLook &operator=(const PressedLook &) = delete;

private:
    const Viewer &viewer_;
    engine::Reference button_; // empty: it doesn't
    bool isInverted_ = false;
};

// The wheel has been turned by so many lines: that clicks on the arrows of the text there. False: there is no
// text with something more to show.
bool scrollTextAt(Program &program, Viewer &viewer, platform::Point page, int lines);

class MouseMachine {
public:
    // A mouse message of the client window, at a point of it. WM_NCMOUSEMOVE: the mouse has left it.
    void take(Program &program, Viewer &viewer, unsigned message, platform::Point point);
    // The button is held in a text, so that this goes on scrolling.
    void scrollText(Program &program, Viewer &viewer);
    // Something has begun that needs the mouse: the press ends without a click.
    void endPress(Program &program, Viewer &viewer);
    // It would select text there, or place the caret.
    bool isOverText() const;
    bool isOverHotword() const;
    // The window has lost the keyboard: whatever is pressed is let go, and no script is told.
    void cancel(Viewer &viewer);
    // The book is about to close: what was under the mouse is forgotten as well.
    void reset(Viewer &viewer);
    // The viewer goes on with a copy of its book. A press does, too, unless it selects text.
    void leaveForCopy(Viewer &viewer);

private:
    struct Input {
        unsigned message;
        platform::Point point;
    };

    bool keepForLater(Input input);
    bool hasMissedRelease(unsigned message) const;
    void obey(Program &program, Viewer &viewer, Input input);

    bool moveTo(Program &program, Viewer &viewer, platform::Point page);
    bool leave(Program &program, Viewer &viewer, platform::Point page);
    bool isOverPressed(const Viewer &viewer, platform::Point page) const;

    void press(Program &program, Viewer &viewer, Input input, platform::Point page);
    bool pressText(Program &program, Viewer &viewer, bool isDouble, platform::Point page);
    void drag(Program &program, Viewer &viewer, platform::Point page);
    bool dragsObject(Program &program, Viewer &viewer);
    void release(Program &program, Viewer &viewer, platform::Point page);
    void releaseText(Program &program, Viewer &viewer, platform::Point page);
    void letGoOfText(const Viewer &viewer);
    bool isShortPress() const;

    // Tells the text that was pressed what the mouse does. False: it has no longer the focus.
    bool useText(Program &program, Viewer &viewer, const engine::Reference &text, uint16_t command,
                 platform::MessageValue argument);

    // What lies under the mouse: the object, empty for the page itself, and where the engine has found it.
    engine::Reference under_, layer_;
    engine::ObjectHit hit_;

    // What is pressed.
    engine::Reference pressed_; // the page where there is none
    unsigned awaited_ = 0;      // the message that ends the press; 0: nothing is pressed
    uint32_t pressedAt_ = 0;    // ticks
    bool isHeld_ = false;       // by the user; scripts can make a press by window messages, too
    bool isDoubleClick_ = false;
    bool hasAskedToDrag_ = false;
    std::optional<PressedLook> look_;
    // What the press does to a text; a list tells scripts of the press as well.
    enum class Text : uint8_t { none, selects, choosesLine, scrolls } text_ = Text::none;
    bool hadFocus_ = false;      // the text, before
    uint16_t direction_ = 0;     // in which it scrolls while the mouse is outside of it
    platform::Point lastInText_; // page units

    unsigned told_ = 0;     // the press that is being told to scripts
    unsigned unpaired_ = 0; // the release of a press that came to nothing
    std::vector<Input> later_;
    uint16_t generation_ = 0; // changes whenever a press is forgotten
};

// As scripts get it.
engine::Value pointValue(engine::CallRecord &call, platform::Point page);

// In page units, also outside of the window.
platform::Point mouseOnPage(const Viewer &viewer);

// What lies at a point of the page; empty for the page itself.
engine::Reference objectAt(const Viewer &viewer, platform::Point page);

// A message with a point of the page and the states of Shift and Ctrl. False: it has ended what runs.
bool sendMouseMessage(Program &program, Viewer &viewer, uint16_t message, engine::Value receiver,
                      platform::Point page);
// KeyDown, KeyUp or KeyChar, to the object with the focus or to the page.
void sendKeyMessage(Program &program, Viewer &viewer, unsigned windowMessage, uint16_t key);

} // namespace app
