/*
 * Puts FarSpace through allocating, resizing, resolving and releasing, and checks where a block's
 * bytes begin and end. Each test makes its own space, so no state passes between them. The first
 * tests pin down single rules, often one byte on either side of an edge; the last mixes the calls
 * at random and compares the memory with a model kept in a map.
 */
#include "platform/far_space.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <random>

namespace platform {
namespace {

TEST(FarSpace, ResolvesExactlyTheBytesOfABlock) {
    FarSpace space;
    const FarAddress block = space.allocate(SelectorKind::block, 100);
    ASSERT_TRUE(block);
    EXPECT_EQ(block.offset(), 0);
    EXPECT_EQ(space.resolve(block + 99, 1), space.pointer(block) + 99);
    EXPECT_FALSE(space.resolve(block + 99, 2));
    // In 32 bits 4 + 0xFFFFFFFF wraps to 3, which would look like an end inside the block, so the
    // range check must not rely on that sum.
    EXPECT_FALSE(space.resolve(block + 4, 0xFFFFFFFF));
    EXPECT_FALSE(space.resolve(FarAddress(12), 1)) << "a number below 65,536 is a handle";

    space.setAccess(block, Access::read);
    EXPECT_TRUE(space.resolve(block, 100));
    EXPECT_FALSE(space.resolve(block, 1, Access::write));

    space.release(block);
    EXPECT_FALSE(space.resolve(block, 1));
    EXPECT_EQ(space.kind(block), SelectorKind::free);
}

TEST(FarSpace, BigBlocksTakeConsecutiveSelectors) {
    FarSpace space;
    const FarAddress block = space.allocate(SelectorKind::block, 3 * selectorSize + 5);
    // Starting at 10, this length ends at 3 * selectorSize + 5, exactly the end of the block, and
    // crosses three selector boundaries.
    EXPECT_TRUE(space.resolve(block + 10, 3 * selectorSize - 5));
    EXPECT_TRUE(space.resolve(block + 3 * selectorSize, 5));
    EXPECT_FALSE(space.resolve(block + 3 * selectorSize, 6));
    EXPECT_EQ(space.start(block + 2 * selectorSize + 7), block);
    EXPECT_EQ(space.size(block + 2 * selectorSize + 7), 3 * selectorSize + 5);
}

TEST(FarSpace, GrowsInPlaceOrNotAtAll) {
    FarSpace space;
    const FarAddress small = space.allocate(SelectorKind::block, 10);
    const FarAddress neighbour = space.allocate(SelectorKind::block, 10);
    // The first selector belongs to the block alone, so 10 bytes can become selectorSize beside a
    // neighbour; one byte more would need the neighbour's selector.
    EXPECT_TRUE(space.resize(small, selectorSize));
    EXPECT_FALSE(space.resize(small, selectorSize + 1)) << "the neighbour is in the way";
    EXPECT_EQ(space.size(small), selectorSize);
    space.release(neighbour);
    EXPECT_TRUE(space.resize(small, 2 * selectorSize));

    // The third argument reserves room for four selectors although one byte is in use, so the
    // block allocated next must not take that room.
    const FarAddress roomy = space.allocate(SelectorKind::stack, 1, 4 * selectorSize);
    space.allocate(SelectorKind::block, 1);
    EXPECT_TRUE(space.resize(roomy, 4 * selectorSize)) << "the capacity was promised";
    EXPECT_TRUE(space.resize(roomy, 1));
    EXPECT_TRUE(space.resize(roomy, 4 * selectorSize)) << "and is kept";
}

TEST(FarSpace, MemoryThatIsUsedAgainReadsAsZero) {
    FarSpace space;
    const FarAddress first = space.allocate(SelectorKind::block, 5000);
    std::memset(space.pointer(first), 0xEE, 5000);
    ASSERT_TRUE(space.resize(first, 10));
    ASSERT_TRUE(space.resize(first, 5000));
    EXPECT_EQ(space.pointer(first)[9], std::byte{0xEE});
    EXPECT_EQ(space.pointer(first)[10], std::byte{0});
    // The bytes are dirtied once more so that the release leaves something behind for the next
    // block to expose.
    std::memset(space.pointer(first), 0xEE, 5000);
    space.release(first);

    const FarAddress second = space.allocate(SelectorKind::segment, 40000);
    // The check for zeros proves something only if the second block stands on the first one's
    // memory.
    ASSERT_EQ(second, first);
    const std::byte *bytes = space.pointer(second);
    EXPECT_TRUE(std::all_of(bytes, bytes + 40000, [](std::byte b) { return b == std::byte{0}; }));
}

TEST(FarSpace, TextEndsWithItsBlock) {
    FarSpace space;
    const FarAddress block = space.allocate(SelectorKind::block, 8);
    // The eight bytes fill the block and leave no room for a closing zero: the first text ends at
    // the zero inside, the second at the block's end.
    std::memcpy(space.pointer(block), "ab\0defgh", 8);
    EXPECT_EQ(space.resolveText(block), "ab");
    EXPECT_EQ(space.resolveText(block + 3), "defgh");
    EXPECT_EQ(space.resolveText(block + 8).data(), nullptr);
}

TEST(FarSpace, TheLimitRefusesWithoutHarm) {
    FarSpace space;
    space.setLimit(1 << 20);
    const FarAddress held = space.allocate(SelectorKind::block, 900'000);
    EXPECT_TRUE(held);
    // 900,000 + 200,000 is more than the limit of 1,048,576; after the release below the same
    // request fits.
    EXPECT_FALSE(space.allocate(SelectorKind::block, 200'000));
    EXPECT_FALSE(space.resize(held, 2 << 20));
    EXPECT_EQ(space.size(held), 900'000u);
    EXPECT_FALSE(space.allocate(SelectorKind::block, uint64_t{5} << 30));
    space.release(held);
    EXPECT_TRUE(space.allocate(SelectorKind::block, 200'000));
}

// Any order of calls, stale addresses among them, keeps blocks apart and their contents whole.
TEST(FarSpace, RandomUseKeepsBlocksApart) {
    FarSpace space;
    std::mt19937 random(1);
    std::map<FarAddress, std::pair<uint32_t, std::byte>> blocks;
    // The null address keeps the list from being empty, so the modulo below never divides by zero,
    // and null is tried as a stale address too.
    std::vector<FarAddress> stale{FarAddress()};
    const auto anySize = [&] { return random() % 4 ? random() % 70'000 : random() % 400'000; };
    for (int step = 0; step < 3000; ++step) {
        // Runs from 1 to 255 and skips 0, so block contents cannot be mistaken for fresh, zeroed
        // memory.
        const auto fill = static_cast<std::byte>(step % 255 + 1);
        if (blocks.size() < 40 && random() % 2) {
            const uint32_t size = anySize();
            const FarAddress made = space.allocate(SelectorKind::block, size, random() % 3 ? 0 : anySize());
            ASSERT_TRUE(made && !blocks.count(made));
            std::memset(space.pointer(made), std::to_integer<int>(fill), size);
            blocks[made] = {size, fill};
        } else if (!blocks.empty()) {
            auto it = std::next(blocks.begin(), random() % blocks.size());
            auto &[size, content] = it->second;
            const std::byte *bytes = space.pointer(it->first);
            ASSERT_TRUE(std::all_of(bytes, bytes + size, [&](std::byte b) { return b == content; }));
            if (const uint32_t wanted = anySize(); random() % 2 && space.resize(it->first, wanted)) {
                // Runs only when the block grew. The pointer from before the resize is still used,
                // since a block grows where it stands.
                for (uint32_t i = size; i < wanted; ++i) ASSERT_EQ(bytes[i], std::byte{0});
                std::memset(space.pointer(it->first), std::to_integer<int>(fill), wanted);
                it->second = {wanted, fill};
            } else {
                space.release(it->first);
                stale.push_back(it->first);
                blocks.erase(it);
            }
        }
        const FarAddress old = stale[random() % stale.size()];
        // A stale address may have been handed out again; then it is live and must be left alone.
        if (blocks.count(old)) continue;
        space.release(old + 1);
        // The old address may now lie inside a newer, bigger block, where resolving it is right,
        // so refusal is expected only if its selector is free.
        if (space.kind(old) == SelectorKind::free) {
            EXPECT_FALSE(space.resize(old, 1));
            EXPECT_FALSE(space.resolve(old, 1));
        }
    }
}

} // namespace
} // namespace platform
