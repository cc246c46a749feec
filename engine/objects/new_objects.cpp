/*
 * Makes new page objects, either in one call from finished points (CDBNEWOBJECT) or in steps that
 * follow a hand (CDBSENDCREATE). Both find the layer, make a styled record, shape it, put it on
 * the page and end in reportObject, which records one undoable change and selects the object.
 * Between the steps the shared Drawing remembers which client draws which object. Undo is
 * suspended while an object is built, and one that fails is discarded again, with its status kept
 * for the caller.
 */
#include "engine/objects/new_objects.h"

#include "data/commands.h"
#include "engine/classes/class_table.h"
#include "engine/clients/reference_table.h"
#include "engine/clients/references.h"
#include "engine/clients/target.h"
#include "engine/display/paint_pass.h"
#include "engine/display/record_styles.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/objects/object_changes.h"
#include "engine/objects/object_list.h"
#include "engine/objects/object_points.h"
#include "engine/objects/page_object.h"
#include "platform/machine.h"
#include "utilities/fatal.h"
#include "utilities/units.h"

#include <optional>

namespace engine {
namespace {

constexpr size_t mostPoints = 512;

// These two are initialised from three points, the other classes from two corners.
bool isArc(const PageObject &object) {
    return classOf(&object) == objectClass::Arc || classOf(&object) == objectClass::Pie;
}

// Whether its points give it any size. A line may be flat.
bool hasSize(PageObject &object) {
    // Lines need a width or a height, other classes both: from (100, 100) to (100, 300) the width
    // is 0 and the height 200, enough for a line but not for a rectangle.
    const PageRect bounds = PointsBounds(VerticesToPage(object));
    const bool mayBeFlat = classFacts(&object).is(classMark::lineEnds);
    return mayBeFlat ? bounds.width() || bounds.height() : bounds.width() && bounds.height();
}

// Needs at least two points, which CDBNEWOBJECT has checked. The corners keep the order in which
// they were drawn, so left may exceed right, and the direction of a line isn't lost.
void giveShape(CallRecord &call, PageObject &object, std::span<const PagePoint> points,
               const DrawingStyle &style) {
    const PageRect corners{points.front().x, points.front().y, points.back().x, points.back().y};
    // The comparison serves as an index: with three points or more the second is taken as the
    // first move, with two the start is repeated.
    const PagePoint course[] = {points.front(), points[points.size() > 2], points.back()};
    // The message gets a bare address, and what lies there depends on the class: three points for
    // arcs, a rectangle otherwise. Both are locals, valid only during the send.
    const void *const drawn = isArc(object) ? static_cast<const void *>(course) : &corners;
    DispatchSend(call, &object, objectMessage::initialise, &style, drawn);
    if (classOf(&object) == objectClass::Polygon) {
        std::vector<PagePoint> vertices(points.begin(), points.end());
        // Two points are a centre and a corner, from which the corners are worked out for
        // style.sides; more points are the corners themselves.
        if (points.size() == 2)
            vertices = utilities::COMPUTEPOLYPOINTS(points.front(), points.back(), style.sides);
        // Count first, then address; property::vertices below takes them the other way round.
        DispatchSet(call, &object, property::polysides, vertices.size(), vertices.data());
    } else if (hasVertexList(object))
        DispatchSet(call, &object, property::vertices, points.data(), points.size());
}

// Where objects of a class are drawn: record fields lie on the background. Null, with a status, when the
// client shows nothing.
Layer *layerFor(CallRecord &call, Client client, uint16_t classId) {
    if (!CdbEnterClient(call, client, ClientKind::any)) return nullptr;
    const Thread &thread = *context().thread;
    if (thread.shows == Thread::Shows::nothing) return fail(call, status::notAllowedNow), nullptr;
    return classId == objectClass::RecordField ? thread.page->background : thread.layer();
}

// With the looks of the tool but no shape yet, and not yet on its page: there others learn of it, who may do
// anything.
PageObject *makeObject(CallRecord &call, const Layer &layer, uint16_t classId, const PageRect &bounds,
                       const DrawingStyle &style) {
    PageObject *const object = NewPageObjectRecord(call, layer.record, classId);
    if (!object) return nullptr;
    // The facts are read from the record, so it has to exist before its class can be refused. It
    // is in no list yet, hence the false.
    if (!classFacts(object).is(classMark::creatable))
        return DiscardNewObject(*object, layer.record, false), fail(call, status::noClass), nullptr;
    giveStyle(*object, style);
    placeObject(*object, bounds);
    return object;
}

// False, with a status: it has gone again.
bool addToPage(CallRecord &call, const Layer &layer, PageObject &object) {
    // A status left by the shaping counts as well: such an object isn't put on the page at all.
    if (!call.status && PutInFront(call, layer.record, object)) return true;
    const uint8_t status = call.status;
    DiscardNewObject(object, layer.record, false);
    return fail(call, status);
}

// It can be undone, and is selected.
void reportObject(Client client, Layer &layer, uint32_t id) {
    // The change notes the selection of this moment, which undo brings back, so it has to be
    // recorded before the new object is selected.
    RecordNewObjects(layer, {&id, 1});
    const Thread *const thread = threadOf(client);
    // If the client shows another layer by now, its selection belongs to other objects and stays
    // as it is.
    if (!thread || thread->layer() != &layer) return;
    selectObjects(client, {id});
    reportSelection(client);
}

} // namespace

void giveStyle(PageObject &object, const DrawingStyle &style) {
    setFlag(object.displayFlags, displayFlag::transparent, style.isTransparent);
    setFlag(object.displayFlags, displayFlag::direct, style.isDirect);
    setFlag(object.displayFlags, displayFlag::windowsColors, style.usesWindowsColors);
    // Each of these pointers is null where the class has no such style.
    const RecordStyles styles(&object);
    if (styles.stroke) *styles.stroke = storedColor(style.stroke);
    if (styles.fill) *styles.fill = storedColor(style.fill);
    if (styles.penIndex) *styles.penIndex = style.lineStyle;
    if (styles.pattern) *styles.pattern = style.pattern;
}

Value CDBNEWOBJECT(CallRecord &call, Client client, uint16_t classId, std::span<const PagePoint> points,
                   const DrawingStyle &style) {
    const LayerPointer layer(layerFor(call, client, classId));
    if (!layer) return noValue;
    // Checked before a record is made, so there is nothing to discard. The shaping needs a first
    // and a last point.
    if (points.size() > mostPoints || points.size() < 2) return fail(call, status::numberOutOfRange), noValue;
    const KeepInMemory atWork(layer->record);
    // An optional, so that the suspension can end before reportObject, whose change has to be
    // recorded.
    std::optional<UndoSuspended> building(std::in_place);
    PageObject *const object = makeObject(call, *layer, classId, PointsBounds(points), style);
    if (!object) return noValue;
    // Copied now, since those who learn of the object in addToPage may do anything with it, even
    // remove it.
    const uint32_t id = object->id;
    giveShape(call, *object, points, style);
    // An earlier status says more about the failure and isn't replaced.
    if (!call.status && !hasSize(*object)) fail(call, status::objectWithoutSize);
    if (!addToPage(call, *layer, *object)) return noValue;
    building.reset();
    reportObject(client, *layer, id);
    return referenceTo(call, *layer, classId, id);
}

// ---- By hand ----

namespace {

// Kept in shared storage, as the steps of one drawing come in separate calls.
struct Drawing {
    Client client;
    Reference object; // none: nothing is being drawn
};

int64_t startDrawing(CallRecord &call, Client client, const DrawingStart &start) {
    const LayerPointer layer(layerFor(call, client, start.classId));
    if (!layer) return 0;
    const UndoSuspended building;
    // The object has no size yet and goes onto the page like that; endDrawing checks the size.
    const PageRect place{start.at.x, start.at.y, start.at.x, start.at.y};
    PageObject *const object = makeObject(call, *layer, start.classId, place, start.style);
    if (!object) return 0;
    const uint32_t id = object->id;
    // The number of corners is settled before the first move: with 5 sides, five vertices that all
    // lie at the start.
    if (start.classId == objectClass::Polygon)
        ReplaceVertices(call, *object, std::vector<PagePoint>(start.style.sides, start.at));
    if (!call.status) DispatchSend(call, object, objectMessage::initialise, &start.style);
    if (!addToPage(call, *layer, *object)) return 0;
    // Set last, so that a start that fails isn't taken for a drawing in progress.
    platform::shared<Drawing>() = {client, Reference(referenceTo(call, *layer, start.classId, id))};
    return 1;
}

void endDrawing(CallRecord &call, Client client, const Target &target, bool keep) {
    auto &object = *reinterpret_cast<PageObject *>(target.record());
    // Forgotten first, so that a call made while the object is reported or removed finds no
    // drawing in progress.
    platform::shared<Drawing>() = {};
    if (keep && !call.status && !hasSize(object)) fail(call, status::objectWithoutSize);
    if (keep && !call.status) return reportObject(client, *target.layer(), object.id);
    const uint8_t status = call.status;
    // Here the object is in the list of its page already, hence the true.
    DiscardNewObject(object, target.layer()->record, true);
    call.status = status;
}

} // namespace

int64_t CDBSENDCREATE(CallRecord &call, Client client, uint16_t step, MessageValue a, MessageValue b) {
    if (!CdbEnterClient(call, client, ClientKind::any)) return 0;
    const Drawing &drawing = platform::shared<Drawing>();
    const bool isStart = step == data::command::drawStart || step == data::command::drawStartAlternate;
    if (isStart) {
        // What another client has not finished before its page went is forgotten.
        if (drawing.object && Target(call, drawing.object)) return fail(call, status::notAllowedNow);
        return startDrawing(call, client, *a.to<const DrawingStart>());
    }
    if (!drawing.object || drawing.client != client) return fail(call, status::notAllowedNow);
    const Target target(call, drawing.object);
    // The object has gone by other means. The drawing is forgotten, so that a new one can start.
    if (!target) {
        platform::shared<Drawing>() = {};
        return 0;
    }
    int64_t answer = 0;
    switch (step) {
    case data::command::drawEnd:
    case data::command::drawEndQuiet: endDrawing(call, client, target, a != 0); break;
    case objectMessage::dragStart:
    case objectMessage::dragStep:
    case objectMessage::dragStartCentred:
    case objectMessage::dragStepCentred:
    case objectMessage::appendVertex: {
        // Single steps leave no changes to undo; the finished object is recorded as a whole.
        const UndoSuspended building;
        answer = DispatchSend(call, target.record(), step, a, b);
        // Too many points only refuse this step, and the hand can go on. After any other status
        // the object is thrown away and the drawing has ended.
        if (call.status && call.status != status::numberOutOfRange) {
            const uint8_t status = call.status;
            endDrawing(call, client, target, false);
            call.status = status;
        }
        break;
    }
    default: utilities::QUORVANEFATAL(__FILE__, __LINE__);
    }
    // The screens are brought up to date after a failed step too, and the status of the step has
    // to outlast that.
    const uint8_t status = call.status;
    CDBSYNCSCREENS(call, client);
    call.status = status;
    return answer;
}

} // namespace engine
