#include "app/shell/books/books.h"

#include "app/runtime/engine_calls.h"
#include "app/runtime/library/programs.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/script_texts.h"
#include "app/shell/books/closing.h"
#include "app/shell/books/history.h"
#include "app/shell/books/pages.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/dialogs/dialogs.h"
#include "app/shell/input/cursors.h"
#include "app/shell/viewers/painting.h"
#include "app/shell/viewers/placement.h"
#include "app/shell/viewers/viewer_settings.h"
#include "app/shell/viewers/viewer_windows.h"
#include "data/default-handlers.h"
#include "engine/books/navigation.h"
#include "engine/clients/clients.h"
#include "engine/extensions/libraries.h"
#include "engine/status.h"
#include "platform/text.h"
#include "platform/windows.h"
#include "utilities/files.h"

namespace app {

using engine::BookCloseRequest;
using engine::Reference;
using engine::Value;
namespace property = engine::property;
namespace status = engine::status;

std::string titleOf(std::string_view path) {
    constexpr uint16_t untitled = 5037;
    return path.empty() ? textOrNumber(untitled) : std::string(utilities::fileNameOf(path));
}

bool stillShows(Program &program, const Viewer &viewer, const Reference &book) {
    return viewer.shows(book) || refuse(program, status::objectNotFound);
}

void forgetMouse(Viewer &viewer) {
    viewer.mouse.reset(viewer);
    program().dragging.forget(viewer);
}

void dropBook(Viewer &viewer) {
    forgetMouse(viewer);
    dropBookForCopy(viewer);
}

void dropBookForCopy(Viewer &viewer) {
    engine::CallRecord own;
    CDBVIEWNONE(own, viewer.instance);
    CDBFILECLOSE(own, viewer.instance, true);
    viewer.page = viewer.background = viewer.book = viewer.focus = {};
    viewer.selection = {};
}

// The viewer has this book now, and the window the settings of this viewer object.
void keepBook(Program &program, Viewer &viewer, Reference object) {
    engine::CallRecord own;
    viewer.book = Reference(CDBCREATEBOOKREF(own, {}, viewer.instance));
    viewer.object = std::move(object);
    if (&viewer == &program.viewers.main()) ++program.booksTaken;
    CDBREGISTERINSTWINDOW(own, viewer.instance, viewer.client, Value(viewer.object).word);
    if (&viewer == &program.viewers.current()) program.viewers.makeCurrent(viewer);
}

// ---- Opening ----

namespace {

bool refuseBook(Program &program, uint8_t code, std::string_view path) {
    constexpr uint16_t notAFileName = 4001, noSuchFile = 4002;
    switch (code) {
    case status::notFound: return refuse(program, notAFileName, path);
    case status::fileNotFound: return refuse(program, noSuchFile, path);
    case status::extensionUnusable:
        return refuse(program, errorNumber::extensionNotAdded, std::string_view(engine::refusedLibrary()));
    case status::generalFailure:
    case status::stoppedByUser: engine::setSilentError(program.runtime.call); return false;
    default: return refuse(program, code, path);
    }
}

// Opens the file, or makes a new book for an empty path. The call record has the status of a failure.
bool takeBook(Program &program, Viewer &viewer, engine::CallRecord &call, const std::string &path) {
    constexpr uint16_t barOfNewBooks = 803;
    const CallKind kind = path.empty() ? CallKind::newBook : CallKind::openBook;
    const bool isOpen = callWithRetry(program.runtime, call, kind, [&] {
        const WaitCursor waiting(program);
        return path.empty() ? CDBFILENEW(call, viewer.instance, program.settings.newPage, barOfNewBooks)
                            : CDBFILEOPEN(call, viewer.instance, path);
    });
    if (!isOpen) return false;
    const Reference book(CDBCREATEBOOKREF(call, {}, viewer.instance));
    if (!KnowsBookPassword(program.runtime, book, BookPassword::open)) {
        ResetScriptError(program.runtime);
        dropBook(viewer);
        return engine::fail(call, status::stoppedByUser);
    }
    Reference object = viewer.object;
    if (&viewer == &program.viewers.main()) {
        const auto main = static_cast<uint32_t>(CDBGETVALUE(call, book, property::mainViewer));
        object = Reference(CDBCREATEGRAPHICREF(call, book, engine::objectClass::Viewer, main));
    }
    keepBook(program, viewer, std::move(object));
    // Scripts may have changed books that nobody shows, and have done with them.
    engine::CallRecord own;
    callWithRetry(program.runtime, own, CallKind::general, [&] {
        return CDBCLEARBOOKREFS(
            own, [&](const BookCloseRequest &request) { return askWhetherToSave(program, request, false); });
    });
    return true;
}

} // namespace

bool shareBook(Program &program, Viewer &viewer, Value value) {
    engine::CallRecord own;
    const Viewer *const other = program.viewers.showing(value);
    const std::string path = CDBQUERYFILEPATH(own, value);
    const bool isOpen = callWithRetry(program.runtime, own, CallKind::openBook, [&] {
        return other ? CDBFILECLONE(own, viewer.instance, other->instance)
                     : CDBFILEOPEN(own, viewer.instance, path);
    });
    if (!isOpen) return refuseBook(program, own.status, path);
    keepBook(program, viewer, viewer.object);
    return true;
}

namespace {

// The main window takes the place that its new book wants, for the page that will be seen first.
void placeMain(Program &program, Viewer &viewer, const Reference &page) {
    readSettings(program, viewer);
    readMenuBar(program, viewer);
    if (&viewer != &program.viewers.main()) return;
    viewer.layout.pageSize = pageSizeOf(page);
    if (const auto description = describe(viewer.object)) {
        showStatusBar(viewer, description->readerStatusBar);
        placeWindow(program, viewer, *description);
        setState(program, viewer, static_cast<WindowState>(description->defaultState));
    }
}

bool showFirst(Program &program, Viewer &viewer, Reference page) {
    if (!page) {
        engine::CallRecord own;
        page = findPage(program, own, viewer.book, engine::pageKind::first);
        if (!page) return refuseBook(program, own.status, {});
    }
    placeMain(program, viewer, page);
    return viewPage(program, viewer, std::move(page));
}

// What a viewer showed before it went to another book.
struct Place {
    std::string path;
    uint32_t page;
};
// Nobody is told: it is as if nothing had happened.
void goBack(Program &program, Viewer &viewer, const Place &place) {
    engine::CallRecord own;
    const engine::ScriptError reason = program.runtime.call.error;
    if (viewer.book) dropBook(viewer);
    if (takeBook(program, viewer, own, place.path)) {
        Reference page = findPage(program, own, viewer.book, engine::pageKind::id, place.page);
        if (showFirst(program, viewer, std::move(page))) viewer.hasEnteredBook = true;
    } else if (takeBook(program, viewer, own, {})) {
        constexpr uint16_t newFileStarted = 7012;
        showMessage(newFileStarted, platform::MB_OK | platform::MB_ICONSTOP);
        showFirst(program, viewer, {});
    }
    program.runtime.call.error = reason;
}

} // namespace

bool openFirstBook(Program &program, Viewer &viewer, const std::string &path) {
    engine::CallRecord own;
    if (!takeBook(program, viewer, own, path)) return refuseBook(program, own.status, path);
    if (showFirst(program, viewer, {})) return true;
    dropBook(viewer); // another one takes its place
    return false;
}

namespace {

// What can't be opened is found out before the old book is closed. `page` becomes the first one, unless
// another is wanted.
bool tryToOpen(Program &program, Viewer &viewer, const std::string &path, Reference &page) {
    engine::CallRecord own;
    const Reference book(callWithRetry(program.runtime, own, CallKind::openBook,
                                       [&] { return CDBCREATEBOOKREF(own, path, viewer.instance); }));
    if (!book) return refuseBook(program, own.status, path);
    if (!KnowsBookPassword(program.runtime, book, BookPassword::open)) return false;
    if (!page) page = findPage(program, own, book, engine::pageKind::first);
    return page || refuseBook(program, own.status, path);
}

// The other windows of the main one's book go with it.
Closing leaving(Program &program, Viewer &viewer) {
    Closing closing{.windows = {}, .left = &viewer};
    if (&viewer != &program.viewers.main()) return closing;
    closing.windows = program.viewers.open();
    std::erase_if(closing.windows,
                  [&](const Viewer *other) { return other == &viewer || !other->shows(viewer.book); });
    return closing;
}

} // namespace

bool openIntoViewer(Program &program, Viewer &viewer, const std::string &path, Reference page,
                    const Transition *transition) {
    if (!path.empty() && !tryToOpen(program, viewer, path, page)) return false;
    engine::CallRecord own;
    const bool keepsMenu = CDBGETVALUE(own, viewer.book, property::keepMenuBar) != 0;
    const Place before{CDBFILEPATH(own, viewer.instance), CDBQUERYVALUE(own, viewer.page).layerId};
    if (!closeBooks(program, leaving(program, viewer))) return stopSilently(program);
    // Else a handler has closed it, or opened another book there.
    const auto isFree = [&] { return viewer.isOpen() && !viewer.book; };
    if (!isFree()) return true;
    // The system books go with the main book and come back with the next one.
    const bool isMain = &viewer == &program.viewers.main();
    if (isMain) program.runtime.systemBooks.suspend(program.runtime);
    if (!isFree()) return true;
    viewer.menu.isKept = keepsMenu;
    // A book that was never saved has no path, but it may be open in another viewer.
    const bool isOpen = path.empty() && page
                            ? shareBook(program, viewer, page)
                            : takeBook(program, viewer, own, path) || refuseBook(program, own.status, path);
    const bool wasLocked = viewer.screen.isLocked;
    lockScreen(program, viewer, true);
    if (transition) viewer.screen.transition = *transition;
    if (!isOpen || !showFirst(program, viewer, std::move(page))) {
        viewer.screen.transition.reset();
        goBack(program, viewer, before);
        lockScreen(program, viewer, wasLocked);
        if (isMain) program.runtime.systemBooks.resume(program.runtime);
        return false;
    }
    if (isMain && before.path.empty()) forgetInHistory(program, {}); // it was closed and can't be found again
    recordPage(program, viewer);
    const Reference opened = viewer.book;
    program.runtime.systemBooks.takeBound(program.runtime);
    if (isMain) program.runtime.systemBooks.resume(program.runtime);
    if (!viewer.shows(opened)) { // their handlers have closed it, or gone elsewhere
        lockScreen(program, viewer, wasLocked);
        return true;
    }
    if (!tellEntering(program, viewer,
                      {.opensBook = true, .opensWindow = isMain, .unlocksScreen = !wasLocked}))
        return false;
    if (isMain) showViewersOfBook(program);
    return !program.runtime.call.error;
}

// ---- What scripts and menus do ----

namespace {

bool newBook(Program &program) {
    return openIntoViewer(program, program.viewers.current(), {});
}
bool openBook(Program &program) {
    std::string path;
    return askForFile(program, FilePurpose::open, path) &&
           openIntoViewer(program, program.viewers.current(), bookToOpen(path));
}
// Lets the user choose a book or program, and starts it beside this one.
bool startAnother(Program &program) {
    std::string path;
    if (!askForFile(program, FilePurpose::run, path)) return false;
    const std::string extension = platform::AnsiLower(utilities::extensionOf(path));
    std::string line = '"' + path + '"';
    if (extension == ".qvn" || extension == ".sbk")
        line = '"' + GetModuleFileName(program.start.instance) + "\" " + line;
    StartProgram(program.runtime, line, false);
    return !program.runtime.call.error;
}
// The program ends when the running scripts have, unless the user wants to keep a changed book open.
bool requestExit(Program &program) {
    program.leaving.isWanted = true;
    PostMessage(program.viewers.main().frame, platform::WM_NULL); // the loop may be waiting for a message
    return true;
}

constexpr Command commands[] = {
    {data::DefaultRoutine::NewBook, doing<newBook>},
    {data::DefaultRoutine::OpenBook, doing<openBook>},
    {data::DefaultRoutine::RunBook, doing<startAnother>},
    {data::DefaultRoutine::RequestExit, doing<requestExit>},
};

} // namespace

extern constinit const Feature bookFeature{{}, commands};

} // namespace app
