/*
 * Paints one button, with its face or mark, caption, pressed look and picture, into the context of
 * a paint record. drawButton saves the state of that context and runs a ButtonPainter, which
 * converts the rectangles of the layout to pixels once and then draws in layers, later ones
 * covering earlier ones. The style decides which routine draws the face and whether being pressed
 * is shown there or by inverting afterwards. Pens, brushes and the drawing mode live in the shared
 * DCState, so a step that depends on one has to select it after the steps that change it.
 */
#include "engine/books/book_file.h"
#include "engine/classes/object_flags.h"
#include "engine/display/print_mode.h"
#include "engine/engine_start.h"
#include "engine/objects/buttons.h"
#include "engine/objects/object_geometry.h"
#include "engine/resources/images.h"
#include "platform/colours.h"
#include "platform/drawing.h"
#include "platform/fonts.h"
#include "platform/metrics.h"
#include "utilities/units.h"

#include <algorithm>
#include <array>

namespace engine {
namespace {

using platform::Point, platform::Rect;

constexpr ColorRef black = 0, white = 0xFFFFFF, gray = 0x808080, lightGray = 0xC0C0C0;

// A small rectangle can come out empty or turned round: 5 pixels shrunk by 3 on both sides leave
// -1. box, circle and rounded skip such results.
Rect shrunk(Rect rect, int by) {
    platform::InflateRect(rect, -by, -by);
    return rect;
}

// Draws one button. All rectangles are pixels.
class ButtonPainter {
public:
    ButtonPainter(data::Button &button, PaintRecord &paint)
        : layout_(button), state_(paint.dcState), object_(PartToPixels(layout_.object)),
          inner_(PartToPixels(layout_.inner)), mark_(PartToPixels(layout_.mark)), own_(colorsOf(button)) {}

    // The order matters. A caption beside the picture is drawn before the inversion and is
    // inverted with the face; one on the picture comes last, or the picture would cover it. The
    // picture follows the inversion and so keeps its own colours.
    void draw() {
        drawFace();
        if (!captionIsOnGraphic()) drawCaption();
        if (layout_.isInverted) drawInverted();
        drawGraphic();
        if (captionIsOnGraphic()) drawCaption();
    }

private:
    bool captionIsOnGraphic() const {
        return layout_.graphic && layout_.position() == captionPosition::center;
    }
    bool isTransparent() const { return layout_.button.displayFlags & displayFlag::transparent; }
    // On a monochrome display the flag has no effect, and color() then gives the fixed colours.
    bool windowsColors() const {
        return layout_.button.displayFlags & displayFlag::windowsColors && !isMonochrome();
    }
    // A colour of the system for buttons that want those, else the fixed one.
    ColorRef color(int system, ColorRef fixed) const {
        return windowsColors() ? platform::GetSysColor(system) : fixed;
    }
    ColorRef faceColor() const { return color(platform::COLOR_BTNFACE, own_.fill); }
    ColorRef shadow() const { return color(platform::COLOR_BTNSHADOW, gray); }
    ColorRef highlight() const { return color(platform::COLOR_BTNHIGHLIGHT, white); }
    ColorRef light() const { return color(platform::COLOR_3DLIGHT, lightGray); }
    ColorRef dark() const {
        return color(layout_.isModern ? platform::COLOR_3DDKSHADOW : platform::COLOR_WINDOWFRAME, black);
    }

    platform::DeviceContext hdc() const { return state_.hdc(); }
    void usePen(ColorRef pen) { state_.SelectTablePen(lineStyle::hairline, pen); }
    void useBrush(ColorRef brush) { state_.SelectSolidBrush(brush); }
    // Small buttons have no room for some parts; those would come out the wrong way round, beside them.
    void box(const Rect &rect) {
        if (!IsRectEmpty(rect)) platform::Rectangle(hdc(), rect.left, rect.top, rect.right, rect.bottom);
    }
    void circle(const Rect &rect) {
        if (!IsRectEmpty(rect)) platform::Ellipse(hdc(), rect.left, rect.top, rect.right, rect.bottom);
    }
    void rounded(const Rect &rect, int corner) {
        if (!IsRectEmpty(rect))
            platform::RoundRect(hdc(), rect.left, rect.top, rect.right, rect.bottom, corner, corner);
    }
    void fill(const Rect &rect, ColorRef brush, uint32_t operation = platform::PATCOPY) {
        FillBox(state_, rect, brush, operation);
    }
    void edges(const Rect &rect, ColorRef leftAndTop, ColorRef rightAndBottom) {
        DrawEdges(state_, rect, leftAndTop, rightAndBottom);
    }

    void drawFace();
    void drawPushButton();
    void drawFlatPushButton(const Rect &face);
    void drawMark();
    void drawSunkenEdge();
    void drawChecked();
    void drawTick();
    void drawCaption();
    void drawInverted();
    void drawGraphic();

    // Has to stay in front of the rectangles: members are initialised in the order of their
    // declaration, and those are computed from the layout.
    const ButtonLayout layout_;
    DCState &state_;
    const Rect object_, inner_, mark_;
    const ObjectColors own_;
};

// ---- The face ----

void ButtonPainter::drawFace() {
    const uint8_t style = layout_.style();
    if (style == buttonStyle::pushButton) return drawPushButton();
    if (isCheckStyle(style)) return drawMark();
    if (style == buttonStyle::label) return;
    // Without the colours of the system, the brush that the context already has fills the face.
    if (windowsColors()) useBrush(faceColor());
    switch (style) {
    // The pen has the colour of the face, so that no frame shows.
    case buttonStyle::none: usePen(faceColor()); return box(object_);
    case buttonStyle::rounded: return rounded(object_, std::min(object_.width() / 3, object_.height() / 3));
    case buttonStyle::shadowed: DrawShadowedFrame(state_, object_, windowsColors()); return;
    default: return box(object_);
    }
}

void ButtonPainter::drawPushButton() {
    if (std::min(inner_.width(), inner_.height()) <= 2 || std::min(object_.width(), object_.height()) <= 4)
        return;
    // Combines brush and page bit by bit with AND. A white face leaves the page as it is, and
    // white paper takes the colour of the face; 0xC0C0C0 over 0x808080 stays 0x808080.
    constexpr uint32_t patternAnd = 0x00A000C9; // lets white parts through
    const uint32_t operation = isTransparent() ? patternAnd : platform::PATCOPY;
    const Rect face = shrunk(object_, 1);
    fill(layout_.isModern ? object_ : face, faceColor(), operation);
    if (!layout_.isModern) return drawFlatPushButton(face);
    // Pressed, the dark edges move to the left and top, so that the face seems to sink.
    if (layout_.isInverted) {
        edges(object_, shadow(), highlight());
        edges(face, dark(), light());
    } else {
        edges(object_, light(), dark());
        edges(face, highlight(), shadow());
    }
}

// The frame leaves out the pixels in the corners.
void ButtonPainter::drawFlatPushButton(const Rect &face) {
    const Rect &all = object_;
    fill({all.left + 1, all.top, all.right - 1, all.top + 1}, dark());
    fill({all.left + 1, all.bottom - 1, all.right - 1, all.bottom}, dark());
    fill({all.left, all.top + 1, all.left + 1, all.bottom - 1}, dark());
    fill({all.right - 1, all.top + 1, all.right, all.bottom - 1}, dark());
    // Raised, the face has two rings of light and shadow. Pressed, it has only a shadow two pixels
    // wide at the left and top; the other two sides keep the colour of the face.
    const bool pressed = layout_.isInverted;
    for (int line = 0; line < 2; ++line) {
        const Rect inside = shrunk(face, line);
        if (!pressed) {
            edges(inside, highlight(), shadow());
            continue;
        }
        fill({inside.left, inside.top, inside.left + 1, inside.bottom}, shadow());
        fill({inside.left, inside.top, inside.right, inside.top + 1}, shadow());
    }
}

// ---- Boxes and circles to be checked ----

void ButtonPainter::drawMark() {
    // A picture takes the place of the mark, and a mark as wide or as high as the whole object
    // isn't drawn.
    if (layout_.graphic || mark_.width() >= object_.width() || mark_.height() >= object_.height()) return;
    const bool isCircle = isRadioStyle(layout_.style());
    const bool is3D = !isMonochrome() && (layout_.style() == buttonStyle::checkBox3D ||
                                          layout_.style() == buttonStyle::radioButton3D);
    ColorRef frame = color(platform::COLOR_WINDOWTEXT, own_.stroke);
    ColorRef face = color(platform::COLOR_WINDOW, own_.fill);
    if (!layout_.is(buttonFlag::enabled)) {
        // Light gray on a light gray ground would vanish, so there the darker gray is taken.
        frame = color(platform::COLOR_BTNSHADOW, own_.fill == lightGray ? gray : lightGray);
        face = faceColor();
    }
    // The swap gives a negative of the mark. As the check is drawn in the frame colour later, it
    // changes too and stays visible on the new face.
    if (layout_.isInverted) {
        if (windowsColors())
            face = platform::GetSysColor(platform::COLOR_BTNFACE);
        else
            std::swap(frame, face);
    }
    state_.SetROP2Cached(platform::R2_COPYPEN);
    usePen(frame);
    useBrush(face);
    if (!isTransparent()) {
        isCircle ? circle(mark_) : box(mark_);
    } else if (!is3D) {
        // A transparent flat mark is only an outline. A transparent 3D one gets nothing here,
        // since its edges follow below.
        state_.SelectBrush(platform::GetStockObject(platform::NULL_BRUSH));
        isCircle ? circle(mark_) : box(mark_);
    }
    if (is3D) drawSunkenEdge();
    if (!layout_.is(buttonFlag::checked)) return;
    // Selected again, because the sunken edge uses other pens and the brush may be the empty one,
    // which would leave the dot of a radio button hollow.
    usePen(frame);
    useBrush(frame);
    drawChecked();
}

void ButtonPainter::drawSunkenEdge() {
    const ColorRef inside = color(platform::COLOR_3DDKSHADOW, black);
    if (layout_.style() == buttonStyle::checkBox3D) {
        edges(mark_, shadow(), highlight());
        return edges(shrunk(mark_, 1), inside, light());
    }
    // Arc runs counterclockwise from the first point to the second. From the upper right corner to
    // the lower left it covers the upper left half of the circle; with the points exchanged it
    // covers the other half.
    const auto halves = [&](const Rect &rect, ColorRef upperLeft, ColorRef lowerRight) {
        const Point upperRight{rect.right, rect.top}, lowerLeft{rect.left, rect.bottom};
        usePen(upperLeft);
        platform::Arc(hdc(), rect.left, rect.top, rect.right, rect.bottom, upperRight, lowerLeft);
        usePen(lowerRight);
        platform::Arc(hdc(), rect.left, rect.top, rect.right, rect.bottom, lowerLeft, upperRight);
    };
    halves(mark_, shadow(), highlight());
    halves(shrunk(mark_, 1), inside, light());
}

void ButtonPainter::drawChecked() {
    // LineTo leaves out its last pixel. That is why the ends below lie one beyond the mark: a line
    // to {right, bottom} stops at {right - 1, bottom - 1}.
    const auto line = [&](Point from, Point to) {
        platform::MoveTo(hdc(), from.x, from.y);
        platform::LineTo(hdc(), to.x, to.y);
    };
    switch (layout_.style()) {
    case buttonStyle::checkBox:
        line({mark_.left, mark_.top}, {mark_.right, mark_.bottom});
        return line({mark_.right - 1, mark_.top}, {mark_.left - 1, mark_.bottom});
    case buttonStyle::radioButton: return circle(shrunk(mark_, 2));
    case buttonStyle::radioButton3D: return circle(shrunk(mark_, mark_.width() > 7 ? 4 : 3));
    }
    if (layout_.isModern) return drawTick();
    // An X of lines three pixels thick: each a pixel further to one side, and as much shorter.
    const Rect cross = shrunk(mark_, 3);
    // In a cross from 0 to 7 the first diagonal gives (0, 0) to (7, 7), (1, 0) to (7, 6) and (0,
    // 1) to (6, 7).
    for (const auto &[x, y] : {Point{0, 0}, Point{1, 0}, Point{0, 1}}) {
        line({cross.left + x, cross.top + y}, {cross.right - y, cross.bottom - x});
        line({cross.right - 1 - x, cross.top + y}, {cross.left - 1 + y, cross.bottom - x});
    }
}

void ButtonPainter::drawTick() {
    if (std::min(mark_.width(), mark_.height()) <= 6) return;
    const Rect room = shrunk(mark_, 3);
    const int width = room.width();
    int longArm = (2 * width + 1) / 3, shortArm = (width + 1) / 3;
    // Keeps the long arm clearly longer without changing the sum: a room 5 wide gives 3 and 2,
    // which become 4 and 1.
    if (shortArm >= longArm - 1) ++longArm, --shortArm;
    const int thickness = std::min(shortArm, 10);
    Rect tick = room;
    platform::InflateRect(tick, -(room.width() - longArm - shortArm) / 2,
                          -(room.height() - longArm - thickness) / 2);
    // From the upper right end down to the corner, then up to the left, both at 45 degrees. A mark
    // of 13 pixels leaves a room of 7 with arms of 5 and 2; counted from the room's corner the
    // path is (6, 0), (2, 4), (-1, 1).
    std::array<Point, 3> path{{{tick.right - 1, tick.top},
                               {tick.right - longArm, tick.top + longArm - 1},
                               {tick.right - longArm - shortArm - 1, tick.top + longArm - shortArm - 2}}};
    // The end of a line is not drawn, so it may lie beyond the edge.
    if (path[1].x <= tick.left || path[2].x < tick.left - 1 || path[2].y < tick.top - 1) return;
    // The same path, moved down a pixel each time, makes the tick thick: thickness + 1 strokes
    // unless the corner would pass the bottom.
    for (int i = 0; i <= thickness && path[1].y <= tick.bottom; ++i) {
        platform::Polyline(hdc(), path);
        for (Point &point : path) ++point.y;
    }
}

// ---- The caption ----

void ButtonPainter::drawCaption() {
    if (!layout_.shown) return;
    const uint8_t style = layout_.style();
    const bool onPage = isCheckStyle(style) || style == buttonStyle::label;
    const bool isEngraved = layout_.isModern && !layout_.is(buttonFlag::enabled);
    const Rect text = PartToPixels(layout_.text);
    Rect shine = text; // below engraved letters
    // Adds one pixel right and down for engraved letters and 0 for others, as the bool counts as a
    // number.
    platform::OffsetRect(shine, isEngraved, isEngraved);
    platform::IntersectRect(shine, shine, onPage ? object_ : inner_);
    // What doesn't stand on the face of its button brings a ground of that colour along.
    if ((onPage || captionIsOnGraphic()) && !isTransparent())
        fill({text.left, text.top, shine.right, shine.bottom},
             onPage ? color(platform::COLOR_WINDOW, own_.fill) : faceColor());

    state_.SelectFontObject(FontToDraw(layout_.font));
    state_.SetBkModeCached(platform::TRANSPARENT);
    // Of letters that are too high the middle shows.
    const bool isTooHigh = layout_.text.height() < layout_.font.ascent + layout_.font.descent;
    const unsigned format =
        platform::DT_SINGLELINE | (isTooHigh ? platform::DT_VCENTER : 0) |
        (style == buttonStyle::label ? platform::DT_CENTER : platform::DT_LEFT) |
        (printMode().printing ? platform::DT_NOCLIP : 0); // letters have finer widths there
    const auto write = [&](ColorRef ink, Rect where) {
        state_.SetTextColorCached(ink);
        platform::DrawText(hdc(), layout_.caption.substr(0, static_cast<size_t>(layout_.shown)), where,
                           format);
    };
    // The shine comes first, so that the shadow letters lie on top of it and only its lower right
    // rim shows.
    if (isEngraved) {
        write(highlight(), shine);
        write(shadow(), text);
    } else if (layout_.is(buttonFlag::enabled)) {
        write(color(onPage ? platform::COLOR_WINDOWTEXT : platform::COLOR_BTNTEXT, own_.stroke), text);
    } else if (isMonochrome()) {
        // There is no gray on such a display, so black letters are thinned out instead.
        write(black, text);
        LeaveOutPixels(state_, text);
    } else {
        write(color(platform::COLOR_GRAYTEXT, own_.fill == lightGray ? gray : lightGray), text);
    }
}

// ---- Pressed ----

// Styles whose face cannot show it are inverted.
void ButtonPainter::drawInverted() {
    const data::ButtonGraphics *const graphics = nearRecord(&layout_.button, layout_.button.graphics);
    usePen(color(platform::COLOR_WINDOWTEXT, black));
    const auto invert = [&] {
        // This mode with a black pen or brush turns each bit of the page round, so white becomes
        // black and black white.
        state_.SetROP2Cached(platform::R2_NOTXORPEN);
        useBrush(black);
    };
    switch (layout_.style()) {
    case buttonStyle::none:
        // A button with a picture of its own for this state isn't inverted as well.
        if (graphics && graphics->invert.resource) return;
        invert();
        // Without a pen, Rectangle ends one pixel earlier at the right and bottom; the + 1 makes
        // up for that.
        state_.SelectPen(platform::GetStockObject(platform::NULL_PEN));
        return box({object_.left, object_.top, object_.right + 1, object_.bottom + 1});
    case buttonStyle::rectangle:
    case buttonStyle::shadowed: invert(); return box(inner_);
    case buttonStyle::rounded:
        invert();
        return rounded({object_.left + 1, object_.top + 1, object_.right - 2, object_.bottom - 2},
                       std::min(object_.width() / 3, object_.height() / 3));
    case buttonStyle::checkBox:
    case buttonStyle::radioButton:
        if (layout_.graphic || layout_.position() == captionPosition::center) return;
        // A second outline one pixel further in makes the frame of the mark look thicker; the
        // empty brush keeps what is inside.
        state_.SelectBrush(platform::GetStockObject(platform::NULL_BRUSH));
        return layout_.style() == buttonStyle::checkBox ? box(shrunk(mark_, 1)) : circle(shrunk(mark_, 1));
    }
}

void ButtonPainter::drawGraphic() {
    const BookFile *const book = layout_.graphic ? bookOfObject(&layout_.button) : nullptr;
    // Resource numbers are stored one too high, so that 0 can mean none. The picture fills the
    // rectangle that a mark would have; without a book nothing is drawn.
    if (book)
        drawImage(hdc(), *book, layout_.graphic->type, static_cast<uint16_t>(layout_.graphic->resource - 1),
                  mark_, layout_.stretches);
}

} // namespace

void drawButton(data::Button &button, PaintRecord *paint) {
    // Named, so that it lives until the painting is done. If the state could not be saved, nothing
    // is drawn. The paint record must not be null.
    const SavedDCState saved(paint->dcState);
    if (saved) ButtonPainter(button, *paint).draw();
}

} // namespace engine
