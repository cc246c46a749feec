// Edges that look raised or sunken, and the filling of an area with copies of a bitmap.
#pragma once

#include "platform/colours.h"
#include "platform/geometry.h"
#include "platform/handles.h"

#include <cstdint>

namespace support {

// Which edges, and in the low six bits the style. A raised edge is light at the left and the top, a sunken
// one at the right and the bottom.
namespace bevel {
inline constexpr uint16_t left = 0x8000, top = 0x4000, right = 0x2000, bottom = 0x1000, all = 0xF000;
inline constexpr uint16_t round = 0x0800; // the ellipse inside the rectangle
inline constexpr uint16_t raisedThick = 0, raisedHeavy = 1, raised = 2, sunken = 3, sunkenHeavy = 4,
                          etched = 0x3F; // a groove
} // namespace bevel

// Inside the rectangle. `first` is the light colour, `second` the shadow. Answers 0; more for a round bevel
// of a style that has none.
int ZORVCTLDRAW3DEFFECT(platform::DeviceContext context, uint16_t flags, const platform::Rect &rect,
                        platform::ColorRef first, platform::ColorRef second);

// The copies begin at the context's own corner, whatever part of them the rectangle shows.
bool ZORVCTLTILERECT(platform::DeviceContext context, const platform::Rect &rect, platform::Bitmap bitmap,
                     int tileWidth, int tileHeight);

// Fills with a plain colour.
void fill(platform::DeviceContext context, const platform::Rect &rect, platform::ColorRef colour);

} // namespace support
