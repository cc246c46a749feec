// A folder for the temporary files of one machine, which goes with it. That of a program that was killed is
// removed by the next one that makes its own.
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

private:
    std::string path_;
    int lock_ = -1; // held for as long as somebody uses the folder
};

} // namespace platform
