#include "engine/store/run_length_codec.h"

#include <algorithm>
#include <cstring>

namespace engine {
namespace {

constexpr size_t border = 0x10000; // blocks cross none of these
constexpr size_t shortestRun = 3, longestRun = 248;
constexpr size_t longestPlain = 10;
constexpr uint8_t plainBase = 245;
constexpr size_t smallestBlock = 4;

size_t nextBlock(size_t position) {
    const size_t left = border - position % border;
    return left < smallestBlock ? position + left : position;
}

} // namespace

std::vector<uint8_t> RleEncode(std::span<const uint8_t> data) {
    std::vector<uint8_t> coded;
    size_t block = 0, codes = 0;
    const auto closeBlock = [&] {
        if (codes == 0) return;
        coded[block] = static_cast<uint8_t>(codes);
        coded[block + 1] = static_cast<uint8_t>(codes >> 8);
        codes = 0;
    };
    // Bytes that the next code may take, at least 2.
    const auto room = [&] {
        size_t left = border - coded.size() % border;
        if (codes != 0 && (left < 2 || left == border)) closeBlock();
        if (codes == 0) {
            block = nextBlock(coded.size());
            coded.resize(block + 2);
            left = border - coded.size() % border;
        }
        ++codes;
        return left;
    };

    size_t plainFrom = 0;
    const auto flushPlain = [&](size_t end) {
        while (plainFrom < end) {
            const size_t length = std::min({end - plainFrom, longestPlain, room() - 1});
            coded.push_back(static_cast<uint8_t>(plainBase + length));
            coded.insert(coded.end(), &data[plainFrom], &data[plainFrom] + length);
            plainFrom += length;
        }
    };
    for (size_t position = 0; position < data.size();) {
        size_t run = 1;
        while (run < longestRun && position + run < data.size() && data[position + run] == data[position])
            ++run;
        if (run >= shortestRun) {
            flushPlain(position);
            room();
            coded.push_back(static_cast<uint8_t>(run - shortestRun));
            coded.push_back(data[position]);
            plainFrom = position + run;
        }
        position += run;
    }
    flushPlain(data.size());
    closeBlock();
    return coded;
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
