// Plays one sound at a time. The device is open only while it sounds, since an open one keeps the processor
// awake.
#pragma once

#include "platform/sounds.h"

#include <cstdint>
#include <memory>
#include <optional>

#include <SDL.h>

namespace platform {

class Speaker {
public:
    Speaker() = default;
    ~Speaker() { silence(); }
    Speaker(const Speaker &) = delete;
    Speaker &operator=(const Speaker &) = delete;

    bool play(std::shared_ptr<const Sound> sound, bool loops); // false: there is no device
    void silence();
    bool sounds() const { return device_ != 0; }
    // When the device is to be closed, while something sounds; closes it when that time has come.
    std::optional<uint64_t> end(uint64_t now);

private:
    static void fill(void *speaker, uint8_t *stream, int length); // in a thread of the device

    std::shared_ptr<const Sound> sound_;
    size_t next_ = 0; // sample
    bool loops_ = false;
    SDL_AudioDeviceID device_ = 0;
    uint64_t end_ = 0;
    uint64_t tryAgain_ = 0; // there was no device
};

std::shared_ptr<const Sound> beepTone();

} // namespace platform
