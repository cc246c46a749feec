/*
 * Carries out requests to open, delete, read, write, close or look for a file, working directly in
 * the request's structure. serveFileRequest does the work; askFileServer decides whether that
 * happens here or in the server's task, which it reaches by a window message. For the latter the
 * server must have called CDBNETCOMINIT, which stores its window and the message.
 */
#include "engine/store/file_server.h"

#include "engine/status.h"
#include "platform/machine.h"
#include "platform/messages.h"
#include "platform/modules.h"
#include "platform/windows.h"

namespace engine {
namespace {

using namespace platform;

void close(FileServerRequest &request) {
    if (request.handle != noFile) _lclose(request.handle);
    request.handle = noFile;
}

// Closes an earlier handle first. A deletion drops its flag before the attempt, so it is tried
// once; the flags that create or empty a file stay until an open succeeds.
File open(FileServerRequest &request) {
    close(request);
    if (!(request.mode & OF_REOPEN)) return noFile;
    OpenFileRecord record;
    record.path = request.path;
    if (request.mode & OF_DELETE) {
        request.mode &= ~OF_DELETE;
        return OpenFile({}, record, OF_REOPEN | OF_DELETE);
    }
    request.handle = OpenFile({}, record, request.mode);
    if (request.handle != noFile)
        request.mode &= ~(OF_CREATE | OF_ANEW); // it is there when it is opened again
    return request.handle;
}

// Why a write came to a short end.
uint8_t writeStatus(const FileServerRequest &request) {
    if (lastFileError() == diskFull) return status::diskFull;
    const int64_t length = FileLength(request.handle);
    const uint64_t end = request.position + request.count;
    // When the system does not name a full disk, the room is worked out: 200 bytes at position 900
    // need 1100, too much for a file of 1000 with 50 free.
    const bool full = length >= 0 && end > static_cast<uint64_t>(length) + FreeSpace(request.path[0]);
    return full ? status::diskFull : status::readWriteFailure;
}

int64_t transfer(FileServerRequest &request, bool write) {
    request.transferred = 0;
    if (request.handle == noFile && open(request) == noFile) {
        request.status = status::readWriteFailure;
        return 0;
    }
    if (write && request.count == 0)
        request.transferred = SetFileLength(request.handle, request.position) ? 0 : -1;
    else if (write)
        request.transferred = WriteAt(request.handle, request.position, request.buffer, request.count);
    else
        request.transferred = ReadAt(request.handle, request.position, request.buffer, request.count);
    // A short read is a failure too, though its count is still returned. The -1 of a failed cut
    // differs from the count 0 and also lands here.
    if (request.transferred != request.count)
        request.status = write ? writeStatus(request) : status::readWriteFailure;
    return request.transferred;
}

} // namespace

int64_t serveFileRequest(unsigned code, FileServerRequest &request) {
    switch (code) {
    case openRequest: return open(request);
    case readRequest: return transfer(request, false);
    case writeRequest: return transfer(request, true);
    case closeRequest: return close(request), 1;
    case existsRequest: {
        const auto facts = fileFacts(request.path);
        return facts && !(facts->attributes & directoryFile);
    }
    default: return 0;
    }
}

// ---- The engine's side ----

namespace {

struct Server {
    Window window;
    unsigned message = 0;
};

} // namespace

FileServerLink CDBNETCOMINIT(Window window) {
    shared<Server>() = {window, RegisterWindowMessage("QvnNet IO Message")};
    return {GetModuleHandle("QV40BAS"), shared<Server>().message};
}

bool startFileServer() {
    if (IsWindow(shared<Server>().window)) return true;
    // WinExec answers more than 32 on success. The server must have reported its window by then,
    // or the start counts as failed.
    return WinExec("QV40NET.exe Quorvane", SW_SHOWMINNOACTIVE) > 32 && IsWindow(shared<Server>().window);
}

int64_t askFileServer(unsigned code, FileServerRequest &request) {
    const Server &server = shared<Server>();
    if (code == readRequest || code == writeRequest || !IsWindow(server.window))
        return serveFileRequest(code, request);
    return SendMessage(server.window, server.message, code, &request);
}

} // namespace engine
