// A print job with the small dialog that can cancel it. Meanwhile no other window of the program takes input.
#pragma once

#include "app/print/sheet_texts.h"
#include "app/shell/dialogs/work_dialog.h"

#include <optional>

namespace app {

class PrintJob {
public:
    explicit PrintJob(Program &program);
    ~PrintJob(); // a job that has not ended leaves nothing
    PrintJob(const PrintJob &) = delete;
    PrintJob &operator=(const PrintJob &) = delete;

    const OpenPrinter printer;
    SheetTexts texts; // of its sheets

    // False: it can't begin, or the user has thought better of it. They have been told.
    bool start();
    // What is still waiting goes to the printer.
    void end();
    // What has become of some pages, by the answer of printPages.
    void take(int result);
    // Why no more can be printed, by the result of a call. Users are told unless they have cancelled it.
    void fail(int result);

    bool isRunning() const { return isRunning_; }
    bool isCancelled() const { return isCancelled_; }

private:
    Program &program_;
    std::optional<WorkDialog> dialog_;
    bool isRunning_ = false, isCancelled_ = false, hasSheets_ = false;
    int noSheet_ = 0; // why there is none yet, if that is known
};

} // namespace app
