// A folder for the temporary files of one machine, which goes with it. When another program still uses it
// then, or this one was killed, it is removed by the next one that makes its own.
#pragma once

#include <string>

namespace platform {

std::string placeForTemporaryFiles(); // on the host, as the user wants it

class OwnFolder {
public:
    OwnFolder() = default;
    ~OwnFolder();
    OwnFolder(const OwnFolder &) = delete;
    OwnFolder &operator=(const OwnFolder &) = delete;

    // The host path of a folder in it. It is made at the first request.
    std::string folder(const char *name);
    // What a program must inherit that is to use the folder for as long as it runs.
    int shareLock();

private:
    std::string path_;
    int lock_ = -1; // held for as long as somebody uses the folder
};

} // namespace platform
