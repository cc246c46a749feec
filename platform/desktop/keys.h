// From the keys of the user's keyboard to those that programs know.
#pragma once

#include <cstdint>

#include <SDL.h>

namespace platform {

struct KeyCode {
    uint16_t key = 0; // a VK_ code; 0: programs know no such key
    bool extended = false;
};
KeyCode keyCode(const SDL_Keysym &pressed);

} // namespace platform
