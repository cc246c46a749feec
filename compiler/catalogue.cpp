/*
 * Finds the catalogue row of a word by its number without a search, through one table for each
 * kind of entry, filled at compile time.
 */
#include "compiler/catalogue.h"

#include <array>

namespace compiler {
namespace {

// The rows of one kind, found by their numbers.
template<data::CatalogueKind kind, int first, int last>
struct Index {
    std::array<uint16_t, last - first + 1> rows{}; // 0: none, else row + 1

    // Runs at compile time, so a row of this kind whose number lies outside first to last stops
    // the build. Of two rows with the same number the later one wins.
    constexpr Index() {
        for (size_t row = 0; row < std::size(data::catalogue); ++row)
            if (data::catalogue[row].kind == kind)
                rows[data::catalogue[row].number - first] = uint16_t(row + 1);
    }

    const CatalogueEntry *find(int number) const {
        if (number < first || number > last || rows[number - first] == 0) return nullptr;
        // With first at 0x4000, number 0x4005 looks in slot 5; a 42 there means row 41.
        return &data::catalogue[rows[number - first] - 1];
    }
};

using data::CatalogueKind;
constexpr Index<CatalogueKind::keyword, 0, 800> commands;
constexpr Index<CatalogueKind::function, 0, 255> functions;
constexpr Index<CatalogueKind::objectProperty, 0x4000, 0x42FF> objectProperties;
constexpr Index<CatalogueKind::systemProperty, 0, 255> systemProperties;
constexpr Index<CatalogueKind::textRange, 0x4000, 0x42FF> textRanges;

} // namespace

const CatalogueEntry *commandEntry(Token token) {
    return commands.find(int(token));
}
const CatalogueEntry *functionEntry(uint16_t number) {
    return functions.find(number);
}
const CatalogueEntry *objectPropertyEntry(uint16_t number) {
    return objectProperties.find(number);
}
const CatalogueEntry *systemPropertyEntry(uint16_t number) {
    return systemProperties.find(number);
}
const CatalogueEntry *textRangeEntry(uint16_t number) {
    return textRanges.find(number);
}

} // namespace compiler
