// The dialogs about printing. Each changes the settings of the book (settings.h) when the user agrees.
#pragma once

#include "app/print/pages.h"
#include "app/shell/program.h"
#include "platform/handles.h"

#include <optional>

namespace app {

// What a dialog is about: the pages of the current viewer, and the settings of the main one.
class PrintedBook {
public:
    explicit PrintedBook(Program &program)
        : viewer_(program.viewers.current()), main_(program.viewers.main()), pages_(viewer_.book),
          settings_(main_.book) {}

    // Scripts may open other books there meanwhile. What the user says is not meant for those.
    bool isThere() const { return viewer_.shows(pages_) && main_.shows(settings_); }

private:
    const Viewer &viewer_, &main_;
    const engine::Reference pages_, settings_;
};

// What the buttons of the print dialogs end with.
enum class PrintAnswer : uint8_t { cancel, print, preview };

// False: the user has left it by Cancel.
bool runPrinterSetup(Program &program);
enum class PrintOptions : int { pages = 782, report = 783 };
bool runPrintOptions(Program &program, PrintOptions which);

// Changes the text at once.
void runSheetTextDialog(Program &program, bool isFooter);

struct PagesAnswer {
    PrintAnswer button = PrintAnswer::cancel;
    PageRange range;
};
// Conditions of the book are chosen at first. `comesBack`: from the preview, with what was shown there.
PagesAnswer runPrintPages(Program &program, bool comesBack);
PagesAnswer runPrintReport(Program &program, bool comesBack);
// A condition for record fields; nothing: the user has left it by Cancel. `before` is what it would replace.
std::optional<std::string> runDefineWhere(Program &program, const std::string &before);

// Such as "Device: PDF on FILE:".
std::string printerLine();
// The text of a dialog as conditions of the book. False: it is none; the user has been told.
bool takeConditions(Program &program, const std::string &text);
// Ends a dialog that has lost its book, and tells the user. False: it has not.
bool endWithoutBook(platform::Window dialog, const PrintedBook &book);
// Tells what is wrong with a control, and brings the user there.
void refuseControl(platform::Window dialog, int control, uint16_t text);

} // namespace app
