// Menu bars. Their resources are the files as they are; the program reads what is in them.
#include "data/stored.h"
#include "filters/filters.h"

#include <array>

namespace filters {
namespace {

std::optional<Bytes> fromFile(Bytes file) {
    using Words = std::array<data::Stored<uint16_t>, 8>;
    const auto *const words = recordAt<Words>(file, 0);
    const auto *const empty = recordAt<std::array<data::Stored<uint16_t>, 4>>(file, 0);
    if (!empty || (*empty)[1] != 3 || (*empty)[2] != 1) return std::nullopt;
    // A template with tables, or a list whose first item has flags.
    const bool isTemplate = (*empty)[0] == 0 && (*empty)[3] == 0;
    const bool isList = (*empty)[0] == 1 && words && (*words)[7] != 0;
    return isTemplate || isList ? std::optional(std::move(file)) : std::nullopt;
}

} // namespace

constinit const TypeFilter menuBarFilter{.fromFile = fromFile, .toFile = asItIs};

} // namespace filters
