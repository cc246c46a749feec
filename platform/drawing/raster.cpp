#include "platform/drawing/raster.h"

#include <cstring>

namespace platform {

namespace {

// The compiler does not find these by itself in plain loops.
using Vector = uint64_t __attribute__((vector_size(16)));

template<class Word>
inline Word load(const void *from) {
    Word word;
    std::memcpy(&word, from, sizeof word);
    return word;
}

// What repeats along a row, seen from some byte on.
struct Period {
    Vector halves[2];

    template<class Word>
    Word at(size_t phase) const {
        return load<Word>(reinterpret_cast<const std::byte *>(this) + phase);
    }
};

// Any table, with the pattern's bits put in, is an exclusive-or of these four:
// result = constant ^ (d & D) ^ (s & S) ^ (both & S & D).
struct Factors {
    Period constant, d, s, both;
};

Factors factorsOf(PixelFormat format, const std::byte *pattern, Truth table) {
    // Each factor is the parity of some rows of the table, chosen by the pattern's bit.
    const auto factor = [&](Truth rows) {
        const uint64_t without = __builtin_parity(table & rows) ? ~uint64_t{0} : 0;
        const uint64_t with = __builtin_parity(table >> 4 & rows) ? ~uint64_t{0} : 0;
        Period made;
        for (int half = 0; half < 2; ++half) {
            const auto p = load<Vector>(pattern + half * sizeof(Vector));
            made.halves[half] = (p & with) | (~p & without);
        }
        return made;
    };
    Factors factors{factor(0b0001), factor(0b0011), factor(0b0101), factor(0b1111)};
    if (format == PixelFormat::colour) // the unused byte stays 0
        for (Vector &half : factors.constant.halves) half &= uint64_t{0x00FFFFFF'00FFFFFF};
    return factors;
}

// Runs step(offset, phase of the pattern, Word) over a row: whole periods, then what is left in ever smaller
// words.
template<class Step>
inline void eachWord(size_t count, Step step) {
    size_t at = 0;
    for (; at + Pattern::period <= count; at += Pattern::period) {
        step(at, 0, Vector{});
        step(at + sizeof(Vector), sizeof(Vector), Vector{});
    }
    for (; at + 8 <= count; at += 8) step(at, at % Pattern::period, uint64_t{});
    for (; at + 4 <= count; at += 4) step(at, at % Pattern::period, uint32_t{});
    for (; at < count; ++at) step(at, at % Pattern::period, uint8_t{});
}

// The three loops. Factors come as copies, so that the compiler sees that no pixel is written over them.

void fill(std::byte *to, size_t count, const Period pixels) {
    eachWord(count, [&](size_t at, size_t phase, auto kind) {
        const auto word = pixels.at<decltype(kind)>(phase);
        std::memcpy(to + at, &word, sizeof word);
    });
}

void join(std::byte *to, size_t count, const Period constant, const Period factor) {
    eachWord(count, [&](size_t at, size_t phase, auto kind) {
        using Word = decltype(kind);
        const Word result = constant.at<Word>(phase) ^ (factor.at<Word>(phase) & load<Word>(to + at));
        std::memcpy(to + at, &result, sizeof result);
    });
}

void join(std::byte *to, const std::byte *from, size_t count, const Factors factors) {
    eachWord(count, [&](size_t at, size_t phase, auto kind) {
        using Word = decltype(kind);
        const Word d = load<Word>(to + at), s = load<Word>(from + at);
        const Word result = factors.constant.at<Word>(phase) ^ (factors.d.at<Word>(phase) & d) ^
                            (s & (factors.s.at<Word>(phase) ^ (factors.both.at<Word>(phase) & d)));
        std::memcpy(to + at, &result, sizeof result);
    });
}

// Lets an operation work on whole bytes and puts back the bits beside the part.
template<class Work>
inline void keepingEdges(std::byte *to, const RowPart &part, Work work) {
    const std::byte first = to[0], last = to[part.count - 1];
    work();
    to[0] = (to[0] & part.firstMask) | (first & ~part.firstMask);
    to[part.count - 1] = (to[part.count - 1] & part.lastMask) | (last & ~part.lastMask);
}

} // namespace

Pattern::Pattern(PixelFormat format, uint32_t pixel) : rowMask_(0) {
    std::array<uint32_t, 8> pixels;
    pixels.fill(pixel);
    setRow(format, 0, pixels);
}

Pattern::Pattern(PixelFormat format, const Cell &cell, Point origin) : rowMask_(7) {
    for (int y = 0; y < 8; ++y) {
        std::array<uint32_t, 8> pixels;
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
        for (int x = 0; x < 8; ++x) out[0] |= static_cast<std::byte>((pixels[x] & 1) << (7 - x));
        break;
    }
    for (; size < rows_[row].size(); size *= 2) std::memcpy(out + size, out, size);
}

RowPart rowPart(PixelFormat format, int left, int right) {
    const auto l = static_cast<size_t>(left), r = static_cast<size_t>(right);
    switch (format) {
    case PixelFormat::colour: return {l * 4, (r - l) * 4};
    case PixelFormat::index: return {l, r - l};
    case PixelFormat::mono: break;
    }
    RowPart part{l / 8, (r + 7) / 8 - l / 8, static_cast<std::byte>(0xFF >> l % 8),
                 static_cast<std::byte>(0xFF << (7 - (r - 1) % 8))};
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

Ink::Ink(PixelFormat format, const Pattern &pattern, Truth table, const Pattern *mask)
    : blind_(!needsDestination(table) && !mask), rowMask_(pattern.plain() && !mask ? 0 : 7) {
    for (int y = 0; y <= rowMask_; ++y)
        for (size_t at = 0; at < 2 * Pattern::period; at += Pattern::period) {
            Factors factors = factorsOf(format, pattern.row(y), table);
            if (mask)
                for (int half = 0; half < 2; ++half) {
                    const auto bits = load<Vector>(mask->row(y) + half * sizeof(Vector));
                    factors.constant.halves[half] &= bits;
                    factors.d.halves[half] |= ~bits;
                }
            std::memcpy(rows_[y].constant.data() + at, &factors.constant, Pattern::period);
            std::memcpy(rows_[y].factor.data() + at, &factors.d, Pattern::period);
        }
}

void fillBox(Surface &to, const Rect &box, const Ink &ink) {
    const RowPart part = rowPart(to.format(), box.left, box.right);
    const size_t phase = part.first % Pattern::period;
    for (int y = box.top; y < box.bottom; ++y) {
        const Ink::Row &inkRow = ink.rows_[y & ink.rowMask_];
        std::byte *row = to.row(y) + part.first;
        const auto work = [&] {
            const auto constant = load<Period>(inkRow.constant.data() + phase);
            if (ink.blind_)
                fill(row, part.count, constant);
            else
                join(row, part.count, constant, load<Period>(inkRow.factor.data() + phase));
        };
        if (to.format() == PixelFormat::mono)
            keepingEdges(row, part, work);
        else
            work();
    }
}

void copyRow(Surface &to, int y, const RowPart &part, const std::byte *from) {
    std::byte *row = to.row(y) + part.first;
    keepingEdges(row, part, [&] { std::memmove(row, from, part.count); });
}

void joinRow(Surface &to, int y, const RowPart &part, const std::byte *from, const Pattern &pattern,
             Truth table) {
    std::byte *row = to.row(y) + part.first;
    const Factors factors = factorsOf(to.format(), pattern.row(y) + part.first % Pattern::period, table);
    keepingEdges(row, part, [&] { join(row, from, part.count, factors); });
}

} // namespace platform
