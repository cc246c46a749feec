// Cursors, bitmaps and icons of books, as the system draws them. They are made when they are first shown, and
// kept until they are changed or many others have been shown since.
#pragma once

#include "engine/call_record.h"
#include "engine/resources/resource_types.h"
#include "platform/colours.h"
#include "platform/geometry.h"
#include "platform/handles.h"
#include "platform/surface.h"

#include <vector>

namespace engine {

struct BookFile;

// Pixels; 0 for a resource that is gone or can't be drawn.
platform::Size imageSize(const BookFile &book, uint16_t type, uint16_t id);

// Into a rectangle of pixels. Bitmaps can be stretched to it; else as much is drawn as has room.
bool drawImage(platform::DeviceContext context, const BookFile &book, uint16_t type, uint16_t id,
               const platform::Rect &rect, bool stretch);

// The same for clients. False: there is nothing to draw.
platform::Size imageSize(ResourceReference image);
bool drawImage(platform::DeviceContext context, ResourceReference image, const platform::Rect &rect,
               bool stretch);

// Which it needs on displays with a palette.
std::vector<platform::ColorRef> imageColors(const BookFile &book, uint16_t type, uint16_t id);

// It has been replaced or removed.
void forgetImage(const BookFile &book, uint16_t type, uint16_t id);

} // namespace engine
