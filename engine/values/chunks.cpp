#include "engine/values/chunks.h"

#include <algorithm>

namespace engine {
namespace {

constexpr std::string_view blanks = " \t\r\n";

} // namespace

size_t CDBCHUNKEND(ChunkType type, std::string_view text) {
    size_t end = text.npos;
    switch (type) {
    case ChunkType::character: return !text.empty();
    case ChunkType::item: {
        bool quoted = false;
        for (end = 0; end < text.size() && (text[end] != ',' || quoted); ++end)
            if (text[end] == '"') quoted = !quoted;
        break;
    }
    case ChunkType::line: end = text.find("\r\n"); break;
    case ChunkType::word: end = text.find_first_of(blanks); break;
    }
    return std::min(end, text.size());
}

size_t CDBSKIPSEP(ChunkType type, std::string_view text) {
    switch (type) {
    case ChunkType::character: return 0;
    case ChunkType::item: return std::min<size_t>(text.size(), 1);
    case ChunkType::line: return std::min<size_t>(text.size(), 2);
    case ChunkType::word: return std::min(text.find_first_not_of(blanks), text.size());
    }
    return 0;
}

Chunk CDBCHUNKLAST(ChunkType type, std::string_view text) {
    if (type == ChunkType::character) return {text.size(), text.size() - !text.empty(), !text.empty(), 0};
    Chunk last;
    size_t at = type == ChunkType::word ? CDBSKIPSEP(type, text) : 0;
    // A separator at the very end begins a further item, but no further line or word.
    while (at < text.size() || (type == ChunkType::item && at == text.size() && at > 0)) {
        last = {last.count + 1, at, CDBCHUNKEND(type, text.substr(at)), 0};
        at += last.length;
        if (at == text.size()) break;
        at += CDBSKIPSEP(type, text.substr(at));
    }
    return last;
}

Chunk CDBCHUNKFIND(ChunkType type, size_t count, size_t index, std::string_view text) {
    const size_t wanted = index + std::max<size_t>(count, 1);
    if (type == ChunkType::character) {
        const size_t begin = std::min(index, text.size()), end = std::min(wanted, text.size());
        return {end - begin, begin, end - begin, 0};
    }
    size_t found = 0, begin = 0, end = 0, at = type == ChunkType::word ? CDBSKIPSEP(type, text) : 0;
    while (found < wanted && (at < text.size() || (type == ChunkType::item && at == text.size() && at > 0))) {
        if (found == index) begin = at;
        end = at + CDBCHUNKEND(type, text.substr(at));
        ++found;
        if (end == text.size()) break;
        at = end + CDBSKIPSEP(type, text.substr(end));
    }
    const size_t missing = type == ChunkType::word ? 0 : wanted - found;
    if (found <= index) return {0, text.size(), 0, missing};
    return {found - index, begin, end - begin, missing};
}

TextSpan CDBCHUNKREMOVE(ChunkType type, std::string_view text, TextSpan chunk) {
    const bool canBeEmpty = type == ChunkType::item || type == ChunkType::line;
    if (chunk.length == 0 && !canBeEmpty) return chunk; // there is none
    const size_t end = chunk.offset + chunk.length;
    if (end < text.size()) {
        const std::string_view rest = text.substr(end);
        const size_t separator = type == ChunkType::word ? std::min(rest.find_first_not_of(' '), rest.size())
                                                         : CDBSKIPSEP(type, rest);
        return {chunk.offset, chunk.length + separator};
    }
    // The last chunk takes the separator before it.
    const std::string_view before = text.substr(0, chunk.offset);
    size_t begin = chunk.offset;
    if (type == ChunkType::item && before.ends_with(','))
        begin -= 1;
    else if (type == ChunkType::line && before.ends_with("\r\n"))
        begin -= 2;
    else if (type == ChunkType::word)
        begin = before.find_last_not_of(' ') + 1;
    return {begin, end - begin};
}

} // namespace engine
