/*
 * Gives clients their books: a call turns the client into its thread, checks whether that thread
 * has a book, and then opens, shares, saves, copies or closes the BookFile behind it. The book
 * pointer in the thread is the shared state; setBook counts a user for it, and CDBFILECLOSE gives
 * that user back through releaseUser. Calls that walk over several books hold numbers and look
 * each one up again, since questions and messages in between can close a book. Saving goes through
 * saveBookFile, which sends the saving message and sets the file type before it writes.
 */
#include "engine/books/books.h"

#include "engine/books/book_file.h"
#include "engine/books/own_path.h"
#include "engine/books/viewers.h"
#include "engine/clients/clients.h"
#include "engine/clients/reference_table.h"
#include "engine/clients/references.h"
#include "engine/copying/clipboard.h"
#include "engine/editing/undo.h"
#include "engine/ole/live_objects.h"
#include "engine/resources/resources.h"
#include "engine/status.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "engine/values/strings.h"
#include "platform/files.h"
#include "platform/text.h"
#include "utilities/files.h"

#include <algorithm>
#include <optional>

namespace engine {
namespace {

// The thread of a client that has a book, or has none.
Thread *threadWith(CallRecord &call, Client client, bool book) {
    if (!CdbEnterClient(call, client, ClientKind::any)) return nullptr;
    Thread *const thread = context().thread;
    // Having a book and having none can both be the precondition: opening passes false, saving and
    // closing pass true. A client that wants to open a second book and one that wants to save
    // without any both get status 19.
    if ((thread->book != nullptr) == book) return thread;
    return fail(call, status::notAllowedNow), nullptr;
}

bool setBook(Thread *thread, BookFile *book) {
    // Null is accepted so that callers can pass on what newBookFile or openBookFile gave them;
    // after a failure the thread simply stays without a book.
    if (!thread || !book) return false;
    addUser(*book);
    thread->book = book;
    return true;
}

// Null when it has gone or been closed since its number was noted.
BookFile *openBook(uint16_t number) {
    BookFile *const book = bookByNumber(number);
    return book && book->file ? book : nullptr;
}

bool isOlder(CallRecord &call, const BookFile &book) {
    // Any type other than the current one counts as older; there is no comparison of which is
    // greater.
    return storeFileType(call, book.file) != currentBookType;
}

} // namespace

bool CDBFILENEW(CallRecord &call, Client client, platform::Size pageSize, uint16_t menuBar) {
    // The thread is checked before a book is made, so a refused client leaves no new book behind
    // that has no user.
    Thread *const thread = threadWith(call, client, false);
    return thread && setBook(thread, newBookFile(call, pageSize, menuBar));
}

bool CDBFILEOPEN(CallRecord &call, Client client, std::string_view path) {
    Thread *const thread = threadWith(call, client, false);
    return thread && setBook(thread, openBookFile(call, path));
}

bool CDBFILECLONE(CallRecord &call, Client client, Client source) {
    // The source needs a book and the client must have none, so a client can't be its own source.
    // If the source fails, the client isn't entered at all.
    const Thread *const other = threadWith(call, source, true);
    Thread *const thread = other ? threadWith(call, client, false) : nullptr;
    return thread && setBook(thread, other->book);
}

bool CDBFILECLOSE(CallRecord &call, Client client, bool discard) {
    Thread *thread = threadWith(call, client, true);
    if (!thread) return false;
    // Comes before forgetUndo, so that a client which is refused here keeps its undo steps.
    if (thread->edits && !discard) return fail(call, status::valueNotAllowed);
    const Client number = thread->number;
    forgetUndo(number);
    BookFile &book = *thread->book;
    const Client editor = book.editor;
    // Taken off before the book is released, and put back when releasing fails, because the client
    // then still has the book.
    if (thread->edits) book.editor = {};
    if (!releaseUser(call, book, discard)) {
        book.editor = editor;
        return false;
    }
    thread = threadOf(number); // whoever was asked to save may have ended it
    // The right side is built from the old thread before it is assigned, so number and instance
    // survive and all other fields fall back to their defaults. If the book pointer stayed,
    // threadWith would refuse this client every further book.
    if (thread) *thread = {.number = number, .instance = thread->instance};
    context() = {};
    return true;
}

// ---- Saving ----

bool saveBookFile(CallRecord &call, BookFile &book) {
    if (!book.file) return fail(call, status::objectNotFound); // closed while the user made room for it
    const BookUse use(book);
    // Noted because the type has to be the current one when the file is written, and must go back
    // if writing fails. Otherwise an older book would pass for a current one, and the next
    // CDBFILESAVE without force would no longer be stopped.
    const uint32_t type = storeFileType(call, book.file);
    DispatchSend(call, book.record.get(), objectMessage::saving);
    // A status that the saving message leaves behind stops the save before the type or the file
    // has been touched.
    if (call.status || !setStoreFileType(call, book.file, currentBookType)) return false;
    if (saveStoreFile(call, book.file)) {
        tellOleSaved(book);
        CdbNotifyBookViews(book, event::contentsChanged);
        return true;
    }
    // Restoring the type reports into a record of its own, so the caller still learns why the
    // write failed.
    CallRecord ignored;
    setStoreFileType(ignored, book.file, type);
    return false;
}

bool CDBFILESAVE(CallRecord &call, Client client, bool force) {
    const Thread *const thread = threadWith(call, client, true);
    if (!thread) return false;
    // Checked before the saving message is sent, so a refused save has no effect on the book, and
    // the client can call again with force.
    if (!force && isOlder(call, *thread->book)) return fail(call, status::oldVersion);
    return saveBookFile(call, *thread->book);
}

namespace {

// A book that nobody works in is open only because references have opened it. It makes room for another one
// that takes its place; they open that when they are used again.
bool closeUnused(CallRecord &call, std::string_view path) {
    // Opening reports into its own record. When the book can't be closed, the caller's status is
    // still targetIsOpenBook from the first try at copying.
    CallRecord own;
    BookFile *const book = openBookFile(own, path);
    // Users, running calls and unsaved changes each keep the book open, but references don't. A
    // caption changed through a reference therefore makes the save fail instead of being lost.
    if (!book || book->users || book->calls || book->isChanged()) return false;
    return closeBookFile(call, *book, true);
}

} // namespace

namespace {

// That of its main window, for a book that becomes a program.
ResourceBytes iconOf(const BookFile &book) {
    CallRecord own;
    const LockedViewer viewer(own, *book.record, book.record->mainViewer);
    if (!viewer || !viewer->icon) return {};
    // The viewer counts icons from 1 and has 0 for none, so icon 3 is fetched as resource 2.
    return RESMGREXTRACT(own, {resourceType::icon, static_cast<uint16_t>(viewer->icon - 1), book.number});
}

} // namespace

bool CDBFILESAVEAS(CallRecord &call, Client client, std::string_view target, SaveAs how) {
    const Thread *const thread = threadWith(call, client, true);
    if (!thread) return false;
    BookFile &book = *thread->book;
    const BookUse use(book);
    if (!how.force && isOlder(call, book)) return fail(call, status::oldVersion);
    DispatchSend(call, book.record.get(), objectMessage::saving);
    if (call.status) return false;
    ExpectOwnPath(book);
    const auto copy = [&] {
        return how.asProgram
                   ? copyAsProgram(call, book.file, target, how.overwrite, currentBookType, iconOf(book))
                   : OBJFILECOPY(call, book.file, target, how.overwrite, currentBookType);
    };
    // The second try is made only when the target was an open book and closeUnused has closed it.
    // Other failures, such as an existing file without overwrite, go straight back to the client.
    const bool isCopied =
        copy() || (call.status == status::targetIsOpenBook && closeUnused(call, target) && copy());
    if (!isCopied || how.asProgram) return isCopied;
    // Reading the copy by its new path proves that it can be opened. If that fails the call
    // answers false, although the file has been written.
    const BookToRead saved(call, target);
    if (saved.get()) bookSavedAs(book, saved.get()->path);
    return saved.get() != nullptr;
}

bool writeCopy(CallRecord &call, Value book, std::string_view target) {
    const BookFile *const present = bookBehind(book);
    if (!present || !present->file) return fail(call, status::objectNotFound);
    // Unlike CDBFILESAVEAS this sends no saving message, and with false for overwriting it fails
    // when the target exists.
    return OBJFILECOPY(call, present->file, target, false, currentBookType);
}

namespace {

bool hasRoomFor(std::string_view path) {
    constexpr uint64_t more = 256;
    const platform::File file = platform::_lopen(path, platform::OF_READ);
    if (!file) return true; // opening it tells what is wrong
    const auto length = static_cast<uint64_t>(platform::FileLength(file));
    platform::_lclose(file);
    // With a number other than 0, GetTempFileName only builds a name and creates no file; the
    // first character of that name is the drive. A source of 10000 bytes needs 10256 free there.
    return platform::FreeSpace(platform::GetTempFileName(0, "MRG", 1)[0]) >= length + more;
}

} // namespace

bool CDBFILEMERGE(CallRecord &call, Client client, std::string_view path, const PageTransfer &transfer) {
    const Thread *const thread = threadWith(call, client, true);
    if (!thread) return false;
    BookFile &book = *thread->book;
    const BookUse use(book);
    if (!hasRoomFor(path)) return fail(call, status::noRoomForTemporaryFiles);
    const BookToRead source(call, path);
    if (!source.get()) return false;
    // Comparing pointers is enough, because one path gives one BookFile however often it is
    // opened.
    if (source.get() == &book) return fail(call, status::mergeWithItself);
    return DispatchSend(call, book.record.get(), objectMessage::transferPages, source.get(), &transfer);
}

std::string CDBFILEPATH(CallRecord &call, Client client) {
    const Thread *const thread = threadWith(call, client, true);
    return thread ? thread->book->path : std::string();
}

// ---- Several books ----

namespace {

// What to do with a book that has changes; nobody is asked when it has none.
SaveAnswer askFor(BookFile &book, const BookQuerySave &ask) {
    CallRecord own;
    const StoreFileInfo info = ObjFileInfo(own, book.file);
    // Without changes nothing can be lost, so the answer is the one that lets the book close at
    // once.
    if (!info.changed) return SaveAnswer::discard;
    // With nobody to ask, the changes are kept: CDBCLEARBOOKREFS leaves such a book open, and
    // askForAll stops.
    if (!ask) return SaveAnswer::cancel;
    const Reference reference(referenceTo(book));
    // Read-only is tested first, so a book that is both read-only and older is reported as
    // read-only.
    const auto mode = info.readOnly        ? BookCloseRequest::readOnly
                      : isOlder(own, book) ? BookCloseRequest::older
                                           : BookCloseRequest::changed;
    return ask({mode, reference, book.path});
}

// Another program goes on with the book, and will ask about it itself.
bool isOpenElsewhere(const BookFile &book) {
    // One instance of another task is enough. A book without instances, open through references
    // alone, gives false and is asked about here.
    return std::ranges::any_of(instancesOfBook(book), [](Client client) {
        return instanceOf(client)->task != platform::GetCurrentTask();
    });
}

struct AnsweredBook {
    uint16_t number;
    SaveAnswer answer;
};
// Nothing, with status 78, when the user has cancelled.
std::optional<std::vector<AnsweredBook>> askForAll(CallRecord &call, const BookQuerySave &ask) {
    call.status = 0;
    const SavedContext context;
    std::vector<AnsweredBook> answered;
    for (const uint16_t number : openBooks()) {
        BookFile *const book = openBook(number);
        if (!book || !book->isChanged() || isOpenElsewhere(*book)) continue;
        // Answers are only collected here. When the user cancels at the third book, the first two
        // have been neither saved nor closed.
        answered.push_back({number, askFor(*book, ask)});
        if (answered.back().answer == SaveAnswer::cancel)
            return fail(call, status::stoppedByUser), std::nullopt;
    }
    return answered;
}

} // namespace

bool CDBQUERYMULTISAVE(CallRecord &call, const BookQuerySave &ask) {
    return askForAll(call, ask).has_value();
}

bool CDBMULTISAVE(CallRecord &call, const BookQuerySave &ask) {
    const auto answered = askForAll(call, ask);
    if (!answered) return false;
    for (const AnsweredBook &each : *answered) {
        BookFile *const book = openBook(each.number);
        // Saving sends messages that may close another book of the list, hence the new lookup; one
        // that has gone is skipped. The first save that fails ends the call, before the loop below
        // closes anything.
        if (book && each.answer == SaveAnswer::save && !saveBookFile(call, *book)) return false;
    }
    // Those that are open only through references have nobody who closes them.
    for (const AnsweredBook &each : *answered) {
        BookFile *const book = openBook(each.number);
        if (book && each.answer == SaveAnswer::discard && !book->users) closeBookFile(call, *book, true);
    }
    return true;
}

// ---- References ----

Value CDBADDBOUNDSYSBOOKS(CallRecord &call, Value list) {
    std::vector<std::string> known;
    for (uint32_t i = 0; i < STACKGETSIZE(call, list); ++i) {
        const Value name = VALUEAS(call, valueType::string, STACKELEMENT(call, list, i));
        if (!name) return noValue;
        // The cleaned names serve for comparison; the list itself isn't changed.
        known.emplace_back(VALUECLEANSTRING(textOf(call, name)));
    }
    const size_t given = known.size();
    const auto isKnown = [&](const std::string &path) {
        return std::ranges::any_of(
            known, [&](const std::string &name) { return platform::lstrcmpi(name, path) == 0; });
    };
    // The list of known names grows during the walk and is searched each time, so a system book
    // that two open books name is added once. Upper and lower case don't matter.
    for (const uint16_t number : openBooks())
        if (const BookFile *const book = openBook(number); book && book->classes)
            for (const BoundBook &bound : book->classes->systemBooks)
                if (!isKnown(bound.path)) known.push_back(bound.path);
    if (known.size() == given) return list;

    const Value longer = VALUENEWSTACK(call, known.size());
    for (uint32_t i = 0; longer && i < known.size(); ++i) {
        // Given elements are taken over as they are, not in their cleaned form. With two given and
        // three known, elements 0 and 1 come from the list and 2 is made from known[2].
        const Value name = i < given ? STACKELEMENT(call, list, i) : VALUENEWSTRING(call, known[i]);
        if (!name || !STACKSETELEMENT(call, longer, i, name)) return noValue;
    }
    return longer;
}

// A plain name that isn't in the current folder means a book beside the client's own.
static std::string whereBookLies(std::string_view name, Client client) {
    const Thread *const thread = threadOf(client);
    // For a client whose book is C:\DOCS\A.QVN, the name B.QVN becomes C:\DOCS\B.QVN if only that
    // file exists. When neither exists the name goes on as it was given, and opening it reports
    // the failure.
    if (thread && thread->book && name.find_first_of("\\:") == std::string_view::npos &&
        !platform::fileFacts(name)) {
        const std::string beside = std::string(utilities::folderOf(thread->book->path)).append(name);
        if (platform::fileFacts(beside)) return beside;
    }
    return std::string(name);
}

Value CDBCREATEBOOKREF(CallRecord &call, std::string_view path, Client client) {
    if (path.empty()) {
        const Thread *const thread = threadWith(call, client, true);
        return thread ? referenceTo(*thread->book) : noValue;
    }
    call.status = 0;
    // No user is counted for the book. With a path the client only helps to find the file and
    // needs no book of its own.
    BookFile *const book = openBookFile(call, whereBookLies(path, client));
    return book ? referenceTo(*book) : noValue;
}

bool CDBCLEARBOOKREFS(CallRecord &call, const BookQuerySave &ask) {
    call.status = 0;
    const SavedContext context;
    const auto unused = [](uint16_t number) {
        BookFile *const book = openBook(number);
        return book && !book->users && !book->references && !book->calls ? book : nullptr;
    };
    for (const uint16_t number : openBooks()) {
        BookFile *book = unused(number);
        if (!book) continue;
        const SaveAnswer answer = askFor(*book, ask);
        // The question may have run for long enough that a client took the book, or that it was
        // closed, so the conditions are tested again before anything is done to it.
        book = unused(number);
        if (!book) continue;
        if (answer == SaveAnswer::cancel)
            CdbNotifyBookViews(*book, event::bookStays);
        else if (!closeBookFile(call, *book, answer == SaveAnswer::discard))
            return false;
    }
    return true;
}

} // namespace engine
