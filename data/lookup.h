// Look-ups in the tables that are too large to be walked through.
#pragma once

#include "data/symbols.h"
#include "data/texts.h"

#include <algorithm>
#include <optional>
#include <type_traits>

namespace data {

// The text of a number; an empty text is a text. Nothing when the block has no such number.
std::optional<std::string_view> findText(TextBlock block, std::uint16_t number);

// Sum of the squares of the lower-case characters. Books store it, and the symbol tables are sorted by it.
std::uint16_t nameHash(std::string_view name);

// A built-in symbol by its name, letter case ignored, or by its number; nullptr when there is none.
// Where several names share a number, the one with the highest hash is the name shown for it.
const Symbol *findSymbol(SymbolTable table, std::string_view name);
const Symbol *findSymbol(SymbolTable table, std::uint16_t number);

// The row whose key column has this value, as in find(properties, &Property::number, 0x4004); nullptr when
// there is none. Tables are sorted by their key.
template<class Table, class Row, class Key>
const Row *find(const Table &rows, Key Row::*column, std::type_identity_t<Key> key) {
    const Row *const found = std::ranges::lower_bound(rows, key, {}, column);
    return found != std::end(rows) && found->*column == key ? found : nullptr;
}

} // namespace data
