// Parts of the texts of objects, as chunk instructions address them: word 2 of text of field 1. The object
// holds the text; a ChunkRange names a part of it. Failures leave the script error.
#pragma once

#include "app/runtime/library/text_chunks.h"

namespace app {

ChunkRange wholeObjectText(Runtime &runtime, engine::Value object);
// What is selected in the text that has the focus.
ChunkRange selectedText(Runtime &runtime);
// From one chunk to another inside what is selected already.
void selectObjectChunks(Runtime &runtime, ChunkRange &chunk, engine::ChunkType type, uint16_t from,
                        uint16_t to);
// Null when it is empty.
engine::Value textOfObjectChunk(Runtime &runtime, const ChunkRange &chunk);
void PutIntoObjectChunk(Runtime &runtime, const ChunkRange &chunk, std::string_view text,
                        Placement placement);

} // namespace app
