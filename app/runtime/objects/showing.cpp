// Commands that show, hide and move objects, and that open and close viewers. Each takes one object or a
// list, and stops at the first object with which it can't be done.
#include "app/runtime/builtin.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/script_texts.h"
#include "app/runtime/shell.h"
#include "data/classes.h"
#include "engine/clients/object_texts.h"
#include "engine/editing/undo.h"
#include "engine/values/conversion.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"
#include "platform/windows.h"

namespace app {
namespace {

using engine::Point;
using engine::Value;
namespace property = data::property;

constexpr uint16_t notMovable = 8148, notInThisVersion = 8274;

// Runs the action for each object. Two errors that only say that an object lacks the property are
// replaced by `notMovable`, which names the object; all others reach the script as they are. The
// action can clear an error itself before it is looked at here, as `closeViewers` does.
template<class Action>
void showOrMoveEach(Runtime &runtime, Value objects, Action action) {
    engine::CallRecord &call = runtime.call;
    if (objects.isNull()) return CDBSETPLERR(call, errorNumber::noLongerValid, objects);
    forEachObject(runtime, objects, [&](Value object) {
        action(object);
        const uint16_t error = call.error.number;
        if (error != errorNumber::notSupported && error != errorNumber::hasNoProperties) return;
        // The old error is cleared before the new one is recorded in its place.
        CDBRESETPLERR(call);
        CDBSETPLERR(call, notMovable, object);
    });
}

// A viewer that isn't open is left alone, without an error.
void hideViewer(Runtime &runtime, Value viewer) {
    if (runtime.shell.windowProperty(runtime, viewer, property::isopen) == Value::boolean(true))
        runtime.shell.setWindowProperty(runtime, viewer, property::visible, Value::boolean(false));
}
// It is opened first, with its page. One that can be seen already only moves.
void showViewer(Runtime &runtime, Value viewer, ShowMode mode, const Point *place) {
    Shell &shell = runtime.shell;
    if (!shell.openViewer(runtime, viewer)) return;
    // The position is set before the window is shown, so that it appears in its place. If that
    // fails, it isn't shown at all. Without a place, the position is not touched.
    if (!place ||
        shell.setWindowProperty(runtime, viewer, property::position, VALUENEWPOINT(runtime.call, *place)))
        shell.showViewer(runtime, viewer, mode);
}

// Screen elements are known to the shell by their keyword number; everything else has a property
// for it.
void setVisible(Runtime &runtime, Value object, bool on) {
    if (isScreenElement(object))
        runtime.shell.showScreenElement(runtime, object.keywordNumber(), on);
    else
        SetObjectProp(runtime, object, property::visible, on);
}

// Shared by the three show commands. A null `place` means that objects appear where they are. The
// viewer is looked for first, since its window has to be opened, while other objects only need
// their properties set.
void showObjects(Runtime &runtime, Value objects, ShowMode mode, const Point *place) {
    showOrMoveEach(runtime, objects, [&](Value object) {
        if (const Value viewer = viewerBehind(runtime, object))
            showViewer(runtime, viewer, mode, place);
        else if (!place ||
                 SetObjectProp(runtime, object, property::position, engine::pack(place->x, place->y)))
            setVisible(runtime, object, true);
    });
}
void show(Runtime &runtime, Value objects) {
    showObjects(runtime, objects, ShowMode::active, nullptr);
}
void showAt(Runtime &runtime, Value objects, Point place) {
    showObjects(runtime, objects, ShowMode::active, &place);
}
void showAs(Runtime &runtime, Value objects, uint16_t mode, uint16_t isPlaced, Point place) {
    // The point is always passed by the script but counts only if `isPlaced` isn't 0.
    showObjects(runtime, objects, static_cast<ShowMode>(mode), isPlaced ? &place : nullptr);
}
void hide(Runtime &runtime, Value objects) {
    showOrMoveEach(runtime, objects, [&](Value object) {
        if (const Value viewer = viewerBehind(runtime, object))
            hideViewer(runtime, viewer);
        else
            setVisible(runtime, object, false);
    });
}

// ---- Moving ----

// Its window tells the scripts.
void moveViewer(Runtime &runtime, Value viewer, Point to, bool isRelative) {
    // For a distance, the present position is read and added: from (100, 50) by (-20, 10) the
    // window goes to (80, 60). If the position can't be read, nothing moves.
    if (isRelative) {
        const auto position = runtime.shell.windowProperty(runtime, viewer, property::position);
        const auto from = position
                              ? engine::VALUEASC<Point>(runtime.call, engine::valueType::point, *position)
                              : std::nullopt;
        if (!from) return;
        to = {engine::stored(from->x + to.x), engine::stored(from->y + to.y)};
    }
    runtime.shell.setWindowProperty(runtime, viewer, property::position, VALUENEWPOINT(runtime.call, to));
}

void move(Runtime &runtime, Value objects, Point point, bool isRelative) {
    // Checked here because `showOrMoveEach` would give null another error and would pass over an
    // empty list in silence.
    if (objects.isNull() || (engine::isList(objects) && STACKGETSIZE(runtime.call, objects) == 0))
        return CDBSETPLERR(runtime.call, notMovable, objects);
    showOrMoveEach(runtime, objects, [&](Value object) {
        if (const Value viewer = viewerBehind(runtime, object))
            return moveViewer(runtime, viewer, point, isRelative);
        // Made anew for each object. `point` itself must stay unchanged, or in a list each object
        // would also move by the positions of those before it.
        platform::Point place{point.x, point.y};
        if (isRelative) {
            const auto from = GetObjectProp(runtime, object, property::position);
            if (!from) return;
            // An object at (30, 40) that moves by (5, -10) gets the position (35, 30).
            place = place + engine::MessageValue(*from).point();
        }
        // Its scripts are not told: only authors move objects in that sense.
        SetObjectProp(runtime, object, property::position,
                      engine::pack(engine::stored(place.x), engine::stored(place.y)));
    });
}
void moveTo(Runtime &runtime, Value objects, Point point) {
    move(runtime, objects, point, false);
}
void moveBy(Runtime &runtime, Value objects, Point distance) {
    move(runtime, objects, distance, true);
}

// ---- Viewers ----

void openViewers(Runtime &runtime, Value objects) {
    showOrMoveEach(runtime, objects, [&](Value object) {
        // An object without a viewer behind it is not opened, and no error is recorded at this
        // point.
        if (const Value viewer = viewerBehind(runtime, object)) runtime.shell.openViewer(runtime, viewer);
    });
}
void closeViewers(Runtime &runtime, Value objects) {
    showOrMoveEach(runtime, objects, [&](Value object) {
        if (const Value viewer = viewerBehind(runtime, object)) runtime.shell.closeViewer(runtime, viewer);
        // In a list the main window is skipped and the others are still closed, as the error is
        // gone before `showOrMoveEach` looks at it. Alone, the main window reports it.
        if (engine::isList(objects) && runtime.call.error.number == errorNumber::notForMainWindow)
            CDBRESETPLERR(runtime.call);
    });
}
// Takes one object, not a list. The viewer is selected first, and its window is activated only if
// that succeeded and the window has a handle.
void activate(Runtime &runtime, Value object) {
    const Value viewer = viewerBehind(runtime, object);
    if (!viewer) return CDBSETPLERR(runtime.call, errorNumber::noLongerValid, object);
    if (!runtime.shell.selectViewer(runtime, viewer)) return;
    const auto frame = runtime.shell.windowProperty(runtime, viewer, property::windowhandle);
    // Only the low 16 bits of the property make up the handle.
    if (frame) SetActiveWindow(platform::Window(static_cast<uint16_t>(frame->integer())));
}
void removeScript(Runtime &runtime, Value objects) {
    // Lives until the loop has ended, so the changes to all the objects of one command fall into
    // the same group.
    const engine::UndoGroup together(runtime.call.client);
    showOrMoveEach(runtime, objects, [&](Value object) { RemoveScriptText(runtime, object); });
}
// A new viewer shows the page on which it has been made.
Value newObject(Runtime &runtime, uint16_t classId) {
    engine::CallRecord &call = runtime.call;
    if (classId != data::objectClass::Viewer) return CDBSETPLERR(call, notInThisVersion), engine::nullValue;
    const auto id = SendObjectMessage(runtime, call.book, data::objectMessage::newViewer, classId);
    if (!id) return engine::nullValue;
    const Value viewer = VALUENEWGRAPHIC(call, call.book, classId, static_cast<uint32_t>(*id));
    // The page is stored by its name, as text, and read from the call before the property is set.
    const std::string_view page = textOf(call, OBJECTNAME(call, call.page, 0));
    SetObjectProp(runtime, viewer, property::defaultpage, &page);
    return viewer;
}

// The names by which routines are found. Those for `openViewer` and `closeViewer` lead to
// functions that take lists too.
constexpr Binding list[] = {
    {"show", bind<show>},
    {"showAt", bind<showAt>},
    {"hide", bind<hide>},
    {"moveTo", bind<moveTo>},
    {"moveBy", bind<moveBy>},
    {"showAs", bind<showAs>},
    {"openViewer", bind<openViewers>},
    {"closeViewer", bind<closeViewers>},
    {"activateObject", bind<activate>},
    {"new", bind<newObject>},
    {"removeScript", bind<removeScript>},
};

} // namespace

// Declared extern so that the const table can be used outside this file.
extern constinit const std::span<const Binding> showingRoutines = list;

} // namespace app
