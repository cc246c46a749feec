/*
 * Examines a book file by noting which bytes its structures claim and then comparing the claims.
 * The header, directory nodes, segments, large blocks and free space add a Use for their place,
 * and damage found on the way becomes a BookFault instead of ending the work. compareUses has to
 * come last of these steps, since it looks for overlaps and for bytes that nobody claimed.
 * readSegment goes another way: it looks up one segment through Directory and hands out its bytes.
 */
#include "engine/store/examine.h"

#include "data/classes.h"
#include "data/lookup.h"
#include "engine/status.h"
#include "engine/store/arena.h"
#include "engine/store/open_book.h"

#include <algorithm>
#include <set>

namespace engine {
namespace {

constexpr uint32_t imageStart = 6; // of the stored bytes in a segment's memory

// Refers to the file and the header, so both must outlive it. It serves for one run, since run()
// moves the result out.
class Examiner {
public:
    Examiner(ServedFile &file, const FoundHeader &found)
        : file_(file), found_(found), length_(file.length()) {}

    ExaminedBook run() {
        const data::BookHeader &header = found_.header;
        if (found_.base) use(0, found_.base, "The program in front of the book");
        use(found_.base, sizeof header, "The header");
        if (header.area.formatFlags & saveInProgress)
            fault(found_.base, "The last save did not come to its end.");
        if (header.area.formatFlags & ~saveInProgress) fault(found_.base, "The book has an unknown format.");
        if (header.rootPosition) {
            const uint32_t segments = node(0, 0, header.rootPosition);
            if (segments != header.segmentCount)
                fault(found_.base, counted("The header promises ", header.segmentCount, segments));
        } else if (header.segmentCount) {
            fault(found_.base, "The header promises segments but names no directory.");
        }
        largeBlocks();
        freeSpace();
        compareUses();
        std::sort(book_.segments.begin(), book_.segments.end(),
                  [](const ExaminedSegment &a, const ExaminedSegment &b) { return a.number < b.number; });
        // Stable, so that faults at one position keep the order in which they were found.
        std::stable_sort(book_.faults.begin(), book_.faults.end(),
                         [](const BookFault &a, const BookFault &b) { return a.position < b.position; });
        return std::move(book_);
    }

private:
    struct Use {
        uint64_t start, end;
        std::string what;
    };

    void fault(uint64_t position, std::string sentence) {
        book_.faults.push_back({position, std::move(sentence)});
    }
    void use(uint64_t position, uint64_t length, std::string what) {
        uses_.push_back({position, position + length, std::move(what)});
    }
    static std::string counted(const std::string &promise, unsigned promised, unsigned found) {
        return promise + std::to_string(promised) + " segments, but there are " + std::to_string(found) + ".";
    }

    // Reads something that has this place to itself.
    std::vector<std::byte> take(uint64_t position, uint64_t length, const std::string &what) {
        use(position, length, what);
        // With a record of its own, a failed read stays out of the caller's status; it becomes a
        // fault, and the empty answer tells of it.
        CallRecord call;
        std::vector<std::byte> bytes(length);
        if (file_.read(call, position, bytes.data(), length)) return bytes;
        fault(position, what + " does not lie within the file.");
        return {};
    }

    // The number of segments below a node.
    uint32_t node(int level, uint16_t number, uint32_t position) {
        const std::string what = "Directory node " + std::to_string(level) + "/" + std::to_string(number);
        // A node that is reached twice is not read again and counts as 0 segments, so the entry
        // that led here also breaks its promise, unless that was 0.
        if (!nodes_.insert(position).second) return fault(position, what + " stands there a second time."), 0;
        const auto bytes = take(position, Directory::nodeSize(level), what);
        uint32_t segments = 0;
        for (unsigned slot = 0; slot < 16 && !bytes.empty(); ++slot) {
            // The slot supplies the next 4 bits above those already known: at level 2, number 0x35
            // and slot 0xA give 0xA35, and slot 2 of that leaf gives segment 0x2A35.
            const auto child = static_cast<uint16_t>(slot << 4 * level | number);
            if (level == 3) {
                const auto &entry =
                    reinterpret_cast<const data::DirectoryLeaf *>(bytes.data())->entries[slot];
                if (entry.position) segment(child, entry), ++segments;
                continue;
            }
            const auto &entry = reinterpret_cast<const data::DirectoryNode *>(bytes.data())->entries[slot];
            if (!entry.position) continue;
            const uint32_t below = node(level + 1, child, entry.position);
            if (below != entry.segments) fault(position, counted(what + " promises ", entry.segments, below));
            segments += below;
        }
        return segments;
    }

    void segment(uint16_t number, const data::DirectoryLeafEntry &entry) {
        const std::string what = "Segment " + std::to_string(number);
        // A length of 0 stands for 0x10000 bytes, so the test against smallestSegment does not
        // catch it.
        const uint32_t length = entry.length ? uint32_t{entry.length} : 0x10000, position = entry.position;
        ExaminedSegment examined = {number, entry.classId, 0, length, position};
        std::vector<std::byte> image = take(position, length, what);
        if (length < smallestSegment) {
            fault(position, what + " is too short.");
        } else if (!image.empty()) {
            const uint16_t stored = reinterpret_cast<const data::StoredSegment *>(image.data())->number;
            if (entry.number != number || stored != number)
                fault(position, what + " carries another number.");
            // The arena is checked in this copy, shifted to where the bytes lie in memory. A null
            // from mend lets the records be counted and looked at; a sentence becomes a fault.
            image.insert(image.begin(), imageStart, std::byte(0));
            Arena arena(image.data());
            if (const char *sentence = arena.mend(static_cast<uint32_t>(image.size()))) {
                fault(position, what + ": " + sentence);
            } else {
                examined.records = arena.records();
                records(arena, position, what);
                if (!arena.hasPrincipal())
                    fault(position, what + " has lost its first record.");
                else if (arena.classOf(Arena::principal) != entry.classId)
                    fault(position, what + " begins with a record of another class than the directory says.");
            }
        }
        book_.segments.push_back(examined);
    }

    // Whether records are as long as their classes want them, and as their tables say.
    void records(const Arena &arena, uint64_t position, const std::string &what) {
        const auto tooShort = [&](uint32_t place, const char *why) {
            fault(position, what + ": The record at " + std::to_string(place) + " is too short for " + why);
        };
        arena.forEach([&](uint32_t place, uint16_t classId, uint32_t size) {
            const auto *const facts = data::find(data::classes, &data::ObjectClass::id, classId);
            // At the start of a segment, the numbers of buttons and fields mean the parts of a script.
            if (facts && size < facts->size && place != Arena::principal) tooShort(place, "its class.");
        });
        // The first record is read as a Page only after its size and class allow it; a Background
        // is read through the same layout.
        if (!arena.hasPrincipal() || arena.sizeOf(Arena::principal) < sizeof(data::Page)) return;
        const uint16_t classId = arena.classOf(Arena::principal);
        if (classId != data::Page::classId && classId != data::Background::classId) return;
        const auto &page = arena.at<data::Page>(Arena::principal);
        for (const uint16_t place : {uint16_t{page.notifyBefore.offset}, uint16_t{page.notifyAfter.offset}}) {
            // Offset 0 means that there is no table, and the size 0 fails the next test. That test
            // also keeps `capacity` from being read out of a record too short to hold it.
            const uint32_t size = place ? arena.sizeOf(place) : 0;
            if (size < sizeof(data::NotifyTable)) continue;
            const size_t capacity = arena.at<data::NotifyTable>(place).capacity;
            if (size < sizeof(data::NotifyTable) + capacity * sizeof(data::NotifySlot))
                tooShort(place, "the handlers that it lists.");
        }
    }

    // Follows the chain of pages: the header, and then each page, gives position and length of the
    // next, and position 0 ends it. A return on a fault leaves the later pages unclaimed, so they
    // can turn up in compareUses as gaps.
    void largeBlocks() {
        uint16_t length = found_.header.hugeLength;
        uint32_t position = length ? uint32_t{found_.header.hugePosition} : 0;
        for (unsigned page = 0; position; ++page) {
            const std::string what = "Page " + std::to_string(page) + " of the large blocks";
            if (length < sizeof(data::HugeDirectory)) return fault(position, what + " is too short.");
            const auto bytes = take(position, length, what);
            if (bytes.empty()) return;
            const auto *stored = reinterpret_cast<const data::HugeDirectory *>(bytes.data());
            const unsigned capacity = stored->capacity;
            // This also ends a chain that runs in a circle, because an earlier page carries a
            // smaller number than the one expected now.
            if (stored->page != page) return fault(position, what + " has another number.");
            if (sizeof *stored + capacity * sizeof(data::HugeEntry) > length)
                return fault(position, what + " has more entries than room.");
            unsigned used = 0;
            for (unsigned i = 0; i < capacity; ++i) {
                const data::HugeEntry &entry = stored->entries(capacity)[i];
                if (!entry.size) continue;
                // Blocks are numbered from 1 across the pages, 4096 to a page: entry 5 of page 2
                // is block 2 * 4096 + 5 + 1 = 8198.
                const std::string block = "Large block " + std::to_string(page * 4096 + i + 1);
                // The highest bit of the size marks a block in a work file; the other 31 bits are
                // its length. The block itself is not read, only its end is compared with the
                // file's.
                use(entry.position, entry.size & 0x7FFFFFFF, block);
                if (entry.size & 0x80000000) fault(entry.position, block + " was left in a work file.");
                if (uses_.back().end > length_)
                    fault(entry.position, block + " does not lie within the file.");
                ++used;
            }
            if (used != stored->used) fault(position, what + " holds another number of blocks than it says.");
            position = stored->nextPosition;
            length = stored->nextLength;
        }
    }

    // Must run before compareUses, which needs complete_. A broken list claims none of its
    // extents, so free bytes can then be reported as gaps too.
    void freeSpace() {
        const data::BookHeader &header = found_.header;
        const uint32_t position = header.freeListPosition;
        const auto list = take(position, header.freeListLength, "The list of free space");
        FreeSpace space;
        if (list.empty()) return;
        if (!space.read(list)) return fault(position, "The list of free space is broken.");
        for (const FreeSpace::Extent &free : space.extents()) use(free.start, free.length, "Free space");
        // A full list has forgotten some extents.
        complete_ = !space.full();
        if (space.usedEnd() > length_) fault(length_, "The file is too short.");
    }

    // Goes through the uses by their start, with `end` as the farthest place claimed so far. With
    // 0-100, 100-150, 140-200 and 220-300, the third overlaps the second (140 < 150), and the 20
    // bytes before the fourth belong to nothing.
    void compareUses() {
        std::sort(uses_.begin(), uses_.end(), [](const Use &a, const Use &b) { return a.start < b.start; });
        uint64_t end = 0;
        const Use *last = nullptr;
        for (const Use &use : uses_) {
            if (use.start < end) fault(use.start, use.what + " overlaps: " + last->what + ".");
            if (use.start > end && complete_)
                fault(end, std::to_string(use.start - end) + " bytes belong to nothing.");
            // A use inside a longer one must not pull `end` back, or the bytes behind it would
            // look like a gap.
            if (use.end > end) {
                end = use.end;
                last = &use;
            }
        }
    }

    ServedFile &file_;
    const FoundHeader &found_;
    const uint64_t length_;
    ExaminedBook book_;
    std::vector<Use> uses_;
    std::set<uint32_t> nodes_;
    // False when the list of free space was full; gaps are then not reported, since they may be
    // extents that it had no slot for.
    bool complete_ = true;
};

// Clears the status first, so that an old one is not taken for a failure here. The header is
// looked for only in a file that could be opened.
bool open(CallRecord &call, std::string_view path, ServedFile &file, FoundHeader &found) {
    call.status = 0;
    if (!file.setPath(path)) return fail(call, status::notFound);
    if (!file.exists()) return fail(call, status::fileNotFound);
    return file.openToRead(call) && findHeader(call, file, found);
}

} // namespace

ExaminedBook examineBook(CallRecord &call, std::string_view path) {
    ServedFile file;
    FoundHeader found;
    if (!open(call, path, file, found)) return {};
    return Examiner(file, found).run();
}

// Goes through Directory, without the checks of Examiner. The pointer from find leads into
// `directory`, which must therefore last until the read.
std::vector<std::byte> readSegment(CallRecord &call, std::string_view path, uint16_t number) {
    ServedFile file;
    FoundHeader found;
    if (!open(call, path, file, found)) return {};
    Directory directory(file);
    directory.setRoot(found.header.rootPosition, found.header.segmentCount);
    const Directory::Segment *const segment = directory.find(call, number);
    if (!segment) return {};
    std::vector<std::byte> bytes(segment->length);
    if (!file.read(call, segment->position, bytes.data(), bytes.size())) return {};
    return bytes;
}

} // namespace engine
