// The pictures that come with the system, made when they are first asked for.
#pragma once

#include "platform/images.h"

#include <optional>

namespace platform {

// Nothing for an id that the system does not have.
std::optional<Image> systemCursor(int id);
std::optional<Image> systemIcon(int id);
Bitmap systemBitmap(int id); // a new one each time

// A picture on a colour surface; pixels of the unpainted colour leave the screen alone.
Image imageOf(const Surface &drawn, uint32_t unpainted);

} // namespace platform
