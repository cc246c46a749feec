/*
 * Finds the running program's folder through /proc and puts it before the folders of a
 * semicolon-separated list in an INI file.
 */
#include "platform/modules.h"

#include "platform/ini.h"

#include <climits>

#include <unistd.h>

namespace platform {

std::string programFolder() {
    char path[PATH_MAX];
    const ssize_t length = readlink("/proc/self/exe", path, sizeof path);
    // `readlink` writes no NUL, so its length bounds the view; a failure, -1, makes it empty.
    const std::string_view program(path, std::max<ssize_t>(length, 0));
    return std::string(program.substr(0, program.rfind('/')));
}

std::vector<std::string> libraryFolders() {
    std::vector<std::string> folders = {fromHostPath(programFolder())};
    const std::string listed = GetPrivateProfileString("Quorvane", "libraryFolders", "", "QV40.INI");
    for (size_t at = 0; at < listed.size();) {
        const size_t end = std::min(listed.find(';', at), listed.size());
        // Skips empty parts, as in "a;;b".
        if (end > at) folders.push_back(fullPath(listed.substr(at, end - at)));
        at = end + 1;
    }
    return folders;
}

} // namespace platform
