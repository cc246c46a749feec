/*
 * Puts one dialog procedure in front of a dialog's own and keeps a DialogLook for each such
 * dialog. giveLook installs it, WM_INITDIALOG reads the program's options, gives the controls
 * their look and lays out the margins, and WM_DESTROY puts the own procedure back. In between the
 * look erases the background, paints the frame and colours controls, while messages it has no use
 * for go on to the own procedure. The dialog's colours are not stored but fetched by coloursOf, so
 * after a colour change a repaint is enough.
 */
#include "support/look/dialogs.h"

#include "platform/contexts.h"
#include "platform/controls.h"
#include "platform/dialogs.h"
#include "platform/machine.h"
#include "platform/metrics.h"
#include "platform/monitors.h"
#include "platform/painting.h"
#include "platform/windows.h"
#include "support/look/controls.h"
#include "support/look/dialog_look.h"
#include "support/look/registration.h"

#include <unordered_map>

namespace support {

using namespace platform;

namespace {

struct DialogLooks {
    // Shared ownership lets the dialog procedure finish with a look whose entry has been erased
    // meanwhile.
    std::unordered_map<Window, std::shared_ptr<DialogLook>> all;
    // Registered by name, so programs that register the same names get the same numbers.
    unsigned colourChange = RegisterWindowMessage("ZORVCTL_COLOR_CHANGE_MESSAGE"),
             newControls = RegisterWindowMessage("DLGENUM_NOTIFY_MESSAGE");
};

void layOut(Window dialog, DialogLook &look) {
    if (!look.hasFixedMargins) look.margins = usualMargins(dialog, look);
    InvalidateRect(dialog);
}

// On its owner, and as far as possible on the screen.
void centre(Window dialog) {
    const Rect place = GetWindowRect(dialog), around = GetWindowRect(GetWindow(dialog, GW_OWNER)),
               room = roomAround(GetWindow(dialog, GW_OWNER));
    // With an owner from 100 to 500 and a dialog 200 wide, x is (100 + 500 - 200) / 2 = 200; if
    // the room ends at 350, it becomes 150. The left and top limits are applied last, so a dialog
    // larger than the room keeps its upper left corner in sight.
    const int x = std::min((around.left + around.right - place.width()) / 2, room.right - place.width()),
              y = std::min((around.top + around.bottom - place.height()) / 2, room.bottom - place.height());
    SetWindowPos(dialog, {}, std::max(x, room.left), std::max(y, room.top), 0, 0,
                 SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void begin(Window dialog, DialogLook &look) {
    if (const NuiAppInfo *info = GETREGISTRATIONDATA(dialog)) {
        look.frameIsUpper = info->options & lookOption::frameIsUpper;
        look.prefersSystem = info->options & lookOption::prefersSystem;
        look.centres = info->options & lookOption::centres;
        look.isFlat = info->classes & lookClass::isFlat;
    }
}

void repaint(Window dialog) {
    InvalidateRect(dialog);
    // Controls are windows of their own and the frame lies outside of the client area, so both
    // need a request of their own; the 1 below asks for the whole frame.
    for (Window control = GetWindow(dialog, GW_CHILD); control; control = GetWindow(control, GW_HWNDNEXT))
        InvalidateRect(control);
    SendMessage(dialog, WM_NCPAINT, 1);
}

LResult answer(Window dialog, LResult value) {
    // The return value of a dialog procedure only says that the message was handled; the result
    // itself goes into DWL_MSGRESULT.
    SetWindowLong(dialog, DWL_MSGRESULT, value);
    return 1;
}

bool setMargin(Window dialog, DialogLook &look, int side, int pixels) {
    int Margins::*const sides[] = {&Margins::left, &Margins::top, &Margins::right, &Margins::bottom};
    for (int i = 0; i < 4; ++i) {
        // Sides are single bits: 4 is 1 << 2 and sets right. A combination such as 3 matches none
        // and changes nothing.
        if (side != 1 << i) continue;
        look.margins.*sides[i] = pixels;
        // From now on layOut leaves all four margins alone, not just the one set here.
        look.hasFixedMargins = true;
        InvalidateRect(dialog);
        return true;
    }
    return false;
}

// The brush and colours of a control that the dialog's own procedure leaves alone. 0: the usual ones.
LResult colourControl(DialogLook &look, DeviceContext context, Window control, int kind) {
    if (kind != CTLCOLOR_MSGBOX && kind != CTLCOLOR_STATIC && kind != CTLCOLOR_BTN) return 0;
    const ControlColours around = coloursAround(control);
    SetBkColor(context, around.surface);
    SetTextColor(context, kind == CTLCOLOR_BTN ? around.dialog.buttonText
                                               : visualColours(around.scheme, around.dialog).text);
    // The look keeps owning the brush. With one for each surface, controls that lie on different
    // ones do not force a new brush in turn.
    SurfaceBrush &brush = around.surface == around.dialog.lower ? look.lower : look.upper;
    return brush.in(around.surface).number();
}

LResult ZORVCTLDIALOGWNDPROC(Window dialog, unsigned message, WParam wParam, LParam lParam) {
    // Held until the return, because the own procedure may destroy the dialog, and look->previous
    // is still needed after the entry is erased.
    const std::shared_ptr<DialogLook> look = lookOf(dialog);
    if (!look) return 0;
    const auto askOwn = [&] {
        return look->previous ? CallWindowProc(look->previous, dialog, message, wParam, lParam) : 0;
    };
    const auto paintFrame = [&](FrameState state) {
        ZORVCTLNCPAINTDIALOG(dialog, {coloursOf(dialog, *look), look->frameIsUpper}, state);
        return 1;
    };
    switch (message) {
    case WM_INITDIALOG: {
        // The options come before the own procedure, which may already cause painting. The rest
        // comes after it, because it may add controls or resize the dialog, and centring needs the
        // final size.
        begin(dialog, *look);
        const LResult takesFocus = askOwn();
        // The own procedure may have ended the dialog, and then its handle must not be used any
        // more.
        if (!IsWindow(dialog)) return takesFocus;
        giveLookToControls(dialog);
        layOut(dialog, *look);
        if (look->centres) centre(dialog);
        return takesFocus;
    }
    case WM_ERASEBKGND:
        if (IsIconic(dialog)) break;
        paintSurfaces(dialog, *look, DeviceContext(wParam.lo()));
        return 1;
    case WM_NCPAINT:
        if (!drawsCaptions()) break;
        return paintFrame(FrameState::asItIs);
    case WM_NCACTIVATE:
        if (!drawsCaptions() || IsIconic(dialog)) break;
        return paintFrame(wParam ? FrameState::active : FrameState::inactive);
    case WM_SIZE: {
        const LResult done = askOwn();
        if (IsWindow(dialog)) layOut(dialog, *look);
        return done;
    }
    case WM_CTLCOLOR:
        // A brush from the program wins; only 0 lets the look colour the control.
        if (const LResult brush = askOwn()) return brush;
        return colourControl(*look, DeviceContext(wParam.lo()), Window(lParam.lo()), lParam.hi());
    case setMarginMessage:
        return answer(dialog, setMargin(dialog, *look, static_cast<int>(wParam), static_cast<int>(lParam)));
    case WM_DESTROY:
        // After this the break still leads to askOwn, so the own procedure gets WM_DESTROY as
        // well.
        SetWindowLong(dialog, DWL_DLGPROC, look->previous);
        shared<DialogLooks>().all.erase(dialog);
        break;
    default:
        // Registered numbers are known only at run time and cannot be case labels. The own
        // procedure gets these messages afterwards.
        if (message == colourChangeMessage()) repaint(dialog);
        if (message == newControlsMessage()) giveLookToControls(dialog);
    }
    return askOwn();
}

} // namespace

void giveLook(Window dialog) {
    const DialogProcedure own = GetWindowLong(dialog, DWL_DLGPROC).procedure();
    // A second look would store this procedure as the previous one, and askOwn would call it
    // without end.
    if (own == ZORVCTLDIALOGWNDPROC) return;
    auto look = std::make_shared<DialogLook>();
    look->previous = own;
    // The entry must be there before the procedure, which answers 0 without asking anybody while
    // it finds none.
    shared<DialogLooks>().all[dialog] = std::move(look);
    SetWindowLong(dialog, DWL_DLGPROC, ZORVCTLDIALOGWNDPROC);
}

std::shared_ptr<DialogLook> lookOf(Window dialog) {
    const auto &all = shared<DialogLooks>().all;
    const auto found = all.find(dialog);
    return found == all.end() ? nullptr : found->second;
}

DialogColours coloursOf(Window dialog, const DialogLook &look) {
    const NuiAppInfo *info = GETREGISTRATIONDATA(dialog);
    // prefersSystem dates from WM_INITDIALOG, while the scheme is looked up at each call.
    return dialogColours(info ? info->scheme : nullptr, look.prefersSystem);
}

Margins marginsOf(Window dialog) {
    const std::shared_ptr<DialogLook> look = lookOf(dialog);
    // The zeros are written out because a default Margins has 4, 4, 5 and 5.
    return look ? look->margins : Margins{0, 0, 0, 0};
}

unsigned colourChangeMessage() {
    return shared<DialogLooks>().colourChange;
}

unsigned newControlsMessage() {
    return shared<DialogLooks>().newControls;
}

} // namespace support
