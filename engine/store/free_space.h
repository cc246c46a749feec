// The free extents of a file, in order and never touching one another.
//
// Positions are 32 bits wide. What lies behind the end of a file is free as well: the last extent runs up to
// the top of that range, and files grow by taking from it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace engine {

class FreeSpace {
public:
    static constexpr uint64_t top = uint64_t{1} << 32;

    struct Extent {
        uint64_t start, length;
        uint64_t end() const { return start + length; }
    };

    explicit FreeSpace(uint64_t usedEnd = 0) : extents_{{usedEnd, top - usedEnd}} {}
    // What these extents leave free, which may come in any order. The first byte of a file is always in use.
    // Nothing when two of them overlap.
    static std::optional<FreeSpace> around(std::vector<Extent> used);

    // The start of the smallest extent that is long enough and begins before `limit`; 0 when there is none.
    uint32_t take(uint64_t length, uint64_t limit = top);
    // Position 0 names nothing. Space that is free already stays free: a damaged file may give something back
    // twice.
    void giveBack(uint64_t start, uint64_t length);

    // Everything from here on is free: the length of the file.
    uint64_t usedEnd() const { return extents_.back().start; }
    uint64_t holes() const; // bytes that are free in front of that
    const std::vector<Extent> &extents() const { return extents_; }

    // ---- The stored list ----

    size_t slotsWanted() const; // of a new list: with some to spare
    bool full() const;          // no list could hold more
    static constexpr size_t storedSize(size_t slots) { return 4 + 8 * slots; }
    static constexpr size_t freshSlots = 10;
    // With more extents than slots the smallest ones are left out.
    std::vector<std::byte> stored(size_t slots) const;
    // False when it cannot be such a list.
    bool read(std::span<const std::byte> stored);

private:
    std::vector<Extent> extents_; // the last one reaches the top, even when it is empty
};

} // namespace engine
