/*
 * Shows a modal dialog with many kinds of controls and tells what was chosen in it. The rows are
 * laid out into a template, whose styles are adjusted before the dialog opens. From then on the
 * dialog procedure does the work: it fills the controls at the start, follows the scroll bar and
 * reads the controls back when OK is pressed. The controls themselves hold the state, so they must
 * be read before the dialog ends.
 */
#include "tools/demo/demo.h"

#include "platform/controls.h"
#include "platform/dialogs.h"
#include "platform/windows.h"

#include <string>

namespace demo {

namespace {

namespace dialogStyle = data::dialogStyle;

// These start at 10 to keep clear of IDOK and IDCANCEL, which arrive in the same parameter of
// WM_COMMAND. The radio buttons small and large must stay neighbours, because they are checked as
// a range.
enum Id {
    name = 10,
    notes,
    kind,
    drink,
    size,
    fruit,
    colours,
    wrap,
    spell,
    small,
    large,
    volume,
    percent,
    always
};

// Controls that are never addressed have the number -1. The order matters: the letter marked in a
// label takes the user to the control that follows it, so a label stands right before its own.
constexpr DialogRow rows[] = {
    {.windowClass = "DIALOG", .text = "Every Control"},
    {.control = -1, .windowClass = "Static", .text = "&Name:", .style = dialogStyle::label},
    {.control = name, .windowClass = "Edit"},
    {.control = -1, .windowClass = "Static", .text = "&Drink:", .style = dialogStyle::label},
    {.control = drink, .windowClass = "ComboBox"},
    {.control = -1, .windowClass = "Static", .text = "&Kind:", .style = dialogStyle::label},
    {.control = kind, .windowClass = "ComboBox", .style = dialogStyle::dropDownList},
    {.control = -1, .windowClass = "Static", .text = "&Fruit:", .style = dialogStyle::label},
    {.control = fruit, .windowClass = "ListBox"},
    {.control = -1, .windowClass = "Static", .text = "&Colours:", .style = dialogStyle::label},
    {.control = colours, .windowClass = "ListBox", .style = dialogStyle::extendedSelection},
    {.control = -1, .windowClass = "Static", .text = "&Always open:", .style = dialogStyle::label},
    {.control = always, .windowClass = "ComboBox", .style = dialogStyle::simple},
    {.control = notes, .windowClass = "EDIT"},
    {.control = -1, .windowClass = "Button", .text = "Size", .style = dialogStyle::groupBox},
    {.control = small, .windowClass = "Button", .text = "&Small", .style = dialogStyle::radioButton},
    {.control = large, .windowClass = "Button", .text = "&Large", .style = dialogStyle::radioButton},
    {.control = -1, .windowClass = "Button", .text = "Options", .style = dialogStyle::groupBox},
    {.control = wrap, .windowClass = "Button", .text = "&Wrap lines", .style = dialogStyle::checkBox},
    {.control = spell,
     .windowClass = "Button",
     .text = "Check s&pelling",
     .style = dialogStyle::checkBox | dialogStyle::disabled},
    {.control = -1, .windowClass = "Static", .text = "&Volume:", .style = dialogStyle::label},
    {.control = volume, .windowClass = "ScrollBar"},
    {.control = percent, .windowClass = "Static"},
    {.control = IDOK, .windowClass = "Button", .text = "OK", .style = dialogStyle::defaultPushButton},
    {.control = IDCANCEL, .windowClass = "Button", .text = "Cancel"}};

// The message to add a text differs between combo boxes and list boxes, so the caller passes the
// one that fits the control.
void fill(Window dialog, int id, unsigned add, std::initializer_list<const char *> texts) {
    for (const char *text : texts) SendDlgItemMessage(dialog, id, add, 0, text);
}

void begin(Window dialog) {
    SetDlgItemText(dialog, name, "Type here");
    SetDlgItemText(dialog, notes,
                   "Several lines of text.\r\nLong ones are wrapped between words, as in a letter.");
    fill(dialog, drink, CB_ADDSTRING, {"Coffee", "Tea", "Water"});
    fill(dialog, kind, CB_ADDSTRING, {"Hot", "Cold", "Frozen"});
    fill(dialog, always, CB_ADDSTRING, {"One", "Two", "Three", "Four", "Five", "Six"});
    fill(dialog, fruit, LB_ADDSTRING,
         {"Apple", "Banana", "Cherry", "Date", "Elderberry", "Fig", "Grape", "Lemon"});
    fill(dialog, colours, LB_ADDSTRING, {"Red", "Green", "Blue", "Yellow"});
    // Selections count from 0 and need the texts to be there already: this takes the first kind,
    // then the second fruit, then the first and third colours. The list of colours allows several,
    // so it is told for each item whether it is selected.
    SendDlgItemMessage(dialog, kind, CB_SETCURSEL, 0);
    SendDlgItemMessage(dialog, fruit, LB_SETCURSEL, 1);
    SendDlgItemMessage(dialog, colours, LB_SETSEL, 1, 0);
    SendDlgItemMessage(dialog, colours, LB_SETSEL, 1, 2);
    CheckRadioButton(dialog, small, large, small);
    CheckDlgButton(dialog, wrap, 1);
    // The range comes first, since a position is held within the range that is set at that time.
    // The text beside the bar is written separately and has to agree with it.
    SetScrollRange(GetDlgItem(dialog, volume), SB_CTL, 0, 100, false);
    SetScrollPos(GetDlgItem(dialog, volume), SB_CTL, 30, false);
    SetDlgItemText(dialog, percent, "30 %");
}

void changeVolume(Window dialog, int code, int position) {
    const Window bar = GetDlgItem(dialog, volume);
    // The index is the scroll code: line up, line down, page up and page down are 0 to 3.
    constexpr int steps[] = {-1, 1, -10, 10};
    // For these codes the position that came with the message is replaced by one counted from the
    // bar. While the thumb is dragged or dropped the given position is used, and other codes, such
    // as the end of scrolling, change nothing.
    if (code <= SB_PAGEDOWN)
        position = GetScrollPos(bar, SB_CTL) + steps[code];
    else if (code != SB_THUMBTRACK && code != SB_THUMBPOSITION)
        return;
    SetScrollPos(bar, SB_CTL, position, true);
    // The position is read back because the bar limits it: a page down at 95 asks for 105, but the
    // bar stays at 100 and the text says "100 %".
    SetDlgItemText(dialog, percent, std::to_string(GetScrollPos(bar, SB_CTL)) + " %");
}

// What was filled in, as one sentence.
std::string orderOf(Window dialog) {
    // LB_GETTEXT is not told the size of the buffer, so it must hold the longest fruit with its
    // terminating zero. With Tea chosen and the rest as at the start, the sentence is "Type here
    // would like Tea, Hot, with a small Banana and music at 30 %."
    char chosen[40] = "";
    SendDlgItemMessage(dialog, fruit, LB_GETTEXT, SendDlgItemMessage(dialog, fruit, LB_GETCURSEL), chosen);
    return GetDlgItemText(dialog, name) + " would like " + GetDlgItemText(dialog, drink) + ", " +
           GetDlgItemText(dialog, kind) + ", with a " +
           (IsDlgButtonChecked(dialog, small) ? "small " : "large ") + chosen + " and music at " +
           GetDlgItemText(dialog, percent) + '.';
}

// A dialog procedure returns 1 for what it has handled and 0 to leave a message to the dialog
// manager; it does not call DefWindowProc. For WM_INITDIALOG, 1 also lets the system set the first
// focus.
LResult procedure(Window dialog, unsigned message, WParam wParam, LParam lParam) {
    switch (message) {
    case WM_INITDIALOG: begin(dialog); return 1;
    case WM_HSCROLL: changeVolume(dialog, static_cast<int>(wParam), lParam.lo()); return 1;
    case WM_COMMAND:
        // The order is put together before EndDialog, while the controls can still be asked.
        if (wParam == IDOK) MessageBox(dialog, orderOf(dialog), "Every Control", MB_OK | MB_ICONINFORMATION);
        if (wParam == IDOK || wParam == IDCANCEL) EndDialog(dialog, wParam);
        // Spelling can be chosen only while lines are not wrapped. The start agrees with this:
        // wrapping is checked and the row for spelling is disabled.
        if (wParam == wrap) EnableWindow(GetDlgItem(dialog, spell), !IsDlgButtonChecked(dialog, wrap));
        return 1;
    default: return 0;
    }
}

} // namespace

void showControls(Module instance, Window owner) {
    DialogTemplate dialog = layOutDialog(rows);
    for (DialogControl &control : dialog.controls) {
        // These styles are added to those from the layout. With ES_WANTRETURN the Enter key begins
        // a new line in the notes instead of pressing OK.
        if (control.id == notes) control.style |= ES_MULTILINE | ES_WANTRETURN | WS_VSCROLL;
        // Here the style is replaced as a whole, so visibility and the tab stop have to be named
        // again.
        if (control.id == volume) control.style = WS_VISIBLE | WS_TABSTOP | SBS_HORZ | SBS_TOPALIGN;
    }
    // DialogBox returns what EndDialog was given, after the dialog has gone. Any result but IDOK
    // counts as Cancel.
    const std::string chosen = DialogBox(instance, dialog, owner, procedure) == IDOK ? "OK" : "Cancel";
    SetWindowText(owner, "Demo - " + chosen + " was chosen");
}

} // namespace demo
