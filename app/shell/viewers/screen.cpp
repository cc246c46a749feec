// Where things are on the screen, which windows there are, and what the user does with keys and mouse: all as
// scripts ask for it.
#include "app/runtime/builtin.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/library/system_property_names.h"
#include "app/shell/program.h"
#include "app/shell/viewers/viewer_properties.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "engine/values/objects.h"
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

// An open one, by its object or its name.
const Viewer *findViewer(Runtime &runtime, Value window) {
    Program &program = programOf(runtime);
    const engine::Reference object = program.viewerObject(window);
    const Viewer *const viewer = program.viewers.of(object);
    // Callers may take null as failure with the error already recorded: notOpen if the value leads
    // to an object without an open viewer, noViewer if it leads to no object.
    if (!viewer) CDBSETPLERR(runtime.call, object ? errorNumber::notOpen : noViewer, window);
    return viewer;
}

Value objectOf(Runtime &runtime, const Viewer *viewer) {
    return viewer ? VALUEFROMCDBVALUE(runtime.call, viewer->object) : engine::nullValue;
}

// ---- Lists of coordinates: x, y, x, y ... ----

template<class Map>
Value mapPoints(CallRecord &call, Value list, Map map) {
    const uint32_t count = STACKGETSIZE(call, list);
    // A lone coordinate spoils the whole list: 10, 20, 30 is refused, while an empty list gives an
    // empty one.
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
        // One coordinate that isn't a 16-bit integer ends the work, and the points mapped so far
        // are given up with the new list.
        if (!x || !y) return engine::nullValue;
        const Point point = map(Point{*x, *y});
        appendBelow(call, mapped, Value::integer(point.x));
        appendBelow(call, mapped, Value::integer(point.y));
    }
    return mapped;
}

// With the conversion as a template argument each one becomes a function of its own, which bind
// can take by name; finding the viewer and walking the list are shared.
template<Point (*map)(const Viewer &, Point)>
Value inViewer(Runtime &runtime, Value list, Value window) {
    const Viewer *const viewer = findViewer(runtime, window);
    if (!viewer) return engine::nullValue;
    return mapPoints(runtime.call, list, [&](Point point) { return map(*viewer, point); });
}

Point screenToClient(const Viewer &viewer, Point point) {
    return ScreenToClient(viewer.client, point);
}
Point clientToScreen(const Viewer &viewer, Point point) {
    return ClientToScreen(viewer.client, point);
}
Point screenToFrame(const Viewer &viewer, Point point) {
    return ScreenToClient(viewer.frame, point);
}
Point frameToScreen(const Viewer &viewer, Point point) {
    return ClientToScreen(viewer.frame, point);
}
// Takes the way through the client window, whose pixels toPage expects; pageUnitsToScreen goes the
// same two steps backwards.
Point screenToPageUnits(const Viewer &viewer, Point point) {
    return viewer.toPage(screenToClient(viewer, point));
}
Point pageUnitsToScreen(const Viewer &viewer, Point point) {
    return clientToScreen(viewer, viewer.toClient(point));
}
Point frameToPageUnits(const Viewer &viewer, Point point) {
    return viewer.toPage(MapWindowPoints(viewer.frame, viewer.client, point));
}
Point pageUnitsToFrame(const Viewer &viewer, Point point) {
    return MapWindowPoints(viewer.client, viewer.frame, viewer.toClient(point));
}

// Distances rather than places: no viewer matters.
Value clientToPageUnits(CallRecord &call, Value list) {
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

// The viewer in which a window lies.
Value viewerAround(Runtime &runtime, platform::Window window) {
    // Climbs from the window itself, and the nearest viewer wins: a point in a child viewer gives
    // the child, not the viewer around it. For a popup GetParent gives the owner, so a dialog
    // leads to the viewer that owns it. If the climb meets no viewer the result is null.
    for (; window; window = GetParent(window))
        if (const Viewer *const viewer = programOf(runtime).viewers.of(window))
            return objectOf(runtime, viewer);
    return engine::nullValue;
}

Value windowFromPoint(Runtime &runtime, engine::Point screen) {
    return viewerAround(runtime, platform::WindowFromPoint({screen.x, screen.y}));
}
Value windowRefFromHandle(Runtime &runtime, uint16_t handle) {
    return viewerAround(runtime, platform::Window(handle));
}
Value objectFromPoint(Runtime &runtime, engine::Point point, Value window) {
    const Viewer *const viewer = findViewer(runtime, window);
    // Null has two meanings for the script: no such viewer, with the error recorded by findViewer,
    // or no object at this place.
    const engine::Reference object = viewer ? objectAt(*viewer, {point.x, point.y}) : engine::Reference();
    return object ? VALUEFROMCDBVALUE(runtime.call, object) : engine::nullValue;
}

// ---- Which windows there are ----

Value getOpenWindows(Runtime &runtime) {
    const Value list = engine::VALUENEWSTACK(runtime.call);
    for (const Viewer *const viewer : programOf(runtime).viewers.open())
        appendBelow(runtime.call, list, objectOf(runtime, viewer));
    return list;
}
Value getMainWindow(Runtime &runtime) {
    return objectOf(runtime, &programOf(runtime).viewers.main());
}
Value getTargetWindow(Runtime &runtime) {
    return objectOf(runtime, &programOf(runtime).viewers.current());
}
Value getFocusWindow(Runtime &runtime) {
    // The focus may lie in a control on the page, from which viewerAround climbs to the viewer.
    // GetFocus gives no window while another program has the focus, and the result is null.
    return viewerAround(runtime, platform::GetFocus());
}
void setFocusWindow(Runtime &runtime, Value value) {
    Program &program = programOf(runtime);
    // Selecting must come first, since the next line takes the viewer from `current`. If it fails
    // the focus stays where it is.
    if (!program.selectViewer(runtime, value)) return;
    const Viewer &viewer = program.viewers.current();
    if (IsWindowVisible(viewer.client)) SetFocus(viewer.client); // a hidden one gets it when it is shown
}
Value getMainHandle(Runtime &runtime) {
    return Value::integer(programOf(runtime).viewers.main().frame.number());
}
Value getMainClientHandle(Runtime &runtime) {
    return Value::integer(programOf(runtime).viewers.main().client.number());
}

// What the current one knows as well.
template<uint16_t property>
Value getOfCurrent(Runtime &runtime) {
    Program &program = programOf(runtime);
    // The current viewer is looked up at each call, so the same name answers for another window
    // once the current one has changed. What windowProperty leaves unanswered becomes null.
    return windowProperty(program, program.viewers.current().object, property).value_or(engine::nullValue);
}
template<uint16_t property>
void setOfCurrent(Runtime &runtime, Value value) {
    Program &program = programOf(runtime);
    setWindowProperty(program, program.viewers.current().object, property, value);
}

// ---- Keys and waiting input ----

uint16_t keyState(uint16_t key) {
    // Caps Lock and Num Lock report whether they are switched on, the lowest bit of GetKeyState.
    // Other keys report whether they are down now, the highest bit of GetAsyncKeyState, which
    // makes its result negative. Caps Lock switched on but not held gives 1.
    const bool isSwitch = key == platform::VK_CAPITAL || key == platform::VK_NUMLOCK;
    return isSwitch ? platform::GetKeyState(key) & 1 : platform::GetAsyncKeyState(key) < 0;
}

uint16_t flushMessageQueue() {
    using namespace platform;
    // Mouse, keyboard and command messages are thrown away; WM_PAINT and WM_TIMER lie outside
    // these ranges and stay waiting.
    constexpr unsigned ranges[][2] = {
        {WM_MOUSEFIRST, WM_MOUSELAST}, {WM_KEYFIRST, WM_KEYLAST}, {WM_COMMAND, WM_SYSCOMMAND}};
    uint16_t count = 0;
    platform::Message message;
    // The empty window lets messages for any window of this thread match. A key press and its
    // release waiting in the queue add 2 to the count.
    for (const auto &[first, last] : ranges)
        while (PeekMessage(message, {}, first, last, PM_REMOVE)) ++count;
    return count;
}

// The two conversions between client and page units are bound without inViewer, as they take a
// list and no window.
constexpr Binding routines[] = {
    {"screenToPageUnits", bind<inViewer<screenToPageUnits>>},
    {"pageUnitsToScreen", bind<inViewer<pageUnitsToScreen>>},
    {"clientToPageUnits", bind<clientToPageUnits>},
    {"pageUnitsToClient", bind<pageUnitsToClient>},
    {"clientToScreen", bind<inViewer<clientToScreen>>},
    {"screenToClient", bind<inViewer<screenToClient>>},
    {"frameToPageUnits", bind<inViewer<frameToPageUnits>>},
    {"pageUnitsToFrame", bind<inViewer<pageUnitsToFrame>>},
    {"frameToScreen", bind<inViewer<frameToScreen>>},
    {"screenToFrame", bind<inViewer<screenToFrame>>},
    {"windowfrompoint", bind<windowFromPoint>},
    {"windowRefFromHandle", bind<windowRefFromHandle>},
    {"objectfrompoint", bind<objectFromPoint>},
    {"keystate", bind<keyState>},
    {"flushMessageQueue", bind<flushMessageQueue>},
};

using systemProperties::property;
namespace ofViewer = engine::property;
// Entries with a single function have no setter. The last two pass through the current viewer to
// the code for window properties.
constexpr SystemProperty properties[] = {
    {property("sysOpenWindows"), getOpenWindows},
    {property("mainWindow"), getMainWindow},
    {property("targetWindow"), getTargetWindow},
    {property("focusWindow"), getFocusWindow, setFocusWindow},
    {property("syswindowhandle"), getMainHandle},
    {property("sysclienthandle"), getMainClientHandle},
    {property("sysmouseposition"), getOfCurrent<ofViewer::mousePosition>,
     setOfCurrent<ofViewer::mousePosition>},
    {property("syspagescroll"), getOfCurrent<ofViewer::pageScroll>, setOfCurrent<ofViewer::pageScroll>},
};

} // namespace

// Without `extern` a const object at namespace scope would have internal linkage. constinit
// demands that it is initialized before any code runs, so the order of static objects can't
// matter.
extern constinit const Feature screenFeature{routines, {}, properties};

} // namespace app
