/*
 * Joins pattern, source and destination on whole bytes, 32 at a time where it can. A truth table
 * is first turned into a few bit factors, so the loops need only and and exclusive-or and never
 * look at the table. Pattern lays out its rows in the surface's format, Ink combines them with a
 * table and an optional mask, and fillBox applies the result; joinRow makes its factors anew for
 * each row. Bytes shared with pixels outside a monochrome part are restored afterwards.
 */
#include "platform/drawing/raster.h"

#include <cstring>

namespace platform {

namespace {

// The compiler does not find these by itself in plain loops.
using Vector = uint64_t __attribute__((vector_size(16)));

// Copies because the address may have any alignment; store does the same.
template<class Word>
inline Word load(const void *from) {
    Word word;
    std::memcpy(&word, from, sizeof word);
    return word;
}

// Any table, with the pattern's bits put in, is an exclusive-or of these four:
// result = constant ^ (d & D) ^ (s & S) ^ (both & S & D). All repeat as the pattern does.
struct Factors {
    using Period = std::array<std::byte, Pattern::period>;
    Period constant, d, s, both;
};

Factors factorsOf(PixelFormat format, const std::byte *pattern, Truth table) {
    // Each factor is the parity of some rows of the table, chosen by the pattern's bit.
    const auto factor = [&](Truth rows, uint64_t kept = ~uint64_t{0}) {
        // The low four bits of the table hold for pattern bit 0, the high four for 1. Within four
        // bits t0 to t3, indexed by 2 S + D, the constant is t0, d is t0 ^ t1, s is t0 ^ t2, and
        // both is the parity of all four. For 0xCC these are 0, 0, 1, 0, which leaves the source
        // alone.
        const uint64_t without = __builtin_parity(table & rows) ? kept : 0;
        const uint64_t with = __builtin_parity(table >> 4 & rows) ? kept : 0;
        Factors::Period made;
        for (size_t at = 0; at < made.size(); at += sizeof(Vector)) {
            const auto p = load<Vector>(pattern + at);
            const Vector bits = (p & with) | (~p & without);
            std::memcpy(made.data() + at, &bits, sizeof bits);
        }
        return made;
    };
    // The unused byte of a colour stays 0.
    const uint64_t kept = format == PixelFormat::colour ? 0x00FFFFFF'00FFFFFF : ~uint64_t{0};
    // Only the constant can set bits by itself. The others are and-ed with source or destination
    // bytes, whose unused byte is already 0 under the rule above.
    return {factor(0b0001, kept), factor(0b0011), factor(0b0101), factor(0b1111)};
}

// A row in whole periods of the pattern, then what is left in ever smaller words: whole(offset), rest(offset,
// Word).
template<class Whole, class Rest>
inline void eachPart(size_t count, Whole whole, Rest rest) {
    // 47 bytes go as 32, 8, 4, 1, 1, 1. Each word starts at a multiple of its own size, so a load
    // at offset % 32 never runs past the end of the period. The second argument of `rest` is there
    // only for its type.
    size_t at = 0;
    for (; at + Pattern::period <= count; at += Pattern::period) whole(at);
    for (; at + 8 <= count; at += 8) rest(at, uint64_t{});
    for (; at + 4 <= count; at += 4) rest(at, uint32_t{});
    for (; at < count; ++at) rest(at, uint8_t{});
}

template<class Word>
inline void store(std::byte *to, Word word) {
    std::memcpy(to, &word, sizeof word);
}

// A period in two registers. Reading it from memory each time would take as long as all the rest.
struct Halves {
    explicit Halves(const std::byte *period)
        : first(load<Vector>(period)), second(load<Vector>(period + 16)) {}
    const Vector first, second;
};

// The three loops.

void fill(std::byte *to, size_t count, const std::byte *pixels) {
    // Needs 32 readable bytes of pixels, with the first one meeting the first byte of the row.
    const Halves p(pixels);
    eachPart(
        count,
        [&](size_t at) {
            store(to + at, p.first);
            store(to + at + 16, p.second);
        },
        [&](size_t at, auto kind) { store(to + at, load<decltype(kind)>(pixels + at % Pattern::period)); });
}

// New byte = constant ^ (factor & old byte). Both tables must start at the phase of the row's
// first byte, as the offsets here count from 0.
void join(std::byte *to, size_t count, const std::byte *constant, const std::byte *factor) {
    const Halves c(constant), f(factor);
    eachPart(
        count,
        [&](size_t at) {
            store(to + at, c.first ^ (f.first & load<Vector>(to + at)));
            store(to + at + 16, c.second ^ (f.second & load<Vector>(to + at + 16)));
        },
        [&](size_t at, auto kind) {
            using Word = decltype(kind);
            const size_t phase = at % Pattern::period;
            const Word result =
                load<Word>(constant + phase) ^ (load<Word>(factor + phase) & load<Word>(to + at));
            store(to + at, result);
        });
}

void join(std::byte *to, const std::byte *from, size_t count, const Factors &factors) {
    const Halves constant(factors.constant.data()), d(factors.d.data()), s(factors.s.data()),
        both(factors.both.data());
    eachPart(
        count,
        [&](size_t at) {
            const Vector d1 = load<Vector>(to + at), s1 = load<Vector>(from + at);
            // The source is factored out of two terms, which saves an and: s & S ^ both & S & D
            // equals S & (s ^ both & D).
            store(to + at, constant.first ^ (d.first & d1) ^ (s1 & (s.first ^ (both.first & d1))));
            const Vector d2 = load<Vector>(to + at + 16), s2 = load<Vector>(from + at + 16);
            store(to + at + 16, constant.second ^ (d.second & d2) ^ (s2 & (s.second ^ (both.second & d2))));
        },
        [&](size_t at, auto kind) {
            using Word = decltype(kind);
            const auto factor = [at](const Factors::Period &period) {
                return load<Word>(period.data() + at % Pattern::period);
            };
            const Word d1 = load<Word>(to + at), s1 = load<Word>(from + at);
            const Word result = factor(factors.constant) ^ (factor(factors.d) & d1) ^
                                (s1 & (factor(factors.s) ^ (factor(factors.both) & d1)));
            store(to + at, result);
        });
}

// Lets an operation work on whole bytes and puts back the bits beside the part.
template<class Work>
inline void keepingEdges(std::byte *to, const RowPart &part, Work work) {
    // Both bytes are saved before the work overwrites them, so the part must hold at least one. If
    // it holds just one, the two masks are equal and the second repair changes nothing.
    const std::byte first = to[0], last = to[part.count - 1];
    work();
    to[0] = (to[0] & part.firstMask) | (first & ~part.firstMask);
    to[part.count - 1] = (to[part.count - 1] & part.lastMask) | (last & ~part.lastMask);
}

} // namespace

// With a row mask of 0, row() gives the first row for every y, so the other seven are never
// filled.
Pattern::Pattern(PixelFormat format, uint32_t pixel) : rowMask_(0) {
    std::array<uint32_t, 8> pixels;
    pixels.fill(pixel);
    setRow(format, 0, pixels);
}

Pattern::Pattern(PixelFormat format, const Cell &cell, Point origin) : rowMask_(7) {
    for (int y = 0; y < 8; ++y) {
        std::array<uint32_t, 8> pixels;
        // The & 7 also wraps negative differences: at x = 0 with the origin at 3, -3 & 7 is 5.
        for (int x = 0; x < 8; ++x) pixels[x] = cell[(y - origin.y) & 7][(x - origin.x) & 7];
        setRow(format, y, pixels);
    }
}

void Pattern::setRow(PixelFormat format, int row, const std::array<uint32_t, 8> &pixels) {
    std::byte *out = rows_[row].data();
    size_t size = 0; // of eight pixels
    switch (format) {
    case PixelFormat::colour: std::memcpy(out, pixels.data(), size = 32); break;
    case PixelFormat::index:
        for (; size < 8; ++size) out[size] = static_cast<std::byte>(pixels[size]);
        break;
    case PixelFormat::mono:
        size = 1;
        out[0] = std::byte{0};
        // The leftmost pixel is the highest bit of the byte.
        for (int x = 0; x < 8; ++x) out[0] |= static_cast<std::byte>((pixels[x] & 1) << (7 - x));
        break;
    }
    // Doubles what is there until 64 bytes are full, from 32, 8 or 1. Two periods in a row let a
    // caller start at any phase up to 31 and still read 32 bytes.
    for (; size < rows_[row].size(); size *= 2) std::memcpy(out + size, out, size);
}

RowPart monochromePart(int left, int right) {
    const auto l = static_cast<size_t>(left), r = static_cast<size_t>(right);
    // Pixels 3 to 9 (right = 10) give 2 bytes from byte 0 on, with masks 0x1F and 0xC0. The part
    // must not be empty, since the last mask is made from right - 1.
    RowPart part{l / 8, (r + 7) / 8 - l / 8, static_cast<std::byte>(0xFF >> l % 8),
                 static_cast<std::byte>(0xFF << (7 - (r - 1) % 8))};
    // Both ends lie in the same byte: pixels 2 to 4 give 0x3F & 0xF8 = 0x38.
    if (part.count == 1) part.firstMask = part.lastMask = part.firstMask & part.lastMask;
    return part;
}

void packPixels(PixelFormat format, std::span<const uint32_t> pixels, int left, std::byte *out) {
    switch (format) {
    case PixelFormat::colour: std::memcpy(out, pixels.data(), pixels.size_bytes()); break;
    case PixelFormat::index:
        for (size_t i = 0; i < pixels.size(); ++i) out[i] = static_cast<std::byte>(pixels[i]);
        break;
    case PixelFormat::mono: {
        unsigned bits = 0;
        // Starting in the middle of a byte makes the first one complete early, with zeros above.
        // From left = 6, the pixels 1, 0, 1 become 0x02 and 0x80.
        size_t at = static_cast<size_t>(left) % 8;
        for (const uint32_t pixel : pixels) {
            bits = bits << 1 | (pixel & 1);
            if (++at % 8 == 0) *out++ = static_cast<std::byte>(bits);
        }
        if (at % 8 != 0) *out = static_cast<std::byte>(bits << (8 - at % 8));
        break;
    }
    }
}

// A mask makes the ink depend on the old pixels even if the table does not, and needs eight rows
// even for one colour.
Ink::Ink(PixelFormat format, const Pattern &pattern, Truth table, const Pattern *mask)
    : blind_(!needsDestination(table) && !mask), rowMask_(pattern.plain() && !mask ? 0 : 7) {
    for (int y = 0; y <= rowMask_; ++y) {
        const Factors factors = factorsOf(format, pattern.row(y), table);
        Row &row = rows_[y];
        // Written twice over, so that fillBox can start reading at any phase.
        for (const size_t at : {size_t{0}, Pattern::period}) {
            std::memcpy(row.constant.data() + at, factors.constant.data(), Pattern::period);
            std::memcpy(row.factor.data() + at, factors.d.data(), Pattern::period);
        }
        for (size_t at = 0; mask && at < row.constant.size(); ++at) {
            // Where the mask is 0 the constant becomes 0 and the factor 1, so constant ^ (factor &
            // old) gives the old bit back.
            row.constant[at] &= mask->row(y)[at];
            row.factor[at] |= ~mask->row(y)[at];
        }
    }
}

void fillBox(Surface &to, const Rect &box, const Ink &ink) {
    const RowPart part = rowPart(to.format(), box.left, box.right);
    // Patterns hang on the surface's left edge, not on the box, so neighbouring boxes join without
    // a seam. In true colour a box from x = 10 starts at byte 40, phase 8.
    const size_t phase = part.first % Pattern::period;
    std::byte *pixels = to.row(box.top) + part.first;
    for (int y = box.top; y < box.bottom; ++y, pixels += to.stride()) {
        const Ink::Row &row = ink.rows_[y & ink.rowMask_];
        const auto work = [&] {
            if (ink.blind_)
                fill(pixels, part.count, row.constant.data() + phase);
            else
                join(pixels, part.count, row.constant.data() + phase, row.factor.data() + phase);
        };
        if (to.format() == PixelFormat::mono)
            keepingEdges(pixels, part, work);
        else
            work();
    }
}

void copyRow(Surface &to, int y, const RowPart &part, const std::byte *from) {
    std::byte *row = to.row(y) + part.first;
    // The source may lie in the same row and overlap the target, which memcpy would not allow.
    keepingEdges(row, part, [&] { std::memmove(row, from, part.count); });
}

void joinRow(Surface &to, int y, const RowPart &part, const std::byte *from, const Pattern &pattern,
             Truth table) {
    std::byte *row = to.row(y) + part.first;
    // The factors are made from the pattern's bytes at the phase of the part, so join can count
    // from 0. The doubled row has the 32 bytes this reads.
    const Factors factors = factorsOf(to.format(), pattern.row(y) + part.first % Pattern::period, table);
    keepingEdges(row, part, [&] { join(row, from, part.count, factors); });
}

} // namespace platform
