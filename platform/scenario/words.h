// One line of a scenario, taken apart from left to right. `#` starts a comment, but not within quotes or a
// word.
#pragma once

#include "platform/geometry.h"

#include <string>
#include <string_view>

namespace platform {

// The scenario cannot be read; the message says what is wrong with the line.
struct Unreadable {
    std::string message;
};

class Words {
public:
    explicit Words(std::string_view line) : left_(line) { skipBlanks(); }

    bool atEnd() const { return left_.empty(); }
    std::string word(); // to the next blank
    int number();
    Point point();
    std::string quoted(); // Windows-1252; knows \" \\ \t and \n, which is CR LF inside
    std::string path();   // UTF-8; the rest of the line, or a quoted text
    std::string script(); // Windows-1252; the rest of the line, in which a quote is written twice

private:
    void skipBlanks();
    std::string quotedBytes();

    std::string_view left_;
};

} // namespace platform
