// Open books: one BookFile for each, shared by the threads that work in it, the calls that run in it and all
// references to it.
//
// The last thread that leaves a book closes it; while a call still runs in it, the closing waits for that.
// References alone keep only the BookFile, and using one opens the book again. It then stays open, since it
// may have been changed, until CDBCLEARBOOKREFS asks what to do with it (books.h).
#pragma once

#include "data/records.h"
#include "engine/books/page_order.h"
#include "engine/call_record.h"
#include "engine/classes/class_table.h"
#include "engine/store/store.h"
#include "platform/geometry.h"

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace engine {

struct BookFile {
    uint16_t number = 0; // in reference values
    uint32_t stamp = 0;  // of its content: no other has had it since the engine started
    std::string path;    // canonical; empty for a book that was never saved
    StoreFile file;      // none: it is closed
    Locked<data::Book> record;
    ObjRef reference{}; // of that record
    std::unique_ptr<ClassTable> classes;
    PlaceOfBackground lastFound; // as long as the order of the pages stays
    unsigned users = 0, references = 0, calls = 0;
    uint16_t replacedBy = 0; // another book was saved under its name: what refers to this one means that
    Client editor;           // who may change it; anybody when none
    bool isClosing = false;  // as soon as no call runs in it

    bool isChanged() const;
};

// The book that a store file belongs to, or in which a record lies. Null: it is no open book.
BookFile *FindBookByFile(StoreFile file);
BookFile *bookOfObject(const void *object);
BookFile *bookByNumber(uint16_t number); // null for a stale number
std::vector<uint16_t> openBooks();       // their numbers, to go through while anything may happen

// The book at a path, open; a new book without a file, with one page. Nobody uses it yet: add a user or a
// reference next. Null with a status.
BookFile *openBookFile(CallRecord &call, std::string_view path);
BookFile *newBookFile(CallRecord &call, platform::Size pageSize, uint16_t menuBar = 0);
// For those who have failed to open a book: when its file ends too early, as after a broken download, it is
// damaged, and the disk is in order.
void tellCutOff(CallRecord &call, const BookFile &book);
// Makes sure that the book is open. Status 66: it was never saved and is gone.
bool openAgain(CallRecord &call, BookFile &book);
// Saves first, unless told to discard. On failure the book stays open.
bool closeBookFile(CallRecord &call, BookFile &book, bool discard);

// Counts. A BookFile goes when it is closed and nobody counts on it.
void addUser(BookFile &book);
// On failure the book stays open, and the user its user.
bool releaseUser(CallRecord &call, BookFile &book, bool discard);
void addReference(BookFile &book);
void releaseReference(BookFile &book);

// Keeps a book open while a call runs in it.
class BookUse {
public:
    explicit BookUse(BookFile &book) : book_(book) { ++book_.calls; }
    ~BookUse();
    BookUse(const BookUse &) = delete;
    BookUse &operator=(const BookUse &) = delete;

private:
    BookFile &book_;
};

// A book that is only read. It closes again when nobody else needs it.
class BookToRead {
public:
    BookToRead(CallRecord &call, std::string_view path) : book_(openBookFile(call, path)) {}
    ~BookToRead();
    BookToRead(const BookToRead &) = delete;
    BookToRead &operator=(const BookToRead &) = delete;

    BookFile *get() const { return book_; } // null with a status

private:
    BookFile *const book_;
};

} // namespace engine
