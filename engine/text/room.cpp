/*
 * Makes one block longer by laying out anew all character and run blocks of a page or background.
 * Collecting walks the records from the principal one and copies each such block, keyed by the
 * field that holds its offset. All blocks are then freed and made again inside changeTogether,
 * with each field set to its new offset.
 */
#include "engine/text/room.h"

#include "engine/status.h"
#include "engine/store/parts.h"

#include <algorithm>
#include <map>
#include <vector>

namespace engine {
namespace {

struct Block {
    std::vector<uint8_t> bytes;
    size_t size; // that it gets
};
using Blocks = std::map<data::Stored<uint16_t> *, Block>; // by the field that leads to each

struct Collecting {
    const void *inSegment;
    Blocks &blocks;

    template<class Record>
    void operator()(Near<Record> &place, size_t count) {
        constexpr bool isText =
            std::is_same_v<Record, data::TextChars> || std::is_same_v<Record, data::StyleRunTable>;
        if constexpr (!isText) {
            eachPartAt(inSegment, place, count, *this);
        } else if (const std::span<uint8_t> bytes = nearBytes(inSegment, place.offset); !bytes.empty()) {
            blocks[&place.offset] = {{bytes.begin(), bytes.end()}, bytes.size()};
        }
    }
};

} // namespace

bool MoveTextsForRoom(CallRecord &call, const void *inSegment, data::Stored<uint16_t> &block, uint32_t size) {
    Blocks blocks;
    eachPartAt(inSegment, Near<data::Page>(principalOffset), 1, Collecting{inSegment, blocks});
    // An object that is being made is not among those of the page yet.
    const std::span<uint8_t> bytes = nearBytes(inSegment, block);
    // Replaces what the walk may have collected for this field: the old bytes stay, only the size
    // is the new one.
    blocks[&block] = {{bytes.begin(), bytes.end()}, size};
    std::vector<Blocks::value_type *> bySize;
    for (auto &each : blocks) bySize.push_back(&each);
    // The largest go first, while the free space is least broken up.
    std::ranges::sort(bySize, std::greater(), [](const auto *each) { return each->second.size; });

    return changeTogether(call, inSegment, [&] {
        CallRecord ignored; // a damaged page may name a block twice
        // Everything is freed before anything is made, so that neighbouring gaps can serve one
        // long block.
        for (const auto &[place, text] : blocks)
            if (*place) OBJFREENEAR(ignored, inSegment, Near<void>(*place));
        for (const auto *const each : bySize) {
            const auto &[place, text] = *each;
            const Near<void> made = OBJNEWNEAR(call, inSegment, static_cast<uint32_t>(text.size));
            if (!made) return false;
            std::ranges::copy(text.bytes, nearBytes(inSegment, made.offset).begin());
            *place = made.offset;
        }
        return true;
    });
}

} // namespace engine
