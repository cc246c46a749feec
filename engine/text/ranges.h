// What scripts ask about the text of a field, and do to parts of it.
//
// Characters, words, items and lines of text (chunks) are found with engine/values/chunks.h in
// `Text::characters`. A line of text ends at a line break; a line of the field (lines.h) where there is no
// more room.
#pragma once

#include "engine/text/text.h"
#include "engine/values/chunks.h"
#include "platform/geometry.h"

namespace engine {

// The new characters look like the first one that they replace, or else like the one before them.
bool TextReplaceRange(Text &text, TextRange range, std::string_view added);
// A chunk and one separator, as far as they lie in a part of the text. The range counts from its start.
void TextChunkRemove(Text &text, TextRange range, ChunkType type, TextRange within = {0, longestFieldText});

// Chunks in a part of a text. The range says where to look, and then where they are; an end below its start
// is that of the text.
struct TextChunk {
    ChunkType type = ChunkType::character;
    TextRange range{0, -1};
    size_t count = 0, missing = 0; // as Chunk
};
// So many behind the first `index` ones. Answers how many there are.
size_t TextChunkFind(const Text &text, size_t count, size_t index, TextChunk &chunk);

// The line of text below a point: its number, counted from 1, and its length. Below the last one it is that
// one; -1 outside of the field, 0 in an empty text.
struct TextLineNumber {
    int number = 0, length = 0;
};
TextLineNumber TextLineAtPoint(const Text &text, platform::Point point);
int TextLineNumberOf(const Text &text, int position); // from 1

// What does not show: characters above the first visible line and behind the last one that fits.
int TextFirstVisiblePosition(const Text &text);
int TextOverflowLength(const Text &text);
// The lengths of the lines that show completely, as a list; of a text of one line, what lies to the right.
Value TextVisibleLineLengths(const Text &text);

} // namespace engine
