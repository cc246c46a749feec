/*
 * Keeps the tree of windows and finds, in pixels of the screen, what shows of each and what must
 * be painted again. A visible area is made on demand from the parent's, less what siblings in
 * front cover, and stays in the record until forgetAll or forgetAreas drops it. Damage is cut to
 * these areas when it is added, so after a change to the tree the areas must be forgotten first,
 * and damage added or pixels uncovered only then.
 */
#include "platform/windows/tree.h"

#include "platform/machine.h"
#include "platform/monitors.h"
#include "platform/surface.h"
#include "platform/windows/queue.h"
#include "platform/windows/screen.h"

#include <algorithm>

namespace platform {

namespace {

// What lies below a window is still seen, and painted, while that one is being shown.
bool hides(const WindowRecord &window) {
    return window.isVisible() && !window.appearing && !(window.extendedStyle & WS_EX_TRANSPARENT);
}
Boxes coverOf(const WindowRecord &window) {
    const Boxes all(window.rect);
    return IsRectEmpty(window.showsThrough) ? all : all - Boxes(window.showsThrough);
}

bool overlap(const Rect &a, const Rect &b) {
    Rect common;
    return IntersectRect(common, a, b);
}

void addDamage(WindowRecord &window, const Boxes &where, bool erase) {
    const Boxes part = where & visibleClient(window);
    if (part.empty()) return;
    // Damage is kept relative to the client corner, so it stays right when the window moves: with
    // the corner at 100,50 a box at 110,60 is stored at 10,10.
    window.damage |= movedBy(part, Point() - window.client.topLeft());
    window.erase |= erase;
    paintNeeded(window.task);
}

} // namespace

WindowTree::WindowTree() {
    // WS_CLIPCHILDREN takes the windows that hide the screen out of its visibleClient, so uncover
    // does not paint the background over them.
    screen.style = WS_VISIBLE | WS_CLIPCHILDREN;
    screen.rect = screen.client = onScreen(screenSurface().box());
}

WindowTree &tree() {
    return shared<WindowTree>();
}

WindowRecord *findWindow(Window window) {
    return tree().windows.find(window.number());
}

// Not for the screen itself: its parent is null, and the walk would run past the top.
WindowRecord &topLevelOf(WindowRecord &window) {
    WindowRecord *top = &window;
    while (!isTopLevel(*top)) top = top->parent;
    return *top;
}

Window topLevelOf(Window window) {
    WindowRecord *record = findWindow(window);
    return record ? topLevelOf(*record).window : Window();
}

bool isInside(const WindowRecord &window, const WindowRecord &ancestor) {
    for (const WindowRecord *step = &window; step; step = step->parent)
        if (step == &ancestor) return true;
    return false;
}

bool isOwnedBy(const WindowRecord &window, const WindowRecord &owner) {
    // Owners are handles and looked up at each step, so the chain ends at one that no longer
    // exists.
    for (const WindowRecord *step = findWindow(window.owner); step; step = findWindow(step->owner))
        if (step == &owner) return true;
    return false;
}

bool isShown(const WindowRecord &window) {
    for (const WindowRecord *step = &window; step; step = step->parent)
        if (!step->isVisible()) return false;
    return true;
}

WindowRecord *innermostAt(Point point) {
    const auto showsPoint = [&](const WindowRecord *child) {
        return child->isVisible() && PtInRect(child->rect, point);
    };
    WindowRecord *at = &tree().screen;
    for (;;) {
        // Children lie front to back, so the first hit is the frontmost. A part that sticks out of
        // the parent is not found, as the parent must hold the point first.
        const auto child = std::ranges::find_if(at->children, showsPoint);
        if (child == at->children.end()) return at;
        at = *child;
    }
}

bool isUsable(const WindowRecord &window) {
    for (const WindowRecord *step = &window; step; step = step->parent)
        if (step->style & WS_DISABLED) return false;
    return true;
}

std::vector<Window> childrenOf(const WindowRecord &window) {
    std::vector<Window> handles;
    handles.reserve(window.children.size());
    for (const WindowRecord *child : window.children) handles.push_back(child->window);
    return handles;
}

size_t orderOf(const WindowRecord &window) {
    const auto &siblings = window.parent->children;
    return static_cast<size_t>(std::find(siblings.begin(), siblings.end(), &window) - siblings.begin());
}

void link(WindowRecord &window, WindowRecord &parent, size_t order) {
    window.parent = &parent;
    // An order past the end puts the window last: 9 among three children becomes 3.
    parent.children.insert(
        parent.children.begin() + static_cast<ptrdiff_t>(std::min(order, parent.children.size())), &window);
}

void unlink(WindowRecord &window) {
    std::erase(window.parent->children, &window);
}

const Boxes &visibleArea(WindowRecord &window) {
    if (window.areaKnown) return window.area;
    window.areaKnown = true;
    if (!window.parent) return window.area = Boxes(window.rect); // the screen

    Rect inParent;
    WindowRecord &parent = *window.parent;
    const Boxes &room = visibleArea(parent);
    if (!window.isVisible() || parent.isIconic() || !IntersectRect(inParent, window.rect, parent.client))
        return window.area = Boxes();
    window.area = room & Boxes(inParent);
    // Other children may draw over their siblings, so nothing is cut from them. The loop ends at
    // the window itself, since only those before it lie in front: 0 to 100 across, under an
    // equally high sibling from 60 to 140, leaves 0 to 60.
    if (isTopLevel(window) || window.style & WS_CLIPSIBLINGS) {
        for (const WindowRecord *sibling : parent.children) {
            if (sibling == &window) break;
            if (hides(*sibling) && overlap(sibling->rect, inParent)) window.area -= coverOf(*sibling);
        }
    }
    return window.area;
}

const Boxes &visibleClient(WindowRecord &window) {
    // Asked first even if the client area is known: a known client area then implies a known area,
    // and forgetAll, which stops at an unknown one, leaves no stale client area behind.
    const Boxes &area = visibleArea(window);
    if (window.clientAreaKnown) return window.clientArea;
    window.clientAreaKnown = true;
    window.clientArea = area & Boxes(window.client);
    if (window.style & WS_CLIPCHILDREN && !window.isIconic()) {
        for (const WindowRecord *child : window.children)
            if (hides(*child)) window.clientArea -= coverOf(*child);
    }
    return window.clientArea;
}

bool isHeldBack(const WindowRecord &window) {
    const Window locked = tree().locked;
    for (const WindowRecord *step = &window; step->parent; step = step->parent)
        if (!step->redraw || step->appearing || step->window == locked) return true;
    return false;
}

void forgetAll(WindowRecord &window) {
    // Whoever knows his area has asked his parent for his, so below an unknown area nothing is known.
    if (!window.areaKnown) return;
    window.areaKnown = window.clientAreaKnown = false;
    ++window.areaChanges;
    for (WindowRecord *child : window.children) forgetAll(*child);
}

// Needs a window with a parent. A sibling that `touched` misses keeps its old area, so after a
// move both the old and the new place have to be covered.
void forgetAreas(WindowRecord &window, const Rect &touched) {
    forgetAll(window);
    WindowRecord &parent = *window.parent;
    // Only the parent's client area depends on its children, and only with this style; its own
    // area stays known.
    if (parent.style & WS_CLIPCHILDREN && parent.clientAreaKnown) {
        parent.clientAreaKnown = false;
        ++parent.areaChanges;
    }
    for (WindowRecord *sibling : parent.children)
        if ((isTopLevel(*sibling) || sibling->style & WS_CLIPSIBLINGS) && overlap(sibling->rect, touched))
            forgetAll(*sibling);
}

void damageWindow(WindowRecord &window, const Boxes &where, bool erase) {
    // Only the window's own flag is tested here; damageClient and uncover have tested the parents
    // before they come here.
    if (!window.redraw || !where.touches(window.rect)) return;
    const Boxes part = where & visibleArea(window);
    if (part.empty()) return;
    const Boxes frame = part - Boxes(window.client);
    if (!frame.empty()) {
        window.frameDamage |= movedBy(frame, Point() - window.rect.topLeft());
        paintNeeded(window.task);
    }
    addDamage(window, part, erase);
    for (WindowRecord *child : window.children) damageWindow(*child, part, erase);
}

void damageClient(WindowRecord &window, const Boxes &where, bool erase) {
    for (const WindowRecord *step = &window; step; step = step->parent)
        if (!step->redraw) return;
    addDamage(window, where, erase);
    // Without this style the window paints over its children, so they must be painted again after
    // it.
    if (window.style & WS_CLIPCHILDREN) return;
    const Boxes part = where & Boxes(window.client);
    for (WindowRecord *child : window.children) damageWindow(*child, part, erase);
}

void uncover(WindowRecord &parent, const Boxes &where) {
    if (where.empty()) return;
    // The background is painted at once instead of being noted as damage. visibleClient must
    // already know that the window is gone, or its old place is left out.
    if (&parent == &tree().screen)
        paintBackground(where & visibleClient(parent));
    else
        for (const WindowRecord *step = &parent; step; step = step->parent)
            if (!step->redraw) return;
    if (parent.parent) addDamage(parent, where, true);
    for (WindowRecord *child : parent.children) damageWindow(*child, where, true);
}

bool dropHiddenDamage(WindowRecord &window) {
    const auto keepVisible = [](Boxes &damage, Point corner, const Boxes &visible) {
        // To the screen, cut, and back: with the corner at 100, damage from 0 to 50 lies at 100 to
        // 150; if only 120 onwards shows, 20 to 50 remains.
        if (!damage.empty()) damage = movedBy(movedBy(damage, corner) & visible, Point() - corner);
    };
    keepVisible(window.damage, window.client.topLeft(), visibleClient(window));
    keepVisible(window.frameDamage, window.rect.topLeft(), visibleArea(window));
    if (window.damage.empty()) window.erase = false;
    return !window.damage.empty() || !window.frameDamage.empty();
}

// Children hold places on the screen, too, so each must move along. Stored damage is relative and
// stays right, but known areas are not moved and have to be forgotten.
void shift(WindowRecord &window, int dx, int dy) {
    OffsetRect(window.rect, dx, dy);
    OffsetRect(window.client, dx, dy);
    for (WindowRecord *child : window.children) shift(*child, dx, dy);
}

} // namespace platform
