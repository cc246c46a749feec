#include "platform/drawing.h"
#include "platform/drawing/painter.h"
#include "platform/regions.h"

namespace platform {

namespace {

// The brush lies down plainly here, whatever the pen operation says.
bool fillPlainly(DeviceContext handle, const char *call, Brush brush, std::span<const Rect> boxes) {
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
    const int left = std::min(box.left + width, box.right), right = std::max(left, box.right - width);
    const int top = std::min(box.top + height, box.bottom), bottom = std::max(top, box.bottom - height);
    return {Rect{box.left, box.top, box.right, top}, Rect{box.left, top, left, bottom},
            Rect{right, top, box.right, bottom}, Rect{box.left, bottom, box.right, box.bottom}};
}

// A region's boxes stand in logical units here. Corners are mapped one by one, so neighbours still meet.
std::vector<Rect> mappedBoxes(DeviceContext handle, Region region) {
    const Context *context = findContext(handle);
    const Boxes *boxes = regionBoxes(region);
    std::vector<Rect> mapped;
    if (context && boxes)
        for (const Rect &box : boxes->list()) mapped.push_back(inOrder(context->toSurface(box)));
    return mapped;
}

// The set with all pixels that are so close to it.
Boxes grown(const Boxes &boxes, int width, int height) {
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
    const Rect mapped = context->toSurface(box);
    return fillPlainly(handle, "FillRect", brush, {&mapped, 1});
}

bool FrameRect(DeviceContext handle, const Rect &box, Brush brush) {
    const Context *context = findContext(handle);
    if (!context) return false;
    const Mapping &mapping = context->state.mapping;
    return fillPlainly(handle, "FrameRect", brush,
                       borderOf(context->toSurface(box), std::max(1, mapping.widthToDevice(1)),
                                std::max(1, mapping.heightToDevice(1))));
}

bool InvertRect(DeviceContext handle, const Rect &box) {
    const Context *context = findContext(handle);
    if (!context) return false;
    const Rect mapped = context->toSurface(box);
    return invert(handle, "InvertRect", {&mapped, 1});
}

bool DrawFocusRect(DeviceContext handle, const Rect &logical) {
    const Context *context = findContext(handle);
    if (!context) return false;
    // Every second pixel, counted from the rectangle's own corner: so it can be taken off after scrolling.
    const Rect box = context->toSurface(logical);
    Pattern::Cell cell;
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 8; ++x) cell[y][x] = (x + y) % 2 ? 0 : ~0u;
    const Pattern dots(context->format(), cell, box.topLeft());
    return invert(handle, "DrawFocusRect", borderOf(box, 1, 1), &dots);
}

// ---- Regions ----

bool FillRgn(DeviceContext context, Region region, Brush brush) {
    return regionBoxes(region) && fillPlainly(context, "FillRgn", brush, mappedBoxes(context, region));
}

bool PaintRgn(DeviceContext handle, Region region) {
    const Context *context = findContext(handle);
    return context && regionBoxes(region) &&
           fillPlainly(handle, "PaintRgn", Brush(context->state.brush->number), mappedBoxes(handle, region));
}

bool InvertRgn(DeviceContext context, Region region) {
    return regionBoxes(region) && invert(context, "InvertRgn", mappedBoxes(context, region));
}

bool FrameRgn(DeviceContext handle, Region region, Brush brush, int width, int height) {
    const Context *context = findContext(handle);
    if (!context || !regionBoxes(region)) return false;
    std::vector<Boxes> parts;
    for (const Rect &box : mappedBoxes(handle, region)) parts.emplace_back(box);
    const Boxes all = Boxes::join(std::move(parts));
    // The frame is what lies that close to a pixel outside.
    const Mapping &mapping = context->state.mapping;
    Rect around = all.bounds();
    InflateRect(around, 1, 1);
    const Boxes frame = all & grown(Boxes(around) - all, std::max(1, mapping.widthToDevice(std::abs(width))),
                                    std::max(1, mapping.heightToDevice(std::abs(height))));
    return fillPlainly(handle, "FrameRgn", brush, frame.list());
}

// ---- Copies without a source ----

bool PatBlt(DeviceContext handle, int x, int y, int width, int height, uint32_t code) {
    Context *context = findContext(handle);
    const auto table = static_cast<Truth>(code >> 16);
    if (!context || needsSource(table)) return false;
    Painter painter(*context, "PatBlt", inOrder(context->toSurface(boxAt(x, y, width, height))), code);
    if (!painter) return true;
    if (!needsPattern(table))
        painter.fill(painter.visible(), Ink(context->format(), 0, table));
    else if (const std::optional<Ink> ink = brushInk(*context, *context->state.brush, table))
        painter.fill(painter.visible(), *ink);
    return true;
}

} // namespace platform
