#include "platform/far_space.h"

#include "platform/poison.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <stdexcept>
#include <string>

#include <sys/mman.h>
#include <unistd.h>

namespace platform {
namespace {

constexpr uint32_t selectorCount = 0x10000;
constexpr uint64_t regionSize = uint64_t{selectorCount} * selectorSize;
constexpr uint64_t pageSize = 4096;
// The region is opened in steps of 1 MB: closing and opening single selectors would use up the number of
// mappings that the kernel allows.
constexpr uint32_t selectorsPerStep = 16;
// Memory is taken at once and kept for the next block. Only a piece above this size is taken page by page, as
// it is used, and given back to the host.
constexpr uint64_t hugeSize = 64 << 20;

constexpr uint32_t selectorsFor(uint64_t size) {
    return static_cast<uint32_t>((std::max<uint64_t>(size, 1) + selectorSize - 1) / selectorSize);
}
constexpr uint64_t inPages(uint64_t size) {
    return (size + pageSize - 1) / pageSize * pageSize;
}

} // namespace

// Comes from calloc, so that the host gives memory only for the parts in use.
struct FarSpace::Tables {
    struct Facts {
        uint32_t size;
        uint16_t selectors;
        uint16_t reserved; // selectors that the block keeps when it shrinks
        SelectorKind kind;
        Access highest;
    };
    std::array<uint32_t, selectorCount> readable, writable;
    std::array<uint32_t, selectorCount> touched; // bytes of each selector that may no longer be zero
    std::array<uint16_t, selectorCount> first;   // first selector of the block that holds this one; 0: free
    std::array<Facts, selectorCount> facts;      // valid at the first selector of each block
    std::array<uint64_t, selectorCount / 64> taken;
    uint32_t lowestFree; // no selector below it is free
    uint32_t opened;     // selectors below it may be used
    uint64_t used, limit;

    // The first selector at or after `at`, and before `end`, that is taken or free; else `end`.
    uint32_t next(uint32_t at, bool wanted, uint32_t end = selectorCount) const {
        while (at < end) {
            const uint64_t word = (wanted ? taken[at / 64] : ~taken[at / 64]) >> at % 64;
            if (word) return std::min(end, at + std::countr_zero(word));
            at = (at / 64 + 1) * 64;
        }
        return end;
    }
    // The lowest run of free selectors, 0 when there is none.
    uint32_t freeRun(uint32_t count) const {
        for (uint32_t at = next(lowestFree, false); at + count <= selectorCount;) {
            const uint32_t end = next(at, true, at + count);
            if (end == at + count) return at;
            at = next(end, false);
        }
        return 0;
    }
    void take(uint32_t from, uint32_t count, uint32_t start) {
        for (uint32_t selector = from; selector < from + count; ++selector) {
            taken[selector / 64] |= uint64_t{1} << selector % 64;
            first[selector] = static_cast<uint16_t>(start);
        }
        if (from == lowestFree) lowestFree = from + count;
    }
    void giveBack(std::byte *base, uint32_t from, uint32_t count) {
        const uint64_t size = uint64_t{count} * selectorSize;
        if (size > hugeSize && madvise(base + uint64_t{from} * selectorSize, size, MADV_DONTNEED) == 0)
            std::fill_n(touched.begin() + from, count, 0);
        for (uint32_t selector = from; selector < from + count; ++selector) {
            taken[selector / 64] &= ~(uint64_t{1} << selector % 64);
            first[selector] = 0;
            readable[selector] = writable[selector] = 0;
        }
        lowestFree = std::min(lowestFree, from);
    }
    // The facts of a block by its start address; null for anything else.
    Facts *at(FarAddress start) {
        const uint16_t selector = start.selector();
        return selector && start.offset() == 0 && first[selector] == selector ? &facts[selector] : nullptr;
    }
    void setLimits(uint32_t start) {
        const Facts &block = facts[start];
        for (uint32_t i = 0; i < block.selectors; ++i) {
            const uint64_t before = uint64_t{i} * selectorSize;
            readable[start + i] = block.size > before ? static_cast<uint32_t>(block.size - before) : 0;
            writable[start + i] = block.highest == Access::write ? readable[start + i] : 0;
        }
    }
    // Makes selectors below `end` usable. The host may refuse.
    bool open(std::byte *base, uint32_t end) {
        if (end <= opened) return true;
        end = (end + selectorsPerStep - 1) / selectorsPerStep * selectorsPerStep;
        const uint64_t from = uint64_t{opened} * selectorSize;
        if (mprotect(base + from, uint64_t{end} * selectorSize - from, PROT_READ | PROT_WRITE)) return false;
        opened = end;
        return true;
    }
    // Makes the bytes of a block from `from` up to `to` read as zero, clearing only what was ever used.
    void clear(std::byte *base, uint32_t start, uint64_t from, uint64_t to) {
        const bool atOnce = to - from <= hugeSize;
        while (from < to) {
            const uint32_t selector = start + static_cast<uint32_t>(from / selectorSize);
            const auto begin = static_cast<uint32_t>(from % selectorSize);
            const auto end = static_cast<uint32_t>(std::min<uint64_t>(selectorSize, begin + (to - from)));
            std::byte *bytes = base + uint64_t{selector} * selectorSize;
            uint32_t &dirty = touched[selector];
            if (begin < dirty) std::memset(bytes + begin, 0, std::min(end, dirty) - begin);
            // Asking for all pages at once costs a tenth of one fault for each. Older kernels refuse; then
            // the faults come.
            const uint64_t fresh = inPages(dirty);
            if (atOnce && end > fresh + pageSize)
                madvise(bytes + fresh, inPages(end) - fresh, MADV_POPULATE_WRITE);
            dirty = std::max(dirty, end);
            from += end - begin;
        }
    }
};

FarSpace::FarSpace() {
    // One selector more than needed, so that the region can begin at a multiple of 64 KB.
    const uint64_t asked = regionSize + selectorSize;
    void *region = mmap(nullptr, asked, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (region == MAP_FAILED)
        throw std::runtime_error("Quorvane needs 4 GB of address space, and the host refuses it (" +
                                 std::string(std::strerror(errno)) + "). Is there a limit (ulimit -v)?");
    auto *begin = static_cast<std::byte *>(region);
    const uint64_t skip = -reinterpret_cast<uintptr_t>(begin) % selectorSize;
    base_ = begin + skip;
    if (skip) munmap(begin, skip);
    if (skip < selectorSize) munmap(base_ + regionSize, selectorSize - skip);
    madvise(base_, regionSize, MADV_NOHUGEPAGE); // one byte in a selector would take 2 MB

    tables_ = static_cast<Tables *>(std::calloc(1, sizeof(Tables)));
    if (!tables_) {
        munmap(base_, regionSize);
        throw std::bad_alloc();
    }
    readable_ = tables_->readable.data();
    writable_ = tables_->writable.data();
    tables_->taken[0] = 1; // selector 0 is never given out, nor opened
    tables_->lowestFree = tables_->opened = 1;
    tables_->limit = static_cast<uint64_t>(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGESIZE) / 2;
}

FarSpace::~FarSpace() {
    allowBytes(base_, uint64_t{tables_->opened} * selectorSize);
    munmap(base_, regionSize);
    std::free(tables_);
}

FarAddress FarSpace::allocate(SelectorKind kind, uint64_t size, uint64_t capacity) {
    Tables &t = *tables_;
    const uint64_t reserved = std::max(size, capacity);
    if (reserved > regionSize - selectorSize || inPages(size) > t.limit - std::min(t.used, t.limit))
        return {};
    const uint32_t count = selectorsFor(reserved);
    const uint32_t start = t.freeRun(count);
    if (!start || !t.open(base_, start + count)) return {};

    t.take(start, count, start);
    t.facts[start] = {static_cast<uint32_t>(size), static_cast<uint16_t>(count),
                      static_cast<uint16_t>(capacity ? count : 1), kind, Access::write};
    t.used += inPages(size);
    std::byte *bytes = base_ + uint64_t{start} * selectorSize;
    allowBytes(bytes, size);
    t.clear(base_, start, 0, size);
    forbidBytes(bytes + size, uint64_t{count} * selectorSize - size);
    t.setLimits(start);
    return FarAddress(static_cast<uint16_t>(start), 0);
}

bool FarSpace::resize(FarAddress address, uint64_t size) {
    Tables &t = *tables_;
    Tables::Facts *block = t.at(address);
    if (!block || size > regionSize - selectorSize) return false;
    const uint32_t start = address.selector();
    const uint32_t count = std::max<uint32_t>(selectorsFor(size), block->reserved);
    const uint64_t others = t.used - inPages(block->size);
    if (size > block->size && others + inPages(size) > t.limit) return false;
    if (count > block->selectors) {
        const uint32_t end = start + count;
        if (end > selectorCount || t.next(start + block->selectors, true, end) != end) return false;
        if (!t.open(base_, end)) return false;
        t.take(start + block->selectors, count - block->selectors, start);
    } else if (count < block->selectors) {
        t.giveBack(base_, start + count, block->selectors - count);
    }

    std::byte *bytes = pointer(address);
    if (size > block->size) {
        allowBytes(bytes + block->size, size - block->size);
        t.clear(base_, start, block->size, size);
    }
    const uint64_t highest = uint64_t{std::max<uint32_t>(count, block->selectors)} * selectorSize;
    forbidBytes(bytes + size, highest - size);
    t.used = others + inPages(size);
    block->size = static_cast<uint32_t>(size);
    block->selectors = static_cast<uint16_t>(count);
    t.setLimits(start);
    return true;
}

void FarSpace::setAccess(FarAddress start, Access highest) {
    if (Tables::Facts *block = tables_->at(start)) {
        block->highest = highest;
        tables_->setLimits(start.selector());
    }
}

void FarSpace::release(FarAddress start) {
    Tables::Facts *block = tables_->at(start);
    if (!block) return;
    tables_->used -= inPages(block->size);
    tables_->giveBack(base_, start.selector(), block->selectors);
    forbidBytes(pointer(start), uint64_t{block->selectors} * selectorSize);
}

SelectorKind FarSpace::kind(FarAddress address) const {
    const uint16_t first = tables_->first[address.selector()];
    return first ? tables_->facts[first].kind : SelectorKind::free;
}

uint64_t FarSpace::size(FarAddress address) const {
    const uint16_t first = tables_->first[address.selector()];
    return first ? tables_->facts[first].size : 0;
}

FarAddress FarSpace::start(FarAddress address) const {
    return FarAddress(tables_->first[address.selector()], 0);
}

std::string_view FarSpace::resolveText(FarAddress address) const {
    const uint32_t limit = readable_[address.selector()];
    if (address.offset() >= limit) return {};
    const auto *text = reinterpret_cast<const char *>(base_ + address.value);
    return {text, strnlen(text, limit - address.offset())};
}

uint64_t FarSpace::freeBytes() const {
    uint64_t taken = 0;
    for (const uint64_t word : tables_->taken) taken += std::popcount(word);
    return (selectorCount - taken) * selectorSize;
}

uint64_t FarSpace::largestFree() const {
    uint32_t longest = 0;
    for (uint32_t at = tables_->next(0, false); at < selectorCount;) {
        const uint32_t end = tables_->next(at, true);
        longest = std::max(longest, end - at);
        at = tables_->next(end, false);
    }
    return std::min(uint64_t{longest} * selectorSize,
                    tables_->limit - std::min(tables_->used, tables_->limit));
}

void FarSpace::setLimit(uint64_t bytes) {
    tables_->limit = bytes;
}

} // namespace platform
