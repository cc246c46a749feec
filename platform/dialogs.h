// Dialogs: windows with controls that are made from a template and work by keyboard.
//
// A dialog procedure is asked first and answers 0 for the default work. Modal dialogs and message boxes
// return when they are done; meanwhile all messages of the task are dispatched, and the owner is disabled.
// Coordinates in templates are dialog units: a quarter of the font's average width, an eighth of its height.
#pragma once

#include "data/dialogs.h"
#include "platform/geometry.h"
#include "platform/handles.h"
#include "platform/messages.h"
#include "platform/window_styles.h"
#include "platform/windows.h"

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// The controls that mean the same everywhere, and what message boxes answer.
constexpr int IDOK = 1;
constexpr int IDCANCEL = 2;
constexpr int IDABORT = 3;
constexpr int IDRETRY = 4;
constexpr int IDIGNORE = 5;
constexpr int IDYES = 6;
constexpr int IDNO = 7;

// ---- Templates ----

struct DialogControl {
    std::string windowClass; // "BUTTON"
    std::string text;
    int id = -1;
    uint32_t style = 0; // WS_CHILD is understood; WS_VISIBLE is not
    uint32_t extendedStyle = 0;
    Rect place; // dialog units
};

struct DialogTemplate {
    int number = 0; // in data/dialogs.tsv, when it stands there
    std::string text;
    uint32_t style = WS_POPUP | WS_CAPTION | WS_SYSMENU;
    uint32_t extendedStyle = WS_EX_DLGMODALFRAME;
    Rect place; // the client area in dialog units, from the owner's; at 0, 0 it stands in the owner's middle
    std::string face = "MS Sans Serif";
    int points = 8;                      // 0: the system font
    std::string windowClass;             // a class of the caller's instead of the dialogs' own
    std::vector<DialogControl> controls; // in the order of the Tab key
};

// Rows as in data/dialogs.tsv: the first one is the dialog itself, with its caption, the others are its
// controls. They have no places; these lay them out by class, order and text: labels in front of or above
// what they name, group boxes around what follows them, push buttons in a row below or a column at the right.
using data::DialogRow;
DialogTemplate layOutDialog(std::span<const DialogRow> rows);
DialogTemplate systemDialog(int number); // one of the table's; without controls when there is none

// ---- Running ----

// The value of EndDialog, -1 when the dialog cannot be made. `value` comes with WM_INITDIALOG.
int64_t DialogBoxParam(Module module, const DialogTemplate &dialog, Window owner, DialogProcedure procedure,
                       LParam value);
int64_t DialogBox(Module module, const DialogTemplate &dialog, Window owner, DialogProcedure procedure);
// Modeless: whoever runs the message loop gives its messages to IsDialogMessage first. 0: it cannot be made.
Window CreateDialogParam(Module module, const DialogTemplate &dialog, Window owner, DialogProcedure procedure,
                         LParam value);
Window CreateDialog(Module module, const DialogTemplate &dialog, Window owner, DialogProcedure procedure);
// The dialog ends when the running message is done; also from WM_INITDIALOG.
void EndDialog(Window dialog, int64_t value);
// True: the message was for the dialog and has been dispatched.
bool IsDialogMessage(Window dialog, const Message &message);

struct DialogEnd {
    int64_t value = 0;     // of EndDialog, or the button of a message box
    bool isClosed = false; // by Esc, the close box or Cancel, in place of an answer
};
// Each modal dialog and message box of the running program comes from now on through this function, whoever
// wants to show it: it calls `show`, or the user is not asked.
using DialogFrame = std::function<DialogEnd(Window owner, const std::function<DialogEnd()> &show)>;
void surroundDialogs(DialogFrame frame);

// For window procedures of own dialog classes. It asks the dialog procedure first.
LResult DefDlgProc(Window dialog, unsigned message, WParam wParam, LParam lParam);

// Extra bytes of a dialog; those of its class begin at DLGWINDOWEXTRA.
constexpr int DWL_MSGRESULT = 0;
constexpr int DWL_DLGPROC = 4;
constexpr int DWL_USER = 8;
constexpr int DLGWINDOWEXTRA = 30;
// What a dialog procedure has put into DWL_USER. Null: nothing yet.
template<class Record>
Record *dialogRecord(Window dialog) {
    return GetWindowLong(dialog, DWL_USER).to<Record>();
}

// The default push button: lo its id, hi DC_HASDEFID; 0 when there is none.
constexpr unsigned DM_GETDEFID = WM_USER + 0;
constexpr unsigned DM_SETDEFID = WM_USER + 1;
constexpr int DC_HASDEFID = 0x534B;

// ---- Controls of a dialog, by id ----

Window GetDlgItem(Window dialog, int id);
int GetDlgCtrlID(Window control);
bool SetDlgItemText(Window dialog, int id, std::string_view text);
std::string GetDlgItemText(Window dialog, int id);
bool SetDlgItemInt(Window dialog, int id, int value, bool isSigned = true);
std::optional<int> GetDlgItemInt(Window dialog, int id, bool isSigned = true); // none: it is not a number
LResult SendDlgItemMessage(Window dialog, int id, unsigned message, WParam wParam = 0, LParam lParam = 0);

bool CheckDlgButton(Window dialog, int id, int check);
bool CheckRadioButton(Window dialog, int first, int last, int chosen); // clears the others of the range
int IsDlgButtonChecked(Window dialog, int id);

// The next control, or the one before, that the arrows or Tab lead to. They go around.
Window GetNextDlgGroupItem(Window dialog, Window control, bool previous);
Window GetNextDlgTabItem(Window dialog, Window control, bool previous);

MessageValue GetDialogBaseUnits();             // lo width, hi height of the system font
void MapDialogRect(Window dialog, Rect &rect); // from dialog units to pixels

// ---- Message boxes ----

constexpr unsigned MB_OK = 0;
constexpr unsigned MB_OKCANCEL = 1;
constexpr unsigned MB_ABORTRETRYIGNORE = 2;
constexpr unsigned MB_YESNOCANCEL = 3;
constexpr unsigned MB_YESNO = 4;
constexpr unsigned MB_RETRYCANCEL = 5;
constexpr unsigned MB_ICONSTOP = 0x10;
constexpr unsigned MB_ICONQUESTION = 0x20;
constexpr unsigned MB_ICONEXCLAMATION = 0x30;
constexpr unsigned MB_ICONINFORMATION = 0x40;
constexpr unsigned MB_DEFBUTTON2 = 0x100;
constexpr unsigned MB_DEFBUTTON3 = 0x200;
// In front of all; all tasks wait. Only the default answer can be given before there was time to read.
constexpr unsigned MB_SYSTEMMODAL = 0x1000;
constexpr unsigned MB_TASKMODAL = 0x2000; // all top-level windows of the task are disabled

// The button that was chosen; 0 when the box cannot be made. Esc is Cancel, or OK when that stands alone. On
// a headless machine nobody sees the box: the next prepared answer is taken, or else the default button.
int MessageBox(Window owner, std::string_view text, std::string_view title, unsigned style);

// ---- Answers for a headless machine ----

// For the next message box: a button (IDYES), and a part that its text must have.
void prepareAnswer(int button, std::string_view partOfText = {});
constexpr int answeredLater = -1;       // in place of a button: the box is shown and works by input
int buttonNamed(std::string_view name); // IDYES for "Yes", whatever its case; 0: there is none
// For the next file dialog: the path that the user would choose; empty: Cancel. A file dialog without a
// prepared answer is shown and works by input.
void prepareFile(std::string_view path);

struct BoxShown {
    std::string title, text;
    std::string answer; // "Yes", or the path
    std::string fault;  // why the prepared answer did not fit; it was used up and the default taken
};
// The message boxes and answered file dialogs since the last call.
std::vector<BoxShown> takeBoxesShown();
int answersLeft(); // prepared, and not yet asked for

} // namespace platform
