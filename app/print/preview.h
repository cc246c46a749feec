// The print preview: a window over that of the book, which shows the sheets as they would be printed.
#pragma once

#include "app/print/pages.h"

namespace app {

// Until the user closes it. Printing from there prints the same pages.
void runPreview(Program &program, const PageRange &range);

// Prints pages, or a report, by the settings of the book, in a job of their own (commands.cpp).
void printNow(Program &program, const PageRange &range);

} // namespace app
