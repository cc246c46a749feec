// Bitmaps in the display's format or in two colours, and device-independent pictures (DIBs) as they are
// stored in files, books and on the clipboard.
//
// A DIB comes in two pieces, its header with the colour table ("info") and its rows ("bits"). Both are given
// as bytes with their length, and no size, count or index inside them is used unchecked. Headers have 12 or
// 40 bytes, pixels 1, 4, 8 or 24 bits. Read are also run-length packed pixels (8 and 4 bits), pixels of 16
// and 32 bits, and the longer headers that many programs write today.
#pragma once

#include "platform/drawing_objects.h"
#include "platform/geometry.h"
#include "platform/handles.h"
#include "platform/modules.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace platform {

#pragma pack(push, 1)
struct BITMAP {
    int16_t bmType = 0;
    int16_t bmWidth = 0, bmHeight = 0;
    int16_t bmWidthBytes = 0; // a row padded to 2 bytes
    uint8_t bmPlanes = 1, bmBitsPixel = 0;
    uint32_t bmBits = 0;
};

struct BITMAPCOREHEADER { // followed by a table of RGBTRIPLE
    uint32_t bcSize = 12;
    uint16_t bcWidth = 0, bcHeight = 0;
    uint16_t bcPlanes = 1, bcBitCount = 0;
};

struct BITMAPINFOHEADER { // followed by a table of RGBQUAD
    uint32_t biSize = 40;
    int32_t biWidth = 0, biHeight = 0; // positive: the rows stand bottom up; negative: top down
    uint16_t biPlanes = 1, biBitCount = 0;
    uint32_t biCompression = 0, biSizeImage = 0;
    int32_t biXPelsPerMeter = 0, biYPelsPerMeter = 0;
    uint32_t biClrUsed = 0, biClrImportant = 0; // 0 colours used: all that the bits allow
};
#pragma pack(pop)

struct RGBTRIPLE {
    uint8_t rgbtBlue = 0, rgbtGreen = 0, rgbtRed = 0;
};
struct RGBQUAD {
    uint8_t rgbBlue = 0, rgbGreen = 0, rgbRed = 0, rgbReserved = 0;
};
static_assert(sizeof(BITMAP) == 14 && sizeof(BITMAPCOREHEADER) == 12 && sizeof(BITMAPINFOHEADER) == 40);
static_assert(sizeof(RGBTRIPLE) == 3 && sizeof(RGBQUAD) == 4);

inline constexpr uint32_t BI_RGB = 0, BI_RLE8 = 1, BI_RLE4 = 2, BI_BITFIELDS = 3;
inline constexpr int DIB_RGB_COLORS = 0, DIB_PAL_COLORS = 1; // the table holds colours, or palette indexes
inline constexpr uint32_t CBM_INIT = 4;

// ---- Bitmaps ----

// 1 bit a pixel or the display's format, else 0. Rows from the top, padded to 2 bytes; missing bytes read as
// 0.
Bitmap CreateBitmap(int width, int height, int planes, int bitsPixel, std::span<const std::byte> bits = {});
Bitmap CreateBitmapIndirect(const BITMAP &bitmap, std::span<const std::byte> bits = {});
// In the format of the context's surface: of a fresh context in memory that is monochrome. All pixels are 0.
Bitmap CreateCompatibleBitmap(DeviceContext context, int width, int height);
// Bytes copied. Rows are padded to 2 bytes, 24-bit pixels are blue, green, red.
int GetBitmapBits(Bitmap bitmap, std::span<std::byte> out);
int SetBitmapBits(Bitmap bitmap, std::span<const std::byte> bits);

// No bitmap and no picture may take more memory.
constexpr uint64_t pictureLimit = 64 << 20;

// ---- Device-independent pictures ----

struct DibFacts {
    Size size; // both positive
    bool topDown = false;
    int bitCount = 0;
    uint32_t compression = BI_RGB;
    size_t headerBytes = 0, entryBytes = 0; // the colour table follows the header
    int colours = 0;                        // its entries
    size_t imageBytes = 0;                  // of the unpacked rows, each padded to 4 bytes
    std::array<uint32_t, 3> masks{};        // of red, green and blue in pixels of 16 and 32 bits

    bool isPacked() const { return compression == BI_RLE8 || compression == BI_RLE4; }
    // Where the rows of a picture in one piece begin.
    size_t bitsOffset() const { return headerBytes + entryBytes * static_cast<size_t>(colours); }
};
// Nothing when the header is not sound.
std::optional<DibFacts> dibFacts(std::span<const std::byte> info, int usage = DIB_RGB_COLORS);

// A picture of any of these kinds in one piece, as all programs know it: with a header of 40 bytes, and 1, 4,
// 8 or 24 bits a pixel. Empty when it is not sound.
std::vector<std::byte> plainDib(std::span<const std::byte> info, std::span<const std::byte> bits);

// With CBM_INIT the bitmap is filled from `bits` and `info`. It has the format of the context's surface.
Bitmap CreateDIBitmap(DeviceContext context, std::span<const std::byte> header, uint32_t init,
                      std::span<const std::byte> bits, std::span<const std::byte> info, int usage);
// Rows `start` to `start + count` of the picture, counted as they are stored. Answers the number of rows.
// GetDIBits writes the colour table behind the header, in as many bits as the header asks for; without `bits`
// it fills in the header only.
int GetDIBits(DeviceContext context, Bitmap bitmap, int start, int count, std::span<std::byte> bits,
              std::span<std::byte> info, int usage);
int SetDIBits(DeviceContext context, Bitmap bitmap, int start, int count, std::span<const std::byte> bits,
              std::span<const std::byte> info, int usage);
// Answers the rows of the whole picture, 0 on failure. In a picture that stands bottom up, sourceY counts
// from the bottom row.
int StretchDIBits(DeviceContext context, int x, int y, int width, int height, int sourceX, int sourceY,
                  int sourceWidth, int sourceHeight, std::span<const std::byte> bits,
                  std::span<const std::byte> info, int usage, uint32_t code);

// The same without stretching, pixel by pixel; `bits` holds the rows from `start` on. Answers their number.
int SetDIBitsToDevice(DeviceContext context, int x, int y, int width, int height, int sourceX, int sourceY,
                      int start, int count, std::span<const std::byte> bits, std::span<const std::byte> info,
                      int usage);

// The picture's first 8 x 8 pixels; `packed` is header, colour table and rows in one piece.
Brush CreateDIBPatternBrush(std::span<const std::byte> packed, int usage);

// ---- Bitmaps that come with the system ----

inline constexpr int OBM_COMBO = 32738, OBM_RESTORE = 32747, OBM_ZOOM = 32748, OBM_REDUCE = 32749,
                     OBM_LFARROW = 32750, OBM_RGARROW = 32751, OBM_DNARROW = 32752, OBM_UPARROW = 32753,
                     OBM_CLOSE = 32754, OBM_CHECK = 32760;
// A picture of a module's resources; module 0: one of those above. Two colours give a monochrome bitmap.
Bitmap LoadBitmap(Module module, const ResourceName &name);

} // namespace platform
