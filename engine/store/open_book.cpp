/*
 * Opens, creates and closes books, each with a work file of its own, and keeps them in the table
 * `storeData().books`. A book is built outside the table and goes in through `enter` as the last
 * step, so a failure on the way leaves no half-made one to be found. Opening the same path again
 * finds the first book and raises `openCount`; `closeBook` lowers it, and only the last close
 * saves and clears up.
 */
#include "engine/store/open_book.h"

#include "data/lookup.h"
#include "engine/status.h"
#include "engine/store/program_form.h"
#include "engine/store/store_data.h"
#include "platform/dialogs.h"
#include "platform/files.h"

#include <cstring>

namespace engine {
namespace {

constexpr uint8_t workFileStamp[] = {0xFC, 0xB5, 0xBD, 0xB0};
constexpr uint32_t freshListSize = FreeSpace::storedSize(FreeSpace::freshSlots);

// `file` selects whether the book's own file or its work file is compared. Paths must match letter
// for letter, which is why `openBook` asks with what `path()` gives it.
OpenBook *findOpen(const std::string &path, ServedFile BookFiles::*file) {
    OpenBook *found = nullptr;
    storeData().books.forEach([&](uint16_t, OpenBook &book) {
        if ((book.files.*file).path() == path) found = &book;
    });
    return found;
}

// The table takes over ownership, so the plain pointer is fetched before the move empties `book`.
OpenBook *enter(std::unique_ptr<OpenBook> book) {
    OpenBook *const open = book.get();
    open->number = StoreFile(storeData().books.add(std::move(book)));
    return open;
}

// May fail when the file already exists on the disk, so the callers remove it then.
bool makeWorkFile(CallRecord &call, OpenBook &book) {
    ServedFile &work = book.files.work;
    if (!work.setPath(platform::GetTempFileName(0, "OBJ")) || !work.exists())
        return fail(call, status::temporaryFileNotMade);
    return work.open(call) && startWorkFile(call, book);
}

} // namespace

OpenBook *findByPath(const std::string &path) {
    return findOpen(path, &BookFiles::book);
}
OpenBook *findByWorkFile(const std::string &path) {
    return findOpen(path, &BookFiles::work);
}

// A book starts at the front of the file or, when that is a program, at the base found within it.
// Read errors go to a record that is thrown away: whatever the cause, the caller learns that this
// is no book.
bool findHeader(CallRecord &call, ServedFile &file, FoundHeader &found) {
    found = {};
    CallRecord ignored;
    if (!file.read(ignored, 0, &found.header, sizeof found.header)) return fail(call, status::notABook);
    if (found.header.magic1 == programMagic) {
        if (!findBookInProgram(file, found.base) ||
            !file.read(ignored, found.base, &found.header, sizeof found.header))
            return fail(call, status::notABook);
    }
    if (found.header.magic1 == bookMagic1 && found.header.magic2 == bookMagic2) return true;
    return fail(call, status::notABook);
}

// The stamp takes 4 bytes and the list of 10 slots 84, so the first free position is 88. No data
// can get position 0, which stands for none. Whatever the work file held before is cut off.
bool startWorkFile(CallRecord &call, OpenBook &book) {
    BookFiles &files = book.files;
    files.workSpace = FreeSpace(sizeof workFileStamp + freshListSize);
    std::vector<std::byte> start(sizeof workFileStamp);
    std::memcpy(start.data(), workFileStamp, sizeof workFileStamp);
    const auto list = files.workSpace.stored(FreeSpace::freshSlots);
    start.insert(start.end(), list.begin(), list.end());
    return files.work.cut(call, 0) && files.work.write(call, 0, start.data(), start.size());
}

OpenBook *createBook(CallRecord &call, uint32_t type) {
    if (!startFileServer()) return fail(call, status::fileServerNotStarted), nullptr;
    auto book = std::make_unique<OpenBook>();
    book->type = type;
    book->unnamed = true;
    if (makeWorkFile(call, *book)) return enter(std::move(book));
    book->files.work.remove();
    return nullptr;
}

OpenBook *openBook(CallRecord &call, uint32_t type, std::string_view path) {
    auto book = std::make_unique<OpenBook>();
    ServedFile &file = book->files.book;
    const auto refuse = [&](uint8_t status) {
        call.status = status;
        return nullptr;
    };
    if (!file.setPath(path)) return refuse(status::notFound);
    // Comes before any access to the file: a book that is open already is shared, and only its
    // type has to agree.
    if (OpenBook *open = findByPath(file.path())) {
        if (open->type != type) return refuse(status::wrongType);
        ++open->openCount;
        return open;
    }
    if (findByWorkFile(file.path())) return refuse(status::targetIsTemporary);
    if (!startFileServer()) return refuse(status::fileServerNotStarted);
    if (!file.exists()) return refuse(status::fileNotFound);
    if (!file.open(call) && !file.openCopy(call)) return nullptr;

    FoundHeader found;
    if (!findHeader(call, file, found)) return nullptr;
    const data::BookHeader &header = found.header;
    if (header.fileType != type) return refuse(status::wrongType);
    // An unfinished save only brings a warning, and opening goes on. Any other flag makes the book
    // unreadable here.
    if (header.area.formatFlags & saveInProgress)
        platform::MessageBox({}, *data::findText(data::TextBlock::bas, 213), file.path(),
                             platform::MB_OK | platform::MB_ICONSTOP | platform::MB_SYSTEMMODAL);
    if (header.area.formatFlags & ~saveInProgress) return refuse(status::notABook);

    book->type = type;
    book->readOnly = file.readOnly();
    book->base = found.base;
    book->lastState = FileState(*book);
    file.keepCopy();
    book->area = header.area;
    book->area.formatFlags = 0;
    // The flag moves out of the area into a field of its own, from which `headerOf` sets it again.
    book->doubtful = header.area.formatFlags & saveInProgress;
    book->freeList = {header.freeListPosition, header.freeListLength};
    book->directory.setRoot(header.rootPosition, header.segmentCount);
    book->largeBlocks.setFirstPage({header.hugePosition, header.hugeLength});
    if (makeWorkFile(call, *book)) return enter(std::move(book));
    book->files.work.remove();
    return nullptr;
}

// When this answers false the book is still open and in the table, so the user can try again or
// discard it.
bool closeBook(CallRecord &call, OpenBook &book, bool discard) {
    if (book.openCount > 1) {
        --book.openCount;
        return true;
    }
    // An unchanged book needs no file to be saved to; but when its own has gone, the user must know.
    if (!discard && book.changed && !saveBook(call, book)) return false;
    if (!discard && !book.unnamed && !book.files.book.exists()) return fail(call, status::readWriteFailure);
    storeData().segments.dropAll(book);
    book.files.work.remove();
    // Comes last because the table owns the book: the steps before need it, and `book` must not be
    // used afterwards.
    storeData().books.remove(book.number.number());
    return true;
}

// Only the book in memory changes; the type reaches the file through `headerOf`. Setting the same
// type again succeeds even for a read-only book and doesn't mark it as changed.
bool setBookType(CallRecord &call, OpenBook &book, uint32_t type) {
    if (type == book.type) return true;
    if (book.readOnly) return fail(call, status::readOnlyFile);
    book.type = type;
    return book.changed = true;
}

// The places of the free list, the root and the large blocks stay 0 here, and whoever writes the
// header has to fill them in.
data::BookHeader headerOf(const OpenBook &book) {
    data::BookHeader header = {};
    header.magic1 = bookMagic1;
    header.magic2 = bookMagic2;
    header.fileType = book.type;
    header.area = book.area;
    header.area.formatFlags = book.doubtful ? saveInProgress : 0;
    header.segmentCount = book.directory.segments();
    header.fullFlags = book.directory.full();
    return header;
}

} // namespace engine
