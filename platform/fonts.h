// Fonts and text. Characters are 8-bit Windows-1252; glyphs have one bit a pixel, and each character of a
// font has one whole width, so the width of a text is the sum of its characters' widths.
//
// Text at (x, y) covers a cell: as high as the font, as wide as the text. The baseline lies `ascent` rows
// below its top. Calls that measure answer logical units.
#pragma once

#include "platform/callback.h"
#include "platform/geometry.h"
#include "platform/handles.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace platform {

inline constexpr int FW_NORMAL = 400, FW_BOLD = 700;
inline constexpr int ANSI_CHARSET = 0, SYMBOL_CHARSET = 2, OEM_CHARSET = 255;
inline constexpr int OUT_STRING_PRECIS = 1, CLIP_STROKE_PRECIS = 2, DRAFT_QUALITY = 1;
inline constexpr int DEFAULT_PITCH = 0, FIXED_PITCH = 1, VARIABLE_PITCH = 2;
inline constexpr int FF_DONTCARE = 0, FF_ROMAN = 0x10, FF_SWISS = 0x20, FF_MODERN = 0x30, FF_SCRIPT = 0x40,
                     FF_DECORATIVE = 0x50;

struct LOGFONT {
    int16_t lfHeight = 0; // below 0: the characters without internal leading; above: the whole cell
    int16_t lfWidth = 0, lfEscapement = 0, lfOrientation = 0;
    int16_t lfWeight = FW_NORMAL;
    uint8_t lfItalic = 0, lfUnderline = 0, lfStrikeOut = 0, lfCharSet = ANSI_CHARSET;
    uint8_t lfOutPrecision = 0, lfClipPrecision = 0, lfQuality = 0, lfPitchAndFamily = 0;
    char lfFaceName[32] = {};
};
static_assert(sizeof(LOGFONT) == 50);

#pragma pack(push, 1)
struct TEXTMETRIC {
    int16_t tmHeight = 0, tmAscent = 0, tmDescent = 0;
    int16_t tmInternalLeading = 0, tmExternalLeading = 0;
    int16_t tmAveCharWidth = 0, tmMaxCharWidth = 0;
    int16_t tmWeight = 0;
    uint8_t tmItalic = 0, tmUnderlined = 0, tmStruckOut = 0;
    uint8_t tmFirstChar = 0, tmLastChar = 0, tmDefaultChar = 0, tmBreakChar = 0;
    uint8_t tmPitchAndFamily = 0; // bit 0: variable width; bits 1 and 2: scalable; 3: of the device
    uint8_t tmCharSet = 0;
    int16_t tmOverhang = 0;
    int16_t tmDigitizedAspectX = 0, tmDigitizedAspectY = 0;
};
#pragma pack(pop)
static_assert(sizeof(TEXTMETRIC) == 31);

// The face is chosen when the font is used; a face that is not there is drawn by a similar one.
Font CreateFont(int height, int width, int escapement, int orientation, int weight, bool italic,
                bool underline, bool strikeOut, int charSet, int outPrecision, int clipPrecision, int quality,
                int pitchAndFamily, std::string_view face);
Font CreateFontIndirect(const LOGFONT &font);

inline constexpr int RASTER_FONTTYPE = 1, DEVICE_FONTTYPE = 2, TRUETYPE_FONTTYPE = 4;
// Without a face: one call for each face, in alphabetical order; with one: a call for each of its styles.
// Ends when the callback answers 0, and answers its last result.
int EnumFonts(DeviceContext context, std::string_view face,
              const Callback<int(const LOGFONT &, const TEXTMETRIC &, int type)> &callback);

// ---- Measuring ----

bool GetTextMetrics(DeviceContext context, TEXTMETRIC &metrics);
std::string GetTextFace(DeviceContext context); // the face that was asked for
// Fills in last - first + 1 widths.
bool GetCharWidth(DeviceContext context, int first, int last, int *widths);
Size GetTextExtent(DeviceContext context, std::string_view text); // also known as GetTextExtentPoint

// ---- Drawing ----

inline constexpr int TA_NOUPDATECP = 0, TA_UPDATECP = 1, TA_LEFT = 0, TA_RIGHT = 2, TA_CENTER = 6, TA_TOP = 0,
                     TA_BOTTOM = 8, TA_BASELINE = 24;
int SetTextAlign(DeviceContext context, int alignment);
int GetTextAlign(DeviceContext context);
int SetTextCharacterExtra(DeviceContext context, int extra);
int GetTextCharacterExtra(DeviceContext context);
// extra / count is added to each break character (a blank); the first ones get the remainder.
bool SetTextJustification(DeviceContext context, int extra, int count);

bool TextOut(DeviceContext context, int x, int y, std::string_view text);

inline constexpr int ETO_OPAQUE = 2, ETO_CLIPPED = 4;
// `widths`, when given, holds the distance from each character to the next.
bool ExtTextOut(DeviceContext context, int x, int y, int options, const Rect *box, std::string_view text,
                std::span<const int> widths = {});

inline constexpr int DT_LEFT = 0, DT_TOP = 0, DT_CENTER = 1, DT_RIGHT = 2, DT_VCENTER = 4, DT_BOTTOM = 8,
                     DT_WORDBREAK = 0x10, DT_SINGLELINE = 0x20, DT_EXPANDTABS = 0x40, DT_TABSTOP = 0x80,
                     DT_NOCLIP = 0x100, DT_EXTERNALLEADING = 0x200, DT_CALCRECT = 0x400, DT_NOPREFIX = 0x800;
// Answers the height of the text. "&" underlines the next character, "&&" is one "&". With DT_CALCRECT
// nothing is drawn and the rectangle is fitted to the text.
int DrawText(DeviceContext context, std::string_view text, Rect &box, int format);

} // namespace platform
