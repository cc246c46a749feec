// Lengths as people type them: inches or centimetres, with the decimal sign of their country. Inside they are
// page units, 1440 to an inch.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace app {

char decimalSign();
// Nothing for what is no length, or longer than 32,767 units. An empty text is 0.
std::optional<int> MeasureTextToUnits(std::string_view text, bool isMetric);
std::string UnitsToMeasureText(int units, bool isMetric);

} // namespace app
