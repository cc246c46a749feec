/*
 * Works out, in pixels of the printer, how large pages become on a sheet and where the first one
 * lies. At actual size a single page is centred on the paper; otherwise a grid of equal places is
 * fitted into the room, with one row less at each attempt until the places have a size.
 */
#include "app/print/sheets.h"

#include <algorithm>

namespace app {

using platform::Point, platform::Rect, platform::Size;

std::optional<SheetLayout> layOutSheet(const OpenPrinter &printer, const data::PrintSettings &settings,
                                       Size page) {
    // At least 1, because both sides are divisors below.
    const Size size{std::max(1, printer.across(page.width)), std::max(1, printer.down(page.height))};
    Rect room = printer.room(settings);
    if (settings.scaling == printScaling::actualSize) {
        // Centred on the paper, but counted from the first printable pixel: paper 2400 wide, a
        // page of 1800 and an offset of 50 give 600 / 2 - 50 = 250.
        const Point first{(printer.paper.width - size.width) / 2 - printer.offset.x,
                          (printer.paper.height - size.height) / 2 - printer.offset.y};
        room.top = std::max(first.y, 0);
        room.bottom = std::min(first.y + size.height, room.bottom);
        return SheetLayout{.slot = size, .first = first, .room = room};
    }
    const Size gutter{printer.across(settings.gutterWidth), printer.down(settings.gutterHeight)};
    const int columns = settings.across;
    // The product is formed in 64 bits, since two lengths in pixels can exceed an int.
    const auto times = [](int length, int by, int through) {
        return static_cast<int>(int64_t{length} * by / through);
    };
    // Two rows and two columns in a room of 1000 by 1000, without gutters, for pages of 500 by
    // 1000: the width allows 500 by 1000, but two rows of that need 2000. So the height decides,
    // 500 for each row, which makes the slot 250 by 500 and the scale 50.
    for (int rows = settings.down; rows > 0; --rows) {
        const int freeWidth = room.width() - (columns - 1) * gutter.width,
                  freeHeight = room.height() - (rows - 1) * gutter.height;
        if (freeWidth <= 0 || freeHeight <= 0) continue;
        // As wide as the columns allow, or else as high as the rows do.
        Size slot{freeWidth / columns, times(freeWidth / columns, size.height, size.width)};
        if (rows * slot.height > freeHeight) {
            slot = {times(freeHeight / rows, size.width, size.height), freeHeight / rows};
            if (columns * slot.width > freeWidth) continue;
        }
        const int scale = times(slot.width, 100, size.width);
        if (slot.width > 0 && slot.height > 0)
            return SheetLayout{rows, columns, slot, gutter, {room.left, room.top}, std::max(1, scale), room};
    }
    return std::nullopt;
}

} // namespace app
