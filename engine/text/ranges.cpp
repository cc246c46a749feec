#include "engine/text/ranges.h"

#include "engine/text/lines.h"
#include "engine/text/runs.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "engine/values/numbers.h"

#include <algorithm>

namespace engine {
namespace {

std::string_view part(const Text &text, int from, int to) {
    return text.characters().substr(static_cast<size_t>(from), static_cast<size_t>(to - from));
}

} // namespace

bool TextReplaceRange(Text &text, TextRange range, std::string_view added) {
    range.from = std::clamp(range.from, 0, text.length());
    range.to = std::clamp(range.to, range.from, text.length());
    const bool isBehind = range.isEmpty() && range.from > 0;
    return text.replace(range, added, styleBefore(text, isBehind ? range.from : range.from + 1));
}

void TextChunkRemove(Text &text, TextRange range, ChunkType type) {
    range.from = std::clamp(range.from, 0, text.length());
    range.to = std::clamp(range.to, range.from, text.length());
    const TextSpan chunk{static_cast<size_t>(range.from), static_cast<size_t>(range.length())};
    const TextSpan whole = CDBCHUNKREMOVE(type, text.characters(), chunk);
    text.erase({static_cast<int>(whole.offset), static_cast<int>(whole.offset + whole.length)});
}

int TextLineNumberOf(const Text &text, int position) {
    const std::string_view before = part(text, 0, position);
    int number = 1;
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
    const size_t start = part(text, 0, position).rfind('\n');
    const std::string_view rest = text.characters().substr(start == std::string_view::npos ? 0 : start + 1);
    return {TextLineNumberOf(text, position), static_cast<int>(CDBCHUNKEND(ChunkType::line, rest))};
}

// ---- What does not show ----

int TextFirstVisiblePosition(const Text &text) {
    return LineAt(text, FirstVisibleLine(text)).start;
}

int TextOverflowLength(const Text &text) {
    if (text.scrollsSideways()) return text.length() - LineAt(text, 0).end;
    const int behind = FirstOverflowingLine(text);
    return behind < LineCount(text) ? text.length() - LineAt(text, behind).start : 0;
}

Value TextVisibleLineLengths(const Text &text) {
    std::vector<int> lengths;
    if (text.is(textFlag::singleLine)) {
        lengths = {text.length() - LineAt(text, 0).end};
    } else {
        const int behind = FirstOverflowingLine(text);
        for (int line = FirstVisibleLine(text); line < behind; ++line)
            lengths.push_back(LineAt(text, line).end - LineAt(text, line).start);
    }
    const Value list = VALUENEWSTACK(text.call, lengths.size());
    for (size_t i = 0; list && i < lengths.size(); ++i)
        STACKSETELEMENT(text.call, list, static_cast<uint32_t>(i), VALUENEWFROMLONG(text.call, lengths[i]));
    return list;
}

// ---- Paragraphs ----

Value IndentsToValue(CallRecord &call, const data::Field &field) {
    const Value list = VALUENEWSTACK(call, 3);
    uint32_t i = 0;
    for (const int indent : {int{field.firstIndent}, int{field.leftIndent}, int{field.rightIndent}})
        if (list) STACKSETELEMENT(call, list, i++, VALUENEWFROMLONG(call, indent));
    return list;
}

bool IndentsFromValue(CallRecord &call, data::Field &field, Value indents) {
    constexpr uint16_t notIndents = 8047;
    int16_t wanted[3];
    if (STACKGETSIZE(call, indents) != std::size(wanted)) {
        CDBSETPLERR(call, notIndents, indents);
        return false;
    }
    for (uint32_t i = 0; i < std::size(wanted); ++i) {
        const auto indent = VALUEASC<uint16_t>(call, constraintType::word, STACKELEMENT(call, indents, i));
        if (!indent) return false;
        wanted[i] = static_cast<int16_t>(std::min<int>(*indent, INT16_MAX));
    }
    field.firstIndent = wanted[0];
    field.leftIndent = wanted[1];
    field.rightIndent = wanted[2];
    return true;
}

ParagraphLook ParagraphGet(const data::Field &field) {
    return {.leftIndent = field.leftIndent,
            .rightIndent = field.rightIndent,
            .firstIndent = field.firstIndent,
            .tabSpacing = field.tabSpacing,
            .alignment = field.alignment,
            .spacing = field.spacing,
            .decimalTabs = (field.textFlags & textFlag::tabs) == textFlag::decimalTabs};
}

void ParagraphSet(data::Field &field, const ParagraphLook &look) {
    field.leftIndent = look.leftIndent;
    field.rightIndent = look.rightIndent;
    field.firstIndent = look.firstIndent;
    field.tabSpacing = look.tabSpacing;
    field.alignment = field.textFlags & textFlag::noWrap ? textAlignment::left : look.alignment;
    field.spacing = look.spacing;
    field.textFlags = static_cast<uint8_t>((field.textFlags & ~textFlag::tabs) |
                                           (look.decimalTabs ? textFlag::decimalTabs : 0));
}

} // namespace engine
