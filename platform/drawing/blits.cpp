/*
 * Copies pixels from one context to another and moves pixels within one. BitBlt and StretchBlt
 * share copyBetween, which turns both logical rectangles into surface pixels; copyPicture then
 * clips the result and writes it row by row. The upper half of the 32-bit code is the truth table
 * that joins source, destination and brush; for SRCCOPY, 0x00CC0020, that is 0xCC. ScrollDC works
 * on sets of boxes instead and reports what the move laid bare.
 */
#include "platform/drawing/blits.h"

#include "platform/drawing.h"
#include "platform/drawing/painter.h"
#include "platform/regions.h"

namespace platform {

Stretch stretchBetween(const Context &context, const Rect &to, const Rect &from) {
    static constexpr Stretch::Join joins[] = {Stretch::byAnd, Stretch::byOr, Stretch::drop};
    // An axis is mirrored where just one of the two mapped sizes is negative, so -10 to -10 is a
    // plain copy. The stretch modes begin at STRETCH_ANDSCANS, which becomes index 0.
    return {inOrder(to), inOrder(from), (to.width() < 0) != (from.width() < 0),
            (to.height() < 0) != (from.height() < 0), joins[context.state.stretchMode - STRETCH_ANDSCANS]};
}

void copyPicture(Context &context, const char *call, const Surface &source, const Stretch &stretch,
                 const PixelConversion &conversion, uint32_t code, const Rect &limit) {
    Rect reach;
    if (IsRectEmpty(stretch.to) || IsRectEmpty(stretch.from) ||
        !IntersectRect(reach, SourceRows::available(source, stretch), limit))
        return;
    Surface &surface = *context.surface;
    const bool withinOne = &source == &surface;
    Painter painter(context, call, reach, code, {}, withinOne ? stretch.from : Rect{});
    if (!painter) return;
    std::optional<PixelAccess> reading;
    if (!withinOne) reading.emplace(source, stretch.from);

    // Stretching a surface into itself needs the source put aside; a plain copy only the right order.
    std::optional<Surface> aside;
    if (Rect common; withinOne && !stretch.plain() && IntersectRect(common, stretch.to, stretch.from)) {
        // Has the size of the whole source, so that the coordinates in the stretch stay valid,
        // though just the source rectangle is filled.
        aside = drawingData().makeSurface(source.size(), source.format());
        aside->copyFrom(source, Boxes(stretch.from));
    }

    const Boxes area = context.clip() & Boxes(reach);
    SourceRows rows(aside ? *aside : source, surface.format(), stretch, conversion, area.bounds());

    const auto table = static_cast<Truth>(code >> 16);
    const int dx = stretch.to.left - stretch.from.left, dy = stretch.to.top - stretch.from.top;
    // Moving down by 3, row 10 is written to row 13, which is also the source of row 16, so the
    // lowest rows must go first. Within the same rows this holds for a move to the right.
    const bool backwards = withinOne && (dy > 0 || (dy == 0 && dx > 0));
    std::optional<Pattern> pattern;
    // A table that ignores the pattern still gets one, of zeros, because joinRow takes one in any
    // case.
    if (table != truthSource)
        pattern.emplace(needsPattern(table) ? brushPattern(context, *context.state.brush)
                                            : Pattern(surface.format(), 0));
    // With dy == 0 a join reads a copy of the row, as it would otherwise write over source pixels
    // it still needs.
    eachRow(area, backwards, [&](int y, int left, int right) {
        const RowPart part = rowPart(surface.format(), left, right);
        if (!pattern) // moves bytes as if copied first
            copyRow(surface, y, part, rows.row(y, left, right));
        else
            joinRow(surface, y, part,
                    withinOne && dy == 0 ? rows.copyOfRow(y, left, right) : rows.row(y, left, right),
                    *pattern, table);
        painter.count(right - left);
    });
    if (aside) drawingData().keepMemory(std::move(*aside));
}

namespace {

// Sizes are mapped corner by corner, each by its own context.
bool copyBetween(const char *call, DeviceContext handle, const Rect &to, DeviceContext sourceHandle,
                 const Rect &from, uint32_t code) {
    // Comes before the lookup of the source, so such a code works without a source context.
    if (!needsSource(static_cast<Truth>(code >> 16)))
        return PatBlt(handle, to.left, to.top, to.width(), to.height(), code);
    Context *context = findContext(handle);
    const Context *source = findContext(sourceHandle);
    if (!context || !source) return false;
    if (context->device)
        context->device->copy(to, *source->surface, source->toSurface(from), code, context->state.text,
                              context->state.background);
    const PixelConversion conversion{context->pixel(context->state.text),
                                     context->pixel(context->state.background),
                                     source->pixel(source->state.background), &drawingData().display};
    const Stretch stretch = stretchBetween(*context, context->toSurface(to), source->toSurface(from));
    copyPicture(*context, call, *source->surface, stretch, conversion, code);
    return true;
}

} // namespace

// The same logical size may give different pixel sizes in the two contexts, and then this call
// stretches too.
bool BitBlt(DeviceContext context, int x, int y, int width, int height, DeviceContext source, int sourceX,
            int sourceY, uint32_t code) {
    return copyBetween("BitBlt", context, boxAt(x, y, width, height), source,
                       boxAt(sourceX, sourceY, width, height), code);
}

bool StretchBlt(DeviceContext context, int x, int y, int width, int height, DeviceContext source, int sourceX,
                int sourceY, int sourceWidth, int sourceHeight, uint32_t code) {
    return copyBetween("StretchBlt", context, boxAt(x, y, width, height), source,
                       boxAt(sourceX, sourceY, sourceWidth, sourceHeight), code);
}

bool ScrollDC(DeviceContext handle, int dx, int dy, const Rect *scroll, const Rect *clip, Region uncovered,
              Rect *box) {
    Context *context = findContext(handle);
    if (!context) return false;
    const Mapping &mapping = context->state.mapping;
    // A distance is scaled by the extents alone, without the origins.
    const int right = scaled(dx, mapping.viewportExtent.width, mapping.windowExtent.width);
    const int down = scaled(dy, mapping.viewportExtent.height, mapping.windowExtent.height);

    // A pixel moves when it lies in here before and after.
    Boxes area = context->clip();
    for (const Rect *limit : {scroll, clip})
        if (limit) area &= Boxes(inOrder(context->toSurface(*limit)));
    Boxes moved = area;
    // With an area from 0 to 100 and a move of 10 to the right, 10 to 100 is moved and 0 to 10 is
    // the rest.
    moved.move(right, down);
    moved &= area;
    {
        Painter painter(*context, "ScrollDC", area.bounds());
        copyArea(*context->surface, moved, *context->surface, right, down);
        for (const Rect &part : moved.list()) painter.count(int64_t{part.width()} * part.height());
    }

    Boxes rest = area - moved;
    // From pixels of the surface to device coordinates, in which the region is handed out, while
    // the box is logical. The box is read first because the boxes are then moved away.
    rest.move(-context->area.origin.x, -context->area.origin.y);
    if (box) *box = rest.empty() ? Rect{} : inOrder(mapping.toLogical(rest.bounds()));
    if (uncovered) setRegionBoxes(uncovered, std::move(rest));
    return true;
}

} // namespace platform
