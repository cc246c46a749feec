#include "platform/desktop/desktop.h"

#include "platform/clock.h"
#include "platform/desktop/beep.h"
#include "platform/desktop/keys.h"
#include "platform/desktop/quiet_errors.h"
#include "platform/images.h"
#include "platform/input.h"
#include "platform/text.h"

#include <algorithm>
#include <atomic>
#include <clocale>
#include <memory>
#include <stdexcept>
#include <utility>
#include <vector>

#include <SDL.h>

namespace platform {
namespace {

struct Free {
    void operator()(SDL_Surface *surface) const { SDL_FreeSurface(surface); }
    void operator()(SDL_Cursor *cursor) const { SDL_FreeCursor(cursor); }
    void operator()(char *text) const { SDL_free(text); }
};
template<class Thing>
using Owned = std::unique_ptr<Thing, Free>;

bool startVideo() {
    const QuietErrors quiet;
    return SDL_Init(SDL_INIT_VIDEO) == 0;
}

// The window stays until the process ends, and SDL with it: events that SDL sends to its own window may be on
// the way, and would end the program with an error of X when they find the window gone.
SDL_Window *openWindow(const std::string &title, Size &size) {
    // Without a display SDL would take a driver that shows nothing.
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11,wayland", SDL_HINT_OVERRIDE);
    // Pictures go out as they are; drawing them with OpenGL takes many times as long.
    SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    // The program is no game: the desktop keeps its effects and its screen saver, and the click that
    // activates the window also counts in it.
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
    if (!startVideo())
        throw std::runtime_error("There is no desktop to open a window on: neither X11 nor Wayland answers.");

    if (SDL_Rect room; SDL_GetDisplayUsableBounds(0, &room) == 0) {
        constexpr Size frame = {16, 48}; // what desktops put around a window, roughly
        size.width = std::min(size.width, room.w - frame.width);
        size.height = std::min(size.height, room.h - frame.height);
    }
    SDL_Window *const window =
        SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, size.width,
                         size.height, SDL_WINDOW_HIDDEN | SDL_WINDOW_RESIZABLE);
    if (!window) throw std::runtime_error(std::string("No window can be opened: ") + SDL_GetError());
    SDL_SetWindowMinimumSize(window, 200, 150);
    return window;
}

// The host's pointers cannot invert the screen. Pixels that do are black here, with a white edge around them,
// so that the beam and the cross are seen on every ground.
Owned<SDL_Cursor> makePointer(const Image &image) {
    constexpr uint32_t opaque = 0xFF000000, white = opaque | 0xFFFFFF;
    constexpr int edge = 1; // room for it, also where the picture ends
    const Size size = image.mask.size();
    const Owned<SDL_Surface> pixels(SDL_CreateRGBSurfaceWithFormat(
        0, size.width + 2 * edge, size.height + 2 * edge, 32, SDL_PIXELFORMAT_ARGB8888));
    if (!pixels) return nullptr;
    const auto pointerPixel = [&](int x, int y) -> uint32_t & {
        auto *row = static_cast<std::byte *>(pixels->pixels) + (y + edge) * pixels->pitch;
        return reinterpret_cast<uint32_t *>(row)[x + edge];
    };
    const auto inverts = [&](int x, int y) { return image.mask.pixel(x, y) && image.picture.pixel(x, y); };

    for (int y = 0; y < size.height; ++y)
        for (int x = 0; x < size.width; ++x)
            for (int i = 0; i < 9 && inverts(x, y); ++i) pointerPixel(x + i % 3 - 1, y + i / 3 - 1) = white;
    for (int y = 0; y < size.height; ++y)
        for (int x = 0; x < size.width; ++x) {
            const uint32_t pixel = image.picture.pixel(x, y);
            const uint32_t colour = image.picture.format() == PixelFormat::colour ? pixel
                                    : pixel                                       ? 0xFFFFFF
                                                                                  : 0;
            if (inverts(x, y))
                pointerPixel(x, y) = opaque;
            else if (!image.mask.pixel(x, y))
                pointerPixel(x, y) = opaque | colour;
        }
    return Owned<SDL_Cursor>(
        SDL_CreateColorCursor(pixels.get(), image.hotSpot.x + edge, image.hotSpot.y + edge));
}

class Desktop : public Host {
public:
    Desktop(const std::string &title, Size &screen) : window_(openWindow(title, screen)) {}

    void show(const Surface &screen, const Boxes &changed) override;
    bool serve(std::optional<uint64_t> until) override;
    bool askToClose() override;

private:
    void work();
    void take(const SDL_Event &event);
    void takeWindowEvent(const SDL_WindowEvent &event);
    void takeKey(const SDL_KeyboardEvent &event);
    void takeText(const std::string &utf8);
    void takeLocks(int modifiers);
    void takeClipboard();

    SDL_Window *const window_;
    Owned<SDL_Cursor> pointer_;
    Beep beep_;
    bool covered_ = true;   // the window has lost its picture
    std::string clipboard_; // what we have given to others or had from them
    std::vector<std::string> dropped_;
    int locks_ = -1; // Caps Lock and Num Lock, as programs know them
    std::atomic<int> asked_ = 0;
    bool finished_ = false;
};

void Desktop::show(const Surface &screen, const Boxes &changed) {
    // The host's surface is another one after each change of size, and its format is the display's.
    SDL_Surface *const target = SDL_GetWindowSurface(window_);
    const Owned<SDL_Surface> source(SDL_CreateRGBSurfaceWithFormatFrom(
        const_cast<std::byte *>(screen.row(0)), screen.size().width, screen.size().height, 32,
        screen.stride(), SDL_PIXELFORMAT_RGB888));
    if (!target || !source) return;
    std::vector<SDL_Rect> boxes;
    for (const Rect &box : changed.list()) {
        const SDL_Rect from = {box.left, box.top, box.width(), box.height()};
        SDL_Rect shown = from;
        SDL_BlitSurface(source.get(), &from, target, &shown);
        if (shown.w > 0 && shown.h > 0) boxes.push_back(shown);
    }
    SDL_UpdateWindowSurfaceRects(window_, boxes.data(), static_cast<int>(boxes.size()));
    SDL_ShowWindow(window_);
}

void Desktop::work() {
    const HostWork work = takeHostWork();
    if (work.title) {
        // X11 refuses letters that the locale doesn't know, and the plain one knows few.
        const bool isPlain = std::ranges::all_of(*work.title, [](char c) { return c > 0; });
        if (!isPlain) std::setlocale(LC_CTYPE, "C.UTF-8");
        SDL_SetWindowTitle(window_, work.title->c_str());
        std::setlocale(LC_CTYPE, "C");
    }
    if (work.pointer) SDL_WarpMouseInWindow(window_, work.pointer->x, work.pointer->y);
    if (work.clipboard) {
        clipboard_ = *work.clipboard;
        SDL_SetClipboardText(clipboard_.c_str());
    }
    if (work.cursor) {
        const Image *const image = findImage(*work.cursor);
        Owned<SDL_Cursor> pointer = image ? makePointer(*image) : nullptr;
        if (pointer) SDL_SetCursor(pointer.get());
        SDL_ShowCursor(pointer ? SDL_ENABLE : SDL_DISABLE);
        if (pointer) pointer_ = std::move(pointer); // SDL needs the old one until it has the new one
    }
    if (work.beep) beep_.sound();
}

bool Desktop::askToClose() {
    SDL_Event event{};
    event.type = ++asked_ == 1 ? SDL_QUIT : SDL_USEREVENT;
    return asked_ <= 2 && SDL_PushEvent(&event) == 1;
}

bool Desktop::serve(std::optional<uint64_t> until) {
    work();
    const uint64_t now = ticksNow();
    if (const std::optional<uint64_t> end = beep_.end(now); end && (!until || *end < *until)) until = end;
    constexpr uint64_t longest = 1 << 30;
    const int wait = until ? static_cast<int>(std::min(*until - std::min(*until, now), longest)) : -1;
    if (!SDL_WaitEventTimeout(nullptr, wait)) return true;
    for (SDL_Event event; SDL_PollEvent(&event);) take(event);
    if (std::exchange(covered_, false)) show(screenSurface(), Boxes(screenSurface().box()));
    return !finished_;
}

void Desktop::take(const SDL_Event &event) {
    switch (event.type) {
    case SDL_QUIT: takeInput({.kind = InputEvent::closeRequest}); break;
    case SDL_USEREVENT: finished_ = true; break;
    case SDL_WINDOWEVENT: takeWindowEvent(event.window); break;
    case SDL_MOUSEMOTION:
        takeInput({.kind = InputEvent::move, .point = {event.motion.x, event.motion.y}});
        break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: {
        const int button = event.button.button == SDL_BUTTON_LEFT    ? 0
                           : event.button.button == SDL_BUTTON_RIGHT ? 1
                                                                     : 2;
        if (event.button.button > SDL_BUTTON_RIGHT) break;
        takeInput({.kind = event.type == SDL_MOUSEBUTTONDOWN ? InputEvent::press : InputEvent::release,
                   .point = {event.button.x, event.button.y},
                   .button = button});
        break;
    }
    case SDL_KEYDOWN:
    case SDL_KEYUP: takeKey(event.key); break;
    case SDL_DROPFILE: dropped_.push_back(Owned<char>(event.drop.file).get()); break;
    case SDL_DROPCOMPLETE: {
        Point corner, pointer;
        SDL_GetWindowPosition(window_, &corner.x, &corner.y);
        SDL_GetGlobalMouseState(&pointer.x, &pointer.y);
        takeDroppedFiles(pointer - corner, std::exchange(dropped_, {}));
        break;
    }
    case SDL_TEXTINPUT: takeText(event.text.text); break;
    case SDL_CLIPBOARDUPDATE:
        if (SDL_GetKeyboardFocus()) takeClipboard();
        break;
    default: break;
    }
}

void Desktop::takeWindowEvent(const SDL_WindowEvent &event) {
    // Alt was meant for the window manager, which has taken the key or click that came with it. Programs
    // would open a menu when it is released.
    if (event.event != SDL_WINDOWEVENT_EXPOSED && SDL_GetModState() & KMOD_LALT)
        takeInput({.kind = InputEvent::keysLost});
    switch (event.event) {
    case SDL_WINDOWEVENT_SIZE_CHANGED:
        takeInput({.kind = InputEvent::screenSize, .point = {event.data1, event.data2}});
        covered_ = true;
        break;
    case SDL_WINDOWEVENT_EXPOSED: covered_ = true; break;
    // The clipboard is read when the user comes with it. Others copy all day long, and SDL tells only of the
    // first of them.
    case SDL_WINDOWEVENT_FOCUS_GAINED:
        takeLocks(SDL_GetModState());
        takeClipboard();
        break;
    case SDL_WINDOWEVENT_FOCUS_LOST: takeInput({.kind = InputEvent::keysLost}); break;
    default: break;
    }
}

// AltGr makes characters: programs know it as Ctrl and Alt together, but SDL as the right Alt key, which on
// other keyboards opens menus. Only what comes behind the key, the character, tells which it is.
bool isTypedWithAltGr(const SDL_KeyboardEvent &event) {
    SDL_Event next;
    if (event.type != SDL_KEYDOWN || !(event.keysym.mod & KMOD_RALT) ||
        SDL_PeepEvents(&next, 1, SDL_PEEKEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) != 1 ||
        next.type != SDL_TEXTINPUT)
        return false;
    const std::string typed = AnsiLower(fromUtf8(next.text.text));
    return typed.size() == 1 && static_cast<unsigned char>(typed[0]) != event.keysym.sym;
}

// SDL releases all keys when the window loses the keyboard, and then says that it has. If programs heard of
// that, each Alt+Tab would open a menu.
bool isReleasedBySdl(const SDL_KeyboardEvent &event) {
    SDL_Event behind[64];
    const int count =
        SDL_PeepEvents(behind, std::size(behind), SDL_PEEKEVENT, SDL_WINDOWEVENT, SDL_WINDOWEVENT);
    return event.type == SDL_KEYUP &&
           std::any_of(behind, behind + std::max(count, 0),
                       [](const SDL_Event &next) { return next.window.event == SDL_WINDOWEVENT_FOCUS_LOST; });
}

void Desktop::takeKey(const SDL_KeyboardEvent &event) {
    const KeyCode code = keyCode(event.keysym);
    if (!code.key || isReleasedBySdl(event)) return;
    const InputEvent input{.kind = event.type == SDL_KEYDOWN ? InputEvent::keyDown : InputEvent::keyUp,
                           .key = code.key,
                           .extended = code.extended};
    if (!isTypedWithAltGr(event)) {
        takeInput(input);
        takeLocks(event.keysym.mod);
        return;
    }
    takeInput({.kind = InputEvent::keyDown, .key = VK_CONTROL});
    takeInput(input);
    if (SDL_Event typed; SDL_PollEvent(&typed)) takeText(typed.text.text);
    takeInput({.kind = InputEvent::keyUp, .key = VK_CONTROL});
}

void Desktop::takeText(const std::string &utf8) {
    const std::string text = fromUtf8(utf8);
    if (toUtf8(text) != utf8) return; // programs know no such character
    for (const char c : text)
        takeInput({.kind = InputEvent::character, .character_ = static_cast<unsigned char>(c)});
}

void Desktop::takeLocks(int modifiers) {
    const int locks = modifiers & (KMOD_CAPS | KMOD_NUM);
    if (std::exchange(locks_, locks) != locks)
        takeInput({.kind = InputEvent::locks,
                   .capsLock = bool(locks & KMOD_CAPS),
                   .numLock = bool(locks & KMOD_NUM)});
}

// What cannot be had as a text still takes the place of the older one.
void Desktop::takeClipboard() {
    const Owned<char> text(SDL_GetClipboardText());
    if (!text || text.get() == clipboard_) return; // also when it is our own
    clipboard_ = text.get();
    takeClipboardText(clipboard_);
}

} // namespace

extern "C" Host *openDesktop(const std::string &title, Size &screen) {
    return new Desktop(title, screen);
}

} // namespace platform
