#include "engine/display/view_test_fixture.h"
#include "engine/editing/undo.h"
#include "engine/objects/new_objects.h"

namespace engine {
namespace {

class StagesTest : public PageTest {
protected:
    StagesTest() { window.show(client); }

    // Blue inside a red border, 30 by 20 pixels.
    data::Stage &stage() {
        auto &made = add<data::Stage>(objectClass::Stage, {150, 150, 585, 435});
        made.pattern = fillPattern::none;
        made.strokeColor = {255, 0, 0, 0};
        made.fillColor = {0, 0, 255, 0};
        return made;
    }
    std::pair<int, int> mediaSize(PageObject &stage) {
        const MessageValue size = get(stage, property::mediaSize);
        return {size.lo(), size.hi()};
    }
    std::string row(int y) {
        CDBSYNCSCREENS(call, client);
        std::string letters;
        for (int x = 8; x < 42; ++x) {
            const uint32_t pixel = platform::screenSurface().pixel(x, y);
            letters += pixel == 0xFF0000   ? 'r'
                       : pixel == 0x0000FF ? 'b'
                       : pixel == 0xFFFFFF ? '.'
                       : pixel == 0        ? '#'
                                           : 's';
        }
        return letters;
    }

    ViewWindow window{{360, 220}};
};

TEST_F(StagesTest, HaveEdgesAroundTheirMedia) {
    auto &made = stage();
    EXPECT_EQ(row(12), "..bbbbbbbbbbbbbbbbbbbbbbbbbbbbbb..");
    set(made, property::outerBevelWidth, 30);
    set(made, property::borderWidth, 45);
    set(made, property::innerBevelWidth, 15);
    set(made, property::outline, true);
    EXPECT_EQ(mediaSize(made), std::pair(16, 6));
    EXPECT_EQ(row(10), "..##############################..");
    EXPECT_EQ(row(11), "..#............................#..") << "lit from the upper left";
    EXPECT_EQ(row(13), "..#..rrrrrrrrrrrrrrrrrrrrrrrrss#..");
    EXPECT_EQ(row(16), "..#..rrrssssssssssssssssssrrrss#..");
    EXPECT_EQ(row(20), "..#..rrrsbbbbbbbbbbbbbbbb.rrrss#..");
    set(made, property::roundedCorners, true);
    EXPECT_EQ(row(10), "...############################...");
    set(made, property::size, 150, 150);
    EXPECT_EQ(row(15), "..#bbbbbbbbb#.....................") << "no room for them";
    for (const int size : {30, 15, 0}) set(made, property::size, size, size), row(10);
    EXPECT_FALSE(set(made, property::linestyle, lineStyle::hairline));
}

TEST_F(StagesTest, GrowWithTheirMediaAroundTheirAnchor) {
    auto &made = stage();
    set(made, property::borderWidth, 30);
    set(made, property::mediaSize, pack(40, 30));
    EXPECT_EQ(onPage(made.bounds), (PageRect{150, 150, 150 + 43 * 15, 150 + 33 * 15}));
    EXPECT_EQ(mediaSize(made), std::pair(40, 30));
    for (const auto &[width, height] : {std::pair(0, 100), {2150, 100}, {100, -1}}) {
        EXPECT_TRUE(set(made, property::mediaSize, pack(width, height)));
        EXPECT_EQ(mediaSize(made), std::pair(40, 30));
    }
    made.stageSizing = 3;
    for (const uint16_t anchor : {0, 1, 2, 3, 4}) {
        SCOPED_TRACE(anchor);
        made.stageAnchor = anchor;
        set(made, property::bounds, pack(600, 600), pack(1200, 1200));
        openUndoGroup(client);
        set(made, property::mediaSize, pack(80, 60));
        closeUndoGroup(client);
        const PageRect bounds = onPage(made.bounds);
        EXPECT_EQ(bounds.size(), anchor ? (platform::Size{83 * 15, 63 * 15}) : (platform::Size{1244, 944}));
        const PagePoint corners[] = {{bounds.left + 622, bounds.top + 472},
                                     {bounds.left, bounds.top},
                                     {bounds.right, bounds.top},
                                     {bounds.left, bounds.bottom},
                                     {bounds.right, bounds.bottom}},
                        fixed[] = {{900, 900}, {600, 600}, {1200, 600}, {600, 1200}, {1200, 1200}};
        EXPECT_EQ(corners[anchor], fixed[anchor]);
    }
    // Where it is moved, it stays.
    send(made, objectMessage::moveBy, 150, 0);
    const PageRect moved = onPage(made.bounds);
    set(made, property::innerBevelWidth, 15);
    EXPECT_EQ(onPage(made.bounds), moved);
}

TEST_F(StagesTest, ComeOnlyWithBooks) {
    const PagePoint corners[] = {{0, 0}, {600, 600}};
    EXPECT_FALSE(CDBNEWOBJECT(call, client, objectClass::Stage, corners, {}));
    EXPECT_EQ(call.status, status::notAvailable);
    EXPECT_EQ(objectsOf(call, *layer->page()).size(), 0u);
}

} // namespace
} // namespace engine
