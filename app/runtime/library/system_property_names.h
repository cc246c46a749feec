// System properties by their names in scripts. The numbers stand in data/catalogue.tsv.
#pragma once

#include "data/catalogue.h"

#include <cstdint>
#include <string_view>

namespace app::systemProperties {

consteval uint16_t property(std::string_view name) {
    for (const data::CatalogueEntry &entry : data::catalogue)
        if (entry.kind == data::CatalogueKind::systemProperty && entry.word == name) return entry.number;
    throw "no such system property";
}

} // namespace app::systemProperties
