// Going from page to page, with the messages by which scripts learn of it.
//
// In this order: LeavePage, LeaveBackground when another one follows, and for another book LeaveBook,
// CloseWindow and LeaveApplication; then EnterApplication, OpenWindow, EnterBook, EnterBackground and
// EnterPage. When a handler goes to another page by itself, the rest of the messages is not sent: its own
// navigation has sent all that is true.
#pragma once

#include "app/shell/program.h"
#include "app/shell/viewers/transitions.h"

#include <cstdint>

namespace app {

// All answer false after a failure. The script error is recorded, or has been shown.

// By the kinds of engine/books/navigation.h.
bool goToPageKind(Program &program, Viewer &viewer, uint16_t kind, uint32_t key = 0);
// A book, page or object, in this or another book; perhaps by an effect.
bool goToPlace(Program &program, Viewer &viewer, engine::Value place, const Transition *transition = nullptr);

// Leaves the page that is shown for another one. A new one is told that it has been made.
bool showPage(Program &program, Viewer &viewer, engine::Reference page, bool isNew = false,
              const Transition *transition = nullptr);

// The page with its background, or the background alone, where scripts can draw then. Turning the page brings
// the page back.
bool showLevel(Program &program, Viewer &viewer, bool background);

// By the kinds of engine/books/navigation.h, in any book. Empty with a status: there is none.
engine::Reference findPage(Program &program, engine::CallRecord &call, engine::Value book, uint16_t kind,
                           platform::MessageValue key = {});

// Takes the page out of its book, with all that lies on it, and shows another one before. Its background goes
// as well when no other page has it. When it can't be brought to the clipboard it stays, and is shown again.
bool removeShownPage(Program &program, Viewer &viewer, bool toClipboard = false);

// ---- Its parts, for a book that is closed and another one that has been opened ----

bool viewPage(Program &program, Viewer &viewer, engine::Reference page,
              const Transition *transition = nullptr); // without a message
bool tellLeaving(Program &program, Viewer &viewer, bool background, bool book);

// What is new to scripts about the page that a viewer shows.
struct PageChange {
    bool opensBook = false;     // it is the first of a book that has just been opened here
    bool opensWindow = false;   // and the viewer has just been opened, too; the main one opens with its book
    bool unlocksScreen = false; // nobody shall see the page before scripts know of the book
    bool changesBackground = false;
    bool isNew = false;
    engine::Reference button = {}; // which had the keys on the page before
};
bool tellEntering(Program &program, Viewer &viewer, PageChange change);

// The main viewer's messages when the program has started, between which its window appears.
void enterAtStart(Program &program);

} // namespace app
