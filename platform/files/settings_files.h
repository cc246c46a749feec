// How small text files are changed that several programs of the host share.
#pragma once

#include <optional>
#include <string>

namespace platform {

// While one lives, no other program of ours changes such a file in the folder.
class FolderLock {
public:
    explicit FolderLock(const std::string &folder);
    ~FolderLock();
    FolderLock(const FolderLock &) = delete;
    FolderLock &operator=(const FolderLock &) = delete;
    explicit operator bool() const { return holds_; } // false: another program has held it for too long

private:
    int descriptor_;
    bool holds_ = false;
};

// Empty when there is none. Nothing: it can't be read, or is no file that ends soon, so nobody may write it
// anew.
std::optional<std::string> readHostFile(const std::string &host);
// The file is the old one or the new one, never anything else.
bool writeHostFile(const std::string &host, const std::string &bytes);

} // namespace platform
