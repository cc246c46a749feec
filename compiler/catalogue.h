// Which built-in routine serves a word of the language (data/catalogue.tsv), and how it is called
// (data/builtins.tsv).
#pragma once

#include "compiler/tree.h"
#include "data/builtins.h"
#include "data/catalogue.h"

namespace compiler {

namespace builtin = data::builtin;
using Routine = data::Builtin;
using data::CatalogueEntry;

// Bits of the flags of routines and catalogue entries.
enum RoutineFlags : uint16_t {
    NEEDS_IT = 0x1,
    RESULT_IN_IT = 0x2,
    NEEDS_SELF = 0xC,
    STATEMENT_NEEDS_ALL = 0x10, // it, self and the table of variables
    FUNCTION_NEEDS_ALL = 0x20,
    ARGUMENTS_AS_LIST = 0x40,
    RESULT_THROUGH_POINTER = 0x80,
    CONTINUES_ELSEWHERE = 0x100, // returns the address of code that comes back later
};

// Argument types from here on are supplied by the compiler (data/special-arguments.tsv).
constexpr int FIRST_SPECIAL_ARGUMENT = 1000;

inline const Routine &routine(int slot) {
    return data::builtins[slot];
}

// The entry, or null when the words have none, as for properties of unknown extensions.
const CatalogueEntry *commandEntry(Token token);
const CatalogueEntry *functionEntry(uint16_t number);
const CatalogueEntry *objectPropertyEntry(uint16_t number);
const CatalogueEntry *systemPropertyEntry(uint16_t number);
const CatalogueEntry *textRangeEntry(uint16_t number); // for a property of a part of a text

} // namespace compiler
