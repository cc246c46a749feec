// Records as lines of a text file: fields between delimiters, in quotes where they hold one, or of fixed
// widths.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace app {

struct RecordForm {
    std::string delimiter;   // empty: the widths count
    std::vector<int> widths; // below 0: the text stands at the right
};

using TextRecord = std::vector<std::string>;

// Up to the end of the text, or a Ctrl-Z. What a line has beyond its widths is dropped.
std::vector<TextRecord> readRecords(std::string_view text, const RecordForm &form);
// One line. In fixed widths nothing could protect a line end: it becomes a blank.
std::string writeRecord(std::span<const std::string> fields, const RecordForm &form);

} // namespace app
