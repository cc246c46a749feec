// Pictures in the form that other programs of the host know.
#pragma once

#include "platform/surface.h"

#include <optional>
#include <string>
#include <string_view>

namespace platform {

std::string writePng(const Surface &surface, const Rect &part); // empty when there is no memory
// In true colour; what can be seen through is white. Nothing when it is not sound, or too large.
std::optional<Surface> readPng(std::string_view png);

} // namespace platform
