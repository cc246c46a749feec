/*
 * Searches the texts of the current book, for the find and replace dialogs and for the script
 * routines. Both ways meet in findNext, which goes on behind the last match, page by page, and
 * share one Finding in Program with the options, the page and the last match. The dialogs read
 * their controls into it with readOptions, and scripts fill it in searchFor; showOrKeep then shows
 * and selects the match, except for searchLocate, which only reports it. While a dialog is open,
 * isUnderWay refuses other dialogs and searches by scripts. When isNew is set, the next search
 * begins at the reader's selection.
 */
#include "app/shell/dialogs/finding.h"

#include "app/runtime/builtin.h"
#include "app/runtime/objects/editing_commands.h"
#include "app/runtime/script_errors.h"
#include "app/shell/books/pages.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/dialogs/dialogs.h"
#include "app/shell/input/cursors.h"
#include "app/shell/input/focus.h"
#include "app/shell/viewers/painting.h"
#include "app/shell/viewers/placement.h"
#include "data/default-handlers.h"
#include "engine/books/navigation.h"
#include "engine/editing/focus.h"
#include "engine/values/lists.h"
#include "engine/values/objects.h"
#include "engine/values/strings.h"
#include "platform/controls.h"
#include "platform/metrics.h"
#include "platform/monitors.h"
#include "platform/windows.h"
#include "utilities/texts.h"

namespace app {

using engine::Reference;
using engine::Value;
namespace property = engine::property;

namespace {

constexpr uint16_t notFound = 86, nothingToRepeat = 8112, wrapQuestion = 8119, isSearching = 8197,
                   notOnBackground = 8198, notARecordField = 8201;

// ---- Searching ----

bool isBackground(const Reference &layer) {
    return Value(layer).referenceClass() == engine::objectClass::Background;
}

// Forgets the former search and takes the layer in view and its selection as the place to go on
// from, as if the selection were the last match.
void start(const Viewer &viewer, Finding &finding) {
    engine::CallRecord own;
    finding.isNew = false;
    finding.hasWrapped = false;
    finding.first.reset();
    finding.start = finding.page = viewer.showsBackground ? viewer.background : viewer.page;
    finding.last = {};
    const TextSelection selection = selectedText(viewer);
    // With nothing selected, `last` stays empty and names no field.
    if (!selection.object) return;
    const engine::ReferenceDetails focus = CDBQUERYVALUE(own, selection.object);
    finding.last.field = {focus.classId, focus.id};
    // Seen from a page, fields of the background and record fields both count as lying on the
    // background. When the background itself is shown, it is the layer that is searched, and
    // nothing lies below it.
    finding.last.isOnBackground =
        !viewer.showsBackground && (focus.layerClass == engine::objectClass::Background ||
                                    focus.classId == engine::objectClass::RecordField);
    // A selection has a start and a length, a range a start and the place behind its end: start 4
    // and length 3 become 4 to 7.
    finding.last.found = {selection.start, selection.start + selection.length};
}

// The next page to look through; a background is one by itself. Empty: all have been.
Reference pageBehind(Program &program, Finding &finding, bool asks) {
    engine::CallRecord own;
    const Reference book = program.viewers.current().book;
    const bool isAlone = isBackground(finding.page);
    // With a count of 0, a background is at its end at once and takes the way of the last page:
    // the question, then the same layer again.
    const int count = isAlone ? 0 : static_cast<int>(CDBGETVALUE(own, book, property::pageCount));
    // Positions count from 0. In a book of 3 pages, the page at 2 gives 3, which is not below the
    // count, so the search goes on at 0.
    int position = CDBQUERYVALUE(own, finding.page).position + 1;
    // A search of one page ends here, without a question. For a background that option does not
    // matter, since it is alone anyway.
    if (own.status || (finding.isOnThisPage && !isAlone)) return {};
    // The start page is looked through twice, because the first pass began at the selection and
    // left out what stands before it. After the second pass everything has been seen.
    if (finding.hasWrapped && CDBSAMEVALUEP(finding.page, finding.start, engine::Sameness::layer)) return {};
    if (position >= count) {
        const unsigned style = platform::MB_YESNO | platform::MB_ICONQUESTION;
        // The end of the book is passed once. This also stops a search that does not meet its
        // start page again.
        if (finding.hasWrapped) return {};
        // Scripts are not asked and go on at the beginning. Any answer but Yes declines, including
        // the Cancel that showBox gives when it cannot show the question.
        finding.isDeclined = asks && showMessage(wrapQuestion, style) != platform::IDYES;
        if (finding.isDeclined) return {};
        finding.hasWrapped = true;
        position = 0;
    }
    if (isAlone) return finding.page;
    return findPage(program, own, book, engine::pageKind::position, position);
}

// Record fields are only on the pages of their background.
bool mayHold(const Finding &finding, const Reference &page) {
    engine::CallRecord own;
    // An empty list means that the search is not limited to record fields, so every page may hold
    // a match. Otherwise pages of other backgrounds are passed over without a search.
    return finding.onlyRecordFields.empty() ||
           isSame(Reference(CDBCREATEBKGNDREF(own, page)), finding.fieldsOn);
}

// Tells whether a match lies in the same text as the last one, so that their positions can be
// compared. The same field seen from another page counts as another text.
bool isInText(const Finding &finding, const Finding::Match &match) {
    const engine::TextSearch &last = finding.last;
    return match.field == last.field && match.isOnBackground == last.isOnBackground &&
           CDBSAMEVALUEP(match.page, finding.page, engine::Sameness::layer);
}

// Having gone on at the beginning, the search comes to its first match again, or to where that has been.
bool isFirstAgain(Finding &finding) {
    const engine::TextSearch &last = finding.last;
    std::optional<Finding::Match> &first = finding.first;
    // Set by the first match only, with the state of hasWrapped at that time; for that match
    // itself the result is therefore false.
    if (!first) first = {finding.page, last.field, last.isOnBackground, finding.hasWrapped, last.found.from};
    // If the first match was at 10 before the end was passed, a later one at 4 in the same text is
    // still new, while one at 10 or more ends the search. A first match found after passing the
    // end is not compared; pageBehind ends such a search at the start page.
    return finding.hasWrapped && !first->hasWrapped && isInText(finding, *first) &&
           last.found.from >= first->from;
}

// Goes on behind the last match, over the end of the book when the reader agrees.
bool findNext(Program &program, Finding &finding, bool asks) {
    const Viewer &viewer = program.viewers.current();
    // A change between page and background, or to another book, makes the old place useless.
    // Turning pages within the book does not: the search still goes on behind its last match.
    if (finding.isNew || !finding.page || isBackground(finding.page) != viewer.showsBackground ||
        !CDBSAMEVALUEP(finding.page, viewer.page, engine::Sameness::book))
        start(viewer, finding);
    finding.isDeclined = false;
    const engine::TextPattern pattern(finding.text, finding.options);
    // `last` points to a local pattern, so the pointer is cleared again before this function
    // returns. These fields are set on each call because start() empties `last`.
    finding.last.pattern = &pattern;
    finding.last.onlyRecordFields = finding.onlyRecordFields;
    finding.last.searchesBackground = finding.withBackground;
    bool isFound = false;
    {
        const WaitCursor waiting(program);
        while (finding.page && !isFound) {
            engine::CallRecord own;
            // The page itself is asked for the next match and moves `last` to it; a negative
            // result means that there is none.
            isFound =
                mayHold(finding, finding.page) &&
                CDBSENDVALUE(own, finding.page, engine::objectMessage::findNextText, &finding.last) >= 0;
            if (own.status) break;
            // The page changes only when it has no further match. After a match it stays, and the
            // next call looks through the rest of it first.
            if (!isFound) finding.page = pageBehind(program, finding, asks);
        }
    }
    finding.last.pattern = nullptr;
    // Coming round to the first match counts as finding nothing, and so the reader hears that the
    // search is over.
    isFound = isFound && !isFirstAgain(finding);
    // After a failure the next attempt begins afresh at the selection, with the end of the book
    // not yet passed.
    finding.isNew = !isFound;
    return isFound;
}

// The words of a record field belong to the page.
Reference fieldOf(const Finding &finding) {
    engine::CallRecord own;
    const engine::ObjectId field = finding.last.field;
    // A record field is marked as lying on the background, yet its reference is made with the
    // page, since its words differ from page to page. Other fields of the background get a
    // reference to the background.
    const bool isBelow = finding.last.isOnBackground && field.classId != engine::objectClass::RecordField;
    const Reference layer = isBelow ? Reference(CDBCREATEBKGNDREF(own, finding.page)) : finding.page;
    return Reference(CDBCREATEGRAPHICREF(own, layer, field.classId, field.id));
}

TextSelection matchOf(const Finding &finding, const Reference &field) {
    const engine::TextRange &found = finding.last.found;
    return {field, static_cast<uint16_t>(found.from), static_cast<uint16_t>(found.length())};
}

// Shows the page and selects what was found, unless a handler goes elsewhere. Handlers may search, too.
bool show(Program &program, const Finding &finding) {
    Viewer &viewer = program.viewers.current();
    // Layer, field and range are copied before anything is shown: a handler that searches while
    // the page opens may change `finding`.
    const Reference layer = finding.page, field = fieldOf(finding);
    const TextSelection found = matchOf(finding, field);
    // Asks the viewer each time anew, because the answer may change while showPage runs.
    const auto isShown = [&] { return isSame(isBackground(layer) ? viewer.background : viewer.page, layer); };
    if (!isShown() && !showPage(program, viewer, layer)) return false;
    // The page was opened, but a handler has gone on to another one. That counts as shown, and
    // nothing is selected there.
    if (!isShown()) return true;
    return showLevel(program, viewer, isBackground(layer)) && selectText(program, viewer, found);
}

// The same. Readers who have to stay on their page, or in their field, come there with the next search.
bool showOrKeep(Program &program, Finding &finding) {
    const bool isShown = show(program, finding);
    if (!isShown) finding.isNew = true;
    return isShown;
}

// ---- The dialogs ----

enum Control {
    wholeWords = 3501,
    matchCase = 3502,
    find = 3503,
    replace = 3504,
    textToFind = 3506,
    textInstead = 3507,
    onlyFields = 3508,
    thisPage = 3509,
    fieldList = 3512,
    withoutBackground = 3513
};

// Lives in runFindDialog for as long as the modal dialog runs. The window keeps only a pointer to
// it.
struct FindDialog {
    Program &program;
    Finding &finding;
    Reference background;         // whose record fields are listed
    std::vector<uint32_t> fields; // as the list shows them
    platform::Point corner;       // where it has been opened
};

std::vector<engine::ObjectId> recordFieldsOn(Value background) {
    engine::CallRecord own;
    std::vector<engine::ObjectId> found;
    CDBSENDVALUE(own, background, engine::objectMessage::collectOfClass,
                 platform::pack(UINT16_MAX, engine::objectClass::RecordField), &found);
    return found;
}

void listRecordFields(platform::Window window, FindDialog &dialog) {
    engine::CallRecord own;
    const Reference background = dialog.program.viewers.current().background;
    // While the background is the same, the list stays as it is, along with what the reader has
    // chosen in it. At the first call `background` is still empty, so the list is filled.
    if (isSame(background, dialog.background)) return;
    dialog.background = background;
    dialog.fields.clear();
    // The list box and `fields` are emptied and filled together, because an entry's place in the
    // box is its index in `fields`. A box that sorts its entries would break this.
    SendDlgItemMessage(window, fieldList, platform::LB_RESETCONTENT, 0, 0);
    for (const engine::ObjectId &field : recordFieldsOn(background)) {
        const Reference object(CDBCREATEGRAPHICREF(own, background, field.classId, field.id));
        if (!CDBGETVALUE(own, object, property::visible) || !CDBGETVALUE(own, object, property::enabled))
            continue;
        std::string name;
        CDBGETVALUE(own, object, property::name, &name);
        if (name.empty()) name = "recordField id " + std::to_string(field.id);
        SendDlgItemMessage(window, fieldList, platform::LB_ADDSTRING, 0, name.c_str());
        // Ids mean something only together with their background, so an earlier choice is taken
        // over only if it was made on this one.
        const bool isChosen = isSame(dialog.finding.fieldsOn, background) &&
                              std::ranges::count(dialog.finding.onlyRecordFields, field.id);
        // Before the push below, the size of `fields` is the index of the entry just added: the
        // third entry finds a size of 2.
        SendDlgItemMessage(window, fieldList, platform::LB_SETSEL, isChosen, dialog.fields.size());
        dialog.fields.push_back(field.id);
    }
    // Without this, the box would stay checked while enableControls disables it.
    if (dialog.fields.empty()) CheckDlgButton(window, onlyFields, false);
}

// At least one of the record fields is chosen when only they are searched. A background is searched alone.
void enableControls(platform::Window window, const FindDialog &dialog) {
    // Brings the controls in line with each other. It runs after each command that has no case of
    // its own in SEARCHDIALOGPROC, so it must bear being called at any time.
    const bool isOnPage = !dialog.program.viewers.current().showsBackground;
    EnableWindow(GetDlgItem(window, onlyFields), isOnPage && !dialog.fields.empty());
    EnableWindow(GetDlgItem(window, thisPage), isOnPage);
    const bool onlyThese = IsDlgButtonChecked(window, onlyFields);
    EnableWindow(GetDlgItem(window, fieldList), onlyThese);
    // Selects the first entry: 1 stands for selecting, 0 is the index. An empty choice would
    // otherwise be read as a search without limits.
    if (onlyThese && SendDlgItemMessage(window, fieldList, platform::LB_GETSELCOUNT, 0, 0) == 0)
        SendDlgItemMessage(window, fieldList, platform::LB_SETSEL, 1, 0);
    EnableWindow(GetDlgItem(window, withoutBackground), isOnPage && !onlyThese);
    // There is nothing to find without a text, so the button waits for one.
    EnableWindow(GetDlgItem(window, find), !GetDlgItemText(window, textToFind).empty());
}

// What the dialog says now. A change starts the search anew.
void readOptions(platform::Window window, FindDialog &dialog) {
    Finding &finding = dialog.finding;
    const auto take = [&](auto &old, auto now) {
        // Compares before the new value moves in. With |= one change is enough, and later options
        // that are the same do not undo it.
        finding.isNew |= old != now;
        old = std::move(now);
    };
    const auto isChecked = [window](int id) { return IsDlgButtonChecked(window, id) != 0; };
    std::vector<uint32_t> fields;
    // When the box is not checked the loop ends at once, and the empty list stands for a search
    // that is not limited to record fields.
    for (size_t i = 0; i < dialog.fields.size() && isChecked(onlyFields); ++i)
        if (SendDlgItemMessage(window, fieldList, platform::LB_GETSEL, i, 0) > 0)
            fields.push_back(dialog.fields[i]);
    take(finding.text, GetDlgItemText(window, textToFind));
    take(finding.options.wholeWords, isChecked(wholeWords));
    take(finding.options.exactCase, isChecked(matchCase));
    take(finding.isOnThisPage, isChecked(thisPage));
    take(finding.withBackground, !isChecked(withoutBackground));
    take(finding.onlyRecordFields, std::move(fields));
    // Set without `take`, as is the replacement below: neither of them starts the search anew by
    // itself.
    finding.fieldsOn = dialog.background;
    // Both dialogs share this code, and the text to put in is read only where there is a control
    // for it.
    if (GetDlgItem(window, textInstead)) finding.replacement = GetDlgItemText(window, textInstead);
}

// Outside of the book's window as far as there is room, so that it covers little of what it finds.
platform::Point usualCorner(platform::Window window, platform::Window book) {
    const platform::Rect place = GetWindowRect(book);
    // The wish is to begin at the lower right corner of the book's window; the size goes along so
    // that the dialog can be fitted into the room there is.
    return pulledBack(platform::roomAround(book), {place.right, place.bottom}, GetWindowRect(window).size());
}

void initialise(platform::Window window, FindDialog &dialog) {
    const Finding &finding = dialog.finding;
    constexpr int longest = 255;
    for (const int edit : {textToFind, textInstead})
        SendDlgItemMessage(window, edit, platform::EM_LIMITTEXT, longest, 0);
    SetDlgItemText(window, textToFind, finding.text);
    SetDlgItemText(window, textInstead, finding.replacement);
    CheckDlgButton(window, wholeWords, finding.options.wholeWords);
    CheckDlgButton(window, matchCase, finding.options.exactCase);
    CheckDlgButton(window, thisPage, finding.isOnThisPage);
    CheckDlgButton(window, withoutBackground, !finding.withBackground);
    // Checked before the list is filled, because listRecordFields takes the check away again when
    // there are no fields to choose.
    CheckDlgButton(window, onlyFields,
                   !finding.onlyRecordFields.empty() && !dialog.program.viewers.current().showsBackground);
    listRecordFields(window, dialog);
    // There is nothing to replace until findFromDialog has found and selected something.
    EnableWindow(GetDlgItem(window, replace), false);
    enableControls(window, dialog);
    // Remembered so that closing can tell whether the reader has moved the dialog.
    dialog.corner = finding.corner.value_or(usualCorner(window, dialog.program.viewers.current().frame));
    SetWindowPos(window, {}, dialog.corner.x, dialog.corner.y, 0, 0,
                 platform::SWP_NOSIZE | platform::SWP_NOZORDER);
}

void findFromDialog(platform::Window window, FindDialog &dialog) {
    constexpr uint16_t noText = 84, findLabel = 1053, findNextLabel = 1054;
    // Read first, as a changed text or option sets isNew, on which findNext depends.
    readOptions(window, dialog);
    if (dialog.finding.text.empty()) return void(showMessage(noText, platform::MB_OK));
    const Viewer &viewer = dialog.program.viewers.current();
    const bool isFound = findNext(dialog.program, dialog.finding, true);
    // Scripts may keep the reader away from it, for instance in a field with wrong input.
    const bool isSelected = isFound && showOrKeep(dialog.program, dialog.finding) &&
                            isSame(viewer.focus, fieldOf(dialog.finding));
    engine::CDBRESETPLERR(dialog.program.runtime.call);
    // Readers who have just declined to go on at the beginning know that the search is over and
    // get no message.
    if (!isFound && !dialog.finding.isDeclined)
        showMessage(notFound, platform::MB_OK | platform::MB_ICONINFORMATION);
    SetDlgItemText(window, find, *utilities::LOADRESSTR(isFound ? findNextLabel : findLabel));
    // Replacing needs the match selected in the focused field, and a field in which the reader may
    // type.
    EnableWindow(GetDlgItem(window, replace), isSelected && mayType(viewer.focus));
    // The page found may have another background, and so other record fields to choose from.
    listRecordFields(window, dialog);
    enableControls(window, dialog);
    platform::SetActiveWindow(window);
    SetFocus(GetDlgItem(window, isFound ? find : textToFind));
    // From 0 to -1 is the whole text, so that typing replaces it at once.
    if (!isFound) SendDlgItemMessage(window, textToFind, platform::EM_SETSEL, 0, platform::pack(0, -1));
}

void replaceFromDialog(platform::Window window, FindDialog &dialog) {
    // A text or option changed since the match sets isNew here; the replacement alone does not.
    readOptions(window, dialog);
    Finding &finding = dialog.finding;
    const Viewer &viewer = dialog.program.viewers.current();
    engine::CallRecord own;
    const std::string_view words = finding.replacement;
    // Scripts may have selected something else since.
    const bool isSelected = isSame(selectedText(viewer), matchOf(finding, fieldOf(finding)));
    // Replaces the selection in the focused field. If the selection is no longer the match,
    // nothing is written and only the controls below change.
    if (isSelected) CDBSENDFOCUS(own, viewer.instance, engine::focusCommand::replace, &words);
    if (isSelected && !own.status) {
        engine::TextRange &found = finding.last.found;
        // Putting 5 characters in place of a match from 4 to 7 gives a growth of 2, and the range
        // becomes 4 to 9. The next search then goes on behind the new words and does not look for
        // matches inside them.
        const int growth = static_cast<int>(words.size()) - found.length();
        found.to += growth;
        // The first match lies further on in the same text and has moved along: with a growth of
        // 2, one at 20 is now at 22. isFirstAgain would otherwise compare with the old place.
        if (finding.first && isInText(finding, *finding.first) && found.from < finding.first->from)
            finding.first->from += growth;
        // Selects the words just put in, using the range as corrected above.
        CDBSETFOCUSPROP(own, viewer.instance, property::caretRange, platform::pack(found.from, found.to));
    }
    // The focus leaves the Replace button before it is disabled, or the keyboard would remain with
    // a control that takes no input.
    SetFocus(GetDlgItem(window, find));
    EnableWindow(GetDlgItem(window, replace), false);
}

platform::LResult SEARCHDIALOGPROC(platform::Window window, unsigned message, platform::WParam wParam,
                                   platform::LParam lParam) {
    if (message == platform::WM_INITDIALOG) {
        // Stored before anything else, since the commands below get the record back from the
        // window.
        SetWindowLong(window, platform::DWL_USER, lParam);
        initialise(window, *lParam.to<FindDialog>());
        return 1;
    }
    if (message != platform::WM_COMMAND) return 0;
    auto &dialog = *platform::dialogRecord<FindDialog>(window);
    switch (wParam.lo()) {
    case find: findFromDialog(window, dialog); return 1;
    case replace: replaceFromDialog(window, dialog); return 1;
    case platform::IDCANCEL: {
        // Closing keeps what the dialog says, so that searchAgain and the next dialog can use it.
        readOptions(window, dialog);
        const platform::Point corner = GetWindowRect(window).topLeft();
        // Only a corner that the reader has chosen is remembered. Otherwise the next dialog is
        // placed by the book's window again.
        if (corner != dialog.corner) dialog.finding.corner = corner;
        EndDialog(window, 1);
        return 1;
    }
    default: enableControls(window, dialog); return 1;
    }
}

// Serves both dialogs; the number of the template is their only difference here.
template<int number>
bool runFindDialog(Program &program) {
    Finding &finding = program.finding;
    if (finding.isUnderWay) return refuse(program, isSearching);
    if (program.locksScreen) lockAllScreens(program, false);
    finding.isUnderWay = true;
    // Each dialog begins at the reader's selection, even if its options are those of the last
    // search.
    finding.isNew = true;
    FindDialog dialog{program, finding, {}, {}, {}};
    // Returns only when the dialog is closed, so `dialog` outlives the window that points to it,
    // and isUnderWay covers the whole time.
    runDialog(program, platform::systemDialog(number), SEARCHDIALOGPROC, &dialog);
    finding.isUnderWay = false;
    return true;
}

// ---- Scripts ----

namespace searchWord {
// Bits that add up: 1 + 16 = 17 asks for whole words on this page only.
constexpr uint16_t wholeWords = 1, matchCase = 2, records = 4, again = 8, thisPage = 16, background = 64;
}

// Those that are named, or else all.
std::vector<uint32_t> recordFieldsFrom(Runtime &runtime, const Reference &background, Value fields) {
    std::vector<uint32_t> ids;
    engine::CallRecord &call = runtime.call;
    // Null names no fields, so all record fields of the background are taken, hidden ones
    // included, unlike in the dialog's list.
    if (fields.isNull()) {
        for (const engine::ObjectId &each : recordFieldsOn(background)) ids.push_back(each.id);
        return ids;
    }
    const auto add = [&](Value object) {
        const Reference reference(engine::CDBREFVALUE(referenceOf(call, object)));
        engine::CallRecord own;
        const engine::ReferenceDetails details = CDBQUERYVALUE(own, reference);
        // A record field may be named by way of a page or of its background, so its layer is
        // traced to the background before the comparison.
        const Reference layer(CDBLAYEROFVALUE(own, reference));
        if (details.classId != engine::objectClass::RecordField ||
            !isSame(Reference(CDBCREATEBKGNDREF(own, layer)), background))
            return CDBSETPLERR(call, notARecordField, object);
        ids.push_back(details.id);
    };
    if (!engine::isList(fields)) {
        add(fields);
    } else {
        // Stops at the first object that does not fit. The ids gathered so far are still returned,
        // so the caller has to look at call.error.
        for (uint32_t i = 0; i < STACKGETSIZE(call, fields) && !call.error; ++i)
            add(STACKELEMENT(call, fields, i));
    }
    return ids;
}

bool searchFor(Runtime &runtime, uint16_t words, Value fields, std::string_view text) {
    Program &program = programOf(runtime);
    Finding &finding = program.finding;
    if (finding.isUnderWay) return refuse(program, isSearching);
    // Repeating keeps the text, the options and the place of the last search; the fields and the
    // text passed along with it are not looked at.
    if (words & searchWord::again) {
        if (finding.text.empty()) return refuse(program, nothingToRepeat);
    } else {
        if (text.empty()) return false;
        // Naming fields is enough to limit the search to them, even without the bit for records.
        const bool onlyRecords = words & searchWord::records || !fields.isNull();
        if (onlyRecords && program.viewers.current().showsBackground) return refuse(program, notOnBackground);
        // Everything but the corner of the dialog goes back to its initial value, so no match or
        // page of an earlier search is left.
        finding = {.corner = finding.corner};
        finding.text = text;
        finding.options = {.wholeWords = (words & searchWord::wholeWords) != 0,
                           .exactCase = (words & searchWord::matchCase) != 0};
        finding.isOnThisPage = words & searchWord::thisPage;
        finding.withBackground = words & searchWord::background;
        finding.fieldsOn = program.viewers.current().background;
        if (onlyRecords) finding.onlyRecordFields = recordFieldsFrom(runtime, finding.fieldsOn, fields);
        // An empty list would mean a search without limits to mayHold, so a search for record
        // fields that finds none to look in has to end here.
        if (runtime.call.error || (onlyRecords && finding.onlyRecordFields.empty())) return false;
    }
    return findNext(program, finding, false);
}

void search(Runtime &runtime, uint16_t words, Value fields, std::string_view text) {
    Program &program = programOf(runtime);
    // A match that cannot be shown is reported to the script like one that was not found.
    const bool isFound = searchFor(runtime, words, fields, text) && showOrKeep(program, program.finding);
    // Scripts read from sysError that there was no match.
    if (runtime.call.error) return;
    if (isFound) return keepOutcome(runtime);
    keepScriptError(runtime, notFound, VALUENEWSTRING(runtime.call, *utilities::LOADRESSTR(notFound)));
}
void searchAgain(Runtime &runtime, uint16_t, uint16_t words, Value fields, std::string_view text) {
    // Adds the bit to whatever the caller gives, so that searchFor takes the branch that repeats.
    search(runtime, words | searchWord::again, fields, text);
}

// The field, and its first and last character that match; null when there is none.
Value searchLocate(Runtime &runtime, uint16_t words, Value fields, std::string_view text) {
    // Nothing is shown or selected here. The place of the match is kept all the same, and a
    // searchAgain goes on behind it.
    if (!searchFor(runtime, words, fields, text)) return engine::nullValue;
    engine::CallRecord &call = runtime.call;
    const Finding &finding = programOf(runtime).finding;
    const Value place = engine::VALUENEWSTACK(call);
    appendBelow(call, place, VALUEFROMCDBVALUE(call, fieldOf(finding)));
    // Scripts count characters from 1 and include the last one. The range 4 to 7 becomes 5 and 7:
    // the start moves by one, while the end, which lies behind the last character, already has the
    // right number.
    appendBelow(call, place, Value::integer(finding.last.found.from + 1));
    appendBelow(call, place, Value::integer(finding.last.found.to));
    return place;
}

constexpr Binding routines[] = {
    {"search", bind<search>},
    {"searchAgain", bind<searchAgain>},
    {"searchLocate", bind<searchLocate>},
};
constexpr Command commands[] = {
    {data::DefaultRoutine::FindDialog, doing<runFindDialog<737>>},
    {data::DefaultRoutine::ReplaceDialog, doing<runFindDialog<754>>},
};

} // namespace

extern constinit const Feature findFeature{routines, commands};

} // namespace app
