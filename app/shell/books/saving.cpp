/*
 * Saves the book that a viewer shows, back into its own file or into another one, with which all
 * its windows then go on. Menu commands and the script routine meet in saveViewerBook, which
 * settles the path and chooses between saveAgain and saveUnder. Both try first, and ask the user
 * only when the engine's status names something to decide. After a copy the windows leave the old
 * book, the references are moved over, and only then does each window open the new file. A status
 * that is left in the local call record is reported at the end.
 */
#include "app/shell/books/saving.h"

#include "app/runtime/builtin.h"
#include "app/runtime/engine_calls.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/script_texts.h"
#include "app/shell/books/books.h"
#include "app/shell/books/hidden_view.h"
#include "app/shell/books/history.h"
#include "app/shell/books/pages.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/dialogs/dialogs.h"
#include "app/shell/input/cursors.h"
#include "app/shell/input/focus.h"
#include "app/shell/viewers/viewer_settings.h"
#include "app/shell/viewers/viewer_windows.h"
#include "data/default-handlers.h"
#include "engine/books/navigation.h"
#include "engine/clients/clients.h"
#include "engine/editing/focus.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/extensions/libraries.h"
#include "engine/status.h"
#include "engine/text/text.h"
#include "platform/files.h"
#include "utilities/files.h"

namespace app {

using engine::Reference;
namespace property = engine::property;
namespace status = engine::status;

namespace {

constexpr uint16_t olderSaveQuestion = 7019, replaceQuestion = 7003;

// The user does not want it, and knows why nothing is saved.
bool leaveUnsaved(Program &program, engine::CallRecord &own) {
    // Replaces the status that led to the question, so that saveViewerBook does not go on with
    // fileExists or oldVersion. The silent error is recorded before that.
    own.status = status::generalFailure;
    engine::setSilentError(program.runtime.call);
    return false;
}

// Writes the book to its own file. Programs of an older one's time can't read it any more then, unless the
// user leaves it as it is.
bool saveAgain(Program &program, Viewer &viewer, engine::CallRecord &own) {
    constexpr uint16_t convertQuestion = 7018;
    // The lambda holds this by reference. The first attempt is made without converting, and the
    // second one sees the user's answer.
    bool converts = false;
    const auto save = [&] {
        // Lasts for a single attempt, so the waiting cursor is gone before a question appears.
        const WaitCursor waiting(program);
        return CDBFILESAVE(own, viewer.instance, converts);
    };
    const auto saveOrTell = [&] { return callWithRetry(program.runtime, own, CallKind::saveBook, save); };
    if (saveOrTell()) return true;
    // Only this status leaves a choice. Any other one stays in the record for saveViewerBook to
    // report.
    if (own.status != status::oldVersion) return false;
    converts =
        showMessage(convertQuestion, platform::MB_YESNO | platform::MB_ICONQUESTION) == platform::IDYES;
    return converts ? saveOrTell() : leaveUnsaved(program, own);
}

// What a viewer shows of a book, to be found again in a copy of it.
struct Shown {
    Viewer *viewer;
    uint32_t page;
    std::optional<uint32_t> object; // none: another book describes the viewer
    bool isBackground;
    engine::ReferenceDetails focus;
    engine::MessageValue caret, scroll; // in its text, if it has one
    std::shared_ptr<engine::Selection> selection;
    std::shared_ptr<engine::UndoLog> undo;
};

// All that showInCopy needs is read before the viewer drops the book. Page, object and focus are
// kept by their ids, because references would still name the old book, while the ids are looked up
// again in the copy.
Shown leaveForCopy(Viewer &viewer) {
    engine::CallRecord own;
    // Selection and undo log are taken out of the instance here, and saveUnder puts them back
    // after the copy has been opened.
    Shown shown{.viewer = &viewer,
                .page = CDBQUERYVALUE(own, viewer.page).layerId,
                .isBackground = viewer.showsBackground,
                .focus = viewer.focus ? CDBQUERYVALUE(own, viewer.focus) : engine::ReferenceDetails(),
                .caret = CDBGETFOCUSPROP(own, viewer.instance, property::caretRange),
                .scroll = CDBGETFOCUSPROP(own, viewer.instance, property::scroll),
                .selection = engine::takeSelection(viewer.instance),
                .undo = engine::takeUndo(viewer.instance)};
    // An object of another book is not part of the copy. Its id is not noted then, and showInCopy
    // keeps the reference as it is.
    if (CDBSAMEVALUEP(viewer.object, viewer.book, engine::Sameness::book))
        shown.object = CDBQUERYVALUE(own, viewer.object).id;
    viewer.mouse.leaveForCopy(viewer);
    dropBookForCopy(viewer);
    return shown;
}

// Shows the same page again, with the focus and the caret where they were. Scripts notice nothing.
bool showInCopy(Program &program, const Shown &shown, engine::CallRecord &own, const std::string &path) {
    // False means that the book can't be opened or its page can't be shown. saveUnder then closes
    // the window, unless it is the one from which the book was saved.
    Viewer &viewer = *shown.viewer;
    const auto open = [&] { return CDBFILEOPEN(own, viewer.instance, path); };
    if (!callWithRetry(program.runtime, own, CallKind::openBook, open)) return false;
    const Reference book(CDBCREATEBOOKREF(own, {}, viewer.instance));
    keepBook(program, viewer,
             shown.object
                 ? Reference(CDBCREATEGRAPHICREF(own, book, engine::objectClass::Viewer, *shown.object))
                 : viewer.object);
    updateCaption(program, viewer);
    if (!viewPage(program, viewer, findPage(program, own, book, engine::pageKind::id, shown.page)))
        return false;
    showLevel(program, viewer, shown.isBackground);
    // Without a class nothing had the focus, and there is no caret to put back.
    if (!shown.focus.classId) return true;
    // An id is looked up on its own layer, so it must be known whether the focus was on the page
    // or on its background.
    const bool isOnPage = shown.focus.layerClass == engine::objectClass::Page;
    giveFocus(program, viewer,
              Reference(CDBCREATEGRAPHICREF(own, isOnPage ? viewer.page : viewer.background,
                                            shown.focus.classId, shown.focus.id)),
              TellEntering::later);
    // Comes after giveFocus, as these properties belong to the text that has the focus.
    CDBSETFOCUSPROP(own, viewer.instance, property::caretRange, shown.caret);
    CDBSETFOCUSPROP(own, viewer.instance, property::scroll, shown.scroll); // the caret may be out of sight
    return true;
}

// Writes the book to another file and goes on with that. A file that is there already is replaced when the
// user agrees.
bool saveUnder(Program &program, Viewer &viewer, engine::CallRecord &own, const std::string &path,
               const BookCopy &copy) {
    using Existing = BookCopy::Existing;
    // The lambda below refers to this record, so each agreement of the user holds for the next
    // attempt.
    engine::SaveAs how{.overwrite = copy.existing == Existing::replace, .asProgram = copy.asProgram};
    // A copy of the reference, as the viewer's own one changes when the new file is opened.
    const Reference old = viewer.book;
    const auto save = [&] {
        // Scripts may have opened another one while the user was asked.
        if (!viewer.shows(old)) return engine::fail(own, status::objectNotFound);
        const WaitCursor waiting(program);
        return CDBFILESAVEAS(own, viewer.instance, path, how);
    };
    // Each turn is one attempt, and a Yes lifts one obstacle. Say an older book is saved over a
    // file that exists: the first attempt fails with fileExists and sets overwrite, the second
    // fails with oldVersion and sets force, and the third can write.
    while (!callWithRetry(program.runtime, own, CallKind::saveBookAs, save)) {
        const bool exists = own.status == status::fileExists, isOlder = own.status == status::oldVersion;
        // With Existing::keep a file that is there ends the attempt without a question, and the
        // status goes back to the caller.
        const bool asks = exists ? copy.existing == Existing::ask : isOlder && !how.force;
        if (!asks) return false;
        const unsigned style = platform::MB_YESNO | platform::MB_ICONQUESTION;
        // No is the default here, because a Yes gives up the other file. The question about the
        // older version has Yes as its default.
        const int answer = exists ? showMessage(replaceQuestion, style | platform::MB_DEFBUTTON2, path)
                                  : showMessage(olderSaveQuestion, style, utilities::fileNameOf(path));
        if (answer != platform::IDYES) return leaveUnsaved(program, own);
        (exists ? how.overwrite : how.force) = true;
    }
    // A program file is written beside the book. The windows stay with the book they show.
    if (copy.asProgram) return true;
    // Every window of the book goes on with the copy, and so does what scripts know of it.
    const std::shared_ptr<const engine::TextStates> texts = engine::textStates(old);
    // All windows leave before the first one opens the copy, since continueInCopy has to come in
    // between.
    std::vector<Shown> windows;
    for (Viewer *const other : program.viewers.open())
        if (other->shows(old)) windows.push_back(leaveForCopy(*other));
    const std::vector<HiddenView *> hidden = HiddenView::leaveForCopy(old);
    // A failure to move the references is no failure to save, so it must not end up in the record
    // that is reported.
    engine::CallRecord ignored;
    const bool isSameBook = continueInCopy(ignored, old, path); // else references stay with the old one
    if (isSameBook) engine::keepTextStates(old, *texts);
    bool isContinued = viewer.isOpen(); // a header's editor is none of the windows and goes on below
    for (Shown &shown : windows) {
        const bool goesOn = showInCopy(program, shown, own, path);
        // The undo log goes on only if references were moved over. The selection is handed back in
        // either case.
        if (goesOn && isSameBook) engine::keepUndo(shown.viewer->instance, std::move(shown.undo));
        if (goesOn) engine::keepSelection(shown.viewer->instance, std::move(shown.selection));
        if (!goesOn || !isSameBook) forgetMouse(*shown.viewer);
        // The viewer that was saved from stays even if it can't go on, because saveViewerBook
        // still uses it. Other windows that fail are closed.
        if (shown.viewer == &viewer)
            isContinued = goesOn;
        else if (!goesOn)
            destroyWindow(program, *shown.viewer);
    }
    for (HiddenView *const view : hidden) view->goOn(path, isSameBook);
    return isContinued;
}

} // namespace

// Answers whether the book was saved. For a copy that is not a program file, the window must also
// go on with it. The path is taken by value, because the dialog may fill it in.
bool saveViewerBook(Program &program, Viewer &viewer, std::string path, const BookCopy &copy) {
    engine::CallRecord own;
    if (path.empty()) {
        const Reference book = viewer.book;
        path = CDBFILEPATH(own, viewer.instance);
        if (!askForFile(program, FilePurpose::save, path)) return false;
        // The viewer may have gone on to another book while the dialog was open, and that one must
        // not be written to the chosen path.
        if (!stillShows(program, viewer, book)) return false;
    }
    const std::string present = CDBFILEPATH(own, viewer.instance);
    // A script may name the book's own file and forbid replacing it. This goes to saveUnder, which
    // does not overwrite, instead of simply saving again.
    const bool isOwnFile = path == present && copy.existing != BookCopy::Existing::keep;
    if (isOwnFile && !CDBFILESTATUS(own, viewer.instance).readOnly &&
        !KnowsBookPassword(program.runtime, viewer.book, BookPassword::save))
        return false;
    // In its own place the book has its neighbours already. Elsewhere, whatever it needs beside it
    // and would miss is named in the error, before anything is written.
    const std::string missing = isOwnFile ? "" : engine::missingBeside(path, viewer.book);
    if (!missing.empty()) return refuse(program, errorNumber::neededBeside, std::string_view(missing));
    const bool isSaved =
        isOwnFile ? saveAgain(program, viewer, own) : saveUnder(program, viewer, own, path, copy);
    // The old path was read before saving, since the instance names the new file by now.
    if (isSaved && !copy.asProgram) renameInHistory(program, present, CDBFILEPATH(own, viewer.instance));
    // A failure without a status leaves nothing to report here.
    if (isSaved || !own.status) return isSaved;
    const bool isNoPlace = own.status == status::notFound; // for a file
    return refuse(program, isNoPlace ? errorNumber::notAFileName : own.status, std::string_view(path));
}

// ---- What scripts and menus do ----

namespace {

bool saveBook(Program &program) {
    Viewer &viewer = program.viewers.current();
    engine::CallRecord own;
    // Should the path be empty, the user is asked for one, as with saveBookAs.
    return saveViewerBook(program, viewer, CDBFILEPATH(own, viewer.instance));
}
bool saveBookAs(Program &program) {
    return saveViewerBook(program, program.viewers.current(), {});
}

// The script has decided beforehand about a file that exists, so the user is not asked about
// replacing it.
void saveAs(Runtime &runtime, std::string_view name, bool replaces, bool asProgram) {
    engine::CallRecord &call = runtime.call;
    platform::OpenFileRecord parsed;
    // OF_PARSE opens nothing. It only checks the name and completes it to a full path.
    if (name.empty() || OpenFile(name, parsed, platform::OF_PARSE) == platform::noFile)
        return CDBSETPLERR(call, errorNumber::notAFileName, name);
    std::string path = parsed.path;
    // "notes" becomes "notes.qvn", or "notes.exe" for a program file, while "notes.old" stays as
    // it is.
    if (utilities::extensionOf(path).empty()) path += asProgram ? ".exe" : ".qvn";
    const BookCopy how{replaces ? BookCopy::Existing::replace : BookCopy::Existing::keep, asProgram};
    Program &program = programOf(runtime);
    if (saveViewerBook(program, program.viewers.current(), path, how)) return keepOutcome(runtime);
    const uint16_t error = call.error.number;
    // These two are outcomes that a script can test. The error is taken back and a word put in its
    // place, while any other error stays and ends the routine.
    if (error != status::fileExists && error != status::readOnlyFile) return;
    CDBRESETPLERR(call);
    keepOutcome(runtime, error == status::fileExists ? outcomeWord::fileExists : outcomeWord::readOnly);
}

constexpr Binding routines[] = {{"saveAs", bind<saveAs>}};
constexpr Command commands[] = {
    {data::DefaultRoutine::SaveBook, doing<saveBook>},
    {data::DefaultRoutine::SaveBookAs, doing<saveBookAs>},
    {data::DefaultRoutine::SaveBookCompacted, doing<saveBookAs>}, // each new file is packed
};

} // namespace

extern constinit const Feature savingFeature{routines, commands};

} // namespace app
