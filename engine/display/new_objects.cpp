/*
 * Makes a new object on the current page from points and a drawing style, and returns a reference
 * to it. The record is created first, then styled, placed, numbered, put in front of the layer's
 * list and finally given its shape. The status in `call` steers all this: once it is set, the
 * object is taken back and no value returned.
 */
#include "engine/display/new_objects.h"

#include "engine/core/class_table.h"
#include "engine/core/clients.h"
#include "engine/core/references.h"
#include "engine/display/damage.h"
#include "engine/display/object_list.h"
#include "engine/display/object_points.h"
#include "engine/display/page_object.h"
#include "engine/display/record_styles.h"
#include "engine/display/view.h"

namespace engine {
namespace {

constexpr size_t mostPoints = 512;

bool isArc(const PageObject &object) {
    return classOf(&object) == objectClass::Arc || classOf(&object) == objectClass::Pie;
}

// Whether the points give an object of the class any size. A line may be flat.
bool haveSize(const PageObject &object, const PageRect &bounds) {
    const bool mayBeFlat = classFacts(&object).is(classMark::lineEnds);
    return mayBeFlat ? bounds.width() || bounds.height() : bounds.width() && bounds.height();
}

// The pointers are null for styles that the class doesn't have, and those are skipped.
bool giveStyle(CallRecord &call, PageObject &object, const DrawingStyle &style) {
    const RecordStyles styles(&object);
    if (styles.stroke) *styles.stroke = storedColor(style.stroke);
    if (styles.fill) *styles.fill = storedColor(style.fill);
    if (styles.penIndex) *styles.penIndex = style.lineStyle;
    if (styles.pattern) *styles.pattern = style.pattern;
    return !call.status;
}

void giveShape(CallRecord &call, PageObject &object, std::span<const PagePoint> points,
               const DrawingStyle &style) {
    const ObjectCreationContext tool{.lineEnds = style.lineEnds};
    const PageRect corners{points.front().x, points.front().y, points.back().x, points.back().y};
    // The index is 0 or 1: with only two points the first one stands twice, so an arc still gets
    // its three.
    const PagePoint course[] = {points.front(), points[points.size() > 2], points.back()};
    const void *const drawn = isArc(object) ? static_cast<const void *>(course) : &corners;
    DispatchSend(call, &object, objectMessage::initialise, &tool, drawn);
    // The two properties take their arguments in opposite order: the count first for polysides,
    // the points first for vertices.
    if (classOf(&object) == objectClass::Polygon)
        DispatchSet(call, &object, property::polysides, points.size(), points.data());
    else if (hasVertexList(object))
        DispatchSet(call, &object, property::vertices, points.data(), points.size());
}

// Undoes a half-made object: out of the list first, then destroyed, then its memory freed if the
// place still holds a record. The place is noted beforehand, as the object can't be asked later.
// An own call record keeps the caller's error from being overwritten.
void discard(PageObject &object, std::byte *layer, bool isInList) {
    CallRecord own;
    const Near<PageObject> place(placeOf(object));
    if (isInList) DispatchSend(own, layer, objectMessage::removeObject, placeOf(object));
    DispatchSend(own, &object, objectMessage::destroy);
    if (nearRecord(layer, place)) OBJFREENEAR(own, layer, place);
}

} // namespace

Value CDBNEWOBJECT(CallRecord &call, Client client, uint16_t classId, std::span<const PagePoint> points,
                   const DrawingStyle &style) {
    call.status = 0;
    const Thread *const thread = threadOf(client);
    if (!thread || !thread->layer()) return fail(call, status::notAllowedNow), noValue;
    // Record fields go to the background whenever the page has one, whichever layer is current.
    const LayerPointer layer(classId == objectClass::RecordField && thread->page->background
                                 ? thread->page->background
                                 : thread->layer());
    // Two points are the least that giveShape needs, as it reads the first, the last and sometimes
    // the second.
    if (points.size() > mostPoints || points.size() < 2) return fail(call, status::numberOutOfRange), noValue;

    PageObject *const object = NewPageObjectRecord(call, layer->record, classId);
    if (!object) return noValue;
    const PageRect bounds = PointsBounds(points);
    bool isInList = false;
    if (!classFacts(object).is(classMark::creatable))
        fail(call, status::noClass);
    else if (!haveSize(*object, bounds))
        fail(call, status::objectWithoutSize);
    else if (giveStyle(call, *object, style)) {
        placeObject(*object, bounds);
        object->id = static_cast<uint32_t>(DispatchSend(call, layer->record, objectMessage::nextId));
        constexpr uint16_t front = UINT16_MAX;
        if (!call.status)
            DispatchSend(call, layer->record, objectMessage::insertObject, front, placeOf(*object));
        // Remembered apart from the status, because giveShape can still fail once the object is in
        // the list, and discard must then remove it there too.
        isInList = !call.status;
        if (isInList) giveShape(call, *object, points, style);
    }
    if (call.status) {
        discard(*object, layer->record, isInList);
        return noValue;
    }
    DamageObject(*object, change::picture);
    return ReferenceFromObject(call, object);
}

} // namespace engine
