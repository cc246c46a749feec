#include "platform/desktop/keyboard.h"

#include "platform/desktop/keys.h"
#include "platform/host.h"
#include "platform/input.h"
#include "platform/text.h"

#include <algorithm>
#include <utility>

#include <locale.h>
#include <wctype.h>

namespace platform {
namespace {

// AltGr makes characters: programs know it as Ctrl and Alt together, but SDL as the right Alt key, which on
// other keyboards opens menus. Only what comes behind the key, the character, tells which it is.
bool isTypedWithAltGr(const SDL_KeyboardEvent &event, const char *text) {
    if (event.type != SDL_KEYDOWN || !(event.keysym.mod & KMOD_RALT) || !*text) return false;
    static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    const auto typed = static_cast<wint_t>(SDL_GetKeyFromName(text)); // a key is called what it types
    return typed && towlower_l(typed, unicode) != static_cast<wint_t>(event.keysym.sym);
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

} // namespace

bool Keyboard::takeKey(const SDL_KeyboardEvent &event, const char *text) {
    const KeyCode code = keyCode(event.keysym);
    constexpr uint32_t atOnce = 5;
    const bool wasHeld = event.type == SDL_KEYDOWN && since_ && event.timestamp - *since_ < atOnce;
    if (!code.key || isReleasedBySdl(event) || (wasHeld && code.key == VK_MENU)) return false;
    const InputEvent input{.kind = event.type == SDL_KEYDOWN ? InputEvent::keyDown : InputEvent::keyUp,
                           .key = code.key,
                           .extended = code.extended};
    if (isPressedAgain(event))
        takeInput({.kind = InputEvent::keyUp, .key = code.key, .extended = code.extended});
    if (!isTypedWithAltGr(event, text)) {
        takeInput(input);
        takeLocks(event.keysym.mod);
        return false;
    }
    takeInput({.kind = InputEvent::keyDown, .key = VK_CONTROL});
    takeInput(input);
    takeText(text);
    takeInput({.kind = InputEvent::keyUp, .key = VK_CONTROL});
    return true;
}

// SDL takes a key that comes again within a moment for one that is held. Programs that type for the user are
// as fast as that; a key is held for longer before it repeats.
bool Keyboard::isPressedAgain(const SDL_KeyboardEvent &event) {
    constexpr uint32_t shortestHold = 100; // milliseconds
    if (event.type != SDL_KEYDOWN) return false;
    uint32_t &pressedAt = pressedAt_[event.keysym.scancode];
    if (event.repeat && event.timestamp - pressedAt >= shortestHold) return false;
    pressedAt = event.timestamp;
    return event.repeat;
}

void Keyboard::takeText(const std::string &utf8) {
    for (const char c : fromUtf8(utf8))
        takeInput({.kind = InputEvent::character, .character_ = static_cast<unsigned char>(c)});
}

void Keyboard::takeLocks(int modifiers) {
    const int locks = modifiers & (KMOD_CAPS | KMOD_NUM);
    if (std::exchange(locks_, locks) != locks)
        takeInput({.kind = InputEvent::locks,
                   .capsLock = bool(locks & KMOD_CAPS),
                   .numLock = bool(locks & KMOD_NUM)});
}

} // namespace platform
