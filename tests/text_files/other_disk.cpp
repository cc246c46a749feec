// Loaded before a program, this plays a disk in the folder OTHER_DISK, whose names ignore case, as those of
// memory sticks and network shares do, and which knows no flags for renaming. Files there have room for
// OTHER_DISK_ROOM bytes together, if that is set; from a file called "damaged..." only the first 1000 bytes
// can be read.
#include <cerrno>
#include <cstdarg>
#include <cstdlib>
#include <filesystem>
#include <string>

#include <fcntl.h>
#include <strings.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

// The variable is read once, at the first path that is checked, and has to be set by then.
const std::string &disk() {
    static const std::string folder = std::getenv("OTHER_DISK");
    return folder;
}
// The slash keeps out neighbours: with /d as the disk, /d/a is on it, but /d2/a and /d itself are
// not. The latter also ends the recursion in `listed`.
bool isThere(const std::string &path) {
    return path.starts_with(disk() + '/');
}

// The name as the folder lists it.
std::string listed(const std::string &path) {
    if (!isThere(path)) return path;
    // Folders are resolved first, from the disk downwards. If /d holds "sub" with "a.txt",
    // /d/SUB/A.TXT becomes /d/sub and then /d/sub/a.txt.
    const std::string folder = listed(path.substr(0, path.rfind('/'))),
                      name = path.substr(path.rfind('/') + 1);
    std::error_code error;
    for (const auto &entry : std::filesystem::directory_iterator(folder, error))
        if (strcasecmp(entry.path().filename().c_str(), name.c_str()) == 0) return entry.path();
    // A new file keeps the name as given, inside the folder as it is listed.
    return folder + '/' + name;
}

// A descriptor without a readable link gives an empty path, which counts as outside the disk.
std::string pathOf(int file) {
    std::error_code error;
    return std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file), error);
}

// Without a limit, half of the largest number leaves space for what `pwrite` adds. Each
// subtraction stops at 0: with 5000 set, files of 3000 and 2500 leave 2000 and then 0.
size_t room() {
    const char *const size = std::getenv("OTHER_DISK_ROOM");
    size_t left = size ? std::strtoul(size, nullptr, 10) : SIZE_MAX / 2;
    for (const auto &entry : std::filesystem::recursive_directory_iterator(disk()))
        if (entry.is_regular_file()) left -= std::min<size_t>(left, entry.file_size());
    return left;
}

} // namespace

extern "C" {

int open(const char *path, int flags, ...) {
    va_list more;
    va_start(more, flags);
    const mode_t mode = flags & (O_CREAT | O_TMPFILE) ? va_arg(more, mode_t) : 0;
    va_end(more);
    // The system call is made directly, since calling `open` would come back to this function.
    return static_cast<int>(syscall(SYS_openat, AT_FDCWD, listed(path).c_str(), flags, mode));
}
int stat(const char *path, struct stat *facts) noexcept {
    return static_cast<int>(syscall(SYS_newfstatat, AT_FDCWD, listed(path).c_str(), facts, 0));
}
int lstat(const char *path, struct stat *facts) noexcept {
    return static_cast<int>(
        syscall(SYS_newfstatat, AT_FDCWD, listed(path).c_str(), facts, AT_SYMLINK_NOFOLLOW));
}
int access(const char *path, int kind) noexcept {
    return static_cast<int>(syscall(SYS_faccessat, AT_FDCWD, listed(path).c_str(), kind));
}
// A target that exists in other case is replaced under its listed name: renaming to A.TXT when
// a.txt is there gives a.txt.
int rename(const char *from, const char *to) noexcept {
    return static_cast<int>(
        syscall(SYS_renameat, AT_FDCWD, listed(from).c_str(), AT_FDCWD, listed(to).c_str()));
}
// Fails for all paths, on the disk or not, so callers must manage with plain `rename`.
int renameat2(int, const char *, int, const char *, unsigned) noexcept {
    return errno = ENOTSUP, -1;
}
int unlink(const char *path) noexcept {
    return static_cast<int>(syscall(SYS_unlinkat, AT_FDCWD, listed(path).c_str(), 0));
}

ssize_t pwrite(int file, const void *bytes, size_t count, off_t position) {
    if (isThere(pathOf(file))) {
        struct stat facts;
        fstat(file, &facts);
        // Overwriting takes no new room. In a file of 800 bytes, writing at 600 with 100 left fits
        // 300; a request for 500 is cut to these, and only one that fits nothing fails.
        const size_t fits = room() + static_cast<size_t>(std::max<off_t>(facts.st_size - position, 0));
        if (count && !fits) return errno = ENOSPC, -1;
        count = std::min(count, fits);
    }
    return syscall(SYS_pwrite64, file, bytes, count, position);
}
ssize_t pread(int file, void *bytes, size_t count, off_t position) {
    constexpr off_t sound = 1000;
    if (isThere(pathOf(file)) && pathOf(file).starts_with(disk() + "/damaged")) {
        if (position >= sound) return errno = EIO, -1;
        // A read across the limit is shortened: 500 bytes at 900 give 100, and the next read, at
        // 1000, fails.
        count = std::min(count, static_cast<size_t>(sound - position));
    }
    return syscall(SYS_pread64, file, bytes, count, position);
}
}
