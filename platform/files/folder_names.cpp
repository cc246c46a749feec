#include "platform/files/folder_names.h"

#include "platform/machine.h"
#include "platform/text.h"

#include <algorithm>
#include <cstring>
#include <ctime>
#include <deque>
#include <vector>

#include <dirent.h>
#include <sys/stat.h>

namespace platform {
namespace {

bool exists(const std::string &host) {
    struct stat facts;
    return lstat(host.c_str(), &facts) == 0;
}

int hexDigit(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    c = static_cast<char>(AnsiUpper(static_cast<unsigned char>(c)));
    return c >= 'A' && c <= 'F' ? c - 'A' + 10 : -1;
}

bool isEscape(std::string_view name, size_t at) {
    return at + 2 < name.size() && name[at] == '%' && hexDigit(name[at + 1]) >= 0 &&
           hexDigit(name[at + 2]) >= 0;
}

// A quote would end the name on a command line.
bool needsEscape(char c) {
    return static_cast<unsigned char>(c) < ' ' || std::strchr("\\:*?\"", c);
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
        if (i > 0 && shown.size() == 1 && shown[0] != '%' && !needsEscape(shown[0]) &&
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
        if (isEscape(name, i) || needsEscape(name[i])) return false;
    return toUtf8(name) == host;
}

FolderNames readFolder(const std::string &folder) {
    std::vector<std::string> hosts;
    if (DIR *directory = opendir((folder + '/').c_str())) {
        while (const dirent *entry = readdir(directory))
            if (const std::string_view name = entry->d_name; name != "." && name != "..")
                hosts.emplace_back(name);
        closedir(directory);
    }
    std::sort(hosts.begin(), hosts.end());

    // Of names that differ only by case, the one all in capitals has no escapes, else the one all in small
    // letters, else the first.
    FolderNames names;
    std::vector<std::string> others;
    for (const std::string &host : hosts) {
        const std::string name = fromUtf8(host), shown = AnsiUpper(name);
        if (!isPlain(host, name)) {
            others.push_back(host);
            continue;
        }
        const auto [it, isFirst] = names.try_emplace(shown, host);
        if (isFirst) continue;
        const std::string capitals = toUtf8(shown);
        const bool better = host == capitals || (host == toUtf8(AnsiLower(name)) && it->second != capitals);
        others.push_back(better ? std::exchange(it->second, host) : host);
    }
    for (const std::string &host : others) names.emplace(escaped(host), host);
    return names;
}

// Folders that were read lately. One that has changed has another date, but the dates of some hosts are no
// finer than two seconds.
struct KnownFolder {
    FolderNames names;
    timespec changed = {};
    ino_t number = 0;
    bool settled = false; // it had not changed for a while when it was read
};
struct KnownFolders {
    std::map<std::string, KnownFolder> byPath;
    std::deque<std::string> newNames; // the latest ones with small letters, as they were written
};

bool isCapital(std::string_view name) {
    return AnsiUpper(name) == name;
}

std::string *findNewName(std::string_view capitals) {
    auto &names = shared<KnownFolders>().newNames;
    const auto found =
        std::ranges::find(names, capitals, [](const std::string &name) { return AnsiUpper(name); });
    return found == names.end() ? nullptr : &*found;
}

void rememberNewName(std::string_view name) {
    constexpr size_t most = 16;
    if (std::string *const known = findNewName(AnsiUpper(name))) {
        *known = name;
        return;
    }
    auto &names = shared<KnownFolders>().newNames;
    if (names.size() == most) names.pop_back();
    names.emplace_front(name);
}

} // namespace

const FolderNames &listFolder(const std::string &folder) {
    constexpr size_t mostFolders = 32;
    constexpr time_t coarsestDate = 2;
    auto &folders = shared<KnownFolders>().byPath;
    struct stat facts {};
    stat((folder + '/').c_str(), &facts);
    const auto known = folders.find(folder);
    if (known != folders.end() && known->second.settled && known->second.number == facts.st_ino &&
        known->second.changed.tv_sec == facts.st_mtim.tv_sec &&
        known->second.changed.tv_nsec == facts.st_mtim.tv_nsec)
        return known->second.names;
    if (known == folders.end() && folders.size() >= mostFolders) folders.clear();
    const bool settled = facts.st_mtim.tv_sec + coarsestDate < std::time(nullptr);
    return (folders[folder] = {readFolder(folder), facts.st_mtim, facts.st_ino, settled}).names;
}

std::optional<std::string> findName(const std::string &folder, std::string_view part) {
    for (const std::string &name : {toUtf8(part), toUtf8(AnsiLower(part))})
        if (exists(folder + '/' + name)) return name;
    const FolderNames &names = listFolder(folder);
    if (const auto it = names.find(AnsiUpper(part)); it != names.end() && exists(folder + '/' + it->second))
        return it->second;
    if (std::string host = unescaped(part); !host.empty() && exists(folder + '/' + host)) return host;
    return std::nullopt;
}

std::string shownName(const std::string &folder, const std::string &host) {
    const std::string name = fromUtf8(host);
    if (!isPlain(host, name)) return escaped(host);
    const std::string shown = AnsiUpper(name);
    const std::optional<std::string> found = findName(folder, shown);
    if (!found || *found == host) return shown;
    // Where the host ignores case, as on many sticks and network shares, both lead to the same file.
    std::string other = escaped(host);
    const bool isSame = exists(folder + '/' + host) && !listFolder(folder).contains(other);
    return isSame ? shown : other;
}

std::string newName(std::string_view part) {
    if (std::string host = unescaped(part); !host.empty()) return host;
    // An extension may have been added since.
    const std::string_view withoutExtension = part.substr(0, part.rfind('.'));
    for (const std::string_view known : {part, withoutExtension})
        if (const std::string *const written = isCapital(known) ? findNewName(known) : nullptr)
            return toUtf8(*written + AnsiLower(part.substr(known.size())));
    if (!isCapital(withoutExtension)) rememberNewName(part);
    return toUtf8(isCapital(part) ? AnsiLower(part) : std::string(part));
}

bool canBeNew(std::string_view part) {
    return std::none_of(part.begin(), part.end(), [](char c) {
        return static_cast<unsigned char>(c) < ' ' || std::strchr("\\:*?\"<>|", c);
    });
}

} // namespace platform
