#include "platform/files/settings_files.h"

#include <cerrno>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

FolderLock::FolderLock(const std::string &folder)
    : descriptor_(open((folder + '/').c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
    // A program that was stopped in the middle must not stop this one, too.
    for (int tries = 0; descriptor_ >= 0 && flock(descriptor_, LOCK_EX | LOCK_NB) && errno == EWOULDBLOCK;
         ++tries) {
        if (tries == 2000) return;
        usleep(1000);
    }
    holds_ = true; // also where the host knows no locks
}

FolderLock::~FolderLock() {
    if (descriptor_ >= 0) close(descriptor_);
}

std::optional<std::string> readHostFile(const std::string &host) {
    constexpr off_t longest = 16 << 20;
    const int file = open(host.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOCTTY);
    if (file < 0) return errno == ENOENT ? std::optional("") : std::nullopt;
    struct stat facts;
    std::optional<std::string> text;
    if (fstat(file, &facts) == 0 && S_ISREG(facts.st_mode) && facts.st_size <= longest) {
        text.emplace(static_cast<size_t>(facts.st_size), '\0');
        if (pread(file, text->data(), text->size(), 0) != facts.st_size) text.reset();
    }
    close(file);
    return text;
}

bool writeHostFile(const std::string &host, const std::string &bytes) {
    struct stat old;
    const bool replaces = stat(host.c_str(), &old) == 0;
    if (replaces && !(old.st_mode & 0222)) return false;
    const std::string fresh = host + '.' + std::to_string(getpid());
    unlink(fresh.c_str()); // it may be a link that somebody else has put there
    const int file = open(fresh.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (file < 0) return false;
    bool done = ::write(file, bytes.data(), bytes.size()) == static_cast<ssize_t>(bytes.size());
    if (replaces) fchmod(file, old.st_mode & 0666); // it is no program now, if it was one
    done = fdatasync(file) == 0 && done;
    close(file);
    done = done && rename(fresh.c_str(), host.c_str()) == 0;
    if (!done) unlink(fresh.c_str());
    return done;
}

} // namespace platform
