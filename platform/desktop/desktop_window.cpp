#include "platform/desktop/desktop_window.h"

#include "platform/clock.h"
#include "platform/desktop/screen_view.h"
#include "platform/images.h"

#include <utility>
#include <vector>

namespace platform {

// ---- Places ----

Point ScreenPlace::toDesktop(Point screen) const {
    return corner + Point{screen.x * magnification, screen.y * magnification};
}

Rect ScreenPlace::toDesktop(const Rect &screen) const {
    const Point from = toDesktop(screen.topLeft());
    return {from.x, from.y, from.x + screen.width() * magnification,
            from.y + screen.height() * magnification};
}

Point ScreenPlace::toScreen(Point desktop) const {
    const auto down = [&](int way) { return (way - (way < 0 ? magnification - 1 : 0)) / magnification; };
    return {down(desktop.x - corner.x), down(desktop.y - corner.y)};
}

Rect ScreenPlace::toScreen(const Rect &desktop) const {
    const Point from = toScreen(desktop.topLeft());
    return {from.x, from.y, from.x + desktop.width() / magnification,
            from.y + desktop.height() / magnification};
}

namespace {

Boxes moved(Boxes boxes, Point by) {
    boxes.move(by.x, by.y);
    return boxes;
}

SDL_Window *open(const TopWindow &top, const Rect &place) {
    const uint32_t kind = top.kind == TopWindow::loose ? SDL_WINDOW_POPUP_MENU : SDL_WINDOW_RESIZABLE;
    return SDL_CreateWindow("", place.left, place.top, place.width(), place.height(),
                            SDL_WINDOW_HIDDEN | SDL_WINDOW_BORDERLESS | kind);
}

} // namespace

DesktopWindow::DesktopWindow(const TopWindow &top, const ScreenPlace &screen)
    : screen_(screen), window_(open(top, screen.toDesktop(top.openPlace))), x11_(window_) {
    if (top.kind == TopWindow::dialog) x11_.beDialog();
}

DesktopWindow::~DesktopWindow() {
    SDL_DestroyWindow(window_);
}

// ---- Between the program and the desktop ----

DesktopWindow::Standing DesktopWindow::standing() const {
    Point corner, size;
    SDL_GetWindowPosition(window_, &corner.x, &corner.y);
    SDL_GetWindowSize(window_, &size.x, &size.y);
    const uint32_t state = SDL_GetWindowFlags(window_);
    return {screen_.toScreen(Rect{corner.x, corner.y, corner.x + size.x, corner.y + size.y}),
            bool(state & SDL_WINDOW_MINIMIZED), bool(state & SDL_WINDOW_MAXIMIZED)};
}

void DesktopWindow::take(const TopWindow &now, SDL_Window *owner) {
    const TopWindow before = std::exchange(now_, now);
    const bool isNew = !isShown_;
    if (isNew || now.title != before.title) giveTitle(window_, now.title);
    if (isNew || now.icon != before.icon)
        if (const Image *const image = findImage(now.icon))
            SDL_SetWindowIcon(window_, makeIcon(*image).get());
    if (isNew ? bool(owner) : now.owner != before.owner) x11_.setOwner(owner);
    if (now.isOnTop != before.isOnTop && now.kind != TopWindow::loose) x11_.setOnTop(now.isOnTop);
    ask({now.openPlace, now.isIcon, now.isMaximised});
    if (!std::exchange(isShown_, true)) x11_.show(now.isIcon, now.isActive);
}

void DesktopWindow::ask(const Standing &wanted) {
    const Standing before = std::exchange(wanted_, wanted), there = standing();
    if (isShown_ && wanted == before) return;
    told_ = wanted;
    patience_ = ticksNow() + patience;
    // It keeps the place to which it is to return, and gets another one from the desktop.
    if (wanted.isMaximised != there.isMaximised) x11_.setMaximised(wanted.isMaximised);
    if (!isShown_ || (!wanted.isMaximised && wanted.place != there.place))
        x11_.place(screen_.toDesktop(wanted.place), !now_.isSizable && !wanted.isMaximised);
    if (isShown_ && wanted.isIcon != there.isIcon)
        wanted.isIcon ? x11_.minimise() : x11_.show(false, now_.isActive);
}

std::optional<uint64_t> DesktopWindow::tellProgram() {
    const Standing now = standing();
    if (!isShown_ || now_.kind == TopWindow::loose || now == told_) return std::nullopt;
    if (ticksNow() < patience_) return patience_;
    const Standing before = std::exchange(told_, now);
    const auto tell = [&](InputEvent::Change change) {
        takeInput(
            {.kind = InputEvent::windowChange, .change = change, .window = now_.window, .place = now.place});
    };
    if (now.isIcon != before.isIcon)
        tell(now.isIcon ? InputEvent::minimised : InputEvent::restored);
    else if (now.isMaximised != before.isMaximised)
        tell(now.isMaximised ? InputEvent::maximised : InputEvent::restored);
    else if (now.place != before.place && !now.isIcon)
        tell(InputEvent::placed);
    return std::nullopt;
}

void DesktopWindow::follow(const SDL_WindowEvent &event) {
    if (event.event == SDL_WINDOWEVENT_EXPOSED || event.event == SDL_WINDOWEVENT_SIZE_CHANGED)
        isSpoilt_ = true;
}

// ---- Its picture ----

void DesktopWindow::paint(const Surface &screen, const Boxes &changed) {
    if (now_.isIcon) return; // what it showed last is what previews show
    const Rect place = now_.place;
    const Boxes all({0, 0, place.width(), place.height()});
    if (!picture_ || Size{picture_->w, picture_->h} != place.size()) {
        OwnedSdl<SDL_Surface> next(
            SDL_CreateRGBSurfaceWithFormat(0, place.width(), place.height(), 32, SDL_PIXELFORMAT_RGB888));
        if (!next) return;
        if (picture_) SDL_BlitSurface(picture_.get(), nullptr, next.get(), nullptr);
        picture_ = std::move(next);
    }
    const Point corner = place.topLeft();
    const Boxes visible = moved(now_.shown, Point() - corner) & all;
    missing_ |= moved(changed, Point() - corner) | (visible - seen_);
    missing_ &= all;
    const Boxes fresh = missing_ & visible;
    missing_ -= fresh;
    seen_ = visible;
    if (!fresh.empty()) {
        const OwnedSdl<SDL_Surface> from = asSdl(screen);
        const Point onSurface = platform::onSurface(corner);
        for (const Rect &box : fresh.list()) {
            const SDL_Rect source{onSurface.x + box.left, onSurface.y + box.top, box.width(), box.height()};
            SDL_Rect target{box.left, box.top, box.width(), box.height()};
            SDL_BlitSurface(from.get(), &source, picture_.get(), &target);
        }
    }
    draw(std::exchange(isSpoilt_, false) ? all : fresh);
}

void DesktopWindow::draw(const Boxes &part) {
    SDL_Surface *const target = SDL_GetWindowSurface(window_);
    if (!target || part.empty()) return;
    std::vector<SDL_Rect> drawn;
    const int magnification = screen_.magnification;
    for (const Rect &box : part.list()) {
        const SDL_Rect from{box.left, box.top, box.width(), box.height()};
        SDL_Rect to{from.x * magnification, from.y * magnification, from.w * magnification,
                    from.h * magnification};
        SDL_BlitScaled(picture_.get(), &from, target, &to);
        if (to.w > 0 && to.h > 0) drawn.push_back(to);
    }
    SDL_UpdateWindowSurfaceRects(window_, drawn.data(), static_cast<int>(drawn.size()));
}

} // namespace platform
