/*
 * Ties an object to the plain function that receives its dialog's messages. The object's address
 * travels with WM_INITDIALOG and is kept as a property of the window, where later messages find
 * it, so the object must outlive the dialog. The caller's hook sees later messages before handle
 * does.
 */
#include "platform/dialogs/common_dialog.h"

#include "platform/machine.h"
#include "platform/script_messages.h"
#include "platform/windows.h"

namespace platform {

namespace {

constexpr const char *property = "common dialog";

} // namespace

int64_t CommonDialog::run(Module module, const DialogTemplate &dialog) {
    return DialogBoxParam(module, dialog, owner_, procedure, this);
}

LResult CommonDialog::procedure(Window dialog, unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_INITDIALOG) {
        auto *self = lParam.to<CommonDialog>();
        self->dialog_ = dialog;
        SetProp(dialog, property, self);
        self->begin();
        // The hook finds the controls filled in, and may give the focus to one of them.
        const bool hasChosen = self->hook_ && !self->hook_(dialog, message, wParam, self->record_) &&
                               IsChild(dialog, GetFocus());
        // 0 keeps the focus the hook has set, which takes both an answer of 0 from it and a focus
        // inside the dialog.
        return !hasChosen;
    }
    auto *self = GetProp(dialog, property).to<CommonDialog>();
    // Messages that come before WM_INITDIALOG find no object yet and get the default work.
    if (!self) return 0;
    if (self->hook_)
        if (const LResult done = self->hook_(dialog, message, wParam, lParam)) return done;
    if (message == WM_COMMAND && wParam == commonHelpButton) {
        SendMessage(self->owner_, RegisterWindowMessage("commdlg_help"), dialog, self->record_);
        return 1;
    }
    return self->handle(message, wParam, lParam);
}

std::string CommonDialog::chosen(int id, unsigned getCurrent, unsigned getLength, unsigned getText) const {
    const LResult index = send(id, getCurrent), length = index < 0 ? -1 : send(id, getLength, index);
    if (length < 0) return {};
    // A text of 5 characters needs 6, as the list also writes a closing zero, which is dropped
    // afterwards.
    std::string text(static_cast<size_t>(length) + 1, '\0');
    send(id, getText, index, text.data());
    text.pop_back();
    return text;
}

int CommonDialog::say(std::string_view text, unsigned style) const {
    const SystemQuestion question;
    return MessageBox(dialog_, text, GetWindowText(dialog_), style);
}

} // namespace platform
