// Saving a book in place. Nothing that the saved book uses is written to: what has changed goes to places
// that are free in it, and when all of that is on the disk, the header follows, which leads to the new
// places. This one write makes the old book the new one, so whoever opens the file finds one of them, whole.
#include "engine/status.h"
#include "engine/store/compaction.h"
#include "engine/store/new_homes.h"
#include "engine/store/store_data.h"

#include <algorithm>
#include <cstring>

namespace engine {
namespace {

// What the saved book leaves free, found by going through all that it has. The list in the file is not asked:
// a wrong number in it would cost pages. Nothing when the book is damaged, so that nobody knows what it has.
std::optional<FreeSpace> freeSpaceOf(OpenBook &book) {
    CallRecord ignored;
    if (!book.directory.loadAll(ignored) || !book.largeBlocks.load(ignored)) return std::nullopt;
    std::vector<FreeSpace::Extent> used = book.files.left;
    const auto add = [&](uint64_t position, uint64_t length) { used.push_back({position, length}); };
    add(0, book.base + sizeof(data::BookHeader));
    add(book.freeList.start, book.freeList.length);
    book.directory.forEachHome(add);
    book.largeBlocks.forEachHome(add);
    auto free = FreeSpace::around(std::move(used));
    if (free && free->usedEnd() > book.files.book.length()) free.reset();
    return free;
}

bool allSegmentsAreSound(OpenBook &book) {
    CallRecord ignored;
    return book.directory.forEachKnown([&](uint16_t number, Directory::Segment &segment) {
        return storeData().segments.load(ignored, book, number, segment) != nullptr;
    });
}

// Copies a segment that hasn't changed, when it should lie elsewhere. Nothing is lost when that fails.
void moveCloser(OpenBook &book, uint16_t number, Directory::Segment &segment, NewHomes &homes) {
    const uint32_t home = homes.takeCloser(segment.position, segment.length);
    if (!home) return;
    CallRecord ignored;
    std::vector<std::byte> bytes(segment.length);
    ServedFile &file = book.files.book;
    if (!file.read(ignored, segment.position, bytes.data(), bytes.size()) ||
        !file.write(ignored, home, bytes.data(), bytes.size()))
        return homes.leave(home, segment.length);
    homes.leave(segment.position, segment.length);
    book.directory.move(number, segment, home);
}

bool saveSegments(CallRecord &call, OpenBook &book, NewHomes &homes) {
    std::vector<std::byte> buffer;
    return book.directory.forEachKnown([&](uint16_t number, Directory::Segment &segment) {
        if (!segment.unsaved()) return moveCloser(book, number, segment, homes), true;
        const std::byte *const bytes = Segments::stored(call, book.files, segment, buffer);
        const uint32_t home = bytes ? homes.move(call, bytes, segment.length, segment.position) : 0;
        book.directory.move(number, segment, home);
        return home != 0;
    });
}

// What the new book leaves free. In a damaged one nothing is given back.
FreeSpace freeAfterwards(const OpenBook &book, const NewHomes &homes, bool damaged) {
    FreeSpace free = homes.free();
    if (damaged) return free;
    for (const auto *left : {&homes.left(), &book.files.left})
        for (const FreeSpace::Extent &extent : *left) free.giveBack(extent.start, extent.length);
    free.giveBack(book.freeList.start, book.freeList.length);
    return free;
}

// Clears what the old book had for itself: there may be words that somebody has deleted.
void wipe(ServedFile &file, const NewHomes::Extents &left) {
    constexpr uint64_t most = 1 << 20;
    CallRecord ignored;
    const uint64_t length = file.length();
    std::vector<std::byte> zeros;
    for (const FreeSpace::Extent &extent : left) {
        const uint64_t end = std::min(extent.end(), length);
        for (uint64_t position = extent.start; position < end; position += zeros.size()) {
            zeros.resize(std::min(end - position, most));
            if (!file.write(ignored, position, zeros.data(), zeros.size())) return;
        }
    }
}

// The last spare slot of the list of free space has room for the number of saves.
void countSave(std::vector<std::byte> &list, uint64_t saves) {
    std::memcpy(list.data() + list.size() - sizeof saves, &saves, sizeof saves);
}

// Writes everything but the header, which learns where it stands.
bool saveParts(CallRecord &call, OpenBook &book, NewHomes &homes, bool damaged, data::BookHeader &header) {
    if (!saveSegments(call, book, homes) || !book.directory.save(call, homes) ||
        !book.largeBlocks.save(call, homes))
        return false;
    const size_t slots = freeAfterwards(book, homes, damaged).slotsWanted(),
                 size = FreeSpace::storedSize(slots);
    const uint32_t position = homes.take(call, size);
    const FreeSpace free = freeAfterwards(book, homes, damaged);
    auto list = free.stored(slots);
    if (free.extents().size() < slots) countSave(list, book.lastState.saves + 1);
    const LargeBlocks::Place firstPage = book.largeBlocks.savedFirstPage();
    header.freeListPosition = position;
    header.freeListLength = static_cast<uint16_t>(size);
    header.rootPosition = book.directory.savedRoot();
    header.hugePosition = firstPage.position;
    header.hugeLength = firstPage.length;
    return position && book.files.book.write(call, position, list.data(), size) &&
           book.files.book.flush(call);
}

bool writeChanges(CallRecord &call, OpenBook &book) {
    ServedFile &file = book.files.book;
    const uint64_t oldLength = file.length();
    const std::optional<FreeSpace> free = freeSpaceOf(book);
    if (book.doubtful && free && allSegmentsAreSound(book)) book.doubtful = false;
    NewHomes homes(file, free.value_or(FreeSpace(oldLength)));
    data::BookHeader header = headerOf(book);
    const bool written = saveParts(call, book, homes, !free, header);
    const bool saved = written && file.write(call, book.base, &header, sizeof header) && file.flush(call);
    book.directory.settle(saved);
    book.largeBlocks.settle(saved);
    CallRecord ignored;
    if (!written) return file.cut(ignored, oldLength), false;
    if (!saved) {
        // Nobody knows which of the two headers the file has now. Neither book may be written to.
        book.files.left.insert(book.files.left.end(), homes.taken().begin(), homes.taken().end());
        return false;
    }
    const uint64_t end = freeAfterwards(book, homes, !free).usedEnd();
    if (end < file.length()) file.cut(ignored, end);
    if (free) {
        wipe(file, homes.left());
        wipe(file, book.files.left);
    }
    book.files.left.clear();
    book.freeList = {header.freeListPosition, header.freeListLength};
    book.changed = false;
    startWorkFile(ignored, book); // the book is saved, whatever becomes of the empty work file
    return true;
}

// Whether the file is still the one that the open book knows. Others can put a new file in its place, which
// would leave the saved book where nobody finds it, or write into it: then nothing lies where the book has
// it.
bool hasItsFile(OpenBook &book) {
    return book.files.book.hasItsName() && FileState(book) == book.lastState;
}

} // namespace

FileState::FileState(OpenBook &book) : length(book.files.book.lengthOnDisk()) {
    CallRecord ignored;
    const auto &stored = reinterpret_cast<const data::BookHeader &>(header);
    if (book.files.book.readFromDisk(ignored, book.base, header.data(), header.size()) &&
        stored.freeListLength >= sizeof saves)
        book.files.book.readFromDisk(ignored,
                                     uint64_t{stored.freeListPosition} + stored.freeListLength - sizeof saves,
                                     &saves, sizeof saves);
}

bool saveBook(CallRecord &call, OpenBook &book) {
    if (book.unnamed) return fail(call, status::neverSaved);
    if (book.readOnly) return fail(call, status::readOnlyFile);
    if (!book.changed) return book.files.book.exists() || fail(call, status::readWriteFailure);
    if (!hasItsFile(book)) return fail(call, status::changedByOthers);
    if (!packForSave(call, book)) return false;
    const bool saved = writeChanges(call, book);
    book.lastState = FileState(book);
    book.files.book.keepCopy();
    if (!saved || book.files.book.hasItsName()) return saved;
    book.changed = true; // the name was taken meanwhile, and leads to another book
    return fail(call, status::changedByOthers);
}

} // namespace engine
