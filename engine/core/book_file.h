// Open books: one BookFile for each, shared by all threads that work in it and all references to it.
//
// It is open while it has users (threads, and calls that work in it). References alone keep only the
// BookFile: the book is opened again when one is used.
#pragma once

#include "data/records.h"
#include "engine/call_record.h"
#include "engine/core/class_table.h"
#include "engine/store/store.h"

#include <cstdint>
#include <memory>
#include <string>
#include <utility>

namespace engine {

struct BookFile {
    uint16_t number = 0; // in reference values
    std::string path;    // canonical; empty for a book that was never saved
    StoreFile file;      // none: it is closed
    Locked<data::Book> record;
    ObjRef reference; // of that record
    std::unique_ptr<ClassTable> classes;
    unsigned users = 0, references = 0;
    Client editor; // who may change it; anybody when none
};

// The book that a store file belongs to, or in which a record lies. Null: it is no open book.
BookFile *FindBookByFile(StoreFile file);
BookFile *bookOfObject(const void *object);
// Makes sure that the book is open.
bool openAgain(CallRecord &call, BookFile &book);

// Counts. The last user closes the book, the last of both drops the BookFile.
void addUser(BookFile &book);
bool releaseUser(CallRecord &call, BookFile &book, bool discard);
void addReference(BookFile &book);
void releaseReference(BookFile &book);

// Keeps a book open.
class BookUse {
public:
    explicit BookUse(BookFile &book) : book_(book) { addUser(book); }
    ~BookUse() {
        CallRecord own;
        releaseUser(own, book_, false);
    }
    BookUse(const BookUse &) = delete;
    BookUse &operator=(const BookUse &) = delete;

private:
    BookFile &book_;
};

} // namespace engine
