// What stands in an ini file: sections with keys and values, among comments and blank lines that a change
// leaves alone.
//
// People edit these files, so they may be UTF-8 as well as Windows-1252; a file stays what it is.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

std::string_view trimmed(std::string_view text); // without the blanks around it

class IniText {
public:
    IniText() = default;
    explicit IniText(std::string_view bytes);
    std::string bytes() const;

    // Sections and keys ignore case. Values are UTF-8; null when there is none.
    const std::string *value(std::string_view section, std::string_view key) const;
    std::vector<std::string> keys(std::string_view section) const; // in their order
    bool hasSection(std::string_view name) const { return section(name).has_value(); }

    // All texts are Windows-1252 here. False: such a name could not be read back.
    bool set(std::string_view section, std::string_view key, std::string_view value);
    bool erase(std::string_view section, std::optional<std::string_view> key); // false: it was not there

private:
    // One line as it stands in the file, and what it says.
    struct Line {
        enum Kind { other, section, entry } kind = other;
        std::string text;  // UTF-8
        std::string name;  // Windows-1252
        std::string value; // UTF-8

        explicit Line(std::string_view utf8);
    };
    struct Range { // the lines of one section without its heading
        size_t begin, end;
    };
    std::optional<Range> section(std::string_view name) const;
    size_t entry(Range range, std::string_view key) const; // the end of the range when there is none

    std::vector<Line> lines_;
    bool isUtf8_ = false, hasMark_ = false;
};

} // namespace platform
