/*
 * Finds handlers in a compiled block by its header, the table of entries and the image that each
 * entry leads to. scriptStatus decides first whether the block can be read at all; entriesOf then
 * gives no more entries than the block has room for. handlerAt follows one entry to its image and
 * name, and findHandler searches the entries by hash. Offsets are checked against the size of the
 * block before they are followed, and what doesn't fit gives an empty result.
 */
#include "engine/scripts/compiled_script.h"

#include "data/records.h"
#include "engine/status.h"
#include "platform/text.h"

#include <algorithm>
#include <cstring>

namespace engine {
namespace {

// Only this version is read: 548 is reported as old, 550 as not a book.
constexpr uint16_t presentVersion = 549;

// The block must be at least as long as the header; scriptStatus checks that.
const data::CompiledScript &headerOf(std::span<const std::byte> block) {
    return *reinterpret_cast<const data::CompiledScript *>(block.data());
}

std::span<const data::HandlerEntry> entriesOf(std::span<const std::byte> block) {
    if (scriptStatus(block)) return {};
    const size_t table = headerOf(block).tableOffset;
    if (table + sizeof(uint16_t) > block.size()) return {};
    const size_t count = *reinterpret_cast<const data::Stored<uint16_t> *>(&block[table]);
    const std::span<const std::byte> rest = block.subspan(table + sizeof(uint16_t));
    // A count of 10 with room for only 4 whole entries gives 4.
    return {reinterpret_cast<const data::HandlerEntry *>(rest.data()),
            std::min(count, rest.size() / sizeof(data::HandlerEntry))};
}

} // namespace

uint8_t scriptStatus(std::span<const std::byte> block) {
    if (block.size() < sizeof(data::CompiledScript)) return status::notABook;
    const uint16_t version = headerOf(block).version;
    return version < presentVersion ? status::oldVersion : version > presentVersion ? status::notABook : 0;
}

bool hasNotifyHandlers(std::span<const std::byte> block) {
    return scriptStatus(block) == 0 && headerOf(block).notify;
}

size_t handlerCount(std::span<const std::byte> block) {
    return entriesOf(block).size();
}

HandlerInScript handlerAt(std::span<const std::byte> block, size_t index) {
    // The index isn't checked and has to be below handlerCount.
    const data::HandlerEntry &entry = entriesOf(block)[index];
    const size_t offset = size_t{headerOf(block).codeOffset} + entry.offset;
    // The sum is made in size_t so that it can't wrap. An offset above 65535 is refused because
    // the result keeps only 16 bits.
    if (offset + sizeof(data::HandlerImage) > block.size() || offset > UINT16_MAX) return {};
    const auto &image = *reinterpret_cast<const data::HandlerImage *>(&block[offset]);
    const size_t name = offset + image.nameOffset;
    if (name >= block.size()) return {};
    // The name ends at its zero or at the end of the block, whichever comes first.
    const char *const characters = reinterpret_cast<const char *>(&block[name]);
    return {.offset = static_cast<uint16_t>(offset),
            .kind = image.kind,
            .hash = entry.hash,
            .name = {characters, strnlen(characters, block.size() - name)},
            .textStart = image.textStart,
            .textLength = image.textLength};
}

HandlerInScript findHandler(std::span<const std::byte> block, const HandlerName &wanted) {
    constexpr uint16_t lastInMask = 31;
    const auto entries = entriesOf(block);
    // The header has one bit for each of the standard messages 1 to 31; number 5 is bit 4. When it
    // isn't set, the search is spared. Other numbers are searched for as usual. Having entries
    // also means that the header has been checked.
    if (!entries.empty() && wanted.kind == handlerKind::send && wanted.number &&
        wanted.number <= lastInMask && !(headerOf(block).standardHandlers >> (wanted.number - 1) & 1))
        return {};
    for (size_t i = 0; i < entries.size(); ++i) {
        // The hash only sorts out most entries quickly. Different names may share one, so kind and
        // name decide.
        if (entries[i].hash != wanted.hash) continue;
        const HandlerInScript found = handlerAt(block, i);
        if (found && found.kind == wanted.kind && platform::lstrcmpi(found.name, wanted.name) == 0)
            return found;
    }
    return {};
}

} // namespace engine
