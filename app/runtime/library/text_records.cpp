/*
 * Turns the text of a file into records of fields, and a record back into a line. Reading goes
 * over the characters once and gathers fields into records; whether it is inside quotes decides
 * what a delimiter or line end means. Writing quotes each delimited field so that reading can give
 * it back, while fixed columns are padded or cut. An empty delimiter selects fixed widths in both
 * directions.
 */
#include "app/runtime/library/text_records.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace app {

std::vector<TextRecord> readRecords(std::string_view text, const RecordForm &form) {
    constexpr char endOfFile = 26, quote = '"';
    text = text.substr(0, text.find(endOfFile));
    const bool isFixed = form.delimiter.empty();
    const char delimiter = isFixed ? '\0' : form.delimiter[0];
    std::vector<TextRecord> records;
    TextRecord record;
    std::string field;
    bool isQuoted = false;
    const auto endField = [&] {
        // A line that fills its widths has already ended its last field, so the call at the line
        // end must not add another: "abcde" in widths 3 and 2 gives two fields, not a third, empty
        // one.
        if (!isFixed || record.size() < form.widths.size()) record.push_back(field);
        field.clear();
    };
    const auto endRecord = [&] {
        endField();
        records.push_back(std::exchange(record, {}));
    };
    for (size_t i = 0; i < text.size(); ++i) {
        const char character = text[i];
        if (isQuoted) {
            // Spreadsheets end the lines of a cell in their own way.
            if (character == '\n' && !field.ends_with('\r')) field += '\r';
            if (character != quote)
                field += character;
            else if (i + 1 < text.size() && text[i + 1] == quote)
                field += text[++i];
            else
                isQuoted = false;
        } else if (character == '\r' || character == '\n') {
            // CR LF is one line end, but a CR before it is another: "b\r\r\nc" has an empty record
            // in the middle.
            if (character == '\r' && i + 1 < text.size() && text[i + 1] == '\n') ++i;
            endRecord();
        } else if (isFixed) {
            // Widths say where a field ends.
            if (record.size() < form.widths.size()) field += character;
            if (record.size() < form.widths.size() &&
                static_cast<int>(field.size()) == form.widths[record.size()])
                endField();
        } else if (character == quote) {
            // The quote isn't kept, and it may follow other characters: ab"c,d" gives the field
            // abc,d.
            isQuoted = true;
        } else if (character == delimiter) {
            endField();
        } else {
            field += character;
        }
    }
    // A line end that closes the text leaves nothing open, so no empty record follows it; what a
    // last line without one has gathered still counts.
    if (!field.empty() || !record.empty()) endRecord();
    return records;
}

std::string writeRecord(std::span<const std::string> fields, const RecordForm &form) {
    std::string line;
    if (form.delimiter.empty()) {
        for (size_t i = 0; i < std::min(fields.size(), form.widths.size()); ++i) {
            const auto width = static_cast<size_t>(std::abs(form.widths[i]));
            std::string field = fields[i];
            // CR LF loses its CR first, so that a line end becomes one blank and not two:
            // "a\r\nbc" gives "a bc".
            for (size_t end; (end = field.find("\r\n")) != std::string::npos;) field.erase(end, 1);
            std::ranges::replace_if(
                field, [](char character) { return character == '\r' || character == '\n'; }, ' ');
            const bool isAtRight = form.widths[i] < 0;
            if (isAtRight && field.size() < width) line.append(width - field.size(), ' ');
            line += field.substr(0, width);
            if (!isAtRight && field.size() < width) line.append(width - field.size(), ' ');
        }
        return line + "\r\n";
    }
    for (size_t i = 0; i < fields.size(); ++i) {
        if (i) line += form.delimiter;
        line += '"';
        for (const char character : fields[i]) line.append(character == '"' ? 2 : 1, character);
        line += '"';
    }
    return line + "\r\n";
}

} // namespace app
