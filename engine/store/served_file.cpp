#include "engine/store/served_file.h"

#include "engine/status.h"
#include "engine/store/store_data.h"

#include <algorithm>

namespace engine {

using namespace platform;

constexpr uint64_t mostInMemory = 32 << 20; // has room for photographs, and is read in a moment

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
    call.status = 0;
    if (request_.handle != noFile) return true;
    return fail(call, lastFileError() == diskFull ? status::noRoomForTemporaryFiles : status::fileNotOpened);
}

bool ServedFile::openToRead(CallRecord &call) {
    return open(call, OF_SHARE_DENY_NONE | OF_READ);
}

bool ServedFile::create(CallRecord &call) {
    readOnly_ = false;
    return open(call, OF_SHARE_DENY_WRITE | OF_READWRITE | OF_CREATE);
}

void ServedFile::close() {
    kept_.clear();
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

void ServedFile::keepInMemory() {
    CallRecord ignored;
    const uint64_t size = length();
    if (size > mostInMemory) return;
    kept_.resize(size);
    if (!readFromDisk(ignored, 0, kept_.data(), size)) kept_.clear();
}

bool ServedFile::read(CallRecord &call, uint64_t position, void *buffer, uint64_t count) {
    if (!isInMemory()) return readFromDisk(call, position, buffer, count);
    if (position > kept_.size() || count > kept_.size() - position)
        return fail(call, status::readWriteFailure);
    std::copy_n(kept_.begin() + static_cast<ptrdiff_t>(position), count, static_cast<std::byte *>(buffer));
    return true;
}

bool ServedFile::readFromDisk(CallRecord &call, uint64_t position, void *buffer, uint64_t count) {
    return transfer(call, readRequest, position, buffer, count);
}

bool ServedFile::write(CallRecord &call, uint64_t position, const void *buffer, uint64_t count) {
    if (!transfer(call, writeRequest, position, const_cast<void *>(buffer), count)) return false;
    if (position + count > mostInMemory) kept_.clear();
    if (isInMemory()) {
        kept_.resize(std::max<uint64_t>(kept_.size(), position + count));
        std::copy_n(static_cast<const std::byte *>(buffer), count,
                    kept_.begin() + static_cast<ptrdiff_t>(position));
    }
    return true;
}

bool ServedFile::check(CallRecord &call, bool done) {
    return done || refuse(call, lastFileError() == diskFull ? status::diskFull : status::readWriteFailure);
}

bool ServedFile::flush(CallRecord &call) {
    return check(call, FlushFile(request_.handle));
}

bool ServedFile::cut(CallRecord &call, uint64_t length) {
    if (!check(call, SetFileLength(request_.handle, length))) return false;
    if (isInMemory()) kept_.resize(length);
    return true;
}

bool ServedFile::replace(CallRecord &call, const ServedFile &old, bool isProgram) {
    close();
    return check(call, ReplaceFile(path(), old.path(), isProgram));
}

uint64_t ServedFile::length() {
    return static_cast<uint64_t>(std::max<int64_t>(FileLength(request_.handle), 0));
}

} // namespace engine
