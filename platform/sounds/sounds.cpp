/*
 * Plays a WAV file by reading it whole, turning its samples into 16-bit numbers and handing them
 * to the host, if there is one. The shared Speaker remembers when the current sound ends by the
 * machine's clock, and SND_NOSTOP and listen() go by that time. A call without SND_ASYNC waits in
 * listen(); a loop leaves its number in a Loop, whose destructor stops it.
 */
#include "platform/sounds.h"

#include "platform/clock.h"
#include "platform/files.h"
#include "platform/host.h"
#include "platform/input.h"
#include "platform/machine/machine_inside.h"
#include "platform/tasks.h"

#include <memory>
#include <utility>

namespace platform {
namespace {

struct Speaker {
    uint64_t end = 0;   // of what sounds
    // Silence counts as well, so a number that still matches means that nothing was started or
    // stopped since.
    unsigned count = 0; // of sounds so far
    std::string played;
};

bool play(std::shared_ptr<const Sound> sound, bool loops) {
    Host *const host = Machine::Inside::here().host;
    Speaker &speaker = shared<Speaker>();
    // 0 stands for silence, and the largest number for a loop, which is never over by itself.
    speaker.end = !sound ? 0 : loops ? UINT64_MAX : ticksNow() + sound->milliseconds();
    ++speaker.count;
    return !host || host->play(std::move(sound), loops);
}

// A sound that goes on for ever ends with its task.
struct Loop {
    unsigned count = 0;
    ~Loop() {
        // If another sound has replaced the loop, the numbers differ and that sound goes on.
        if (count && count == shared<Speaker>().count) play(nullptr, false);
    }
};

// A user who wants to leave doesn't wait for the end.
void listen() {
    const Speaker &speaker = shared<Speaker>();
    constexpr uint64_t step = 100;
    // Short steps let an interruption be noticed soon: with 250 ms left it stands still for 100,
    // 100 and 50.
    for (uint64_t now; (now = ticksNow()) < speaker.end; standStill(std::min(speaker.end - now, step)))
        if (wantsToInterrupt()) return void(play(nullptr, false));
}

std::vector<std::byte> contentOf(std::string_view name, std::string &path) {
    constexpr int64_t largest = 100 << 20;
    OpenFileRecord found;
    const File file = OpenFile(name, found, OF_READ | OF_SHARE_DENY_NONE | OF_SEARCH);
    const int64_t length = file == noFile ? 0 : FileLength(file);
    // A file that is empty or larger than 100 MiB gets no buffer, and readSound() then refuses the
    // empty content.
    std::vector<std::byte> bytes(length > 0 && length <= largest ? static_cast<size_t>(length) : 0);
    const int64_t read = _lread(file, bytes.data(), bytes.size());
    _lclose(file);
    bytes.resize(static_cast<size_t>(std::max<int64_t>(read, 0)));
    path = found.path;
    return bytes;
}

size_t numberAt(std::span<const std::byte> bytes, size_t offset, size_t size) {
    // The lowest byte comes first, so the loop starts at the last: E8 03 gives 3, then 3 * 256 +
    // 232 = 1000. The caller must make sure that the bytes exist.
    size_t number = 0;
    while (size-- > 0) number = number << 8 | std::to_integer<size_t>(bytes[offset + size]);
    return number;
}

std::vector<int16_t> samplesOf(std::span<const std::byte> bytes, size_t size) {
    std::vector<int16_t> samples(bytes.size() / size);
    for (size_t i = 0; i < samples.size(); ++i) {
        const auto number = static_cast<int>(numberAt(bytes, i * size, size));
        // 8-bit samples are unsigned around 128: 192 becomes 64 * 256 = 16384. With 16 bits the
        // cast makes the upper half negative, so 0xFFFF is -1.
        samples[i] = static_cast<int16_t>(size == 1 ? (number - 128) * 256 : number);
    }
    return samples;
}

} // namespace

std::optional<Sound> readSound(std::span<const std::byte> file) {
    const auto is = [&](size_t offset, std::string_view name) {
        return std::string_view(reinterpret_cast<const char *>(&file[offset]), 4) == name;
    };
    constexpr size_t firstPart = 12, heading = 8, plainSamples = 1;
    if (file.size() < firstPart || !is(0, "RIFF") || !is(8, "WAVE")) return std::nullopt;
    Sound sound;
    size_t sampleSize = 0;
    for (size_t at = firstPart; at + heading <= file.size();) {
        // A part that claims more bytes than the file has is cut to what is left.
        const std::span<const std::byte> part =
            file.subspan(at + heading, std::min(numberAt(file, at + 4, 4), file.size() - at - heading));
        if (is(at, "fmt ") && part.size() >= 16) {
            if (numberAt(part, 0, 2) != plainSamples) return std::nullopt;
            sound.channels = static_cast<int>(numberAt(part, 2, 2));
            sound.rate = static_cast<int>(numberAt(part, 4, 4));
            sampleSize = numberAt(part, 14, 2) / 8;
        } else if (is(at, "data")) {
            // Samples that come before their format fail here too, as channels is still 0.
            // Sound::milliseconds() relies on these limits, since it divides by both numbers.
            const bool isKnown = (sound.channels == 1 || sound.channels == 2) && sound.rate >= 1000 &&
                                 sound.rate <= 200'000 && (sampleSize == 1 || sampleSize == 2);
            if (!isKnown) return std::nullopt;
            sound.samples = samplesOf(part, sampleSize);
            return sound;
        }
        // Parts start at even offsets, so one of 3 bytes is followed by a filler byte.
        at += heading + part.size() + part.size() % 2;
    }
    return std::nullopt;
}

bool sndPlaySound(std::string_view name, unsigned flags) {
    Speaker &speaker = shared<Speaker>();
    if (flags & SND_NOSTOP && ticksNow() < speaker.end) return false;
    if (name.empty()) return play(nullptr, false);
    std::string path;
    // Reading comes before play(), so a file that is no good leaves the current sound alone.
    auto sound = readSound(contentOf(name, path));
    if (!sound) return false;
    // A loop that the caller waits for would never return, so without SND_ASYNC the sound is
    // played once.
    const bool loops = (flags & SND_LOOP) && (flags & SND_ASYNC);
    if (machine().options().headless) speaker.played += path + (loops ? " again and again\n" : "\n");
    if (!play(std::make_shared<const Sound>(std::move(*sound)), loops)) return false;
    if (loops) own<Loop>().count = speaker.count;
    if (!(flags & SND_ASYNC)) listen();
    return true;
}

std::string takeSoundsPlayed() {
    return std::exchange(shared<Speaker>().played, {});
}

} // namespace platform
