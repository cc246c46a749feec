// What books may use of the user's computer: which of its programs they may start, where libraries may lie,
// which drives there are. The file host.ini in the settings folder says so. The user writes it by hand, and
// it is read once, when the machine starts.
//
//     [programs]
//     gedit=/usr/bin/gedit
//     [libraries]
//     folders=/opt/quorvane/extensions; ~/extensions
//     [drives]
//     D=/home/me/books
//     E=cdrom /media/cdrom
//
// Paths are the host's, in full or from the user's home (~). Before the folder of a drive its kind may stand:
// cdrom, removable or remote; readonly goes with each. Nothing in the machine writes this file, whoever asks
// for it.
#pragma once

#include "platform/files.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

struct HostRules {
    static constexpr std::string_view fileName = "host.ini";

    HostRules() = default;
    explicit HostRules(const std::string &settingsFolder);

    // The host path of a program; empty when it may not be started. Names ignore case.
    std::string program(std::string_view name) const;
    // The one that brings files to paper: what the user has listed as lp, or the host's own. Books can't
    // start that one by themselves, since it could send any file to other computers.
    std::string printing() const;

    struct Program {
        std::string name, path;
    };
    std::vector<Program> programs;
    std::vector<std::string> libraryFolders;
    std::vector<std::string> refusedFolders; // for libraries, but not named in full
    std::vector<Drive> drives;
};

// Where books may write: the rights of the user decide, and closed is only what decides on what runs on this
// computer. The innermost place that holds a file counts.
class HostPlaces {
public:
    enum Kind : uint8_t { // of two about the same folder the later one counts
        closed,
        open, // to books, also within a closed one; hidden files in it are closed
        kept, // closed, whoever opens it; of a folder only what lies directly in it
    };
    HostPlaces() = default;
    HostPlaces(const HostRules &rules, const std::string &settings, const std::string &temporary);

    // Folders with all that lies in them, or single files.
    void add(Kind kind, const std::vector<std::string> &hosts);
    bool isClosed(const std::string &host) const;

private:
    void follow(Kind kind, const std::string &host);

    // The root is empty; kept places have a slash at their end, beside what else is said of them.
    std::map<std::string, Kind> places_ = {{"", open}};
};

// Where a host name leads through all links, without a slash at its end: the root is empty. What does not
// exist yet is kept as it is.
std::string followLinks(const std::string &host);

// True: no call changes such a file, by whatever name. It lies in a closed place, or the user can start it.
bool isProtected(const std::string &host);

} // namespace platform
