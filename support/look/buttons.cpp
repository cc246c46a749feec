// Push buttons, check boxes, radio buttons and group boxes of dialogs with the look.

#include "platform/contexts.h"
#include "platform/controls.h"
#include "platform/drawing.h"
#include "platform/fonts.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/windows.h"
#include "support/look/bevels.h"
#include "support/look/controls.h"

namespace support {

using namespace platform;

namespace {

// Pixels: the side of the square for a check box or radio button, and the space between it and the
// text.
constexpr int markSize = 13, markGap = 4;

// Paints one button once: the constructor reads all of its state, and the paint methods only draw
// from that. Its font stays selected until the destructor runs, so the context must outlive the
// painter.
class ButtonPainter {
public:
    ButtonPainter(Window button, DeviceContext context);
    ~ButtonPainter() { SelectObject(context_, oldFont_); }
    // The destructor of a copy would put the old font back while the other object still draws.
    ButtonPainter(const ButtonPainter &) = delete;
    ButtonPainter &operator=(const ButtonPainter &) = delete;

    void paint();

private:
    void paintPush();
    void paintGroup();
    void paintMarked(bool isRound);
    void paintCheck(Rect mark) const;
    void paintText(Rect room, int alignment) const;
    // Light comes first, then the shadow; for the sunken styles ZORVCTLDRAW3DEFFECT exchanges them
    // itself.
    void bevelEdges(uint16_t flags, const Rect &place) const {
        ZORVCTLDRAW3DEFFECT(context_, flags, place, colours_.highlight, colours_.shadow);
    }

    DeviceContext context_;
    Rect box_;
    uint32_t style_;
    // 0 is unchecked and 2 the third state; any other value draws the tick, and for a radio button
    // all but 0 draw the dot.
    int check_;
    bool isPressed_, hasFocus_, isEnabled_;
    std::string text_;
    ButtonColours colours_;
    ColorRef surface_; // that the button lies on
    DrawingObject oldFont_;
    Size textSize_;
};

// The state comes from the button itself through messages; bit 4 of BM_GETSTATE says that it is
// pressed.
ButtonPainter::ButtonPainter(Window button, DeviceContext context)
    : context_(context), box_(GetClientRect(button)),
      style_(static_cast<uint32_t>(GetWindowLong(button, GWL_STYLE))),
      check_(static_cast<int>(SendMessage(button, BM_GETCHECK))),
      isPressed_(SendMessage(button, BM_GETSTATE) & 4), hasFocus_(GetFocus() == button),
      isEnabled_(IsWindowEnabled(button)), text_(GetWindowText(button)) {
    const ControlColours around = coloursAround(button);
    colours_ = buttonColours(around.scheme, around.dialog);
    surface_ = around.surface;
    const Font font(SendMessage(button, WM_GETFONT));
    // WM_GETFONT answers 0 for a button that uses the system font. The font has to be selected
    // before the text is measured below.
    oldFont_ = SelectObject(context, font ? DrawingObject(font) : GetStockObject(SYSTEM_FONT));
    // Otherwise the text would paint a box of the background colour over the face.
    SetBkMode(context, TRANSPARENT);
    Rect text;
    // DT_CALCRECT draws nothing and only stretches the rectangle to the size of the text.
    DrawText(context, text_, text, DT_SINGLELINE | DT_CALCRECT);
    textSize_ = text.size();
}

void ButtonPainter::paint() {
    // The low four bits hold the kind of button; the bits above them are separate flags such as
    // BS_LEFTTEXT.
    switch (style_ & 0xF) {
    case BS_GROUPBOX: paintGroup(); break;
    case BS_RADIOBUTTON:
    case BS_AUTORADIOBUTTON: paintMarked(true); break;
    case BS_CHECKBOX:
    case BS_AUTOCHECKBOX:
    case BS_3STATE:
    case BS_AUTO3STATE: paintMarked(false); break;
    default: paintPush();
    }
}

// Of a text that is too long, the beginning is shown.
void ButtonPainter::paintText(Rect room, int alignment) const {
    if (text_.empty()) return;
    const bool isCentred = alignment == DT_CENTER && textSize_.width <= room.width();
    // The kinds up to BS_DEFPUSHBUTTON have a face of their own, and the others show the dialog
    // behind their text. The gray is chosen against whichever it is.
    const ColorRef below = (style_ & 0xF) <= BS_DEFPUSHBUTTON ? colours_.face : surface_;
    SetTextColor(context_, isEnabled_ ? colours_.text : visibleGray(colours_.grayText, below));
    DrawText(context_, text_, room, DT_SINGLELINE | DT_VCENTER | (isCentred ? DT_CENTER : DT_LEFT));
    if (!hasFocus_) return;
    // Works out again where DrawText has put the text: in a room from 10 to 90, a text 40 wide
    // starts at 30, and the focus frame runs from 28 to 72.
    const int left = isCentred ? (room.left + room.right - textSize_.width) / 2 : room.left,
              top = (room.top + room.bottom - textSize_.height) / 2;
    Rect frame{left - 2, top - 1, left + textSize_.width + 2, top + textSize_.height + 1};
    // A long text would take the frame past the button, so it is cut to the client area.
    if (IntersectRect(frame, frame, box_)) DrawFocusRect(context_, frame);
}

void ButtonPainter::paintPush() {
    const bool isDefault = (style_ & 0xF) == BS_DEFPUSHBUTTON;
    const int frame = isDefault && hasFocus_ ? 2 : 1;
    // The whole box gets the frame colour, and the smaller face on top leaves a border of 1 or 2
    // pixels.
    fill(context_, box_, GetSysColor(COLOR_WINDOWFRAME));
    Rect face = box_;
    InflateRect(face, -frame, -frame);
    fill(context_, face, colours_.face);
    if (isPressed_)
        bevelEdges(bevel::left | bevel::top | bevel::sunkenHeavy, face);
    else
        bevelEdges(bevel::all | bevel::raisedThick, face);
    // Keeps the text clear of the edges at both sides; when pressed, it moves down and to the
    // right with the face.
    InflateRect(face, -3, 0);
    if (isPressed_) OffsetRect(face, 2, 2);
    paintText(face, DT_CENTER);
}

void ButtonPainter::paintCheck(Rect mark) const {
    const ColorRef ink = isEnabled_ ? colours_.text : visibleGray(colours_.grayText, surface_);
    // Each number is how far down a column of 3 pixels starts. Seven columns and offsets up to 4
    // make a tick of 7 by 7, with 3 pixels free on each side of the 13.
    constexpr int rows[] = {2, 3, 4, 3, 2, 1, 0}; // of a tick, from the left
    int x = mark.left + 3;
    for (const int row : rows) {
        const int y = mark.top + 3 + row;
        fill(context_, {x, y, x + 1, y + 3}, ink);
        ++x;
    }
}

void ButtonPainter::paintMarked(bool isRound) {
    // Wipes out the old mark, text and focus frame before anything is drawn.
    fill(context_, box_, surface_);
    const bool isAtRight = style_ & BS_LEFTTEXT;
    // Centred from top to bottom: in a box 20 high, the mark starts at (20 - 13) / 2 = 3.
    Rect mark{isAtRight ? box_.right - markSize : box_.left, (box_.top + box_.bottom - markSize) / 2, 0, 0};
    mark.right = mark.left + markSize;
    mark.bottom = mark.top + markSize;
    bevelEdges((isRound ? bevel::round : 0) | bevel::all | (isPressed_ ? bevel::sunken : bevel::raised),
               mark);
    if (check_ && isRound) {
        // Four pixels off each side of 13 leave a rectangle of 5 for the dot.
        Rect dot = mark;
        InflateRect(dot, -4, -4);
        if (isPressed_) OffsetRect(dot, 1, 1);
        const ColorRef ink = isEnabled_ ? colours_.text : visibleGray(colours_.grayText, surface_);
        const Brush brush = CreateSolidBrush(ink);
        const Pen pen = CreatePen(PS_SOLID, 1, ink);
        const Brush oldBrush = SelectObject(context_, brush);
        const Pen oldPen = SelectObject(context_, pen);
        Ellipse(context_, dot.left, dot.top, dot.right, dot.bottom);
        // Brush and pen must be out of the context before they are deleted.
        SelectObject(context_, oldBrush);
        SelectObject(context_, oldPen);
        DeleteObject(brush);
        DeleteObject(pen);
    } else if (check_ == 2) {
        Rect inside = mark;
        InflateRect(inside, -3, -3);
        // A stock brush belongs to the system, so unlike the brush of the dot it is not deleted.
        FillRect(context_, inside, Brush(GetStockObject(GRAY_BRUSH)));
    } else if (check_) {
        paintCheck(mark);
    }
    Rect room = box_;
    if (isAtRight)
        room.right = mark.left - markGap;
    else
        room.left = mark.right + markGap;
    paintText(room, DT_LEFT);
}

void ButtonPainter::paintGroup() {
    Rect frame = box_;
    // The groove's upper edge runs through the middle of the label: with a text 16 high it lies 8
    // pixels down. The inside is not filled, so what is there stays.
    frame.top += textSize_.height / 2;
    bevelEdges(bevel::all | bevel::etched, frame);
    if (text_.empty()) return;
    // Four pixels wider than the text; the 2 taken off each side below leave exactly its width. If
    // the box cuts the label short, paintText aligns it to the left.
    const Rect label{box_.left + 7, box_.top, std::min(box_.left + 11 + textSize_.width, box_.right),
                     box_.top + textSize_.height};
    // Interrupts the groove behind the label, so it has to come after the groove and before the
    // text.
    fill(context_, label, surface_);
    paintText({label.left + 2, label.top, label.right - 2, label.bottom}, DT_CENTER);
}

} // namespace

LResult ZORVCTLTXTBTNWNDPROC(Window button, unsigned message, WParam wParam, LParam lParam) {
    // Only painting is replaced; all other messages are passed on.
    if (message != WM_PAINT) return pass(button, message, wParam, lParam);
    PaintData data;
    const DeviceContext context = BeginPaint(button, data);
    // The painter is a temporary that ends with this statement, so the old font is back in the
    // context before EndPaint releases it.
    ButtonPainter(button, context).paint();
    EndPaint(button, data);
    return 0;
}

} // namespace support
