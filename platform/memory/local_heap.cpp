// The heaps inside selectors. What is in use and what is free is kept outside of the selector, so a script
// that writes past the end of its block cannot damage the heap.
#include "platform/machine.h"
#include "platform/memory.h"
#include "platform/memory/memory_inside.h"
#include "platform/poison.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <unordered_map>

namespace platform {
namespace {

// Handles start at lowestHandle or above and stay below handleLimit. As 0 is outside that range,
// it can stand for failure.
constexpr uint32_t lowestHandle = 514, handleLimit = 0xF000;
constexpr uint32_t growStep = 4096;

// Sizes 0, 5 and 6 take 2, 6 and 6 bytes. The result is 32 bits wide because 65,535 rounds up to
// 65,536.
constexpr uint32_t room(uint16_t size) {
    return std::max(2u, (size + 1u) & ~1u); // handles are even, and even an empty block has one of its own
}

// A handle is the offset of its bytes in the block. Free pieces that touch are merged, so a free
// piece is followed by a used one or by the end of what was given to the heap.
class LocalHeap {
public:
    LocalHeap(FarAddress block, uint32_t first, uint32_t end) : block_(block), end_(end) {
        const uint32_t begin = std::max((first + 1) & ~1u, lowestHandle);
        // Rounding and the lower bound can put the start at or past the end; the heap then begins
        // without room and depends on grow.
        if (begin < end) give(begin, end - begin);
        growing_ = end == farSpace().size(block);
    }

    // Takes the first piece that is big enough, lowest address first. The loop ends because a
    // successful grow moves the end up, and grow refuses at selectorSize.
    uint16_t allocate(uint16_t size) {
        const uint32_t wanted = room(size);
        do {
            for (auto it = free_.begin(); it != free_.end() && it->first < handleLimit; ++it) {
                if (it->second < wanted) continue;
                const uint32_t handle = it->first;
                take(it, wanted);
                used_[handle] = size;
                return static_cast<uint16_t>(handle);
            }
        } while (grow(wanted));
        return 0;
    }

    // Changes the size where the block stands.
    bool resize(uint32_t handle, uint16_t size) {
        // The handle must be in use, or the lookup would create an entry for it; LocalReAlloc
        // checks this with find first.
        uint16_t &known = used_[handle];
        const uint32_t old = room(known), wanted = room(size);
        if (wanted < old) {
            give(handle + wanted, old - wanted);
        } else if (wanted > old) {
            // Going from 100 to 300 bytes needs a free piece of at least 200 that starts exactly
            // at handle + 100. The heap is not made longer for this.
            const auto behind = free_.find(handle + old);
            if (behind == free_.end() || behind->second < wanted - old) return false;
            take(behind, wanted - old);
        }
        known = size;
        return true;
    }

    // Its size; null when it is none.
    const uint16_t *find(uint16_t handle) const {
        const auto it = used_.find(handle);
        return it == used_.end() ? nullptr : &it->second;
    }
    void release(uint16_t handle) {
        const auto it = used_.find(handle);
        const uint32_t size = room(it->second);
        used_.erase(it);
        give(handle, size);
    }

private:
    using Free = std::map<uint32_t, uint32_t>; // start and size

    void take(Free::iterator it, uint32_t size) {
        // Copies the piece before the erase below invalidates the iterator.
        const auto [start, whole] = *it;
        free_.erase(it);
        allowBytes(farSpace().pointer(block_ + start), size);
        if (whole > size) free_[start + size] = whole - size;
    }
    void give(uint32_t start, uint32_t size) {
        forbidBytes(farSpace().pointer(block_ + start), size);
        // With 600 to 650 and 700 to 720 free, giving back 650 to 700 first absorbs the piece
        // behind, then lengthens the one before, leaving one piece of 120 bytes at 600.
        auto next = free_.lower_bound(start);
        if (next != free_.end() && next->first == start + size) {
            size += next->second;
            next = free_.erase(next);
        }
        if (next != free_.begin())
            if (const auto before = std::prev(next); before->first + before->second == start) {
                before->second += size;
                return;
            }
        free_[start] = size;
    }
    // A heap that reaches to the end of its block makes it longer, up to a whole selector.
    bool grow(uint32_t wanted) {
        if (!growing_ || end_ >= selectorSize) return false;
        // An end of 528 with 1000 wanted becomes 4624, since growStep is the larger; near the top,
        // selectorSize caps it, perhaps below what is wanted.
        const uint32_t end =
            std::min(selectorSize, std::max(end_, lowestHandle) + std::max(wanted, growStep));
        // Comes before any change to the heap's own state, so a refusal leaves the heap as it was.
        if (!farSpace().resize(block_, end)) return false;
        const uint32_t begin = std::max((end_ + 1) & ~1u, lowestHandle);
        end_ = end;
        if (begin < end) give(begin, end - begin);
        return true;
    }

    FarAddress block_;
    uint32_t end_;
    bool growing_;
    Free free_;
    std::unordered_map<uint32_t, uint16_t> used_; // their sizes
};

struct LocalHeaps {
    std::unordered_map<uint16_t, LocalHeap> bySelector;
};

// Null for a selector without a heap, and for one whose block has gone.
LocalHeap *heapOf(uint16_t selector) {
    auto &heaps = shared<LocalHeaps>().bySelector;
    const auto it = heaps.find(selector);
    return it == heaps.end() ? nullptr : &it->second;
}

} // namespace

void dropLocalHeap(uint16_t selector) {
    shared<LocalHeaps>().bySelector.erase(selector);
}

bool LocalInit(uint16_t selector, uint16_t first, uint16_t last) {
    const FarAddress block(selector, 0);
    // The last offset is inclusive: 527 in a block of 528 bytes gives an end of 528. A larger one
    // is cut to the block's size.
    const auto end = static_cast<uint32_t>(std::min<uint64_t>(farSpace().size(block), last + uint64_t{1}));
    if (farSpace().start(block) != block || first >= end) return false;
    auto &heaps = shared<LocalHeaps>().bySelector;
    // Without this, emplace would keep the old heap. Handles from before are forgotten.
    heaps.erase(selector);
    heaps.emplace(selector, LocalHeap(block, first, end));
    return true;
}

uint16_t LocalAlloc(uint16_t selector, unsigned flags, uint16_t size) {
    LocalHeap *heap = heapOf(selector);
    const uint16_t handle = heap && !allocationFails() ? heap->allocate(size) : 0;
    if (handle && flags & LMEM_ZEROINIT)
        std::memset(farSpace().pointer(FarAddress(selector, handle)), 0, size);
    return handle;
}

uint16_t LocalReAlloc(uint16_t selector, uint16_t handle, uint16_t size, unsigned flags) {
    LocalHeap *heap = heapOf(selector);
    const uint16_t *known = heap ? heap->find(handle) : nullptr;
    if (!known || allocationFails()) return 0;
    // Copied now because a successful resize overwrites the value that known points to.
    const uint16_t old = *known;
    uint16_t result = handle;
    std::byte *bytes = farSpace().pointer(FarAddress(selector, 0));
    if (!heap->resize(handle, size)) {
        if (!(flags & LMEM_MOVEABLE)) return 0;
        // The new piece is taken before the old one is released, so the two cannot overlap and a
        // failure leaves the old block intact. Only growth gets here, so the old bytes fit.
        result = heap->allocate(size);
        if (!result) return 0;
        std::memcpy(bytes + result, bytes + handle, old);
        heap->release(handle);
    }
    // Counts from the requested size, not the rounded one: from 5 to 9 bytes, offsets 5 to 8 are
    // cleared.
    if (flags & LMEM_ZEROINIT && size > old) std::memset(bytes + result + old, 0, size - old);
    return result;
}

uint16_t LocalFree(uint16_t selector, uint16_t handle) {
    LocalHeap *heap = heapOf(selector);
    if (!heap || !heap->find(handle)) return handle;
    heap->release(handle);
    return 0;
}

uint16_t LocalSize(uint16_t selector, uint16_t handle) {
    LocalHeap *heap = heapOf(selector);
    const uint16_t *size = heap ? heap->find(handle) : nullptr;
    return size ? *size : 0;
}

} // namespace platform
