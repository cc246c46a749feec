/*
 * Draws the scroll bar or drop button at the right side of a field, and turns the mouse on it into
 * scrolling. Bar works out the places of the parts anew from the text whenever they are needed, so
 * that hit tests, dragging and drawing agree. What lasts between the calls is one shared Tracking:
 * pressing fills it, moves and the calls while the mouse stays down read and update it, and
 * release empties it. Painting reads it too, to show the pressed part. Places are in page units
 * until the painter turns them into pixels.
 */
#include "engine/text/scroll_bar.h"

#include "engine/clients/clients.h"
#include "engine/display/damage.h"
#include "engine/display/painting.h"
#include "engine/display/print_mode.h"
#include "engine/engine_start.h"
#include "engine/objects/object_geometry.h"
#include "engine/text/lines.h"
#include "engine/text/scrolling.h"
#include "platform/bitmaps.h"
#include "platform/drawing.h"
#include "platform/machine.h"
#include "platform/metrics.h"
#include "utilities/units.h"

#include <algorithm>
#include <array>

namespace engine {
namespace {

using platform::Rect;
using utilities::PYTTOCYT;

// The press that is going on; there is none while part is none. The field is kept by name and
// compared by it, not held as a pointer.
struct Tracking {
    ScrollPart part = ScrollPart::none;
    FieldName field;
    PagePoint down, last;
    Rect outline; // of the thumb that is dragged
    // Ticks until an arrow goes on.
    int delay = 0, countdown = 0;
};
Tracking &tracking() {
    return platform::shared<Tracking>();
}

// Page units.
struct Place {
    explicit Place(const data::Field &field) : isButton(field.textFlags & textFlag::comboBox) {
        box = onPage(field.bounds);
        const int width = isButton ? dropButtonWidth() : displayMetrics().scrollBarWidth;
        fits = isButton ? box.width() >= width : hasScrollBar(field);
        // The box is a pixel narrower than the width asked for, and never reaches beyond the left
        // side of the field.
        box.left = std::max(box.right - width + pixelsAcross(1), box.left);
    }
    bool holds(PagePoint point) const { return fits && platform::PtInRect(box, point); }

    bool isButton, fits;
    Rect box;
};

// Where its parts lie.
struct Bar : Place {
    explicit Bar(const Text &text) : Place(text.field()) {
        const DisplayMetrics &display = displayMetrics();
        pixel = display.pixelHeight;
        arrow = display.scrollArrowHeight;
        thumb = display.scrollThumbHeight;
        // The thumb overlaps each arrow by a pixel, hence the two extra ones. With a height of
        // 100, arrows and thumb of 16 and a pixel of 1, it can travel 54: its top goes from 15 to
        // 69, and its bottom ends at 85, one past the start of the lower arrow at 84.
        travel = 2 * pixel + box.height() - 2 * arrow - thumb;
        const bool isList = text.is(textFlag::noWrap) && text.is(textFlag::list);
        // A list stops when its last page is full; other texts can go on until their last line is
        // at the top. With 0 the thumb stays at its upper end.
        range = isList ? LastPageFirstLine(text) : IsAllVisible(text) ? 0 : LineCount(text) - 1;
        if (range > 0 && travel > 0 && !text.is(textFlag::singleLine))
            offset = std::min(travel * FirstVisibleLine(text) / range, travel);
    }
    // Also promises that travel is above 0, which the division on release needs.
    bool hasThumb() const { return box.height() > 2 * arrow + thumb; }
    Rect thumbBox() const {
        const int top = box.top + offset - pixel + arrow;
        return {box.left, top, box.right, top + thumb};
    }

    int pixel = 0, arrow = 0, thumb = 0;
    int travel = 0, offset = 0; // how far the thumb can go, and has gone
    int range = 0;              // the last line that can be at the top
};

void damage(const Text &text) {
    DamageInObject(text.field(), Bar(text).box, text.field().layoutFlags & layoutFlag::drawTextDirect);
}

// The thumb and the drop button do nothing here: a dragged thumb moves the text only when it is
// let go.
void scroll(Text &text, ScrollPart part) {
    switch (part) {
    case ScrollPart::lineUp: ScrollLineUp(text); break;
    case ScrollPart::lineDown: ScrollLineDown(text); break;
    case ScrollPart::pageUp: ScrollPageUp(text); break;
    case ScrollPart::pageDown: ScrollPageDown(text); break;
    default: break;
    }
}

constexpr int firstDelay = 125;

// Authors can place a text by single lines: an arrow waits before it goes on, and then runs faster and
// faster.
bool goesOn(const Text &text, Tracking &now) {
    constexpr int secondDelay = 25, faster = 3;
    const Instance *const instance = context().instance;
    if (!instance || !instance->isAuthor || text.selectsLines()) return true;
    // Counts calls, not time: from 125, the first 124 calls are refused and the next one scrolls.
    // After that the waits are 25, 22, 19 and so on down to 0, when every call scrolls. The delay
    // still being firstDelay marks the first repetition.
    if (now.countdown > 0 && --now.countdown > 0) return false;
    now.delay = now.delay == firstDelay ? secondDelay : std::max(now.delay - faster, 0);
    now.countdown = now.delay;
    return true;
}

} // namespace

// Needs only the field, not its text, since the place of the bar doesn't depend on the lines.
bool ScrollBarIsAt(const data::Field &field, PagePoint point) {
    return Place(field).holds(point);
}

ScrollPart ScrollBarHitTest(const Text &text, PagePoint point) {
    const Bar bar(text);
    if (!bar.holds(point)) return ScrollPart::none;
    if (bar.isButton) return ScrollPart::dropButton;
    const int height = bar.box.height(), y = point.y - bar.box.top;
    // Too low for both arrows in full: the two halves take their place, as in the drawing.
    if (height <= 2 * bar.arrow) return y < height / 2 ? ScrollPart::lineUp : ScrollPart::lineDown;
    if (y < bar.arrow) return ScrollPart::lineUp;
    if (y > height - bar.arrow) return ScrollPart::lineDown;
    // Room for the arrows but not for the thumb: the halves page up and down.
    if (height <= 2 * bar.arrow + bar.thumb)
        return y < height / 2 ? ScrollPart::pageUp : ScrollPart::pageDown;
    // With arrows and thumb of 16, an offset of 27 and a height of 100, y from 16 to 42 pages up,
    // 43 to 58 is the thumb, and 59 to 84 pages down.
    if (y < bar.arrow + bar.offset) return ScrollPart::pageUp;
    return y < bar.arrow + bar.offset + bar.thumb ? ScrollPart::thumb : ScrollPart::pageDown;
}

bool ScrollBarIsTracking(const Text &text) {
    return tracking().part != ScrollPart::none && tracking().field == nameOf(text.field());
}

// False means that the point is not on the bar, and nothing has changed. The drop button is
// tracked and drawn as pressed, but what it opens is left to the caller.
bool ScrollBarMouseDown(Text &text, PagePoint point) {
    const ScrollPart part = ScrollBarHitTest(text, point);
    if (part == ScrollPart::none) return false;
    // Set before anything scrolls or is painted: the outline starts where the thumb is now, and
    // the painter finds the pressed part here.
    tracking() = {part, nameOf(text.field()), point, point, Bar(text).thumbBox(), firstDelay, firstDelay};
    allowBeep();
    scroll(text, part);
    damage(text);
    return true;
}

void ScrollBarMouseMove(Text &text, PagePoint point) {
    Tracking &now = tracking();
    // The system also tells of moves that lead nowhere.
    if (point == std::exchange(now.last, point)) return;
    if (now.part != ScrollPart::thumb) {
        // A move over the pressed part scrolls as well. Once the pointer has left the part,
        // nothing happens until it is back.
        if (ScrollBarHitTest(text, point) == now.part) scroll(text, now.part);
        return;
    }
    const Bar bar(text);
    if (!platform::PtInRect(bar.box, point)) return;
    // The outline is centred on the pointer and kept between the arrows. The max keeps the upper
    // limit from falling below the lower one in a short bar, which clamp doesn't allow.
    const int top = std::clamp(
        point.y - bar.thumb / 2, bar.box.top + bar.arrow + bar.pixel,
        std::max(bar.box.bottom - bar.thumb - bar.arrow - bar.pixel, bar.box.top + bar.arrow + bar.pixel));
    if (top == now.outline.top) return;
    now.outline.top = top;
    now.outline.bottom = top + bar.thumb;
    damage(text);
}

void ScrollBarStillDown(Text &text) {
    Tracking &now = tracking();
    // The test is made anew at the last known point because the thumb moves with the text: paging
    // stops by itself when the thumb arrives under the pointer.
    if (ScrollBarHitTest(text, now.last) != now.part) return;
    const bool isArrow = now.part == ScrollPart::lineUp || now.part == ScrollPart::lineDown;
    if (!isArrow || goesOn(text, now)) scroll(text, now.part);
}

void ScrollBarMouseUp(Text &text, PagePoint point) {
    // Emptied first, so that the repainting asked for below finds nothing pressed.
    const Tracking before = std::exchange(tracking(), {});
    const Bar bar(text);
    // A click on the thumb without a move up or down leaves the text where it is.
    if (before.part == ScrollPart::thumb && point.y != before.down.y && bar.hasThumb()) {
        const int offset = std::clamp(bar.offset + point.y - before.down.y, 0, bar.travel);
        ScrollToLine(text, bar.range * offset / bar.travel);
    }
    damage(text);
}

namespace {

// Around the arrow of the system for it.
struct DropButton {
    platform::Size size;

    DropButton() {
        // The picture is loaded only for its size and deleted at once. One of 12 by 10 pixels
        // makes a button of 22 by 20.
        const platform::Bitmap picture = platform::LoadBitmap({}, platform::OBM_COMBO);
        platform::BITMAP arrow{};
        platform::GetObject(picture, sizeof arrow, &arrow);
        platform::DeleteObject(picture);
        constexpr int around = 10;
        size = {arrow.bmWidth + around, arrow.bmHeight + around};
    }
};

} // namespace

int dropButtonWidth() {
    return pixelsAcross(platform::shared<DropButton>().size.width);
}
int dropButtonHeight() {
    return pixelsDown(platform::shared<DropButton>().size.height);
}
int roomForDropButton(const data::Field &field) {
    const int width = dropButtonWidth();
    // The same limit as in Place: a field too narrow for the button doesn't show it, and so gives
    // up no room.
    if (onPage(field.bounds).width() < width) return 0;
    return field.textFlags & textFlag::list ? width : width + comboGap;
}

// ---- Drawing ----

namespace {

// The last two serve only the three-dimensional look, so they have no flat counterpart.
struct BarColors {
    ColorRef highlight, shadow, face, glyph, dark, light;
};

// The bar has the lines of the field's border at its outer sides. In the flat look all buttons have such a
// line of their own.
class BarPainter {
public:
    // The members are set in the order of their declaration: box_ needs bar_, and arrow_ needs
    // both. An arrow gets at most half the height, so that the two never overlap in a low bar.
    BarPainter(const Text &text, PaintRecord &paint)
        : text_(text), bar_(text), state_(paint.dcState), box_(BoundsToPixels(bar_.box)),
          arrow_(std::min(PYTTOCYT(bar_.arrow), box_.height() / 2)), border_(colorsOf(text.field()).frame),
          isModern_(hasModernLook(text.field())) {
        using platform::GetSysColor;
        const auto pick = [&](int system, ColorRef flat) { return isModern_ ? GetSysColor(system) : flat; };
        colors_ = {.highlight = pick(platform::COLOR_BTNHIGHLIGHT, 0xFFFFFF),
                   .shadow = pick(platform::COLOR_BTNSHADOW, 0x808080),
                   .face = pick(platform::COLOR_BTNFACE, 0xC0C0C0),
                   .glyph = pick(platform::COLOR_BTNTEXT, 0),
                   .dark = GetSysColor(platform::COLOR_3DDKSHADOW),
                   .light = GetSysColor(platform::COLOR_3DLIGHT)};
    }

    void draw() {
        if (!bar_.fits) return;
        // Asked before the kind of the bar, because the drawing for paper handles the drop button
        // itself.
        if (printMode().printing) return drawOnPaper();
        if (bar_.isButton) return drawDropButton();
        // In the three-dimensional look there is no line between the words and the buttons.
        FillBox(state_, box_, border_);
        FillBox(state_, {box_.left + !isModern_, box_.top + 1, box_.right - 1, box_.bottom - 1},
                platform::GetSysColor(platform::COLOR_SCROLLBAR));
        // The arrows go over the ground and the thumb over both, since it covers a line of the
        // arrow it touches.
        drawArrow({box_.left, box_.top, box_.right, box_.top + arrow_}, ScrollPart::lineUp);
        drawArrow({box_.left, box_.bottom - arrow_, box_.right, box_.bottom}, ScrollPart::lineDown);
        if (bar_.hasThumb()) drawThumb();
    }

private:
    // Holds until the mouse is let go, even when the pointer has left the part.
    bool isPressed(ScrollPart part) const { return ScrollBarIsTracking(text_) && tracking().part == part; }

    // Nobody can press it there, and edges of a pixel would hardly be seen: black signs on plain ground.
    void drawOnPaper() {
        const auto box = [&](const Rect &place, ColorRef color) {
            state_.SelectTablePen(lineStyle::hairline, border_);
            state_.SelectPatternBrush(fillPattern::solidFill, color, color);
            platform::Rectangle(state_.hdc(), place.left, place.top, place.right, place.bottom);
        };
        if (bar_.isButton) {
            box(box_, platform::GetSysColor(platform::COLOR_BTNFACE));
            return drawGlyph(box_, 0, ScrollPart::dropButton, 0);
        }
        const int top = box_.top + arrow_, bottom = box_.bottom - arrow_;
        if (top < bottom)
            box({box_.left, top, box_.right, bottom}, platform::GetSysColor(platform::COLOR_SCROLLBAR));
        drawGlyph({box_.left, box_.top, box_.right, top}, 0, ScrollPart::lineUp, 0);
        drawGlyph({box_.left, bottom, box_.right, box_.bottom}, 0, ScrollPart::lineDown, 0);
        const int thumb = top + PYTTOCYT(bar_.offset);
        if (bar_.hasThumb()) box({box_.left, thumb, box_.right, thumb + PYTTOCYT(bar_.thumb)}, 0xFFFFFF);
    }

    // A box with a line of the border around it.
    void drawBox(const Rect &box, ColorRef face) {
        FillBox(state_, box, border_);
        FillBox(state_, {box.left + 1, box.top + 1, box.right - 1, box.bottom - 1}, face);
    }

    void drawButton(const Rect &box, bool pressed) {
        Rect inside = box;
        platform::InflateRect(inside, -1, -1);
        if (isModern_) {
            FillBox(state_, box, colors_.face);
            // Pressed, the button has one dark line all around instead of two raised edges.
            DrawEdges(state_, box, pressed ? colors_.shadow : colors_.light,
                      pressed ? colors_.shadow : colors_.dark);
            if (!pressed) DrawEdges(state_, inside, colors_.highlight, colors_.shadow);
            return;
        }
        drawBox(box, colors_.face);
        DrawEdges(state_, inside, pressed ? colors_.shadow : colors_.highlight,
                  pressed ? colors_.face : colors_.shadow);
        // A raised flat button gets a second shadow line inside the right and lower edges. In an
        // empty inside these lines would land outside the button.
        if (pressed || IsRectEmpty(inside)) return;
        FillBox(state_, {inside.right - 2, inside.top + 1, inside.right - 1, inside.bottom}, colors_.shadow);
        FillBox(state_, {inside.left + 1, inside.bottom - 2, inside.right, inside.bottom - 1},
                colors_.shadow);
    }

    void drawArrow(Rect box, ScrollPart part) {
        const bool pressed = isPressed(part);
        if (!displayMetrics().useSystemColors) return drawPlainArrow(box, part, pressed);
        if (isModern_) {
            // Leaves the line of the field's border free: at the right, and above the upper or
            // below the lower button.
            --box.right;
            part == ScrollPart::lineUp ? ++box.top : --box.bottom;
        }
        drawButton(box, pressed);
        if (text_.is(textFlag::disabled)) {
            // The light sign lies a pixel down and to the right under the dark one, so that it
            // looks engraved. The order matters, as the dark one must stay on top.
            drawGlyph(box, 1, part, colors_.highlight);
            drawGlyph(box, 0, part, colors_.shadow);
        } else {
            drawGlyph(box, pressed, part, colors_.glyph);
        }
    }
    // Where there are not enough colours for an edge.
    void drawPlainArrow(const Rect &box, ScrollPart part, bool pressed) {
        constexpr ColorRef white = 0xFFFFFF;
        drawBox(box, white);
        drawGlyph(box, 0, part, colors_.glyph);
        if (pressed)
            platform::InvertRect(state_.hdc(), {box.left + 1, box.top + 1, box.right, box.bottom - 1});
    }

    void drawGlyph(Rect cell, int shift, ScrollPart part, ColorRef color) {
        platform::InflateRect(cell, -2, -2);
        platform::OffsetRect(cell, shift, shift);
        // Too small for a recognisable sign: the button stays empty.
        if (std::min(cell.width(), cell.height()) < 4) return;
        state_.SelectTablePen(lineStyle::hairline, color);
        state_.SelectSolidBrush(color);
        // Every part but lineUp points down, the drop button too.
        const bool isUp = part == ScrollPart::lineUp;
        if (isModern_) {
            // A cell of 13 by 13 pixels after the shrinking gives 3 for across and down. Pointing
            // down, the base runs from column 3 to 9 in row 4, and the tip is at column 6 in row
            // 7.
            const int across = (cell.width() + 1) / 4, down = (cell.height() + 1) / 4;
            const int x = cell.left + (cell.width() + 1) / 2 - 1;
            const int top = cell.top + (cell.height() - down + 1) / 2 - 1;
            const int base = isUp ? top + down : top, tip = isUp ? top : top + down;
            platform::Polygon(state_.hdc(),
                              std::array<PagePoint, 3>{{{x + across, base}, {x - across, base}, {x, tip}}});
            return;
        }
        // A head on a stem. That of a list has a line below.
        const int line = part == ScrollPart::dropButton ? 2 : 0;
        // Head and stem are a quarter of the cell each, and the line of a drop button counts when
        // they are centred. In 13 by 13 pixels its stem starts in row 2, the head in row 5, the
        // tip is in row 8 and the line in row 10.
        const int width = cell.width() - 1, height = cell.height() - 1, across = width / 4, down = height / 4;
        const int x = cell.left + width / 2, top = cell.top + (height - 2 * down - line) / 2,
                  middle = top + down;
        const int tip = isUp ? top : middle + down, end = isUp ? middle + down : top;
        platform::Polygon(state_.hdc(), std::array<PagePoint, 7>{{{x + across, middle},
                                                                  {x + 1, middle},
                                                                  {x + 1, end},
                                                                  {x - 1, end},
                                                                  {x - 1, middle},
                                                                  {x - across, middle},
                                                                  {x, tip}}});
        if (line) FillBox(state_, {x - across, tip + line, x + across + 1, tip + line + 1}, color);
    }

    void drawDropButton() {
        const bool pressed = isPressed(ScrollPart::dropButton);
        const bool isDisabled = text_.is(textFlag::disabled);
        // In the three-dimensional look the button keeps clear of the field's border; the flat one
        // has its own line and fills the whole box.
        drawButton(isModern_ ? Rect{box_.left + 1, box_.top + 2, box_.right - 2, box_.bottom - 2} : box_,
                   pressed);
        if (isDisabled && isModern_) drawGlyph(box_, 1, ScrollPart::dropButton, colors_.highlight);
        drawGlyph(box_, pressed, ScrollPart::dropButton, isDisabled ? colors_.shadow : colors_.glyph);
    }

    void drawThumb() {
        const int height = PYTTOCYT(bar_.thumb), top = box_.top + arrow_ + PYTTOCYT(bar_.offset);
        const auto invert = [&](int from, int to) {
            if (from < to) platform::InvertRect(state_.hdc(), {box_.left + 1, from, box_.right, to});
        };
        // The pressed stretch between arrow and thumb is inverted before the thumb is drawn, which
        // then covers the edge they share.
        if (isPressed(ScrollPart::pageUp)) invert(box_.top + arrow_, top);
        if (isPressed(ScrollPart::pageDown)) invert(top + height - 1, box_.bottom - arrow_);
        // It touches the arrows without a gap, and shares their lines.
        if (isModern_)
            drawButton({box_.left, top, box_.right - 1, top + height - 1}, false);
        else
            drawButton({box_.left, top - 1, box_.right, top + height - 1}, false);
        // Comes last, over a freshly painted bar. The outline inverts what is below it, and that
        // of the move before has gone with the repainting.
        if (isPressed(ScrollPart::thumb))
            platform::DrawFocusRect(state_.hdc(), BoundsToPixels(tracking().outline));
    }

    const Text &text_;
    const Bar bar_;
    DCState &state_;
    const Rect box_;
    const int arrow_;       // its height
    const ColorRef border_; // of the field
    const bool isModern_;
    BarColors colors_{};
};

} // namespace

void ScrollBarDraw(const Text &text, PaintRecord &paint) {
    const SavedDCState saved(paint.dcState);
    if (!saved) return;
    // Pens and brushes follow this mode, so one left over from other drawing would change the
    // colours of signs and boxes.
    paint.dcState.SetROP2Cached(platform::R2_COPYPEN);
    BarPainter(text, paint).draw();
}

} // namespace engine
