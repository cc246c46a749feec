/*
 * Codes bytes as plain runs and copies of earlier bytes, and decodes them again. `LzEncode` takes
 * the data in pieces of 64 KB, each with a new `Matcher`, so no copy reaches back beyond its
 * piece; what is found goes to `Output`, which counts the codes of the open group and starts
 * another at each border of the stream. Encoder and decoder both find the next count through
 * `nextGroup`. They must agree on the gaps it leaves, or everything behind the first gap is
 * misread.
 */
#include "engine/store/lz_codec.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace engine {
namespace {

constexpr size_t border = 0x10000; // groups cross none of these
constexpr size_t window = 4096;    // furthest distance of a copy
// The limits of the code: 15 x 128 + 127 + 4 = 2051. A copy takes three bytes, so four is the
// shortest that gains anything, and `Matcher` hashes just as many.
constexpr size_t shortestCopy = 4, longestCopy = 2051;
constexpr size_t longestPlain = 128;
constexpr size_t copyCodeSize = 3;
constexpr size_t smallestGroup = 2 + copyCodeSize;

// Where the next group begins when the last one ended at `position`.
size_t nextGroup(size_t position) {
    // At position 65531 five bytes are left, enough for a count and a copy, and the group begins
    // there. At 65532 only four are left, and it begins at 65536.
    const size_t left = border - position % border;
    return left < smallestGroup ? position + left : position;
}

// The coded stream while it grows: opens and closes groups as the borders ask for it.
class Output {
public:
    // Growing the vector fills the gap and the count with zeros; `closeGroup` sets the count once
    // it is known. A group that is opened and never closed thus reads as the end of the stream.
    void openGroup() {
        bytes_.resize(nextGroup(bytes_.size()));
        group_ = bytes_.size();
        bytes_.resize(group_ + 2);
        codes_ = 0;
    }
    // The count fits 16 bits: a code takes at least two bytes and a group lies within 64 KB, so
    // there are at most 32767 codes.
    void closeGroup() {
        bytes_[group_] = static_cast<uint8_t>(codes_);
        bytes_[group_ + 1] = static_cast<uint8_t>(codes_ >> 8);
    }
    // A run is cut at 128 bytes and at the border: 300 bytes with enough room become codes for
    // 128, 128 and 44. Two bytes of room are the least that is useful, the code and one byte of
    // data.
    void plain(std::span<const uint8_t> data) {
        while (!data.empty()) {
            makeRoom(2);
            const size_t length = std::min({data.size(), longestPlain, room() - 1});
            bytes_.push_back(static_cast<uint8_t>(length - 1));
            bytes_.insert(bytes_.end(), data.begin(), data.begin() + static_cast<ptrdiff_t>(length));
            ++codes_;
            data = data.subspan(length);
        }
    }
    // Length 200 and distance 300 are stored as 196 and 299, which gives the bytes C4 2B 11.
    void copy(size_t length, size_t distance) {
        makeRoom(copyCodeSize);
        length -= shortestCopy;
        distance -= 1;
        bytes_.push_back(static_cast<uint8_t>(0x80 | length % 128));
        bytes_.push_back(static_cast<uint8_t>(distance));
        bytes_.push_back(static_cast<uint8_t>(distance >> 8 << 4 | length / 128));
        ++codes_;
    }
    std::vector<uint8_t> take() { return std::move(bytes_); }

private:
    // Bytes up to the next border; the last one may just have been filled.
    size_t room() const { return (border - bytes_.size() % border) % border; }
    // At most three bytes are asked for, so when they don't fit, fewer than the five of a smallest
    // group are left and the new group starts behind the border. One call is therefore enough.
    void makeRoom(size_t size) {
        if (room() >= size) return;
        closeGroup();
        openGroup();
    }

    std::vector<uint8_t> bytes_;
    size_t group_ = 0, codes_ = 0;
};

// Finds earlier copies of what stands at a position: chains of the positions whose next four bytes hash
// alike.
class Matcher {
public:
    explicit Matcher(std::span<const uint8_t> piece) : piece_(piece) { latest_.fill(none); }

    struct Match {
        size_t length = 0, distance = 0;
    };

    // Must be called before `enter` for the same position, which would otherwise find itself at
    // distance 0. Candidates come nearest first and only a longer one replaces the best, so the
    // nearest of equal length wins.
    Match longest(size_t position) const {
        Match best;
        const size_t limit = std::min(longestCopy, piece_.size() - position);
        // Also keeps `hash` from reading past the end of the piece.
        if (limit < shortestCopy) return best;
        // Uniform pictures have endless chains: a row of candidates that brings nothing ends the search.
        int patience = 50;
        for (uint32_t at = latest_[hash(position)]; at != none && position - at <= window && patience > 0;
             at = earlier_[at % window]) {
            const size_t length = common(at, position, limit);
            if (length > best.length) {
                best = {length, position - at};
                if (length == limit) break;
                patience = 50;
            } else {
                --patience;
            }
        }
        return best.length < shortestCopy ? Match{} : best;
    }

    // Puts the position at the head of its chain. `earlier_` is a ring of 4096 places: the one
    // overwritten belongs to a position that is out of reach for all later ones.
    void enter(size_t position) {
        if (piece_.size() - position < shortestCopy) return;
        uint32_t &latest = latest_[hash(position)];
        earlier_[position % window] = latest;
        latest = static_cast<uint32_t>(position);
    }

private:
    static constexpr uint32_t none = UINT32_MAX;

    size_t hash(size_t position) const {
        uint32_t word;
        std::memcpy(&word, &piece_[position], 4);
        // The product wraps at 32 bits, and its upper 15 bits are an index into `latest_`.
        return word * 2654435761u >> 17;
    }
    // The two stretches may overlap. Of 100 equal bytes the first stays plain and the other 99
    // become one copy from distance 1.
    size_t common(size_t a, size_t b, size_t limit) const {
        return static_cast<size_t>(std::mismatch(&piece_[a], &piece_[a] + limit, &piece_[b]).first -
                                   &piece_[a]);
    }

    std::span<const uint8_t> piece_;
    std::array<uint32_t, 1 << 15> latest_;
    std::array<uint32_t, window> earlier_;
};

} // namespace

std::optional<std::vector<uint8_t>> LzEncode(std::span<const uint8_t> data, const CodingProgress &progress) {
    Output output;
    output.openGroup();
    for (size_t start = 0; start < data.size(); start += border) {
        const auto piece = data.subspan(start, std::min(border, data.size() - start));
        if (start != 0) {
            output.closeGroup();
            output.openGroup();
        }
        Matcher matcher(piece);
        size_t plainFrom = 0, position = 0;
        while (position < piece.size()) {
            const auto match = matcher.longest(position);
            if (match.length == 0) {
                // The byte stays in the plain run that began at `plainFrom`, which is put out
                // before the next copy or at the end of the piece.
                matcher.enter(position++);
                continue;
            }
            output.plain(piece.subspan(plainFrom, position - plainFrom));
            output.copy(match.length, match.distance);
            // Positions inside the copy are entered as well, so later matches can start there.
            for (const size_t end = position + match.length; position < end;) matcher.enter(position++);
            plainFrom = position;
            if (progress && !progress(start + position)) return std::nullopt;
        }
        output.plain(piece.subspan(plainFrom));
        if (progress && !progress(start + piece.size())) return std::nullopt;
    }
    output.closeGroup();
    // Empty data has its end already: the only group was closed with 0 codes.
    if (!data.empty()) output.openGroup(); // the count 0 that ends the stream
    return output.take();
}

// Each length is tested against what is left of both spans before it is used. `in` and `out` never
// pass the ends there, so the subtractions cannot wrap. Bytes behind the closing count are
// ignored.
std::optional<size_t> LzDecode(std::span<const uint8_t> coded, std::span<uint8_t> destination) {
    size_t in = 0, out = 0;
    for (;;) {
        in = nextGroup(in);
        if (coded.size() < in + 2) return std::nullopt;
        size_t codes = coded[in] | coded[in + 1] << 8;
        if (codes == 0) return out;
        for (in += 2; codes > 0; --codes) {
            if (in >= coded.size()) return std::nullopt;
            const size_t first = coded[in++];
            if (first < 0x80) {
                const size_t length = first + 1;
                if (coded.size() - in < length || destination.size() - out < length) return std::nullopt;
                std::memcpy(&destination[out], &coded[in], length);
                in += length;
                out += length;
                continue;
            }
            if (coded.size() - in < 2) return std::nullopt;
            const size_t length = (coded[in + 1] & 15) * 128 + (first & 127) + shortestCopy;
            const size_t distance = (coded[in + 1] >> 4) * 256 + coded[in] + 1;
            in += 2;
            // A distance greater than `out` would point in front of the destination.
            if (distance > out || destination.size() - out < length) return std::nullopt;
            // Byte by byte where source and target overlap: that repeats the pattern.
            uint8_t *to = &destination[out];
            // `memcpy` is only allowed when the two stretches don't overlap.
            if (distance >= length) {
                std::memcpy(to, to - distance, length);
            } else if (distance == 1) {
                std::memset(to, to[-1], length);
            } else {
                // With "abc" in front, distance 3 and length 7 give "abcabca": later bytes are
                // read from those just written.
                const uint8_t *const from = to - distance;
                for (size_t i = 0; i < length; ++i) to[i] = from[i];
            }
            out += length;
        }
    }
}

} // namespace engine
