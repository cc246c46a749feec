// System properties by their names in scripts. The numbers stand in data/catalogue.tsv.
#pragma once

#include "data/catalogue.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <string_view>

namespace app::systemProperties {

consteval uint16_t property(std::string_view name) {
    for (const data::CatalogueEntry &entry : data::catalogue)
        if (entry.kind == data::CatalogueKind::systemProperty && entry.word == name) return entry.number;
    throw "no such system property";
}

// The row of a table of system properties, or null.
template<class Row, size_t size>
const Row *findRow(const Row (&rows)[size], uint16_t number) {
    const Row *const found = std::ranges::find(rows, number, &Row::property);
    return found == std::end(rows) ? nullptr : found;
}

} // namespace app::systemProperties
