/*
 * Answers reads from parsed copies of ini files and writes changes straight to the disk. A read
 * goes from the name to a full path and the copy kept for it, and parses the file again when its
 * stamp differs from the last one. A write passes that copy by: under a lock on the folder it
 * reads the file anew, changes one thing, makes the copy forget what it knew, and writes the whole
 * text.
 */
#include "platform/ini.h"

#include "data/settings.h"
#include "platform/files.h"
#include "platform/files/file_system.h"
#include "platform/files/ini_text.h"
#include "platform/files/locale.h"
#include "platform/files/settings_files.h"
#include "platform/machine.h"
#include "platform/machine/machine_inside.h"
#include "platform/modules.h"
#include "platform/text.h"

#include <algorithm>
#include <charconv>
#include <map>

#include <sys/stat.h>

namespace platform {
namespace {

// The contents of a file as this machine knows them. Other programs change it, too.
class IniFile {
public:
    IniText text;

    explicit IniFile(std::string path) : path_(std::move(path)) {}

    // True when it must be read again, because its date has changed. Asks for that once in each turn of a
    // message loop.
    bool hasChanged(uint64_t turn) {
        // The turn is noted even when nothing has changed. A turn numbered 0 would count as one
        // that has looked already, as turn_ starts there and forget() sets it back.
        if (turn == std::exchange(turn_, turn)) return false;
        struct stat facts {};
        // host_ is empty at first, so this stat fails and the path is looked up, as it is when the
        // file has gone. If the second stat fails, too, the stamp stays all zeros. That still
        // differs from no stamp, so a missing file is read once and then left alone until it
        // appears.
        if (stat(host_.c_str(), &facts)) stat((host_ = hostPath(path_)).c_str(), &facts);
        const Stamp now = {facts.st_ino, facts.st_size, facts.st_mtim.tv_sec, facts.st_mtim.tv_nsec};
        if (stamp_ == now) return false;
        stamp_ = now;
        return true;
    }
    const std::string &host() const { return host_; } // where it was last
    void forget() {
        turn_ = 0;
        stamp_.reset();
    }

private:
    // With the inode number, a file put in the place of another counts as changed even if size and
    // time agree.
    struct Stamp {
        uint64_t number = 0;
        int64_t size = 0, seconds = 0, nanoseconds = 0;
        bool operator==(const Stamp &) const = default;
    };
    std::string path_, host_;
    std::optional<Stamp> stamp_;
    uint64_t turn_ = 0;
};

struct IniFiles {
    std::map<std::string, IniFile, std::less<>> byPath;
    std::map<std::string, std::string, std::less<>> pathOf; // of names that lie in the Windows directory
};

std::string pathOf(std::string_view name) {
    if (name.find_first_of("\\/:") != std::string_view::npos) return fullPath(name);
    // Kept under the spelling that was asked for: x.ini and X.INI have an entry each.
    auto &paths = shared<IniFiles>().pathOf;
    auto it = paths.find(name);
    if (it == paths.end())
        it = paths.emplace(name, fullPath(GetWindowsDirectory() + '\\' + std::string(name))).first;
    return it->second;
}

void addCustoms(IniText &text, const std::string &path) {
    // What is added here stands in memory. It reaches the disk with the next change to WIN.INI,
    // and comes back after a program has erased the whole section.
    if (path != pathOf("WIN.INI")) return;
    if (!text.hasSection("intl"))
        for (const auto &[key, value] : internationalSettings()) text.set("intl", key, value);
    if (!text.hasSection("devices")) {
        text.set("devices", "PDF", "QVPDF,FILE:");
        text.set("windows", "device", "PDF,QVPDF,FILE:");
        // To real paper.
        if (!shared<FileSystem>().rules().printing().empty()) text.set("devices", "Paper", "QVPDF,LP:");
    }
}

// A library may bring an ini file along, which lies beside the program, in capitals. It counts until the user
// has one.
std::optional<std::string> readFile(const std::string &path, const std::string &host) {
    const std::string name = path.substr(path.rfind('\\') + 1);
    struct stat facts {};
    // A file that is there but cannot be read does not give way to the one beside the program.
    const bool isThere = stat(host.c_str(), &facts) == 0;
    return readHostFile(isThere || path != pathOf(name) ? host : programFolder() + '/' + AnsiUpper(name));
}

IniText withCustoms(const std::string &bytes, const std::string &path) {
    IniText text(bytes);
    addCustoms(text, path);
    return text;
}

// The reference stays good, as a map does not move its elements, but pointers to values in the
// text last no longer than until the file is read again.
const IniText &textOf(std::string_view name) {
    const std::string path = pathOf(name);
    IniFile &file = shared<IniFiles>().byPath.try_emplace(path, path).first->second;
    // To a reader, a file that cannot be read is an empty one. A write gives up instead.
    if (file.hasChanged(Machine::Inside::here().turns))
        file.text = withCustoms(readFile(path, file.host()).value_or(""), path);
    return file.text;
}

// The settings folder is closed to all other calls, and what the user allows there to this one as well.
bool mayWrite(const Place &place) {
    if (place.error) return false;
    const std::string name = nameAmongSettings(place);
    // mayChange gives the number of an error, so 0 means yes.
    if (name.empty()) return !mayChange(place);
    return !shared<WriteGuard>().ended() && lstrcmpi(name, HostRules::fileName) != 0;
}

} // namespace

std::string GetPrivateProfileString(std::string_view section, std::string_view key, std::string_view missing,
                                    std::string_view file) {
    if (const std::string *value = textOf(file).value(section, key)) return fromUtf8(*value);
    // Of blanks alone nothing remains, as npos + 1 is 0.
    return std::string(missing.substr(0, missing.find_last_not_of(' ') + 1));
}

std::string GetProfileString(std::string_view section, std::string_view key, std::string_view missing) {
    return GetPrivateProfileString(section, key, missing, "WIN.INI");
}

int GetPrivateProfileInt(std::string_view section, std::string_view key, int missing, std::string_view file) {
    const std::string *value = textOf(file).value(section, key);
    if (!value) return missing;
    // Reading stops at the first character that is no digit: "-12 cm" gives -12. "text" leaves the
    // 0, and so does a number too large for 64 bits. Then 16 bits remain, so 65535 becomes -1. The
    // caller's default is not cut.
    int64_t number = 0;
    std::from_chars(value->data(), value->data() + value->size(), number);
    return static_cast<int16_t>(number);
}

int GetProfileInt(std::string_view section, std::string_view key, int missing) {
    return GetPrivateProfileInt(section, key, missing, "WIN.INI");
}

std::vector<std::string> profileKeys(std::string_view section, std::string_view file) {
    return textOf(file).keys(section);
}

bool WritePrivateProfileString(std::string_view section, std::optional<std::string_view> key,
                               std::optional<std::string_view> value, std::string_view file) {
    const std::string path = pathOf(file);
    const Place place = locate(path);
    if (!mayWrite(place)) return false;
    // What another program has written since this one last looked stays.
    const std::string host = followLinks(place.host);
    // The lock lasts until the return, so no other writer that takes it can come between the
    // reading and the writing.
    const FolderLock lock(host.substr(0, host.rfind('/')));
    const std::optional<std::string> old = lock ? readFile(path, host) : std::nullopt;
    if (!old) return false;
    IniText text = withCustoms(*old, path);
    // Without a value the key goes; without a key the whole section does, whatever the value is.
    if (key && value) {
        if (!text.set(section, *key, *value)) return false;
    } else if (!text.erase(section, key)) {
        return true;
    }
    // Without this, a read in the same turn would still give the old text.
    if (const auto known = shared<IniFiles>().byPath.find(path); known != shared<IniFiles>().byPath.end())
        known->second.forget();
    return writeHostFile(host, text.bytes());
}

bool WriteProfileString(std::string_view section, std::optional<std::string_view> key,
                        std::optional<std::string_view> value) {
    return WritePrivateProfileString(section, key, value, "WIN.INI");
}

bool isOfSystem(std::string_view section, std::string_view file) {
    const std::string name = nameAmongSettings(locate(pathOf(file)));
    // Parsed as a heading, the name is compared as one in a file is, whatever its case and the
    // blanks around it.
    const IniText wanted('[' + std::string(section) + ']');
    return std::ranges::any_of(data::settings, [&](const data::Setting &setting) {
        const bool isShared = setting.file == "WIN.INI";
        return lstrcmpi(setting.file, name) == 0 && (!isShared || wanted.hasSection(setting.section));
    });
}

bool isSecret(std::string_view section, std::string_view key, std::string_view file) {
    const IniText &text = textOf(file);
    const std::string *const value = text.value(section, key);
    // Compares addresses, not texts: the entry must be the very one that passwordKey leads to,
    // however the caller spells it. Two missing entries would both be null, hence the first check.
    return value && value == text.value(settingsSection, "passwordKey");
}

} // namespace platform
