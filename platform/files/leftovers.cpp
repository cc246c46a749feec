/*
 * Keeps one list for the whole process of paths that are to be deleted, guarded by a mutex.
 */
#include "platform/files/leftovers.h"

#include <filesystem>
#include <mutex>
#include <set>

namespace platform {
namespace {

struct Leftovers {
    std::mutex mutex;
    std::set<std::string> paths;
};
Leftovers &leftovers() {
    static auto &all = *new Leftovers; // machines may go after all statics of this library
    return all;
}

} // namespace

void rememberLeftover(const std::string &host) {
    const std::lock_guard guard(leftovers().mutex);
    // A path remembered twice is in the set once, so forgetting it once is enough.
    leftovers().paths.insert(host);
}

void forgetLeftover(const std::string &host) {
    const std::lock_guard guard(leftovers().mutex);
    leftovers().paths.erase(host);
}

void removeLeftovers() {
    const std::lock_guard guard(leftovers().mutex);
    // A path that cannot be removed does not keep the others from it, and leaves the list all the
    // same.
    std::error_code ignored;
    for (const std::string &path : leftovers().paths) std::filesystem::remove_all(path, ignored);
    leftovers().paths.clear();
}

} // namespace platform
