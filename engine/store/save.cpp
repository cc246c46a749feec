// Saving a book in place. Everything that has changed already has its home in the file, so a save only
// writes: first the mark "save in progress", then the changed parts, then the header without the mark. Each
// of these steps is on the disk before the next begins. A book that still carries the mark when it is opened
// may be a mixture of old and new.
#include "engine/status.h"
#include "engine/store/compaction.h"
#include "engine/store/store_data.h"

#include <algorithm>

namespace engine {
namespace {

// The file gets its full length first: a full disk is noticed while all of it is still the old book.
bool lengthen(CallRecord &call, OpenBook &book) {
    ServedFile &file = book.files.book;
    const uint64_t length = file.length(), end = book.files.bookSpace.usedEnd();
    const std::vector<std::byte> zeros(std::min<uint64_t>(end > length ? end - length : 0, 1 << 20));
    for (uint64_t position = length; position < end; position += zeros.size()) {
        if (file.write(call, position, zeros.data(), std::min<uint64_t>(zeros.size(), end - position)))
            continue;
        CallRecord ignored;
        file.cut(ignored, length);
        return false;
    }
    return true;
}

// Gives everything that has none yet a home, so that the length of the file is known.
bool reserve(CallRecord &call, OpenBook &book) {
    FreeSpace &space = book.files.bookSpace;
    if (!book.largeBlocks.reserve(call)) return false;
    while (!space.fits(book.freeList.slots)) {
        space.giveBack(book.freeList.position, FreeSpace::storedSize(book.freeList.slots));
        const size_t slots = space.slotsWanted();
        book.freeList = {space.take(FreeSpace::storedSize(slots)), static_cast<uint16_t>(slots)};
        if (!book.freeList.position) return fail(call, status::noNumberLeft);
    }
    return true;
}

bool mark(CallRecord &call, OpenBook &book, data::BookHeader &header, uint16_t flags) {
    header.area.formatFlags = flags;
    return book.files.book.write(call, book.base, &header, sizeof header) && book.files.book.flush(call);
}

bool saveSegments(CallRecord &call, OpenBook &book) {
    BookFiles &files = book.files;
    std::vector<std::byte> buffer;
    return book.directory.forEachKnown([&](uint16_t, Directory::Segment &segment) {
        if (!segment.unsaved()) return true;
        const std::byte *const bytes = Segments::stored(call, files, segment, buffer);
        if (!bytes || !files.book.write(call, segment.position, bytes, segment.length)) return false;
        if (segment.workPosition) files.workSpace.giveBack(segment.workPosition, segment.length);
        segment.workPosition = 0;
        segment.changed = false;
        return true;
    });
}

bool saveFreeSpace(CallRecord &call, OpenBook &book) {
    if (!book.files.bookSpace.changed()) return true;
    const auto list = book.files.bookSpace.stored(book.freeList.slots);
    if (!book.files.book.write(call, book.freeList.position, list.data(), list.size())) return false;
    book.files.bookSpace.markSaved();
    return true;
}

} // namespace

bool saveBook(CallRecord &call, OpenBook &book) {
    if (book.unnamed) return fail(call, status::neverSaved);
    if (book.readOnly) return fail(call, status::readOnlyFile);
    if (!book.changed) return book.files.book.exists() || fail(call, status::readWriteFailure);

    data::BookHeader old;
    if (!packForSave(call, book) || !reserve(call, book) || !lengthen(call, book) ||
        !book.files.book.read(call, book.base, &old, sizeof old) || !mark(call, book, old, saveInProgress))
        return false;
    if (!saveSegments(call, book) || !book.directory.save(call) || !book.largeBlocks.save(call) ||
        !saveFreeSpace(call, book))
        return false;
    data::BookHeader header = headerOf(book);
    if (!mark(call, book, header, saveInProgress) || !mark(call, book, header, 0)) return false;
    book.changed = false;
    CallRecord ignored; // the book is saved, whatever becomes of the empty work file
    startWorkFile(ignored, book);
    return true;
}

} // namespace engine
