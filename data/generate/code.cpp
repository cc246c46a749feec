/*
 * Turns tables into the text of C++ headers and sources. The constructor first collects the named
 * numbers that columns define, over all tables, so a column may use a type from a table that comes
 * later; afterwards everything only reads them. The rows are put in order, their cells turned into
 * C++ values and their lists gathered in arrays, and table.inHeader decides whether the result
 * goes into the header or the source. What cannot be understood ends in a Fault that names the
 * place. The character set is held by reference and must outlive the Code.
 */
#include "code.h"

#include <algorithm>
#include <cctype>
#include <climits>
#include <set>
#include <utility>

namespace generate {
namespace {

// The limits are kept as long, which must have 64 bits to hold the 0xFFFFFFFF of u32.
struct NumberType {
    std::string code;
    long lowest, highest, missing; // missing: what an empty cell means
};

// An empty cell becomes 0 in an unsigned column and -1 in a signed one.
const std::map<std::string, NumberType> numberTypes = {
    {"u8", {"std::uint8_t", 0, 0xFF, 0}},
    {"u16", {"std::uint16_t", 0, 0xFFFF, 0}},
    {"u32", {"std::uint32_t", 0, 0xFFFFFFFF, 0}},
    {"i8", {"std::int8_t", -0x80, 0x7F, -1}},
    {"i16", {"std::int16_t", -0x8000, 0x7FFF, -1}},
    {"i32", {"std::int32_t", -0x80000000L, 0x7FFFFFFF, -1}},
    {"i64", {"std::int64_t", LONG_MIN, LONG_MAX, -1}},
};

// Code::value has a branch of its own for each of these types. One added here without a branch
// there would be looked up among the defined names and refused as unknown.
const std::map<std::string, std::string> simpleTypes = {
    {"text", "std::string_view"}, {"bool", "bool"}, {"choice", "Choice"}};

// Without a separator there is exactly one item, even if the cell is empty. With one, an empty
// cell has no items, instead of a single empty one.
std::vector<std::string> items(const Column &column, const std::string &cell) {
    if (column.separator == 0) return {cell};
    return cell.empty() ? std::vector<std::string>() : split(cell, column.separator);
}

std::string poolName(const Table &table, const Column &column) {
    return identifier(table.file + " " + column.name);
}

// The names that a column defines, as C++.
std::string definition(const std::string &type, const Names &names) {
    // The base is a key of numberTypes by now: define replaces "words" and "bits" by u8, u16 or
    // u32 and refuses other unknown bases.
    const std::string base = numberTypes.at(names.base).code;
    std::string text =
        names.enumeration ? "enum class " + type + " : " + base + " {\n" : "namespace " + type + " {\n";
    for (const auto &[name, number] : names.constants)
        text += names.enumeration
                    ? "    " + name + " = " + std::to_string(number) + ",\n"
                    : "inline constexpr " + base + " " + name + " = " + std::to_string(number) + ";\n";
    return text + (names.enumeration ? "};\n\n" : "} // namespace " + type + "\n\n");
}

} // namespace

Code::Code(const std::vector<Table> &tables, const CharacterSet &characters) : characters(characters) {
    for (const Table &table : tables)
        for (size_t i = 0; i < table.columns.size(); ++i)
            if (!table.columns[i].base.empty()) define(table, i);
}

// Numbers come about in two ways. For bits and words they are counted up as new words turn up in
// the cells; otherwise the cell is the number itself, and the column "name" of the same row names
// it.
void Code::define(const Table &table, size_t index) {
    const Column &column = table.columns[index];
    // A type that begins with a capital letter becomes an enumeration, any other a namespace of
    // constants.
    Names defined{table.file, column.base, std::isupper(column.type[0]) != 0, column.base == "bits", {}, {}};
    // The first number of a name is the one that cells find later. The same pair again adds
    // nothing, but another number gets a constant of its own: red 1, red 1, red 5 leave red = 1
    // and red2 = 5, if identifier keeps the name as it is.
    const auto add = [&defined](const std::string &name, long number) {
        const auto [known, fresh] = defined.numbers.emplace(name, number);
        if (fresh || known->second != number)
            defined.constants.emplace_back(identifier(name) + (fresh ? "" : "2"), number);
    };
    if (defined.bits || column.base.starts_with("words")) {
        // Bits begin at 1 and double. Words begin at 0, or at the number behind the base: "words5"
        // begins at 5.
        long next = defined.bits ? 1 : column.base == "words" ? 0 : std::stol(column.base.substr(5));
        // A word that is known keeps its number and uses up none. With a comma as separator the
        // cells "a,b" and "b,c" make the bits a = 1, b = 2, c = 4, or the words 0, 1, 2.
        for (const Row &row : table.rows)
            for (const std::string &word : items(column, row.cells[index]))
                if (!defined.numbers.contains(word))
                    add(word, std::exchange(next, defined.bits ? next * 2 : next + 1));
        // next is the first number not given away, so 0x100 still fits into u8: the highest word
        // is then 0xFF, and eight bits add up to 0xFF. A ninth bit needs u16.
        defined.base = next <= 0x100 ? "u8" : next <= 0x10000 ? "u16" : "u32";
    } else if (!numberTypes.contains(column.base)) {
        throw Fault(table.path + ":2: \"" + column.base + "\" is no type of numbers.");
    } else {
        for (const Row &row : table.rows) {
            long number;
            if (!readNumber(row.cells[index], number))
                table.fail(row, "\"" + row.cells[index] + "\" is no number.");
            // A row without a name defines nothing, but its cell must still be a number.
            if (const std::string &name = table.cell(row, "name"); !name.empty()) add(name, number);
        }
    }
    // Types share one set of names over all tables, so two tables cannot define the same one.
    if (!names.emplace(column.type, std::move(defined)).second)
        throw Fault(table.path + ":2: \"" + column.type + "\" is defined twice.");
}

// Items of a bits type are joined into one number, so such a column is no list in spite of its
// separator. Other types with a separator are lists, plain numbers too.
bool Code::isList(const Column &column) const {
    const auto found = names.find(column.type);
    return column.separator != 0 && (found == names.end() || !found->second.bits);
}

std::string Code::memberType(const Table &table, const Column &column) const {
    if (const auto simple = simpleTypes.find(column.type); simple != simpleTypes.end()) return simple->second;
    if (const auto number = numberTypes.find(column.type); number != numberTypes.end())
        return number->second.code;
    // No enumeration fits several types at once, so the member is a plain number. A number type
    // behind the last bar chooses which: "Key|i8" gives std::int8_t, "Key|Style" std::uint16_t.
    if (const size_t bar = column.type.rfind('|'); bar != std::string::npos) {
        const auto plain = numberTypes.find(column.type.substr(bar + 1));
        return plain == numberTypes.end() ? "std::uint16_t" : plain->second.code;
    }
    const Names &known = find(table, column.type);
    return known.enumeration ? column.type : numberTypes.at(known.base).code;
}

const Names &Code::find(const Table &table, const std::string &type) const {
    const auto found = names.find(type);
    if (found == names.end()) throw Fault(table.path + ":2: The type \"" + type + "\" is unknown.");
    return found->second;
}

// The number of a name that one of the types knows.
long Code::namedNumber(const Table &table, const Row &row, const Column &column,
                       const std::string &cell) const {
    // "raw " before a name gives its number with a minus sign: if red is 3, "raw red" is -3.
    const bool raw = cell.starts_with("raw ");
    long number = 0;
    // The types are tried from left to right, and the first that knows the name wins. A number
    // type knows no names; it only sets what an empty cell stands for, which is 0 without one.
    for (const std::string &type : split(column.type, '|')) {
        if (const auto plain = numberTypes.find(type); plain != numberTypes.end()) {
            number = plain->second.missing;
            continue;
        }
        const auto &numbers = find(table, type).numbers;
        if (const auto found = numbers.find(raw ? cell.substr(4) : cell); found != numbers.end())
            return raw ? -found->second : found->second;
    }
    // A cell may also hold the number itself, even one that none of the types names.
    if (!cell.empty() && !readNumber(cell, number))
        table.fail(row, "\"" + cell + "\" is not the name of a " + column.type + ".");
    return number;
}

// Gives the C++ text of a cell together with the number by which inOrder sorts. Texts and choices
// leave that number at 0, so they cannot tell rows apart as a key.
Code::Value Code::value(const Table &table, const Row &row, const Column &column,
                        const std::string &cell) const {
    const auto fail = [&](const std::string &sentence) { table.fail(row, "\"" + cell + "\" " + sentence); };
    if (column.type == "text") return {literal(characters.decode(table, row, cell))};
    if (column.type == "choice") {
        // Only the first = divides, so the text may contain others: "3=a=b" becomes 3 and "a=b".
        const size_t equals = cell.find('=');
        if (equals == cell.npos) fail("must be a number, =, and a text.");
        return {"{" + cell.substr(0, equals) + ", " +
                literal(characters.decode(table, row, cell.substr(equals + 1))) + "}"};
    }
    if (column.type == "bool") {
        if (cell != "yes" && cell != "no") fail("is neither yes nor no.");
        return {cell == "yes" ? "true" : "false", cell == "yes"};
    }
    if (const auto found = numberTypes.find(column.type); found != numberTypes.end()) {
        const NumberType &type = found->second;
        long number = type.missing;
        if (!cell.empty() && !readNumber(cell, number)) fail("is no number.");
        if (number < type.lowest || number > type.highest) fail("does not fit into " + column.type + ".");
        return {std::to_string(number), number};
    }
    long number = 0;
    // The numbers of bits are joined with |=, so a word given twice counts once. With a = 1 and c
    // = 4 the cell "a,c" gives 5; an empty cell gives 0.
    if (column.separator != 0 && !isList(column))
        for (const std::string &item : items(column, cell)) number |= namedNumber(table, row, column, item);
    else
        number = namedNumber(table, row, column, cell);
    const std::string digits = std::to_string(number);
    // memberType answers with the type's own name only for an enumeration. C++ doesn't turn a
    // plain number into one of those by itself, so it is written as in Colour(3).
    return {memberType(table, column) == column.type ? column.type + "(" + digits + ")" : digits, number};
}

// Rows stand in the order of their keys, so that they can be searched; without a key as in the file.
std::vector<const Row *> Code::inOrder(const Table &table) const {
    // The key is made of all columns marked key or sorted and is compared from left to right, so
    // the order of the columns decides which counts first.
    std::vector<std::pair<std::vector<long>, const Row *>> keyed;
    for (const Row &row : table.rows) {
        std::vector<long> key;
        for (size_t i = 0; i < table.columns.size(); ++i)
            if (const Column &column = table.columns[i]; column.key || column.sorted)
                key.push_back(value(table, row, column, row.cells[i]).number);
        keyed.emplace_back(key, &row);
    }
    const auto before = [](const auto &a, const auto &b) { return a.first < b.first; };
    // The sort must be stable: rows with equal keys stay as in the file, and without such columns
    // all keys are empty and equal, which leaves the whole table as it was.
    std::stable_sort(keyed.begin(), keyed.end(), before);

    // Columns that are only sorted allow equal rows. Once there is a key column, the sorted ones
    // count as part of the key, so rows that differ in one of them are not the same.
    const bool unique =
        std::any_of(table.columns.begin(), table.columns.end(), [](auto &column) { return column.key; });
    std::vector<const Row *> rows;
    for (const auto &[key, row] : keyed) {
        // Equal keys are neighbours after the sort, so a look at the row before is enough. rows
        // grows in step with the loop, which makes rows.size() - 1 the index of that row in keyed.
        if (unique && !rows.empty() && key == keyed[rows.size() - 1].first)
            table.fail(*row, "The key stands already in line " + std::to_string(rows.back()->line) + ".");
        rows.push_back(row);
    }
    return rows;
}

// The rows between braces, after the arrays that hold the items of their lists.
std::string Code::rows(const Table &table) const {
    const std::string storage = table.inHeader ? "inline constexpr " : "static constexpr ";
    const std::string name = identifier(table.file);
    // Each list column gets one array for the items of all rows, and a row holds only a place in
    // it and a length. If the first row has 2 items and the second 3, the second is written as
    // {pool + 2, 3}.
    std::map<std::string, std::pair<std::string, size_t>> pools; // code and number of items, by column
    std::string text;
    for (const Row *row : inOrder(table)) {
        std::string members;
        for (size_t i = 0; i < table.columns.size(); ++i) {
            const Column &column = table.columns[i];
            const std::string &cell = row->cells[i];
            // header leaves out the same columns. Both must agree, since the values of a row meet
            // the members of its structure by position alone.
            if (column.type.empty()) continue;
            if (!isList(column)) {
                members += value(table, *row, column, cell).code + ", ";
                continue;
            }
            auto &[code, count] = pools[column.name];
            const std::vector<std::string> list = items(column, cell);
            for (const std::string &item : list) code += value(table, *row, column, item).code + ", ";
            members += list.empty() ? "{}, "
                                    : "{" + poolName(table, column) + " + " + std::to_string(count) + ", " +
                                          std::to_string(list.size()) + "}, ";
            count += list.size();
        }
        text += "    {" + members.substr(0, members.size() - 2) + "},\n";
    }
    std::string before;
    for (const Column &column : table.columns)
        if (isList(column) && !column.type.empty())
            before += storage + memberType(table, column) + " " + poolName(table, column) + "[] = {" +
                      pools[column.name].first + "};\n";
    before += storage + table.rowName + " " + (table.inHeader ? name : "all") + "[] = {\n" + text + "};\n";
    // constinit makes the compiler refuse a table that would need code to run at the start, so it
    // is ready before any dynamic initialization uses it.
    return before +
           (table.inHeader ? "" : "constinit const Rows<" + table.rowName + "> " + name + " = all;\n");
}

std::string Code::header(const Table &table) const {
    // The set drops doubles and keeps a fixed order, so that the same table always gives the same
    // text.
    std::set<std::string> includes = {"<cstdint>"};
    if (!table.inHeader) includes.insert("\"data/rows.h\"");
    std::string definitions, members;
    for (const Column &column : table.columns) {
        if (column.type.empty()) continue;
        const std::string type = memberType(table, column);
        members += "    " + (isList(column) ? "std::span<const " + type + ">" : type) + " " +
                   identifier(column.name) + ";\n";
        if (isList(column)) includes.insert("<span>");
        if (type == "Choice") includes.insert("\"data/choice.h\"");
        if (type == "std::string_view") includes.insert("<string_view>");
        const auto found = names.find(column.type);
        if (found != names.end() && !column.base.empty())
            definitions += definition(column.type, found->second);
        else if (found != names.end() && type == column.type)
            includes.insert("\"data/" + found->second.file + ".h\"");
    }

    std::string text = "// Made from data/" + table.file + ".tsv: " + table.remark + "\n#pragma once\n\n";
    for (const std::string &include : includes) text += "#include " + include + "\n";
    return text + "\nnamespace data {\n\n" + definitions + "struct " + table.rowName + " {\n" + members +
           "};\n\n" +
           (table.inHeader ? rows(table)
                           : "extern const Rows<" + table.rowName + "> " + identifier(table.file) + ";\n") +
           "\n} // namespace data\n";
}

std::string Code::source(const Table &table) const {
    const std::string include = "#include \"data/" + table.file + ".h\"\n";
    return table.inHeader ? include
                          : include + "\nnamespace data {\n\n" + rows(table) + "\n} // namespace data\n";
}

} // namespace generate
