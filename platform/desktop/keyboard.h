// Keys and what they type, from SDL to the machine.
#pragma once

#include <string>

#include <SDL.h>

namespace platform {

class Keyboard {
public:
    void takeKey(const SDL_KeyboardEvent &event);
    void takeText(const std::string &utf8);
    void takeLocks(int modifiers);

private:
    bool isPressedAgain(const SDL_KeyboardEvent &event);

    uint32_t pressedAt_ = 0; // the last key
    int locks_ = -1; // Caps Lock and Num Lock, as programs know them
};

} // namespace platform
