#include "platform/files/file_system.h"
#include "platform/machine.h"
#include "platform/modules.h"
#include "platform/system.h"
#include "platform/text.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <stdexcept>

#include <dirent.h>
#include <ftw.h>
#include <pwd.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

namespace platform {
namespace {

bool exists(const std::string &host) {
    struct stat facts;
    return lstat(host.c_str(), &facts) == 0;
}

bool makeFolders(const std::string &path) {
    for (size_t at = 1; at != std::string::npos;) {
        at = path.find('/', at + 1);
        if (mkdir(path.substr(0, at).c_str(), 0700) && errno != EEXIST) return false;
    }
    return access(path.c_str(), W_OK) == 0;
}

std::string fromEnvironment(const char *name, std::string otherwise) {
    const char *value = std::getenv(name);
    return value && *value == '/' ? value : otherwise;
}

std::string homeFolder() {
    const passwd *const account = getpwuid(getuid());
    return fromEnvironment("HOME", account && account->pw_dir ? account->pw_dir : "");
}

char letterOf(char drive) {
    return static_cast<char>(AnsiUpper(static_cast<unsigned char>(drive)));
}

// --- names with escapes
//
// An escaped name stands for exactly one host name: %XX is a byte, every other letter a small one. Its first
// character is always escaped.

int hexDigit(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    c = letterOf(c);
    return c >= 'A' && c <= 'F' ? c - 'A' + 10 : -1;
}

bool isEscape(std::string_view name, size_t at) {
    return at + 2 < name.size() && name[at] == '%' && hexDigit(name[at + 1]) >= 0 &&
           hexDigit(name[at + 2]) >= 0;
}

// The host name that an escaped name stands for; empty for any other name.
std::string unescaped(std::string_view name) {
    if (!isEscape(name, 0)) return "";
    std::string host;
    for (size_t i = 0; i < name.size(); ++i) {
        if (isEscape(name, i)) {
            host += static_cast<char>(hexDigit(name[i + 1]) * 16 + hexDigit(name[i + 2]));
            i += 2;
        } else {
            host += toUtf8(AnsiLower(name.substr(i, 1)));
        }
    }
    // An escape must not smuggle in another folder.
    return host.find_first_of(std::string_view("/\0", 2)) == std::string::npos && host != "." && host != ".."
               ? host
               : "";
}

std::string escaped(const std::string &host) {
    constexpr char digits[] = "0123456789ABCDEF";
    std::string name;
    for (size_t i = 0, length; i < host.size(); i += length) {
        for (length = 1; i + length < host.size() && (host[i + length] & 0xC0) == 0x80;) ++length;
        const std::string character = host.substr(i, length);
        const std::string shown = fromUtf8(character);
        if (i > 0 && shown.size() == 1 && !std::strchr("%\\:*?", shown[0]) &&
            toUtf8(AnsiLower(shown)) == character)
            name += AnsiUpper(shown);
        else
            for (const char byte : character)
                name += {'%', digits[static_cast<unsigned char>(byte) >> 4], digits[byte & 15]};
    }
    return name;
}

// Whether the canonical spelling can carry a host name without escapes.
bool isPlain(const std::string &host, const std::string &name) {
    for (size_t i = 0; i < name.size(); ++i)
        if (isEscape(name, i) || static_cast<unsigned char>(name[i]) < 32 || std::strchr("\\:*?", name[i]))
            return false;
    return toUtf8(name) == host;
}

// --- looking up one part of a path

// In byte order, in which capitals come first.
std::vector<std::string> hostNames(const std::string &folder) {
    std::vector<std::string> names;
    DIR *directory = opendir((folder + '/').c_str());
    if (!directory) return names;
    while (const dirent *entry = readdir(directory))
        if (const std::string_view name = entry->d_name; name != "." && name != "..")
            names.emplace_back(name);
    closedir(directory);
    std::sort(names.begin(), names.end());
    return names;
}

std::optional<std::string> find(const std::string &folder, std::string_view part) {
    for (const std::string &name : {toUtf8(part), toUtf8(AnsiLower(part))})
        if (exists(folder + '/' + name)) return name;
    for (std::string &host : hostNames(folder)) {
        const std::string name = fromUtf8(host);
        if (lstrcmpi(name, part) == 0 && isPlain(host, name)) return std::move(host);
    }
    if (std::string host = unescaped(part); !host.empty() && exists(folder + '/' + host)) return host;
    return std::nullopt;
}

// The canonical name of a file that is in a folder or about to be.
std::string shownName(const std::string &folder, const std::string &host) {
    const std::string name = fromUtf8(host);
    if (!isPlain(host, name)) return escaped(host);
    const std::string shown = AnsiUpper(name);
    const std::optional<std::string> found = find(folder, shown);
    return !found || *found == host ? shown : escaped(host);
}

// The host name of a new file: as it was given, but small when it was given all in capitals.
std::string newName(std::string_view part) {
    if (std::string host = unescaped(part); !host.empty()) return host;
    return toUtf8(AnsiUpper(part) == part ? AnsiLower(part) : std::string(part));
}

bool canBeNew(std::string_view part) {
    return std::none_of(part.begin(), part.end(), [](char c) {
        return static_cast<unsigned char>(c) < 32 || std::strchr("\\:*?\"<>|", c);
    });
}

// --- the task's own place

struct TaskFolders {
    char drive = 'C';
    std::array<std::string, 26> folders; // without the drive: "\\BOOKS", empty at the root

    // Command lines name files from the host's current folder on.
    TaskFolders() {
        char *current = getcwd(nullptr, 0);
        const std::string path = current ? fromHostPath(current) : "";
        std::free(current);
        if (path.empty()) return;
        drive = path[0];
        if (path.size() > 3) folders[drive - 'A'] = path.substr(2);
    }
};

std::vector<std::string> partsOf(std::string_view path, const char *separators) {
    std::vector<std::string> parts;
    for (size_t at = 0; at <= path.size();) {
        const size_t end = std::min(path.find_first_of(separators, at), path.size());
        const std::string_view part = path.substr(at, end - at);
        if (part == "..") {
            if (!parts.empty()) parts.pop_back();
        } else if (!part.empty() && part != ".") {
            parts.emplace_back(part);
        }
        at = end + 1;
    }
    return parts;
}

} // namespace

std::map<std::string, std::string> listFolder(const std::string &folder) {
    const std::vector<std::string> hosts = hostNames(folder);
    // Of names that differ only by case, find() knows one; the others need escapes.
    std::map<std::string, std::string> names;
    std::vector<std::string> others;
    for (const std::string &host : hosts) {
        const std::string name = fromUtf8(host), shown = AnsiUpper(name);
        if (!isPlain(host, name)) {
            others.push_back(host);
            continue;
        }
        const auto [it, isFirst] = names.try_emplace(shown, host);
        if (isFirst) continue;
        const bool better = host == toUtf8(AnsiLower(name)) && it->second != toUtf8(shown);
        others.push_back(better ? std::exchange(it->second, host) : host);
    }
    for (const std::string &host : others) names.emplace(escaped(host), host);
    return names;
}

Place locate(std::string_view name) {
    name = name.substr(0, name.find('\0'));
    const TaskFolders &task = own<TaskFolders>();
    Place place;
    char letter = task.drive;
    if (name.size() >= 2 && name[1] == ':') {
        letter = letterOf(name[0]);
        name.remove_prefix(2);
    }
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
        if (!place.exists) place.error = pathNotFound; // the part before was not there
        const std::optional<std::string> found = place.exists ? find(place.host, part) : std::nullopt;
        const std::string host = found.value_or(newName(part));
        if (!found && !canBeNew(part)) place.valid = false;
        place.path += '\\' + shownName(place.host, host);
        place.host += '/' + host;
        place.exists = found.has_value();
    }
    if (!place.valid) place.error = fileNotFound;
    if (place.path.size() == 2) place.path += '\\';
    if (place.host.empty()) place.host = "/";
    return place;
}

std::string fullPath(std::string_view name) {
    return locate(name).path;
}

bool isValidName(std::string_view name) {
    const Place place = locate(name);
    return place.drive && place.valid;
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
    if (!best) return "";
    std::string path = {best->letter, ':'};
    std::string folder = best->folder;
    for (const std::string &part : partsOf(host.substr(folder.size()), "/")) {
        path += '\\' + shownName(folder, part);
        folder += '/' + part;
    }
    return path.size() == 2 ? path + '\\' : path;
}

// --- drives

std::string FileSystem::freshFolder(const char *name) {
    if (fresh_.empty()) {
        char made[] = "/tmp/quorvane-XXXXXX";
        if (!mkdtemp(made)) throw std::runtime_error("No folder can be made in /tmp.");
        fresh_ = made;
    }
    const std::string folder = fresh_ + '/' + name;
    mkdir(folder.c_str(), 0700);
    return folder;
}

std::string FileSystem::ownSettings() {
    if (machine().options().headless) return freshFolder("settings");
    const std::string folder = fromEnvironment("XDG_CONFIG_HOME", homeFolder() + "/.config") + "/quorvane";
    if (makeFolders(folder)) return folder;
    OutputDebugString("The settings folder " + fromUtf8(folder) +
                      " cannot be written. Changed settings last only until the end.");
    return freshFolder("settings");
}

std::string FileSystem::ownTemporary() {
    if (!machine().options().headless)
        for (const std::string &folder : {fromEnvironment("TMPDIR", "/tmp"), std::string("/tmp")})
            if (access(folder.c_str(), W_OK | X_OK) == 0) return folder;
    return freshFolder("temporary");
}

FileSystem::FileSystem() {
    const MachineOptions &options = machine().options();
    settings_ = options.settings.empty() ? ownSettings() : options.settings;
    temporary_ = options.temporary.empty() ? ownTemporary() : options.temporary;
    startedIn_ = followLinks(".");
    rules_ = HostRules(settings_);

    protectedPlaces_ = {settings_, settings_ + '/' + std::string(HostRules::fileName), programFolder()};
    std::ranges::copy(rules_.libraryFolders, std::back_inserter(protectedPlaces_));
    for (const HostRules::Program &program : rules_.programs) protectedPlaces_.push_back(program.path);
    for (std::string &place : protectedPlaces_) place = followLinks(place);

    mount({'C', options.root});
    for (const Drive &drive : rules_.drives) mount(drive);
    // Callers name everything by a drive, also what lies outside of drive C:.
    char letter = 'T';
    std::vector<std::string> needed = {settings_, temporary_, programFolder()};
    std::ranges::copy(rules_.libraryFolders, std::back_inserter(needed));
    for (const std::string &folder : needed) {
        if (holding(followLinks(folder))) continue;
        while (drive(letter)) ++letter; // none behind Z
        mount({letter, folder});
    }
}

FileSystem::~FileSystem() {
    if (fresh_.empty()) return;
    nftw(
        fresh_.c_str(), [](const char *name, const struct stat *, int, FTW *) { return ::remove(name); }, 16,
        FTW_DEPTH | FTW_PHYS);
}

const Drive *FileSystem::drive(char letter) const {
    const int index = letterOf(letter) - 'A';
    return index >= 0 && index < 26 && drives_[index] ? &*drives_[index] : nullptr;
}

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
    if (!drive || statvfs((drive->folder + '/').c_str(), &facts)) return 0;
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

// --- the current drive and directory

char currentDrive() {
    return own<TaskFolders>().drive;
}

bool setCurrentDrive(char letter) {
    if (!shared<FileSystem>().drive(letter)) return false;
    own<TaskFolders>().drive = letterOf(letter);
    return true;
}

std::string currentDirectory(char letter) {
    return fullPath(letter ? std::string{letter, ':'} : std::string("."));
}

int setCurrentDirectory(std::string_view name) {
    const Place place = locate(name);
    struct stat facts;
    if (place.error) return fileError(place.error);
    if (!place.exists || stat(place.host.c_str(), &facts) || !S_ISDIR(facts.st_mode))
        return fileError(pathNotFound);
    own<TaskFolders>().folders[place.path[0] - 'A'] = place.path.size() > 3 ? place.path.substr(2) : "";
    return 0;
}

} // namespace platform
