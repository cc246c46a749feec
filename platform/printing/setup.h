// What users set up for a printer. WIN.INI keeps it, in a section with the printer's name.
#pragma once

#include <string>

namespace platform {

struct PrinterSetup {
    bool isA4 = false;        // or else letter
    bool isOnItsSide = false; // the paper
    bool inColour = true;     // or else black and white

    static PrinterSetup of(const std::string &device);
    bool keep(const std::string &device) const; // false: it can't be written
};

} // namespace platform
