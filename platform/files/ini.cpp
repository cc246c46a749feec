#include "platform/ini.h"

#include "platform/files.h"
#include "platform/files/file_system.h"
#include "platform/files/ini_text.h"
#include "platform/files/locale.h"
#include "platform/machine.h"
#include "platform/machine/machine_inside.h"
#include "platform/text.h"

#include <charconv>
#include <map>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {
namespace {

// The contents of a file as this machine knows them. Other programs change it, too.
class IniFile {
public:
    IniText text;

    explicit IniFile(std::string path) : path_(std::move(path)) {}

    // Reads the file again when its date has changed, and asks for that once in each turn of a message loop.
    // True: it was read.
    bool refresh(uint64_t turn) {
        if (turn == std::exchange(turn_, turn)) return false;
        struct stat facts {};
        if (stat(host_.c_str(), &facts)) stat((host_ = hostPath(path_)).c_str(), &facts);
        const Stamp now = {facts.st_ino, facts.st_size, facts.st_mtim.tv_sec, facts.st_mtim.tv_nsec};
        if (stamp_ == now) return false;
        stamp_ = now;
        text = IniText(readHostFile(host_));
        return true;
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
    std::string path_, host_; // host_: where it was last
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

void addCustoms(IniText &text, const std::string &path) {
    if (path != pathOf("WIN.INI") || text.hasSection("intl")) return;
    for (const auto &[key, value] : internationalSettings()) text.set("intl", key, value);
}

const IniText &textOf(std::string_view name) {
    const std::string path = pathOf(name);
    IniFile &file = shared<IniFiles>().byPath.try_emplace(path, path).first->second;
    if (file.refresh(Machine::Inside::here().turns)) addCustoms(file.text, path);
    return file.text;
}

// While one lives, no other program of ours changes an ini file in the folder.
class FolderLock {
public:
    explicit FolderLock(const std::string &folder)
        : descriptor_(open((folder + '/').c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
        // A program that was stopped in the middle must not stop this one, too.
        for (int tries = 0; descriptor_ >= 0 && flock(descriptor_, LOCK_EX | LOCK_NB) && errno == EWOULDBLOCK;
             ++tries) {
            if (tries == 2000) return;
            usleep(1000);
        }
        holds_ = descriptor_ >= 0; // where the host knows no locks, changes go on without
    }
    ~FolderLock() {
        if (descriptor_ >= 0) close(descriptor_);
    }
    FolderLock(const FolderLock &) = delete;
    FolderLock &operator=(const FolderLock &) = delete;
    explicit operator bool() const { return holds_; }

private:
    int descriptor_;
    bool holds_ = false;
};

// The settings folder is closed to all other calls, and what the user allows there to this one as well.
bool mayWrite(const Place &place) {
    const size_t name = place.host.rfind('/') + 1;
    if (place.error) return false;
    if (followLinks(place.host.substr(0, name)) != followLinks(shared<FileSystem>().settings()))
        return !mayChange(place);
    return !shared<WriteGuard>().ended() &&
           lstrcmpi(fromUtf8(place.host.substr(name)), HostRules::fileName) != 0;
}

// The file is the old one or the new one, never anything else.
bool writeHostFile(const std::string &host, const std::string &bytes) {
    struct stat old;
    const bool replaces = stat(host.c_str(), &old) == 0;
    if (replaces && !(old.st_mode & 0222)) return false;
    const std::string fresh = host + '.' + std::to_string(getpid());
    const int file = open(fresh.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
    if (file < 0) return false;
    bool done = ::write(file, bytes.data(), bytes.size()) == static_cast<ssize_t>(bytes.size());
    if (replaces) fchmod(file, old.st_mode & 07777);
    done = fdatasync(file) == 0 && done;
    close(file);
    done = done && rename(fresh.c_str(), host.c_str()) == 0;
    if (!done) unlink(fresh.c_str());
    return done;
}

} // namespace

std::string GetPrivateProfileString(std::string_view section, std::string_view key, std::string_view missing,
                                    std::string_view file) {
    if (const std::string *value = textOf(file).value(section, key)) return fromUtf8(*value);
    return std::string(missing.substr(0, missing.find_last_not_of(' ') + 1));
}

std::string GetProfileString(std::string_view section, std::string_view key, std::string_view missing) {
    return GetPrivateProfileString(section, key, missing, "WIN.INI");
}

int GetPrivateProfileInt(std::string_view section, std::string_view key, int missing, std::string_view file) {
    const std::string *value = textOf(file).value(section, key);
    if (!value) return missing;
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
    const FolderLock lock(host.substr(0, host.rfind('/')));
    if (!lock) return false;
    IniText text(readHostFile(host));
    addCustoms(text, path);
    if (key && value) {
        if (!text.set(section, *key, *value)) return false;
    } else if (!text.erase(section, key)) {
        return true;
    }
    if (const auto known = shared<IniFiles>().byPath.find(path); known != shared<IniFiles>().byPath.end())
        known->second.forget();
    return writeHostFile(host, text.bytes());
}

bool WriteProfileString(std::string_view section, std::optional<std::string_view> key,
                        std::optional<std::string_view> value) {
    return WritePrivateProfileString(section, key, value, "WIN.INI");
}

} // namespace platform
