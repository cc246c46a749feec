/*
 * Checks bevels and tiling against small pictures in which each letter is one pixel. The bevel
 * cases share one helper that wraps the drawing call; the tiling case brings its own bitmap.
 */
#include "support/look/bevels.h"

#include "platform/drawing/canvas.h"

namespace support {
namespace {

using namespace platform;

struct BevelsTest : MachineTest {
    static std::function<void(DeviceContext)> drawn(uint16_t flags) {
        // The flags are captured by value, because the function returned here runs after this call
        // has ended.
        return [flags](DeviceContext context) {
            // 'r' stands for the light colour and 'b' for the shadow, so the sunken picture has
            // them exchanged.
            ZORVCTLDRAW3DEFFECT(context, flags, {0, 0, 6, 5}, Canvas::colour('r'), Canvas::colour('b'));
        };
    }
};

// The corners matter most: equal widths meet in a slant, a thin top gives way to a heavy right
// edge, and an edge drawn alone runs its full length.
TEST_F(BevelsTest, EdgesMeetInTheirCorners) {
    expectPictures({{"thick", drawn(bevel::all | bevel::raisedThick),
                     "rrrrrr\n"
                     "rrrrrb\n"
                     "rr..bb\n"
                     "rrbbbb\n"
                     "rbbbbb\n"},
                    {"heavy shadow", drawn(bevel::all | bevel::raisedHeavy),
                     "rrrrrb\n"
                     "r...bb\n"
                     "r...bb\n"
                     "rbbbbb\n"
                     "bbbbbb\n"},
                    {"sunken", drawn(bevel::all | bevel::sunken),
                     "bbbbbb\n"
                     "b....r\n"
                     "b....r\n"
                     "b....r\n"
                     "brrrrr\n"},
                    {"a groove", drawn(bevel::all | bevel::etched),
                     "bbbbb.\n"
                     "brrrbr\n"
                     "br..br\n"
                     "bbbbbr\n"
                     ".rrrrr\n"},
                    {"alone", drawn(bevel::left | bevel::raisedThick),
                     "rr....\n"
                     "rr....\n"
                     "rr....\n"
                     "rr....\n"
                     "rr....\n"}});
}

TEST_F(BevelsTest, TilesLieAsIfAllWereFilled) {
    // Each row takes two bytes, because the rows of such a bitmap are padded to 16 bits.
    const Bitmap bitmap =
        CreateBitmap(3, 2, 1, 1, std::as_bytes(std::span("\x40\0\x80\0", 4))); // "#.#", ".##"
    expectPictures({{"from the middle of one",
                     [&](DeviceContext context) {
                         // The rectangle starts at 1, 1, so its first pixel shows column 1 of the
                         // tile's row 1, not the tile's corner. At 3 by 2 the tile is first
                         // enlarged to 66 by 66.
                         ZORVCTLTILERECT(context, {1, 1, 6, 4}, bitmap, 3, 2);
                     },
                     "......\n"
                     ".##.##\n"
                     "..##.#\n"
                     ".##.##\n"}});
    DeleteObject(bitmap);
}

} // namespace
} // namespace support
