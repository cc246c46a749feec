// Parts of texts as scripts address them: item 3, words 2 to 4, the last line. The chunk instructions narrow
// a ChunkRange step by step; these functions do the work for texts in memory. Texts of objects answer for
// themselves.
#pragma once

#include "app/runtime/feature.h"
#include "app/runtime/machine/stack_forms.h"
#include "engine/values/chunks.h"

#include <string>

namespace app {

// Numbers that stand for a place.
inline constexpr uint16_t lastChunk = 0xFFFF, anyChunk = 0xFFFE, middleChunk = 0xFFFD;
// From such a number to the one that counts from 1. 0 raises error 8253.
uint16_t ResolveChunkOrdinal(Runtime &runtime, engine::ChunkType type, uint16_t number,
                             std::string_view text);

ChunkRange wholeText(std::string_view text, platform::FarAddress address);
std::string_view textOfChunk(const ChunkRange &chunk, std::string_view container);
// From one chunk to another inside what is selected already.
void selectChunks(Runtime &runtime, ChunkRange &chunk, std::string_view container, engine::ChunkType type,
                  uint16_t from, uint16_t to);

// What the machine calls for a single chunk of a value, by the kind of chunk, and for the number of its
// items. Lists need not become texts for their items. The value lies behind the number and room for a
// ChunkRange.
extern Adapter *const chunksOfValues[4];
Adapter itemCountOfValue;

// The separators that a chunk needs before it can begin.
std::string paddingBefore(const ChunkRange &chunk);

enum class Placement : uint8_t { into, before, after };
// The container with a new text at the place of the chunk. Where items or lines are missing before it, their
// separators are added. The null value, with error 8191, when it gets too long.
engine::Value PutIntoTextChunk(engine::CallRecord &call, const ChunkRange &chunk, std::string_view container,
                               std::string_view text, Placement placement);
// So many separators, then the text.
std::string MakeSeparatorText(engine::ChunkType type, size_t count, std::string_view text);

} // namespace app
