/*
 * Cuts paths into their parts and finds files by search or by asking the user. The name is cut
 * first and the folder is what remains before it, so that both together give the path again.
 */
#include "utilities/files.h"

#include "platform/common_dialogs.h"
#include "platform/files.h"
#include "utilities/texts.h"

#include <algorithm>

namespace utilities {

std::string_view fileNameOf(std::string_view path) {
    return path.substr(path.find_last_of(":\\/") + 1); // npos + 1 is 0
}

std::string_view folderOf(std::string_view path) {
    return path.substr(0, path.size() - fileNameOf(path).size());
}

// Looks only in the name, so a point in a folder does not count: "C:\A.B\C" has no extension,
// while "A.B.C" has ".C".
std::string_view extensionOf(std::string_view path) {
    const std::string_view name = fileNameOf(path);
    return name.substr(std::min(name.rfind('.'), name.size()));
}

std::string FILEINWINPATH(std::string_view name, std::string_view beside) {
    using namespace platform;
    if (name.empty()) return {};
    std::string candidate(name);
    unsigned mode = OF_EXIST | OF_SHARE_DENY_NONE;
    // A name without folders is put into the folder of beside: "A.QVN" beside "C:\BOOKS\M.QVN" is
    // tried as "C:\BOOKS\A.QVN".
    if (folderOf(name).empty()) {
        mode |= OF_SEARCH;
        candidate.insert(0, folderOf(beside));
    }
    OpenFileRecord record;
    if (OpenFile(candidate, record, mode) != noFile) return record.path;
    // Somebody has it open for himself: it exists all the same.
    return record.error == sharingViolation ? fullPath(candidate) : std::string();
}

std::string COMMONOPENFILENAMEID(platform::Window owner, std::string_view proposed, uint16_t title,
                                 uint16_t filter, uint16_t extension) {
    using namespace platform;
    const auto text = [](uint16_t number) { return std::string(LOADRESSTR(number).value_or("")); };
    OPENFILENAME dialog;
    dialog.owner = owner;
    dialog.file = proposed;
    dialog.title = text(title);
    dialog.filter = text(filter);
    // The dialog expects zeros between the texts of a filter, not bars.
    std::ranges::replace(dialog.filter, '|', '\0');
    dialog.defaultExtension = text(extension);
    dialog.flags = OFN_SHAREAWARE | OFN_FILEMUSTEXIST | OFN_NOCHANGEDIR | OFN_HIDEREADONLY;
    return GetOpenFileName(dialog) ? dialog.file : std::string();
}

} // namespace utilities
