// By which key the handbook has the statement at some place of a script.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace utilities {

// In capitals. Empty: no word stands there.
std::string statementKey(std::string_view script, size_t caret);

} // namespace utilities
