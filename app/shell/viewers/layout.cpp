/*
 * Decides where the client window and the scroll bars lie in a viewer's frame, and which part of
 * the page is seen at which magnification. layOut is the centre of it: from the room that tiles
 * and status bar leave, it works out the bars, the furthest origin and the place of the client
 * window. takePageSize, magnify and showPart change a field of PageLayout and then lay out anew,
 * while scrollTo and scrollByBar rely on the limits the last layout left. Whoever moves the view
 * also has to bring bars, caret and page along, in that order, as scrollTo does.
 */
#include "app/shell/viewers/layout.h"

#include "app/shell/program.h"

#include "app/runtime/builtin.h"
#include "app/runtime/library/system_property_names.h"
#include "app/shell/messages.h"
#include "app/shell/viewers/painting.h"
#include "app/shell/viewers/placement.h"
#include "app/shell/viewers/tiling.h"
#include "data/default-handlers.h"
#include "engine/books/pages.h"
#include "engine/clients/after_call.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "platform/controls.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/windows.h"
#include "utilities/units.h"

namespace app {

using engine::Value;
using platform::Point;
using platform::Rect;
using platform::Size;

namespace {

int barWidth() {
    return platform::GetSystemMetrics(platform::SM_CXVSCROLL);
}
int barHeight() {
    return platform::GetSystemMetrics(platform::SM_CYHSCROLL);
}

// A bar that isn't wanted is hidden but still gets its place, so both cases take the same path.
// Neither the stacking order nor the active window changes.
void placeBar(platform::Window bar, const Rect &place, bool isWanted) {
    SetWindowPos(bar, {}, place.left, place.top, place.width(), place.height(),
                 platform::SWP_NOZORDER | platform::SWP_NOACTIVATE |
                     (isWanted ? platform::SWP_SHOWWINDOW : platform::SWP_HIDEWINDOW));
}

// Range and position count pixels of the page, not of the window, so a thumb position can be used
// as an origin without conversion. The range goes first, because Windows keeps a position within
// the range that is set at that moment. A hidden bar takes its numbers without being redrawn.
void updateBar(platform::Window bar, int furthest, int position) {
    const bool isShown = IsWindowVisible(bar);
    if (GetScrollRange(bar, platform::SB_CTL) != platform::ScrollRange{0, furthest})
        SetScrollRange(bar, platform::SB_CTL, 0, furthest, isShown);
    SetScrollPos(bar, platform::SB_CTL, position, isShown);
}
void updateBars(const PageLayout &layout) {
    updateBar(layout.horizontalBar, layout.furthest.x, layout.origin.x);
    updateBar(layout.verticalBar, layout.furthest.y, layout.origin.y);
}

// Objects that own windows bring them along.
void tellPage(const Viewer &viewer) {
    if (!viewer.page) return;
    const engine::PageView view = viewOf(viewer);
    engine::CallRecord own;
    CDBSENDVALUE(own, viewer.page, engine::objectMessage::viewScrolled, &view, viewer.instance);
}

} // namespace

// The values are narrowed to 16 bits here; inside PageLayout they are plain ints.
engine::PageView viewOf(const Viewer &viewer) {
    const PageLayout &layout = viewer.layout;
    return {static_cast<int16_t>(layout.magnification), static_cast<int16_t>(layout.origin.x),
            static_cast<int16_t>(layout.origin.y)};
}

// ---- Places ----

void takePageSize(Viewer &viewer, Size size) {
    // The size comes in page units, and the layout keeps pixels. It has to be stored before
    // fitPage and layOut, which work from it.
    viewer.layout.pageSize = {utilities::PXTTOCXT(size.width), utilities::PYTTOCYT(size.height)};
    if (viewer.layout.fitsPage) fitPage(viewer);
    // With a transition pending, the window must keep its old size until the effect has run.
    // lockScreen starts the effect and calls doPostponed after it.
    viewer.placement.postponed.layout = viewer.screen.transition.has_value();
    if (!viewer.screen.transition) layOut(viewer);
}

// Does nothing without a client window or while the frame is minimised, so the limits of the last
// layout stay in force until the next call.
void layOut(Viewer &viewer) {
    if (!viewer.client || IsIconic(viewer.frame)) return;
    engine::RunningCall places; // scripts hear of a tile's new size when all have theirs
    const Rect all = placeTiles(viewer, placeStatusBar(viewer, GetClientRect(viewer.frame)));
    PageLayout &layout = viewer.layout;
    const Size page = layout.shownSize();
    Size room = all.size();
    const bool mayScroll = layout.hasBars && layout.wantsBars;
    // Each bar takes room from the other direction, so the height is tested twice: as it is, and
    // less a horizontal bar if the width needs one. With bars of 17 pixels, a room of 500 by 400
    // and a page of 510 by 390, the height alone would fit, but the horizontal bar leaves only
    // 383, so both bars appear.
    const bool scrollsDown =
        mayScroll &&
        (page.height > room.height || (page.width > room.width && page.height > room.height - barHeight()));
    if (scrollsDown) room.width -= barWidth();
    const bool scrollsAcross = mayScroll && page.width > room.width;
    if (scrollsAcross) room.height -= barHeight();
    layout.room = room;

    // In a very small window the bars and tiles can leave less than nothing; the client window
    // then gets a size of 0, not a negative one.
    const Size seen{std::max(0, std::min(page.width, room.width)),
                    std::max(0, std::min(page.height, room.height))};
    const Size pixels = layout.seen(seen);
    // At magnification 4 a window 403 pixels wide shows (403 + 3) / 4 = 101 page pixels, the last
    // one in part; a page of 1000 can then be scrolled to 899. The window is never larger than the
    // magnified page, so this doesn't fall below 0, and the origin needs only an upper limit.
    layout.furthest = {layout.pageSize.width - pixels.width, layout.pageSize.height - pixels.height};
    const Point before = layout.origin;
    layout.origin = {std::min(before.x, layout.furthest.x), std::min(before.y, layout.furthest.y)};
    const Point corner =
        layout.centersPage ? Point{(room.width - seen.width) / 2, (room.height - seen.height) / 2} : Point{};
    MoveWindow(viewer.client, all.left + corner.x, all.top + corner.y, seen.width, seen.height, true);
    // The bars lie at the edges of the room and not of the client window, which may be centred in
    // it. When both are shown, the corner between them belongs to neither.
    const int right = all.left + room.width, bottom = all.top + room.height;
    placeBar(layout.verticalBar, {right, all.top, all.right, bottom}, scrollsDown);
    placeBar(layout.horizontalBar, {all.left, bottom, right, all.bottom}, scrollsAcross);
    updateBars(layout);
    // Only when the limit has pushed the origin back is everything in the client window in the
    // wrong place.
    if (layout.origin != before) {
        moveCaret(viewer);
        InvalidateRect(viewer.client, std::nullopt, false);
    }
    InvalidateRect(viewer.frame, std::nullopt, false);
    tellPage(viewer);
    places.end();
}

// ---- Magnifying ----

void magnify(Viewer &viewer, int magnification, Point middle) {
    PageLayout &layout = viewer.layout;
    layout.magnification = magnification;
    // Has to come before the origin is worked out: furthest and the size of the client window
    // depend on the magnification. It also tells the page of the new magnification with the old
    // origin, so the page hears of one call twice.
    layOut(viewer); // says how much of the page can be seen now
    const Size seen = layout.seen(GetClientRect(viewer.client).size());
    // Half of what is seen goes to each side of the point: for pixel 400 and 100 seen pixels the
    // origin is 350. Near an edge of the page the limits win, and the point isn't in the middle.
    layout.origin = {std::clamp(utilities::PXTTOCXT(middle.x) - seen.width / 2, 0, layout.furthest.x),
                     std::clamp(utilities::PYTTOCYT(middle.y) - seen.height / 2, 0, layout.furthest.y)};
    updateBars(layout);
    showCaretAgain(viewer);
    tellPage(viewer);
    InvalidateRect(viewer.client, std::nullopt, false);
    if (viewer.screen.isLocked) return;
    UpdateWindow(viewer.client);
    // At magnification 1 this catches up with a frame that has changed while drawFocusFrame was
    // passing over the magnified page.
    showFocusFrame(viewer, viewer.screen.focusFrame); // a magnified page has none
}

namespace {

constexpr uint16_t notAPower = 8071;

// Refuses 0 and negative numbers too. The layout divides by the magnification, and scrollByBar
// needs 16 to be divisible by it.
bool isPower(int factor) {
    return factor == 1 || factor == 2 || factor == 4 || factor == 8 || factor == 16;
}

void magnifyAt(Runtime &runtime, uint16_t factor, engine::Point middle) {
    if (!isPower(factor)) return CDBSETPLERR(runtime.call, notAPower, static_cast<int32_t>(factor));
    magnify(programOf(runtime).viewers.current(), factor, {middle.x, middle.y});
}
// What was in the middle stays there.
Point middleOf(const Viewer &viewer) {
    const Size client = GetClientRect(viewer.client).size();
    return viewer.toPage({client.width / 2, client.height / 2});
}
// The middle is taken before anything changes, since toPage works with the present origin and
// magnification.
void magnifyHere(Runtime &runtime, uint16_t factor) {
    const Point middle = middleOf(programOf(runtime).viewers.current());
    magnifyAt(runtime, factor, {static_cast<int16_t>(middle.x), static_cast<int16_t>(middle.y)});
}

} // namespace

// The factor is tested as 32 bits, so 65537 is refused and can't turn into 1 by being cut to 16.
// When the result is false, the layout is untouched.
bool setMagnification(Program &program, Viewer &viewer, Value value) {
    const auto factor = engine::VALUEASC<int32_t>(program.runtime.call, engine::constraintType::long_, value);
    if (!factor) return false;
    if (!isPower(*factor)) return refuse(program, notAPower, value);
    magnify(viewer, *factor, middleOf(viewer));
    return true;
}

// ---- Scrolling ----

namespace {

// Scripts get page units, x before y, so the pixels are converted back. If no list can be made,
// the null value stands for it.
Value originAsList(engine::CallRecord &call, Point origin) {
    const Value list = engine::VALUENEWSTACK(call, 2);
    if (!list) return engine::nullValue;
    STACKSETELEMENT(call, list, 0, Value::integer(utilities::CXTTOPXT(origin.x)));
    STACKSETELEMENT(call, list, 1, Value::integer(utilities::CYTTOPYT(origin.y)));
    return list;
}

} // namespace

// The origin is in pixels of the page, from 0 up to and including furthest. A point outside is
// refused, not clamped, and leaves everything as it was.
bool scrollTo(Program &program, Viewer &viewer, Point origin) {
    const Point furthest = viewer.layout.furthest;
    if (origin.x < 0 || origin.y < 0 || origin.x > furthest.x || origin.y > furthest.y) return false;
    const Point before = std::exchange(viewer.layout.origin, origin);
    // Scrolling to the same place succeeds, but nothing is painted and no script hears of it.
    if (before == origin) return true;
    updateBars(viewer.layout);
    moveCaret(viewer);
    tellPage(viewer);
    InvalidateRect(viewer.client, std::nullopt, false);
    UpdateWindow(viewer.client);

    // Scripts are told last, with the old and the new origin, when bars, caret, page and window
    // already agree on the new one.
    engine::CallRecord &call = program.runtime.call;
    const Value arguments[] = {originAsList(call, before), originAsList(call, origin)};
    tell(program, viewer, message::PageScrolled, viewer.object, arguments);
    return true;
}

void scrollByBar(Program &program, Viewer &viewer, bool isVertical, int code, int position) {
    // A line is 16 pixels of the window at each magnification: at 4 it is 4 page pixels, each 4
    // wide. At 16 it is still 1, so the page does move.
    const int line = 16 / viewer.layout.magnification;
    int Point::*const axis = isVertical ? &Point::y : &Point::x;
    const Size seen = viewer.layout.seen(GetClientRect(viewer.client).size());
    const int page = isVertical ? seen.height : seen.width;
    int at = viewer.layout.origin.*axis;
    switch (code) {
    case platform::SB_LINEUP: at -= line; break;
    case platform::SB_LINEDOWN: at += line; break;
    case platform::SB_PAGEUP: at -= page; break;
    case platform::SB_PAGEDOWN: at += page; break;
    case platform::SB_THUMBPOSITION: at = position; break;
    case platform::SB_TOP: at = 0; break;
    case platform::SB_BOTTOM: at = viewer.layout.furthest.*axis; break;
    // Other codes, such as those sent while the thumb is being dragged, leave the page where it
    // is; it follows when the thumb is let go.
    default: return;
    }
    Point origin = viewer.layout.origin;
    // scrollTo would refuse a point beyond the limits, so a step past the edge is cut to end
    // there.
    origin.*axis = std::clamp(at, 0, viewer.layout.furthest.*axis);
    scrollTo(program, viewer, origin);
}

// ---- Parts of the current viewer, by the numbers of the compiler ----

namespace {

void showPart(Runtime &runtime, uint16_t part, bool on) {
    constexpr uint16_t menuBar = 1, scrollBars = 2;
    Viewer &viewer = programOf(runtime).viewers.current();
    if (part == menuBar) return showMenuBar(viewer, on);
    if (part != scrollBars) return;
    // This is only the script's part of the decision: layOut shows bars when hasBars is set as
    // well and the page is too large.
    viewer.layout.wantsBars = on;
    layOut(viewer);
}
void showThing(Runtime &runtime, uint16_t part) {
    showPart(runtime, part, true);
}
void hideThing(Runtime &runtime, uint16_t part) {
    showPart(runtime, part, false);
}

constexpr Binding routines[] = {
    {"showThing", bind<showThing>},
    {"hideThing", bind<hideThing>},
    {"magnify", bind<magnifyHere>},
    {"magnifyAt", bind<magnifyAt>},
};

Value getMagnification(Runtime &runtime) {
    return Value::integer(programOf(runtime).viewers.current().layout.magnification);
}
constexpr SystemProperty properties[] = {{systemProperties::property("sysmagnification"), getMagnification}};

} // namespace

extern constinit const Feature scrollBarFeature{routines, {}, properties};

} // namespace app
