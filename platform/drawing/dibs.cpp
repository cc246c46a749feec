// Calls on device-independent pictures.
#include "platform/bitmaps.h"
#include "platform/drawing.h"
#include "platform/drawing/blits.h"
#include "platform/drawing/dib_reader.h"

#include <cstring>

namespace platform {

// The header gives the size of the bitmap, while info describes the bits. Without CBM_INIT those
// two are not looked at, and the bitmap just gets the context's format.
Bitmap CreateDIBitmap(DeviceContext handle, std::span<const std::byte> header, uint32_t init,
                      std::span<const std::byte> bits, std::span<const std::byte> info, int usage) {
    const Context *context = findContext(handle);
    const std::optional<DibFacts> facts = dibFacts(header, usage);
    if (!context || !facts) return {};
    if (!(init & CBM_INIT)) return createBitmap(facts->size, context->format());
    const std::optional<DibReader> picture = DibReader::open(info, bits, usage);
    // Both descriptions must agree in size. Memory is checked again because dibFacts judged the
    // depth of the picture, and the context may need more bits a pixel.
    if (!picture || picture->facts().size != facts->size ||
        !fitsMemory(facts->size.width, facts->size.height, bitsPixel(context->format())))
        return {};
    return addObject<BitmapKind>(std::make_unique<BitmapData>(picture->read(*context, picture->box())));
}

// Replaces the stored rows from start on, count of them, with bits beginning at the first of
// these. Returns count, also when a part of them lies outside the bitmap, or 0.
int SetDIBits(DeviceContext handle, Bitmap bitmap, int start, int count, std::span<const std::byte> bits,
              std::span<const std::byte> info, int usage) {
    const Context *context = findContext(handle);
    BitmapData *target = findObject<BitmapData>(bitmap);
    if (!context || !target || count < 1) return 0;
    const std::optional<DibReader> picture = DibReader::open(info, bits, usage, start, count);
    if (!picture) return 0;
    const DibFacts &facts = picture->facts();
    // Rows are stored from the bottom up unless topDown: of 10 rows, 3 from row 2 on are rows 5 to
    // 7 from the top, so top is 5.
    const int top = facts.topDown ? start : facts.size.height - start - count;

    // A context on the bitmap itself, with the colours of the caller's.
    Context onBitmap(target->surface, {{0, 0}, Boxes(target->surface.box())}, {});
    // Colours are matched in this palette while the pixels take the format of the bitmap, which
    // may differ from that of the caller's context.
    onBitmap.state.palette = context->state.palette;
    Rect part;
    if (!IntersectRect(part, {0, top, facts.size.width, top + count}, target->surface.box())) return 0;
    const Surface rows = picture->read(onBitmap, part);
    // The surface read holds just the part, so its first pixel belongs at the part's corner.
    copyArea(target->surface, Boxes(part), rows, part.left, part.top);
    return count;
}

// ---- Reading a bitmap out ----

namespace {

// The colours that a picture of so many bits gets.
std::vector<ColorRef> tableFor(const Context &context, int bits) {
    std::vector<ColorRef> table;
    if (bits == 24) return table;
    const auto count = size_t{1} << bits;
    const std::vector<PALETTEENTRY> &palette = context.state.palette->entries;
    // The palette is used as it is only if it fits: 16 entries do for 4 bits, 20 don't.
    if (displayFormat() == PixelFormat::index && palette.size() <= count) {
        for (const PALETTEENTRY &entry : palette) table.push_back(colourOf(entry));
    } else if (bits == 1) {
        table = {RGB(0, 0, 0), RGB(255, 255, 255)};
    } else if (bits == 4) { // the ordinary colours: without the two unusual ones at either end
        table.assign(fixedColours.begin(), fixedColours.begin() + 8);
        table.insert(table.end(), fixedColours.begin() + 12, fixedColours.end());
    } else {
        table.assign(fixedColours.begin(), fixedColours.begin() + 10);
        // A cube of six steps each for red, green and blue: i = 43 gives 51, 51, 51.
        for (int i = 0; i < 216; ++i) table.push_back(RGB(i / 36 * 51, i / 6 % 6 * 51, i % 6 * 51));
        // 10 fixed colours and 216 of the cube make 226. Black fills the table up to 246, so that
        // the remaining fixed colours stand at its end.
        table.resize(246);
        table.insert(table.end(), fixedColours.begin() + 10, fixedColours.end());
    }
    // A short palette is filled up with black, so there is an entry for each value that the bits
    // can hold.
    table.resize(count);
    return table;
}

// Finds the nearest entry; photographs ask for few colours again and again.
class TableSearch {
public:
    // Only refers to the table, which must outlive the search and stay unchanged, or remembered
    // indexes would be wrong.
    explicit TableSearch(const std::vector<ColorRef> &table) : table_(table) {}
    uint32_t operator()(ColorRef colour) {
        // The upper 12 bits of the product choose one of 4096 places. Two colours may share a
        // place; the later one then replaces the earlier, which costs a new search but gives no
        // wrong index.
        Known &known = known_[(colour * 0x9E3779B1u) >> 20];
        if (known.colour != colour) {
            size_t best = 0;
            // Of equally near entries the first wins.
            for (size_t i = 1; i < table_.size(); ++i)
                if (colourDistance(table_[i], colour) < colourDistance(table_[best], colour)) best = i;
            known = {colour, static_cast<uint32_t>(best)};
        }
        return known.index;
    }

private:
    struct Known {
        // Not a value of a plain RGB colour, whose top byte is 0, so an unused place doesn't pass
        // for a known black.
        ColorRef colour = ~0u;
        uint32_t index = 0;
    };
    const std::vector<ColorRef> &table_;
    // The size belongs to the shift by 20 above: 32 - 20 = 12 bits can address just these places.
    std::vector<Known> known_ = std::vector<Known>(4096);
};

template<class Record>
void write(std::span<std::byte> to, size_t offset, const Record &record) {
    // Doesn't check the bounds; callers make sure that the record fits. A copy works at offsets
    // that are not aligned.
    std::memcpy(to.data() + offset, &record, sizeof record);
}

// Fills in what is 0 in a header that asks for a bitmap's facts.
bool fillHeader(std::span<std::byte> info, const Surface &surface) {
    BITMAPINFOHEADER header;
    if (info.size() < sizeof header) return false;
    std::memcpy(&header, info.data(), sizeof header);
    // Only a header of exactly 40 bytes is filled in; others are left untouched and make GetDIBits
    // return 0.
    if (header.biSize != sizeof header) return false;
    if (header.biBitCount == 0) header.biBitCount = static_cast<uint16_t>(bitsPixel(surface.format()));
    // Size, planes and compression are replaced whatever they were. Only a given bit count and the
    // sign of the height, which asks for the order of rows, are kept.
    header.biWidth = surface.size().width;
    header.biHeight = header.biHeight < 0 ? -surface.size().height : surface.size().height;
    header.biPlanes = 1;
    header.biCompression = BI_RGB;
    // Uses the height of the surface, as the one in the header may be negative. A width of 5 at 24
    // bits makes 16 bytes a row.
    header.biSizeImage = static_cast<uint32_t>((uint64_t(header.biWidth) * header.biBitCount + 31) / 32 * 4 *
                                               surface.size().height);
    write(info, 0, header);
    return true;
}

} // namespace

int GetDIBits(DeviceContext handle, Bitmap bitmap, int start, int count, std::span<std::byte> bits,
              std::span<std::byte> info, int usage) {
    const Context *context = findContext(handle);
    const BitmapData *source = findObject<BitmapData>(bitmap);
    if (!context || !source) return 0;
    const Surface &surface = source->surface;
    // Without room for pixels the call only asks for the facts of the bitmap, and succeeds with
    // its height.
    if (bits.empty()) return fillHeader(info, surface) ? surface.size().height : 0;

    const std::optional<DibFacts> facts = dibFacts(info, usage);
    // The masks are set for 16 and 32 bits, so this leaves 1, 4, 8 and 24. The colour table must
    // also fit into info, since it is written below without a further check.
    if (!facts || facts->compression != BI_RGB || facts->masks[0] || facts->bitsOffset() > info.size())
        return 0;
    const size_t stride = facts->imageBytes / static_cast<size_t>(facts->size.height);
    // The smallest of what is asked for, what the header's height and the bitmap's leave from
    // start on, and what the buffer holds. With 100 asked for, 10 rows and start 2, it is 8 if
    // there is room.
    count = std::min({count, facts->size.height - start, surface.size().height - start,
                      static_cast<int>(std::min<size_t>(bits.size() / stride, INT_MAX))});
    if (start < 0 || count < 1) return 0;

    const std::vector<ColorRef> table = tableFor(*context, facts->bitCount);
    for (size_t i = 0; i < std::min<size_t>(table.size(), facts->colours); ++i) {
        const size_t at = facts->headerBytes + i * facts->entryBytes;
        const RGBTRIPLE colour{static_cast<uint8_t>(GetBValue(table[i])),
                               static_cast<uint8_t>(GetGValue(table[i])),
                               static_cast<uint8_t>(GetRValue(table[i]))};
        // The caller wants palette indexes here, so the table just counts up from 0. Otherwise the
        // size of an entry tells the two kinds of colour records apart.
        if (usage == DIB_PAL_COLORS)
            write(info, at, static_cast<uint16_t>(i));
        else if (facts->entryBytes == sizeof(RGBTRIPLE))
            write(info, at, colour);
        else
            write(info, at, RGBQUAD{colour.rgbtBlue, colour.rgbtGreen, colour.rgbtRed, 0});
    }

    TableSearch indexOf(table);
    const int width = std::min(facts->size.width, surface.size().width);
    // Pixels of less than a byte are added with |= below, which needs zeros to start from. Padding
    // and columns beyond the bitmap stay 0, too.
    std::memset(bits.data(), 0, stride * static_cast<size_t>(count));
    for (int row = 0; row < count; ++row) {
        std::byte *out = bits.data() + stride * static_cast<size_t>(row);
        // Counted from the last row of the bitmap, not of the header: row 0 from start 0 is the
        // bottom one even if the heights differ.
        const int y = facts->topDown ? start + row : surface.size().height - 1 - start - row;
        for (int x = 0; x < width; ++x) {
            const ColorRef colour = colourOfPixel(surface.format(), surface.pixel(x, y));
            if (facts->bitCount == 24) {
                const uint32_t bgr = swapRedAndBlue(colour);
                // Just 3 bytes, as a fourth would spill into the next pixel or, at the end, past
                // the buffer.
                std::memcpy(out + 3 * static_cast<size_t>(x), &bgr, 3);
                continue;
            }
            const int first = x * facts->bitCount;
            // The leftmost pixel takes the highest bits. With 4 bits, pixel 0 is shifted by 4 and
            // pixel 1 by 0 in the same byte.
            out[first / 8] |= static_cast<std::byte>(indexOf(colour) << (8 - facts->bitCount - first % 8));
        }
    }
    return count;
}

std::vector<std::byte> packedDib(const Surface &surface, const Rect &part, ColorRef zero, ColorRef one) {
    // Monochrome pixels stay one bit each and get their two colours from the table. All other
    // formats are turned into 24 bits, which need no table.
    const bool inTwo = surface.format() == PixelFormat::mono;
    BITMAPINFOHEADER header;
    header.biWidth = part.width();
    header.biHeight = part.height();
    header.biBitCount = inTwo ? 1 : 24;
    const size_t stride = (static_cast<size_t>(part.width()) * header.biBitCount + 31) / 32 * 4;
    // A monochrome part of 10 by 2 has its rows at 40 + 8 = 48, with 4 bytes each, and takes 56
    // bytes in all.
    const size_t offset = sizeof header + (inTwo ? 2 * sizeof(RGBQUAD) : 0);
    std::vector<std::byte> dib(offset + stride * static_cast<size_t>(part.height()));
    write(dib, 0, header);
    if (inTwo) {
        // Red and blue change places because an entry begins with blue; the top byte must be 0.
        write(dib, sizeof header, swapRedAndBlue(zero) & 0xFFFFFF);
        write(dib, sizeof header + sizeof(RGBQUAD), swapRedAndBlue(one) & 0xFFFFFF);
    }
    for (int y = 0; y < part.height(); ++y) {
        // The height in the header is positive, so the lowest row comes first in memory.
        std::byte *row = dib.data() + offset + stride * static_cast<size_t>(part.height() - 1 - y);
        for (int x = 0; x < part.width(); ++x) {
            const uint32_t pixel = surface.pixel(part.left + x, part.top + y);
            if (inTwo) {
                row[x / 8] |= static_cast<std::byte>(pixel << (7 - x % 8));
            } else {
                const uint32_t bgr = swapRedAndBlue(colourOfPixel(surface.format(), pixel));
                std::memcpy(row + 3 * static_cast<size_t>(x), &bgr, 3);
            }
        }
    }
    return dib;
}

// Rewrites a picture with a header of 40 bytes followed by its table and bits in one piece. Empty
// when DibReader::open turns it down.
std::vector<std::byte> plainDib(std::span<const std::byte> info, std::span<const std::byte> bits) {
    const std::optional<DibReader> picture = DibReader::open(info, bits, DIB_RGB_COLORS);
    if (!picture) return {};
    const DibFacts &facts = picture->facts();
    // These depths may depend on masks, which the new header has no place for, so they become 24
    // bits. The surface of one pixel only lends its format to the context that read() asks for.
    if (facts.bitCount == 16 || facts.bitCount == 32) {
        Surface like({1, 1}, PixelFormat::colour);
        const Surface read = picture->read(Context(like, {}, {}), picture->box());
        return packedDib(read, read.box(), 0, 0);
    }
    // The header can't tell the length of run-length data, so all of it is kept. Other bits are
    // cut to the image; open() has made sure that they reach that far.
    bits = bits.first(facts.isPacked() ? bits.size() : facts.imageBytes);
    // A header may claim more colours than the bits can address; at 4 bits no more than 16 are
    // kept.
    const int colours = facts.bitCount <= 8 ? std::min(facts.colours, 1 << facts.bitCount) : 0;
    BITMAPINFOHEADER header;
    header.biWidth = facts.size.width;
    header.biHeight = facts.topDown ? -facts.size.height : facts.size.height;
    header.biBitCount = static_cast<uint16_t>(facts.bitCount);
    header.biCompression = facts.compression;
    header.biSizeImage = static_cast<uint32_t>(bits.size());
    header.biClrUsed = static_cast<uint32_t>(colours);
    std::vector<std::byte> dib(sizeof header + static_cast<size_t>(colours) * sizeof(RGBQUAD));
    write(dib, 0, header);
    for (size_t i = 0; i < static_cast<size_t>(colours); ++i) {
        const size_t from = facts.headerBytes + i * facts.entryBytes;
        // Entries may have 3 or 4 bytes, but the first 3 are alike, so both become entries of 4.
        // Those that info doesn't reach stay black.
        if (from + 3 <= info.size())
            std::memcpy(dib.data() + sizeof header + i * sizeof(RGBQUAD), &info[from], 3);
    }
    dib.insert(dib.end(), bits.begin(), bits.end());
    return dib;
}

// ---- Drawing ----

int StretchDIBits(DeviceContext handle, int x, int y, int width, int height, int sourceX, int sourceY,
                  int sourceWidth, int sourceHeight, std::span<const std::byte> bits,
                  std::span<const std::byte> info, int usage, uint32_t code) {
    Context *context = findContext(handle);
    const std::optional<DibReader> picture = DibReader::open(info, bits, usage);
    if (!context || !picture) return 0;
    const DibFacts &facts = picture->facts();
    // An operation without a source becomes a plain fill, which does its own recording for the
    // device. The picture must be sound even then, as its height is the result.
    if (!needsSource(static_cast<Truth>(code >> 16)))
        return PatBlt(handle, x, y, width, height, code) ? facts.size.height : 0;

    // Told before the clip is looked at, with the logical coordinates as given, so a picture that
    // can't be seen here is recorded as well. Of info only header and table are passed on.
    if (context->device)
        context->device->picture(
            META_STRETCHDIB, {x, y, width, height, sourceX, sourceY, sourceWidth, sourceHeight, usage, code},
            info.first(std::min(info.size(), facts.bitsOffset())), bits);
    Rect from = boxAt(sourceX, sourceY, sourceWidth, sourceHeight);
    // In a picture of 10 rows, 3 rows from 2 on are rows 5 to 8 from the top, the last not
    // included.
    if (!facts.topDown) { // counted from the bottom row
        from = {from.left, facts.size.height - from.bottom, from.right, facts.size.height - from.top};
    }
    const Stretch stretch = stretchBetween(*context, context->toSurface(boxAt(x, y, width, height)), from);
    // Only what will be seen is read, and not more at once than a screen or two: a page from a scanner may be
    // shown in a small place.
    constexpr int64_t mostPixels = 4 << 20;
    Rect rest;
    // Nothing to be seen still counts as success. Leaving here also keeps a height of 0 from the
    // division below.
    if (IsRectEmpty(stretch.from) || !IntersectRect(rest, stretch.to, context->clip().bounds()))
        return facts.size.height;
    // How many source pixels one row on the surface costs: 2000 by 3000 shown in 300 rows makes
    // 20000, which allows strips of 209 rows. At least one row is taken, however much it costs.
    const int64_t pixelsPerRow = int64_t{stretch.from.width()} * stretch.from.height() / stretch.to.height();
    const int rows = static_cast<int>(std::max<int64_t>(1, mostPixels / std::max<int64_t>(1, pixelsPerRow)));
    for (Rect strip = rest; strip.top < rest.bottom; strip.top = strip.bottom) {
        strip.bottom = std::min(strip.top + rows, rest.bottom);
        Rect part;
        // A strip may lie beside the picture; the loop goes on, as the next one may not.
        if (!IntersectRect(part, SourceRows::needed(stretch, strip), picture->box())) continue;
        Surface read = picture->read(*context, part);
        Stretch fromPart = stretch;
        // The source box is moved to count from the corner of what was read. Its size stays that
        // of the whole stretch and only the strip limits the drawing, so neighbouring strips meet
        // without a change of scale.
        OffsetRect(fromPart.from, -part.left, -part.top);
        copyPicture(*context, "StretchDIBits", read, fromPart, {}, code, strip);
        drawingData().keepMemory(std::move(read));
    }
    return facts.size.height;
}

int SetDIBitsToDevice(DeviceContext handle, int x, int y, int width, int height, int sourceX, int sourceY,
                      int start, int count, std::span<const std::byte> bits, std::span<const std::byte> info,
                      int usage) {
    Context *context = findContext(handle);
    if (!context || count < 1) return 0;
    const std::optional<DibReader> picture = DibReader::open(info, bits, usage, start, count);
    if (!picture) return 0;
    const DibFacts &facts = picture->facts();
    if (context->device)
        context->device->picture(META_SETDIBTODEV,
                                 {x, y, width, height, sourceX, sourceY, start, count, usage},
                                 info.first(std::min(info.size(), facts.bitsOffset())), bits);
    // Only the corner is converted. Width and height are pixels already, so the picture is not
    // scaled whatever the mapping.
    const Point at = context->toSurface(Point{x, y});
    // sourceY is the distance from the bottom: with 20 rows, 6 rows from 4 on begin at row 10 from
    // the top.
    const int fromTop = facts.topDown ? sourceY : facts.size.height - sourceY - height;
    Stretch stretch{inOrder(boxAt(at.x, at.y, width, height)),
                    inOrder(boxAt(sourceX, fromTop, width, height))};
    // The rows that are there.
    const int top = facts.topDown ? start : facts.size.height - start - count;
    Rect part;
    // A picture may come in bands, with the same place and size in each call and other rows. Only
    // what this band has of the wanted box is read, and the target remains where the whole would
    // put it.
    if (!IntersectRect(part, stretch.from, {0, top, facts.size.width, top + count}) ||
        !fitsMemory(part.width(), part.height(), bitsPixel(context->format())))
        return 0;
    const Surface read = picture->read(*context, part);
    // The surface read begins at the part's corner, so the source box has to count from there.
    OffsetRect(stretch.from, -part.left, -part.top);
    copyPicture(*context, "SetDIBitsToDevice", read, stretch, {}, SRCCOPY);
    return count;
}

Brush CreateDIBPatternBrush(std::span<const std::byte> packed, int usage) {
    const std::optional<DibFacts> facts = dibFacts(packed, usage);
    // The bits follow the table directly, so the table must end within the data before a span can
    // begin behind it.
    if (!facts || facts->bitsOffset() > packed.size()) return {};
    const std::optional<DibReader> picture =
        DibReader::open(packed, packed.subspan(facts->bitsOffset()), usage);
    if (!picture) return {};
    // No context is given, so the pixels take the format of the screen.
    const Context screen(screenSurface(), {}, {});
    // A larger picture gives its upper left 8 by 8 pixels; a smaller one is taken whole.
    const Rect cell{0, 0, std::min(8, facts->size.width), std::min(8, facts->size.height)};
    return createPatternBrush(picture->read(screen, cell));
}

} // namespace platform
