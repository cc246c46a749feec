// The driver's own settings: paper and colours, in a dialog.
#include "platform/printing/setup.h"
#include "platform/controls.h"
#include "platform/dialogs.h"
#include "platform/modules.h"
#include "platform/pdf/pdf.h"
#include "platform/windows.h"

namespace platform {

namespace {

// CheckRadioButton works on a range of numbers, so the two choices of a group must be neighbours,
// with no other control between them.
constexpr int letter = 101, a4 = 102, upright = 103, onItsSide = 104, colour = 105;

// Rows with -1 are never asked for by number. The letters behind & must differ within the dialog,
// as they are its keys.
constexpr DialogRow rows[] = {
    {0, "QVPDF", 0, "DIALOG", "Printer Settings", data::dialogStyle::modal},
    {0, "QVPDF", -1, "Button", "Paper", data::dialogStyle::groupBox},
    {0, "QVPDF", letter, "Button", "&Letter, 8.5 x 11 in", data::dialogStyle::radioButton},
    {0, "QVPDF", a4, "Button", "&A4, 210 x 297 mm", data::dialogStyle::radioButton},
    {0, "QVPDF", -1, "Button", "Orientation", data::dialogStyle::groupBox},
    {0, "QVPDF", upright, "Button", "&Portrait", data::dialogStyle::radioButton},
    {0, "QVPDF", onItsSide, "Button", "Land&scape", data::dialogStyle::radioButton},
    {0, "QVPDF", colour, "Button", "Print in &Colors", data::dialogStyle::checkBox},
    {0, "QVPDF", IDOK, "Button", "OK", data::dialogStyle::defaultPushButton},
    {0, "QVPDF", IDCANCEL, "Button", "Cancel", data::dialogStyle::pushButton},
};

// Answers 1 for what it has dealt with and 0 for the rest.
LResult answer(Window window, unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_INITDIALOG) {
        // Later messages don't bring the settings along, so their address is kept with the window.
        // They live in askForSetup, which waits until the dialog has ended.
        SetWindowLong(window, DWL_USER, lParam);
        const PrinterSetup setup = *lParam.to<const PrinterSetup>();
        CheckRadioButton(window, letter, a4, setup.isA4 ? a4 : letter);
        CheckRadioButton(window, upright, onItsSide, setup.isOnItsSide ? onItsSide : upright);
        CheckDlgButton(window, colour, setup.inColour);
        return 1;
    }
    if (message != WM_COMMAND) return 0;
    const int id = wParam.lo();
    // Marks the chosen button and clears the other one of its group.
    if (id == letter || id == a4) {
        CheckRadioButton(window, letter, a4, id);
    } else if (id == upright || id == onItsSide) {
        CheckRadioButton(window, upright, onItsSide, id);
    } else if (id == IDOK || id == IDCANCEL) {
        // The settings are written only for OK; Cancel leaves them as they were. The values go in
        // by position, so they must follow the order of the fields in PrinterSetup.
        if (id == IDOK)
            *MessageValue(GetWindowLong(window, DWL_USER)).to<PrinterSetup>() = {
                IsDlgButtonChecked(window, a4) != 0, IsDlgButtonChecked(window, onItsSide) != 0,
                IsDlgButtonChecked(window, colour) != 0};
        // Ends with 1 for OK and 0 for Cancel, which askForSetup tells apart.
        EndDialog(window, id == IDOK);
    } else {
        return 0;
    }
    return 1;
}

} // namespace

// Settings are kept for the device only after OK. A dialog that was cancelled or never opened
// answers something other than 1, and then nothing is stored.
bool askForSetup(Window owner, Module driver, const std::string &device, const std::string &) {
    PrinterSetup setup = PrinterSetup::of(device);
    return DialogBoxParam(driver, layOutDialog(rows), owner, answer, &setup) == 1 && setup.keep(device);
}

} // namespace platform
