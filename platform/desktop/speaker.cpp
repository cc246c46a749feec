/*
 * Plays one sound at a time on an audio device that is opened anew for each. play() sets up the
 * sound and starts the device, whose thread then calls fill() for more samples until the device is
 * closed. That thread shares sound_, next_ and loops_ without a lock, so they may change only
 * while the device is closed or still paused. end() has to be called now and then, as it closes
 * the device when the time is over.
 */
#include "platform/desktop/speaker.h"

#include "platform/clock.h"
#include "platform/desktop/quiet_errors.h"
#include "platform/system.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>
#include <utility>

namespace platform {

std::shared_ptr<const Sound> beepTone() {
    constexpr int rate = 22050, milliseconds = 120;
    constexpr double pitch = 660, loudness = 6000;
    // 22050 * 120 / 1000 makes 2646 samples.
    std::vector<int16_t> samples(rate * milliseconds / 1000);
    for (size_t i = 0; i < samples.size(); ++i) {
        const double fade =
            1 - static_cast<double>(i) / static_cast<double>(samples.size()); // no click at the end
        samples[i] = static_cast<int16_t>(
            loudness * fade * std::sin(2 * std::numbers::pi * pitch * static_cast<double>(i) / rate));
    }
    return std::make_shared<const Sound>(Sound{rate, 1, std::move(samples)});
}

void Speaker::fill(void *speaker, uint8_t *stream, int length) {
    auto &me = *static_cast<Speaker *>(speaker);
    const std::vector<int16_t> &samples = me.sound_->samples;
    // The length is in bytes, the count in single samples, with those of all channels in turn.
    auto wanted = static_cast<size_t>(length) / sizeof(int16_t);
    while (wanted > 0) {
        // With 1000 samples, 900 of them played and 512 wanted, the loop copies 100, begins anew
        // and copies 412.
        if (me.next_ == samples.size() && me.loops_) me.next_ = 0;
        const size_t count = std::min(wanted, samples.size() - me.next_);
        // Ends a sound that is over, and also keeps an empty one that loops from running here for
        // ever.
        if (count == 0) break;
        std::memcpy(stream, &samples[me.next_], count * sizeof(int16_t));
        stream += count * sizeof(int16_t);
        me.next_ += count;
        wanted -= count;
    }
    // The device wants its whole buffer filled, so silence follows the last sample.
    std::memset(stream, 0, wanted * sizeof(int16_t));
}

static SDL_AudioDeviceID openDevice(const SDL_AudioSpec &wanted) {
    const QuietErrors quiet;
    // SDL 2 above SDL 3 no longer tells what X11 says when another part of it has begun.
    const uint8_t tellsOfX11 = SDL_EventState(SDL_SYSWMEVENT, SDL_QUERY);
    // SDL counts up to 255 beginnings, and then begins anew: what sounds meanwhile would stop.
    const bool isReady = SDL_WasInit(SDL_INIT_AUDIO) || SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
    SDL_EventState(SDL_SYSWMEVENT, tellsOfX11);
    // No changes of the format are allowed, so SDL converts where it must and fill can rely on
    // 16-bit samples. 0 means failure.
    return isReady ? SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0) : 0;
}

bool Speaker::play(std::shared_ptr<const Sound> sound, bool loops) {
    // Closing comes first, so that fill no longer reads the sound that is replaced below.
    silence();
    if (ticksNow() < tryAgain_) return false;
    const SDL_AudioSpec wanted{.freq = sound->rate,
                               .format = AUDIO_S16SYS,
                               .channels = static_cast<uint8_t>(sound->channels),
                               .samples = 512,
                               .callback = fill,
                               .userdata = this};
    device_ = openDevice(wanted);
    if (!device_) {
        constexpr uint64_t pause = 10'000; // looking for one takes a while
        // Each failure puts off the next try by 10 seconds, but only one that finds 0 here writes
        // the message.
        if (!std::exchange(tryAgain_, ticksNow() + pause))
            OutputDebugString("There is no audio device, so nothing will be heard.");
        return false;
    }
    constexpr uint64_t delay = 120; // the device is a little behind
    // The beep of 120 ms thus ends 240 ms from now. A loop gets a time that never comes.
    end_ = loops ? UINT64_MAX : ticksNow() + sound->milliseconds() + delay;
    sound_ = std::move(sound);
    next_ = 0;
    loops_ = loops;
    // SDL opens devices paused, so fill is not called before the fields above are set.
    SDL_PauseAudioDevice(device_, 0);
    return true;
}

void Speaker::silence() {
    // SDL waits here for a running call of fill to return.
    if (device_) SDL_CloseAudioDevice(device_);
    device_ = 0;
}

std::optional<uint64_t> Speaker::end(uint64_t now) {
    if (device_ && now >= end_) silence();
    return device_ ? std::optional(end_) : std::nullopt;
}

} // namespace platform
