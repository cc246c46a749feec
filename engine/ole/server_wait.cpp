/*
 * Holds a caller until the server of an OLE object is done, while a message loop of its own keeps
 * the task running. waitForOle clears the old cancellation and runs waitFor, which ends when the
 * object is no longer busy, the user cancels, the program quits or the dialog can't be made. Waits
 * can nest, since dispatched messages may start another: they share one pair of hooks through
 * waits(), and the innermost one decides which dialog still gets input.
 */
#include "engine/ole/server_wait.h"

#include "data/lookup.h"
#include "engine/clients/clients.h"
#include "engine/copying/clipboard.h"
#include "engine/ole/live_objects.h"
#include "engine/ole/server_notices.h"
#include "engine/status.h"
#include "platform/dialogs.h"
#include "platform/hooks.h"
#include "platform/images.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/windows.h"

namespace engine {
namespace {

using platform::LParam, platform::LResult, platform::OleObject, platform::Window, platform::WParam;

constexpr int waitDialog = 1061, retryOrCancel = 1, switchTo = 1234;

// ---- The dialog ----

// It is there for the wait that began last.
LResult OLEWAITDLGPROC(Window dialog, unsigned message, WParam wParam, LParam lParam) {
    constexpr uint16_t cancelText = 271;
    if (message == platform::WM_INITDIALOG) {
        // The number of the object is kept, not a pointer, because the object may be gone when the
        // button is pressed.
        SetWindowLong(dialog, platform::DWL_USER, lParam);
        SetDlgItemText(dialog, retryOrCancel, *data::findText(data::TextBlock::names, cancelText));
        EnableWindow(GetDlgItem(dialog, switchTo), false); // its program has no window here
        return 1;
    }
    const bool isCancelled = wParam.lo() == retryOrCancel || wParam.lo() == platform::IDCANCEL; // or Esc
    if (message != platform::WM_COMMAND || !isCancelled) return 0;
    const OleObject object((GetWindowLong(dialog, platform::DWL_USER)).lo());
    // This flag ends the loop in waitFor; closing the dialog alone would not.
    if (LiveOle *const live = liveOle(object)) live->isCancelled = true;
    DestroyWindow(dialog);
    return 1;
}

// ---- The windows of the task ----

class Wait;
struct Waits {
    Wait *innermost = nullptr;
    int count = 0;
    platform::Hook mouse, keyboard;
};
Waits &waits() {
    return platform::own<Waits>();
}

// Keeps mouse and keys from all windows of the task but the dialog.
class Wait {
public:
    // Remembers the wait around this one, which the destructor puts back. Waits must therefore end
    // in the reverse order of their start, as local variables do.
    Wait() : outer_(std::exchange(waits().innermost, this)) {
        // The hooks are set by the first wait and removed by the last, so a nested one leaves them
        // alone.
        if (waits().count++) return;
        const platform::Task task = platform::GetCurrentTask();
        waits().mouse = SetWindowsHookEx(platform::WH_MOUSE, ZOLEMOUSEHOOKPROC, {}, task);
        waits().keyboard = SetWindowsHookEx(platform::WH_KEYBOARD, ZOLEKEYBOARDHOOKPROC, {}, task);
    }
    ~Wait() {
        if (IsWindow(dialog)) DestroyWindow(dialog);
        waits().innermost = outer_;
        if (--waits().count == 0) {
            UnhookWindowsHookEx(waits().mouse);
            UnhookWindowsHookEx(waits().keyboard);
        }
        // The button was pressed before, and whoever has seen that waits for its end.
        if (releasedIn_) PostMessage(releasedIn_, platform::WM_LBUTTONUP, 0, pack(releasedAt_));
    }
    Wait(const Wait &) = delete;
    Wait &operator=(const Wait &) = delete;

    Window dialog;

private:
    // False as long as there is no dialog, so that until then no window of the task gets input.
    static bool isForDialog(Window window) {
        const Window dialog = waits().innermost->dialog;
        return dialog && (window == dialog || IsChild(dialog, window));
    }

    static LResult ZOLEMOUSEHOOKPROC(int code, WParam wParam, LParam lParam) {
        const auto &event = *lParam.to<platform::MouseEvent>();
        // A negative code must be passed on unhandled; that is the rule for Windows hooks.
        if (code < 0 || isForDialog(event.window)) return CallNextHookEx(waits().mouse, code, wParam, lParam);
        // A message that is merely peeked at comes with another code and is held back without
        // being counted.
        if (code == platform::HC_ACTION) waits().innermost->swallow(static_cast<unsigned>(wParam), event);
        return 1;
    }
    void swallow(unsigned message, const platform::MouseEvent &event) {
        platform::SetCursor(platform::LoadCursor({}, platform::IDC_WAIT));
        switch (message) {
        case platform::WM_LBUTTONDOWN: wasPressed_ = true; [[fallthrough]];
        case platform::WM_NCLBUTTONDOWN:
        case platform::WM_RBUTTONDOWN:
        case platform::WM_NCRBUTTONDOWN: platform::MessageBeep(); break;
        // A release without a press during this wait belongs to a press from before it. It is kept
        // in client coordinates, as WM_LBUTTONUP has them, for the destructor to post.
        case platform::WM_LBUTTONUP:
            if (wasPressed_) break;
            releasedIn_ = event.window;
            releasedAt_ = ScreenToClient(releasedIn_, event.point);
            break;
        default: break;
        }
    }

    static LResult ZOLEKEYBOARDHOOKPROC(int code, WParam key, LParam lParam) {
        constexpr int64_t wasDown = int64_t{1} << 30, isUp = int64_t{1} << 31;
        if (code < 0 || isForDialog(platform::GetActiveWindow()))
            return CallNextHookEx(waits().keyboard, code, key, lParam);
        // The press is held back, but the release goes through, so that a key held since before
        // the wait does not seem stuck afterwards.
        if (key == platform::VK_SHIFT || key == platform::VK_CONTROL || key == platform::VK_MENU)
            return (lParam & isUp) == 0;
        // Beeps at the first press, not at repeats (bit 30) or at the release (bit 31).
        if (code == platform::HC_ACTION && !(lParam & (wasDown | isUp))) platform::MessageBeep();
        return 1;
    }

    Wait *const outer_;
    bool wasPressed_ = false;
    Window releasedIn_;
    platform::Point releasedAt_;
};

// ---- Waiting ----

void waitFor(OleObject object) {
    constexpr unsigned patience = 16000;
    Wait wait;
    const unsigned timer = platform::SetTimer({}, 0, patience);
    const Window owner = windowAtWork();
    // isOleBusy is false for an object that is gone, so it must be asked before the pointer is
    // used.
    while (isOleBusy(object) && !liveOle(object)->isCancelled) {
        platform::Message message;
        if (!PeekMessage(message, {}, 0, 0, platform::PM_REMOVE)) {
            platform::WaitMessage();
        } else if (message.number == platform::WM_QUIT) {
            // Posted again for the message loop outside, which would otherwise never see that the
            // program is to end.
            platform::PostQuitMessage(static_cast<int>(message.wParam));
            break;
        } else if (message.number == platform::WM_TIMER && !message.window && message.wParam == timer) {
            // The timer would repeat; stopping it at its first message keeps this to one dialog.
            platform::KillTimer({}, timer);
            wait.dialog = CreateDialogParam({}, platform::systemDialog(waitDialog), owner, OLEWAITDLGPROC,
                                            object.number());
            if (!wait.dialog) break;
            ShowWindow(wait.dialog, platform::SW_SHOW);
        } else if (!wait.dialog || !IsDialogMessage(wait.dialog, message)) {
            TranslateMessage(message);
            DispatchMessage(message);
        }
    }
    // For a wait that ends before the timer has fired.
    platform::KillTimer({}, timer);
}

} // namespace

bool isOleBusy(OleObject object) {
    if (!liveOle(object)) return false;
    // Untaken notices count as busy too, so a wait goes on until CDBOLENOTICES has fetched them.
    return OleQueryReleaseStatus(object) == platform::OleStatus::busy || hasNotices(object);
}

bool waitForOle(CallRecord &call, OleObject object) {
    if (!isOleBusy(object)) return true;
    // A cancellation left from an earlier wait would end this one at once.
    liveOle(object)->isCancelled = false;
    const SavedContext saved;
    waitFor(object);
    // Asks the server alone: notices still in the list don't make this a failure.
    return OleQueryReleaseStatus(object) != platform::OleStatus::busy || fail(call, status::serverBusy);
}

bool finishOleRequest(CallRecord &call, OleObject object, platform::OleStatus answer) {
    // Any other answer is final already and needs no wait.
    if (answer != platform::OleStatus::waitForRelease) return takeOleStatus(call, answer);
    return waitForOle(call, object) && takeOleStatus(call, OleQueryReleaseError(object));
}

bool CDBOLEWAITINGFORSERVER() {
    return waits().count > 0;
}

} // namespace engine
