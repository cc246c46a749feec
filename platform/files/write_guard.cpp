/*
 * Decides whether a step that changes a file may go ahead, and lets a hook shorten it, fail it or
 * end all writing there. While a hook is set, allow() has remember() save the old bytes before a
 * step, filed by device and inode, so that different descriptors of one file share an entry.
 * flushed() forgets them; dropUnflushed() puts them back. After an end each step fails until
 * reset().
 */
#include "platform/files/file_system.h"
#include "platform/machine.h"

#include <algorithm>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

std::optional<uint64_t> WriteGuard::allow(const WriteStep &step, int descriptor) {
    if (ended_) return fileError(writeFault), std::nullopt;
    if (!hook || step.path.empty()) return step.length; // copies without a name are nobody's files
    const WriteOutcome outcome = hook(step);
    if (outcome.end) {
        ended_ = true;
        if (outcome.dropUnflushed) dropUnflushed();
        return fileError(writeFault), std::nullopt;
    }
    if (outcome.error) return fileError(outcome.error), std::nullopt;
    if (descriptor >= 0 && step.kind != WriteStep::flush) remember(step, descriptor);
    return std::min(step.length, outcome.length);
}

void WriteGuard::remember(const WriteStep &step, int descriptor) {
    struct stat facts;
    if (fstat(descriptor, &facts)) return;
    auto [it, isNew] = unflushed_.try_emplace({facts.st_dev, facts.st_ino});
    // This descriptor belongs to the entry, which closes it in flushed() or reset().
    if (isNew) it->second.descriptor = openAgain(descriptor, O_RDWR);
    const auto length = static_cast<uint64_t>(facts.st_size);
    // For steps other than writes, step.length is the new size. In a file of 100 bytes, writing 20
    // at 90 saves the 10 from 90 on, and cutting it to 40 saves the last 60.
    const uint64_t end = step.kind == WriteStep::write ? step.position + step.length : length;
    const uint64_t from = std::min(step.kind == WriteStep::write ? step.position : step.length, length);
    Change change{length, from, std::string(std::min(end, length) - from, '\0')};
    if (pread(it->second.descriptor, change.oldBytes.data(), change.oldBytes.size(), from) >= 0)
        it->second.changes.push_back(std::move(change));
}

void WriteGuard::flushed(int descriptor) {
    struct stat facts;
    if (unflushed_.empty() || fstat(descriptor, &facts)) return;
    const auto it = unflushed_.find({facts.st_dev, facts.st_ino});
    if (it == unflushed_.end()) return;
    close(it->second.descriptor);
    unflushed_.erase(it);
}

void WriteGuard::dropUnflushed() {
    // The newest change goes first, because each one was saved on top of those before it.
    for (auto &[file, unflushed] : unflushed_)
        for (auto change = unflushed.changes.rbegin(); change != unflushed.changes.rend(); ++change)
            if (ftruncate(unflushed.descriptor, change->oldLength) ||
                pwrite(unflushed.descriptor, change->oldBytes.data(), change->oldBytes.size(),
                       change->position) < 0)
                break; // the host's disk is full: the test will see it
}

void WriteGuard::reset() {
    for (auto &[file, unflushed] : unflushed_) close(unflushed.descriptor);
    unflushed_.clear();
    ended_ = false;
}

void setWriteHook(std::function<WriteOutcome(const WriteStep &)> hook) {
    WriteGuard &guard = shared<WriteGuard>();
    // Closes what the last hook's run still held and lifts its end.
    guard.reset();
    guard.hook = std::move(hook);
}

} // namespace platform
