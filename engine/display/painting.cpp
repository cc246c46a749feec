/*
 * Draws single objects, line ends, shadowed boxes and backgrounds into a context. DrawObject first
 * selects the pen, brush, colours and pen operation that the record asks for, and then sends the
 * draw message, so that the class finds the context ready. pictureOfObject takes the same path
 * into a bitmap of its own. Selections go through the DCState and stay for whoever draws next:
 * drawLineEnds and DrawShadowedFrame put theirs back with a SavedDCState, while FillBox, DrawEdges
 * and LeaveOutPixels leave their brush selected.
 */
#include "engine/display/painting.h"

#include "engine/books/book_file.h"
#include "engine/classes/object_flags.h"
#include "engine/display/print_mode.h"
#include "engine/display/record_styles.h"
#include "engine/engine_start.h"
#include "engine/objects/object_geometry.h"
#include "engine/objects/object_points.h"
#include "engine/status.h"
#include "platform/bitmaps.h"
#include "platform/drawing.h"
#include "platform/metrics.h"
#include "utilities/units.h"

namespace engine {
namespace {

using platform::GetStockObject;

// On paper, styles 5 to 9 get a width counted for the printer, even if the record holds a pen; the
// narrower ones are chosen as on the screen.
void selectPen(DCState &state, const RecordStyles &styles, const ObjectColors &colors, bool windowsColors) {
    const Style style = styles.get();
    if (printMode().printing && style.penIndex > lineStyle::hairline)
        state.SelectTablePen(style.penIndex, style.stroke, PrinterPenWidth(style.penIndex));
    else if (!windowsColors && *styles.pen)
        state.SelectPen(platform::Pen(*styles.pen));
    else
        state.SelectTablePen(style.penIndex, colors.frame);
}

// The record's own brush is used on the screen only. With the system's colours the pattern is
// drawn in black, whatever colors.stroke says.
void selectBrush(DCState &state, const RecordStyles &styles, const ObjectColors &colors, bool windowsColors) {
    if (!windowsColors && !printMode().printing && *styles.brush)
        state.SelectBrush(platform::Brush(*styles.brush));
    else
        state.SelectPatternBrush(styles.get().pattern, windowsColors ? 0 : colors.stroke, colors.fill);
}

// When no branch below applies, the pen or brush of the object before stays selected, so such a
// class must not count on it.
void PrepareObjectDC(DCState &state, data::PageObject &object) {
    const ClassRow &itsClass = classFacts(&object);
    const ObjectColors colors = colorsOf(object);
    const bool windowsColors = object.displayFlags & displayFlag::windowsColors;
    // R2_MASKPEN combines pen and ground with AND: 0xFFFFFF leaves a pixel as it is, and 0 makes
    // it black.
    state.SetROP2Cached(object.displayFlags & displayFlag::transparent ? platform::R2_MASKPEN
                                                                       : platform::R2_COPYPEN);
    // Needed for objects without text too: a monochrome pattern brush shows in the text and
    // background colours of the context.
    state.SetTextColorCached(deviceColor(colors.stroke));
    state.SetBkColorCached(deviceColor(colors.fill));

    const RecordStyles styles(&object, itsClass);
    const bool hasSystemFrame = itsClass.is(classMark::systemLook);
    if (styles.pen && !hasSystemFrame)
        selectPen(state, styles, colors, windowsColors);
    else if (hasSystemFrame || windowsColors)
        state.SelectTablePen(lineStyle::hairline, colors.frame);
    // An object with line ends may have no brush of its own, but Polygon in DrawArrowHead fills
    // closed heads with the selected one, so a plain brush is chosen here.
    if (styles.brush && !hasSystemFrame)
        selectBrush(state, styles, colors, windowsColors);
    else if (hasSystemFrame || itsClass.is(classMark::lineEnds))
        state.SelectPatternBrush(fillPattern::solidFill, colors.stroke, colors.fill);
}

} // namespace

ObjectColors colorsOf(const data::PageObject &object) {
    // Comes first, so that with two colours even an object that wants the system's colours gets
    // black on white.
    if (isMonochrome()) return {0, 0xFFFFFF, 0};
    if (object.displayFlags & displayFlag::windowsColors)
        return {platform::GetSysColor(platform::COLOR_WINDOWTEXT),
                platform::GetSysColor(platform::COLOR_WINDOW),
                platform::GetSysColor(platform::COLOR_WINDOWFRAME)};
    const ColorRef stroke = colorOf(object.strokeColor);
    return {stroke, colorOf(object.fillColor), stroke};
}

// Asks through a CallRecord of its own, so that a failure doesn't reach the caller's. An object
// without a book counts as flat.
bool hasModernLook(const data::PageObject &object) {
    constexpr int threeDimensional = 2;
    const BookFile *const book = bookOfObject(&object);
    CallRecord own;
    return book && !isMonochrome() &&
           DispatchGet(own, book->record.get(), property::controlLook) == threeDimensional;
}

void DrawObject(CallRecord &call, PaintRecord &paint, data::PageObject &object) {
    if (classOf(&object) != objectClass::Group) PrepareObjectDC(paint.dcState, object);
    // The flag is set before the message goes out, so that drawing the object again from within
    // firstDraw doesn't send it a second time.
    if (!(object.objectFlags & objectFlag::prepared)) {
        object.objectFlags |= objectFlag::prepared;
        DispatchSend(call, &object, objectMessage::firstDraw);
    }
    DispatchSend(call, &object, objectMessage::draw, &paint, paint.printing);
}

void DrawArrowHead(PaintRecord &paint, LineEnd end, platform::Point from, platform::Point tip) {
    const LineEndOutline outline = lineEndInPixels(end, from, tip);
    if (outline.isOpen())
        platform::Polyline(paint.hdc(), outline.corners());
    else if (!outline.corners().empty())
        platform::Polygon(paint.hdc(), outline.corners());
}

void drawLineEnds(PaintRecord &paint, data::PageObject &line, std::span<const platform::Point> path) {
    const LineEnds *const ends = lineEndsOf(line);
    if (!ends || !ends->present) return;
    const SavedDCState saved(paint.dcState);
    if (!saved) return;
    // A head without gaps, also where the line has some.
    const uint8_t style = RecordStyles(&line).get().penIndex;
    if (style == lineStyle::dotted || style == lineStyle::dashed)
        paint.dcState.SelectTablePen(lineStyle::hairline, colorsOf(line).frame);
    forEachLineEnd(*ends, path, [&](LineEnd end, platform::Point from, platform::Point tip) {
        DrawArrowHead(paint, end, from, tip);
    });
}

platform::Rect DrawShadowedFrame(DCState &state, const platform::Rect &rect, bool systemShadow) {
    constexpr int pixels = 4; // of the screen, also on paper
    const int widest =
        printMode().printing ? utilities::FMPXTTOCXT(pixels * displayMetrics().pixelWidth) : pixels;
    // A quarter of the side, up to the widest: on the screen a box of 100 by 10 gets a shadow 4
    // across and 2 down, and a side below 4 gets none.
    const auto shadowOf = [=](int length) { return std::min(length / 4, widest); };
    const int across = shadowOf(rect.width()), down = shadowOf(rect.height());
    const platform::Rect inner{rect.left, rect.top, rect.right - across, rect.bottom - down};
    const SavedDCState saved(state);
    if (!saved) return inner;

    const auto box = [&](int left, int top, int right, int bottom) {
        platform::Rectangle(state.hdc(), left, top, right, bottom);
    };
    // Must be drawn before the selections below, as it takes the caller's pen, brush and pen
    // operation.
    box(inner.left, inner.top, inner.right, inner.bottom);
    const ColorRef shadow = systemShadow ? platform::GetSysColor(platform::COLOR_BTNSHADOW) : 0;
    state.SetROP2Cached(platform::R2_COPYPEN);
    state.SelectSolidBrush(shadow);
    state.SelectTablePen(lineStyle::hairline, shadow);
    // Both strips start shifted by the shadow, which leaves the upper right and lower left corners
    // free: in a box of 100 by 100 at 0, 0 they begin at (96, 4) and (4, 96).
    if (across) box(inner.right, rect.top + down, rect.right, rect.bottom);
    if (down) box(rect.left + across, inner.bottom, rect.right, rect.bottom);
    return inner;
}

void FillBox(DCState &state, const platform::Rect &box, ColorRef color, uint32_t operation) {
    if (platform::IsRectEmpty(box)) return; // the wrong way round it would lie beside its place
    state.SelectSolidBrush(color);
    platform::PatBlt(state.hdc(), box.left, box.top, box.width(), box.height(), operation);
}

void DrawEdges(DCState &state, const platform::Rect &box, ColorRef leftAndTop, ColorRef rightAndBottom) {
    if (platform::IsRectEmpty(box)) return;
    // Right and bottom lie just outside a box, so the last column of one from 0 to 10 is 9 to 10.
    // The pixels at (9, 0) and (0, 9) end in the second colour.
    FillBox(state, {box.left, box.top, box.left + 1, box.bottom}, leftAndTop);
    FillBox(state, {box.left, box.top, box.right, box.top + 1}, leftAndTop);
    FillBox(state, {box.right - 1, box.top, box.right, box.bottom}, rightAndBottom);
    FillBox(state, {box.left, box.bottom - 1, box.right, box.bottom}, rightAndBottom);
}

void LeaveOutPixels(DCState &state, const platform::Rect &box) {
    constexpr uint8_t everyOther = 17;
    constexpr uint32_t patternOrDestination = 0x00FA0089;
    // Under OR the black pixels of the pattern keep what is there, and the white ones wipe it out.
    state.SelectPatternBrush(everyOther, 0, 0xFFFFFF);
    platform::PatBlt(state.hdc(), box.left, box.top, box.width(), box.height(), patternOrDestination);
}

bool LayerFill(CallRecord &call, data::Background &background, platform::Region region,
               platform::DeviceContext context) {
    constexpr uint8_t usesWindowsColors = 0x01; // colorFlags
    const Style own = RecordStyles(&background).get();
    const bool windowsColors = background.colorFlags & usesWindowsColors;
    const platform::Brush brush =
        windowsColors ? LOCKPATTERN(own.pattern, platform::GetSysColor(platform::COLOR_APPWORKSPACE),
                                    platform::GetSysColor(platform::COLOR_WINDOW))
                      : LOCKPATTERN(own.pattern, own.stroke, own.fill);
    // Without a brush nothing is painted, and the clipping of the context stays as it was.
    if (!brush) return fail(call, status::graphicsFailure);
    // Lifts any clipping, so that the whole region is filled. It is not put back here.
    platform::SelectClipRgn(context, {});
    platform::FillRgn(context, region, brush);
    // Can be given back at once, because FillRgn takes the brush as an argument and it was never
    // selected.
    UNLOCKPATTERN(own.pattern, brush);
    return true;
}

platform::Bitmap pictureOfObject(CallRecord &call, data::PageObject &object) {
    constexpr int levels = 8;
    const platform::Rect box = BoundsToPixels(onPage(object.bounds));
    // The bitmap must match the display: a new memory context holds a single monochrome pixel, and
    // a bitmap made to match that would have two colours.
    const platform::DeviceContext screen = platform::CreateIC("DISPLAY");
    const platform::Bitmap picture = platform::CreateCompatibleBitmap(screen, box.width(), box.height());
    platform::DeleteDC(screen);
    if (!picture) return fail(call, status::noMemory), platform::Bitmap();

    const platform::DeviceContext context = platform::CreateCompatibleDC();
    if (!platform::SelectObject(context, picture)) {
        platform::DeleteDC(context);
        platform::DeleteObject(picture);
        return fail(call, status::noGraphicsMemory), platform::Bitmap();
    }
    platform::FillRect(context, {0, 0, box.width(), box.height()}, GetStockObject(platform::WHITE_BRUSH));
    // Objects draw at their place on the page, so the corner of the box is moved to 0, 0: for a
    // box at (120, 80) by -120 and -80. The white ground above was filled before this, in
    // coordinates of the bitmap.
    platform::SetViewportOrg(context, -box.left, -box.top);
    {
        // The block ends this state before the context under it is deleted.
        DCState state(context);
        // Some objects leave parts for the levels that are drawn later.
        for (uint8_t level = 0; level < levels; ++level) {
            PaintRecord paint{.dcState = state, .level = level};
            DrawObject(call, paint, object);
        }
    }
    // Also frees the picture, which can't be selected into another context while this one holds
    // it.
    platform::DeleteDC(context);
    return picture;
}

} // namespace engine
