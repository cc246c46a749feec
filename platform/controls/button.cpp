/*
 * Implements the BUTTON window class: push buttons, check boxes, radio buttons, group boxes and
 * owner-drawn buttons in one control, whose kind is read from the style whenever it matters. Mouse
 * and space bar share one path: handle takes the capture and sets tracking_, setPressed changes
 * the look, and letGo ends the hold and tells whether a click may follow. click brings the check
 * mark up to date before the parent is notified. Painting branches by kind, and an owner-drawn
 * button is handed to its parent with WM_DRAWITEM.
 */
#include "platform/controls.h"
#include "platform/controls/control.h"
#include "platform/dialogs/dialog_items.h"
#include "platform/images.h"
#include "platform/input.h"

namespace platform {

namespace {

// The kind is a number in the low four style bits, not a set of flags, so it has to be compared as
// a whole.
constexpr uint32_t kindBits = 0xF;
// The row tables in paintMark are laid out for 13 by 13 pixels, so markSize can't change without
// them.
constexpr int markSize = 13, markGap = 4;

class Button : public Control {
public:
    using Control::Control;
    LResult handle(unsigned message, WParam wParam, LParam lParam) override;

private:
    uint32_t kind() const { return style() & kindBits; }
    // These kinds carry no check mark: setCheck returns at once for them.
    bool isPush() const {
        return kind() == BS_PUSHBUTTON || kind() == BS_DEFPUSHBUTTON || kind() == BS_USERBUTTON;
    }
    bool isRadio() const { return kind() == BS_RADIOBUTTON || kind() == BS_AUTORADIOBUTTON; }

    void setCheck(int check);
    void setPressed(bool pressed);
    bool letGo(); // whether it was held until now
    void click();
    template<class Visit>
    void forRestOfGroup(Visit visit) const; // other radio buttons
    int dialogCode() const;

    void paint(DeviceContext context, const Rect &damaged) override;
    void paintPush(DeviceContext context, Rect box);
    void paintMarked(DeviceContext context, const Rect &box);
    void paintMark(DeviceContext context, Rect box) const;
    void paintGroup(DeviceContext context, const Rect &box);
    void drawByOwner(DeviceContext context, unsigned action);
    void stateChanged(unsigned action);

    // 0 is clear, 1 is checked and 2 is the grey third state; BM_GETSTATE returns it in the lowest
    // bits.
    int check_ = 0;
    bool pressed_ = false;  // looks so now
    // Outlasts pressed_ when the mouse is dragged off the button, so that coming back with the
    // button still down presses it again.
    bool tracking_ = false; // the mouse button or the blank went down here
};

// Text with a background of its own stands on that colour; else the brush shows through.
void fillBehindText(DeviceContext context, const Rect &box, Brush brush) {
    // Call this after askColours, because the background mode and colour then set in the context
    // decide how the box is filled. The opaque branch draws no text; ETO_OPAQUE alone fills the
    // box with the background colour.
    if (GetBkMode(context) == OPAQUE)
        ExtTextOut(context, box.left, box.top, ETO_OPAQUE, &box, {});
    else
        FillRect(context, box, brush);
}

// Small round shapes, row by row: from and to.
void fillRows(DeviceContext context, Point corner, std::initializer_list<std::pair<int, int>> rows,
              Brush brush) {
    int y = corner.y;
    // Each pair is one row, counted from corner.x with the end left out: {4, 9} fills the five
    // pixels 4 to 8.
    for (const auto &[from, to] : rows) {
        FillRect(context, {corner.x + from, y, corner.x + to, y + 1}, brush);
        ++y;
    }
}

void Button::setCheck(int check) {
    // An unchanged value ends here too, so setting a chosen radio button again doesn't touch the
    // tab stops of its group.
    if (check == check_ || isPush()) return;
    check_ = check;
    // Of a group of radio buttons Tab leads to the chosen one.
    if (isRadio() && check) {
        // The others lose WS_TABSTOP before this one gets it, which leaves a single tab stop among
        // the radio buttons of the group.
        forRestOfGroup([](Window other) {
            SetWindowLong(other, GWL_STYLE, GetWindowLong(other, GWL_STYLE) & ~int64_t(WS_TABSTOP));
        });
        SetWindowLong(window(), GWL_STYLE, style() | WS_TABSTOP);
    }
    redraw();
}

void Button::setPressed(bool pressed) {
    // WM_MOUSEMOVE calls this for each movement while the button is held; only crossing the edge
    // gets past this line and repaints.
    if (pressed == pressed_) return;
    pressed_ = pressed;
    stateChanged(ODA_SELECT);
    // Paints now instead of waiting for the queue, so that the new look is visible before click
    // runs whatever the parent does in answer.
    UpdateWindow(window());
}

// Somebody may have taken the mouse away.
bool Button::letGo() {
    // tracking_ is cleared even if the capture has gone to another window. Such a hold counts as
    // lost: the result is false and no click follows.
    const bool wasHeld = std::exchange(tracking_, false) && GetCapture() == window();
    if (wasHeld) ReleaseCapture();
    setPressed(false);
    return wasHeld;
}

template<class Visit>
void Button::forRestOfGroup(Visit visit) const {
    // Members are recognised by their answer to WM_GETDLGCODE, not by their style, so dialogCode
    // must keep reporting DLGC_RADIOBUTTON for both radio kinds.
    for (const Window other : dialogGroup(window()))
        if (other != window() && SendMessage(other, WM_GETDLGCODE) & DLGC_RADIOBUTTON) visit(other);
}

void Button::click() {
    // Only the automatic kinds change their own mark. The plain ones just notify, and the parent
    // sets the mark with BM_SETCHECK if it wants one.
    switch (kind()) {
    case BS_AUTOCHECKBOX: setCheck(!check_); break;
    // Runs through 0, 1, 2 and back to 0: from 2, (2 + 1) % 3 gives 0.
    case BS_AUTO3STATE: setCheck((check_ + 1) % 3); break;
    case BS_AUTORADIOBUTTON:
        // The marks of the others go first, so that two of the group are never chosen at once
        // while messages are being sent.
        forRestOfGroup([](Window other) { SendMessage(other, BM_SETCHECK, 0); });
        setCheck(1);
        break;
    default: break;
    }
    // Comes last, so a parent that asks for the check state while handling BN_CLICKED gets the new
    // one.
    notify(BN_CLICKED);
}

int Button::dialogCode() const {
    switch (kind()) {
    case BS_PUSHBUTTON: return DLGC_BUTTON | DLGC_UNDEFPUSHBUTTON;
    case BS_DEFPUSHBUTTON: return DLGC_BUTTON | DLGC_DEFPUSHBUTTON;
    case BS_RADIOBUTTON:
    case BS_AUTORADIOBUTTON: return DLGC_BUTTON | DLGC_RADIOBUTTON;
    case BS_GROUPBOX: return DLGC_STATIC;
    default: return DLGC_BUTTON;
    }
}

LResult Button::handle(unsigned message, WParam wParam, LParam lParam) {
    const auto isInside = [&] { return PtInRect(GetClientRect(window()), lParam.point()); };
    switch (message) {
    case WM_GETDLGCODE: return dialogCode();
    case WM_NCHITTEST:
        // A group box lets the mouse through to the windows it surrounds, which would otherwise
        // get no clicks where the box lies above them.
        return kind() == BS_GROUPBOX ? HTTRANSPARENT : DefWindowProc(window(), message, wParam, lParam);
    case WM_SETTEXT: {
        const LResult answer = DefWindowProc(window(), message, wParam, lParam);
        redraw();
        return answer;
    }
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        // Losing the focus in the middle of a press drops it without a click. tracking_ is tested
        // first, so WM_CANCELMODE is sent only when there is a hold to end.
        if (message == WM_KILLFOCUS && tracking_) SendMessage(window(), WM_CANCELMODE);
        stateChanged(ODA_FOCUS);
        return 0;

    case WM_LBUTTONDBLCLK:
        // For the remaining kinds the second press of a double click is an ordinary press, so fast
        // clicking on a check box toggles it each time.
        if (isRadio() || kind() == BS_OWNERDRAW) {
            notify(BN_DOUBLECLICKED);
            return 0;
        }
        [[fallthrough]];
    case WM_LBUTTONDOWN:
        if (!takeFocus()) return 0;
        // With the capture, the release arrives here even when the mouse has left the window;
        // without it the button could stay pressed.
        SetCapture(window());
        tracking_ = true;
        setPressed(true);
        return 0;
    case WM_MOUSEMOVE:
        // MK_LBUTTON keeps mouse movement from changing the look while it is the space bar that
        // holds the button.
        if (tracking_ && wParam & MK_LBUTTON) setPressed(isInside());
        return 0;
    case WM_LBUTTONUP:
        // letGo has to be called first in the condition: it must end the hold even when the mouse
        // is outside and no click results.
        if (letGo() && isInside()) click();
        return 0;
    case WM_CANCELMODE:
        // The capture isn't released here but left to the base class, which gets the message after
        // the break.
        tracking_ = false;
        setPressed(false);
        break;
    case WM_KEYDOWN:
        if (wParam != VK_SPACE) break;
        // A key held down repeats WM_KEYDOWN; only the first one starts a press, the rest are
        // swallowed.
        if (!(lParam & KEY_WASDOWN)) {
            SetCapture(window());
            tracking_ = true;
            setPressed(true);
        }
        return 0;
    case WM_KEYUP:
        // A space bar that went down in another window is not ours to answer, hence the test of
        // tracking_.
        if (wParam != VK_SPACE || !tracking_) break;
        if (letGo()) click();
        return 0;

    case BM_GETCHECK: return check_;
    case BM_SETCHECK: setCheck(static_cast<int>(wParam)); return 0;
    // A checked button that is pressed and has the focus answers 1 + 4 + 8 = 13.
    case BM_GETSTATE: return check_ | (pressed_ ? 4 : 0) | (hasFocus() ? 8 : 0);
    case BM_SETSTATE: setPressed(wParam); return 0;
    case BM_SETSTYLE:
        // Only the kind is replaced. The other style bits stay, whatever else wParam holds.
        SetWindowLong(window(), GWL_STYLE,
                      (style() & ~kindBits) | (static_cast<uint32_t>(wParam) & kindBits));
        if (lParam.lo()) redraw();
        return 0;
    default: break;
    }
    return Control::handle(message, wParam, lParam);
}

// ---- Painting ----

// Owner-drawn buttons are drawn at once, so that the owner learns what has changed.
void Button::stateChanged(unsigned action) {
    if (kind() != BS_OWNERDRAW) return redraw();
    const DeviceContext context = GetDC(window());
    {
        // The inner block ends the life of selected before the context is released, so nothing
        // works on a context already given back.
        const Selected selected(context, font() ? font() : GetStockObject(SYSTEM_FONT));
        askColours(context, CTLCOLOR_BTN);
        drawByOwner(context, action);
    }
    ReleaseDC(window(), context);
}

void Button::drawByOwner(DeviceContext context, unsigned action) {
    unsigned state = 0;
    if (pressed_) state |= ODS_SELECTED;
    if (!isEnabled()) state |= ODS_DISABLED;
    if (hasFocus()) state |= ODS_FOCUS;
    DrawItem item{ODT_BUTTON, static_cast<unsigned>(id()), 0, action, state, window(),
                  context,    GetClientRect(window()),     {}};
    // SendMessage returns only when the parent has finished, so a pointer to the local item is
    // good for the whole call.
    SendMessage(parent(), WM_DRAWITEM, id(), &item);
}

void Button::paint(DeviceContext context, const Rect &) {
    const Rect box = GetClientRect(window());
    switch (kind()) {
    case BS_PUSHBUTTON:
    case BS_DEFPUSHBUTTON:
    case BS_USERBUTTON: paintPush(context, box); break;
    case BS_GROUPBOX: paintGroup(context, box); break;
    case BS_OWNERDRAW:
        // The background is laid first; the parent then draws over it and need not fill the parts
        // it leaves alone.
        FillRect(context, box, askColours(context, CTLCOLOR_BTN));
        drawByOwner(context, ODA_DRAWENTIRE);
        break;
    default: paintMarked(context, box);
    }
}

void Button::paintPush(DeviceContext context, Rect box) {
    // The parent's colours are asked for only to get the brush of the corners; text colour and
    // background mode are set again below.
    const Brush corners = askColours(context, CTLCOLOR_BTN);
    const std::string text = GetWindowText(window());
    // The outline has no corners; of a default button it is twice as thick.
    const int thickness = kind() == BS_DEFPUSHBUTTON ? 2 : 1;
    Rect edge = box;
    // Relies on drawOutline narrowing edge, so that the second ring lies inside the first and face
    // starts within both.
    for (int ring = 0; ring < thickness; ++ring) drawOutline(context, edge);
    for (const int x : {box.left, box.right - 1})
        for (const int y : {box.top, box.bottom - 1}) FillRect(context, {x, y, x + 1, y + 1}, corners);

    Rect face = edge;
    FillRect(context, face, systemBrush(COLOR_BTNFACE));
    if (pressed_) {
        FillRect(context, {face.left, face.top, face.right, face.top + 1}, systemBrush(COLOR_BTNSHADOW));
        FillRect(context, {face.left, face.top, face.left + 1, face.bottom}, systemBrush(COLOR_BTNSHADOW));
        // Moves label and focus rectangle one pixel right and down, as if pushed in. face is a
        // copy and stays where it is.
        OffsetRect(edge, 1, 1);
    } else {
        drawBevel(context, face, 2);
    }
    SetTextColor(context, GetSysColor(COLOR_BTNTEXT));
    SetBkMode(context, TRANSPARENT);
    const Size size = labelSize(context, text);
    Rect label = edge;
    InflateRect(label, -4, 0);
    // Of a text that is too long, the beginning is shown.
    const int across = size.width > label.width() ? DT_LEFT : DT_CENTER;
    drawLabel(context, text, label, DT_SINGLELINE | DT_VCENTER | across, isEnabled());
    if (hasFocus()) {
        // Leaves two pixels beside the text and one above and below. With edge from 0 to 80 and a
        // text 40 wide, the text covers 20 to 60 and the rectangle 18 to 62.
        Rect focus{(edge.left + edge.right - size.width) / 2 - 2,
                   (edge.top + edge.bottom - size.height) / 2 - 1, 0, 0};
        focus.right = focus.left + size.width + 4;
        focus.bottom = focus.top + size.height + 2;
        InflateRect(edge, -3, -3);
        // A long text would carry the rectangle over the bevel, so it is cut to the inner face,
        // and left out if nothing remains.
        if (IntersectRect(focus, focus, edge)) DrawFocusRect(context, focus);
    }
}

void Button::paintMark(DeviceContext context, Rect box) const {
    const Brush ink = systemBrush(isEnabled() ? COLOR_WINDOWTEXT : COLOR_GRAYTEXT);
    const Brush paper = systemBrush(COLOR_WINDOW);
    if (isRadio()) {
        const Point corner = box.topLeft();
        // The ring is what stays visible of a full disc in ink after a smaller one in paper is
        // laid on it. In row 6 the ink covers 0 to 13 and the paper 1 to 12, or 2 to 11 when
        // pressed.
        fillRows(context, corner,
                 {{4, 9},
                  {2, 11},
                  {1, 12},
                  {1, 12},
                  {0, 13},
                  {0, 13},
                  {0, 13},
                  {0, 13},
                  {0, 13},
                  {1, 12},
                  {1, 12},
                  {2, 11},
                  {4, 9}},
                 ink);
        if (pressed_) // the ring is thicker
            fillRows(context, corner + Point{0, 2},
                     {{4, 9}, {3, 10}, {2, 11}, {2, 11}, {2, 11}, {2, 11}, {2, 11}, {3, 10}, {4, 9}}, paper);
        else
            fillRows(context, corner + Point{0, 1},
                     {{4, 9},
                      {2, 11},
                      {2, 11},
                      {1, 12},
                      {1, 12},
                      {1, 12},
                      {1, 12},
                      {1, 12},
                      {2, 11},
                      {2, 11},
                      {4, 9}},
                     paper);
        if (check_) fillRows(context, corner + Point{0, 4}, {{5, 8}, {4, 9}, {4, 9}, {4, 9}, {5, 8}}, ink);
        return;
    }
    FillRect(context, box, ink);
    const int ring = pressed_ ? 2 : 1;
    // Of the 13 pixels, 11 remain inside the frame, or 9 when pressed; the cross below takes its
    // length from that.
    InflateRect(box, -ring, -ring);
    FillRect(context, box, paper);
    if (check_ == 2) {
        InflateRect(box, -1, -1);
        FillRect(context, box, systemBrush(COLOR_BTNSHADOW));
    } else if (check_) {
        // Draws both diagonals pixel by pixel. With a width of 11 they meet at i = 5, in the
        // middle.
        for (int i = 0; i < box.width(); ++i) {
            FillRect(context, {box.left + i, box.top + i, box.left + i + 1, box.top + i + 1}, ink);
            FillRect(context, {box.right - 1 - i, box.top + i, box.right - i, box.top + i + 1}, ink);
        }
    }
}

void Button::paintMarked(DeviceContext context, const Rect &box) {
    const Brush brush = askColours(context, CTLCOLOR_BTN);
    const std::string text = GetWindowText(window());
    fillBehindText(context, box, brush);

    const bool atRight = style() & BS_LEFTTEXT;
    // Centres the mark in height: in a box 20 high it starts at (20 - 13) / 2 = 3 and ends at 16.
    Rect mark{atRight ? box.right - markSize : box.left, (box.top + box.bottom - markSize) / 2, 0, 0};
    mark.right = mark.left + markSize;
    mark.bottom = mark.top + markSize;
    paintMark(context, mark);
    // Without a text there is neither label nor focus rectangle.
    if (text.empty()) return;

    Rect label = box;
    (atRight ? label.right : label.left) += atRight ? -markSize - markGap : markSize + markGap;
    const Size size = labelSize(context, text);
    drawLabel(context, text, label, DT_SINGLELINE | DT_VCENTER, isEnabled());
    if (!hasFocus()) return;
    const int top = (box.top + box.bottom - size.height) / 2;
    Rect focus{label.left - 1, top - 1, label.left + size.width + 1, top + size.height + 1};
    if (IntersectRect(focus, focus, box)) DrawFocusRect(context, focus);
}

void Button::paintGroup(DeviceContext context, const Rect &box) {
    const Brush brush = askColours(context, CTLCOLOR_BTN);
    const std::string text = GetWindowText(window());
    const Size size = labelSize(context, text.empty() ? "X" : text);
    Rect frame = box;
    frame.top += size.height / 2;
    drawOutline(context, frame);
    if (text.empty()) return;
    const Rect label{box.left + 7, box.top, std::min(box.left + 11 + size.width, box.right),
                     box.top + size.height};
    // Must follow drawOutline, because it wipes out the piece of the frame behind the title. For a
    // title 40 wide the gap runs from 7 to 51 and the text from 9 to 49.
    fillBehindText(context, label, brush);
    drawLabel(context, text, {label.left + 2, label.top, label.right, label.bottom}, DT_SINGLELINE,
              isEnabled());
}

} // namespace

void registerButton() {
    // CS_DBLCLKS is what makes WM_LBUTTONDBLCLK arrive at all. The redraw styles repaint the whole
    // button when its size changes, since its contents are placed by the size.
    RegisterClass({.name = "BUTTON",
                   .procedure = controlProcedure<Button>,
                   .style = CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW,
                   .cursor = LoadCursor({}, IDC_ARROW)});
}

} // namespace platform
