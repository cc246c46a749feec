// The large blocks of a book: strings of bytes longer than a segment may be. They are listed in a chain of up
// to 16 pages; the id of a block is its page x 4096 + its place there + 1.
//
// A block gets its home in the book's file at once. New data waits in the work file until the book is saved.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace engine {

struct BookFiles;
struct CallRecord;
class ServedFile;

class LargeBlocks {
public:
    explicit LargeBlocks(BookFiles &files) : files_(files) {}

    // The first page, as the header names it. Length 0: there are no large blocks.
    void setFirstPage(uint32_t position, uint16_t length);
    uint32_t firstPosition() const { return first_.position; }
    uint16_t firstLength() const { return first_.length; }

    // These leave a status when they fail; the numbers of bytes are 0 then.
    uint16_t add(CallRecord &call, uint32_t size);
    bool remove(CallRecord &call, uint16_t id);
    uint32_t sizeOf(CallRecord &call, uint16_t id);
    uint32_t read(CallRecord &call, uint16_t id, std::span<std::byte> buffer);
    uint32_t write(CallRecord &call, uint16_t id, std::span<const std::byte> data);

    // Before a save: gives the pages homes that are large enough. No other space may be taken afterwards.
    bool reserve(CallRecord &call);
    // Brings everything home from the work file, which can then be emptied.
    bool save(CallRecord &call);

    // Writes all blocks and pages into another file, one behind the other from `position` on, which moves to
    // the end. Answers where the first page went.
    struct Place {
        uint32_t position = 0;
        uint16_t length = 0;
    };
    std::optional<Place> copyTo(CallRecord &call, ServedFile &target, uint64_t &position);

private:
    struct Block {
        uint32_t size = 0;         // 0: a free entry
        uint32_t position = 0;     // home in the book's file
        uint32_t workPosition = 0; // current data in the work file; 0: none there
        bool stored = false;       // the home holds data; without any data a block reads as zero
    };
    struct Page {
        Place home;
        std::vector<Block> blocks;
        bool changed = false;
    };

    bool load(CallRecord &call);
    Block *find(CallRecord &call, uint16_t id);
    bool read(CallRecord &call, const Block &block, uint32_t position, std::span<std::byte> buffer);
    bool copy(CallRecord &call, const Block &block, uint32_t from, ServedFile &target, uint32_t position);
    static std::vector<std::byte> stored(const std::vector<Page> &pages, size_t index);

    BookFiles &files_;
    Place first_;
    std::vector<Page> pages_;
    bool loaded_ = true;
};

} // namespace engine
