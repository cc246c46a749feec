/*
 * Finds the code that programs know for a key that SDL reports, from what is printed on the key
 * and from its place. The steps of keyCode go from the special to the general, and the first that
 * fits answers: the number pad, Latin letters, Break, the table by symbol, the runs by place, and
 * last the same table by place. Nothing is remembered between calls, and a key that no step knows
 * gets the code 0.
 */
#include "platform/desktop/keys.h"

#include "platform/input.h"

#include <algorithm>
#include <iterator>

namespace platform {
namespace {

struct KeyRow {
    SDL_Scancode place;
    SDL_Keycode symbol;
    KeyCode code;
};
// Searched by symbol first and by place later, so each row needs both. The second part of a code,
// extended, tells apart keys that share the first: the left arrow is VK_LEFT with it, the 4 of the
// number pad without Num Lock is VK_LEFT without it.
constexpr KeyRow rows[] = {
    {SDL_SCANCODE_BACKSPACE, SDLK_BACKSPACE, {VK_BACK}},
    {SDL_SCANCODE_TAB, SDLK_TAB, {VK_TAB}},
    {SDL_SCANCODE_RETURN, SDLK_RETURN, {VK_RETURN}},
    {SDL_SCANCODE_KP_ENTER, SDLK_KP_ENTER, {VK_RETURN, true}},
    {SDL_SCANCODE_LSHIFT, SDLK_LSHIFT, {VK_SHIFT}},
    {SDL_SCANCODE_RSHIFT, SDLK_RSHIFT, {VK_SHIFT}},
    {SDL_SCANCODE_LCTRL, SDLK_LCTRL, {VK_CONTROL}},
    {SDL_SCANCODE_RCTRL, SDLK_RCTRL, {VK_CONTROL, true}},
    {SDL_SCANCODE_LALT, SDLK_LALT, {VK_MENU}},
    {SDL_SCANCODE_RALT, SDLK_RALT, {VK_MENU, true}},
    {SDL_SCANCODE_MODE, SDLK_MODE, {}}, // AltGr by SDL 3: what it types comes anyway
    {SDL_SCANCODE_PAUSE, SDLK_PAUSE, {VK_PAUSE}},
    {SDL_SCANCODE_CAPSLOCK, SDLK_CAPSLOCK, {VK_CAPITAL}},
    {SDL_SCANCODE_ESCAPE, SDLK_ESCAPE, {VK_ESCAPE}},
    {SDL_SCANCODE_SPACE, SDLK_SPACE, {VK_SPACE}},
    {SDL_SCANCODE_PAGEUP, SDLK_PAGEUP, {VK_PRIOR, true}},
    {SDL_SCANCODE_PAGEDOWN, SDLK_PAGEDOWN, {VK_NEXT, true}},
    {SDL_SCANCODE_END, SDLK_END, {VK_END, true}},
    {SDL_SCANCODE_HOME, SDLK_HOME, {VK_HOME, true}},
    {SDL_SCANCODE_LEFT, SDLK_LEFT, {VK_LEFT, true}},
    {SDL_SCANCODE_UP, SDLK_UP, {VK_UP, true}},
    {SDL_SCANCODE_RIGHT, SDLK_RIGHT, {VK_RIGHT, true}},
    {SDL_SCANCODE_DOWN, SDLK_DOWN, {VK_DOWN, true}},
    {SDL_SCANCODE_PRINTSCREEN, SDLK_PRINTSCREEN, {VK_SNAPSHOT}},
    {SDL_SCANCODE_INSERT, SDLK_INSERT, {VK_INSERT, true}},
    {SDL_SCANCODE_DELETE, SDLK_DELETE, {VK_DELETE, true}},
    {SDL_SCANCODE_NUMLOCKCLEAR, SDLK_NUMLOCKCLEAR, {VK_NUMLOCK}},
    {SDL_SCANCODE_SCROLLLOCK, SDLK_SCROLLLOCK, {VK_SCROLL}},
    {SDL_SCANCODE_KP_MULTIPLY, SDLK_KP_MULTIPLY, {VK_MULTIPLY}},
    {SDL_SCANCODE_KP_PLUS, SDLK_KP_PLUS, {VK_ADD}},
    {SDL_SCANCODE_KP_MINUS, SDLK_KP_MINUS, {VK_SUBTRACT}},
    {SDL_SCANCODE_KP_DIVIDE, SDLK_KP_DIVIDE, {VK_DIVIDE, true}},
    {SDL_SCANCODE_SEMICOLON, SDLK_SEMICOLON, {186}},
    {SDL_SCANCODE_EQUALS, SDLK_EQUALS, {187}},
    {SDL_SCANCODE_COMMA, SDLK_COMMA, {188}},
    {SDL_SCANCODE_MINUS, SDLK_MINUS, {189}},
    {SDL_SCANCODE_PERIOD, SDLK_PERIOD, {190}},
    {SDL_SCANCODE_SLASH, SDLK_SLASH, {191}},
    {SDL_SCANCODE_GRAVE, SDLK_BACKQUOTE, {192}},
    {SDL_SCANCODE_LEFTBRACKET, SDLK_LEFTBRACKET, {219}},
    {SDL_SCANCODE_BACKSLASH, SDLK_BACKSLASH, {220}},
    {SDL_SCANCODE_RIGHTBRACKET, SDLK_RIGHTBRACKET, {221}},
    {SDL_SCANCODE_APOSTROPHE, SDLK_QUOTE, {222}},
    {SDL_SCANCODE_NONUSBACKSLASH, SDLK_LESS, {226}},
};

// Keys with numbers in a row: their first place and first code.
struct KeyRun {
    SDL_Scancode first, last;
    uint16_t key;
};
// A run needs numbers without gaps on both sides. SDL has the 0 behind the 9, but programs have it
// before the 1, and SDL's F13 does not follow its F12, so these begin runs of their own.
constexpr KeyRun runs[] = {{SDL_SCANCODE_A, SDL_SCANCODE_Z, 'A'},
                           {SDL_SCANCODE_1, SDL_SCANCODE_9, '1'},
                           {SDL_SCANCODE_0, SDL_SCANCODE_0, '0'},
                           {SDL_SCANCODE_F1, SDL_SCANCODE_F12, VK_F1},
                           {SDL_SCANCODE_F13, SDL_SCANCODE_F24, VK_F12 + 1}};

// The number pad without Num Lock, from 1 to 9, 0 and the point. The 5 clears.
constexpr uint16_t padMoves[] = {VK_END,  VK_DOWN, VK_NEXT,  VK_LEFT,   12,       VK_RIGHT,
                                 VK_HOME, VK_UP,   VK_PRIOR, VK_INSERT, VK_DELETE};

} // namespace

KeyCode keyCode(const SDL_Keysym &pressed) {
    const SDL_Scancode place = pressed.scancode;
    // This comes first because SDL gives these keys the same symbol with and without Num Lock.
    if (place >= SDL_SCANCODE_KP_1 && place <= SDL_SCANCODE_KP_PERIOD) {
        const int at = place - SDL_SCANCODE_KP_1;
        if (!(pressed.mod & KMOD_NUM)) return {padMoves[at]};
        // SDL counts the pad from 1 to 9 and then 0. So the 7 has at = 6 and gives VK_NUMPAD0 + 7,
        // and the 0 has at = 9 and gives VK_NUMPAD0 + 10 % 10, which is VK_NUMPAD0.
        return {
            static_cast<uint16_t>(place == SDL_SCANCODE_KP_PERIOD ? VK_DECIMAL : VK_NUMPAD0 + (at + 1) % 10)};
    }
    // What is printed on the key counts; where that is no Latin letter or sign, its place on the keyboard.
    const SDL_Keycode symbol = pressed.sym;
    // On a German keyboard the key at the place of Y prints z, and so it counts as Z. Programs
    // know letter keys by their capitals, with or without Shift.
    if (symbol >= 'a' && symbol <= 'z') return {static_cast<uint16_t>(symbol - 'a' + 'A')};
    // Must stand before the table, which would answer VK_PAUSE.
    if (symbol == SDLK_PAUSE && pressed.mod & KMOD_CTRL) return {VK_CANCEL}; // the same key says Break
    if (const auto row = std::ranges::find(rows, symbol, &KeyRow::symbol); row != std::end(rows))
        return row->code;
    // A Russian ф gets here, being in no row, and its place makes it an A. So does a & at the
    // place of the 1.
    for (const KeyRun &run : runs)
        if (place >= run.first && place <= run.last)
            return {static_cast<uint16_t>(run.key + place - run.first)};
    // Signs replaced by other letters are left: the Russian ж lies at the place of the semicolon
    // and gets 186.
    const auto row = std::ranges::find(rows, place, &KeyRow::place);
    return row != std::end(rows) ? row->code : KeyCode{};
}

} // namespace platform
