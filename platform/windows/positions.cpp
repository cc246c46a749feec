#include "platform/windows/positions.h"

#include "platform/default_work.h"
#include "platform/menus/menu_tracking.h"
#include "platform/metrics.h"
#include "platform/monitors.h"
#include "platform/surface.h"
#include "platform/windows/activation.h"
#include "platform/windows/caret.h"
#include "platform/windows/input_queue.h"
#include "platform/windows/painter.h"
#include "platform/windows/saved_pixels.h"

#include <algorithm>

namespace platform {
namespace {

Rect movedBy(Rect rect, Point by) {
    OffsetRect(rect, by.x, by.y);
    return rect;
}

void moveScreenPixels(Boxes area, Point by) {
    Surface &screen = screenSurface();
    area = onSurface(std::move(area));
    Rect touched = area.bounds();
    UnionRect(touched, touched, movedBy(touched, by));
    const PixelAccess access(screen, touched);
    screen.movePixels(area, by.x, by.y);
}

// What of the window's pixels is still right at its new place, and how far it has to move there.
struct Kept {
    Boxes there;
    Point by;
};
Kept keptPixels(const WindowRecord &window, const Boxes &before, const Boxes &after, const Rect &oldRect,
                const Rect &oldClient, unsigned flags) {
    const Rect &rect = window.rect, &client = window.client;
    Kept kept;
    if (rect.size() == oldRect.size() && !(flags & SWP_FRAMECHANGED)) {
        kept.by = rect.topLeft() - oldRect.topLeft();
        kept.there = before;
    } else {
        const uint32_t style = window.windowClass->data.style;
        if ((style & CS_HREDRAW && client.width() != oldClient.width()) ||
            (style & CS_VREDRAW && client.height() != oldClient.height()))
            return kept;
        kept.by = client.topLeft() - oldClient.topLeft();
        kept.there = before & Boxes(oldClient);
    }
    // Siblings that nothing cuts out have left their pixels in those of the window.
    if (!isTopLevel(window))
        for (const WindowRecord *sibling : window.parent->children)
            if (sibling != &window && sibling->isVisible()) kept.there -= Boxes(sibling->rect);
    kept.there.move(kept.by.x, kept.by.y);
    kept.there &= after;
    // Parents that have still to paint themselves there will paint over the window.
    for (WindowRecord *parent = window.parent; parent; parent = parent->parent) {
        Boxes damage = parent->damage;
        damage.move(parent->client.left, parent->client.top);
        if (!damage.empty()) kept.there -= damage & visibleClient(*parent);
    }
    if (rect.size() != oldRect.size() || flags & SWP_FRAMECHANGED) kept.there &= Boxes(client);
    return kept;
}

} // namespace

void place(WindowRecord &window, const Rect &rect, const Rect &client, std::optional<size_t> order,
           unsigned flags) {
    const CaretPause pause;
    const bool wasShown = isShown(window) && !window.appearing;
    const Boxes before = wasShown ? visibleArea(window) : Boxes();
    const Rect oldRect = window.rect, oldClient = window.client;
    Rect touched;
    UnionRect(touched, oldRect, rect);
    spoilSavedPixels(window, touched);
    if (flags & SWP_SHOWWINDOW) savePixels(window, rect);

    window.rect = rect;
    window.client = client;
    const Point shifted = client.topLeft() - oldClient.topLeft();
    if (shifted != Point())
        for (WindowRecord *child : window.children) shift(*child, shifted.x, shifted.y);
    if (order && *order != orderOf(window)) {
        WindowRecord &parent = *window.parent;
        unlink(window);
        link(window, parent, *order);
    }
    if (flags & SWP_HIDEWINDOW) window.style &= ~WS_VISIBLE;
    if (flags & SWP_SHOWWINDOW) window.appearing = false;
    forgetAreas(window, touched);

    const Boxes after = isShown(window) && !window.appearing ? visibleArea(window) : Boxes();
    const bool changed = before != after || oldRect != rect || oldClient != client;
    if (!(flags & SWP_NOREDRAW) && (changed || flags & SWP_FRAMECHANGED)) {
        Kept kept;
        if (wasShown && !isHeldBack(window) && !(flags & SWP_NOCOPYBITS))
            kept = keptPixels(window, before, after, oldRect, oldClient, flags);
        if (kept.by != Point() && !kept.there.empty()) {
            Boxes source = kept.there;
            source.move(-kept.by.x, -kept.by.y);
            moveScreenPixels(source, kept.by);
        }
        damageWindow(window, after - kept.there, true);
        uncover(*window.parent, restoreSavedPixels(window, before - after));
    }
    refreshContexts();
    if (changed) sceneChanged(touched);
}

// ---- Order ----

namespace {

// The top-level windows that belong to a window, directly or through others, from the front to the back.
std::vector<WindowRecord *> ownedBy(const WindowRecord &window) {
    std::vector<WindowRecord *> owned;
    for (WindowRecord *const top : tree().screen.children)
        if (isOwnedBy(*top, window)) owned.push_back(top);
    return owned;
}

void setOrder(WindowRecord &window, size_t order) {
    if (order != orderOf(window)) place(window, window.rect, window.client, order, 0);
}

// A window goes to its place in the order, and those that it owns stay before it.
void stack(WindowRecord &window, ZOrder order) {
    if (isTopLevel(window)) {
        const auto owned = ownedBy(window);
        const auto mark = [&](WindowRecord &marked) {
            marked.extendedStyle =
                (marked.extendedStyle & ~WS_EX_TOPMOST) | (order.topmost ? WS_EX_TOPMOST : 0);
        };
        mark(window);
        for (WindowRecord *popup : owned) {
            if (order.topmost) mark(*popup);
            if (orderOf(*popup) >= order.index && orderOf(window) > order.index) {
                setOrder(*popup, order.index);
                ++order.index;
            }
        }
    }
    setOrder(window, order.index);
}

// Nobody covers what the user is asked while all programs wait for the answer.
ZOrder behindQuestions(const WindowRecord &window, ZOrder order) {
    if (!isTopLevel(window) || window.staysInFront) return order;
    size_t place = 0;
    for (const WindowRecord *const other : window.parent->children) {
        if (other == &window) continue;
        ++place;
        if (isQuestionToAll(*other) && !isOwnedBy(window, *other)) order.index = std::max(order.index, place);
    }
    return order;
}

// Topmost windows stand before all others while they can be used: those that wait for a dialog don't cover
// it. And a window stands before its owner. Where the desktop has put an ordinary one before topmost ones,
// the next one comes before that.
ZOrder withinLimits(const WindowRecord &window, ZOrder order) {
    if (!isTopLevel(window)) return order;
    const auto &siblings = window.parent->children;
    const auto ordinary = std::ranges::find_if(siblings, [&](const auto *other) {
        return other != &window && !(other->extendedStyle & WS_EX_TOPMOST);
    });
    const auto topmost =
        static_cast<size_t>(std::count_if(siblings.begin(), ordinary, [&](const auto *other) {
            return other != &window && !(other->style & WS_DISABLED);
        }));
    order.index = order.topmost ? std::min(order.index, topmost) : std::max(order.index, topmost);
    const size_t own = orderOf(window);
    if (const WindowRecord *owner = findWindow(window.owner))
        order.index = std::min(order.index, orderOf(*owner) - (own < orderOf(*owner)));
    return behindQuestions(window, order);
}

} // namespace

ZOrder wantedOrder(const WindowRecord &window, Window insertAfter) {
    const auto &siblings = window.parent->children;
    const size_t own = orderOf(window); // beyond the end for a window that is not linked yet
    const size_t others = siblings.size() - (own < siblings.size());
    ZOrder order{0, isTopLevel(window) && window.extendedStyle & WS_EX_TOPMOST};
    if (insertAfter == HWND_BOTTOM) {
        order = {others, false};
    } else if (insertAfter == HWND_TOPMOST) {
        order.topmost = isTopLevel(window);
    } else if (insertAfter == HWND_NOTOPMOST) {
        if (!order.topmost) order.index = own;
        order.topmost = false;
    } else if (const WindowRecord *sibling = findWindow(insertAfter);
               sibling && sibling->parent == window.parent) {
        order.index = orderOf(*sibling) + (sibling != &window && orderOf(*sibling) < own);
    } else if (insertAfter != HWND_TOP) {
        order.index = own; // that sibling has gone meanwhile
    }
    return withinLimits(window, order);
}

void bringToFront(WindowRecord &window) {
    stack(window, wantedOrder(window, HWND_TOP));
}

void bringBeforeAll(WindowRecord &window) {
    stack(window, behindQuestions(window, {0, bool(window.extendedStyle & WS_EX_TOPMOST)}));
}

void backToTop(WindowRecord &window) {
    if (isTopLevel(window) && window.extendedStyle & WS_EX_TOPMOST)
        stack(window, withinLimits(window, {window.parent->children.size(), true}));
}

Rect movedInto(Rect rect, const Rect &room) {
    OffsetRect(rect, std::min(room.right - rect.right, 0), std::min(room.bottom - rect.bottom, 0));
    OffsetRect(rect, std::max(room.left - rect.left, 0), std::max(room.top - rect.top, 0));
    return rect;
}

// ---- Frames and limits ----

WindowRecord *layOutFrame(Window window, const Rect &rect, Rect &client, bool withOldPlaces) {
    WindowRecord *record = findWindow(window);
    if (!record) return nullptr;
    if (record->isIconic()) {
        client = rect;
        return record;
    }
    const Point origin = Point() - record->parent->origin();
    FrameSizes sizes{movedBy(rect, origin), record->place(), movedBy(record->client, origin)};
    SendMessage(window, WM_NCCALCSIZE, withOldPlaces, &sizes);
    record = findWindow(window);
    if (!record) return nullptr;
    client = movedBy(sizes.rect, Point() - origin);
    // A frame may be thicker than the window.
    client.left = std::clamp(client.left, rect.left, rect.right);
    client.top = std::clamp(client.top, rect.top, rect.bottom);
    client.right = std::clamp(client.right, client.left, rect.right);
    client.bottom = std::clamp(client.bottom, client.top, rect.bottom);
    return record;
}

SizeLimits sizeLimits(Window window) {
    const WindowRecord *record = findWindow(window);
    if (!record) return {};
    // A maximised window fills its parent, or its monitor, and leaves its frame outside.
    const FrameWidths frame = frameWidths(record->style, record->extendedStyle);
    const Rect room = isTopLevel(*record) ? roomAround(window) : record->parent->client;
    SizeLimits limits;
    limits.maximised = {room.width() + 2 * frame.left, room.height() + 2 * frame.bottom};
    const Point corner = room.topLeft() - record->parent->origin();
    limits.maximisedPlace = {corner.x - frame.left, corner.y - frame.bottom};
    limits.least = {GetSystemMetrics(SM_CXMINTRACK), GetSystemMetrics(SM_CYMINTRACK)};
    limits.greatest = limits.maximised;
    SendMessage(window, WM_GETMINMAXINFO, 0, &limits);
    return limits;
}

// ---- SetWindowPos ----

namespace {

constexpr unsigned nothingChanges = SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER;

bool isPlaceInOrder(const WindowRecord &window, Window insertAfter) {
    for (const Window special : {HWND_TOP, HWND_BOTTOM, HWND_TOPMOST, HWND_NOTOPMOST})
        if (insertAfter == special) return true;
    const WindowRecord *sibling = findWindow(insertAfter);
    return sibling && sibling->parent == window.parent;
}

// Fills in what the flags leave out.
void complete(const Rect &now, WindowPosition &position) {
    if (position.flags & SWP_NOMOVE) position.x = now.left, position.y = now.top;
    if (position.flags & SWP_NOSIZE) position.width = now.width(), position.height = now.height();
}

// The same, and drops what would change nothing.
void settle(const WindowRecord &window, WindowPosition &position) {
    const Rect now = window.place();
    position.window = window.window;
    complete(now, position);
    if (window.isIconic()) position.width = minimisedSize.width, position.height = minimisedSize.height;
    if (window.centred && !window.isVisible()) {
        const Rect room = roomAround(Window());
        position.x = std::max(0, (room.width() - position.width) / 2);
        position.y = std::max(0, (room.height() - position.height) / 2);
        position.flags &= ~SWP_NOMOVE;
    }
    // Callers count in 16 bits; nothing beyond can be shown anyway.
    position.x = std::clamp(position.x, -32768, 32767);
    position.y = std::clamp(position.y, -32768, 32767);
    position.width = std::clamp(position.width, 0, 32767);
    position.height = std::clamp(position.height, 0, 32767);
    if (Point{position.x, position.y} == now.topLeft()) position.flags |= SWP_NOMOVE;
    if (Size{position.width, position.height} == now.size()) position.flags |= SWP_NOSIZE;
    position.flags &= ~(window.isVisible() ? SWP_SHOWWINDOW : SWP_HIDEWINDOW);
    if (!(position.flags & SWP_NOZORDER)) {
        const ZOrder order = wantedOrder(window, position.insertAfter);
        const bool topmost = isTopLevel(window) && window.extendedStyle & WS_EX_TOPMOST;
        if (order.index == orderOf(window) && order.topmost == topmost) position.flags |= SWP_NOZORDER;
    }
}

bool changes(const WindowPosition &position) {
    return (position.flags & nothingChanges) != nothingChanges ||
           position.flags & (SWP_FRAMECHANGED | SWP_SHOWWINDOW | SWP_HIDEWINDOW);
}

// A window that is being shown is visible for all who ask, but not drawn before its activation is over.
class Appearance {
public:
    explicit Appearance(WindowRecord &window) : window_(window.window) {
        window.style |= WS_VISIBLE;
        window.appearing = true;
        forgetAreas(window, window.rect);
    }
    ~Appearance() {
        if (WindowRecord *window = findWindow(window_)) window->appearing = false;
    }

private:
    Window window_;
};

} // namespace

bool SetWindowPos(Window window, Window insertAfter, int x, int y, int width, int height, unsigned flags) {
    WindowRecord *record = findWindow(window);
    if (!record || (!(flags & SWP_NOZORDER) && !isPlaceInOrder(*record, insertAfter))) return false;
    if (!(flags & SWP_NOMOVE) && Point{x, y} != record->place().topLeft()) record->centred = false;
    WindowPosition position{window, insertAfter, x, y, width, height, flags};
    settle(*record, position);
    if (changes(position)) {
        SendMessage(window, WM_WINDOWPOSCHANGING, 0, &position);
        if (!(record = findWindow(window))) return false;
        settle(*record, position);
    }

    std::optional<Appearance> appearance;
    if (position.flags & SWP_SHOWWINDOW) appearance.emplace(*record);
    if (!(position.flags & (SWP_NOACTIVATE | SWP_HIDEWINDOW)) && canBeActive(window))
        activate(window, WA_ACTIVE);
    if (!changes(position)) return IsWindow(window);

    const auto wantedRect = [&](const WindowRecord &where) {
        const Point corner = where.parent->origin() + Point{position.x, position.y};
        return Rect{corner.x, corner.y, corner.x + position.width, corner.y + position.height};
    };
    if (!(record = findWindow(window))) return false;
    const Rect oldPlace = record->place(), oldClient = record->client;
    complete(oldPlace, position); // who became active may have moved the window
    const Point oldCorner = record->client.topLeft() - record->parent->origin();
    Rect client;
    if (!(position.flags & SWP_NOSIZE) || position.flags & SWP_FRAMECHANGED) {
        if (!(record = layOutFrame(window, wantedRect(*record), client, true))) return false;
    } else {
        client = movedBy(record->client, Point{position.x, position.y} - oldPlace.topLeft());
    }
    if (!(position.flags & SWP_NOZORDER)) stack(*record, wantedOrder(*record, position.insertAfter));
    place(*record, wantedRect(*record), client, std::nullopt, position.flags);

    if (client.topLeft() - record->parent->origin() == oldCorner) position.flags |= SWP_NOCLIENTMOVE;
    if (client.size() == oldClient.size()) position.flags |= SWP_NOCLIENTSIZE;
    if ((position.flags & (SWP_NOMOVE | SWP_NOSIZE)) != (SWP_NOMOVE | SWP_NOSIZE) ||
        position.flags & SWP_HIDEWINDOW)
        closeListIn(window);
    if (!(position.flags & SWP_NOSIZE)) closeMenuOf(window);
    SendMessage(window, WM_WINDOWPOSCHANGED, 0, &position);
    if (position.flags & SWP_HIDEWINDOW) leaveWindow(window);
    return true;
}

bool MoveWindow(Window window, int x, int y, int width, int height, bool repaint) {
    return SetWindowPos(window, {}, x, y, width, height,
                        SWP_NOZORDER | SWP_NOACTIVATE | (repaint ? 0 : SWP_NOREDRAW));
}

bool BringWindowToTop(Window window) {
    return SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
}

Window SetParent(Window window, Window parent) {
    WindowRecord *record = findWindow(window);
    WindowRecord *container = parent ? findWindow(parent) : &tree().screen;
    if (!record || !container || isInside(*container, *record)) return {};
    const Window old = record->parent->window;
    if (container == record->parent) return old;

    const bool wasVisible = record->isVisible();
    if (wasVisible) place(*record, record->rect, record->client, std::nullopt, SWP_HIDEWINDOW);
    const Point way = container->origin() - record->parent->origin();
    unlink(*record);
    record->parent = container;
    shift(*record, way.x, way.y);
    link(*record, *container, wantedOrder(*record, HWND_TOP).index);
    if (!wasVisible) return old;
    const Appearance appearance(*record);
    place(*record, record->rect, record->client, std::nullopt, SWP_SHOWWINDOW);
    return old;
}

} // namespace platform
