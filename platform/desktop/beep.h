// One short sound. The device is open only while it sounds, since an open one keeps the processor awake.
#pragma once

#include <cstdint>
#include <optional>

#include <SDL.h>

namespace platform {

class Beep {
public:
    Beep() = default;
    ~Beep() { close(); }
    Beep(const Beep &) = delete;
    Beep &operator=(const Beep &) = delete;

    void sound();
    // When the device is to be closed, while it is open; closes it when that time has come.
    std::optional<uint64_t> end(uint64_t now);

private:
    void close();

    SDL_AudioDeviceID device_ = 0;
    uint64_t end_ = 0;
    bool silent_ = false; // there is no device, and the user knows
};

} // namespace platform
