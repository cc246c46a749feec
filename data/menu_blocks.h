// The menu bars of the system in the form in which books store theirs.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace data {

// The whole resource, header included; empty for a number that data/menus.tsv doesn't have.
std::vector<std::byte> menuBarBlock(std::uint16_t bar);

} // namespace data
