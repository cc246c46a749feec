// Print Page Options and Print Report Options: scaling, margins and what is printed besides.
#include "app/print/dialogs.h"

#include "app/print/printer.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/dialogs/dialogs.h"
#include "app/shell/dialogs/measures.h"
#include "engine/status.h"
#include "platform/controls.h"
#include "platform/windows.h"

#include <cmath>

namespace app {
namespace {

using platform::Window;

constexpr int actualSize = 2750, printerMargins = 2751, customMargins = 2752, units = 2761;

struct MarginEdit {
    int control;
    int PrintMargins::*margin;
};
constexpr MarginEdit edits[] = {{2753, &PrintMargins::left},
                                {2754, &PrintMargins::right},
                                {2755, &PrintMargins::top},
                                {2756, &PrintMargins::bottom}};

struct SwitchBox {
    int control;
    PrintSwitch which;
};
constexpr SwitchBox boxes[] = {{2757, PrintSwitch::pageBitmap},
                               {2758, PrintSwitch::borders},
                               {2759, PrintSwitch::fieldNames},
                               {2760, PrintSwitch::clipText}};

// ---- Lengths in three units ----

constexpr double unitsOf[] = {1440.0, 1440 / 2.54, 1.0}; // an inch, a centimetre, a page unit
// In the same order as unitsOf; the position in the list of units is the index into both.
constexpr uint16_t unitNames[] = {1174, 1175, 1173};

// With up to three decimals, and at least one for small numbers.
std::string shown(int length, int unit) {
    // 1440 page units in inches become "1.0", and 1000 become "0.694". The product stays within an
    // int because lengthIn() takes nothing above 1 << 20.
    const auto thousandths = static_cast<int>(std::lround(length * 1000 / unitsOf[unit]));
    const int whole = thousandths / 1000, rest = thousandths % 1000;
    if (rest == 0 && whole >= 20) return std::to_string(whole);
    // The added 1000 keeps leading zeros: a rest of 50 becomes "1050", then "050", and "05" once
    // the last zero is gone.
    std::string decimals = std::to_string(1000 + rest).substr(1);
    while (decimals.size() > 1 && decimals.back() == '0') decimals.pop_back();
    return std::to_string(whole) + decimalSign() + decimals;
}

std::optional<int> lengthIn(std::string_view text, int unit) {
    constexpr int longest = 1 << 20; // beyond any paper
    while (text.starts_with(' ')) text.remove_prefix(1);
    while (text.ends_with(' ')) text.remove_suffix(1);
    // All digits go into one number, and `decimal` holds what to divide by. "1.25" gives 125 and
    // 100, which is 1800 page units in inches.
    double number = 0, decimal = 0;
    bool hasDigit = false;
    for (const char character : text) {
        // While `decimal` is 0 no sign has been met. A second one falls through to the refusal, as
        // does a minus, so no length is negative.
        if (character == decimalSign() && decimal == 0) {
            decimal = 1;
        } else if (character >= '0' && character <= '9') {
            hasDigit = true;
            number = number * 10 + (character - '0');
            decimal *= 10;
        } else {
            return std::nullopt;
        }
    }
    if (!hasDigit) return std::nullopt;
    // The limit is applied before the rounding, so that a very long number can't overflow the int.
    return static_cast<int>(
        std::lround(std::min<double>(number / std::max(decimal, 1.0) * unitsOf[unit], longest)));
}

// ---- The dialog ----

struct OptionsDialog {
    Program &program;
    const PrintOptions which;
    int unit;
    PrintMargins custom;           // as the boxes have them, while they can be changed
    PrintMargins margins = custom; // that are shown
    int scaling = 0;               // the button
    bool hasChosenScaling = false; // else it stays, also one that has no button here
    const PrintedBook book{program};
};

void showMargins(Window window, OptionsDialog &dialog) {
    for (const auto &[control, margin] : edits)
        SetDlgItemText(window, control, shown(dialog.margins.*margin, dialog.unit));
}

// A box that nobody has changed keeps its exact length. False: one is no number; the user has been told.
bool readMargins(Window window, OptionsDialog &dialog) {
    constexpr uint16_t notANumber = 4010;
    // Works on a copy, so that one wrong box leaves all four margins as they were.
    PrintMargins margins = dialog.margins;
    for (const auto &[control, margin] : edits) {
        const std::string text = GetDlgItemText(window, control);
        // Reading a shown text back would lose a little: 1000 page units are shown as 0.694
        // inches, and these would come back as 999.
        if (text == shown(margins.*margin, dialog.unit)) continue;
        const auto length = lengthIn(text, dialog.unit);
        if (!length) return refuseControl(window, control, notANumber), false;
        margins.*margin = *length;
    }
    dialog.margins = margins;
    return true;
}

void chooseScaling(Window window, OptionsDialog &dialog, int button) {
    // What was typed is kept for the case that the user returns to custom margins. If a box holds
    // no number, the user is told and the earlier lengths are kept, but the choice goes on.
    if (dialog.scaling == customMargins && button != customMargins && readMargins(window, dialog))
        dialog.custom = dialog.margins;
    dialog.scaling = button;
    CheckRadioButton(window, actualSize, customMargins, button);
    dialog.margins = button == customMargins ? dialog.custom : PrintMargins{};
    // If no printer can be opened, the boxes show the default PrintMargins.
    if (button == printerMargins)
        if (const OpenPrinter printer(OpenPrinter::information); printer) dialog.margins = printer.margins();
    showMargins(window, dialog);
    for (const auto &[control, margin] : edits)
        EnableWindow(GetDlgItem(window, control), button == customMargins);
    EnableWindow(GetDlgItem(window, units), button == customMargins);
}

void open(Window window, OptionsDialog &dialog) {
    const PrintSettings &settings = printSettings(dialog.program);
    // The two dialogs share this code but may not have the same boxes, so each box is looked for
    // first.
    for (const auto &[control, which] : boxes)
        if (GetDlgItem(window, control)) CheckDlgButton(window, control, printSwitch(settings, which));
    for (const uint16_t name : unitNames)
        SendDlgItemMessage(window, units, platform::CB_ADDSTRING, 0, textOrNumber(name).c_str());
    SendDlgItemMessage(window, units, platform::CB_SETCURSEL, dialog.unit, 0);
    // The order differs from that of the controls: 0 is custom margins, 1 the actual size and 2
    // the margins of the printer.
    constexpr int buttons[] = {customMargins, actualSize, printerMargins}; // by PrintSettings::scaling
    const int button = buttons[settings.values.scaling];
    chooseScaling(window, dialog,
                  dialog.which == PrintOptions::report && button == actualSize ? printerMargins : button);
}

// False: something can't be taken, and the dialog stays.
bool take(Window window, OptionsDialog &dialog) {
    // Margins come first because only they can be refused. Switches and scaling are thus not
    // touched when the dialog has to stay.
    if (dialog.scaling == customMargins) {
        if (!readMargins(window, dialog)) return false;
        const PrintMargins before = marginsOf(printSettings(dialog.program).values), now = dialog.margins;
        // Margins nobody has changed are not set again, so they can't keep the dialog from closing
        // when there is no room for them.
        const bool isSame = before.left == now.left && before.right == now.right && before.top == now.top &&
                            before.bottom == now.bottom;
        if (!isSame && !setPrintMargins(dialog.program, now)) {
            constexpr int top = 2755;
            constexpr uint16_t noRoomOnPaper = 7090;
            return refuseControl(window, top, noRoomOnPaper), false;
        }
    }
    for (const auto &[control, which] : boxes)
        if (GetDlgItem(window, control))
            setPrintSwitch(dialog.program, which, IsDlgButtonChecked(window, control));
    // A report whose setting is actual size shows the button for the margins of the printer
    // instead. Without this test, OK would store that although the user never chose it.
    if (dialog.hasChosenScaling)
        setPrintScaling(dialog.program, dialog.scaling == customMargins    ? printScaling::customMargins
                                        : dialog.scaling == printerMargins ? printScaling::printerMargins
                                                                           : printScaling::actualSize);
    return true;
}

platform::LResult PRINTOPTIONSDIALOGPROC(Window window, unsigned message, platform::WParam wParam,
                                         platform::LParam lParam) {
    using namespace platform;
    if (message == WM_INITDIALOG) {
        // Must come before open(), because filling the edit boxes already sends WM_COMMAND
        // messages, and these need the record.
        SetWindowLong(window, DWL_USER, lParam);
        open(window, *lParam.to<OptionsDialog>());
        return 1;
    }
    if (message != WM_COMMAND) return 0;
    auto &dialog = *dialogRecord<OptionsDialog>(window);
    const int id = wParam.lo();
    if (id == IDOK) {
        if (!endWithoutBook(window, dialog.book) && take(window, dialog)) EndDialog(window, 1);
    } else if (id == IDCANCEL) {
        EndDialog(window, 0);
    } else if (id >= actualSize && id <= customMargins) {
        // Choosing the same button again would put dialog.custom back into the boxes, and lose
        // what has been typed since.
        if (id == dialog.scaling) return 1;
        chooseScaling(window, dialog, id);
        dialog.hasChosenScaling = true;
    } else if (id == units && lParam.hi() == CBN_SELCHANGE) {
        const int unit = static_cast<int>(SendDlgItemMessage(window, units, CB_GETCURSEL, 0, 0));
        // The boxes are still in the old unit, so they are read before it changes: 1.0 inch then
        // becomes 2.54 centimetres. If one can't be read, the list goes back to the old unit, and
        // the boxes show the last good lengths.
        if (readMargins(window, dialog))
            dialog.unit = unit;
        else
            SendDlgItemMessage(window, units, CB_SETCURSEL, dialog.unit, 0);
        showMargins(window, dialog);
    } else {
        return 0;
    }
    return 1;
}

struct ChosenUnit {
    int unit = -1; // none so far: that of the program
};

} // namespace

bool runPrintOptions(Program &program, PrintOptions which) {
    int &unit = platform::own<ChosenUnit>().unit;
    // The switch serves as an index into unitsOf: 0 is inches, 1 centimetres. This happens only
    // until a unit has been kept from an earlier dialog.
    if (unit < 0) unit = program.runtime.switches.isMetric;
    OptionsDialog dialog{program, which, unit, marginsOf(printSettings(program).values)};
    const bool isTaken = runDialog(program, platform::systemDialog(static_cast<int>(which)),
                                   PRINTOPTIONSDIALOGPROC, &dialog) == 1;
    // The unit is kept for the next dialog even after Cancel, as it isn't a setting of the book.
    unit = dialog.unit;
    return isTaken;
}

bool endWithoutBook(Window dialog, const PrintedBook &book) {
    if (book.isThere()) return false;
    showError(engine::status::objectNotFound, platform::MB_OK | platform::MB_ICONEXCLAMATION);
    EndDialog(dialog, 0);
    return true;
}

void refuseControl(Window dialog, int control, uint16_t text) {
    showError(text, platform::MB_OK | platform::MB_ICONEXCLAMATION);
    const Window refused = GetDlgItem(dialog, control);
    platform::SetFocus(refused);
    // Only an edit box understands EM_SETSEL. The range from 0 to -1 selects its whole text, so
    // that typing replaces it.
    if (platform::lstrcmpi(GetClassName(refused), "EDIT") == 0)
        SendMessage(refused, platform::EM_SETSEL, 0, platform::pack(0, -1));
}

} // namespace app
