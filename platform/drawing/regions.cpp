/*
 * Creates, changes and queries regions. A region is an object behind a handle, and its RegionData
 * holds one set of boxes. The creating calls turn their coordinates into such a set and end in
 * createRegion. The other calls look the handle up first, and a handle without region data gives
 * null, false or the error type.
 */
#include "platform/regions.h"

#include "platform/contexts.h"
#include "platform/drawing/mapping.h"
#include "platform/drawing/objects.h"
#include "platform/drawing/shapes.h"

#include <climits>

namespace platform {

namespace {

// Scripts and stored data count in 16 bits; shapes are cut there, so that their rows stay few.
constexpr Rect reach{-32768, -32768, 32767, 32767};

Boxes boxOf(int left, int top, int right, int bottom) {
    return Boxes(inOrder({tame(left), tame(top), tame(right), tame(bottom)}));
}

} // namespace

Region createRegion(Boxes boxes) {
    return addObject<RegionKind>(std::make_unique<RegionData>(std::move(boxes)));
}

// The pointer leads into the region's own data, so it shows later changes and must not be kept
// beyond the region's life.
const Boxes *regionBoxes(Region region) {
    const RegionData *data = findObject<RegionData>(region);
    return data ? &data->boxes : nullptr;
}

bool setRegionBoxes(Region region, Boxes boxes) {
    RegionData *data = findObject<RegionData>(region);
    if (data) data->boxes = std::move(boxes);
    return data;
}

Region CreateRectRgn(int left, int top, int right, int bottom) {
    return createRegion(boxOf(left, top, right, bottom));
}

Region CreateRectRgnIndirect(const Rect &box) {
    return CreateRectRgn(box.left, box.top, box.right, box.bottom);
}

// An ellipse is a rounded rectangle whose corners take up the whole box. INT_MAX stands for that,
// as RoundedBox holds corners to the size of the box.
Region CreateEllipticRgn(int left, int top, int right, int bottom) {
    return CreateRoundRectRgn(left, top, right, bottom, INT_MAX, INT_MAX);
}

Region CreateEllipticRgnIndirect(const Rect &box) {
    return CreateEllipticRgn(box.left, box.top, box.right, box.bottom);
}

// Only the box passes through boxOf; the corner sizes go on as they were given.
Region CreateRoundRectRgn(int left, int top, int right, int bottom, int cornerWidth, int cornerHeight) {
    const Rect box = boxOf(left, top, right, bottom).bounds();
    return createRegion(RoundedBox(box, {cornerWidth, cornerHeight}).boxes(reach));
}

// The single count makes all points one polygon. Any mode but WINDING fills by the alternate rule.
Region CreatePolygonRgn(std::span<const Point> points, int fillMode) {
    const int count = static_cast<int>(points.size());
    std::vector<Point> corners;
    for (const Point &point : points) corners.push_back({tame(point.x), tame(point.y)});
    return createRegion(polygon(corners, {&count, 1}, fillMode == WINDING, reach));
}

bool SetRectRgn(Region region, int left, int top, int right, int bottom) {
    return setRegionBoxes(region, boxOf(left, top, right, bottom));
}

// The region for the result must exist already, and its old boxes are replaced. It may also be one
// of the sources, because the new set is complete before it is assigned.
RegionType CombineRgn(Region out, Region a, Region b, int mode) {
    RegionData *result = findObject<RegionData>(out);
    const Boxes *first = regionBoxes(a), *second = regionBoxes(b);
    // A copy reads only the first source, so the second handle may then be invalid.
    if (!result || !first || (!second && mode != RGN_COPY)) return RegionType::error;
    switch (mode) {
    case RGN_AND: result->boxes = *first & *second; break;
    case RGN_OR: result->boxes = *first | *second; break;
    case RGN_XOR: result->boxes = *first ^ *second; break;
    case RGN_DIFF: result->boxes = *first - *second; break;
    case RGN_COPY: result->boxes = *first; break;
    // An unknown mode leaves the result region as it was.
    default: return RegionType::error;
    }
    return result->boxes.type();
}

// Two invalid handles don't count as equal.
bool EqualRgn(Region a, Region b) {
    const Boxes *first = regionBoxes(a), *second = regionBoxes(b);
    return first && second && *first == *second;
}

RegionType OffsetRgn(Region region, int dx, int dy) {
    RegionData *data = findObject<RegionData>(region);
    return data && moveWithinReach(data->boxes, dx, dy) ? data->boxes.type() : RegionType::error;
}

// The box is written even on failure, as an empty rectangle.
RegionType GetRgnBox(Region region, Rect &box) {
    const Boxes *boxes = regionBoxes(region);
    box = boxes ? boxes->bounds() : Rect{};
    return boxes ? boxes->type() : RegionType::error;
}

bool PtInRegion(Region region, int x, int y) {
    const Boxes *boxes = regionBoxes(region);
    return boxes && boxes->contains({x, y});
}

bool RectInRegion(Region region, const Rect &box) {
    const Boxes *boxes = regionBoxes(region);
    return boxes && boxes->touches(box);
}

} // namespace platform
