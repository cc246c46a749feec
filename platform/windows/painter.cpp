/*
 * Turns damage, the parts of windows that have to be drawn again, into WM_PAINT, and opens
 * contexts that are limited to what is visible. nextPainting finds a damaged window; BeginPaint
 * moves the damage from the window's record into the context as its update area, and EndPaint
 * releases the context. Open contexts are listed, so that refreshContexts can correct them after
 * windows have changed. A message may destroy windows, so code that needs a record after sending
 * one looks it up again by its handle.
 */
#include "platform/windows/painter.h"

#include "platform/drawing.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/monitors.h"
#include "platform/regions.h"
#include "platform/surface.h"
#include "platform/windows/saved_pixels.h"
#include "platform/windows/screen.h"
#include "platform/windows/tree.h"

#include <algorithm>
#include <utility>

namespace platform {
namespace {

// Decides where a context's 0, 0 lies: at the corner of the client area, of the whole window with
// its frame, or of the screen.
enum class Part { client, window, screen };

// What is needed to work out a context's area again while somebody holds it.
struct OpenContext {
    DeviceContext context;
    Window window;
    Task task;
    Part part;
    std::optional<Boxes> update; // BeginPaint: from the client's corner
    unsigned areaChanges = 0;    // of the window, when the context last learned its area
    // Noted with areaChanges; refreshContexts compares both with the window's present state.
    bool heldBack = false;
};

struct OpenContexts {
    std::vector<OpenContext> list;
};

std::vector<OpenContext> &openContexts() {
    return shared<OpenContexts>().list;
}

// Who draws while the window is locked will have to draw again.
void missDrawing(const WindowRecord &window, const Boxes &visible) {
    const WindowRecord *locked = findWindow(tree().locked);
    if (locked && isInside(window, *locked)) tree().missed |= visible;
}

// Also notes what the context has learned, so that refreshContexts knows when to tell it again.
DrawingArea areaOf(OpenContext &open) {
    // The origin is the corner of the main monitor, but the whole surface may be drawn on, also
    // what lies left of or above it.
    if (open.part == Part::screen) return {onSurface(Point()), Boxes(screenSurface().box())};
    // The window must exist: callers check that first.
    WindowRecord &window = *findWindow(open.window);
    const bool client = open.part == Part::client;
    const Point corner = client ? window.client.topLeft() : window.rect.topLeft();
    Boxes visible = client ? visibleClient(window) : visibleArea(window);
    // The update area counts from the client's corner, so it moves along with the window.
    if (open.update) visible &= movedBy(*open.update, corner);
    open.areaChanges = window.areaChanges;
    open.heldBack = isHeldBack(window);
    // The context stays open with an empty area, so drawing has no effect. What it could have
    // reached is noted for a locked window before it is emptied.
    if (open.heldBack) {
        missDrawing(window, visible);
        visible = Boxes();
    }
    return {onSurface(corner), onSurface(std::move(visible))};
}

DeviceContext openWindowContext(Window window, Part part, std::optional<Boxes> update = std::nullopt) {
    WindowRecord *record = findWindow(window);
    // Whoever gets a context may draw, and pixels saved from this place would then be out of date.
    if (record) spoilSavedPixels(*record, record->rect);
    // A class may want one context that keeps its state. It lives as long as the window, whoever asks first.
    const bool own = record && part == Part::client && record->windowClass->data.style & CS_OWNDC;
    OpenContext opened{{}, window, own ? record->task : GetCurrentTask(), part, std::move(update)};
    // An own context that is open already is given its new area in place, which keeps its state.
    // The search relies on it being in the list as long as the record names it.
    if (own && record->ownContext) {
        auto &all = openContexts();
        const auto known = std::find_if(all.begin(), all.end(), [&](const OpenContext &each) {
            return each.context == record->ownContext;
        });
        // Without an update area, as from GetDC, this also lifts the limit that an earlier
        // BeginPaint has set.
        known->update = std::move(opened.update);
        setDrawingArea(known->context, areaOf(*known));
        return known->context;
    }
    opened.context = openContext(screenSurface(), areaOf(opened), window);
    if (own) record->ownContext = opened.context;
    // The copy is made after areaOf has filled in areaChanges and heldBack; otherwise the next
    // refresh would compare with the defaults.
    if (opened.context) openContexts().push_back(opened);
    return opened.context;
}

template<class Condition>
void closeIf(Condition condition) {
    std::erase_if(openContexts(), [&](const OpenContext &open) {
        if (!condition(open)) return false;
        closeContext(open.context);
        return true;
    });
}

// Has the damaged part of the frame painted, if there is one. The damage is taken out before the
// message goes out, so whatever is damaged meanwhile is kept for the next time.
void mendFrame(Window window) {
    WindowRecord &record = *findWindow(window);
    const Boxes damage = std::exchange(record.frameDamage, {});
    if (damage.empty()) return;
    // The frame is the window without its client area. Both sides of the comparison below are in
    // screen coordinates, while frameDamage counts from the window's corner.
    const Boxes frame = Boxes(record.rect) - Boxes(record.client);
    const Boxes where = movedBy(damage, record.rect.topLeft());
    if (where == frame) {
        // For WM_NCPAINT a 1 in place of a region means the whole frame.
        SendMessage(window, WM_NCPAINT, 1);
        return;
    }
    const Region region = createRegion(where);
    SendMessage(window, WM_NCPAINT, region);
    // The region lives for this one message; a procedure must not keep it.
    DeleteObject(region);
}

// True: the window's procedure has to paint. Frames alone and icons are painted at once.
bool needsPaint(Window window) {
    WindowRecord *record = findWindow(window);
    // Damage of a window that is held back stays in its record until goOnPainting asks for it.
    if (!record || isHeldBack(*record) || !dropHiddenDamage(*record)) return false;
    if (record->damage.empty()) return mendFrame(window), false;
    // An iconic window whose class has no icon paints itself, like an open one.
    if (!record->isIconic() || !record->icon()) return true;
    // The icon of a class stands for the window; its procedure would draw what the open window shows.
    DefWindowProc(window, WM_PAINT, 0, 0);
    return false;
}

// The first window in painting order that needs WM_PAINT.
template<class Wanted>
Window firstDamaged(const std::vector<Window> &windows, const Wanted &wanted) {
    for (const Window window : windows) {
        if (wanted(window) && needsPaint(window)) return window;
        // Looked up after needsPaint, which may have run procedures that destroyed the window.
        const WindowRecord *record = findWindow(window);
        if (!record || !record->isVisible() || record->isIconic() || record->children.empty()) continue;
        // The children are searched even if the window itself is not wanted, as they may belong to
        // another task or match the filter on their own.
        if (const Window child = firstDamaged(childrenOf(*record), wanted)) return child;
    }
    return {};
}

} // namespace

std::optional<Message> nextPainting(MessageQueue &queue, const MessageFilter &filter) {
    if (!queue.damaged || !filter.takes(WM_PAINT)) return std::nullopt;
    // Cleared before the search, not after it: frames painted on the way run procedures, which may
    // cause new damage that must set it again.
    queue.damaged = false;
    const Window window = firstDamaged(childrenOf(tree().screen), [&](Window candidate) {
        return GetWindowTask(candidate) == queue.task && filter.takes(candidate);
    });
    // Damage stays until it has been painted, and a filter may have passed some over.
    if (window || filter.window) queue.damaged = true;
    if (!window) return std::nullopt;
    return Message{window, WM_PAINT, 0, 0, messageTime(), GetCursorPos()};
}

void refreshContexts() {
    for (OpenContext &open : openContexts()) {
        // A context of the screen has no window and keeps its area.
        const WindowRecord *window = findWindow(open.window);
        if (window && (window->areaChanges != open.areaChanges || isHeldBack(*window) != open.heldBack))
            setDrawingArea(open.context, areaOf(open));
    }
}

void closeContexts(Window window) {
    closeIf([&](const OpenContext &open) { return open.window == window; });
}

// An own context carries the task of its window, so it outlives another task that was the first to
// ask for it.
void closeContexts(Task task) {
    closeIf([&](const OpenContext &open) { return open.task == task; });
}

// ---- platform/painting.h ----

DeviceContext BeginPaint(Window window, PaintData &paint) {
    paint = {};
    if (!IsWindow(window)) return {};
    HideCaret(window);
    WindowRecord *record = findWindow(window);
    // Done before and after the frame is mended, because the frame's procedure may move or cover
    // windows.
    dropHiddenDamage(*record);
    mendFrame(window);
    if (!(record = findWindow(window))) return {};
    dropHiddenDamage(*record);
    // Taken out before anybody paints, so damage that arises during painting leads to another
    // WM_PAINT. If it stayed, the same WM_PAINT would come again and again.
    const Boxes damage = std::exchange(record->damage, {});
    const bool erase = std::exchange(record->erase, false);
    const bool isIcon = record->isIconic() && record->icon();
    // It paints over its children, also over those that have just been painted by themselves.
    if (!(record->style & WS_CLIPCHILDREN))
        for (WindowRecord *child : record->children)
            damageWindow(*child, movedBy(damage, record->client.topLeft()), true);
    // The bounds may be larger than the damage: squares at 10 to 20 and 30 to 40 give 10 to 40,
    // while the context lets just the two squares be drawn on.
    paint.rect = damage.bounds();
    paint.context = openWindowContext(window, Part::client, damage);
    // Sent once the context is open, since the procedure erases with it. An answer of 0 means that
    // it has not erased, and paint.erase leaves that to the painter.
    if (erase) paint.erase = !SendMessage(window, isIcon ? WM_ICONERASEBKGND : WM_ERASEBKGND, paint.context);
    return paint.context;
}

void EndPaint(Window window, const PaintData &paint) {
    ReleaseDC(window, paint.context);
    ShowCaret(window);
}

DeviceContext GetDC(Window window) {
    if (!window) return openWindowContext(window, Part::screen);
    return IsWindow(window) ? openWindowContext(window, Part::client) : DeviceContext();
}

DeviceContext GetWindowDC(Window window) {
    if (!window) return openWindowContext(window, Part::screen);
    return IsWindow(window) ? openWindowContext(window, Part::window) : DeviceContext();
}

bool ReleaseDC(Window window, DeviceContext context) {
    auto &all = openContexts();
    // Context and window must belong together; a context returned for the wrong window stays open.
    const auto open = std::find_if(all.begin(), all.end(), [&](const OpenContext &each) {
        return each.context == context && each.window == window;
    });
    if (!context || open == all.end()) return false;
    const WindowRecord *record = findWindow(window);
    if (record && record->ownContext == context) {
        // An own context is not closed here. Giving up the update area lets it draw on the whole
        // visible client area again.
        if (std::exchange(open->update, std::nullopt)) setDrawingArea(context, areaOf(*open));
        return true;
    }
    closeContext(context);
    all.erase(open);
    return true;
}

namespace {

// A rectangle or region in client coordinates as pixels of the screen; nothing stands for the whole client
// area.
Boxes onScreen(const WindowRecord &window, const std::optional<Boxes> &where) {
    return where ? movedBy(*where, window.origin()) & Boxes(window.client) : Boxes(window.client);
}

void invalidate(Window window, const std::optional<Boxes> &where, bool erase) {
    if (WindowRecord *record = findWindow(window)) {
        const Boxes damage = onScreen(*record, where);
        spoilSavedPixels(*record, damage.bounds());
        damageClient(*record, damage, erase);
    } else if (!window) {
        // An empty handle means the screen itself; the handle of a window that is gone does
        // nothing.
        uncover(tree().screen, onScreen(tree().screen, where));
    }
}

void validate(Window window, const std::optional<Boxes> &where) {
    WindowRecord *record = findWindow(window);
    if (!record) return;
    // Damage and argument both count from the client's corner, so neither has to be moved.
    record->damage = where ? record->damage - *where : Boxes();
    // With nothing left to paint there is nothing left to erase. If this stayed set, the next
    // damage would be erased although nobody had asked for it.
    if (record->damage.empty()) record->erase = false;
}

std::optional<Boxes> boxesOf(const std::optional<Rect> &rect) {
    return rect ? std::optional(Boxes(*rect)) : std::nullopt;
}

// A stale region is an empty one.
std::optional<Boxes> boxesOf(Region region) {
    // Nothing means the whole client area to the callers, so a stale handle must not end up here,
    // or it would damage everything.
    if (!region) return std::nullopt;
    const Boxes *boxes = regionBoxes(region);
    return boxes ? *boxes : Boxes();
}

} // namespace

void InvalidateRect(Window window, std::optional<Rect> rect, bool erase) {
    invalidate(window, boxesOf(rect), erase);
}

void InvalidateRgn(Window window, Region region, bool erase) {
    invalidate(window, boxesOf(region), erase);
}

void ValidateRect(Window window, std::optional<Rect> rect) {
    validate(window, boxesOf(rect));
}

Rect GetUpdateRect(Window window, bool erase) {
    WindowRecord *record = findWindow(window);
    if (!record) return {};
    dropHiddenDamage(*record);
    // Noted before the procedure erases, because it may change the damage or destroy the window.
    const Rect bounds = record->damage.bounds();
    if (erase && record->erase) {
        const DeviceContext context = openWindowContext(window, Part::client, record->damage);
        const bool erased = SendMessage(window, WM_ERASEBKGND, context);
        ReleaseDC(window, context);
        // The damage itself stays, and a procedure that has not erased is asked again by
        // BeginPaint.
        if (erased && (record = findWindow(window))) record->erase = false;
    }
    return bounds;
}

void UpdateWindow(Window window) {
    // Each window is asked once: a procedure that leaves its damage would otherwise be asked for ever.
    if (needsPaint(window)) SendMessage(window, WM_PAINT);
    const WindowRecord *record = findWindow(window);
    if (!record || !record->isVisible() || record->isIconic()) return;
    // Children come after their parent, since its BeginPaint may have damaged them.
    for (const Window child : childrenOf(*record)) UpdateWindow(child);
}

// Opens a hole in the window, has everything behind it painted there at once, and closes the hole
// again. The part counts from the window's own corner. The window's pixels there are lost and it
// gets no damage for them, so the caller has to draw them.
void PaintBelow(Window window, const Rect &part) {
    WindowRecord *record = findWindow(window);
    // A hole that is still open means that a procedure called from below has come back here; a
    // second one would end the first too early.
    if (!record || !IsRectEmpty(record->showsThrough)) return;
    Rect place = part;
    OffsetRect(place, record->rect.left, record->rect.top);
    const Boxes where = Boxes(place) & visibleArea(*record);
    if (where.empty()) return;
    const auto showThrough = [](WindowRecord &on, const Rect &here) {
        // The order counts: first the hole, then the stored areas are given up, and last the open
        // contexts learn their new ones.
        on.showsThrough = here;
        forgetAreas(on, on.rect);
        refreshContexts();
    };
    showThrough(*record, place);
    WindowRecord &parent = *record->parent;
    std::vector<Window> behind;
    if (&parent == &tree().screen) {
        // The screen has no procedure to ask, so its background is painted directly.
        paintBackground(where & visibleClient(parent));
    } else if (parent.style & WS_CLIPCHILDREN) { // others would have this window painted again
        damageClient(parent, where, true);
        behind.push_back(parent.window);
    }
    // The siblings after this one in the list lie behind it.
    for (WindowRecord *const sibling : std::span(parent.children).subspan(orderOf(*record) + 1)) {
        damageWindow(*sibling, where, true);
        behind.push_back(sibling->window);
    }
    // Painting starts after the list of siblings has been walked, because procedures may change
    // it; from here on there are just handles.
    for (const Window below : behind) UpdateWindow(below);
    if ((record = findWindow(window))) showThrough(*record, {});
}

// ---- Painting that is held back ----

namespace {

// Damage stays while painting is held back; now its tasks look for it again.
void goOnPainting(const WindowRecord &window) {
    // Contexts get their area back before the tasks are told to paint.
    refreshContexts();
    // Children may belong to other tasks, so the task of every window below is told.
    paintNeeded(window.task);
    for (const WindowRecord *child : window.children) goOnPainting(*child);
}

} // namespace

void setRedraw(Window window, bool on) {
    WindowRecord *record = findWindow(window);
    if (!record || record->redraw == on) return;
    // Set before the contexts are refreshed, or they would still find the window held back.
    record->redraw = on;
    goOnPainting(*record);
}

bool LockWindowUpdate(Window window) {
    WindowTree &all = tree();
    WindowRecord *record = findWindow(window);
    // One window can be locked at a time: locking fails if there is one already or the window does
    // not exist, unlocking fails if there is none.
    if (window ? all.locked || !record : !all.locked) return false;
    // Exchanged before anything is refreshed, because areas depend on which window is locked.
    const Window before = std::exchange(all.locked, window);
    const Boxes missed = std::exchange(all.missed, {});
    // When unlocking, the record is that of the window which was locked. It may be gone by now,
    // and then there is nothing to paint.
    if (!record) record = findWindow(before);
    if (!record) return true;
    if (!window) damageWindow(*record, missed, true);
    goOnPainting(*record);
    return true;
}

} // namespace platform
