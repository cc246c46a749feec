/*
 * Fits the windows of a viewer to its page and moves the page within them. What the book wants is
 * read into flags of the viewer, and layOut divides the room inside the frame by them between the
 * page, its scroll bars and the mat around it. It leaves behind the furthest origin that scrolling
 * may reach; scrollTo and scrollByBar depend on that, so it must be up to date before either runs.
 * Sizes and origins are kept in pixels and converted where page units come in or go out to
 * scripts.
 */
#include "app/shell/layout.h"

#include "app/shell/boxes.h"
#include "app/shell/messages.h"
#include "engine/core/viewers.h"
#include "engine/values/lists.h"
#include "engine/values/points.h"
#include "platform/controls.h"
#include "platform/menus.h"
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

// The width of a vertical bar, which is what it takes from the width of the room; barHeight is its
// counterpart for a horizontal one.
int barWidth() {
    return platform::GetSystemMetrics(platform::SM_CXVSCROLL);
}
int barHeight() {
    return platform::GetSystemMetrics(platform::SM_CYHSCROLL);
}

// Gives the frame the size at which the page just fits, as far as the screen has room.
void fitWindowToPage(const Viewer &viewer) {
    // A maximised or minimised window keeps the size that its state gives it.
    if (!viewer.fitsPage || IsZoomed(viewer.frame) || IsIconic(viewer.frame)) return;
    Rect frame{0, 0, viewer.pageSize.width, viewer.pageSize.height};
    const auto style = static_cast<uint32_t>(GetWindowLong(viewer.frame, platform::GWL_STYLE));
    // The rectangle grows outwards from the wanted client area, so its left and top may become
    // negative. Only its width and height are used below.
    AdjustWindowRect(frame, style, static_cast<bool>(GetMenu(viewer.frame)));
    const Rect now = GetWindowRect(viewer.frame);
    const Size screen{platform::GetSystemMetrics(platform::SM_CXSCREEN),
                      platform::GetSystemMetrics(platform::SM_CYSCREEN)};
    int width = frame.width(), height = frame.height();
    // Where one direction has to be scrolled, the bar takes room from the other.
    if (height > screen.height) width += barWidth();
    // Both conditions look at the frame without bars. On a screen of 1920 by 1080, a frame of 800
    // by 1200 with a bar of 17 becomes 817 wide and is then cut to 1080 in height.
    if (frame.width() > screen.width) height += barHeight();
    width = std::min(width, screen.width);
    height = std::min(height, screen.height);
    // Moves the window only as far as needed to have it on the screen: with a width of 800 on
    // 1920, a left edge at 1500 goes to 1120 and one at -50 to 0. The limits can't be negative, as
    // the size has been cut to the screen before.
    SetWindowPos(viewer.frame, {}, std::max(0, std::min(now.left, screen.width - width)),
                 std::max(0, std::min(now.top, screen.height - height)), width, height,
                 platform::SWP_NOZORDER | platform::SWP_NOACTIVATE);
}

void placeBar(platform::Window bar, const Rect &place, bool isWanted) {
    SetWindowPos(bar, {}, place.left, place.top, place.width(), place.height(),
                 platform::SWP_NOZORDER | platform::SWP_NOACTIVATE |
                     (isWanted ? platform::SWP_SHOWWINDOW : platform::SWP_HIDEWINDOW));
}

// The range is that of the origin in pixels, so a position of the thumb is an origin as it stands.
// It is set before the position, which Windows holds within the range. Hidden bars aren't redrawn.
void updateBars(const Viewer &viewer) {
    SetScrollRange(viewer.horizontalBar, platform::SB_CTL, 0, viewer.furthest.x, false);
    SetScrollRange(viewer.verticalBar, platform::SB_CTL, 0, viewer.furthest.y, false);
    SetScrollPos(viewer.horizontalBar, platform::SB_CTL, viewer.origin.x,
                 IsWindowVisible(viewer.horizontalBar));
    SetScrollPos(viewer.verticalBar, platform::SB_CTL, viewer.origin.y, IsWindowVisible(viewer.verticalBar));
}

} // namespace

// ---- What the book wants ----

FrameStyle frameStyle(const engine::WindowDescription &description) {
    using namespace platform;
    constexpr int child = 1;                                       // type
    constexpr int thick = 20, thin = 21, dialog = 22;              // border
    constexpr int normalCaption = 2, smallCaption = 3;             // caption
    constexpr int minimises = 2, maximises = 4, hasSystemMenu = 8; // style
    FrameStyle style{WS_CLIPSIBLINGS | WS_CLIPCHILDREN, 0};
    style.style |= description.defaultType == child ? WS_CHILD : WS_POPUP;
    if (description.borderStyle == thick) style.style |= WS_BORDER | WS_THICKFRAME;
    if (description.borderStyle == thin) style.style |= WS_BORDER;
    if (description.borderStyle == dialog) style.extended |= WS_EX_DLGMODALFRAME;
    // A system menu and the boxes belong to a caption and are ignored without one. With a thick
    // border, a normal caption and a style of 10, which is 2 + 8, the window gets a system menu
    // and a box to minimise, but none to maximise.
    if (description.captionBar == normalCaption || description.captionBar == smallCaption) {
        style.style |= WS_CAPTION;
        if (description.style & hasSystemMenu) style.style |= WS_SYSMENU;
        const bool hasBoxes = description.borderStyle != dialog;
        if (hasBoxes && description.style & minimises) style.style |= WS_MINIMIZEBOX;
        if (hasBoxes && description.style & maximises) style.style |= WS_MAXIMIZEBOX;
    }
    if (description.alwaysOnTop) style.extended |= WS_EX_TOPMOST;
    return style;
}

namespace {

// Changes the frame of a window that is there already; its kind and state stay.
void takeFrameStyle(const Viewer &viewer, FrameStyle wanted) {
    using namespace platform;
    // Only these bits are taken from the wanted style. Whether the window is a child, visible or
    // minimised stays as it was. WS_CAPTION includes the bit of WS_BORDER, so a thin border is
    // covered as well.
    constexpr uint32_t frameBits = WS_CAPTION | WS_THICKFRAME | WS_SYSMENU | WS_MINIMIZEBOX | WS_MAXIMIZEBOX;
    const auto before = static_cast<uint32_t>(GetWindowLong(viewer.frame, GWL_STYLE));
    const uint32_t style = (before & ~frameBits) | (wanted.style & frameBits);
    if (style == before) return;
    SetWindowLong(viewer.frame, GWL_STYLE, style);
    SetWindowLong(viewer.frame, GWL_EXSTYLE, wanted.extended);
    // Windows goes on using the old frame until it is told of the change. Place, size and order
    // are left alone, so the zeros mean nothing.
    SetWindowPos(viewer.frame, {}, 0, 0, 0, 0,
                 SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
}

} // namespace

void readDescription(Program &program, Viewer &viewer) {
    engine::WindowDescription description;
    engine::CallRecord own;
    CDBSENDVALUE(own, viewer.object, engine::objectMessage::describe, &description);
    // Without a description, the viewer keeps all that it had before.
    if (own.status) return;
    viewer.matColor = description.useWindowsColors ? platform::GetSysColor(platform::COLOR_APPWORKSPACE)
                                                   : description.matColor;
    constexpr int pageSize = 3;
    // Either wish is enough: the automatic size or the size code for the page.
    viewer.fitsPage = description.autoSize || description.clientSizeCode == pageSize;
    viewer.centersPage = CDBGETVALUE(own, viewer.object, engine::property::centerClient) != 0;
    viewer.givesFocusBack = description.revertFocus;
    constexpr int withBars = 0x10;
    viewer.hasBars = description.style & withBars;
    takeFrameStyle(viewer, frameStyle(description));
    updateCaption(program, viewer);
}

void updateCaption(Program &program, Viewer &viewer) {
    constexpr uint16_t programPrefix = 5029;
    std::string caption;
    engine::CallRecord own;
    CDBGETVALUE(own, viewer.object, engine::property::caption, &caption);
    // An empty caption passes the question on: first the window's own, then that of the book, and
    // at last the program's prefix with the title.
    if (caption.empty()) CDBGETVALUE(own, viewer.book, engine::property::caption, &caption);
    if (caption.empty()) caption = textOrNumber(programPrefix) + titleOf(program, viewer);
    SetWindowText(viewer.frame, caption);
}

// ---- Places ----

void takePageSize(Viewer &viewer, Size size) {
    viewer.pageSize = {utilities::PXTTOCXT(size.width), utilities::PYTTOCYT(size.height)};
    // The frame comes first, because layOut starts from the room inside it. When the frame may not
    // change, layOut still has to deal with the new page size.
    fitWindowToPage(viewer);
    layOut(viewer);
}

void layOut(Viewer &viewer) {
    // Before the client window exists there is nothing to place, and a minimised frame has no room
    // to divide.
    if (!viewer.client || IsIconic(viewer.frame)) return;
    const Rect all = GetClientRect(viewer.frame);
    const Size page = viewer.pageSize;
    Size room = all.size();
    // A horizontal bar can make the vertical one necessary. In a room of 800 by 600 with bars of
    // 17, a page of 810 by 590 fits in height, but being too wide it needs the lower bar, and 590
    // is more than the 583 that are left.
    const bool scrollsDown =
        viewer.hasBars &&
        (page.height > room.height || (page.width > room.width && page.height > room.height - barHeight()));
    if (scrollsDown) room.width -= barWidth();
    // The room is already narrower here if there is a vertical bar, so a page 790 wide in a room
    // of 800 scrolls across once the bar has left it 783.
    const bool scrollsAcross = viewer.hasBars && page.width > room.width;
    if (scrollsAcross) room.height -= barHeight();

    // In a very small frame the bars may take more than there is; the room is then negative and
    // nothing of the page is seen.
    const Size seen{std::max(0, std::min(page.width, room.width)),
                    std::max(0, std::min(page.height, room.height))};
    viewer.furthest = {page.width - seen.width, page.height - seen.height};
    const Point before = viewer.origin;
    // When the window has grown, the old origin may lie too far out and is drawn back. A page of
    // 810 of which 783 are seen can be scrolled by 27 at most.
    viewer.origin = {std::min(before.x, viewer.furthest.x), std::min(before.y, viewer.furthest.y)};
    const Point corner =
        viewer.centersPage ? Point{(room.width - seen.width) / 2, (room.height - seen.height) / 2} : Point{};
    MoveWindow(viewer.client, corner.x, corner.y, seen.width, seen.height, true);
    // An unwanted bar is placed too, but hidden, and has no extent: the room then reaches to the
    // edge.
    placeBar(viewer.verticalBar, {room.width, 0, all.right, room.height}, scrollsDown);
    placeBar(viewer.horizontalBar, {0, room.height, room.width, all.bottom}, scrollsAcross);
    updateBars(viewer);
    if (viewer.origin != before) InvalidateRect(viewer.client, std::nullopt, false);
    InvalidateRect(viewer.frame, std::nullopt, false);
}

void placeWindow(Program &program, Viewer &viewer, const engine::WindowDescription &description) {
    constexpr int explicitly = 0, centered = 2; // codes of size and position
    const auto style = static_cast<uint32_t>(GetWindowLong(viewer.frame, platform::GWL_STYLE));
    const auto extended = static_cast<uint32_t>(GetWindowLong(viewer.frame, platform::GWL_EXSTYLE));
    // A child window is placed and limited within its parent, any other on the screen.
    const platform::Window parent = style & platform::WS_CHILD ? GetParent(viewer.frame) : platform::Window();
    const Size room = parent ? GetClientRect(parent).size()
                             : Size{platform::GetSystemMetrics(platform::SM_CXSCREEN),
                                    platform::GetSystemMetrics(platform::SM_CYSCREEN)};
    Size size = viewer.pageSize;
    // The size in the description counts only if the window isn't to follow its page.
    if (description.clientSizeCode == explicitly && !viewer.fitsPage)
        size = {utilities::PXTTOCXT(description.clientSize.x), utilities::PYTTOCYT(description.clientSize.y)};
    Rect frame{0, 0, size.width, size.height};
    AdjustWindowRectEx(frame, style, false, extended);
    size = {std::min(frame.width(), room.width), std::min(frame.height(), room.height)};

    Point place{description.position.x, description.position.y};
    if (description.positionCode == centered) {
        place = {(room.width - size.width) / 2, (room.height - size.height) / 2};
    } else if (description.positionCode != explicitly) {
        // Each one lies a caption further down than the one before.
        const int step = platform::GetSystemMetrics(platform::SM_CYCAPTION) *
                         static_cast<int>(program.viewers.open().size() - 1);
        place = {std::min(step, room.width - size.width), std::min(step, room.height - size.height)};
    }
    SetWindowPos(viewer.frame, {}, place.x, place.y, size.width, size.height,
                 platform::SWP_NOZORDER | platform::SWP_NOACTIVATE);
}

void showMainWindow(Program &program) {
    Viewer &main = program.viewers.main();
    // A second call changes nothing, so the way of showing that the start asked for is applied
    // just while the window is still hidden.
    if (IsWindowVisible(main.frame)) return;
    ShowWindow(main.frame, program.start.show);
    UpdateWindow(main.frame);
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
    const Point furthest = viewer.furthest;
    // An origin out of range is refused, not corrected; scrollByBar brings its own into range
    // before it calls. Scrolling to where the page already is succeeds, but draws and tells
    // nothing.
    if (origin.x < 0 || origin.y < 0 || origin.x > furthest.x || origin.y > furthest.y) return false;
    const Point before = std::exchange(viewer.origin, origin);
    if (before == origin) return true;
    updateBars(viewer);
    InvalidateRect(viewer.client, std::nullopt, false);
    // The page is painted at its new place before scripts hear of it, as their handler may take
    // long. The origin has been changed by then as well, so a handler that scrolls again starts
    // from the new one.
    UpdateWindow(viewer.client);

    engine::CallRecord &call = program.runtime.call;
    // Opened before the lists are made, and lasts until the message has been told. The list of the
    // old origin must still be there when that of the new one has been made.
    const engine::ProtectedSection section(*call.heap);
    const Value arguments[] = {originAsList(call, before), originAsList(call, origin)};
    tell(program, viewer, message::pageScrolled, viewer.object, arguments);
    return true;
}

void scrollByBar(Program &program, Viewer &viewer, bool isVertical, int code, int position) {
    constexpr int line = 16;
    // Lets the same code serve both directions: everything below reads and changes just this
    // coordinate.
    int Point::*const axis = isVertical ? &Point::y : &Point::x;
    const Size seen = GetClientRect(viewer.client).size();
    const int page = isVertical ? seen.height : seen.width;
    int at = viewer.origin.*axis;
    switch (code) {
    case platform::SB_LINEUP: at -= line; break;
    case platform::SB_LINEDOWN: at += line; break;
    case platform::SB_PAGEUP: at -= page; break;
    case platform::SB_PAGEDOWN: at += page; break;
    case platform::SB_THUMBPOSITION: at = position; break;
    case platform::SB_TOP: at = 0; break;
    case platform::SB_BOTTOM: at = viewer.furthest.*axis; break;
    // Other codes, such as those sent while the thumb is being dragged, do nothing; the page
    // follows when the thumb is let go.
    default: return;
    }
    Point origin = viewer.origin;
    // Near an end the step is shortened: a line up from 10 would give -6 and becomes 0. Without
    // this, scrollTo would refuse it and the page would stop short of its end.
    origin.*axis = std::clamp(at, 0, viewer.furthest.*axis);
    scrollTo(program, viewer, origin);
}

} // namespace app
