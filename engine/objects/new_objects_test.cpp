/*
 * Checks that objects drawn in one call and in steps come out alike, that refused or cancelled
 * ones leave nothing on the page, and that a drawn one can be undone and brought back. The fixture
 * plays the mouse through CDBSENDCREATE and writes what shows of an object into a string, so that
 * two objects can be compared.
 */
#include "engine/objects/new_objects.h"

#include "data/commands.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/objects/page_test_fixture.h"

#include <gtest/gtest.h>

namespace engine {
namespace {

namespace command = data::command;

class NewObjectTest : public PageTest {
protected:
    size_t count() { return objectsOf(call, *layer->page()).size(); }
    // New objects are put in front, which is the end of the list, so the last one is the newest.
    PageObject &newest() { return *nearRecord(layer->record, objectsOf(call, *layer->page()).back()); }

    // As the mouse draws it: down at the first point, moved through all others, and up.
    bool drawByHand(uint16_t classId, const std::vector<PagePoint> &points) {
        const DrawingStart start{classId, points.front(), style};
        CDBSENDCREATE(call, client, command::drawStart, &start);
        if (call.status) return false;
        int64_t held = 0;
        // Read from the record that drawStart has made. A Polygon takes the number of its corners
        // from the style, so no points are added to it by hand.
        const bool hasPoints = hasOwnPoints(newest()),
                   isMany = hasVertexList(newest()) && !isRegular(classId);
        // Starts at 1, as drawStart has set the first point. A path of three points gives
        // dragStart, appendVertex and dragStep.
        for (size_t i = 1; i < points.size() && !call.status; ++i) {
            if (isMany && i > 1) CDBSENDCREATE(call, client, objectMessage::appendVertex);
            // The way from the last point, not a place: (100, 100), (400, 500), (900, 200) become
            // moves by (300, 400) and (500, -300).
            const PagePoint by{points[i].x - points[i - 1].x, points[i].y - points[i - 1].y};
            held = CDBSENDCREATE(call, client,
                                 hasPoints && i == 1 ? objectMessage::dragStart : objectMessage::dragStep,
                                 pack(by.x, by.y), held);
        }
        // A failed step is left as it is, so that the test can read its status.
        if (!call.status) CDBSENDCREATE(call, client, command::drawEnd, true);
        return call.status == 0;
    }
    static bool isRegular(uint16_t classId) { return classId == objectClass::Polygon; }

    // What shows.
    std::string look(PageObject &object) {
        std::string text = std::to_string(object.strokeColor.red) + ":";
        const PageRect bounds = onPage(object.bounds);
        for (const int side : {bounds.left, bounds.top, bounds.right, bounds.bottom})
            text += " " + std::to_string(side);
        for (const PagePoint point : VerticesToPage(object))
            text += " (" + std::to_string(point.x) + "," + std::to_string(point.y) + ")";
        return text;
    }

    DrawingStyle style{.stroke = 0x0000FF, .sides = 5};
};

TEST_F(NewObjectTest, ScriptsAndHandsDrawTheSame) {
    using Points = std::vector<PagePoint>;
    // The points of back run from the lower right corner to the upper left, so both ways of
    // drawing must also treat reversed corners alike. The middle point of course gives arcs their
    // first move.
    const Points corners{{1000, 1000}, {1900, 1600}}, back{{1900, 1600}, {1000, 1000}},
        course{{1000, 1000}, {1300, 1010}, {1900, 1600}}, path{{100, 100}, {400, 500}, {900, 200}};
    struct Case {
        uint16_t classId;
        Points points;
    };
    const Case cases[] = {
        {objectClass::Rectangle, corners}, {objectClass::Rectangle, back},
        {objectClass::Ellipse, corners},   {objectClass::RoundedRectangle, back},
        {objectClass::Line, corners},      {objectClass::Line, back},
        {objectClass::Arc, course},        {objectClass::Pie, course},
        {objectClass::Polygon, corners},   {objectClass::AngledLine, path},
        {objectClass::Curve, path},        {objectClass::IrregularPolygon, path},
        {objectClass::Button, corners},    {objectClass::Field, corners},
        {objectClass::Field, back},
    };
    for (const Case &one : cases) {
        SCOPED_TRACE(one.classId);
        ASSERT_TRUE(drawByHand(one.classId, one.points)) << int{call.status};
        // Taken now, because newest means the other object as soon as that is made.
        const std::string byHand = look(newest());
        const Reference object(CDBNEWOBJECT(call, client, one.classId, one.points, style));
        ASSERT_TRUE(object) << int{call.status};
        EXPECT_EQ(look(newest()), byHand);
        EXPECT_EQ(CDBGETSELECTPROP(call, client, property::idNumber), newest().id);
    }
}

TEST_F(NewObjectTest, NothingStaysOfWhatIsNotWanted) {
    const DrawingStart start{objectClass::Rectangle, {100, 100}, style};
    CDBSENDCREATE(call, client, command::drawStart, &start);
    // The first drawing survives this refusal, and is ended below without being kept.
    CDBSENDCREATE(call, client, command::drawStart, &start);
    EXPECT_EQ(call.status, 19) << "one at a time";
    CDBSENDCREATE(call, client, command::drawEnd, false);
    EXPECT_EQ(count(), 0U);
    // The width is 0 and the height 200, which a rectangle may not have. This comes out only at
    // drawEnd, when the object is already on the page and has to be removed.
    EXPECT_FALSE(drawByHand(objectClass::Rectangle, {{100, 100}, {100, 300}}));
    EXPECT_EQ(call.status, 111);
    EXPECT_EQ(count(), 0U);
    CDBSENDCREATE(call, client, objectMessage::dragStep, pack(1, 1));
    EXPECT_EQ(call.status, 19) << "nothing is being drawn";

    // Nobody could see, select or clear an object of a class that isn't written yet.
    const std::vector<PagePoint> corners{{0, 0}, {900, 900}};
    for (const auto &facts : data::classes) {
        // The classes left over are marked as creatable but have no procedures, so their refusal
        // can't rest on the check of that mark in makeObject.
        if (builtInProcedures(facts.id) || !(facts.marks & classMark::creatable)) continue;
        EXPECT_FALSE(CDBNEWOBJECT(call, client, facts.id, corners, style)) << facts.name;
        EXPECT_EQ(count(), 0U);
    }
}

TEST_F(NewObjectTest, CanBeUndone) {
    ASSERT_TRUE(drawByHand(objectClass::Ellipse, {{100, 100}, {500, 300}}));
    const std::string before = look(newest());
    for (int round = 0; round < 2; ++round) {
        // The first undo removes the object and records the way back, so the second brings it
        // again. Another round shows that a restored object can go and return once more.
        CDBSENDUNDO(call, client, command::undo);
        EXPECT_EQ(count(), 0U);
        CDBSENDUNDO(call, client, command::undo);
        ASSERT_EQ(count(), 1U);
        EXPECT_EQ(look(newest()), before);
    }
}

} // namespace
} // namespace engine
