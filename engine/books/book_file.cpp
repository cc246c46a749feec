/*
 * Keeps the list of known books and opens, creates and closes their files. Opening looks for an
 * entry by store file and then by path; attach ties the file to it and checks the content, and
 * abandon undoes this. An entry can outlive its open file: it stays while users, references or
 * calls count on it, and dropIfUnused removes it afterwards. Closing during a call is only noted
 * in isClosing and done when the last BookUse ends.
 */
#include "engine/books/book_file.h"

#include "data/lookup.h"
#include "data/menu_blocks.h"
#include "engine/books/book_class.h"
#include "engine/books/books.h"
#include "engine/books/layers.h"
#include "engine/books/older_orders.h"
#include "engine/books/page_order.h"
#include "engine/books/reference_numbers.h"
#include "engine/books/viewers.h"
#include "engine/classes/class_registry.h"
#include "engine/clients/clients.h"
#include "engine/clients/reference_table.h"
#include "engine/ole/live_objects.h"
#include "engine/resources/resources.h"
#include "engine/scripts/handler_cache.h"
#include "engine/status.h"
#include "engine/text/text.h"
#include "platform/machine.h"
#include "platform/modules.h"

#include <algorithm>
#include <map>

namespace engine {
namespace {

// Of the next page and background.
struct NextIds {
    uint32_t page = 0, background = 0;
};
struct BookList {
    ReferenceNumbers<BookFile> books;
    uint32_t stamps = 0;                  // that have been given
    std::map<std::string, NextIds> given; // by paths: what a book has had that was left without saving
};
BookList &bookList() {
    return platform::shared<BookList>();
}

constexpr uint16_t bookInHeader = 16; // offset of the reference of the Book record

// Those that it has replaced are again what lies at their paths, unless it has been replaced there itself.
void giveBackNames(const BookFile &book) {
    // Takes a book out of the chain of replacements. If 3 was replaced by 5 and 5 by 8, then 3 is
    // now replaced by 8; if 5 had no successor, 3 gets 0 and can be found by its path again.
    bookList().books.forEach([&](uint16_t, BookFile &known) {
        if (known.replacedBy == book.number) known.replacedBy = book.replacedBy;
    });
}

void dropIfUnused(BookFile &book) {
    if (book.file || book.users || book.references || book.calls) return;
    SavedContext::forget(&book);
    giveBackNames(book);
    // Must come last, since it destroys the BookFile. Whoever called dropIfUnused can't rely on
    // the reference any more.
    bookList().books.remove(book.number);
}

BookFile *newEntry(CallRecord &call) {
    const uint16_t number = bookList().books.add(std::make_unique<BookFile>());
    if (!number) return fail(call, status::noLocalMemory), nullptr;
    BookFile *const book = bookByNumber(number);
    book->number = number;
    book->stamp = ++bookList().stamps;
    return book;
}

// References may have outlived an earlier opening.
BookFile *knownAt(std::string_view path) {
    BookFile *found = nullptr;
    bookList().books.forEach([&](uint16_t, BookFile &known) {
        if (known.path == path && !known.replacedBy) found = &known;
    });
    return found;
}

// ---- Older books ----

constexpr uint32_t olderBooks[] = {0x03000001, 0x02000003}, tooOldBooks[] = {0x02000001, 0x02000002},
                   booksToConvert[] = {0x1C421371, 0x1C421372};

bool contains(std::span<const uint32_t> types, uint32_t type) {
    return std::ranges::find(types, type) != types.end();
}

// A library of its own turns the file into a present book.
bool convertBook(CallRecord &call, std::string_view path) {
    constexpr uint16_t converterName = 105;
    const platform::Module library =
        platform::LoadLibrary(*data::findText(data::TextBlock::bas, converterName));
    // A number below lowestModule is an error code and no module, so there is nothing to free.
    if (library.number() < platform::lowestModule) return fail(call, status::bookTooOld);
    const auto convert = platform::procedure<uint8_t(std::string_view)>(library, "CnvFileConvert");
    // The result of the converter becomes the status, with 0 for success. Its code lies in the
    // library, which therefore is freed only after the call.
    call.status = convert ? convert(path) : status::bookTooOld;
    platform::FreeLibrary(library);
    return call.status == 0;
}

// Tries the present type first and asks for the real one only after wrongType. Older types in the
// first list are opened as they are, while those to be converted are changed at their path and
// then opened as present books.
StoreFile openStore(CallRecord &call, std::string_view path) {
    const StoreFile file = OBJFILEOPEN(call, currentBookType, path);
    if (call.status != status::wrongType) return file;
    const uint32_t type = OBJBOOKVERSION(call, path);
    if (call.status) return {};
    if (contains(olderBooks, type)) return OBJFILEOPEN(call, type, path);
    if (contains(booksToConvert, type))
        return convertBook(call, path) ? OBJFILEOPEN(call, currentBookType, path) : StoreFile();
    call.status = contains(tooOldBooks, type) ? status::bookTooOld : status::notABook;
    return {};
}

// ---- Opening and closing ----

// Copies and references may know what is lost when a book is left without saving. Nothing else gets its ids.
void keepIds(const BookFile &book) {
    // Needs the record, so it has to run before abandon. A book without a path couldn't be
    // recognised later.
    if (book.isChanged() && !book.path.empty())
        bookList().given[book.path] = {book.record->nextPageId, book.record->nextBackgroundId};
}
void passOverLostIds(const BookFile &book) {
    // A path not seen before gets zeros, and the record keeps its own numbers. If the file says 12
    // but a lost session had reached 15, counting goes on at 15.
    const NextIds given = bookList().given[book.path];
    data::Book &record = *book.record;
    record.nextPageId = std::max(uint32_t{record.nextPageId}, given.page);
    record.nextBackgroundId = std::max(uint32_t{record.nextBackgroundId}, given.background);
}

// Forgets the store file and all that hangs on it. Changes are lost.
void abandon(BookFile &book) {
    // Errors of closing go into a record of their own, so that the caller keeps the status that
    // led here. Objects, texts and the record are let go while the file is still open.
    CallRecord ignored;
    releaseOleObjects(book);
    if (book.record) ReleaseBookTexts(*book.record);
    book.record = {};
    book.classes.reset();
    book.lastFound = {};
    OBJFILECLOSE(ignored, std::exchange(book.file, {}), true);
}

bool lockRecord(CallRecord &call, BookFile &book) {
    // The reference comes from the header of the file and may lead to something else, so the class
    // is checked as well.
    book.record = Locked<data::Book>(call, book.file, book.reference);
    if (!book.record) return false;
    return classOf(book.record.get()) == data::Book::classId || fail(call, status::damaged);
}

// Whether the book has the pages and backgrounds that it counts.
bool requireLayers(CallRecord &call, data::Book &book) {
    // A count of 0 is refused too: a book has at least one page and one background. A pageCount of
    // 4 with three pages in the order is damage.
    const auto has = [&](LayerKind kind, size_t count) {
        return count > 0 && PageOrder(call, book, kind).size() == count;
    };
    return (has(LayerKind::page, book.pageCount) && has(LayerKind::background, book.backgroundCount)) ||
           fail(call, status::damaged);
}

// The file may have another content than when it was open last.
bool attach(CallRecord &call, BookFile &book, StoreFile file) {
    book.file = file;
    book.stamp = ++bookList().stamps;
    HCACHEPURGE();
    setClientOf(call, file, &book);
    book.path = ObjFileName(call, file);
    book.reference = ObjRef(OBJGETHDRLONG(call, file, bookInHeader));
    // The order matters: the record is needed by the rest, and older page orders are upgraded
    // before requireLayers compares them with the counts.
    if (lockRecord(call, book) && upgradeOrders(call, *book.record) && requireLayers(call, *book.record) &&
        ClassBindingLoad(call, book)) {
        passOverLostIds(book);
        findLayersAgain(book);
        return true;
    }
    // Asks the file about its end, so it must come before abandon closes it.
    tellCutOff(call, book);
    abandon(book);
    return false;
}

} // namespace

// A read failure in a file that ends too early is the fault of the file and not of the disk, so it
// is reported as damage. Other statuses stay as they are.
void tellCutOff(CallRecord &call, const BookFile &book) {
    CallRecord own;
    if (call.status == status::readWriteFailure && ObjFileInfo(own, book.file).endsTooEarly)
        call.status = status::damaged;
}

// A book whose file is closed counts as unchanged.
bool BookFile::isChanged() const {
    CallRecord call;
    return file && ObjFileInfo(call, file).changed;
}

BookFile *FindBookByFile(StoreFile file) {
    CallRecord call;
    return file ? static_cast<BookFile *>(clientOf(call, file)) : nullptr;
}

BookFile *bookOfObject(const void *object) {
    return static_cast<BookFile *>(clientOf(object));
}

BookFile *bookByNumber(uint16_t number) {
    return bookList().books.find(number);
}

std::vector<uint16_t> openBooks() {
    std::vector<uint16_t> open;
    bookList().books.forEach([&](uint16_t number, const BookFile &book) {
        if (book.file) open.push_back(number);
    });
    return open;
}

BookFile *openBookFile(CallRecord &call, std::string_view path) {
    const StoreFile file = openStore(call, path);
    if (!file) return nullptr;
    if (BookFile *open = FindBookByFile(file)) {
        OBJFILECLOSE(call, file, true); // it has been opened once more
        return open;
    }
    // The name comes from the store, as does the path that attach keeps, so knownAt compares the
    // same form of both.
    BookFile *book = knownAt(ObjFileName(call, file));
    if (!book) book = newEntry(call);
    if (!book) {
        CallRecord ignored;
        OBJFILECLOSE(ignored, file, true);
        return nullptr;
    }
    if (attach(call, *book, file)) return book;
    // attach has closed the file already. A new entry disappears here, while one with references
    // from earlier stays for another try.
    dropIfUnused(*book);
    return nullptr;
}

bool openAgain(CallRecord &call, BookFile &book) {
    if (book.file) return true;
    // A book that was never saved has no path to return to, and a replaced one would find another
    // book at its path.
    if (book.path.empty() || book.replacedBy) return fail(call, status::objectNotFound);
    const StoreFile file = openStore(call, book.path);
    return file && attach(call, book, file);
}

// Lets a closed book go on with the file at another path, under its old number, so that references
// to it stay good. The copy is first opened as a book in its own right, which tests it, and is
// then closed again; it must have no users or calls.
bool continueInCopy(CallRecord &call, Value book, std::string_view path) {
    BookFile *const old = bookBehind(book);
    if (!old || old->file) return false;
    BookFile *const there = openBookFile(call, path);
    if (!there || there->users || there->calls || !closeBookFile(call, *there, true)) return false;
    const StoreFile file = openStore(call, path);
    if (!file) return false;
    giveBackNames(*old);
    // An entry for this path can have survived the closing because of references. It now counts as
    // replaced by the old book.
    if (BookFile *const replaced = knownAt(ObjFileName(call, file)); replaced && replaced != old)
        replaced->replacedBy = old->number;
    // attach gives a new stamp, so the present one is kept and put back.
    const uint32_t stamp = old->stamp;
    const bool isAttached = attach(call, *old, file);
    old->stamp = stamp; // the content is the same
    return isAttached;
}

namespace {

bool giveMenuBar(CallRecord &call, BookFile &book, uint16_t menuBar) {
    const LockedViewer viewer(call, *book.record, book.record->mainViewer);
    if (!viewer.get()) return false;
    viewer->menuBar = useResource(call, book, resourceType::menuBar, "", data::menuBarBlock(menuBar));
    return viewer->menuBar != 0;
}

} // namespace

BookFile *newBookFile(CallRecord &call, platform::Size pageSize, uint16_t menuBar) {
    BookFile *const book = newEntry(call);
    if (!book) return nullptr;
    book->file = newStoreFile(call, currentBookType);
    if (book->file) {
        setClientOf(call, book->file, book);
        book->reference = OBJNEWSEG(call, book->file, data::Book::classId, sizeof(data::Book));
        if (book->reference && lockRecord(call, *book) && ClassBindingCreate(call, *book) &&
            initialiseBook(call, *book, pageSize) && (!menuBar || giveMenuBar(call, *book, menuBar))) {
            // The header gets the reference that attach will read when the file is opened later.
            setHeaderLong(call, book->file, bookInHeader, book->reference.number());
            // Filling a new book isn't a change by the user, so it can be closed again without
            // being saved.
            ObjFileClearChanged(call, book->file);
            return book;
        }
        abandon(*book);
    }
    dropIfUnused(*book);
    return nullptr;
}

bool closeBookFile(CallRecord &call, BookFile &book, bool discard) {
    call.status = 0;
    if (!book.file) return true;
    if (!discard && book.isChanged() && !saveBookFile(call, book)) return false;
    // Answers true although the book is still open. Saving is already behind it, so the last
    // BookUse can close with discard.
    if (book.calls) return book.isClosing = true;
    keepIds(book);
    unloadLayers(book);
    abandon(book);
    dropIfUnused(book);
    return true;
}

// ---- Counts ----

void addUser(BookFile &book) {
    ++book.users;
    // Whoever begins to use the book cancels a closing that was put off.
    book.isClosing = false;
}

bool releaseUser(CallRecord &call, BookFile &book, bool discard) {
    call.status = 0;
    // With two users this gives 1, hence true, and the book stays open. Only the last user closes
    // it.
    if (book.users > 1) return --book.users;
    // While it closes, the user still counts, so that the BookFile stays.
    if (!closeBookFile(call, book, discard)) return false;
    --book.users;
    dropIfUnused(book);
    return true;
}

void addReference(BookFile &book) {
    ++book.references;
}

void releaseReference(BookFile &book) {
    --book.references;
    dropIfUnused(book);
}

BookToRead::~BookToRead() {
    CallRecord own;
    // Closes what was opened just for reading, but only if nobody else has come to depend on the
    // book and there are no changes to lose.
    if (book_ && !book_->users && !book_->references && !book_->calls && !book_->isChanged())
        closeBookFile(own, *book_, true);
}

BookUse::~BookUse() {
    // Uses may be nested, and only the end of the outermost one acts. The count is 0 by then, so
    // closeBookFile doesn't put the closing off again.
    if (--book_.calls) return;
    CallRecord call;
    if (std::exchange(book_.isClosing, false))
        closeBookFile(call, book_, true);
    else
        dropIfUnused(book_);
}

} // namespace engine
