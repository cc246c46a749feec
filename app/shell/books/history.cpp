/*
 * Keeps the pages that the main viewer has shown in a list of at most 100 entries, newest at the
 * end, and lets readers and scripts go back along it. recordPage appends an entry and puts the
 * cursor on it; goBack walks the cursor down from there, with pageOf turning an entry back into a
 * page for goToPlace. The dialog and the script routines use the same list in Program and find
 * pages the same way. The cursor is an index, so whatever adds or removes entries must also put it
 * right.
 */
#include "app/shell/books/history.h"

#include "app/runtime/builtin.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/library/system_property_names.h"
#include "app/shell/books/pages.h"
#include "app/shell/dialogs/dialogs.h"
#include "data/default-handlers.h"
#include "engine/books/books.h"
#include "engine/books/navigation.h"
#include "engine/status.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "engine/values/objects.h"
#include "engine/values/strings.h"
#include "platform/controls.h"
#include "platform/text.h"
#include "platform/windows.h"
#include "utilities/files.h"
#include "utilities/texts.h"

#include <algorithm>
#include <set>

namespace app {

using engine::Reference;
using engine::Value;
using Entry = History::Entry;

namespace {

constexpr uint16_t notAPage = 8025, nothingBefore = 8238;

bool isSameFile(const std::string &a, const std::string &b) {
    return platform::lstrcmpi(a, b) == 0;
}

// Positions count from 0, so a nameless page at position 0 is called "1". Longer names are cut to
// 32 characters.
std::string pageName(const Reference &page) {
    engine::CallRecord own;
    std::string name;
    CDBGETVALUE(own, page, engine::property::name, &name);
    return name.empty() ? std::to_string(CDBQUERYVALUE(own, page).position + 1) : name.substr(0, 32);
}

// Makes room by dropping the oldest entry and leaves the cursor on the entry it was on. Callers
// who want the next step back to start from the new entry call startAtNewest afterwards.
void append(History &history, Entry entry) {
    if (history.entries.size() == History::most) {
        history.entries.erase(history.entries.begin());
        // The rest has moved down by one, so a cursor of 60 becomes 59. A cursor of 0 stood on the
        // dropped entry and goes to the newest of the 99 left, at 98, instead of wrapping below
        // zero.
        history.cursor = (history.cursor ? history.cursor : history.entries.size()) - 1;
    }
    history.entries.push_back(std::move(entry));
}
void append(Program &program, const Reference &page) {
    engine::CallRecord own;
    append(program.history, {CDBQUERYFILEPATH(own, page), CDBQUERYVALUE(own, page).layerId, pageName(page)});
}
void startAtNewest(History &history) {
    history.cursor = history.entries.empty() ? 0 : history.entries.size() - 1;
}

// Opens its book, if need be. Empty: the page or its book has gone, or, with another status, can't be had.
Reference pageOf(Program &program, const Entry &entry, engine::CallRecord &own) {
    const Viewer &viewer = program.viewers.main();
    const bool isShown = isSameFile(entry.book, CDBFILEPATH(own, viewer.instance));
    // A book without a file can't be opened by its path, so unless the main viewer shows it, its
    // pages count as gone.
    if (!isShown && entry.book.empty()) return own.status = engine::status::objectNotFound, Reference();
    const Reference book =
        isShown ? viewer.book : Reference(CDBCREATEBOOKREF(own, entry.book, viewer.instance));
    return book ? Reference(CDBCREATEPAGEREF(own, book, engine::pageKind::id, entry.page)) : Reference();
}
// Tells a page that no longer exists from one that can't be had now. goBack erases the entry in
// the first case; in the second it keeps the entry and reports the status.
bool hasGone(const engine::CallRecord &own) {
    return own.status == engine::status::objectNotFound || own.status == engine::status::pageNotFound;
}

// One step back, over pages that have gone. Going there records the page again, and the next step leads
// further back all the same.
bool goBack(Program &program) {
    History &history = program.history;
    while (history.entries.size() > 1) {
        // Nothing lies before a cursor of 0, so the step starts again from the newest: with five
        // entries, from is 4 and to is 3. The loop runs with two entries or more, so to can't go
        // below 0.
        const size_t from = history.cursor ? history.cursor : history.entries.size() - 1, to = from - 1;
        engine::CallRecord own;
        const Reference page = pageOf(program, history.entries[to], own);
        if (!page && hasGone(own)) {
            history.entries.erase(history.entries.begin() + static_cast<ptrdiff_t>(to));
            // The entry at from has slid into the gap, and the cursor follows it: with from 4 and
            // 3 erased, it becomes 3, and the next round tries 2.
            history.cursor = std::min(from - 1, history.entries.size() - 1);
            continue;
        }
        if (!page) return refuse(program, own.status);
        // The page is recorded again, and takes the place of the oldest one.
        const bool isShifted =
            history.entries.size() == History::most && program.runtime.switches.recordsHistory;
        if (!goToPlace(program, program.viewers.main(), page)) return false;
        // Scripts that have heard of it may have made the list shorter.
        const size_t there = isShifted && to ? to - 1 : to;
        if (there < history.entries.size()) history.cursor = there;
        return true;
    }
    return refuse(program, nothingBefore);
}

// ---- The dialog ----

struct HistoryDialog {
    // The text of a line and the entry behind it. An index here is also the index in the list box.
    std::vector<std::pair<std::string, Entry>> lines;
    int shown = -1; // the line of the page at hand
    // Stays below 0 when the dialog is cancelled or no line is selected.
    int chosen = -1;
};

// Lists a page once, where it first came into the history. Pages of the book at hand are looked
// up, so they show their present names, and those that can't be had are left out. For other books
// the recorded name serves, which saves opening them.
HistoryDialog listPages(Program &program) {
    HistoryDialog dialog;
    const Viewer &viewer = program.viewers.main();
    engine::CallRecord own;
    const std::string thisBook = CDBFILEPATH(own, viewer.instance);
    const uint32_t thisPage = CDBQUERYVALUE(own, viewer.page).layerId;
    std::set<std::pair<std::string, uint32_t>> known;
    for (const Entry &entry : program.history.entries) {
        // Lower case makes the set agree with isSameFile, which ignores case.
        if (!known.emplace(platform::AnsiLower(entry.book), entry.page).second) continue;
        const bool isHere = isSameFile(entry.book, thisBook);
        std::string book = platform::AnsiLower(utilities::fileNameOf(entry.book)), page = entry.name;
        if (isHere) {
            const Reference there = pageOf(program, entry, own);
            if (!there) continue;
            book = *utilities::LOADRESSTR(1056);
            page = pageName(there);
            if (entry.page == thisPage) dialog.shown = static_cast<int>(dialog.lines.size());
        }
        dialog.lines.emplace_back(book + "\t" + page, entry);
    }
    return dialog;
}

// Works on the HistoryDialog that showHistory owns: its lines fill the list box at WM_INITDIALOG,
// and the choice is written back before the dialog ends.
platform::LResult HISTORYDIALOGPROC(platform::Window window, unsigned message, platform::WParam wParam,
                                    platform::LParam lParam) {
    using namespace platform;
    constexpr int list = 4501;
    static constexpr int tabStop = 70;
    if (message == WM_INITDIALOG) {
        SetWindowLong(window, DWL_USER, lParam);
        const auto &dialog = *lParam.to<const HistoryDialog>();
        SendDlgItemMessage(window, list, LB_SETTABSTOPS, 1, &tabStop);
        for (const auto &[line, entry] : dialog.lines)
            SendDlgItemMessage(window, list, LB_ADDSTRING, 0, line.c_str());
        SendDlgItemMessage(window, list, LB_SETCURSEL, dialog.shown, 0);
        return 1;
    }
    if (message != WM_COMMAND) return 0;
    const int id = wParam.lo();
    const bool isChosen = id == IDOK || (id == list && lParam.hi() == LBN_DBLCLK);
    if (!isChosen && id != IDCANCEL) return 0;
    auto &dialog = *dialogRecord<HistoryDialog>(window);
    // LB_GETCURSEL answers -1 if no line is selected, which showHistory takes for no choice.
    if (isChosen) dialog.chosen = static_cast<int>(SendDlgItemMessage(window, list, LB_GETCURSEL, 0, 0));
    EndDialog(window, isChosen);
    return 1;
}

bool showHistory(Program &program) {
    HistoryDialog dialog = listPages(program);
    runDialog(program, platform::systemDialog(717), HISTORYDIALOGPROC, &dialog);
    if (dialog.chosen < 0 || dialog.chosen == dialog.shown) return true;
    engine::CallRecord own;
    const Reference page = pageOf(program, dialog.lines[static_cast<size_t>(dialog.chosen)].second, own);
    if (page) return goToPlace(program, program.viewers.main(), page);
    // For a page of another book this is the first look at whether it still exists, as listPages
    // doesn't check those.
    return refuse(program, hasGone(own) ? engine::errorNumber::noLongerThere : own.status);
}

// ---- What scripts have of it ----

std::string lineOf(const Entry &entry) {
    return "page ID " + std::to_string(entry.page) + " of book \"" + entry.book + "\"";
}

// Pushes from the oldest to the newest and stops at the first entry that can't be pushed.
Value getHistory(Runtime &runtime) {
    engine::CallRecord &call = runtime.call;
    const Value list = VALUENEWSTACK(call);
    for (const Entry &entry : programOf(runtime).history.entries)
        if (!STACKPUSHONE(call, list, VALUENEWSTRING(call, lineOf(entry)))) break;
    return list;
}

// A page as scripts name it, or nothing with an error.
Reference pageFrom(Runtime &runtime, Value value) {
    if (value.isEngineReference()) return Reference(engine::CDBREFVALUE(value));
    const Value page = VALUEAS(runtime.call, engine::valueType::layer, value);
    return page && page.isObject() ? Reference(engine::CDBREFVALUE(referenceOf(runtime.call, page)))
                                   : Reference();
}

// A value that gives no page sets the error and leaves the list and the cursor alone.
void push(Runtime &runtime, Value value) {
    Program &program = programOf(runtime);
    const Reference page = pageFrom(runtime, value);
    if (!page) return CDBSETPLERR(runtime.call, notAPage);
    append(program, page);
    startAtNewest(program.history);
}

// Reads from the last element to the first, so the first becomes the newest. Of 120 pages, those
// at 119 down to 100 drop out again and 99 to 0 remain. Elements that give no page are skipped; an
// error in the call ends the loop and keeps what has been read so far.
void setHistory(Runtime &runtime, Value value) {
    History &history = programOf(runtime).history;
    history = {};
    for (uint32_t left = STACKGETSIZE(runtime.call, value); left > 0 && !runtime.call.error; --left) {
        const Reference page = pageFrom(runtime, STACKELEMENT(runtime.call, value, left - 1));
        if (page) append(programOf(runtime), page);
    }
    startAtNewest(history);
}

// The newest entry leaves the list even if its page can't be had; the error then carries the
// page's id.
Value pop(Runtime &runtime) {
    constexpr uint16_t emptyList = engine::errorNumber::emptyList;
    Program &program = programOf(runtime);
    History &history = program.history;
    if (history.entries.empty()) return CDBSETPLERR(runtime.call, emptyList), engine::nullValue;
    const Entry entry = std::move(history.entries.back());
    history.entries.pop_back();
    startAtNewest(history);
    engine::CallRecord own;
    const Reference page = pageOf(program, entry, own);
    if (page) return VALUEFROMCDBVALUE(runtime.call, page);
    CDBSETPLERR(runtime.call, hasGone(own) ? engine::errorNumber::noLongerThere : own.status,
                static_cast<int32_t>(entry.page));
    return engine::nullValue;
}

constexpr Binding routines[] = {
    {"popHistory", bind<pop>},
    {"popHistoryToIt", bind<pop>},
    {"pushHistory", bind<push>},
};
constexpr Command commands[] = {
    {data::DefaultRoutine::GoBack, doing<goBack>},
    {data::DefaultRoutine::HistoryDialog, doing<showHistory>},
};
constexpr SystemProperty properties[] = {{systemProperties::property("syshistory"), getHistory, setHistory}};

} // namespace

extern constinit const Feature historyFeature{routines, commands, properties};

void recordPage(Program &program, const Viewer &viewer) {
    if (&viewer != &program.viewers.main() || !viewer.page || !program.runtime.switches.recordsHistory)
        return;
    append(program, viewer.page);
    startAtNewest(program.history);
}

void renameInHistory(Program &program, const std::string &before, const std::string &after) {
    for (Entry &entry : program.history.entries)
        if (isSameFile(entry.book, before)) entry.book = after;
}

void forgetInHistory(Program &program, const std::string &book, uint32_t page) {
    History &history = program.history;
    // From the end down, so that erasing an entry doesn't shift those still to be looked at.
    for (size_t i = history.entries.size(); i-- > 0;) {
        const Entry &entry = history.entries[i];
        if (entry.page != page || !isSameFile(entry.book, book)) continue;
        history.entries.erase(history.entries.begin() + static_cast<ptrdiff_t>(i));
        // Keeps the cursor on its entry: with 1 erased, a cursor of 3 becomes 2.
        if (i < history.cursor) --history.cursor;
    }
    if (history.cursor >= history.entries.size()) startAtNewest(history);
}

void forgetInHistory(Program &program, const std::string &book) {
    std::erase_if(program.history.entries, [&](const Entry &entry) { return isSameFile(entry.book, book); });
    // Many entries may have gone at once, so the cursor isn't followed but starts afresh from the
    // newest.
    startAtNewest(program.history);
}

} // namespace app
