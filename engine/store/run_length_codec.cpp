/*
 * Packs bytes into codes for runs and for plain stretches, grouped in counted blocks, and unpacks
 * them again. The encoder looks for the next run, writes what stands before it as plain codes and
 * then the run itself, while two helpers open and close blocks around the borders. Both directions
 * find the start of a block with nextBlock, so a change there changes the format for both.
 */
#include "engine/store/run_length_codec.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace engine {
namespace {

constexpr size_t border = 0x10000; // blocks cross none of these
// A run of 248 is stored as 245, the highest first byte that still means a run. Ten plain bytes
// give 245 + 10 = 255, the most a byte holds.
constexpr size_t shortestRun = 3, longestRun = 248;
constexpr size_t longestPlain = 10;
constexpr uint8_t plainBase = 245;
constexpr size_t smallestBlock = 4;

// At 0xFFFC four bytes are left and the block starts there; at 0xFFFD it moves to 0x10000.
size_t nextBlock(size_t position) {
    const size_t left = border - position % border;
    return left < smallestBlock ? position + left : position;
}

// Where the next bytes stand that are worth a run, from a position on; the end when there are none.
size_t nextRun(std::span<const uint8_t> data, size_t position) {
    static_assert(shortestRun == 3);
    const auto eight = [&](size_t at) {
        uint64_t bytes;
        std::memcpy(&bytes, &data[at], sizeof bytes);
        return bytes;
    };
    for (; position + 10 <= data.size(); position += 8) {
        const uint64_t second = eight(position + 1);
        // Byte k is 0 just when bytes k, k + 1 and k + 2 of the data are equal, so eight starts
        // are tested at once. Finding the first by its lowest bit needs little-endian memory.
        const uint64_t differ = (eight(position) ^ second) | (second ^ eight(position + 2));
        // The lowest byte of 0 has the lowest bit here.
        if (const uint64_t zeros = (differ - 0x0101010101010101) & ~differ & 0x8080808080808080)
            return position + static_cast<size_t>(std::countr_zero(zeros)) / 8;
    }
    while (position + 2 < data.size() &&
           !(data[position] == data[position + 1] && data[position] == data[position + 2]))
        ++position;
    return position + 2 < data.size() ? position : data.size();
}

} // namespace

std::vector<uint8_t> RleEncode(std::span<const uint8_t> data, size_t most) {
    // Coding makes plain bytes a tenth longer at the most, and each border costs a few.
    std::vector<uint8_t> coded(std::min(most, data.size() + data.size() / 8 + 64) + longestPlain + 8);
    size_t end = 0, block = 0, codes = 0;
    const auto closeBlock = [&] {
        if (codes == 0) return;
        coded[block] = static_cast<uint8_t>(codes);
        coded[block + 1] = static_cast<uint8_t>(codes >> 8);
        codes = 0;
    };
    // Bytes that the next code may take, at least 2.
    const auto room = [&] {
        // A block is closed when it has reached a border or has one byte left before it, too few
        // for a code.
        size_t left = border - end % border;
        if (codes != 0 && (left < 2 || left == border)) closeBlock();
        if (codes == 0) {
            block = nextBlock(end);
            end = block + 2;
            left = border - end % border;
        }
        ++codes;
        return left;
    };

    for (size_t position = 0; position < data.size();) {
        const size_t run = nextRun(data, position);
        while (position < run) {
            if (end >= most) return {};
            // One byte of the room goes to the code's first byte. Without a border near, 25 plain
            // bytes become codes of 10, 10 and 5.
            const size_t length = std::min({run - position, longestPlain, room() - 1});
            coded[end++] = static_cast<uint8_t>(plainBase + length);
            std::copy_n(&data[position], length, &coded[end]);
            end += length;
            position += length;
        }
        if (position == data.size()) break;
        if (end >= most) return {};
        // 250 equal bytes give a run of 248, and the two left over are coded as plain bytes.
        while (position < data.size() && position - run < longestRun && data[position] == data[run])
            ++position;
        room();
        coded[end++] = static_cast<uint8_t>(position - run - shortestRun);
        coded[end++] = data[run];
    }
    closeBlock();
    coded.resize(end);
    // Empty input gives an empty result too, so callers can't tell it from data that didn't
    // shrink.
    return end < most ? std::move(coded) : std::vector<uint8_t>();
}

std::optional<size_t> RleDecode(std::span<const uint8_t> coded, std::span<uint8_t> destination) {
    size_t in = 0, out = 0;
    while (in < coded.size()) {
        if (coded.size() - in < 2) return std::nullopt;
        size_t codes = coded[in] | coded[in + 1] << 8;
        if (codes == 0) return std::nullopt;
        for (in += 2; codes > 0; --codes) {
            if (coded.size() - in < 2) return std::nullopt;
            const uint8_t first = coded[in++];
            const bool plain = first > plainBase;
            const size_t length = plain ? first - plainBase : first + shortestRun;
            // Checked before writing. Since out never exceeds the size, the subtraction can't
            // wrap.
            if (destination.size() - out < length) return std::nullopt;
            if (plain) {
                if (coded.size() - in < length) return std::nullopt;
                std::memcpy(&destination[out], &coded[in], length);
                in += length;
            } else {
                std::memset(&destination[out], coded[in++], length);
            }
            out += length;
        }
        in = nextBlock(in);
    }
    return out;
}

} // namespace engine
