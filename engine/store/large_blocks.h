// The large blocks of a book: strings of bytes longer than a segment may be. They are listed in a chain of up
// to 16 pages; the id of a block is its page x 4096 + its place there + 1.
//
// New data waits in the work file until the book is saved.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace engine {

struct BookFiles;
struct CallRecord;
class NewHomes;
class ServedFile;

class LargeBlocks {
public:
    struct Place {
        uint32_t position = 0;
        uint16_t length = 0;
    };

    explicit LargeBlocks(BookFiles &files) : files_(files) {}

    // The first page, as the header names it. Length 0: there are no large blocks.
    void setFirstPage(Place place);

    // These leave a status when they fail; the numbers of bytes are 0 then.
    uint16_t add(CallRecord &call, uint32_t size);
    bool remove(CallRecord &call, uint16_t id);
    uint32_t sizeOf(CallRecord &call, uint16_t id);
    uint32_t read(CallRecord &call, uint16_t id, std::span<std::byte> buffer);
    uint32_t write(CallRecord &call, uint16_t id, std::span<const std::byte> data);

    bool load(CallRecord &call);
    // Calls visit(position, length) for each page and each block that has a home.
    template<class Visit>
    void forEachHome(Visit visit) const {
        for (const Page &page : pages_) {
            if (page.home.position) visit(page.home.position, page.home.length);
            for (const Block &block : page.blocks)
                if (block.position) visit(block.position, block.size);
        }
    }

    // A save: writes the blocks and pages that have changed, each to a new home. Nothing is known of that
    // before `settle`, which then makes these the homes, or forgets them.
    bool save(CallRecord &call, NewHomes &homes);
    void settle(bool saved);
    Place savedFirstPage() const { return saved_.empty() ? first_ : saved_[0].home; }

    // Writes all blocks and pages into another file, one behind the other from `position` on, which moves to
    // the end. Answers where the first page went.
    std::optional<Place> copyTo(CallRecord &call, ServedFile &target, uint64_t &position);

private:
    struct Block {
        uint32_t size = 0;         // 0: a free entry
        uint32_t position = 0;     // home in the book's file; 0: none yet
        uint32_t workPosition = 0; // current data in the work file; 0: none there
        // Without any data a block reads as zero.
        bool saved() const { return size == 0 || (position && !workPosition); }
    };
    struct Page {
        Place home;
        std::vector<Block> blocks;
        bool changed = false;
    };

    Block *find(CallRecord &call, uint16_t id);
    bool read(CallRecord &call, const Block &block, uint32_t position, std::span<std::byte> buffer);
    bool copy(CallRecord &call, const Block &block, uint32_t from, ServedFile &target, uint32_t position);
    static std::vector<std::byte> stored(const std::vector<Page> &pages, size_t index);

    BookFiles &files_;
    Place first_;
    std::vector<Page> pages_;
    std::vector<Page> saved_; // as a save that is going on has written them
    bool loaded_ = true;
};

} // namespace engine
