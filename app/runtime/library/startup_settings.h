// What the program reads when it starts, as system properties: scripts read and change its ini file.
//
// An answer of nothing or false means that the property is none of these. Failures leave the script error.
#pragma once

#include "app/runtime/runtime.h"

#include <cstdint>
#include <optional>
#include <string_view>

namespace app {

std::optional<uint16_t> getStartupNumber(engine::CallRecord &call, uint16_t property);
bool setStartupNumber(Runtime &runtime, uint16_t value, uint16_t property);
// On, unless the file says something else.
std::optional<bool> getStartupSwitch(engine::CallRecord &call, uint16_t property);
bool setStartupSwitch(Runtime &runtime, bool value, uint16_t property);
// Null when the file says nothing. The user is asked before a script names books to open.
std::optional<engine::Value> getStartupText(engine::CallRecord &call, uint16_t property);
bool setStartupText(Runtime &runtime, std::string_view text, uint16_t property);

} // namespace app
