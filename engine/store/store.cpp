// The calls on open books; those on records stand in records.cpp.
#include "engine/store/store.h"

#include "engine/status.h"
#include "engine/store/program_form.h"
#include "engine/store/store_data.h"
#include "utilities/fatal.h"

#include <cstring>

namespace engine {

// Callers here leave out the place, so the line reported is their own. If the report returns, the
// call still fails with the status.
bool fault(CallRecord &call, uint8_t status, std::source_location place) {
    utilities::QUORVANEFATAL(nullptr, static_cast<int>(place.line()));
    return fail(call, status);
}

// Clears the status before the lookup, so calls that begin here need not do it themselves. After
// null the status is already set, and callers just pass on their empty answer.
OpenBook *bookOf(CallRecord &call, StoreFile file) {
    call.status = 0;
    OpenBook *const book = storeData().books.find(file.number());
    if (!book) fault(call, status::bookNotOpen);
    return book;
}

void OBJINIT(CallRecord &call, std::span<const uint16_t> keptClasses) {
    call.status = 0;
    // The exchange marks the store as initialised and tells whether it already was, so only the
    // first list of classes counts.
    if (std::exchange(storeData().initialised, true)) return;
    storeData().segments.keepClasses(keptClasses);
}

uint32_t OBJFILETYPE(CallRecord &call, std::string_view path) {
    call.status = 0;
    ServedFile file;
    FoundHeader found;
    if (!file.setPath(path)) return fail(call, status::notFound);
    // The header is looked for only after the open has succeeded, and the type is taken only from
    // a header that was found. The local file closes itself on every way out.
    return file.openToRead(call) && findHeader(call, file, found) ? uint32_t{found.header.fileType} : 0;
}

uint32_t OBJBOOKVERSION(CallRecord &call, std::string_view path) {
    call.status = 0;
    ServedFile file;
    if (!file.setPath(path)) return fail(call, status::notFound);
    // The file object is not opened here; it only turns the path into the full form that open
    // books are compared by. A book found by its own path or its work file answers from memory,
    // and only then is the disk asked.
    const OpenBook *open = findByPath(file.path());
    if (!open) open = findByWorkFile(file.path());
    return open ? open->type : OBJFILETYPE(call, path);
}

StoreFile OBJFILEOPEN(CallRecord &call, uint32_t type, std::string_view path) {
    call.status = 0;
    const OpenBook *const book = openBook(call, type, path);
    return book ? book->number : StoreFile();
}

StoreFile newStoreFile(CallRecord &call, uint32_t type) {
    call.status = 0;
    const OpenBook *const book = createBook(call, type);
    return book ? book->number : StoreFile();
}

bool OBJFILECLOSE(CallRecord &call, StoreFile file, bool discard) {
    OpenBook *const book = bookOf(call, file);
    return book && closeBook(call, *book, discard);
}

bool saveStoreFile(CallRecord &call, StoreFile file) {
    OpenBook *const book = bookOf(call, file);
    return book && saveBook(call, *book);
}

bool OBJFILECOPY(CallRecord &call, StoreFile file, std::string_view target, bool overwrite, uint32_t type) {
    OpenBook *const book = bookOf(call, file);
    return book && copyBook(call, *book, target, overwrite, type, {});
}

bool copyAsProgram(CallRecord &call, StoreFile file, std::string_view target, bool overwrite, uint32_t type,
                   std::span<const std::byte> icon) {
    OpenBook *const book = bookOf(call, file);
    if (!book) return false;
    // The program is built before anything is written, so a failure here leaves the target alone.
    const auto program = makeProgram(icon);
    return program ? copyBook(call, *book, target, overwrite, type, *program) : fail(call, status::notABook);
}

StoreFileInfo ObjFileInfo(CallRecord &call, StoreFile file) {
    const OpenBook *const book = bookOf(call, file);
    // The last field speaks of the latest read through ServedFile::read, so it is of use only
    // right after a read has failed: the next good one resets it.
    return book ? StoreFileInfo{book->openCount, book->changed, book->readOnly, book->unnamed,
                                book->files.book.endsTooEarly()}
                : StoreFileInfo();
}

void ObjFileClearChanged(CallRecord &call, StoreFile file) {
    // Only the flag of the book goes down. Nothing is written, and the segments are not looked at.
    if (OpenBook *const book = bookOf(call, file)) book->changed = false;
}

uint32_t storeFileType(CallRecord &call, StoreFile file) {
    const OpenBook *const book = bookOf(call, file);
    return book ? book->type : 0;
}

bool setStoreFileType(CallRecord &call, StoreFile file, uint32_t type) {
    OpenBook *const book = bookOf(call, file);
    return book && setBookType(call, *book, type);
}

std::string ObjFileName(CallRecord &call, StoreFile file) {
    const OpenBook *const book = bookOf(call, file);
    // The path is answered even then, so callers must go by the status and not by the string.
    if (book && book->unnamed) call.status = status::noPath;
    return book ? book->files.book.path() : std::string();
}

bool OBJREADFAR(CallRecord &call, StoreFile file, uint32_t position, std::span<std::byte> buffer) {
    OpenBook *const book = bookOf(call, file);
    if (!book) return false;
    if (book->unnamed) return fail(call, status::neverSaved);
    // Takes the whole copy, when there is one, instead of the file itself. Changes that are still
    // in memory do not show in these bytes.
    return book->files.book.read(call, position, buffer.data(), buffer.size());
}

// The letter is noted by ServedFile when a change fails for lack of room. Asking does not clear
// it, so it may stem from a much earlier failure.
char lastFullDrive(CallRecord &call) {
    const char letter = storeData().fullDrive;
    call.status = letter ? 0 : status::diskFull;
    return letter;
}

// ---- The engine's part of the header ----

namespace {

std::byte *headerSlot(CallRecord &call, OpenBook *book, uint16_t offset) {
    if (!book) return nullptr;
    // All four bytes must fit: with an area of 242 bytes, offset 238 ends exactly at 242 and
    // passes, while 239 would need 243 and is a fault. The sum is wider than 16 bits, so a large
    // offset cannot wrap round to a small one.
    if (offset + sizeof(uint32_t) <= sizeof book->area)
        return reinterpret_cast<std::byte *>(&book->area) + offset;
    fault(call, status::outsideHeader);
    return nullptr;
}

} // namespace

// A stored 0 and a failure look the same in the answer; the status tells them apart. The bytes are
// copied because the offset need not be a multiple of four.
uint32_t OBJGETHDRLONG(CallRecord &call, StoreFile file, uint16_t offset) {
    uint32_t value = 0;
    if (const std::byte *slot = headerSlot(call, bookOf(call, file), offset))
        std::memcpy(&value, slot, sizeof value);
    return value;
}

uint32_t setHeaderLong(CallRecord &call, StoreFile file, uint16_t offset, uint32_t value) {
    OpenBook *const book = bookOf(call, file);
    uint32_t old = 0;
    // A missing book gives no slot, so the book is not touched below without this check. The old
    // value must be fetched before the new one covers it.
    if (std::byte *slot = headerSlot(call, book, offset)) {
        std::memcpy(&old, slot, sizeof old);
        std::memcpy(slot, &value, sizeof value);
        // Set even when the new value equals the old one.
        book->changed = true;
    }
    return old;
}

void *clientOf(CallRecord &call, StoreFile file) {
    const OpenBook *const book = bookOf(call, file);
    return book ? book->client : nullptr;
}

void setClientOf(CallRecord &call, StoreFile file, void *client) {
    // The book does not count as changed by this, since the pointer is no part of what is saved.
    if (OpenBook *const book = bookOf(call, file)) book->client = client;
}

// ---- Large blocks ----

uint16_t HugeBlockNew(CallRecord &call, StoreFile file, uint32_t size) {
    OpenBook *const book = bookOf(call, file);
    const uint16_t id = book ? book->largeBlocks.add(call, size) : 0;
    // Id 0 means that no block was made, so the book keeps its flag as it was.
    if (id) book->changed = true;
    return id;
}

bool HugeBlockFree(CallRecord &call, StoreFile file, uint16_t id) {
    OpenBook *const book = bookOf(call, file);
    if (!book || !book->largeBlocks.remove(call, id)) return false;
    // An assignment, not a comparison: it marks the book and answers true at once.
    return book->changed = true;
}

uint32_t HugeBlockWrite(CallRecord &call, StoreFile file, uint16_t id, std::span<const std::byte> data) {
    OpenBook *const book = bookOf(call, file);
    const uint32_t written = book ? book->largeBlocks.write(call, id, data) : 0;
    // A write that stops early has still altered the block, so a single byte is enough to mark the
    // book.
    if (written) book->changed = true;
    return written;
}

uint32_t HUGEGETDATA(CallRecord &call, StoreFile file, uint16_t id, std::span<std::byte> buffer) {
    OpenBook *const book = bookOf(call, file);
    return book ? book->largeBlocks.read(call, id, buffer) : 0;
}

uint32_t hugeBlockSize(CallRecord &call, StoreFile file, uint16_t id) {
    OpenBook *const book = bookOf(call, file);
    return book ? book->largeBlocks.sizeOf(call, id) : 0;
}

// ---- What the engine supplies ----

void setCompactor(std::unique_ptr<Compactor> compactor) {
    // The store owns the compactor from here on, and the one it had before is destroyed.
    storeData().compactor = std::move(compactor);
}

void setStoreLimits(const StoreLimits &limits) {
    // The limits are only noted: lower ones push nothing out of memory at this moment.
    storeData().segments.setLimits(limits);
}

StoreCounters storeCounters() {
    // The answer is a copy and does not go on counting.
    return storeData().segments.counters();
}

} // namespace engine
