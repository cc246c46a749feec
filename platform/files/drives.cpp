/*
 * Keeps the table of drives, each a letter for a host folder, and translates names in both
 * directions. locate turns a program's name into a Place by walking its parts down from the
 * drive's folder, and fromHostPath goes the other way from the innermost drive that holds the
 * path. The shared FileSystem is built from the machine's options and the host rules, and it
 * mounts further drives for folders that no drive holds. Each task has its own current drive and a
 * current directory for each letter, which locate puts before names that do not start at the root.
 */
#include "platform/files/file_system.h"
#include "platform/files/folder_names.h"
#include "platform/machine.h"
#include "platform/modules.h"
#include "platform/system.h"
#include "platform/text.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <fstream>

#include <dirent.h>
#include <pwd.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

namespace platform {
namespace {

bool makeFolders(const std::string &path) {
    // Makes each folder on the way: "/a/b" gives "/a" in the first round and the whole path in the
    // last, when find answers npos. Folders that exist are passed over.
    for (size_t at = 1; at != std::string::npos;) {
        at = path.find('/', at + 1);
        if (mkdir(path.substr(0, at).c_str(), 0700) && errno != EEXIST) return false;
    }
    // An existing folder was passed over above even if it cannot be written, so that is asked at
    // the end.
    return access(path.c_str(), W_OK) == 0;
}

std::string fromEnvironment(const char *name, std::string otherwise) {
    const char *value = std::getenv(name);
    // An unset, empty or relative value counts as missing, as it would depend on the current
    // folder.
    return value && *value == '/' ? value : otherwise;
}

char letterOf(char drive) {
    return static_cast<char>(AnsiUpper(static_cast<unsigned char>(drive)));
}

// ---- The task's own place ----

struct TaskFolders {
    char drive = 'C';
    std::array<std::string, 26> folders; // without the drive: "\\BOOKS", empty at the root

    // Command lines name files from the host's current folder on.
    TaskFolders() {
        char *current = getcwd(nullptr, 0);
        // fromHostPath does without locate, which would ask for this very object while it is still
        // being made.
        const std::string path = current ? fromHostPath(current) : "";
        std::free(current);
        // No drive holds the host's folder, so the task starts at the root of C:.
        if (path.empty()) return;
        drive = path[0];
        // "C:\" has three characters and stays empty; "C:\BOOKS" is kept as "\BOOKS".
        if (path.size() > 3) folders[drive - 'A'] = path.substr(2);
    }
};

std::vector<std::string> partsOf(std::string_view path, const char *separators) {
    std::vector<std::string> parts;
    // Going on while `at` equals the size lets an empty path or a separator at the end give one
    // more empty part, which is dropped.
    for (size_t at = 0; at <= path.size();) {
        const size_t end = std::min(path.find_first_of(separators, at), path.size());
        const std::string_view part = path.substr(at, end - at);
        if (part == "..") {
            // The text alone decides: "\A\..\B" gives just B, whether or not A exists. At the root
            // ".." leads nowhere, so a name cannot climb out of its drive's folder this way.
            if (!parts.empty()) parts.pop_back();
        } else if (!part.empty() && part != ".") {
            parts.emplace_back(part);
        }
        at = end + 1;
    }
    return parts;
}

} // namespace

std::string homeFolder() {
    const passwd *const account = getpwuid(getuid());
    return fromEnvironment("HOME", account && account->pw_dir ? account->pw_dir : "");
}

Place locate(std::string_view name) {
    // Names may come from buffers with a terminating zero; what follows it does not count.
    name = name.substr(0, name.find('\0'));
    const TaskFolders &task = own<TaskFolders>();
    Place place;
    char letter = task.drive;
    if (name.size() >= 2 && name[1] == ':') {
        letter = letterOf(name[0]);
        name.remove_prefix(2);
    }
    // This has to come before task.folders is indexed: a drive is found only for the letters A to
    // Z, which keeps the index within 0 to 25.
    place.drive = shared<FileSystem>().drive(letter);
    if (!place.drive) {
        place.error = noSuchDrive;
        return place;
    }
    const bool fromRoot = name.starts_with('\\') || name.starts_with('/');
    const std::string path =
        fromRoot ? std::string(name) : task.folders[letter - 'A'] + '\\' + std::string(name);

    place.path = {letter, ':'};
    place.host = place.drive->folder;
    place.exists = true;
    for (const std::string &part : partsOf(path, "\\/")) {
        // A missing last part is no error, since it may be a file yet to be made. With A missing,
        // "C:\A\B.TXT" gets pathNotFound when the loop reaches B.TXT; with A there, only `exists`
        // is false.
        if (!place.exists) place.error = pathNotFound; // the part before was not there
        // Behind a missing part nothing is looked up any more, so `exists` stays false to the end.
        const std::optional<std::string> found = place.exists ? findName(place.host, part) : std::nullopt;
        const std::string host = found.value_or(newName(part));
        if (!found && !canBeNew(part)) place.valid = false;
        place.path += '\\' + shownName(place.host, host);
        place.host += '/' + host;
        place.exists = found.has_value();
    }
    // An impossible name outweighs a missing directory.
    if (!place.valid) place.error = fileNotFound;
    if (place.path.size() == 2) place.path += '\\';
    // A drive for the whole host has an empty folder, to which the parts are added with their
    // slash.
    if (place.host.empty()) place.host = "/";
    return place;
}

std::string nameAmongSettings(const Place &place) {
    const size_t name = place.host.rfind('/') + 1;
    // Both sides go through followLinks, so that a way through a link is recognized as the same
    // folder.
    return followLinks(place.host.substr(0, name)) == followLinks(shared<FileSystem>().settings())
               ? fromUtf8(place.host.substr(name))
               : "";
}

std::string fullPath(std::string_view name) {
    return locate(name).path;
}

bool isValidName(std::string_view name) {
    const Place place = locate(name);
    // A missing directory does not matter here, only an unknown drive or an impossible part.
    return place.drive && place.valid;
}

bool hasExtension(std::string_view name) {
    constexpr size_t longest = 4;
    // The last of these characters must be the dot: in "A.B\BOOK" it is the backslash, so there is
    // no extension.
    const size_t dot = name.find_last_of(".\\/:");
    if (dot == name.npos || name[dot] != '.') return false;
    const std::string_view extension = name.substr(dot + 1);
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    const auto isLetter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
    // "BOOK.TXT" has one; "PART.12" has not, being digits alone, nor has "A.LOCAL" with five
    // letters.
    return !extension.empty() && extension.size() <= longest && !std::ranges::all_of(extension, isDigit) &&
           std::ranges::all_of(extension, [&](char c) { return isDigit(c) || isLetter(c); });
}

std::string hostPath(std::string_view name) {
    return locate(name).host;
}

std::string fromHostPath(std::string_view hostName) {
    std::string host(hostName);
    if (!host.starts_with('/')) {
        char *current = getcwd(nullptr, 0);
        host = std::string(current ? current : "") + '/' + host;
        std::free(current);
    }
    const Drive *best = shared<FileSystem>().holding(host);
    // Whatever lies outside all drives has no name for programs, which callers see as an empty
    // string.
    if (!best) return "";
    std::string path = {best->letter, ':'};
    std::string folder = best->folder;
    // The drive holds the path, so the path is at least as long as its folder and substr cannot
    // fail. `folder` grows along with the host's names, because shownName needs the directory of
    // each part.
    for (const std::string &part : partsOf(host.substr(folder.size()), "/")) {
        path += '\\' + shownName(folder, part);
        folder += '/' + part;
    }
    return path.size() == 2 ? path + '\\' : path;
}

// ---- Drives ----

std::string configFolder() {
    return fromEnvironment("XDG_CONFIG_HOME", homeFolder() + "/.config");
}

// The desktop says where they are; its file is made for shells.
std::string documentsFolder() {
    constexpr std::string_view name = "XDG_DOCUMENTS_DIR=\"";
    std::string folder = "$HOME";
    std::ifstream places(configFolder() + "/user-dirs.dirs");
    // A line XDG_DOCUMENTS_DIR="$HOME/Texts" gives $HOME/Texts. A later line of this kind wins,
    // and without any the home folder itself is used.
    for (std::string line; std::getline(places, line);)
        if (line.starts_with(name)) folder = line.substr(name.size(), line.rfind('"') - name.size());
    if (folder.starts_with("$HOME")) folder.replace(0, 5, homeFolder());
    while (folder.ends_with('/')) folder.pop_back();
    return folder;
}

std::string userDocuments() {
    const std::string folder = documentsFolder();
    return fromHostPath(access(folder.c_str(), W_OK) == 0 ? folder : homeFolder());
}

std::string FileSystem::ownSettings() {
    // A headless machine leaves the user's settings alone and gets a folder of its own.
    if (machine().options().headless) return own_.folder("settings");
    const std::string folder = configFolder() + "/quorvane";
    if (makeFolders(folder)) return folder;
    OutputDebugString("The settings folder " + fromUtf8(folder) +
                      " cannot be written. Changed settings last only until the end.");
    return own_.folder("settings");
}

FileSystem::FileSystem() {
    // With the signal ignored, the write itself fails with EFBIG, which fileErrorOfHost turns into
    // diskFull.
    std::signal(SIGXFSZ, SIG_IGN); // a file beyond the user's limit is told as a full disk
    const MachineOptions &options = machine().options();
    settings_ = options.settings.empty() ? ownSettings() : options.settings;
    temporary_ = options.temporary.empty() ? own_.folder("temporary") : options.temporary;
    // The settings folder must be known by now, as the rules come from it, and the places need
    // both.
    rules_ = HostRules(settings_);
    places_ = HostPlaces(rules_, settings_, temporary_);

    mount({'C', options.root});
    // mount overwrites, so a drive from the rules replaces an earlier one with the same letter,
    // even C:.
    for (const Drive &drive : rules_.drives) mount(drive);
    // Callers name everything by a drive, also what lies outside of drive C:.
    char letter = 'T';
    std::vector<std::string> needed = {settings_, temporary_, programFolder()};
    std::ranges::copy(rules_.libraryFolders, std::back_inserter(needed));
    for (const std::string &folder : needed) {
        // A folder that lies in a mounted drive needs no letter. Because earlier rounds count too,
        // one folder inside another gets no second drive.
        if (holding(followLinks(folder))) continue;
        while (drive(letter)) ++letter; // none behind Z
        mount({letter, folder});
    }
}

const Drive *FileSystem::drive(char letter) const {
    const int index = letterOf(letter) - 'A';
    // The pointer leads into the table: a later mount with this letter changes what it points to.
    return index >= 0 && index < 26 && drives_[index] ? &*drives_[index] : nullptr;
}

// The slash behind both paths keeps "/srv/book" from holding "/srv/books/a". With drives on "/srv"
// and "/srv/books" the longer folder wins.
const Drive *FileSystem::holding(const std::string &host) const {
    const Drive *best = nullptr;
    for (const std::optional<Drive> &drive : drives_)
        if (drive && (host + '/').starts_with(drive->folder + '/') &&
            (!best || drive->folder.size() > best->folder.size()))
            best = &*drive;
    return best;
}

void FileSystem::mount(Drive drive) {
    drive.letter = letterOf(drive.letter);
    drive.folder = followLinks(drive.folder); // host links are followed here, not for each file
    // Any other letter is ignored, which also covers the constructor running out of letters.
    if (drive.letter >= 'A' && drive.letter <= 'Z') drives_[drive.letter - 'A'] = std::move(drive);
}

void mountDrive(const Drive &drive) {
    shared<FileSystem>().mount(drive);
}

std::optional<Drive> driveFacts(char letter) {
    const Drive *drive = shared<FileSystem>().drive(letter);
    return drive ? std::optional(*drive) : std::nullopt;
}

DriveKind GetDriveType(unsigned number) {
    const Drive *drive = number < 26 ? shared<FileSystem>().drive(static_cast<char>('A' + number)) : nullptr;
    return drive ? drive->kind : DriveKind::none;
}

uint64_t FreeSpace(char letter) {
    const FileSystem &system = shared<FileSystem>();
    const Drive *drive = system.drive(letter);
    struct statvfs facts;
    // The slash makes the host's root out of an empty folder.
    if (!drive || statvfs((drive->folder + '/').c_str(), &facts)) return 0;
    // f_bavail leaves out the blocks kept for root and counts in units of f_frsize; widening it
    // first keeps the product in 64 bits.
    return system.freeSpace.value_or(uint64_t{facts.f_bavail} * facts.f_frsize);
}

void setFreeSpace(std::optional<uint64_t> bytes) {
    shared<FileSystem>().freeSpace = bytes;
}

std::string GetWindowsDirectory() {
    return fromHostPath(shared<FileSystem>().settings());
}

std::string GetSystemDirectory() {
    return GetWindowsDirectory();
}

// ---- The current drive and directory ----

bool setCurrentDrive(char letter) {
    if (!shared<FileSystem>().drive(letter)) return false;
    own<TaskFolders>().drive = letterOf(letter);
    return true;
}

// As it was chosen: scripts that read a file line by line ask for it each time.
std::string currentDirectory(char letter) {
    const TaskFolders &task = own<TaskFolders>();
    letter = letter ? letterOf(letter) : task.drive;
    if (!shared<FileSystem>().drive(letter)) return "";
    const std::string &folder = task.folders[letter - 'A'];
    return std::string{letter, ':'} + (folder.empty() ? "\\" : folder);
}

int setCurrentDirectory(std::string_view name) {
    const Place place = locate(name);
    struct stat facts;
    if (place.error) return fileError(place.error);
    // The directory must exist now, but currentDirectory does not look again later.
    if (!place.exists || stat(place.host.c_str(), &facts) || !S_ISDIR(facts.st_mode))
        return fileError(pathNotFound);
    // Only the directory of the named drive changes; the current drive stays, as setCurrentDrive
    // alone changes it. The canonical path is kept, so ".." and relative names are already
    // resolved.
    own<TaskFolders>().folders[place.path[0] - 'A'] = place.path.size() > 3 ? place.path.substr(2) : "";
    return 0;
}

} // namespace platform
