// Tables: the files in data/ as the generator reads them. README.md in that folder describes their form.
#pragma once

#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace generate {

// A fault in a table; it stops the build with the place and a sentence.
struct Fault : std::runtime_error {
    using std::runtime_error::runtime_error;
};

struct Column {
    std::string name;
    std::string type;    // empty: for readers only, the code does not get this column
    std::string base;    // what stands after "=": this column defines the type's names
    char separator = 0;  // of a list, else 0
    bool key = false;    // rows are sorted by it, and no two have the same
    bool sorted = false; // rows are sorted by it
};

struct Row {
    int line;
    std::vector<std::string> cells;
    std::string each; // the table and the conditions of the rows that it stands for
};

struct Table {
    explicit Table(const std::string &path);

    std::string path, file;      // file: without folder and ending
    std::string rowName, remark; // from the first line
    bool inHeader = false;       // the rows stand in the header as constants
    std::vector<Column> columns;
    std::vector<Row> rows;

    int column(std::string_view name) const; // -1 when there is none
    const std::string &cell(const Row &row, std::string_view name) const;
    [[noreturn]] void fail(const Row &row, const std::string &sentence) const;
};

// Puts rows in the place of those that stand for rows of other tables.
void expandRows(std::vector<Table> &tables);

std::vector<std::string> split(std::string_view text, char separator);

// An unsigned or negative number, decimal or with 0x; false when the text is none.
bool readNumber(const std::string &text, long &number);

} // namespace generate
