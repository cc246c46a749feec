/*
 * Asks about changed books, tells scripts, saves, and closes windows and books, in that order, so
 * that a refusal at any step leaves everything open. closeBooks runs these steps for a Closing,
 * which says which windows go, which viewer only loses its book, and whether the program ends.
 * Answers are collected in program.answeredBooks; the saving step asks through the same callback
 * as the first round and finds them there. closeBooks forgets its own answers when it returns,
 * while those of askAboutAllBooks wait for endSession.
 */
#include "app/shell/books/closing.h"

#include "app/runtime/engine_calls.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/script_errors.h"
#include "app/runtime/script_texts.h"
#include "app/shell/books/books.h"
#include "app/shell/books/pages.h"
#include "app/shell/books/saving.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/input/cursors.h"
#include "app/shell/program.h"
#include "app/shell/viewers/placement.h"
#include "app/shell/viewers/viewer_windows.h"
#include "engine/clients/after_call.h"
#include "engine/status.h"
#include "platform/files.h"
#include "utilities/files.h"

#include <algorithm>

namespace app {

using engine::BookCloseRequest;
using engine::Reference;
using engine::SaveAnswer;
using engine::Value;

// ---- Questions ----

namespace {

// What the book itself says about saving its changes when it closes.
namespace saveOnClose {
constexpr int64_t unset = 0, always = 1, never = 2;
}

int64_t ruleOf(Program &program, Value book) {
    engine::CallRecord own;
    const int64_t rule = CDBGETVALUE(own, book, engine::property::saveonclose);
    // With savesChanges on, unset stays unset, and askWhetherToSave then puts the question. Only
    // unset is changed here.
    return rule == saveOnClose::unset && !program.runtime.switches.savesChanges ? saveOnClose::never : rule;
}

// Who saves must know the password for that, if there is one.
SaveAnswer saveIfAllowed(Program &program, Value book) {
    if (KnowsBookPassword(program.runtime, book, BookPassword::save)) return SaveAnswer::save;
    // The refused password must not remain as a script error, since the cancel says enough.
    ResetScriptError(program.runtime);
    return SaveAnswer::cancel;
}

} // namespace

SaveAnswer askWhetherToSave(Program &program, const BookCloseRequest &request, bool mayStay) {
    constexpr uint16_t saveQuestion = 7001, olderSaveQuestion = 7019, readOnlyWarning = 7013;
    const int64_t rule = ruleOf(program, request.book);
    if (rule == saveOnClose::never) return SaveAnswer::discard;
    const std::string name = titleOf(request.path);
    // This warning offers Cancel whatever `mayStay` says, and it comes before the rule always,
    // because its outcome is never save.
    if (request.mode == BookCloseRequest::readOnly) {
        const int answer =
            showMessage(readOnlyWarning, platform::MB_OKCANCEL | platform::MB_ICONEXCLAMATION, name);
        return answer == platform::IDOK ? SaveAnswer::discard : SaveAnswer::cancel;
    }
    // A password that the user doesn't know would keep them here.
    if (rule == saveOnClose::always && !program.leaving.isByForce)
        return saveIfAllowed(program, request.book);
    // A book with the rule always gets here too when the user leaves by force: No is then the way
    // out for someone without the password.
    const uint16_t question = request.mode == BookCloseRequest::older ? olderSaveQuestion : saveQuestion;
    // Without the Cancel button the user can only save or discard, but saveIfAllowed may still
    // answer cancel when the password is not known.
    const unsigned buttons = mayStay ? platform::MB_YESNOCANCEL : platform::MB_YESNO;
    switch (showMessage(question, buttons | platform::MB_ICONQUESTION, name)) {
    case platform::IDYES: return saveIfAllowed(program, request.book);
    case platform::IDNO: return SaveAnswer::discard;
    default: return SaveAnswer::cancel;
    }
}

namespace {

// Whether the user can keep everything open instead.
bool mayStay(Program &program, const Closing &closing) {
    // endSession sets isCertain, and from then on no Cancel is offered. Otherwise it is offered
    // when the program ends or the main viewer leaves its book, but not when merely another window
    // closes.
    return !program.leaving.isCertain && (closing.endsProgram || closing.left == &program.viewers.main());
}

// Whether nobody else shows the book.
bool isClosing(const Program &program, const Closing &closing, Value book) {
    if (closing.endsProgram) return true;
    std::vector<Viewer *> showing = program.viewers.open();
    std::erase_if(showing, [&](const Viewer *viewer) { return !viewer->shows(book); });
    // all_of is true for an empty list, so a book that no viewer shows has to be excluded first.
    // For a book in the main viewer and a second one, with the main one as `left`, the result is
    // true only if the second is among `windows`.
    return !showing.empty() && std::ranges::all_of(showing, [&](Viewer *viewer) {
        return viewer == closing.left || std::ranges::find(closing.windows, viewer) != closing.windows.end();
    });
}

// Other programs may have objects of the book open, and go on with these unless they are told.
bool mayCloseObjects(Program &program, const Closing &closing, const Viewer &viewer) {
    constexpr uint16_t question = 152;
    engine::CallRecord own;
    const std::function<int()> ask = [&] {
        const unsigned buttons = mayStay(program, closing) ? platform::MB_YESNOCANCEL : platform::MB_YESNO;
        return showMessage(question, buttons | platform::MB_ICONQUESTION,
                           titleOf(CDBFILEPATH(own, viewer.instance)));
    };
    // With savesChanges off a null pointer goes along in place of the question, so this function
    // asks nothing then.
    const int64_t answer = CDBSENDVALUE(own, viewer.book, engine::objectMessage::closeOle, 0,
                                        program.runtime.switches.savesChanges ? &ask : nullptr);
    if (own.status) showError(own.status, platform::MB_OK);
    // Only 0 and Cancel stop the closing. No lets it go on just as Yes does.
    return answer != 0 && answer != platform::IDCANCEL;
}
bool mayCloseObjects(Program &program, const Closing &closing) {
    // The viewers are asked in turn and the first refusal ends it. Books that stay open in some
    // other window are passed over.
    return std::ranges::all_of(program.viewers.open(), [&](const Viewer *viewer) {
        return !viewer->book || !isClosing(program, closing, viewer->book) ||
               mayCloseObjects(program, closing, *viewer);
    });
}

// A book without a name gets one at once, and goes on with it until it closes.
SaveAnswer askForName(Program &program, Value book) {
    Viewer *const shown = program.viewers.showing(book);
    // saveViewerBook works on a viewer, so a book that nobody shows can't get a name here and the
    // answer is cancel. After success the answer remains save, so that changes made between now
    // and the closing are written too.
    if (shown && saveViewerBook(program, *shown, {})) return SaveAnswer::save;
    if (!program.runtime.machine->isInScript()) ReportPendingScriptError(program.runtime);
    return SaveAnswer::cancel;
}

std::optional<SaveAnswer> knownAnswer(const Program &program, Value book) {
    // The comparison is by book, so the stored reference and the asked value need not be equal
    // otherwise.
    for (const AnsweredBook &known : program.answeredBooks)
        if (CDBSAMEVALUEP(known.book, book, engine::Sameness::book)) return known.answer;
    return std::nullopt;
}

SaveAnswer answerFor(Program &program, const Closing &closing, const BookCloseRequest &request) {
    // A book that remains visible elsewhere loses nothing, so it is left alone before any question
    // or earlier answer is looked at.
    if (!isClosing(program, closing, request.book)) return SaveAnswer::stay;
    if (const auto known = knownAnswer(program, request.book)) return *known;
    SaveAnswer answer = askWhetherToSave(program, request, mayStay(program, closing));
    if (answer == SaveAnswer::save && request.path.empty()) answer = askForName(program, request.book);
    // A cancel is not remembered, so the next attempt to close asks again. Every other answer is,
    // and spares the user the same question when the changes are saved.
    if (answer != SaveAnswer::cancel)
        program.answeredBooks.push_back({Reference(CDBREFVALUE(request.book)), answer});
    return answer;
}

engine::BookQuerySave asking(Program &program, const Closing &closing) {
    // The lambda holds both parameters by reference, so it may only be used while `closing` lives.
    return [&](const BookCloseRequest &request) { return answerFor(program, closing, request); };
}

bool askAboutChanges(Program &program, const Closing &closing) {
    engine::CallRecord own;
    // Nothing is written yet; a cancel at this point comes before any script has heard of the
    // closing.
    return CDBQUERYMULTISAVE(own, asking(program, closing));
}

bool saveChanges(Program &program, const Closing &closing) {
    engine::CallRecord own;
    // Books with an answer are not asked about again. One that a handler has changed since the
    // first round has none, so the question comes now.
    const auto save = [&] { return CDBMULTISAVE(own, asking(program, closing)); };
    if (callWithRetry(program.runtime, own, CallKind::general, save)) return true;
    // The box is for failures that nobody has seen: not for a recorded script error, nor for
    // something the user stopped.
    const bool isTold = program.runtime.call.error || own.status == engine::status::stoppedByUser;
    if (!isTold) showError(own.status, platform::MB_OK | platform::MB_ICONSTOP);
    engine::CDBRESETPLERR(program.runtime.call); // the user knows, and no script has asked for this
    return false;
}

// ---- Closing ----

bool tellScripts(Program &program, const Closing &closing) {
    const auto tell = [&] {
        // A handler that runs for one window may close another one of the list, hence the test
        // just before each call. These windows are only told; the viewer in `left` is the one
        // whose scripts can refuse.
        for (Viewer *const window : closing.windows)
            if (window->isOpen()) tellClosing(program, *window);
        return !closing.left || tellLeaving(program, *closing.left, true, true);
    };
    if (!closing.endsProgram) return tell();
    if (!leaveIfScriptsAgree(program, tell)) return false;
    // The system books are suspended only after the scripts have agreed. If saving fails after
    // that, stayOpen resumes them.
    program.runtime.systemBooks.suspend(program.runtime);
    return true;
}

// Scripts have heard that they leave, and stay after all.
void stayOpen(Program &program, const Closing &closing) {
    for (Viewer *const window : closing.windows) stayOpen(program, *window);
    if (closing.left) stayOpen(program, *closing.left);
    if (closing.endsProgram) program.runtime.systemBooks.resume(program.runtime);
}

// The main window doesn't go with the one to which it belongs, also when nobody is to see that it stays.
void keepMainWindow(Program &program) {
    Viewer &main = program.viewers.main();
    // The lock is off only while the parent changes, so that the change is not held back, and is
    // then restored to what it was.
    const bool wasLocked = std::exchange(main.screen.isLocked, false);
    setParent(program, main, {});
    main.screen.isLocked = wasLocked;
}

// What has been saved must not change any more: scripts hear of windows that come to the front, and the like,
// when all books are closed.
void leave(Program &program, const Closing &closing, bool holdsMain) {
    engine::RunningCall closes;
    // The phase changes before any window goes, because saveBeforeWindowGoes does nothing once the
    // phase is no longer running.
    if (closing.endsProgram) program.phase = Program::Phase::closing;
    // Windows destroys owned and child windows together with the one they belong to, so the main
    // window has to be freed before the loop below.
    if (holdsMain) keepMainWindow(program);
    for (Viewer *const window : closing.windows) destroyWindow(program, *window);
    if (closing.left) dropBook(*closing.left);
    closes.end();
}

// Forgets in the end what has been answered since it was made.
class NewAnswers {
public:
    explicit NewAnswers(Program &program)
        : answers_(program.answeredBooks), known_(program.answeredBooks.size()) {}
    // The list is cut back to its old length but never made longer, as it may have been cleared
    // meanwhile. With 2 known answers and 5 now, 3 are dropped; if it is empty now, it stays
    // empty.
    ~NewAnswers() { answers_.resize(std::min(known_, answers_.size())); }
    NewAnswers(const NewAnswers &) = delete;
    NewAnswers &operator=(const NewAnswers &) = delete;

private:
    std::vector<AnsweredBook> &answers_;
    const size_t known_;
};

} // namespace

bool closeBooks(Program &program, Closing closing) {
    // Made first, so that it lives to the end of the function and every return below forgets the
    // new answers.
    const NewAnswers answers(program);
    closing.windows = withDependents(program, closing.windows);
    // The main window can come into the list as a dependent of another. It is taken out because it
    // must not be destroyed, and leave is told to detach it.
    const bool holdsMain = std::erase(closing.windows, &program.viewers.main()) != 0;
    // No script has been told yet, so a refusal here needs no stayOpen.
    if (!mayCloseObjects(program, closing) || !askAboutChanges(program, closing)) return false;
    if (!tellScripts(program, closing) || !saveChanges(program, closing)) {
        stayOpen(program, closing);
        return false;
    }
    leave(program, closing, holdsMain);
    return true;
}

// ---- Leaving ----

namespace {

Closing everything(Program &program) {
    Viewer &main = program.viewers.main();
    Closing all{.windows = program.viewers.open(), .left = &main, .endsProgram = true};
    // The main viewer is in `left` instead: its book is dropped, but its window is not destroyed
    // with the others.
    std::erase(all.windows, &main);
    return all;
}

} // namespace

bool closeAllBooks(Program &program) {
    const bool goes = closeBooks(program, everything(program));
    // After a refusal the wish to leave is withdrawn, so that it doesn't stay pending while the
    // user works on.
    if (!goes) program.leaving.isByForce = program.leaving.isWanted = false;
    return goes;
}

bool askAboutAllBooks(Program &program) {
    const Closing all = everything(program);
    // There is no NewAnswers here, because the answers have to last until endSession uses or
    // clears them.
    return mayCloseObjects(program, all) && askAboutChanges(program, all);
}
void endSession(Program &program, bool ends) {
    if (!ends) return program.answeredBooks.clear();
    // This must be set before closeBooks, as mayStay reads it to decide whether the boxes get a
    // Cancel button.
    program.leaving.isCertain = true;
    closeBooks(program, everything(program));
}

// ---- When nothing can stay open ----

namespace {

// Its name says what it is, and is no other file's.
bool keepCopyIn(const std::string &folder, const std::string &name, Value book) {
    constexpr int most = 100;
    engine::CallRecord own;
    // For a book called notes the names run from notes-unsaved.qvn over notes-unsaved2.qvn to
    // notes-unsaved99.qvn.
    for (int number = 1; number < most; ++number) {
        const std::string path =
            folder + '\\' + name + "-unsaved" + (number > 1 ? std::to_string(number) : "") + ".qvn";
        if (writeCopy(own, book, path)) return true;
        // Only a name that is taken is worth another number. Other failures go back at once, so
        // that the caller can try another folder.
        if (own.status != engine::status::fileExists) return false;
    }
    return false;
}

void keepCopies(Program &program, const Closing &closing) {
    engine::CallRecord own;
    // The query serves only to visit the changed books: each gets the answer stay, so the user
    // sees no question. Books whose rule is never, or whose changes the user has discarded, get no
    // copy.
    CDBQUERYMULTISAVE(own, [&](const BookCloseRequest &request) {
        if (!isClosing(program, closing, request.book) ||
            ruleOf(program, request.book) == saveOnClose::never ||
            knownAnswer(program, request.book) == SaveAnswer::discard)
            return SaveAnswer::stay;
        // The extension counts with its dot: notes.qvn has 9 characters, less 4 leaves notes.
        const std::string file = titleOf(request.path),
                          name = file.substr(0, file.size() - utilities::extensionOf(file).size());
        const std::string beside(utilities::folderOf(request.path));
        // A book that was never saved has no folder, so its copy goes to the user's documents. The
        // same happens when no copy could be written beside the file.
        if (beside.empty() || !keepCopyIn(beside, name, request.book))
            keepCopyIn(platform::userDocuments(), name, request.book);
        return SaveAnswer::stay;
    });
}

} // namespace

void keepUnsaved(Program &program) {
    keepCopies(program, {.endsProgram = true});
}

void saveBeforeWindowGoes(Program &program, Viewer &viewer) {
    if (!viewer.book || program.phase != Program::Phase::running) return;
    const NewAnswers answers(program);
    // As the window is only in `windows` and the program doesn't end, mayStay is false and the
    // question has no Cancel. If another viewer shows the book, isClosing is false and it is left
    // alone.
    const Closing closing{.windows = {&viewer}};
    if (!saveChanges(program, closing)) keepCopies(program, closing);
}

} // namespace app
