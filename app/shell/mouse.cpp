#include "app/shell/mouse.h"

#include "app/shell/messages.h"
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
constexpr Press presses[] = {
    {platform::WM_LBUTTONDOWN, platform::WM_LBUTTONUP, message::buttonDown, message::buttonUp, false},
    {platform::WM_LBUTTONDBLCLK, platform::WM_LBUTTONUP, message::buttonDoubleClick, message::buttonUp, true},
    {platform::WM_RBUTTONDOWN, platform::WM_RBUTTONUP, message::rightButtonDown, message::rightButtonUp,
     false},
    {platform::WM_RBUTTONDBLCLK, platform::WM_RBUTTONUP, message::rightButtonDoubleClick,
     message::rightButtonUp, true},
};
const Press *pressOf(unsigned windowMessage) {
    const auto *const press = std::ranges::find(presses, windowMessage, &Press::windowMessage);
    return press == std::end(presses) ? nullptr : press;
}

bool isDown(int key) {
    return platform::GetKeyState(key) < 0;
}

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
    return Reference(CDBCREATEGRAPHICREF(own, hit.onBackground ? viewer.background : viewer.page,
                                         hit.object.classId, hit.object.id));
}

bool sendMouseMessage(Program &program, Viewer &viewer, uint16_t number, Value receiver, Point page) {
    engine::CallRecord &call = program.runtime.call;
    const engine::ProtectedSection section(*call.heap);
    const auto half = [](int coordinate) { return static_cast<int16_t>(coordinate); };
    const Value arguments[] = {VALUENEWPOINT(call, {half(page.x), half(page.y)}),
                               Value::boolean(isDown(platform::VK_SHIFT)),
                               Value::boolean(isDown(platform::VK_CONTROL))};
    return tell(program, viewer, number, receiver.isEngineReference() ? receiver : viewer.page, arguments);
}

void sendKeyMessage(Program &program, Viewer &viewer, unsigned windowMessage, uint16_t key) {
    const uint16_t number = windowMessage == platform::WM_KEYDOWN ? message::keyDown
                            : windowMessage == platform::WM_KEYUP ? message::keyUp
                                                                  : message::keyChar;
    const Value arguments[] = {Value::integer(key), Value::boolean(isDown(platform::VK_SHIFT)),
                               Value::boolean(isDown(platform::VK_CONTROL))};
    tell(program, viewer, number, viewer.page, arguments);
}

// ---- The machine ----

void MouseMachine::reset() {
    under_ = pressed_ = {};
    awaited_ = 0;
    ++generation_;
}

void MouseMachine::take(Program &program, Viewer &viewer, unsigned message, Point point) {
    if (!viewer.page || keepForLater({message, point})) return;
    obey(program, viewer, {message, point});
    while (!later_.empty() && viewer.isOpen()) {
        const Input next = later_.front();
        later_.erase(later_.begin());
        obey(program, viewer, next);
    }
}

// While a press is being told, only its release and the second press of a double click count.
bool MouseMachine::keepForLater(Input input) {
    if (!told_) return false;
    constexpr size_t most = 4;
    const Press *const press = pressOf(told_), *const again = pressOf(input.message);
    const bool completes = input.message == press->release ||
                           (again && again->isDouble && !press->isDouble && again->release == press->release);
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
    const Reference left = std::exchange(under_, now);
    if (left && !sendMouseMessage(program, viewer, message::mouseLeave, left, page)) return false;
    if (generation_ != before) return false;
    if (now && !sendMouseMessage(program, viewer, message::mouseEnter, now, page)) return false;
    return generation_ == before;
}

void MouseMachine::press(Program &program, Viewer &viewer, Input input, Point page) {
    if (awaited_ || !moveTo(program, viewer, page)) return;
    const Press &press = *pressOf(input.message);
    pressed_ = under_;
    awaited_ = press.release;
    isDoubleClick_ = press.isDouble;
    pressedAt_ = platform::GetTickCount();
    SetCapture(viewer.client);
    told_ = input.message;
    const bool goesOn = sendMouseMessage(program, viewer, press.message, pressed_, page);
    told_ = 0;
    if (!goesOn) awaited_ = 0;
}

void MouseMachine::drag(Program &program, Viewer &viewer, Point page) {
    constexpr uint32_t shortPress = 275; // a hand that trembles does not drag
    if (platform::GetTickCount() - pressedAt_ < shortPress) return;
    sendMouseMessage(program, viewer, message::buttonStillDown, pressed_, page);
}

void MouseMachine::release(Program &program, Viewer &viewer, Point page) {
    const bool isLeft = std::exchange(awaited_, 0) == platform::WM_LBUTTONUP;
    const Reference pressed = std::exchange(pressed_, {});
    if (platform::GetCapture() == viewer.client) platform::ReleaseCapture();
    const uint16_t before = generation_;
    const bool isOver = isSame(objectAt(viewer, page), pressed);
    const uint16_t number = isLeft ? message::buttonUp : message::rightButtonUp;
    if (!sendMouseMessage(program, viewer, number, pressed, page) || generation_ != before) return;
    if (!isLeft || !isOver || isDoubleClick_) return;
    // The object knows whether it can be clicked, and has the message sent.
    engine::CallRecord own;
    CDBSENDVALUEEX(own, viewer.instance, pressed ? Value(pressed) : Value(viewer.page),
                   engine::objectMessage::click, platform::pack(page));
}

void MouseMachine::idle(Program &program, Viewer &viewer) {
    const uint16_t number = std::exchange(hasBeenIdle_, true) ? message::idle : message::firstIdle;
    tell(program, viewer, number, viewer.page);
}

} // namespace app
