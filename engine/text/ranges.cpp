/*
 * Answers questions about parts of a text and replaces or removes them. Ranges from callers are
 * first cut to the text, then handed as a `string_view` to the chunk functions, whose offsets
 * count from the start of that part and are moved back to positions in the text. What shows and
 * what does not is worked out from the lines of the field.
 */
#include "engine/text/ranges.h"

#include "engine/text/hotwords.h"
#include "engine/text/lines.h"
#include "engine/text/runs.h"
#include "engine/values/lists.h"

#include <algorithm>

namespace engine {
namespace {

// Needs 0 <= `from` <= `to`, with `from` no larger than the length of the text, since `substr`
// throws beyond that.
std::string_view part(const Text &text, int from, int to) {
    return text.characters().substr(static_cast<size_t>(from), static_cast<size_t>(to - from));
}

} // namespace

bool TextReplaceRange(Text &text, TextRange range, std::string_view added) {
    range.from = std::clamp(range.from, 0, text.length());
    // The lower bound is the `from` that was just cut, so {5, 2} becomes the empty range {5, 5}.
    range.to = std::clamp(range.to, range.from, text.length());
    const bool isBehind = range.isEmpty() && range.from > 0;
    // `styleBefore` looks at the character before a position, hence the + 1 to get the first one
    // replaced. In "abcd", {1, 3} takes the look of b, and the empty {1, 1} that of a. At the very
    // start there is none before, so the first character is asked.
    data::StyleRun style = styleBefore(text, isBehind ? range.from : range.from + 1);
    style.hotword = range == TextRange{0, text.length()} ? HotwordPlace(0) : hotwordReplacing(text, range);
    return text.replace(range, added, style);
}

// In "one,two,three", removing the item {8, 13} erases {7, 13}, and the comma before it goes too.
void TextChunkRemove(Text &text, TextRange range, ChunkType type, TextRange within) {
    within.to = std::min(within.to, text.length());
    range.from = std::clamp(range.from, 0, within.length());
    range.to = std::clamp(range.to, range.from, within.length());
    const TextSpan chunk{static_cast<size_t>(range.from), static_cast<size_t>(range.length())};
    const TextSpan whole = CDBCHUNKREMOVE(type, part(text, within.from, within.to), chunk);
    const int from = within.from + static_cast<int>(whole.offset);
    text.erase({from, from + static_cast<int>(whole.length)});
}

// `chunk` is both question and answer, so it must be set anew before it is used for another
// search.
size_t TextChunkFind(const Text &text, size_t count, size_t index, TextChunk &chunk) {
    const int from = std::clamp(chunk.range.from, 0, text.length());
    const int to =
        chunk.range.to < chunk.range.from ? text.length() : std::clamp(chunk.range.to, from, text.length());
    const Chunk found = CDBCHUNKFIND(chunk.type, count, index, part(text, from, to));
    const int start = from + static_cast<int>(found.offset);
    chunk = {chunk.type, {start, start + static_cast<int>(found.length)}, found.count, found.missing};
    return found.count;
}

int TextLineNumberOf(const Text &text, int position) {
    const std::string_view before = part(text, 0, position);
    int number = 1;
    // A break counts once both of its characters lie before the position; between them it is still
    // the earlier line.
    for (size_t at = 0; (at = before.find("\r\n", at)) != before.npos; at += 2) ++number;
    return number;
}

TextLineNumber TextLineAtPoint(const Text &text, platform::Point point) {
    const data::StoredRectangle &bounds = text.field().bounds;
    if (point.x < bounds.left || point.x > bounds.right || point.y < bounds.top || point.y > bounds.bottom)
        return {-1, 0};
    if (text.length() == 0) return {};
    const int line = LineAtHeight(text, point.y);
    const int position = LinePositionAtX(text, line, point.x, true);
    // The line of text may begin several lines of the field higher, so its start is sought
    // backwards from the position, and its length measured from there.
    const size_t lineBreak = part(text, 0, position).rfind("\r\n");
    const std::string_view rest =
        text.characters().substr(lineBreak == std::string_view::npos ? 0 : lineBreak + 2);
    return {TextLineNumberOf(text, position), static_cast<int>(CDBCHUNKEND(ChunkType::line, rest))};
}

// ---- What does not show ----

int TextFirstVisiblePosition(const Text &text) {
    return LineAt(text, FirstVisibleLine(text)).start;
}

int TextOverflowLength(const Text &text) {
    if (text.scrollsSideways()) return text.length() - LineAt(text, 0).end;
    const int behind = FirstOverflowingLine(text);
    // If everything fits, the index equals the line count, and there is no such line to ask for.
    return behind < LineCount(text) ? text.length() - LineAt(text, behind).start : 0;
}

Value TextVisibleLineLengths(const Text &text) {
    std::vector<Value> lengths;
    if (text.is(textFlag::singleLine)) {
        lengths = {Value::integer(text.length() - LineAt(text, 0).end)};
    } else {
        const int behind = FirstOverflowingLine(text);
        // If even the first visible line does not fit, the loop does not run and the list is
        // empty. The lengths include a line break where the line ends with one.
        for (int line = FirstVisibleLine(text); line < behind; ++line)
            lengths.push_back(Value::integer(LineAt(text, line).end - LineAt(text, line).start));
    }
    return ValuesToList(text.call, lengths);
}

} // namespace engine
