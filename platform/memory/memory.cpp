/*
 * Hands out numbered handles for blocks of far memory and checks addresses before bytes are read
 * or written through them. A handle leads through a shared table to the block's address, and a
 * shared map leads from its first selector back to the handle. Allocation fills FarSpace, table
 * and map in that order, and removal clears them together with any local heap. An unlocked block
 * may move when it grows, while its handle stays the same.
 */
#include "platform/memory.h"

#include "platform/counters.h"
#include "platform/handle_table.h"
#include "platform/machine.h"
#include "platform/memory/memory_inside.h"
#include "platform/tasks.h"

#include <algorithm>
#include <cstring>
#include <unordered_map>

namespace platform {
namespace {

struct GlobalBlock {
    FarAddress address;
    // The address must not change while locks is above zero; GlobalReAlloc then grows the block in
    // place or refuses.
    unsigned flags = 0, locks = 0;
    Task owner;
};

struct Blocks {
    HandleTable<GlobalBlock> table;
    // Holds a block's first selector only, so blockAt finds nothing for the later selectors of a
    // big block.
    std::unordered_map<uint16_t, uint16_t> bySelector;
};

struct AllocationFailure {
    unsigned next = 0; // allocations until the one that fails; 0: none does
};

GlobalBlock *find(Block block) {
    return shared<Blocks>().table.find(block.number());
}

// The number must be in the table, as the result is used unchecked. The record taken out stays
// alive here and supplies the address for the remaining steps.
void remove(uint16_t number) {
    Blocks &blocks = shared<Blocks>();
    const auto block = blocks.table.remove(number);
    blocks.bySelector.erase(block->address.selector());
    dropLocalHeap(block->address.selector());
    farSpace().release(block->address);
}

// Gives back what a task leaves behind. Libraries mark as shareable what is to outlive it.
struct BlocksOfTask {
    const Task task = GetCurrentTask();
    ~BlocksOfTask() {
        // The visited entry is removed during the walk, so forEach has to allow that.
        shared<Blocks>().table.forEach([&](uint16_t number, const GlobalBlock &block) {
            if (block.owner == task && !(block.flags & GMEM_DDESHARE)) remove(number);
        });
    }
};

uint32_t inReach(uint64_t size) {
    return static_cast<uint32_t>(std::min<uint64_t>(size, 0x7FFFFFFF));
}

} // namespace

bool allocationFails() {
    unsigned &next = shared<AllocationFailure>().next;
    // After failAllocation(2) the first call counts down to 1 and passes, the second reaches 0 and
    // fails, and later calls pass because 0 is no longer counted down.
    return next && --next == 0;
}

void failAllocation(unsigned n) {
    shared<AllocationFailure>().next = n;
}

Block GlobalAlloc(unsigned flags, uint64_t size) {
    if (allocationFails()) return Block();
    ++counters().allocations;
    const FarAddress address = farSpace().allocate(SelectorKind::block, size);
    if (!address) return Block();
    Blocks &blocks = shared<Blocks>();
    const uint16_t number =
        blocks.table.add(std::make_unique<GlobalBlock>(GlobalBlock{address, flags, 0, GetCurrentTask()}));
    // A number of 0 means the table took no entry; the address is released because no handle would
    // lead to it.
    if (!number) return farSpace().release(address), Block();
    blocks.bySelector[address.selector()] = number;
    own<BlocksOfTask>();
    return Block(number);
}

Block GlobalReAlloc(Block handle, uint64_t size, unsigned flags) {
    GlobalBlock *block = find(handle);
    if (!block) return Block();
    // Changes flags alone and ignores the size. The old flags are replaced, so GMEM_DDESHARE must
    // be passed again to be kept.
    if (flags & GMEM_MODIFY) {
        block->flags = flags & ~GMEM_MODIFY;
        return handle;
    }
    if (allocationFails()) return Block();
    ++counters().allocations;
    FarSpace &space = farSpace();
    if (space.resize(block->address, size)) return handle;
    const uint64_t old = space.size(block->address);
    // A refused shrink ends here too, so the copy below never exceeds the new block.
    if (block->locks || size < old) return Block();

    // Something stands behind it, and nobody holds its address.
    const FarAddress moved = space.allocate(SelectorKind::block, size);
    if (!moved) return Block();
    std::memcpy(space.pointer(moved), space.pointer(block->address), old);
    Blocks &blocks = shared<Blocks>();
    // The map has to follow the move, or blockAt would miss the new address and still answer for
    // the old one.
    blocks.bySelector.erase(block->address.selector());
    blocks.bySelector[moved.selector()] = handle.number();
    space.release(std::exchange(block->address, moved));
    return handle;
}

FarAddress GlobalLock(Block handle) {
    GlobalBlock *block = find(handle);
    if (!block) return FarAddress();
    ++block->locks;
    return block->address;
}

bool GlobalUnlock(Block handle) {
    GlobalBlock *block = find(handle);
    // True while locks remain: after two locks the calls give true, false, false, and the count
    // never drops below zero.
    return block && block->locks && --block->locks;
}

uint64_t GlobalSize(Block handle) {
    const GlobalBlock *block = find(handle);
    return block ? farSpace().size(block->address) : 0;
}

Block GlobalFree(Block handle) {
    if (!find(handle)) return handle;
    remove(handle.number());
    return Block();
}

uint32_t GlobalCompact(uint32_t) {
    return inReach(farSpace().largestFree());
}

uint32_t GetFreeSpace(unsigned) {
    return inReach(farSpace().freeBytes());
}

std::span<std::byte> blockBytes(Block handle) {
    // The span holds until the block is moved, resized or freed.
    const GlobalBlock *block = find(handle);
    if (!block) return {};
    FarSpace &space = farSpace();
    return {space.pointer(block->address), space.size(block->address)};
}

Block blockAt(FarAddress address) {
    const auto &numbers = shared<Blocks>().bySelector;
    const auto it = address.offset() ? numbers.end() : numbers.find(address.selector());
    return it == numbers.end() ? Block() : Block(it->second);
}

void keepBlock(Block handle) {
    if (GlobalBlock *block = find(handle)) block->flags |= GMEM_DDESHARE;
}

bool IsBadReadPtr(FarAddress address, uint32_t length) {
    return length && !farSpace().resolve(address, length);
}

bool IsBadWritePtr(FarAddress address, uint32_t length) {
    return length && !farSpace().resolve(address, length, Access::write);
}

bool hmemcpy(FarAddress to, FarAddress from, uint32_t length) {
    std::byte *target = farSpace().resolve(to, length, Access::write);
    const std::byte *source = farSpace().resolve(from, length);
    // Copying nothing succeeds whatever the addresses are.
    if (!length) return true;
    if (!target || !source) return false;
    // The ranges may overlap, which memcpy does not allow.
    std::memmove(target, source, length);
    return true;
}

} // namespace platform
