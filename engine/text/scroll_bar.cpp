#include "engine/text/scroll_bar.h"

#include "engine/core/book_file.h"
#include "engine/core/clients.h"
#include "engine/core/engine_start.h"
#include "engine/display/damage.h"
#include "engine/display/object_geometry.h"
#include "engine/text/lines.h"
#include "engine/text/scrolling.h"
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

// Where everything lies; page units.
struct Bar {
    explicit Bar(const Text &text) {
        const DisplayMetrics &display = displayMetrics();
        const data::StoredRectangle &bounds = text.field().bounds;
        pixel = display.pixelHeight;
        arrow = display.scrollArrowHeight;
        thumb = display.scrollThumbHeight;
        fits = text.field().borderStyle == fieldBorder::scrolling &&
               bounds.right - bounds.left >= display.scrollBarWidth && bounds.bottom - bounds.top >= arrow;
        box = {std::max<int>(bounds.right - display.scrollBarWidth + display.pixelWidth, bounds.left),
               bounds.top, bounds.right, bounds.bottom};
        travel = 2 * pixel + box.height() - 2 * arrow - thumb;
        const bool isList = text.is(textFlag::noWrap) && text.is(textFlag::list);
        range = isList ? LastPageFirstLine(text) : LineCount(text) - 1;
        if (range > 0 && travel > 0 && !text.is(textFlag::singleLine))
            offset = std::min(travel * FirstVisibleLine(text) / range, travel);
    }
    bool hasThumb() const { return travel > 0; }
    Rect thumbBox() const {
        const int top = box.top + offset - pixel + arrow;
        return {box.left, top, box.right, top + thumb};
    }

    bool fits = false;
    Rect box;
    int pixel = 0, arrow = 0, thumb = 0;
    int travel = 0, offset = 0; // how far the thumb can go, and has gone
    int range = 0;              // the last line that can be at the top
};

void damage(const Text &text) {
    DamageInObject(text.field(), Bar(text).box, text.field().layoutFlags & layoutFlag::drawTextDirect);
}

void scroll(Text &text, ScrollPart part) {
    switch (part) {
    case ScrollPart::lineUp: ScrollLineUp(text); break;
    case ScrollPart::lineDown: ScrollLineDown(text); break;
    case ScrollPart::pageUp: ScrollPageUp(text); break;
    case ScrollPart::pageDown: ScrollPageDown(text); break;
    default: break;
    }
}

// Authors can place a text by single lines: an arrow waits before it goes on, and then runs faster and
// faster.
bool goesOn(const Text &text, Tracking &now) {
    constexpr int first = 125, second = 25, faster = 3;
    const Instance *const instance = context().instance;
    if (!instance || !instance->isAuthor || text.selectsLines()) return true;
    if (now.countdown > 0 && --now.countdown > 0) return false;
    now.delay = now.delay == first ? second : std::max(now.delay - faster, 0);
    now.countdown = now.delay;
    return true;
}

} // namespace

ScrollPart ScrollBarHitTest(const Text &text, PagePoint point) {
    const Bar bar(text);
    if (!bar.fits || !platform::PtInRect(bar.box, point)) return ScrollPart::none;
    const int height = bar.box.height(), y = point.y - bar.box.top;
    if (height <= 2 * bar.arrow) return y < height / 2 ? ScrollPart::lineUp : ScrollPart::lineDown;
    if (y < bar.arrow) return ScrollPart::lineUp;
    if (y > height - bar.arrow) return ScrollPart::lineDown;
    if (height <= 2 * bar.arrow + bar.thumb)
        return y < height / 2 ? ScrollPart::pageUp : ScrollPart::pageDown;
    if (y < bar.arrow + bar.offset) return ScrollPart::pageUp;
    return y < bar.arrow + bar.offset + bar.thumb ? ScrollPart::thumb : ScrollPart::pageDown;
}

bool ScrollBarIsTracking(const Text &text) {
    return tracking().part != ScrollPart::none && tracking().field == nameOf(text.field());
}

bool ScrollBarMouseDown(Text &text, PagePoint point) {
    constexpr int firstDelay = 125;
    const ScrollPart part = ScrollBarHitTest(text, point);
    if (part == ScrollPart::none) return false;
    tracking() = {part, nameOf(text.field()), point, point, Bar(text).thumbBox(), firstDelay, firstDelay};
    scroll(text, part);
    damage(text);
    return true;
}

void ScrollBarMouseMove(Text &text, PagePoint point) {
    Tracking &now = tracking();
    now.last = point;
    if (now.part != ScrollPart::thumb) return;
    const Bar bar(text);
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
    if (ScrollBarHitTest(text, now.last) != now.part) return;
    const bool isArrow = now.part == ScrollPart::lineUp || now.part == ScrollPart::lineDown;
    if (!isArrow || goesOn(text, now)) scroll(text, now.part);
}

void ScrollBarMouseUp(Text &text, PagePoint point) {
    const Tracking before = std::exchange(tracking(), {});
    const Bar bar(text);
    if (before.part == ScrollPart::thumb && point.y != before.down.y && bar.hasThumb()) {
        const int offset = std::clamp(bar.offset + point.y - before.down.y, 0, bar.travel);
        ScrollToLine(text, bar.range * offset / bar.travel);
    }
    damage(text);
}

// ---- Drawing ----

namespace {

struct BarColors {
    ColorRef frame, highlight, shadow, face, glyph, dark, light;
};

class BarPainter {
public:
    BarPainter(const Text &text, PaintRecord &paint)
        : text_(text), bar_(text), state_(paint.dcState), printing_(paint.printing) {
        constexpr int threeDimensional = 2;
        CallRecord own;
        isModern_ = DispatchGet(own, &text.book(), property::controlLook) == threeDimensional;
        using platform::GetSysColor;
        const auto pick = [&](int system, ColorRef flat) { return isModern_ ? GetSysColor(system) : flat; };
        colors_ = {GetSysColor(platform::COLOR_WINDOWFRAME),  pick(platform::COLOR_BTNHIGHLIGHT, 0xFFFFFF),
                   pick(platform::COLOR_BTNSHADOW, 0x808080), pick(platform::COLOR_BTNFACE, 0xC0C0C0),
                   pick(platform::COLOR_BTNTEXT, 0),          GetSysColor(platform::COLOR_3DDKSHADOW),
                   GetSysColor(platform::COLOR_3DLIGHT)};
    }

    void draw() {
        if (!bar_.fits) return;
        const Rect box = BoundsToPixels(bar_.box);
        const int arrow = PYTTOCYT(bar_.box.top + bar_.arrow) - box.top;
        const int half = std::min(arrow, box.height() / 2);
        FillBox(state_, box, platform::GetSysColor(platform::COLOR_SCROLLBAR));
        drawArrow({box.left, box.top, box.right, box.top + half}, ScrollPart::lineUp);
        drawArrow({box.left, box.bottom - half, box.right, box.bottom}, ScrollPart::lineDown);
        const Rect track{box.left, box.top + half, box.right, box.bottom - half};
        if (bar_.hasThumb() && !printing_) drawThumb(track);
        // The field's own border runs around it.
        state_.SelectTablePen(lineStyle::hairline, colors_.frame);
        state_.SelectBrush(platform::GetStockObject(platform::NULL_BRUSH));
        platform::Rectangle(state_.hdc(), box.left, box.top, box.right, box.bottom);
    }

private:
    bool isPressed(ScrollPart part) const { return ScrollBarIsTracking(text_) && tracking().part == part; }

    void drawButton(const Rect &box, bool pressed) {
        Rect inside = box;
        platform::InflateRect(inside, -1, -1);
        FillBox(state_, box, colors_.face);
        if (isModern_) {
            DrawEdges(state_, box, pressed ? colors_.shadow : colors_.light,
                      pressed ? colors_.shadow : colors_.dark);
            if (!pressed) DrawEdges(state_, inside, colors_.highlight, colors_.shadow);
            return;
        }
        DrawEdges(state_, box, colors_.frame, colors_.frame);
        DrawEdges(state_, inside, pressed ? colors_.shadow : colors_.highlight,
                  pressed ? colors_.face : colors_.shadow);
    }

    void drawArrow(const Rect &box, ScrollPart part) {
        const bool pressed = isPressed(part);
        drawButton(box, pressed);
        Rect glyph = box;
        platform::InflateRect(glyph, -2, -2);
        if (glyph.width() < 4 || glyph.height() < 4) return;
        if (text_.is(textFlag::disabled)) {
            drawGlyph(glyph, 1, part, colors_.highlight);
            drawGlyph(glyph, 0, part, colors_.shadow);
        } else {
            drawGlyph(glyph, pressed, part, colors_.glyph);
        }
    }

    void drawGlyph(const Rect &cell, int shift, ScrollPart part, ColorRef color) {
        state_.SelectTablePen(lineStyle::hairline, color);
        state_.SelectPatternBrush(fillPattern::solidFill, color, color);
        const int across = (cell.width() + isModern_) / 4, down = (cell.height() + isModern_) / 4;
        const int x = cell.left + cell.width() / 2 + shift;
        const bool isUp = part == ScrollPart::lineUp;
        if (isModern_) {
            const int top = cell.top + (cell.height() - down) / 2 + shift;
            const int base = isUp ? top + down : top, tip = isUp ? top : top + down;
            platform::Polygon(state_.hdc(),
                              std::array<PagePoint, 3>{{{x + across, base}, {x - across, base}, {x, tip}}});
            return;
        }
        // A head on a stem.
        const int top = cell.top + (cell.height() - 2 * down) / 2 + shift, middle = top + down;
        const int tip = isUp ? top : middle + down, end = isUp ? middle + down : top;
        platform::Polygon(state_.hdc(), std::array<PagePoint, 7>{{{x + across, middle},
                                                                  {x + 1, middle},
                                                                  {x + 1, end},
                                                                  {x - 1, end},
                                                                  {x - 1, middle},
                                                                  {x - across, middle},
                                                                  {x, tip}}});
    }

    void drawThumb(const Rect &track) {
        const Rect thumb = BoundsToPixels(bar_.thumbBox());
        const auto invert = [&](int top, int bottom) {
            if (top < bottom)
                platform::InvertRect(state_.hdc(), {track.left + 1, top, track.right - 1, bottom});
        };
        if (isPressed(ScrollPart::pageUp)) invert(track.top, thumb.top);
        if (isPressed(ScrollPart::pageDown)) invert(thumb.bottom, track.bottom);
        drawButton({thumb.left, std::max(thumb.top, track.top - !isModern_), thumb.right,
                    std::min(thumb.bottom, track.bottom + !isModern_)},
                   false);
        if (isPressed(ScrollPart::thumb))
            platform::DrawFocusRect(state_.hdc(), BoundsToPixels(tracking().outline));
    }

    const Text &text_;
    const Bar bar_;
    DCState &state_;
    const bool printing_;
    bool isModern_ = false;
    BarColors colors_{};
};

} // namespace

void ScrollBarDraw(const Text &text, PaintRecord &paint) {
    const SavedDCState saved(paint.dcState);
    if (!saved) return;
    paint.dcState.SetROP2Cached(platform::R2_COPYPEN);
    BarPainter(text, paint).draw();
}

} // namespace engine
