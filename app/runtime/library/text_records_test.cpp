/*
 * Checks reading with a table of texts and writing with a round trip. Only the delimited form
 * makes the round trip: fixed widths cut and pad, so there the written line itself is compared.
 */
#include "app/runtime/library/text_records.h"

#include <gtest/gtest.h>

namespace app {
namespace {

using Records = std::vector<TextRecord>;

TEST(TextRecords, AreReadInBothForms) {
    const RecordForm commas{.delimiter = ","}, fixed{.widths = {3, 2}};
    // The literal with \x1A is in two pieces because the d behind it would otherwise be read as a
    // digit of the hex number.
    const struct {
        const char *text;
        const RecordForm &form;
        Records records;
    } table[] = {
        {"a,\"b,c\",\"d\"\"e\"\r\n", commas, {{"a", "b,c", "d\"e"}}},
        {"one,two\r\nthree\r\n", commas, {{"one", "two"}, {"three"}}},
        {"\"two\r\nlines\",x", commas, {{"two\r\nlines", "x"}}},
        {"\"three\n\nlines\",x\r\n", commas, {{"three\r\n\r\nlines", "x"}}},
        {"a,,b\r\r\nc\x1A"
         "d",
         commas,
         {{"a", "", "b"}, {""}, {"c"}}},
        {"\"never closed\r\n", commas, {{"never closed\r\n"}}},
        {"", commas, {}},
        {"abcde\r\nabcdefg\r\nab", fixed, {{"abc", "de"}, {"abc", "de"}, {"ab"}}},
    };
    for (const auto &row : table) EXPECT_EQ(readRecords(row.text, row.form), row.records) << row.text;
}

TEST(TextRecords, AreWrittenAsTheyAreRead) {
    const TextRecord record{"plain", "with, comma", "a \"quote\"", "two\r\nlines", "", "\xE9"};
    const RecordForm tabs{.delimiter = "\t"}, fixed{.widths = {5, -5, 3}};
    for (const RecordForm &form : {RecordForm{.delimiter = ","}, tabs})
        EXPECT_EQ(readRecords(writeRecord(record, form), form), Records{record});
    // Widths 5, -5 and 3 give "ab" with three blanks behind it, "cd" with three before it, and "a
    // bc" cut to "a b".
    const TextRecord columns{"ab", "cd", "a\r\nbc"};
    EXPECT_EQ(writeRecord(columns, fixed), "ab      cda b\r\n");
}

} // namespace
} // namespace app
