/*
 * Runs two modal dialogs, one that picks an OLE class to insert and one that picks a clipboard
 * format to paste. Each asking function builds a record on its stack and hands its address to
 * runOleDialog. The dialog procedure stores that address in the window at WM_INITDIALOG and
 * fetches it again for later commands. The answer is written into the record before EndDialog, so
 * after Cancel the record still holds its empty default, and the asking functions need not look at
 * the dialog's result.
 */
#include "app/shell/dialogs/ole_dialogs.h"

#include "app/shell/dialogs/boxes.h"
#include "app/shell/dialogs/dialogs.h"
#include "engine/copying/clipboard.h"
#include "platform/clipboard.h"
#include "platform/controls.h"
#include "platform/ole_classes.h"
#include "platform/windows.h"
#include "utilities/files.h"
#include "utilities/help_context.h"

namespace app {

using platform::LParam, platform::LResult, platform::Window, platform::WParam;

namespace {

// The data is attached at the index that LB_ADDSTRING returns, so it belongs to the right line
// wherever the list has put the text.
int64_t addLine(Window dialog, int list, const std::string &text, int64_t data = 0) {
    const int64_t index = SendDlgItemMessage(dialog, list, platform::LB_ADDSTRING, 0, text.c_str());
    SendDlgItemMessage(dialog, list, platform::LB_SETITEMDATA, index, data);
    return index;
}
// Negative when no line is chosen, as in an empty list.
int64_t chosenLine(Window dialog, int list) {
    return SendDlgItemMessage(dialog, list, platform::LB_GETCURSEL);
}

// Help and Cancel.
void answerOthers(Window dialog, int button, int help) {
    // Help leaves the dialog open; Cancel ends it with 0, while the procedures here end a choice
    // with 1. Other ids do nothing.
    if (button == help) utilities::CXTHELPSHOWHELP(dialog);
    if (button == platform::IDCANCEL) EndDialog(dialog, 0);
}

} // namespace

int64_t runOleDialog(Program &program, int number, uint16_t help, platform::DialogProcedure procedure,
                     LParam value) {
    platform::DialogTemplate dialog = platform::systemDialog(number);
    // The template is found by the dialog's number but runs under the number of its help page.
    dialog.number = help;
    return runDialog(program, dialog, procedure, value);
}

// ---- Insert Object ----

namespace {

constexpr int insertDialog = 64001, insertHelp = 696;
namespace insertControl {
constexpr int label = 2001, list = 2002, help = 2003;
}

// The classes are fetched once, when the record is made, so the lines of the list and this vector
// stay in step while the dialog is open.
struct InsertDialog {
    std::vector<platform::OleClass> classes = platform::servedOleClasses();
    std::string chosen;
};

LResult OLEMINSERTOBJDLGPROC(Window dialog, unsigned message, WParam wParam, LParam lParam) {
    using namespace insertControl;
    if (message == platform::WM_INITDIALOG) {
        SetWindowLong(dialog, platform::DWL_USER, lParam);
        const auto &classes = lParam.to<InsertDialog>()->classes;
        for (const platform::OleClass &each : classes) addLine(dialog, list, each.title);
        SendDlgItemMessage(dialog, list, platform::LB_SETCURSEL, 0);
        if (!classes.empty()) return 1;
        const platform::Size room = GetWindowRect(GetDlgItem(dialog, list)).size();
        // The label grows to the width of the list to have room for the message. Position and
        // order are kept by the two flags, so the zeros and the empty window are ignored.
        SetWindowPos(GetDlgItem(dialog, label), {}, 0, 0, room.width,
                     GetWindowRect(GetDlgItem(dialog, label)).height(),
                     platform::SWP_NOMOVE | platform::SWP_NOZORDER);
        SetDlgItemText(dialog, label, "Keine Programme bekannt.");
        EnableWindow(GetDlgItem(dialog, platform::IDOK), false);
        return 1;
    }
    if (message != platform::WM_COMMAND) return 0;
    const bool isDoubleClick = wParam.lo() == list && lParam.hi() == platform::LBN_DBLCLK;
    if (wParam.lo() == platform::IDOK || isDoubleClick) {
        auto &choice = *platform::dialogRecord<InsertDialog>(dialog);
        const int64_t line = chosenLine(dialog, list);
        // Without a chosen line the dialog simply stays open.
        if (line < 0) return 1;
        // The line number serves as the index into classes. This needs a list that keeps the order
        // in which the titles were added and does not sort them.
        choice.chosen = choice.classes[static_cast<size_t>(line)].name;
        EndDialog(dialog, 1);
    } else {
        answerOthers(dialog, wParam.lo(), help);
    }
    return 1;
}

} // namespace

std::string askForOleClass(Program &program) {
    InsertDialog choice;
    runOleDialog(program, insertDialog, insertHelp, OLEMINSERTOBJDLGPROC, &choice);
    return choice.chosen;
}

// ---- Paste Special ----

namespace {

constexpr int pasteDialog = 64000, pasteHelp = 698;
namespace pasteControl {
constexpr int source = 1001, document = 1002, list = 1004, paste = 1005, link = 1006, help = 1007;
}

// The formats are only referred to, so the caller's vector must outlive the dialog. What the
// clipboard's object allows is asked once, when the record is made.
struct PasteDialog {
    const std::vector<PasteFormat> &formats;
    PasteChoice choice;
    bool canEmbed = platform::OleQueryCreateFromClip(), canLink = platform::OleQueryLinkFromClip();
};

void listObject(Window dialog) {
    constexpr uint16_t object = 5602;
    engine::CallRecord own;
    const platform::OleFormats formats = platform::oleFormats();
    std::vector<std::byte> names = engine::TakeFromClipboard(own, formats.ownerLink);
    // The names are taken from the owner link if there is one, otherwise from the object link.
    if (names.empty()) names = engine::TakeFromClipboard(own, formats.objectLink);
    const platform::OleLink link = platform::readOleLink(names);
    const std::string title = platform::oleTitleOf(link.className);
    SetDlgItemText(dialog, pasteControl::source, title);
    SetDlgItemText(dialog, pasteControl::document,
                   std::string(utilities::fileNameOf(link.document)) + ' ' + link.document);
    // The native format as its data marks this line as the object; enableButtons recognizes it by
    // that.
    addLine(dialog, pasteControl::list, title + textOrNumber(object), formats.native);
}

void enableButtons(Window dialog, const PasteDialog &state) {
    using namespace pasteControl;
    const int64_t line = chosenLine(dialog, list);
    // An ordinary format can be pasted but never linked. The object needs canLink for one button
    // and canEmbed for the other, so an object that can only be linked leaves Paste disabled.
    // Without a chosen line both are off.
    const bool isObject = line >= 0 && SendDlgItemMessage(dialog, list, platform::LB_GETITEMDATA, line) ==
                                           platform::oleFormats().native;
    EnableWindow(GetDlgItem(dialog, link), isObject && state.canLink);
    EnableWindow(GetDlgItem(dialog, paste), line >= 0 && (!isObject || state.canEmbed));
}

void beginPasting(Window dialog, const PasteDialog &state) {
    using namespace pasteControl;
    // The object is added before the formats, so in a list that keeps this order it is the line
    // chosen at the start.
    if (state.canEmbed || state.canLink) listObject(dialog);
    for (const PasteFormat &each : state.formats)
        if (platform::IsClipboardFormatAvailable(each.format)) addLine(dialog, list, each.name, each.format);
    SendDlgItemMessage(dialog, list, platform::LB_SETCURSEL, 0);
    enableButtons(dialog, state);
    // With nothing to paste, Enter should cancel.
    if (chosenLine(dialog, list) < 0) SendMessage(dialog, platform::DM_SETDEFID, platform::IDCANCEL);
}

LResult OLEMPASTESPECIALDLGPROC(Window dialog, unsigned message, WParam wParam, LParam lParam) {
    using namespace pasteControl;
    if (message == platform::WM_INITDIALOG) {
        SetWindowLong(dialog, platform::DWL_USER, lParam);
        beginPasting(dialog, *lParam.to<PasteDialog>());
        return 1;
    }
    if (message != platform::WM_COMMAND) return 0;
    auto &state = *platform::dialogRecord<PasteDialog>(dialog);
    const bool isDoubleClick = wParam.lo() == list && lParam.hi() == platform::LBN_DBLCLK;
    if (wParam.lo() == paste || wParam.lo() == link || isDoubleClick) {
        // A double click stands for Paste and must respect its button, or an object that can only
        // be linked could be embedded. An enabled button also means that a line is chosen, which
        // the next step relies on.
        if (!IsWindowEnabled(GetDlgItem(dialog, isDoubleClick ? paste : wParam.lo()))) return 1;
        const int64_t format =
            SendDlgItemMessage(dialog, list, platform::LB_GETITEMDATA, chosenLine(dialog, list));
        state.choice = {static_cast<unsigned>(format), wParam.lo() == link};
        EndDialog(dialog, 1);
    } else if (wParam.lo() == list && lParam.hi() == platform::LBN_SELCHANGE) {
        enableButtons(dialog, state);
    } else {
        answerOthers(dialog, wParam.lo(), help);
    }
    return 1;
}

} // namespace

PasteChoice askForPasteFormat(Program &program, const std::vector<PasteFormat> &formats) {
    PasteDialog state{.formats = formats};
    runOleDialog(program, pasteDialog, pasteHelp, OLEMPASTESPECIALDLGPROC, &state);
    return state.choice;
}

} // namespace app
