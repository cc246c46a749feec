/*
 * Checks the WAV reader on a small file built in memory, whole, cut short and damaged, and then
 * sndPlaySound on the same bytes stored as a file. The machine's clock shows which calls wait, and
 * the log of played sounds shows which ones got as far as playing.
 */
#include "platform/sounds.h"

#include "platform/clock.h"
#include "platform/files.h"
#include "platform/host.h"
#include "platform/machine_test_fixture.h"
#include "platform/windows.h"

#include <gtest/gtest.h>

namespace platform {
namespace {

using SoundsTest = MachineTest;

// Two channels with 8 bits, 1000 samples a second: 300 milliseconds, after a part that nobody knows.
std::string wave() {
    // Numbers are octal with the lowest byte first: \350\3 is 1000 samples a second, and \130\2 is
    // 600 bytes of data. The last byte of that length is the literal's own terminator, which
    // sizeof includes.
    constexpr char beginning[] = "RIFF\0\0\0\0WAVEnote\3\0\0\0abc\0"
                                 "fmt \20\0\0\0\1\0\2\0\350\3\0\0\320\7\0\0\2\0\10\0data\130\2\0";
    return std::string(beginning, sizeof beginning) + std::string(600, '\300');
}

TEST_F(SoundsTest, ReadsWaveFilesAndNothingElse) {
    const std::string file = wave();
    const auto sound = readSound(std::as_bytes(std::span(file)));
    ASSERT_TRUE(sound);
    EXPECT_EQ(sound->milliseconds(), 300u);
    // \300 is 192, and (192 - 128) * 256 is 0x4000. Index 599 is the last sample.
    EXPECT_EQ(sound->samples.at(599), 0x4000);
    // Wherever the file ends, and whichever byte is wrong, nothing is read that isn't there.
    for (size_t length = 0; length < file.size(); ++length)
        readSound(std::as_bytes(std::span(file).first(length)));
    // The headings take up 56 bytes, so this reaches each of their bytes and the first four
    // samples.
    for (size_t i = 0; i < 60; ++i)
        for (const char byte : {'\0', '\377'}) {
            std::string damaged = file;
            damaged[i] = byte;
            readSound(std::as_bytes(std::span(damaged)));
        }
}

TEST_F(SoundsTest, WaitsForTheEndUnlessToldOtherwise) {
    const std::string bytes = wave();
    const File file = _lcreat("C:\\TONE.WAV", 0);
    _lwrite(file, bytes.data(), bytes.size());
    _lclose(file);
    const uint64_t begin = ticksNow();
    EXPECT_TRUE(sndPlaySound("c:/tone.wav", SND_ASYNC | SND_LOOP));
    // The loop has no end, so SND_NOSTOP refuses at any time, and the refused call leaves no line
    // in the log.
    EXPECT_FALSE(sndPlaySound("C:\\TONE.WAV", SND_NOSTOP));
    EXPECT_TRUE(sndPlaySound("", 0));
    EXPECT_EQ(ticksNow(), begin);
    EXPECT_TRUE(sndPlaySound("C:\\TONE.WAV", SND_NOSTOP));
    EXPECT_EQ(ticksNow(), begin + 300);
    EXPECT_FALSE(sndPlaySound("C:\\NONE.WAV", SND_ASYNC));
    EXPECT_EQ(takeSoundsPlayed(), "C:\\TONE.WAV again and again\nC:\\TONE.WAV\n");

    CreateWindow("STATIC", "", WS_POPUP | WS_VISIBLE, 0, 0, 9, 9, {}, {}, {});
    takeInput({.kind = InputEvent::closeRequest});
    advance(500);
    const uint64_t wanted = ticksNow();
    // listen() asks for an interruption before it first stands still, so not even one step passes.
    EXPECT_TRUE(sndPlaySound("C:\\TONE.WAV", SND_SYNC));
    EXPECT_EQ(ticksNow(), wanted) << "the user wants to leave";
}

} // namespace
} // namespace platform
