/*
 * Opens, reads, writes and replaces files behind small numbers. A name becomes a Place, open turns
 * that into an OpenedFile in a table that all tasks share, and the later calls get back to it
 * through find. What a file does and denies to others is checked against this table and, by locks,
 * against other host processes. Writes, changes of length, flushes and replacements first ask the
 * shared WriteGuard, which can shorten or refuse them. Errors are kept for each task, for
 * lastFileError to answer. To save a file lastingly, contents are flushed first, then the name is
 * moved, then the folder is flushed.
 */
#include "platform/files.h"

#include "platform/files/file_system.h"
#include "platform/files/leftovers.h"
#include "platform/files/unnamed_copy.h"
#include "platform/handle_table.h"
#include "platform/ini.h"
#include "platform/machine.h"
#include "platform/machine/machine_inside.h"
#include "platform/modules.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

namespace platform {
namespace {

// What an open file does and what it forbids others to do. Between host processes each of the four is a
// shared lock on one byte far behind the end of any file.
struct Claim {
    // The order counts: claim uses the position of each of the four as the number of its lock
    // byte.
    bool reads, writes, deniesReading, deniesWriting;

    // Asked in both directions: a new reader collides with an old file that denies reading, and a
    // new file that denies reading collides with an old reader.
    bool collidesWith(const Claim &other) const {
        return (reads && other.deniesReading) || (writes && other.deniesWriting) ||
               (deniesReading && other.reads) || (deniesWriting && other.writes);
    }
};
constexpr off_t claimBytes = off_t{1} << 62;

Claim claimOf(unsigned mode) {
    // The two lowest bits choose the access, and whatever is neither OF_READ nor OF_WRITE does
    // both. With none of the sharing values here nothing is denied.
    const unsigned access = mode & 3, share = mode & 0x70;
    return {access != OF_WRITE, access != OF_READ, share == OF_SHARE_EXCLUSIVE || share == OF_SHARE_DENY_READ,
            share == OF_SHARE_EXCLUSIVE || share == OF_SHARE_DENY_WRITE};
}

struct OpenedFile {
    OpenedFile(int open, std::string name, Claim claimed)
        : descriptor(open), path(std::move(name)), claim(claimed) {}
    // It owns the descriptor; a copy would close it a second time.
    OpenedFile(const OpenedFile &) = delete;
    ~OpenedFile() {
        // The filling works on this descriptor. Left to the members' own destruction, it would end
        // only after the descriptor was closed, when the host may have given its number to another
        // file.
        filling.reset();
        close(descriptor);
    }

    const int descriptor;
    const std::string path;
    const Claim claim;
    dev_t device = 0;
    ino_t number = 0;
    // 0 when nothing needs watching, UINT64_MAX when the whole file runs.
    uint64_t runs = 0;    // so many bytes from the start on, if the host's user started it
    bool isNew = false;   // its name may not be on the disk yet
    bool changed = false; // since it was opened or dated

    std::unique_ptr<Filling> filling; // of a copy
};

struct OpenFiles {
    HandleTable<OpenedFile> table{5}; // the numbers below belong to the host's streams
};

struct TaskErrors {
    int last = 0;
};

OpenedFile *find(File file) {
    // The range is tested before the cast, as 65541 would otherwise be taken for file 5. The
    // pointer holds until the file is closed.
    OpenedFile *opened =
        file > 0 && file <= 0xFFFF ? shared<OpenFiles>().table.find(static_cast<uint16_t>(file)) : nullptr;
    if (!opened) fileError(badFile);
    return opened;
}

// Takes the file over. When the table answers 0, the file gets no number and the caller has only
// the error.
File add(std::unique_ptr<OpenedFile> opened) {
    const uint16_t number = shared<OpenFiles>().table.add(std::move(opened));
    return number ? number : (fileError(tooManyFiles), noFile);
}

bool lock(int descriptor, int command, off_t byte, off_t count, short type, bool &taken) {
    // The braces matter: these locks demand that l_pid is 0.
    struct flock lock {};
    lock.l_type = type;
    lock.l_whence = SEEK_SET;
    lock.l_start = claimBytes + byte;
    lock.l_len = count;
    if (fcntl(descriptor, command, &lock)) return false; // this host knows no such locks
    // Only a question can find the byte taken; after setting a lock this is false.
    taken = command == F_OFD_GETLK && lock.l_type != F_UNLCK;
    return true;
}

// False: another task or process forbids it, or does what we forbid.
bool claim(const OpenedFile &opened) {
    // Tasks of this process are compared through the table, which works even where the host knows
    // no such locks. The file itself is not in the table yet, so it does not meet itself.
    bool collides = false;
    shared<OpenFiles>().table.forEach([&](uint16_t, const OpenedFile &other) {
        if (other.device == opened.device && other.number == opened.number)
            collides |= opened.claim.collidesWith(other.claim);
    });
    const Claim &mine = opened.claim;
    const bool own[] = {mine.reads, mine.writes, mine.deniesReading, mine.deniesWriting};
    // At each byte stands what would collide with the claim there. If we write, mine.writes is the
    // last one, so byte 3 is asked, where others mark that they deny writing.
    const bool opposed[] = {mine.deniesReading, mine.deniesWriting, mine.reads, mine.writes};
    // Our marks are set before we look for others. Of two processes that open at the same moment,
    // at least one then sees the other; looking first, both could miss it. Shared locks never
    // hinder each other.
    for (int i = 0; i < 4; ++i)
        if (bool taken; own[i]) lock(opened.descriptor, F_OFD_SETLK, i, 1, F_RDLCK, taken);
    // A write lock is only asked about and never taken: it would collide with any shared lock of
    // another open file, but not with our own. `taken` has a value only after lock answered true.
    for (int i = 0; i < 4; ++i)
        if (bool taken; opposed[i] && lock(opened.descriptor, F_OFD_GETLK, i, 1, F_WRLCK, taken))
            collides |= taken;
    return !collides;
}

struct Document {
    std::function<std::string()> folder;
};

std::vector<std::string> searchFolders() {
    std::vector<std::string> folders = libraryFolders();
    // Each insertion goes to the front, so the search runs from the document's folder over the
    // settings folder to the library folders.
    folders.insert(folders.begin(), GetWindowsDirectory());
    if (const std::string beside = documentFolder(); !beside.empty()) folders.insert(folders.begin(), beside);
    return folders;
}

constexpr mode_t startMarks = 0111;

uint64_t runningPart(int descriptor, const struct stat &facts) {
    // Without a start mark nobody runs the file, and any write may pass.
    if (!(facts.st_mode & startMarks)) return 0;
    // A book that was saved as a program begins like this, and what runs ends before the book.
    constexpr std::string_view bookProgram = "MZ=";
    char start[bookProgram.size()] = {};
    // A file shorter than the three characters is no book, so all of it counts as running.
    const bool isBook = pread(descriptor, start, sizeof start, 0) == sizeof start &&
                        std::string_view(start, sizeof start) == bookProgram;
    return isBook ? 0x2000 : UINT64_MAX;
}

// Nobody shall start by mistake what a book has written: where it changes what runs, the file is no program
// any more.
void changedFrom(OpenedFile &opened, uint64_t position) {
    opened.changed = true;
    // In a book program a write at 0x2000 keeps the marks, one at 0x1FFF removes them. After that
    // `runs` is 0 and later writes end here.
    if (position >= opened.runs) return;
    opened.runs = 0;
    struct stat facts;
    if (fstat(opened.descriptor, &facts) == 0) fchmod(opened.descriptor, facts.st_mode & 07777 & ~startMarks);
}

// One of the system's own settings is a secret (ini.h), so they are read by their keys alone.
bool holdsSecret(const Place &place) {
    // The comparison of names comes first, as it spares most files the look at the folders.
    return place.path.ends_with('\\' + std::string(settingsFile)) && !nameAmongSettings(place).empty();
}

File open(const Place &place, unsigned mode) {
    const bool create = mode & OF_CREATE;
    const bool write = create || (mode & 3) != OF_READ;
    if (place.error || (!place.exists && !create))
        return fileError(place.error ? place.error : fileNotFound), noFile;
    // mayChange needs a drive, so place.error has to be settled before.
    if (const int refused = write ? mayChange(place) : 0) return fileError(refused), noFile;
    if (holdsSecret(place)) return fileError(accessDenied), noFile;
    const bool isAnew = mode & OF_ANEW;
    // With the old file gone, O_EXCL makes the open fail if another one has taken the name in
    // between.
    if (isAnew) unlink(place.host.c_str());

    // Not blocking: the name may be that of a pipe. Locks need a file that is open for reading, too.
    const int flags = O_CLOEXEC | O_NOCTTY | O_NONBLOCK | (write ? O_RDWR : O_RDONLY) |
                      (create ? O_CREAT : 0) | (isAnew ? O_EXCL : 0);
    int descriptor = ::open(place.host.c_str(), flags, 0666);
    // A file that may be written but not read can still be opened for writing alone.
    if (descriptor < 0 && errno == EACCES && (mode & 3) == OF_WRITE)
        descriptor = ::open(place.host.c_str(), (flags & ~O_ACCMODE) | O_WRONLY, 0666);
    if (descriptor < 0) return fileErrorOfHost(), noFile;

    // From here on the object owns the descriptor, and each early return closes it. A created file
    // is claimed for reading and writing, whatever its mode says.
    auto opened =
        std::make_unique<OpenedFile>(descriptor, place.path, claimOf(create ? mode | OF_READWRITE : mode));
    struct stat facts;
    // The user root may write everything; a file that nobody may write is read-only all the same.
    if (fstat(descriptor, &facts) || !S_ISREG(facts.st_mode) || (write && !(facts.st_mode & 0222)))
        return fileError(accessDenied), noFile;
    // claim recognizes the same file by these two, so they must be set before it is called.
    opened->device = facts.st_dev;
    opened->number = facts.st_ino;
    // This has to be read before the file is emptied below, since the first bytes tell a book
    // program.
    if (write) opened->runs = runningPart(descriptor, facts);
    opened->isNew = !place.exists || isAnew;
    if (!claim(*opened)) return fileError(sharingViolation), noFile;
    const File file = add(std::move(opened));
    // The old contents go only now, through SetFileLength, and not by O_TRUNC in the open above: a
    // file that another one holds must not be emptied by an open that is then refused. This way
    // the write guard is asked as well.
    if (file != noFile && create && facts.st_size && !SetFileLength(file, 0)) return _lclose(file), noFile;
    return file;
}

// Files carry the machine's date, not the host's, when the two differ.
void stamp(OpenedFile &opened) {
    // The exchange comes first, so the mark is cleared even when the host's clock is in use.
    if (!std::exchange(opened.changed, false) || !Machine::Inside::here().clock.manual) return;
    const timespec now = {toHostTime(dateNow()), 0};
    const timespec times[] = {now, now};
    futimens(opened.descriptor, times);
}

int64_t write(OpenedFile &opened, uint64_t position, const void *buffer, size_t length) {
    // The guard may allow less than was asked. With 60 of 100 bytes allowed, 60 are written, and
    // the answer is 60 with diskFull remembered.
    const auto allowed =
        shared<WriteGuard>().allow({WriteStep::write, opened.path, position, length}, opened.descriptor);
    if (!allowed) return -1;
    size_t done = 0;
    while (done < *allowed) {
        const ssize_t n = pwrite(opened.descriptor, static_cast<const char *>(buffer) + done, *allowed - done,
                                 position + done);
        if (n < 0 && errno == EINTR) continue;
        // A full disk is not answered with -1: the loop ends and the caller gets the number of
        // bytes that did fit.
        if (n < 0 && fileErrorOfHost() != diskFull) return -1;
        if (n <= 0) break;
        done += n;
    }
    if (done < length) fileError(diskFull);
    changedFrom(opened, position);
    return static_cast<int64_t>(done);
}

} // namespace

int fileError(int code) {
    return own<TaskErrors>().last = code;
}

// Must be called before anything else can change errno. Whatever is not listed, such as EACCES or
// EEXIST, becomes accessDenied.
int fileErrorOfHost() {
    switch (errno) {
    case ENOENT: return fileError(fileNotFound);
    case ENOTDIR:
    case ENAMETOOLONG:
    case ELOOP: return fileError(pathNotFound);
    case EMFILE:
    case ENFILE: return fileError(tooManyFiles);
    case EROFS: return fileError(writeProtected);
    case ETXTBSY:
    case EBUSY: return fileError(sharingViolation);
    case ENOSPC:
    case EDQUOT:
    case EFBIG: return fileError(diskFull);
    case EIO: return fileError(writeFault);
    default: return fileError(accessDenied);
    }
}

int openAgain(int descriptor, int flags) {
    // Opening it through /proc gives a position and an access mode of its own, and works for files
    // without a name.
    return ::open(("/proc/self/fd/" + std::to_string(descriptor)).c_str(), flags | O_CLOEXEC);
}

int lastFileError() {
    return own<TaskErrors>().last;
}

// Only answers the code and does not remember it; callers do that. place.drive must be set, so
// place.error has to be tested before.
int mayChange(const Place &place) {
    if (shared<WriteGuard>().ended()) return writeFault;
    if (place.drive->readOnly) return writeProtected;
    return isProtected(place.host) ? accessDenied : 0;
}

// With the slash at its end, as the root has it.
static std::string folderOf(const std::string &host) {
    return host.substr(0, host.rfind('/') + 1);
}

bool isClosed(std::string_view name) {
    const Place place = locate(name);
    // A name that leads nowhere is not called closed; opening it tells its own error.
    return !place.error && (mayChange(place) || access(folderOf(place.host).c_str(), W_OK));
}

bool isHeldOpen(const Place &place) {
    const int descriptor = ::open(place.host.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOCTTY);
    // What cannot be opened here cannot be asked for locks, so it counts as not held.
    if (descriptor < 0) return false;
    struct stat facts;
    bool held = false;
    if (fstat(descriptor, &facts) == 0)
        shared<OpenFiles>().table.forEach([&](uint16_t, const OpenedFile &other) {
            held |= other.device == facts.st_dev && other.number == facts.st_ino;
        });
    bool taken = false;
    // One question covers all four bytes. An open file reads or writes, so it has marked at least
    // one of them where the host knows these locks.
    if (!held) held = lock(descriptor, F_OFD_GETLK, 0, 4, F_WRLCK, taken) && taken;
    close(descriptor);
    return held;
}

void setDocumentFolder(std::function<std::string()> folder) {
    own<Document>().folder = std::move(folder);
}

std::string documentFolder() {
    const Document &document = own<Document>();
    // The function is asked anew each time, so a document that has moved is followed.
    return document.folder ? document.folder() : std::string();
}

File OpenFile(std::string_view name, OpenFileRecord &record, unsigned mode) {
    // A copy, because the record that may hold the name is cleared below.
    const std::string wanted(mode & OF_REOPEN ? std::string_view(record.path) : name);
    Place place = locate(wanted);
    // Only a bare name that is missing in the current directory is searched for; the first folder
    // that has it wins.
    if (mode & OF_SEARCH && !place.exists && wanted.find_first_of("\\/:") == std::string::npos)
        for (const std::string &folder : searchFolders())
            if (Place other = locate(folder + '\\' + wanted); other.exists) {
                place = std::move(other);
                break;
            }

    record = {};
    record.path = place.path;
    record.fixedDisk = place.drive && place.drive->kind == DriveKind::fixed;
    const auto failed = [&](int code) {
        record.error = fileError(code);
        return noFile;
    };
    // Nothing is opened here. A missing directory is no failure, as the caller wants only the
    // canonical path.
    if (mode & OF_PARSE) return place.drive && place.valid ? 0 : failed(place.error);
    if (mode & OF_DELETE) {
        const int error = deleteFile(place.path);
        return error ? failed(error) : 0;
    }
    const File file = open(place, mode);
    if (file == noFile) return failed(lastFileError());
    record.modified = fileDate(file).value_or(PackedDate());
    // The file was really opened, so a refusal by sharing or permissions has been told as well.
    if (!(mode & OF_EXIST)) return file;
    _lclose(file);
    return 0;
}

File _lopen(std::string_view name, unsigned mode) {
    // Leaves the access bits 0x03 and the sharing bits 0x70, so a stray OF_CREATE or OF_DELETE has
    // no effect.
    return open(locate(name), mode & 0x73);
}

File _lcreat(std::string_view name, unsigned attributes) {
    const File file = open(locate(name), OF_CREATE | OF_READWRITE);
    // The attribute comes after the opening: the host checks permissions only then, so this file
    // can still be written.
    if (file != noFile && attributes & readOnlyFile) setAttributes(name, attributes);
    return file;
}

File OpenCopy(std::string_view name) {
    const Place place = locate(name);
    if (place.error || !place.exists) return fileError(place.error ? place.error : fileNotFound), noFile;
    auto copy = std::make_unique<OpenedFile>(openUnnamed(shared<FileSystem>().temporary()), place.path,
                                             claimOf(OF_READ));
    if (copy->descriptor < 0) return fileErrorOfHost(), noFile;
    const int original = ::open(place.host.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOCTTY);
    if (original < 0) return fileErrorOfHost(), noFile;
    bool isWhole = false;
    // An attempt that does not give a whole copy is repeated, up to five times in all.
    for (int tries = 0; tries < 5 && !isWhole; ++tries) isWhole = copyContents(original, copy->descriptor);
    // Before close, which may change errno.
    if (!isWhole) fileErrorOfHost();
    close(original);
    return isWhole ? add(std::move(copy)) : noFile;
}

File KeepCopy(File file) {
    const OpenedFile *original = find(file);
    struct stat facts;
    // A file without a name left has no folder in which the copy could be made.
    if (!original || fstat(original->descriptor, &facts) || facts.st_nlink == 0) return noFile;
    const std::string host = hostPath(original->path);
    auto copy = std::make_unique<OpenedFile>(openUnnamed(folderOf(host)), "", claimOf(OF_READWRITE));
    struct statvfs disk;
    if (fstatvfs(copy->descriptor, &disk)) return fileErrorOfHost(), noFile;
    const uint64_t room = disk.f_bavail * disk.f_frsize;
    // The copy may take at most half of the free space: a file of 10 MB needs 20 MB free.
    if (room / 2 < static_cast<uint64_t>(facts.st_size)) return fileError(diskFull), noFile;
    // The filling reads through a descriptor of its own, so the original may be closed meanwhile.
    // KeepCopy does not wait for it; IsWhole tells when it is done.
    copy->filling = std::make_unique<Filling>(openAgain(original->descriptor, O_RDONLY), copy->descriptor);
    return add(std::move(copy));
}

bool IsWhole(File copy) {
    const OpenedFile *opened = find(copy);
    return opened && opened->filling && opened->filling->isDone();
}

File openBytes(std::span<const std::byte> bytes) {
    const int descriptor = memfd_create("resource", MFD_CLOEXEC);
    if (descriptor < 0) return fileErrorOfHost(), noFile;
    auto opened = std::make_unique<OpenedFile>(descriptor, "", claimOf(OF_READ));
    // pwrite leaves the position at 0, so the first _lread begins with the first byte. The claim
    // for reading makes WriteAt refuse this file.
    if (pwrite(descriptor, bytes.data(), bytes.size(), 0) != static_cast<ssize_t>(bytes.size()))
        return fileErrorOfHost(), noFile;
    return add(std::move(opened));
}

File _lclose(File file) {
    OpenedFile *opened = find(file);
    if (!opened) return noFile;
    // Before the removal, which destroys the object and closes its descriptor, and with it gives
    // back the locks.
    stamp(*opened);
    shared<OpenFiles>().table.remove(static_cast<uint16_t>(file));
    return 0;
}

int64_t ReadAt(File file, uint64_t position, void *buffer, size_t length) {
    const OpenedFile *opened = find(file);
    if (!opened) return -1;
    size_t done = 0;
    // The host may give less than was asked, so a short answer from here means the end of the
    // file. The file's position does not move.
    while (done < length) {
        const ssize_t n =
            pread(opened->descriptor, static_cast<char *>(buffer) + done, length - done, position + done);
        if (n < 0 && errno == EINTR) continue;
        if (n < 0) return fileErrorOfHost(), -1;
        if (n == 0) break;
        done += n;
    }
    return static_cast<int64_t>(done);
}

int64_t WriteAt(File file, uint64_t position, const void *buffer, size_t length) {
    OpenedFile *opened = find(file);
    if (!opened) return -1;
    // The claim decides, not the descriptor, which may allow more.
    if (!opened->claim.writes) return fileError(accessDenied), -1;
    return write(*opened, position, buffer, length);
}

int64_t _lread(File file, void *buffer, size_t length) {
    // The host's standard input has no entry in the table, whose numbers begin at 5.
    if (file == STDIN_FILENO) return ::read(file, buffer, length);
    const OpenedFile *opened = find(file);
    if (!opened) return -1;
    const off_t position = lseek(opened->descriptor, 0, SEEK_CUR);
    const int64_t done = ReadAt(file, position, buffer, length);
    // ReadAt works by position, so the file's own one is moved by hand, by as much as was really
    // read.
    if (done > 0) lseek(opened->descriptor, done, SEEK_CUR);
    return done;
}

int64_t _lwrite(File file, const void *buffer, size_t length) {
    if (file == STDOUT_FILENO || file == STDERR_FILENO)
        return static_cast<int64_t>(fwrite(buffer, 1, length, file == STDOUT_FILENO ? stdout : stderr));
    const OpenedFile *opened = find(file);
    if (!opened) return -1;
    const off_t position = lseek(opened->descriptor, 0, SEEK_CUR);
    // Writing nothing sets the end of the file to the current position, which shortens or
    // lengthens it.
    if (length == 0) return SetFileLength(file, position) ? 0 : -1;
    const int64_t done = WriteAt(file, position, buffer, length);
    if (done > 0) lseek(opened->descriptor, done, SEEK_CUR);
    return done;
}

int64_t _llseek(File file, int64_t offset, int from) {
    const OpenedFile *opened = find(file);
    if (!opened) return -1;
    const int64_t base = from == 0   ? 0
                         : from == 1 ? lseek(opened->descriptor, 0, SEEK_CUR)
                                     : FileLength(file);
    int64_t position;
    // In a file of 100 bytes, -10 from the end gives 90 and -101 gives badSeek. Positions behind
    // the end are allowed up to 0x7FFFFFFF.
    if (__builtin_add_overflow(base, offset, &position) || position < 0 || position > 0x7FFFFFFF)
        return fileError(badSeek), -1;
    return lseek(opened->descriptor, position, SEEK_SET);
}

int64_t FileLength(File file) {
    const OpenedFile *opened = find(file);
    struct stat facts;
    return opened && fstat(opened->descriptor, &facts) == 0 ? facts.st_size : -1;
}

bool HasItsName(File file) {
    const OpenedFile *opened = find(file);
    struct stat own, named;
    // Device and number tell whether the path still leads to this very file; after a deletion or a
    // replacement it does not.
    return opened && fstat(opened->descriptor, &own) == 0 &&
           stat(hostPath(opened->path).c_str(), &named) == 0 && own.st_dev == named.st_dev &&
           own.st_ino == named.st_ino;
}

bool SetFileLength(File file, uint64_t length) {
    OpenedFile *opened = find(file);
    if (!opened) return false;
    if (!opened->claim.writes) return fileError(accessDenied), false;
    if (!shared<WriteGuard>().allow({WriteStep::setLength, opened->path, 0, length}, opened->descriptor))
        return false;
    if (ftruncate(opened->descriptor, static_cast<off_t>(length))) return fileErrorOfHost(), false;
    // What is cut off counts as changed from the new end on: a book program cut to 0x1000 bytes
    // loses its start marks, one cut to 0x3000 keeps them.
    changedFrom(*opened, length);
    return true;
}

namespace {

// Makes names lasting: those of new and of replaced files.
bool flushFolderOf(const std::string &host) {
    // The name is an entry of the folder, which flushing the file itself need not write.
    const int folder = ::open(folderOf(host).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0) return false;
    const bool done = fsync(folder) == 0 || errno == EINVAL; // some hosts cannot, and need not
    close(folder);
    return done;
}

bool giveName(const std::string &file, const std::string &name, bool overwrite) {
    if (overwrite) return rename(file.c_str(), name.c_str()) == 0;
    if (renameat2(AT_FDCWD, file.c_str(), AT_FDCWD, name.c_str(), RENAME_NOREPLACE) == 0) return true;
    // Other failures are final, among them EEXIST for a name that is taken and EXDEV for another
    // disk, which moveOver looks for.
    if (errno != EINVAL && errno != ENOSYS && errno != ENOTSUP) return false;
    // This disk or this host can't look and rename in one step.
    if (access(name.c_str(), F_OK) == 0) return errno = EEXIST, false;
    return rename(file.c_str(), name.c_str()) == 0;
}

// Answers 0 or an error of the host. A link may lead to another of the host's disks, where the new file must
// be written anew before it can take the place of the old one.
int moveOver(const std::string &from, const std::string &to, bool overwrite) {
    if (giveName(from, to, overwrite)) return 0;
    if (errno != EXDEV) return errno;
    // The copy is made beside the target and so on its disk, where the last step is a mere rename
    // and no half-written file ever has the name.
    std::string fresh = to + ".XXXXXX";
    const int source = ::open(from.c_str(), O_RDONLY | O_CLOEXEC), copy = mkostemp(fresh.data(), O_CLOEXEC);
    struct stat facts;
    const bool done = source >= 0 && copy >= 0 && copyContents(source, copy) && fstat(source, &facts) == 0 &&
                      fchmod(copy, facts.st_mode & 07777) == 0 && fsync(copy) == 0 &&
                      giveName(fresh, to, overwrite);
    // Kept at once, since close and unlink may change errno.
    const int failure = done ? 0 : errno;
    for (const int file : {source, copy})
        if (file >= 0) close(file);
    // After success the source goes, as in a real move; after a failure the unfinished copy does,
    // if one was made.
    if (done || copy >= 0) unlink(done ? from.c_str() : fresh.c_str());
    return failure;
}

bool flush(int descriptor, const std::string &path) {
    WriteGuard &guard = shared<WriteGuard>();
    if (!guard.allow({WriteStep::flush, path})) return false;
    if (fdatasync(descriptor)) return fileErrorOfHost(), false; // with the length, but without the dates
    // Only after success: until then the guard must still be able to undo the steps before.
    guard.flushed(descriptor);
    return true;
}

} // namespace

bool FlushFile(File file) {
    OpenedFile *opened = find(file);
    if (!opened || !flush(opened->descriptor, opened->path)) return false;
    // Only a new name needs this. If it fails, isNew stays set, and the next flush tries the
    // folder again.
    if (opened->isNew && !flushFolderOf(hostPath(opened->path))) return fileErrorOfHost(), false;
    opened->isNew = false;
    return true;
}

bool ReplaceFile(std::string_view fromName, std::string_view toName, bool isProgram, bool overwrite) {
    const Place from = locate(fromName), to = locate(toName);
    if (from.error || !from.exists) return fileError(from.error ? from.error : fileNotFound), false;
    if (to.error) return fileError(to.error), false;
    if (to.exists && !overwrite) return fileError(nameTaken), false;
    for (const Place *place : {&from, &to})
        if (const int refused = mayChange(*place)) return fileError(refused), false;

    // The new contents must be on the disk before the name leads to them.
    const int descriptor = ::open(from.host.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (descriptor < 0) return fileErrorOfHost(), false;
    struct stat old, fresh;
    // Renaming onto the link would put a plain file in its place.
    const std::string target = followLinks(to.host); // a link stays one
    const bool replaces = stat(target.c_str(), &old) == 0;
    const bool staysAsItIs = replaces && (!(old.st_mode & 0222) || !S_ISREG(old.st_mode)); // a device, too
    const bool lasting = !staysAsItIs && flush(descriptor, from.path);
    if (lasting && fstat(descriptor, &fresh) == 0) {
        // The file that is replaced passes on its permissions, without the start marks.
        mode_t mode = (replaces ? old.st_mode : fresh.st_mode) & 07777 & ~startMarks;
        // Whoever may read may then also start it: 0640 gives 0440 >> 2 = 0110, and so 0750.
        if (isProgram) mode |= (mode & 0444) >> 2;
        fchmod(descriptor, mode);
    }
    close(descriptor);
    // Asked only here, so that the descriptor is closed on this way, too.
    if (staysAsItIs) return fileError(accessDenied), false;
    if (!lasting || !shared<WriteGuard>().allow({WriteStep::replace, to.path})) return false;
    if (overwrite && isHeldOpen(to)) // asked now: flushing takes its time
        return fileError(sharingViolation), false;
    // moveOver answers the error, and errno is set from it because fileErrorOfHost reads it there.
    if ((errno = moveOver(from.host, target, overwrite)))
        return errno == EEXIST ? fileError(nameTaken) : fileErrorOfHost(), false;
    forgetLeftover(from.host);
    // If this fails, the new file already has the name; false then says only that the change may
    // not last.
    return flushFolderOf(target) || (fileErrorOfHost(), false);
}

std::optional<PackedDate> fileDate(File file) {
    OpenedFile *opened = find(file);
    if (!opened) return std::nullopt;
    // Pending changes are dated first, so the answer is the machine's date and the same as after
    // closing.
    stamp(*opened);
    struct stat facts;
    if (fstat(opened->descriptor, &facts)) return std::nullopt;
    return packDate(fromHostTime(facts.st_mtime));
}

bool setFileDate(File file, PackedDate date) {
    OpenedFile *opened = find(file);
    if (!opened || shared<WriteGuard>().ended()) return false;
    const timespec time = {toHostTime(unpackDate(date)), 0};
    const timespec times[] = {time, time};
    // Otherwise stamp would put the machine's date over this one when the file is closed.
    opened->changed = false;
    return futimens(opened->descriptor, times) == 0 || (fileErrorOfHost(), false);
}

} // namespace platform
