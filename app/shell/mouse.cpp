/*
 * Turns the mouse input of a client window into messages for scripts and into commands for the
 * text with the focus. Input enters by take, and obey makes it a press, a drag, a move or a
 * release, depending on awaited_, the message that would end the present press. press sets
 * pressed_, awaited_ and the mouse capture; drag and release build on them. Handlers may show
 * another page and so call reset, which is why generation_ is compared around messages and the
 * work stops when it has changed. Keys take a shorter way, straight to the focus or the page.
 */
#include "app/shell/mouse.h"

#include "app/shell/focus.h"
#include "app/shell/messages.h"
#include "app/shell/windows.h"
#include "engine/display/hit_testing.h"
#include "engine/values/points.h"
#include "platform/clock.h"
#include "platform/input.h"
#include "platform/windows.h"
#include "utilities/units.h"

namespace app {

using engine::Reference;
using engine::Value;
using platform::Point;

namespace {

// What each press becomes, and what ends it.
struct Press {
    unsigned windowMessage, release;
    uint16_t message, releaseMessage;
    bool isDouble;
};
// Windows reports a double click as down, up, double click, up. Scripts so get buttonDown,
// buttonUp, buttonDoubleClick and buttonUp, and both presses end with the same release.
constexpr Press presses[] = {
    {platform::WM_LBUTTONDOWN, platform::WM_LBUTTONUP, message::buttonDown, message::buttonUp, false},
    {platform::WM_LBUTTONDBLCLK, platform::WM_LBUTTONUP, message::buttonDoubleClick, message::buttonUp, true},
    {platform::WM_RBUTTONDOWN, platform::WM_RBUTTONUP, message::rightButtonDown, message::rightButtonUp,
     false},
    {platform::WM_RBUTTONDBLCLK, platform::WM_RBUTTONUP, message::rightButtonDoubleClick,
     message::rightButtonUp, true},
};
// Null for what is no press, so callers also use it as the test for one.
const Press *pressOf(unsigned windowMessage) {
    const auto *const press = std::ranges::find(presses, windowMessage, &Press::windowMessage);
    return press == std::end(presses) ? nullptr : press;
}

bool isDown(int key) {
    // The high bit marks a key that is down and makes the result negative. It is the state as of
    // the message last taken, not of this instant.
    return platform::GetKeyState(key) < 0;
}

// What the left button does to an object.
enum class Part {
    plain,    // scripts are told
    disabled, // nothing
    button,   // it gets the focus as well
    text,     // the mouse selects in it, or uses its scroll bar
    list      // both
};
Part partAt(const Reference &object, Point page) {
    if (!object) return Part::plain;
    namespace property = engine::property;
    engine::CallRecord own;
    const auto has = [&](uint16_t number, engine::MessageValue a = {}) {
        return CDBGETVALUE(own, object, number, a) != 0;
    };
    const uint16_t classId = Value(object).referenceClass();
    const bool isButton = classId == engine::objectClass::Button;
    // Leaves before enabled is asked: other kinds of objects get their messages even when
    // disabled.
    if (!isButton && !isTextClass(classId)) return Part::plain;
    if (!has(property::enabled)) return Part::disabled;
    if (isButton) return Part::button;
    // Goes before the list test, so a press on such a part stays with the text and scripts aren't
    // told, even in a list.
    if (has(property::partHit, platform::pack(page))) return Part::text;
    constexpr int singleSelect = 1905;
    if (CDBGETVALUE(own, object, property::fieldtype) >= singleSelect) return Part::list;
    // An activated field behaves like a plain object: no selecting, and scripts get the press.
    // isOverText and keyReceiver follow the same rule.
    return has(property::activated) ? Part::plain : Part::text;
}

// Two empty references are the same, since both stand for the page; an empty one never equals an
// object.
bool isSame(const Reference &a, const Reference &b) {
    return a && b ? CDBSAMEVALUEP(a, b, engine::Sameness::object) : !a && !b;
}

} // namespace

Reference objectAt(const Viewer &viewer, Point page) {
    engine::CallRecord own;
    engine::ObjectHit hit;
    if (!CDBSENDVALUE(own, viewer.page, engine::objectMessage::hitTest, platform::pack(page), &hit) ||
        !hit.object.classId)
        return {};
    // The hit gives just class and id, so the reference must be made on the layer where the object
    // was found, background or page.
    return Reference(CDBCREATEGRAPHICREF(own, hit.onBackground ? viewer.background : viewer.page,
                                         hit.object.classId, hit.object.id));
}

bool sendMouseMessage(Program &program, Viewer &viewer, uint16_t number, Value receiver, Point page) {
    engine::CallRecord &call = program.runtime.call;
    const engine::ProtectedSection section(*call.heap);
    // Points hold 16 bits for each coordinate, so larger ones wrap: 40000 becomes -25536.
    const auto half = [](int coordinate) { return static_cast<int16_t>(coordinate); };
    const Value arguments[] = {VALUENEWPOINT(call, {half(page.x), half(page.y)}),
                               Value::boolean(isDown(platform::VK_SHIFT)),
                               Value::boolean(isDown(platform::VK_CONTROL))};
    // An empty receiver means the page, so callers can pass under_ or pressed_ as they are.
    return tell(program, viewer, number, receiver.isEngineReference() ? receiver : viewer.page, arguments);
}

namespace {

// The object with the focus gets the keys, unless it is a field that doesn't take any.
Value keyReceiver(const Viewer &viewer) {
    if (!viewer.focus) return viewer.page;
    engine::CallRecord own;
    const bool takesKeys = !isTextClass(Value(viewer.focus).referenceClass()) ||
                           !CDBGETVALUE(own, viewer.focus, engine::property::activated);
    return takesKeys ? viewer.focus : viewer.page;
}

} // namespace

void sendKeyMessage(Program &program, Viewer &viewer, unsigned windowMessage, uint16_t key) {
    // Whatever is neither down nor up is sent as keyChar.
    const uint16_t number = windowMessage == platform::WM_KEYDOWN ? message::keyDown
                            : windowMessage == platform::WM_KEYUP ? message::keyUp
                                                                  : message::keyChar;
    const Value arguments[] = {Value::integer(key), Value::boolean(isDown(platform::VK_SHIFT)),
                               Value::boolean(isDown(platform::VK_CONTROL))};
    tell(program, viewer, number, keyReceiver(viewer), arguments);
}

// ---- The machine ----

// Buttons look pressed while the mouse is over them, if they want to.
void MouseMachine::showPressed(Viewer &viewer, bool on) {
    // Does nothing when the look is right already or the page is what was pressed. The highlight
    // property is asked just for switching on, so a button whose property changes during the press
    // is still switched off.
    if (looksPressed_ == on || !pressed_) return;
    engine::CallRecord own;
    if (on && !CDBGETVALUE(own, pressed_, engine::property::highlight)) return;
    looksPressed_ = on;
    CDBSETVALUEEX(own, viewer.instance, pressed_, engine::property::pressed, on);
}

bool MouseMachine::isOverText() const {
    if (!under_ || !isTextClass(Value(under_).referenceClass())) return false;
    engine::CallRecord own;
    return !CDBGETVALUE(own, under_, engine::property::activated) &&
           CDBGETVALUE(own, under_, engine::property::enabled);
}

// told_ and later_ are left alone. A handler may call this while press is still waiting for it,
// and press then clears told_ itself.
void MouseMachine::reset() {
    under_ = pressed_ = {};
    awaited_ = 0;
    selecting_ = Selecting::nothing;
    looksPressed_ = false;
    ++generation_;
}

void MouseMachine::take(Program &program, Viewer &viewer, unsigned message, Point point) {
    // keepForLater also takes the input in, so true means that nothing is left to do here.
    if (!viewer.page || keepForLater({message, point})) return;
    obey(program, viewer, {message, point});
    // Input kept while a press was told is worked off now. A handler may have closed the viewer,
    // so that is checked before each one.
    while (!later_.empty() && viewer.isOpen()) {
        const Input next = later_.front();
        // Removed before it is obeyed, since a handler may let more input come that changes the
        // list.
        later_.erase(later_.begin());
        obey(program, viewer, next);
    }
}

// While a press is being told, only its release and the second press of a double click count.
bool MouseMachine::keepForLater(Input input) {
    // True says that the input is used up, whether it was kept or dropped. Moves during a handler
    // are dropped.
    if (!told_) return false;
    constexpr size_t most = 4;
    const Press *const press = pressOf(told_), *const again = pressOf(input.message);
    // For a left press these are the left release and the left double click. A right one has
    // another release and is dropped, and after a double click just the release counts.
    const bool completes = input.message == press->release ||
                           (again && again->isDouble && !press->isDouble && again->release == press->release);
    // Lets a release exceed the limit when it ends the last press kept. After up, double click,
    // up, double click the list is full with four; the next up is still taken as the fifth, so no
    // kept press lacks its end. A further double click is dropped.
    const bool isWaitedFor =
        input.message == press->release && (later_.empty() || pressOf(later_.back().message));
    if (completes && (later_.size() < most || isWaitedFor)) later_.push_back(input);
    return true;
}

void MouseMachine::obey(Program &program, Viewer &viewer, Input input) {
    const Point page = utilities::CLIENTTOPAGE(input.point, viewer.origin, 1);
    if (pressOf(input.message))
        press(program, viewer, input, page);
    else if (input.message == platform::WM_MOUSEMOVE)
        awaited_ ? drag(program, viewer, page) : static_cast<void>(moveTo(program, viewer, page));
    else if (input.message == awaited_)
        release(program, viewer, page);
}

// Tells objects that the mouse has left and entered them. False: a handler has changed what there is.
bool MouseMachine::moveTo(Program &program, Viewer &viewer, Point page) {
    Reference now = objectAt(viewer, page);
    if (isSame(now, under_)) return true;
    const uint16_t before = generation_;
    // Changed before anyone is told, so a move that comes during a handler is compared with the
    // new object.
    const Reference left = std::exchange(under_, now);
    if (left && !sendMouseMessage(program, viewer, message::mouseLeave, left, page)) return false;
    // The handler may have shown another page; then now belongs to the old one and must not be
    // told.
    if (generation_ != before) return false;
    if (now && !sendMouseMessage(program, viewer, message::mouseEnter, now, page)) return false;
    return generation_ == before;
}

void MouseMachine::press(Program &program, Viewer &viewer, Input input, Point page) {
    // A second button is ignored while one is held. moveTo makes sure that the object hears
    // mouseEnter before the press, even if no move came first.
    if (awaited_ || !moveTo(program, viewer, page)) return;
    const Press &press = *pressOf(input.message);
    const bool isLeft = press.release == platform::WM_LBUTTONUP;
    // The right button neither takes the focus nor selects, and it reaches disabled objects too.
    const Part part = isLeft ? partAt(under_, page) : Part::plain;
    // awaited_ is still 0, so the release that follows is ignored as well.
    if (part == Part::disabled) return;
    if (part != Part::plain && !giveFocus(program, viewer, under_)) return;
    // A left press on the page itself takes the focus from the object that has it.
    if (isLeft && !under_ && !moveFocus(program, viewer, engine::focusKind::none)) return;
    pressed_ = under_;
    awaited_ = press.release;
    isDoubleClick_ = press.isDouble;
    pressedAt_ = platform::GetTickCount();
    // With the capture the release arrives here even when the mouse has left the window.
    SetCapture(viewer.client);
    if (part == Part::text || part == Part::list) {
        selecting_ = part == Part::list ? Selecting::list : Selecting::text;
        namespace focusCommand = engine::focusCommand;
        selectText(program, viewer, press.isDouble ? focusCommand::doubleClick : focusCommand::buttonDown,
                   page);
        // Tells whether something goes on while the button is held: the arrows of a scroll bar do.
        selectText(program, viewer, focusCommand::mouseMove, page);
        constexpr unsigned scrollMilliseconds = 50;
        SetTimer(viewer.client, textTimer, scrollMilliseconds);
        // Text keeps the press to itself: scripts get no buttonDown, and release ends it without
        // buttonUp. A list goes on and tells them.
        if (part == Part::text) return;
    }
    showPressed(viewer, isLeft);
    // Marks the time in which a handler runs, so that input coming meanwhile goes through
    // keepForLater.
    told_ = input.message;
    const bool goesOn = sendMouseMessage(program, viewer, press.message, pressed_, page);
    told_ = 0;
    if (!goesOn) awaited_ = 0;
}

void MouseMachine::selectText(Program &program, Viewer &viewer, uint16_t command, Point page) {
    constexpr int shift = 4, control = 8;
    // Both keys together give 12.
    const int keys = (isDown(platform::VK_SHIFT) ? shift : 0) | (isDown(platform::VK_CONTROL) ? control : 0);
    engine::CallRecord own;
    const engine::MessageValue answer =
        CDBSENDFOCUS(own, viewer.instance, command, platform::pack(page), keys);
    // The low half tells where to scroll. Answers to other commands leave it alone, so the timer
    // goes on with what the last move gave.
    if (command == engine::focusCommand::mouseMove) scrolling_ = answer.lo();
    // The scroll bar has another line at the top now.
    const auto line = static_cast<int16_t>(answer.hi());
    // The high half is read with its sign: 0xFFFF is -1 and ends here, 0 is passed over below, and
    // 12 is sent to scripts as textScrolled with 12.
    if (own.status || line < 0 || command == engine::focusCommand::buttonUp) return;
    const Value arguments[] = {Value::integer(line)};
    if (line > 0) tell(program, viewer, message::textScrolled, pressed_, arguments);
}

void MouseMachine::scrollText(Program &, Viewer &viewer) {
    engine::CallRecord own;
    // Repeats the last scrolling while the mouse rests, when no move would cause it.
    if (selecting_ != Selecting::nothing && scrolling_)
        CDBSENDFOCUS(own, viewer.instance, engine::focusCommand::autoScroll, scrolling_);
}

void MouseMachine::drag(Program &program, Viewer &viewer, Point page) {
    if (selecting_ != Selecting::nothing) selectText(program, viewer, engine::focusCommand::mouseMove, page);
    if (selecting_ == Selecting::text) return;
    // The button comes up when the mouse is dragged off it and goes down again when it returns.
    showPressed(viewer, isSame(objectAt(viewer, page), pressed_));
    constexpr uint32_t shortPress = 275; // a hand that trembles does not drag
    // The unsigned difference stays right when the ticks wrap: from 0xFFFFFF00 to 0x100 it is 512,
    // which is long enough.
    if (platform::GetTickCount() - pressedAt_ < shortPress) return;
    sendMouseMessage(program, viewer, message::buttonStillDown, pressed_, page);
}

void MouseMachine::release(Program &program, Viewer &viewer, Point page) {
    // The press is over before anything is told, so a handler that lets input come can start
    // another one.
    const bool isLeft = std::exchange(awaited_, 0) == platform::WM_LBUTTONUP;
    // Must come before pressed_ is emptied, as showPressed does nothing without it.
    showPressed(viewer, false);
    const Selecting selecting = std::exchange(selecting_, Selecting::nothing);
    if (selecting != Selecting::nothing) {
        KillTimer(viewer.client, textTimer);
        scrolling_ = 0;
    }
    const Reference pressed = std::exchange(pressed_, {});
    // Another window may have taken the capture since; that one keeps it.
    if (platform::GetCapture() == viewer.client) platform::ReleaseCapture();
    const uint16_t before = generation_;
    if (selecting == Selecting::text)
        return selectText(program, viewer, engine::focusCommand::buttonUp, page);
    // Found out before buttonUp is sent, since its handler may move or delete objects. For a press
    // on the page both are empty and so the same, and the page can get a click.
    const bool isOver = isSame(objectAt(viewer, page), pressed);
    engine::CallRecord own;
    // Toggled before buttonUp, so that handler sees the new state. The second press of a double
    // click doesn't toggle again.
    if (isOver && isLeft && !isDoubleClick_ && pressed &&
        Value(pressed).referenceClass() == engine::objectClass::Button)
        CDBSETVALUEEX(own, viewer.instance, pressed, engine::property::toggleChecked);
    const uint16_t number = isLeft ? message::buttonUp : message::rightButtonUp;
    // Without this a click could reach an object of a page that the handler has just left.
    if (!sendMouseMessage(program, viewer, number, pressed, page) || generation_ != before) return;
    if (!isLeft || !isOver || isDoubleClick_) return;
    // A list has the click sent when it knows what was selected.
    if (selecting == Selecting::list)
        return selectText(program, viewer, engine::focusCommand::buttonUp, page);
    // So does every other object, which knows whether it can be clicked.
    CDBSENDVALUEEX(own, viewer.instance, pressed ? Value(pressed) : Value(viewer.page),
                   engine::objectMessage::click, platform::pack(page));
}

void MouseMachine::idle(Program &program, Viewer &viewer) {
    // firstIdle is sent once in the life of the machine: reset leaves hasBeenIdle_ alone, so
    // another page doesn't bring it back.
    const uint16_t number = std::exchange(hasBeenIdle_, true) ? message::idle : message::firstIdle;
    tell(program, viewer, number, viewer.page);
}

} // namespace app
