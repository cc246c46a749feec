// The properties of viewers that only their windows know.
#pragma once

#include "app/shell/program.h"

#include <cstdint>
#include <optional>

namespace app {

// Nothing: the property is none of a window, so the object in the book answers. A viewer that is not open has
// only some of them; the script error says so.
std::optional<engine::Value> windowProperty(Program &program, engine::Value viewer, uint16_t property);
std::optional<bool> setWindowProperty(Program &program, engine::Value viewer, uint16_t property,
                                      engine::Value value);

} // namespace app
