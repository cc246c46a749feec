// Where things are on the screen, and what the user does with keys and mouse.
#include "app/runtime/builtin.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/shell.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "platform/input.h"
#include "platform/messages.h"
#include "platform/windows.h"
#include "utilities/units.h"

namespace app {
namespace {

using engine::CallRecord;
using engine::Value;
using platform::Point;

constexpr uint16_t noViewer = 8227, noPoints = 8244;

// Sets the error on the call itself, so callers just return null when they get nothing. A viewer
// that is found but has no client window counts as not open, which is a different error from not
// finding one.
std::optional<ViewerPlace> openViewer(Runtime &runtime, Value window) {
    const std::optional<ViewerPlace> place = runtime.shell.findViewer(runtime, window);
    if (place && place->client) return place;
    CDBSETPLERR(runtime.call, place ? errorNumber::notOpen : noViewer, window);
    return std::nullopt;
}

// ---- Lists of coordinates: x, y, x, y ... ----

template<class Map>
Value mapPoints(CallRecord &call, Value list, Map map) {
    // The list is taken in pairs: 10, 20, 30, 40 are the points (10, 20) and (30, 40). An odd
    // count is refused before anything is converted, and an empty list gives an empty list.
    const uint32_t count = STACKGETSIZE(call, list);
    if (count % 2) {
        CDBSETPLERR(call, noPoints, list);
        return engine::nullValue;
    }
    const auto coordinate = [&](uint32_t index) {
        return engine::VALUEASC<int16_t>(call, engine::constraintType::int_, STACKELEMENT(call, list, index));
    };
    const Value mapped = engine::VALUENEWSTACK(call);
    for (uint32_t i = 0; i < count; i += 2) {
        const auto x = coordinate(i), y = coordinate(i + 1);
        // One bad coordinate gives up the whole result; the points mapped so far are not returned.
        if (!x || !y) return engine::nullValue;
        const Point point = map(Point{*x, *y});
        appendBelow(call, mapped, Value::integer(point.x));
        appendBelow(call, mapped, Value::integer(point.y));
    }
    return mapped;
}

// Turns a mapping of one point into a routine for a whole list. The viewer is looked up once, so
// all points of a call use the same scroll position and magnification, and a missing viewer is
// reported before a faulty list.
template<Point (*map)(const ViewerPlace &, Point)>
Value inViewer(Runtime &runtime, Value list, Value window) {
    const std::optional<ViewerPlace> viewer = openViewer(runtime, window);
    if (!viewer) return engine::nullValue;
    return mapPoints(runtime.call, list, [&](Point point) { return map(*viewer, point); });
}

Point toPage(const ViewerPlace &viewer, Point client) {
    return utilities::CLIENTTOPAGE(client, viewer.scroll, viewer.magnification);
}
Point fromPage(const ViewerPlace &viewer, Point page) {
    return utilities::PAGETOCLIENT(page, viewer.scroll, viewer.magnification);
}
Point screenToClient(const ViewerPlace &viewer, Point point) {
    return ScreenToClient(viewer.client, point);
}
Point clientToScreen(const ViewerPlace &viewer, Point point) {
    return ClientToScreen(viewer.client, point);
}
Point screenToFrame(const ViewerPlace &viewer, Point point) {
    return ScreenToClient(viewer.frame, point);
}
Point frameToScreen(const ViewerPlace &viewer, Point point) {
    return ClientToScreen(viewer.frame, point);
}
Point screenToPageUnits(const ViewerPlace &viewer, Point point) {
    // Page units are reckoned from the client area, so the screen position must become a client
    // position first. The opposite routine takes the same two steps in reverse order.
    return toPage(viewer, screenToClient(viewer, point));
}
Point pageUnitsToScreen(const ViewerPlace &viewer, Point point) {
    return clientToScreen(viewer, fromPage(viewer, point));
}
Point frameToPageUnits(const ViewerPlace &viewer, Point point) {
    // Goes from one window's coordinates to the other's directly, without a detour over the
    // screen.
    return toPage(viewer, MapWindowPoints(viewer.frame, viewer.client, point));
}
Point pageUnitsToFrame(const ViewerPlace &viewer, Point point) {
    return MapWindowPoints(viewer.client, viewer.frame, fromPage(viewer, point));
}

// Distances rather than places: no viewer matters.
Value clientToPageUnits(CallRecord &call, Value list) {
    // Scales x and y by separate functions and adds no scroll position, which would be wrong for a
    // distance.
    return mapPoints(call, list, [](Point point) {
        return Point{utilities::CXTTOPXT(point.x), utilities::CYTTOPYT(point.y)};
    });
}
Value pageUnitsToClient(CallRecord &call, Value list) {
    return mapPoints(call, list, [](Point point) {
        return Point{utilities::PXTTOCXT(point.x), utilities::PYTTOCYT(point.y)};
    });
}

// ---- What is at a place ----

Value windowFromPoint(Runtime &runtime, engine::Point screen) {
    return runtime.shell.viewerOf(runtime, platform::WindowFromPoint({screen.x, screen.y}));
}
Value windowRefFromHandle(Runtime &runtime, uint16_t handle) {
    return runtime.shell.viewerOf(runtime, platform::Window(handle));
}
Value objectFromPoint(Runtime &runtime, engine::Point point, Value window) {
    // Called for its check and its error alone; the lookup below takes the window as the script
    // gave it.
    if (!openViewer(runtime, window)) return engine::nullValue;
    return runtime.shell.objectAt(runtime, window, {point.x, point.y});
}

// ---- Keys and waiting input ----

uint16_t keyState(uint16_t key) {
    // For Caps Lock and Num Lock the answer is whether the switch is on, which is the lowest bit
    // of GetKeyState. For other keys it is whether the key is down at this moment, which is the
    // sign of GetAsyncKeyState. Either way the result is 1 or 0.
    const bool isSwitch = key == platform::VK_CAPITAL || key == platform::VK_NUMLOCK;
    return isSwitch ? platform::GetKeyState(key) & 1 : platform::GetAsyncKeyState(key) < 0;
}

uint16_t flushMessageQueue() {
    using namespace platform;
    // Mouse, keyboard and command messages. Painting and timers lie outside these ranges, so
    // windows still get drawn after a flush.
    constexpr unsigned ranges[][2] = {
        {WM_MOUSEFIRST, WM_MOUSELAST}, {WM_KEYFIRST, WM_KEYLAST}, {WM_COMMAND, WM_SYSCOMMAND}};
    uint16_t count = 0;
    platform::Message message;
    // The empty window handle takes in all windows of this thread. What is removed is counted but
    // not dispatched, so no window hears of it.
    for (const auto &[first, last] : ranges)
        while (PeekMessage(message, {}, first, last, PM_REMOVE)) ++count;
    return count;
}

// Pairs each builtin with its routine. The routines differ in their parameters: some take the
// runtime, some the call record, and one nothing.
constexpr Binding list[] = {
    bind<builtin::screenToPageUnits, inViewer<screenToPageUnits>>,
    bind<builtin::pageUnitsToScreen, inViewer<pageUnitsToScreen>>,
    bind<builtin::clientToPageUnits, clientToPageUnits>,
    bind<builtin::pageUnitsToClient, pageUnitsToClient>,
    bind<builtin::clientToScreen, inViewer<clientToScreen>>,
    bind<builtin::screenToClient, inViewer<screenToClient>>,
    bind<builtin::frameToPageUnits, inViewer<frameToPageUnits>>,
    bind<builtin::pageUnitsToFrame, inViewer<pageUnitsToFrame>>,
    bind<builtin::frameToScreen, inViewer<frameToScreen>>,
    bind<builtin::screenToFrame, inViewer<screenToFrame>>,
    bind<builtin::windowfrompoint, windowFromPoint>,
    bind<builtin::windowRefFromHandle, windowRefFromHandle>,
    bind<builtin::objectfrompoint, objectFromPoint>,
    bind<builtin::keystate, keyState>,
    bind<builtin::flushMessageQueue, flushMessageQueue>,
};

} // namespace

// A const at namespace scope is local to its file unless it is declared extern. Being constinit,
// the span is ready before any code runs at startup.
extern constinit const std::span<const Binding> screenRoutines = list;

} // namespace app
