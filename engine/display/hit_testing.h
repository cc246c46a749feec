// What lies at a point of a page.
//
// Objects are asked from the front to the back, as they are painted: those that are drawn straight into the
// window first, the page before its background. Points count as hit that are up to two pixels away from a
// line.
#pragma once

#include "engine/books/page_geometry.h"
#include "engine/books/pages.h"

#include <cstdint>
#include <span>

namespace engine {

struct ObjectHit {
    ObjectId object;           // no group; in a text perhaps a hotword
    ObjectId holder;           // the outermost group that holds it, or the field of a hotword
    bool onBackground = false; // where they lie: on the background of the page
    PageRect bounds;           // of the object

    // What the mouse does to a button or a text, so that nobody needs to ask the object at each move.
    bool isEnabled = true;
    bool isActivated = false, isList = false, isOnScrollBar = false;           // a text
    bool isOutOfTab = false, looksPressedWhenHeld = false, isInverted = false; // a button
};

struct HitSearch {
    explicit HitSearch(PagePoint point);

    PagePoint point;
    int reach, farthest;   // from a line without a width, and from the bounds of any object; page units
    bool asAuthor = false; // also what readers don't see
    ObjectHit hit;
};

// What pages and backgrounds answer to `hitTest`: whether something was hit, with the details in `hit`.
bool ObjectAtPoint(LayerRequest layer, PagePoint point, ObjectHit *hit);

// Whether the point hits this one object. The object then stands in `hit`.
bool HitTestObject(HitSearch &search, data::PageObject &object);

// ---- For classes ----

// A class that isn't hit anywhere in its bounds has a function of its own; its line stands in
// hit_testing.cpp. The point is in or near the bounds when it is called.
using HitFunction = bool (*)(HitSearch &search, data::PageObject &object);

bool isNearLine(PagePoint from, PagePoint to, PagePoint point, int reach);
bool PointInPolygon(PagePoint point, std::span<const PagePoint> corners, int reach);
bool PointInEllipse(const platform::Rect &box, platform::Point point); // pixels

} // namespace engine
