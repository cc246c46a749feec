/*
 * Creates dialogs from templates, runs the modal ones and answers their messages. makeWindow
 * builds the window hidden, stores a DialogRecord for it, makes the controls and sends
 * WM_INITDIALOG; runDialog then loops until EndDialog has marked the record or the record is gone.
 * DefDlgProc asks the dialog's own procedure first and falls back to defaultWork. The records are
 * shared, keyed by window and dropped at WM_NCDESTROY, so several functions look theirs up again
 * after sending messages.
 */
#include "platform/controls.h"
#include "platform/dialogs/dialog_items.h"
#include "platform/fonts.h"
#include "platform/format.h"
#include "platform/frames/look.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/monitors.h"
#include "platform/painting.h"
#include "platform/system.h"
#include "platform/windows.h"
#include "platform/windows/activation.h"
#include "platform/windows/positions.h"
#include "platform/windows/queue.h"

#include <unordered_map>

namespace platform {

namespace {

constexpr int pointsPerInch = 72;

// An unordered_map leaves references to its elements valid when others come or go, so a record may
// be held while another dialog opens.
struct Dialogs {
    std::unordered_map<Window, DialogRecord> records;
};
struct Surroundings {
    DialogFrame frame;
};

// A unit is a quarter of the base width across and an eighth of the base height down: with a base
// of 8 by 16, {7, 7, 57, 21} becomes {14, 14, 114, 42}. Fractions are cut off.
Rect toPixels(const Rect &units, Size base) {
    return {units.left * base.width / 4, units.top * base.height / 8, units.right * base.width / 4,
            units.bottom * base.height / 8};
}

// The whole window on the screen, in the middle of its owner unless the template says otherwise.
Rect placeOf(const DialogTemplate &dialog, const Rect &client, Window owner) {
    Rect frame = client;
    AdjustWindowRectEx(frame, dialog.style, false, dialog.extendedStyle);
    const Rect room = roomAround(owner);
    // Only 0 in both asks for the middle; with one of them set, the place counts from the owner's
    // client area.
    if (!dialog.place.left && !dialog.place.top) {
        const Rect around = IsWindowVisible(owner) && !IsIconic(owner) ? GetWindowRect(owner) : room;
        const Size size = frame.size();
        // An owner from 100 to 500 and a frame 200 wide give (600 - 200) / 2 = 200 as the new left
        // edge. The frame's own left is subtracted because AdjustWindowRectEx may have moved it
        // off 0.
        OffsetRect(frame, (around.left + around.right - size.width) / 2 - frame.left,
                   (around.top + around.bottom - size.height) / 2 - frame.top);
    } else {
        // The frame already carries the template's left and top, so only the corner of the owner's
        // client area is added.
        const Point corner = ClientToScreen(owner, {});
        OffsetRect(frame, corner.x, corner.y);
    }
    return movedInto(frame, room);
}

// False: one of them cannot be made, as when nobody has registered its class.
bool makeControls(Window window, const DialogTemplate &dialog, Module module) {
    // The record has to exist by now, as nothing is checked here. The units are copied, so the
    // loop does not depend on the record while controls are being created.
    const Size units = findDialog(window)->units;
    for (const DialogControl &control : dialog.controls) {
        // Equal sizes stay equal wherever they stand.
        const Rect corner = toPixels(control.place, units);
        // Converted from 0 instead of from the edges: with a base width of 7, five units are 35 /
        // 4 = 8 pixels, but the edges 1 and 6 would give 10 - 1 = 9.
        const Rect size = toPixels({0, 0, control.place.width(), control.place.height()}, units);
        if (!CreateWindowEx(control.extendedStyle | WS_EX_NOPARENTNOTIFY, control.windowClass, control.text,
                            control.style | WS_CHILD, corner.left, corner.top, size.right, size.bottom,
                            window, control.id, module))
            return false;
    }
    // Looked up again, because messages sent while the controls were created may have destroyed
    // the dialog.
    const DialogRecord *record = findDialog(window);
    const Font font = record ? record->font : Font();
    for (Window control = GetWindow(window, GW_CHILD); control; control = GetWindow(control, GW_HWNDNEXT))
        if (font) SendMessage(control, WM_SETFONT, font, 0);
    return IsWindow(window);
}

// In window order. 0 when no control calls itself the default; DM_GETDEFID then answers 0, and
// Enter falls back to IDOK.
int firstDefaultButton(Window window) {
    for (Window control = GetWindow(window, GW_CHILD); control; control = GetWindow(control, GW_HWNDNEXT))
        if (SendMessage(control, WM_GETDLGCODE) & DLGC_DEFPUSHBUTTON) return GetDlgCtrlID(control);
    return 0;
}

// A dialog that is open, also when an exception leaves its procedure: what the caller keeps for it on the
// stack is about to go then, so the dialog goes first.
class OpenDialog {
public:
    explicit OpenDialog(Window window) : window_(window) {}
    // Also the ordinary end of a modal dialog: when runDialog returns, the owner is enabled and
    // the window destroyed. In makeWindow it drops a half-made dialog on an early return.
    ~OpenDialog() {
        // First, so that it becomes active again. Scripts may hear of it, and wait for something.
        untilTaskEnds([this] { EnableWindow(restingOwner_, true); });
        if (window_) DestroyWindow(window_);
    }
    OpenDialog(const OpenDialog &) = delete;
    OpenDialog &operator=(const OpenDialog &) = delete;

    void disable(Window owner) {
        // EnableWindow tells whether the window was disabled before. Only an owner that was
        // enabled is remembered, so an inner dialog does not wake a window that an outer one has
        // put to rest.
        if (owner && !EnableWindow(owner, false)) restingOwner_ = owner;
    }
    Window release() { return std::exchange(window_, {}); }

private:
    Window window_, restingOwner_;
};

// Returns the finished window, still hidden, or 0 when it could not be made or went away
// meanwhile. The order counts: the record comes before makeControls, which reads its units, and
// the controls come before WM_INITDIALOG, whose handler expects them.
Window makeWindow(Module module, const DialogTemplate &dialog, Window owner, DialogProcedure procedure,
                  LParam value) {
    const Font font = makeDialogFont(dialog);
    const Size units = dialogUnits(font);
    const Rect client = toPixels(dialog.place, units);
    const Rect frame = placeOf(dialog, client, owner);
    const NameOrAtom windowClass =
        dialog.windowClass.empty() ? NameOrAtom(DIALOG_CLASS) : NameOrAtom(dialog.windowClass);
    const Window window =
        CreateWindowEx(dialog.extendedStyle, windowClass, dialog.text, dialog.style & ~WS_VISIBLE, frame.left,
                       frame.top, frame.width(), frame.height(), owner, 0, module);
    if (!window) {
        // No record owns the font yet; later it is deleted together with the record.
        DeleteObject(font);
        return {};
    }
    OpenDialog open(window);
    DialogRecord &record = makeDialog(window);
    record.font = font;
    record.units = units;
    SetWindowLong(window, DWL_DLGPROC, procedure);

    if (!makeControls(window, dialog, module)) return {};
    // Set before WM_INITDIALOG, so that the procedure can still choose another one with
    // DM_SETDEFID.
    makeDialog(window).defaultId = firstDefaultButton(window);

    // The window is not visible yet, so IsWindowVisible says nothing about its controls.
    Window first;
    for (Window control = GetWindow(window, GW_CHILD); control && !first;
         control = GetWindow(control, GW_HWNDNEXT)) {
        const int64_t style = GetWindowLong(control, GWL_STYLE);
        if (style & WS_TABSTOP && style & WS_VISIBLE && !(style & WS_DISABLED)) first = control;
    }
    const bool takesFocus = SendMessage(window, WM_INITDIALOG, first, value);
    // The procedure may have destroyed the dialog while handling WM_INITDIALOG.
    if (!IsWindow(window)) return {};
    // This only remembers the control. The focus itself moves when the dialog is activated and
    // restoreFocus reads the record.
    if (DialogRecord *made = findDialog(window); made && takesFocus) made->focus = first;
    if (takesFocus && SendMessage(first, WM_GETDLGCODE) & DLGC_HASSETSEL)
        SendMessage(first, EM_SETSEL, 0, pack(0, -1));
    return open.release();
}

// Whose result is the real answer; else it only says whether the message was handled.
bool answersDirectly(unsigned message) {
    switch (message) {
    case WM_CTLCOLOR:
    case WM_COMPAREITEM:
    case WM_VKEYTOITEM:
    case WM_CHARTOITEM:
    case WM_QUERYDRAGICON:
    case WM_INITDIALOG:
    case WM_ERASEBKGND:
    case WM_NCPAINT:
    case WM_NCACTIVATE: return true;
    default: return false;
    }
}

void moveFocus(Window dialog, const DialogRecord &record, WParam wParam, bool toControl) {
    // With toControl, wParam is the window to go to; otherwise it is the direction, 0 for the next
    // tab stop and anything else for the previous one.
    const Window next =
        toControl ? Window(wParam.lo()) : GetNextDlgTabItem(dialog, record.focus, wParam != 0);
    if (next) focusControl(next);
}

// A dialog without a control that can have the focus takes the keys itself.
void restoreFocus(Window dialog, const DialogRecord &record) {
    // The remembered control may have been destroyed, hidden or disabled since; then the search
    // goes on to the next tab stop.
    Window control = record.focus;
    if (!IsChild(dialog, control) || !canHaveFocus(control))
        control = GetNextDlgTabItem(dialog, control, false);
    // Checked once more, because GetNextDlgTabItem hands back the control it was given when no
    // other fits.
    SetFocus(canHaveFocus(control) ? control : dialog);
}

LResult defaultWork(Window dialog, DialogRecord &record, unsigned message, WParam wParam, LParam lParam) {
    switch (message) {
    case WM_ERASEBKGND: {
        const DeviceContext context(wParam.lo());
        // The dialog asks itself, so that its procedure can choose the background. answersDirectly
        // lets that brush come back as the result.
        const LResult brush = SendMessage(dialog, WM_CTLCOLOR, context, pack(dialog.number(), CTLCOLOR_DLG));
        Rect box;
        GetClipBox(context, box);
        FillRect(context, box, Brush(static_cast<uint16_t>(brush)));
        return 1;
    }
    case WM_ACTIVATE:
        if (wParam) restoreFocus(dialog, record);
        return 0;
    case WM_SETFOCUS: restoreFocus(dialog, record); return 0;
    // Ignored: the units and places were computed from the template's font, and that is the one
    // the record keeps.
    case WM_SETFONT: return 0;
    case WM_GETFONT: return record.font.number();
    case WM_NEXTDLGCTL: moveFocus(dialog, record, wParam, lParam.lo()); return 0;
    case WM_CLOSE: {
        // Closing acts like pressing Cancel: a disabled button refuses with a beep, while a
        // missing one does not stop the command. The window is not destroyed here; that is left to
        // whoever handles IDCANCEL.
        const Window cancel = GetDlgItem(dialog, IDCANCEL);
        if (cancel && !IsWindowEnabled(cancel))
            MessageBeep();
        else
            PostMessage(dialog, WM_COMMAND, IDCANCEL, pack(cancel.number(), BN_CLICKED));
        return 0;
    }
    // The mark in the high word lets the asker tell an id from having none.
    case DM_GETDEFID: return record.defaultId ? LResult(pack(record.defaultId, DC_HASDEFID)) : 0;
    case DM_SETDEFID:
        record.defaultId = static_cast<int>(wParam);
        showDefaultButton(dialog);
        return 1;
    default: return DefWindowProc(dialog, message, wParam, lParam);
    }
}

// Runs a modal dialog until it is ended. Its owner cannot be used meanwhile.
DialogEnd runDialog(Window dialog, Window owner) {
    owner = topLevelOf(owner);
    OpenDialog open(dialog);
    open.disable(owner);
    // Asks for the record every time, since any message may end the dialog or destroy it.
    const auto isRunning = [&] {
        const DialogRecord *record = findDialog(dialog);
        return record && !record->ended;
    };
    // The procedure may have called EndDialog during WM_INITDIALOG; then the dialog is never
    // shown.
    if (isRunning()) {
        ShowWindow(dialog, SW_SHOW);
        UpdateWindow(dialog);
    }
    bool idle = false;
    for (Message message; isRunning();) {
        // The owner hears WM_ENTERIDLE once each time the queue runs dry. With idle set, the next
        // turn skips this check and waits in GetMessage; a message that arrives clears it.
        if (!idle && !PeekMessage(message, {}, 0, 0, PM_NOREMOVE | PM_NOYIELD)) {
            idle = true;
            SendMessage(owner, WM_ENTERIDLE, 0, dialog);
            continue;
        }
        if (!GetMessage(message)) {
            PostQuitMessage(static_cast<int>(message.wParam)); // for the loop outside
            break;
        }
        idle = false;
        // What IsDialogMessage returns true for has been dispatched there already. Only messages
        // for windows outside the dialog go on below.
        if (IsDialogMessage(dialog, message)) continue;
        TranslateMessage(message);
        DispatchMessage(message);
    }
    // Read before open goes out of scope, because destroying the window removes the record.
    const DialogRecord *record = findDialog(dialog);
    return record && record->ended ? record->end : DialogEnd();
}

} // namespace

Size dialogUnits(Font font) {
    const TEXTMETRIC metrics = Measuring(font).metrics();
    return {metrics.tmAveCharWidth, metrics.tmHeight};
}

Font makeDialogFont(const DialogTemplate &dialog) {
    if (!dialog.points) return {};
    const Measuring context;
    // 8 points at 96 dots per inch are 8 * 96 / 72, rounded to 11 pixels. The minus sign makes
    // CreateFont take this as the height of the characters without the internal leading.
    const int height = MulDiv(dialog.points, GetDeviceCaps(context, LOGPIXELSY), pointsPerInch);
    return CreateFont(-height, 0, 0, 0, FW_NORMAL, false, false, false, ANSI_CHARSET, 0, 0, 0, 0,
                      dialog.face);
}

DialogRecord *findDialog(Window dialog) {
    auto &records = shared<Dialogs>().records;
    const auto found = records.find(dialog);
    return found == records.end() ? nullptr : &found->second;
}

// Returns the existing record, or adds an empty one.
DialogRecord &makeDialog(Window dialog) {
    return shared<Dialogs>().records[dialog];
}

LResult DefDlgProc(Window dialog, unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_NCDESTROY) {
        // DefWindowProc goes first, while the record is still there. The font is deleted only
        // after the record has left the map.
        const LResult result = DefWindowProc(dialog, message, wParam, lParam);
        if (const auto gone = shared<Dialogs>().records.extract(dialog)) DeleteObject(gone.mapped().font);
        // Its loop waits for a message, and none comes any more for a window that has gone.
        ownQueue().wakeLoop();
        return result;
    }
    // Noted before the procedure runs, because it may call EndDialog in there. Once the dialog has
    // ended, later commands no longer change how it ended.
    if (DialogRecord *record = findDialog(dialog); message == WM_COMMAND && record && !record->ended)
        record->end.isClosed = wParam.lo() == IDCANCEL;
    if (const WindowProcedure procedure = GetWindowLong(dialog, DWL_DLGPROC).procedure()) {
        // Cleared, so that an answer left by an earlier message is not returned for this one.
        SetWindowLong(dialog, DWL_MSGRESULT, 0);
        // For WM_COMMAND a true result only says "handled", and DWL_MSGRESULT is returned; for
        // WM_CTLCOLOR the result is itself the brush.
        if (const LResult handled = procedure(dialog, message, wParam, lParam))
            return answersDirectly(message) ? handled : LResult(GetWindowLong(dialog, DWL_MSGRESULT));
    }
    // Looked up again, since the procedure may have destroyed the dialog.
    DialogRecord *record = findDialog(dialog);
    return record ? defaultWork(dialog, *record, message, wParam, lParam)
                  : DefWindowProc(dialog, message, wParam, lParam);
}

Window CreateDialogParam(Module module, const DialogTemplate &dialog, Window owner, DialogProcedure procedure,
                         LParam value) {
    const Window window = makeWindow(module, dialog, owner, procedure, value);
    // makeWindow has left WS_VISIBLE out, so the template's wish is met here. Modal dialogs are
    // shown by runDialog whatever their style.
    if (window && dialog.style & WS_VISIBLE) ShowWindow(window, SW_SHOW);
    return window;
}

Window CreateDialog(Module module, const DialogTemplate &dialog, Window owner, DialogProcedure procedure) {
    return CreateDialogParam(module, dialog, owner, procedure, 0);
}

void surroundDialogs(DialogFrame frame) {
    own<Surroundings>().frame = std::move(frame);
}

DialogEnd showInFrame(Window owner, const std::function<DialogEnd()> &show) {
    cancelCapture();
    // A copy, so that the running frame stays alive even if surroundDialogs replaces it while the
    // dialog is open.
    const DialogFrame frame = own<Surroundings>().frame;
    return frame ? frame(owner, show) : show();
}

DialogEnd showDialog(Module module, const DialogTemplate &dialog, Window owner, DialogProcedure procedure,
                     LParam value) {
    const Window window = makeWindow(module, dialog, owner, procedure, value);
    // -1 when the window could not be made or did not survive WM_INITDIALOG.
    return window ? runDialog(window, owner) : DialogEnd{-1};
}

int64_t DialogBoxParam(Module module, const DialogTemplate &dialog, Window owner, DialogProcedure procedure,
                       LParam value) {
    return showInFrame(owner, [&] { return showDialog(module, dialog, owner, procedure, value); }).value;
}

int64_t DialogBox(Module module, const DialogTemplate &dialog, Window owner, DialogProcedure procedure) {
    return DialogBoxParam(module, dialog, owner, procedure, 0);
}

// Only marks the record; runDialog destroys the window once its loop has seen the mark. Called
// again before that, it replaces the value.
void EndDialog(Window dialog, int64_t value) {
    DialogRecord *record = findDialog(dialog);
    if (!record) return;
    record->ended = true;
    record->end.value = value;
    PostMessage(dialog, WM_NULL); // the loop looks again, whoever called
}

// Units of the system font. A dialog with a font of its own has others, which MapDialogRect uses.
MessageValue GetDialogBaseUnits() {
    const Size units = dialogUnits({});
    return pack(units.width, units.height);
}

void MapDialogRect(Window dialog, Rect &rect) {
    if (const DialogRecord *record = findDialog(dialog)) rect = toPixels(rect, record->units);
}

} // namespace platform
