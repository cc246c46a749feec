// What the common dialogs share: the caller's hook comes first, and the controls of the caller's template are
// used as far as they are there.
#pragma once

#include "platform/common_dialogs.h"
#include "platform/windows.h"

namespace platform {

class CommonDialog {
public:
    CommonDialog(Window owner, DialogProcedure hook, MessageValue record)
        : owner_(owner), hook_(hook), record_(record) {}
    virtual ~CommonDialog() = default;
    CommonDialog(const CommonDialog &) = delete;
    CommonDialog &operator=(const CommonDialog &) = delete;

    // The value of EndDialog; -1: it cannot be made.
    int64_t run(Module module, const DialogTemplate &dialog);

protected:
    virtual void begin() = 0;
    virtual LResult handle(unsigned message, WParam wParam, LParam lParam) = 0;

    Window dialog() const { return dialog_; }
    Window item(int id) const { return GetDlgItem(dialog_, id); }
    LResult send(int id, unsigned message, WParam wParam = 0, LParam lParam = 0) const {
        return SendMessage(item(id), message, wParam, lParam);
    }
    void show(int id, bool shows) const { ShowWindow(item(id), shows ? SW_SHOW : SW_HIDE); }
    // The chosen text of a list, given the messages of its class.
    std::string chosen(int id, unsigned getCurrent, unsigned getLength, unsigned getText) const;
    int say(std::string_view text, unsigned style) const;

private:
    static LResult procedure(Window dialog, unsigned message, WParam wParam, LParam lParam);

    Window owner_, dialog_;
    DialogProcedure hook_;
    MessageValue record_; // what the caller knows the dialog by
};

} // namespace platform
