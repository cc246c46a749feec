// A file of the store, held by the file server. Failed calls leave a status.
#pragma once

#include "engine/store/file_server.h"

#include <string_view>

namespace engine {

struct CallRecord;

class ServedFile {
public:
    ServedFile() = default;
    ~ServedFile() { close(); }
    ServedFile(const ServedFile &) = delete;
    ServedFile &operator=(const ServedFile &) = delete;

    // False: no path at all. The file need not exist.
    bool setPath(std::string_view path);
    const std::string &path() const { return request_.path; }
    bool exists();
    bool hasItsName(); // nobody has put another file in the place of the open one

    // Keeps others from writing. A file that must not be written is opened for reading alone.
    bool open(CallRecord &call);
    // What is in it now, for reading alone, when another program has it open for writing.
    bool openCopy(CallRecord &call);
    bool openToRead(CallRecord &call); // beside anybody who has it open
    bool create(CallRecord &call);     // new or emptied, and open
    void close();
    void remove();
    bool readOnly() const { return readOnly_; }

    // From now on, or a little later, the file is read from a copy: when others write into it, nothing is
    // lost. Writing gives up a copy that isn't whole yet.
    void keepCopy();
    bool hasCopy() const { return copy_ != platform::noFile && platform::IsWhole(copy_); }

    bool read(CallRecord &call, uint64_t position, void *buffer, uint64_t count);
    bool readFromDisk(CallRecord &call, uint64_t position, void *buffer, uint64_t count);
    bool endsTooEarly() const { return endsTooEarly_; } // the last read wanted what lies behind its end
    bool write(CallRecord &call, uint64_t position, const void *buffer, uint64_t count);
    bool flush(CallRecord &call); // what has been written is on the disk
    bool cut(CallRecord &call, uint64_t length);
    // Takes the place of another file. That one is the old file or this one, whatever happens. Users can
    // start a program. Without `overwrite` there must be no other, also when somebody has just made it.
    bool replace(CallRecord &call, const ServedFile &old, bool isProgram, bool overwrite);
    uint64_t length() const;
    uint64_t lengthOnDisk() const;

private:
    bool mustNotWrite();
    bool open(CallRecord &call, unsigned mode);
    bool refuse(CallRecord &call, uint8_t status);
    bool check(CallRecord &call, bool done);
    void dropCopy();
    bool transfer(CallRecord &call, unsigned code, uint64_t position, void *buffer, uint64_t count);

    FileServerRequest request_;
    platform::File copy_ = platform::noFile;
    bool readOnly_ = false, endsTooEarly_ = false;
};

} // namespace engine
