// How several pages share a sheet.
#pragma once

#include "app/print/printer.h"

#include <optional>

namespace app {

// Places of equal size, row by row. Pixels of the printer, from its first printable one on.
struct SheetLayout {
    int rows = 1, columns = 1;
    platform::Size slot, gutter;
    platform::Point first; // upper left corner
    int scale = 100;       // of the pages, in percent
    platform::Rect room;   // for pages: the header is above it, the footer below

    int places() const { return rows * columns; }
    platform::Point corner(int place) const {
        return first + platform::Point{place % columns * (slot.width + gutter.width),
                                       place / columns * (slot.height + gutter.height)};
    }
};

// For pages up to a size (page units). Where the wanted rows leave no room for pages there are fewer.
// Nothing: there is not even room for one.
std::optional<SheetLayout> layOutSheet(const OpenPrinter &printer, const data::PrintSettings &settings,
                                       platform::Size page);

} // namespace app
