#include "platform/files/unnamed_copy.h"

#include "platform/files/file_system.h"
#include "platform/machine.h"

#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <system_error>
#include <tuple>

#include <fcntl.h>
#include <sys/sendfile.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

int openUnnamed(const std::string &folder) {
    const int descriptor = open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0600);
    if (descriptor >= 0) return descriptor;
    std::string name = shared<FileSystem>().temporary() + "/copy-XXXXXX";
    const int named = mkostemp(name.data(), O_CLOEXEC);
    if (named >= 0) unlink(name.c_str());
    return named;
}

static bool isAsBefore(int file, const struct stat &before) {
    struct stat now;
    return fstat(file, &now) == 0 && now.st_size == before.st_size &&
           now.st_mtim.tv_sec == before.st_mtim.tv_sec && now.st_mtim.tv_nsec == before.st_mtim.tv_nsec;
}

bool copyContents(int from, int to, const std::stop_token &stop) {
    constexpr size_t piece = 1 << 20;
    struct stat before;
    if (fstat(from, &before) || lseek(to, 0, SEEK_SET) < 0 || ftruncate(to, 0)) return false;
    for (off_t position = 0; position < before.st_size;) {
        if (stop.stop_requested()) return errno = ECANCELED, false;
        // Where the host can, both files share what is on the disk.
        ssize_t count = copy_file_range(from, &position, to, nullptr, piece, 0);
        if (count < 0) count = sendfile(to, from, &position, piece);
        if (count == 0) errno = EBUSY; // it has become shorter
        if (count <= 0) return false;
    }
    errno = EBUSY;
    return isAsBefore(from, before);
}

Filling::Filling(int from, int to) {
    constexpr off_t small = 32 << 20; // has room for photographs, and is copied in a moment
    struct stat wanted {};
    fstat(from, &wanted);
    const auto fill = [this, from, to, wanted](const std::stop_token &stop) {
        done_ = copyContents(from, to, stop) && isAsBefore(from, wanted);
        if (!done_) std::ignore = ftruncate(to, 0); // it would only take room
        close(from);
    };
    if (wanted.st_size <= small) {
        fill({});
        return;
    }
    try {
        thread_ = std::jthread([fill](const std::stop_token &stop) {
            // The file has just been opened, and whoever reads or changes it now comes first.
            std::mutex mutex;
            std::unique_lock lock(mutex);
            std::condition_variable_any().wait_for(lock, stop, std::chrono::milliseconds(200),
                                                   [] { return false; });
            fill(stop);
        });
    } catch (const std::system_error &) {
        close(from); // the host has no thread for it
    }
}

} // namespace platform
