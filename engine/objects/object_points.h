// The points of page objects, and how they keep up with the bounds.
//
// Lines, arcs and polygons store their points as they were set last. When an object is moved or resized, only
// its bounds change; whoever wants to see the points maps them from the rectangle around the stored ones (the
// reference) into the bounds. The bounds also hold the line ends, so these take their room off first.
//
//   stored:   start and finish of a Line, Arc or Pie; the vertices of the classes that have a list of them;
//             for all other objects two corners of the bounds
//   on page:  what VerticesToPage answers, and all that anybody outside needs
#pragma once

#include "data/records.h"
#include "engine/call_record.h"
#include "engine/display/line_ends.h"

#include <span>
#include <vector>

namespace engine {

// Empty for an object with a damaged list.
std::span<data::StoredPoint> PointStoreOf(data::PageObject &object);
data::VertexList *vertexListOf(data::PageObject &object); // null for a class without one
bool hasVertexList(data::PageObject &object);
bool hasOwnPoints(data::PageObject &object); // others than the corners of its bounds

LineEnds *lineEndsOf(data::PageObject &object); // null for a class without them
PageRect referenceOf(data::PageObject &object);

// ---- On the page ----

std::vector<PagePoint> VerticesToPage(data::PageObject &object);
// The same into a list that is used again and again: painting must not ask for memory.
void VerticesToPage(data::PageObject &object, std::vector<PagePoint> &points);
// Moves other points that lie in the frame of the stored ones, such as the centre of an arc.
void mapToPage(data::PageObject &object, std::span<PagePoint> points);

// How far line ends reach beyond the points; left and top are 0 or less.
PageRect LineEndMargins(data::PageObject &object);
void InsetByLineEndMargins(PageRect &rect, data::PageObject &object);

// ---- Changes; each refits the bounds, and marks the record as changed ----

// Status 56: no such point.
bool SetVertex(CallRecord &call, data::PageObject &object, size_t index, PagePoint point);
// Gives a list another length, too. Status 56: no points, or not as many as an object without a list has.
bool ReplaceVertices(CallRecord &call, data::PageObject &object, std::span<const PagePoint> points);
// Stores the points as they are on the page now, so that nothing moves when the line ends change. Does not
// refit the bounds.
void settlePoints(data::PageObject &object);
// As many points as there are.
void storePoints(data::PageObject &object, std::span<const PagePoint> points);

// The whole form of an object with points of its own, as its record holds it. Its points alone would not
// bring back an arc that was turned, nor a line that was stretched with its ends.
struct ObjectShape {
    data::StoredRectangle bounds{}, reference{};
    std::vector<data::StoredPoint> points;
    uint8_t orientation = 0; // of a Line
    data::ArcPath arc{};
    LineEnds lineEnds{};
};
ObjectShape shapeOf(data::PageObject &object);
bool setShape(CallRecord &call, data::PageObject &object, const ObjectShape &shape);

// Before points or line ends change in the record itself: what the object has covered is painted again.
void leaveOldPlace(data::PageObject &object);
// Afterwards: lays the bounds around the points again, paints the object, and tells a group that holds the
// object when it asks to be told.
void RefitBounds(data::PageObject &object, bool tellGroup);
void RefitVertices(data::PageObject &object);
void tellGroupOf(data::PageObject &object);

// Line, Arc, Pie: notes at which corner the second point lies. `afterDrag`: arcs keep running the right way.
void UpdateOrientation(data::PageObject &object, bool afterDrag = false);
// A line has its points on the page itself: they move along with the sides of the bounds that have moved.
void LinePointsFollowBounds(data::Line &line, const PageRect &oldBounds);

} // namespace engine
