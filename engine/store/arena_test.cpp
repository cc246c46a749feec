/*
 * Checks the arena against bytes written out one by one, against a model and against damage. Each
 * case works on a whole 64 KB segment in memory, so an arena can grow without moving. The random
 * cases have fixed seeds, so a failure comes back in the next run. `fault` tells whether blocks,
 * count and chain still agree, while the model also compares what the records hold.
 */
#include "engine/store/arena.h"

#include <gtest/gtest.h>

#include <cstring>
#include <map>
#include <random>
#include <vector>

namespace engine {
namespace {

// The vector comes first because the arena is built on its address; its zeros are the cleared
// memory that `create` expects.
struct Segment {
    alignas(8) std::vector<std::byte> memory = std::vector<std::byte>(0x10000);
    Arena arena{memory.data()};

    explicit Segment(uint32_t end) { arena.create(end); }
};

TEST(Arena, BytesAreThoseOfTheFile) {
    Segment segment(Arena::endFor(5));
    EXPECT_EQ(segment.arena.add(5, 0x1234), 20u);
    // The end is 8 + 8 + 10 = 26, so the arena's size reads 26 - 8 = 18. Five bytes are rounded up
    // to six, and the last place 17 is block 16 with its mark.
    const unsigned char expected[] = {18, 0, 0, 0, 17, 0, 1, 0x80, 1, 0, 0x34, 0x12, 0, 0, 0, 0, 0, 0};
    EXPECT_EQ(std::memcmp(&segment.memory[8], expected, sizeof expected), 0);

    // A second record needs more room; freeing the first one leaves a chain of one block.
    EXPECT_EQ(segment.arena.add(2, 7), 0u);
    // endWith answers 26 + 6 = 32, and the new record begins behind its head at 26 + 4 = 30.
    segment.arena.grow(segment.arena.endWith(2));
    EXPECT_EQ(segment.arena.add(2, 7), 30u);
    segment.arena.remove(20);
    // The removed record was the principal one, so the count falls from 0x8002 to 1 without the
    // top bit.
    const unsigned char changed[] = {24, 0, 16, 0, 27, 0, 1, 0, 26, 0, 0, 0,
                                     0,  0, 0,  0, 0,  0, 1, 0, 7,  0, 0, 0};
    EXPECT_EQ(std::memcmp(&segment.memory[8], changed, sizeof changed), 0);
    EXPECT_EQ(segment.arena.fault(32), nullptr);
}

TEST(Arena, RecordsKeepTheirContentsThroughAnyOrderOfChanges) {
    for (unsigned seed = 0; seed < 30; ++seed) {
        std::mt19937 random(seed);
        Segment segment(Arena::endFor(100));
        Arena &arena = segment.arena;
        std::map<uint32_t, std::vector<std::byte>> contents; // what each record must hold
        ASSERT_EQ(arena.add(100, 1), Arena::principal);
        contents[Arena::principal].resize(100);

        const auto fill = [&](uint32_t record) {
            std::vector<std::byte> &expected = contents[record];
            for (std::byte &byte : expected) byte = std::byte(random());
            std::memcpy(&segment.memory[record], expected.data(), expected.size());
        };
        for (int step = 0; step < 2000; ++step) {
            // One size in eight is drawn from up to 3000 bytes, the others from up to 60.
            const uint32_t size = 1 + (random() % 8 ? random() % 60 : random() % 3000);
            auto at = contents.begin();
            std::advance(at, random() % contents.size());
            const auto choice = random() % 4;
            // Growing by 0 to 14 bytes without need also produces ends too short for a block. The
            // limit keeps offsets within 16 bits.
            if (random() % 16 == 0) arena.grow(std::min<uint32_t>(arena.end() + random() % 8 * 2, 0xFFF0));
            if (choice < 2) {
                uint32_t record = arena.add(size, 2);
                // Where the limit allows it, growing to the answer of endWith has to be enough for
                // the second try.
                if (!record && arena.endWith(size) <= 0xFFF0) {
                    arena.grow(arena.endWith(size));
                    record = arena.add(size, 2);
                    ASSERT_NE(record, 0u);
                }
                if (!record) continue;
                ASSERT_FALSE(contents.contains(record));
                ASSERT_GE(arena.sizeOf(record), size);
                // Reused room must not show what an earlier record held.
                for (uint32_t i = 0; i < arena.sizeOf(record); ++i)
                    ASSERT_EQ(segment.memory[record + i], std::byte(0));
                contents[record].resize(size);
                fill(record);
            } else if (choice == 2 && at->first != Arena::principal) {
                arena.remove(at->first);
                contents.erase(at);
            } else {
                const uint32_t old = at->first;
                uint32_t record = arena.resize(old, size);
                // For a principal record with others behind it the answer is tooFar, which lies
                // above the limit, so nothing grows.
                if (!record && arena.endWithLonger(old, size) <= 0xFFF0) {
                    arena.grow(arena.endWithLonger(old, size), old);
                    record = arena.resize(old, size);
                    ASSERT_TRUE(record || old == Arena::principal);
                }
                if (!record) continue;
                auto expected = std::move(at->second);
                contents.erase(at);
                // A longer record is filled up with zeros here, so the comparison covers the kept
                // bytes and the new ones.
                expected.resize(size);
                ASSERT_EQ(std::memcmp(&segment.memory[record], expected.data(), size), 0);
                contents[record] = std::move(expected);
            }
            ASSERT_STREQ(arena.fault(0x10000), nullptr) << "seed " << seed << ", step " << step;
            ASSERT_EQ(arena.records(), contents.size());
        }
        for (const auto &[record, expected] : contents) {
            ASSERT_GE(arena.sizeOf(record), expected.size());
            ASSERT_EQ(std::memcmp(&segment.memory[record], expected.data(), expected.size()), 0);
        }
    }
}

TEST(Arena, AnEndThatIsTooShortToBeABlockGoesToTheLastRecord) {
    for (const uint8_t rest : {2, 4}) {
        // Blocks of 24, 24 and 124 bytes fill the 172 exactly, so the last record touches the end.
        Segment segment(Arena::endFor(168));
        Arena &arena = segment.arena;
        arena.add(20, 1);
        const uint32_t hole = arena.add(20, 2), last = arena.add(120, 3);
        std::memset(&segment.memory[last], 7, 120);
        arena.remove(hole);
        const uint32_t free = arena.freeBytes();
        ASSERT_STREQ(arena.fault(0x10000), nullptr);

        // The end as a free block: it begins the chain of free ones, and has no room to say how that goes on.
        const auto put = [&](uint32_t at, uint32_t word) { std::memcpy(&segment.memory[at], &word, 2); };
        const uint32_t end = arena.end();
        put(8, end - 8 + rest);
        put(10, end);
        put(12, end);
        put(last - 4, end | 1);
        put(end + 2, hole - 4);
        ASSERT_NE(arena.fault(0x10000), nullptr);
        ASSERT_STREQ(arena.mend(end + rest), nullptr);
        EXPECT_STREQ(arena.fault(end + rest), nullptr);
        EXPECT_EQ(arena.records(), 2u);
        EXPECT_EQ(arena.sizeOf(last), end + rest - last);
        EXPECT_EQ(segment.memory[last + 119], std::byte(7));
        // With a rest of 4 these bytes held the link to the hole, 40, until `mend` cleared them.
        EXPECT_EQ(segment.memory[end + rest - 2], std::byte(0));
        EXPECT_EQ(arena.freeBytes(), free);
        // Only a rebuilt chain leads to the hole again, which fits exactly.
        EXPECT_EQ(arena.add(20, 4), hole);
    }
}

TEST(Arena, DamageIsFoundOrHarmless) {
    std::mt19937 random(1);
    for (int round = 0; round < 20000; ++round) {
        Segment segment(400);
        std::vector<uint32_t> records;
        // Not all may fit into the 384 bytes; add then answers 0, which is passed over when
        // removing.
        for (int i = 0; i < 12; ++i) records.push_back(segment.arena.add(random() % 40, 1));
        for (int i = 0; i < 12; i += 1 + static_cast<int>(random() % 4))
            if (records[i]) segment.arena.remove(records[i]);
        // Odd rounds hit only the arena's header and the head of its first block, even ones any
        // byte of the arena.
        for (int i = 0; i < 3; ++i)
            segment.memory[8 + random() % (round % 2 ? 12 : 392)] = std::byte(random());
        if (segment.arena.mend(400)) continue;
        // What passes the check must stand any further use.
        for (int i = 0; i < 20; ++i)
            if (const uint32_t record = segment.arena.add(random() % 30, 2))
                if (random() % 2) segment.arena.resize(record, random() % 60);
        ASSERT_STREQ(segment.arena.fault(400), nullptr);
    }
}

} // namespace
} // namespace engine
