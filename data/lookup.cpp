/*
 * Finds built-in texts and symbols by binary search. This needs texts sorted by block and number,
 * and symbols by table and then hash. Symbol searches first narrow the table to a range and then
 * go through it one by one.
 */
#include "data/lookup.h"

#include "data/characters.h"

namespace data {
namespace {

std::uint8_t lower(char character) {
    // char may be signed, so the cast keeps codes from 0x80 up from becoming negative indexes.
    return characters[static_cast<std::uint8_t>(character)].lower;
}

bool sameName(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b, {}, lower, lower);
}

} // namespace

std::optional<std::string_view> findText(TextBlock block, std::uint16_t number) {
    const auto place = [](const Text &text) { return std::pair(text.block, text.number); };
    const Text *const found = std::ranges::lower_bound(texts, std::pair(block, number), {}, place);
    // lower_bound gives the first entry that is not smaller, which may be the end or another
    // number.
    if (found == std::end(texts) || place(*found) != std::pair(block, number)) return {};
    return found->text;
}

std::uint16_t nameHash(std::string_view name) {
    unsigned sum = 0;
    for (const char character : name) sum += lower(character) * lower(character);
    // The cast keeps the low 16 bits, as the generator does.
    return static_cast<std::uint16_t>(sum);
}

const Symbol *findSymbol(SymbolTable table, std::string_view name) {
    const auto place = [](const Symbol &symbol) { return std::pair(symbol.table, symbol.hash); };
    for (const Symbol &symbol :
         std::ranges::equal_range(symbols, std::pair(table, nameHash(name)), {}, place))
        if (sameName(symbol.name, name)) return &symbol;
    return nullptr;
}

const Symbol *findSymbol(SymbolTable table, std::uint16_t number) {
    const Symbol *last = nullptr;
    for (const Symbol &symbol : std::ranges::equal_range(symbols, table, {}, &Symbol::table))
        if (symbol.number == number) last = &symbol;
    return last;
}

} // namespace data
