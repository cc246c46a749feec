/*
 * Divides a segment into blocks for records and keeps two structures in step: the blocks in the
 * order of their offsets, linked by their heads, and a chain in both directions through the free
 * ones. Adding takes a block from the chain and cuts off what it does not need; removing puts it
 * back. Free blocks are joined only forwards, and often not before a search passes them, so two of
 * them may stand side by side. Offsets are even, which leaves the lowest bit of a link for the
 * mark.
 */
#include "engine/store/arena.h"

#include <algorithm>
#include <cstring>

namespace engine {

// Even, because a link lends its lowest bit to the mark, and at least 6, since a free block needs
// its link and two chain places. A size of 5 gives 4 + 6 = 10, a size of 0 gives 6.
uint32_t Arena::blockSize(uint32_t size) {
    return std::max(recordHead + (size + 1) / 2 * 2, smallestBlock);
}

uint16_t Arena::word(uint32_t offset) const {
    uint16_t value;
    std::memcpy(&value, segment_ + offset, 2);
    return value;
}

void Arena::setWord(uint32_t offset, uint32_t value) {
    const auto word = static_cast<uint16_t>(value);
    std::memcpy(segment_ + offset, &word, 2);
}

// The arena keeps the place of its last block, so its mark changes with the block's own.
void Arena::setHead(uint32_t block, uint32_t next, bool used) {
    setWord(block, next | used);
    if (next == 0) setWord(lastAt, block | used);
}

// Puts the block at the front of the chain. Place 0 can stand for "none", as blocks begin at 16.
void Arena::link(uint32_t block) {
    const uint32_t first = word(freeAt);
    setWord(block + 2, first);
    setWord(block + 4, 0);
    if (first) setWord(first + 4, block);
    setWord(freeAt, block);
}

void Arena::unlink(uint32_t block) {
    const uint32_t following = word(block + 2), previous = word(block + 4);
    // Without a previous block this one was the first, so the header's word takes its successor.
    setWord(previous ? previous + 2 : freeAt, following);
    if (following) setWord(following + 4, previous);
}

// Makes a block longer by the free ones behind it, which leave the chain.
void Arena::joinFollowing(uint32_t block) {
    for (uint32_t following = next(block); following && !used(following); following = next(block)) {
        unlink(following);
        // If the joined block was the last, the next one is 0 here, and setHead also corrects the
        // last place in the header.
        setHead(block, next(following), used(block));
    }
}

// Shortens a block and makes a free one of the rest, when that is worth a block.
void Arena::cut(uint32_t block, uint32_t size) {
    const uint32_t rest = block + size, end = endOf(block);
    if (end - rest < smallestRest) return;
    std::memset(segment_ + rest, 0, end - rest);
    // The rest takes over the block's successor, so its head has to be written before the block's
    // own link is turned to the rest.
    setHead(rest, next(block), false);
    setHead(block, rest, used(block));
    link(rest);
    joinFollowing(rest);
}

void Arena::create(uint32_t end) {
    setWord(sizeAt, end - start);
    // No record yet, but the top bit already announces the principal one, which the first add puts
    // into firstBlock.
    setWord(countAt, 0x8000);
    setHead(firstBlock, 0, false);
    link(firstBlock);
}

uint32_t Arena::add(uint32_t size, uint16_t classId) {
    // The smallest that is large enough: small records would soon cut up the room that large ones need.
    const uint32_t wanted = blockSize(size);
    uint32_t best = 0, bestSize = UINT32_MAX;
    for (uint32_t block = word(freeAt); block && bestSize > wanted; block = word(block + 2)) {
        joinFollowing(block);
        // The chain is not sorted by place, so a block met later can lie in front of the best one
        // and swallow it. The joined block has room enough, and the raised bestSize lets it win
        // below.
        if (best > block && best < endOf(block)) bestSize = UINT32_MAX; // it is a part of this one now
        const uint32_t room = endOf(block) - block;
        if (room < wanted || room >= bestSize) continue;
        best = block;
        bestSize = room;
    }
    if (!best) return 0;
    // It leaves the chain first, since the class word will overwrite its place for the next free
    // block.
    unlink(best);
    cut(best, wanted);
    setHead(best, next(best), true);
    std::memset(segment_ + best + recordHead, 0, endOf(best) - best - recordHead);
    setWord(best + 2, classId);
    setWord(countAt, word(countAt) + 1u);
    return best + recordHead;
}

void Arena::remove(uint32_t record) {
    const uint32_t block = record - recordHead;
    // The link stays, because setHead below still needs the next block.
    std::memset(segment_ + block + 2, 0, endOf(block) - block - 2);
    setHead(block, next(block), false);
    // Removing the block at firstBlock also drops the top bit: 0x8002 becomes 0x8001, then 1.
    setWord(countAt, (word(countAt) - 1u) & (block == firstBlock ? 0x7FFF : 0xFFFF));
    link(block);
    joinFollowing(block);
}

// Tries three ways in turn: stay and take the free blocks behind, copy to a new block, or slide
// down into the free blocks in front. Until one is known to succeed the record is not touched, so
// after a 0 its old offset still holds.
uint32_t Arena::resize(uint32_t record, uint32_t size) {
    uint32_t block = record - recordHead;
    const uint32_t wanted = blockSize(size), old = endOf(block) - block;
    const auto roomFrom = [&](uint32_t from) {
        uint32_t end = endOf(block);
        for (uint32_t at = next(block); at && !used(at); at = next(at)) end = endOf(at);
        return end - from;
    };

    if (roomFrom(block) < wanted) {
        if (block == firstBlock) return 0; // the principal record keeps its place
        if (const uint32_t copy = add(size, classOf(record))) {
            std::memcpy(segment_ + copy, segment_ + record, old - recordHead);
            remove(record);
            return copy;
        }
        // The last way out: move down into the free blocks in front.
        uint32_t from = 0;
        // Leaves `from` at the first of the free blocks directly in front, or at 0 when a record
        // stands there.
        for (uint32_t at = firstBlock; at != block; at = next(at)) from = used(at) ? 0 : from ? from : at;
        if (!from || roomFrom(from) < wanted) return 0;
        unlink(from);
        while (next(from) != block) { // free blocks that nobody has joined yet
            const uint32_t following = next(from);
            unlink(following);
            setHead(from, next(following), false);
        }
        // Read before the move, which may run over the block's head when the two places overlap.
        const uint32_t behind = next(block);
        std::memmove(segment_ + from + 2, segment_ + block + 2, old - 2);
        setHead(from, behind, true);
        block = from;
    }
    if (old < wanted) {
        joinFollowing(block);
        // The added room still holds the heads of joined blocks and, after a move, leftovers of
        // the old place.
        std::memset(segment_ + block + old, 0, endOf(block) - block - old);
    }
    cut(block, wanted);
    // What is too small for a block of its own stays with the record, and may show up again when that grows.
    const uint32_t end = block + recordHead + size;
    if (recordHead + size < old) std::memset(segment_ + end, 0, endOf(block) - end);
    return block + recordHead;
}

// A free last block is used from its start, a used one is followed. With the end at 26 behind a
// used block, a size of 2 needs 26 + 6 = 32.
uint32_t Arena::endWith(uint32_t size) const {
    const uint32_t last = word(lastAt);
    return (last & 1 ? end() : last) + blockSize(size);
}

uint32_t Arena::endWithLonger(uint32_t record, uint32_t size) const {
    // The last record can grow where it stands; the others need room for a copy at the end.
    if (!next(record - recordHead)) return record - recordHead + blockSize(size);
    return record == principal ? tooFar : endWith(size);
}

void Arena::grow(uint32_t end, uint32_t longerRecord) {
    const uint32_t last = word(lastAt) & ~1u, oldEnd = this->end();
    setWord(sizeAt, end - start);
    // The last block ends with the arena. So it has grown already, which is right for a free one, for the
    // record that wants to be longer, and where the rest is too short to be a block.
    if (!used(last) || last + recordHead == longerRecord || end - oldEnd < smallestBlock) return;
    setHead(last, oldEnd, true);
    setHead(oldEnd, 0, false);
    link(oldEnd);
}

uint32_t Arena::sizeOf(uint32_t record) const {
    if (record % 2 || record < principal || record >= end()) return 0;
    const uint32_t block = record - recordHead, behind = endOf(block);
    return used(block) && behind > record && behind <= end() ? behind - record : 0;
}

uint32_t Arena::usedEnd() const {
    uint32_t end = firstBlock;
    for (uint32_t block = firstBlock; block; block = next(block))
        if (used(block)) end = endOf(block);
    return end;
}

uint32_t Arena::freeBytes() const {
    uint32_t bytes = 0;
    for (uint32_t block = firstBlock; block; block = next(block))
        if (!used(block)) bytes += endOf(block) - block;
    return bytes;
}

uint32_t Arena::largestFree() const {
    uint32_t largest = 0;
    for (uint32_t block = firstBlock, run = 0; block; block = next(block)) {
        // Free neighbours count as one, as add would join them: blocks of 10 and 8 bytes take a
        // record of 18 - 4 = 14.
        run = used(block) ? 0 : run + endOf(block) - block;
        largest = std::max(largest, run);
    }
    return largest > recordHead ? largest - recordHead : 0;
}

bool Arena::fits(uint32_t limit) const {
    const uint32_t end = this->end();
    return end % 2 == 0 && end <= limit && end >= firstBlock + smallestBlock;
}

const char *Arena::faultOfBlocks(std::vector<uint32_t> &free) const {
    const uint32_t end = this->end();
    uint32_t records = 0, last = 0;
    for (uint32_t block = firstBlock; block; block = next(block)) {
        // Offsets must rise, so the walk ends even when links are damaged. It also leaves the list
        // of free blocks sorted, which the binary search in `fault` relies on.
        if (block <= last || block + smallestBlock > end || endOf(block) < block + smallestBlock)
            return "The blocks of the arena are out of order.";
        if (used(block))
            ++records;
        else
            free.push_back(block);
        last = block;
    }
    if (records != this->records()) return "The arena holds another number of records than it says.";
    return word(lastAt) != (last | used(last)) ? "The arena names a wrong last block." : nullptr;
}

const char *Arena::fault(uint32_t limit) const {
    if (!fits(limit)) return "The arena does not fit its segment.";
    std::vector<uint32_t> free;
    if (const char *sentence = faultOfBlocks(free)) return sentence;
    size_t steps = 0;
    uint32_t previous = 0;
    for (uint32_t block = word(freeAt); block; block = word(block + 2)) {
        // Counting the steps stops a ring, and a place is looked up before its words are read.
        if (++steps > free.size() || !std::binary_search(free.begin(), free.end(), block) ||
            word(block + 4) != previous)
            return "The chain of free blocks is broken.";
        previous = block;
    }
    return steps < free.size() ? "The chain of free blocks is broken." : nullptr;
}

const char *Arena::mend(uint32_t limit) {
    const char *const found = fault(limit);
    if (!found || !fits(limit)) return found;
    uint32_t last = firstBlock, previous = 0;
    while (next(last) > last && next(last) < end()) last = next(previous = last);
    // The last block is free and only 2 or 4 bytes long: the one before it takes them over.
    if (previous && word(last) == 0 && end() - last < smallestBlock) {
        std::memset(segment_ + last, 0, end() - last);
        setHead(previous, 0, used(previous));
    }

    std::vector<uint32_t> free;
    if (const char *sentence = faultOfBlocks(free)) return sentence;
    setWord(freeAt, 0);
    // Each goes to the front, so the chain runs from the highest block down to the lowest.
    for (const uint32_t block : free) link(block);
    return nullptr;
}

} // namespace engine
