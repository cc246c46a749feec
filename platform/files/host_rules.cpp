#include "platform/files/host_rules.h"

#include "platform/files/file_system.h"
#include "platform/files/folder_names.h"
#include "platform/files/ini_text.h"
#include "platform/files/settings_files.h"
#include "platform/machine.h"
#include "platform/modules.h"
#include "platform/system.h"
#include "platform/text.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {
namespace {

std::string pathIn(std::string_view value) {
    std::string path(trimmed(value));
    if (path == "~" || path.starts_with("~/")) path.replace(0, 1, homeFolder());
    return path;
}

bool isAbsolute(const std::string &path) {
    if (path.starts_with('/')) return true;
    OutputDebugString(std::string(HostRules::fileName) + ": \"" + fromUtf8(path) +
                      "\" is not a full path of the host.");
    return false;
}

std::string folderOf(const std::string &host) {
    return host.substr(0, host.rfind('/'));
}

// By its words, without . and .. in it; the root is empty.
std::string plain(const std::string &host) {
    std::string path = std::filesystem::path(host).lexically_normal();
    if (path.ends_with('/')) path.pop_back();
    return path;
}

// What the host's user can start, and the libraries of that, which need no mark.
bool isProgram(const std::string &host) {
    struct stat facts;
    if (stat(host.c_str(), &facts) || !S_ISREG(facts.st_mode)) return false;
    char start[4] = {};
    std::ifstream(host, std::ios::binary).read(start, sizeof start);
    const std::string_view begins(start, sizeof start);
    return begins == "\177ELF" || (begins.starts_with("#!") && facts.st_mode & 0111);
}

// Where a link leads by its own words, without a look at what lies there; any other file leads to itself.
std::string targetOf(const std::string &host) {
    const std::string folder = followLinks(folderOf(host));
    char target[PATH_MAX];
    const ssize_t length = readlink(host.c_str(), target, sizeof target);
    if (length < 0) return folder + host.substr(folderOf(host).size());
    const std::string next(target, static_cast<size_t>(length));
    return next.starts_with('/') ? next : folder + '/' + next;
}

// Where the first link on the way leads, or nothing. Of other disks than those of the home folder nothing is
// read: they may not answer.
std::string behindFirstLink(const std::string &host) {
    constexpr int flags = AT_SYMLINK_NOFOLLOW | AT_STATX_DONT_SYNC | AT_NO_AUTOMOUNT;
    for (size_t end = 0; end != host.npos;) {
        end = host.find('/', end + 1);
        const std::string place = host.substr(0, end);
        struct statx facts;
        if (statx(AT_FDCWD, place.c_str(), flags, STATX_TYPE, &facts)) break;
        if (S_ISLNK(facts.stx_mode)) return targetOf(place) + host.substr(place.size());
        const bool isDisk = facts.stx_attributes & STATX_ATTR_MOUNT_ROOT;
        if (isDisk && !(followLinks(homeFolder()) + '/').starts_with(plain(place) + '/')) break;
    }
    return "";
}

} // namespace

HostRules::HostRules(const std::string &settingsFolder) {
    const IniText text(readHostFile(settingsFolder + '/' + std::string(fileName)).value_or(""));
    for (const std::string &name : text.keys("programs"))
        if (const std::string path = pathIn(*text.value("programs", name)); isAbsolute(path))
            programs.push_back({name, path});
    if (const std::string *listed = text.value("libraries", "folders")) {
        std::istringstream folders(*listed);
        for (std::string folder; std::getline(folders, folder, ';');)
            if (folder = pathIn(folder); !folder.empty())
                (isAbsolute(folder) ? libraryFolders : refusedFolders).push_back(folder);
    }
    for (const std::string &letter : text.keys("drives")) {
        const std::string &value = *text.value("drives", letter);
        const size_t start = std::min(value.find_first_of("~/"), value.rfind(' ') + 1);
        const std::string folder = pathIn(value.substr(start));
        if (letter.size() != 1 || !isAbsolute(folder)) continue;
        const std::string_view kind = std::string_view(value).substr(0, start);
        const auto says = [&](std::string_view word) { return kind.find(word) != kind.npos; };
        drives.push_back({letter[0], folder,
                          says("removable")                 ? DriveKind::removable
                          : says("remote") || says("cdrom") ? DriveKind::remote
                                                            : DriveKind::fixed,
                          says("readonly") || says("cdrom"), says("cdrom")});
    }
}

std::string HostRules::program(std::string_view name) const {
    for (const Program &program : programs)
        if (lstrcmpi(program.name, name) == 0) return program.path;
    return "";
}

std::string HostRules::printing() const {
    constexpr const char *ownOfHost = "/usr/bin/lp";
    const std::string listed = program("lp");
    return !listed.empty() || access(ownOfHost, X_OK) != 0 ? listed : ownOfHost;
}

std::string followLinks(const std::string &host) {
    constexpr int mostLinks = 40;
    std::string path = host;
    while (path.ends_with('/')) path.pop_back();
    for (int links = 0; links < mostLinks && !path.empty(); ++links) {
        if (char *real = realpath(path.c_str(), nullptr)) {
            path = real;
            std::free(real);
            return path == "/" ? "" : path;
        }
        if (errno == ELOOP || path.find('/') == path.npos) break; // it may lead into itself
        const std::string next = targetOf(path);
        if (next == path) break;
        path = next;
    }
    return path;
}

HostPlaces::HostPlaces(const HostRules &rules, const std::string &settings, const std::string &temporary) {
    const std::string home = homeFolder(), session = "/run/user/" + std::to_string(getuid()),
                      sources = QV_SOURCES, build = QV_BUILD;
    // What the system runs, and what this program is built from.
    add(closed, {"/boot", "/dev", "/etc", "/opt", "/proc", "/run", "/sys", "/usr", "/var/spool",
                 session + "/systemd", session + "/dbus-1", configFolder(), build});
    for (const char *name :
         {QV_BUILT_FROM, "cmake", "CMakeLists.txt", "packages.txt", "build", "build-sanitize",
          // These would be taken from there, too, by cmake and by headers of the system.
          "PreLoad.cmake", "limits.h", "jconfig.h"})
        add(closed, {sources + '/' + name});
    for (const auto &[name, host] : listFolder(sources)) {
        const std::string path = sources + '/' + host;
        std::error_code ignored; // nobody looks behind a link, so its name has to tell
        if (std::filesystem::is_symlink(path, ignored) ? host.starts_with("build")
                                                       : !access((path + "/CMakeCache.txt").c_str(), F_OK))
            add(closed, {path});
    }
    // What programs find by a hidden name, wherever the user keeps it: ~/.bashrc may be a link.
    for (const std::string &folder : {home, configFolder(), settings})
        for (const auto &[name, host] : listFolder(folder))
            if (folder != home || host.starts_with('.')) add(closed, {folder + '/' + host});

    add(open, {home, "/run/media", session, temporary, build + "/played"});
    if (build != sources) add(open, {sources}); // but not a build right there
    follow(open, documentsFolder()); // the folder in which they lie may be on a disk that doesn't answer
    // What comes now is needed at the start, so its links are followed to their end.
    for (const Drive &drive : rules.drives) add(open, {drive.folder, followLinks(drive.folder)});

    add(kept, {settings, followLinks(settings), programFolder()});
    for (const std::string &folder : rules.libraryFolders) add(kept, {folder, followLinks(folder)});
    for (const HostRules::Program &program : rules.programs) add(kept, {program.path});
}

// Their folders are needed at the start, whatever disk they lie on, so links in them are always read.
void HostPlaces::add(Kind kind, const std::vector<std::string> &hosts) {
    for (const std::string &host : hosts)
        for (const std::string &name : {host, targetOf(host)}) follow(kind, name);
}

// All places on the way count: whatever is put there is found as well.
void HostPlaces::follow(Kind kind, const std::string &host) {
    constexpr int mostLinks = 40;
    std::string next = host;
    for (int links = 0; links <= mostLinks && !next.empty(); ++links) {
        const std::string place = plain(next);
        Kind &known = places_[kind == kept ? place + '/' : place]; // closed at first
        known = std::max(known, kind);
        // Behind a link .. leads up from where that leads. Where no link is found, the words alone count.
        const std::string behind = behindFirstLink(next);
        next = behind.empty() && next != place ? place : behind;
    }
}

bool HostPlaces::isClosed(const std::string &host) const {
    std::string innermost = host;
    while (!places_.contains(innermost)) innermost = folderOf(innermost);
    // What lies above a closed place must stay where it is, too.
    const auto isClosedWithin = [within = host + '/'](const auto &place) {
        return place.second != open && place.first.starts_with(within);
    };
    return places_.at(innermost) != open || places_.contains(folderOf(host) + '/') ||
           host.find("/.", innermost.size()) != host.npos || std::ranges::any_of(places_, isClosedWithin);
}

bool isProtected(const std::string &host) {
    const std::string real = followLinks(host);
    const HostPlaces &places = shared<FileSystem>().places();
    return places.isClosed(host) || places.isClosed(real) || isProgram(real);
}

} // namespace platform
