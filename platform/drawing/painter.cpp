/*
 * Prepares a context's surface for painting and turns the selected brush and pen into inks. A
 * Painter limits the work to the clip's bounds and holds access to the surface for its lifetime;
 * its destructor reports to the device and the log. The brush functions build 8 x 8 patterns in
 * the surface's pixel format from the colours in the state, and Stroke does the like for a pen,
 * adding its width and dashes.
 */
#include "platform/drawing/painter.h"

namespace platform {

Painter::Painter(Context &context, const char *call, const Rect &reach, uint32_t operation,
                 std::string_view text, const Rect &reads)
    : context_(context), call_(call), operation_(operation), text_(text),
      tellsBoxes_(context.device && context.device->takesBoxes()) {
    const Boxes &clip = context.clip();
    IntersectRect(visible_, reach, clip.bounds());
    // With a single box the bounds are the clip itself; otherwise parts of visible_ may lie
    // outside it.
    oneBox_ = clip.list().size() == 1;
    // access_ then stays empty, which the destructor checks before it tells the device of boxes.
    if (!*this) return;
    Rect touched;
    // Pixels that are only read must be covered by the access too.
    UnionRect(touched, visible_, reads);
    access_.emplace(*context.surface, touched);
}

// A shape of so many boxes is none that would be simpler than its pixels.
void Painter::note(const Rect &part, const Ink &ink) {
    constexpr size_t most = 16;
    // A 17th box or an ink that is not plain clears the flag, and while it is clear the destructor
    // sends no boxes. The colour comes from the surface, so part must not be empty.
    tellsBoxes_ = ink.isPlain() && boxes_.size() < most;
    if (tellsBoxes_) boxes_.push_back({part, context_.surface->pixel(part.left, part.top)});
}

Painter::~Painter() {
    if (tellsBoxes_ && access_) context_.device->boxes(boxes_);
    // Logged even when nothing was visible.
    if (DrawingLog *log = drawingData().log)
        log->add({call_, DeviceContext(context_.number), context_.window, visible_, pixels_, operation_,
                  std::string(text_)});
}

// ---- Brushes ----

namespace {

// Bit x of row y is set where the line runs; the highest bit is the leftmost pixel.
constexpr uint8_t hatches[][8] = {
    {0x00, 0x00, 0x00, 0xFF, 0x00, 0x00, 0x00, 0x00}, // horizontal
    {0x08, 0x08, 0x08, 0x08, 0x08, 0x08, 0x08, 0x08}, // vertical
    {0x80, 0x40, 0x20, 0x10, 0x08, 0x04, 0x02, 0x01}, // down
    {0x01, 0x02, 0x04, 0x08, 0x10, 0x20, 0x40, 0x80}, // up
    {0x08, 0x08, 0x08, 0xFF, 0x08, 0x08, 0x08, 0x08}, // cross
    {0x81, 0x42, 0x24, 0x18, 0x18, 0x24, 0x42, 0x81}, // diagonal cross
};

template<class Pixel>
Pattern::Cell cellOf(Pixel pixel) {
    Pattern::Cell cell;
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 8; ++x) cell[y][x] = pixel(x, y);
    return cell;
}

Point patternOrigin(const Context &context) {
    // The pattern moves with the logical origin, so it stays in step with what is drawn there.
    return context.toSurface(Point{0, 0}) + context.state.brushOrigin;
}

Pattern::Cell hatchCell(const BrushData &brush, uint32_t line, uint32_t gap) {
    // Column 0 is the highest bit: in row 1 of the down hatch, 0x40 shifted by 7 - 1 gives 1, so
    // the line is at x = 1.
    return cellOf([&](int x, int y) { return hatches[brush.brush.lbHatch][y] >> (7 - x) & 1 ? line : gap; });
}

} // namespace

Pattern brushPattern(const Context &context, const BrushData &brush) {
    const PixelFormat format = context.format();
    switch (brush.brush.lbStyle) {
    case BS_HATCHED:
        return Pattern(
            format,
            hatchCell(brush, context.pixel(brush.brush.lbColor), context.pixel(context.state.background)),
            patternOrigin(context));
    case BS_PATTERN: {
        const Point origin = patternOrigin(context);
        if (brush.cellFormat == format) return Pattern(format, brush.cell, origin);
        if (brush.cellFormat == PixelFormat::mono) {
            // A monochrome cell has no colours of its own: 0 takes the text colour and 1 the
            // background, as they are at the time of drawing.
            const uint32_t zero = context.pixel(context.state.text),
                           one = context.pixel(context.state.background);
            return Pattern(format, cellOf([&](int x, int y) { return brush.cell[y][x] ? one : zero; }),
                           origin);
        }
        return Pattern(format, cellOf([&](int x, int y) {
                           return context.pixel(colourOfPixel(brush.cellFormat, brush.cell[y][x]));
                       }),
                       origin);
    }
    default: return Pattern(format, context.pixel(brush.brush.lbColor));
    }
}

std::optional<Ink> brushInk(const Context &context, const BrushData &brush, Truth table) {
    const PixelFormat format = context.format();
    if (brush.brush.lbStyle == BS_NULL) return std::nullopt;
    if (brush.brush.lbStyle == BS_HATCHED && context.state.backgroundMode == TRANSPARENT) {
        // A mask with all bits set on the lines and none in the gaps; the ink is the plain colour,
        // and the gaps keep what was there.
        const Pattern lines(format, hatchCell(brush, ~0u, 0), patternOrigin(context));
        return std::optional<Ink>(std::in_place, format, Pattern(format, context.pixel(brush.brush.lbColor)),
                                  table, &lines);
    }
    return std::optional<Ink>(std::in_place, format, brushPattern(context, brush), table);
}

std::optional<Ink> selectedBrushInk(const Context &context) {
    return brushInk(context, *context.state.brush, truthOfPenOperation(context.state.penOperation));
}

// ---- Pens ----

namespace {

// Lengths alternate between line and gap, starting with a line. Their number must be even, or the
// two would swap roles on each repeat.
constexpr int dash[] = {18, 6}, dot[] = {3, 3}, dashDot[] = {9, 6, 3, 6}, dashDotDot[] = {9, 3, 3, 3, 3, 3};
constexpr std::span<const int> dashesOfStyle[] = {{}, dash, dot, dashDot, dashDotDot, {}, {}};

} // namespace

Stroke::Stroke(const Context &context) {
    const LOGPEN &pen = context.state.pen->pen;
    // The other members are not set up, so callers test nothing before they use ink.
    if (pen.lopnStyle == PS_NULL) {
        nothing = true;
        return;
    }
    constexpr int widest = 2048;
    // At least 1, even for a pen of width 0, because BrokenLine divides by it.
    width = std::clamp(context.state.mapping.widthToDevice(pen.lopnWidth), 1, widest);
    insideFrame = pen.lopnStyle == PS_INSIDEFRAME;
    const Truth table = truthOfPenOperation(context.state.penOperation);
    ink.emplace(context.format(), context.pixel(pen.lopnColor), table);
    // A line of one unit stays broken in a magnified view.
    if (width > 1 && pen.lopnWidth > 1) return;
    // A pen of width 1 under a fourfold scale gets here with width 4 and keeps its dashes, while
    // one of width 3 has returned as solid. Without an opaque background gaps stays empty, and
    // BrokenLine leaves those pixels alone.
    dashes = dashesOfStyle[pen.lopnStyle];
    if (!dashes.empty() && context.state.backgroundMode == OPAQUE)
        gaps.emplace(context.format(), context.pixel(context.state.background), table);
}

} // namespace platform
