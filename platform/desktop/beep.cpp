/*
 * Plays one fading tone through a device opened for it. sound() opens the device and sets the
 * time; the owner must then call end() again and again, since only that or the destructor closes
 * it.
 */
#include "platform/desktop/beep.h"

#include "platform/clock.h"
#include "platform/desktop/quiet_errors.h"
#include "platform/system.h"

#include <array>
#include <cmath>
#include <numbers>

namespace platform {
namespace {

// Makes 2646 samples.
constexpr int rate = 22050, milliseconds = 120;
using Samples = std::array<int16_t, rate * milliseconds / 1000>;

Samples makeTone() {
    constexpr double pitch = 660, loudness = 6000;
    Samples samples;
    for (size_t i = 0; i < samples.size(); ++i) {
        // Falls evenly from 1 towards 0, so halfway the peak is 3000 instead of 6000.
        const double fade = 1 - static_cast<double>(i) / samples.size(); // no click at the end
        samples[i] =
            static_cast<int16_t>(loudness * fade * std::sin(2 * std::numbers::pi * pitch * i / rate));
    }
    return samples;
}

SDL_AudioDeviceID openDevice() {
    const QuietErrors quiet;
    const SDL_AudioSpec wanted{.freq = rate, .format = AUDIO_S16SYS, .channels = 1, .samples = 512};
    return SDL_InitSubSystem(SDL_INIT_AUDIO) == 0 ? SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0) : 0;
}

} // namespace

void Beep::sound() {
    // A beep during another is dropped, and after one failure no device is tried again.
    if (device_ || silent_) return;
    device_ = openDevice();
    if (!device_) {
        silent_ = true;
        OutputDebugString("There is no audio device, so nothing will be heard.");
        return;
    }
    const Samples tone = makeTone();
    // SDL copies the samples, so the local array may go. A new device is paused until the next
    // call.
    SDL_QueueAudio(device_, tone.data(), sizeof tone);
    SDL_PauseAudioDevice(device_, 0);
    end_ = ticksNow() + 2 * milliseconds; // the device is a little behind
}

std::optional<uint64_t> Beep::end(uint64_t now) {
    if (device_ && now >= end_) close();
    return device_ ? std::optional(end_) : std::nullopt;
}

void Beep::close() {
    if (device_) SDL_CloseAudioDevice(device_);
    device_ = 0;
}

} // namespace platform
