// How page objects follow a drag, are turned and flipped, and how much of the page they cover.
//
// Handles stand at the corners and in the middles of the bounds:
//
//     0  1  2
//     3     4
//     5  6  7
#pragma once

#include "data/records.h"
#include "engine/call_record.h"
#include "engine/core/page_geometry.h"

#include <span>
#include <vector>

namespace engine {

// ---- Resizing ----

// Pulls the sides of a rectangle that belong to a handle. Answers the handle that the mouse holds from now
// on: the one at the other side when that was crossed. What must stay visible between them is the object's
// own (its line and line ends).
int ResizeByHandle(data::PageObject &object, int handle, int dx, int dy, PageRect &rect, int lineWidth);
// The same about the centre, for the four corners.
int ResizeSymmetric(data::PageObject &object, int handle, int dx, int dy, PageRect &rect);

// ---- Turning and flipping ----

enum class Transform : uint8_t {
    flipHorizontally,
    flipVertically,
    reflectRising, // across the diagonal that rises to the right
    reflectFalling,
    turnLeft,
    halfTurn,
    turnRight
};
inline constexpr int transforms = 7;
// Whether width and height change places.
constexpr bool swapsAxes(Transform transform) {
    return transform != Transform::flipHorizontally && transform != Transform::flipVertically &&
           transform != Transform::halfTurn;
}

// What a rectangle becomes. It keeps its centre.
PageRect transformed(Transform transform, const PageRect &rect);
// Both answer whether the object has changed.
bool TransformPoints(CallRecord &call, data::PageObject &object, Transform transform);
bool TransformArc(data::PageObject &arc, Transform transform);

// ---- Lines and areas ----

// In pixels, where it keeps the sides of the bounds apart; else 0.
int ObjectLineWidth(const data::PageObject &object);

// All pixels that the object may touch when it is drawn.
platform::Rect ObjectVisualBounds(data::PageObject &object);
// Both corners, and the pixels in which they lie.
platform::Rect BoundsToPixels(const PageRect &bounds);
// Without those at the right and lower side: for parts that lie side by side.
platform::Rect PartToPixels(const PageRect &part);

// The straight pieces of a curve through the points with even numbers, to which the others pull it. Too few
// points give no pieces.
void CurveToLines(std::span<const PagePoint> vertices, std::vector<PagePoint> &line);

} // namespace engine
