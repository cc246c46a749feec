// The commands of the display device, as scripts write them: "open sky.gif alias sky style child", "play sky
// wipe left slow notify".
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace graphics {

// Views into the text that it was made from.
struct CommandLine {
    explicit CommandLine(std::string_view text);

    std::string_view verb, element;     // the element is a file or the alias of an open graphic
    std::vector<std::string_view> rest; // the words behind these two
    std::string effect;                 // those of them that are neither options nor values of one
    bool waits = false, notifies = false;

    // The value of an option that has one, like "alias".
    std::optional<std::string_view> option(std::string_view name) const;
    // So many words from this one of the rest on, where there may also be commas between them. Missing ones
    // are empty.
    std::vector<std::string_view> values(size_t from, size_t count) const;
    // All that stands behind this word, without the one character that follows it.
    std::string_view textBehind(size_t word) const;

private:
    std::string_view text_;
    struct Option {
        std::string_view name, value;
    };
    std::vector<Option> options_;
};

// The digits that it begins with, perhaps behind a sign; 0 when there are none.
int64_t numberIn(std::string_view word);

} // namespace graphics
