// Keys and what they type, from SDL to the machine.
#pragma once

#include <string>

#include <SDL.h>

namespace platform {

class Keyboard {
public:
    void follow(const SDL_Event &event); // all of them
    void takeKey(const SDL_KeyboardEvent &event);
    void takeText(const std::string &utf8);
    void takeLocks(int modifiers);

private:
    bool isPressedAgain(const SDL_KeyboardEvent &event);

    uint32_t pressedAt_ = 0; // the last key
    int locks_ = -1; // Caps Lock and Num Lock, as programs know them
    // The window has just got the keyboard. SDL tells which keys are held, but Alt was meant for the desktop:
    // programs would open a menu when it is released.
    bool hasJustCome_ = false;
};

} // namespace platform
