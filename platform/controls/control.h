// What all controls have in common. Each is an object that lives as long as its window, from WM_NCCREATE to
// WM_NCDESTROY, and a little longer while one of its own messages is still being answered: whoever is
// notified may destroy the dialog, and the control goes on with a stale window, which every call refuses.
#pragma once

#include "platform/frames/look.h"
#include "platform/machine.h"
#include "platform/painting.h"
#include "platform/windows.h"

#include <memory>
#include <unordered_map>
#include <vector>

namespace platform {

class Control {
public:
    explicit Control(Window window) : window_(window) {}
    virtual ~Control() = default;
    Control(const Control &) = delete;
    Control &operator=(const Control &) = delete;

    virtual LResult handle(unsigned message, WParam wParam, LParam lParam);

protected:
    Window window() const { return window_; }
    Font font() const { return font_; }
    Window parent() const { return GetParent(window_); }
    virtual Window owner() const { return parent(); } // who is told and asked
    int id() const { return static_cast<int>(GetWindowLong(window_, GWW_ID)); }
    uint32_t style() const { return static_cast<uint32_t>(GetWindowLong(window_, GWL_STYLE)); }
    bool isEnabled() const { return IsWindowEnabled(window_); }
    bool hasFocus() const { return GetFocus() == window_; }
    // By a press of the mouse. False: the press is over. Whoever lost the focus may have asked the user
    // something, or disabled this control.
    bool takeFocus() const;

    void redraw(std::optional<Rect> part = std::nullopt) const { InvalidateRect(window_, part, false); }
    // WM_COMMAND to the parent.
    void notify(int notification) const;
    // Asks the parent for text and background colour, which the context then has, and the brush. Colours are
    // set anew; a brush of the caller's own stands for what it does not answer.
    Brush askColours(DeviceContext context, int kind, Window asked = {}) const; // null: the owner

    // What the messages that set tab stops bring, in pixels from the left.
    std::vector<int> readTabStops(WParam count, LParam stops) const;
    // LB_DIR and CB_DIR: each file comes by the message that adds a text. The last answer.
    LResult addFiles(unsigned adding, WParam attributes, LParam pattern) const;

    // The messages that a control paints by; called with font and mode set.
    virtual void paint(DeviceContext context, const Rect &damaged) = 0;
    virtual void fontChanged() {}

private:
    void paintNow();

    Window window_;
    Font font_;
};

// The window procedure of a class of controls.
template<class Kind>
LResult controlProcedure(Window window, unsigned message, WParam wParam, LParam lParam) {
    struct All {
        std::unordered_map<Window, std::shared_ptr<Kind>> controls;
    };
    auto &controls = shared<All>().controls;
    if (message == WM_NCCREATE) controls[window] = std::make_shared<Kind>(window);
    const auto found = controls.find(window);
    if (found == controls.end()) return DefWindowProc(window, message, wParam, lParam);
    const std::shared_ptr<Kind> control = found->second;
    if (message == WM_NCDESTROY) controls.erase(found);
    return control->handle(message, wParam, lParam);
}

void registerButton();
void registerStatic();
void registerEdit();
void registerListBox();
void registerComboBox();
void registerScrollBar();

} // namespace platform
