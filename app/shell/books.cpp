/*
 * Opens, saves and closes the books of viewers, and puts the questions that come before changes
 * are lost. Leaving a book goes in steps: the questions, the saving of what was answered, then
 * dropBook, and takeBook when another one follows. Engine calls mostly report into a local call
 * record; its status is copied to the runtime's record where scripts have to see the error. While
 * a book is replaced the viewer has none for a moment, so paths and page positions are read before
 * dropBook.
 */
#include "app/shell/books.h"

#include "app/runtime/engine_calls.h"
#include "app/runtime/machine.h"
#include "app/runtime/script_texts.h"
#include "app/shell/boxes.h"
#include "app/shell/dialogs.h"
#include "app/shell/layout.h"
#include "app/shell/pages.h"
#include "app/shell/viewer_windows.h"
#include "engine/core/clients.h"
#include "engine/status.h"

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

// The engine asks this for each book with changes.
SaveAnswer askWhetherToSave(Program &program, const BookCloseRequest &request) {
    engine::CallRecord own;
    int64_t rule = CDBGETVALUE(own, request.book, property::saveonclose);
    // A book without a rule of its own follows the switch: with savesChanges off, unset counts as
    // never. An explicit always is not touched by the switch.
    if (rule == saveOnClose::unset && !program.runtime.switches.savesChanges) rule = saveOnClose::never;
    if (rule == saveOnClose::never) return SaveAnswer::discard;
    const std::string name = request.path.empty() ? textOrNumber(untitled) : fileNameOf(request.path);
    // This stands before the test for always, so that a read-only book gets the warning under that
    // rule too. The outcome is discard or cancel, never save.
    if (request.mode == BookCloseRequest::readOnly) {
        const int answer =
            showMessage(readOnlyWarning, platform::MB_OKCANCEL | platform::MB_ICONEXCLAMATION, name);
        return answer == platform::IDOK ? SaveAnswer::discard : SaveAnswer::cancel;
    }
    if (rule == saveOnClose::always) return SaveAnswer::save;
    const uint16_t question = request.mode == BookCloseRequest::older ? olderSaveQuestion : saveQuestion;
    switch (showMessage(question, platform::MB_YESNOCANCEL | platform::MB_ICONQUESTION, name)) {
    case platform::IDYES: return SaveAnswer::save;
    case platform::IDNO: return SaveAnswer::discard;
    // Cancel, and whatever else the box may return, keeps the book open.
    default: return SaveAnswer::cancel;
    }
}

// The same, but a book without a file gets one before it is saved. False: the user has cancelled.
bool askAboutChanges(Program &program, Viewer &viewer, bool allBooks) {
    const auto ask = [&](const BookCloseRequest &request) {
        const SaveAnswer answer = askWhetherToSave(program, request);
        // Only a book that is to be saved and has no path needs more work; the other answers go to
        // the engine as they are.
        if (answer != SaveAnswer::save || !request.path.empty()) return answer;
        // Discard means here that nothing is left to write: saveViewerBook has just put the
        // viewer's book into the file that the user chose.
        if (saveViewerBook(program, viewer, {})) return SaveAnswer::discard;
        // A running script gets the pending error itself. Outside of scripts nobody would pick it
        // up, so it is reported at once.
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
    // The box is left out when a script error is already recorded. In both cases the record is
    // emptied below, so that the failure doesn't stop a later script.
    if (!program.runtime.call.error) showError(own.status, platform::MB_OK | platform::MB_ICONSTOP);
    engine::CDBRESETPLERR(program.runtime.call); // the user knows, and no script has asked for this
    return false;
}

void dropBook(Viewer &viewer) {
    engine::CallRecord own;
    viewer.mouse.reset();
    CDBVIEWNONE(own, viewer.instance);
    CDBFILECLOSE(own, viewer.instance, true);
    // The references are emptied too, so that nothing in the viewer still points into the closed
    // book. takeBook sets the book and the object again; the page has to come from showPage.
    viewer.page = viewer.background = viewer.object = viewer.book = {};
}

} // namespace

bool mayLeaveBook(Program &program, Viewer &viewer) {
    engine::CallRecord own;
    return CDBFILESTATUS(own, viewer.instance).shared ||
           (askAboutChanges(program, viewer, false) && saveAsAnswered(program));
}

std::string titleOf(Program &, const Viewer &viewer) {
    engine::CallRecord own;
    const std::string path = CDBFILEPATH(own, viewer.instance);
    return path.empty() ? textOrNumber(untitled) : fileNameOf(path);
}

// ---- Opening ----

bool takeBook(Program &program, Viewer &viewer, engine::CallRecord &call, const std::string &path) {
    // The kind goes along to callWithRetry, while the same test on the path picks the engine call
    // below, so the two must agree.
    const CallKind kind = path.empty() ? CallKind::newBook : CallKind::openBook;
    const bool isOpen = callWithRetry(program.runtime, call, kind, [&] {
        return path.empty() ? CDBFILENEW(call, viewer.instance, program.settings.newPage)
                            : CDBFILEOPEN(call, viewer.instance, path);
    });
    if (!isOpen) return false;
    // The empty path stands for the book that the instance has just opened, which also works for a
    // new book without a file.
    viewer.book = Reference(CDBCREATEBOOKREF(call, {}, viewer.instance));
    // The password is asked for when the file is already open, so a refusal has to close it again.
    // The script error is reset, and the caller learns of the refusal by the status alone.
    if (!KnowsBookPassword(program.runtime, viewer.book, BookPassword::open)) {
        ResetScriptError(program.runtime);
        dropBook(viewer);
        return engine::fail(call, status::stoppedByUser);
    }
    // The book names its main viewer by a number. The reference made from that is what the window
    // is registered with, so the book has to be open and accepted first.
    const auto main = static_cast<uint32_t>(CDBGETVALUE(call, viewer.book, property::mainViewer));
    viewer.object = Reference(CDBCREATEGRAPHICREF(call, viewer.book, engine::objectClass::Viewer, main));
    CDBREGISTERINSTWINDOW(call, viewer.instance, viewer.client, Value(viewer.object).word);
    // The viewer was current before, but with another book and object, so it is made current once
    // more with the new ones.
    if (&viewer == &program.viewers.current()) program.viewers.makeCurrent(viewer);
    readDescription(program, viewer);
    // At the start they wait for the first page.
    if (program.phase == Program::Phase::running) program.runtime.systemBooks.takeBound(program.runtime);
    return true;
}

bool openIntoViewer(Program &program, Viewer &viewer, const std::string &path, Reference page) {
    engine::CallRecord &call = program.runtime.call;
    engine::CallRecord own;
    // A book that can't be opened is found out before the old one is closed.
    Reference next;
    if (!path.empty()) {
        next = Reference(callWithRetry(program.runtime, own, CallKind::openBook,
                                       [&] { return CDBCREATEBOOKREF(own, path, viewer.instance); }));
        if (!next) {
            engine::CDBSETPLERR(call, own.status, std::string_view(path));
            return false;
        }
    }
    // Saving comes before the scripts are told. If either step refuses, the old book has not been
    // dropped yet and nothing needs to be restored.
    const bool goes = mayLeaveBook(program, viewer) && tellLeaving(program, viewer, true, true);
    if (!goes) {
        // A script has to learn by an error that the book was not opened. For other callers the
        // false result is enough.
        if (program.runtime.machine->isInScript()) engine::setSilentError(call);
        return false;
    }
    // This is read before dropBook, since the instance has no file afterwards. It is empty for a
    // book that was never saved.
    const std::string before = CDBFILEPATH(own, viewer.instance);
    if (&viewer == &program.viewers.main()) closeOtherViewers(program, viewer);
    dropBook(viewer);
    if (!takeBook(program, viewer, own, path)) {
        engine::CDBSETPLERR(call, own.status, std::string_view(path));
        engine::CallRecord again;
        // The old file is tried first, and a new book only when that fails too. If b can't be
        // opened in place of a, the viewer gets a again; if a has gone as well, it gets an empty
        // book. A second record is used, so these tries don't overwrite the status of the first
        // failure.
        if (!takeBook(program, viewer, again, before)) takeBook(program, viewer, again, {});
        // The wanted page belongs to the book that could not be opened, so the first page of the
        // substitute is shown.
        page = {};
    }
    if (!page) page = Reference(CDBCREATEPAGEREF(own, viewer.book, engine::pageKind::first));
    // The error recorded above makes the result false even when the old book is shown again
    // without trouble.
    return page && showPage(program, viewer, std::move(page), {.opensBook = true}) && !call.error;
}

// ---- Saving ----

namespace {

// Writes the book to its own file. Programs of an older one's time can't read it any more then, unless the
// user leaves it as it is.
bool saveAgain(Program &program, Viewer &viewer, engine::CallRecord &own) {
    constexpr uint16_t convertQuestion = 7018;
    bool converts = false;
    // `converts` is captured by reference, so the second call of the same lambda runs with the
    // user's answer.
    const auto save = [&] { return CDBFILESAVE(own, viewer.instance, converts); };
    const auto saveOrTell = [&] { return callWithRetry(program.runtime, own, CallKind::saveBook, save); };
    if (saveOrTell()) return true;
    // Other failures are left in `own` for saveViewerBook, which records them.
    if (own.status != status::oldVersion) return false;
    converts =
        showMessage(convertQuestion, platform::MB_YESNO | platform::MB_ICONQUESTION) == platform::IDYES;
    if (converts) return saveOrTell();
    own.status = status::generalFailure; // the user knows why
    engine::setSilentError(program.runtime.call);
    return false;
}

// Writes the book to another file and goes on with that. A file that is there already is replaced when the
// user agrees.
bool saveUnder(Program &program, Viewer &viewer, engine::CallRecord &own, const std::string &path,
               const BookCopy &copy) {
    using Existing = BookCopy::Existing;
    // Overwriting is allowed from the start only when the caller has chosen to replace; otherwise
    // the first try finds out whether the file exists.
    engine::SaveAs how{.overwrite = copy.existing == Existing::replace, .asProgram = copy.asProgram};
    const auto save = [&] { return CDBFILESAVEAS(own, viewer.instance, path, how); };
    // Each Yes lifts one obstacle and the save is tried again. For a file that exists and is of an
    // older version, the first try may end with fileExists, the second with oldVersion, and the
    // third writes.
    while (!callWithRetry(program.runtime, own, CallKind::saveBookAs, save)) {
        const bool exists = own.status == status::fileExists, isOlder = own.status == status::oldVersion;
        // The loop gives up on any other status, on an existing file when the caller didn't want a
        // question, and on an old version that was already forced.
        if ((!exists && !isOlder) || (exists && copy.existing != Existing::ask) || (isOlder && how.force))
            return false;
        const unsigned style = platform::MB_YESNO | platform::MB_ICONQUESTION;
        // No is the default button for replacing, because a hasty Enter would otherwise destroy
        // the other file.
        const int answer = exists ? showMessage(replaceQuestion, style | platform::MB_DEFBUTTON2, path)
                                  : showMessage(olderSaveQuestion, style, fileNameOf(path));
        if (answer != platform::IDYES) return false;
        (exists ? how.overwrite : how.force) = true;
    }
    // A copy made as a program is only written; the viewer stays with the book it has.
    if (copy.asProgram) return true;
    // References into the old book are of no use in the new file, so the page is carried over by
    // its position, which must be read before dropBook empties viewer.page.
    const int position = CDBQUERYVALUE(own, viewer.page).position;
    dropBook(viewer);
    if (!takeBook(program, viewer, own, path)) return false;
    Reference page(CDBCREATEPAGEREF(own, viewer.book, engine::pageKind::position, position));
    const Program::Phase phase = std::exchange(program.phase, Program::Phase::starting);
    const bool isShown = page && showPage(program, viewer, std::move(page)); // nobody has left it
    // The phase is put back whether or not the page could be shown.
    program.phase = phase;
    return isShown;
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
    // The extension is settled before the comparison below, which decides between writing the
    // present file and going on with another one.
    path = withBookExtension(path);
    const bool isSaved =
        path == present ? saveAgain(program, viewer, own) : saveUnder(program, viewer, own, path, copy);
    // saveUnder can also fail without a status, as when only the page can't be shown; then there
    // is nothing to record here.
    if (isSaved || !own.status) return isSaved;
    engine::CDBSETPLERR(program.runtime.call, own.status, std::string_view(path));
    return false;
}

// ---- Leaving ----

namespace {

bool closeAskedBooks(Program &program) {
    Viewer &main = program.viewers.main();
    // Scripts are told before anything is written, so when they refuse, no file has changed.
    if (!tellLeaving(program, main, true, true) || !saveAsAnswered(program)) return false;
    closeOtherViewers(program, main);
    program.phase = Program::Phase::closing;
    dropBook(main);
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
    // The result is not used: the session ends even if a book could not be saved.
    if (ends)
        closeAskedBooks(program);
    else
        CDBMULTISAVE(own, false);
}

} // namespace app
