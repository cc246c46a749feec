/*
 * Shows the machine's screen through one window of the desktop. show() takes the bounds of all top
 * windows as the view, lets moveTo() fit the window to it, and then paints only what has changed.
 * In the other direction, follow() turns what the user does to the window into input for the main
 * window. The corner in screen_ links the two: it is moved with the view, and pointer places and
 * drawing are reckoned from it.
 */
#include "platform/desktop/screen_window.h"

#include "platform/desktop/pictures.h"
#include "platform/images.h"

#include <algorithm>
#include <utility>

namespace platform {

ScreenWindow::ScreenWindow(SDL_Window *window, int magnification) : ScreenView(window, {{}, magnification}) {
    SDL_SetWindowBordered(window, SDL_TRUE);
    SDL_SetWindowResizable(window, SDL_TRUE);
}

// ---- Places ----

Size ScreenWindow::size() const {
    Size size;
    SDL_GetWindowSize(first(), &size.width, &size.height);
    // Division by the magnification drops what is left over: 805 pixels of the host at a
    // magnification of 2 are 402 of the screen.
    return screen_.toScreen(Rect{0, 0, size.width, size.height}).size();
}

std::vector<Monitor> ScreenWindow::monitors() const {
    // Programs find a monitor as large as the window is now, so its size changes when the window's
    // does.
    const Rect room{0, 0, size().width, size().height};
    return {{room, room}};
}

Point ScreenWindow::toScreen(const PointerPlace &place) const {
    return screen_.toScreen(place.inWindow);
}

void ScreenWindow::movePointer(Point screen) {
    const Point place = screen_.toHost(screen);
    SDL_WarpMouseInWindow(first(), place.x, place.y);
}

// ---- The picture ----

void ScreenWindow::show(const Surface &screen, const Boxes &changed) {
    const std::vector<TopWindow> tops = topWindows();
    const TopWindow *const main = findMain(tops);
    // Must run before main_ is replaced, as it compares the new title and icon with those shown
    // last.
    if (main) standFor(*main, tops);
    main_ = main ? *main : TopWindow();
    Boxes shown;
    // The main window counts without its frame, which the desktop's own frame replaces. As an icon
    // it counts whole.
    for (const TopWindow &top : tops) shown |= Boxes(&top == main && !top.isIcon ? top.inside : top.place);
    shown &= Boxes(screenBounds());
    // With nothing to show, the window keeps its last picture and its size, and a spoilt picture
    // stays marked for the next time.
    if (shown.empty()) return;
    const Boxes before = std::exchange(shown_, shown);
    const bool isSpoilt = std::exchange(isSpoilt_, false);
    const bool hasMoved = shown.bounds() != view_;
    if (hasMoved) moveTo(shown.bounds());
    // Grey goes where no window is. After a move that is all of the new view outside the windows,
    // since moveTo has already set view_; otherwise just the places that windows have left.
    const Boxes between = (hasMoved ? Boxes(view_) : before) - shown;
    for (const Rect &box : between.list()) {
        const SDL_Rect gone = asSdl(screen_.toHost(box));
        // Asked for only after moveTo, because a change of size brings another surface.
        SDL_Surface &surface = surfaceOf(first());
        SDL_FillRect(&surface, &gone, SDL_MapRGB(surface.format, 192, 192, 192));
        SDL_UpdateWindowSurfaceRects(first(), &gone, 1);
    }
    // Without a move or a spoilt picture, it is enough to draw changed pixels and places that have
    // just come into sight.
    const Boxes fresh = hasMoved || isSpoilt ? shown : (changed | (shown - before)) & shown;
    drawIn(first(), *asSdl(screen), fresh, screen_);
    // Only once: a minimised window would come back.
    if (!std::exchange(isShown_, true)) SDL_ShowWindow(first());
}

// Programs don't see that their window grows on the left: what is shown stays where it is.
void ScreenWindow::moveTo(const Rect &view) {
    // Has to be asked before view_ is set below.
    const bool isFirst = IsRectEmpty(view_);
    // Still reckoned from the old corner, so its upper left point says how far the view has
    // shifted inside the window.
    const Rect shown = screen_.toHost(view);
    Point place;
    SDL_GetWindowPosition(first(), &place.x, &place.y);
    view_ = view;
    // Brings the view's corner to 0, 0 of the window. Say the corner is at -20 with a
    // magnification of 2, and the view grows left from 10 to 5: shown.left is -20 + 10 = -10, the
    // corner becomes -10, and the window moves 10 to the left.
    screen_.corner = screen_.corner - shown.topLeft();
    SDL_SetWindowSize(first(), shown.width(), shown.height());
    if (isFirst)
        SDL_SetWindowPosition(first(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED);
    else if (shown.topLeft() != Point())
        SDL_SetWindowPosition(first(), place.x + shown.left, place.y + shown.top);
}

// ---- The main window ----

const TopWindow *ScreenWindow::findMain(const std::vector<TopWindow> &tops) {
    // The window chosen before stays the main one while it exists, even if another comes ahead of
    // it in the list. The answer points into tops and is valid no longer than that.
    auto main = std::ranges::find(tops, main_.window, &TopWindow::window);
    if (main == tops.end()) main = std::ranges::find(tops, TopWindow::main, &TopWindow::kind);
    return main == tops.end() ? nullptr : &*main;
}

// The task bar shows its title and icon.
void ScreenWindow::standFor(const TopWindow &main, const std::vector<TopWindow> &tops) {
    if (main.title != main_.title) giveTitle(first(), main.title);
    if (main.icon != main_.icon)
        if (const Image *const image = findImage(main.icon))
            SDL_SetWindowIcon(first(), makeIcon(*image).get());
    const bool isMinimised = std::ranges::none_of(
        tops, [](const TopWindow &top) { return top.kind == TopWindow::main && !top.isIcon; });
    // The desktop is told only when the state changes, not with every picture.
    if (std::exchange(isMinimised_, isMinimised) != isMinimised)
        isMinimised ? SDL_MinimizeWindow(first()) : SDL_RestoreWindow(first());
}

void ScreenWindow::follow(const SDL_Event &event) {
    if (event.type != SDL_WINDOWEVENT) return;
    isSpoilt_ = true; // Wayland brings each change of the frame with the next picture
    if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED) sizeChanged();
    // Only a window that a program had minimised counts here. When standFor restores it, the mark
    // is already cleared, so programs don't hear of their own doing.
    if (event.window.event == SDL_WINDOWEVENT_RESTORED && std::exchange(isMinimised_, false))
        takeInput({.kind = InputEvent::windowChange, .change = InputEvent::restored, .window = main_.window});
}

// The user gives the window another size, and the main window follows.
void ScreenWindow::sizeChanged() {
    const Size now = size();
    // The size equals the view's after our own change in moveTo, which needs no answer. And while
    // other windows widen the view, its size says nothing about the main window.
    if (!main_.window || main_.isIcon || now == view_.size() || view_ != main_.inside) return;
    Rect place = main_.place;
    place.right += now.width - view_.width();
    place.bottom += now.height - view_.height();
    // Nobody sees where on the screen it lies, but all of it must.
    const Rect &screen = screenBounds();
    // Moves it only left or up: if right is 1100 on a screen that ends at 1000, it shifts by -100.
    OffsetRect(place, std::min(screen.right - place.right, 0), std::min(screen.bottom - place.bottom, 0));
    takeInput({.kind = InputEvent::windowChange,
               .change = InputEvent::placed,
               .window = main_.window,
               .place = place});
}

} // namespace platform
