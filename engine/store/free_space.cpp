/*
 * Keeps the free ranges of a book file, finds room in them for new pieces, and turns them into the
 * stored list and back. The extents are sorted by position and do not touch one another, and the
 * last one reaches to `top`, even when it is empty. take, giveBack and holes rely on this; around
 * and read refuse input that would break it.
 */
#include "engine/store/free_space.h"

#include "data/records.h"

#include <algorithm>
#include <numeric>

namespace engine {
namespace {

constexpr size_t mostSlots = 4092;
constexpr size_t spareSlots = 10;

} // namespace

std::optional<FreeSpace> FreeSpace::around(std::vector<Extent> used) {
    std::sort(used.begin(), used.end(), [](const Extent &a, const Extent &b) { return a.start < b.start; });
    FreeSpace space;
    space.extents_.clear();
    uint64_t end = 0;
    for (const Extent &extent : used) {
        if (extent.start < end || extent.end() > top) return std::nullopt;
        if (extent.start > end) space.extents_.push_back({end, extent.start - end});
        end = extent.end();
    }
    // Used ranges 0-100 and 150-200 leave the hole 100-150 and the rest from 200. The rest is
    // added even with length 0, since holes() leaves out the last extent.
    space.extents_.push_back({end, top - end});
    return space;
}

uint64_t FreeSpace::holes() const {
    return std::accumulate(extents_.begin(), extents_.end() - 1, uint64_t{0},
                           [](uint64_t sum, const Extent &hole) { return sum + hole.length; });
}

// Takes the shortest extent that is long enough, the last one among equals, and cuts the piece
// from its start. The answer 0 means that there is no room.
uint32_t FreeSpace::take(uint64_t length, uint64_t limit) {
    auto best = extents_.end();
    for (auto extent = extents_.begin(); extent != extents_.end() && extent->start < limit; ++extent)
        if (extent->length >= length && (best == extents_.end() || extent->length <= best->length))
            best = extent;
    if (best == extents_.end()) return 0;
    const auto start = static_cast<uint32_t>(best->start);
    best->start += length;
    best->length -= length;
    // A hole that is used up goes, but an extent at `top` stays as the end of the list.
    if (best->length == 0 && best->start != top) extents_.erase(best);
    return start;
}

void FreeSpace::giveBack(uint64_t start, uint64_t length) {
    if (start == 0 || length == 0 || start >= top) return;
    uint64_t end = std::min(start + length, top);
    // All extents that touch the new one become one with it.
    const auto first =
        std::find_if(extents_.begin(), extents_.end(), [&](const Extent &e) { return e.end() >= start; });
    auto behind = first;
    // With 100-150 and 200-260 free, giving back 150-200 takes in both and leaves 100-260. When
    // nothing touches, the erased range is empty and the new extent goes in before `behind`.
    for (; behind != extents_.end() && behind->start <= end; ++behind) {
        start = std::min(start, behind->start);
        end = std::max(end, behind->end());
    }
    const auto place = extents_.erase(first, behind);
    extents_.insert(place, {start, end - start});
}

bool FreeSpace::full() const {
    return extents_.size() >= mostSlots;
}

// The cap wins over the spare slots: 4085 extents ask for 4092, not 4095.
size_t FreeSpace::slotsWanted() const {
    return std::min(extents_.size() + spareSlots, mostSlots);
}

std::vector<std::byte> FreeSpace::stored(size_t slots) const {
    std::vector<Extent> kept = extents_;
    if (kept.size() > slots) {
        // The longest extents are kept. nth_element leaves them in no useful order, so they are
        // sorted by start again, as read demands.
        std::nth_element(kept.begin(), kept.begin() + static_cast<ptrdiff_t>(slots), kept.end(),
                         [](const Extent &a, const Extent &b) { return a.length > b.length; });
        kept.resize(slots);
        std::sort(kept.begin(), kept.end(),
                  [](const Extent &a, const Extent &b) { return a.start < b.start; });
    }
    std::vector<std::byte> bytes(storedSize(slots));
    auto *list = reinterpret_cast<data::FreeList *>(bytes.data());
    list->count = static_cast<uint16_t>(kept.size());
    list->spare = static_cast<uint16_t>(slots - kept.size());
    auto extent = list->extents(slots).begin();
    for (const Extent &free : kept) {
        extent->start = static_cast<uint32_t>(free.start);
        extent->length = static_cast<uint32_t>(free.length);
        ++extent;
    }
    return bytes;
}

// extents_ changes only after the last check, so a refused list leaves the object as it was.
bool FreeSpace::read(std::span<const std::byte> stored) {
    const auto *list = reinterpret_cast<const data::FreeList *>(stored.data());
    if (stored.size() < sizeof *list || stored.size() < storedSize(list->count)) return false;
    std::vector<Extent> extents;
    uint64_t end = 0;
    for (const data::FreeExtent &extent : list->extents(list->count)) {
        const Extent free = {extent.start, extent.length};
        // The header stands at 0, so nothing free can.
        if (free.start <= end || free.length == 0 || free.end() > top) return false;
        end = free.end();
        extents.push_back(free);
    }
    if (end != top) return false;
    extents_ = std::move(extents);
    return true;
}

} // namespace engine
