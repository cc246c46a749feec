#include "platform/ini.h"

#include "platform/files.h"
#include "platform/files/file_system.h"
#include "platform/files/locale.h"
#include "platform/machine.h"
#include "platform/machine/machine_inside.h"
#include "platform/text.h"

#include <algorithm>
#include <charconv>
#include <map>

#include <sys/stat.h>
#include <unistd.h>

namespace platform {
namespace {

std::string_view trimmed(std::string_view text) {
    const size_t first = text.find_first_not_of(" \t");
    if (first == std::string_view::npos) return {};
    return text.substr(first, text.find_last_not_of(" \t") + 1 - first);
}

// One line as it stands in the file, and what it says.
struct Line {
    enum Kind { other, section, entry } kind = other;
    std::string text, name, value;

    explicit Line(std::string_view line) : text(line) {
        const std::string_view content = trimmed(line);
        const size_t equals = content.find('=');
        if (content.starts_with('[')) {
            kind = section;
            name = trimmed(content.substr(1, content.find(']') - 1));
        } else if (!content.starts_with(';') && equals != std::string_view::npos) {
            kind = entry;
            name = trimmed(content.substr(0, equals));
            std::string_view said = trimmed(content.substr(equals + 1));
            if (said.size() >= 2 && (said[0] == '"' || said[0] == '\'') && said.back() == said[0])
                said = said.substr(1, said.size() - 2);
            value = said;
        }
    }
};

// The lines of one section without its heading.
struct Range {
    size_t begin, end;
};

class IniFile {
public:
    std::vector<Line> lines;

    std::optional<Range> section(std::string_view name) const {
        for (size_t i = 0; i < lines.size(); ++i)
            if (lines[i].kind == Line::section && lstrcmpi(lines[i].name, name) == 0) {
                size_t end = i + 1;
                while (end < lines.size() && lines[end].kind != Line::section) ++end;
                return Range{i + 1, end};
            }
        return std::nullopt;
    }
    // The end of the range when there is none.
    size_t entry(Range range, std::string_view key) const {
        size_t i = range.begin;
        while (i < range.end && (lines[i].kind != Line::entry || lstrcmpi(lines[i].name, key) != 0)) ++i;
        return i;
    }
    void set(std::string_view section, std::string_view key, std::string_view value) {
        const Line line(std::string(key) + '=' + std::string(value));
        std::optional<Range> range = this->section(section);
        if (!range) {
            if (!lines.empty() && !lines.back().text.empty()) lines.emplace_back("");
            lines.emplace_back('[' + std::string(section) + ']');
            range = {lines.size(), lines.size()};
        }
        size_t at = entry(*range, key);
        if (at < range->end) {
            lines[at] = line;
            return;
        }
        // Blank lines at the end of a section belong to the next one.
        while (at > range->begin && trimmed(lines[at - 1].text).empty()) --at;
        lines.insert(lines.begin() + at, line);
    }

    bool erase(std::string_view section, std::optional<std::string_view> key) {
        const std::optional<Range> range = this->section(section);
        if (!range) return false;
        const size_t begin = key ? entry(*range, *key) : range->begin - 1;
        const size_t end = key ? std::min(begin + 1, range->end) : range->end;
        lines.erase(lines.begin() + begin, lines.begin() + end);
        return begin < end;
    }

    // Reads the file again when its date has changed, and asks for that once in each turn of a message loop.
    // True: it was read.
    bool refresh(const std::string &path, uint64_t turn) {
        if (turn == std::exchange(turn_, turn)) return false;
        struct stat facts {};
        if (stat(host_.c_str(), &facts)) stat((host_ = hostPath(path)).c_str(), &facts);
        const Stamp now = {facts.st_ino, facts.st_size, facts.st_mtim.tv_sec, facts.st_mtim.tv_nsec};
        if (stamp_ == now) return false;
        stamp_ = now;
        lines.clear();
        std::string text;
        if (const File file = _lopen(path, OF_READ | OF_SHARE_DENY_NONE); file != noFile) {
            text.resize(static_cast<size_t>(FileLength(file)));
            text.resize(std::max<int64_t>(0, _lread(file, text.data(), text.size())));
            _lclose(file);
        }
        for (size_t at = 0; at < text.size();) {
            const size_t end = std::min(text.find('\n', at), text.size());
            std::string_view line = std::string_view(text).substr(at, end - at);
            if (line.ends_with('\r')) line.remove_suffix(1);
            lines.emplace_back(line);
            at = end + 1;
        }
        return true;
    }

    bool write(const std::string &path) {
        std::string text;
        for (const Line &line : lines) text += line.text + "\r\n";
        // Machines that write at the same time must not share the new file.
        const std::string fresh = path + '.' + std::to_string(getpid());
        const File file = _lcreat(fresh, 0);
        bool done =
            file != noFile && _lwrite(file, text.data(), text.size()) == static_cast<int64_t>(text.size());
        if (file != noFile) _lclose(file);
        done = done && ReplaceFile(fresh, path);
        if (!done) deleteFile(fresh);
        forget(); // also the change that did not get out
        return done;
    }
    void forget() {
        turn_ = 0;
        stamp_.reset();
    }

private:
    struct Stamp {
        uint64_t number = 0;
        int64_t size = 0, seconds = 0, nanoseconds = 0;
        bool operator==(const Stamp &) const = default;
    };
    std::string host_; // where it was last
    std::optional<Stamp> stamp_;
    uint64_t turn_ = 0;
};

struct IniFiles {
    std::map<std::string, IniFile, std::less<>> byPath;
    std::map<std::string, std::string, std::less<>> pathOf; // of names that lie in the Windows directory
};

std::string pathOf(std::string_view name) {
    if (name.find_first_of("\\/:") != std::string_view::npos) return fullPath(name);
    auto &paths = shared<IniFiles>().pathOf;
    auto it = paths.find(name);
    if (it == paths.end())
        it = paths.emplace(name, fullPath(GetWindowsDirectory() + '\\' + std::string(name))).first;
    return it->second;
}

IniFile &fileOf(std::string_view name) {
    const std::string path = pathOf(name);
    IniFile &file = shared<IniFiles>().byPath[path];
    if (file.refresh(path, Machine::Inside::here().turns) && path == pathOf("WIN.INI") &&
        !file.section("intl"))
        for (const auto &[key, value] : internationalSettings()) file.set("intl", key, value);
    return file;
}

const Line *findEntry(std::string_view section, std::string_view key, std::string_view file) {
    const IniFile &ini = fileOf(file);
    const std::optional<Range> range = ini.section(section);
    const size_t entry = range ? ini.entry(*range, key) : 0;
    return range && entry < range->end ? &ini.lines[entry] : nullptr;
}

// What is written must stay one line.
std::string_view oneLine(std::string_view text) {
    return text.substr(0, text.find_first_of(std::string_view("\r\n\0", 3)));
}

} // namespace

std::string GetPrivateProfileString(std::string_view section, std::string_view key, std::string_view missing,
                                    std::string_view file) {
    if (const Line *entry = findEntry(section, key, file)) return entry->value;
    return std::string(missing.substr(0, missing.find_last_not_of(' ') + 1));
}

std::string GetProfileString(std::string_view section, std::string_view key, std::string_view missing) {
    return GetPrivateProfileString(section, key, missing, "WIN.INI");
}

int GetPrivateProfileInt(std::string_view section, std::string_view key, int missing, std::string_view file) {
    const Line *entry = findEntry(section, key, file);
    if (!entry) return missing;
    const std::string &text = entry->value;
    int64_t number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return static_cast<int16_t>(number);
}

int GetProfileInt(std::string_view section, std::string_view key, int missing) {
    return GetPrivateProfileInt(section, key, missing, "WIN.INI");
}

std::vector<std::string> profileKeys(std::string_view section, std::string_view file) {
    std::vector<std::string> keys;
    const IniFile &ini = fileOf(file);
    if (const std::optional<Range> range = ini.section(section))
        for (size_t i = range->begin; i < range->end; ++i)
            if (ini.lines[i].kind == Line::entry) keys.push_back(ini.lines[i].name);
    return keys;
}

bool WritePrivateProfileString(std::string_view section, std::optional<std::string_view> key,
                               std::optional<std::string_view> value, std::string_view file) {
    IniFile &ini = fileOf(file);
    if (key && value)
        ini.set(oneLine(section), oneLine(*key), oneLine(*value));
    else if (!ini.erase(section, key))
        return true;
    return ini.write(pathOf(file));
}

bool WriteProfileString(std::string_view section, std::optional<std::string_view> key,
                        std::optional<std::string_view> value) {
    return WritePrivateProfileString(section, key, value, "WIN.INI");
}

} // namespace platform
