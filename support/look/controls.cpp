/*
 * Puts window procedures in front of those of a dialog's buttons, fields, lists, combo boxes and
 * static controls, so that they fit the three-dimensional look. giveLookToControls picks a
 * procedure from a table by window class and stores the former one in the shared ControlLooks,
 * where pass finds it for the messages that the look leaves alone. Static shapes and disabled
 * texts are painted here in place of the control, while paintOutlines draws the sunken edges on
 * the dialog itself. The painting of static controls asks coloursAround which surface lies under
 * them.
 */
#include "support/look/controls.h"

#include "platform/contexts.h"
#include "platform/controls.h"
#include "platform/drawing.h"
#include "platform/fonts.h"
#include "platform/machine.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/text.h"
#include "platform/windows.h"
#include "support/look/bevels.h"
#include "support/look/dialog_look.h"
#include "support/look/registration.h"

#include <unordered_map>

namespace support {

using namespace platform;

namespace {

struct ControlLook {
    WindowProcedure own = nullptr;
    bool hasOutline = false;
};
struct ControlLooks {
    // An entry lives from giveLookToControls until WM_NCDESTROY goes through pass.
    std::unordered_map<Window, ControlLook> all;
};

// The low four bits of the style tell the type of a button or static control.
constexpr uint32_t kindBits = 0xF;

uint32_t styleOf(Window control) {
    return static_cast<uint32_t>(GetWindowLong(control, GWL_STYLE));
}

// The edge lies one pixel outside of the control.
Rect outlineOf(Window dialog, Window control) {
    // GetWindowRect answers in screen coordinates, which are mapped to the client area of the
    // dialog. A control from (10, 20) to (50, 40) there gets the outline (9, 19) to (51, 41).
    Rect place = MapWindowPoints({}, dialog, GetWindowRect(control));
    InflateRect(place, 1, 1);
    return place;
}

// The outline belongs to the dialog's surface, so a control that moves must have the dialog
// repaint it. At WM_WINDOWPOSCHANGING the control still has its old place, at WM_WINDOWPOSCHANGED
// the new one; without the first an old edge would be left behind.
LResult ZORVCTLOUTLINEWNDPROC(Window control, unsigned message, WParam wParam, LParam lParam) {
    const auto damageOutline = [&] {
        const Window dialog = GetParent(control);
        InvalidateRect(dialog, outlineOf(dialog, control));
    };
    const bool moves = message == WM_WINDOWPOSCHANGING || message == WM_WINDOWPOSCHANGED;
    if (moves) damageOutline(); // before and after
    return pass(control, message, wParam, lParam);
}

// ---- Static controls ----

void paintDisabledText(Window control, DeviceContext context) {
    const ControlColours around = coloursAround(control);
    const ButtonColours colours = visualColours(around.scheme, around.dialog);
    Rect box = GetClientRect(control);
    fill(context, box, around.surface);
    const Font font(SendMessage(control, WM_GETFONT));
    // A control that was never given a font answers 0 and draws with the system font.
    const auto old = SelectObject(context, font ? font : GetStockObject(SYSTEM_FONT));
    SetBkMode(context, TRANSPARENT);
    // The gray has at best been compared with the lower surface, but this control may lie on the
    // upper one.
    SetTextColor(context, visibleGray(colours.grayText, around.surface));
    const uint32_t style = styleOf(control), kind = style & kindBits;
    int format = kind == SS_CENTER ? DT_CENTER : kind == SS_RIGHT ? DT_RIGHT : DT_LEFT;
    if (kind != SS_LEFTNOWORDWRAP) format |= DT_WORDBREAK;
    if (style & SS_NOPREFIX) format |= DT_NOPREFIX;
    DrawText(context, GetWindowText(control), box, format | DT_EXPANDTABS);
    SelectObject(context, old);
}

// Rectangles are drawn as edges; frames are edges around what the control draws.
void paintShape(Window control, DeviceContext context, uint32_t kind) {
    // In the order of the styles from SS_BLACKRECT to SS_WHITEFRAME, first three rectangles, then
    // three frames. SS_GRAYFRAME is 8 and SS_BLACKRECT 4, so a gray frame takes index 4, etched.
    constexpr uint16_t edges[] = {bevel::sunkenHeavy, bevel::etched, bevel::raisedHeavy,
                                  bevel::sunken,      bevel::etched, bevel::raised};
    const ControlColours around = coloursAround(control);
    const ButtonColours colours = visualColours(around.scheme, around.dialog);
    const Rect box = GetClientRect(control);
    // A control 100 wide and 2 high counts as a line and is just filled with the shadow colour.
    const bool isLine = std::min(box.width(), box.height()) < 3; // has no room for two edges
    fill(context, box, isLine ? colours.shadow : around.surface);
    if (!isLine)
        ZORVCTLDRAW3DEFFECT(context, bevel::all | edges[kind - SS_BLACKRECT], box, colours.highlight,
                            colours.shadow);
}

// Takes over WM_PAINT alone, and only for shapes and disabled texts. Icons fall outside of both
// groups and are left to the control's own procedure.
LResult ZORVCTLVISUALWNDPROC(Window control, unsigned message, WParam wParam, LParam lParam) {
    const uint32_t kind = styleOf(control) & kindBits;
    const bool isShape = kind >= SS_BLACKRECT && kind <= SS_WHITEFRAME;
    const bool isText = kind <= SS_RIGHT || kind == SS_LEFTNOWORDWRAP;
    if (message != WM_PAINT || !(isShape || (isText && !IsWindowEnabled(control))))
        return pass(control, message, wParam, lParam); // its colours are the dialog's
    PaintData data;
    // BeginPaint also marks the area as painted; since the message is not passed on, WM_PAINT
    // would otherwise come again and again.
    const DeviceContext context = BeginPaint(control, data);
    if (isShape)
        paintShape(control, context, kind);
    else
        paintDisabledText(control, context);
    EndPaint(control, data);
    return 0;
}

// ---- Who gets what ----

struct Row {
    const char *windowClass;
    uint32_t registered; // lookClass
    WindowProcedure procedure;
};
constexpr Row rows[] = {{"BUTTON", lookClass::buttons, ZORVCTLTXTBTNWNDPROC},
                        {"EDIT", lookClass::fields, ZORVCTLOUTLINEWNDPROC},
                        {"LISTBOX", lookClass::lists, ZORVCTLOUTLINEWNDPROC},
                        {"COMBOBOX", lookClass::comboBoxes, ZORVCTLOUTLINEWNDPROC},
                        {"STATIC", lookClass::statics, ZORVCTLVISUALWNDPROC}};

// Owner-drawn buttons are painted by the program, and simple combo boxes show their list all the
// time, so neither gets the look. Fields, lists and static controls are never refused here.
bool staysPlain(Window control, const Row &row, uint32_t options) {
    const uint32_t style = styleOf(control);
    if (row.registered == lookClass::buttons) return (style & kindBits) == BS_OWNERDRAW;
    if (row.registered != lookClass::comboBoxes) return false;
    if ((style & 3) == CBS_SIMPLE) return true;
    if (!(options & lookOption::testsComboBoxes)) return false;
    // A combo box answers 0 when it accepts the extended interface. Any other answer marks a
    // control that does not behave like one, and it stays plain. The second message switches the
    // interface off again.
    const bool refuses = SendMessage(control, CB_SETEXTENDEDUI, 1) != 0;
    SendMessage(control, CB_SETEXTENDEDUI, 0);
    return refuses;
}

} // namespace

LResult pass(Window control, unsigned message, WParam wParam, LParam lParam) {
    auto &looks = shared<ControlLooks>().all;
    const auto look = looks.find(control);
    if (look == looks.end()) return DefWindowProc(control, message, wParam, lParam);
    // Copied first, because erasing the entry invalidates look. WM_NCDESTROY is the last message
    // of a window, and its handle may later name another one, so the entry must go now.
    const WindowProcedure own = look->second.own;
    if (message == WM_NCDESTROY) looks.erase(look);
    return CallWindowProc(own, control, message, wParam, lParam);
}

void giveLookToControls(Window dialog) {
    const NuiAppInfo *registered = GETREGISTRATIONDATA(dialog);
    if (!registered) return;
    // A copy, because staysPlain sends messages into the procedures of controls, and the loop does
    // not depend on the pointer meanwhile.
    const NuiAppInfo info = *registered;
    for (Window control = GetWindow(dialog, GW_CHILD); control; control = GetWindow(control, GW_HWNDNEXT)) {
        const std::string name = GetClassName(control);
        const auto row = std::ranges::find_if(
            rows, [&](const Row &each) { return lstrcmpi(name, each.windowClass) == 0; });
        if (row == std::end(rows) || !(info.classes & row->registered)) continue;
        const WindowProcedure own = GetWindowLong(control, GWL_WNDPROC).procedure();
        // A control that has the look must be skipped: the look's procedure would be stored as
        // own, and pass would call it without end. This also lets the function run again whenever
        // controls are added.
        if (own == row->procedure || staysPlain(control, *row, info.options)) continue;
        // The entry comes before the procedure, so that the first message through it finds own in
        // pass.
        shared<ControlLooks>().all[control] = {own, row->procedure == ZORVCTLOUTLINEWNDPROC};
        SetWindowLong(control, GWL_WNDPROC, row->procedure);
    }
}

void paintOutlines(Window dialog, DeviceContext context, const DialogColours &colours) {
    const NuiAppInfo *info = GETREGISTRATIONDATA(dialog);
    const EdgeColours edge = outlineColours(info ? info->scheme : nullptr, colours);
    const auto &looks = shared<ControlLooks>().all;
    for (Window control = GetWindow(dialog, GW_CHILD); control; control = GetWindow(control, GW_HWNDNEXT)) {
        const auto look = looks.find(control);
        // A hidden control gets no edge, else an empty frame would stand on the dialog.
        if (look != looks.end() && look->second.hasOutline && IsWindowVisible(control))
            ZORVCTLDRAW3DEFFECT(context, bevel::all | bevel::sunken, outlineOf(dialog, control),
                                edge.highlight, edge.shadow);
    }
}

ControlColours coloursAround(Window control) {
    const Window dialog = GetParent(control);
    const NuiAppInfo *info = GETREGISTRATIONDATA(dialog);
    // Under a parent without the look the dialog's colours stay 0 and the surface has the window
    // colour.
    ControlColours colours{{}, GetSysColor(COLOR_WINDOW), info ? info->scheme : nullptr};
    if (const auto look = lookOf(dialog)) {
        colours.dialog = coloursOf(dialog, *look);
        colours.surface =
            ZORVCTLISCONTROLONLOWERSURFACE(dialog, control) > 0 ? colours.dialog.lower : colours.dialog.upper;
    }
    return colours;
}

} // namespace support
