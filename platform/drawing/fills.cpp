/*
 * Fills, frames and inverts rectangles and regions, floods areas and does pattern copies without a
 * source. A public call usually first tells the device attached to its context, if there is one,
 * in logical units. It then maps the shape to surface units and fills it through a Painter with an
 * Ink that holds colour or pattern and the raster operation. The helpers expect boxes that are
 * mapped already, so mapping must happen exactly once, before them. An unknown context makes a
 * call return false, while a painter that has nothing to do still counts as success.
 */
#include "platform/drawing.h"
#include "platform/drawing/painter.h"
#include "platform/regions.h"

namespace platform {

namespace {

// The brush lies down plainly here, whatever the pen operation says.
bool fillPlainly(DeviceContext handle, const char *call, Brush brush, std::span<const Rect> boxes) {
    // False means an unknown context or brush. A brush that yields no ink paints nothing, but the
    // call succeeds.
    Context *context = findContext(handle);
    const BrushData *data = findObject<BrushData>(brush);
    if (!context || !data) return false;
    Rect reach;
    for (const Rect &box : boxes) UnionRect(reach, reach, box);
    Painter painter(*context, call, reach, PATCOPY);
    if (!painter) return true;
    if (const std::optional<Ink> ink = brushInk(*context, *data))
        for (const Rect &box : boxes) painter.fill(box, *ink);
    return true;
}

bool invert(DeviceContext handle, const char *call, std::span<const Rect> boxes,
            const Pattern *mask = nullptr) {
    // Boxes must not overlap: a pixel in two of them would be inverted twice and look untouched.
    // For the same reason a second call with the same boxes and mask takes the first one back. The
    // mask limits which pixels are inverted.
    Context *context = findContext(handle);
    if (!context) return false;
    Rect reach;
    for (const Rect &box : boxes) UnionRect(reach, reach, box);
    Painter painter(*context, call, reach, DSTINVERT);
    if (!painter) return true;
    const Ink ink(context->format(), Pattern(context->format(), 0), truthInvert, mask);
    for (const Rect &box : boxes) painter.fill(box, ink);
    return true;
}

// The border of a box, each pixel once.
std::array<Rect, 4> borderOf(const Rect &box, int width, int height) {
    // The upper and lower strips take the corners, the side strips only the rows between. A box
    // (0, 0, 10, 6) with width 2 and height 1 gives (0, 0, 10, 1), (0, 1, 2, 5), (8, 1, 10, 5) and
    // (0, 5, 10, 6). The limits keep strips apart in small boxes: at 3 across and width 2, left
    // and right are both 2, so the sides take 2 columns and 1.
    const int left = std::min(box.left + width, box.right), right = std::max(left, box.right - width);
    const int top = std::min(box.top + height, box.bottom), bottom = std::max(top, box.bottom - height);
    return {Rect{box.left, box.top, box.right, top}, Rect{box.left, top, left, bottom},
            Rect{right, top, box.right, bottom}, Rect{box.left, bottom, box.right, box.bottom}};
}

// A region's boxes stand in logical units here. Corners are mapped one by one, so neighbours still meet.
std::vector<Rect> mappedBoxes(DeviceContext handle, Region region) {
    // An unknown context or region gives an empty list, just as an empty region does, so callers
    // test the region themselves. A mapping that mirrors exchanges edges, hence `inOrder`.
    const Context *context = findContext(handle);
    const Boxes *boxes = regionBoxes(region);
    std::vector<Rect> mapped;
    if (context && boxes)
        for (const Rect &box : boxes->list()) mapped.push_back(inOrder(context->toSurface(box)));
    return mapped;
}

// The set with all pixels that are so close to it.
Boxes grown(const Boxes &boxes, int width, int height) {
    // Width is done in one go, height in growing steps. After r rows either way a single pixel has
    // become 2r + 1 rows high, so copies moved by up to that much still touch. A height of 5 takes
    // the steps 1, 3 and 1 instead of five single ones.
    Boxes all = boxes.widened(-width, width);
    for (int reached = 0, step; reached < height; reached += step) {
        step = std::min(2 * reached + 1, height - reached); // leaves no gap
        Boxes above = all, below = all;
        above.move(0, -step);
        below.move(0, step);
        all |= above | below;
    }
    return all;
}

} // namespace

bool FillRect(DeviceContext handle, const Rect &box, Brush brush) {
    const Context *context = findContext(handle);
    if (!context) return false;
    // The device gets the box as the caller gave it; the surface gets the mapped one below.
    if (const BrushData *data = findObject<BrushData>(brush); data && context->device)
        context->device->fill(*context, {&box, 1}, *data);
    const Rect mapped = context->toSurface(box);
    return fillPlainly(handle, "FillRect", brush, {&mapped, 1});
}

bool FrameRect(DeviceContext handle, const Rect &box, Brush brush) {
    const Context *context = findContext(handle);
    if (!context) return false;
    if (const BrushData *data = findObject<BrushData>(brush); data && context->device)
        context->device->fill(*context, borderOf(box, 1, 1), *data);
    // The frame is one logical unit thick, but a mapping that shrinks could round that to 0, and
    // the frame would vanish; so it is at least one pixel.
    const Mapping &mapping = context->state.mapping;
    return fillPlainly(handle, "FrameRect", brush,
                       borderOf(context->toSurface(box), std::max(1, mapping.widthToDevice(1)),
                                std::max(1, mapping.heightToDevice(1))));
}

bool InvertRect(DeviceContext handle, const Rect &box) {
    // Noted as a PatBlt with DSTINVERT, which has the same effect on the box.
    const Context *context =
        noteCall(handle, META_PATBLT, box.left, box.top, box.width(), box.height(), DSTINVERT);
    if (!context) return false;
    const Rect mapped = context->toSurface(box);
    return invert(handle, "InvertRect", {&mapped, 1});
}

bool DrawFocusRect(DeviceContext handle, const Rect &logical) {
    const Context *context = findContext(handle);
    if (!context) return false;
    // Every second pixel, counted from the rectangle's own corner: so it can be taken off after scrolling.
    const Rect box = context->toSurface(logical);
    // The cell is a chessboard tied to the box's corner, with a border of one pixel whatever the
    // mapping. As `borderOf` gives corners once, drawing the same rectangle again restores every
    // pixel.
    Pattern::Cell cell;
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 8; ++x) cell[y][x] = (x + y) % 2 ? 0 : ~0u;
    const Pattern dots(context->format(), cell, box.topLeft());
    return invert(handle, "DrawFocusRect", borderOf(box, 1, 1), &dots);
}

// ---- Regions ----

namespace {

void noteRegion(DeviceContext handle, uint16_t function, Region region, Brush brush = {}, Size size = {}) {
    // Does nothing when there is no device or the region is unknown; the callers find out about
    // failure on their own.
    const Context *context = findContext(handle);
    const RegionData *data = findObject<RegionData>(region);
    if (context && context->device && data)
        context->device->region(function, *data, findObject<BrushData>(brush), size);
}

} // namespace

bool FillRgn(DeviceContext context, Region region, Brush brush) {
    noteRegion(context, META_FILLREGION, region, brush);
    return regionBoxes(region) && fillPlainly(context, "FillRgn", brush, mappedBoxes(context, region));
}

bool PaintRgn(DeviceContext handle, Region region) {
    noteRegion(handle, META_PAINTREGION, region);
    // Paints with the brush that is selected in the context, passed on by its number so that it
    // takes the same way as a brush given by the caller.
    const Context *context = findContext(handle);
    return context && regionBoxes(region) &&
           fillPlainly(handle, "PaintRgn", Brush(context->state.brush->number), mappedBoxes(handle, region));
}

bool InvertRgn(DeviceContext context, Region region) {
    noteRegion(context, META_INVERTREGION, region);
    return regionBoxes(region) && invert(context, "InvertRgn", mappedBoxes(context, region));
}

bool FrameRgn(DeviceContext handle, Region region, Brush brush, int width, int height) {
    noteRegion(handle, META_FRAMEREGION, region, brush, {width, height});
    const Context *context = findContext(handle);
    if (!context || !regionBoxes(region)) return false;
    // The mapped boxes become one set first, so that no frame is drawn along the seams between
    // them.
    std::vector<Boxes> parts;
    for (const Rect &box : mappedBoxes(handle, region)) parts.emplace_back(box);
    const Boxes all = Boxes::join(std::move(parts));
    // The frame is what lies that close to a pixel outside.
    const Mapping &mapping = context->state.mapping;
    // A ring of one pixel around the bounds is enough outside, since whatever lies near the outer
    // edge is nearest to that ring. Holes belong to the outside too and get their own frame. For a
    // square from 0 to 10 and width 2, the ring's columns -1 and 10 grow over columns 0, 1, 8 and
    // 9.
    Rect around = all.bounds();
    InflateRect(around, 1, 1);
    const Boxes frame = all & grown(Boxes(around) - all, std::max(1, mapping.widthToDevice(std::abs(width))),
                                    std::max(1, mapping.heightToDevice(std::abs(height))));
    return fillPlainly(handle, "FrameRgn", brush, frame.list());
}

// ---- What can be reached from a point ----

namespace {

// The pixels that a fill from `start` reaches within a box; `fillable` looks at one pixel.
template<class Fillable>
Boxes reached(const Rect &within, Point start, Fillable fillable) {
    // One flag for each pixel of the box. `isNew` turns coordinates into an index without testing
    // them, so `start` and whatever else is asked must lie within the box.
    std::vector<bool> seen(static_cast<size_t>(within.width()) * static_cast<size_t>(within.height()));
    const auto isNew = [&](int x, int y) {
        return !seen[static_cast<size_t>(y - within.top) * static_cast<size_t>(within.width()) +
                     static_cast<size_t>(x - within.left)] &&
               fillable(x, y);
    };
    std::vector<Rect> rows;
    std::vector<Point> seeds = {start};
    while (!seeds.empty()) {
        const Point seed = seeds.back();
        seeds.pop_back();
        // A seed may have been swallowed by another run since it was pushed.
        if (!isNew(seed.x, seed.y)) continue;
        int left = seed.x, right = seed.x + 1;
        while (left > within.left && isNew(left - 1, seed.y)) --left;
        while (right < within.right && isNew(right, seed.y)) ++right;
        const auto row = seen.begin() + static_cast<std::ptrdiff_t>(seed.y - within.top) * within.width();
        // The whole run is marked before its neighbours are looked at, so the search ends even
        // when areas close into a ring.
        std::fill(row + (left - within.left), row + (right - within.left), true);
        rows.push_back({left, seed.y, right, seed.y + 1});
        // Only the pixels straight above and below the run are looked at, so the fill does not
        // slip through diagonal gaps.
        for (const int y : {seed.y - 1, seed.y + 1}) {
            if (y < within.top || y >= within.bottom) continue;
            // One seed for a run is enough, as it spreads left and right by itself. If pixels 1, 2
            // and 4 of the next row can be filled, 1 and 4 become seeds.
            for (int x = left; x < right; ++x) // the first of each run
                if (isNew(x, y) && (x == left || !isNew(x - 1, y))) seeds.push_back({x, y});
        }
    }
    return Boxes::fromRows(std::move(rows));
}

} // namespace

bool ExtFloodFill(DeviceContext handle, int x, int y, ColorRef colour, int kind) {
    Context *context = kind == FLOODFILLBORDER ? noteCall(handle, META_FLOODFILL, x, y, colour)
                                               : noteCall(handle, META_EXTFLOODFILL, x, y, colour, kind);
    if (!context) return false;
    const Point start = context->toSurface(Point{x, y});
    const Boxes &clip = context->clip();
    const Surface &surface = *context->surface;
    const uint32_t pixel = context->pixel(colour);
    // FLOODFILLSURFACE spreads over pixels of the given colour, the border kind over pixels of any
    // other colour. The clip is part of the test because its bounds may hold more than the clip
    // itself.
    const auto fillable = [&](int px, int py) {
        return (surface.pixel(px, py) == pixel) == (kind == FLOODFILLSURFACE) && clip.contains({px, py});
    };
    // The clip is asked first, so no pixel outside it is read; this also gives `reached` the start
    // within its box that it needs.
    if (!clip.contains(start) || !fillable(start.x, start.y)) return false;
    Painter painter(*context, "FloodFill", clip.bounds(), PATCOPY); // from now on without a caret
    // The reached set is complete before the first pixel is painted, so the new colour cannot
    // mislead the search.
    if (const std::optional<Ink> ink = brushInk(*context, *context->state.brush))
        painter.fill(reached(clip.bounds(), start, fillable), *ink);
    return true;
}

// ---- Copies without a source ----

bool PatBlt(DeviceContext handle, int x, int y, int width, int height, uint32_t code) {
    Context *context = findContext(handle);
    // Bits 16 and up of a raster code hold the truth table: PATCOPY, 0x00F00021, gives 0xF0.
    // Tables that use a source are refused before the call is noted.
    const auto table = static_cast<Truth>(code >> 16);
    if (!context || needsSource(table)) return false;
    noteCall(handle, META_PATBLT, x, y, width, height, code);
    Painter painter(*context, "PatBlt", inOrder(context->toSurface(boxAt(x, y, width, height))), code);
    if (!painter) return true;
    // Operations such as BLACKNESS or DSTINVERT do not depend on the brush, so they work even with
    // one that yields no ink. The others paint nothing then.
    if (!needsPattern(table))
        painter.fill(painter.visible(), Ink(context->format(), 0, table));
    else if (const std::optional<Ink> ink = brushInk(*context, *context->state.brush, table))
        painter.fill(painter.visible(), *ink);
    return true;
}

} // namespace platform
