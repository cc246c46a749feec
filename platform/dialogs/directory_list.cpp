/*
 * Turns a pattern and a set of DDL_ bits into the entries of a file list, and fills a dialog's
 * list box for a path. listDirectory collects files, then directories, then drives. DlgDirList
 * splits the path and moves the current directory and drive there before it sends the list box the
 * bare pattern, which no longer says where to look.
 */
#include "platform/dialogs/directory_list.h"

#include "platform/controls.h"
#include "platform/dialogs.h"
#include "platform/files.h"
#include "platform/painting.h"
#include "platform/text.h"

namespace platform {

namespace {

constexpr std::string_view allFiles = "*.*";

struct Path {
    std::string directory, pattern;
};

Path split(std::string_view path) {
    // The separator stays with the directory: "c:\books\*.txt" gives "c:\books\" and "*.txt", and
    // "c:*.txt" gives "c:" and "*.txt".
    const size_t end = path.find_last_of("\\/:");
    if (end == path.npos) return {{}, std::string(path)};
    return {std::string(path.substr(0, end + 1)), std::string(path.substr(end + 1))};
}

} // namespace

bool isDirectory(std::string_view path) {
    const std::optional<FoundFile> facts = fileFacts(path);
    return facts && facts->attributes & directoryFile;
}

std::string shownName(std::string_view name) {
    return name.find('%') == name.npos ? AnsiLower(name) : std::string(name);
}

std::vector<std::string> listDirectory(std::string_view pattern, unsigned attributes) {
    std::vector<std::string> names;
    constexpr unsigned special = readOnlyFile | hiddenFile | systemFile | archiveFile;
    const unsigned wanted = attributes & special;
    // DDL_EXCLUSIVE with none of the special bits asks for no files, which leaves directories or
    // drives alone in the list.
    if (!(attributes & DDL_EXCLUSIVE) || wanted)
        for (const FoundFile &file : findFiles(pattern, attributes & (hiddenFile | systemFile)))
            if (!(attributes & DDL_EXCLUSIVE) || file.attributes & wanted)
                names.push_back(shownName(file.name));
    const std::string directory = split(pattern).directory;
    // A root such as "C:\" is three characters long and has no parent to offer.
    if (attributes & DDL_DIRECTORY && fullPath(directory + '.').size() > std::string_view("C:\\").size())
        names.push_back("[..]");
    if (attributes & DDL_DIRECTORY)
        for (const FoundFile &file : findFiles(directory + std::string(allFiles), directoryFile))
            if (file.attributes & directoryFile && file.name != ".")
                names.push_back("[" + shownName(file.name) + "]");
    if (attributes & DDL_DRIVES)
        for (char letter = 'a'; letter <= 'z'; ++letter)
            if (GetDriveType(static_cast<unsigned>(letter - 'a')) != DriveKind::none)
                names.push_back({'[', '-', letter, '-', ']'});
    return names;
}

bool DlgDirList(Window dialog, std::string &path, int list, int directoryLabel, unsigned attributes) {
    Path parts = isDirectory(path) ? Path{path, std::string(allFiles)} : split(path);
    if (parts.pattern.empty()) parts.pattern = allFiles;
    if (!parts.directory.empty()) {
        // A failure leaves here, before the list, the label or the path has changed.
        if (setCurrentDirectory(parts.directory)) return false;
        if (const size_t colon = parts.directory.find(':'); colon == 1) setCurrentDrive(parts.directory[0]);
    }
    if (const Window box = GetDlgItem(dialog, list)) {
        SendMessage(box, WM_SETREDRAW, 0);
        SendMessage(box, LB_RESETCONTENT);
        SendMessage(box, LB_DIR, attributes, parts.pattern.c_str());
        SendMessage(box, WM_SETREDRAW, 1);
        InvalidateRect(box);
    }
    if (directoryLabel) SetDlgItemText(dialog, directoryLabel, shownName(currentDirectory()));
    // The caller gets the pattern back without its directory, which is the current one by now.
    path = parts.pattern;
    return true;
}

} // namespace platform
