/*
 * Feeds made-up SDL key events to a Keyboard and compares the messages that come out with lists
 * written as text. key() sends an event together with what it types, and hands the text on
 * separately when the event has not taken it. taken() then empties the queue and names each
 * message with its number. Time passes only as the tests add to it, so the gaps between keys are
 * exact.
 */
#include "platform/desktop/keyboard.h"

#include "platform/host.h"
#include "platform/input.h"
#include "platform/windows/window_test_fixture.h"

namespace platform {
namespace {

class KeyboardTest : public WindowTest {
protected:
    KeyboardTest() {
        // SDL counts how often a part of it is begun, so the destructor must end it exactly once.
        SDL_InitSubSystem(SDL_INIT_EVENTS);
        popup("window", {0, 0, 100, 100});
        settle();
    }
    ~KeyboardTest() override { SDL_QuitSubSystem(SDL_INIT_EVENTS); }

    // As SDL tells of a key, with what it types behind it.
    void key(SDL_Scancode place, SDL_Keycode symbol, int modifiers, const char *types, bool repeats = false) {
        const bool isTaken = keyboard_.takeKey(
            {.type = SDL_KEYDOWN,
             .timestamp = time_ += 30,
             .repeat = repeats,
             .keysym = {.scancode = place, .sym = symbol, .mod = static_cast<Uint16>(modifiers)}},
            types);
        // Handing over text that the key has already taken would type it twice.
        if (!isTaken) keyboard_.takeText(types);
    }
    static std::string taken() {
        std::string text;
        // TranslateMessage puts a character behind its key, and a later round of this loop finds
        // it, as the range reaches up to WM_SYSCHAR.
        for (Message message; PeekMessage(message, {}, WM_KEYDOWN, WM_SYSCHAR, PM_REMOVE);) {
            TranslateMessage(message);
            if (message.wParam == VK_CONTROL || message.wParam == VK_MENU) continue;
            text += messageName(message.number) + " " + std::to_string(message.wParam) + ", ";
        }
        return text;
    }

    Keyboard keyboard_;
    uint32_t time_ = 1000;
};

// Where Alt merely goes along, WM_SYS messages are expected; where it makes a character, plain
// ones. A Cyrillic letter ends as 63, a question mark, and the Polish ą as 97, a plain a.
TEST_F(KeyboardTest, TheRightAltKeyMakesCharactersOnSomeKeyboards) {
    const struct {
        const char *keyboard;
        SDL_Keycode symbol;
        int modifiers;
        const char *types, *messages;
    } cases[] = {
        {"of the United States", 'a', KMOD_RALT, "a", "WM_SYSKEYDOWN 65, WM_SYSCHAR 97, "},
        {"the same, with Shift", 'a', KMOD_RALT | KMOD_LSHIFT, "A", "WM_SYSKEYDOWN 65, WM_SYSCHAR 65, "},
        {"Polish", 'a', KMOD_RALT, "ą", "WM_KEYDOWN 65, WM_CHAR 97, "},
        {"Polish, with Shift", 'a', KMOD_RALT | KMOD_LSHIFT, "Ą", "WM_KEYDOWN 65, WM_CHAR 65, "},
        {"German", 'q', KMOD_RALT, "@", "WM_KEYDOWN 81, WM_CHAR 64, "},
        {"the same, beside Shift", '<', KMOD_RALT, "|", "WM_KEYDOWN 226, WM_CHAR 124, "},
        {"the same, by SDL 3", 'q', KMOD_MODE, "@", "WM_KEYDOWN 81, WM_CHAR 64, "},
        {"Russian", 0x444, KMOD_RALT, "ф", "WM_SYSKEYDOWN 65, WM_SYSCHAR 63, "},
        {"Russian, with Shift", 0x444, KMOD_RALT | KMOD_LSHIFT, "Ф", "WM_SYSKEYDOWN 65, WM_SYSCHAR 63, "},
    };
    for (const auto &[keyboard, symbol, modifiers, types, messages] : cases) {
        key(SDL_SCANCODE_RALT, modifiers & KMOD_MODE ? SDLK_MODE : SDLK_RALT, modifiers, "");
        key(SDL_SCANCODE_A, symbol, modifiers, types);
        EXPECT_EQ(taken(), messages) << keyboard;
        // No case releases its keys, so this has to part it from the next one.
        takeInput({.kind = InputEvent::keysLost});
    }
}

TEST_F(KeyboardTest, AHeldKeyIsHeldOnWhenAnotherIsPressed) {
    const auto arrow = [&](bool repeats) { key(SDL_SCANCODE_LEFT, SDLK_LEFT, 0, "", repeats); };
    arrow(false);
    arrow(true);
    EXPECT_EQ(taken(), "WM_KEYDOWN 37, WM_KEYUP 37, WM_KEYDOWN 37, ") << "typed by a program";
    key(SDL_SCANCODE_N, 'n', 0, "");
    arrow(true);
    EXPECT_EQ(taken(), "WM_KEYDOWN 78, WM_KEYUP 37, WM_KEYDOWN 37, ") << "with another key between";
    time_ += 250;
    arrow(true);
    taken();
    key(SDL_SCANCODE_LSHIFT, SDLK_LSHIFT, 0, "");
    // This repeat comes 60 ms after the last one of the arrow, as did the one after N, but with
    // Shift between them no WM_KEYUP is expected.
    arrow(true);
    EXPECT_EQ(taken(), "WM_KEYDOWN 16, WM_KEYDOWN 37, ");
}

} // namespace
} // namespace platform
