/*
 * Drives page objects through property and message dispatch and checks what comes back: bounds,
 * refused values, lists, memory, shared brushes and painted pixels. A test makes its objects with
 * add, changes them with set and send, and reads them with get or boundsOf, while call.status
 * carries the outcome of the latest dispatch. The painting tests draw on the screen surface and
 * compare its pixels. The tests with hundreds of rounds take their objects off the page again with
 * remove, and random input comes from fixed seeds, so a failing round comes back on the next run.
 */
#include "engine/objects/page_object.h"

#include "engine/display/hit_testing.h"
#include "engine/objects/object_geometry.h"
#include "engine/objects/page_test_fixture.h"
#include "engine/values/lists.h"
#include "platform/drawing.h"
#include "platform/surface.h"
#include "platform/system.h"

#include <cstring>
#include <random>

namespace engine {
namespace {

constexpr uint16_t shapeClasses[] = {
    objectClass::Rectangle, objectClass::Ellipse,    objectClass::RoundedRectangle,
    objectClass::Line,      objectClass::Polygon,    objectClass::Arc,
    objectClass::Pie,       objectClass::AngledLine, objectClass::IrregularPolygon,
    objectClass::Curve};

// The damage test overwrites bytes from this index on, so what lies ahead of it in the record
// stays as add left it.
constexpr size_t offsetOfBounds = 15;

class PageObjects : public PageTest {
protected:
    // Undoes add. The object leaves the page's list first, so that the list does not lead to a
    // destroyed record; destroy then runs while the record still exists, and its memory goes last.
    void remove(PageObject &object) {
        const uint16_t place = placeOf(object);
        DispatchSend(call, layer->record, objectMessage::removeObject, place);
        send(object, objectMessage::destroy);
        OBJFREENEAR(call, layer->record, Near<void>(place));
    }
    PageRect boundsOf(PageObject &object) {
        Rect bounds;
        get(object, property::bounds, &bounds);
        return {bounds.left, bounds.top, bounds.right, bounds.bottom};
    }
};

TEST_F(PageObjects, KeepTheirBoundsInOrder) {
    PageObject &object = add(objectClass::Rectangle, {100, 100, 200, 300});
    // The corners come in the wrong order and must be sorted: left is the smaller of 500 and 300,
    // top the smaller of 400 and 200.
    EXPECT_TRUE(set(object, property::bounds, pack(500, 400), pack(300, 200)));
    EXPECT_EQ(boundsOf(object), (PageRect{300, 200, 500, 400}));
    set(object, property::size, 10, 20);
    EXPECT_EQ(boundsOf(object), (PageRect{300, 200, 310, 220}));
    set(object, property::position, pack(30000, 0));
    set(object, property::size, 10000, 20); // stays on this side of the page
    // 30000 + 10000 is more than a signed 16-bit number holds, so the right edge is cut to 32767
    // and the width becomes 2767.
    EXPECT_EQ(boundsOf(object), (PageRect{30000, 0, INT16_MAX, 20}));

    // Parked far away, an object stops at the edge and comes back as large as it was.
    set(object, property::bounds, pack(0, 0), pack(1000, 500));
    // The first point takes the right edge to 33000, past the limit, at the first move. With the
    // second, the left edge still fits at -32700 and would reach -65400 at the second move.
    // Neither may cut the far edge off.
    for (const PagePoint far : {PagePoint{32000, 32500}, {-32700, -32700}}) {
        send(object, objectMessage::moveBy, far.x, far.y);
        send(object, objectMessage::moveBy, far.x, far.y);
        EXPECT_EQ(boundsOf(object).size(), (platform::Size{1000, 500}));
        set(object, property::position, pack(far.x, far.y));
        EXPECT_EQ(boundsOf(object).size(), (platform::Size{1000, 500}));
        set(object, property::position, 0);
    }
}

TEST_F(PageObjects, RefuseWhatTheyDoNotHave) {
    PageObject &box = add(objectClass::Rectangle, {0, 0, 100, 100}),
               &line = add(objectClass::Line, {{0, 0}, {9, 9}});
    struct Case {
        PageObject &object;
        uint16_t property;
        MessageValue a, b;
        int status;
    };
    const PagePoint points[3] = {};
    // A property that the class lacks gives unknownProperty, while a bad value for one that it has
    // gives a status of its own. A line has two ends, so three points are refused.
    const Case cases[] = {
        {box, property::pattern, 200, 0, status::valueNotAllowed},
        {box, property::linestyle, 10, 0, status::valueNotAllowed},
        {line, property::pattern, 1, 0, status::unknownProperty},
        {box, property::vertices, points, 2, status::unknownProperty},
        {line, property::vertices, points, 3, status::numberOutOfRange},
        {line, property::vertexAt, 0, 2, status::numberOutOfRange},
        {box, property::lineEnds, nullptr, nullptr, status::unknownProperty},
    };
    for (const Case &one : cases) {
        set(one.object, one.property, one.a, one.b);
        EXPECT_EQ(call.status, one.status) << one.property;
    }
    // A refused value must not be stored, so these are still the ones from add.
    EXPECT_EQ(get(box, property::pattern), fillPattern::solidFill);
    EXPECT_EQ(get(box, property::linestyle), lineStyle::hairline);
}

// Old books have some in groups that were pasted there.
TEST_F(PageObjects, AreNotReachedWhenTheyAreRecordFieldsOfAPage) {
    add(objectClass::Rectangle, {0, 0, 1000, 1000});
    // Added later with the same bounds, the field lies in front of the rectangle, so a hit test
    // that did not pass it over would find it first.
    const uint32_t stray = add(objectClass::RecordField, {0, 0, 1000, 1000}).id;
    std::vector<ObjectId> listed;
    DispatchGet(call, layer->record, property::objects, &listed);
    ASSERT_EQ(listed.size(), 1u);
    // Returns true on meeting the stray field, so a false result of enumerate means that the field
    // was not offered.
    const ObjectVisitor isStray = [&](const std::byte *, uint32_t id, uint16_t) { return id == stray; };
    EXPECT_FALSE(DispatchSend(call, layer->record, objectMessage::enumerate, &isStray));
    ObjectHit hit;
    DispatchSend(call, layer->record, objectMessage::hitTest, pack(500, 500), &hit);
    EXPECT_EQ(hit.object.classId, objectClass::Rectangle);
}

TEST_F(PageObjects, ListTheirPoints) {
    PageObject &object = add(objectClass::Rectangle, {10, 20, 30, 40});
    // The property gives a list of bare coordinates, not of points: left, top, right and bottom,
    // so element 0 is 10 and element 3 is 40.
    const Value list{static_cast<uint32_t>(get(object, property::vertices))};
    ASSERT_EQ(STACKGETSIZE(call, list), 4u);
    for (uint32_t i = 0; i < 4; ++i)
        EXPECT_EQ(STACKELEMENT(call, list, i).integer(), static_cast<int>(i + 1) * 10);
}

TEST_F(PageObjects, GrowOldDragRecords) {
    PageObject &object = add(objectClass::Rectangle, {0, 0, 100, 100});
    EXPECT_EQ(get(object, property::defaultAllowDrag), 0);
    EXPECT_FALSE(object.dragDrop) << "reading makes none";
    object.dragDrop.offset = OBJNEWNEAR(call, &object, 10).offset;
    auto *old = reinterpret_cast<data::DragDrop *>(nearRecord(&object, object.dragDrop.offset, 10));
    old->version = 1;
    // This is the flag that defaultAllowDrop reads. It is set by hand to show that growing the
    // record for defaultAllowDrag carries old flags over.
    old->flags = 2;
    EXPECT_TRUE(set(object, property::defaultAllowDrag, 1));
    EXPECT_EQ(get(object, property::defaultAllowDrop), 1);
    // Looked up afresh, because growing may have moved the record and left the pointer above
    // behind.
    EXPECT_EQ(nearRecord(&object, object.dragDrop)->version, 2);
}

TEST_F(PageObjects, GiveBackAllThatTheyHave) {
    // Measured before anything is added. After 200 objects of each of the ten classes it must be
    // the same again, so a block left behind shows.
    const int before = freeRoom(call, OBJGETFILE(layer->record), layer->reference);
    for (int round = 0; round < 2000; ++round) {
        PageObject &object = add(shapeClasses[round % std::size(shapeClasses)], {0, 0, 100, 100});
        const std::string_view name = "A name";
        set(object, property::name, &name);
        set(object, property::defaultAllowDrag, 1);
        lockStyles(call, RecordStyles(&object));
        remove(object);
        ASSERT_EQ(call.status, 0);
    }
    EXPECT_EQ(freeRoom(call, OBJGETFILE(layer->record), layer->reference), before);
}

// ---- Pens and brushes ----

TEST_F(PageObjects, ShareTheirPensAndBrushes) {
    const platform::Brush first = LOCKPATTERN(5, 0, 0xFFFFFF), second = LOCKPATTERN(5, 0, 0xFFFFFF),
                          other = LOCKPATTERN(5, 0, 0xFF);
    EXPECT_EQ(first, second);
    EXPECT_NE(first, other);
    UNLOCKPATTERN(5, first);
    // Equal arguments gave one shared brush that was locked twice. It must outlive the first
    // unlock and go with the second.
    EXPECT_TRUE(platform::IsGDIObject(second));
    UNLOCKPATTERN(5, second);
    EXPECT_FALSE(platform::IsGDIObject(second));
    UNLOCKPATTERN(5, other);
}

TEST_F(PageObjects, KeepTheirLookWhenResourcesRunOut) {
    auto &object = add<data::Rectangle>(objectClass::Rectangle, {0, 0, 100, 100});
    send(object, objectMessage::realize, 2);
    const uint16_t brush = object.brush;
    // With resources this low no new brush can be made. The object must then keep its old pattern,
    // colour and handle together, so that what get reports still matches what is painted.
    platform::setFreeSystemResources(5);
    EXPECT_FALSE(set(object, property::pattern, 77));
    EXPECT_EQ(call.status, status::graphicsFailure);
    EXPECT_FALSE(set(object, property::fillColor, 0x123456));
    EXPECT_EQ(get(object, property::pattern), fillPattern::solidFill);
    EXPECT_EQ(get(object, property::fillColor), 0xFFFFFF);
    EXPECT_EQ(object.brush, brush);
    platform::setFreeSystemResources(90);
    EXPECT_TRUE(set(object, property::pattern, 77));
    EXPECT_NE(object.brush, brush);
}

// ---- Painting ----

TEST_F(PageObjects, LookTheSameInTheSavedBook) {
    // Without the white fill, the second picture would still contain what the first left on the
    // screen, and a page that came back empty could pass.
    const auto picture = [&] {
        const platform::DeviceContext screen = platform::CreateDC("DISPLAY");
        platform::PatBlt(screen, 0, 0, 1024, 768, platform::WHITENESS);
        paint(screen);
        platform::DeleteDC(screen);
        const platform::Surface &surface = platform::screenSurface();
        return std::vector<std::byte>(surface.row(0), surface.row(surface.size().height - 1));
    };
    int column = 0;
    for (const uint16_t classId : shapeClasses) {
        // The place uses the old column, the properties below the raised one: the first shape
        // stands at 0 with line style 2, pattern 10 and transparent 1.
        const int x = 1000 * column++;
        PageObject &object =
            classId >= objectClass::Line && classId != objectClass::Arc && classId != objectClass::Pie
                ? add(classId, {{x, 0}, {x + 900, 300}, {x + 300, 900}})
                : add(classId, {x, 0, x + 900, 900});
        set(object, property::linestyle, column % 9 + 1);
        set(object, property::pattern, column * 10);
        set(object, property::strokecolor, platform::RGB(0, 0, 200));
        set(object, property::transparent, column % 2);
    }
    const auto before = picture();
    // The pointer belongs to the book as it was before reopen, so it is dropped first and taken
    // again once the page is shown.
    layer = {};
    reopen("C:\\SHAPES.QVN");
    CDBVIEWPAGE(call, client, pageKind::first);
    layer = threadOf(client)->page;
    EXPECT_TRUE(picture() == before);
}

// Also after they have been stretched, which turns their line ends.
TEST_F(PageObjects, StayWithinTheAreaThatIsRepaintedForThem) {
    constexpr platform::Size seen{400, 400};
    std::mt19937 random(3);
    const auto anywhere = [&]() -> PagePoint {
        return {1500 + static_cast<int>(random() % 3000), 1500 + static_cast<int>(random() % 3000)};
    };
    const auto anyEnd = [&]() -> LineEnd {
        return {static_cast<uint8_t>(lineEnd::filledHead + random() % 6),
                static_cast<uint8_t>(10 + random() % 50)};
    };
    const platform::DeviceContext screen = platform::CreateDC("DISPLAY");
    const platform::Surface &surface = platform::screenSurface();
    for (int round = 0; round < 300; ++round) {
        const PagePoint a = anywhere(), b = anywhere(), c = anywhere();
        PageObject &object = add(shapeClasses[round % std::size(shapeClasses)], {a.x, a.y, b.x, b.y});
        set(object, property::linestyle, round % 9 + 1);
        // Classes with a vertex list get three points of their own. The bounds set below then
        // stretch them, and may mirror them, since a.x can be greater than c.x.
        if (hasVertexList(object)) ReplaceVertices(call, object, std::array{a, b, c});
        const LineEnd start = anyEnd(), finish = anyEnd();
        set(object, property::lineEnds, &start, &finish);
        set(object, property::bounds, pack(a.x, c.y), pack(c.x, b.y));

        platform::PatBlt(screen, 0, 0, seen.width, seen.height, platform::WHITENESS);
        {
            DCState state(screen);
            PaintRecord paint{.dcState = state};
            DrawObject(call, paint, object);
        }
        const platform::Rect area = ObjectVisualBounds(object);
        // Counts painted pixels beyond the area, taking the corner pixel as blank ground. Such
        // pixels would stay behind as traces when the object moves and only its area is repainted.
        int outside = 0;
        for (int y = 0; y < seen.height; ++y)
            for (int x = 0; x < seen.width; ++x)
                outside += surface.pixel(x, y) != surface.pixel(0, 0) && !platform::PtInRect(area, {x, y});
        EXPECT_EQ(outside, 0) << round << ": class " << classOf(&object);
        remove(object);
    }
    platform::DeleteDC(screen);
}

TEST_F(PageObjects, SurviveDamagedRecords) {
    std::mt19937 random(7);
    const platform::DeviceContext screen = platform::CreateDC("DISPLAY");
    for (int round = 0; round < 3000; ++round) {
        PageObject &object = add(shapeClasses[round % std::size(shapeClasses)], {0, 0, 900, 900});
        const std::vector<std::byte> sound(reinterpret_cast<std::byte *>(&object),
                                           reinterpret_cast<std::byte *>(&object) + classFacts(&object).size);
        for (int i = 0; i < 4; ++i) {
            const size_t at = offsetOfBounds + random() % (sound.size() - offsetOfBounds);
            reinterpret_cast<std::byte *>(&object)[at] = static_cast<std::byte>(random());
        }
        const RecordStyles styles(&object); // a page is loaded without the handles of an earlier run
        if (styles.pen) *styles.pen = 0;
        if (styles.brush) *styles.brush = 0;

        {
            DCState state(screen);
            PaintRecord paint{.dcState = state};
            // Nothing is compared from here on: the test passes if drawing, hit testing and
            // reading the vertices come to an end on damaged values.
            DrawObject(call, paint, object);
        }
        ObjectHit hit;
        DispatchSend(call, layer->record, objectMessage::hitTest, pack(450, 450), &hit);
        get(object, property::vertices);
        const uint16_t step = static_cast<uint16_t>(objectMessage::dragStart + random() % 4);
        // What follows changes the vertices, so these must be its own.
        std::memcpy(&object, sound.data(), sound.size());
        // One wild edge in an otherwise sound record: it can be any 16-bit value, so right may lie
        // to the left of left.
        object.bounds.right = static_cast<int16_t>(random());
        send(object, step, pack(30, -50), random() % 9);
        send(object, objectMessage::transform, random() % 7);
        send(object, objectMessage::insertVertex, 0, random() % 3);
        remove(object);
    }
    platform::DeleteDC(screen);
}

} // namespace
} // namespace engine
