// Pages on their way to a printer: a view of the book that nobody sees shows one after the other, and each is
// painted into its place on a sheet.
#pragma once

#include "app/print/pages.h"
#include "app/print/sheet_texts.h"
#include "app/print/sheets.h"
#include "app/shell/books/hidden_view.h"
#include "engine/call_record.h"
#include "engine/clients/references.h"

#include <functional>
#include <vector>

namespace app {

// The next page of a run; an empty one: there are no more.
using NextPage = std::function<engine::Reference()>;

class PrintView {
public:
    explicit PrintView(engine::Client of); // whose book it shows

    explicit operator bool() const { return static_cast<bool>(instance_); }

    // Paints a page on the sheet that has begun, with its corner at a point, in percent of its size.
    bool paint(const OpenPrinter &printer, const engine::Reference &page, platform::Point corner, int scale);
    // The same by way of a bitmap, as large as it is to be on the sheet.
    bool paintBitmap(const OpenPrinter &printer, const engine::Reference &page, platform::Point corner,
                     platform::Size on);

private:
    HiddenView hidden_;
    const engine::Client instance_ = hidden_.instance;
};

// These print sheets until there are no more pages. The job has begun. They answer as the calls of
// platform/printing.h, or why there was no sheet: with the first of these they have failed.
inline constexpr int noRoomOnSheet = -100, noPageMatches = 100, noRecordFields = 101;
uint16_t textFor(int noSheet);

// Scripts may run meanwhile, such as conditions and what timers do: they can't print.
bool isPrinting();

// Pages or a report, as the settings of the book say.
int printPages(Program &program, const OpenPrinter &printer, SheetTexts &texts, const PageRange &range);
int printSheets(const OpenPrinter &printer, SheetTexts &texts, PrintView &view,
                const data::PrintSettings &settings, const NextPage &nextPage);

} // namespace app
