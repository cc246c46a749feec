// An object on its way to another one, carried by the mouse through all windows of the program.
//
// Readers begin a drag with the mouse (mouse.h), others begin by a script. Whatever lies below the mouse is
// asked whether it takes what comes (AllowDrop); an object that does is the target, and learns what happens
// over it. What the mouse looks like tells readers the same.
//
// All of that is told to scripts, so anything may have gone afterwards: whoever has gets no more messages,
// and the mouse is free again in any case. While the keyboard is in another window, a dialog for example, the
// drag waits. When the button is no longer held after that, it ends without a target.
#pragma once

#include "engine/clients/references.h"
#include "engine/resources/resource_types.h"
#include "platform/geometry.h"
#include "platform/handles.h"

#include <cstdint>
#include <optional>

namespace app {

class Program;
struct Viewer;

class Dragging {
public:
    explicit Dragging(Program &program) : program_(program) {}
    ~Dragging() { reset(); }

    struct Ways {
        bool isSilent = false;                // every object is a target, and none is told
        std::optional<platform::Rect> limits; // on the screen
    };
    // Nothing happens while another drag is on.
    void begin(Viewer &viewer, const engine::Reference &object, const Ways &ways);

    bool isOn() const { return static_cast<bool>(source_); }
    // A mouse message, with a point of the screen. False: it has nothing to do with a drag.
    bool take(unsigned message, platform::Point screen);
    void stay(); // the mouse rests

    void pause();                      // the program's windows have lost the keyboard
    void goOn();                       // one of them has it
    void forget(const Viewer &viewer); // it shows no page any more

    // What the cursor is meanwhile: none while a picture is carried.
    bool isShown() const { return shown_; }
    platform::Cursor cursor() const { return shown_->cursor; }

private:
    enum class End : uint8_t { none, dropped, cancelled };
    // What the mouse carries: a picture of the book, or a cursor.
    struct Image {
        engine::ResourceReference picture;
        platform::Cursor cursor;
        bool isOfBook = false; // the cursor, which goes with the drag
    };

    template<class Act>
    void whileTelling(Act act);
    bool tell(platform::Window client, uint16_t message, const engine::Reference &receiver,
              const engine::Reference &other = {});

    void moveTo(platform::Point screen);
    void enter(Viewer &viewer, const engine::Reference &object);
    bool leaveTarget();
    void tellStaying();
    void end(End how);
    void reset();

    bool prepare(Image &image, uint16_t property, int usualCursor) const;
    void show(const Image &image);
    void hide();

    Program &program_;
    engine::Reference source_, target_; // no source: no drag
    platform::Window sourceClient_, targetClient_;
    platform::Point mouse_, page_; // on the screen, and on the page there
    Ways ways_;
    bool isHeld_ = false;     // by the mouse button
    bool isTelling_ = false;  // a script runs: what the mouse does has to wait
    End wanted_ = End::none;  // as soon as it has ended
    unsigned generation_ = 0; // changes with each drag

    Image refused_, taken_;
    const Image *shown_ = nullptr; // one of these
    platform::Size carried_;       // its picture, if it is one
};

} // namespace app
