// Objects that scripts draw on the page.
#include "app/runtime/builtin.h"
#include "app/runtime/objects/object_calls.h"
#include "engine/status.h"

namespace app {
namespace {

using engine::Point;

constexpr uint16_t wrongVertices = 8043, tooSmall = 8175;

// The keys that may be held while drawing do not change what is drawn along given points. The first of them
// stands in the table of routines as well, before all.
void draw(Runtime &runtime, uint16_t classId, uint16_t, uint16_t, Point, Span<Point> drawn) {
    engine::CallRecord &call = runtime.call;
    std::vector<engine::PagePoint> points;
    for (size_t i = 0; i < drawn.size(); ++i) points.push_back({drawn[i].x, drawn[i].y});
    const engine::Reference object(CDBNEWOBJECT(call, call.client, classId, points, runtime.drawing));
    switch (call.status) {
    case 0: return tellObject(runtime, object, message::make);
    case engine::status::numberOutOfRange: return CDBSETPLERR(call, wrongVertices);
    case engine::status::objectWithoutSize: return CDBSETPLERR(call, tooSmall);
    default: return CDBSETPLERR(call, call.status);
    }
}

constexpr Binding list[] = {bind<builtin::draw, draw>};

} // namespace

extern constinit const std::span<const Binding> drawingRoutines = list;

} // namespace app
