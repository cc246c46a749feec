// The file system view behind files.h: drives, and the way from a name to the host's file and back.
#pragma once

#include "platform/files.h"
#include "platform/files/host_rules.h"
#include "platform/files/own_folder.h"

#include <array>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace platform {

class FileSystem {
public:
    FileSystem();

    const Drive *drive(char letter) const;
    const Drive *holding(const std::string &hostPath) const; // the innermost one
    void mount(Drive drive);
    const std::array<std::optional<Drive>, 26> &drives() const { return drives_; }

    const std::string &settings() const { return settings_; } // host folder of the ini files
    const std::string &temporary() const { return temporary_; }
    const HostRules &rules() const { return rules_; }
    HostPlaces &places() { return places_; }

    std::optional<uint64_t> freeSpace; // as a test wants it

private:
    std::string ownSettings(); // the user's own folder for them, or one made for this machine

    std::array<std::optional<Drive>, 26> drives_;
    std::string settings_, temporary_;
    OwnFolder own_;
    HostRules rules_;
    HostPlaces places_;
};

// Where a name leads. Without an error, `host` names the file, there or yet to be made.
struct Place {
    int error = 0;     // noSuchDrive; pathNotFound: its directory does not exist
    bool valid = true; // false: no file can have such a name
    const Drive *drive = nullptr;
    std::string path; // canonical
    std::string host; // UTF-8
    bool exists = false;
};
Place locate(std::string_view name);

// The name of a file in the settings folder; empty: it lies elsewhere.
std::string nameAmongSettings(const Place &place);
// Of the user, on the host.
std::string homeFolder();
std::string configFolder(); // of all programs
std::string documentsFolder();

// Remembers a code for lastFileError(), and answers it.
int fileError(int code);
int fileErrorOfHost(); // the same for errno

// Another descriptor of the host for an open file. A duplicate would keep the locks of a file that is closed.
int openAgain(int descriptor, int flags);

// Whether a file may be changed at all: not on a read-only drive, nor a protected one, nor after a test has
// ended the process.
// Answers 0 or an error code.
int mayChange(const Place &place);
// Whether any task or host process has the file open.
bool isHeldOpen(const Place &place);
// A file of its own with these bytes, to be read only.
File openBytes(std::span<const std::byte> bytes);

// What the write hook needs to know of each step. A test may have the steps since the last flush undone, so
// they are remembered while there is a hook.
class WriteGuard {
public:
    std::function<WriteOutcome(const WriteStep &)> hook;

    // How many bytes of the step may be done; nothing, with the error remembered, when it must not.
    std::optional<uint64_t> allow(const WriteStep &step, int descriptor = -1);
    void flushed(int descriptor);
    bool ended() const { return ended_; }
    void reset();
    ~WriteGuard() { reset(); }

private:
    struct Change {
        uint64_t oldLength, position;
        std::string oldBytes;
    };
    struct Unflushed {
        int descriptor; // of its own, since the file may be closed meanwhile
        std::vector<Change> changes;
    };
    void remember(const WriteStep &step, int descriptor);
    void dropUnflushed();

    bool ended_ = false;
    std::map<std::pair<uint64_t, uint64_t>, Unflushed> unflushed_; // by device and number of the file
};

} // namespace platform
