// An open book as the store sees it.
#pragma once

#include "data/records.h"
#include "engine/store/book_files.h"
#include "engine/store/directory.h"
#include "engine/store/large_blocks.h"
#include "engine/store/store.h"

#include <array>
#include <cstdint>

namespace engine {

struct OpenBook;

// By this it is noticed that others have written into the file of a book.
struct FileState {
    uint64_t length = 0;
    std::array<std::byte, sizeof(data::BookHeader)> header = {};
    uint64_t saves = 0; // the header alone may be the same after two of them

    FileState() = default;
    explicit FileState(OpenBook &book); // as it is now
    bool operator==(const FileState &) const = default;
};

struct OpenBook {
    StoreFile number;
    uint32_t type = 0;
    uint16_t openCount = 1;
    bool changed = false, readOnly = false;
    bool unnamed = false; // it has no file yet
    // An older version could leave books half saved, with a mark. The mark stays until every segment has been
    // read.
    bool doubtful = false;
    void *client = nullptr;

    BookFiles files;
    uint32_t base = 0;   // of the header in the file
    FileState lastState; // when the book was opened or written to
    data::BookHeaderArea area = {};
    FreeSpace::Extent freeList = {}; // where the file has its list of free space
    Directory directory{files.book};
    LargeBlocks largeBlocks{files};
};

inline constexpr uint16_t saveInProgress = 0x8000; // in the format flags of the header area
inline constexpr uint16_t bookMagic1 = 0x4A03, bookMagic2 = 0x4F42;

// Each of these leaves a status when it fails.
OpenBook *openBook(CallRecord &call, uint32_t type, std::string_view path);
OpenBook *createBook(CallRecord &call, uint32_t type);
bool closeBook(CallRecord &call, OpenBook &book, bool discard);
bool saveBook(CallRecord &call, OpenBook &book);
// A book that can only be read keeps its type: otherwise it would count as changed, and could not be closed.
bool setBookType(CallRecord &call, OpenBook &book, uint32_t type);
bool copyBook(CallRecord &call, OpenBook &book, std::string_view target, bool overwrite, uint32_t type,
              std::span<const std::byte> program);

// The open book that uses a file in this way, by its canonical path; null when there is none.
OpenBook *findByPath(const std::string &path);
OpenBook *findByWorkFile(const std::string &path);

// Makes the work file new and empty.
bool startWorkFile(CallRecord &call, OpenBook &book);
// Without the places that it names.
data::BookHeader headerOf(const OpenBook &book);

// Where the header of the book stands in a file, and what it says.
struct FoundHeader {
    uint32_t base = 0;
    data::BookHeader header;
};
bool findHeader(CallRecord &call, ServedFile &file, FoundHeader &found);

} // namespace engine
