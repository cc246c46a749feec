// Chunks: the characters, items, lines and words of a text, as script expressions address them.
//
//   items  separated by commas, but not by those inside double quotes
//   lines  separated by a carriage return with a line feed; either alone separates nothing
//   words  separated by any run of blanks, tabs, carriage returns and line feeds
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace engine {

enum class ChunkType : uint16_t { character, item, line, word };

struct Chunk {
    size_t count = 0;  // how many chunks were found; for the last chunk: how many the text has
    size_t offset = 0; // where the chunk, or the run of chunks, begins
    size_t length = 0;
    size_t missing = 0; // items and lines that the text would need to reach the wanted one
};

// Bytes of the chunk with which the text begins.
size_t CDBCHUNKEND(ChunkType type, std::string_view text);
// Bytes of the separator with which the text begins.
size_t CDBSKIPSEP(ChunkType type, std::string_view text);
// The last chunk, and the number of all.
Chunk CDBCHUNKLAST(ChunkType type, std::string_view text);
// `count` chunks after the first `index` ones (a count of 0 means 1). Found when `result.count` is above 0.
Chunk CDBCHUNKFIND(ChunkType type, size_t count, size_t index, std::string_view text);

// What to delete so that a chunk goes together with one separator.
struct TextSpan {
    size_t offset = 0, length = 0;
};
TextSpan CDBCHUNKREMOVE(ChunkType type, std::string_view text, TextSpan chunk);

} // namespace engine
