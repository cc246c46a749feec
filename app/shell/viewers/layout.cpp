#include "app/shell/viewers/layout.h"

#include "app/shell/program.h"

#include "app/runtime/builtin.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/messages.h"
#include "app/shell/viewers/painting.h"
#include "app/shell/viewers/placement.h"
#include "app/shell/viewers/tiling.h"
#include "engine/values/lists.h"
#include "engine/values/points.h"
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

void placeBar(platform::Window bar, const Rect &place, bool isWanted) {
    SetWindowPos(bar, {}, place.left, place.top, place.width(), place.height(),
                 platform::SWP_NOZORDER | platform::SWP_NOACTIVATE |
                     (isWanted ? platform::SWP_SHOWWINDOW : platform::SWP_HIDEWINDOW));
}

void updateBars(const PageLayout &layout) {
    SetScrollRange(layout.horizontalBar, platform::SB_CTL, 0, layout.furthest.x, false);
    SetScrollRange(layout.verticalBar, platform::SB_CTL, 0, layout.furthest.y, false);
    SetScrollPos(layout.horizontalBar, platform::SB_CTL, layout.origin.x,
                 IsWindowVisible(layout.horizontalBar));
    SetScrollPos(layout.verticalBar, platform::SB_CTL, layout.origin.y, IsWindowVisible(layout.verticalBar));
}

} // namespace

// ---- Places ----

void takePageSize(Viewer &viewer, Size size) {
    viewer.layout.pageSize = {utilities::PXTTOCXT(size.width), utilities::PYTTOCYT(size.height)};
    if (viewer.layout.fitsPage) fitPage(viewer);
    layOut(viewer);
}

void layOut(Viewer &viewer) {
    if (!viewer.client || IsIconic(viewer.frame)) return;
    const Rect all = placeTiles(viewer, GetClientRect(viewer.frame));
    PageLayout &layout = viewer.layout;
    const Size page = layout.pageSize;
    Size room = all.size();
    const bool mayScroll = layout.hasBars && layout.wantsBars;
    const bool scrollsDown =
        mayScroll &&
        (page.height > room.height || (page.width > room.width && page.height > room.height - barHeight()));
    if (scrollsDown) room.width -= barWidth();
    const bool scrollsAcross = mayScroll && page.width > room.width;
    if (scrollsAcross) room.height -= barHeight();
    layout.room = room;

    const Size seen{std::max(0, std::min(page.width, room.width)),
                    std::max(0, std::min(page.height, room.height))};
    layout.furthest = {page.width - seen.width, page.height - seen.height};
    const Point before = layout.origin;
    layout.origin = {std::min(before.x, layout.furthest.x), std::min(before.y, layout.furthest.y)};
    const Point corner =
        layout.centersPage ? Point{(room.width - seen.width) / 2, (room.height - seen.height) / 2} : Point{};
    MoveWindow(viewer.client, all.left + corner.x, all.top + corner.y, seen.width, seen.height, true);
    const int right = all.left + room.width, bottom = all.top + room.height;
    placeBar(layout.verticalBar, {right, all.top, all.right, bottom}, scrollsDown);
    placeBar(layout.horizontalBar, {all.left, bottom, right, all.bottom}, scrollsAcross);
    updateBars(layout);
    if (layout.origin != before) {
        moveCaret(viewer);
        InvalidateRect(viewer.client, std::nullopt, false);
    }
    InvalidateRect(viewer.frame, std::nullopt, false);
}

// ---- Scrolling ----

namespace {

Value originAsList(engine::CallRecord &call, Point origin) {
    const Value list = engine::VALUENEWSTACK(call, 2);
    if (!list) return engine::nullValue;
    STACKSETELEMENT(call, list, 0, Value::integer(utilities::CXTTOPXT(origin.x)));
    STACKSETELEMENT(call, list, 1, Value::integer(utilities::CYTTOPYT(origin.y)));
    return list;
}

} // namespace

bool scrollTo(Program &program, Viewer &viewer, Point origin) {
    const Point furthest = viewer.layout.furthest;
    if (origin.x < 0 || origin.y < 0 || origin.x > furthest.x || origin.y > furthest.y) return false;
    const Point before = std::exchange(viewer.layout.origin, origin);
    if (before == origin) return true;
    updateBars(viewer.layout);
    moveCaret(viewer);
    InvalidateRect(viewer.client, std::nullopt, false);
    UpdateWindow(viewer.client);

    engine::CallRecord &call = program.runtime.call;
    const Value arguments[] = {originAsList(call, before), originAsList(call, origin)};
    tell(program, viewer, message::PageScrolled, viewer.object, arguments);
    return true;
}

void scrollByBar(Program &program, Viewer &viewer, bool isVertical, int code, int position) {
    constexpr int line = 16;
    int Point::*const axis = isVertical ? &Point::y : &Point::x;
    const Size seen = GetClientRect(viewer.client).size();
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
    default: return;
    }
    Point origin = viewer.layout.origin;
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
    bind<builtin::showThing, showThing>,
    bind<builtin::hideThing, hideThing>,
};

} // namespace

extern constinit const Feature scrollBarFeature{routines};

} // namespace app
