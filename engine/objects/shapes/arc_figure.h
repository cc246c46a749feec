// The figure of an Arc or Pie: a piece of an ellipse, from its start counter-clockwise to its finish.
#pragma once

#include "data/records.h"
#include "engine/books/page_geometry.h"

#include <array>

namespace engine {

struct ArcFigure {
    PagePoint start, finish, centre;
    int radiusX = 0, radiusY = 0;

    PageRect box() const {
        return {centre.x - radiusX, centre.y - radiusY, centre.x + radiusX, centre.y + radiusY};
    }
    // The point of the ellipse in the direction of another one.
    PagePoint onEllipse(PagePoint point) const;
    // Its two ends, each with a point beside it on the tangent, from which the arc seems to come: what line
    // ends need.
    std::array<PagePoint, 4> path() const;
};

// Counted from the right, counter-clockwise, 1/128 degree.
int AngleOfPoint(PagePoint centre, PagePoint point);

data::ArcPath *arcPathOf(data::PageObject &object); // null for all other classes

// As the record holds it, in its own frame, and as it appears in the bounds of the object.
ArcFigure storedArc(const data::ArcPath &path);
ArcFigure arcOnPage(data::PageObject &arc);
ArcFigure arcInPixels(data::PageObject &arc); // as it is drawn; the radii reach to the right and down
platform::Rect ellipseInPixels(data::PageObject &arc); // of which it is a part
void storeArc(data::ArcPath &path, const ArcFigure &figure);

// How the mouse went when the arc was drawn.
struct ArcCourse {
    bool sideways; // first, and not up or down
    bool swapped;  // the arc runs from where the mouse ended to where it began
};
ArcCourse courseOf(const data::ArcPath &path);
void setCourse(data::ArcPath &path, ArcCourse course);

// Makes it run the other way round. The line ends of an Arc stay where they are on the page.
void SwapArcEnds(data::PageObject &arc);

} // namespace engine
