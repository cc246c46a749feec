// Record fields as text files: a page for each record, and back. By the statements of scripts and the dialogs
// of the File menu.
#include "app/runtime/builtin.h"
#include "app/runtime/library/script_files.h"
#include "app/runtime/library/text_records.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/run_text.h"
#include "app/runtime/script_errors.h"
#include "app/shell/books/books.h"
#include "app/shell/books/pages.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/dialogs/dialogs.h"
#include "app/shell/input/cursors.h"
#include "data/commands.h"
#include "data/default-handlers.h"
#include "engine/books/books.h"
#include "engine/books/navigation.h"
#include "engine/editing/undo.h"
#include "engine/objects/new_objects.h"
#include "engine/text/fonts.h"
#include "engine/values/strings.h"
#include "platform/common_dialogs.h"
#include "platform/controls.h"
#include "platform/machine.h"
#include "platform/text.h"
#include "platform/windows.h"
#include "utilities/files.h"
#include "utilities/help_context.h"
#include "utilities/texts.h"
#include "utilities/units.h"

#include <algorithm>
#include <charconv>

namespace app {

using engine::Reference;
using engine::Value;
namespace property = engine::property;

namespace {

constexpr uint16_t badDelimiter = 110, noRecordFields = 92, emptyText = 8014, badWidth = 8252,
                   noFileName = 8060;
constexpr int widest = 32000;

// ---- How the lines are divided ----

bool readDelimiter(Program &program, std::string_view text, RecordForm &form) {
    // The comparison ignores case. The sign becomes a single tab character here, so it passes the
    // test for two characters below.
    if (platform::lstrcmpi(text, "^t") == 0) text = "\t";
    // Two characters are a sign like ^T, and there is no other.
    if (text.empty() || text[0] == '"' || text.size() == 2) return refuse(program, badDelimiter, text);
    // A longer delimiter is cut to its first 23 characters, not refused.
    form.delimiter = text.substr(0, 23);
    return true;
}

bool readWidths(Program &program, std::string_view text, bool isForReading, RecordForm &form) {
    if (text.empty()) return refuse(program, emptyText);
    while (!text.empty()) {
        std::string_view number = text.substr(0, text.find(','));
        // The 1 is for the comma, and std::min covers the last number, which has none. After "10,"
        // nothing is left, so a comma at the end is accepted, while "10,,5" yields an empty number
        // and is refused.
        text.remove_prefix(std::min(number.size() + 1, text.size()));
        number.remove_prefix(std::min(number.find_first_not_of(' '), number.size()));
        // For a number of blanks only, find_last_not_of gives npos, and npos + 1 is 0, so it stays
        // empty and from_chars refuses it.
        number = number.substr(0, number.find_last_not_of(' ') + 1);
        int width = 0;
        const auto [end, error] = std::from_chars(number.data(), number.data() + number.size(), width);
        // "12x" fails here because reading stops before the x. A number too large for an int
        // passes, as all its digits have been read, and is refused below as a bad width with width
        // still 0.
        if (error == std::errc::invalid_argument || end != number.data() + number.size())
            return refuse(program, engine::errorNumber::notValidHere, number);
        // Widths run from -32000 to 32000 without 0. Negative ones are good for export only.
        const bool isSound = error == std::errc() && width != 0 && width <= widest && width >= -widest;
        if (!isSound || (isForReading && width < 0))
            return refuse(program, badWidth, static_cast<int32_t>(width));
        form.widths.push_back(width);
    }
    return true;
}

// ---- Record fields ----

std::vector<uint32_t> recordFieldsOf(const Reference &background) {
    // The order in which the engine collects the fields decides the columns: field i takes or
    // gives column i of a record. Import and export both rely on it.
    engine::CallRecord own;
    std::vector<engine::ObjectId> found;
    CDBSENDVALUE(own, background, engine::objectMessage::collectOfClass,
                 platform::pack(UINT16_MAX, engine::objectClass::RecordField), &found);
    std::vector<uint32_t> ids;
    for (const engine::ObjectId &field : found) ids.push_back(field.id);
    return ids;
}
// Names a field of the background as it is on one page, so that reading or setting its text
// concerns that page's record and no other.
Reference fieldOfPage(const Reference &page, uint32_t id) {
    engine::CallRecord own;
    return Reference(CDBCREATEGRAPHICREF(own, page, engine::objectClass::RecordField, id));
}

// Where new record fields go: below those that are there, and then on in another column.
class NewFields {
public:
    // Finds the free place from the fields that exist: top_ ends up a gap below the lowest of
    // them, right_ at the rightmost edge. With no fields both stay at the margin. The font is
    // locked only while its measures are read.
    NewFields(Program &program, const std::vector<uint32_t> &fields) : program_(program) {
        engine::CallRecord own;
        const Viewer &viewer = program.viewers.current();
        page_ = engine::MessageValue(CDBGETVALUE(own, viewer.page, property::size)).point();
        const uint16_t font = CDBLOCKFONT(own, viewer.instance, program.runtime.drawing.text.font);
        letter_ = engine::FONTCHARWIDTH(font, 'W');
        height_ = engine::FONTASCENT(font) + engine::FONTDESCENT(font) + 2 * margin_ / 3;
        engine::UNLOCKFONT(font);
        for (const uint32_t id : fields) {
            engine::Rect bounds;
            CDBGETVALUE(own, fieldOfPage(viewer.page, id), property::bounds, &bounds);
            right_ = std::max<int>(right_, bounds.right);
            top_ = std::max<int>(top_, bounds.bottom + gap_);
        }
    }
    // False when it can't be made; the script error is set.
    bool make(int characters) {
        // A field that would pass the bottom of the page starts a new column, to the right of
        // everything placed so far and back at the top margin.
        if (top_ + height_ > page_.y) left_ = right_ + margin_, top_ = margin_;
        // Room for the characters and one more, each as wide as a W, plus half a letter. With a
        // letter of 100 units, 30 characters take 50 + 3100 = 3150 units, unless the edge of the
        // page comes first. The corners below still keep at least one letter of width if the
        // column starts near that edge or beyond it.
        const int right = std::min(page_.x, left_ + letter_ / 2 + letter_ * (characters + 1));
        const engine::PagePoint corners[] = {{left_, top_},
                                             {std::max(right, left_ + letter_), top_ + height_}};
        engine::CallRecord own;
        const Reference made(CDBNEWOBJECT(own, program_.viewers.current().instance,
                                          engine::objectClass::RecordField, corners,
                                          program_.runtime.drawing));
        if (!made) return refuse(program_, own.status);
        right_ = std::max(right_, right);
        top_ += height_ + gap_;
        return true;
    }

private:
    Program &program_;
    platform::Point page_;
    // These stand before left_, top_ and right_, which start from margin_: members are initialised
    // in the order of their declaration.
    const int margin_ = utilities::CXTTOPXT(12), gap_ = utilities::CYTTOPYT(10);
    int letter_ = 0, height_ = 0, left_ = margin_, top_ = margin_, right_ = margin_;
};

// ---- Importing ----

// A new book takes the first record on the page that it has.
bool isNewBook(const Viewer &viewer) {
    // All four conditions must hold: no file path, a single page, and no objects on the page or
    // its background. Otherwise the first record gets a page of its own as well.
    engine::CallRecord own;
    const auto countOn = [&](const Reference &layer) {
        return CDBGETVALUE(own, layer, property::objectCount);
    };
    return CDBFILEPATH(own, viewer.instance).empty() &&
           CDBGETVALUE(own, viewer.book, property::pageCount) == 1 && countOn(viewer.page) == 0 &&
           countOn(viewer.background) == 0;
}

bool importRecords(Program &program, const std::vector<TextRecord> &records, const RecordForm &form) {
    Viewer &viewer = program.viewers.current();
    const Reference book = viewer.book, background = viewer.background;
    std::vector<uint32_t> fields = recordFieldsOf(background);
    // Has to be asked before any field is made, because new fields on the background would make
    // the book look used.
    bool isFirst = isNewBook(viewer);
    // Fixed widths ask for a field each, even if the records are shorter. For delimited text the
    // widths are empty and the longest record decides: records of 3 and 5 columns with 2 fields
    // present lead to 3 new fields. Without records no field is made.
    size_t columns = records.empty() ? 0 : form.widths.size();
    for (const TextRecord &record : records) columns = std::max(columns, record.size());
    if (columns > fields.size()) {
        NewFields made(program, fields);
        // An empty delimiter means fixed widths, since exchange fills only one of the two.
        // Delimited columns have no known width, so they get room for 30 characters.
        for (size_t i = fields.size(); i < columns; ++i)
            if (!made.make(form.delimiter.empty() ? form.widths[i] : 30)) return false;
        // Collected again, so that the new ids are included and the columns follow the engine's
        // order.
        fields = recordFieldsOf(background);
    }
    engine::CallRecord own;
    // New pages share the background of the current page, as the record fields belong to it.
    const int64_t backgroundId = CDBGETVALUE(own, viewer.page, property::backgroundOfPage);
    // Pages go in right after the current one, in the order of the records: from position 4, they
    // land on 5, 6 and 7. In a new book the first record fills the existing page, and the second
    // goes to position 1.
    int position = CDBQUERYVALUE(own, viewer.page).position;
    Reference page = viewer.page;
    for (const TextRecord &record : records) {
        if (!std::exchange(isFirst, false)) {
            CDBSENDVALUE(own, book, engine::objectMessage::newPage, backgroundId, ++position);
            if (own.status) return refuse(program, own.status);
            page = findPage(program, own, book, engine::pageKind::position, position);
        }
        // Empty columns are skipped, leaving the field as the page has it. After an error the loop
        // stops, and nothing here takes back the pages already filled.
        for (size_t i = 0; i < std::min(record.size(), fields.size()); ++i) {
            const std::string_view text = record[i];
            if (!text.empty()) CDBSETVALUE(own, fieldOfPage(page, fields[i]), property::text, &text);
            if (own.status) return refuse(program, own.status);
        }
    }
    // The viewer ends on the page of the last record. Without records it stays where it is, and
    // that counts as success.
    return records.empty() || goToPlace(program, viewer, page);
}

// ---- Exporting ----

bool exportRecords(Program &program, std::string &text, const RecordForm &form) {
    // Writes a record for each page that has the viewer's current background, in page order, and
    // leaves out pages with other backgrounds. The fields are those of this background, so they
    // exist on all the pages that are written.
    const Viewer &viewer = program.viewers.current();
    const std::vector<uint32_t> fields = recordFieldsOf(viewer.background);
    if (fields.empty()) return refuse(program, noRecordFields);
    engine::CallRecord own;
    const Reference book = viewer.book, background = viewer.background;
    const auto count = static_cast<int>(CDBGETVALUE(own, book, property::pageCount));
    for (int position = 0; position < count; ++position) {
        const Reference page = findPage(program, own, book, engine::pageKind::position, position);
        const Reference its(CDBCREATEBKGNDREF(own, page));
        if (!CDBSAMEVALUEP(its, background, engine::Sameness::object)) continue;
        TextRecord record;
        for (const uint32_t id : fields)
            CDBGETVALUE(own, fieldOfPage(page, id), property::text, &record.emplace_back());
        if (own.status) return refuse(program, own.status);
        text += writeRecord(record, form);
    }
    return true;
}

// ---- Both ----

enum class Direction : uint8_t { in, out };
// Tells whether a statement has named the file or somebody has picked it in a dialog, which
// decides how report passes on a failure.
enum class ChosenBy : uint8_t { script, reader };

// Scripts expect some failures, and read them in `syserror`. Nobody else does.
bool report(Program &program, FileState state, const std::string &name, ChosenBy by) {
    Runtime &runtime = program.runtime;
    // A file picked in a dialog goes to refuseFile for any state. For a script that is running, a
    // file in use isn't a script error: only the outcome is kept, and the script goes on.
    if (by == ChosenBy::reader) return refuseFile(runtime, state, name);
    constexpr uint16_t isOpen = 558;
    if (state == FileState::inUse && runtime.machine->running()) return keepOutcome(runtime, isOpen), false;
    return reportFile(runtime, state, name);
}

bool exchange(Program &program, Direction direction, const std::string &name, ChosenBy by, bool isFixed,
              std::string_view how) {
    // Both directions go through here, from statements and from dialogs. The text in how is a list
    // of widths if isFixed is set, else a delimiter, and it is checked before any file is touched.
    ScriptFiles &files = program.runtime.files;
    keepOutcome(program.runtime);
    RecordForm form;
    if (isFixed ? !readWidths(program, how, direction == Direction::in, form)
                : !readDelimiter(program, how, form))
        return false;
    if (name.empty()) return refuse(program, noFileName);
    const WaitCursor waiting(program);
    std::string text;
    // The order of the && matters. An import makes no pages unless the file could be read, and an
    // export writes no file unless the records could be collected, so a background without record
    // fields leaves an existing file alone.
    const bool isDone =
        direction == Direction::in
            ? report(program, files.readWhole(name, text), name, by) &&
                  importRecords(program, readRecords(platform::fromTextFile(text), form), form)
            : exportRecords(program, text, form) && report(program, files.writeWhole(name, text), name, by);
    // Undo would take a field away, and with it the column that it has got.
    engine::CallRecord own;
    // Done after a failed import too, since fields and pages may have been made before it failed.
    if (direction == Direction::in)
        CDBSENDUNDO(own, program.viewers.current().instance, data::command::closeRecord);
    return isDone;
}

constexpr uint16_t fixedWidths = 53; // the word of the statement; else it is `delimited`

// The result is dropped, because the statement returns nothing. Scripts learn of a failure from
// the error or the outcome that has been recorded on the way.
void importText(Runtime &runtime, std::string_view name, uint16_t how, std::string_view text) {
    exchange(programOf(runtime), Direction::in, std::string(name), ChosenBy::script, how == fixedWidths,
             text);
}
void exportText(Runtime &runtime, std::string_view name, uint16_t how, std::string_view text) {
    exchange(programOf(runtime), Direction::out, std::string(name), ChosenBy::script, how == fixedWidths,
             text);
}

// ---- The dialogs of the File menu ----

using platform::LParam;
using platform::LResult;
using platform::Window;
using platform::WParam;

std::string text(uint16_t number) {
    return std::string(utilities::LOADRESSTR(number).value_or(""));
}

struct TextFormat { // kept for the next time
    std::string delimiter = ",", widths;
};

// One record for the file dialog and the two format dialogs it can open, which write their choices
// straight into it. The format is a reference to the kept one, so delimiter and widths last beyond
// this dialog, while the other choices start afresh each time.
struct ExchangeDialog {
    Program &program;
    bool isBook = false; // the chosen type of file
    bool isFixed = false;
    TextFormat &format = platform::own<TextFormat>();
    int from = 0, to = 0; // pages of a book, from 1; 0: all
    bool withBackground = true;
};

namespace textFormat {
enum { fixed = 4203, delimited = 4204, widths = 4205, delimiter = 4206 };
}
// With all that is in there selected, so that typing takes its place.
void enterEdit(Window dialog, int edit) {
    // Taking the focus sends EN_SETFOCUS to the dialog, and both format dialogs answer that by
    // checking the button that goes with the edit.
    SetFocus(GetDlgItem(dialog, edit));
    SendDlgItemMessage(dialog, edit, platform::EM_SETSEL, 0, platform::pack(0, -1));
}

LResult ASCIIFORMATDLGPROC(Window window, unsigned message, WParam wParam, LParam lParam) {
    using namespace platform;
    using namespace textFormat;
    if (message == WM_INITDIALOG) {
        // The record must be stored before dialogRecord can find it, here and in the later
        // messages.
        SetWindowLong(window, DWL_USER, lParam);
        const ExchangeDialog &dialog = *platform::dialogRecord<ExchangeDialog>(window);
        // Two characters are enough for a single delimiter or the sign ^t.
        SendDlgItemMessage(window, delimiter, EM_LIMITTEXT, 2, 0);
        SetDlgItemText(window, delimiter, dialog.format.delimiter);
        SetDlgItemText(window, widths, dialog.format.widths);
        // Must follow the two texts, because setting them sends EN_CHANGE, which checks the button
        // of the edit that was filled last.
        CheckRadioButton(window, fixed, delimited, dialog.isFixed ? fixed : delimited);
        enterEdit(window, dialog.isFixed ? widths : delimiter);
        // Returning 0 tells Windows that the focus has been set already. Otherwise it would move
        // it to the first control.
        return 0;
    }
    if (message != WM_COMMAND) return 0;
    const int id = wParam.lo(), news = lParam.hi();
    const bool isTyped = news == EN_CHANGE || news == EN_SETFOCUS;
    if (isTyped && (id == widths || id == delimiter))
        CheckRadioButton(window, fixed, delimited, id == widths ? fixed : delimited);
    if (id == fixed || id == delimited) enterEdit(window, id == fixed ? widths : delimiter);
    if (id == IDCANCEL) EndDialog(window, 0);
    if (id != IDOK) return 0;
    constexpr uint16_t noWidths = 88, noDelimiter = 89;
    const bool isFixed = IsDlgButtonChecked(window, fixed);
    const int edit = isFixed ? widths : delimiter;
    // Only the edit of the chosen kind has to be filled. If it is empty, the dialog stays open
    // with the focus in that edit.
    if (GetDlgItemText(window, edit).empty()) {
        showMessage(isFixed ? noWidths : noDelimiter, MB_OK | MB_ICONEXCLAMATION);
        enterEdit(window, edit);
        return 1;
    }
    // Nothing is written to the record before OK, so Cancel leaves the earlier format as it was.
    // Both texts are kept, including the one not in use now.
    ExchangeDialog &dialog = *platform::dialogRecord<ExchangeDialog>(window);
    dialog.isFixed = isFixed;
    dialog.format.delimiter = GetDlgItemText(window, delimiter);
    dialog.format.widths = GetDlgItemText(window, widths);
    EndDialog(window, 1);
    return 1;
}

namespace bookFormat {
enum { all = 4207, from = 4208, to = 4209, background = 4210, pages = 4211 };
}
LResult BOOKFORMATDLGPROC(Window window, unsigned message, WParam wParam, LParam lParam) {
    using namespace platform;
    using namespace bookFormat;
    // The background can be left out only for a range of pages. Choosing all pages checks its box
    // and greys it.
    const auto choose = [window](int button) {
        CheckDlgButton(window, all, button == all);
        CheckDlgButton(window, pages, button == pages);
        if (button == all) CheckDlgButton(window, background, true);
        EnableWindow(GetDlgItem(window, background), button == pages);
    };
    if (message == WM_INITDIALOG) {
        SetWindowLong(window, DWL_USER, lParam);
        for (const int edit : {from, to}) SendDlgItemMessage(window, edit, EM_LIMITTEXT, 5, 0);
        choose(all);
        return 1;
    }
    if (message != WM_COMMAND) return 0;
    const int id = wParam.lo();
    if (id == all) choose(all);
    // No call of choose is needed here: the focus that the edit gets sends EN_SETFOCUS, and the
    // next line checks the button.
    if (id == pages) enterEdit(window, from);
    if ((id == from || id == to) && (lParam.hi() == EN_CHANGE || lParam.hi() == EN_SETFOCUS)) choose(pages);
    if (id == IDCANCEL) EndDialog(window, 0);
    if (id != IDOK) return 0;
    ExchangeDialog &dialog = *platform::dialogRecord<ExchangeDialog>(window);
    const bool isPart = IsDlgButtonChecked(window, pages);
    // An empty or smaller first page becomes 1, as 0 would mean the whole book. An empty last page
    // stays 0, which importBook replaces by the number of pages.
    dialog.from = isPart ? std::max(GetDlgItemInt(window, from).value_or(1), 1) : 0;
    dialog.to = isPart ? GetDlgItemInt(window, to).value_or(0) : 0;
    dialog.withBackground = IsDlgButtonChecked(window, background);
    EndDialog(window, 1);
    return 1;
}

LResult ASCIIFILEDLGHOOKPROC(Window window, unsigned message, WParam wParam, LParam lParam) {
    using namespace platform;
    constexpr int formatButton = 4250, textDialog = 784, bookDialog = 785;
    constexpr const char *dialogProperty = "exchange";
    if (utilities::DEFHELPHOOK(window, message, wParam, lParam)) return 1;
    if (message == WM_INITDIALOG) {
        // The window belongs to the common dialog, so the record is attached as a property. At
        // this message lParam points to the OPENFILENAME that askAndExchange has filled.
        SetProp(window, dialogProperty, lParam.to<const OPENFILENAME>()->customData);
        return 0;
    }
    if (message != WM_COMMAND) return 0;
    auto &dialog = *MessageValue(GetProp(window, dialogProperty)).to<ExchangeDialog>();
    const int id = wParam.lo();
    const auto readType = [&] {
        const std::string type = GetDlgItemText(window, fileTypeList);
        // Any type whose text doesn't contain "txt" counts as a book. The type is read again on OK
        // and before the format dialog opens, so it is current at both moments.
        dialog.isBook = type.find("txt") == std::string::npos;
    };
    if (id == fileTypeList || id == IDOK) readType();
    // OK and the list of types return 0 as well, so that the common dialog goes on to handle them
    // itself.
    if (id != formatButton) return 0;
    readType();
    DialogBoxParam(dialog.program.start.instance, systemDialog(dialog.isBook ? bookDialog : textDialog),
                   window, dialog.isBook ? BOOKFORMATDLGPROC : ASCIIFORMATDLGPROC, &dialog);
    return 1;
}

bool importBook(Program &program, const ExchangeDialog &dialog, const std::string &path) {
    engine::CallRecord own;
    const Reference book(CDBCREATEBOOKREF(own, path, program.viewers.current().instance));
    if (!book) return refuse(program, own.status, path);
    const auto count = static_cast<int>(CDBGETVALUE(own, book, property::pageCount));
    // Builds a statement for the script machine. Pages from 3 with no last page, in a book of 12
    // and without background, give "import pages 3 to 12 of book it without background", where it
    // stands for the path handed over below.
    std::string statement = "import ";
    if (dialog.from)
        statement += "pages " + std::to_string(dialog.from) + " to " +
                     std::to_string(dialog.to ? dialog.to : count) + " of ";
    // The path itself never becomes part of the statement.
    statement += "book it";
    if (dialog.from && !dialog.withBackground) statement += " without background";
    Runtime &runtime = program.runtime;
    // The former setting is put back afterwards, whether the statement succeeds or not, since the
    // caller may have suspended errors itself.
    const bool before = std::exchange(runtime.errors.suspend, true);
    const bool isDone = ExecuteScriptText(runtime, statement, VALUENEWSTRING(runtime.call, path));
    runtime.errors.suspend = before;
    return isDone;
}

template<Direction direction>
bool askAndExchange(Program &program) {
    using namespace platform;
    constexpr bool reads = direction == Direction::in;
    constexpr uint16_t exportTypes = 1176, importTypes = 1177, anyText = 1070, anyBook = 1037;
    ExchangeDialog dialog{.program = program, .isBook = reads};
    const DialogTemplate layout = systemDialog(reads ? 712 : 711);
    OPENFILENAME file{.module = program.start.instance,
                      .dialogTemplate = &layout,
                      .filter = text(reads ? importTypes : exportTypes),
                      .file = text(reads ? anyBook : anyText),
                      .title = reads ? "Import" : "Export",
                      .flags = OFN_SHAREAWARE | OFN_HIDEREADONLY | OFN_ENABLETEMPLATE | OFN_ENABLEHOOK |
                               (reads ? OFN_FILEMUSTEXIST : OFN_PATHMUSTEXIST | OFN_OVERWRITEPROMPT),
                      .defaultExtension = "txt",
                      .customData = &dialog,
                      .hook = ASCIIFILEDLGHOOKPROC};
    // The resource divides the filter's parts with bars, but Windows expects zero characters
    // there.
    std::ranges::replace(file.filter, '|', '\0');
    constexpr uint16_t importing = 6, exporting = 7, texts = 1103;
    const Reference book = program.viewers.current().book;
    // Leaving the dialog without a file isn't a failure, so the command counts as done.
    if (!runFileDialog(program, file, !reads, reads ? importing : exporting, texts)) return true;
    // The viewer may show another book by the time the dialog closes, and then nothing may be read
    // into it or written from it.
    if (!stillShows(program, program.viewers.current(), book)) return false;
    // A name that ends in .txt is read as text even when the chosen type is a book.
    if (reads && platform::lstrcmpi(utilities::extensionOf(file.file), ".txt") != 0 && dialog.isBook)
        return importBook(program, dialog, file.file);
    if (RecordForm form; !dialog.isFixed && !readDelimiter(program, dialog.format.delimiter, form)) {
        // Puts the comma back as the kept delimiter, so the refused one doesn't turn up in the
        // next dialog. The widths are kept.
        dialog.format = {.widths = dialog.format.widths};
        return false;
    }
    return exchange(program, direction, file.file, ChosenBy::reader, dialog.isFixed,
                    dialog.isFixed ? dialog.format.widths : dialog.format.delimiter);
}

// Whoever has chosen a file is told what becomes of it, also when the script that has sent the command keeps
// its errors to itself. It can read them, too, and goes on.
template<Direction direction>
bool exchangeByDialog(Program &program) {
    Runtime &runtime = program.runtime;
    const bool isDone = askAndExchange<direction>(program);
    // A copy, so that the error can be recorded again once it has been reported. Without an error,
    // or with a silent one, there is nothing to show and the result passes through.
    const engine::ScriptError error = runtime.call.error;
    if (!error || error.kind == engine::ScriptError::Kind::silent) return isDone;
    ReportPendingScriptError(runtime);
    keepScriptError(runtime, error.number, VALUENEWSTRING(runtime.call, error.message));
    return false;
}

constexpr Command commands[] = {
    {data::DefaultRoutine::ImportDialog, doing<exchangeByDialog<Direction::in>>},
    {data::DefaultRoutine::ExportDialog, doing<exchangeByDialog<Direction::out>>},
};
constexpr Binding routines[] = {
    {"import", bind<importText>},
    {"export", bind<exportText>},
};

} // namespace

// A const at namespace scope is private to its source file unless it is declared extern, and the
// list of features refers to this one from outside.
extern constinit const Feature textExchangeFeature{routines, commands};

} // namespace app
