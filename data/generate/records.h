// Turns records.tsv into the packed structures of the book file and into the code that clears what has no
// meaning in a file. The layout is checked here and again by the compiler.
#pragma once

#include "table.h"

#include <set>

namespace generate {

class Records {
public:
    explicit Records(const Table &table);

    std::string header() const;
    std::string source() const;

private:
    struct Record {
        std::string name, classId;
        long size;
        long end = 0; // of the fields read so far
        std::string base = "", members = "", clearing = "";
        // Not inline: every file reads the header, and spans cost the compiler more than all else in it.
        std::string functions = "";
        bool repeats = false; // something of unknown length follows
    };

    void readField(const Row &row, Record &record);
    long readNumber(const Row &row, const char *column) const;
    std::string itemType(const Row &row, const std::string &type, long width) const;
    const Record *find(const std::string &name) const;

    const Table &table;
    std::vector<Record> records;
    std::set<std::string> clearable; // records with an own clearRunTimeValues
};

} // namespace generate
