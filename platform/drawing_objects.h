// Pens and brushes, and what all drawing objects have in common: they are selected into a context to be used,
// asked for their data, and deleted. Fonts are in fonts.h, bitmaps in bitmaps.h, regions in regions.h,
// palettes in colours.h.
#pragma once

#include "platform/colours.h"
#include "platform/handles.h"

#include <cstdint>

namespace platform {

// ---- Pens ----

inline constexpr int PS_SOLID = 0, PS_DASH = 1, PS_DOT = 2, PS_DASHDOT = 3, PS_DASHDOTDOT = 4, PS_NULL = 5,
                     PS_INSIDEFRAME = 6;

#pragma pack(push, 1)
struct LOGPEN {
    uint16_t lopnStyle = PS_SOLID;
    int16_t lopnWidth = 0;
    int16_t unused = 0;
    ColorRef lopnColor = 0;
};
#pragma pack(pop)
static_assert(sizeof(LOGPEN) == 10);

// Widths are logical; 0 is one pixel whatever the mapping. Lines that are wider than one pixel and one unit
// are never broken.
Pen CreatePen(int style, int width, ColorRef colour);
Pen CreatePenIndirect(const LOGPEN &pen);

// ---- Brushes ----

inline constexpr int BS_SOLID = 0, BS_NULL = 1, BS_HOLLOW = 1, BS_HATCHED = 2, BS_PATTERN = 3,
                     BS_DIBPATTERN = 5;
inline constexpr int HS_HORIZONTAL = 0, HS_VERTICAL = 1, HS_FDIAGONAL = 2, HS_BDIAGONAL = 3, HS_CROSS = 4,
                     HS_DIAGCROSS = 5;

#pragma pack(push, 1)
struct LOGBRUSH {
    uint16_t lbStyle = BS_SOLID;
    ColorRef lbColor = 0;
    uint16_t lbHatch = 0; // hatch style, or the number of the bitmap
};
#pragma pack(pop)
static_assert(sizeof(LOGBRUSH) == 8);

Brush CreateSolidBrush(ColorRef colour);
Brush CreateHatchBrush(int hatch, ColorRef colour);
Brush CreateBrushIndirect(const LOGBRUSH &brush);
// Copies the 8 x 8 pixels at the bitmap's top left at once, so the caller may go on with the bitmap. A
// monochrome pattern takes the context's text and background colours when it is used. (CreateDIBPatternBrush
// is in bitmaps.h.)
Brush CreatePatternBrush(Bitmap bitmap);

// ---- All drawing objects ----

// Objects that are always there. Deleting one answers true and does nothing.
template<class Kind>
struct StockObject {
    int index;
};
inline constexpr StockObject<BrushKind> WHITE_BRUSH{0}, LTGRAY_BRUSH{1}, GRAY_BRUSH{2}, DKGRAY_BRUSH{3},
    BLACK_BRUSH{4}, NULL_BRUSH{5}, HOLLOW_BRUSH{5};
inline constexpr StockObject<PenKind> WHITE_PEN{6}, BLACK_PEN{7}, NULL_PEN{8};
inline constexpr StockObject<FontKind> OEM_FIXED_FONT{10}, ANSI_FIXED_FONT{11}, ANSI_VAR_FONT{12},
    SYSTEM_FONT{13}, DEVICE_DEFAULT_FONT{14}, SYSTEM_FIXED_FONT{16};
inline constexpr StockObject<PaletteKind> DEFAULT_PALETTE{15};

DrawingObject GetStockObject(int index); // 0 for an unknown index
template<class Kind>
Handle<Kind> GetStockObject(StockObject<Kind> stock) {
    return Handle<Kind>(GetStockObject(stock.index).number());
}

// Answers the object of the same kind that was selected before, 0 when refused. A bitmap goes only into a
// context in memory, and into one at a time. A region is copied as the clip, and its type is answered.
DrawingObject SelectObject(DeviceContext context, DrawingObject object);
template<class Kind>
Handle<Kind> SelectObject(DeviceContext context, Handle<Kind> object) {
    return Handle<Kind>(SelectObject(context, DrawingObject(object)).number());
}

// False for a stale handle, and while the object is selected in a context or in a saved state of one.
bool DeleteObject(DrawingObject object);
bool IsGDIObject(DrawingObject object);

// Copies the object's data as LOGPEN, LOGBRUSH, LOGFONT, BITMAP, or for a palette the 16-bit number of its
// entries; answers the bytes written. A smaller size cuts.
int GetObject(DrawingObject object, int size, void *out);

} // namespace platform
