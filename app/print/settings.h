// How the book of the main window is printed: by scripts, dialogs and the preview alike.
#pragma once

#include "data/records.h"

#include <string>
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

struct PrintSettings {
    data::PrintSettings values = defaults(); // what is not stored in them is 0
    std::string conditions;               // an expression that is true for pages to be printed; empty: none
    std::vector<data::PrintField> fields; // of a report

    static data::PrintSettings defaults();
};

// Those of the running program.
PrintSettings &printSettings();

} // namespace app
