// Texts of the tables: UTF-8 with C escapes in the files, Windows-1252 in the code.
#pragma once

#include "table.h"

#include <array>
#include <map>

namespace generate {

class CharacterSet {
public:
    explicit CharacterSet(const Table &characters);

    // The characters that a cell stands for.
    std::string decode(const Table &table, const Row &row, std::string_view cell) const;

    // Puts a column with the hash of the names before each column of the type "hashed".
    void addHashes(Table &table) const;

private:
    std::map<std::string, char, std::less<>> codes; // by the UTF-8 form
    std::array<unsigned char, 256> lower;
};

// Decoded characters as initializer of a string_view.
std::string literal(std::string_view text);

// The C++ name for a name in a table; README.md gives the rule.
std::string identifier(std::string_view name);

} // namespace generate
