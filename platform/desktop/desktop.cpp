#include "platform/desktop/desktop.h"

#include "platform/clock.h"
#include "platform/desktop/keyboard.h"
#include "platform/desktop/pictures.h"
#include "platform/desktop/screen_view.h"
#include "platform/desktop/speaker.h"
#include "platform/desktop/x11_clipboard.h"
#include "platform/desktop/x11_desktop.h"
#include "platform/images.h"
#include "platform/windows.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <utility>
#include <vector>

#include <SDL.h>

namespace platform {
namespace {

constexpr Point outside{-32768, -32768}; // no monitor lies there

class Desktop : public Host {
public:
    Desktop(const std::string &title, bool inOneWindow) : view_(openScreenView(title, inOneWindow)) {}
    std::vector<Monitor> monitors() const { return view_->monitors(); }

    void show(const Surface &screen, const Boxes &changed) override { view_->show(screen, changed); }
    bool serve(std::optional<uint64_t> until) override;
    void leave() override;
    bool askToClose() override;
    bool movesWindows() const override { return view_->movesWindows(); }
    bool showsIcons() const override { return view_->showsIcons(); }
    bool play(std::shared_ptr<const Sound> sound, bool loops) override;

private:
    void work();
    void take(const SDL_Event &event);
    void takeButton(int button, bool isPress, Point point, Window window = {});
    void takeHeldButton(int button, bool isPress, Point point);
    void holdMouse(std::optional<bool> awaitsClick);
    Point placeOf(uint32_t window, Point inWindow); // where the mouse is, which did something there
    void takeWindowEvent(const SDL_WindowEvent &event);
    void takeClipboard();
    std::optional<uint64_t> noticeLeaving(); // answers when to look again

    const std::unique_ptr<ScreenView> view_;
    Keyboard keyboard_;
    OwnedSdl<SDL_Cursor> cursor_;
    Speaker beep_, speaker_;
    const std::unique_ptr<X11Clipboard> x11Clipboard_ = findX11Clipboard(view_->first());
    std::string clipboard_; // without it: what we have given to others or had from them
    PointerPlace pointer_;
    // While a menu is open all clicks come to us, also those on what doesn't take the keyboard from us.
    bool awaitsClick_ = false, holdsMouse_ = false, isHeldDown_ = false;
    std::vector<std::string> dropped_;
    bool hasKeyboard_ = false;  // one of our windows, as programs know it
    uint64_t lostKeyboard_ = 0; // when one lost it
    std::optional<uint64_t> lookAgain_;
    std::atomic<int> asked_ = 0;
    bool finished_ = false;
};

void Desktop::work() {
    view_->show(screenSurface(), Boxes());
    const HostWork work = takeHostWork();
    for (const auto &[window, place] : work.heard) view_->hasHeard(window, place);
    if (work.active) view_->activate(*work.active);
    if (work.pointer) view_->movePointer(*work.pointer);
    if (work.drag) {
        view_->drag(*work.drag);
        // The window manager takes the mouse, and SDL is told that the button went up. It hasn't seen this
        // one.
        if (isHeldDown_) takeHeldButton(SDL_BUTTON_LEFT, false, view_->toScreen(pointer_));
    }
    holdMouse(work.awaitsClick);
    if (work.staysOpen) asked_ = 0;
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
        OwnedSdl<SDL_Cursor> cursor = image ? makePointer(*image, view_->magnification()) : nullptr;
        if (cursor) SDL_SetCursor(cursor.get());
        SDL_ShowCursor(cursor ? SDL_ENABLE : SDL_DISABLE);
        if (cursor) cursor_ = std::move(cursor); // SDL needs the old one until it has the new one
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
    until = earlier(until, lookAgain_);
    for (Speaker *const speaker : {&beep_, &speaker_}) until = earlier(until, speaker->end(now));
    constexpr uint64_t longest = 1 << 30;
    const int wait = until ? static_cast<int>(std::min(*until - std::min(*until, now), longest)) : -1;
    if (SDL_WaitEventTimeout(nullptr, wait))
        for (SDL_Event event; SDL_PollEvent(&event);) take(event);
    lookAgain_ = earlier(view_->tellPrograms(), noticeLeaving());
    return !finished_;
}

// Others may take a while for what was copied last; the windows have gone by then.
void Desktop::leave() {
    work();
    if (x11Clipboard_) x11Clipboard_->handOver();
}

// From one of our windows to another is not out of the program, though the desktop may take a moment for it.
std::optional<uint64_t> Desktop::noticeLeaving() {
    constexpr uint64_t moment = 100;
    if (!hasKeyboard_ || SDL_GetKeyboardFocus()) return std::nullopt;
    if (ticksNow() < lostKeyboard_ + moment) return lostKeyboard_ + moment;
    hasKeyboard_ = false;
    takeInput({.kind = InputEvent::left});
    return std::nullopt;
}

void Desktop::take(const SDL_Event &event) {
    view_->follow(event);
    if (const std::optional<PointerEvent> told = pointerEvent(event)) {
        pointer_ = {.inWindow = told->inWindow, .onDesktop = told->onDesktop};
        const Point point = view_->toScreen(pointer_);
        if (told->moves) takeInput({.kind = InputEvent::move, .point = point});
        if (told->heldButton) takeHeldButton(told->heldButton, told->isPress, point);
    }
    if (pressesKey(event)) keyboard_.endHeld();
    if (x11Clipboard_ && x11Clipboard_->follow(event) && SDL_GetKeyboardFocus()) takeClipboard();
    switch (event.type) {
    case SDL_QUIT: endWithoutDesktop(); // so SDL says that Wayland has gone
    case SDL_USEREVENT:
        if (event.user.code > 1) finished_ = true;
        takeInput({.kind = InputEvent::closeRequest});
        break;
    case SDL_WINDOWEVENT: takeWindowEvent(event.window); break;
    case SDL_MOUSEMOTION: {
        const Point inWindow{event.motion.x, event.motion.y};
        // X11 has told it already while a button is held, and when the pointer has come in.
        if (pointer_.onDesktop && pointer_.inWindow == inWindow) break;
        pointer_ = {event.motion.windowID, inWindow};
        takeInput({.kind = InputEvent::move, .point = view_->toScreen(pointer_)});
        break;
    }
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
        takeButton(event.button.button, event.type == SDL_MOUSEBUTTONDOWN,
                   placeOf(event.button.windowID, {event.button.x, event.button.y}),
                   view_->windowOf(event.button.windowID));
        break;
    case SDL_MOUSEWHEEL: {
        Point mouse;
        SDL_GetMouseState(&mouse.x, &mouse.y);
        turnWheel(placeOf(event.wheel.windowID, mouse), event.wheel.y);
        break;
    }
    case SDL_KEYDOWN:
    case SDL_KEYUP: {
        SDL_Event next{}; // what the key types
        SDL_PeepEvents(&next, 1, SDL_PEEKEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT);
        const bool types = next.type == SDL_TEXTINPUT;
        if (keyboard_.takeKey(event.key, types ? next.text.text : "")) SDL_PollEvent(&next);
        break;
    }
    case SDL_DROPFILE: dropped_.push_back(OwnedSdl<char>(event.drop.file).get()); break;
    case SDL_DROPCOMPLETE: {
        Point corner, pointer;
        SDL_GetWindowPosition(SDL_GetWindowFromID(event.drop.windowID), &corner.x, &corner.y);
        SDL_GetGlobalMouseState(&pointer.x, &pointer.y);
        takeDroppedFiles(view_->toScreen({event.drop.windowID, pointer - corner, pointer}),
                         std::exchange(dropped_, {}));
        break;
    }
    case SDL_TEXTINPUT: keyboard_.takeText(event.text.text); break;
    case SDL_CLIPBOARDUPDATE:
        if (SDL_GetKeyboardFocus()) takeClipboard();
        break;
    default: break;
    }
}

void Desktop::takeButton(int button, bool isPress, Point point, Window window) {
    if (button > SDL_BUTTON_RIGHT) return;
    takeInput({.kind = isPress ? InputEvent::press : InputEvent::release,
               .point = point,
               .button = button == SDL_BUTTON_LEFT    ? 0
                         : button == SDL_BUTTON_RIGHT ? 1
                                                      : 2,
               .window = window});
}

void Desktop::takeHeldButton(int button, bool isPress, Point point) {
    constexpr int wheelUp = 4, wheelDown = 5;
    if (button == wheelUp || button == wheelDown) {
        if (isPress) turnWheel(point, button == wheelUp ? 1 : -1);
        return;
    }
    isHeldDown_ = isPress;
    // One click is enough: a program that is at work must not keep the mouse from all others.
    if (!isPress && !WindowFromPoint(point)) awaitsClick_ = false;
    takeButton(button, isPress, point);
}

void Desktop::holdMouse(std::optional<bool> awaitsClick) {
    awaitsClick_ = awaitsClick.value_or(awaitsClick_);
    const bool holds = awaitsClick_ || isHeldDown_;
    // Whoever has seen a button go down sees it come up.
    if (holds != holdsMouse_ && !SDL_GetMouseState(nullptr, nullptr)) view_->holdMouse(holdsMouse_ = holds);
}

Point Desktop::placeOf(uint32_t window, Point inWindow) {
    if (!pointer_.onDesktop) pointer_ = {window, inWindow};
    return view_->toScreen(pointer_);
}

void Desktop::takeWindowEvent(const SDL_WindowEvent &event) {
    const Window window = view_->windowOf(event.windowID);
    const auto tell = [&](InputEvent::Change change) {
        takeInput({.kind = InputEvent::windowChange, .change = change, .window = window});
    };
    // Alt was meant for the window manager, which has taken the key or click that came with it. Programs
    // would open a menu when it is released.
    constexpr uint8_t ours[] = {SDL_WINDOWEVENT_SHOWN, SDL_WINDOWEVENT_HIDDEN, SDL_WINDOWEVENT_EXPOSED};
    if (std::ranges::find(ours, event.event) == std::end(ours) && SDL_GetModState() & KMOD_LALT)
        takeInput({.kind = InputEvent::keysLost});
    switch (event.event) {
    // The clipboard is read when the user comes with it. Others copy all day long, and SDL tells only of the
    // first of them.
    case SDL_WINDOWEVENT_FOCUS_GAINED:
        hasKeyboard_ = true;
        keyboard_.begin(event.timestamp);
        takeInput({.kind = InputEvent::keysLost}); // those that are still held come again
        // Programs may have gone on from what they wanted.
        if (!view_->hasActivated(window)) tell(InputEvent::activated);
        keyboard_.takeLocks(SDL_GetModState());
        takeClipboard();
        break;
    case SDL_WINDOWEVENT_FOCUS_LOST: lostKeyboard_ = ticksNow(); break;
    // Many desktops take Alt+F4 for themselves, and then say only that the window shall close. When one holds
    // all of ours, the active one is meant then; and from outside, as by the task bar, all of them.
    case SDL_WINDOWEVENT_CLOSE:
        if (window || SDL_GetKeyboardFocus())
            tell(InputEvent::closed);
        else
            takeInput({.kind = InputEvent::closeRequest});
        break;
    // It may still be where one of our windows lies, below that of another program. While a button is held we
    // hear where it is.
    case SDL_WINDOWEVENT_LEAVE:
        if (!SDL_GetMouseFocus() && !SDL_GetMouseState(nullptr, nullptr))
            takeInput({.kind = InputEvent::move, .point = outside});
        break;
    // A menu has come to sight below the pointer: SDL has given up the mouse.
    case SDL_WINDOWEVENT_ENTER:
        if (holdsMouse_) view_->holdMouse(true);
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

extern "C" Host *openDesktop(const std::string &title, bool inOneWindow, std::vector<Monitor> &monitors) {
    auto desktop = std::make_unique<Desktop>(title, inOneWindow);
    monitors = desktop->monitors();
    return desktop.release();
}

} // namespace platform
