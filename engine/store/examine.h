// A book file looked at from outside: everything is read as it lies on the disk, and nothing is believed.
//
// For the tool `bookfile` and for tests. It shares no code with opening a book but the structures of the file
// and the check of an arena, so each can prove the other wrong.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

struct CallRecord;

struct ExaminedSegment {
    uint16_t number = 0, classId = 0; // the class of its first record
    uint32_t records = 0;
    uint32_t length = 0, position = 0;
};

struct BookFault {
    uint64_t position = 0;
    std::string sentence;
};

struct ExaminedBook {
    std::vector<ExaminedSegment> segments; // by number
    std::vector<BookFault> faults;         // by position; none: every byte of the file has exactly one use
};

// A status only when there is no book to look at.
ExaminedBook examineBook(CallRecord &call, std::string_view path);

// The stored bytes of a segment; they begin with its number. Empty, with a status, when there is no such
// segment.
std::vector<std::byte> readSegment(CallRecord &call, std::string_view path, uint16_t number);

} // namespace engine
