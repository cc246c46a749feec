/*
 * Gathers compiled handlers in one growing area and wraps them into the finished script. append()
 * checks a handler, stores its image, code and name one after the other and enters it in the
 * table; block() writes header, handler count, table and area in this order. Offsets in the table
 * count from the start of the area, so they hold whatever length the table reaches.
 */
#include "compiler/script_block.h"

#include "data/lookup.h"
#include "platform/text.h"

namespace compiler {
namespace {

constexpr size_t MAX_AREA = 65450, MAX_BLOCK = 65379;
constexpr int DEBUG_ENTRY_SIZE = 7;
constexpr uint16_t SIGNATURE = 549;

} // namespace

void ScriptBlock::append(data::HandlerImage image, std::string_view code, std::string_view name, Span place,
                         const std::vector<uint8_t> &debugEntries) {
    const uint16_t hash = data::nameHash(name) + image.kind;
    uint16_t &latest = last[hash % last.size()];
    // Indices are one higher than the place in the table, so 0 ends the chain. The hash alone does
    // not decide, since ab and ba have the same one.
    for (unsigned index = latest; index != 0; index = before[index - 1]) {
        const data::HandlerEntry &entry = table[index - 1];
        const auto *other = reinterpret_cast<const data::HandlerImage *>(area.data() + entry.offset);
        if (entry.hash == hash && other->kind == image.kind &&
            platform::lstrcmpi(area.data() + entry.offset + other->nameOffset, name) == 0)
            fail(Error::HANDLER_DEFINED_TWICE, place);
    }
    // Nothing is stored before both checks have passed, and this limit keeps the offset within 16
    // bits.
    if (area.size() + sizeof image + code.size() + name.size() + 1 > MAX_AREA) fail(Error::TOO_LARGE, place);

    data::HandlerEntry entry;
    entry.hash = hash;
    entry.offset = uint16_t(area.size());
    table.push_back(entry);
    // The old head must be saved before it is replaced; the first handler of a chain gets 0.
    before.push_back(latest);
    latest = uint16_t(table.size());

    image.nameOffset = uint16_t(sizeof image + code.size());
    area.append(reinterpret_cast<const char *>(&image), sizeof image);
    area += code;
    area += name;
    area += '\0';

    if (const auto *message = data::findSymbol(data::SymbolTable::messages, name))
        if (message->number >= 1 && message->number <= 32) standardHandlers |= 1u << (message->number - 1);
    hasNotify |=
        image.kind == uint8_t(HandlerKind::NOTIFY_BEFORE) || image.kind == uint8_t(HandlerKind::NOTIFY_AFTER);

    if (debugEntries.empty()) return;
    const size_t count = debugEntries.size() / DEBUG_ENTRY_SIZE;
    // A handler with entries contributes their count, low byte first, and then seven bytes for
    // each.
    debug.push_back(uint8_t(count));
    debug.push_back(uint8_t(count >> 8));
    debug.insert(debug.end(), debugEntries.begin(), debugEntries.end());
}

std::vector<uint8_t> ScriptBlock::block(bool hasPackedText) const {
    const size_t tableSize = sizeof(uint16_t) + table.size() * sizeof(data::HandlerEntry);
    const size_t size = sizeof(data::CompiledScript) + tableSize + area.size();
    if (size > MAX_BLOCK) fail(Error::TOO_LARGE, Span{});

    std::vector<uint8_t> block(size);
    auto *header = reinterpret_cast<data::CompiledScript *>(block.data());
    header->version = SIGNATURE;
    header->standardHandlers = standardHandlers;
    header->tableOffset = sizeof *header;
    header->codeOffset = uint16_t(sizeof *header + tableSize);
    header->codeLength = hasPackedText ? uint16_t(area.size()) : 0;
    header->notify = hasNotify;
    header->handlerCount(1)[0] = uint16_t(table.size());
    auto *entries = reinterpret_cast<data::HandlerEntry *>(block.data() + sizeof *header + sizeof(uint16_t));
    std::copy(table.begin(), table.end(), entries);
    area.copy(reinterpret_cast<char *>(block.data()) + header->codeOffset, area.size());
    return block;
}

std::vector<uint8_t> ScriptBlock::debugEntries() const {
    std::vector<uint8_t> entries = debug;
    // Two bytes of 0xFF stand where the next count would be and end the list.
    if (!entries.empty()) entries.insert(entries.end(), 2, uint8_t{0xFF});
    return entries;
}

} // namespace compiler
