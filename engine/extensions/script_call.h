// A message from an extension to the scripts of an object, and what they answer.
#pragma once

#include "engine/values/value.h"

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

namespace engine {

// None is the null value of scripts.
using ScriptDatum = std::variant<std::monostate, bool, int32_t, double, std::string>;

struct ScriptCall {
    Value object;        // an engine reference
    std::string message; // "levelReached"
    std::vector<ScriptDatum> arguments = {};
    ScriptDatum answer = {}; // what a handler has returned; none when there is no handler
};

} // namespace engine
