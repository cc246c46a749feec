/*
 * Finds the controls of a dialog by id, group or tab order, and reads, sets and focuses them. The
 * order is that of the child windows, and nextOf goes around a list of them for groups as well as
 * for tab stops. focusMoved keeps the remembered focus in the DialogRecord of each dialog around a
 * window, and showDefaultButton then makes the push buttons look accordingly.
 */
#include "platform/dialogs/dialog_items.h"

#include "platform/controls.h"
#include "platform/default_work.h"
#include "platform/input.h"
#include "platform/windows/tree.h"

#include <algorithm>
#include <charconv>

namespace platform {

namespace {

bool hasStyle(Window control, uint32_t style) {
    return GetWindowLong(control, GWL_STYLE) & style;
}

std::vector<Window> controlsOf(Window dialog) {
    std::vector<Window> controls;
    for (Window control = GetWindow(dialog, GW_CHILD); control; control = GetWindow(control, GW_HWNDNEXT))
        controls.push_back(control);
    return controls;
}

// The next one of the list that fits, going around. 0 when none does.
template<class Fits>
Window nextOf(const std::vector<Window> &controls, Window from, bool previous, Fits fits) {
    const auto count = static_cast<std::ptrdiff_t>(controls.size());
    std::ptrdiff_t place = std::ranges::find(controls, from) - controls.begin();
    // A start that is not in the list counts as just outside it, so the search begins with the
    // first control, or with the last one when going back.
    if (place == count) place = previous ? count : -1;
    // With count tries the start itself comes last, so it is the answer when it alone fits.
    for (std::ptrdiff_t tries = 0; tries < count; ++tries) {
        // Adding count keeps the remainder from going negative: back from place 0 of 5 is (0 - 1 +
        // 5) % 5 = 4.
        place = (place + (previous ? -1 : 1) + count) % count;
        const Window candidate = controls[static_cast<size_t>(place)];
        if (fits(candidate)) return candidate;
    }
    return {};
}

bool isPushButton(Window control) {
    return SendMessage(control, WM_GETDLGCODE) & (DLGC_DEFPUSHBUTTON | DLGC_UNDEFPUSHBUTTON);
}

} // namespace

std::vector<Window> dialogGroup(Window control) {
    std::vector<Window> group;
    bool found = false;
    for (const Window candidate : controlsOf(GetParent(control))) {
        // Before the control is found, WS_GROUP starts the list afresh; afterwards it ends the
        // walk. With WS_GROUP on A and C in A, B, C, D, the group of D is C, D and that of B is A,
        // B.
        if (hasStyle(candidate, WS_GROUP)) {
            if (found) break;
            group.clear();
        }
        group.push_back(candidate);
        found = found || candidate == control;
    }
    return group;
}

Window controlHolding(Window dialog, Window window) {
    // This check makes sure that the walk up the parents arrives at the dialog.
    if (!IsChild(dialog, window)) return {};
    while (GetParent(window) != dialog) window = GetParent(window);
    return window;
}

bool canHaveFocus(Window control) {
    return IsWindowVisible(control) && IsWindowEnabled(control);
}

// Looks at direct children only; of several with the same id the first one counts.
Window GetDlgItem(Window dialog, int id) {
    for (Window control = GetWindow(dialog, GW_CHILD); control; control = GetWindow(control, GW_HWNDNEXT))
        if (GetDlgCtrlID(control) == id) return control;
    return {};
}

int GetDlgCtrlID(Window control) {
    // Only a child window keeps an id in this place. The cast restores the sign, so 0xFFFF is -1.
    return hasStyle(control, WS_CHILD) ? static_cast<int16_t>(GetWindowWord(control, GWW_ID)) : 0;
}

bool SetDlgItemText(Window dialog, int id, std::string_view text) {
    return SetWindowText(GetDlgItem(dialog, id), text);
}

std::string GetDlgItemText(Window dialog, int id) {
    return GetWindowText(GetDlgItem(dialog, id));
}

bool SetDlgItemInt(Window dialog, int id, int value, bool isSigned) {
    return SetDlgItemText(dialog, id,
                          isSigned ? std::to_string(value) : std::to_string(static_cast<unsigned>(value)));
}

// Blanks at both ends are dropped, and the rest must be one whole number: " 42 " gives 42, while
// "4 2", "+5" and an empty text give nothing.
std::optional<int> GetDlgItemInt(Window dialog, int id, bool isSigned) {
    const std::string text = GetDlgItemText(dialog, id);
    const size_t first = text.find_first_not_of(' ');
    if (first == text.npos) return std::nullopt;
    const char *const end = text.data() + text.find_last_not_of(' ') + 1;
    int64_t value = 0;
    const auto [rest, error] = std::from_chars(text.data() + first, end, value);
    // Reading 64 bits lets both ranges be checked. Unsigned, 4294967295 passes and is returned as
    // the int -1.
    const int64_t least = isSigned ? INT32_MIN : 0, greatest = isSigned ? INT32_MAX : int64_t(UINT32_MAX);
    if (error != std::errc() || rest != end || value < least || value > greatest) return std::nullopt;
    return static_cast<int>(value);
}

LResult SendDlgItemMessage(Window dialog, int id, unsigned message, WParam wParam, LParam lParam) {
    return SendMessage(GetDlgItem(dialog, id), message, wParam, lParam);
}

bool CheckDlgButton(Window dialog, int id, int check) {
    const Window button = GetDlgItem(dialog, id);
    // True says only that the control exists; what it answers is dropped.
    return button && (SendMessage(button, BM_SETCHECK, check), true);
}

// The chosen button is checked even if it lies outside first to last. Ids without a control do no
// harm in between.
bool CheckRadioButton(Window dialog, int first, int last, int chosen) {
    for (int id = first; id <= last; ++id)
        if (id != chosen) CheckDlgButton(dialog, id, 0);
    return CheckDlgButton(dialog, chosen, 1);
}

int IsDlgButtonChecked(Window dialog, int id) {
    return static_cast<int>(SendDlgItemMessage(dialog, id, BM_GETCHECK));
}

Window GetNextDlgGroupItem(Window, Window control, bool previous) {
    const Window next = nextOf(dialogGroup(control), control, previous, canHaveFocus);
    // The control itself comes back when nothing in its group fits, so callers compare.
    return next ? next : control;
}

Window GetNextDlgTabItem(Window dialog, Window control, bool previous) {
    const Window next =
        nextOf(controlsOf(dialog), controlHolding(dialog, control), previous,
               [](Window candidate) { return hasStyle(candidate, WS_TABSTOP) && canHaveFocus(candidate); });
    return next ? next : control;
}

void focusControl(Window control) {
    if (SendMessage(control, WM_GETDLGCODE) & DLGC_HASSETSEL) SendMessage(control, EM_SETSEL, 0, pack(0, -1));
    SetFocus(control);
}

void showDefaultButton(Window dialog) {
    const DialogRecord *record = findDialog(dialog);
    if (!record) return;
    const Window focus = controlHolding(dialog, GetFocus());
    const Window chosen = focus && isPushButton(focus) ? focus : GetDlgItem(dialog, record->defaultId);
    for (const Window control : controlsOf(dialog)) {
        const LResult code = SendMessage(control, WM_GETDLGCODE);
        // Only buttons whose look is wrong get a message, and the 1 has them redrawn.
        if (code & DLGC_DEFPUSHBUTTON && control != chosen)
            SendMessage(control, BM_SETSTYLE, BS_PUSHBUTTON, 1);
        else if (code & DLGC_UNDEFPUSHBUTTON && control == chosen)
            SendMessage(control, BM_SETSTYLE, BS_DEFPUSHBUTTON, 1);
    }
}

// To nowhere it goes when the control with the focus is disabled. The dialog remembers where that was.
void focusMoved(Window from, Window to) {
    const WindowRecord *window = findWindow(to ? to : from);
    // A dialog may lie within another, so the walk goes up to the top-level window. Each dialog on
    // the way remembers the window itself, not the direct child that holds it.
    while (window && !isTopLevel(*window)) {
        const Window dialog = window->parent->window;
        if (DialogRecord *record = findDialog(dialog)) {
            if (to) record->focus = to;
            showDefaultButton(dialog);
        }
        // Found again by its handle, because the messages of showDefaultButton may have destroyed
        // it; null ends the walk.
        window = findWindow(dialog);
    }
}

void pressButton(Window button) {
    if (!IsWindowEnabled(button)) return; // any more: it has got the focus, and somebody was told
    SendMessage(button, WM_KEYDOWN, VK_SPACE);
    SendMessage(button, WM_KEYUP, VK_SPACE);
}

} // namespace platform
