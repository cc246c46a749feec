/*
 * Checks rounding, mapping and bounds with plain numbers, and the conversion to pixels on a screen
 * context of the machine fixture.
 */
#include "engine/books/page_geometry.h"

#include "platform/machine_test_fixture.h"
#include "utilities/units.h"

#include <vector>

namespace engine {
namespace {

TEST(PageGeometry, RoundsHalvesAwayFromZeroWithin16Bits) {
    EXPECT_EQ(MulDivRound(3, 5, 2), 8);
    EXPECT_EQ(MulDivRound(-3, 5, 2), -8);
    EXPECT_EQ(MulDivRound(3, 5, -2), -8);
    EXPECT_EQ(MulDivRound(20000, 20000, 1), INT16_MAX);
    EXPECT_EQ(MulDivRound(-20000, 20000, 1), INT16_MIN);
    EXPECT_EQ(MulDivRound(-1, 1, 0), INT16_MIN);
    EXPECT_EQ(stored(40000), INT16_MAX);
}

TEST(PageGeometry, MapsPointsInProportion) {
    std::vector<PagePoint> points{{10, 10}, {20, 30}, {15, 11}};
    // For {15, 11} this is 5 x 30 / 10 = 15 behind 100, and 1 x 10 / 20, a half that goes up to 1.
    MapPoints({10, 10, 20, 30}, {100, 0, 130, 10}, points);
    EXPECT_EQ(points, (std::vector<PagePoint>{{100, 0}, {130, 10}, {115, 1}}));

    // A level line keeps level, and stays with its rectangle.
    points = {{0, 50}, {100, 50}};
    // The old height is 0, so both y only move by 80 - 50 = 30, although the new height is 10.
    MapPoints({0, 50, 100, 50}, {200, 80, 400, 90}, points);
    EXPECT_EQ(points, (std::vector<PagePoint>{{200, 80}, {400, 80}}));
}

TEST(PageGeometry, BoundsPoints) {
    EXPECT_EQ(PointsBounds({}), PageRect{});
    EXPECT_EQ(PointsBounds(std::vector<PagePoint>{{5, -1}, {2, 7}, {3, 3}}), (PageRect{2, -1, 5, 7}));
}

class DevicePoints : public platform::MachineTest {};

TEST_F(DevicePoints, RoundsToPixels) {
    const platform::DeviceContext screen = platform::CreateIC("DISPLAY");
    // Has to come before the conversion, which is not given a device itself. At 15 units a pixel
    // 720 makes 48; 7 is less than half a pixel and 8 is more.
    utilities::INITMETRICS(screen, {}, 100, false);
    std::vector<PagePoint> points{{720, -720}, {7, 8}};
    PageToDevicePoints(points);
    EXPECT_EQ(points, (std::vector<PagePoint>{{48, -48}, {0, 1}}));
    platform::DeleteDC(screen);
}

} // namespace
} // namespace engine
