/*
 * Reads the settings from ini files and makes paths of the book names in them. The small readers
 * put a default in place of a missing or unusable entry, so their callers need no checks.
 * readAtStart ends with readAgain, which holds just the part that may be read anew while the
 * program runs.
 */
#include "app/shell/settings.h"

#include "app/runtime/runtime.h"
#include "platform/files.h"
#include "platform/ini.h"
#include "platform/text.h"
#include "utilities/files.h"

#include <cctype>
#include <charconv>

namespace app {
namespace {

std::string text(const char *key) {
    return platform::GetPrivateProfileString(platform::settingsSection, key, "", platform::settingsFile);
}

// Whatever is no number, or none that a page can have, leaves the usual one.
int number(const char *key, int least, int usual) {
    constexpr int greatest = 20160;
    const std::string given = text(key);
    int value = 0;
    // The text has to be a number to its very end: "800" is taken, but "800 px", an empty entry or
    // "20161" gives the usual value.
    const auto [end, fault] = std::from_chars(given.data(), given.data() + given.size(), value);
    const bool isNumber = fault == std::errc() && end == given.data() + given.size();
    return isNumber && value >= least && value <= greatest ? value : usual;
}

// A missing entry means on. Otherwise the first letter decides: "true" and "T" are on, "yes" and
// "1" are off.
bool isOn(const char *key) {
    const std::string given = text(key);
    return given.empty() || std::toupper(static_cast<unsigned char>(given[0])) == 'T';
}

} // namespace

void Settings::readAtStart(ProgramSwitches &switches) {
    switches.drawsDirect = isOn("startupDrawDirect");
    systemBooks = text("startupSysBooks");
    readAgain(switches);
}

void Settings::readAgain(ProgramSwitches &switches) {
    newPage = {number("startupWidth", 1, 8640), number("startupHeight", 144, 5760)};
    // Windows writes 0 here for metric units; without an entry the 1 makes them not metric.
    switches.isMetric = platform::GetProfileInt("intl", "iMeasure", 1) == 0;
}

bool startsWith3DInterface() {
    return isOn("startup3DInterface");
}

bool hasBookExtension(std::string_view path) {
    const std::string extension = platform::AnsiLower(utilities::extensionOf(path));
    return extension == ".qvn" || extension == ".sbk" || extension == ".exe";
}

std::string bookToOpen(std::string path) {
    const auto facts = platform::fileFacts(path);
    // A folder does not count: where "diary" is a folder, the result is "diary.qvn".
    const bool isFile = facts && !(facts->attributes & platform::directoryFile);
    return isFile || hasBookExtension(path) ? path : path + ".qvn";
}

std::string startupBook() {
    const std::string name = text("startupBook");
    // An empty name must not reach bookToOpen, which could make ".qvn" of it.
    return name.empty() ? name : utilities::FILEINWINPATH(bookToOpen(name));
}

} // namespace app
