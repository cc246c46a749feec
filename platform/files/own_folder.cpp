#include "platform/files/own_folder.h"

#include "platform/files/leftovers.h"

#include <cerrno>
#include <cstdlib>
#include <stdexcept>

#include <dirent.h>
#include <fcntl.h>
#include <ftw.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {
namespace {

constexpr char start[] = "quorvane-run-";

// A descriptor of the folder, when it is there, belongs to this user, and nobody else has locked it; else -1.
int lockFolder(const std::string &path) {
    const int folder = open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    struct stat facts;
    if (folder >= 0 && flock(folder, LOCK_EX | LOCK_NB) == 0 && fstat(folder, &facts) == 0 &&
        facts.st_nlink > 0 && facts.st_uid == geteuid())
        return folder;
    if (folder >= 0) close(folder);
    return -1;
}

void removeFolder(const std::string &path) {
    const auto removeOne = [](const char *name, const struct stat *, int, FTW *) { return remove(name); };
    nftw(path.c_str(), removeOne, 16, FTW_DEPTH | FTW_PHYS);
}

void removeWhatOthersLeft(const std::string &place) {
    DIR *const folder = opendir(place.c_str());
    while (const dirent *const entry = folder ? readdir(folder) : nullptr) {
        const std::string path = place + '/' + entry->d_name;
        if (!std::string(entry->d_name).starts_with(start)) continue;
        const int lock = lockFolder(path);
        if (lock < 0) continue;
        removeFolder(path);
        close(lock);
    }
    if (folder) closedir(folder);
}

} // namespace

std::string placeForTemporaryFiles() {
    const char *const wanted = std::getenv("TMPDIR");
    return wanted && *wanted == '/' && access(wanted, W_OK | X_OK) == 0 ? wanted : "/tmp";
}

std::string OwnFolder::folder(const char *name) {
    if (path_.empty()) {
        const std::string place = placeForTemporaryFiles();
        removeWhatOthersLeft(place);
        // Names in small letters are found at once, without a look at all others beside them. Somebody who
        // clears up may come between making the folder and locking it.
        for (int number = 0; lock_ < 0; ++number) {
            path_ = place + '/' + start + std::to_string(getpid()) + '-' + std::to_string(number);
            if (mkdir(path_.c_str(), 0700) == 0)
                lock_ = lockFolder(path_);
            else if (errno != EEXIST)
                throw std::runtime_error("No folder can be made in " + place + ".");
        }
        rememberLeftover(path_);
    }
    const std::string folder = path_ + '/' + name;
    mkdir(folder.c_str(), 0700);
    return folder;
}

int OwnFolder::shareLock() {
    forgetLeftover(path_);
    return lock_;
}

OwnFolder::~OwnFolder() {
    if (lock_ < 0) return;
    close(lock_);
    const int last = lockFolder(path_); // none when others hold it
    if (last < 0) return;
    removeFolder(path_);
    forgetLeftover(path_);
    close(last);
}

} // namespace platform
