#include "platform/desktop/desktop.h"

#include "platform/clock.h"
#include "platform/desktop/keyboard.h"
#include "platform/desktop/pictures.h"
#include "platform/desktop/screen_window.h"
#include "platform/desktop/speaker.h"
#include "platform/desktop/x11_clipboard.h"
#include "platform/desktop/x11_window.h"
#include "platform/images.h"
#include "platform/input.h"

#include <algorithm>
#include <atomic>
#include <clocale>
#include <memory>
#include <utility>
#include <vector>

#include <SDL.h>

namespace platform {
namespace {

class Desktop : public Host {
public:
    Desktop(const std::string &title, bool wantsShape) : window_(openScreenWindow(title, wantsShape)) {}
    Size size() const { return window_->size(); }

    void show(const Surface &screen, const Boxes &changed) override { window_->show(screen, changed); }
    bool serve(std::optional<uint64_t> until) override;
    bool askToClose() override;
    bool play(std::shared_ptr<const Sound> sound, bool loops) override;

private:
    void work();
    void take(const SDL_Event &event);
    void takeWindowEvent(const SDL_WindowEvent &event);
    void takeClipboard();

    const std::unique_ptr<ScreenWindow> window_;
    Keyboard keyboard_;
    OwnedSdl<SDL_Cursor> pointer_;
    Speaker beep_, speaker_;
    bool covered_ = true; // the window has lost its picture
    const std::unique_ptr<X11Clipboard> x11Clipboard_ = findX11Clipboard(*window_);
    std::string clipboard_;       // without it: what we have given to others or had from them
    std::optional<Point> button_; // where the coming event of a button was
    std::vector<std::string> dropped_;
    bool minimised_ = false; // by a program
    std::atomic<int> asked_ = 0;
    bool finished_ = false;
};

void Desktop::work() {
    const HostWork work = takeHostWork();
    if (work.title) {
        // X11 refuses letters that the locale doesn't know, and the plain one knows few.
        const bool isPlain = std::ranges::all_of(*work.title, [](char c) { return c > 0; });
        if (!isPlain) std::setlocale(LC_CTYPE, "C.UTF-8");
        SDL_SetWindowTitle(*window_, work.title->c_str());
        std::setlocale(LC_CTYPE, "C");
    }
    if (work.icon)
        if (const Image *const image = findImage(*work.icon))
            SDL_SetWindowIcon(*window_, makeIcon(*image).get());
    if (work.minimised) {
        minimised_ = *work.minimised;
        minimised_ ? SDL_MinimizeWindow(*window_) : SDL_RestoreWindow(*window_);
    }
    if (work.pointer) {
        const Point place = window_->toWindow(*work.pointer);
        SDL_WarpMouseInWindow(*window_, place.x, place.y);
    }
    if (work.clipboard) {
        if (x11Clipboard_) {
            x11Clipboard_->offer();
        } else {
            clipboard_ = clipboardIn(ClipboardForm::text);
            SDL_SetClipboardText(clipboard_.c_str());
        }
    }
    if (work.cursor) {
        const Image *const image = findImage(*work.cursor);
        OwnedSdl<SDL_Cursor> pointer = image ? makePointer(*image, window_->magnification()) : nullptr;
        if (pointer) SDL_SetCursor(pointer.get());
        SDL_ShowCursor(pointer ? SDL_ENABLE : SDL_DISABLE);
        if (pointer) pointer_ = std::move(pointer); // SDL needs the old one until it has the new one
    }
    if (work.beep && !beep_.sounds()) beep_.play(beepTone(), false);
}

bool Desktop::play(std::shared_ptr<const Sound> sound, bool loops) {
    if (sound) return speaker_.play(std::move(sound), loops);
    speaker_.silence();
    return true;
}

bool Desktop::askToClose() {
    SDL_Event event{};
    event.type = SDL_USEREVENT;
    event.user.code = ++asked_;
    return asked_ <= 2 && SDL_PushEvent(&event) == 1;
}

bool Desktop::serve(std::optional<uint64_t> until) {
    work();
    const uint64_t now = ticksNow();
    for (Speaker *const speaker : {&beep_, &speaker_})
        if (const std::optional<uint64_t> end = speaker->end(now); end && (!until || *end < *until))
            until = end;
    constexpr uint64_t longest = 1 << 30;
    const int wait = until ? static_cast<int>(std::min(*until - std::min(*until, now), longest)) : -1;
    if (!SDL_WaitEventTimeout(nullptr, wait)) return true;
    for (SDL_Event event; SDL_PollEvent(&event);) take(event);
    if (std::exchange(covered_, false)) window_->show(screenSurface(), Boxes(screenSurface().box()));
    return !finished_;
}

void Desktop::take(const SDL_Event &event) {
    window_->follow(event);
    if (const std::optional<Point> place = buttonPlace(event)) button_ = place;
    if (x11Clipboard_ && x11Clipboard_->follow(event) && SDL_GetKeyboardFocus()) takeClipboard();
    switch (event.type) {
    // Many desktops take Alt+F4 for themselves, and then say only that the window shall close. From outside,
    // as by the task bar, all of them are meant.
    case SDL_QUIT:
        takeInput({.kind = SDL_GetKeyboardFocus() ? InputEvent::closeActive : InputEvent::closeRequest});
        break;
    case SDL_USEREVENT:
        if (event.user.code > 1) finished_ = true;
        takeInput({.kind = InputEvent::closeRequest});
        break;
    case SDL_WINDOWEVENT: takeWindowEvent(event.window); break;
    case SDL_MOUSEMOTION:
        takeInput({.kind = InputEvent::move, .point = window_->toScreen({event.motion.x, event.motion.y})});
        break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: {
        const int button = event.button.button == SDL_BUTTON_LEFT    ? 0
                           : event.button.button == SDL_BUTTON_RIGHT ? 1
                                                                     : 2;
        if (event.button.button > SDL_BUTTON_RIGHT) break;
        const Point place =
            std::exchange(button_, std::nullopt).value_or(Point{event.button.x, event.button.y});
        takeInput({.kind = event.type == SDL_MOUSEBUTTONDOWN ? InputEvent::press : InputEvent::release,
                   .point = window_->toScreen(place),
                   .button = button});
        break;
    }
    case SDL_MOUSEWHEEL: {
        Point mouse;
        SDL_GetMouseState(&mouse.x, &mouse.y);
        turnWheel(window_->toScreen(mouse), event.wheel.y);
        break;
    }
    case SDL_KEYDOWN:
    case SDL_KEYUP: keyboard_.takeKey(event.key); break;
    case SDL_DROPFILE: dropped_.push_back(OwnedSdl<char>(event.drop.file).get()); break;
    case SDL_DROPCOMPLETE: {
        Point corner, pointer;
        SDL_GetWindowPosition(*window_, &corner.x, &corner.y);
        SDL_GetGlobalMouseState(&pointer.x, &pointer.y);
        takeDroppedFiles(window_->toScreen(pointer - corner), std::exchange(dropped_, {}));
        break;
    }
    case SDL_TEXTINPUT: keyboard_.takeText(event.text.text); break;
    case SDL_CLIPBOARDUPDATE:
        if (SDL_GetKeyboardFocus()) takeClipboard();
        break;
    default: break;
    }
}

void Desktop::takeWindowEvent(const SDL_WindowEvent &event) {
    covered_ = true; // Wayland brings each change of the frame with the next picture
    // Alt was meant for the window manager, which has taken the key or click that came with it. Programs
    // would open a menu when it is released.
    if (event.event != SDL_WINDOWEVENT_EXPOSED && SDL_GetModState() & KMOD_LALT)
        takeInput({.kind = InputEvent::keysLost});
    switch (event.event) {
    // The clipboard is read when the user comes with it. Others copy all day long, and SDL tells only of the
    // first of them.
    case SDL_WINDOWEVENT_FOCUS_GAINED:
        takeInput({.kind = InputEvent::entered});
        keyboard_.takeLocks(SDL_GetModState());
        takeClipboard();
        break;
    case SDL_WINDOWEVENT_FOCUS_LOST: takeInput({.kind = InputEvent::left}); break;
    // It may still be where one of our windows lies, below that of another program. While a button is held we
    // hear where it is.
    case SDL_WINDOWEVENT_LEAVE:
        if (!SDL_GetMouseState(nullptr, nullptr)) takeInput({.kind = InputEvent::move, .point = {-1, -1}});
        break;
    case SDL_WINDOWEVENT_RESTORED:
        if (std::exchange(minimised_, false)) takeInput({.kind = InputEvent::restore});
        break;
    default: break;
    }
}

// What cannot be had as a text still takes the place of the older one.
void Desktop::takeClipboard() {
    if (x11Clipboard_) {
        if (std::optional<ClipboardContents> news = x11Clipboard_->takeNews())
            platform::takeClipboard(*std::move(news));
        return;
    }
    const OwnedSdl<char> text(SDL_GetClipboardText());
    if (!text || text.get() == clipboard_) return; // also when it is our own
    clipboard_ = text.get();
    platform::takeClipboard({{ClipboardForm::text, clipboard_}});
}

} // namespace

extern "C" Host *openDesktop(const std::string &title, bool wantsShape, Size &screen) {
    auto desktop = std::make_unique<Desktop>(title, wantsShape);
    screen = desktop->size();
    return desktop.release();
}

} // namespace platform
