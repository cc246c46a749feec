// Turns a table into C++: its names, the structure of its rows, and the rows themselves.
#pragma once

#include "text.h"

namespace generate {

// The named numbers that a column defines: an enumeration, or a namespace of constants.
struct Names {
    std::string file; // the table that defines them
    std::string base; // underlying type
    bool enumeration;
    bool bits;                                           // a list of names is the sum of their numbers
    std::map<std::string, long> numbers;                 // by the name in the table
    std::vector<std::pair<std::string, long>> constants; // by the C++ name, in order
};

class Code {
public:
    Code(const std::vector<Table> &tables, const CharacterSet &characters);

    std::string header(const Table &table) const;
    std::string source(const Table &table) const;

private:
    struct Value {
        std::string code;
        long number = 0;
    };

    void define(const Table &table, size_t column);
    const Names &find(const Table &table, const std::string &type) const;
    bool isList(const Column &column) const;
    std::string memberType(const Table &table, const Column &column) const;
    long namedNumber(const Table &table, const Row &row, const Column &column, const std::string &cell) const;
    Value value(const Table &table, const Row &row, const Column &column, const std::string &cell) const;
    std::vector<const Row *> inOrder(const Table &table) const;
    std::string rows(const Table &table) const;

    const CharacterSet &characters;
    std::map<std::string, Names> names; // by type
};

} // namespace generate
