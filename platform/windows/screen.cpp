#include "platform/windows/screen.h"

#include "platform/drawing.h"
#include "platform/frames/look.h"
#include "platform/host.h"
#include "platform/machine.h"
#include "platform/tasks.h"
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

// After the screen had another size: windows that filled it go on doing so, and what showed of the others
// stays in reach.
void fitIntoScreen(Window top, const Rect &before) {
    WindowRecord *record = findWindow(top);
    if (!record || record->isChild()) return; // titles of icons go with them
    const Rect &room = tree().screen.rect;
    const auto inReach = [&](Rect rect) {
        Rect shown;
        if (!IntersectRect(shown, rect, before)) return rect;
        const Point way = movedInto(shown, room).topLeft() - shown.topLeft();
        OffsetRect(rect, way.x, way.y);
        return rect;
    };
    const auto put = [&](const Rect &rect) {
        SetWindowPos(top, {}, rect.left, rect.top, rect.width(), rect.height(),
                     SWP_NOZORDER | SWP_NOACTIVATE);
    };
    if (record->style & sizeStates) record->normalPlace = inReach(record->normalPlace);
    if (record->style & WS_MAXIMIZE) {
        const SizeLimits limits = sizeLimits(top);
        const Point corner = limits.maximisedPlace;
        put({corner.x, corner.y, corner.x + limits.maximised.width, corner.y + limits.maximised.height});
    } else if (record->isIconic()) {
        if (inReach(record->rect) != record->rect) put(freeIconPlace(*record));
    } else {
        put(record->rect == before ? room : inReach(record->rect));
    }
}

} // namespace

void prepareScreen() {
    if (std::exchange(shared<ScreenChanges>().prepared, true)) return;
    Surface &screen = screenSurface();
    screen.beforeDrawing = [](const Rect &touched) {
        takeCarriedOff(touched);
        takeCaretOff(touched);
    };
    screen.afterDrawing = [](const Rect &touched) {
        noteScreenChange(touched);
        putCaretBack();
        putCarriedBack();
        giveHostItsTurn();
    };
    paintBackground(Boxes(screen.box()));
}

void paintBackground(const Boxes &where) {
    if (where.empty()) return;
    const DeviceContext context = openContext(screenSurface(), {{0, 0}, where});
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
    return changes & Boxes(screenSurface().box());
}

void resizeScreen(Size size) {
    WindowRecord &screen = tree().screen;
    const Rect before = screen.rect;
    if (size == before.size() || size.width <= 0 || size.height <= 0) return;
    {
        const CaretPause pause;
        screenSurface().resize(size);
        screen.rect = screen.client = screenSurface().box();
        forgetAll(screen);
        refreshContexts();
    }
    noteScreenChange(screen.rect);
    uncover(screen, Boxes(screen.rect) - Boxes(before)); // what was not there is damage
    for (const Window top : childrenOf(screen)) fitIntoScreen(top, before);
}

} // namespace platform
