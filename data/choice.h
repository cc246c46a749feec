// A number and the word that stands for it in scripts.
#pragma once

#include <cstdint>
#include <string_view>

namespace data {

struct Choice {
    std::int32_t number;
    std::string_view text;
};

} // namespace data
