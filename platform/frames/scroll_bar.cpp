/*
 * Lays out, paints and tracks scroll bars. ScrollShape turns a box and a copy of the bar's values
 * into parts, pixels and positions, and both painting and hit testing use it. trackScrollBar runs
 * its own message loop from press to release and reports each step through sendScroll. Meanwhile
 * it keeps its state in the shared Tracking, from which paintScrollBar learns what to show as
 * pressed or dragged. The program's own position is not changed here: it is up to the receiver of
 * the messages.
 */
#include "platform/frames/scroll_bar.h"

#include "platform/controls.h"
#include "platform/default_work.h"
#include "platform/frames/mouse_loop.h"
#include "platform/input.h"
#include "platform/machine.h"

namespace platform {

namespace {

constexpr unsigned firstRepeat = 500, nextRepeats = 50; // milliseconds

// The one bar that is being tracked: whoever paints it meanwhile shows it so.
struct Tracking {
    // 0 while nothing is tracked.
    Window window;
    int bar = 0;
    // Becomes none while the mouse is off the pressed part, and returns when the mouse does.
    ScrollPart pressed = ScrollPart::none;
    std::optional<int> dragged; // the position under the mouse
};

bool isVertical(const WindowRecord &window, int bar) {
    return bar == SB_VERT || (bar == SB_CTL && (window.style & SBS_VERT));
}

ScrollShape shapeOf(const WindowRecord &window, int bar, const Rect &box) {
    return {box, isVertical(window, bar), window.bars[bar], !(window.style & WS_DISABLED)};
}

} // namespace

ScrollShape::ScrollShape(const Rect &box, bool vertical, const ScrollBar &values, bool enabled)
    : box_(box), vertical_(vertical), enabled_(enabled), values_(values) {
    // Lengths count from outline to outline, hence one less than the box. A vertical bar 101 high
    // with arrows and thumb of 16 has a length of 100 and leaves the thumb 52 pixels of travel.
    const int length = (vertical ? box.height() : box.width()) - 1;
    arrow_ = std::min(GetSystemMetrics(vertical ? SM_CYVSCROLL : SM_CXHSCROLL), length / 2);
    thumb_ = GetSystemMetrics(vertical ? SM_CYVTHUMB : SM_CXHTHUMB);
    // A `thumb_` of 0 means the bar has no thumb: it does not work, or the shaft is too short for
    // the thumb to move. works() needs the members initialised above.
    if (!works() || length - 2 * arrow_ < thumb_ + 2) thumb_ = 0;
}

int ScrollShape::travel() const {
    return (vertical_ ? box_.height() : box_.width()) - 1 - 2 * arrow_ - thumb_;
}

// Rounds to the nearest pixel: position 25 of 0 to 100 with 52 pixels of travel gives 2700 / 200 =
// 13, plus the arrow. Needs a range above 0, which a bar with a thumb has.
int ScrollShape::thumbStart() const {
    const int64_t range = int64_t(values_.greatest) - values_.least;
    const int64_t passed = int64_t(values_.position) - values_.least;
    return arrow_ + static_cast<int>((2 * passed * travel() + range) / (2 * range));
}

// The inverse, also rounded: from pixel 13, a drag by 10 gives 23 and so 4652 / 104 = 44. The
// clamp keeps the result between least and greatest.
int ScrollShape::positionAfter(int pixels) const {
    const int64_t range = int64_t(values_.greatest) - values_.least;
    const int64_t start = std::clamp(thumbStart() - arrow_ + pixels, 0, travel());
    return values_.least + static_cast<int>((2 * start * range + travel()) / (2 * std::max(travel(), 1)));
}

// Both offsets are inclusive, so the half-open rectangle ends at `to` + 1, and neighbouring parts
// share one line.
Rect ScrollShape::span(int from, int to) const {
    if (vertical_) return {box_.left, box_.top + from, box_.right, box_.top + to + 1};
    return {box_.left + from, box_.top, box_.left + to + 1, box_.bottom};
}

Rect ScrollShape::part(ScrollPart part) const {
    const int end = (vertical_ ? box_.height() : box_.width()) - 1;
    const int thumb = thumb_ ? thumbStart() : arrow_;
    switch (part) {
    case ScrollPart::lineBack: return span(0, arrow_);
    case ScrollPart::lineForward: return span(end - arrow_, end);
    case ScrollPart::thumb: return thumb_ ? span(thumb, thumb + thumb_) : Rect();
    case ScrollPart::pageBack: return thumb_ ? span(arrow_, thumb) : Rect();
    // Without a thumb this is the whole shaft between the arrows, since `thumb` is then `arrow_`
    // and `thumb_` is 0.
    case ScrollPart::pageForward: return span(thumb + thumb_, end - arrow_);
    case ScrollPart::none: break;
    }
    return {};
}

ScrollPart ScrollShape::at(Point point) const {
    if (!works()) return ScrollPart::none;
    // The order decides who gets a shared line: arrows before the thumb, the thumb before the
    // shaft.
    for (const ScrollPart candidate : {ScrollPart::lineBack, ScrollPart::lineForward, ScrollPart::thumb,
                                       ScrollPart::pageBack, ScrollPart::pageForward})
        if (PtInRect(part(candidate), point)) return candidate;
    return ScrollPart::none;
}

void ScrollShape::draw(DeviceContext context, ScrollPart pressed) const {
    Rect shaft = box_;
    drawOutline(context, shaft);
    FillRect(context, shaft, systemBrush(COLOR_SCROLLBAR));
    if (pressed == ScrollPart::pageBack || pressed == ScrollPart::pageForward) {
        Rect page = part(pressed);
        InflateRect(page, -1, -1);
        FillRect(context, page, systemBrush(COLOR_BTNSHADOW));
    }
    const auto drawButton = [&](ScrollPart which, std::optional<Direction> direction) {
        Rect button = part(which);
        if (IsRectEmpty(button)) return;
        // The thumb keeps its raised look while it is dragged.
        const bool down = which == pressed && which != ScrollPart::thumb;
        drawOutline(context, button);
        FillRect(context, button, systemBrush(COLOR_BTNFACE));
        if (!direction) {
            drawBevel(context, button, 1);
            return;
        }
        // The bevel shrinks its box, so it works on a copy; the arrow is centred in the whole
        // button and moves by one pixel when pressed.
        Rect face = button;
        drawBevel(context, face, 1, down);
        if (down) OffsetRect(button, 1, 1);
        drawArrow(context, button, *direction, works() ? COLOR_BTNTEXT : COLOR_GRAYTEXT);
    };
    drawButton(ScrollPart::lineBack, vertical_ ? Direction::up : Direction::left);
    drawButton(ScrollPart::lineForward, vertical_ ? Direction::down : Direction::right);
    drawButton(ScrollPart::thumb, std::nullopt);
}

void paintScrollBar(DeviceContext context, Window window, int bar, const Rect &box) {
    const WindowRecord *record = findWindow(window);
    if (!record) return;
    ScrollShape shape = shapeOf(*record, bar, box);
    const Tracking &tracking = shared<Tracking>();
    const bool tracked = tracking.window == window && tracking.bar == bar;
    // Changes only this copy of the values; the window's record keeps its position.
    if (tracked && tracking.dragged) shape.showAt(*tracking.dragged);
    shape.draw(context, tracked ? tracking.pressed : ScrollPart::none);
}

void sendScroll(Window window, int bar, int code, int position) {
    const WindowRecord *record = findWindow(window);
    if (!record) return;
    const unsigned message = isVertical(*record, bar) ? WM_VSCROLL : WM_HSCROLL;
    // A control reports to its parent and adds its own handle, so that the parent can tell its
    // bars apart; a window's own bar sends 0 there.
    if (bar == SB_CTL)
        SendMessage(GetParent(window), message, code, pack(position, window.number()));
    else
        SendMessage(window, message, code, pack(position, 0));
}

void trackScrollBar(Window window, int bar, const Rect &box, Point corner, Point press) {
    const WindowRecord *record = findWindow(window);
    if (!record) return;
    // A snapshot from the moment of the press: drags are measured against it even if the program
    // moves the thumb meanwhile.
    const ScrollShape shape = shapeOf(*record, bar, box);
    const ScrollPart part = shape.at(press - corner);
    if (part == ScrollPart::none) return;

    Tracking &tracking = shared<Tracking>();
    tracking = {window, bar, part, std::nullopt};
    // Read before any message is sent, because handlers may destroy the window and its record.
    const int start = record->bars[bar].position;
    // Indexed by ScrollPart, so the two orders must stay the same.
    constexpr int codes[] = {0, SB_LINEUP, SB_PAGEUP, SB_THUMBTRACK, SB_PAGEDOWN, SB_LINEDOWN};
    const int code = codes[static_cast<int>(part)];

    const auto isOver = [&](Point screen) {
        const WindowRecord *now = findWindow(window); // paging moves the thumb under the mouse
        return now && shapeOf(*now, bar, box).at(screen - corner) == part;
    };
    const auto drag = [&](Point screen) {
        // Far away from the bar the thumb goes back to where it was.
        const int reach = 4 * GetSystemMetrics(SM_CXVSCROLL);
        Rect near = box;
        InflateRect(near, reach, reach);
        // Measured from the press and not from the last move, so rounding errors do not add up.
        const Point way = screen - press;
        const int position =
            PtInRect(near, screen - corner) ? shape.positionAfter(shape.vertical() ? way.y : way.x) : start;
        // Moves that do not change the position send nothing; before the first change the
        // comparison is with `start`.
        if (position == tracking.dragged.value_or(start)) return;
        tracking.dragged = position;
        redrawScrollBar(window, bar);
        sendScroll(window, bar, SB_THUMBTRACK, position);
    };

    redrawScrollBar(window, bar);
    unsigned timer = 0;
    {
        // The capture is released at the end of this block, before the closing messages are sent.
        MouseLoop loop(window);
        if (part != ScrollPart::thumb) {
            // The first step comes at once, the second after the long delay, and later ones at the
            // short interval.
            sendScroll(window, bar, code);
            timer = SetTimer({}, 0, firstRepeat);
        }
        for (Message message; loop.next(message);) {
            if (message.number == WM_LBUTTONUP) {
                if (part == ScrollPart::thumb) drag(message.point); // the last move may not have come
                break;
            } else if (message.number == WM_MOUSEMOVE) {
                if (part == ScrollPart::thumb) {
                    drag(message.point);
                } else if (const ScrollPart now = isOver(message.point) ? part : ScrollPart::none;
                           now != tracking.pressed) {
                    tracking.pressed = now;
                    redrawScrollBar(window, bar);
                }
            } else if (message.number == WM_TIMER && !message.window && message.wParam == timer) {
                KillTimer({}, timer);
                timer = SetTimer({}, 0, nextRepeats);
                // `pressed` dates from the last mouse move, so the present place is tested too:
                // paging stops once the thumb has arrived under the mouse.
                if (tracking.pressed == part && isOver(GetCursorPos())) sendScroll(window, bar, code);
            } else {
                MouseLoop::pass(message);
            }
        }
    }
    if (timer) KillTimer({}, timer);
    // Taken before the state is cleared, so that repaints caused by the messages below show the
    // record's position again. These messages are also sent when the capture was lost, with the
    // last dragged position.
    const int position = tracking.dragged.value_or(start);
    tracking = {};
    if (part == ScrollPart::thumb) sendScroll(window, bar, SB_THUMBPOSITION, position);
    sendScroll(window, bar, SB_ENDSCROLL);
    redrawScrollBar(window, bar);
}

} // namespace platform
