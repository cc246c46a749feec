#include "platform/files/host_rules.h"

#include "platform/files/file_system.h"
#include "platform/files/ini_text.h"
#include "platform/files/settings_files.h"
#include "platform/machine.h"
#include "platform/modules.h"
#include "platform/system.h"
#include "platform/text.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <fstream>
#include <sstream>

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

bool isInOrEqual(const std::string &host, const std::string &folder) {
    return (host + '/').starts_with(folder + '/');
}

// How much of a path the user has shown to this program: up to a drive, the folder of temporary files or the
// folder where the program was started. Those that hold the settings of all programs are not shown by that.
size_t shownLength(const std::string &host) {
    const FileSystem &system = shared<FileSystem>();
    const Drive *drive = system.holding(host);
    size_t length = drive ? drive->folder.size() : 0;
    for (const std::string &temporary : {system.temporary(), followLinks(system.temporary())})
        if (isInOrEqual(host, temporary)) length = std::max(length, temporary.size());
    const std::string &started = system.startedIn();
    const bool isForSettings =
        started.ends_with("/.config") || started.ends_with("/.local") || started.ends_with("/.local/share");
    if (!isForSettings && isInOrEqual(host, started)) length = std::max(length, started.size());
    return length;
}

bool isHidden(const std::string &host) {
    return host.find("/.", shownLength(host)) != std::string::npos;
}

const std::string &sources() {
    static const std::string folder = followLinks(QV_SOURCES);
    return folder;
}
const std::string &buildFolder() {
    static const std::string folder = followLinks(QV_BUILD);
    return folder;
}

// What readers keep in the folder of ./run, and nothing is built from.
bool isOfReader(const std::string &host) {
    constexpr std::string_view endings[] = {".qvn", ".sbk", ".pdf", ".tmp"},
                               builtFrom[] = {"/CMakeLists.txt", "/packages.txt"};
    const auto ends = [&](std::string_view ending) { return host.ends_with(ending); };
    return std::ranges::any_of(endings, ends) ||
           (folderOf(host) == sources() && ends(".txt") && std::ranges::none_of(builtFrom, ends));
}

// Nothing: it lies in none of the places.
std::optional<bool> isInOpenPlace(const std::string &host) {
    const HostPlace *innermost = nullptr;
    for (const HostPlace &place : shared<FileSystem>().places())
        if (isInOrEqual(host, place.folder) && (!innermost || place.folder.size() > innermost->folder.size()))
            innermost = &place;
    if (!innermost) return std::nullopt;
    return innermost->isOpen || (innermost->folder == sources() && isOfReader(host));
}

// What the host's user can start: only the mark of the file counts, and how it begins.
bool isProgram(const std::string &host) {
    struct stat facts;
    if (stat(host.c_str(), &facts) || !S_ISREG(facts.st_mode) || !(facts.st_mode & 0111)) return false;
    char start[4] = {};
    std::ifstream(host, std::ios::binary).read(start, sizeof start);
    const std::string_view begins(start, sizeof start);
    return begins.starts_with("#!") || begins == "\177ELF";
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
        if (path.find('/') == path.npos) break;
        const std::string folder = followLinks(folderOf(path));
        char target[PATH_MAX];
        const ssize_t length = readlink(path.c_str(), target, sizeof target);
        if (length < 0) return folder + path.substr(path.rfind('/'));
        const std::string next(target, static_cast<size_t>(length));
        path = next.starts_with('/') ? next : folder + '/' + next;
    }
    return path;
}

std::vector<HostPlace> usualPlaces() {
    std::vector<HostPlace> places = {
        {sources(), false}, {buildFolder(), false}, {"/proc", false}, {"/run", false}};
    for (const char *folder : {"/media", "/mnt", "/run/media", "/tmp", "/var/tmp"})
        places.push_back({folder, true});
    // Where the desktop mounts those of the network.
    places.push_back({"/run/user/" + std::to_string(getuid()) + "/gvfs", true});
    return places;
}

bool isOfThisProgram(const std::string &folder) {
    const std::string real = followLinks(folder), tests = buildFolder() + "/tests/"; // which play in theirs
    return (isInOrEqual(real, sources()) || isInOrEqual(real, buildFolder())) && !real.starts_with(tests);
}

bool isProtected(const std::string &host) {
    const std::string real = followLinks(host);
    // The user's own links may lead anywhere but into closed places.
    if (!isInOpenPlace(real).value_or(isInOpenPlace(host).value_or(false))) return true;
    if (isHidden(host) || isHidden(real) || isProgram(real)) return true;
    // What lies above must stay in its place, too.
    return std::ranges::any_of(shared<FileSystem>().protectedPlaces(), [&](const std::string &place) {
        return folderOf(real) == place || isInOrEqual(place, real);
    });
}

} // namespace platform
