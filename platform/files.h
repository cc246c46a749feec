// Files as the system's callers see them: names like C:\BOOKS\TOUR.QVN on the drives of the machine.
//
// One file has exactly one spelling, the canonical one: drive letter, full path, single backslashes, upper
// case. Look-up ignores case; nothing leads out of a drive's folder. A name that the canonical spelling could
// not carry (a foreign letter, or one that differs from another only by case) is shown with escapes, %42.
// Input may use slashes and may begin at the task's current drive and directory.
//
// Sharing modes hold between tasks and between host processes. All lengths and positions are 64 bits.
#pragma once

#include "platform/clock.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

using File = int; // 0 to 2 are the host's standard streams
inline constexpr File noFile = -1;

// Error codes of all calls here. 0 is none.
inline constexpr int fileNotFound = 2, pathNotFound = 3, tooManyFiles = 4, accessDenied = 5, badFile = 6,
                     noSuchDrive = 15, writeProtected = 19, badSeek = 25, writeFault = 29,
                     sharingViolation = 32, diskFull = 39, nameTaken = 80;

inline constexpr unsigned OF_READ = 0, OF_WRITE = 1, OF_READWRITE = 2, OF_SHARE_COMPAT = 0,
                          OF_SHARE_EXCLUSIVE = 0x10, OF_SHARE_DENY_WRITE = 0x20, OF_SHARE_DENY_READ = 0x30,
                          OF_SHARE_DENY_NONE = 0x40, OF_PARSE = 0x100, OF_DELETE = 0x200, OF_SEARCH = 0x400,
                          OF_CREATE = 0x1000, OF_EXIST = 0x4000, OF_REOPEN = 0x8000;
// With OF_CREATE: whatever has the name goes first. It may be a link to another file, made by somebody else.
inline constexpr unsigned OF_ANEW = 0x10000;

struct OpenFileRecord { // filled in on failure, too
    bool fixedDisk = false;
    int error = 0;
    PackedDate modified;
    std::string path; // canonical
};
// -1 fails; modes that open nothing (OF_PARSE, OF_DELETE, OF_EXIST) answer 0.
File OpenFile(std::string_view name, OpenFileRecord &record, unsigned mode);
File _lopen(std::string_view name, unsigned mode);
File _lcreat(std::string_view name, unsigned attributes); // new or emptied
// What is in a file that another program writes to, for reading alone.
File OpenCopy(std::string_view name);
// A copy of an open file for reading and writing, into which no other program can write. It can be used when
// it is whole: a small one at once, a large one after a while, unless somebody has written to the file
// meanwhile. noFile: there is too little room, or no other program could reach the file itself.
File KeepCopy(File file);
bool IsWhole(File copy);
File _lclose(File file); // 0, or -1
int lastFileError();     // why the task's last call here failed

// The bytes that were read or written, -1 for a failure. A short read is an answer; fewer bytes written: the
// disk is full. Writing no bytes cuts or grows the file to the current position.
int64_t _lread(File file, void *buffer, size_t length);
int64_t _lwrite(File file, const void *buffer, size_t length);
// From the start (0), here (1) or the end (2). -1 fails, also beyond 0x7FFFFFFF.
int64_t _llseek(File file, int64_t offset, int from);

// For book files, whatever their length.
int64_t ReadAt(File file, uint64_t position, void *buffer, size_t length);
int64_t WriteAt(File file, uint64_t position, const void *buffer, size_t length);
int64_t FileLength(File file); // -1 for a stale handle
bool HasItsName(File file);    // false: the name leads to another file by now, or to none
bool SetFileLength(File file, uint64_t length);
bool FlushFile(File file); // true: the data is on the disk
// Atomic and lasting: `to` is the old file or the new one, never anything else, and the old name is gone. The
// host's user can start a program. Without `overwrite` the name must be free, also when others take it now.
bool ReplaceFile(std::string_view from, std::string_view to, bool isProgram = false, bool overwrite = true);
// Gives a file new contents, or makes it: it has all of them or stays as it is.
bool WriteWholeFile(std::string_view name, std::span<const std::byte> bytes);

// Finds a new name and makes the file, empty; a number other than 0 only forms the name. Drive 0: the drive
// of temporary files.
// Empty: it cannot be made.
std::string GetTempFileName(char drive, std::string_view prefix, unsigned number = 0);
std::string GetWindowsDirectory(); // of the ini files; no backslash at the end but at a root
std::string GetSystemDirectory();

// Names.
std::string fullPath(std::string_view name);         // the canonical spelling, whether it exists or not
bool isValidName(std::string_view name);             // of a file that exists or could be made
bool isClosed(std::string_view name);                // nobody here may make such a file
bool hasExtension(std::string_view name);            // as users see it: "Dr. Miller" and "page 1.2" have none
std::string hostPath(std::string_view name);         // as the host knows it, UTF-8; empty: no such drive
std::string fromHostPath(std::string_view hostName); // canonical; empty when it lies on no drive
bool matchesPattern(std::string_view name, std::string_view pattern); // * and ?, ignoring case

// Directories and attributes. These answer 0 or an error code.
inline constexpr unsigned readOnlyFile = 1, hiddenFile = 2, systemFile = 4, directoryFile = 0x10,
                          archiveFile = 0x20;
struct FoundFile {
    std::string name; // without its directory
    uint64_t size = 0;
    PackedDate modified;
    unsigned attributes = 0;
};
// Files that fit the pattern in the last part of the name, by the byte order of their names. Hidden files and
// directories only when asked for by `attributes`.
// . and .. are left out.
std::vector<FoundFile> findFiles(std::string_view pattern, unsigned attributes = 0);
std::optional<FoundFile> fileFacts(std::string_view name);
int setAttributes(std::string_view name, unsigned attributes);
int renameFile(std::string_view from, std::string_view to); // fails when `to` exists
int deleteFile(std::string_view name);
int makeDirectory(std::string_view name);
int removeDirectory(std::string_view name);
std::optional<PackedDate> fileDate(File file);
bool setFileDate(File file, PackedDate date);

// Each task has its own current drive and directory.
bool setCurrentDrive(char letter);
std::string currentDirectory(char drive = 0);   // full path; 0: the current drive
int setCurrentDirectory(std::string_view name); // of the drive in the name; does not change the drive
std::string userDocuments();                    // the folder in which users keep their work
// Where the document lies with which the task works. OF_SEARCH looks there next after the current directory.
void setDocumentFolder(std::function<std::string()> folder);
std::string documentFolder();

// Drives.
enum class DriveKind : uint8_t { none = 0, removable = 2, fixed = 3, remote = 4 };
struct Drive {
    char letter = 'C';
    std::string folder; // of the host
    DriveKind kind = DriveKind::fixed;
    bool readOnly = false;
    bool cdRom = false;
};
DriveKind GetDriveType(unsigned number); // 0 = A
std::optional<Drive> driveFacts(char letter);
uint64_t FreeSpace(char drive);
void mountDrive(const Drive &drive);              // takes the place of one with the same letter
void setFreeSpace(std::optional<uint64_t> bytes); // for tests

// The write hook sees every step by which the machine changes a file, before it is done, and may spoil it.
struct WriteStep {
    enum Kind { write, flush, setLength, replace } kind;
    std::string path; // canonical; for a replacement, of the new file that takes the place
    uint64_t position = 0, length = 0;
};
struct WriteOutcome {
    int error = 0;                // the step fails with this code
    uint64_t length = UINT64_MAX; // a write puts down only so many bytes
    bool end = false;             // as if the process ended before this step: nothing is written from now on
    bool dropUnflushed = false;   // with `end`: the power failed, and what was not flushed is lost as well
};
// An empty function takes the hook off, and writing goes on. What `end` has done to the files stays.
void setWriteHook(std::function<WriteOutcome(const WriteStep &)> hook);

} // namespace platform
