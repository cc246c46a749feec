// Reports: the words of record fields for page after page, each page a record. They stand in columns, with a
// row for each record; or in groups, with one field below the other.
#pragma once

#include "app/print/printer.h"
#include "app/print/run.h"

namespace app {

// Where the fields stand, in page units from the first printable pixel on.
struct ReportLayout {
    platform::Rect room;
    int gutterWidth = 0, gutterHeight = 0;
    int labelWidth = 0; // in groups, beside the words; 0: there are no labels
    struct Column {
        int left = 0, width = 0;
    };
    std::vector<Column> columns; // one for each field, or for each group across
};
ReportLayout layOutReport(const OpenPrinter &printer, const PrintSettings &settings);

// Prints sheets until there are no more records. The job has begun. Answers as the calls of
// platform/printing.h.
int printReport(Program &program, const OpenPrinter &printer, SheetTexts &texts, const NextPage &nextRecord);

} // namespace app
