// Atoms: numbers from 0xC000 for names, the same for every spelling of a name. Names of window messages,
// clipboard formats, classes and properties are numbered by tables of this kind, too.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace platform {

class AtomTable {
public:
    // The name's number, counted once more. "#123" is the number 123, without counting. 0: the name is empty
    // or longer than 255 characters, or the table is full.
    uint16_t add(std::string_view name);
    uint16_t find(std::string_view name) const; // 0 when there is none
    uint16_t remove(uint16_t atom);             // 0 when done, else the atom
    std::string name(uint16_t atom) const;      // in its first spelling; empty when there is none

private:
    struct Entry {
        std::string name;
        unsigned count = 0;
    };
    std::vector<Entry> entries_;
    std::unordered_map<std::string, uint16_t> numbers_; // by name in lower case
};

// The machine's own table, for data exchange between programs.
uint16_t GlobalAddAtom(std::string_view name);
uint16_t GlobalFindAtom(std::string_view name);
uint16_t GlobalDeleteAtom(uint16_t atom);
std::string GlobalGetAtomName(uint16_t atom);

} // namespace platform
