/*
 * Shows two arrow halves and turns presses on them into steps of a 16-bit position, each reported
 * to an associated window. The window procedure keeps one object per control and passes it every
 * message; the object's `handle` sends mouse and timer messages to the press functions and the
 * numbered messages to the getters and setters. A press sets the state that `step` and the
 * painting read, and the timers repeat the step until the press ends. Reports are sent, not
 * posted, so the listener's code runs in the middle of a step. The entries at the end wrap the
 * same messages for scripts.
 */
#include "graphics/micro_scroll_bar.h"

#include "graphics/replies.h"
#include "platform/drawing.h"
#include "platform/images.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/messages.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/windows.h"

#include <array>
#include <charconv>
#include <memory>
#include <string>
#include <unordered_map>

namespace graphics {
namespace {

using namespace platform;

// The first runs once per press as the long wait, the second then sets the pace of the repeated
// steps.
constexpr unsigned delayTimer = 500, repeatTimer = 501;
// Not a possible result of `RGB`, whose top byte is zero, so it can stand for "no colour of its
// own".
constexpr ColorRef systemColour = 0xFFFFFFFF;

enum class Half : uint8_t { none, first, second }; // left or top, right or bottom

// The state behind one control. `window_` stays the same for its whole life, and `minimum_` is
// less than `maximum_` at all times, since `readRange` and `setRange` refuse other pairs.
class MicroScrollBar {
public:
    explicit MicroScrollBar(Window window) : window_(window) {}
    LResult handle(unsigned message, WParam wParam, LParam lParam);

private:
    void create();
    bool readRange();
    bool is(uint8_t style) const { return style_ & style; }
    LResult changeStyle(uint8_t style, bool isOn);
    // Rounds down, and adds in 32 bits: 60000 and 65000 make 125000, which 16 bits can't hold, and
    // give 62500.
    uint16_t middle() const { return static_cast<uint16_t>((uint32_t{minimum_} + maximum_) / 2); }
    bool isInRange(uint16_t position) const { return position >= minimum_ && position <= maximum_; }

    void notify(uint16_t news) const;
    void scroll(int code) const;
    LResult setAssociate(Window window);
    LResult setRange(uint16_t minimum, uint16_t maximum);
    LResult setPosition(uint16_t position);
    void moveBeside(Window other) const;

    Rect half(Half which) const;
    void press(Point point);
    void follow(Point point);
    void step();
    void endPress();

    ColorRef colour(int index) const;
    void paint(DeviceContext context) const;
    void drawHalf(DeviceContext context, Half which) const;
    void drawArrow(DeviceContext context, Half which) const;

    const Window window_;
    Window associate_; // may be gone; then nobody is told
    // A copy of the low byte of the window's style. Messages change this copy only, not the style
    // that the window reports.
    uint8_t style_ = 0;
    // These hold when the text gives no usable range.
    uint16_t minimum_ = 0, maximum_ = 9, position_ = 5;
    Half pressed_ = Half::none;
    bool isAway_ = false; // the mouse has left the pressed half
    std::array<ColorRef, 5> colours_{systemColour, systemColour, systemColour, systemColour, systemColour};
};

// `readRange` accepts a position outside its range, and it is put right here: "3,7,9" starts at 5.
// Nobody is told of this first position.
void MicroScrollBar::create() {
    associate_ = GetParent(window_);
    style_ = static_cast<uint8_t>(GetWindowLong(window_, GWL_STYLE));
    if (is(microScrollStyle::textIsRange) && readRange() && !isInRange(position_)) position_ = middle();
}

// "3,7,5": minimum, maximum, position. Otherwise nothing changes.
bool MicroScrollBar::readRange() {
    const std::string text = GetWindowText(window_);
    const char *at = text.data(), *const end = at + text.size();
    // Collected here and stored only after the last check, so a text that is wrong at its end
    // leaves the members alone.
    std::array<uint16_t, 3> numbers{};
    for (size_t i = 0; i < numbers.size(); ++i) {
        // The end is tested before the character is read; the same expression then steps over the
        // comma.
        if (i > 0 && (at == end || *at++ != ',')) return false;
        // Takes digits only, without blanks or a sign, and reports an error for a number above
        // 65535.
        const auto [next, error] = std::from_chars(at, end, numbers[i]);
        if (error != std::errc()) return false;
        at = next;
    }
    if (at != end || numbers[0] >= numbers[1]) return false;
    minimum_ = numbers[0], maximum_ = numbers[1], position_ = numbers[2];
    return true;
}

LResult MicroScrollBar::changeStyle(uint8_t style, bool isOn) {
    const bool wasOn = is(style);
    style_ = static_cast<uint8_t>(isOn ? style_ | style : style_ & ~style);
    // Answers 1 or 0 for the former state, while the matching get messages answer the style bit
    // itself, such as 16 for inverted.
    return wasOn;
}

// ---- What the associated window is told ----

void MicroScrollBar::notify(uint16_t news) const {
    // The low word of the last argument names the control and the high word holds the news, as
    // with other notifications of controls.
    SendMessage(associate_, WM_COMMAND, GetWindowWord(window_, GWW_ID), pack(window_.number(), news));
}

void MicroScrollBar::scroll(int code) const {
    // The order is the reverse of `notify`: position in the low word, control in the high word.
    SendMessage(associate_, is(microScrollStyle::vertical) ? WM_VSCROLL : WM_HSCROLL, code,
                pack(position_, window_.number()));
}

LResult MicroScrollBar::setAssociate(Window window) {
    if (!IsWindow(window)) return -1;
    const Window before = associate_;
    // `notify` writes to whatever `associate_` holds, so the old window must be told before the
    // change and the new one after it.
    notify(microScroll::dissociated);
    associate_ = window;
    notify(microScroll::associated);
    return before.number();
}

LResult MicroScrollBar::setRange(uint16_t minimum, uint16_t maximum) {
    if (minimum >= maximum) return -1;
    // The former range, minimum in the low word: 0 to 9 is 9 << 16. It is taken before the members
    // change, as it is the answer.
    const LResult before = pack(minimum_, maximum_);
    // Sent before the new numbers are stored, so a listener that asks for the range at this moment
    // still gets the old one.
    notify(microScroll::rangeChanged);
    minimum_ = minimum, maximum_ = maximum;
    if (position_ <= minimum || position_ >= maximum) {
        position_ = middle();
        // Moving the position is told like a `setPosition`: with 5 and a new range of 10 to 20,
        // the listener hears of 15.
        scroll(SB_THUMBTRACK);
    }
    return before;
}

LResult MicroScrollBar::setPosition(uint16_t position) {
    if (!isInRange(position)) return -1;
    const uint16_t before = std::exchange(position_, position);
    // Told even if the position is the same as before. A refused position returns above without a
    // message.
    scroll(SB_THUMBTRACK);
    return before;
}

void MicroScrollBar::moveBeside(Window other) const {
    const Window parent = GetParent(window_);
    // Only a sibling will do, because the place is worked out in the coordinates of the common
    // parent.
    if (!IsWindow(other) || GetParent(other) != parent) return;
    const Rect place = MapWindowPoints({}, parent, GetWindowRect(other));
    // Keeps its own width, leaves a gap of 2 and starts 1 higher, with the lower edges level:
    // beside 50, 30, 80, 50 a control 32 wide gets 82, 29, 114, 50.
    MoveWindow(window_, place.right + 2, place.top - 1, GetWindowRect(window_).width(), place.height() + 1,
               true);
}

// ---- Stepping ----

// Both halves have the line between them.
Rect MicroScrollBar::half(Half which) const {
    Rect box = GetClientRect(window_);
    const bool isVertical = is(microScrollStyle::vertical);
    // The client area starts at 0, so half its far edge is the middle. At a width of 32 the line
    // is 16; the first half covers 0 to 16 and the second 16 to 31.
    const int line = (isVertical ? box.bottom : box.right) / 2;
    if (which == Half::first)
        (isVertical ? box.bottom : box.right) = line + 1;
    else
        (isVertical ? box.top : box.left) = line;
    return box;
}

void MicroScrollBar::press(Point point) {
    const Rect box = GetClientRect(window_);
    // A point on the dividing line itself counts for the first half.
    const bool isSecond = is(microScrollStyle::vertical) ? point.y > box.bottom / 2 : point.x > box.right / 2;
    pressed_ = isSecond ? Half::second : Half::first;
    isAway_ = false;
    InvalidateRect(window_, half(pressed_), false);
    // With the capture, moves and the release arrive here even when the mouse is outside the
    // control.
    SetCapture(window_);
    SetTimer(window_, delayTimer, 400);
    // Comes last because the listener may destroy the control during it; by then the press is
    // fully set up and nothing more is done here.
    step();
}

void MicroScrollBar::follow(Point point) {
    if (pressed_ == Half::none) return;
    const bool isAway = !PtInRect(half(pressed_), point);
    // Repaints only when the mouse crosses the edge of the pressed half, not on each move.
    if (std::exchange(isAway_, isAway) != isAway) InvalidateRect(window_, half(pressed_), false);
}

void MicroScrollBar::step() {
    // The second half raises the value and the first lowers it; the inverted style swaps the two.
    const bool isUp = (pressed_ == Half::second) != is(microScrollStyle::inverted);
    const bool isAtEnd = position_ == (isUp ? maximum_ : minimum_);
    if (isAtEnd && is(microScrollStyle::quietAtEnds)) return;
    // At an end the position stays, so it can't leave the range or wrap around, but it is told
    // again unless the style is quiet.
    if (!isAtEnd) position_ = static_cast<uint16_t>(position_ + (isUp ? 1 : -1));
    // The code names the half, not the direction of the value: inverted, the second half sends
    // `SB_LINEDOWN` with a smaller number.
    scroll(pressed_ == Half::second ? SB_LINEDOWN : SB_LINEUP);
}

void MicroScrollBar::endPress() {
    if (pressed_ == Half::none) return;
    // Either timer may be running, depending on how long the press has lasted, so both are
    // stopped.
    KillTimer(window_, delayTimer);
    KillTimer(window_, repeatTimer);
    // Must come before `pressed_` is cleared, which still says which half to repaint.
    InvalidateRect(window_, half(pressed_), false);
    pressed_ = Half::none;
    // Another window may have taken the capture in the meantime, and that one is left alone.
    if (GetCapture() == window_) ReleaseCapture();
}

// ---- Painting ----

ColorRef MicroScrollBar::colour(int index) const {
    // In the order of the `microScrollColour` indices. The system is asked at each painting, so a
    // changed system colour shows at the next one.
    constexpr int system[] = {COLOR_BTNFACE, COLOR_BTNTEXT, COLOR_BTNSHADOW, COLOR_BTNHIGHLIGHT,
                              COLOR_WINDOWFRAME};
    const ColorRef own = colours_[static_cast<size_t>(index)];
    return own == systemColour ? GetSysColor(system[index]) : own;
}

// A pen and a brush of one colour, for as long as something is drawn with them.
class Tools {
public:
    // The initializers run in the order in which the members are declared, so pen and brush exist
    // before they are selected. Without `inside`, shapes are outlines only.
    Tools(DeviceContext context, ColorRef line, std::optional<ColorRef> inside = std::nullopt)
        : context_(context), pen_(CreatePen(PS_SOLID, 1, line)),
          brush_(inside ? CreateSolidBrush(*inside) : GetStockObject(NULL_BRUSH)),
          penBefore_(SelectObject(context, pen_)), brushBefore_(SelectObject(context, brush_)) {}
    ~Tools() {
        // The former tools go back first, as an object shouldn't be deleted while a context has it
        // selected. Deleting the stock brush does no harm.
        SelectObject(context_, penBefore_);
        SelectObject(context_, brushBefore_);
        DeleteObject(pen_);
        DeleteObject(brush_);
    }
    // A copy would delete the same pen and brush a second time.
    Tools(const Tools &) = delete;
    Tools &operator=(const Tools &) = delete;

private:
    const DeviceContext context_;
    const Pen pen_;
    const Brush brush_;
    const Pen penBefore_;
    const Brush brushBefore_;
};

void MicroScrollBar::paint(DeviceContext context) const {
    const Rect box = GetClientRect(window_);
    {
        const Tools tools(context, colour(microScrollColour::frame), colour(microScrollColour::face));
        // Fills the whole client area, which is why `WM_ERASEBKGND` can do nothing.
        Rectangle(context, box.left, box.top, box.right, box.bottom);
        const Rect second = half(Half::second);
        MoveTo(context, second.left, second.top);
        if (is(microScrollStyle::vertical))
            LineTo(context, second.right, second.top);
        else
            LineTo(context, second.left, second.bottom);
    }
    for (const Half which : {Half::first, Half::second}) drawHalf(context, which);
}

void MicroScrollBar::drawHalf(DeviceContext context, Half which) const {
    const Rect box = half(which);
    // One pixel inside the frame. A first half of 0 to 17 by 0 to 16 gets left 1, top 1, right 15
    // and bottom 14.
    const int left = box.left + 1, top = box.top + 1, right = box.right - 2, bottom = box.bottom - 2;
    const bool isDown = pressed_ == which && !isAway_;
    if (!isDown) {
        const Tools tools(context, colour(microScrollColour::shadow));
        // A polyline leaves out its last point, so it aims one above `top` to colour the corner
        // itself.
        Polyline(context, std::array{Point{left, bottom}, Point{right, bottom}, Point{right, top - 1}});
    }
    {
        const Tools tools(context, colour(isDown ? microScrollColour::shadow : microScrollColour::highlight));
        // Drawn second, it covers the lower left corner and leaves the upper right one to the
        // shadow. A pressed half has just this line, in the shadow's colour.
        Polyline(context, std::array{Point{left, bottom}, Point{left, top}, Point{right, top}});
    }
    drawArrow(context, which);
}

void MicroScrollBar::drawArrow(DeviceContext context, Half which) const {
    const Rect box = half(which);
    const int outward = which == Half::first ? -1 : 1;
    const auto draw = [&](int shift, ColorRef line, std::optional<ColorRef> inside) {
        const Point middle{(box.left + box.right - 1) / 2 + shift, (box.top + box.bottom - 1) / 2 + shift};
        // `along` runs towards the outer edge and `across` beside it, so the one triangle below
        // serves all four directions. Around 8, 7 the left arrow has its tip at 6, 7 and its base
        // at x 9.
        const auto at = [&](int along, int across) {
            along *= outward;
            return is(microScrollStyle::vertical) ? Point{middle.x + across, middle.y + along}
                                                  : Point{middle.x + along, middle.y + across};
        };
        const Tools tools(context, line, inside);
        Polygon(context, std::array{at(2, 0), at(-1, -3), at(-1, 3)});
    };
    if (IsWindowEnabled(window_)) {
        const ColorRef arrows = colour(microScrollColour::arrows);
        // The condition serves as the shift: a pressed arrow moves one pixel right and down.
        draw(pressed_ == which && !isAway_, arrows, arrows);
    } else { // carved into the face
        // The light outline goes first, one pixel off, so that the dark one lies on top where they
        // cross.
        draw(1, colour(microScrollColour::highlight), std::nullopt);
        draw(0, colour(microScrollColour::shadow), std::nullopt);
    }
}

// ---- Messages ----

LResult MicroScrollBar::handle(unsigned message, WParam wParam, LParam lParam) {
    switch (message) {
    case WM_CREATE: create(); return 0;
    case WM_ERASEBKGND: return 0; // painting covers everything
    case WM_PAINT: {
        PaintData damage;
        paint(BeginPaint(window_, damage));
        // Marks the area as painted; otherwise `WM_PAINT` would keep coming.
        EndPaint(window_, damage);
        return 0;
    }
    // Draws into the context that the sender supplies, with the coordinates of the control's own
    // client area.
    case WM_DRAWITEM: paint(lParam.to<const DrawItem>()->context); return 0;
    case WM_ENABLE: InvalidateRect(window_); return 0;

    case WM_LBUTTONDOWN:
    // With `CS_DBLCLKS` the second of two quick clicks arrives as a double click; it has to step,
    // too.
    case WM_LBUTTONDBLCLK: press(lParam.point()); return 0;
    case WM_MOUSEMOVE: follow(lParam.point()); return 0;
    case WM_LBUTTONUP:
    case WM_CANCELMODE: endPress(); return 0;
    case WM_TIMER:
        // Succeeds only at the first tick, after 400 ms, and changes over to ticks every 50 ms.
        // Later it finds no such timer.
        if (KillTimer(window_, delayTimer)) SetTimer(window_, repeatTimer, 50);
        // The timer goes on while the mouse is away, so stepping resumes on return without the
        // long wait.
        if (pressed_ != Half::none && !isAway_) step();
        return 0;

    case microScroll::setAssociate: return setAssociate(Window(wParam.lo()));
    case microScroll::getAssociate: return associate_.number();
    case microScroll::setRange: return setRange(lParam.lo(), lParam.hi());
    case microScroll::getRange: return pack(minimum_, maximum_);
    case microScroll::setPosition: return setPosition(wParam.lo());
    case microScroll::getPosition: return position_;
    case microScroll::setQuietAtEnds: return changeStyle(microScrollStyle::quietAtEnds, wParam.lo());
    case microScroll::getQuietAtEnds: return style_ & microScrollStyle::quietAtEnds;
    case microScroll::setInverted: return changeStyle(microScrollStyle::inverted, wParam.lo());
    case microScroll::getInverted: return style_ & microScrollStyle::inverted;
    case microScroll::setColour:
    case microScroll::getColour: {
        // An index above 4 answers 0, for asking as well as for setting.
        if (wParam.lo() >= colours_.size()) return 0;
        ColorRef &own = colours_[wParam.lo()];
        if (message == microScroll::getColour) return own;
        const ColorRef before = std::exchange(own, static_cast<ColorRef>(int64_t{lParam}));
        InvalidateRect(window_);
        // Paints at once instead of waiting for the message loop.
        UpdateWindow(window_);
        return before;
    }
    case microScroll::moveBeside: moveBeside(Window(wParam.lo())); return 0;
    // Unknown numbers from `WM_USER` on are private to window classes, so they end here with 0.
    default: return message >= WM_USER ? 0 : DefWindowProc(window_, message, wParam, lParam);
    }
}

struct MicroScrollBars {
    std::unordered_map<Window, std::shared_ptr<MicroScrollBar>> byWindow;
};

// Whoever is told of a step may destroy the control.
LResult MICROSCROLLWNDPROC(Window window, unsigned message, WParam wParam, LParam lParam) {
    auto &bars = own<MicroScrollBars>().byWindow;
    // Made at the first creation message, so that `WM_CREATE` already finds the object. Messages
    // that arrive earlier get the default treatment.
    if (message == WM_NCCREATE) bars[window] = std::make_shared<MicroScrollBar>(window);
    const auto found = bars.find(window);
    if (found == bars.end()) return DefWindowProc(window, message, wParam, lParam);
    // This second owner keeps the object alive until `handle` returns, even if a nested
    // `WM_NCDESTROY` has removed it from the map.
    const std::shared_ptr<MicroScrollBar> bar = found->second;
    if (message == WM_NCDESTROY) bars.erase(found);
    return bar->handle(message, wParam, lParam);
}

// ---- For scripts ----

template<unsigned message>
LResult ask(Window control) {
    return SendMessage(control, message);
}
// Sends the number as the first argument. `MSCRCOLORGET` uses it as well, since its colour index
// travels the same way.
template<unsigned message>
LResult setNumber(Window control, uint16_t number) {
    return SendMessage(control, message, number);
}
LResult setColour(Window control, uint16_t index, uint32_t colour) {
    return SendMessage(control, microScroll::setColour, index, colour);
}
// The range is one number with the minimum in the low word, as `getRange` answers it: 10 to 20 is
// 10 | 20 << 16.
LResult setRange(Window control, uint32_t range) {
    return SendMessage(control, microScroll::setRange, 0, range);
}

} // namespace

uint16_t MSFREGISTERMSCROLL(Module module, std::string_view className) {
    return RegisterClass({.name = std::string(className),
                          .procedure = MICROSCROLLWNDPROC,
                          .style = CS_VREDRAW | CS_HREDRAW | CS_DBLCLKS,
                          .windowExtra = 2,
                          .module = module,
                          .cursor = LoadCursor({}, IDC_ARROW),
                          .background = Brush(COLOR_BTNFACE + 1)});
}

std::vector<Entry> microScrollBarEntries() {
    return {{"MSFREGISTERMSCROLL", MSFREGISTERMSCROLL},
            {"MSHWNDASSOCIATESET", setNumber<microScroll::setAssociate>},
            {"MSHWNDASSOCIATEGET", ask<microScroll::getAssociate>},
            {"MSDWRANGESET", setRange},
            {"MSDWRANGEGET", ask<microScroll::getRange>},
            {"MSWCURRENTPOSSET", setNumber<microScroll::setPosition>},
            {"MSWCURRENTPOSGET", ask<microScroll::getPosition>},
            {"MSFNOPEGSCROLLSET", setNumber<microScroll::setQuietAtEnds>},
            {"MSFNOPEGSCROLLGET", ask<microScroll::getQuietAtEnds>},
            {"MSFINVERTRANGESET", setNumber<microScroll::setInverted>},
            {"MSFINVERTRANGEGET", ask<microScroll::getInverted>},
            {"MSCRCOLORSET", setColour},
            {"MSCRCOLORGET", setNumber<microScroll::getColour>}};
}

} // namespace graphics
