/*
 * Checks hit testing in two ways: single objects of many shapes are asked directly through
 * HitTestObject, and a whole layer through the hitTest message, where order, visibility and direct
 * drawing decide. Each shape has one point that must hit and one that must miss, often close to
 * its edge.
 */
#include "engine/display/hit_testing.h"

#include "engine/objects/page_test_fixture.h"

namespace engine {
namespace {

class HitTest : public PageTest {
protected:
    bool hits(PageObject &object, PagePoint point) {
        HitSearch search(point);
        return HitTestObject(search, object);
    }
    uint32_t idAt(PagePoint point) {
        // A miss leaves `hit` alone, so without this the id of the last object found would come
        // back instead of 0.
        hit = {};
        DispatchSend(call, layer->record, objectMessage::hitTest, pack(point), &hit);
        return hit.object.id;
    }
    ObjectHit hit;
};

TEST_F(HitTest, FollowsTheShape) {
    struct Case {
        const char *what;
        PageObject &object;
        PagePoint inside, outside;
    };
    const PageRect box{1000, 1000, 4000, 3000};
    // The last two points give the quarter its direction and its end. Its centre is 1000, 3000
    // with half axes of 3000 and 2000; -1000, 1500 lies close to that ellipse but in another
    // quarter.
    const PagePoint quarter[] = {{1000, 1000}, {1100, 1000}, {4000, 3000}};
    PageObject &arc = add(objectClass::Arc, {}), &pie = add(objectClass::Pie, {});
    for (PageObject *object : {&arc, &pie}) send(*object, objectMessage::initialise, nullptr, quarter);
    PageObject &level = add(objectClass::Line, {{1000, 2000}, {4000, 2000}});
    PageObject &arrow = add(objectClass::Line, {{1000, 2000}, {4000, 2000}});
    const LineEnd head{lineEnd::filledHead, 40}, none{};
    set(arrow, property::lineEnds, &none, &head);
    // The third corner cuts a notch from the right. At height 2000 the point at 1200 has one edge
    // to its left and is inside; the one at 3500 has two and is outside.
    PageObject &star = add(objectClass::IrregularPolygon,
                           {{1000, 1000}, {4000, 1000}, {2000, 2000}, {4000, 3000}, {1000, 3000}});
    // Halfway, the curve is at a quarter of the first point, half of the second and a quarter of
    // the third: 3250, 1500. The middle vertex itself is not on it.
    PageObject &curve = add(objectClass::Curve, {{1000, 1000}, {4000, 1000}, {4000, 3000}});
    const Case cases[] = {
        {"corner of a rectangle", add(objectClass::Rectangle, box), {4000, 3000}, {4100, 3000}},
        {"corner of an ellipse", add(objectClass::Ellipse, box), {2500, 2000}, {1100, 1100}},
        {"large ellipse", add(objectClass::Ellipse, {0, 0, 9000, 6000}), {4500, 3000}, {300, 300}},
        {"rounded corner", add(objectClass::RoundedRectangle, box), {1250, 1250}, {1050, 1050}},
        {"beside a line", level, {3000, 2035}, {3000, 2050}},
        {"in a line end", arrow, {3650, 2070}, {3400, 2070}},
        {"notch of a polygon", star, {1200, 2000}, {3500, 2000}},
        {"edge of a polygon", star, {4000, 1000}, {4050, 1000}},
        {"bend of a curve", curve, {3250, 1500}, {4000, 1000}},
        {"arc", arc, {1010, 1005}, {1000, 3000}},
        {"arc, other quarter", arc, {4000, 3000}, {-1000, 1500}},
        {"centre of a pie", pie, {1000, 3000}, {900, 3000}},
        {"inside of a pie", pie, {2000, 2000}, {3900, 1100}},
    };
    for (const Case &one : cases) {
        EXPECT_TRUE(hits(one.object, one.inside)) << one.what;
        EXPECT_FALSE(hits(one.object, one.outside)) << one.what;
    }
}

TEST_F(HitTest, FindsWhatIsInFront) {
    PageObject &back = add(objectClass::Rectangle, {0, 0, 1000, 1000});
    PageObject &front = add(objectClass::Ellipse, {0, 0, 1000, 1000});
    EXPECT_EQ(idAt({500, 500}), front.id);
    EXPECT_FALSE(hit.onBackground);
    // In the corner of the shared box the ellipse has no surface, so the rectangle behind it is
    // found.
    EXPECT_EQ(idAt({20, 20}), back.id);
    set(front, property::visible, false);
    EXPECT_EQ(idAt({500, 500}), back.id);
    set(front, property::visible, true);
    set(front, property::readerVisible, false);
    EXPECT_EQ(idAt({500, 500}), back.id);
    // Authors also hit what is hidden from readers.
    instanceOf(client)->isAuthor = true;
    EXPECT_EQ(idAt({500, 500}), front.id);
    instanceOf(client)->isAuthor = false;
    set(front, property::readerVisible, true);
    set(back, property::drawdirect, true); // painted after all that are not
    EXPECT_EQ(idAt({500, 500}), back.id);
    EXPECT_EQ(idAt({2000, 2000}), 0u);
}

} // namespace
} // namespace engine
