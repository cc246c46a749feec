// Turns records.tsv into the packed structures of the book file, into the code that clears what has no
// meaning in a file, and into the walk along what records lead to (data/parts.h). The layout is checked here
// and again by the compiler.
#pragma once

#include "table.h"

#include <set>

namespace generate {

class Records {
public:
    explicit Records(const Table &table);

    std::string header() const;
    std::string source() const;
    std::string walk() const;

private:
    struct Record {
        std::string name, classId;
        long size;
        long end = 0; // of the fields read so far
        std::string base = "", members = "", clearing = "";
        // Not inline: every file reads the header, and spans cost the compiler more than all else in it.
        std::string functions = "";
        bool repeats = false; // something of unknown length follows
        std::string parts = "", links = "";
        bool hasOtherParts = false; // some are found by hand
    };

    void readField(const Row &row, Record &record);
    void readPart(Record &record, const std::string &type, const std::string &value, const std::string &item,
                  bool isList);
    static std::string countIn(const std::string &type);
    long readNumber(const Row &row, const char *column) const;
    std::string itemType(const Row &row, const std::string &type, long width) const;
    const Record *find(const std::string &name) const;

    const Table &table;
    std::vector<Record> records;
    std::set<std::string> clearable; // records with an own clearRunTimeValues
};

} // namespace generate
