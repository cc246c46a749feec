// Pages with 1,000 shapes: painting all of them beside the drawing calls alone, and finding the one at a
// point beside looking at 1,000 rectangles.
#include "benchmarks/measure.h"

#include "engine/books/books.h"
#include "engine/books/navigation.h"
#include "engine/clients/clients.h"
#include "engine/display/hit_testing.h"
#include "engine/display/painting.h"
#include "engine/display/record_styles.h"
#include "engine/engine_start.h"
#include "engine/objects/object_geometry.h"
#include "engine/objects/object_points.h"
#include "engine/objects/page_object.h"
#include "platform/drawing.h"
#include "platform/machine.h"

#include <random>
#include <vector>

namespace {

using namespace engine;

constexpr platform::Size screen{1024, 768};
// At 15 units to a pixel, the page of 1024 by 768 pixels measures 15,360 by 11,520 units.
constexpr int shapes = 1000, points = 1000, pixel = 15; // page units

[[noreturn]] void stop(const char *reason) {
    std::fprintf(stderr, "%s\n", reason);
    std::exit(1);
}

// A page with boxes, ellipses and polygons of all colours, some with patterns, all with outlines.
class Page {
public:
    // The page has to be shown first, since layer_ comes from the client's thread. The room is
    // reserved before the first shape is added.
    Page() {
        client_ = CDBCREATEINSTANCE(call_, {}, true, 0);
        if (!CDBFILENEW(call_, client_, {screen.width * pixel, screen.height * pixel}) ||
            !CDBVIEWPAGE(call_, client_, pageKind::first))
            stop("There is no page.");
        layer_ = threadOf(client_)->page;
        // Otherwise the lists of the page would leave holes as they grow, and it could not hold so many.
        DispatchSend(call_, layer_->record, objectMessage::reserve, shapes);
        for (int i = 0; i < shapes; ++i) add(i);
    }
    // Goes backwards through the set-up: the styles that add locked are unlocked while the records
    // still exist, and layer_ lets go of the page before the view and the book go.
    ~Page() {
        for (data::PageObject *object : objects) unlockStyles(RecordStyles(object));
        layer_ = {};
        CDBVIEWNONE(call_, client_);
        CDBFILECLOSE(call_, client_, true);
        CDBDESTROYINSTANCE(call_, client_);
    }

    void paint(platform::DeviceContext context) {
        // A new state for each painting, so that nothing it holds carries over from the last
        // round.
        DCState state(context);
        PaintRecord paint{.dcState = state};
        // Draws in the order in which the shapes were added, so later ones cover earlier ones.
        for (data::PageObject *object : objects) DrawObject(call_, paint, *object);
    }
    // A nonzero answer counts as a hit. The details that the page writes into the ObjectHit are
    // dropped.
    bool isHit(PagePoint point) {
        ObjectHit hit;
        return DispatchSend(call_, layer_->record, objectMessage::hitTest, platform::pack(point), &hit);
    }

    // Plain pointers to records that belong to the page. They are kept while later shapes are
    // added, so they count on records staying where they are.
    std::vector<data::PageObject *> objects;

private:
    void add(int index) {
        // A page has no room for as many polygons.
        constexpr uint16_t kinds[] = {objectClass::Rectangle, objectClass::Ellipse,
                                      objectClass::IrregularPolygon, objectClass::Ellipse};
        // Of 1,000 shapes, 250 are rectangles, 500 ellipses and 250 polygons.
        const uint16_t kind = kinds[index % 4];
        // Sizes run from 10 to 84 pixels. The left edge is at most 938 and the top at most 682, so
        // the furthest corner is at 1022, 766 and each shape lies wholly on the page.
        const int width = (10 + random(75)) * pixel, height = (10 + random(75)) * pixel;
        const int left = random(screen.width - 85) * pixel, top = random(screen.height - 85) * pixel;
        data::PageObject *const object = NewPageObjectRecord(call_, layer_->record, kind);
        if (!object) stop("There is no room for an object.");
        object->id = static_cast<uint32_t>(index);
        object->strokeColor = storedColor(static_cast<ColorRef>(random(0xFFFFFF)));
        object->fillColor = storedColor(static_cast<ColorRef>(random(0xFFFFFF)));
        // These are pointers into the record, so writing through them changes the object. Shapes
        // 0, 8, 16 and so on get pen 6, the others a hairline. Shapes 0, 4, 8 and so on get a
        // pattern from 1 to 128. Both exceptions fall on rectangles, because index % 4 is 0 there.
        const RecordStyles styles(object);
        *styles.penIndex = static_cast<uint8_t>(index % 8 ? lineStyle::hairline : 6);
        *styles.pattern = static_cast<uint8_t>(index % 4 ? fillPattern::solidFill : 1 + random(128));
        placeObject(*object, {left, top, left + width, top + height});
        // The outline of a house within the box: the tip in the middle of the top edge, the eaves
        // at half height, the floor along the bottom. Only polygons use it.
        const PagePoint corners[] = {{left + width / 2, top},
                                     {left + width, top + height / 2},
                                     {left + width, top + height},
                                     {left, top + height},
                                     {left, top + height / 2}};
        if (kind == objectClass::IrregularPolygon)
            DispatchSet(call_, object, property::vertices, corners, std::size(corners));
        // The indices must be set by now, as they choose what is locked. The destructor has the
        // matching unlockStyles.
        lockStyles(call_, styles);
        // The record goes into the page only when its place, colours and styles are complete.
        DispatchSend(call_, layer_->record, objectMessage::insertObject, UINT16_MAX, placeOf(*object));
        if (call_.status) stop("An object cannot be made.");
        objects.push_back(object);
    }
    // Gives 0 to limit - 1. The limit must be above zero, since it is a divisor.
    int random(int limit) { return static_cast<int>(random_() % static_cast<unsigned>(limit)); }

    CallRecord call_;
    Client client_;
    LayerPointer layer_;
    // The fixed seed gives the same page in each run, so that times can be compared.
    std::mt19937 random_{3};
};

// What the drawing of a page comes to in the end.
struct Call {
    uint16_t classId;
    platform::Pen pen;
    platform::Brush brush;
    platform::Rect box;
    std::vector<platform::Point> corners;
};
// Does the conversion from page units to pixels ahead of time, so that timing draw leaves it out
// while timing Page::paint includes what the engine does for each shape.
std::vector<Call> callsOf(const Page &page) {
    std::vector<Call> calls;
    for (data::PageObject *object : page.objects) {
        const RecordStyles styles(object);
        // Taken for each object, though draw uses the corners of polygons only.
        std::vector<platform::Point> corners = VerticesToPage(*object);
        PageToDevicePoints(corners);
        calls.push_back({classOf(object), platform::Pen(*styles.pen), platform::Brush(*styles.brush),
                         BoundsToPixels(onPage(object->bounds)), corners});
    }
    return calls;
}
// Selects pen and brush anew for each shape, even when the last one had the same. What is neither
// rectangle nor ellipse is drawn as a polygon, which covers the kinds that Page::add makes.
void draw(platform::DeviceContext context, const std::vector<Call> &calls) {
    for (const Call &call : calls) {
        const platform::Rect &box = call.box;
        platform::SelectObject(context, call.pen);
        platform::SelectObject(context, call.brush);
        if (call.classId == objectClass::Rectangle)
            platform::Rectangle(context, box.left, box.top, box.right, box.bottom);
        else if (call.classId == objectClass::Ellipse)
            platform::Ellipse(context, box.left, box.top, box.right, box.bottom);
        else
            platform::Polygon(context, call.corners);
    }
}

} // namespace

int main() {
    platform::MachineOptions options;
    options.screen = screen;
    platform::Machine machine(options);
    const platform::TaskHere here(machine);
    CallRecord call;
    if (!CDBINIT(call)) stop("The engine does not start.");
    // Declared after the machine and the start of the engine, so it is destroyed before the
    // machine, which its destructor still needs.
    Page page;

    const platform::DeviceContext context = platform::CreateDC("DISPLAY");
    const std::vector<Call> calls = callsOf(page);
    const double alone = benchmarks::timeOf(10, [&] { draw(context, calls); });
    benchmarks::report("painting 1,000 shapes", benchmarks::timeOf(10, [&] { page.paint(context); }),
                       "drawing calls alone", alone);
    platform::DeleteDC(context);

    std::mt19937 random(5);
    std::vector<PagePoint> places(points);
    for (PagePoint &place : places)
        place = {static_cast<int>(random() % screen.width) * pixel,
                 static_cast<int>(random() % screen.height) * pixel};
    // Both searches add to this count and the check at the end reads it, so neither loop can be
    // left out as useless.
    int hits = 0;
    const double finding = benchmarks::timeOf(5, [&] {
        for (const PagePoint place : places) hits += page.isHit(place);
    });
    const double looking = benchmarks::timeOf(5, [&] {
        // Goes from the last shape to the first and stops at the first box around the point, so
        // the shape drawn on top wins. Ellipses and polygons count with their whole box here.
        for (const PagePoint place : places)
            for (size_t i = page.objects.size(); i-- > 0;) {
                const data::StoredRectangle &box = page.objects[i]->bounds;
                // Left and top belong to the box, right and bottom don't: a box from 150 to 300
                // contains x = 150 but not x = 300.
                if (place.x < box.left || place.x >= box.right || place.y < box.top || place.y >= box.bottom)
                    continue;
                ++hits;
                break;
            }
    });
    benchmarks::report("finding what lies at 1,000 points", finding, "rectangles alone", looking);
    if (hits == 0) stop("Nothing was hit.");
}
