/*
 * Loads tab-separated tables and gives access to their cells by column name. The constructor takes
 * the name and remark from the first line, the columns from the second and the rows from the rest.
 * A row that begins with "each" is kept as a pattern until expandRows replaces it by one row for
 * each matching row of another table; before that, its cells may still hold names in braces.
 * Faults are thrown with the path and a line number.
 */
#include "table.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <set>

namespace generate {
namespace {

// NAME, NAME:TYPE, with "=BASE", "[]" or "[,]" for a list and " key" or " sorted" behind it.
Column readColumn(std::string text) {
    Column column;
    // Shortens text to what stands before the mark and returns what stood behind it; without the
    // mark, text stays whole and the result is empty.
    const auto cut = [&text](std::string_view mark) {
        const size_t at = text.find(mark);
        std::string rest = at == text.npos ? "" : text.substr(at + mark.size());
        text.resize(std::min(at, text.size()));
        return rest;
    };
    // The marks are cut from the back to the front, so each step sees only what is left.
    // "a:u16=B[,] key" gives key, the separator ',', the base "B", the type "u16" and the name
    // "a". A plain "[]" leaves "]" and stands for a space.
    const std::string order = cut(" ");
    column.key = order == "key";
    column.sorted = order == "sorted";
    if (const std::string list = cut("["); !list.empty()) column.separator = list == "]" ? ' ' : list[0];
    column.base = cut("=");
    column.type = cut(":");
    column.name = text;
    return column;
}

// A cell with the names in braces replaced by what that row of the other table has there.
std::string filledIn(std::string cell, const Table &other, const Row &row) {
    // "{name}Size" becomes "BoxSize" when the other row has "Box" as its name. The search starts
    // again at the front each time, so braces in inserted text are replaced too.
    for (size_t at; (at = cell.find('{')) != cell.npos;) {
        const size_t end = cell.find('}', at);
        cell.replace(at, end - at + 1, other.cell(row, cell.substr(at + 1, end - at - 1)));
    }
    return cell;
}

bool meets(const Table &table, const Row &row, const std::string &conditions) {
    if (conditions.empty()) return true;
    return std::ranges::all_of(split(conditions, ','), [&](const std::string &condition) {
        // In "a=1" both positions are 1, so the cells must be equal. In "a!=1" name is 1 and
        // equals is 2, so the comparison must come out false.
        const size_t equals = condition.find('='), name = condition.find_first_of("!=");
        return (table.cell(row, condition.substr(0, name)) == condition.substr(equals + 1)) ==
               (name == equals);
    });
}

} // namespace

void expandRows(std::vector<Table> &tables) {
    // Tables are changed one after another: a pattern sees the tables before its own already
    // expanded, and its own and later ones as they were read.
    for (Table &table : tables) {
        std::vector<Row> rows;
        // Rows already put in the place of a made row. When the loop reaches them further down,
        // they are not added again.
        std::set<const Row *> placed;
        for (const Row &row : table.rows) {
            if (row.each.empty()) {
                if (!placed.contains(&row)) rows.push_back(row);
                continue;
            }
            // Without a space, blank is the last index, so the conditions from blank + 1 on are
            // empty: for "texts" that is substr(5).
            const size_t blank = std::min(row.each.find(' '), row.each.size() - 1);
            const auto other =
                std::ranges::find(tables, row.each.substr(0, row.each.find(' ')), &Table::file);
            if (other == tables.end()) table.fail(row, "There is no table \"" + row.each + "\".");
            for (const Row &source : other->rows) {
                if (!meets(*other, source, row.each.substr(blank + 1))) continue;
                // The made row keeps the line of its pattern, so a fault in it points there.
                Row made{row.line, {}, {}};
                for (const std::string &cell : row.cells)
                    made.cells.push_back(filledIn(cell, *other, source));
                // A row written out in the table with the same first two cells takes the place of
                // the made one. This needs at least two columns.
                const auto own = std::ranges::find_if(table.rows, [&made](const Row &each) {
                    return std::equal(each.cells.begin(), each.cells.begin() + 2, made.cells.begin());
                });
                if (own != table.rows.end()) placed.insert(&*own);
                rows.push_back(own != table.rows.end() ? *own : made);
            }
        }
        // Only now, because placed holds addresses of the old rows and the loops above still read
        // them.
        table.rows = rows;
    }
}

std::vector<std::string> split(std::string_view text, char separator) {
    // The result has at least one part: an empty text gives one empty part, and "a,,b" gives
    // three. The constructor relies on this when it reads cells[0].
    std::vector<std::string> parts;
    while (true) {
        const size_t end = text.find(separator);
        parts.emplace_back(text.substr(0, end));
        if (end == text.npos) return parts;
        text.remove_prefix(end + 1);
    }
}

bool readNumber(const std::string &text, long &number) {
    char *end;
    const bool hexadecimal = text.starts_with("0x");
    // The base is given, so "010" is ten and not octal. The whole text must be used up, and number
    // is written even when the result is false.
    number = std::strtol(text.c_str(), &end, hexadecimal ? 16 : 10);
    return !text.empty() && *end == 0;
}

Table::Table(const std::string &path) : path(path) {
    file = path.substr(path.rfind('/') + 1);
    // "data/records.tsv" becomes "records". The name must have an ending.
    file.resize(file.rfind('.'));
    std::ifstream input(path);
    std::string line;
    std::getline(input, line);
    const size_t colon = line.find(": ");
    if (!line.starts_with("# ") || colon == line.npos)
        throw Fault(path + ":1: The first line must be \"# Name: sentence\".");
    rowName = line.substr(2, colon - 2);
    remark = line.substr(colon + 2);
    inHeader = rowName.starts_with("constexpr ");
    if (inHeader) rowName.erase(0, 10);

    std::getline(input, line);
    for (const std::string &heading : split(line, '\t')) columns.push_back(readColumn(heading));
    for (int number = 3; std::getline(input, line); ++number) {
        Row &row = rows.emplace_back(Row{number, split(line, '\t'), {}});
        if (row.cells[0].starts_with("each ")) {
            row.each = row.cells[0].substr(5);
            // The cell with "each" is extra and goes before the columns are counted, so the other
            // cells line up with the headings.
            row.cells.erase(row.cells.begin());
        }
        const size_t count = row.cells.size();
        if (count != columns.size())
            fail(row, "The row has " + std::to_string(count) + " columns, the table " +
                          std::to_string(columns.size()) + ".");
    }
    if (rows.empty()) throw Fault(path + ":2: The table has no rows.");
}

int Table::column(std::string_view name) const {
    for (size_t i = 0; i < columns.size(); ++i)
        if (columns[i].name == name) return static_cast<int>(i);
    return -1;
}

const std::string &Table::cell(const Row &row, std::string_view name) const {
    const int found = column(name);
    if (found < 0) throw Fault(path + ":2: The column \"" + std::string(name) + "\" is missing.");
    return row.cells[found];
}

void Table::fail(const Row &row, const std::string &sentence) const {
    throw Fault(path + ":" + std::to_string(row.line) + ": " + sentence);
}

} // namespace generate
