// The root of all classes that extensions bring, *QvxBase*.
#include "engine/clients/clients.h"
#include "engine/editing/focus.h"
#include "engine/engine_start.h"
#include "engine/extensions/extension.h"
#include "engine/objects/object_geometry.h"
#include "platform/drawing.h"
#include "platform/metrics.h"

namespace engine {
namespace {

using data::ExtensionObject;

void drawPlaceholder(const ExtensionObject &object, PaintRecord *paint) {
    const platform::Rect box = BoundsToPixels(onPage(object.bounds));
    platform::Rectangle(paint->hdc(), box.left, box.top, box.right, box.bottom);
    // Rectangle leaves out the right and bottom edges, so the last pixels of the box lie one
    // before them. In a box from 0,0 to 10,10 the falling line runs from 0,0 to 9,9 and the rising
    // one from 0,9 to 9,0.
    const std::array<platform::Point, 2> falling{{{box.left, box.top}, {box.right - 1, box.bottom - 1}}},
        rising{{{box.left, box.bottom - 1}, {box.right - 1, box.top}}};
    platform::Polyline(paint->hdc(), falling);
    platform::Polyline(paint->hdc(), rising);
}

// Flat objects can be hit, too.
bool pointInObject(const ExtensionObject &object, Point point) {
    PageRect bounds = onPage(object.bounds);
    // An object without any extent can't be hit. One that is flat in a single direction gets the
    // thickness of a pixel: a line from 100,50 to 900,50 is hit between 50 and 50 plus one pixel.
    // All four edges count as inside.
    if (!bounds.width() && !bounds.height()) return false;
    if (!bounds.width()) bounds.right += pixelsAcross(1);
    if (!bounds.height()) bounds.bottom += pixelsDown(1);
    return point.x >= bounds.left && point.x <= bounds.right && point.y >= bounds.top &&
           point.y <= bounds.bottom;
}

// One pixel more than the bounds on each side.
Rect paintBounds(const ExtensionObject &object) {
    PageRect bounds = onPage(object.bounds);
    platform::InflateRect(bounds, pixelsAcross(1), pixelsDown(1));
    const data::StoredRectangle within = stored(bounds);
    return {within.left, within.top, within.right, within.bottom};
}

int kind(const ExtensionObject &) {
    return 17;
}

// Of the view that shows the object; one in the active window comes first.
const Instance *viewOf(const AnyRequest &object, Client wanted) {
    // The search for the layer reports here, so that a failure doesn't reach the status of the
    // request.
    CallRecord own;
    if (const Instance *const given = instanceOf(wanted)) return given;
    const LayerPointer layer = layerOfObject(own, object.record);
    if (!layer) return context().instance;
    const std::vector<Client> showing = instancesShowing(*layer);
    const Client focused = instanceWithFocus();
    // The focus counts only if its view shows the layer of this object; otherwise the first view
    // that shows it is taken, and the current instance if there is none.
    if (std::ranges::find(showing, focused) != showing.end()) return instanceOf(focused);
    return showing.empty() ? context().instance : instanceOf(showing.front());
}
platform::Window instanceWindow(AnyRequest &object, Client instance) {
    const Instance *const view = viewOf(object, instance);
    return view ? view->window : platform::Window();
}
int64_t viewRegistration(AnyRequest &object, Client instance) {
    const Instance *const view = viewOf(object, instance);
    return view ? view->registration : 0;
}

// The highest bit tells the two sorts of colour apart: 0x80000005 asks the system for its colour
// 5, while 0x123456 is used as it is. Only the low 16 bits make the number.
int prepareColors(const ExtensionObject &object, const ControlColors *control) {
    const auto shown = [](ColorRef color) {
        return color >> 31 ? platform::GetSysColor(static_cast<int>(color & 0xFFFF)) : color;
    };
    platform::SelectObject(control->context, displayMetrics().defaultFont);
    platform::SetTextColor(control->context, shown(control->text));
    platform::SetBkColor(control->context, shown(control->ground));
    return object.brush;
}

void focus(const ExtensionObject &object, MessageValue how, MessageValue mode) {
    showFocusFrame(object, how, mode, onPage(object.bounds));
}

// Nobody knows what else the record may lead to.
int none(const ExtensionObject &) {
    return 0;
}

// The answer 0 of none has two effects: for copyBlocks it keeps a page from being packed until a
// class answers for its own records, and for takesFocus it leaves the object without the focus.
constexpr MessageAnswer messages[] = {
    answer<objectMessage::draw, drawPlaceholder>, answer<objectMessage::pointInObject, pointInObject>,
    answer<objectMessage::copyBlocks, none>,      answer<objectMessage::prepareColors, prepareColors>,
    answer<objectMessage::focus, focus>,
};
constexpr PropertyAccess properties[] = {
    has<property::paintBounds, paintBounds>,
    has<property::extensionKind, kind>,
    has<property::instanceWindow, instanceWindow>,
    has<property::viewRegistration, viewRegistration>,
    has<property::takesFocus, none>,
};

} // namespace

// With constinit the table is complete before any initialiser runs at the start of the program, so
// other static objects may refer to it whatever their order.
constinit const ClassProcedures extensionObjectClass{&pageObjectClass, messages, properties};

} // namespace engine
