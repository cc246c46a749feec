// Drawing calls: lines, shapes, fills and copies. All coordinates are logical.
//
// A call touches exactly its own pixels, within the context's visible area and its clip. Pen and brush meet
// the destination by the pen operation (SetROP2) in lines, boxed shapes, polygons and SetPixel; the fills of
// rectangles and regions use the brush plainly. Calls answer false for a stale context.
//
// This header brings contexts, pens, brushes and colours along; text is in fonts.h.
#pragma once

#include "platform/contexts.h"
#include "platform/drawing_objects.h"
#include "platform/geometry.h"
#include "platform/handles.h"

#include <functional>
#include <span>

namespace platform {

// ---- Lines and single pixels ----

Point MoveTo(DeviceContext context, int x, int y); // the old position
Point GetCurrentPosition(DeviceContext context);
bool LineTo(DeviceContext context, int x, int y); // without its last pixel
bool Polyline(DeviceContext context, std::span<const Point> points);
// Calls back for each pixel that a line of width 1 would draw. No context: plain numbers.
void LineDDA(int x1, int y1, int x2, int y2, const std::function<void(int x, int y)> &pixel);

inline constexpr ColorRef outsideClip = 0xFFFFFFFF;
ColorRef SetPixel(DeviceContext context, int x, int y, ColorRef colour); // the colour set, or outsideClip
ColorRef GetPixel(DeviceContext context, int x, int y);

// ---- Shapes with an outline by the pen and an inside by the brush ----

bool Rectangle(DeviceContext context, int left, int top, int right, int bottom);
bool Ellipse(DeviceContext context, int left, int top, int right, int bottom);
bool RoundRect(DeviceContext context, int left, int top, int right, int bottom, int cornerWidth,
               int cornerHeight);
// Counter-clockwise from the ray through `start` to the ray through `end`; equal rays: all around.
bool Arc(DeviceContext context, int left, int top, int right, int bottom, Point start, Point end);
bool Pie(DeviceContext context, int left, int top, int right, int bottom, Point start, Point end);
bool Chord(DeviceContext context, int left, int top, int right, int bottom, Point start, Point end);
bool Polygon(DeviceContext context, std::span<const Point> points); // closes itself
bool PolyPolygon(DeviceContext context, std::span<const Point> points, std::span<const int> counts);

// ---- Fills; no pen, no pen operation ----

bool FillRect(DeviceContext context, const Rect &box, Brush brush);
bool FrameRect(DeviceContext context, const Rect &box, Brush brush); // one logical unit, at least a pixel
bool InvertRect(DeviceContext context, const Rect &box);
bool DrawFocusRect(DeviceContext context, const Rect &box); // twice = as before
bool FillRgn(DeviceContext context, Region region, Brush brush);
bool FrameRgn(DeviceContext context, Region region, Brush brush, int width, int height);
bool InvertRgn(DeviceContext context, Region region);
bool PaintRgn(DeviceContext context, Region region);

// Fills with the brush what can be reached from a point: up to a border of this colour, or as far as the
// surface has it. False when there is nothing to fill there.
inline constexpr int FLOODFILLBORDER = 0, FLOODFILLSURFACE = 1;
bool ExtFloodFill(DeviceContext context, int x, int y, ColorRef colour, int kind);
inline bool FloodFill(DeviceContext context, int x, int y, ColorRef border) {
    return ExtFloodFill(context, x, y, border, FLOODFILLBORDER);
}

// ---- Copies ----

// The third byte of a code is its truth table over pattern, source and destination; all 256 work.
inline constexpr uint32_t SRCCOPY = 0x00CC0020, SRCPAINT = 0x00EE0086, SRCAND = 0x008800C6,
                          SRCINVERT = 0x00660046, SRCERASE = 0x00440328, NOTSRCCOPY = 0x00330008,
                          NOTSRCERASE = 0x001100A6, MERGECOPY = 0x00C000CA, MERGEPAINT = 0x00BB0226,
                          PATCOPY = 0x00F00021, PATPAINT = 0x00FB0A09, PATINVERT = 0x005A0049,
                          DSTINVERT = 0x00550009, BLACKNESS = 0x00000042, WHITENESS = 0x00FF0062;

// Brush and destination only. Negative sizes run to the left and upwards, here and below.
bool PatBlt(DeviceContext context, int x, int y, int width, int height, uint32_t code);
// False also when the code needs a source and there is none. Source and destination may overlap.
bool BitBlt(DeviceContext context, int x, int y, int width, int height, DeviceContext source, int sourceX,
            int sourceY, uint32_t code);
bool StretchBlt(DeviceContext context, int x, int y, int width, int height, DeviceContext source, int sourceX,
                int sourceY, int sourceWidth, int sourceHeight, uint32_t code);

// Moves the pixels that lie in both rectangles (null: everything). `uncovered`, a region or 0, and `box` take
// what must be drawn anew: what the move uncovered, and places whose source was hidden. Nothing is
// invalidated.
bool ScrollDC(DeviceContext context, int dx, int dy, const Rect *scroll, const Rect *clip, Region uncovered,
              Rect *box);

} // namespace platform
