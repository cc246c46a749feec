// How objects are turned and flipped.
#pragma once

#include "data/records.h"
#include "engine/books/page_geometry.h"
#include "engine/call_record.h"

namespace engine {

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

} // namespace engine
