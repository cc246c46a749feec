/*
 * Turns logical points into surface pixels and paints them with the selected pen. LineTo and
 * Polyline map their points and pass them to drawLine, which makes a Stroke and a Painter from the
 * context. strokeLine then sweeps a wide solid line as one shape, fills a thin solid one run by
 * run, or hands a broken one to BrokenLine pixel by pixel. The dash count travels by reference:
 * LineTo keeps it in the context's state, so the pattern carries on between calls, while Polyline
 * starts at 0.
 */
#include "platform/drawing/lines.h"

#include "platform/drawing.h"

#include <numeric>

namespace platform {

Rect reachOf(const Rect &box, const Stroke &stroke) {
    Rect reach = box;
    if (stroke.width > 1) InflateRect(reach, stroke.width, stroke.width);
    return reach;
}

Rect reachOf(std::span<const Point> points, const Stroke &stroke) {
    // The first point is read untested, so points must not be empty. Edges are inclusive until 1
    // is added at the end: (2,5) and (7,3) give 2, 3, 8, 6.
    Rect box{points[0].x, points[0].y, points[0].x, points[0].y};
    for (const Point &p : points)
        box = {std::min(box.left, p.x), std::min(box.top, p.y), std::max(box.right, p.x),
               std::max(box.bottom, p.y)};
    return reachOf({box.left, box.top, box.right + 1, box.bottom + 1}, stroke);
}

Boxes pathOf(std::span<const Point> points, const Stroke &stroke, const Rect &visible) {
    // A path pixel outside the visible part can still show once the pen's width is swept over it.
    const Rect near = reachOf(visible, stroke);
    std::vector<Rect> rows;
    for (size_t i = 1; i < points.size(); ++i)
        Line(points[i - 1], points[i]).eachRun(near, [&](const Rect &run) {
            for (int y = run.top; y < run.bottom; ++y) rows.push_back({run.left, y, run.right, y + 1});
        });
    // Added whether or not it is near, so rows is never empty, even for a single point.
    rows.push_back({points.back().x, points.back().y, points.back().x + 1, points.back().y + 1});
    return Boxes::fromRows(std::move(rows));
}

BrokenLine::BrokenLine(Painter &painter, const Stroke &stroke)
    : painter_(painter), stroke_(stroke),
      period_(std::accumulate(stroke.dashes.begin(), stroke.dashes.end(), 0u)) {}

void BrokenLine::add(Point pixel, unsigned position) {
    // Dashes grow with the pen. With width 2 and dashes 18 and 6, position 40 becomes 20, which is
    // past the 18 and leaves 2 in part 1, a gap. The loop stays inside the array because rest is
    // below the sum of all parts. Without dashes that sum is 0 and cannot divide, so strokeLine
    // calls this only for broken lines.
    int rest = static_cast<int>(position / static_cast<unsigned>(stroke_.width) % period_);
    size_t part = 0;
    while (rest >= stroke_.dashes[part]) rest -= stroke_.dashes[part++];
    const bool isGap = part % 2;
    const Rect box{pixel.x, pixel.y, pixel.x + 1, pixel.y + 1};
    if (stroke_.width > 1) {
        (isGap ? gaps_ : lines_).push_back(box);
        return;
    }
    // A thin pixel joins the waiting run at either end, as lines may go left or right. Another
    // row, another kind or a jump fills the run and starts a new one.
    if (isGap == runIsGap_ && box.top == run_.top && box.bottom == run_.bottom) {
        if (box.left == run_.right) return void(run_.right = box.right);
        if (box.right == run_.left) return void(run_.left = box.left);
    }
    fillRun();
    run_ = box;
    runIsGap_ = isGap;
}

void BrokenLine::fillRun() {
    if (const std::optional<Ink> &ink = runIsGap_ ? stroke_.gaps : stroke_.ink) painter_.fill(run_, *ink);
}

BrokenLine::~BrokenLine() {
    fillRun();
    if (stroke_.width == 1) return;
    const Boxes lines = sweep(Boxes::fromRows(std::move(lines_)), stroke_.width);
    painter_.fill(lines, *stroke_.ink);
    // Swept dashes and gaps overlap at their ends. Taking the lines away lets the dash win there
    // and keeps its pixels from being painted twice.
    if (stroke_.gaps)
        painter_.fill(sweep(Boxes::fromRows(std::move(gaps_)), stroke_.width) - lines, *stroke_.gaps);
}

void strokeLine(Painter &painter, const Stroke &stroke, std::span<const Point> points, unsigned &dashPixels) {
    // One fill for the whole path, so that segments overlapping at a joint are not combined twice
    // with what lies below.
    if (stroke.dashes.empty() && stroke.width > 1) {
        painter.fill(sweep(pathOf(points, stroke, painter.visible()), stroke.width), *stroke.ink);
        return;
    }
    BrokenLine broken(painter, stroke);
    for (size_t i = 1; i < points.size(); ++i) {
        const Line line(points[i - 1], points[i]);
        if (stroke.dashes.empty()) {
            line.eachRun(painter.visible(), [&](const Rect &run) { painter.fill(run, *stroke.ink); });
            continue;
        }
        // Steps count from the start of the segment, so skipping unseen ones does not shift the
        // dashes. The full length is added afterwards for the same reason.
        const Line::Steps steps = line.within(reachOf(painter.visible(), stroke));
        for (int64_t step = steps.first; step < steps.end; ++step)
            broken.add(line.pixel(step), dashPixels + static_cast<unsigned>(step));
        dashPixels += static_cast<unsigned>(line.pixels());
    }
}

namespace {

void drawLine(Context &context, const char *call, std::span<const Point> points, unsigned &dashPixels) {
    const Stroke stroke(context);
    if (stroke.nothing) return;
    Painter painter(context, call, reachOf(points, stroke), context.state.penOperation);
    strokeLine(painter, stroke, points, dashPixels);
}

} // namespace

bool LineTo(DeviceContext handle, int x, int y) {
    Context *context = noteCall(handle, META_LINETO, x, y);
    if (!context) return false;
    const Point points[] = {context->toSurface(context->state.position), context->toSurface(Point{x, y})};
    drawLine(*context, "LineTo", points, context->state.dashPixels);
    // Kept in logical units, and moved even when a null pen drew nothing.
    context->state.position = {x, y};
    return true;
}

bool Polyline(DeviceContext handle, std::span<const Point> logical) {
    Context *context = findContext(handle);
    if (!context || logical.size() < 2) return false;
    if (context->device) context->device->points(META_POLYLINE, logical, {});
    std::vector<Point> points;
    for (const Point &point : logical) points.push_back(context->toSurface(point));
    unsigned dashPixels = 0;
    drawLine(*context, "Polyline", points, dashPixels);
    return true;
}

void LineDDA(int x1, int y1, int x2, int y2, const std::function<void(int x, int y)> &pixel) {
    const Line line({tame(x1), tame(y1)}, {tame(x2), tame(y2)});
    for (int64_t i = 0; i < line.pixels(); ++i) {
        const Point at = line.pixel(i);
        pixel(at.x, at.y);
    }
}

ColorRef SetPixel(DeviceContext handle, int x, int y, ColorRef colour) {
    Context *context = noteCall(handle, META_SETPIXEL, x, y, colour);
    if (!context) return outsideClip;
    const Point at = context->toSurface(Point{x, y});
    const int operation = context->state.penOperation;
    Painter painter(*context, "SetPixel", {at.x, at.y, at.x + 1, at.y + 1}, operation);
    // The painter knows only the bounds of the clip; in a clip of several boxes the pixel can lie
    // between them.
    if (!painter || !context->clip().contains(at)) return outsideClip;
    const uint32_t pixel = context->pixel(colour);
    painter.fill(painter.visible(), Ink(context->format(), pixel, truthOfPenOperation(operation)));
    return colourOfPixel(context->format(), pixel);
}

ColorRef GetPixel(DeviceContext handle, int x, int y) {
    Context *context = findContext(handle);
    if (!context) return outsideClip;
    const Point at = context->toSurface(Point{x, y});
    if (context->device) PixelAccess(*context->surface, {at.x, at.y, at.x + 1, at.y + 1});
    return context->clip().contains(at)
               ? colourOfPixel(context->format(), context->surface->pixel(at.x, at.y))
               : outsideClip;
}

} // namespace platform
