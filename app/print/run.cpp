/*
 * Sends the pages of a run to the printer, as they look or as the records of a report. printPages
 * marks that printing goes on, has PageChoice supply the pages, and chooses by the style between
 * printReport and printSheets. printSheets gathers pages, lays out a sheet for them, and between
 * startSheet and endSheet has a PrintView show and paint them one by one. A step that fails ends
 * the run at once, and its result goes back to the caller.
 */
#include "app/print/run.h"

#include "app/print/report.h"
#include "app/shell/program.h"
#include "engine/books/navigation.h"
#include "engine/clients/clients.h"
#include "engine/display/display_state.h"
#include "engine/display/paint_pass.h"
#include "engine/display/print_mode.h"
#include "platform/drawing.h"
#include "platform/printing.h"
#include "support/effects/memory_image.h"
#include "utilities/units.h"

#include <algorithm>

namespace app {

using engine::Reference;
using platform::Point, platform::Size;

namespace {

// Of a page, in page units.
Size unitsOf(engine::Value page) {
    engine::CallRecord own;
    const Point size = engine::MessageValue(CDBGETVALUE(own, page, engine::property::size)).point();
    return {size.x, size.y};
}

} // namespace

PrintView::PrintView(engine::Client of)
    : hidden_(of, [](const engine::Event &event) -> int64_t {
          // Answers paint events alone: the request paints itself into its context. Without a
          // context nothing is drawn, yet the event counts as handled.
          if (event.number != engine::event::paint) return 0;
          auto &request = *event.argument.to<engine::PaintRequest>();
          if (request.context) request.paint(request, nullptr, platform::SRCCOPY);
          return 1;
      }) {
    // Without an instance operator bool answers false, and printPages doesn't use the view.
    if (!instance_) return;
    engine::CallRecord own;
    constexpr uint8_t noBitmaps = 3;
    using namespace engine::displayState;
    CDBDISPLAYSTATE(own, instance_, set | (CDBDISPLAYSTATE(own, of, ask) & showsHotwords));
    CDBREGISTERINSTWINDOW(own, instance_, {}, 0);
    engine::CDBSETIMAGEMEMORYMODEL(instance_, noBitmaps);
}

bool PrintView::paint(const OpenPrinter &printer, const Reference &page, Point corner, int scale) {
    engine::CallRecord own;
    if (!CDBVIEWPAGEVALUE(own, instance_, page, engine::ViewPageMode::changeOnly)) return false;
    const Size size = unitsOf(page);
    const int state = SaveDC(printer.target);
    // Moves the window origin so that the page's own 0, 0 falls on the corner: for a corner of
    // 300, 200 the origin moves by -300, -200. RestoreDC takes this back, so that offsets don't
    // add up from page to page.
    OffsetWindowOrg(printer.target, -corner.x, -corner.y);
    {
        // Has a block of its own so that it ends before RestoreDC.
        const engine::PrintPass pass(printer.context, scale, printer.inColor);
        CDBPAINTCLIENT(own, instance_, {0, 0, size.width, size.height}, printer.target);
    }
    RestoreDC(printer.target, state);
    return own.status == 0;
}

// As it looks on the screen, and then enlarged at once: so all that overlaps in some odd way looks alike.
bool PrintView::paintBitmap(const OpenPrinter &printer, const Reference &page, Point corner, Size on) {
    engine::CallRecord own;
    if (!CDBVIEWPAGEVALUE(own, instance_, page, engine::ViewPageMode::changeOnly)) return false;
    const Size size = unitsOf(page),
               pixels{utilities::PXTTOCXT(size.width), utilities::PYTTOCYT(size.height)};
    // Only informs about the screen, so that the image is made to match it; it can go once the
    // image exists.
    const platform::DeviceContext screen = platform::CreateIC("DISPLAY");
    const support::MemoryImage image(screen, pixels);
    DeleteDC(screen);
    if (!image) return false;
    const int state = SaveDC(image.context());
    CDBPAINTCLIENT(own, instance_, {0, 0, size.width, size.height}, image.context());
    RestoreDC(image.context(), state);
    SetStretchBltMode(printer.target, platform::STRETCH_DELETESCANS);
    // The corner is given directly, as the printer's origin hasn't been moved here.
    StretchBlt(printer.target, corner.x, corner.y, on.width, on.height, image.context(), 0, 0, pixels.width,
               pixels.height, platform::SRCCOPY);
    return own.status == 0;
}

namespace {

// The edges lie inside the size: corner 10 and width 100 give right = 109. LineTo leaves out its
// last point, which the next line draws; the fourth ends where the first began.
void drawBorder(platform::DeviceContext context, Point corner, Size size) {
    const int right = corner.x + size.width - 1, bottom = corner.y + size.height - 1;
    MoveTo(context, corner.x, bottom);
    for (const Point to : {corner, Point{right, corner.y}, Point{right, bottom}, Point{corner.x, bottom}})
        LineTo(context, to.x, to.y);
}

} // namespace

int printSheets(const OpenPrinter &printer, SheetTexts &texts, PrintView &view,
                const data::PrintSettings &settings, const NextPage &nextPage) {
    std::vector<Reference> pages; // without a place so far
    // Two across and three down ask for 6 pages. At actual size one is gathered at a time, so a
    // sheet gets a single page.
    const auto wanted = settings.scaling == printScaling::actualSize
                            ? size_t{1}
                            : static_cast<size_t>(settings.across * settings.down);
    for (bool isLast = false, hasSheets = false;; hasSheets = true) {
        while (!isLast && pages.size() < wanted) {
            Reference page = nextPage();
            // Remembered, so that nextPage isn't called again after it has answered with an empty
            // page.
            isLast = !page;
            if (page) pages.push_back(std::move(page));
        }
        if (pages.empty()) return hasSheets ? 1 : noPageMatches;
        // Width and height may come from different pages: 400 x 600 and 500 x 300 give 500 x 600.
        Size largest;
        for (const Reference &page : pages) {
            const Size size = unitsOf(page);
            largest = {std::max(largest.width, size.width), std::max(largest.height, size.height)};
        }
        const auto sheet = layOutSheet(printer, settings, largest);
        if (!sheet) return noRoomOnSheet;

        if (const int result = printer.startSheet(); result <= 0) return result;
        texts.print(printer, sheet->room);
        printer.hearPlace({printer.unitsAcross(sheet->first.x), printer.unitsDown(sheet->first.y),
                           printer.unitsAcross(sheet->first.x + sheet->slot.width),
                           printer.unitsDown(sheet->first.y + sheet->slot.height)});
        const size_t count = std::min(pages.size(), static_cast<size_t>(sheet->places()));
        for (size_t i = 0; i < count; ++i) {
            const Point corner = sheet->corner(static_cast<int>(i));
            // Multiplied before it is divided: 3000 pixels at 50 percent are 1500, while 50 / 100
            // alone would be 0.
            const Size size = unitsOf(pages[i]), onSheet{printer.across(size.width) * sheet->scale / 100,
                                                         printer.down(size.height) * sheet->scale / 100};
            const bool isPainted =
                printer.outlinesOnly ||
                (settings.pageBitmap ? view.paintBitmap(printer, pages[i], corner, onSheet)
                                     : view.paint(printer, pages[i], corner, sheet->scale));
            if (!isPainted) return platform::SP_ERROR;
            if (settings.borders || printer.outlinesOnly) drawBorder(printer.target, corner, onSheet);
        }
        if (const int result = printer.endSheet(); result <= 0) return result;
        // Pages for which the sheet had no place stay at the front for the next one.
        pages.erase(pages.begin(), pages.begin() + static_cast<ptrdiff_t>(count));
    }
}

namespace {

struct Printing {
    bool goesOn = false;
};

} // namespace

uint16_t textFor(int noSheet) {
    switch (noSheet) {
    case noRoomOnSheet: return 7091;
    case noPageMatches: return 4034;
    case noRecordFields: return 7093;
    default: return 7092;
    }
}

bool isPrinting() {
    return platform::own<Printing>().goesOn;
}

int printPages(Program &program, const OpenPrinter &printer, SheetTexts &texts, const PageRange &range) {
    // Puts the flag back on every way out, to what it was before: a run within a run doesn't clear
    // it for the outer one.
    const struct Now {
        bool before = std::exchange(platform::own<Printing>().goesOn, true);
        ~Now() { platform::own<Printing>().goesOn = before; }
    } now;
    PageChoice pages(program, range);
    const NextPage next = [&] { return pages.next(); };
    // Stays so if the view has no instance.
    int result = platform::SP_ERROR;
    if (printSettings(program).values.style != printStyle::pages)
        result = printReport(program, printer, texts, next);
    else if (PrintView view(program.viewers.current().instance); view)
        result = printSheets(printer, texts, view, printSettings(program).values, next);
    return pages.hasFailed() ? int{platform::SP_APPABORT} : result; // the user knows why
}

} // namespace app
