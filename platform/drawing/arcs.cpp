// Arcs, pies and chords: parts of an ellipse between two rays from the centre of its box.
#include "platform/drawing.h"
#include "platform/drawing/lines.h"
#include "platform/drawing/painter.h"
#include "platform/drawing/shapes.h"

namespace platform {

namespace {

enum class Closing { none, throughCentre, straight };

// Holds the arc's pixels in order and the line that closes it, and derives from them the areas for
// pen and brush. Only unbroken pens use outline(); drawBroken() walks the pixels one by one
// instead.
class ArcShape {
public:
    ArcShape(const Rect &box, Point start, Point end, Closing closing, const Rect &visible)
        : ellipse_(box, box.size()), sector_(box, start, end), closing_(closing), visible_(visible),
          arc_(sector_.inOrder(ellipse_.outline(box),
                               closing != Closing::none)) { // its sides run along the rays
        if (closing == Closing::none || arc_.empty()) return;
        // The way back starts at the arc's last pixel and ends at its first, so both lists
        // together form a closed path. A pie goes by the centre: in a box 11 wide, that is 5
        // pixels from the left edge.
        back_.push_back(arc_.back());
        if (closing == Closing::throughCentre)
            back_.push_back(box.topLeft() + Point{(box.width() - 1) / 2, (box.height() - 1) / 2});
        back_.push_back(arc_.front());
    }

    // No pixel of the ellipse's outline lies between the rays. There may be some behind it all the same.
    bool isThin() const { return arc_.empty(); }

    // All that an unbroken pen covers.
    Boxes outline(const Stroke &stroke) const {
        // A wide pen can reach into the visible area from a curve outside it, so the search is
        // widened by the pen's reach.
        const Boxes near(reachOf(visible_, stroke));
        const Boxes straight = back_.empty() ? Boxes() : sweep(pathOf(back_, stroke, visible_), stroke.width);
        if (!stroke.insideFrame || stroke.width == 1)
            return sweep(sector_.part(ellipse_.outline(near.bounds())), stroke.width) | straight;
        // A wide pen inside the frame covers the ring between the ellipse and one smaller by the
        // pen's width. The straight sides are cut to the ellipse, so that nothing sticks out.
        const Boxes ellipse = ellipse_.boxes(visible_);
        return sector_.part((ellipse - ellipse_.inner(stroke.width).boxes(visible_)) & near) |
               (straight & ellipse);
    }

    // What the brush fills, the outline's own pixels included.
    Boxes inside(const Stroke &stroke) const {
        if (closing_ == Closing::none) return {};
        const Boxes visible(visible_);
        if (stroke.nothing && closing_ == Closing::throughCentre) // pieces of one pie fit together
            return sector_.part(ellipse_.boxes(visible_) & visible);
        std::vector<Point> path = arc_;
        // The first point of back_ is the arc's last one and already in the path. back_ cannot be
        // empty here: drawArc lets a thin shape through only as a pie without a pen, which has
        // returned above.
        path.insert(path.end(), back_.begin() + 1, back_.end());
        const int count = static_cast<int>(path.size());
        return polygon(path, {&count, 1}, false, visible_) |
               sector_.part(ellipse_.outline(visible_) & visible);
    }

    void drawBroken(Painter &painter, const Stroke &stroke) const {
        // The count runs on from the arc into the closing line, so the dashes continue round the
        // corner instead of starting anew.
        unsigned position = 0;
        {
            BrokenLine line(painter, stroke);
            for (const Point pixel : arc_) line.add(pixel, position++);
        }
        strokeLine(painter, stroke, back_, position);
    }

private:
    // The constructor works out arc_ from ellipse_ and sector_, and members are initialised in
    // this order, so these two must stay ahead of it.
    RoundedBox ellipse_;
    Sector sector_;
    Closing closing_;
    Rect visible_;
    std::vector<Point> arc_;  // its pixels, from the first ray on
    std::vector<Point> back_; // the line from its end to its beginning
};

bool drawArc(DeviceContext handle, const char *call, const Rect &logical, Point start, Point end,
             Closing closing) {
    Context *context = findContext(handle);
    if (!context) return false;
    Rect box = inOrder(context->toSurface(logical));
    if (tooLargeToWalk(box)) return false;
    const Stroke stroke(*context);
    // Without a pen the shape is one pixel smaller at the right and at the bottom.
    if (stroke.nothing) {
        --box.right;
        --box.bottom;
    }
    // An empty box, like a painter with nothing to paint on below, counts as success; false is for
    // a stale context or a box too large.
    if (IsRectEmpty(box)) return true;
    Painter painter(*context, call, reachOf(box, stroke), context->state.penOperation);
    if (!painter) return true;
    const ArcShape shape(box, context->toSurface(start), context->toSurface(end), closing, painter.visible());
    // A pie without a pen goes on even if no outline pixel lies between its rays, since pixels
    // nearer the centre may.
    if (shape.isThin() && !(stroke.nothing && closing == Closing::throughCentre)) return true;

    const Boxes outline = stroke.nothing ? Boxes() : shape.outline(stroke);
    if (const std::optional<Ink> brush = selectedBrushInk(*context)) {
        // With an operation such as XOR, a pixel painted by both brush and pen would come out
        // wrong, so the outline is taken out of the fill. A wider pen that is not inside the frame
        // is painted over the full inside instead.
        const bool apart = stroke.width == 1 || stroke.insideFrame; // no pixel gets pen and brush
        painter.fill(apart ? shape.inside(stroke) - outline : shape.inside(stroke), *brush);
    }
    if (stroke.nothing) return true;
    if (stroke.dashes.empty())
        painter.fill(outline, *stroke.ink);
    else
        shape.drawBroken(painter, stroke);
    return true;
}

} // namespace

bool Arc(DeviceContext context, int left, int top, int right, int bottom, Point start, Point end) {
    noteCall(context, META_ARC, left, top, right, bottom, start.x, start.y, end.x, end.y);
    return drawArc(context, "Arc", {left, top, right, bottom}, start, end, Closing::none);
}

bool Pie(DeviceContext context, int left, int top, int right, int bottom, Point start, Point end) {
    noteCall(context, META_PIE, left, top, right, bottom, start.x, start.y, end.x, end.y);
    return drawArc(context, "Pie", {left, top, right, bottom}, start, end, Closing::throughCentre);
}

bool Chord(DeviceContext context, int left, int top, int right, int bottom, Point start, Point end) {
    noteCall(context, META_CHORD, left, top, right, bottom, start.x, start.y, end.x, end.y);
    return drawArc(context, "Chord", {left, top, right, bottom}, start, end, Closing::straight);
}

} // namespace platform
