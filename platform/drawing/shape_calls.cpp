/*
 * Draws rectangles, ellipses, rounded rectangles and polygons with the pen and brush of a context.
 * The public calls hand their logical arguments on for recording, and drawRounded and drawPolygons
 * map them to the surface and paint through a Painter. The pen's width, dashes and operation
 * decide how outline and inside are kept apart: as sets of boxes, row by row, or by painting the
 * line over the brush.
 */
#include "platform/drawing.h"
#include "platform/drawing/lines.h"
#include "platform/drawing/painter.h"
#include "platform/drawing/shapes.h"

namespace platform {

namespace {

// A pen that replaces what is there may simply draw over the inside; any other must not meet the brush.
bool covers(const Stroke &stroke, const Context &context) {
    // A broken line doesn't count as covering even when it copies, since the brush could show in
    // its gaps.
    return stroke.dashes.empty() && context.state.penOperation == R2_COPYPEN;
}

// ---- Rectangles, ellipses, rounded rectangles ----

void fill(Painter &painter, const Interval &row, int top, int bottom, const Ink &ink) {
    painter.fill(Rect{row.left, top, row.right, bottom}, ink);
}

// Only the curved rows are taken singly, and only where they are visible, so a huge shape costs no
// more than the view. With a top of 0, a bottom of 100 and 20 curved rows, rows 0 to 19 and 80 to
// 99 go singly and 20 to 79 as one box.
void fillShape(Painter &painter, const RoundedBox &shape, const Ink &ink) {
    const Rect &box = shape.box(), &visible = painter.visible();
    // The rows between the corners are one box.
    const int upper = box.top + shape.curvedRows(), lower = std::max(upper, box.bottom - shape.curvedRows());
    for (int y = std::max(box.top, visible.top); y < std::min(upper, visible.bottom); ++y)
        fill(painter, shape.row(y), y, y + 1, ink);
    painter.fill(Rect{box.left, upper, box.right, lower}, ink);
    for (int y = std::max(lower, visible.top); y < std::min(box.bottom, visible.bottom); ++y)
        fill(painter, shape.row(y), y, y + 1, ink);
}

// The outline lies inside the box, the brush within it, and no pixel gets both.
void drawFramed(Painter &painter, const RoundedBox &shape, const Stroke &stroke,
                const std::optional<Ink> &brush) {
    const RoundedBox inner = shape.inner(stroke.width);
    const auto draw = [&](int top, int bottom) {
        // Both intervals are taken from the top row alone, so a call for several rows is right
        // only if they are all alike.
        const Interval all = shape.row(top),
                       within = stroke.width == 1 ? shape.rowWithin(top) : inner.row(top);
        // Here the pen takes the whole row, as in the upper and lower sides of the frame.
        if (within.empty()) {
            fill(painter, all, top, bottom, *stroke.ink);
            return;
        }
        fill(painter, {all.left, within.left}, top, bottom, *stroke.ink);
        fill(painter, {within.right, all.right}, top, bottom, *stroke.ink);
        if (brush) fill(painter, within, top, bottom, *brush);
    };
    // Rows that are far from the corners and from the frame's upper and lower sides are all alike.
    const int ends = std::max(shape.curvedRows(), stroke.width) + 1;
    const int top = shape.box().top, bottom = shape.box().bottom;
    // A box 100 high with square corners and a pen of 3 has ends of 4: rows 0 to 3 and 96 to 99 go
    // singly, 4 to 95 at once. In a box 6 high, upper and lower both become 4, so no row is
    // painted twice.
    const int upper = std::min(top + ends, bottom), lower = std::max(upper, bottom - ends);
    for (int y = std::max(top, painter.visible().top); y < std::min(upper, painter.visible().bottom); ++y)
        draw(y, y + 1);
    if (upper < lower) draw(upper, lower);
    for (int y = std::max(lower, painter.visible().top); y < std::min(bottom, painter.visible().bottom); ++y)
        draw(y, y + 1);
}

// False means only that the handle has no context. An empty box, or a painter with nothing to do,
// still counts as success.
bool drawRounded(DeviceContext handle, const char *call, const Rect &logical, Size corner) {
    Context *context = findContext(handle);
    if (!context) return false;
    Rect box = inOrder(context->toSurface(logical));
    const Stroke stroke(*context);
    // Without a pen the shape loses its last column and row: a box from 0 to 10 is filled from 0
    // to 9. This must follow inOrder, which settles which sides are right and bottom.
    if (stroke.nothing) {
        --box.right;
        --box.bottom;
    }
    if (IsRectEmpty(box)) return true;
    const RoundedBox shape(box, corner);
    Painter painter(*context, call, reachOf(box, stroke), context->state.penOperation);
    if (!painter) return true;
    const std::optional<Ink> brush = selectedBrushInk(*context);
    if (stroke.nothing) {
        if (brush) fillShape(painter, shape, *brush);
    } else if (!stroke.dashes.empty() && !tooLargeToWalk(box)) {
        // The outline is taken for the whole box and not just the visible part, because the dashes
        // are counted along it and would shift with the view. A box too large to walk falls
        // through to the branches below and gets an unbroken line.
        const Boxes outline = shape.outline(box), inside = shape.boxes(painter.visible());
        if (brush) painter.fill(stroke.width == 1 ? inside - outline : inside, *brush);
        BrokenLine line(painter, stroke);
        unsigned position = 0;
        for (const Point pixel : Sector(box, box.topLeft(), box.topLeft()).inOrder(outline))
            line.add(pixel, position++);
    } else if (stroke.width > 1 && !stroke.insideFrame) {
        // The brush comes first, so that the wide line lies on top of it. The outline is gathered
        // from somewhat beyond the visible part, as a line whose middle is out of view can still
        // reach in.
        if (brush) fillShape(painter, shape, *brush);
        const Boxes outline = shape.outline(reachOf(painter.visible(), stroke));
        painter.fill(sweep(outline, stroke.width), *stroke.ink);
    } else {
        drawFramed(painter, shape, stroke, brush);
    }
    return true;
}

} // namespace

bool Rectangle(DeviceContext context, int left, int top, int right, int bottom) {
    noteCall(context, META_RECTANGLE, left, top, right, bottom);
    return drawRounded(context, "Rectangle", {left, top, right, bottom}, {0, 0});
}

bool Ellipse(DeviceContext context, int left, int top, int right, int bottom) {
    noteCall(context, META_ELLIPSE, left, top, right, bottom);
    return drawRounded(context, "Ellipse", {left, top, right, bottom},
                       {farthest, farthest}); // corners are at most as large as the box
}

bool RoundRect(DeviceContext handle, int left, int top, int right, int bottom, int cornerWidth,
               int cornerHeight) {
    // The call is noted with its logical corner sizes. The context is needed here already, because
    // its mapping turns them into pixels; their signs don't matter.
    const Context *context =
        noteCall(handle, META_ROUNDRECT, left, top, right, bottom, cornerWidth, cornerHeight);
    if (!context) return false;
    const Mapping &mapping = context->state.mapping;
    return drawRounded(
        handle, "RoundRect", {left, top, right, bottom},
        {mapping.widthToDevice(std::abs(cornerWidth)), mapping.heightToDevice(std::abs(cornerHeight))});
}

// ---- Polygons ----

namespace {

// The counts are checked before anything is recorded or drawn. Counts of 3 and 4 need 7 points:
// with 6 the call fails, with 9 the last two are ignored. A count below 2, or no counts at all,
// fails too.
bool drawPolygons(DeviceContext handle, const char *call, uint16_t function, std::span<const Point> logical,
                  std::span<const int> counts) {
    Context *context = findContext(handle);
    size_t needed = 0;
    for (const int count : counts) {
        if (count < 2) return false;
        needed += static_cast<size_t>(count);
    }
    if (!context || needed == 0 || needed > logical.size()) return false;
    if (context->device) context->device->points(function, logical.first(needed), counts);
    std::vector<Point> points;
    for (const Point &point : logical.first(needed)) points.push_back(context->toSurface(point));

    const Stroke stroke(*context);
    Painter painter(*context, call, reachOf(points, stroke), context->state.penOperation);
    if (!painter) return true;

    std::vector<std::vector<Point>> outlines;
    size_t first = 0;
    for (const int count : counts) {
        const auto begin = points.begin() + static_cast<std::ptrdiff_t>(first);
        // Repeating the first point closes the outline, so a triangle becomes a line of 4 points.
        // The points themselves stay unclosed for the filling below.
        outlines.emplace_back(begin, begin + count).push_back(*begin);
        first += static_cast<size_t>(count);
    }
    // Where pen and brush must not meet, the outline is one set of pixels; else its lines go over the inside.
    const bool apart = !stroke.nothing && !covers(stroke, *context);
    std::vector<Boxes> lines;
    for (const auto &line : outlines)
        if (apart) lines.push_back(sweep(pathOf(line, stroke, painter.visible()), stroke.width));
    // Joined into one set, a pixel where lines cross or meet is painted once. With an operation
    // such as XOR, a second time would undo the first.
    const Boxes outline = Boxes::join(std::move(lines));

    if (const std::optional<Ink> brush = selectedBrushInk(*context)) {
        const bool winding = context->state.fillMode == WINDING;
        // All polygons are filled in one go, so under the alternate rule one that lies within
        // another leaves a hole.
        const Boxes inside = polygon(points, counts, winding, painter.visible());
        painter.fill(apart ? inside - outline : inside, *brush);
    }
    if (stroke.nothing) return true;
    if (apart && stroke.dashes.empty()) {
        painter.fill(outline, *stroke.ink);
        return true;
    }
    // What remains are pens that cover the inside, and broken lines, which must be followed point
    // by point. The dash count runs on around the corners of a polygon and starts anew with the
    // next.
    for (const auto &line : outlines) {
        unsigned dashPixels = 0;
        strokeLine(painter, stroke, line, dashPixels);
    }
    return true;
}

} // namespace

bool Polygon(DeviceContext context, std::span<const Point> points) {
    const int count = static_cast<int>(points.size());
    return drawPolygons(context, "Polygon", META_POLYGON, points, {&count, 1});
}

bool PolyPolygon(DeviceContext context, std::span<const Point> points, std::span<const int> counts) {
    return drawPolygons(context, "PolyPolygon", META_POLYPOLYGON, points, counts);
}

} // namespace platform
