/*
 * Keeps a table of numbered blocks, read from a chain of pages in the book's file when it is first
 * needed. Written data goes to the work file and stays there until `save` copies it to new places
 * in the book's file, together with the pages that lead to it. `save` works on a second table,
 * `saved_`, and `settle` has to follow: it puts that table in place of `pages_` or drops it, so a
 * failed save leaves the current one as it was.
 */
#include "engine/store/large_blocks.h"

#include "data/records.h"
#include "engine/call_record.h"
#include "engine/status.h"
#include "engine/store/book_files.h"
#include "engine/store/new_homes.h"

#include <algorithm>
#include <utility>

namespace engine {
namespace {

// A page has room for 4096 ids but holds at most 4088 entries. The highest id is therefore 15 x
// 4096 + 4087 + 1 = 65528; with all 4096 in use the last one would be 65536, which 16 bits turn
// into 0, the answer for a failure.
constexpr size_t mostPages = 16, entriesPerStep = 8, mostEntries = 4088, idsPerPage = 4096;
constexpr uint32_t inWorkFile = 0x80000000;
// Bounds the memory that copying a block takes, however long the block is.
constexpr size_t largestTransfer = 1 << 20;

constexpr size_t pageSize(size_t entries) {
    return sizeof(data::HugeDirectory) + entries * sizeof(data::HugeEntry);
}

} // namespace

// With length 0 there is nothing to read, so the table counts as loaded at once. Otherwise the
// next `load` follows the chain from here.
void LargeBlocks::setFirstPage(Place place) {
    first_ = place;
    loaded_ = place.length == 0;
}

// The chain is gathered in a local list and handed over only when all of it was good. After a
// failure `loaded_` stays false and the next call tries again.
bool LargeBlocks::load(CallRecord &call) {
    if (loaded_) return true;
    std::vector<Page> pages;
    for (Place next = first_; next.position;) {
        std::vector<std::byte> bytes(next.length);
        const auto *page = reinterpret_cast<const data::HugeDirectory *>(bytes.data());
        // Must come before the read: a place shorter than the fixed part of a page would leave the
        // fields tested below outside `bytes`.
        if (next.length < pageSize(0) || pages.size() == mostPages) return fail(call, status::damaged);
        if (!files_.book.read(call, next.position, bytes.data(), bytes.size())) return false;
        // Page numbers count along the chain, so it cannot lead in a circle.
        if (page->page != pages.size() || page->capacity > mostEntries ||
            bytes.size() < pageSize(page->capacity))
            return fail(call, status::damaged);
        Page &read = pages.emplace_back(Page{next, std::vector<Block>(page->capacity)});
        auto block = read.blocks.begin();
        for (const data::HugeEntry &entry : page->entries(page->capacity)) {
            // An entry without a size or without a position stays free, so each block that comes
            // from the file has a home. Saving keeps to that: even a block nobody wrote to gets a
            // home, filled with zeros.
            if (entry.size && entry.position) *block = {entry.size, entry.position};
            ++block;
        }
        next = {page->nextPosition, page->nextLength};
    }
    pages_ = std::move(pages);
    return loaded_ = true;
}

// The pointer is good only until `pages_` or the blocks of its page grow or are replaced. Id 4098
// is page 1, index 1. Id 0 wraps to a huge number here and is turned away by the test of `id`.
LargeBlocks::Block *LargeBlocks::find(CallRecord &call, uint16_t id) {
    if (!load(call)) return nullptr;
    const size_t page = (id - 1u) / idsPerPage, index = (id - 1u) % idsPerPage;
    Block *const block = id && page < pages_.size() && index < pages_[page].blocks.size()
                             ? &pages_[page].blocks[index]
                             : nullptr;
    if (!block || !block->size) {
        call.status = status::notFound;
        return nullptr;
    }
    // Callers make room for as much as the file promises. What an unfinished work file kept has the highest
    // bit set, so it does not fit either.
    const bool good = !block->position || uint64_t{block->position} + block->size <= files_.book.length();
    // The sum above is made in 64 bits, since a position near 4 GB plus a size would wrap in 32
    // and seem to fit.
    if (!good) call.status = status::damaged;
    return good ? block : nullptr;
}

// Gives out the first free number in page order, so numbers of removed blocks come back. No file
// is touched: the block has neither home nor work data yet and reads as zero.
uint16_t LargeBlocks::add(CallRecord &call, uint32_t size) {
    if (!load(call)) return 0;
    if (size == 0 || size >= inWorkFile) return fail(call, status::noMemory);
    for (size_t index = 0; index < mostPages; ++index) {
        if (index == pages_.size()) pages_.emplace_back();
        Page &page = pages_[index];
        auto free = std::find_if(page.blocks.begin(), page.blocks.end(),
                                 [](const Block &block) { return !block.size; });
        if (free == page.blocks.end() && page.blocks.size() == mostEntries) continue;
        // Growing may move the entries, so `free` is set anew from the old count. The first entry
        // of a fresh third page gives the id 2 x 4096 + 0 + 1 = 8193.
        if (free == page.blocks.end()) {
            const size_t used = page.blocks.size();
            page.blocks.resize(used + entriesPerStep);
            free = page.blocks.begin() + static_cast<ptrdiff_t>(used);
        }
        *free = {size};
        page.changed = true;
        return static_cast<uint16_t>(index * idsPerPage + static_cast<size_t>(free - page.blocks.begin()) +
                                     1);
    }
    return fail(call, status::noLargeBlockNumber);
}

bool LargeBlocks::remove(CallRecord &call, uint16_t id) {
    Block *block = find(call, id);
    if (!block) return false;
    // Both places are handed over before the entry is cleared, as nothing else here remembers
    // them.
    files_.leave(block->position, block->workPosition, block->size);
    *block = {};
    // The entry now looks like one that was always free, so this mark alone tells `save` to write
    // the page again.
    pages_[(id - 1u) / idsPerPage].changed = true;
    return true;
}

uint32_t LargeBlocks::sizeOf(CallRecord &call, uint16_t id) {
    const Block *block = find(call, id);
    return block ? block->size : 0;
}

// The work file comes first because its data is newer than that at the home. `position` counts
// within the block, and the caller keeps it and the buffer inside the block's size.
bool LargeBlocks::read(CallRecord &call, const Block &block, uint32_t position, std::span<std::byte> buffer) {
    if (block.workPosition)
        return files_.work.read(call, block.workPosition + position, buffer.data(), buffer.size());
    if (block.position)
        return files_.book.read(call, block.position + position, buffer.data(), buffer.size());
    std::fill(buffer.begin(), buffer.end(), std::byte(0));
    return true;
}

uint32_t LargeBlocks::read(CallRecord &call, uint16_t id, std::span<std::byte> buffer) {
    const Block *block = find(call, id);
    if (!block) return 0;
    buffer = buffer.first(std::min<size_t>(buffer.size(), block->size));
    return read(call, *block, 0, buffer) ? static_cast<uint32_t>(buffer.size()) : 0;
}

// Copies the current data from one of its bytes on into a file.
bool LargeBlocks::copy(CallRecord &call, const Block &block, uint32_t from, ServedFile &target,
                       uint32_t position) {
    // `position` is where the whole block begins in the target, not the part being copied. A block
    // of 2.5 MB goes in parts of 1, 1 and 0.5 MB; with `from` at the end there is nothing to do
    // and the copy succeeds.
    std::vector<std::byte> buffer(std::min<size_t>(block.size - from, largestTransfer));
    while (from < block.size) {
        const auto part = std::span(buffer).first(std::min<size_t>(buffer.size(), block.size - from));
        if (!read(call, block, from, part) || !target.write(call, position + from, part.data(), part.size()))
            return false;
        from += static_cast<uint32_t>(part.size());
    }
    return true;
}

// Data always lands at the start of the block, and what exceeds its size is cut off. Writing 100
// bytes into a block of 1000 that has no work data yet puts these into the work file and lets
// `copy` add the other 900.
uint32_t LargeBlocks::write(CallRecord &call, uint16_t id, std::span<const std::byte> data) {
    Block *block = find(call, id);
    if (!block || data.empty()) return 0;
    data = data.first(std::min<size_t>(data.size(), block->size));
    // Room is taken for the whole block, not just for this data, so later writes of any length go
    // to the same place.
    const uint32_t position = block->workPosition ? block->workPosition : files_.workSpace.take(block->size);
    if (!position) return fail(call, status::noNumberLeft);
    // What the new data does not cover comes along from where it was.
    if (!files_.work.write(call, position, data.data(), data.size()) ||
        (!block->workPosition &&
         !copy(call, *block, static_cast<uint32_t>(data.size()), files_.work, position))) {
        if (!block->workPosition) files_.workSpace.giveBack(position, block->size);
        return 0;
    }
    // Set only now: while it was 0, `copy` read the rest from the home or as zeros, and a failed
    // first write left the old data current.
    block->workPosition = position;
    return static_cast<uint32_t>(data.size());
}

// The pages behind `index` need their final homes first, because the next one's place is written
// into this page. The last page gets place 0, where `load` stops.
std::vector<std::byte> LargeBlocks::stored(const std::vector<Page> &pages, size_t index) {
    const Page &page = pages[index];
    const Place next = index + 1 < pages.size() ? pages[index + 1].home : Place();
    std::vector<std::byte> bytes(pageSize(page.blocks.size()));
    auto *stored = reinterpret_cast<data::HugeDirectory *>(bytes.data());
    stored->page = static_cast<uint16_t>(index);
    stored->nextPosition = next.position;
    stored->nextLength = next.length;
    stored->capacity = static_cast<uint16_t>(page.blocks.size());
    auto entry = stored->entries(page.blocks.size()).begin();
    for (const Block &block : page.blocks) {
        entry->size = block.size;
        entry->position = block.position;
        stored->used += block.size != 0;
        ++entry;
    }
    return bytes;
}

bool LargeBlocks::save(CallRecord &call, NewHomes &homes) {
    saved_ = pages_;
    // Success leaves the old home behind, failure the new place that was taken in vain. The new
    // entry has no work position, so it counts as saved. Position 0 means that no place was found,
    // and nothing moves.
    const auto moveTo = [&](CallRecord &own, Block &block, uint32_t position) {
        const bool done = position && copy(own, block, 0, files_.book, position);
        homes.leave(done ? block.position : position, block.size);
        if (done) block = {block.size, position};
        return done;
    };
    for (Page &page : saved_) {
        page.changed |= homes.isFar(page.home.position);
        // Free entries count as saved too; their position 0 is never far, so they pass through
        // unchanged.
        for (Block &block : page.blocks) {
            CallRecord ignored; // a saved one can stay where it is
            if (block.saved())
                page.changed |= moveTo(ignored, block, homes.takeCloser(block.position, block.size));
            else if (!moveTo(call, block, homes.take(call, block.size)))
                return false;
            else
                page.changed = true;
        }
    }
    // A page names the next one, so all in front of one that moves must follow.
    bool changed = false;
    // Runs from the last page to the first, and `changed` stays set once it is. When only page 1
    // of three has changed, page 2 stays where it is, while 1 and then 0 get new homes.
    for (size_t index = saved_.size(); index-- > 0;) {
        Page &page = saved_[index];
        if (!(changed |= std::exchange(page.changed, false))) continue;
        const auto bytes = stored(saved_, index);
        homes.leave(page.home.position, page.home.length);
        page.home = {homes.put(call, bytes.data(), bytes.size()), static_cast<uint16_t>(bytes.size())};
        if (!page.home.position) return false;
    }
    return true;
}

void LargeBlocks::settle(bool saved) {
    // `saved_` is also empty when the pages were never loaded; `first_` then still names the right
    // place. After a failed save `pages_` keeps its marks, so the next one does the work again.
    if (saved && !saved_.empty()) {
        pages_ = std::move(saved_);
        first_ = pages_[0].home;
    }
    saved_.clear();
}

// Changes only a copy of the table, so the book goes on using its own homes. `position` has to
// start above 0, as a block at 0 would count as having none.
std::optional<LargeBlocks::Place> LargeBlocks::copyTo(CallRecord &call, ServedFile &target,
                                                      uint64_t &position) {
    if (!load(call)) return std::nullopt;
    std::vector<Page> copies = pages_;
    for (size_t index = 0; index < copies.size(); ++index) {
        for (Block &block : copies[index].blocks) {
            if (!block.size) continue;
            if (position + block.size > FreeSpace::top)
                return call.status = status::noNumberLeft, std::nullopt;
            if (!copy(call, block, 0, target, static_cast<uint32_t>(position))) return std::nullopt;
            // Not before the copy, which still needs the old position to find the data.
            block.position = static_cast<uint32_t>(position);
            position += block.size;
        }
    }
    // All pages get their places before one is written, since each has to name the next.
    for (Page &page : copies) {
        page.home = {static_cast<uint32_t>(position), static_cast<uint16_t>(pageSize(page.blocks.size()))};
        position += page.home.length;
    }
    for (size_t index = 0; index < copies.size(); ++index) {
        const auto bytes = stored(copies, index);
        if (!target.write(call, copies[index].home.position, bytes.data(), bytes.size())) return std::nullopt;
    }
    return copies.empty() ? Place() : copies[0].home;
}

} // namespace engine
