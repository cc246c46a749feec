/*
 * Tests how objects take and keep their shape: handles that cross, turns and flips, curves cut
 * into lines, arcs, drawing by mouse, vertices and line ends. Objects are made on a test page and
 * driven mostly by the messages and properties that the engine itself uses. The results are
 * compared in page units, so many expected numbers follow from simple sums of the movements sent.
 */
#include "engine/objects/object_handles.h"

#include "engine/display/hit_testing.h"
#include "engine/objects/object_transforms.h"
#include "engine/objects/page_test_fixture.h"
#include "engine/objects/shapes/curve_lines.h"

namespace engine {
namespace {

class Geometry : public PageTest {
protected:
    // The property answers both coordinates in one value, x in the low half and y in the high
    // half. The casts to int16_t keep negative ones negative.
    Point at(PageObject &object, int index) {
        const MessageValue point = get(object, property::vertexAt, index);
        return {static_cast<int16_t>(point.lo()), static_cast<int16_t>(point.hi())};
    }
};

TEST_F(Geometry, PullsHandlesPastTheOppositeSide) {
    struct Case {
        int handle, dx, dy, lineWidth;
        PageRect result;
        int held;
    };
    const int pixel = displayMetrics().pixelWidth;
    // In the second case the 50 across is ignored, because handle 1 moves just the top. In the
    // third the top goes from 0 to 150, past the bottom at 100: the bottom follows to 150, the top
    // stops at 100, and handle 1 becomes 6.
    const Case cases[] = {
        {7, 10, 20, 0, {0, 0, 110, 120}, 7},
        {1, 50, 30, 0, {0, 30, 100, 100}, 1},
        {1, 0, 150, 0, {0, 100, 100, 150}, 6},
        {0, 150, 150, 0, {100, 100, 150, 150}, 7},
        {4, -130, 0, 0, {-30, 0, 0, 100}, 3},
        // A frame of 3 pixels keeps its room.
        {4, -90, 0, 3, {0, 0, 4 * pixel, 100}, 4},
    };
    PageObject &object = add(objectClass::Rectangle, {0, 0, 100, 100});
    for (const Case &one : cases) {
        PageRect rect{0, 0, 100, 100};
        EXPECT_EQ(ResizeByHandle(object, one.handle, one.dx, one.dy, rect, one.lineWidth), one.held);
        EXPECT_EQ(rect, one.result) << one.handle << ' ' << one.dx << ' ' << one.dy << ": " << rect.left
                                    << ' ' << rect.top << ' ' << rect.right << ' ' << rect.bottom;
        PageRect wide{0, 0, 1000, 1000}; // ends a crossing that still goes on
        // With so much room `pull` clears its state in both directions. Otherwise a later case
        // that runs out of room would add its movement to the mouse position of an unfinished one.
        ResizeByHandle(object, 0, 0, 0, wide, 0);
        ResizeByHandle(object, 7, 0, 0, wide, 0);
    }
    PageRect rect{0, 0, 100, 100};
    // Both sides move by the same amount in opposite directions, so the width grows from 100 to
    // 120 and the height from 100 to 140, while the centre stays at 50, 50.
    EXPECT_EQ(ResizeSymmetric(object, 7, 10, 20, rect), 7);
    EXPECT_EQ(rect, (PageRect{-10, -20, 110, 120}));
}

TEST_F(Geometry, TurnsBackToTheSamePlace) {
    // The four rounds combine widths of 101 and 102 with heights of 50 and 51. An odd size puts
    // the centre between two units, where rounding could make the points drift.
    for (int odd = 0; odd < 4; ++odd) {
        const std::vector<PagePoint> points{{100, 100}, {201 + odd % 2, 120}, {140, 150 + odd / 2}};
        PageObject &object = add(objectClass::IrregularPolygon, points);
        for (int transform = 0; transform < transforms; ++transform) {
            // Transforms 4 and 6 come back after four times, the others after two.
            const int times = transform == 4 || transform == 6 ? 4 : 2;
            for (int i = 0; i < times; ++i) {
                EXPECT_EQ(send(object, objectMessage::transform, transform), 1);
                // Compares two truths: the points must match after the last time and must differ
                // after the earlier ones, so a transform that does nothing fails as well.
                EXPECT_EQ(VerticesToPage(object) == points, i == times - 1) << odd << ' ' << transform;
            }
        }
    }
    PageObject &box = add(objectClass::Rectangle, {100, 100, 200, 151});
    EXPECT_EQ(send(box, objectMessage::transform, static_cast<int>(Transform::turnLeft)), 1);
    // The box is 100 wide and 51 high, and a turn swaps the two.
    EXPECT_EQ(onPage(box.bounds).size(), (platform::Size{51, 100}));
    // A flip leaves a rectangle as it is, and the answer is 0 instead of 1.
    EXPECT_EQ(send(box, objectMessage::transform, static_cast<int>(Transform::flipVertically)), 0);
}

TEST_F(Geometry, CutsCurvesIntoStraightPieces) {
    const auto lineThrough = [](std::vector<PagePoint> points) {
        std::vector<PagePoint> line;
        CurveToLines(points, line);
        return line;
    };
    EXPECT_TRUE(lineThrough({{5, 5}}).empty());
    EXPECT_EQ(lineThrough({{0, 0}, {10, 10}}).size(), 2u);
    // The middle point lies on the straight line between the others, so no piece is needed for it.
    EXPECT_EQ(lineThrough({{0, 0}, {10, 10}, {20, 20}}), (std::vector<PagePoint>{{0, 0}, {20, 20}}));
    const auto curved = lineThrough({{0, 0}, {1000, 0}, {1000, 1000}, {500, 1500}});
    EXPECT_GT(curved.size(), 8u);
    // The first three points make a curve that ends at 1000, 1000. The fourth is left over and
    // joined by one straight line, so the end of the curve is the last point but one.
    EXPECT_EQ(curved[curved.size() - 2], (PagePoint{1000, 1000}));
    // The last point is left out, because x goes back there from 1000 to 500.
    for (size_t i = 1; i + 1 < curved.size(); ++i) {
        EXPECT_GE(curved[i].x, curved[i - 1].x);
        EXPECT_GE(curved[i].y, curved[i - 1].y);
    }
}

// ---- Arcs ----

TEST_F(Geometry, RunsArcsFromWhereTheMouseWentFirst) {
    // The second point gives the direction in which the mouse went first; the first and third are
    // the ends of the quarter.
    const PagePoint sideways[] = {{0, 0}, {10, 0}, {100, 100}}, down[] = {{0, 0}, {0, 10}, {100, 100}};
    auto &arc = add<data::Arc>(objectClass::Arc, {0, 0, 0, 0});
    send(arc, objectMessage::initialise, nullptr, sideways);
    // An arc that leaves 0, 0 sideways has its centre straight below. It is stored running
    // counterclockwise on the screen, so the place where the mouse began is its finish here, and
    // its start when the mouse went down first.
    EXPECT_EQ(onPage(arc.path.centre), (PagePoint{0, 100}));
    EXPECT_EQ(onPage(arc.path.start), (PagePoint{100, 100}));
    EXPECT_EQ(onPage(arc.path.finish), (PagePoint{0, 0}));
    // The bounds are those of the whole ellipse, with a radius of 100 around 0, 100, not of the
    // quarter.
    EXPECT_EQ(onPage(arc.bounds), (PageRect{-100, 0, 100, 200}));
    send(arc, objectMessage::initialise, nullptr, down);
    EXPECT_EQ(onPage(arc.path.centre), (PagePoint{100, 0}));
    EXPECT_EQ(onPage(arc.path.start), (PagePoint{0, 0}));
    EXPECT_EQ(onPage(arc.path.finish), (PagePoint{100, 100}));
}

// ---- Drawing with the mouse ----

TEST_F(Geometry, DrawsTheSameByStepsAsByPoints) {
    // Starts with an object of no size at `from`. The first step goes as dragStart, the later ones
    // as dragStep, and each is a movement from the last place, not a position.
    const auto draw = [&](uint16_t classId, PagePoint from, std::vector<PagePoint> steps) -> PageObject & {
        PageObject &object = add(classId, {from.x, from.y, from.x, from.y});
        uint16_t message = objectMessage::dragStart;
        for (const PagePoint step : steps) {
            send(object, message, pack(step), pack(7, 0));
            message = objectMessage::dragStep;
        }
        return object;
    };
    for (const uint16_t classId :
         {objectClass::Rectangle, objectClass::Ellipse, objectClass::RoundedRectangle}) {
        // The steps add up to 100, 100, which puts the far corner at 200, 200.
        PageObject &object = draw(classId, {100, 100}, {{50, 20}, {50, 80}});
        EXPECT_EQ(onPage(object.bounds), (PageRect{100, 100, 200, 200})) << classId;
    }
    for (const uint16_t classId : {objectClass::Line, objectClass::AngledLine, objectClass::Curve}) {
        PageObject &object = draw(classId, {300, 300}, {{-50, 20}, {-50, -120}});
        // The first point stays where the drawing began, although the line runs up and to the
        // left; the bounds are in order all the same.
        EXPECT_EQ(VerticesToPage(object), (std::vector<PagePoint>{{300, 300}, {200, 200}})) << classId;
        EXPECT_EQ(onPage(object.bounds), (PageRect{200, 200, 300, 300}));
    }
    // In whatever direction the mouse goes on, an arc remains the quarter that leaves where it began.
    for (const PagePoint to : {PagePoint{100, 100}, {-100, 100}, {100, -100}, {-100, -100}}) {
        // The first step goes a tenth of the way sideways and fixes the direction, the second
        // covers the rest: 10 and 90 for 100. The arc made from points gets the same course, so
        // both must agree.
        auto &drawn = static_cast<data::Arc &>(
            draw(objectClass::Arc, {500, 500}, {{to.x / 10, 0}, {to.x * 9 / 10, to.y}}));
        auto &made = add<data::Arc>(objectClass::Arc, {});
        const PagePoint points[] = {{500, 500}, {500 + to.x / 10, 500}, {500 + to.x, 500 + to.y}};
        send(made, objectMessage::initialise, nullptr, points);
        EXPECT_EQ(onPage(drawn.path.start), onPage(made.path.start)) << to.x << ' ' << to.y;
        EXPECT_EQ(onPage(drawn.path.finish), onPage(made.path.finish));
        EXPECT_EQ(onPage(drawn.path.centre), onPage(made.path.centre));
    }
}

TEST_F(Geometry, GrowsRegularPolygonsAroundTheirCentre) {
    PageObject &object = add(objectClass::Polygon, std::vector<PagePoint>(4));
    placeObject(object, {500, 500, 500, 500});
    // The distance from the centre at 500, 500 becomes the radius. 100 gives 400 to 600, and
    // another 100 in the next step gives 300 to 700.
    send(object, objectMessage::dragStart, pack(0, -100));
    EXPECT_EQ(onPage(object.bounds), (PageRect{400, 400, 600, 600}));
    send(object, objectMessage::dragStep, pack(0, -100));
    EXPECT_EQ(onPage(object.bounds), (PageRect{300, 300, 700, 700}));
}

// ---- Vertices ----

TEST_F(Geometry, KeepsTheRulesOfEachKindOfVertices) {
    const std::vector<PagePoint> points{{0, 0}, {100, 0}, {100, 100}, {0, 100}, {50, 50}};
    PageObject &curve = add(objectClass::Curve, points);
    // Inside a curve an insertion adds two points, so five become seven, and the deletion below
    // takes two away again. At the last point, number 4 of five, one is added.
    send(curve, objectMessage::insertVertex, 0, 2); // with the point that pulls the new piece
    EXPECT_EQ(VerticesToPage(curve).size(), 7u);
    EXPECT_EQ(at(curve, 3), (Point{190, 100}));
    EXPECT_EQ(at(curve, 4), (Point{370, 100}));
    send(curve, objectMessage::deleteVertex, 0, 4);
    EXPECT_EQ(VerticesToPage(curve).size(), 5u);
    send(curve, objectMessage::insertVertex, 0, 4);
    EXPECT_EQ(VerticesToPage(curve).size(), 6u);

    PageObject &triangle = add(objectClass::IrregularPolygon, {{0, 0}, {100, 0}, {100, 100}});
    // A polygon keeps three points at least: the deletion changes nothing and is no error. Number
    // 3 is refused below because a triangle has just 0 to 2.
    send(triangle, objectMessage::deleteVertex, 0, 1);
    EXPECT_EQ(call.status, 0);
    EXPECT_EQ(VerticesToPage(triangle).size(), 3u);
    send(triangle, objectMessage::deleteVertex, 0, 3);
    EXPECT_EQ(call.status, status::numberOutOfRange);

    PageObject &longest = add(objectClass::AngledLine, std::vector<PagePoint>(511));
    // From 511 points, two more appends pass and the third is refused. A list set as a whole is
    // refused at 512 already.
    for (int i = 0; i < 2; ++i) send(longest, objectMessage::appendVertex);
    EXPECT_EQ(call.status, 0);
    send(longest, objectMessage::appendVertex);
    EXPECT_EQ(call.status, status::numberOutOfRange);
    EXPECT_FALSE(set(longest, property::vertices, std::vector<PagePoint>(512)));

    PageObject &line = add(objectClass::Line, {{0, 0}, {100, 100}});
    // A line has two points. Five are out of range for it, and inserting a vertex is answered as
    // something that the class does not know.
    EXPECT_FALSE(set(line, property::vertices, points));
    EXPECT_EQ(call.status, status::numberOutOfRange);
    send(line, objectMessage::insertVertex, 0, 1);
    EXPECT_EQ(call.status, status::unknownProperty);
}

TEST_F(Geometry, KeepsTheDirectionOfLines) {
    PageObject &line = add(objectClass::Line, {{300, 300}, {100, 200}});
    set(line, property::bounds, pack(0, 0), pack(500, 600));
    // The first point was at the lower right of the old bounds and takes that corner of the new
    // ones, 500, 600, so the line keeps its direction.
    EXPECT_EQ(VerticesToPage(line), (std::vector<PagePoint>{{500, 600}, {0, 0}}));
    send(line, objectMessage::moveBy, 10, 20);
    EXPECT_EQ(at(line, 0), (Point{510, 620}));

    // Its ends are called by the corners at which they lie, and change their names when they pass each other.
    ObjectHit hit;
    // After the move the second point lies at 10, 20, the upper left corner, and so answers to
    // handle 0. Pulled 600 to the right it reaches 610, beyond the first point at 510, and becomes
    // the upper right one, handle 2.
    EXPECT_EQ(MessageValue(send(line, objectMessage::handleHit, pack(10, 20), &hit)).lo(), 0);
    EXPECT_EQ(MessageValue(send(line, objectMessage::dragHandle, pack(600, 0), 0)).lo(), 2);
    EXPECT_EQ(at(line, 1), (Point{610, 20}));
}

TEST_F(Geometry, MakesRoomForLineEnds) {
    const LineEnd head{lineEnd::openHead, 15}, tail{lineEnd::openTail, 15};
    for (const uint16_t classId : {objectClass::Line, objectClass::AngledLine, objectClass::Curve}) {
        PageObject &line = add(classId, {{1000, 1000}, {2000, 1000}});
        set(line, property::lineEnds, &head, &tail);
        // The bounds grow by 150 beyond the tip at the right and by 37 above and below, while the
        // points themselves stay.
        EXPECT_EQ(onPage(line.bounds), (PageRect{1000, 1000 - 37, 2150, 1000 + 37})) << classId;
        EXPECT_EQ(VerticesToPage(line), (std::vector<PagePoint>{{1000, 1000}, {2000, 1000}}));
        set(line, property::position, pack(0, 0));
        // The position is that of the bounds, not of the first point, so the line lies 37 below
        // the 0 that was set.
        EXPECT_EQ(VerticesToPage(line), (std::vector<PagePoint>{{0, 37}, {1000, 37}}));
    }
    PageObject &pie = add(objectClass::Pie, {0, 0, 10, 10});
    // A pie takes no line ends and answers that it does not know the property.
    EXPECT_FALSE(set(pie, property::lineEnds, &head, &tail));
    EXPECT_EQ(call.status, status::unknownProperty);
}

} // namespace
} // namespace engine
