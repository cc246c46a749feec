// What users and scripts may do in sessions by chance.
#pragma once

#include <string_view>

namespace tireless {

extern const std::string_view grammar;

} // namespace tireless
