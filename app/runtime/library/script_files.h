// The text files that scripts have open: at most ten, known by their full paths. Where a name leads depends
// on the book, so a script that goes to another one also finds them by the names by which it has opened them.
//
// Between two operations none of them is held open, so other programs may read or replace them. What was
// written goes out when a file is read, sought in or closed, when a buffer is full, and at the end of the
// program.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace app {

enum class FileState : uint8_t {
    done,
    notFound, // or not open
    readOnly,
    notWritten, // the disk is full
    atEnd,
    inUse,
    failed,
    tooManyOpen,
    badName,
    tooLong,
    badPosition
};

// By what a script calls a file, and where that was looked for.
struct FileCall {
    std::string name, currentFolder, bookFolder;
    bool operator==(const FileCall &) const = default;
};

class ScriptFile {
public:
    ScriptFile(std::string path, std::string_view name, bool readOnly)
        : path_(std::move(path)), name_(name), readOnly_(readOnly) {}

    const std::string &path() const { return path_; }
    const std::string &name() const { return name_; } // by which it was opened
    FileCall
        lastCall; // that led here: to look for a file takes time, and scripts call the same one on and on

    // What was read stays where it is until the next call.
    struct Read {
        FileState state;
        std::string_view text;
    };
    // Up to a character, which is dropped, or up to the end of the file.
    Read readTo(char stop);
    Read readFor(size_t count); // 0: all that is left

    // All of it or, when what was written before finds no room, nothing: so it can be tried again.
    FileState write(std::string_view text);
    FileState flush();
    // From the start (0), here (1) or the end (2), to a place within the file. `position` becomes the new
    // one.
    FileState seek(int64_t &position, int from);

private:
    template<class Length>
    Read read(Length lengthOf);
    FileState fill();

    std::string path_, name_;
    bool readOnly_;
    bool appends_ = true; // wherever the end is by then: until somebody reads, or seeks another place
    bool writes_ = false; // the buffer is on its way to the file
    std::string buffer_;
    size_t next_ = 0;      // in what was read
    int64_t position_ = 0; // where the buffer begins in the file
    int64_t size_ = -1;    // of the file when a script last sought in it
};

class ScriptFiles {
public:
    ~ScriptFiles();

    // Texts that scripts read are Windows-1252, but whoever makes a book has an editor of today.
    bool maybeUtf8 = false;

    FileState open(std::string_view name);
    FileState create(std::string_view name); // or empty it
    FileState close(std::string_view name);

    // At the end of the program. The first one that can't be written remains, and its path is told.
    FileState flush(std::string &path);

    // Files that no script has open, in one go.
    FileState readWhole(std::string_view name, std::string &text) const;
    FileState writeWhole(std::string_view name, std::string_view text) const; // or leave it as it was

    // Null: it is not open.
    ScriptFile *find(std::string_view name);
    unsigned numberOf(std::string_view name);     // from 1; 0: it is not open
    ScriptFile *numbered(unsigned number) const { // null: no file has it
        return number - 1 < files_.size() ? files_[number - 1].get() : nullptr;
    }

private:
    template<class Condition>
    unsigned numberWhere(Condition condition) const;
    bool isOpen(const std::string &path) const;
    FileState add(std::string path, std::string_view name, bool readOnly);

    std::array<std::unique_ptr<ScriptFile>, 10> files_;
};

struct Runtime;
// Tells the script what has become of an operation: some failures are a word in `syserror`, others end it.
bool reportFile(Runtime &runtime, FileState state, std::string_view name, uint16_t whenNotFound = 559);
uint16_t errorOf(FileState state);
// The same where no script expects a failure: each is an error.
bool refuseFile(Runtime &runtime, FileState state, std::string_view name);

} // namespace app
