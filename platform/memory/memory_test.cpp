/*
 * Checks global blocks, the address checks and local heaps through their public calls, on the
 * machine that the fixture provides. Handles are followed through locking, moving, freeing and the
 * end of a task, and a failure is set off on purpose with failAllocation. The local heap tests
 * first lock a global block to get its selector, then call LocalInit before allocating in it. The
 * last test compares a heap with a model under random use.
 */
#include "platform/memory.h"

#include "platform/machine_test_fixture.h"
#include "platform/tasks.h"

#include <cstring>
#include <map>
#include <random>

namespace platform {
namespace {

using MemoryTest = MachineTest;

TEST_F(MemoryTest, ALockedBlockKeepsItsAddress) {
    const Block block = GlobalAlloc(GMEM_MOVEABLE, 100);
    const FarAddress address = GlobalLock(block);
    EXPECT_EQ(address.offset(), 0);
    EXPECT_EQ(blockAt(address), block);
    GlobalAlloc(GMEM_FIXED, 1); // stands behind it
    // Still fits the block's own first selector, so the neighbour does not matter; 0x20000 below
    // would need the next one.
    EXPECT_EQ(GlobalReAlloc(block, 0x10000, 0), block);
    EXPECT_EQ(GlobalLock(block), address);
    blockBytes(block)[5] = std::byte{7};
    EXPECT_EQ(GlobalReAlloc(block, 0x20000, 0), Block()) << "it would have to move";
    EXPECT_EQ(GlobalSize(block), 0x10000u);
    // Two locks are held by now, one from the start and one from the check above, so the first
    // unlock leaves one and the second none.
    EXPECT_TRUE(GlobalUnlock(block));
    EXPECT_FALSE(GlobalUnlock(block));
    EXPECT_FALSE(GlobalUnlock(block));
    EXPECT_EQ(GlobalReAlloc(block, 0x20000, 0), block);
    EXPECT_NE(GlobalLock(block), address);
    EXPECT_EQ(blockAt(GlobalLock(block)), block);
    EXPECT_EQ(blockBytes(block)[5], std::byte{7});
}

TEST_F(MemoryTest, StaleBlocksAreRefused) {
    // A block of no bytes still has a handle and an address that can be locked.
    const Block block = GlobalAlloc(GMEM_MOVEABLE, 0);
    EXPECT_TRUE(block);
    EXPECT_TRUE(GlobalLock(block));
    EXPECT_EQ(GlobalFree(block), Block()) << "also a locked one";
    EXPECT_EQ(GlobalFree(block), block);
    EXPECT_FALSE(GlobalLock(block));
    EXPECT_EQ(GlobalSize(block), 0u);
    EXPECT_EQ(GlobalReAlloc(block, 5, 0), Block());
    EXPECT_TRUE(blockBytes(block).empty());
    failAllocation(2);
    EXPECT_TRUE(GlobalAlloc(0, 1));
    EXPECT_FALSE(GlobalAlloc(0, 1));
    EXPECT_TRUE(GlobalAlloc(0, 1));
}

TEST_F(MemoryTest, ATasksBlocksGoWithIt) {
    Block own, given, kept;
    startTask("other", [&] {
        own = GlobalAlloc(GMEM_MOVEABLE, 10);
        given = GlobalAlloc(GMEM_MOVEABLE | GMEM_DDESHARE, 10);
        kept = GlobalAlloc(GMEM_MOVEABLE, 10);
        keepBlock(kept);
        return 0;
    });
    // The handles outlive the task because they are captured by reference. The first block is
    // gone, while GMEM_DDESHARE, given at once or through keepBlock, saved the others.
    EXPECT_EQ(GlobalSize(own), 0u);
    EXPECT_EQ(GlobalSize(given), 10u);
    EXPECT_EQ(GlobalSize(kept), 10u);
}

TEST_F(MemoryTest, AddressesFromOutsideAreChecked) {
    const FarAddress a = GlobalLock(GlobalAlloc(0, 70'000)), b = GlobalLock(GlobalAlloc(0, 70'000));
    EXPECT_FALSE(IsBadReadPtr(a, 70'000));
    EXPECT_TRUE(IsBadReadPtr(a, 70'001));
    EXPECT_FALSE(IsBadWritePtr(FarAddress(), 0));
    std::memcpy(farSpace().pointer(a), "abcd", 4);
    // Source and target overlap by all but two bytes. The start must become ababcd; copying byte
    // by byte from the front would give ababab.
    EXPECT_TRUE(hmemcpy(a + 2, a, 69'998));
    EXPECT_TRUE(hmemcpy(b, a, 70'000));
    EXPECT_EQ(std::memcmp(farSpace().pointer(b), "ababcd", 6), 0);
    // The range ends one byte past the block, so the copy is refused as a whole.
    EXPECT_FALSE(hmemcpy(b + 1, a, 70'000));
}

TEST_F(MemoryTest, LocalHeapsGrowWithTheirBlock) {
    const Block block = GlobalAlloc(GMEM_MOVEABLE, 528);
    const uint16_t selector = GlobalLock(block).selector();
    ASSERT_TRUE(LocalInit(selector, 16, 527));
    // Only offsets 514 to 527 are free at first, too few for 100 bytes, so the heap lengthens its
    // block to 4624 and the handles are 514 and 614.
    const uint16_t first = LocalAlloc(selector, LMEM_ZEROINIT, 100), second = LocalAlloc(selector, 0, 100);
    ASSERT_TRUE(first > 512 && first % 2 == 0 && second > first);
    EXPECT_EQ(LocalReAlloc(selector, first, 300, 0), 0) << "the second is in the way";
    const uint16_t moved = LocalReAlloc(selector, first, 300, LMEM_MOVEABLE);
    EXPECT_TRUE(moved && moved != first);
    EXPECT_EQ(LocalSize(selector, moved), 300);
    EXPECT_EQ(LocalFree(selector, first), first) << "it is gone already";
    unsigned blocks = 0;
    // The moved block ends at 1014, so handles run 1014, 2014 and so on up to 61014, which makes
    // 61; the next would lie above the handle limit.
    while (const uint16_t handle = LocalAlloc(selector, 0, 1000)) {
        EXPECT_LT(handle, 0xF000);
        ++blocks;
    }
    EXPECT_GT(blocks, 55u) << "nearly the whole selector";
    // Freeing the global block also drops the heap in its selector, so the selector can neither
    // allocate nor be set up again.
    GlobalFree(block);
    EXPECT_EQ(LocalAlloc(selector, 0, 1), 0);
    EXPECT_FALSE(LocalInit(selector, 16, 527));
}

TEST_F(MemoryTest, RandomUseOfAHeapKeepsBlocksApart) {
    const uint16_t selector = GlobalLock(GlobalAlloc(GMEM_MOVEABLE, 1000)).selector();
    ASSERT_TRUE(LocalInit(selector, 0, 999));
    std::mt19937 random(2);
    std::map<uint16_t, std::pair<uint16_t, unsigned char>> blocks;
    const auto bytes = [&](uint16_t handle) {
        return reinterpret_cast<unsigned char *>(farSpace().pointer(FarAddress(selector, handle)));
    };
    for (int step = 0; step < 20'000; ++step) {
        const auto size = static_cast<uint16_t>(random() % 900);
        const auto fill = static_cast<unsigned char>(step);
        if (random() % 2) {
            if (const uint16_t handle = LocalAlloc(selector, 0, size)) {
                ASSERT_FALSE(blocks.count(handle));
                std::memset(bytes(handle), fill, size);
                blocks[handle] = {size, fill};
            }
        } else if (!blocks.empty()) {
            const auto it = std::next(blocks.begin(), random() % blocks.size());
            const uint16_t old = it->first;
            // Copies rather than references, because the entry is erased before the values are
            // last used.
            const auto [length, content] = it->second;
            for (int i = 0; i < length; ++i) ASSERT_EQ(bytes(old)[i], content);
            // Zero means that freeing was chosen or that the reallocation failed. A failed one
            // leaves the old block in place, so LocalFree must succeed either way.
            const uint16_t handle = random() % 2 ? LocalReAlloc(selector, old, size, LMEM_MOVEABLE) : 0;
            blocks.erase(it);
            if (!handle) {
                ASSERT_EQ(LocalFree(selector, old), 0);
            } else {
                // Whether the block moved or not, the bytes common to both sizes must survive:
                // from 500 to 200 the first 200, from 200 to 500 also 200.
                for (int i = 0; i < std::min(length, size); ++i) ASSERT_EQ(bytes(handle)[i], content);
                std::memset(bytes(handle), fill, size);
                blocks[handle] = {size, fill};
            }
        }
    }
}

} // namespace
} // namespace platform
