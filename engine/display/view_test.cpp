/*
 * Tests views by what reaches the screen and by how much is drawn for it. Views puts two windows
 * on one page and compares painting the damage with painting everything, after random changes and
 * after chosen ones. PaintedAgain logs the drawing calls that a single change causes and expects
 * just the shapes it needs. WindowOfAPage sends mouse and key messages to a window and looks at
 * the fields behind it. Objects are placed in page units, 15 to a pixel here, while windows and
 * mouse points are in pixels.
 */
#include "engine/display/view_test_fixture.h"
#include "engine/objects/pictures_test_fixture.h"
#include "engine/text/text.h"
#include "platform/surface.h"

#include <optional>
#include <random>

namespace engine {
namespace {

// Larger than the page, which shows whether copying stops at its edge: 333 * 200 pixels, not 360 *
// 220.
constexpr platform::Size windowSize{360, 220}; // the page is 333 by 200 pixels

// The last parameter of the suite. It makes the random test give the second view the bitmaps of
// the first one, while 1 to 3 are only passed on as memory models.
constexpr int sharedBitmaps = 4;

// The second instance is a clone of the first with a view of its own, so each change to an object
// has to reach two windows whose damage can differ.
class Views : public PageTest, public testing::WithParamInterface<int> {
protected:
    // Two windows on the same page, the second one with bitmaps as the test wants them.
    Views() : second(windowSize, {windowSize.width, 0}) {
        first.show(client);
        other = CDBCLONEINSTANCE(call, client, {});
        CDBVIEWPAGE(call, other, pageKind::first);
        second.show(other);
    }
    ~Views() override {
        // The instance lets go of its page, then of the book, and is destroyed last. The windows
        // are members, so they still exist while this runs.
        CDBVIEWNONE(call, other);
        CDBFILECLOSE(call, other, true);
        CDBDESTROYINSTANCE(call, other);
    }

    // Empty when both ways of painting agree, otherwise a point where they differ.
    std::optional<platform::Point> wrongPixel() { return check.wrongPixel(client); }

    ViewWindow first{windowSize}, second;
    Client other;
    // 720 by 220 pixels: the second window begins at x = 360, so both lie side by side without
    // covering each other.
    PaintCheck check{{2 * windowSize.width, windowSize.height}};
};

// Whatever happens to objects, painting the damage leaves what painting all would leave. To try other
// changes: --gtest_shuffle --gtest_repeat=100.
TEST_P(Views, ShowEachChangeAsIfAllWerePainted) {
    CDBSETIMAGEMEMORYMODEL(other, static_cast<uint8_t>(GetParam()));
    // Set directly, so both views now paint into the same PageBitmaps object, as views made by
    // newViewBeside do.
    if (GetParam() == sharedBitmaps) instanceOf(other)->view->bitmaps = instanceOf(client)->view->bitmaps;
    // GoogleTest gives 0 as the seed unless tests are shuffled, so a plain run repeats the same
    // changes. Adding the parameter gives each of the four runs a sequence of its own.
    std::mt19937 random(static_cast<unsigned>(testing::UnitTest::GetInstance()->random_seed() + GetParam()));
    // Both ends are included. The remainder is cast before `from` is added, so negative ranges
    // work: for -500 to 4500 it is 0 to 5000, less 500.
    const auto number = [&](int from, int to) { return from + static_cast<int>(random() % (to - from + 1)); };
    const auto color = [&] { return number(0, 0xFFFFFF); };
    // May begin up to 33 pixels left of the page, reach over its right or lower edge, or have no
    // width or height at all. Clipping and empty boxes are thus tried as well.
    const auto place = [&]() -> PageRect {
        const int left = number(-500, 4500), top = number(-300, 2700);
        return {left, top, left + number(0, 1200), top + number(0, 1200)};
    };
    // Field stands here twice, so it is chosen two times in ten.
    constexpr uint16_t classes[] = {
        objectClass::Rectangle, objectClass::Ellipse, objectClass::RoundedRectangle, objectClass::Line,
        objectClass::Arc,       objectClass::Pie,     objectClass::Button,           objectClass::Field,
        objectClass::Field,     objectClass::Stage};
    // These are made from a list of points instead of a rectangle.
    constexpr uint16_t manyPoints[] = {objectClass::AngledLine, objectClass::Curve,
                                       objectClass::IrregularPolygon};
    // The changes pick from this list until the last step, so none of them may delete an object.
    std::vector<PageObject *> objects;
    // Both are kept here because `layer`, where add puts new objects, is switched back and forth
    // below.
    const LayerPointer page = layer, background(layer->background);
    for (int i = 0; i < 24; ++i) {
        // Every third object goes to the background: 8 of the 24, and 16 to the page.
        layer = i % 3 == 0 ? background : page;
        if (i % 4 != 0) {
            objects.push_back(&add(classes[random() % std::size(classes)], place()));
            continue;
        }
        // Reached when i is a multiple of 4, so 6 of the 24 objects are made of five points each.
        // The points may lie outside the page.
        std::vector<PagePoint> points(5);
        for (PagePoint &point : points) point = place().topLeft();
        objects.push_back(&add(manyPoints[random() % std::size(manyPoints)], points));
    }
    // Both pictures go onto the page, since the last pass above, with i = 23, left `layer` there.
    for (const uint16_t classId : {objectClass::PaintObject, objectClass::Picture}) {
        auto &picture = add<Picture>(classId, place());
        EXPECT_TRUE(
            replacePicture(call, picture, classId == objectClass::Picture ? someDrawing() : somePixels(40)));
        CallRecord own;
        // A layer that is already attached isn't sent realize again when it is shown, so a picture
        // added later is prepared here.
        realizePicture(own, picture);
        objects.push_back(&picture);
    }
    layer = page;
    // A second page with the same background, for the "page" change below to turn to. Turning
    // between them can keep the painted background.
    DispatchSend(call, book().record.get(), objectMessage::newPage, background->reference.number(), 1);

    // Follows the state of the second instance, so that the loop knows when its window may lag
    // behind.
    bool isHeld = false;
    // Change and object are drawn independently, so a change also meets classes it has no meaning
    // for. The name serves the failure message.
    const struct {
        const char *name;
        std::function<void(PageObject &)> change;
    } changes[] = {
        {"fill colour", [&](PageObject &object) { set(object, property::fillColor, color()); }},
        {"line colour", [&](PageObject &object) { set(object, property::strokecolor, color()); }},
        {"pattern", [&](PageObject &object) { set(object, property::pattern, number(1, 128)); }},
        {"no pattern", [&](PageObject &object) { set(object, property::pattern, fillPattern::none); }},
        {"line style", [&](PageObject &object) { set(object, property::linestyle, number(1, 9)); }},
        {"transparent", [&](PageObject &object) { set(object, property::transparent, number(0, 1)); }},
        {"edges", [&](PageObject &object) { set(object, property::outerBevelWidth, number(0, 100)); }},
        {"visible", [&](PageObject &object) { set(object, property::visible, number(0, 3) != 0); }},
        {"drawdirect", [&](PageObject &object) { set(object, property::drawdirect, number(0, 3) == 0); }},
        {"position",
         [&](PageObject &object) { set(object, property::position, pack(place().left, place().top)); }},
        {"size", [&](PageObject &object) { set(object, property::size, number(0, 1500), number(0, 1500)); }},
        {"window",
         [&](PageObject &) { // a part of it was covered
             // Left and top never pass right and bottom, as the ranges meet at 200 and 100. The
             // part is inverted to put wrong pixels into the window, and UpdateWindow has it
             // painted at once. Whatever that leaves inverted is found by the next check.
             const platform::Rect part{number(0, 200), number(0, 100), number(200, 360), number(100, 220)};
             const platform::DeviceContext context = platform::GetDC(second.window());
             platform::InvertRect(context, part);
             platform::ReleaseDC(second.window(), context);
             platform::InvalidateRect(second.window(), part, false);
             platform::UpdateWindow(second.window());
         }},
        {"words",
         [&](PageObject &object) {
             // No words, a single line, a line break, and text long enough to wrap.
             const std::string_view words[] = {"", "OK", "One\r\ntwo", "Words that flow on\r\nand on and on"};
             set(object, property::caption, &words[number(0, 3)]);
             set(object, property::text, &words[number(0, 3)]);
         }},
        {"added words",
         [&](PageObject &object) {
             // Replaces up to three characters at a position up to 9, which may lie past the end
             // of short or empty texts, or inside a line end.
             const std::string_view word = "new ";
             set(object, property::textRange, pack(number(0, 9), number(0, 3)), &word);
         }},
        {"border", [&](PageObject &object) { set(object, property::borderstyle, number(0, 14)); }},
        {"pressed", [&](PageObject &object) { set(object, property::invert, number(0, 1)); }},
        {"enabled", [&](PageObject &object) { set(object, property::enabled, number(0, 1)); }},
        {"scroll", [&](PageObject &object) { set(object, property::scroll, number(0, 3)); }},
        {"fieldtype", [&](PageObject &object) { set(object, property::fieldtype, number(1902, 1906)); }},
        {"baselines", [&](PageObject &object) { set(object, property::baselines, number(0, 1)); }},
        {"drawtextdirect",
         [&](PageObject &object) { set(object, property::drawtextdirect, number(0, 3) == 0); }},
        {"hidden from readers",
         [&](PageObject &object) { set(object, property::readerVisible, number(0, 1)); }},
        {"colours of the system",
         [&](PageObject &object) { set(object, property::useWindowsColors, number(0, 1)); }},
        {"line ends",
         [&](PageObject &object) {
             // Kind and size are drawn anew for each end, so the two ends of a line usually
             // differ.
             const auto end = [&] {
                 return LineEnd{static_cast<uint8_t>(number(11, 17)), static_cast<uint8_t>(number(5, 40))};
             };
             const LineEnd start = end(), finish = end();
             set(object, property::lineEnds, &start, &finish);
         }},
        {"key colour", [&](PageObject &object) { set(object, property::usechromakey, number(0, 1)); }},
        {"turned", [&](PageObject &object) { send(object, objectMessage::transform, number(0, 6)); }},
        {"font size", [&](PageObject &object) { set(object, property::fontsize, number(6, 30)); }},
        {"alignment", [&](PageObject &object) { set(object, property::textalignment, number(0, 3)); }},
        {"spacing", [&](PageObject &object) { set(object, property::spacing, number(0, 2)); }},
        {"author",
         [&](PageObject &) {
             // Only the second instance changes, so the same objects may have to look different in
             // the two windows.
             const uint16_t how = number(0, 1) ? displayState::set : displayState::clear;
             CDBDISPLAYSTATE(call, other, how | displayState::isAuthor);
         }},
        {"held",
         [&](PageObject &) {
             // Changes sides each time: the next "held" lets the second window catch up with all
             // that has gathered.
             isHeld = !isHeld;
             const uint16_t how = isHeld ? displayState::set : displayState::clear;
             CDBDISPLAYSTATE(call, other, how | displayState::holdsUpdates);
         }},
        {"page",
         [&](PageObject &) { CDBVIEWPAGE(call, other, number(0, 2) ? pageKind::first : pageKind::last); }},
        {"background", [&](PageObject &) { CDBVIEWBKGND(call, other); }},
        {"order", [&](PageObject &object) {
             // The page holds 18 of the objects and the background 8, so an index up to 23 also
             // tries places past the end.
             DispatchSend(call, holderOf(object), objectMessage::moveToIndex, placeOf(object), number(0, 23));
         }}};
    for (int step = 0; step < 1000; ++step) {
        const auto &[name, change] = changes[random() % std::size(changes)];
        PageObject &object = *objects[random() % objects.size()];
        change(object);
        // While updates are held the second window is meant to be out of date, so nothing is
        // compared. Otherwise a third of the steps go unchecked and let damage pile up. Half of
        // all unchecked steps bring the first view up to date, which leaves the two with different
        // damage.
        if (isHeld || number(0, 2) == 0) { // several changes at once, one view before the other
            if (number(0, 1)) CDBSYNCSCREENS(call, client);
            continue;
        }
        const std::optional<platform::Point> wrong = wrongPixel();
        // Stops at the first difference, since later steps would build on a wrong picture. The
        // point is read only when the assertion fails, and then it is there.
        ASSERT_FALSE(wrong) << "step " << step << ", " << name << " of class " << classOf(&object) << ", at "
                            << wrong->x << ", " << wrong->y;
    }
}

// Objects that paint more than they seem to, or other things than before.
TEST_P(Views, ShowTrickyChangesAsIfAllWerePainted) {
    CDBSETIMAGEMEMORYMODEL(other, static_cast<uint8_t>(GetParam()));
    PageObject &ellipse = add(objectClass::Ellipse, PageRect{150, 150, 1500, 1500});
    // Lies over the upper left corner of the ellipse. Being transparent and inverted, it shows the
    // reverse of what is below, so a new colour for the ellipse changes its pixels too.
    PageObject &inverted = add(objectClass::Button, PageRect{150, 150, 600, 600});
    set(inverted, property::borderstyle, 0);
    set(inverted, property::transparent, true);
    set(inverted, property::invert, true);
    // Besides checking, this brings the windows up to date, so that the next change is the only
    // damage. The checks before the later changes serve the same end.
    EXPECT_FALSE(wrongPixel());
    set(ellipse, property::fillColor, 0xFF);
    EXPECT_FALSE(wrongPixel()) << "an inverted button over the corner of an ellipse";

    // Left and right are both 3000, so there is a border to draw but no width for it.
    PageObject &narrow = add(objectClass::Field, PageRect{3000, 150, 3000, 900});
    set(narrow, property::borderstyle, fieldBorder::raised);
    EXPECT_FALSE(wrongPixel()) << "a field without any room";

    PageObject &list = add(objectClass::Field, PageRect{1800, 1500, 2130, 2400});
    // Position 4 of the first text lies between \r and \n. The word put there parts the pair, so
    // the number of lines changes, and not only the words in one of them.
    const std::string_view lines = "One\r\ntwo", word = "new ";
    set(list, property::fieldtype, 1903); // without wrapping
    set(list, property::text, &lines);
    EXPECT_FALSE(wrongPixel());
    set(list, property::textRange, pack(4, 0), &word); // parts the line end
    EXPECT_FALSE(wrongPixel()) << "the last line has gone";

    // Each x is negative, the nearest being -57, about 4 pixels left of the page. Only the
    // thickness of line style 9 can bring the curve into view, so damage taken from the points
    // alone would miss it.
    PageObject &curve =
        add(objectClass::Curve, {{-88, 1512}, {-77, 1636}, {-67, 478}, {-57, 1473}, {-76, 1254}});
    EXPECT_FALSE(wrongPixel());
    set(curve, property::linestyle, 9);
    EXPECT_FALSE(wrongPixel()) << "a thick curve that begins beside the page";

    // Begins with an empty rectangle and gets its shape from the three points sent with
    // initialise.
    PageObject &arc = add(objectClass::Arc, PageRect{});
    const PagePoint drawn[] = {{1500, 1500}, {1530, 1470}, {1800, 1500}};
    send(arc, objectMessage::initialise, nullptr, drawn);
    const LineEnd tail{lineEnd::filledTail, 50}, head{lineEnd::solidHead, 30};
    set(arc, property::lineEnds, &tail, &head);
    set(arc, property::size, 525, 75);
    // The arc has to be on the screen before it is hidden. Its size of 525 by 75 units is 35 by 5
    // pixels, so its ends stick out, and hiding it must clear them as well.
    EXPECT_FALSE(wrongPixel());
    set(arc, property::visible, false);
    EXPECT_FALSE(wrongPixel()) << "an arc that is smaller than its ends";
}

INSTANTIATE_TEST_SUITE_P(WithBitmaps, Views, testing::Values(1, 2, 3, sharedBitmaps));

// Looks at the drawing calls, not only at the result: painting too much would leave the right
// pixels and go unnoticed by Views.
class PaintedAgain : public PageTest {
protected:
    PaintedAgain() {
        // Fixed before the window is shown, so that the expected shapes belong to one memory
        // model.
        CDBSETIMAGEMEMORYMODEL(client, 2);
        window.show(client);
    }

    // Does something, and tells which shapes are painted then.
    std::vector<std::string> after(const std::function<void()> &change) {
        // Settles earlier damage before the log begins, so the shapes of add or of a previous step
        // aren't counted.
        CDBSYNCSCREENS(call, client);
        const platform::DrawingLog log;
        change();
        CDBSYNCSCREENS(call, client);
        std::vector<std::string> shapes;
        copied = 0;
        // Copies into a window add to `copied`, copies between bitmaps are left out, and any other
        // call counts as a shape, in the order of painting.
        for (const platform::DrawingCall &one : log.calls())
            if (one.name == std::string("BitBlt") && one.window)
                copied += one.pixels;
            else if (one.name != std::string("BitBlt"))
                shapes.emplace_back(one.name);
        return shapes;
    }

    ViewWindow window{windowSize};
    // Belongs to the latest call of `after`, which sets it to 0 first, so it must be read before
    // the next one.
    int64_t copied = 0; // pixels, into the window
};
using Calls = std::vector<std::string>;

TEST_F(PaintedAgain, IsOnlyWhatMustBe) {
    // From back to front, each over the one before; the line lies apart.
    add(objectClass::Ellipse, PageRect{150, 150, 1500, 1500});
    // In pixels this is 50 to 70 both ways: inside the ellipse, and partly below the rounded
    // rectangle that begins at 60.
    PageObject &middle = add(objectClass::Rectangle, PageRect{750, 750, 1050, 1050});
    add(objectClass::RoundedRectangle, PageRect{900, 900, 2100, 2100});
    PageObject &line = add(objectClass::Line, PageRect{3000, 300, 4500, 600});

    EXPECT_EQ(after([] {}), Calls());
    // It covers what it covered: what lies below stays as it is.
    EXPECT_EQ(after([&] { set(middle, property::fillColor, 0xFF); }), (Calls{"Rectangle", "RoundRect"}));
    // 300 units are 20 pixels, and the copied box is 22 each way, slightly more than the object
    // itself.
    EXPECT_EQ(copied, 22 * 22);
    // What it uncovers is painted, with the background from its own bitmap.
    EXPECT_EQ(after([&] { set(middle, property::transparent, true); }),
              (Calls{"Ellipse", "Rectangle", "RoundRect"}));
    // The line meets no other object at its old or new place, so it is the only shape painted. Its
    // old place needs just background.
    EXPECT_EQ(after([&] { set(line, property::position, pack(3000, 1500)); }), Calls{"Polyline"});
    EXPECT_EQ(after([&] { set(line, property::visible, false); }), Calls());
    // The line was hidden by the step before, so a new colour causes no painting.
    EXPECT_EQ(after([&] { set(line, property::strokecolor, 0xFF); }), Calls()) << "nobody sees it";
}

TEST_F(PaintedAgain, IsNothingWhileUpdatesAreHeld) {
    PageObject &object = add(objectClass::Rectangle, PageRect{150, 150, 300, 300});
    using namespace displayState;
    // The call answers with the state it has set. displayState::set is written out because plain
    // `set` is the fixture's method here.
    EXPECT_EQ(CDBDISPLAYSTATE(call, client, displayState::set | holdsUpdates), holdsUpdates);
    EXPECT_EQ(after([&] { PageTest::set(object, property::fillColor, 0xFF); }), Calls());
    CDBDISPLAYSTATE(call, client, clear | holdsUpdates);
    // The held change has been painted by the time the log begins, at the latest by the first
    // CDBSYNCSCREENS in `after`, so nothing is left to draw.
    EXPECT_EQ(after([] {}), Calls());
    // The middle of the object, which covers pixels 10 to 20. A colour value has red in its lowest
    // byte and the surface has it in the highest, so 0xFF reads as 0xFF0000.
    EXPECT_EQ(platform::screenSurface().pixel(15, 15), 0xFF0000u);
}

TEST_F(PaintedAgain, IsThePageAloneWhenItIsTurned) {
    // add puts objects on `layer`, so the background takes its place for one call and the page is
    // put back after it.
    const auto onBackground = [&](const PageRect &bounds) {
        const LayerPointer page = std::exchange(layer, LayerPointer(layer->background));
        add(objectClass::Ellipse, bounds);
        layer = page;
    };
    onBackground({150, 150, 900, 900});
    add(objectClass::Rectangle, PageRect{300, 300, 1500, 600});
    const uint32_t background = layer->background->reference.number();
    DispatchSend(call, book().record.get(), objectMessage::newPage, background, 1);

    const auto show = [&](uint16_t kind) { return after([&] { CDBVIEWPAGE(call, client, kind); }); };
    // The new page has no objects and the background is the same, so ShowLayersInView damages
    // level::page and no shape is drawn, not even the ellipse.
    EXPECT_EQ(show(pageKind::last), Calls());
    EXPECT_EQ(platform::screenSurface().pixel(40, 20), 0xFFFFFFu) << "the rectangle lies on the first page";
    EXPECT_EQ(show(pageKind::first), Calls{"Rectangle"});
    // y = 20 is the upper edge of the rectangle, 300 units down, so its black outline is met.
    // Without the rectangle the white inside of the ellipse shows there.
    EXPECT_EQ(platform::screenSurface().pixel(40, 20), 0u);
    // Page and background are now the same layer, which damages level::background: the area is
    // filled and the ellipse painted again.
    EXPECT_EQ(after([&] { CDBVIEWBKGND(call, client); }), (Calls{"FillRgn", "Ellipse"}));
    EXPECT_EQ(platform::screenSurface().pixel(40, 20), 0xFFFFFFu);
}

TEST_F(PaintedAgain, IsThePageWhenItGetsAnotherSize) {
    add(objectClass::Rectangle, PageRect{150, 150, 9000, 300});
    // Goes beyond level::page: with another size the whole view is damaged, so the background is
    // filled again too.
    EXPECT_EQ(after([&] { CDBSETVALUE(call, bookReference(), property::size, 3000, 1500); }),
              (Calls{"FillRgn", "Rectangle"}));
    // The window learns the size from the notification, in page units.
    EXPECT_EQ(window.pageSize, (platform::Size{3000, 1500}));
    // 3000 by 1500 units at 15 to a pixel. The rectangle reaches to 9000, but nothing beyond the
    // page is copied.
    EXPECT_EQ(copied, 200 * 100);
}

TEST_F(PaintedAgain, IsTheWindowAfterItWasCovered) {
    add(objectClass::Rectangle, PageRect{150, 150, 300, 300});
    EXPECT_EQ(after([&] { window.refresh(); }), Calls()) << "it is copied from the bitmap";
    // The whole page, though no object has changed, and not the rest of the window.
    EXPECT_EQ(copied, 333 * 200);
}

class WindowOfAPage : public PageTest {
protected:
    WindowOfAPage() { window.show(client); }
    // SendMessage returns when the window has dealt with the message, so results can be checked
    // right after it.
    void mouse(unsigned message, platform::Point point) {
        platform::SendMessage(window.window(), message, 0, pack(point));
    }
    // Sends the characters alone, without key presses, so keys such as Tab and Delete need
    // WM_KEYDOWN.
    void type(std::string_view keys) {
        for (const char key : keys) platform::SendMessage(window.window(), platform::WM_CHAR, key, 0);
    }

    ViewWindow window{windowSize};
};

TEST_F(WindowOfAPage, PassesMouseAndKeysToObjects) {
    PageObject &first = add(objectClass::Field, PageRect{150, 150, 2400, 900});
    PageObject &second = add(objectClass::Field, PageRect{150, 1200, 2400, 2400});
    for (PageObject *field : {&first, &second}) send(*field, objectMessage::initialise);

    // No field has been clicked yet, so these keys go nowhere. The words compared below would show
    // them otherwise.
    type("lost");
    // 20 pixels are 300 units, which is inside the first field.
    mouse(platform::WM_LBUTTONDOWN, {20, 20});
    mouse(platform::WM_LBUTTONUP, {20, 20});
    type("One");
    EXPECT_EQ(wordsIn(first), "One");
    EXPECT_TRUE(PtInRect(onPage(first.bounds), window.caret.topLeft()));
    mouse(platform::WM_LBUTTONDOWN, {15, 20}); // selects all of it
    mouse(platform::WM_MOUSEMOVE, {150, 20});
    mouse(platform::WM_LBUTTONUP, {150, 20});
    // Deletes the selection made by dragging over the words. With just a caret it would take one
    // character at most.
    platform::SendMessage(window.window(), platform::WM_KEYDOWN, platform::VK_DELETE, 0);
    EXPECT_EQ(wordsIn(first), "");
    // Moves on to the second field without a click, as the next words show.
    platform::SendMessage(window.window(), platform::WM_KEYDOWN, platform::VK_TAB, 0);
    type("Two");
    EXPECT_EQ(wordsIn(second), "Two");
    // 300 pixels are 4500 units, while both fields end at 2400. The click takes the keys away from
    // the second field, and the caret goes with them.
    mouse(platform::WM_LBUTTONDOWN, {300, 100}); // beside them
    mouse(platform::WM_LBUTTONUP, {300, 100});
    type("lost");
    // Joined, the texts prove both at once: the first field is still empty and the second has
    // gained nothing.
    EXPECT_EQ(wordsIn(first) + wordsIn(second), "Two");
    EXPECT_TRUE(IsRectEmpty(window.caret));

    // Only an increase is asked for, not a number of notifications.
    const int before = window.newContents;
    CDBVIEWPAGE(call, client, pageKind::first);
    CDBVIEWBKGND(call, client);
    EXPECT_GT(window.newContents, before);
}

} // namespace
} // namespace engine
