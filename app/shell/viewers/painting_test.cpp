// A page that is scrolled and magnified while its objects change.
#include "app/shell/input/focus.h"
#include "app/shell/program_test_fixture.h"
#include "engine/books/pages.h"
#include "engine/display/view_test_fixture.h"

#include <random>

namespace app {
namespace {

using engine::Reference;
namespace objectClass = engine::objectClass;
namespace property = engine::property;

class PagesInWindows : public ProgramTest {
protected:
    // Without shuffling, GoogleTest reports 0 here, so each run makes the same changes. With it,
    // the seed it prints repeats a run that failed.
    std::mt19937 random{static_cast<unsigned>(testing::UnitTest::GetInstance()->random_seed())};
    // Both ends are included: number(0, 2) gives 0, 1 or 2. to must not be less than from.
    int number(int from, int to) { return from + static_cast<int>(random() % (to - from + 1)); }
};

// Whatever happens, painting the damage leaves what painting all would leave. To try other changes:
// --gtest_shuffle --gtest_repeat=100.
TEST_F(PagesInWindows, ShowEachChangeAsIfAllWerePainted) {
    // At 15 units to a pixel, as the numbers in the last test show, this page is 600 by 400
    // pixels. The frames chosen below, from 200 by 200 to 800 by 600, are thus both smaller and
    // larger than it, so bars and mat come and go.
    constexpr engine::PagePoint page{9000, 6000};
    CDBSETVALUE(call, bookReference(), property::size, page.x, page.y);
    constexpr uint16_t classes[] = {objectClass::Rectangle, objectClass::Ellipse, objectClass::Line,
                                    objectClass::Button, objectClass::Field};
    // Objects may begin up to 300 units before the page and reach beyond its far edges, so
    // clipping is tried as well.
    const auto place = [&]() -> engine::PageRect {
        const int left = number(-300, page.x), top = number(-300, page.y);
        return {left, top, left + number(15, 2500), top + number(15, 2500)};
    };
    std::vector<std::pair<uint16_t, uint32_t>> made;
    // The five classes take turns, which makes eight objects of each. drawdirect is set for 0, 7,
    // 14, 21, 28 and 35, and these six include each class at least once.
    for (size_t i = 0; i < 40; ++i) {
        const uint16_t classId = classes[i % std::size(classes)];
        engine::PageObject &object = add(classId, place());
        set(object, property::drawdirect, i % 7 == 0);
        // Class and number are kept, not the object itself; the references are made later from the
        // page the viewer shows.
        made.emplace_back(classId, uint32_t{object.id});
    }

    // Captures the locals of the test by reference, which holds because play is called before the
    // test ends.
    act = [&](Program &program) {
        Viewer &viewer = program.viewers.main();
        engine::CallRecord own;
        std::vector<Reference> objects;
        for (const auto &[classId, id] : made)
            objects.emplace_back(CDBCREATEGRAPHICREF(own, viewer.page, classId, id));
        const auto setValue = [&](const Reference &object, uint16_t which, platform::MessageValue a,
                                  platform::MessageValue b = {}) {
            CDBSETVALUEEX(own, viewer.instance, object, which, a, b);
        };
        // Each change is handed an object, though those that concern only the view ignore it. That
        // lets one call serve them all.
        const struct {
            const char *name;
            std::function<void(const Reference &)> change;
        } changes[] = {
            {"scrolled",
             [&](const Reference &) {
                 // Any point up to the present limits must be accepted, whatever size and
                 // magnification earlier steps have left.
                 const platform::Point furthest = viewer.layout.furthest;
                 EXPECT_TRUE(scrollTo(program, viewer, {number(0, furthest.x), number(0, furthest.y)}));
             }},
            {"by a line",
             [&](const Reference &) {
                 // The four codes for lines and pages follow each other in Windows, so a number
                 // between the first and the last picks one. The position matters only for the
                 // thumb.
                 scrollByBar(program, viewer, number(0, 1),
                             number(platform::SB_LINEUP, platform::SB_PAGEDOWN), 0);
             }},
            {"magnified",
             [&](const Reference &) {
                 // Shifting 1 by 0 to 4 gives just the factors allowed: 1, 2, 4, 8 and 16.
                 magnify(viewer, 1 << number(0, 4), {number(0, page.x), number(0, page.y)});
             }},
            {"another window",
             [&](const Reference &) {
                 MoveWindow(viewer.frame, 0, 0, number(200, 800), number(200, 600), true);
             }},
            {"covered for a while",
             [&](const Reference &) {
                 const platform::Rect part{number(0, 200), number(0, 100), number(200, 700),
                                           number(100, 500)};
                 // Spoils the pixels before it reports them as damaged: whatever the repainting
                 // leaves out stays inverted and is found by the check.
                 const platform::DeviceContext context = platform::GetDC(viewer.client);
                 InvertRect(context, part);
                 ReleaseDC(viewer.client, context);
                 InvalidateRect(viewer.client, part, false);
             }},
            {"focus", [&](const Reference &object) { giveFocus(program, viewer, object); }},
            {"colour",
             [&](const Reference &object) { setValue(object, property::fillColor, number(0, 0xFFFFFF)); }},
            {"position",
             [&](const Reference &object) {
                 // place is called twice, so left and top come from different rectangles; only the
                 // range matters.
                 setValue(object, property::position, platform::pack(place().left, place().top));
             }},
            {"size",
             [&](const Reference &object) {
                 setValue(object, property::size, number(15, 2500), number(15, 2500));
             }},
            {"visible", [&](const Reference &object) { setValue(object, property::visible, number(0, 2)); }},
            {"words", [&](const Reference &object) {
                 const std::string_view words[] = {"", "One\r\ntwo", "Words that flow on\r\nand on"};
                 setValue(object, property::text, &words[number(0, 2)]);
             }}};
        engine::PaintCheck check{{800, 600}};
        for (int step = 0; step < 400; ++step) {
            const auto &[name, change] = changes[random() % std::size(changes)];
            change(objects[random() % objects.size()]);
            // One step in three goes on without painting, so the damage of several changes adds up
            // before it is painted and compared.
            if (number(0, 2) == 0) continue; // several changes at once
            // Has the waiting damage of both windows painted now; otherwise the check would
            // compare a window that isn't finished.
            UpdateWindow(viewer.frame);
            UpdateWindow(viewer.client);
            // A failure leaves only this function, and play still comes to its end. The name in
            // the message is that of the last change; if steps before it went unpainted, one of
            // those may be the cause.
            const std::optional<platform::Point> wrong = check.wrongPixel(viewer.instance);
            ASSERT_FALSE(wrong) << "step " << step << ", " << name << " at " << viewer.layout.magnification
                                << " times, at " << wrong->x << ", " << wrong->y;
        }
    };
    EXPECT_EQ(play("script act\n"), "");
}

TEST_F(PagesInWindows, AreMagnifiedAroundAPoint) {
    CDBSETVALUE(call, bookReference(), property::size, 9000, 6000);
    act = [](Program &program) {
        Viewer &viewer = program.viewers.main();
        for (const int factor : {2, 4, 8, 16}) {
            magnify(viewer, factor, {5000, 3300});
            const platform::Size client = GetClientRect(viewer.client).size();
            const platform::Point middle = viewer.toPage({client.width / 2, client.height / 2});
            // 30 units are two pixels of the page, which leaves room for halving odd sizes and for
            // pixels seen only in part.
            EXPECT_NEAR(middle.x, 5000, 30) << factor;
            EXPECT_NEAR(middle.y, 3300, 30) << factor;
            // The point is the upper right corner. Half a window to the left of it is beyond
            // furthest.x, and half a window above it is less than 0, so both limits take effect.
            magnify(viewer, factor, {9000, 0}); // as far as the page allows
            EXPECT_EQ(viewer.layout.origin, (platform::Point{viewer.layout.furthest.x, 0})) << factor;
        }
    };
    EXPECT_EQ(play("script act\n"), "");
}

// As objects hear it that own windows on the page.
std::string heard;
// Notes magnification and origin in the order they arrive, with two spaces after each, and passes
// the message on so that the page still handles it.
int64_t hear(engine::LayerRequest page, const engine::PageView *view) {
    heard += std::to_string(view->magnification) + ' ' + std::to_string(view->originX) + ',' +
             std::to_string(view->originY) + "  ";
    return page.passOn();
}
constexpr engine::MessageAnswer messages[] = {engine::answer<engine::objectMessage::viewScrolled, hear>};
constinit const engine::ClassProcedures listening{&engine::pageClass, messages, {}};

TEST_F(PagesInWindows, TellThePageHowItIsSeen) {
    CDBSETVALUE(call, bookReference(), property::size, 15000, 12000);
    act = [](Program &program) {
        const engine::LayerPointer page = engine::threadOf(program.viewers.main().instance)->page;
        const engine::ClassRow *const row = engine::ClassRowOf(program.runtime.call, page->record);
        // The table put in place here is static, so it outlives this function and is still there
        // for the script line that follows.
        const_cast<engine::ClassRow *>(row)->procedures = &listening;
        // What was noted before, by the previous run or on opening, must not count.
        heard.clear();
    };
    EXPECT_EQ(play("script act\nscript sysPageScroll = 150,300\n"), "");
    // 150 and 300 units are 10 and 20 pixels, and scrollTo tells the page once.
    EXPECT_EQ(heard, "1 10,20  ");
    EXPECT_EQ(play("script act\nscript magnify 2 at 3000,3000\n"), "");
    // magnify tells twice: from layOut, with the old origin, and when it has set the new one. The
    // point 3000,3000 is pixel 200,200; half of what is seen is 194 by 134 pixels, which leaves
    // 6,66.
    EXPECT_EQ(heard, "2 0,0  2 6,66  ") << "first where it was, then around the point";
}

} // namespace
} // namespace app
