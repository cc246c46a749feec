/*
 * Holds the print settings of the main book in memory and writes them back when they change. load
 * reads three properties of the book and replaces values that could not have been set; known keeps
 * the result until another book is taken. A setter that refuses its arguments answers false and
 * leaves the settings alone. Numbers and switches go through change, which calls save only if a
 * value differs, while conditions and fields make their own comparison. save writes all three
 * properties together.
 */
#include "app/print/settings.h"

#include "app/print/printer.h"
#include "app/print/report_fields.h"
#include "app/runtime/run_text.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/program.h"
#include "platform/machine.h"

#include <cstring>

namespace app {
namespace {

constexpr uint16_t inch = 1440;
constexpr int mostPagesOnSheet = 32;

bool isLength(int length) {
    return length >= 0 && length <= INT16_MAX;
}
// Each number is checked before the product, which then can't overflow. 4 by 8 is allowed; 6 by 6
// is not, as it makes 36.
bool isArrangement(int across, int down) {
    return across >= 1 && down >= 1 && across <= mostPagesOnSheet && down <= mostPagesOnSheet &&
           across * down <= mostPagesOnSheet;
}
bool isWithin(int value, int low, int high) {
    return value >= low && value <= high;
}

// ---- In the book ----

// A stored field that could not have been set is as in a new book.
data::PrintSettings checked(data::PrintSettings stored) {
    const data::PrintSettings usual = PrintSettings::defaults();
    // Begins with the defaults and takes over field by field, so what isn't named below, such as
    // fieldCount, stays as in the defaults.
    data::PrintSettings values = usual;
    const auto take = [&](auto data::PrintSettings::*field, bool isSound) {
        if (isSound) values.*field = stored.*field;
    };
    using Settings = data::PrintSettings;
    for (const auto field :
         {&Settings::pageRange, &Settings::reportRange, &Settings::firstIndex, &Settings::lastIndex,
          &Settings::pageBitmap, &Settings::hasHeader, &Settings::hasFooter})
        take(field, true);
    for (const auto field :
         {&Settings::leftMargin, &Settings::rightMargin, &Settings::topMargin, &Settings::bottomMargin,
          &Settings::gutterWidth, &Settings::gutterHeight, &Settings::sizeX, &Settings::sizeY})
        take(field, isLength(stored.*field));
    // Both or neither: a stored 8 by 5 makes 40, and then across and down are both 1.
    const bool isSoundArrangement = isArrangement(stored.across, stored.down);
    take(&Settings::across, isSoundArrangement);
    take(&Settings::down, isSoundArrangement);
    take(&Settings::groupsAcross, isWithin(stored.groupsAcross, 1, 4));
    take(&Settings::style, isWithin(stored.style, printStyle::pages, printStyle::groups));
    take(&Settings::labelWidth, isWithin(stored.labelWidth, 1, INT16_MAX));
    take(&Settings::previewZoom, stored.previewZoom <= 1);
    // Only the low three bits count: 9 is read as 1.
    stored.scaling &= 7;
    take(&Settings::scaling, stored.scaling <= printScaling::printerMargins);
    // Any value but 0 becomes 1, as setPrintSwitch stores it; otherwise switching on what is on
    // already could look like a change.
    for (const auto field : {&Settings::borders, &Settings::clipText, &Settings::fieldNames})
        values.*field = stored.*field != 0;
    return values;
}

std::string bytesOf(engine::Value book, uint16_t property) {
    engine::CallRecord own;
    std::string bytes;
    CDBGETVALUE(own, book, property, &bytes);
    return own.status ? std::string() : bytes;
}

PrintSettings load(engine::Value book) {
    PrintSettings settings;
    const std::string stored = bytesOf(book, engine::property::printSettings);
    // Bytes of another length are not read at all, and the values stay as a new PrintSettings has
    // them.
    if (stored.size() == sizeof(data::PrintSettings)) {
        data::PrintSettings values;
        std::memcpy(&values, stored.data(), sizeof values);
        settings.values = checked(values);
    }
    const std::string text = bytesOf(book, engine::property::printConditions);
    // Ends at the zero byte that save has added; without one find gives npos, and longestCondition
    // is the limit.
    settings.conditions = text.substr(0, std::min(text.find('\0'), longestCondition));
    settings.fields = unpackFields(bytesOf(book, engine::property::printFields));
    // Counts the fields that were really read, whatever count the book had stored.
    settings.values.fieldCount = static_cast<uint16_t>(settings.fields.size());
    return settings;
}

void save(Program &program, const PrintSettings &settings) {
    const engine::Value book = program.viewers.main().book;
    const auto store = [&](uint16_t property, std::string_view bytes) {
        engine::CallRecord own;
        CDBSETVALUE(own, book, property, &bytes);
    };
    const auto *const values = reinterpret_cast<const char *>(&settings.values);
    store(engine::property::printSettings, {values, sizeof settings.values});
    // The zero at the end is stored too: three characters make 4 bytes. No conditions are stored
    // as no bytes.
    const size_t withEnd = settings.conditions.empty() ? 0 : settings.conditions.size() + 1;
    store(engine::property::printConditions, {settings.conditions.c_str(), withEnd});
    store(engine::property::printFields, packFields(settings.fields));
}

// ---- In the program ----

struct KnownSettings {
    unsigned book = 0; // Program::booksTaken, when they were read
    PrintSettings settings;
};

// The reference leads into the one place there is for settings: once another book is taken, the
// next call overwrites it with that book's. So don't keep it across anything that may change the
// book.
PrintSettings &known(Program &program) {
    auto &all = platform::own<KnownSettings>();
    if (all.book != program.booksTaken) all = {program.booksTaken, load(program.viewers.main().book)};
    return all.settings;
}

bool areSame(const data::PrintSettings &a, const data::PrintSettings &b) {
    return std::memcmp(&a, &b, sizeof a) == 0;
}

// A book is changed only by what differs from before.
template<class Change>
bool change(Program &program, bool isAllowed, const Change &change) {
    if (!isAllowed) return false;
    PrintSettings &settings = known(program);
    const data::PrintSettings before = settings.values;
    change(settings.values);
    if (!areSame(settings.values, before)) save(program, settings);
    return true;
}

// Cuts to 16 bits without a test, 65537 to 1, so limits have to be checked before.
uint16_t stored(int value) {
    return static_cast<uint16_t>(value);
}

} // namespace

data::PrintSettings PrintSettings::defaults() {
    // The braces set all that isn't named below to 0, such as sizeX, sizeY, hasHeader and
    // hasFooter.
    data::PrintSettings values{};
    values.pageRange = 2;
    values.reportRange = 3;
    values.down = values.across = 1;
    values.groupsAcross = 1;
    values.fieldNames = 1;
    values.leftMargin = values.rightMargin = values.topMargin = values.bottomMargin = inch;
    values.gutterWidth = values.gutterHeight = inch / 4;
    values.style = printStyle::pages;
    values.borders = 1;
    values.labelWidth = inch * 3 / 2;
    return values;
}

const PrintSettings &printSettings(Program &program) {
    return known(program);
}
void restorePrintSettings(Program &program) {
    // KnownSettings::book is left as it is, so the book is not read again. Nothing is written
    // here: the book has its old settings until the next save.
    known(program) = {};
}

PrintMargins marginsOf(const data::PrintSettings &values) {
    return {values.leftMargin, values.rightMargin, values.topMargin, values.bottomMargin};
}

bool setPrintMargins(Program &program, PrintMargins margins) {
    for (const int margin : {margins.left, margins.right, margins.top, margins.bottom})
        if (!isLength(margin)) return false;
    const OpenPrinter printer(OpenPrinter::information);
    // Some paper must be left between the margins: on paper 12240 units wide, 6120 and 6120 are
    // refused. Without a printer there is nothing to measure against, and the answer is false too.
    if (!printer || margins.left + margins.right >= printer.unitsAcross(printer.paper.width) ||
        margins.top + margins.bottom >= printer.unitsDown(printer.paper.height))
        return false;
    const PrintMargins least = printer.margins();
    // Compared in the printer's own measure, so a difference that vanishes in the conversion
    // doesn't count as outside.
    const bool isOutside = printer.across(margins.left) < printer.across(least.left) ||
                           printer.across(margins.right) < printer.across(least.right) ||
                           printer.down(margins.top) < printer.down(least.top) ||
                           printer.down(margins.bottom) < printer.down(least.bottom);
    constexpr uint16_t keepThem = 7008;
    // The user is asked only while suspend is set; otherwise margins outside are taken as given.
    // Any answer but yes keeps the old margins and still returns true, as nothing was refused.
    if (isOutside && program.runtime.errors.suspend &&
        showMessage(keepThem, platform::MB_YESNO | platform::MB_ICONQUESTION) != platform::IDYES)
        return true;
    return change(program, true, [&](data::PrintSettings &values) {
        values.leftMargin = stored(margins.left);
        values.rightMargin = stored(margins.right);
        values.topMargin = stored(margins.top);
        values.bottomMargin = stored(margins.bottom);
    });
}

namespace {

bool fitsPaper(int width, int height) {
    // Comes first, so that no printer is opened for a length that can't be stored.
    if (!isLength(width) || !isLength(height)) return false;
    const OpenPrinter printer(OpenPrinter::information);
    return printer && width < printer.unitsAcross(printer.paper.width) &&
           height < printer.unitsDown(printer.paper.height);
}

} // namespace

bool setPrintGutters(Program &program, int width, int height) {
    return change(program, fitsPaper(width, height), [&](data::PrintSettings &values) {
        values.gutterWidth = stored(width);
        values.gutterHeight = stored(height);
    });
}
bool setPrintSize(Program &program, int x, int y) {
    return change(program, fitsPaper(x, y), [&](data::PrintSettings &values) {
        values.sizeX = stored(x);
        values.sizeY = stored(y);
    });
}
bool setPrintArrangement(Program &program, int across, int down) {
    return change(program, isArrangement(across, down), [&](data::PrintSettings &values) {
        values.across = stored(across);
        values.down = stored(down);
    });
}
bool setPrintStyle(Program &program, int style) {
    return change(program, isWithin(style, printStyle::pages, printStyle::groups),
                  [&](data::PrintSettings &values) { values.style = stored(style); });
}
bool setPrintScaling(Program &program, int scaling) {
    return change(program, isWithin(scaling, printScaling::customMargins, printScaling::printerMargins),
                  [&](data::PrintSettings &values) { values.scaling = static_cast<uint8_t>(scaling); });
}
bool setPrintGroupsAcross(Program &program, int groups) {
    return change(program, isWithin(groups, 1, 4),
                  [&](data::PrintSettings &values) { values.groupsAcross = stored(groups); });
}
bool setPrintLabelWidth(Program &program, int width) {
    return change(program, isWithin(width, 1, INT16_MAX),
                  [&](data::PrintSettings &values) { values.labelWidth = stored(width); });
}

void setPrintSwitch(Program &program, PrintSwitch which, bool on) {
    change(program, true, [&](data::PrintSettings &values) {
        switch (which) {
        case PrintSwitch::borders: values.borders = on; break;
        case PrintSwitch::clipText: values.clipText = on; break;
        case PrintSwitch::fieldNames: values.fieldNames = on; break;
        case PrintSwitch::pageBitmap: values.pageBitmap = on; break;
        }
    });
}
bool printSwitch(const PrintSettings &settings, PrintSwitch which) {
    switch (which) {
    case PrintSwitch::borders: return settings.values.borders;
    case PrintSwitch::clipText: return settings.values.clipText;
    case PrintSwitch::fieldNames: return settings.values.fieldNames;
    case PrintSwitch::pageBitmap: return settings.values.pageBitmap;
    }
    return false;
}

bool setPrintConditions(Program &program, std::string_view text) {
    // The same text again is neither compiled nor saved, and the ranges stay as they are.
    if (text == known(program).conditions) return true;
    constexpr uint16_t cannotSetPrinter = 8174;
    // Without its end it might be true for other pages.
    if (text.size() > longestCondition) return refuse(program, cannotSetPrinter);
    // Compiled only as a test; no result is kept here. A failure leaves the old conditions in
    // force.
    if (!text.empty() && !CompileExpressionText(program.runtime, text)) return false;
    PrintSettings &settings = known(program);
    settings.conditions = text;
    // The ranges follow the text: without conditions both go back to the values in defaults. A
    // caller who wants another range calls setPrintRange afterwards, as runPrintReport does.
    settings.values.pageRange = text.empty() ? uint16_t{2} : uint16_t{4};
    settings.values.reportRange = text.empty() ? uint16_t{3} : uint16_t{2};
    save(program, settings);
    return true;
}

void setPrintFields(Program &program, std::vector<data::PrintField> fields) {
    PrintSettings &settings = known(program);
    // Compares the stored forms, so a list that would give the same bytes isn't written again.
    if (packFields(fields) == packFields(settings.fields)) return;
    settings.fields = std::move(fields);
    settings.values.fieldCount = static_cast<uint16_t>(settings.fields.size());
    save(program, settings);
}

bool hasChangedSince(Program &program, const PrintSettings &before) {
    return !areSame(known(program).values, before.values) || known(program).conditions != before.conditions;
}

// The style decides which of the two ranges is set, so it has to be set before. With isStored
// false the values change only in memory, but the next save for any other reason writes them too.
void setPrintRange(Program &program, int range, int first, int last, bool isStored) {
    PrintSettings &settings = known(program);
    data::PrintSettings &values = settings.values;
    (values.style == printStyle::pages ? values.pageRange : values.reportRange) = stored(range);
    values.firstIndex = stored(first);
    values.lastIndex = stored(last);
    if (isStored) save(program, settings);
}

} // namespace app
