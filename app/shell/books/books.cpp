#include "app/shell/books/books.h"

#include "app/runtime/builtin.h"
#include "app/runtime/engine_calls.h"
#include "app/runtime/library/programs.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/script_texts.h"
#include "app/shell/books/pages.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/dialogs/dialogs.h"
#include "app/shell/input/cursors.h"
#include "app/shell/viewers/layout.h"
#include "app/shell/viewers/painting.h"
#include "app/shell/viewers/placement.h"
#include "app/shell/viewers/viewer_settings.h"
#include "app/shell/viewers/viewer_windows.h"
#include "engine/books/navigation.h"
#include "engine/clients/clients.h"
#include "engine/editing/focus.h"
#include "engine/status.h"
#include "platform/files.h"
#include "platform/text.h"
#include "platform/windows.h"
#include "utilities/files.h"

namespace app {

using engine::BookCloseRequest;
using engine::Reference;
using engine::SaveAnswer;
using engine::Value;
namespace property = engine::property;
namespace status = engine::status;

namespace {

constexpr uint16_t saveQuestion = 7001, olderSaveQuestion = 7019, readOnlyWarning = 7013,
                   replaceQuestion = 7003;
constexpr uint16_t untitled = 5037;

// What the book itself says about saving its changes when it closes.
namespace saveOnClose {
constexpr int64_t unset = 0, always = 1, never = 2;
}

// Who saves must know the password for that, if there is one.
SaveAnswer saveIfAllowed(Program &program, Value book) {
    if (KnowsBookPassword(program.runtime, book, BookPassword::save)) return SaveAnswer::save;
    ResetScriptError(program.runtime);
    return SaveAnswer::cancel;
}

// The engine asks this for each book with changes. Only the main viewer's can stay open instead.
SaveAnswer askWhetherToSave(Program &program, const BookCloseRequest &request, bool mayStay) {
    engine::CallRecord own;
    int64_t rule = CDBGETVALUE(own, request.book, property::saveonclose);
    if (rule == saveOnClose::unset && !program.runtime.switches.savesChanges) rule = saveOnClose::never;
    if (rule == saveOnClose::never) return SaveAnswer::discard;
    const std::string name =
        request.path.empty() ? textOrNumber(untitled) : std::string(utilities::fileNameOf(request.path));
    if (request.mode == BookCloseRequest::readOnly) {
        const int answer =
            showMessage(readOnlyWarning, platform::MB_OKCANCEL | platform::MB_ICONEXCLAMATION, name);
        return answer == platform::IDOK ? SaveAnswer::discard : SaveAnswer::cancel;
    }
    if (rule == saveOnClose::always) return saveIfAllowed(program, request.book);
    const uint16_t question = request.mode == BookCloseRequest::older ? olderSaveQuestion : saveQuestion;
    const unsigned buttons = mayStay ? platform::MB_YESNOCANCEL : platform::MB_YESNO;
    switch (showMessage(question, buttons | platform::MB_ICONQUESTION, name)) {
    case platform::IDYES: return saveIfAllowed(program, request.book);
    case platform::IDNO: return SaveAnswer::discard;
    default: return SaveAnswer::cancel;
    }
}

Viewer *whoShows(Program &program, Value book) {
    const std::vector<Viewer *> open = program.viewers.open();
    const auto found = std::ranges::find_if(open, [&](const Viewer *viewer) { return viewer->shows(book); });
    return found == open.end() ? nullptr : *found;
}

// The same, but a book without a file gets one before it is saved. False: the user has cancelled.
bool askAboutChanges(Program &program, Viewer &viewer, bool allBooks) {
    const bool isMain = &viewer == &program.viewers.main();
    const auto ask = [&](const BookCloseRequest &request) {
        const SaveAnswer answer = askWhetherToSave(program, request, isMain);
        if (answer != SaveAnswer::save || !request.path.empty()) return answer;
        Viewer *const shown = whoShows(program, request.book);
        if (shown && saveViewerBook(program, *shown, {})) return SaveAnswer::discard;
        if (!program.runtime.machine->isInScript()) ReportPendingScriptError(program.runtime);
        return SaveAnswer::cancel;
    };
    engine::CallRecord own;
    return CDBQUERYMULTISAVE(own, viewer.instance, allBooks, ask);
}

// Does what was answered. A book that can't be saved stays open.
bool saveAsAnswered(Program &program) {
    engine::CallRecord own;
    if (callWithRetry(program.runtime, own, CallKind::general, [&] { return CDBMULTISAVE(own, true); }))
        return true;
    if (!program.runtime.call.error) showError(own.status, platform::MB_OK | platform::MB_ICONSTOP);
    engine::CDBRESETPLERR(program.runtime.call); // the user knows, and no script has asked for this
    return false;
}

void dropBook(Viewer &viewer) {
    engine::CallRecord own;
    viewer.mouse.reset(viewer);
    CDBVIEWNONE(own, viewer.instance);
    CDBFILECLOSE(own, viewer.instance, true);
    viewer.page = viewer.background = viewer.book = viewer.focus = {};
}

// The viewer has this book now, and the window the settings of this viewer object.
void keepBook(Program &program, Viewer &viewer, Reference object) {
    engine::CallRecord own;
    viewer.book = Reference(CDBCREATEBOOKREF(own, {}, viewer.instance));
    viewer.object = std::move(object);
    CDBREGISTERINSTWINDOW(own, viewer.instance, viewer.client, Value(viewer.object).word);
    if (&viewer == &program.viewers.current()) program.viewers.makeCurrent(viewer);
}

} // namespace

bool mayLeaveBook(Program &program, Viewer &viewer) {
    engine::CallRecord own;
    return CDBFILESTATUS(own, viewer.instance).shared ||
           (askAboutChanges(program, viewer, false) && saveAsAnswered(program));
}

std::string titleOf(const Viewer &viewer) {
    engine::CallRecord own;
    const std::string path = CDBFILEPATH(own, viewer.instance);
    return path.empty() ? textOrNumber(untitled) : std::string(utilities::fileNameOf(path));
}

// ---- Opening ----

namespace {

bool refuseBook(Program &program, uint8_t code, std::string_view path) {
    constexpr uint16_t notAFileName = 4001, noSuchFile = 4002;
    switch (code) {
    case status::notFound: return refuse(program, notAFileName, path);
    case status::fileNotFound: return refuse(program, noSuchFile, path);
    case status::generalFailure:
    case status::stoppedByUser: engine::setSilentError(program.runtime.call); return false;
    default: return refuse(program, code, path);
    }
}

// Opens the file, or makes a new book for an empty path. The call record has the status of a failure.
bool takeBook(Program &program, Viewer &viewer, engine::CallRecord &call, const std::string &path) {
    const CallKind kind = path.empty() ? CallKind::newBook : CallKind::openBook;
    const bool isOpen = callWithRetry(program.runtime, call, kind, [&] {
        const WaitCursor waiting(program);
        return path.empty() ? CDBFILENEW(call, viewer.instance, program.settings.newPage)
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
    // At the start they wait for the first page.
    if (program.phase == Program::Phase::running) program.runtime.systemBooks.takeBound(program.runtime);
    return true;
}

} // namespace

bool shareBook(Program &program, Viewer &viewer, Value value) {
    engine::CallRecord own;
    const Viewer *const other = whoShows(program, value);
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

// Scripts learn that the book closes, with the windows that go with it, and what has been answered about
// changes is done. False: it stays open.
bool leaveBook(Program &program, Viewer &viewer, const std::vector<Viewer *> &others) {
    for (Viewer *const other : others) tellClosing(program, *other);
    const bool goes = tellLeaving(program, viewer, true, true) && saveAsAnswered(program);
    for (Viewer *const other : others) goes ? destroyWindow(program, *other) : void(other->isClosing = false);
    if (goes) dropBook(viewer);
    return goes;
}

// The windows that close when the book of the main one does, or all that there are.
std::vector<Viewer *> whoCloses(Program &program, bool allBooks) {
    Viewer &main = program.viewers.main();
    std::vector<Viewer *> others = program.viewers.open();
    std::erase_if(others, [&](const Viewer *other) {
        return other == &main || !(allBooks || other->shows(main.book));
    });
    others = withDependents(program, others);
    if (std::erase(others, &main)) setParent(program, main, {});
    return others;
}

// The main window takes the place that its new book wants, for the page that will be seen first.
void placeMain(Program &program, Viewer &viewer, const Reference &page) {
    readSettings(program, viewer);
    if (&viewer != &program.viewers.main()) return;
    viewer.pageSize = pageSizeOf(page);
    if (const auto description = describe(viewer.object)) {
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
    return takeBook(program, viewer, own, path) ? showFirst(program, viewer, {})
                                                : refuseBook(program, own.status, path);
}

namespace {

// What can't be opened is found out before the old book is closed. `page` becomes the first one, unless
// another is wanted.
bool canOpen(Program &program, Viewer &viewer, const std::string &path, Reference &page) {
    engine::CallRecord own;
    const Reference book(callWithRetry(program.runtime, own, CallKind::openBook,
                                       [&] { return CDBCREATEBOOKREF(own, path, viewer.instance); }));
    if (!book) return refuseBook(program, own.status, path);
    if (!KnowsBookPassword(program.runtime, book, BookPassword::open)) return false;
    if (!page) page = findPage(program, own, book, engine::pageKind::first);
    return page || refuseBook(program, own.status, path);
}

// Closes the book of a viewer, with the windows that go with that of the main one. False: the user, or a
// handler, wants to keep it.
bool closeForAnother(Program &program, Viewer &viewer) {
    const bool isMain = &viewer == &program.viewers.main();
    const std::vector<Viewer *> others = isMain ? whoCloses(program, false) : std::vector<Viewer *>();
    const auto mayClose = [&](Viewer *other) {
        return other->shows(viewer.book) || mayLeaveBook(program, *other);
    };
    engine::CallRecord own;
    const bool isShared = CDBFILESTATUS(own, viewer.instance).shared && !isMain;
    return std::ranges::all_of(others, mayClose) && (isShared || askAboutChanges(program, viewer, false)) &&
           leaveBook(program, viewer, others);
}

} // namespace

bool openIntoViewer(Program &program, Viewer &viewer, const std::string &path, Reference page) {
    if (!path.empty() && !canOpen(program, viewer, path, page)) return false;
    engine::CallRecord own;
    const Place before{CDBFILEPATH(own, viewer.instance), CDBQUERYVALUE(own, viewer.page).layerId};
    if (!closeForAnother(program, viewer)) {
        if (program.runtime.machine->isInScript()) engine::setSilentError(program.runtime.call);
        return false;
    }
    // A book that was never saved has no path, but it may be open in another viewer.
    const bool isOpen = path.empty() && page
                            ? shareBook(program, viewer, page)
                            : takeBook(program, viewer, own, path) || refuseBook(program, own.status, path);
    const bool wasLocked = viewer.isLocked;
    lockScreen(program, viewer, true);
    if (!isOpen || !showFirst(program, viewer, std::move(page))) {
        goBack(program, viewer, before);
        lockScreen(program, viewer, wasLocked);
        return false;
    }
    const bool isMain = &viewer == &program.viewers.main();
    if (!tellEntering(program, viewer,
                      {.opensBook = true, .opensWindow = isMain, .unlocksScreen = !wasLocked}))
        return false;
    if (isMain) showViewersOfBook(program);
    return !program.runtime.call.error;
}

// ---- Saving ----

namespace {

// Writes the book to its own file. Programs of an older one's time can't read it any more then, unless the
// user leaves it as it is.
bool saveAgain(Program &program, Viewer &viewer, engine::CallRecord &own) {
    constexpr uint16_t convertQuestion = 7018;
    bool converts = false;
    const auto save = [&] {
        const WaitCursor waiting(program);
        return CDBFILESAVE(own, viewer.instance, converts);
    };
    const auto saveOrTell = [&] { return callWithRetry(program.runtime, own, CallKind::saveBook, save); };
    if (saveOrTell()) return true;
    if (own.status != status::oldVersion) return false;
    converts =
        showMessage(convertQuestion, platform::MB_YESNO | platform::MB_ICONQUESTION) == platform::IDYES;
    if (converts) return saveOrTell();
    own.status = status::generalFailure; // the user knows why
    engine::setSilentError(program.runtime.call);
    return false;
}

// What a viewer shows of a book, to be found again in a copy of it.
struct Shown {
    Viewer *viewer;
    uint32_t page, object;
    engine::ReferenceDetails focus;
};

Shown leaveForCopy(Viewer &viewer) {
    engine::CallRecord own;
    const Shown shown{&viewer, CDBQUERYVALUE(own, viewer.page).layerId, CDBQUERYVALUE(own, viewer.object).id,
                      viewer.focus ? CDBQUERYVALUE(own, viewer.focus) : engine::ReferenceDetails()};
    dropBook(viewer);
    return shown;
}

// Shows the same page again, with the focus where it was. Scripts notice nothing.
bool showInCopy(Program &program, const Shown &shown, engine::CallRecord &own, const std::string &path) {
    Viewer &viewer = *shown.viewer;
    const auto open = [&] { return CDBFILEOPEN(own, viewer.instance, path); };
    if (!callWithRetry(program.runtime, own, CallKind::openBook, open)) return false;
    const Reference book(CDBCREATEBOOKREF(own, {}, viewer.instance));
    keepBook(program, viewer,
             Reference(CDBCREATEGRAPHICREF(own, book, engine::objectClass::Viewer, shown.object)));
    updateCaption(program, viewer);
    if (!viewPage(program, viewer, findPage(program, own, book, engine::pageKind::id, shown.page)))
        return false;
    constexpr uint16_t isEdited = 2;
    if (shown.focus.classId)
        CDBSETFOCUS(own, viewer.instance, engine::focusKindFor(shown.focus), shown.focus.id, isEdited);
    return true;
}

// Writes the book to another file and goes on with that. A file that is there already is replaced when the
// user agrees.
bool saveUnder(Program &program, Viewer &viewer, engine::CallRecord &own, const std::string &path,
               const BookCopy &copy) {
    using Existing = BookCopy::Existing;
    engine::SaveAs how{.overwrite = copy.existing == Existing::replace, .asProgram = copy.asProgram};
    const auto save = [&] {
        const WaitCursor waiting(program);
        return CDBFILESAVEAS(own, viewer.instance, path, how);
    };
    while (!callWithRetry(program.runtime, own, CallKind::saveBookAs, save)) {
        const bool exists = own.status == status::fileExists, isOlder = own.status == status::oldVersion;
        if ((!exists && !isOlder) || (exists && copy.existing != Existing::ask) || (isOlder && how.force))
            return false;
        const unsigned style = platform::MB_YESNO | platform::MB_ICONQUESTION;
        const int answer = exists ? showMessage(replaceQuestion, style | platform::MB_DEFBUTTON2, path)
                                  : showMessage(olderSaveQuestion, style, utilities::fileNameOf(path));
        if (answer != platform::IDYES) return false;
        (exists ? how.overwrite : how.force) = true;
    }
    if (copy.asProgram) return true;
    // Every window of the book goes on with the copy, and so does what scripts know of it.
    const Reference old = viewer.book;
    std::vector<Shown> windows;
    for (Viewer *const other : program.viewers.open())
        if (other->shows(old)) windows.push_back(leaveForCopy(*other));
    engine::CallRecord ignored; // without it, references stay with the old book
    continueInCopy(ignored, old, path);
    bool isContinued = false;
    for (const Shown &shown : windows) {
        const bool goesOn = showInCopy(program, shown, own, path);
        if (shown.viewer == &viewer)
            isContinued = goesOn;
        else if (!goesOn)
            destroyWindow(program, *shown.viewer);
    }
    return isContinued;
}

} // namespace

bool saveViewerBook(Program &program, Viewer &viewer, std::string path, const BookCopy &copy) {
    engine::CallRecord own;
    const std::string present = CDBFILEPATH(own, viewer.instance);
    if (path.empty()) {
        std::string chosen = present;
        if (!askForFile(program, FilePurpose::save, chosen)) return false;
        path = chosen;
    }
    path = withBookExtension(path);
    const bool isSaved =
        path == present ? saveAgain(program, viewer, own) : saveUnder(program, viewer, own, path, copy);
    return isSaved || !own.status ? isSaved : refuse(program, own.status, std::string_view(path));
}

// ---- Leaving ----

namespace {

bool closeAskedBooks(Program &program) {
    if (!leaveBook(program, program.viewers.main(), whoCloses(program, true))) return false;
    program.phase = Program::Phase::closing;
    return true;
}

} // namespace

bool askAboutAllBooks(Program &program) {
    return askAboutChanges(program, program.viewers.main(), true);
}
bool closeAllBooks(Program &program) {
    return askAboutAllBooks(program) && closeAskedBooks(program);
}
void endSession(Program &program, bool ends) {
    engine::CallRecord own;
    if (ends)
        closeAskedBooks(program);
    else
        CDBMULTISAVE(own, false);
}

// ---- What scripts and menus do ----

namespace {

bool newBook(Program &program) {
    return openIntoViewer(program, program.viewers.current(), {});
}
bool openBook(Program &program) {
    std::string path;
    return askForFile(program, FilePurpose::open, path) &&
           openIntoViewer(program, program.viewers.current(), withBookExtension(path));
}
bool saveBook(Program &program) {
    Viewer &viewer = program.viewers.current();
    engine::CallRecord own;
    return saveViewerBook(program, viewer, CDBFILEPATH(own, viewer.instance));
}
bool saveBookAs(Program &program) {
    return saveViewerBook(program, program.viewers.current(), {});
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
    program.wantsToLeave = true;
    PostMessage(program.viewers.main().frame, platform::WM_NULL); // the loop may be waiting for a message
    return true;
}

void saveAs(Runtime &runtime, std::string_view name, bool replaces, bool asProgram) {
    engine::CallRecord &call = runtime.call;
    platform::OpenFileRecord parsed;
    if (name.empty() || OpenFile(name, parsed, platform::OF_PARSE) == platform::noFile)
        return CDBSETPLERR(call, errorNumber::notAFileName, name);
    std::string path = parsed.path;
    if (utilities::extensionOf(path).empty()) path += asProgram ? ".exe" : ".qvn";
    const BookCopy how{replaces ? BookCopy::Existing::replace : BookCopy::Existing::keep, asProgram};
    Program &program = programOf(runtime);
    if (saveViewerBook(program, program.viewers.current(), path, how)) return keepOutcome(runtime);
    const uint16_t error = call.error.number;
    const bool isNoPlace = error == status::notFound; // for a file
    if (!isNoPlace && error != status::fileExists && error != status::readOnlyFile) return;
    CDBRESETPLERR(call);
    if (isNoPlace) return CDBSETPLERR(call, errorNumber::notAFileName, name);
    keepOutcome(runtime, error == status::fileExists ? outcomeWord::fileExists : outcomeWord::readOnly);
}

constexpr Binding routines[] = {bind<builtin::saveAs, saveAs>};
constexpr Command commands[] = {
    {data::DefaultRoutine::NewBook, doing<newBook>},
    {data::DefaultRoutine::OpenBook, doing<openBook>},
    {data::DefaultRoutine::SaveBook, doing<saveBook>},
    {data::DefaultRoutine::SaveBookAs, doing<saveBookAs>},
    {data::DefaultRoutine::RunBook, doing<startAnother>},
    {data::DefaultRoutine::RequestExit, doing<requestExit>},
};

} // namespace

extern constinit const Feature bookFeature{routines, commands};

} // namespace app
