/*
 * Draws a range of button faces twice, once with a picture and once without, on screens of three
 * formats, and counts the pixels in which the two differ. Ground and bevel are the same in both
 * and cancel out, so the count measures the picture and what is drawn around it. One pair of
 * bounds can thus serve all three formats.
 */
#include "platform/bitmaps.h"
#include "platform/drawing.h"
#include "platform/drawing_log.h"
#include "platform/machine_test_fixture.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/surface.h"
#include "support/buttons/rendering.h"

#include <cstdlib>

namespace support {
namespace {

using namespace platform;

// Runs its tests once for each screen format, which the machine gets at construction.
class ButtonFaces : public MachineTest, public testing::WithParamInterface<ScreenFormat> {
protected:
    ButtonFaces() : MachineTest({.format = GetParam(), .testFont = true}) {}
};

// Each flag of its own, and those that belong together.
TEST_P(ButtonFaces, AreDrawnOnEveryScreen) {
    using namespace buttonFace;
    const DeviceContext screen = GetDC({}), work = CreateCompatibleDC(screen);
    const Bitmap bitmap = CreateCompatibleBitmap(screen, 24, 20);
    SelectObject(work, bitmap);
    constexpr ColorRef key = RGB(255, 255, 255);
    PatBlt(work, 0, 0, 24, 20, WHITENESS);
    const Brush red = CreateSolidBrush(RGB(255, 0, 0));
    SelectObject(work, red);
    Ellipse(work, 2, 1, 22, 19);
    // Frees the bitmap for BMRDRAWBUTTON, which selects it into a context of its own.
    DeleteDC(work);

    const Brush ground = CreateSolidBrush(RGB(160, 255, 255));
    FillRect(screen, {0, 0, 400, 300}, ground);
    constexpr uint32_t faces[] = {0,
                                  background,
                                  pressed,
                                  image,
                                  background | image,
                                  background | image | raised,
                                  pressed | image | sunken,
                                  pressed | image | sunken | blackWhenPressed,
                                  pressed | withoutBackground | image | sunken,
                                  background | plainImage | raised,
                                  pressed | plainImage | sunken,
                                  background | shadowImage | raised,
                                  background | shadowImage | outlinedShadow | raised,
                                  background | image | focused | raised,
                                  background | image | framed | raised,
                                  background | shadowImage | plainImage | raised};
    // Faces stand eight to a row, 48 apart: the two rows end at 98 and their copies begin at 160,
    // so nothing overlaps.
    constexpr int side = 40, below = 150; // where the same buttons have no picture
    int at = 0;
    for (const uint32_t flags : faces) {
        const int x = 10 + at % 8 * 48, y = 10 + at / 8 * 48;
        ++at;
        for (const bool hasPicture : {true, false}) {
            const int top = hasPicture ? y : y + below;
            EXPECT_TRUE(BMRDRAWBUTTON(screen, {x, top, x + side, top + side},
                                      {.bitmap = hasPicture ? bitmap : Bitmap()}, {.transparent = key},
                                      flags));
        }
        int seen = 0;
        // Pixel i lies in column i % side and row i / side, so 41 is column 1 of row 1.
        for (int i = 0; i < side * side; ++i)
            seen += screenSurface().pixel(x + i % side, y + i / side) !=
                    screenSurface().pixel(x + i % side, y + below + i / side);
        // All of the disc, and nothing of the key colour around it.
        constexpr int disc = 285;
        // No flags at all draws the plain picture, too.
        const bool hasImage = flags == 0 || flags & (image | shadowImage | plainImage);
        // Half of the disc is enough, since some of its pixels may match the ground, above all in
        // two colours. The 80 leave room for shadows beside the disc and for the focus dots.
        // Without a picture flag the count must be exactly 0.
        EXPECT_GE(seen, hasImage ? disc / 2 : 0) << std::hex << flags;
        EXPECT_LE(seen, hasImage ? disc + 80 : 0) << std::hex << flags;
    }
    // The number of the format keeps the files of the three runs apart.
    if (const char *file = std::getenv("QV_PICTURE"))
        writePicture(screenSurface(), {0, 0, 400, 110},
                     file + std::to_string(static_cast<int>(GetParam())) + ".png");
}

INSTANTIATE_TEST_SUITE_P(All, ButtonFaces,
                         testing::Values(ScreenFormat::trueColour, ScreenFormat::palette,
                                         ScreenFormat::monochrome));

} // namespace
} // namespace support
