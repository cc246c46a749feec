// Where pictures come from: files of all kinds, and what a script has in memory.
#pragma once

#include "graphics/device/graphic_object.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

namespace graphics {

struct OpenedPicture {
    std::shared_ptr<GraphicObject> picture; // ready to be shown; null when there is an error
    uint16_t error = 0;
};

// The element is a file, or a number in digits: that of a bitmap, or the address of a picture in one piece.
// Without a type, whoever can read it does.
OpenedPicture openPicture(std::string_view element, std::optional<std::string_view> type);

} // namespace graphics
