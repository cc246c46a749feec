#include "app/runtime/library/text_chunks.h"

#include "app/runtime/machine/raw_values.h"
#include "engine/values/lists.h"
#include "engine/values/strings.h"

namespace app {

using engine::ChunkType;

namespace {

constexpr std::string_view lineEnd = "\r\n";

template<class Count>
uint16_t ordinalOf(Runtime &runtime, uint16_t number, Count countAll) {
    constexpr uint16_t notAnOrdinal = 8253;
    if (number == 0) engine::CDBSETPLERR(runtime.call, notAnOrdinal, 0);
    if (number < middleChunk) return number;
    const size_t count = countAll();
    if (number == lastChunk) return static_cast<uint16_t>(count);
    if (number == middleChunk) return static_cast<uint16_t>((count + 1) / 2);
    return static_cast<uint16_t>(count ? 1 + runtime.random.next() % count : 1);
}

// How many separators bring a text without the wanted chunk up to where it begins.
uint16_t separatorsBefore(ChunkType type, size_t index, size_t found, std::string_view text) {
    const bool beginsChunk = text.empty() || (type == ChunkType::line && text.ends_with(lineEnd));
    return static_cast<uint16_t>(index + 1 - found - beginsChunk);
}

} // namespace

uint16_t ResolveChunkOrdinal(Runtime &runtime, ChunkType type, uint16_t number, std::string_view text) {
    return ordinalOf(runtime, number, [&] { return engine::CDBCHUNKLAST(type, text).count; });
}

ChunkRange wholeText(std::string_view text, platform::FarAddress address) {
    ChunkRange chunk{.length = static_cast<uint16_t>(text.size())};
    chunk.setHolder(address.value);
    return chunk;
}

std::string_view textOfChunk(const ChunkRange &chunk, std::string_view container) {
    return container.substr(std::min<size_t>(chunk.start, container.size()), chunk.length);
}

void selectChunks(Runtime &runtime, ChunkRange &chunk, std::string_view container, ChunkType type,
                  uint16_t from, uint16_t to) {
    const std::string_view text = textOfChunk(chunk, container);
    // In an empty text the last chunk is the one that would be the first.
    size_t first = std::max<size_t>(ResolveChunkOrdinal(runtime, type, from, text), 1);
    size_t last = from >= middleChunk ? first : ResolveChunkOrdinal(runtime, type, to, text);
    if (first > last) std::swap(first, last);
    const size_t index = first - 1;
    const engine::Chunk found = engine::CDBCHUNKFIND(type, last - index, index, text);
    const bool isCounted = type == ChunkType::item || type == ChunkType::line;
    // Inside a chunk that is not there yet, characters and words are where it will begin.
    if (!chunk.isThere() && !isCounted) return;
    const uint16_t missing =
        found.count || !isCounted ? 0 : separatorsBefore(type, index, last - found.missing, text);
    if (chunk.kind == static_cast<uint16_t>(type))
        chunk.missing += missing;
    else // an item of a missing line, or the other way round
        chunk.missingOutside = std::exchange(chunk.missing, missing);
    chunk.kind = static_cast<uint16_t>(type);
    chunk.start += static_cast<uint16_t>(found.offset);
    chunk.length = static_cast<uint16_t>(found.length);
}

namespace {

std::string_view textIn(Runtime &runtime, engine::Value value) {
    return value.type() == engine::valueType::string ? textOf(runtime.call, value)
                                                     : textAt(runtime, textAddress(runtime, value));
}

template<ChunkType type>
uint32_t chunkOfValue(Runtime &runtime, const std::byte *arguments, unsigned size) {
    engine::CallRecord &call = runtime.call;
    const auto number = get<uint16_t>(arguments);
    const auto value = load<engine::Value>(runtime, arguments + size - sizeof(engine::Value));
    if (type == ChunkType::item && engine::isList(value)) {
        const uint16_t place = ordinalOf(runtime, number, [&] { return itemCount(call, value); });
        return place ? itemOfList(call, value, place - 1u).word : engine::nullValue.word;
    }
    const std::string_view text = textIn(runtime, value);
    const uint16_t place = call.error ? uint16_t{0} : ResolveChunkOrdinal(runtime, type, number, text);
    if (place == 0) return engine::nullValue.word;
    const engine::Chunk found = engine::CDBCHUNKFIND(type, 1, place - 1u, text);
    return TextToValue(call, text.substr(found.offset, found.length)).word;
}

} // namespace

Adapter *const chunksOfValues[] = {chunkOfValue<ChunkType::character>, chunkOfValue<ChunkType::item>,
                                   chunkOfValue<ChunkType::line>, chunkOfValue<ChunkType::word>};

uint32_t itemCountOfValue(Runtime &runtime, const std::byte *arguments, unsigned) {
    const auto value = load<engine::Value>(runtime, arguments);
    const size_t count = engine::isList(value)
                             ? itemCount(runtime.call, value)
                             : engine::CDBCHUNKLAST(ChunkType::item, textIn(runtime, value)).count;
    return static_cast<uint32_t>(std::min<size_t>(count, UINT16_MAX));
}

std::string MakeSeparatorText(ChunkType type, size_t count, std::string_view text) {
    std::string made;
    const std::string_view separator = type == ChunkType::item ? "," : lineEnd;
    made.reserve(count * separator.size() + text.size());
    while (count-- > 0) made += separator;
    return made += text;
}

std::string paddingBefore(const ChunkRange &chunk) {
    const auto type = static_cast<ChunkType>(chunk.kind);
    std::string padding;
    if (chunk.missingOutside)
        padding = MakeSeparatorText(type == ChunkType::item ? ChunkType::line : ChunkType::item,
                                    chunk.missingOutside, {});
    if (chunk.missing) padding += MakeSeparatorText(type, chunk.missing, {});
    return padding;
}

engine::Value PutIntoTextChunk(engine::CallRecord &call, const ChunkRange &chunk, std::string_view container,
                               std::string_view text, Placement placement) {
    const std::string padding = paddingBefore(chunk);
    const std::string_view old = textOfChunk(chunk, container);
    const std::string_view before = container.substr(0, std::min<size_t>(chunk.start, container.size()));
    const std::string_view behind = container.substr(before.size() + old.size());
    engine::Value made; // or error 8191
    switch (placement) {
    case Placement::into: made = joinTexts(call, {before, padding, text, behind}); break;
    case Placement::before: made = joinTexts(call, {before, padding, text, old, behind}); break;
    case Placement::after: made = joinTexts(call, {before, old, padding, text, behind}); break;
    }
    return made ? made : engine::nullValue;
}

} // namespace app
