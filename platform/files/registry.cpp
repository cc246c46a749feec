/*
 * Keeps a tree of keys with texts in one file of the settings folder, a line "path=text" for each
 * key that has a text. The tree lies only in the paths: backslashes part the levels, and names are
 * compared without regard to case. Nothing is kept in memory between calls, so a query parses the
 * file anew, and a change parses it, alters the list and writes it all back. Changes take the
 * FolderLock before they read and hold it until they have written.
 */
#include "platform/registry.h"

#include "platform/files/file_system.h"
#include "platform/files/settings_files.h"
#include "platform/machine.h"
#include "platform/text.h"

#include <algorithm>

namespace platform {
namespace {

struct Key {
    std::string path, text; // Windows-1252
};
using Keys = std::vector<Key>;

std::string fileName() {
    // writeHostFile renames a fresh file onto this name, which would put it in place of a link,
    // not of the file behind the link.
    return followLinks(shared<FileSystem>().settings() + "/registry.txt");
}

Keys keysIn(const std::string &bytes) {
    Keys keys;
    const std::string text = fromUtf8(bytes);
    for (size_t at = 0; at < text.size();) {
        const size_t end = std::min(text.find('\n', at), text.size());
        std::string line = text.substr(at, end - at);
        if (line.ends_with('\r')) line.pop_back();
        // The first "=" parts the line, so a text may hold more of them but a path can't. Lines
        // without one are dropped at the next write.
        if (const size_t equals = line.find('='); equals != line.npos)
            keys.push_back({line.substr(0, equals), line.substr(equals + 1)});
        at = end + 1;
    }
    return keys;
}

Keys readKeys() {
    return keysIn(readHostFile(fileName()).value_or(""));
}

bool writeKeys(const Keys &keys) {
    std::string text;
    for (const Key &key : keys) text += toUtf8(key.path + '=' + key.text) + '\n';
    return writeHostFile(fileName(), text);
}

// The name of the level below `above` that leads to the path; empty when it does not lie below it.
std::string_view levelBelow(std::string_view path, std::string_view above) {
    // Below "chart", the path "Chart\verb\0" gives "verb"; "Charts" gives nothing, since no
    // backslash follows the shared part.
    if (!above.empty()) {
        if (path.size() <= above.size() || path[above.size()] != '\\' ||
            lstrcmpi(path.substr(0, above.size()), above) != 0)
            return {};
        path.remove_prefix(above.size() + 1);
    }
    return path.substr(0, path.find('\\'));
}

bool isAtOrBelow(std::string_view path, std::string_view key) {
    return lstrcmpi(path, key) == 0 || !levelBelow(path, key).empty();
}

auto find(Keys &keys, std::string_view path) {
    return std::ranges::find_if(keys, [&](const Key &key) { return lstrcmpi(key.path, path) == 0; });
}

// A path with "=" or a line break would be read back as something else, and an empty level could
// not be told from levelBelow's "not below".
bool isSound(std::string_view key) {
    return !key.empty() && !key.starts_with('\\') && !key.ends_with('\\') && key.find("\\\\") == key.npos &&
           key.find_first_of(std::string_view("=\r\n\0", 4)) == key.npos;
}

} // namespace

std::optional<std::string> RegQueryValue(std::string_view key) {
    Keys keys = readKeys();
    if (const auto found = find(keys, key); found != keys.end()) return found->text;
    // A key that exists only as part of longer paths has an empty text, not none.
    const bool hasOthers =
        std::ranges::any_of(keys, [&](const Key &other) { return isAtOrBelow(other.path, key); });
    return hasOthers && !key.empty() ? std::optional<std::string>("") : std::nullopt;
}

std::vector<std::string> RegEnumKey(std::string_view key) {
    std::vector<std::string> names;
    for (const Key &other : readKeys()) {
        const std::string_view name = levelBelow(other.path, key);
        if (!name.empty() &&
            std::ranges::none_of(names, [&](const std::string &known) { return lstrcmpi(known, name) == 0; }))
            names.emplace_back(name);
    }
    return names;
}

bool RegSetValue(std::string_view key, std::string_view text) {
    const FolderLock lock(shared<FileSystem>().settings());
    const std::optional<std::string> old = lock ? readHostFile(fileName()) : std::nullopt;
    // Without the old contents, writing would lose all other keys.
    if (!old || !isSound(key) || text.find_first_of(std::string_view("\r\n\0", 3)) != text.npos) return false;
    Keys keys = keysIn(*old);
    if (const auto found = find(keys, key); found != keys.end())
        found->text = text;
    else
        keys.push_back({std::string(key), std::string(text)});
    return writeKeys(keys);
}

bool RegDeleteKey(std::string_view key) {
    const FolderLock lock(shared<FileSystem>().settings());
    Keys keys = readKeys();
    return lock &&
           (std::erase_if(keys, [&](const Key &other) { return isAtOrBelow(other.path, key); }) == 0 ||
            writeKeys(keys));
}

} // namespace platform
