// Commands that show, hide and move objects. Each takes one object or a list, and stops at the first object
// with which it can't be done.
#include "app/runtime/builtin.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/shell.h"
#include "engine/core/navigation.h"

namespace app {
namespace {

using engine::Point;
using engine::Value;
namespace property = data::property;

constexpr uint16_t noLongerValid = 8089, notMovable = 8148, moved = 28;

template<class Action>
void eachObject(Runtime &runtime, Value objects, Action action) {
    engine::CallRecord &call = runtime.call;
    const uint32_t count = engine::isList(objects) ? STACKGETSIZE(call, objects) : 1;
    for (uint32_t i = 0; i < count; ++i) {
        const Value object = engine::isList(objects) ? STACKELEMENT(call, objects, i) : objects;
        action(object);
        if (call.error.number == notSupported || call.error.number == hasNoProperties) {
            CDBRESETPLERR(call);
            CDBSETPLERR(call, notMovable, object);
        }
        if (call.error) return;
    }
}

void setVisible(Runtime &runtime, Value objects, bool visible, const Point *place) {
    if (objects.isNull()) return CDBSETPLERR(runtime.call, noLongerValid, objects);
    eachObject(runtime, objects, [&](Value object) {
        if (!place || SetObjectProp(runtime, object, property::position, engine::pack(place->x, place->y)))
            SetObjectProp(runtime, object, property::visible, visible);
    });
}
void show(Runtime &runtime, Value objects) {
    setVisible(runtime, objects, true, nullptr);
}
void showAt(Runtime &runtime, Value objects, Point place) {
    setVisible(runtime, objects, true, &place);
}
void hide(Runtime &runtime, Value objects) {
    setVisible(runtime, objects, false, nullptr);
}

void move(Runtime &runtime, Value objects, Point point, bool isRelative) {
    if (objects.isNull() || (engine::isList(objects) && STACKGETSIZE(runtime.call, objects) == 0))
        return CDBSETPLERR(runtime.call, notMovable, objects);
    eachObject(runtime, objects, [&](Value object) {
        platform::Point place{point.x, point.y};
        if (isRelative) {
            const auto from = GetObjectProp(runtime, object, property::position);
            if (!from) return;
            place = place + engine::MessageValue(*from).point();
        }
        if (SetObjectProp(runtime, object, property::position,
                          engine::pack(engine::stored(place.x), engine::stored(place.y))))
            tellObject(runtime, object, moved);
    });
}
void moveTo(Runtime &runtime, Value objects, Point point) {
    move(runtime, objects, point, false);
}
void moveBy(Runtime &runtime, Value objects, Point distance) {
    move(runtime, objects, distance, true);
}

// Turns pages one after the other, as long as nothing stops it.
void flip(Runtime &runtime, uint16_t count) {
    for (; count > 0; --count)
        if (!runtime.shell.goToPage(runtime, engine::pageKind::nextUnskipped, runtime.call.page.word)) return;
}
void flipAll(Runtime &runtime) {
    const engine::Reference book(CDBBOOKOFVALUE(runtime.call, runtime.call.page));
    flip(runtime, static_cast<uint16_t>(GetObjectProp(runtime, book, property::pageCount).value_or(0)));
}

constexpr Binding list[] = {
    bind<builtin::show, show>,       bind<builtin::showAt, showAt>, bind<builtin::hide, hide>,
    bind<builtin::moveTo, moveTo>,   bind<builtin::moveBy, moveBy>, bind<builtin::flip, flip>,
    bind<builtin::flipAll, flipAll>,
};

} // namespace

extern constinit const std::span<const Binding> showingRoutines = list;

} // namespace app
