// The dialog about the program, with a notice that rolls.
#include "app/shell/dialogs/dialogs.h"
#include "data/default-handlers.h"
#include "data/lookup.h"
#include "platform/format.h"
#include "platform/memory.h"
#include "platform/messages.h"
#include "platform/monitors.h"
#include "platform/system.h"
#include "platform/windows.h"
#include "utilities/texts.h"

namespace app {
namespace {

using namespace platform;

constexpr int aboutDialog = 702, memory = 1012, resources = 1014, mode = 1015, notice = 1020;
constexpr unsigned firstLine = 1, nextLine = 2; // timers

std::string text(uint16_t number) {
    return std::string(utilities::LOADRESSTR(number).value_or(""));
}

// Joins the texts 4400 to 4408 in the order of their numbers. One that is not there adds nothing,
// so the notice becomes shorter but still appears.
std::string noticeText() {
    std::string all;
    for (uint16_t number = 4400; number <= 4408; ++number)
        all += data::findText(data::TextBlock::run, number).value_or("");
    return all;
}

// The first line goes behind the last.
void roll(Window dialog) {
    // The control holds the only copy of the order: each tick reads its text back and writes it
    // turned by one line.
    const std::string all = GetDlgItemText(dialog, notice);
    const size_t end = all.find('\n');
    // Without a line break, or with the only one at the very end, there is a single line and
    // nothing to turn.
    if (end == std::string::npos || end + 1 == all.size()) return;
    // The break moves along with its line: "a\nb\nc\n" becomes "b\nc\na\n".
    SetDlgItemText(dialog, notice, all.substr(end + 1) + all.substr(0, end + 1));
}

void centreOnScreen(Window dialog) {
    const Size size = GetWindowRect(dialog).size();
    const Rect room = roomAround(GetWindow(dialog, GW_OWNER));
    // Half of what is left over goes to each side: in a room from 0 to 800 a dialog 300 wide
    // starts at (0 + 800 - 300) / 2 = 250.
    SetWindowPos(dialog, {}, (room.left + room.right - size.width) / 2,
                 (room.top + room.bottom - size.height) / 2, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
}

LResult ABOUTDIALOGPROC(Window dialog, unsigned message, WParam wParam, LParam) {
    constexpr uint16_t percentFree = 1294, kilobytesFree = 1295, enhanced = 5526;
    switch (message) {
    case WM_INITDIALOG:
        SetDlgItemText(dialog, resources, wsprintf(text(percentFree), GetFreeSystemResources(0)));
        SetDlgItemText(dialog, memory, wsprintf(text(kilobytesFree), GetFreeSpace() / 1024));
        SetDlgItemText(dialog, mode, text(enhanced));
        SetDlgItemText(dialog, notice, noticeText());
        // The first tick only changes the timers and rolls nothing, so the first line stays for
        // 1500 + 750 = 2250 milliseconds, each later one for 750.
        SetTimer(dialog, firstLine, 1500);
        centreOnScreen(dialog);
        return 1;
    case WM_TIMER:
        if (wParam == firstLine) {
            KillTimer(dialog, firstLine);
            SetTimer(dialog, nextLine, 750);
        } else {
            roll(dialog);
        }
        return 1;
    // Whichever control sends a command closes the dialog.
    case WM_COMMAND: EndDialog(dialog, 0); return 1;
    default: return 0;
    }
}

bool showAbout(Program &program) {
    runDialog(program, systemDialog(aboutDialog), ABOUTDIALOGPROC, 0);
    return true;
}

constexpr Command commands[] = {{data::DefaultRoutine::ShowAboutBox, doing<showAbout>}};

} // namespace

extern constinit const Feature aboutFeature{{}, commands};

} // namespace app
