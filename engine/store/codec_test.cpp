/*
 * Checks the two codecs and the reduction of pictures to fewer colours. Both codecs run through
 * the same parameterised cases, first for a round trip without loss and then on damaged input,
 * where the decoder only has to keep within its output. Separate cases pin down exact bytes, so a
 * codec that still reads its own output but departs from the stored form fails. The pictures are
 * small bitmaps with headers built by `info`.
 */
#include "engine/store/color_reduction.h"
#include "engine/store/lz_codec.h"
#include "engine/store/run_length_codec.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>

namespace engine {
namespace {

using Bytes = std::vector<uint8_t>;

// With 256 values there is hardly anything to shorten; with 2 the same sequences keep coming back.
Bytes noise(size_t size, unsigned values, unsigned seed) {
    std::mt19937 random(seed);
    Bytes bytes(size);
    for (uint8_t &byte : bytes) byte = static_cast<uint8_t>(random() % values);
    return bytes;
}

// Runs of all lengths between plain bytes, so that codes of every size meet every border of 64 KB.
Bytes runs(size_t size, unsigned seed) {
    std::mt19937 random(seed);
    Bytes bytes;
    // Two runs in three are 1 to 6 bytes long, the others up to 300. The last one is not cut, so
    // the result may be longer than `size`.
    while (bytes.size() < size)
        bytes.insert(bytes.end(), 1 + (random() % 3 ? random() % 6 : random() % 300),
                     static_cast<uint8_t>(random()));
    return bytes;
}

struct Codec {
    const char *name;
    // Plain pointers let both codecs fit one type; lambdas adapt the encoders below.
    Bytes (*encode)(std::span<const uint8_t>);
    std::optional<size_t> (*decode)(std::span<const uint8_t>, std::span<uint8_t>);
};

class CodecTest : public testing::TestWithParam<Codec> {
protected:
    void expectRoundTrip(const Bytes &data) {
        const Bytes coded = GetParam().encode(data);
        Bytes decoded(data.size());
        ASSERT_EQ(GetParam().decode(coded, decoded), data.size());
        EXPECT_TRUE(decoded == data) << "size " << data.size();
        if (!data.empty()) {
            // One byte too little must be refused outright, not answered with a shortened result.
            Bytes tooSmall(data.size() - 1);
            EXPECT_EQ(GetParam().decode(coded, tooSmall), std::nullopt);
        }
    }
};

TEST_P(CodecTest, AnyDataComesBack) {
    // Begins with no data at all, which must come back as 0 bytes.
    for (size_t size = 0; size < 20; ++size) expectRoundTrip(Bytes(size, 7));
    expectRoundTrip(Bytes(300000, 0));
    expectRoundTrip(noise(200000, 256, 1));
    expectRoundTrip(noise(200000, 2, 2));
    for (unsigned seed = 0; seed < 20; ++seed) expectRoundTrip(runs(150000 + seed * 997, seed));
    // Plain data whose coded form ends at every distance from a border.
    for (size_t size = 65000; size < 65560; ++size) expectRoundTrip(noise(size, 256, 3));
}

TEST_P(CodecTest, DamagedDataIsRefusedOrStaysWithinItsLimits) {
    std::mt19937 random(4);
    const Bytes coded = GetParam().encode(runs(70000, 5));
    Bytes decoded(70000);
    for (int round = 0; round < 3000; ++round) {
        // Odd rounds change up to five bytes of a good stream. Even ones are pure noise, every
        // third of those with only four values; it may be empty, so no byte of it is picked for a
        // change.
        Bytes damaged =
            round % 2 ? coded : noise(random() % 2000, round % 3 ? 256 : 4, static_cast<unsigned>(round));
        for (int i = 0; round % 2 && i < 5; ++i)
            damaged[random() % damaged.size()] = static_cast<uint8_t>(random());
        damaged.resize(random() % (damaged.size() + 1));
        damaged.shrink_to_fit(); // so that the sanitizer sees a step too far
        const auto size = GetParam().decode(damaged, decoded);
        // A refusal counts as 0. The contents are not compared, since damaged data may still
        // decode.
        EXPECT_LE(size.value_or(0), decoded.size());
    }
}

// LzEncode answers an optional because it can be stopped; without a progress function the result
// is taken out directly.
INSTANTIATE_TEST_SUITE_P(
    All, CodecTest,
    testing::Values(Codec{"Lz", [](std::span<const uint8_t> data) { return *LzEncode(data); }, LzDecode},
                    Codec{"RunLength", [](std::span<const uint8_t> data) { return RleEncode(data); },
                          RleDecode}),
    [](const auto &info) { return info.param.name; });

Bytes bytes(std::string_view text) {
    return Bytes(text.begin(), text.end());
}

TEST(LzCodec, CodesAreThoseOfStoredBooks) {
    Bytes decoded(5);
    EXPECT_EQ(LzDecode(Bytes{2, 0, 0, 0x41, 0x80, 0, 0, 0, 0}, decoded), 5u);
    EXPECT_EQ(decoded, bytes("AAAAA"));
    EXPECT_EQ(*LzEncode(decoded), (Bytes{2, 0, 0, 0x41, 0x80, 0, 0, 0, 0}));
    // No data gives the two zeros with which the stream above ends as well.
    EXPECT_EQ(*LzEncode({}), (Bytes{0, 0}));

    // A copy from before the first byte.
    EXPECT_EQ(LzDecode(Bytes{2, 0, 0, 0x41, 0x80, 1, 0, 0, 0}, decoded), std::nullopt);

    // A group that ends 3 bytes before a border goes on behind it.
    Bytes stream(2);
    size_t size = 0, codes = 0;
    while (stream.size() < 0xFFFD) {
        // A group takes one code byte and up to 128 plain ones, hence the 1 taken off. From 2 on,
        // 507 groups of 129 bytes reach 65405, and a last one of 128 ends exactly at 0xFFFD.
        const size_t length = std::min<size_t>(128, 0xFFFD - stream.size() - 1);
        stream.push_back(static_cast<uint8_t>(length - 1));
        stream.insert(stream.end(), length, 'x');
        size += length;
        ++codes;
    }
    // The count, here 508, is written low byte first.
    stream[0] = static_cast<uint8_t>(codes);
    stream[1] = static_cast<uint8_t>(codes >> 8);
    stream.insert(stream.end(), 3, 0xFF); // never read
    for (const uint8_t byte : {1, 0, 0, int{'y'}, 0, 0}) stream.push_back(byte);
    Bytes long_(size + 1);
    EXPECT_EQ(LzDecode(stream, long_), size + 1);
    EXPECT_EQ(long_.back(), 'y');
}

TEST(LzCodec, ProgressCanStopTheWork) {
    size_t last = 0;
    const Bytes data = runs(200000, 6);
    EXPECT_TRUE(LzEncode(data, [&](size_t done) { return last = done, true; }));
    EXPECT_EQ(last, data.size());
    // An answer of false ends the work, and the encoder returns no data.
    EXPECT_FALSE(LzEncode(data, [](size_t done) { return done < 1000; }));
}

TEST(RunLengthCodec, CodesAreThoseOfStoredBooks) {
    Bytes decoded(7);
    EXPECT_EQ(RleDecode(Bytes{2, 0, 2, 0x41, 0xF7, 0x42, 0x43}, decoded), 7u);
    EXPECT_EQ(decoded, bytes("AAAAABC"));
    EXPECT_EQ(RleEncode(decoded), (Bytes{2, 0, 2, 0x41, 0xF7, 0x42, 0x43}));
    // A run is coded as its length less 3: 5 gives the 2 above, 248 gives 245.
    EXPECT_EQ(RleEncode(Bytes(248, 9)), (Bytes{1, 0, 245, 9}));
    // Even without a count the answer is 0 bytes, not a refusal.
    EXPECT_EQ(RleDecode({}, decoded), 0u);
}

// Builds the 40 bytes of a Windows BITMAPINFOHEADER with the colour table behind them. Fields that
// are not set here stay 0.
Bytes info(int width, int height, int depth, const Bytes &colors = {}) {
    Bytes header(40 + colors.size());
    std::copy(colors.begin(), colors.end(), header.begin() + 40);
    header[0] = 40;
    std::memcpy(&header[4], &width, 4);
    std::memcpy(&header[8], &height, 4);
    header[12] = 1;
    header[14] = static_cast<uint8_t>(depth);
    return header;
}

TEST(ColorReduction, TheCubeIsDitheredByPosition) {
    // A column of four rows: component 60 lies 9 above a step, which only the threshold 3 at row 1, column 1
    // beats.
    Bytes bits(4 * 8, 60);
    // Components have six steps, 51 apart: 60 is step 1 with 9 left over. Step 1 in all three
    // gives the index 1 + 6 + 36 = 43, step 2 gives 86.
    const auto cube = DitherToCube(info(2, 4, 24), bits);
    ASSERT_TRUE(cube);
    // Rows of indices are padded to four bytes too: 4 * 4 = 16.
    ASSERT_EQ(cube->size(), 16u);
    for (size_t y = 0; y < 4; ++y)
        for (size_t x = 0; x < 2; ++x) EXPECT_EQ((*cube)[y * 4 + x], y == 1 && x == 1 ? 2 * 43 : 43);

    EXPECT_EQ(DitherToCube(info(4, 4, 24), Bytes(48, 255)), Bytes(16, 215));
    EXPECT_EQ(DitherToCube(info(4, 4, 24), Bytes(48, 0)), Bytes(16, 0));

    // Eight bits: through the colour table; an index beyond it is black.
    const auto indexed = DitherToCube(info(4, 1, 8, {0, 0, 0, 0, 255, 0, 0, 0}), Bytes{0, 1, 2, 1});
    EXPECT_EQ(indexed, (Bytes{0, 5, 0, 5}));

    const Bytes header = MakeCubeHeader(info(2, 4, 24));
    ASSERT_EQ(header.size(), 40 + 4 * cubeColors);
    EXPECT_EQ(header[14], 8);
    EXPECT_EQ(header[32], 216);
    // Index 44 is 43 with one more step of blue, 2 * 51 = 102.
    EXPECT_EQ(Bytes(&header[40 + 4 * 44], &header[40 + 4 * 45]), (Bytes{102, 51, 51, 0}));
}

TEST(ColorReduction, StockColorsStayAsTheyAre) {
    const Bytes stock = {0,   0,   0,   0, 0,   0, 128, 0, 0,   128, 0, 0, 0,   128, 128, 0,
                         128, 0,   0,   0, 128, 0, 128, 0, 128, 128, 0, 0, 128, 128, 128, 0,
                         192, 192, 192, 0, 0,   0, 255, 0, 0,   255, 0, 0, 0,   255, 255, 0,
                         255, 0,   0,   0, 255, 0, 255, 0, 255, 255, 0, 0, 255, 255, 255, 0};
    // Each row holds the sixteen indices once, two to a byte. Four rows try each colour at four
    // positions of the dithering.
    Bytes rows;
    for (int y = 0; y < 4; ++y)
        for (const int pair : {0x01, 0x23, 0x45, 0x67, 0x89, 0xAB, 0xCD, 0xEF})
            rows.push_back(static_cast<uint8_t>(pair));
    EXPECT_EQ(DitherTo16Colours(info(16, 4, 4, stock), rows), rows);
}

TEST(ColorReduction, PicturesThatCannotBeRightAreRefused) {
    const Bytes bits(64);
    // The 64 bytes are enough for this picture and the next three, so the depth alone is the
    // reason.
    EXPECT_FALSE(DitherToCube(info(4, 4, 4), bits));
    EXPECT_FALSE(DitherToCube(info(4, 4, 1), bits));
    EXPECT_FALSE(DitherTo16Colours(info(4, 4, 0), bits));
    EXPECT_FALSE(DitherTo16Colours(info(4, 4, 32), bits));
    // 17 rows of 4 bytes need 68.
    EXPECT_FALSE(DitherToCube(info(4, 17, 8), bits));
    EXPECT_FALSE(DitherToCube(info(0x7FFFFFFF, 2, 24), bits));
    // This height has no positive counterpart in 32 bits.
    EXPECT_FALSE(DitherToCube(info(1, INT32_MIN, 24), bits));
    EXPECT_FALSE(DitherToCube(Bytes(39), bits));
    // 16 rows of 4 bytes fill the 64 exactly.
    EXPECT_TRUE(DitherToCube(info(4, -16, 8), bits)); // the top row first
}

} // namespace
} // namespace engine
