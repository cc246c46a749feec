// What the engine and the file server say to each other.
//
// Books are opened by one task of the machine, the file server (QV40NET), so that they stay open whichever
// program ends first. A request is a structure in the memory that all tasks share; the server works on it in
// place and answers before the engine goes on. Files that are open belong to the machine, so the engine reads
// and writes them itself: a change of tasks would cost more than the reading.
#pragma once

#include "platform/files.h"
#include "platform/handles.h"

#include <cstddef>
#include <cstdint>
#include <string>

namespace engine {

struct FileServerRequest {
    std::string path; // canonical
    platform::File handle = platform::noFile;
    // Of OpenFile, with OF_REOPEN. OF_DELETE deletes instead, OF_CREATE makes the file new or empty first;
    // both are taken out once they are done.
    unsigned mode = 0;
    uint64_t position = 0;
    std::byte *buffer = nullptr;
    uint32_t count = 0;
    int64_t transferred = 0; // -1: the file system reported an error
    uint8_t status = 0;      // of the last failure: 10 disk full, 11 anything else; never reset by the server
};

enum FileRequestCode : unsigned {
    openRequest = 10,
    readRequest = 20,
    writeRequest = 30,
    closeRequest = 40,
    existsRequest = 50
};

// The work behind the requests.
//   open    the handle, noFile on failure; for a deletion 0 or noFile
//   read    the bytes transferred; opens a closed file first, by its path and mode
//   write   likewise; no bytes at all cut the file at the position
//   close   1
//   exists  whether there is a file of that path, which is taken literally
int64_t serveFileRequest(unsigned code, FileServerRequest &request);

// ---- The engine's side ----

// Starts the server unless it runs. False: it cannot be started.
bool startFileServer();
// Lets the server do what it must; without one the request is served in place.
int64_t askFileServer(unsigned code, FileServerRequest &request);

// The server tells the engine its window, and learns whom it serves and by which message.
struct FileServerLink {
    platform::Module engine;
    unsigned message = 0;
};
FileServerLink CDBNETCOMINIT(platform::Window server);

} // namespace engine
