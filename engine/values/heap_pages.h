// The pages of a script heap: who holds which bytes of the far block. A chunk is a run of pages that one
// frame holds; the block grows when no run of free pages is long enough.
#pragma once

#include "platform/far_space.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace engine {

class HeapPages {
public:
    static constexpr size_t pageSize = 4096;
    static constexpr uint16_t none = 0xFFFF;

    struct Chunk {
        uint16_t pages = 0; // 0: its first page is free
        uint16_t frame = 0;
        uint16_t next = none, previous = none; // of the same frame, as numbers of first pages
    };

    // Reserves room for `capacity` bytes. `base()` is null when there is none.
    HeapPages(platform::FarSpace &space, size_t capacity);
    ~HeapPages();
    HeapPages(const HeapPages &) = delete;
    HeapPages &operator=(const HeapPages &) = delete;

    std::byte *base() const { return base_; }
    platform::FarAddress start() const { return start_; }
    size_t size() const { return chunks_.size() * pageSize; } // what may be used at the moment
    size_t capacity() const { return capacity_; }
    size_t held() const { return held_ * pageSize; }

    // Takes the lowest free run for a frame and puts it at the head of its list. Answers its first page, or
    // none when no memory is left.
    uint16_t take(size_t bytes, uint16_t frame, uint16_t &list);
    void giveBack(uint16_t first, uint16_t &list);

    const Chunk &chunk(uint16_t first) const { return chunks_[first]; }
    std::byte *begin(uint16_t first) const { return base_ + first * pageSize; }
    std::byte *end(uint16_t first) const { return begin(first) + chunks_[first].pages * pageSize; }
    // The chunk that holds an address within `size()`; none for free pages.
    uint16_t chunkAt(size_t offset) const { return owner_[offset / pageSize]; }

private:
    bool grow(size_t pages);

    platform::FarSpace &space_;
    platform::FarAddress start_;
    std::byte *base_ = nullptr;
    size_t capacity_;
    size_t held_ = 0;       // pages
    size_t lowestFree_ = 0; // no free page lies below
    std::vector<Chunk> chunks_;
    std::vector<uint16_t> owner_; // for each page the first page of its chunk
};

} // namespace engine
