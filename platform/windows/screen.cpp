#include "platform/windows/screen.h"

#include "platform/drawing.h"
#include "platform/frames/look.h"
#include "platform/host.h"
#include "platform/machine.h"
#include "platform/tasks.h"
#include "platform/windows/caret.h"
#include "platform/windows/painter.h"
#include "platform/windows/tree.h"

#include <utility>

namespace platform {
namespace {

struct ScreenChanges {
    bool prepared = false;
    std::vector<Rect> boxes;
};

} // namespace

void prepareScreen() {
    if (std::exchange(shared<ScreenChanges>().prepared, true)) return;
    Surface &screen = screenSurface();
    screen.beforeDrawing = takeCaretOff;
    screen.afterDrawing = [](const Rect &touched) {
        noteScreenChange(touched);
        putCaretBack();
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
    // What was not there before is damage; windows that filled the screen go on doing so.
    uncover(screen, Boxes(screen.rect) - Boxes(before));
    for (const Window top : childrenOf(screen)) {
        const WindowRecord *record = findWindow(top);
        if (!record) continue;
        if (record->rect == before) {
            SetWindowPos(top, {}, 0, 0, size.width, size.height, SWP_NOZORDER | SWP_NOACTIVATE);
        } else if (record->style & WS_MAXIMIZE) {
            const SizeLimits limits = sizeLimits(top);
            SetWindowPos(top, {}, limits.maximisedPlace.x, limits.maximisedPlace.y, limits.maximised.width,
                         limits.maximised.height, SWP_NOZORDER | SWP_NOACTIVATE);
        }
    }
}

} // namespace platform
