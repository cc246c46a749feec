/*
 * Turns the mouse input of a viewer into messages for scripts and into commands for the text with
 * the focus. Input enters through take(), and obey() sends it on to moving, pressing, dragging or
 * releasing, depending on whether awaited_ names a release that is still to come. Handlers run in
 * the middle of these steps and can end the press, so cancel() raises generation_, and a step that
 * has told something compares it with its own copy before going on. While a press is being told,
 * told_ is set and further input waits in later_ or is dropped.
 */
#include "app/shell/input/mouse.h"

#include "app/runtime/engine_calls.h"
#include "app/shell/input/focus.h"
#include "app/shell/messages.h"
#include "app/shell/viewers/windows.h"
#include "data/default-handlers.h"
#include "engine/display/pressed.h"
#include "engine/engine_start.h"
#include "engine/values/points.h"
#include "platform/clock.h"
#include "platform/input.h"
#include "platform/windows.h"

namespace app {

using engine::isHotword;
using engine::ObjectHit;
using engine::Reference;
using engine::Value;
using platform::Point;
namespace focusCommand = engine::focusCommand;

namespace {

// What each press becomes, and what ends it.
struct Press {
    // The single press and the double click of one button have the same release, so that number
    // also stands for the button in comparisons.
    unsigned windowMessage, release;
    uint16_t message, releaseMessage;
    bool isDouble;
};
constexpr Press presses[] = {
    {platform::WM_LBUTTONDOWN, platform::WM_LBUTTONUP, message::ButtonDown, message::ButtonUp, false},
    {platform::WM_LBUTTONDBLCLK, platform::WM_LBUTTONUP, message::ButtonDoubleClick, message::ButtonUp, true},
    {platform::WM_RBUTTONDOWN, platform::WM_RBUTTONUP, message::RightButtonDown, message::RightButtonUp,
     false},
    {platform::WM_RBUTTONDBLCLK, platform::WM_RBUTTONUP, message::RightButtonDoubleClick,
     message::RightButtonUp, true},
};
// Null for everything that is not a press, moves and releases included; obey() and keepForLater()
// tell presses from other input by this.
const Press *pressOf(unsigned windowMessage) {
    const auto *const press = std::ranges::find(presses, windowMessage, &Press::windowMessage);
    return press == std::end(presses) ? nullptr : press;
}

bool isDown(int key) {
    // GetKeyState sets the high bit of a signed 16-bit number for a key that is down, so down
    // means negative.
    return platform::GetKeyState(key) < 0;
}

// The button that this lets go.
bool isHeld(unsigned release) {
    return isDown(release == platform::WM_LBUTTONUP ? platform::VK_LBUTTON : platform::VK_RBUTTON);
}

// ---- What lies there ----

ObjectHit hitAt(const Viewer &viewer, Point page) {
    engine::CallRecord own;
    ObjectHit hit;
    const bool isHit = CDBSENDVALUE(own, viewer.showsBackground ? viewer.background : viewer.page,
                                    engine::objectMessage::hitTest, platform::pack(page), &hit);
    if (!isHit) return {};
    // While readers can write in a text, its hotwords are words like all others.
    const bool belongsToBackground = hit.onBackground && hit.object.classId == engine::objectClass::Hotword;
    const bool isWrittenIn =
        isHotword(hit.object.classId) && !hit.isActivated && !hit.isList && !belongsToBackground;
    // The text that holds the word becomes the object hit and the holder is emptied. A press there
    // then goes to pressText() and sets the caret.
    if (isWrittenIn) hit.object = std::exchange(hit.holder, {});
    // The words of a record field are on the pages.
    if (viewer.showsBackground && hit.object.classId == engine::objectClass::RecordField) {
        // Marked as activated and as neither list nor bar, it fails isUsedByMouse(), so a press on
        // it is told like one on any other object.
        hit.isActivated = true;
        hit.isList = hit.isOnScrollBar = false;
    }
    return hit;
}
// A record field is another one on each page.
const Reference &layerOf(const Viewer &viewer, const ObjectHit &hit) {
    // Must agree with the layer on which the object really lives, because referenceTo() builds the
    // reference from this layer and the id. moveTo() and isOverPressed() also compare it, so that
    // a turned page does not pass for the old one.
    const bool isOfPage = !hit.onBackground || hit.object.classId == engine::objectClass::RecordField ||
                          hit.object.classId == engine::objectClass::RHOTWORD;
    return isOfPage ? viewer.page : viewer.background;
}
Reference referenceTo(const Viewer &viewer, const ObjectHit &hit) {
    if (!hit.object.classId) return {};
    engine::CallRecord own;
    return Reference(CDBCREATEGRAPHICREF(own, layerOf(viewer, hit), hit.object.classId, hit.object.id));
}

bool isButton(const ObjectHit &hit) {
    return hit.object.classId == engine::objectClass::Button;
}
// The mouse works on its text, list or scroll bar. Otherwise a text is like any other object: when scripts
// want it so, and when the text belongs to the background, since readers change only pages.
bool isUsedByMouse(const ObjectHit &hit) {
    if (!isTextClass(hit.object.classId)) return false;
    const bool belongsToBackground = hit.onBackground && hit.object.classId == engine::objectClass::Field;
    // A plain Field on the page gives true, and the same Field on the background false; with a
    // scroll bar under the mouse or as a list, both give true.
    return hit.isOnScrollBar || hit.isList || !(hit.isActivated || belongsToBackground);
}

// Buttons and texts that are disabled know nothing of mouse buttons, except for the one with the focus.
bool isDeaf(const Viewer &viewer, uint16_t number, Value receiver) {
    constexpr uint16_t ofButtons[] = {message::ButtonDown,      message::ButtonDoubleClick,
                                      message::ButtonUp,        message::ButtonStillDown,
                                      message::RightButtonDown, message::RightButtonDoubleClick,
                                      message::RightButtonUp,   message::ButtonClick};
    // Messages outside this table, such as MouseEnter and MouseLeave, reach disabled objects too.
    if (!receiver.isEngineReference() || std::ranges::find(ofButtons, number) == std::end(ofButtons))
        return false;
    const uint16_t classId = receiver.referenceClass();
    if (classId != engine::objectClass::Button && !isTextClass(classId)) return false;
    engine::CallRecord own;
    return !CDBGETVALUE(own, receiver, engine::property::enabled) && !isSame(viewer.focus, receiver);
}

} // namespace

Point mouseOnPage(const Viewer &viewer) {
    // Asks where the cursor is now, not where it was when some message was sent; from the screen
    // by way of the window to the page.
    return viewer.toPage(ScreenToClient(viewer.client, platform::GetCursorPos()));
}

Reference objectAt(const Viewer &viewer, Point page) {
    return referenceTo(viewer, hitAt(viewer, page));
}

// ---- Messages ----

Value pointValue(engine::CallRecord &call, Point page) {
    return VALUENEWPOINT(call, {static_cast<int16_t>(page.x), static_cast<int16_t>(page.y)});
}

namespace {

// An object of an extension can deal with the mouse itself. Its scripts then learn of clicks alone.
bool isTakenByObject(const Viewer &viewer, uint16_t number, Value receiver, Point page) {
    if (!receiver.isEngineReference() || !engine::isFromLibrary(receiver.referenceClass())) return false;
    // Goes back from the script message to the window message that an extension understands.
    // MouseLeave, for one, has no counterpart, gives WM_NULL and is left to the scripts.
    const auto windowMessage = [&]() -> unsigned {
        const auto *const press = std::ranges::find(presses, number, &Press::message);
        if (press != std::end(presses)) return press->windowMessage;
        // Two rows carry the same release message, but both name the same window message, so the
        // first one found will do.
        const auto *const release = std::ranges::find(presses, number, &Press::releaseMessage);
        if (release != std::end(presses)) return release->release;
        return number == message::ButtonStillDown || number == message::MouseEnter ? platform::WM_MOUSEMOVE
                                                                                   : platform::WM_NULL;
    }();
    if (windowMessage == platform::WM_NULL) return false;
    // Rebuilds the key flags that Windows itself sends along with mouse messages.
    const unsigned keys = (isDown(platform::VK_LBUTTON) ? platform::MK_LBUTTON : 0) |
                          (isDown(platform::VK_RBUTTON) ? platform::MK_RBUTTON : 0) |
                          (isDown(platform::VK_SHIFT) ? platform::MK_SHIFT : 0) |
                          (isDown(platform::VK_CONTROL) ? platform::MK_CONTROL : 0);
    const platform::Message message{viewer.client, windowMessage, static_cast<int>(keys),
                                    platform::pack(page)};
    engine::CallRecord own;
    // Any answer but zero means that the object has dealt with it, and sendMouseMessage() then
    // tells no script.
    return CDBSENDVALUEEX(own, viewer.instance, receiver, engine::objectMessage::windowMessage, &message) !=
           0;
}

} // namespace

bool sendMouseMessage(Program &program, Viewer &viewer, uint16_t number, Value receiver, Point page) {
    // A message that is swallowed here counts as told: true lets the caller go on with the press.
    // Only tell() can make the result false.
    if (isDeaf(viewer, number, receiver) || isTakenByObject(viewer, number, receiver, page)) return true;
    const Value arguments[] = {
        pointValue(program.runtime.call, page), Value::boolean(isDown(platform::VK_SHIFT)),
        Value::boolean(isDown(platform::VK_CONTROL)), Value::boolean(isDown(platform::VK_RBUTTON))};
    // The state of the right button is passed with ButtonStillDown alone; the other messages get
    // the point, Shift and Control.
    const size_t count = number == message::ButtonStillDown ? 4 : 3;
    return tell(program, viewer, number, receiver.isEngineReference() ? receiver : viewer.page,
                std::span(arguments).first(count));
}

void sendKeyMessage(Program &program, Viewer &viewer, unsigned windowMessage, uint16_t key) {
    // Whatever is neither WM_KEYDOWN nor WM_KEYUP is told as KeyChar.
    const uint16_t number = windowMessage == platform::WM_KEYDOWN ? message::KeyDown
                            : windowMessage == platform::WM_KEYUP ? message::KeyUp
                                                                  : message::KeyChar;
    const Value arguments[] = {Value::integer(key), Value::boolean(isDown(platform::VK_SHIFT)),
                               Value::boolean(isDown(platform::VK_CONTROL))};
    tell(program, viewer, number, keyReceiver(viewer), arguments);
}

// ---- Buttons ----

PressedLook::PressedLook(const Viewer &viewer, const Reference &button) : viewer_(viewer) {
    engine::CallRecord own;
    const uint16_t classId = button ? Value(button).referenceClass() : uint16_t{0};
    // When the constructor returns here, button_ stays empty, and the destructor then leaves the
    // object as it is.
    if ((classId != engine::objectClass::Button && !isHotword(classId)) ||
        !CDBGETVALUE(own, button, engine::property::highlight) ||
        CDBGETVALUE(own, button, engine::property::pressed)) // by the mouse, when a key comes
        return;
    button_ = button;
    isInverted_ = CDBGETVALUE(own, button, engine::property::invert) != 0;
    // Pressed means the opposite of the usual look: a button with invert set gets pressed = false
    // here and true again in the destructor. The address of this look goes along and is used again
    // by letGoBy(), so the look must stay where it was built.
    CDBSETVALUEEX(own, viewer.instance, button, engine::property::pressed, !isInverted_, this);
}

PressedLook::~PressedLook() {
    if (!button_) return;
    engine::CallRecord own;
    CDBSETVALUEEX(own, viewer_.instance, button_, engine::property::pressed, isInverted_);
    engine::letGoBy(this);
}

// ---- The wheel ----

bool scrollTextAt(Program &program, Viewer &viewer, Point page, int lines) {
    ObjectHit hit = hitAt(viewer, page);
    // On a hotword the wheel scrolls the text around it.
    if (isHotword(hit.object.classId)) hit.object = std::exchange(hit.holder, {});
    if (!isTextClass(hit.object.classId) || !hit.isEnabled) return false;
    const Reference text = referenceTo(viewer, hit);
    engine::CallRecord own;
    const auto get = [&](uint16_t number, platform::MessageValue a = {}) {
        return CDBGETVALUE(own, text, number, a);
    };
    const auto isMore = [&] {
        // Upwards there is more as long as scroll is not 0; downwards as long as text overflows.
        return get(lines < 0 ? engine::property::scroll : engine::property::textoverflow) != 0;
    };
    if (!get(engine::property::scroll) && !get(engine::property::textoverflow)) return false;
    // Where the arrow is, if there is a bar.
    engine::Rect bounds;
    get(engine::property::bounds, &bounds);
    // With lines = -3 the point lies just inside the top right corner, and the arrow there is
    // pressed up to three times, fewer if the first line comes into view before that. A positive
    // number uses the bottom right corner.
    const int inside = engine::pixelsAcross(4);
    const auto arrow =
        platform::pack(bounds.right - inside, lines < 0 ? bounds.top + inside : bounds.bottom - inside);
    const bool isButton = hit.object.classId == engine::objectClass::ComboBox;
    // No part of the text under that point means that there is no bar to press. A combo box is
    // left out because what it has there is a button.
    if (isButton || !get(engine::property::partHit, arrow)) return false;
    const int64_t before = get(engine::property::scroll);
    // The presses go straight to the text, past press() and release(), so scripts get no
    // ButtonDown or ButtonUp for them.
    for (int left = std::abs(lines); left > 0 && isMore(); --left)
        for (const uint16_t message : {engine::objectMessage::buttonDown, engine::objectMessage::buttonUp})
            CDBSENDVALUEEX(own, viewer.instance, text, message, arrow);
    const int64_t line = get(engine::property::scroll);
    const Value arguments[] = {Value::integer(static_cast<int>(line))};
    // One message for the whole turn of the wheel, and none if the same line is still at the top.
    if (line != before) tell(program, viewer, message::TextScrolled, text, arguments);
    return true;
}

// ---- The machine ----

bool MouseMachine::isOverText() const {
    return isUsedByMouse(hit_) && !hit_.isOnScrollBar && hit_.isEnabled;
}

bool MouseMachine::isOverHotword() const {
    return isHotword(hit_.object.classId);
}

void MouseMachine::cancel(Viewer &viewer) {
    // Steps that are waiting for a handler to return see by this number that their press is gone.
    ++generation_;
    told_ = awaited_ = unpaired_ = 0;
    later_.clear();
    look_.reset();
    pressed_ = {};
    engine::CallRecord own;
    const bool isText = text_ != Text::none && text_ != Text::choosesLine; // a list would have a click sent
    // Ends the selecting where the mouse last was in the text. pressed_ is empty by now, but
    // under_ still names the text, because moves do not change it while a release is awaited.
    if (isText && isSame(viewer.focus, under_))
        CDBSENDFOCUS(own, viewer.instance, focusCommand::buttonUp, platform::pack(lastInText_), 0);
    if (text_ != Text::none) letGoOfText(viewer);
    // Another window may have taken the capture meanwhile; that one keeps it.
    if (platform::GetCapture() == viewer.client) platform::ReleaseCapture();
}

void MouseMachine::letGoOfText(const Viewer &viewer) {
    KillTimer(viewer.client, textTimer);
    // Who only scrolls a text doesn't want to write in it.
    engine::CallRecord own;
    if (std::exchange(text_, Text::none) == Text::scrolls && !hadFocus_ && isSame(viewer.focus, under_))
        CDBSETFOCUS(own, viewer.instance, engine::focusKind::none);
}

// Also forgets what is under the mouse, without telling MouseLeave. The next move therefore starts
// from nothing and tells only MouseEnter.
void MouseMachine::reset(Viewer &viewer) {
    cancel(viewer);
    under_ = layer_ = {};
    hit_ = {};
}

void MouseMachine::leaveForCopy(Viewer &viewer) {
    // A press on a text is given up altogether; any other loses only its pressed look and goes on.
    text_ == Text::none ? look_.reset() : cancel(viewer);
}

void MouseMachine::take(Program &program, Viewer &viewer, unsigned message, Point point) {
    // keepForLater() answers true for input it has dropped as well, so nothing more is done with
    // it here.
    if (!viewer.page || keepForLater({message, point})) return;
    obey(program, viewer, {message, point});
    while (!later_.empty() && viewer.isOpen()) {
        // Copied and taken out first, since obey() runs handlers that can add to the list or,
        // through cancel(), empty it. A handler can also close the viewer, which ends the loop.
        const Input next = later_.front();
        later_.erase(later_.begin());
        obey(program, viewer, next);
    }
}

// While a press is being told, only its release and the second press of a double click count.
bool MouseMachine::keepForLater(Input input) {
    if (!told_) return false;
    constexpr size_t most = 4;
    // told_ is set only to messages that pressOf() knows, so press is never null here; again is
    // null for anything but a press.
    const Press *const press = pressOf(told_), *const again = pressOf(input.message);
    const bool completes = input.message == press->release ||
                           (again && again->isDouble && !press->isDouble && again->release == press->release);
    // A press that was kept must get its release even when the list is full. While WM_LBUTTONDOWN
    // is told, up, double, up, double make four; the next up is kept as the fifth because the last
    // entry is a press. A second up after it is dropped.
    const bool isWaitedFor =
        input.message == press->release && (later_.empty() || pressOf(later_.back().message));
    if (completes && (later_.size() < most || isWaitedFor)) later_.push_back(input);
    return true;
}

// A menu that has opened meanwhile, for one, takes all that the mouse does.
bool MouseMachine::hasMissedRelease(unsigned message) const {
    const Press *const again = pressOf(message);
    // The release went elsewhere if the button is up although it was down when the press began, or
    // if the same button goes down again. When it was already up at the beginning, isHeld_ is
    // false and its being up proves nothing.
    return isHeld_ && message != awaited_ && (!isHeld(awaited_) || (again && again->release == awaited_));
}

void MouseMachine::obey(Program &program, Viewer &viewer, Input input) {
    if (awaited_ && hasMissedRelease(input.message)) cancel(viewer);
    // WM_NCMOUSEMOVE carries a point on the screen, the other mouse messages one in the window.
    if (input.message == platform::WM_NCMOUSEMOVE) input.point = ScreenToClient(viewer.client, input.point);
    const Point page = viewer.toPage(input.point);
    if (pressOf(input.message)) {
        // Handlers can let further input in while press() runs; take() sees told_ then and keeps
        // that input back.
        told_ = input.message;
        press(program, viewer, input, page);
        told_ = 0;
    } else if (input.message == platform::WM_MOUSEMOVE) {
        if (awaited_)
            drag(program, viewer, page);
        else
            moveTo(program, viewer, page);
    } else if (input.message == platform::WM_NCMOUSEMOVE) {
        if (!awaited_) leave(program, viewer, page);
    } else if (input.message == awaited_) {
        release(program, viewer, page);
    } else if (input.message == std::exchange(unpaired_, 0)) {
        // This release belongs to a press that stopped early, on a disabled object for instance.
        // Scripts still learn that the button is up, but no click follows.
        const bool isLeft = input.message == platform::WM_LBUTTONUP;
        sendMouseMessage(program, viewer, isLeft ? message::ButtonUp : message::RightButtonUp, under_, page);
    }
}

// ---- Moving ----

// Tells objects that the mouse has left and entered them. False: a handler has changed what there is.
bool MouseMachine::moveTo(Program &program, Viewer &viewer, Point page) {
    showMousePosition(viewer, page);
    const ObjectHit before = std::exchange(hit_, hitAt(viewer, page));
    const Reference &layer = layerOf(viewer, hit_);
    // Comparing the raw words saves a call to the engine on each move; the reference is made only
    // when the object or the layer differs.
    const bool isSameLayer = Value(layer).word == Value(layer_).word;
    // Most moves end here, and nobody has been asked about the object.
    if (hit_.object == before.object && hit_.onBackground == before.onBackground && isSameLayer) return true;
    layer_ = layer;
    Reference now = referenceTo(viewer, hit_);
    if (isSame(now, under_)) return true;

    const uint16_t generation = generation_;
    // What is under the mouse changes before anything is told, so a handler that causes another
    // move starts from the new state and MouseLeave is not told twice.
    const Reference left = std::exchange(under_, now);
    if (left && !sendMouseMessage(program, viewer, message::MouseLeave, left, page)) return false;
    // After MouseLeave the new object may be gone or the page turned, so MouseEnter is told only
    // if nothing was cancelled.
    if (generation_ != generation) return false;
    if (now && !sendMouseMessage(program, viewer, message::MouseEnter, now, page)) return false;
    return generation_ == generation;
}

bool MouseMachine::leave(Program &program, Viewer &viewer, Point page) {
    // Emptied before the message, so that coming back to the same object counts as entering it.
    hit_ = {};
    layer_ = {};
    const Reference left = std::exchange(under_, {});
    return !left || sendMouseMessage(program, viewer, message::MouseLeave, left, page);
}

// While something is pressed, what was under the mouse then stays remembered.
bool MouseMachine::isOverPressed(const Viewer &viewer, Point page) const {
    // hit_ still describes the moment of the press. The layer has to agree as well, since an
    // object on another page can have the same id.
    const ObjectHit now = hitAt(viewer, page);
    return now.isEnabled && now.object == hit_.object &&
           Value(layerOf(viewer, now)).word == Value(layer_).word;
}

// ---- Pressing ----

void MouseMachine::press(Program &program, Viewer &viewer, Input input, Point page) {
    // The move comes first, so MouseEnter precedes ButtonDown and hit_ and under_ fit this very
    // point. A second button is ignored while the first one is awaited.
    if (awaited_ || !moveTo(program, viewer, page)) return;
    const Press &press = *pressOf(input.message);
    const bool isLeft = press.release == platform::WM_LBUTTONUP;
    // Noted before anything can stop the press; each return from here to the change of awaited_
    // leaves the release to the last branch of obey().
    unpaired_ = press.release;
    text_ = Text::none;
    if (isLeft && !hit_.isEnabled) return;

    const uint16_t generation = generation_;
    const auto takesFocus = [&] {
        // The right button never moves the focus. A left press on the bare page takes the focus
        // away, one on a button gives it to the button unless that is out of the tab order, and
        // other objects leave it where it is.
        if (!isLeft) return true;
        if (isUsedByMouse(hit_)) return pressText(program, viewer, press.isDouble, page);
        if (!under_) return moveFocus(program, viewer, engine::focusKind::none);
        return !isButton(hit_) || hit_.isOutOfTab || giveFocus(program, viewer, under_);
    };
    if (!takesFocus() || generation_ != generation) return;

    pressed_ = under_;
    // From here the release belongs to this press, and moves become drags.
    awaited_ = std::exchange(unpaired_, 0);
    isHeld_ = isHeld(awaited_);
    isDoubleClick_ = press.isDouble;
    hasAskedToDrag_ = false;
    // Counted from after the handlers of the focus, so their time does not make a short press
    // long.
    pressedAt_ = platform::GetTickCount();
    // With the capture, moves and the release arrive even when the mouse is outside the window.
    SetCapture(viewer.client);
    if (text_ != Text::none) {
        constexpr unsigned scrollMilliseconds = 50;
        SetTimer(viewer.client, textTimer, scrollMilliseconds);
        // Texts that select or scroll get their input through useText(), and scripts are not told
        // of the button; a list goes on to ButtonDown.
        if (text_ != Text::choosesLine) return;
    }
    if (isLeft && !isDoubleClick_) look_.emplace(viewer, pressed_);
    if (sendMouseMessage(program, viewer, press.message, pressed_, page) || generation_ != generation) return;
    // Whatever runs has been ended: so is the press.
    cancel(viewer);
    // cancel() has cleared this, so it is set again afterwards: the button is still down, and its
    // release will come.
    unpaired_ = press.release;
}

// The caret comes first. Then scripts learn that the text was entered, and may select something else. Those
// of a combo box may fill its list, which opens afterwards.
bool MouseMachine::pressText(Program &program, Viewer &viewer, bool isDouble, Point page) {
    const bool isCombo = hit_.object.classId == engine::objectClass::ComboBox; // its bar is a button
    text_ = hit_.isOnScrollBar && !isCombo ? Text::scrolls : hit_.isList ? Text::choosesLine : Text::selects;
    // A held scroll bar repeats from the start; in a selection the direction stays 0 until a mouse
    // move answers with one.
    direction_ = text_ == Text::scrolls;
    hadFocus_ = isSame(viewer.focus, under_);
    // A copy, because the handlers called below can change under_.
    const Reference text = under_;
    const TellEntering entering = isCombo ? TellEntering::now : TellEntering::later;
    const uint16_t generation = generation_;
    // The order of these conditions is the order of the steps. Entering, using and telling can
    // each run handlers that move the focus, so it is compared again at the end, and a press that
    // lost it on the way is not taken.
    const bool isTaken =
        (hadFocus_ || giveFocus(program, viewer, text, entering)) && isSame(viewer.focus, text) &&
        generation_ == generation && // a handler that asks the user ends the press
        useText(program, viewer, text, isDouble ? focusCommand::doubleClick : focusCommand::buttonDown,
                platform::pack(page)) &&
        (hadFocus_ || isCombo || text_ == Text::scrolls || tellEntered(program, viewer)) &&
        isSame(viewer.focus, text);
    if (!isTaken) text_ = Text::none;
    return isTaken;
}

bool MouseMachine::useText(Program &program, Viewer &viewer, const Reference &text, uint16_t command,
                           platform::MessageValue argument) {
    if (!isSame(viewer.focus, text)) return false; // a script has turned the page, for one
    constexpr int shift = 4, control = 8;
    const int keys = (isDown(platform::VK_SHIFT) ? shift : 0) | (isDown(platform::VK_CONTROL) ? control : 0);
    engine::CallRecord own;
    const engine::MessageValue answer = callWithRetry(program.runtime, own, CallKind::toFocus, [&] {
        return CDBSENDFOCUS(own, viewer.instance, command, argument, keys);
    });
    if (own.status) return false;
    // cancel() and scrollText() need the last point. The argument of autoScroll is a direction and
    // would spoil it.
    if (command != focusCommand::autoScroll) lastInText_ = argument.point();
    // The low half says which way to scroll while the mouse stays there; scrollText() hands it
    // back with autoScroll, and 0 stops that.
    if (command == focusCommand::mouseMove) direction_ = answer.lo();
    // The scroll bar has brought another line to the top.
    const auto line = static_cast<int16_t>(answer.hi());
    if (text_ != Text::scrolls || line < 0) return true;
    const Value arguments[] = {Value::integer(line)};
    return tell(program, viewer, message::TextScrolled, text, arguments);
}

// A hand that trembles does not drag.
bool MouseMachine::isShortPress() const {
    constexpr uint32_t milliseconds = 275;
    // After 274 milliseconds a press is still short, after 275 it is not. Dragging,
    // ButtonStillDown and automatic scrolling all wait for that.
    return platform::GetTickCount() - pressedAt_ < milliseconds;
}

void MouseMachine::scrollText(Program &program, Viewer &viewer) {
    if (text_ == Text::none || told_ || isShortPress()) return;
    const uint16_t generation = generation_;
    // A list hears ButtonStillDown even when the mouse rests, with the last point that was used in
    // it. The handler may cancel the press, hence the comparison before scrolling.
    if (text_ == Text::choosesLine)
        sendMouseMessage(program, viewer, message::ButtonStillDown, pressed_, lastInText_);
    if (generation_ == generation && direction_)
        useText(program, viewer, pressed_, focusCommand::autoScroll, direction_);
}

void MouseMachine::endPress(Program &program, Viewer &viewer) {
    // Worked out before cancel() clears all three. ButtonUp is owed only for a left press outside
    // texts whose ButtonDown has been told completely.
    const bool isTold = awaited_ == platform::WM_LBUTTONUP && !told_ && text_ == Text::none;
    const Reference pressed = pressed_;
    cancel(viewer);
    if (isTold) sendMouseMessage(program, viewer, message::ButtonUp, pressed, mouseOnPage(viewer));
}

// The object is asked once in each press whether it may be dragged. False: it stays, and the press goes on.
bool MouseMachine::dragsObject(Program &program, Viewer &viewer) {
    // The order matters: hasAskedToDrag_ is set only once there is an object and the press is long
    // enough, so early moves don't use up the one question.
    if (!pressed_ || isShortPress() || std::exchange(hasAskedToDrag_, true)) return false;
    const Reference object = pressed_;
    const uint16_t generation = generation_;
    const std::optional<bool> answer = ask(program, viewer, message::AllowDrag, object);
    // True although nothing is dragged, because drag() must not go on with a press that is over.
    if (generation_ != generation) return true; // the press has ended meanwhile
    // No answer at all counts as a refusal.
    if (answer != true) return false;
    // The press ends first, so the capture is free and ButtonUp has been told when the dragging
    // begins.
    endPress(program, viewer);
    program.dragging.begin(viewer, object, {});
    return true;
}

void MouseMachine::drag(Program &program, Viewer &viewer, Point page) {
    const uint16_t generation = generation_;
    if (text_ == Text::none && awaited_ == platform::WM_LBUTTONUP && !isDoubleClick_) {
        if (dragsObject(program, viewer)) return;
        // The pressed look goes when the mouse slides off the object and comes back when it
        // returns, as long as the button is held.
        if (!isOverPressed(viewer, page))
            look_.reset();
        else if (!look_)
            look_.emplace(viewer, pressed_);
    }
    const bool isTold = text_ == Text::none || text_ == Text::choosesLine;
    if (isTold && isShortPress())
        isTakenByObject(viewer, message::ButtonStillDown, pressed_, page); // scripts aren't told yet
    else if (isTold)
        sendMouseMessage(program, viewer, message::ButtonStillDown, pressed_, page);
    if (generation_ == generation && text_ != Text::none)
        useText(program, viewer, pressed_, focusCommand::mouseMove, platform::pack(page));
}

void MouseMachine::release(Program &program, Viewer &viewer, Point page) {
    // Cleared before any handler runs, so moves that come in meanwhile are moves again and no
    // drags.
    const bool isLeft = std::exchange(awaited_, 0) == platform::WM_LBUTTONUP;
    if (platform::GetCapture() == viewer.client) platform::ReleaseCapture();
    if (text_ != Text::none) return releaseText(program, viewer, page);

    const Reference pressed = std::exchange(pressed_, {});
    // Decided before ButtonUp is told, whose handler could move or remove the object.
    const bool isClick = isLeft && !isDoubleClick_ && isOverPressed(viewer, page);
    // The check changes before ButtonUp, so its handlers already find the new state.
    if (isClick && isButton(hit_))
        callWithRetry(program.runtime, CallKind::setProperty, [&](engine::CallRecord &call) {
            return CDBSETVALUEEX(call, viewer.instance, pressed, engine::property::toggleChecked);
        });
    look_.reset();
    const uint16_t generation = generation_, number = isLeft ? message::ButtonUp : message::RightButtonUp;
    if (!sendMouseMessage(program, viewer, number, pressed, page) || generation_ != generation || !isClick)
        return;
    // The object knows whether it can be clicked, and has the message sent.
    engine::CallRecord own;
    // Without a pressed object the click goes to the page.
    CDBSENDVALUEEX(own, viewer.instance, pressed ? Value(pressed) : Value(viewer.page),
                   engine::objectMessage::click, platform::pack(page));
}

void MouseMachine::releaseText(Program &program, Viewer &viewer, Point page) {
    const Reference pressed = std::exchange(pressed_, {});
    const uint16_t generation = generation_;
    bool isUsed = true;
    // Sliding off the line's list, a double click or a ButtonUp handler that ended everything
    // keeps the list from getting buttonUp, and with it from having a click sent.
    if (text_ == Text::choosesLine) {
        // The list has a click sent when it knows which line was chosen.
        isUsed = !isDoubleClick_ && isOverPressed(viewer, page);
        if (!sendMouseMessage(program, viewer, message::ButtonUp, pressed, page)) isUsed = false;
    }
    if (generation_ != generation) return;
    if (isUsed) useText(program, viewer, pressed, focusCommand::buttonUp, platform::pack(page));
    // useText() can run a handler of TextScrolled. If that cancelled the press, cancel() has
    // already let go of the text, and a new press may be using it.
    if (generation_ == generation) letGoOfText(viewer);
}

} // namespace app
