// Sounds from WAV files, one at a time: what MMSYSTEM.DLL offers to callers that look it up by name.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

struct Sound {
    int rate = 0, channels = 0;   // per second; 1 or 2
    std::vector<int16_t> samples; // those of the channels side by side

    uint64_t milliseconds() const {
        return samples.size() / static_cast<size_t>(channels) * 1000 / static_cast<size_t>(rate);
    }
};
// Of plain samples with 8 or 16 bits; nothing for any other file.
std::optional<Sound> readSound(std::span<const std::byte> waveFile);

inline constexpr unsigned SND_SYNC = 0, SND_ASYNC = 1, SND_NODEFAULT = 2, SND_LOOP = 8, SND_NOSTOP = 16;
// Plays a file in place of what sounds now, and returns at its end, or when the user wants to interrupt the
// program (input.h); with SND_ASYNC at once. SND_LOOP, which needs that too, plays it again and again until
// the next call, or the end of the task. Without a name there is silence. False: it can't be played, there is
// no device, or with SND_NOSTOP another one sounds. No other sound is played instead, whatever the flags say.
bool sndPlaySound(std::string_view file, unsigned flags);

// What a headless machine would have played since the last call, a line each.
std::string takeSoundsPlayed();

} // namespace platform
