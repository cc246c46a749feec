/*
 * Lists the drawing calls that scripts may make, each as an Entry that pairs a name with the
 * function behind it. Functions whose arguments can be taken as they are stand there directly.
 * Where a caller passes a far address for points, a text, a record or a buffer, a small lambda
 * turns it into a value of the host, makes the call and copies the result back. The helpers for
 * that go through farSpace().resolve, and a range it refuses becomes an empty value or a failed
 * answer. gdiCalls joins three of the tables, while drawingCallsOfUser is handed out by itself.
 */
#include "platform/bitmaps.h"
#include "platform/colours.h"
#include "platform/contexts.h"
#include "platform/drawing.h"
#include "platform/fonts.h"
#include "platform/images.h"
#include "platform/machine/script_calls.h"
#include "platform/regions.h"

#include <algorithm>
#include <cstring>

namespace platform {
namespace {

using Text = std::string_view;

// Two words make a point, x before y, so a count of 3 reads six words. The loop relies on wordsAt
// answering with all count * 2 of them. The 2u makes the product 32 bits wide or more, so even
// 65535 points, 131070 words, do not overflow.
std::vector<Point> pointsAt(FarAddress from, uint16_t count) {
    const std::vector<int> words = wordsAt(from, count * 2u);
    std::vector<Point> points(count);
    for (size_t i = 0; i < points.size(); ++i) points[i] = {words[2 * i], words[2 * i + 1]};
    return points;
}

// Texts come with their length, and may have no NUL.
Text textAt(FarAddress from, int length) {
    // A length of 0 or less must not reach the cast, which would turn -1 into 4294967295. Such a
    // length, like a range that cannot be resolved, gives an empty text. Otherwise the answer is a
    // view into far memory and no copy, so it is good only as long as that memory stays where it
    // is.
    const auto *bytes = length > 0 ? farSpace().resolve(from, static_cast<uint32_t>(length)) : nullptr;
    return bytes ? Text(reinterpret_cast<const char *>(bytes), static_cast<size_t>(length)) : Text();
}

// For records that may be copied byte by byte. They are copied instead of being used in place,
// since a far address need not be aligned for the type.
template<class Record>
Record recordAt(FarAddress from) {
    // Zeroed first, so an address that cannot be read gives a record of zeros and not stray bytes.
    Record record{};
    if (const std::byte *bytes = farSpace().resolve(from, sizeof record))
        std::memcpy(&record, bytes, sizeof record);
    return record;
}

// Writes all of the bytes or none: the whole range is resolved for writing before the first byte
// is copied. Answers whether it did so, and a size of 0 or less counts as a failure.
bool storeBytes(FarAddress to, const void *bytes, int size) {
    std::byte *place =
        size > 0 ? farSpace().resolve(to, static_cast<uint32_t>(size), Access::write) : nullptr;
    if (place) std::memcpy(place, bytes, static_cast<size_t>(size));
    return place;
}

// State of a device context: modes, colours, origins, extents and clipping. None of these
// functions needs a lambda, as none takes a raw far address.
std::vector<Entry> contextCalls() {
    return {
        {"CreateCompatibleDC", CreateCompatibleDC},
        {"DeleteDC", DeleteDC},
        {"SaveDC", SaveDC},
        {"RestoreDC", RestoreDC},
        {"GetDeviceCaps", GetDeviceCaps},
        {"SetROP2", SetROP2},
        {"GetROP2", GetROP2},
        {"SetBkMode", SetBkMode},
        {"GetBkMode", GetBkMode},
        {"SetBkColor", SetBkColor},
        {"GetBkColor", GetBkColor},
        {"SetTextColor", SetTextColor},
        {"GetTextColor", GetTextColor},
        {"SetStretchBltMode", SetStretchBltMode},
        {"GetStretchBltMode", GetStretchBltMode},
        {"SetPolyFillMode", SetPolyFillMode},
        {"GetPolyFillMode", GetPolyFillMode},
        {"SetBrushOrg", SetBrushOrg},
        {"GetBrushOrg", GetBrushOrg},
        {"SetMapMode", SetMapMode},
        {"GetMapMode", GetMapMode},
        {"SetWindowOrg", SetWindowOrg},
        {"GetWindowOrg", GetWindowOrg},
        {"SetViewportOrg", SetViewportOrg},
        {"GetViewportOrg", GetViewportOrg},
        {"SetWindowExt", SetWindowExt},
        {"GetWindowExt", GetWindowExt},
        {"SetViewportExt", SetViewportExt},
        {"GetViewportExt", GetViewportExt},
        {"SelectClipRgn", SelectClipRgn},
        {"OffsetClipRgn", OffsetClipRgn},
        {"IntersectClipRect", IntersectClipRect},
        {"ExcludeClipRect", ExcludeClipRect},
        {"GetClipBox", GetClipBox},
        {"PtVisible", PtVisible},
        {"RectVisible", RectVisible},
    };
}

// Making, selecting and asking about pens, brushes, fonts, bitmaps and regions. The + before a
// lambda turns it into a plain function pointer, which works only while the lambda captures
// nothing.
std::vector<Entry> objectCalls() {
    return {
        {"GetStockObject", +[](int index) { return GetStockObject(index); }},
        {"SelectObject",
         +[](DeviceContext context, DrawingObject object) { return SelectObject(context, object); }},
        {"DeleteObject", DeleteObject},
        {"IsGDIObject", IsGDIObject},
        {"GetObject",
         +[](DrawingObject object, int size, FarAddress buffer) {
             char record[sizeof(LOGFONT)]; // the longest of them
             // The caller's size is brought into the range of the local record, so -1 asks for 0
             // bytes and a huge size for no more than sizeof(LOGFONT). Without this, GetObject
             // could be told of more room than the record has.
             const int written = GetObject(object, std::clamp<int>(size, 0, sizeof record), record);
             // Only the bytes that GetObject says it has written go to the caller, as the rest of
             // the record was never set. If the buffer cannot take them, the call answers 0, as it
             // does for an object that gave nothing.
             return storeBytes(buffer, record, written) ? written : 0;
         }},
        {"CreatePen", CreatePen},
        {"CreateSolidBrush", CreateSolidBrush},
        {"CreateHatchBrush", CreateHatchBrush},
        {"CreatePatternBrush", CreatePatternBrush},
        {"CreateFont", CreateFont},
        {"CreateFontIndirect", +[](FarAddress font) { return CreateFontIndirect(recordAt<LOGFONT>(font)); }},
        {"CreateCompatibleBitmap", CreateCompatibleBitmap},
        {"GetNearestColor", GetNearestColor},
        {"CreateRectRgn", CreateRectRgn},
        {"CreateRectRgnIndirect", CreateRectRgnIndirect},
        {"CreateEllipticRgn", CreateEllipticRgn},
        {"CreateEllipticRgnIndirect", CreateEllipticRgnIndirect},
        {"CreateRoundRectRgn", CreateRoundRectRgn},
        {"CreatePolygonRgn", +[](FarAddress points, uint16_t count,
                                 int mode) { return CreatePolygonRgn(pointsAt(points, count), mode); }},
        {"SetRectRgn", SetRectRgn},
        {"CombineRgn", CombineRgn},
        {"EqualRgn", EqualRgn},
        {"OffsetRgn", OffsetRgn},
        {"GetRgnBox", GetRgnBox},
        {"PtInRegion", PtInRegion},
        {"RectInRegion", RectInRegion},
    };
}

// Lines, shapes, block transfers and text. Arrays of points and texts come as an address with a
// count or length, and pointsAt and textAt fetch them before the call.
std::vector<Entry> drawingCalls() {
    return {
        {"MoveTo", MoveTo},
        {"GetCurrentPosition", GetCurrentPosition},
        {"LineTo", LineTo},
        {"Polyline", +[](DeviceContext context, FarAddress points,
                         uint16_t count) { return Polyline(context, pointsAt(points, count)); }},
        {"Polygon", +[](DeviceContext context, FarAddress points,
                        uint16_t count) { return Polygon(context, pointsAt(points, count)); }},
        {"SetPixel", SetPixel},
        {"GetPixel", GetPixel},
        {"Rectangle", Rectangle},
        {"Ellipse", Ellipse},
        {"RoundRect", RoundRect},
        {"Arc",
         +[](DeviceContext context, int left, int top, int right, int bottom, int x1, int y1, int x2,
             int y2) {
             // The caller gives the two end points as four loose numbers. They are paired in the
             // order in which they come, and Pie and Chord do the same.
             return Arc(context, left, top, right, bottom, {x1, y1}, {x2, y2});
         }},
        {"Pie",
         +[](DeviceContext context, int left, int top, int right, int bottom, int x1, int y1, int x2,
             int y2) {
             return Pie(context, left, top, right, bottom, {x1, y1}, {x2, y2});
         }},
        {"Chord",
         +[](DeviceContext context, int left, int top, int right, int bottom, int x1, int y1, int x2,
             int y2) {
             return Chord(context, left, top, right, bottom, {x1, y1}, {x2, y2});
         }},
        {"FillRgn", FillRgn},
        {"FrameRgn", FrameRgn},
        {"InvertRgn", InvertRgn},
        {"PaintRgn", PaintRgn},
        {"PatBlt", PatBlt},
        {"BitBlt", BitBlt},
        {"StretchBlt", StretchBlt},
        {"SetTextAlign", SetTextAlign},
        {"GetTextAlign", GetTextAlign},
        {"SetTextCharacterExtra", SetTextCharacterExtra},
        {"GetTextCharacterExtra", GetTextCharacterExtra},
        {"SetTextJustification", SetTextJustification},
        {"GetTextFace", +[](DeviceContext context, int size,
                            FarAddress buffer) { return storeText(buffer, size, GetTextFace(context)); }},
        {"GetTextMetrics",
         +[](DeviceContext context, FarAddress buffer) {
             TEXTMETRIC metrics;
             // The order matters: metrics is stored only after GetTextMetrics has succeeded, so a
             // failure leaves the caller's buffer as it was. The call succeeds only if both steps
             // do.
             return GetTextMetrics(context, metrics) && storeBytes(buffer, &metrics, sizeof metrics);
         }},
        {"GetTextExtent", +[](DeviceContext context, FarAddress text,
                              int length) { return GetTextExtent(context, textAt(text, length)); }},
        {"TextOut", +[](DeviceContext context, int x, int y, FarAddress text,
                        int length) { return TextOut(context, x, y, textAt(text, length)); }},
    };
}

} // namespace

// Some drawing calls have always been in the other module.
std::vector<Entry> drawingCallsOfUser() {
    // Kept out of gdiCalls, so whoever builds the other module's table must ask for these
    // separately.
    return {
        {"FillRect", FillRect},
        {"FrameRect", FrameRect},
        {"InvertRect", InvertRect},
        {"DrawFocusRect", DrawFocusRect},
        {"LoadIcon", +[](Module module, uint32_t id) { return LoadIcon(module, static_cast<int>(id)); }},
        {"DrawIcon", DrawIcon},
        {"DrawText",
         +[](DeviceContext context, FarAddress text, int length, Rect &box, int format) {
             // A negative length means that the text ends with NUL, and resolveText finds the end.
             // Any other length is taken as given, so 0 draws an empty text even if there are
             // characters at the address.
             const Text words = length < 0 ? farSpace().resolveText(text) : textAt(text, length);
             return DrawText(context, words, box, format);
         }},
    };
}

std::vector<Entry> gdiCalls() {
    std::vector<Entry> all;
    // The three tables exist only for this loop. The elements of a braced list are const, so the
    // entries are copied into the result and not moved.
    for (const auto &calls : {contextCalls(), objectCalls(), drawingCalls()})
        all.insert(all.end(), calls.begin(), calls.end());
    return all;
}

} // namespace platform
