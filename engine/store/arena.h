// The heap inside a segment, exactly as it stands in the file.
//
// All offsets count from the start of the segment in memory. Blocks fill the arena without a gap; each begins
// with the offset of the next one, whose lowest bit says "in use" (0 and 1: the last block, which ends with
// the arena). A record is a block in use: its class word, then its bytes. A free block holds the places of
// the next and the previous free block and is zero otherwise, so nothing deleted stays in the file.
//
// An arena that comes from a file must pass `mend` first; after that all calls keep it sound.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace engine {

class Arena {
public:
    static constexpr uint32_t start = 8;              // of the arena in the segment
    static constexpr uint32_t principal = start + 12; // the first record of a new arena

    explicit Arena(std::byte *segment) : segment_(segment) {}

    // The end of an arena that holds just one record.
    static uint32_t endFor(uint32_t size) { return start + headerSize + blockSize(size); }
    // Makes an empty arena in cleared memory; the next record added is the principal one.
    void create(uint32_t end);

    // What is wrong with it, when it must lie within `limit`; null when it is sound.
    const char *fault(uint32_t limit) const;
    // The same, after mending what full pages were once saved with: a free block at the end that is too short
    // to be one, and the chain of free blocks, which it has cut off.
    const char *mend(uint32_t limit);

    // These answer the record's offset, or 0 when there is no room. New bytes are zero.
    uint32_t add(uint32_t size, uint16_t classId);
    uint32_t resize(uint32_t record, uint32_t size); // 0: nothing has changed
    void remove(uint32_t record);

    // Where the arena must end to take one more record, or a record that became longer; then grow and try
    // again.
    // No end helps a principal record that has others behind it, since it never moves: that is `tooFar`.
    static constexpr uint32_t tooFar = UINT32_MAX;
    uint32_t endWith(uint32_t size) const;
    uint32_t endWithLonger(uint32_t record, uint32_t size) const;
    void grow(uint32_t end, uint32_t longerRecord = 0);

    // 0 when no record can stand at the offset. Bytes inside a record may look like one; then the answer
    // still keeps within the arena.
    uint32_t sizeOf(uint32_t record) const;
    uint16_t classOf(uint32_t record) const { return word(record - 2); }
    template<class Record>
    const Record &at(uint32_t record) const { // which must be as long
        return *reinterpret_cast<const Record *>(segment_ + record);
    }

    uint32_t end() const { return start + word(sizeAt); }
    uint32_t records() const { return word(countAt) & 0x7FFF; }
    bool hasPrincipal() const { return word(countAt) & 0x8000; }
    uint32_t usedEnd() const; // of the last record
    uint32_t freeBytes() const;
    uint32_t largestFree() const; // the largest record that fits without growing

    // Calls visit(offset, class, size) for each record.
    template<class Visit>
    void forEach(Visit visit) const {
        for (uint32_t block = firstBlock; block; block = next(block))
            if (used(block)) visit(block + recordHead, word(block + 2), endOf(block) - block - recordHead);
    }

private:
    static constexpr uint32_t sizeAt = start, freeAt = start + 2, lastAt = start + 4, countAt = start + 6;
    static constexpr uint32_t headerSize = 8, firstBlock = start + headerSize;
    static constexpr uint32_t recordHead = 4; // link and class word
    static constexpr uint32_t smallestBlock = 6, smallestRest = 8;

    bool fits(uint32_t limit) const;
    const char *faultOfBlocks(std::vector<uint32_t> &free) const;

    static uint32_t blockSize(uint32_t size);
    uint16_t word(uint32_t offset) const;
    void setWord(uint32_t offset, uint32_t value);

    uint32_t next(uint32_t block) const { return word(block) & ~1u; } // 0 behind the last one
    bool used(uint32_t block) const { return word(block) & 1; }
    uint32_t endOf(uint32_t block) const { return next(block) ? next(block) : end(); }
    void setHead(uint32_t block, uint32_t next, bool used);
    void link(uint32_t block);
    void unlink(uint32_t block);
    void joinFollowing(uint32_t block);
    void cut(uint32_t block, uint32_t size);

    std::byte *segment_;
};

} // namespace engine
