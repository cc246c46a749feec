// How the book of the main window is printed: by scripts, dialogs and the preview alike. The settings travel
// with the book. What it brings is checked when it is read, so whoever prints can rely on it.
#pragma once

#include "data/records.h"

#include <string>
#include <string_view>
#include <vector>

namespace app {

class Program;

// PrintSettings::style and PrintSettings::scaling
namespace printStyle {
inline constexpr int pages = 1, columns = 2, groups = 3;
}
namespace printScaling {
inline constexpr int customMargins = 0, actualSize = 1, printerMargins = 2;
}
// PrintSettings::pageRange and PrintSettings::reportRange: the button of the dialog. Other numbers mean the
// current background there.
namespace printRange {
inline constexpr int thisPage = 2700, where = 2701, background = 2702, fromTo = 2703, all = 2704;
}

inline constexpr size_t longestCondition = 255;

struct PrintSettings {
    data::PrintSettings values = defaults(); // what lives only while a job runs is 0
    std::string conditions;               // an expression that is true for pages to be printed; empty: none
    std::vector<data::PrintField> fields; // of a report

    static data::PrintSettings defaults();
};

// To be read. Whoever changes them goes by the functions below.
const PrintSettings &printSettings(Program &program);

// As for a new book. The stored ones stay until something is set.
void restorePrintSettings(Program &program);

// Each refuses what can't be, and leaves everything as it was. What is taken goes into the book, too; one
// that can't be changed has its settings for as long as it is open.
struct PrintMargins { // page units
    int left, right, top, bottom;
};
PrintMargins marginsOf(const data::PrintSettings &values);
bool setPrintMargins(Program &program, PrintMargins margins);
bool setPrintGutters(Program &program, int width, int height);
bool setPrintSize(Program &program, int x, int y);
bool setPrintArrangement(Program &program, int across, int down);
bool setPrintStyle(Program &program, int style);
bool setPrintScaling(Program &program, int scaling);
bool setPrintGroupsAcross(Program &program, int groups);
bool setPrintLabelWidth(Program &program, int width);
enum class PrintSwitch : uint8_t { borders, clipText, fieldNames, pageBitmap };
void setPrintSwitch(Program &program, PrintSwitch which, bool on);
bool printSwitch(const PrintSettings &settings, PrintSwitch which);
// False, with the script error: it is no expression.
bool setPrintConditions(Program &program, std::string_view text);
void setPrintFields(Program &program, std::vector<data::PrintField> fields);
// Whoever only chooses other pages has not changed the book: then it isn't stored.
void setPrintRange(Program &program, int range, int first, int last, bool isStored);
bool hasChangedSince(Program &program, const PrintSettings &before);

} // namespace app
