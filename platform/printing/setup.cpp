/*
 * Reads and writes the setup with the same keys and words, so a change to one side needs the
 * other.
 */
#include "platform/printing/setup.h"

#include "platform/files/locale.h"
#include "platform/ini.h"
#include "platform/text.h"

namespace platform {

PrinterSetup PrinterSetup::of(const std::string &device) {
    const auto is = [&](const char *key, const char *value, const char *missing) {
        return lstrcmpi(GetProfileString(device, key, missing), value) == 0;
    };
    // Case doesn't matter, but any other word, such as "A5", counts as letter.
    return {is("paper", "A4", hasA4() ? "A4" : "letter"), is("orientation", "landscape", "portrait"),
            is("colors", "yes", "yes")};
}

// Stops at the first failure; what was written before it stays.
bool PrinterSetup::keep(const std::string &device) const {
    return WriteProfileString(device, "paper", isA4 ? "A4" : "letter") &&
           WriteProfileString(device, "orientation", isOnItsSide ? "landscape" : "portrait") &&
           WriteProfileString(device, "colors", inColour ? "yes" : "no");
}

} // namespace platform
