// Files that are made under new names: for a while, or to take the place of others.
#include "platform/files/file_system.h"
#include "platform/files/leftovers.h"
#include "platform/machine.h"
#include "platform/text.h"

#include <cerrno>
#include <cstdio>

#include <fcntl.h>
#include <unistd.h>

namespace platform {
namespace {

// The folder must end in a backslash. For "C:\T\", "new" and 10 this gives "C:\T\~NEW000A.TMP".
// Four digits are kept, so the name has at most eight characters before the dot.
std::string temporaryName(const std::string &folder, std::string_view prefix, unsigned number) {
    char digits[9];
    std::snprintf(digits, sizeof digits, "%04X", number & 0xFFFF);
    return folder + '~' + AnsiUpper(prefix.substr(0, 3)) + digits + ".TMP";
}

// Other machines may look for a name at the same time, so making the file decides.
std::string makeNewFile(const std::string &folder, std::string_view prefix, mode_t mode) {
    // The start depends on the process, so that two of them seldom try the same names. As
    // temporaryName() keeps 16 bits, 0x10000 tries go through all numbers once, wherever they
    // begin.
    for (unsigned tries = 0, start = static_cast<unsigned>(getpid()) * 257; tries < 0x10000; ++tries) {
        const Place place = locate(temporaryName(folder, prefix, start + tries));
        if (const int refused = place.error ? place.error : mayChange(place)) return fileError(refused), "";
        if (place.exists) continue;
        const int descriptor = open(place.host.c_str(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, mode);
        if (descriptor >= 0) {
            close(descriptor);
            rememberLeftover(place.host);
            return place.path;
        }
        // Another program was faster with this name, so the next one is tried. Any other error
        // would most likely repeat itself.
        if (errno != EEXIST) return fileErrorOfHost(), "";
    }
    return fileError(accessDenied), "";
}

} // namespace

std::string GetTempFileName(char letter, std::string_view prefix, unsigned number) {
    std::string folder = fromHostPath(shared<FileSystem>().temporary());
    if (letter && AnsiUpper(static_cast<unsigned char>(letter)) != static_cast<unsigned char>(folder[0]))
        folder = currentDirectory(letter);
    if (!folder.ends_with('\\')) folder += '\\';
    // With a number the caller gets just a name, and no file is made or looked for. With 0 an
    // empty file is made that holds the name.
    return number ? temporaryName(folder, prefix, number) : makeNewFile(folder, prefix, 0600);
}

bool WriteWholeFile(std::string_view name, std::span<const std::byte> bytes) {
    const Place place = locate(name);
    if (place.error) return fileError(place.error), false;
    if (const int refused = mayChange(place)) return fileError(refused), false;
    const std::string folder = place.path.substr(0, place.path.rfind('\\') + 1);
    // In the same folder, where it can take the place of the old file in one step. Until then the
    // old contents stay whole.
    const std::string beside = makeNewFile(folder, "NEW", 0666);
    // Without a new file nothing is opened, so the error that the next line looks at is still that
    // of making it.
    File file = beside.empty() ? noFile : _lopen(beside, OF_READWRITE);
    // Where the user may change this file, but make no others, there is no better way.
    const bool isAlone = file == noFile && lastFileError() == accessDenied && place.exists;
    if (isAlone) file = _lcreat(place.path, 0);
    if (file == noFile) return false;
    const bool isWritten = WriteAt(file, 0, bytes.data(), bytes.size()) == static_cast<int64_t>(bytes.size());
    // Noted now, because closing or deleting may set another error.
    int error = isWritten ? 0 : lastFileError();
    _lclose(file);
    if (isAlone) return fileError(error) == 0;
    if (isWritten && ReplaceFile(beside, place.path)) return true;
    // The replacement failed: the new file is removed, and its own error is reported after that.
    if (isWritten) error = lastFileError();
    deleteFile(beside);
    return fileError(error), false;
}

} // namespace platform
