// The fixture of tests with objects on a page: they are made as scripts get them, and can be painted.
#pragma once

#include "engine/books/books_test_fixture.h"
#include "engine/display/painting.h"
#include "engine/display/record_styles.h"
#include "engine/objects/object_changes.h"
#include "engine/objects/object_list.h"
#include "engine/objects/object_points.h"
#include "engine/objects/page_object.h"

#include <vector>

namespace platform { // for messages of failed tests

// GoogleTest finds PrintTo through the namespace of its argument, so these must stand in platform
// and not in engine.
inline void PrintTo(const Point &point, std::ostream *out) {
    *out << point.x << ',' << point.y;
}
inline void PrintTo(const Rect &rect, std::ostream *out) {
    *out << rect.left << ',' << rect.top << ',' << rect.right << ',' << rect.bottom;
}

} // namespace platform

namespace engine {

class PageTest : public BookTest {
protected:
    // Shows the first page before the test body runs, so that layer already points to a page that
    // add can use.
    PageTest() {
        CDBVIEWPAGE(call, client, pageKind::first);
        layer = threadOf(client)->page;
    }

    // With a thin black line, and white inside.
    template<class Record = data::PageObject>
    Record &add(uint16_t classId, const PageRect &bounds) {
        PageObject *const object = NewPageObjectRecord(call, layer->record, classId);
        EXPECT_NE(object, nullptr) << int{call.status};
        object->fillColor = {255, 255, 255, 0};
        // The pointers are null for classes without a pen or pattern, hence the checks before
        // writing.
        const RecordStyles styles(object);
        if (styles.penIndex) *styles.penIndex = lineStyle::hairline;
        if (styles.pattern) *styles.pattern = fillPattern::solidFill;
        placeObject(*object, bounds);
        EXPECT_TRUE(PutInFront(call, layer->record, *object)) << int{call.status};
        // The cast is unchecked: a caller who names a Record must pass the classId that belongs to
        // it.
        return static_cast<Record &>(*object);
    }
    PageObject &add(uint16_t classId, const std::vector<PagePoint> &points) {
        // The object is first placed by the box around the points and then gets the points
        // themselves, a polygon through polysides and others through vertices.
        PageObject &object = add(classId, PointsBounds(points));
        set(object, classId == objectClass::Polygon ? property::polysides : property::vertices, points);
        return object;
    }

    bool set(PageObject &object, uint16_t property, MessageValue a, MessageValue b = {}) {
        DispatchSet(call, &object, property, a, b);
        return call.status == 0;
    }
    bool set(PageObject &object, uint16_t property, const std::vector<PagePoint> &points) {
        // The two properties take their arguments in opposite order: polysides wants the count
        // first, vertices the list first.
        const MessageValue count = points.size(), list = points.data();
        return property == property::polysides ? set(object, property, count, list)
                                               : set(object, property, list, count);
    }
    // Numbers come back as the result. For larger things, such as bounds or text, the caller
    // passes the address of a variable to be filled as a.
    int64_t get(PageObject &object, uint16_t property, MessageValue a = {}) {
        return DispatchGet(call, &object, property, a);
    }
    int64_t send(PageObject &object, uint16_t message, MessageValue a = {}, MessageValue b = {}) {
        return DispatchSend(call, &object, message, a, b);
    }

    std::string wordsIn(PageObject &field) {
        std::string text;
        get(field, property::text, &text);
        return text;
    }

    // All objects of the page, from the back to the front.
    void paint(platform::DeviceContext context) {
        DCState state(context);
        PaintRecord paint{.dcState = state};
        for (const ObjectPlace place : objectsOf(call, *layer->page()))
            DrawObject(call, paint, *nearRecord(layer->record, place));
    }

    // A test that reopens the book must clear this and fetch it again.
    LayerPointer layer;
};

} // namespace engine
