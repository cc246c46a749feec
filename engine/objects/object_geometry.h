// Where the picture of an object lies, in pixels.
#pragma once

#include "data/records.h"
#include "engine/books/page_geometry.h"

namespace engine {

// All pixels that the object may touch when it is drawn.
platform::Rect ObjectVisualBounds(data::PageObject &object);
// Both corners, and the pixels in which they lie.
platform::Rect BoundsToPixels(const PageRect &bounds);
// Without those at the right and lower side: for parts that lie side by side.
platform::Rect PartToPixels(const PageRect &part);

} // namespace engine
