// The lines by which the preview shows margins, gutters and columns on a sheet. Users drag them.
#pragma once

#include "app/print/printer.h"

#include <functional>
#include <vector>

namespace app {

class Program;

// All lengths are page units, from the corner of the paper on.
struct Guide {
    uint16_t name = 0;       // the number of its text
    bool isAcross = false;   // it runs from left to right
    bool isMargin = false;   // of the sheet; the others lie between what is printed there
    int at = 0, from = 0;    // the line, and from where its length counts
    int least = 0, most = 0; // where it may be dragged
    std::function<void(Program &program, int length)> set;

    int length() const { return at > from ? at - from : from - at; }
};

// `place` is that of the first page or group on the sheet, as OpenPrinter::hearPlace tells it; empty: there
// is none. With pages in their actual size there is nothing to be dragged.
std::vector<Guide> guidesOn(const OpenPrinter &printer, const PrintSettings &settings, platform::Rect place);

} // namespace app
