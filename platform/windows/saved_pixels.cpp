/*
 * Keeps a copy of the screen under windows of classes with CS_SAVEBITS and later pays for part of
 * an uncovered area with it, instead of by painting. The copy is read from the composed screen, so
 * it has to be taken before the window is drawn there. It hangs on the window's record until a
 * change beneath it drops it or an uncovering uses it up.
 */
#include "platform/windows/saved_pixels.h"

#include "platform/drawing/source_rows.h"
#include "platform/monitors.h"

#include <utility>

namespace platform {
namespace {

// The whole common rectangle counts, not the damaged part of it. A yes too many costs no more than
// the copy.
bool isDamagedWithin(WindowRecord &window, const Rect &rect) {
    if (dropHiddenDamage(window)) {
        Rect common;
        if (IntersectRect(common, window.rect, rect)) return true;
    }
    for (WindowRecord *child : window.children)
        if (isDamagedWithin(*child, rect)) return true;
    return false;
}

} // namespace

void savePixels(WindowRecord &window, const Rect &rect) {
    if (!(window.windowClass->data.style & CS_SAVEBITS) || !isTopLevel(window)) return;
    const Surface &screen = screenSurface();
    Rect visible;
    if (!IntersectRect(visible, rect, tree().screen.rect)) return;
    // Pixels that wait for their painting are not worth keeping.
    for (WindowRecord *other : tree().screen.children)
        if (other != &window && isDamagedWithin(*other, visible)) return;
    window.saved = std::make_shared<SavedPixels>(SavedPixels{visible, {visible.size(), screen.format()}});
    // The offset says where the source's corner lies in the target. With the place at 100,50 on
    // the surface it is -100,-50 here, so pixel 0,0 of the copy comes from 100,50; restoring uses
    // 100,50.
    const Point from = onSurface(visible.topLeft());
    copyArea(window.saved->pixels, Boxes(window.saved->pixels.box()), screen, -from.x, -from.y);
}

void spoilSavedPixels(const WindowRecord &window, const Rect &touched) {
    for (WindowRecord *other : tree().screen.children) {
        Rect common;
        if (other->saved && !isInside(window, *other) && IntersectRect(common, other->saved->place, touched))
            other->saved.reset();
    }
}

Boxes restoreSavedPixels(WindowRecord &window, const Boxes &uncovered) {
    if (!window.saved || uncovered.empty()) return uncovered;
    // Taken out of the record first, so a copy serves once, even when nothing of it is wanted.
    const std::shared_ptr<SavedPixels> saved = std::exchange(window.saved, nullptr);
    const Boxes known = uncovered & Boxes(saved->place);
    if (known.empty()) return uncovered;
    Surface &screen = screenSurface();
    const Boxes there = onSurface(known);
    const Point corner = onSurface(saved->place.topLeft());
    const PixelAccess access(screen, there.bounds());
    copyArea(screen, there, saved->pixels, corner.x, corner.y);
    return uncovered - known;
}

} // namespace platform
