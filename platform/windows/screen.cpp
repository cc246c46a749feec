/*
 * Looks after the composed screen as one surface. Hooks around each drawing take the caret and
 * what is carried off the pixels, note the touched box and put both back. The noted boxes gather
 * in shared state until takeScreenChanges empties it. When the monitors change, the surface gets
 * its new size first, then damage is spread, and last the top windows are fitted into their new
 * rooms.
 */
#include "platform/windows/screen.h"

#include "platform/drawing.h"
#include "platform/frames/look.h"
#include "platform/host.h"
#include "platform/machine.h"
#include "platform/monitors.h"
#include "platform/tasks.h"
#include "platform/windows/activation.h"
#include "platform/windows/caret.h"
#include "platform/windows/painter.h"
#include "platform/windows/positions.h"

#include <utility>

namespace platform {
namespace {

struct ScreenChanges {
    bool prepared = false;
    std::vector<Rect> boxes;
};

// After the monitors have changed: windows that filled theirs go on doing so, and what showed of the others
// stays in reach.
void fitIntoMonitor(Window top, const std::vector<Monitor> &before) {
    WindowRecord *record = findWindow(top);
    if (!record || record->isChild()) return; // titles of icons go with them
    // A rectangle equal to its old room becomes the new room. One that was wholly out of sight
    // stays as it is. Otherwise the part that showed is moved into the new room and the whole
    // rectangle goes the same way, so its size is kept.
    const auto inReach = [&](Rect rect) {
        const Rect old = roomAround(rect, before);
        Rect room = roomAround(rect), shown;
        if (rect == old) return room;
        if (!IntersectRect(shown, rect, old)) return rect;
        const Point way = movedInto(shown, room).topLeft() - shown.topLeft();
        OffsetRect(rect, way.x, way.y);
        return rect;
    };
    const auto put = [&](const Rect &rect) {
        SetWindowPos(top, {}, rect.left, rect.top, rect.width(), rect.height(),
                     SWP_NOZORDER | SWP_NOACTIVATE);
    };
    // An icon or a maximised window stands elsewhere now, but its normal place must be in reach
    // when it opens again.
    if (record->style & sizeStates) record->normalPlace = inReach(record->normalPlace);
    if (record->style & WS_MAXIMIZE) {
        const SizeLimits limits = sizeLimits(top);
        const Point corner = limits.maximisedPlace;
        put({corner.x, corner.y, corner.x + limits.maximised.width, corner.y + limits.maximised.height});
    } else if (record->isIconic()) {
        if (inReach(record->rect) != record->rect) put(freeIconPlace(*record));
    } else {
        put(inReach(record->rect));
    }
}

} // namespace

void prepareScreen() {
    // The flag is set before the work, so a call from within it would return at once.
    if (std::exchange(shared<ScreenChanges>().prepared, true)) return;
    Surface &screen = screenSurface();
    screen.beforeDrawing = [](const Rect &touched) {
        takeCarriedOff(onScreen(touched));
        takeCaretOff(onScreen(touched));
    };
    // Put back in the reverse order of taking off, so what is carried ends up above the caret.
    screen.afterDrawing = [](const Rect &touched) {
        noteScreenChange(onScreen(touched));
        putCaretBack();
        putCarriedBack();
        giveHostItsTurn();
    };
    paintBackground(Boxes(onScreen(screen.box())));
}

void paintBackground(const Boxes &where) {
    if (where.empty()) return;
    // The origin lets the fill use screen coordinates. It covers the bounds, and the clip keeps it
    // to `where`.
    const DeviceContext context = openContext(screenSurface(), {onSurface(Point()), onSurface(where)});
    FillRect(context, where.bounds(), systemBrush(COLOR_BACKGROUND));
    closeContext(context);
}

void noteScreenChange(const Rect &touched) {
    auto &boxes = shared<ScreenChanges>().boxes;
    // Most calls draw near the one before. Many boxes far apart are shown together.
    constexpr size_t most = 32;
    if (!boxes.empty()) {
        Rect &last = boxes.back();
        Rect common, both;
        UnionRect(both, last, touched);
        // Boxes 0,0,10,10 and 5,5,20,20 become 0,0,20,20. With the list full, the last box grows
        // by whatever comes, so no change is lost.
        if (IntersectRect(common, last, touched) || boxes.size() == most) {
            last = both;
            return;
        }
    }
    boxes.push_back(touched);
}

Boxes takeScreenChanges() {
    Boxes changes;
    for (const Rect &box : std::exchange(shared<ScreenChanges>().boxes, {})) changes |= Boxes(box);
    return changes & Boxes(tree().screen.rect);
}

void changeMonitors(std::vector<Monitor> now) {
    // A copy, because fitIntoMonitor still needs the old rooms after setMonitors.
    const std::vector<Monitor> before = monitors();
    if (now.empty() || now == before) return;
    cancelCapture(); // an open menu would stay where its window was
    WindowRecord &screen = tree().screen;
    const Rect bounds = screen.rect;
    setMonitors(std::move(now));
    {
        const CaretPause pause;
        screenSurface().resize(screenBounds().size());
        screen.rect = screen.client = screenBounds();
        forgetAll(screen);
        refreshContexts();
    }
    noteScreenChange(screen.rect);
    // What was not there is damage, and all of it when the pixels have other places now.
    const bool stays = screen.rect.topLeft() == bounds.topLeft();
    // Growing from 1024 to 1280 in width with the corner at 0,0 uncovers just the strip from 1024
    // on. A new monitor to the left moves the corner, so all is uncovered.
    uncover(screen, stays ? Boxes(screen.rect) - Boxes(bounds) : Boxes(screen.rect));
    for (const Window top : childrenOf(screen)) fitIntoMonitor(top, before);
}

} // namespace platform
