// Books as clients have them: opening, saving, closing, and references to books.
//
// A thread works in one book at a time, and several may work in the same one: the book is closed when the
// last of them leaves it. Opening a path twice gives the same book.
#pragma once

#include "engine/call_record.h"
#include "platform/callback.h"
#include "platform/geometry.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace engine {

struct BookFile;
struct PageTransfer; // book_pages.h

// Status 19: the client has a book already, or needs one. CDBFILECLONE gives a client the book of another
// one.
//
// A new book can hold a menu bar of data/menus.tsv for its main window; 0: it names none.
bool CDBFILENEW(CallRecord &call, Client client, platform::Size pageSize, uint16_t menuBar = 0);
bool CDBFILEOPEN(CallRecord &call, Client client, std::string_view path);
bool CDBFILECLONE(CallRecord &call, Client client, Client source);
// Changes that nobody else can save any more are saved, unless told to discard them.
bool CDBFILECLOSE(CallRecord &call, Client client, bool discard);

// Status 121: the book is older, and programs of its time can't read it any more when it is saved. `force`
// does it.
bool CDBFILESAVE(CallRecord &call, Client client, bool force = false);
// Writes a copy, and makes sure that it can be opened. The client goes on with its own book: it opens the
// copy to continue there. Status 43: there is such a file, 77: it is in use.
struct SaveAs {
    bool overwrite = false, force = false;
    bool asProgram = false; // a file that starts the system with this book
};
bool CDBFILESAVEAS(CallRecord &call, Client client, std::string_view target, SaveAs how = {});
// After the last client has left a book for a copy of it: references to the book and what is in it go on with
// the copy, and so do those to a book that the copy has replaced. False: somebody still has the old one.
bool continueInCopy(CallRecord &call, Value book, std::string_view path);
bool saveBookFile(CallRecord &call, BookFile &book);
// A copy as the book is now, in a new file. Everybody goes on with the book.
bool writeCopy(CallRecord &call, Value book, std::string_view target);

// Copies pages of another book, by its path, into that of the client. Status 105: it is the same, 46: there
// is no room for so much, and those of message transferPages. On failure the book is as it was.
bool CDBFILEMERGE(CallRecord &call, Client client, std::string_view path, const PageTransfer &transfer);

// Empty for a book that was never saved.
std::string CDBFILEPATH(CallRecord &call, Client client);

// ---- Several books ----

// What the engine asks before it gives up a book with changes.
struct BookCloseRequest {
    enum Mode : uint8_t { readOnly, changed, older } mode = changed;
    Value book;
    std::string path;
};
enum class SaveAnswer : uint8_t {
    cancel = 2,
    save = 6,
    discard = 7, // the changes go when the book closes, and not before
    stay = 8     // it doesn't close now
};
using BookQuerySave = platform::Callback<SaveAnswer(const BookCloseRequest &)>;

// Before books close: asks for each changed one that no other program has open. False, with status 78, when
// the user has cancelled. CDBMULTISAVE asks likewise, and then saves what is wanted.
bool CDBQUERYMULTISAVE(CallRecord &call, const BookQuerySave &ask);
bool CDBMULTISAVE(CallRecord &call, const BookQuerySave &ask);

// A list of system books with those behind it that open books name themselves, which may be none. The same
// value when it has them all; no value when memory is short.
Value CDBADDBOUNDSYSBOOKS(CallRecord &call, Value list);

// ---- References ----

// To the book at a path, which is opened; without a path, to that of the client.
Value CDBCREATEBOOKREF(CallRecord &call, std::string_view path, Client client);
// Closes the books that were opened through references which have gone since. Those with changes stay open
// when the user wants to keep them, or when there is nobody to ask.
bool CDBCLEARBOOKREFS(CallRecord &call, const BookQuerySave &ask = {});

} // namespace engine
