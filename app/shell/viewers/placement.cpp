/*
 * Moves, sizes, shows and re-parents the windows of viewers, at once or later. moveTo, resize and
 * fitClient ask mayMove and then either call SetWindowPos or leave a wish in
 * `placement.postponed`, which placeOf reads before the real window. takePlace carries out the
 * wishes about place and size once bringInto or noticeState has changed the state. doPostponed
 * does what has gathered under a lock, through setParent, show and setState. Sizes for a page go
 * through sizeAround, which adds what surrounds it and applies the limits of screen and book.
 */
#include "app/shell/viewers/placement.h"
#include "app/runtime/error_numbers.h"

#include "app/shell/program.h"

#include "app/shell/messages.h"
#include "app/shell/viewers/auto_close.h"
#include "app/shell/viewers/layout.h"
#include "app/shell/viewers/modal_viewers.h"
#include "app/shell/viewers/tiling.h"
#include "app/shell/viewers/viewer_settings.h"
#include "data/default-handlers.h"
#include "engine/values/conversion.h"
#include "platform/menus.h"
#include "platform/metrics.h"
#include "platform/monitors.h"
#include "platform/painting.h"
#include "platform/windows.h"
#include "utilities/units.h"

namespace app {

using platform::Point;
using platform::Rect;
using platform::Size;
using platform::Window;

namespace {

constexpr unsigned quietly = platform::SWP_NOZORDER | platform::SWP_NOACTIVATE;

bool mayMove(const Viewer &viewer) {
    return !viewer.screen.isLocked && !IsIconic(viewer.frame) && !IsZoomed(viewer.frame);
}

// What the book allows, in place of the screen.
Size limited(const Viewer &viewer, Size size) {
    // The least size is applied last and so wins over a smaller greatest one: with a greatest
    // width of 200 and a least of 300, 250 becomes 200 and then 300.
    const auto [least, greatest] = sizeLimitsOf(viewer);
    if (greatest) size = {std::min(size.width, greatest->width), std::min(size.height, greatest->height)};
    if (least) size = {std::max(size.width, least->width), std::max(size.height, least->height)};
    return size;
}

// Menus may need more rows than one: how much higher a window must be so that so much is left inside.
int missingHeight(const Viewer &viewer, Size window, int inside) {
    if (viewer.isChild() || !GetMenu(viewer.frame)) return 0;
    // WM_NCCALCSIZE takes the outer rectangle and leaves the client area in its place. If 400
    // pixels are needed inside and 380 are left, the window must grow by 20.
    platform::FrameSizes sizes{{0, 0, window.width, window.height}};
    SendMessage(viewer.frame, platform::WM_NCCALCSIZE, 0, &sizes);
    return std::max(0, inside - sizes.rect.height());
}

// The size of a window in which the page has this room.
Size sizeAround(const Viewer &viewer, Size client) {
    const Rect frame = frameAround(viewer, {0, 0, client.width, client.height});
    const Size tiles = tilesAround(viewer);
    Size size{frame.width() + tiles.width, frame.height() + tiles.height + statusBarHeight(viewer)};
    // Inside the frame lie tiles, status bar and page. With a page of 400, a frame of 440, tiles
    // of 30 and a status bar of 20 the window has 490, and 490 - 440 + 400 = 450 must be left
    // inside.
    size.height += missingHeight(viewer, size, size.height - frame.height() + client.height);

    // What the page has no room for is scrolled; each bar takes room from the other direction.
    const Size most = platform::roomAround(viewer.frame).size(), page = viewer.layout.shownSize();
    // What the window exceeds the screen by is lost to the page. With client 600, size 680 and
    // most 650 the page keeps 570, so one of 580 is cut.
    const auto isCut = [](int page, int client, int size, int most) {
        return page > client - std::max(0, size - most);
    };
    if (viewer.layout.hasBars && viewer.layout.wantsBars) {
        const bool scrollsDown = isCut(page.height, client.height, size.height, most.height);
        if (scrollsDown) size.width += platform::GetSystemMetrics(platform::SM_CXVSCROLL);
        if (isCut(page.width, client.width, frame.width() + tiles.width, most.width))
            size.height += platform::GetSystemMetrics(platform::SM_CYHSCROLL);
    }
    // The book comes after the screen: a least width of 1024 holds even if the screen has room for
    // 800.
    return limited(viewer, {std::min(size.width, most.width), std::min(size.height, most.height)});
}

Rect areaFor(const Viewer &viewer) {
    return viewer.isChild() ? GetClientRect(GetParent(viewer.frame)) : platform::roomAround(viewer.frame);
}

Point centred(const Rect &area, Size size) {
    return {(area.left + area.right - size.width) / 2, (area.top + area.bottom - size.height) / 2};
}

} // namespace

// ---- Places ----

Point pulledBack(const Rect &area, Point place, Size size) {
    // Right and lower edges are applied first, left and top last, so the corner wins if not
    // everything fits. In an area from 0 to 800 a window 300 wide at 600 goes to 500; one 900 wide
    // gets -100 and then 0.
    return {std::max(area.left, std::min(place.x, area.right - size.width)),
            std::max(area.top, std::min(place.y, area.bottom - size.height))};
}

ViewerLimits sizeLimitsOf(const Viewer &viewer) {
    engine::SizeLimits wanted;
    // With a record of its own a failing answer leaves no error in the script's call; both limits
    // are then left out.
    engine::CallRecord own;
    CDBSENDVALUE(own, viewer.object, engine::objectMessage::sizeLimits, &wanted);
    const auto given = [&](int code, engine::Point limit) {
        // A limit needs code 0 and two numbers other than 0: 300 by 0 is no limit at all, not even
        // for the width.
        const bool isGiven = !own.status && !code && limit.x && limit.y;
        return isGiven ? std::optional(Size{limit.x, limit.y}) : std::nullopt;
    };
    return {given(wanted.smallestCode, wanted.smallest), given(wanted.largestCode, wanted.largest)};
}

// Lays the postponed wishes over the real window, so callers can reckon with a place that it
// doesn't have yet. A wish for the client wins over one for the whole window and is converted anew
// on each call, as menu, tiles or status bar may have changed.
Rect placeOf(const Viewer &viewer) {
    Rect place = GetWindowRect(viewer.frame);
    if (viewer.isChild()) place = MapWindowPoints({}, GetParent(viewer.frame), place);
    const Postponed &wanted = viewer.placement.postponed;
    const Point corner = wanted.position.value_or(place.topLeft());
    Size size = wanted.size.value_or(place.size());
    if (wanted.clientSize) size = sizeAround(viewer, *wanted.clientSize);
    return {corner.x, corner.y, corner.x + size.width, corner.y + size.height};
}

Size clientSizeOf(const Viewer &viewer) {
    return viewer.placement.postponed.clientSize.value_or(GetClientRect(viewer.client).size());
}

namespace {

// A script may move a window about: what it uncovers is painted at once.
void uncover(const Viewer &moved) {
    for (const Viewer *const other : program().viewers.open()) {
        if (other == &moved) continue;
        UpdateWindow(other->frame);
        UpdateWindow(other->client);
    }
}

} // namespace

void moveTo(Viewer &viewer, Point position) {
    if (!mayMove(viewer)) return void(viewer.placement.postponed.position = position);
    // A wish left here would let a later takePlace bring the window back to an outdated position.
    viewer.placement.postponed.position.reset();
    SetWindowPos(viewer.frame, {}, position.x, position.y, 0, 0, quietly | platform::SWP_NOSIZE);
    uncover(viewer);
}

void resize(Viewer &viewer, Size size) {
    // Both kinds of size wish are outdated now. Clearing them first keeps the rule that at most
    // one of them is set.
    viewer.placement.postponed.clientSize.reset();
    viewer.placement.postponed.size.reset();
    size = limited(viewer, size);
    if (!mayMove(viewer)) return void(viewer.placement.postponed.size = size);
    SetWindowPos(viewer.frame, {}, 0, 0, size.width, size.height, quietly | platform::SWP_NOMOVE);
    uncover(viewer);
}

void fitClient(Viewer &viewer, Size client) {
    if (!mayMove(viewer)) {
        viewer.placement.postponed.size.reset();
        // The room is kept, not the window size it leads to: what surrounds the page may differ by
        // the time the window can be resized.
        viewer.placement.postponed.clientSize = client;
        return;
    }
    resize(viewer, sizeAround(viewer, client));
}

void fitPage(Viewer &viewer) {
    fitClient(viewer, viewer.layout.pageSize);
    if (viewer.isChild() || !mayMove(viewer)) return;
    const Rect place = placeOf(viewer);
    const Point corner = pulledBack(areaFor(viewer), place.topLeft(), place.size());
    if (corner != place.topLeft()) moveTo(viewer, corner);
}

// A lock doesn't stop this, since fitClient then keeps the room as a wish.
void keepRoom(Viewer &viewer, Size room) {
    if (viewer.told.hasBeenShown && !IsIconic(viewer.frame) && !IsZoomed(viewer.frame))
        fitClient(viewer, room);
}

Size pageSizeOf(engine::Value page) {
    engine::CallRecord own;
    const Point size = engine::MessageValue(CDBGETVALUE(own, page, engine::property::size)).point();
    return {utilities::PXTTOCXT(size.x), utilities::PYTTOCYT(size.y)};
}

void placeWindow(Program &program, Viewer &viewer, const engine::WindowDescription &description) {
    constexpr int explicitly = 0, centred_ = 2, pageSize = 3; // codes of sizes and positions
    Rect area = areaFor(viewer);
    // Icons stay in sight.
    if (!viewer.isChild()) area.bottom -= platform::GetSystemMetrics(platform::SM_CYICONSPACING);

    // Stays empty if the description asks for no particular size. An explicit size comes second
    // and so replaces that of the page in a centred window, while autoSize shuts it out.
    std::optional<Size> client;
    if (description.autoSize || description.clientSizeCode == pageSize ||
        description.positionCode == centred_)
        client = viewer.layout.pageSize;
    if (!description.autoSize && description.clientSizeCode == explicitly)
        client = {utilities::PXTTOCXT(description.clientSize.x),
                  utilities::PYTTOCYT(description.clientSize.y)};
    const bool isMain = &viewer == &program.viewers.main();
    if (client) fitClient(viewer, *client);
    // Read back after fitClient, because screen and book may have changed the size. Other windows
    // without a wanted size get theirs in the last step.
    const Size size = client || isMain ? placeOf(viewer).size() : Size();

    Point place{description.position.x, description.position.y};
    if (description.positionCode == centred_) {
        place = centred(areaFor(viewer), size);
    } else if (description.positionCode != explicitly && isMain) {
        place = placeOf(viewer).topLeft(); // it stays, if it can be seen there
        if (client) place = pulledBack(areaFor(viewer), place, size);
    } else if (description.positionCode != explicitly) {
        // Each one lies a caption further down than the one before, until there is no more room.
        Point &next = program.viewers.cascade[viewer.isChild()];
        const int step = platform::GetSystemMetrics(platform::SM_CYCAPTION);
        // With a caption of 20 and an area 300 high and wide enough, 0, 20, 40 and so on up to 260
        // are used; at 280 the check finds 320 > 300 and starts again at 0. Children and other
        // windows are counted separately.
        if (next.x + 2 * step > area.width() || next.y + 2 * step > area.height()) next = {};
        place = client ? pulledBack(area, next, size) : next;
        next = next + Point{step, step};
    }
    moveTo(viewer, place);
    // Without a wanted size the window fills what is left: in an area of 800 by 560 one at 40, 40
    // becomes 760 by 520.
    if (!client && !isMain)
        resize(viewer, {std::max(0, area.width() - place.x), std::max(0, area.height() - place.y)});
}

// ---- States ----

namespace {

// Callers must have set `placement.state` already, as the new name is read from there. The menu is
// trimmed in any case, but scripts hear nothing before the program runs and the viewer has been
// shown.
void tellState(Program &program, Viewer &viewer, WindowState before) {
    trimSystemMenu(viewer);
    if (program.phase != Program::Phase::running || !viewer.told.hasBeenShown) return;
    engine::CallRecord &call = program.runtime.call;
    const auto nameOf = [&](WindowState state) {
        return VALUETOSTRING(
            call, engine::Value::keyword(engine::keywordType::state, static_cast<uint16_t>(state)));
    };
    const engine::Value arguments[] = {nameOf(before), nameOf(viewer.placement.state)};
    tell(program, viewer, message::StateChanged, viewer.object, arguments);
}

void takePlace(Viewer &viewer) {
    if (!mayMove(viewer)) return;
    const Postponed wanted = viewer.placement.postponed; // these calls forget what they do
    if (wanted.clientSize) fitClient(viewer, *wanted.clientSize);
    if (wanted.size) resize(viewer, *wanted.size);
    if (wanted.position) moveTo(viewer, *wanted.position);
}

// How ShowWindow brings a window into a state.
int commandFor(WindowState state, bool activates) {
    switch (state) {
    case WindowState::maximized: return platform::SW_SHOWMAXIMIZED;
    case WindowState::minimized:
    case WindowState::lockMinimized:
        return activates ? platform::SW_SHOWMINIMIZED : platform::SW_SHOWMINNOACTIVE;
    default: return activates ? platform::SW_SHOWNORMAL : platform::SW_SHOWNOACTIVATE;
    }
}

void bringInto(Program &program, Viewer &viewer, WindowState state, bool activates) {
    // Recorded before ShowWindow, so that a noticeState running during that call finds no
    // difference and the change is told once, below.
    const WindowState before = std::exchange(viewer.placement.state, state);
    const Window active = platform::GetActiveWindow();
    ShowWindow(viewer.frame, commandFor(state, activates));
    // Maximizing has no command that leaves the window inactive, so the activation is taken back
    // afterwards.
    if (!activates && active != platform::GetActiveWindow()) SetActiveWindow(active);
    // Messages sent by ShowWindow may have led to the viewer being closed.
    if (!viewer.isOpen()) return;
    takePlace(viewer);
    if (before != state) tellState(program, viewer, before);
}

} // namespace

void setState(Program &program, Viewer &viewer, WindowState state) {
    if (state == WindowState::none) return;
    // A hidden window waits too, since ShowWindow would make it visible; show or doPostponed picks
    // the wish up.
    if (viewer.screen.isLocked || !IsWindowVisible(viewer.frame)) {
        viewer.placement.postponed.state = state;
        return;
    }
    bringInto(program, viewer, state, platform::GetActiveWindow() == viewer.frame);
}

void noticeState(Program &program, Viewer &viewer) {
    const bool isIcon = IsIconic(viewer.frame);
    // Windows knows one kind of icon, so lockMinimized would be lost here if minimized were
    // recorded.
    if (isIcon && viewer.placement.state == WindowState::lockMinimized) return;
    const WindowState now = isIcon                   ? WindowState::minimized
                            : IsZoomed(viewer.frame) ? WindowState::maximized
                                                     : WindowState::normal;
    const WindowState before = std::exchange(viewer.placement.state, now);
    if (before == now) return;
    if (isIcon) waitOnBehind(program, viewer);
    takePlace(viewer);
    tellState(program, viewer, before);
}

bool show(Program &program, Viewer &viewer, Showing how) {
    if (how != Showing::hidden && viewer.isClosing) return refuse(program, errorNumber::isBeingClosed);
    // Hiding counts as a decision as well, and so does a postponed call: showMainWindow then
    // leaves the window alone.
    if (&viewer == &program.viewers.main()) program.hasShownMain = true;
    if (viewer.screen.isLocked) {
        viewer.placement.postponed.showing = how;
        return true;
    }
    viewer.isHiddenWithProgram = false;
    if (how == Showing::hidden) {
        stopWaitingFor(program, viewer);
        ShowWindow(viewer.frame, platform::SW_HIDE);
    } else if (!IsWindowVisible(viewer.frame)) {
        // The wish is used up here, so a later show doesn't bring the same state back.
        const WindowState state =
            std::exchange(viewer.placement.postponed.state, std::nullopt).value_or(viewer.placement.state);
        bringInto(program, viewer, state, how == Showing::active);
        waitAgainFor(program, viewer);
        UpdateWindow(viewer.frame);
        catchNextClick(program);
    }
    if (viewer.isOpen() && viewer.tiling.edge != Edge::none) arrangeBeside(program, viewer);
    return true;
}

void showMainWindow(Program &program) {
    Viewer &main = program.viewers.main();
    if (std::exchange(program.hasShownMain, true)) return;
    // The book's wish counts more than that of whoever has started the program.
    if (main.screen.isLocked || main.placement.postponed.state)
        return void(show(program, main, Showing::active));
    ShowWindow(main.frame, program.start.show);
    UpdateWindow(main.frame);
}

// ---- Parents ----

bool setParent(Program &program, Viewer &viewer, Window parent) {
    constexpr uint16_t circular = 8323;
    if (parent && !IsWindow(parent))
        return refuse(program, errorNumber::noSuchWindow, int32_t{parent.number()});
    // Climbs from the new parent upwards. Putting A into B while B lies in A meets A on the way
    // and is refused.
    for (Window above = parent; above; above = GetParent(above))
        if (above == viewer.frame) return refuse(program, circular);
    if (viewer.screen.isLocked) {
        // An empty Window is a wish too, for no parent; the optional tells it from having no wish.
        viewer.placement.postponed.parent = parent;
        return true;
    }
    const Edge edge = viewer.tiling.edge;
    if (edge != Edge::none) tile(program, viewer, Edge::none);
    // In its new parent a child lies where it did in the old one.
    const Point place = placeOf(viewer).topLeft();
    SetWindowLong(viewer.frame, platform::GWW_HWNDPARENT, parent);
    if (viewer.isChild()) moveTo(viewer, place);
    if (edge != Edge::none) tile(program, viewer, edge);
    return true;
}

// Needs the lock to be off, or setParent and show would only store their wishes again. The parent
// comes first because a child's position counts from it, then what surrounds the page, then place
// and layout, so that the window is complete when it is shown.
void doPostponed(Program &program, Viewer &viewer) {
    Postponed &wanted = viewer.placement.postponed;
    if (const auto parent = std::exchange(wanted.parent, std::nullopt)) setParent(program, viewer, *parent);
    // Copied before frame, menu and status bar change, because a resize on the way clears both
    // wishes.
    const auto size = wanted.size, clientSize = wanted.clientSize;
    if (wanted.frame) takeFrame(viewer);
    if (wanted.menuBar) updateMenuBar(viewer);
    if (const auto shows = std::exchange(wanted.statusBar, std::nullopt)) showStatusBar(viewer, *shows);
    // These have kept the room of the page, unless somebody wants another.
    if (size || clientSize) wanted.size = size, wanted.clientSize = clientSize;
    takePlace(viewer);
    if (std::exchange(wanted.layout, false)) {
        // Its pixels don't lie where the effect has shown them.
        const platform::WholePicture picture;
        layOut(viewer);
        InvalidateRect(viewer.client, std::nullopt, false);
        UpdateWindow(viewer.client);
    }
    if (const auto showing = std::exchange(wanted.showing, std::nullopt)) show(program, viewer, *showing);
    // A window that is still hidden keeps its wished state until show uses it.
    if (!viewer.isOpen() || !IsWindowVisible(viewer.frame)) return;
    if (const auto state = std::exchange(wanted.state, std::nullopt)) setState(program, viewer, *state);
}

} // namespace app
