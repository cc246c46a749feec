/*
 * Hands out runs of whole pages from one far block and links each run into a list whose head the
 * caller keeps. A search starts at the lowest page that may be free, and the block grows only when
 * no free run is long enough. Pages that are given back stay in the block for later requests.
 */
#include "engine/values/heap_pages.h"

#include <algorithm>

namespace engine {

HeapPages::HeapPages(platform::FarSpace &space, size_t capacity) : space_(space), capacity_(capacity) {
    start_ = space.allocate(platform::SelectorKind::heap, 0, capacity);
    if (start_) base_ = space.pointer(start_);
}

HeapPages::~HeapPages() {
    if (start_) space_.release(start_);
}

bool HeapPages::grow(size_t pages) {
    // Growing in larger steps as the heap grows keeps their number small.
    const size_t most = capacity_ / pageSize, now = chunks_.size();
    // With 100 pages and 3 more needed, max(103, 125) asks for 125, as far as the capacity allows.
    size_t wanted = std::min(most, std::max(now + pages, now + now / 4));
    if (now + pages > most) return false;
    if (!space_.resize(start_, wanted * pageSize)) {
        wanted = now + pages;
        if (!space_.resize(start_, wanted * pageSize)) return false;
    }
    chunks_.resize(wanted);
    owner_.resize(wanted, none);
    return true;
}

uint16_t HeapPages::take(size_t bytes, uint16_t frame, uint16_t &list) {
    const size_t count = (bytes + pageSize - 1) / pageSize;
    while (lowestFree_ < chunks_.size() && chunks_[lowestFree_].pages)
        lowestFree_ += chunks_[lowestFree_].pages;
    // `first` restarts behind each chunk in the way. A search that reaches the end leaves the last
    // free run here, so only the pages it lacks are asked of grow().
    size_t first = lowestFree_, end = first;
    while (end < chunks_.size() && end - first < count) {
        const size_t taken = chunks_[end].pages;
        end += taken ? taken : 1;
        if (taken) first = end;
    }
    if (end - first < count && !grow(count - (end - first))) return none;

    chunks_[first] = {static_cast<uint16_t>(count), frame, list, none};
    std::fill_n(owner_.begin() + static_cast<ptrdiff_t>(first), count, static_cast<uint16_t>(first));
    if (list != none) chunks_[list].previous = static_cast<uint16_t>(first);
    held_ += count;
    return list = static_cast<uint16_t>(first);
}

void HeapPages::giveBack(uint16_t first, uint16_t &list) {
    // A copy, because the entry is cleared before its page count is last needed.
    const Chunk chunk = chunks_[first];
    if (chunk.next != none) chunks_[chunk.next].previous = chunk.previous;
    (chunk.previous != none ? chunks_[chunk.previous].next : list) = chunk.next;
    std::fill_n(owner_.begin() + first, chunk.pages, none);
    chunks_[first] = {};
    held_ -= chunk.pages;
    lowestFree_ = std::min<size_t>(lowestFree_, first);
}

} // namespace engine
