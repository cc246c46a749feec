// Print Setup: which printer is used, and the driver's own settings.
#include "app/print/dialogs.h"

#include "app/print/printer.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/dialogs/dialogs.h"
#include "platform/controls.h"
#include "platform/ini.h"
#include "platform/printing.h"
#include "platform/text.h"
#include "platform/windows.h"

#include <sstream>
#include <vector>

namespace app {
namespace {

using platform::GetProfileString;

constexpr int printerList = 1802, setupButton = 1801;
constexpr uint16_t on = 5500, devices = 5501;

// The list box shows this text and PRINTSETUPDIALOGPROC finds the chosen printer by comparing it,
// so both sides have to be built here.
std::string shownName(const PrinterName &printer) {
    return printer.device + textOrNumber(on) + printer.port;
}

// Each port of each printer of WIN.INI.
std::vector<PrinterName> knownPrinters() {
    std::vector<PrinterName> all;
    const std::string section = textOrNumber(devices);
    for (const std::string &device : platform::profileKeys(section)) {
        // The value of a device is its driver and then its ports, with commas between:
        // "PSCRIPT,LPT1:,COM1:" gives two entries that share the driver PSCRIPT. A device without
        // a port gives none.
        std::istringstream parts(GetProfileString(section, device, ""));
        std::string driver, port;
        std::getline(parts, driver, ',');
        // Blanks before a port are dropped. For a port of nothing but blanks the search finds no
        // position, and std::min turns that into the length, so substr gives an empty text instead
        // of throwing.
        while (std::getline(parts, port, ','))
            all.push_back({device, driver, port.substr(std::min(port.find_first_not_of(' '), port.size()))});
    }
    return all;
}

// Lives in runPrinterSetup while the dialog runs. A line number of the list box is used as an
// index into printers, so the order must stay the one in which the lines were added.
struct SetupDialog {
    std::vector<PrinterName> printers = knownPrinters();
    bool isSettingUp = false; // the driver's own dialog is open
};

// The driver asks for paper and colours in a dialog of its own.
void setUp(platform::Window window, const PrinterName &printer) {
    constexpr uint16_t noDriver = 4032;
    const std::string file = printer.driver + ".DRV";
    const platform::Module driver = platform::LoadLibrary(file);
    // A number below lowestModule is an error code and no module: nothing may be looked up in it,
    // and nothing freed below. A driver that loads but has no DEVICEMODE ends with the same
    // message as one that doesn't load.
    const auto ask = driver.number() >= platform::lowestModule
                         ? platform::procedure<platform::DeviceMode>(driver, "DEVICEMODE")
                         : nullptr;
    if (ask)
        ask(window, driver, printer.device, printer.port);
    else
        showError(noDriver, platform::MB_OK | platform::MB_ICONEXCLAMATION, file);
    // Only now, since the driver's dialog runs code of this module.
    if (driver.number() >= platform::lowestModule) FreeLibrary(driver);
}

platform::LResult PRINTSETUPDIALOGPROC(platform::Window window, unsigned message, platform::WParam wParam,
                                       platform::LParam lParam) {
    using namespace platform;
    if (message == WM_INITDIALOG) {
        SetWindowLong(window, DWL_USER, lParam);
        const std::string chosen = shownName(PrinterName::chosen());
        for (const PrinterName &printer : lParam.to<const SetupDialog>()->printers) {
            const std::string name = shownName(printer);
            const auto index = SendDlgItemMessage(window, printerList, LB_ADDSTRING, 0, name.c_str());
            // Upper and lower case count as equal here. If no line matches, none is selected, and
            // printer is null below until the user picks one.
            if (lstrcmpi(name, chosen) == 0) SendDlgItemMessage(window, printerList, LB_SETCURSEL, index, 0);
        }
        return 1;
    }
    if (message != WM_COMMAND) return 0;
    auto &dialog = *dialogRecord<SetupDialog>(window);
    // Without a selection the answer is negative and becomes a huge size_t, so the one comparison
    // with the size covers that case as well.
    const auto line = static_cast<size_t>(SendDlgItemMessage(window, printerList, LB_GETCURSEL, 0, 0));
    const PrinterName *const printer = line < dialog.printers.size() ? &dialog.printers[line] : nullptr;
    const int id = wParam.lo();
    if (id == setupButton || (id == printerList && lParam.hi() == LBN_DBLCLK)) {
        // The flag is set only when there is a printer, because && stops before the exchange
        // otherwise. While the driver's dialog is open, another click or double click finds it set
        // and does nothing.
        if (printer && !std::exchange(dialog.isSettingUp, true)) {
            setUp(window, *printer);
            dialog.isSettingUp = false;
        }
    } else if (id == IDOK) {
        // The order is device, driver, port. With no line selected the dialog still closes with 1,
        // and the printer stays as it was.
        if (printer) choosePrinter(printer->device + ',' + printer->driver + ',' + printer->port);
        EndDialog(window, 1);
    } else if (id == IDCANCEL) {
        EndDialog(window, 0);
    } else {
        return 0;
    }
    return 1;
}

} // namespace

bool runPrinterSetup(Program &program) {
    SetupDialog dialog;
    return runDialog(program, platform::systemDialog(707), PRINTSETUPDIALOGPROC, &dialog) == 1;
}

std::string printerLine() {
    constexpr uint16_t device = 1301;
    return textOrNumber(device) + shownName(PrinterName::chosen());
}

} // namespace app
