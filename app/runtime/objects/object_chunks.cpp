/*
 * Reads, selects and replaces parts of the texts that objects hold. A range starts as a whole text
 * or as the selection, is narrowed by chunk type and position, and is then read or written. It
 * carries its holder and offsets but no text, so narrowing and reading fetch the text anew. Three
 * routines are offered to scripts by name through a table.
 */
#include "app/runtime/objects/object_chunks.h"

#include "app/runtime/builtin.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/shell.h"
#include "data/classes.h"
#include "engine/values/objects.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"

namespace app {

using engine::Value;
namespace property = data::property;

namespace {

std::string textOf(Runtime &runtime, Value object) {
    std::string text;
    GetObjectProp(runtime, object, property::text, &text);
    return text;
}

// One separator goes with it.
void clearFieldChunk(Runtime &runtime, ChunkRange chunk) {
    if (chunk.isThere())
        SendObjectMessage(runtime, objectOf(runtime, chunk), data::objectMessage::removeChunk,
                          engine::pack(chunk.start, chunk.length), chunk.kind);
}

void selectTextRange(Runtime &runtime, ChunkRange chunk) {
    const Value object = objectBehind(runtime, objectOf(runtime, chunk));
    if (object && runtime.shell.selectText(runtime, {object, chunk.start, chunk.length}))
        runtime.hasSelectedObjects = false; // the commands that follow mean these words
}

// The number of the line there and its length.
Value textFromPoint(Runtime &runtime, engine::Point point, Value field) {
    const auto line = GetObjectProp(runtime, field, property::lineAtPoint, engine::pack(point.x, point.y));
    if (!line) return engine::nullValue;
    // The low half is the line's number and the high half its length, so a point on "four" in the
    // second line gives 2,4.
    const engine::MessageValue found = *line;
    return VALUENEWPOINT(runtime.call, {static_cast<int16_t>(found.lo()), static_cast<int16_t>(found.hi())});
}

constexpr Binding list[] = {
    {"clearFieldChunk", bind<clearFieldChunk>},
    {"selectTextRange", bind<selectTextRange>},
    {"textFromPoint", bind<textFromPoint>},
};

} // namespace

extern constinit const std::span<const Binding> objectTextRoutines = list;

ChunkRange wholeObjectText(Runtime &runtime, Value object) {
    ChunkRange chunk{.length = static_cast<uint16_t>(textOf(runtime, object).size())};
    chunk.setHolder(object.word);
    return chunk;
}

ChunkRange selectedText(Runtime &runtime) {
    const TextSelection selection = runtime.shell.selectedText();
    ChunkRange chunk{.start = selection.start, .length = selection.length};
    // The holder is kept as a script value, so the engine's reference is converted first; without
    // a selection the range comes back with no holder.
    if (selection.object)
        chunk.setHolder(VALUEFROMCDBVALUE(runtime.call, selection.object).word);
    else
        CDBSETPLERR(runtime.call, errorNumber::hasNoProperties, engine::nullValue);
    return chunk;
}

void selectObjectChunks(Runtime &runtime, ChunkRange &chunk, engine::ChunkType type, uint16_t from,
                        uint16_t to) {
    // Offsets count from the start of the object's text, so the whole text is passed and not the
    // part chosen so far.
    selectChunks(runtime, chunk, textOf(runtime, objectOf(runtime, chunk)), type, from, to);
}

Value textOfObjectChunk(Runtime &runtime, const ChunkRange &chunk) {
    const std::string text = textOf(runtime, objectOf(runtime, chunk));
    const std::string_view part = textOfChunk(chunk, text);
    return part.empty() ? engine::nullValue : VALUENEWSTRING(runtime.call, part);
}

void PutIntoObjectChunk(Runtime &runtime, const ChunkRange &chunk, std::string_view text,
                        Placement placement) {
    // Padding supplies the separators that a chunk beyond the end lacks: putting "d" into item 4
    // of "a,b" adds ",,d".
    const std::string words = paddingBefore(chunk).append(text);
    const std::string_view put = words;
    const int start = chunk.start + (placement == Placement::after ? chunk.length : 0);
    // Length 0 makes this an insertion, so just "into" takes old text away. For start 4 and length
    // 5, into replaces 4 to 8, before inserts at 4 and after inserts at 9.
    const engine::MessageValue range = engine::pack(start, placement == Placement::into ? chunk.length : 0);
    SetObjectProp(runtime, objectOf(runtime, chunk), property::textRange, range, &put);
}

} // namespace app
