/*
 * Finds characters, items, lines and words in a text, counted from 0, and works out what to take
 * out along with one of them. Items are split by commas outside quotes, lines by "\r\n", words by
 * runs of blanks. CDBCHUNKFIND and CDBCHUNKLAST walk a text with Chunks, which passes over blocks
 * of 64 characters by counting separators and looks closely only where the wanted chunk begins;
 * characters are simply computed. Offsets and lengths stay within the text, and chunks that do not
 * exist come back with length 0.
 */
#include "engine/values/chunks.h"

#include <algorithm>

namespace engine {
namespace {

constexpr std::string_view blanks = " \t\r\n";

} // namespace

// The length of the chunk that starts at the beginning of `text`. A comma within quotes does not
// end an item: "a,b" in quotes followed by ,c gives 5. A quote that is never closed makes the item
// run to the end.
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
    // Without a separator `end` is npos, and the chunk takes the rest of the text.
    return std::min(end, text.size());
}

// Expects `text` to start at the separator and does not check it for items and lines. For words it
// passes the whole run of blanks.
size_t CDBSKIPSEP(ChunkType type, std::string_view text) {
    switch (type) {
    case ChunkType::character: return 0;
    case ChunkType::item: return std::min<size_t>(text.size(), 1);
    case ChunkType::line: return std::min<size_t>(text.size(), 2);
    case ChunkType::word: return std::min(text.find_first_not_of(blanks), text.size());
    }
    return 0;
}

namespace {

constexpr int isBlank(char character) {
    return (character == ' ') + (character == '\t') + (character == '\r') + (character == '\n');
}

// The next chunk begins so many characters behind the place that isSeparator recognises. Lines and words
// never begin at the very end of a text.
template<ChunkType type>
constexpr size_t separatorLength = type == ChunkType::line ? 2 : 1;
template<ChunkType type>
bool isSeparator(const char *at) {
    // Lines and words also look at at[1], so the caller must stay one character short of the end.
    // A word is recognised by the last blank before it: in "a  b" the place 1 does not count, the
    // place 2 does, and the word begins at 3.
    if constexpr (type == ChunkType::item)
        return at[0] == ',';
    else if constexpr (type == ChunkType::line)
        return (at[0] == '\r') & (at[1] == '\n');
    else
        return isBlank(at[0]) > isBlank(at[1]);
}

// The compiler makes code of this that looks at many characters at once, as long as all that is counted are
// sums.
constexpr size_t blockSize = 64;
template<class IsCounted>
size_t countIn(const char *block, IsCounted isCounted) {
    // A byte is enough, as a block adds at most 64.
    uint8_t count = 0;
    for (size_t i = 0; i < blockSize; ++i) count += isCounted(block + i);
    return count;
}

// Goes through the items, lines or words of a text.
template<ChunkType type>
class Chunks {
public:
    // Leading blanks belong to no word, so word 0 begins behind them. Items and lines begin at 0
    // even if they are empty.
    explicit Chunks(std::string_view text)
        : begin(type == ChunkType::word ? CDBSKIPSEP(type, text) : 0), text_(text), at_(begin) {}

    size_t index = 0, begin; // of the chunk that was reached

    // False: there are not so many. Then `index` is that of the last one.
    bool reach(size_t wanted) {
        constexpr size_t behind = type == ChunkType::item ? 0 : separatorLength<type>;
        // The first place not looked at. A "\r\n" or a blank at the very end thus starts no
        // further line or word, while "a," does have a second, empty item.
        const size_t last = text_.size() - std::min(text_.size(), behind);
        while (index < wanted) {
            if (at_ + blockSize < last) {
                const char *const block = text_.data() + at_;
                // A quote changes what the commas behind it mean, so a block is skipped only when
                // it has none and does not lie within quotes.
                const bool isPlain =
                    type != ChunkType::item ||
                    (!isQuoted_ && countIn(block, [](const char *at) { return *at == '"'; }) == 0);
                const size_t count = isPlain ? countIn(block, isSeparator<type>) : 0;
                // Strictly less: if the wanted chunk begins in this block, the loop below must
                // find the exact place. Skipping leaves `begin` as it was, so it is right only
                // when reach returns true.
                if (isPlain && index + count < wanted) {
                    index += count;
                    at_ += blockSize;
                    continue;
                }
            }
            for (const size_t end = std::min(at_ + blockSize, last); at_ < end && index < wanted; ++at_) {
                const char *const here = text_.data() + at_;
                if (type == ChunkType::item && *here == '"') isQuoted_ = !isQuoted_;
                // `at_` still moves on by one after this, so a later call continues behind the
                // separator and does not count it twice.
                if (!isQuoted_ && isSeparator<type>(here)) ++index, begin = at_ + separatorLength<type>;
            }
            if (at_ >= last && index < wanted) return false;
        }
        return true;
    }

    size_t endOfLast() const {
        if (type == ChunkType::word) return text_.find_last_not_of(blanks) + 1;
        return text_.size() - (type == ChunkType::line && text_.ends_with("\r\n") ? 2 : 0);
    }

private:
    std::string_view text_;
    size_t at_;
    bool isQuoted_ = false;
};

template<ChunkType type>
Chunk findLast(std::string_view text) {
    // Two walks: the first only counts, as its `begin` may be out of date when the text runs out;
    // the second goes to the index found. For the items of "a,,b" the result is {3, 3, 1, 0}.
    Chunks<type> all(text), last(text);
    if (last.begin == text.size()) return {};
    all.reach(SIZE_MAX);
    last.reach(all.index);
    return {all.index + 1, last.begin, last.endOfLast() - last.begin, 0};
}

template<ChunkType type>
Chunk find(size_t count, size_t index, std::string_view text) {
    Chunks<type> chunks(text);
    const size_t wanted = index + std::max<size_t>(count, 1);
    // How many items or lines the text is short of; words report 0. Asking for the item with index
    // 4 in "a,b" gives 5 - 2 = 3.
    const auto missing = [&](size_t found) { return type == ChunkType::word ? 0 : wanted - found; };
    if (chunks.begin == text.size()) return {0, text.size(), 0, missing(0)};
    if (!chunks.reach(index)) return {0, text.size(), 0, missing(chunks.index + 1)};
    const size_t begin = chunks.begin;
    // Goes on from the first chunk instead of starting again. For two words from index 1 in "one
    // two three", `begin` is 4, the last word starts at 8 and ends at 13, so the length is 9.
    const bool hasAll = chunks.reach(wanted - 1);
    const size_t end =
        hasAll ? chunks.begin + CDBCHUNKEND(type, text.substr(chunks.begin)) : chunks.endOfLast();
    return {chunks.index + 1 - index, begin, end - begin, missing(chunks.index + 1)};
}

} // namespace

Chunk CDBCHUNKLAST(ChunkType type, std::string_view text) {
    switch (type) {
    case ChunkType::item: return findLast<ChunkType::item>(text);
    case ChunkType::line: return findLast<ChunkType::line>(text);
    case ChunkType::word: return findLast<ChunkType::word>(text);
    case ChunkType::character: break;
    }
    // "abc" gives {3, 2, 1, 0}; for an empty text everything is 0.
    return {text.size(), text.size() - !text.empty(), !text.empty(), 0};
}

Chunk CDBCHUNKFIND(ChunkType type, size_t count, size_t index, std::string_view text) {
    switch (type) {
    case ChunkType::item: return find<ChunkType::item>(count, index, text);
    case ChunkType::line: return find<ChunkType::line>(count, index, text);
    case ChunkType::word: return find<ChunkType::word>(count, index, text);
    case ChunkType::character: break;
    }
    // Cut off at the end of the text: 3 characters from index 3 of "abcde" give {2, 3, 2, 0}.
    const size_t begin = std::min(index, text.size());
    const size_t end = std::min(index + std::max<size_t>(count, 1), text.size());
    return {end - begin, begin, end - begin, 0};
}

// Only returns the wider span; the text is left to the caller. An empty item still counts as one:
// for the middle of "a,,b" the span {2, 0} becomes {2, 1}, which leaves "a,b".
TextSpan CDBCHUNKREMOVE(ChunkType type, std::string_view text, TextSpan chunk) {
    const bool canBeEmpty = type == ChunkType::item || type == ChunkType::line;
    if (chunk.length == 0 && !canBeEmpty) return chunk; // there is none
    const std::string_view before = text.substr(0, chunk.offset),
                           behind = text.substr(chunk.offset + chunk.length);
    size_t after = 0, first = 0; // how much goes with it, on either side
    if (type == ChunkType::word) {
        // Only spaces go with a word, so tabs and line breaks around it remain. The last word
        // takes the spaces before it: "two" in "one two" turns {4, 3} into {3, 4}.
        after = std::min(behind.find_first_not_of(' '), behind.size());
        if (behind.empty()) first = before.size() - (before.find_last_not_of(' ') + 1);
    } else {
        // The last one takes the separator before it. That may be the last item of a line.
        const std::string_view separator = type == ChunkType::item   ? ","
                                           : type == ChunkType::line ? "\r\n"
                                                                     : "";
        // The separator behind goes first, so just one is removed. For characters it is empty,
        // which always matches and adds nothing.
        if (behind.starts_with(separator))
            after = separator.size();
        else if (before.ends_with(separator))
            first = separator.size();
    }
    return {chunk.offset - first, first + chunk.length + after};
}

} // namespace engine
