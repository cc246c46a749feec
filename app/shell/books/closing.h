// Closing books: first the user is asked about changes, then scripts hear that books and windows close, and
// then what is wanted is saved.
//
// Scripts may do anything meanwhile: change a book that had no changes, close other windows, open some. So
// the user is asked again, but only for what is new, and nothing is given up before all the rest has
// succeeded: changes that nobody wants go with their book.
#pragma once

#include "engine/books/books.h"
#include "engine/clients/references.h"

#include <vector>

namespace app {

class Program;
struct Viewer;

// What the user has answered about the changes of a book. It holds until the closing for which it was asked
// is over, also for windows that scripts close meanwhile.
struct AnsweredBook {
    engine::Reference book;
    engine::SaveAnswer answer{};
};

struct Closing {
    std::vector<Viewer *> windows; // and those that go with them
    Viewer *left = nullptr;        // a window that stays, without its book
    bool endsProgram = false;
};
// False: the user or a script wants to keep a book, or one can't be saved. Then everything stays open.
bool closeBooks(Program &program, Closing closing);
// A window goes that nobody has closed: scripts may ask the system for that. The user can still save the
// book, and what can't be saved leaves a copy.
void saveBeforeWindowGoes(Program &program, Viewer &viewer);

// The user wants to leave: closes everything, and the program ends.
bool closeAllBooks(Program &program);
// The same in two steps, for when other programs have to agree as well.
bool askAboutAllBooks(Program &program);
void endSession(Program &program, bool ends);

// The program ends and can't ask any more: each book that has changes leaves a copy beside it, or among the
// user's documents.
void keepUnsaved(Program &program);

// What becomes of the changes of a book. `mayStay`: it can also stay open.
engine::SaveAnswer askWhetherToSave(Program &program, const engine::BookCloseRequest &request, bool mayStay);

} // namespace app
