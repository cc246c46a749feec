// Going from page to page, with the messages by which scripts learn of it.
//
// In this order: LeavePage, LeaveBackground when another one follows, and for another book LeaveBook,
// CloseWindow and LeaveApplication; then EnterApplication, OpenWindow, EnterBook, EnterBackground and
// EnterPage. When a handler goes to another page by itself, the rest of the messages is not sent: its own
// navigation has sent all that is true.
#pragma once

#include "app/shell/program.h"

#include <cstdint>

namespace app {

// All answer false after a failure. The script error is recorded, or has been shown.

// By the kinds of engine/core/navigation.h.
bool goToPageKind(Program &program, Viewer &viewer, uint16_t kind, uint32_t key = 0);
// A book, page or object, in this or another book.
bool goToPlace(Program &program, Viewer &viewer, engine::Value place);

// What ShowPage does besides.
struct PageChange {
    bool opensBook = false; // it is the first page of a book that has just been opened
    bool isNew = false;     // the page has just been made, and is told so
};
bool showPage(Program &program, Viewer &viewer, engine::Reference page, PageChange change = {});

// ---- The messages. False: one has ended everything that runs. ----

bool tellLeaving(Program &program, Viewer &viewer, bool background, bool book);
bool tellEnteringBook(Program &program, Viewer &viewer);
bool tellEnteringPage(Program &program, Viewer &viewer, bool background, bool isNew);

// The main viewer's messages when the program has started, between which its window appears.
void enterAtStart(Program &program);

} // namespace app
