/*
 * Supplies the rows of a copy as bytes in the destination's format. The constructor works out the
 * source columns of a stretched copy once; row then takes the shortest way it can: a pointer
 * straight into the source, shifted or expanded bits, or else fetch, convert and pack in that
 * order. Those three pass the row along in pixels_, first as source values, then as destination
 * values, and bytes_ holds packed results. Both buffers are reused, so a caller must finish with
 * one row before asking for the next. The source surface is held by reference and must outlive the
 * object.
 */
#include "platform/drawing/source_rows.h"

#include "platform/drawing/display_palette.h"

#include <cstring>
#include <tuple>

namespace platform {

namespace {

// The leftmost pixel is the highest bit: x = 10 is in byte 1, moved down by 5. x must not be
// negative.
bool bitAt(const std::byte *row, int x) {
    return std::to_integer<int>(row[x / 8]) >> (7 - x % 8) & 1;
}

// Bits from `left` on, moved so that they begin at bit `target` of the first byte written.
void shiftBits(const std::byte *row, int stride, int left, int count, int target, std::byte *out) {
    // With left 10, target 3 and count 8, begin is 7 and two bytes are written; bit 3 of the first
    // is source bit 10. Bits before target and after the last one wanted are neighbours or zeros,
    // not pixels of the copy.
    const int begin = left - target; // the source bit for the highest bit of the first byte
    for (int i = 0; i * 8 < target + count; ++i) {
        const int at = begin + i * 8;
        const int byte = at >> 3, shift = at & 7; // rounds down, also below 0
        // Needed at both ends of the row: begin may be negative, and the last step may look one
        // byte past the stride.
        const auto bits = [&](int index) {
            return index >= 0 && index < stride ? std::to_integer<unsigned>(row[index]) : 0u;
        };
        out[i] = static_cast<std::byte>((bits(byte) << 8 | bits(byte + 1)) >> (8 - shift));
    }
}

// Bits to pixels of two colours, four at a time from a table.
void expandBits(const std::byte *row, int left, int count, uint32_t zero, uint32_t one, uint32_t *out) {
    uint32_t table[16][4];
    for (int bits = 0; bits < 16; ++bits)
        for (int i = 0; i < 4; ++i) table[bits][i] = bits >> (3 - i) & 1 ? one : zero;

    int x = 0;
    // Single pixels up to a byte boundary, so that the middle loop can take whole source bytes.
    for (; x < count && (left + x) % 8 != 0; ++x) out[x] = bitAt(row, left + x) ? one : zero;
    for (; x + 8 <= count; x += 8) {
        const auto bits = std::to_integer<unsigned>(row[(left + x) / 8]);
        std::memcpy(out + x, table[bits >> 4], sizeof table[0]);
        std::memcpy(out + x + 4, table[bits & 15], sizeof table[0]);
    }
    for (; x < count; ++x) out[x] = bitAt(row, left + x) ? one : zero;
}

// Calls read(x) -> pixel into visit, with one loop for each format.
template<class Visit>
void withReader(PixelFormat format, Visit visit) {
    // The format is chosen once, outside the pixel loops; visit must therefore accept a different
    // reader type in each case.
    switch (format) {
    case PixelFormat::colour:
        visit([](const std::byte *row, int x) {
            uint32_t pixel;
            std::memcpy(&pixel, row + x * 4, sizeof pixel);
            return pixel;
        });
        break;
    case PixelFormat::index:
        visit([](const std::byte *row, int x) { return std::to_integer<uint32_t>(row[x]); });
        break;
    case PixelFormat::mono: visit([](const std::byte *row, int x) { return uint32_t{bitAt(row, x)}; }); break;
    }
}

} // namespace

// Shrinking 10 columns to 4, i = 1 starts at 10 / 4 = 2 and the next one at 20 / 4 = 5, so joined
// gives 2 to 4. When enlarging, next - 1 can fall below first, and max keeps one column. size must
// not be 0.
SourceRows::Range SourceRows::sourceOf(int i, int size, int sourceSize, bool mirrored, bool joined) {
    if (mirrored) i = size - 1 - i;
    const int first = static_cast<int>(int64_t{i} * sourceSize / size);
    const int next = static_cast<int>((int64_t{i} + 1) * sourceSize / size);
    return {first, joined ? std::max(first, next - 1) : first};
}

// Always counts joined columns, so the result covers each join mode. The part must not be empty,
// because its last column, end - 1, is looked up.
Rect SourceRows::needed(const Stretch &stretch, const Rect &part) {
    const auto range = [](int first, int end, int size, int sourceSize, bool mirrored) {
        // Mirroring the range here lets both lookups run unmirrored, with the lower source column
        // first. The pair copies both values before either is overwritten.
        if (mirrored) std::tie(first, end) = std::pair(size - end, size - first);
        return std::pair(sourceOf(first, size, sourceSize, false, true).first,
                         sourceOf(end - 1, size, sourceSize, false, true).last + 1);
    };
    const Rect &to = stretch.to, &from = stretch.from;
    const auto [left, right] =
        range(part.left - to.left, part.right - to.left, to.width(), from.width(), stretch.mirrorX);
    const auto [top, bottom] =
        range(part.top - to.top, part.bottom - to.top, to.height(), from.height(), stretch.mirrorY);
    return {from.left + left, from.top + top, from.left + right, from.top + bottom};
}

Rect SourceRows::available(const Surface &from, const Stretch &stretch) {
    // Columns rise or fall steadily with the source's, so those with a source lie side by side.
    const auto cut = [](int start, int size, int sourceStart, int sourceSize, bool mirrored, int limit) {
        // Says whether a column's source lies before (-1), on (0) or beyond (1) the surface. Only
        // the first column of a joined range counts; the constructor and fetch cut the last one to
        // the surface.
        const auto inside = [&](int i) {
            const int source = sourceStart + sourceOf(i, size, sourceSize, mirrored, false).first;
            return source < 0 ? -1 : source < limit ? 0 : 1;
        };
        // The first column that is at least as far as `side`, seen from the end where the source begins.
        const auto search = [&](int side) {
            int low = 0, high = size;
            while (low < high) {
                const int middle = low + (high - low) / 2;
                if (inside(mirrored ? size - 1 - middle : middle) >= side)
                    high = middle;
                else
                    low = middle + 1;
            }
            return low;
        };
        const int first = search(0), end = search(1);
        // The search counted from the mirrored end, so the result is turned back. With four
        // columns from source -1 to 2 on a wide surface, first is 1 and end is 4: columns 1 to 3
        // unmirrored, 0 to 2 mirrored.
        return mirrored ? std::pair(start + size - end, start + size - first)
                        : std::pair(start + first, start + end);
    };
    const auto [left, right] = cut(stretch.to.left, stretch.to.width(), stretch.from.left,
                                   stretch.from.width(), stretch.mirrorX, from.size().width);
    const auto [top, bottom] = cut(stretch.to.top, stretch.to.height(), stretch.from.top,
                                   stretch.from.height(), stretch.mirrorY, from.size().height);
    return {left, top, right, bottom};
}

SourceRows::SourceRows(const Surface &from, PixelFormat to, const Stretch &stretch,
                       const PixelConversion &conversion, const Rect &needed)
    : from_(from), to_(to), stretch_(stretch), conversion_(conversion),
      asItIs_(from.format() == to && stretch.plain()), firstColumn_(needed.left) {
    if (stretch.plain()) return;
    const int limit = from.size().width - 1;
    columns_.reserve(needed.width());
    for (int x = needed.left; x < needed.right; ++x) {
        // Ranges are stored from needed.left on, and fetch subtracts firstColumn_ to find them.
        // Stretched rows must therefore be asked for within needed.
        const Range range = sourceOf(x - stretch.to.left, stretch.to.width(), stretch.from.width(),
                                     stretch.mirrorX, stretch.join != Stretch::drop);
        columns_.push_back(
            {range.first + stretch.from.left, std::min(range.last + stretch.from.left, limit)});
    }
}

// Takes a destination row and fills pixels_ with one source value per destination column, not yet
// converted.
void SourceRows::fetch(int y, int left, int right) {
    const int count = right - left;
    pixels_.resize(count);
    if (stretch_.plain()) {
        const std::byte *row = from_.row(y - stretch_.to.top + stretch_.from.top);
        const int start = left - stretch_.to.left + stretch_.from.left;
        withReader(from_.format(), [&](auto read) {
            for (int i = 0; i < count; ++i) pixels_[i] = read(row, start + i);
        });
        return;
    }
    Range rows = sourceOf(y - stretch_.to.top, stretch_.to.height(), stretch_.from.height(), stretch_.mirrorY,
                          stretch_.join != Stretch::drop);
    rows.first += stretch_.from.top;
    rows.last = std::min(rows.last + stretch_.from.top, from_.size().height - 1);
    const Range *columns = columns_.data() + (left - firstColumn_);
    withReader(from_.format(), [&](auto read) {
        const std::byte *row = from_.row(rows.first);
        if (stretch_.join == Stretch::drop) {
            for (int i = 0; i < count; ++i) pixels_[i] = read(row, columns[i].first);
            return;
        }
        const bool byAnd = stretch_.join == Stretch::byAnd;
        // All ones leave the first value unchanged under and, zeros do so under or.
        std::fill(pixels_.begin(), pixels_.end(), byAnd ? ~0u : 0u);
        for (int sourceY = rows.first; sourceY <= rows.last; ++sourceY) {
            row = from_.row(sourceY);
            for (int i = 0; i < count; ++i)
                for (int x = columns[i].first; x <= columns[i].last; ++x)
                    pixels_[i] = byAnd ? pixels_[i] & read(row, x) : pixels_[i] | read(row, x);
        }
    });
}

// Works in place and needs a palette in the last two cases, between index and colour.
void SourceRows::convert() {
    const PixelFormat from = from_.format();
    if (from == to_) return;
    if (from == PixelFormat::mono) {
        for (uint32_t &pixel : pixels_) pixel = pixel ? conversion_.one : conversion_.zero;
    } else if (to_ == PixelFormat::mono) {
        for (uint32_t &pixel : pixels_) pixel = pixel == conversion_.key;
    } else if (from == PixelFormat::index) {
        for (uint32_t &pixel : pixels_) pixel = conversion_.palette->pixel(pixel);
    } else {
        uint32_t last = 0, index = 0; // neighbours are often alike, and a search is slow
        for (uint32_t &pixel : pixels_) {
            // last and index start at 0, so pixels of value 0 at the beginning of a row get index
            // 0 without a search.
            if (pixel != last) index = conversion_.palette->nearest(last = pixel);
            pixel = index;
        }
    }
}

// Colour pixels are already in their final form. For the others left decides where in the first
// byte the row begins.
const std::byte *SourceRows::pack(int left) {
    if (to_ == PixelFormat::colour) return reinterpret_cast<const std::byte *>(pixels_.data());
    bytes_.resize(rowPart(to_, left, left + static_cast<int>(pixels_.size())).count);
    packPixels(to_, pixels_, left, bytes_.data());
    return bytes_.data();
}

const std::byte *SourceRows::row(int y, int left, int right) {
    const int start = left - stretch_.to.left + stretch_.from.left;
    if (asItIs_) {
        const std::byte *row = from_.row(y - stretch_.to.top + stretch_.from.top);
        if (to_ != PixelFormat::mono) return row + rowPart(to_, start, start + 1).first;
        // Source and destination start at the same bit of a byte, as with start 5 and left 13, so
        // the source bytes can be used unmoved.
        if ((start - left) % 8 == 0) return row + start / 8;
        bytes_.resize((left % 8 + right - left + 7) / 8);
        shiftBits(row, from_.stride(), start, right - left, left % 8, bytes_.data());
        return bytes_.data();
    }
    // The formats differ here, or asItIs_ would have been true, so the bits become the two values
    // zero and one.
    if (from_.format() == PixelFormat::mono && stretch_.plain()) {
        pixels_.resize(right - left);
        expandBits(from_.row(y - stretch_.to.top + stretch_.from.top), start, right - left, conversion_.zero,
                   conversion_.one, pixels_.data());
    } else {
        fetch(y, left, right);
        convert();
    }
    return pack(left);
}

const std::byte *SourceRows::copyOfRow(int y, int left, int right) {
    const std::byte *bytes = row(y, left, right);
    // row may point into the source surface or pixels_; the copy stays intact while the
    // destination is written. Bytes already in bytes_ are left there, since a vector must not be
    // assigned from its own range.
    if (bytes != bytes_.data()) bytes_.assign(bytes, bytes + rowPart(to_, left, right).count);
    return bytes_.data();
}

void copyArea(Surface &to, const Boxes &area, const Surface &from, int dx, int dy) {
    if (area.empty()) return;
    const Rect box = area.bounds();
    const Stretch shift{box, {box.left - dx, box.top - dy, box.right - dx, box.bottom - dy}};
    SourceRows rows(from, to.format(), shift, {}, box);
    // Within one surface, a move down or to the right would overwrite pixels still to be read if
    // it began at the top or left; the flag tells eachRow of such moves.
    eachRow(area, dy > 0 || (dy == 0 && dx > 0), [&](int y, int left, int right) {
        copyRow(to, y, rowPart(to.format(), left, right), rows.row(y, left, right));
    });
}

} // namespace platform
