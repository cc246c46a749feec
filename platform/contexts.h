// Device contexts: where drawing goes, and the state with which it is done.
//
// Every call looks the handle up; a stale one fails (0, false, or as said) and draws nothing. Setters answer
// the old value. Logical coordinates are what callers draw in; device coordinates are pixels, counted from
// the context's own corner. Where there once was a second form of a call for the old values (MoveToEx,
// SetWindowOrgEx and their like), the one call here answers them.
#pragma once

#include "platform/colours.h"
#include "platform/geometry.h"
#include "platform/handles.h"

#include <cstdint>
#include <span>
#include <string_view>

namespace platform {

enum class RegionType;

// ---- Making and dropping ----

// "DISPLAY" gives the whole screen, over all windows; other drivers are printers. CreateIC answers questions
// and measures text only: drawing in it does nothing.
DeviceContext CreateDC(std::string_view driver, std::string_view device = {}, std::string_view port = {});
DeviceContext CreateIC(std::string_view driver, std::string_view device = {}, std::string_view port = {});
// A context in memory; `like` may be 0 for the screen. It holds a monochrome bitmap of 1 x 1 until another
// one is selected.
DeviceContext CreateCompatibleDC(DeviceContext like = {});
bool DeleteDC(DeviceContext context);
bool isContext(DeviceContext context);

// Saves the whole state, the clip and the selected objects; answers the level, from 1. RestoreDC drops all
// levels above as well; -1 is the last one.
int SaveDC(DeviceContext context);
bool RestoreDC(DeviceContext context, int level);

// ---- Facts about the device ----

inline constexpr int TECHNOLOGY = 2, HORZSIZE = 4, VERTSIZE = 6, HORZRES = 8, VERTRES = 10, BITSPIXEL = 12,
                     PLANES = 14, NUMCOLORS = 24, TEXTCAPS = 34, CLIPCAPS = 36, RASTERCAPS = 38,
                     LOGPIXELSX = 88, LOGPIXELSY = 90, SIZEPALETTE = 104, NUMRESERVED = 106, COLORRES = 108;
inline constexpr int DT_RASDISPLAY = 1, DT_RASPRINTER = 2, DT_METAFILE = 5;
inline constexpr int RC_BITBLT = 1, RC_PALETTE = 0x100, RC_OP_DX_OUTPUT = 0x4000;

int GetDeviceCaps(DeviceContext context, int index); // 0 for any other index

// ---- Attributes ----

// Pen operations: how pen and brush meet what is there. R2_COPYPEN in a fresh context.
inline constexpr int R2_BLACK = 1, R2_NOTMERGEPEN = 2, R2_MASKNOTPEN = 3, R2_NOTCOPYPEN = 4,
                     R2_MASKPENNOT = 5, R2_NOT = 6, R2_XORPEN = 7, R2_NOTMASKPEN = 8, R2_MASKPEN = 9,
                     R2_NOTXORPEN = 10, R2_NOP = 11, R2_MERGENOTPEN = 12, R2_COPYPEN = 13,
                     R2_MERGEPENNOT = 14, R2_MERGEPEN = 15, R2_WHITE = 16;
int SetROP2(DeviceContext context, int operation);
int GetROP2(DeviceContext context);

inline constexpr int TRANSPARENT = 1, OPAQUE = 2;
int SetBkMode(DeviceContext context, int mode);
int GetBkMode(DeviceContext context);

// These answer CLR_INVALID for a stale context.
ColorRef SetBkColor(DeviceContext context, ColorRef colour);
ColorRef GetBkColor(DeviceContext context);
ColorRef SetTextColor(DeviceContext context, ColorRef colour);
ColorRef GetTextColor(DeviceContext context);

// What shrinking does with the pixels that have no place: join them by AND, by OR, or drop them.
inline constexpr int STRETCH_ANDSCANS = 1, STRETCH_ORSCANS = 2, STRETCH_DELETESCANS = 3, BLACKONWHITE = 1,
                     WHITEONBLACK = 2, COLORONCOLOR = 3;
int SetStretchBltMode(DeviceContext context, int mode);
int GetStretchBltMode(DeviceContext context);

inline constexpr int ALTERNATE = 1, WINDING = 2;
int SetPolyFillMode(DeviceContext context, int mode);
int GetPolyFillMode(DeviceContext context);

// The pixel of a pattern brush's corner, counted from where logical (0, 0) lies on the device.
Point SetBrushOrg(DeviceContext context, int x, int y);
Point GetBrushOrg(DeviceContext context);

// ---- Mapping: from logical to device coordinates ----

// device = (logical - window origin) x viewport extent / window extent + viewport origin, the quotient
// rounded to the nearest, halves away from zero.
inline constexpr int MM_TEXT = 1, MM_LOMETRIC = 2, MM_HIMETRIC = 3, MM_LOENGLISH = 4, MM_HIENGLISH = 5,
                     MM_TWIPS = 6, MM_ISOTROPIC = 7, MM_ANISOTROPIC = 8;
int SetMapMode(DeviceContext context, int mode);
int GetMapMode(DeviceContext context);
Point SetWindowOrg(DeviceContext context, int x, int y);
Point SetViewportOrg(DeviceContext context, int x, int y);
Point OffsetWindowOrg(DeviceContext context, int dx, int dy);
Point OffsetViewportOrg(DeviceContext context, int dx, int dy);
Point GetWindowOrg(DeviceContext context);
Point GetViewportOrg(DeviceContext context);
// Extents count only in the two free modes; an extent of 0 is refused.
Size SetWindowExt(DeviceContext context, int width, int height);
Size SetViewportExt(DeviceContext context, int width, int height);
Size ScaleWindowExt(DeviceContext context, int xMultiply, int xDivide, int yMultiply, int yDivide);
Size ScaleViewportExt(DeviceContext context, int xMultiply, int xDivide, int yMultiply, int yDivide);
Size GetWindowExt(DeviceContext context);
Size GetViewportExt(DeviceContext context);

bool LPtoDP(DeviceContext context, std::span<Point> points);
// For one corner pair or point; callers need them all the time.
bool LPtoDP(DeviceContext context, Rect &corners);
bool DPtoLP(DeviceContext context, Rect &corners);

// ---- Clipping ----

// The region is copied and stands in DEVICE coordinates; 0 takes the clip away.
RegionType SelectClipRgn(DeviceContext context, Region region);
// These three take logical units. With no clip set they begin with the whole visible area.
RegionType OffsetClipRgn(DeviceContext context, int dx, int dy);
RegionType IntersectClipRect(DeviceContext context, int left, int top, int right, int bottom);
RegionType ExcludeClipRect(DeviceContext context, int left, int top, int right, int bottom);

// Clip and visible area together, asked in logical units.
RegionType GetClipBox(DeviceContext context, Rect &box);
bool PtVisible(DeviceContext context, int x, int y);
bool RectVisible(DeviceContext context, const Rect &box);

} // namespace platform
