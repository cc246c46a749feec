/*
 * Opens, reads, writes and replaces one file through a single request record that is reused from
 * call to call: path and handle stay in it, while mode, position, buffer and count are filled in
 * just before the server is asked. Flushing, cutting and measuring use the handle directly. A
 * second handle may hold a copy: once that is whole, reads and lengths come from it, and writes
 * and cuts are repeated in it.
 */
#include "engine/store/served_file.h"

#include "engine/status.h"
#include "engine/store/store_data.h"

#include <algorithm>
#include <utility>

namespace engine {

using namespace platform;

// OF_PARSE only works out the full path and opens nothing. After a failure the path is empty,
// which remove checks before it deletes.
bool ServedFile::setPath(std::string_view path) {
    close();
    OpenFileRecord record;
    const bool good = !path.empty() && OpenFile(path, record, OF_PARSE) != noFile;
    request_.path = good ? record.path : std::string();
    return good;
}

bool ServedFile::exists() {
    return askFileServer(existsRequest, request_) != 0;
}

bool ServedFile::hasItsName() {
    return HasItsName(request_.handle);
}

// On a drive that others reach as well, a file that somebody else writes to can only be read.
bool ServedFile::mustNotWrite() {
    const auto facts = fileFacts(request_.path);
    if (facts && facts->attributes & readOnlyFile) return true;
    const auto drive = driveFacts(request_.path[0]);
    if (!drive || drive->readOnly) return true;
    if (drive->kind != DriveKind::remote) return false;
    // An exclusive open succeeds only when nobody else has the file. Otherwise a read that shuts
    // out writers decides: if it succeeds, the file counts as read-only; if not, the answer is
    // false and the open that follows finds out for itself.
    request_.mode = OF_REOPEN | OF_SHARE_EXCLUSIVE | OF_READWRITE;
    if (askFileServer(openRequest, request_) != noFile) return false;
    request_.mode = OF_REOPEN | OF_SHARE_DENY_WRITE | OF_READ;
    return askFileServer(openRequest, request_) != noFile;
}

bool ServedFile::open(CallRecord &call, unsigned mode) {
    request_.mode = OF_REOPEN | mode;
    return askFileServer(openRequest, request_) != noFile || fail(call, status::fileNotOpened);
}

bool ServedFile::open(CallRecord &call) {
    readOnly_ = mustNotWrite();
    return open(call, OF_SHARE_DENY_WRITE | (readOnly_ ? OF_READ : OF_READWRITE));
}

bool ServedFile::openCopy(CallRecord &call) {
    readOnly_ = true;
    request_.handle = OpenCopy(request_.path);
    // A code left by an earlier failed open must not outlive a success here.
    call.status = 0;
    if (request_.handle != noFile) return true;
    return fail(call, lastFileError() == diskFull ? status::noRoomForTemporaryFiles : status::fileNotOpened);
}

bool ServedFile::openToRead(CallRecord &call) {
    return open(call, OF_SHARE_DENY_NONE | OF_READ);
}

bool ServedFile::create(CallRecord &call) {
    readOnly_ = false;
    return open(call, OF_SHARE_DENY_WRITE | OF_READWRITE | OF_CREATE | OF_ANEW);
}

void ServedFile::close() {
    dropCopy();
    if (request_.handle != noFile) askFileServer(closeRequest, request_);
}

void ServedFile::remove() {
    close();
    if (request_.path.empty()) return;
    request_.mode = OF_REOPEN | OF_DELETE;
    askFileServer(openRequest, request_);
}

// Passes on why the file could not be changed.
bool ServedFile::refuse(CallRecord &call, uint8_t status) {
    if (status == status::diskFull) storeData().fullDrive = request_.path[0];
    return fail(call, status);
}

// Works in pieces of at most 1 GiB, because a request counts in 32 bits: 2.5 GiB go as 1, 1 and
// 0.5. A short piece fails the whole transfer, though earlier pieces are already done. A count of
// 0 succeeds without asking the server.
bool ServedFile::transfer(CallRecord &call, unsigned code, uint64_t position, void *buffer, uint64_t count) {
    auto *bytes = static_cast<std::byte *>(buffer);
    while (count > 0) {
        request_.position = position;
        request_.buffer = bytes;
        request_.count = static_cast<uint32_t>(std::min<uint64_t>(count, 1u << 30));
        if (askFileServer(code, request_) != request_.count) return refuse(call, request_.status);
        position += request_.count;
        bytes += request_.count;
        count -= request_.count;
    }
    return true;
}

void ServedFile::keepCopy() {
    if (copy_ == noFile) copy_ = KeepCopy(request_.handle);
}

void ServedFile::dropCopy() {
    if (copy_ != noFile) _lclose(std::exchange(copy_, noFile));
}

bool ServedFile::read(CallRecord &call, uint64_t position, void *buffer, uint64_t count) {
    const bool isRead = hasCopy() ? ReadAt(copy_, position, buffer, count) == static_cast<int64_t>(count) ||
                                        fail(call, status::readWriteFailure)
                                  : readFromDisk(call, position, buffer, count);
    // With a length of 1000, a failed read of 200 bytes at 900 sets this, since 1100 lies behind
    // the end; one at 700 does not. Any successful read clears it.
    endsTooEarly_ = !isRead && length() && position + count > length(); // 0: its disk has gone
    return isRead;
}

bool ServedFile::readFromDisk(CallRecord &call, uint64_t position, void *buffer, uint64_t count) {
    return transfer(call, readRequest, position, buffer, count);
}

bool ServedFile::write(CallRecord &call, uint64_t position, const void *buffer, uint64_t count) {
    if (!hasCopy()) dropCopy(); // one that is still being made would be neither the old file nor the new one
    if (!transfer(call, writeRequest, position, const_cast<void *>(buffer), count)) return false;
    // The file has the bytes by now, so trouble with the copy only costs the copy, and the write
    // still succeeds.
    if (hasCopy() && WriteAt(copy_, position, buffer, count) != static_cast<int64_t>(count)) dropCopy();
    return true;
}

// Must directly follow the file call it judges: another one in between could replace the last
// error.
bool ServedFile::check(CallRecord &call, bool done) {
    return done || refuse(call, lastFileError() == diskFull ? status::diskFull : status::readWriteFailure);
}

bool ServedFile::flush(CallRecord &call) {
    return check(call, FlushFile(request_.handle));
}

bool ServedFile::cut(CallRecord &call, uint64_t length) {
    if (!hasCopy()) dropCopy();
    if (!check(call, SetFileLength(request_.handle, length))) return false;
    if (hasCopy() && !SetFileLength(copy_, length)) dropCopy();
    return true;
}

bool ServedFile::replace(CallRecord &call, const ServedFile &old, bool isProgram, bool overwrite) {
    close();
    const bool done = ReplaceFile(path(), old.path(), isProgram, overwrite);
    return !done && lastFileError() == nameTaken ? fail(call, status::fileExists) : check(call, done);
}

uint64_t ServedFile::length() const {
    return hasCopy() ? static_cast<uint64_t>(FileLength(copy_)) : lengthOnDisk();
}

// A negative length, the sign of failure, becomes 0, which read relies on to tell a lost disk from
// a short file.
uint64_t ServedFile::lengthOnDisk() const {
    return static_cast<uint64_t>(std::max<int64_t>(FileLength(request_.handle), 0));
}

} // namespace engine
