// Objects that scripts draw on the page, and copy to others.
#include "app/runtime/builtin.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/objects/object_calls.h"
#include "data/classes.h"
#include "data/default-handlers.h"
#include "engine/copying/copies.h"
#include "engine/status.h"
#include "engine/store/free_room.h"
#include "engine/values/objects.h"

namespace app {
namespace {

using engine::Point;
using engine::Value;

constexpr uint16_t tooSmall = 8175;

// The keys that may be held while drawing do not change what is drawn along given points.
void draw(Runtime &runtime, uint16_t classId, uint16_t, uint16_t, Span<Point> drawn) {
    engine::CallRecord &call = runtime.call;
    std::vector<engine::PagePoint> points;
    for (size_t i = 0; i < drawn.size(); ++i) points.push_back({drawn[i].x, drawn[i].y});
    // Shapes with two points grow around the first one. A polygon always does.
    if (runtime.switches.drawsFromCenter && points.size() == 2 && classId != data::objectClass::Polygon)
        points[0] = points[0] + (points[0] - points[1]);
    const engine::Reference object(callWithRoom(
        call, [&] { return CDBNEWOBJECT(call, call.client, classId, points, styleOfNewObjects(runtime)); }));
    switch (call.status) {
    case 0: runtime.hasSelectedObjects = true; return tellObject(runtime, object, message::Make);
    case engine::status::numberOutOfRange: return CDBSETPLERR(call, errorNumber::wrongVertices);
    case engine::status::objectWithoutSize: return CDBSETPLERR(call, tooSmall);
    default: return CDBSETPLERR(call, call.status);
    }
}

Value copyObject(Runtime &runtime, Value object, Value place) {
    engine::CallRecord &call = runtime.call;
    const Value source = objectBehind(runtime, object), destination = objectBehind(runtime, place);
    if (!source || !destination) return engine::nullValue;
    const engine::Reference copy(
        callWithRoom(call, [&] { return CDBCOPYOBJECTVALUE(call, source, destination); }));
    if (!copy) return engine::nullValue;
    if (Value(copy).referenceClass() != data::objectClass::Viewer) tellObject(runtime, copy, message::Make);
    if (!runtime.errors.leavesAll) CDBRESETPLERR(call); // the copy is there, whatever its script has done
    return VALUEFROMCDBVALUE(call, copy);
}

constexpr Binding list[] = {
    {"draw", bind<draw>},
    {"copyobject", bind<copyObject>},
};

} // namespace

engine::DrawingStyle styleOfNewObjects(const Runtime &runtime) {
    engine::DrawingStyle style = runtime.drawing;
    style.isDirect = runtime.switches.drawsDirect;
    style.isTransparent = runtime.switches.drawsTransparent;
    style.usesWindowsColors = runtime.switches.usesSystemColors;
    return style;
}

extern constinit const std::span<const Binding> drawingRoutines = list;

} // namespace app
