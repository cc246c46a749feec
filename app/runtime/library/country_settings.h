// The conventions of the reader's country, as system properties: how numbers, dates and times are written.
// Scripts change a copy of their own.
//
// An answer of nothing or false means that the property is none of these. Failures leave the script error.
#pragma once

#include "engine/call_record.h"

#include <cstdint>
#include <optional>
#include <string_view>

namespace app {

std::optional<uint16_t> getCountryNumber(engine::CallRecord &call, uint16_t property);
bool setCountryNumber(engine::CallRecord &call, uint16_t value, uint16_t property);
std::optional<engine::Value> getCountryText(engine::CallRecord &call, uint16_t property);
bool setCountryText(engine::CallRecord &call, std::string_view text, uint16_t property);

} // namespace app
