// What everybody who has to do with resources knows about them.
#pragma once

#include "engine/values/value.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace engine {

namespace resourceType {
inline constexpr uint16_t cursor = 0, bitmap = 1, icon = 2, menuBar = 3, palette = 14, sharedScript = 19;
inline constexpr uint16_t count = 20; // numbers below this one are types
} // namespace resourceType

// What can be put on a button or between words.
constexpr bool isGraphic(uint16_t type) {
    return type <= resourceType::icon;
}

// What is in a resource: data::ResourceData, then what its type wants.
using ResourceBytes = std::vector<std::byte>;

// A resource of a book, for as long as both are there: look it up again at each use.
struct ResourceReference {
    uint16_t type = 0;
    uint16_t id = 0;   // 0: none
    uint16_t book = 0; // BookFile::number

    explicit operator bool() const { return id != 0; }
    friend bool operator==(const ResourceReference &, const ResourceReference &) = default;
};

} // namespace engine
