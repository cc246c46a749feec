// Keys and what they type, from SDL to the machine.
#pragma once

#include <map>
#include <optional>
#include <string>

#include <SDL.h>

namespace platform {

class Keyboard {
public:
    void begin(uint32_t time) { since_ = time; } // a window of ours has got the keyboard
    void endHeld() { since_.reset(); }           // what follows is pressed now
    // With the text that comes behind the key, if any. Answers whether it has taken that, too.
    bool takeKey(const SDL_KeyboardEvent &event, const char *text);
    void takeText(const std::string &utf8);
    void takeLocks(int modifiers);

private:
    bool isPressedAgain(const SDL_KeyboardEvent &event);

    std::map<SDL_Scancode, uint32_t> pressedAt_; // milliseconds
    int locks_ = -1;                             // Caps Lock and Num Lock, as programs know them
    // SDL tells then which keys are held. But Alt was meant for the desktop: programs would open a menu when
    // it is released.
    std::optional<uint32_t> since_;
};

} // namespace platform
