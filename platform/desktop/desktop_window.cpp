#include "platform/desktop/desktop_window.h"

#include "platform/clock.h"
#include "platform/images.h"

#include <algorithm>
#include <utility>

namespace platform {

namespace {

SDL_Window *open(const TopWindow &top, const Rect &place) {
    return openWindow("", place, top.kind == TopWindow::loose ? SDL_WINDOW_POPUP_MENU : SDL_WINDOW_RESIZABLE);
}

} // namespace

DesktopWindow::DesktopWindow(const TopWindow &top, const ScreenPlace &screen)
    : screen_(screen), window_(open(top, screen.toHost(top.openPlace))), x11_(window_), there_{x11_.place()} {
    if (top.kind == TopWindow::dialog) x11_.beDialog();
}

DesktopWindow::~DesktopWindow() {
    SDL_DestroyWindow(window_);
}

// ---- Between the program and the desktop ----

DesktopWindow::Standing DesktopWindow::standing() const {
    return {screen_.toScreen(there_.place), there_.isIcon, there_.isMaximised};
}

void DesktopWindow::lookAtDesktop() {
    const Standing now{x11_.place(), x11_.isIcon(), x11_.isMaximised()};
    const Standing before = std::exchange(there_, now);
    const bool hasOnlyMoved = now.place.size() == before.place.size() && now.isIcon == before.isIcon &&
                              now.isMaximised == before.isMaximised;
    // It gets its size a moment before or after its state. What the user drags is followed at once.
    constexpr uint64_t moment = 50;
    if (!hasOnlyMoved && !SDL_GetGlobalMouseState(nullptr, nullptr))
        patience_ = std::max(patience_, ticksNow() + moment);
}

void DesktopWindow::take(const TopWindow &now, SDL_Window *owner) {
    const TopWindow before = std::exchange(now_, now);
    const bool isNew = !isShown_;
    if (isNew || now.title != before.title) giveTitle(window_, now.title);
    if (isNew || now.icon != before.icon)
        if (const Image *const image = findImage(now.icon))
            SDL_SetWindowIcon(window_, makeIcon(*image).get());
    if (std::exchange(owner_, owner) != owner) x11_.setOwner(owner); // it may come later than this one
    if (now.isOnTop != before.isOnTop && now.kind != TopWindow::loose) x11_.setOnTop(now.isOnTop);
    if (now.isModal != before.isModal && now.kind != TopWindow::loose) x11_.setModal(now.isModal);
    want({now.openPlace, now.isIcon, now.isMaximised});
    // Some desktops make an icon of its owner, too.
    if (!std::exchange(isShown_, true)) x11_.show(now.isIcon && !owner, now.isActive);
}

void DesktopWindow::want(const Standing &wanted) {
    const Standing before = std::exchange(wanted_, wanted);
    if (isShown_ && wanted == before) return;
    if (const auto done = std::ranges::find(told_, wanted); done != told_.end()) {
        told_.erase(told_.begin(), done + 1);
        return; // it does what it was told, maybe not the last of it yet
    }
    told_.clear();
    ask();
}

void DesktopWindow::ask() {
    const Standing &wanted = wanted_, there = standing();
    known_ = wanted;
    patience_ = ticksNow() + patience;
    // It keeps the place to which it is to return, and gets another one from the desktop.
    if (wanted.isMaximised != there.isMaximised) x11_.setMaximised(wanted.isMaximised);
    if (!isShown_ || (!wanted.isMaximised && wanted.place != there.place))
        x11_.place(screen_.toHost(wanted.place), !now_.isSizable && !wanted.isMaximised);
    if (isShown_ && wanted.isIcon != there.isIcon)
        wanted.isIcon ? x11_.minimise() : x11_.show(false, now_.isActive);
}

std::optional<uint64_t> DesktopWindow::tellProgram() {
    if (!hasCome_ || now_.kind == TopWindow::loose) return std::nullopt;
    const Standing now = standing();
    if (now == known_) {
        patience_ = 0; // the desktop has done what it was asked for
        return std::nullopt;
    }
    if (ticksNow() < patience_) return patience_;
    const Standing before = std::exchange(known_, now);
    told_.push_back(now);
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

// A program that hasn't gone there wants its window back. Else clicks would miss what they seem to meet.
void DesktopWindow::hasHeard(const Rect &place) {
    const auto told = std::ranges::find(told_, place, &Standing::place);
    if (told == told_.end()) return;
    told_.erase(told_.begin(), told + 1);
    if (!told_.empty()) return; // it will hear of another place
    const uint64_t before = std::exchange(refusedAt_, ticksNow());
    const bool isAgain = std::exchange(refused_, place) == place && refusedAt_ < before + 2 * patience;
    refusals_ = isAgain ? refusals_ + 1 : 1;
    constexpr int enough = 5; // the user may try again, but a desktop that always does so has its way
    if (refusals_ < enough) ask();
}

void DesktopWindow::follow(const SDL_WindowEvent &event) {
    if (event.event == SDL_WINDOWEVENT_EXPOSED || event.event == SDL_WINDOWEVENT_SIZE_CHANGED)
        isSpoilt_ = true;
    if (event.event == SDL_WINDOWEVENT_SHOWN) {
        hasCome_ = true;
        lookAtDesktop();
        if (!now_.isActive && !now_.isModal) x11_.demandNoAttention();
    }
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
    const Boxes visible = movedBy(now_.shown, Point() - corner) & all;
    missing_ |= movedBy(changed, Point() - corner) | (visible - seen_);
    missing_ &= all;
    const Boxes fresh = missing_ & visible;
    missing_ -= fresh;
    seen_ = visible;
    const OwnedSdl<SDL_Surface> from = asSdl(screen);
    for (const Rect &box : fresh.list()) {
        const Rect onScreen = movedBy(Boxes(box), corner).bounds();
        const SDL_Rect source = asSdl(onSurface(onScreen));
        SDL_Rect target = asSdl(box);
        SDL_BlitSurface(from.get(), &source, picture_.get(), &target);
    }
    drawIn(window_, *picture_, std::exchange(isSpoilt_, false) ? all : fresh, {{}, screen_.magnification});
}

} // namespace platform
