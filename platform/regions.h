// Regions: sets of pixels that callers hold by handle, for clipping, filling and damage.
#pragma once

#include "platform/boxes.h"
#include "platform/geometry.h"
#include "platform/handles.h"

#include <optional>
#include <span>

namespace platform {

inline constexpr int RGN_AND = 1, RGN_OR = 2, RGN_XOR = 3, RGN_DIFF = 4, RGN_COPY = 5;

// The shapes hold the pixels that the drawing calls fill, in half-open boxes: CreateEllipticRgn(0, 0, 8, 8)
// has the pixels of an ellipse of 8 x 8.
Region CreateRectRgn(int left, int top, int right, int bottom);
Region CreateRectRgnIndirect(const Rect &box);
Region CreateEllipticRgn(int left, int top, int right, int bottom);
Region CreateEllipticRgnIndirect(const Rect &box);
Region CreateRoundRectRgn(int left, int top, int right, int bottom, int cornerWidth, int cornerHeight);
Region CreatePolygonRgn(std::span<const Point> points, int fillMode);
bool SetRectRgn(Region region, int left, int top, int right, int bottom);

// `out` must exist and may be a or b. RGN_DIFF is a without b, RGN_COPY is a.
RegionType CombineRgn(Region out, Region a, Region b, int mode);
bool EqualRgn(Region a, Region b);
RegionType OffsetRgn(Region region, int dx, int dy);
RegionType GetRgnBox(Region region, Rect &box);
bool PtInRegion(Region region, int x, int y);
bool RectInRegion(Region region, const Rect &box); // at least one pixel in common

// Between handles and the sets that the platform layer works with.
Region createRegion(Boxes boxes);
const Boxes *regionBoxes(Region region); // null for a stale handle; valid until the region changes
bool setRegionBoxes(Region region, Boxes boxes);

} // namespace platform
