// The look of a part of a text: fontStyle of word 2 of text of field 1.
//
// A part that the text does not have (word 9 of three) looks like the place where it would be, and changing
// it changes nothing.
#include "app/runtime/builtin.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/library/text_chunks.h"
#include "app/runtime/objects/object_calls.h"
#include "engine/resources/resource_values.h"
#include "engine/resources/resources.h"
#include "engine/status.h"
#include "engine/text/font_lists.h"
#include "engine/text/looks.h"
#include "engine/values/conversion.h"
#include "engine/values/strings.h"

namespace app {
namespace {

using engine::FontChange, engine::FontDescription, engine::Value;
namespace property = data::property;

engine::MessageValue rangeOf(const ChunkRange &chunk) {
    return engine::pack(chunk.start, chunk.length);
}

// What all letters of the part have in common; nothing, with the error recorded, where there are none.
std::optional<FontDescription> fontOf(Runtime &runtime, const ChunkRange &chunk, uint16_t number) {
    engine::CommonFont common;
    if (!GetObjectProp(runtime, objectOf(runtime, chunk), number, rangeOf(chunk), &common))
        return std::nullopt;
    return common.font;
}
void setFont(Runtime &runtime, const ChunkRange &chunk, uint16_t number, const FontChange &change) {
    SetObjectProp(runtime, objectOf(runtime, chunk), number, rangeOf(chunk), &change);
}

// The numbers of the properties come along, but each of these routines has only one.

Value getFace(Runtime &runtime, ChunkRange chunk, uint16_t) {
    const auto font = fontOf(runtime, chunk, property::rangeFace);
    return font ? TextToValue(runtime.call, std::string_view(font->face)) : engine::nullValue;
}
void setFace(Runtime &runtime, std::string_view face, ChunkRange chunk, uint16_t) {
    FontChange change{FontChange::face};
    if (FontFaceFromText(runtime.call, change.font, face))
        setFont(runtime, chunk, property::rangeFace, change);
}

uint16_t getSize(Runtime &runtime, ChunkRange chunk, uint16_t) {
    const auto font = fontOf(runtime, chunk, property::rangeSize);
    return font ? static_cast<uint16_t>(engine::PointsFromFontHeight(font->height)) : uint16_t{0};
}
void setSize(Runtime &runtime, uint16_t points, ChunkRange chunk, uint16_t) {
    constexpr uint16_t largest = 1024;
    if (points == 0 || points > largest)
        return CDBSETPLERR(runtime.call, engine::errorNumber::outOfRange, Value::integer(points));
    FontChange change{FontChange::size};
    change.font.height = engine::FontHeightFromPoints(points);
    setFont(runtime, chunk, property::rangeSize, change);
}

Value getStyle(Runtime &runtime, ChunkRange chunk, uint16_t) {
    const auto font = fontOf(runtime, chunk, property::rangeStyle);
    return font ? FontStyleToList(runtime.call, *font) : engine::noValue;
}
void setStyle(Runtime &runtime, Value style, ChunkRange chunk, uint16_t) {
    FontChange change{FontChange::style};
    engine::CallRecord &call = runtime.call;
    call.status = 0;
    if (FontStyleFromList(call, change.font, style))
        setFont(runtime, chunk, property::rangeStyle, change);
    else
        CDBSETPLERR(call, errorNumber::notAFontStyle, style);
}

uint32_t getColor(Runtime &runtime, ChunkRange chunk, uint16_t) {
    const auto color = GetObjectProp(runtime, objectOf(runtime, chunk), property::rangeColor, rangeOf(chunk));
    return static_cast<uint32_t>(color.value_or(0));
}
void setColor(Runtime &runtime, uint32_t color, ChunkRange chunk, uint16_t) {
    SetObjectProp(runtime, objectOf(runtime, chunk), property::rangeColor, rangeOf(chunk), color);
}

// ---- Pictures in the place of letters ----

constexpr uint16_t notOneCharacter = 8373, notAPicture = 8374;

Value getGraphic(Runtime &runtime, ChunkRange chunk, uint16_t number) {
    if (chunk.length > 1) return CDBSETPLERR(runtime.call, notOneCharacter), engine::noValue;
    if (chunk.length == 0) return engine::nullValue;
    const auto graphic = GetObjectProp(runtime, objectOf(runtime, chunk), number, rangeOf(chunk));
    return graphic ? Value(static_cast<uint32_t>(*graphic)) : engine::noValue;
}

// A resource, or the name of a file, which comes into the book. noValue with the error.
Value pictureFrom(Runtime &runtime, Value object, Value given) {
    engine::CallRecord &call = runtime.call;
    Value resource = given;
    if (given.isText() && !given.isNull()) {
        const engine::TryOnly trying(call);
        resource = VALUEAS(call, engine::valueType::resourceRef, given);
    }
    if (const engine::ResourceReference known = resourceBehind(call, resource)) {
        if (engine::isGraphic(known.type)) return resource;
        return CDBSETPLERR(call, notAPicture, given), engine::noValue;
    }
    if (given.isNull()) return CDBSETPLERR(call, notAPicture, given), engine::noValue;
    if (!given.isText()) return CDBSETPLERR(call, engine::errorNumber::notAResource, given), engine::noValue;
    const engine::Reference book(CDBBOOKOFVALUE(call, objectBehind(runtime, object)));
    const std::string file(textOf(call, given));
    for (const uint16_t type :
         {engine::resourceType::bitmap, engine::resourceType::icon, engine::resourceType::cursor})
        if (const auto imported = RESMGRIMPORT(call, book, type, "", file))
            return resourceValue(call, imported);
    CDBSETPLERR(call, call.status, given);
    return engine::noValue;
}

void putGraphic(Runtime &runtime, Value given, Value field, int start, int length) {
    const Value resource = pictureFrom(runtime, field, given);
    if (resource)
        SetObjectProp(runtime, field, property::graphic, engine::pack(start, length), resource.word);
}

void setGraphic(Runtime &runtime, Value given, ChunkRange chunk, uint16_t) {
    if (chunk.length != 1) return CDBSETPLERR(runtime.call, notOneCharacter);
    putGraphic(runtime, given, objectOf(runtime, chunk), chunk.start, chunk.length);
}

// Before or behind a part of the text, or in its place.
void insertGraphic(Runtime &runtime, uint16_t placement, Value given, ChunkRange chunk) {
    const auto where = static_cast<Placement>(placement);
    const bool isBehind = where == Placement::after;
    putGraphic(runtime, given, objectOf(runtime, chunk), chunk.start + (isBehind ? chunk.length : 0),
               where == Placement::into ? chunk.length : 0);
}

constexpr Binding list[] = {
    {"getCharFontFace", bind<getFace>},     {"setCharFontFace", bind<setFace>},
    {"getCharFontSize", bind<getSize>},     {"setCharFontSize", bind<setSize>},
    {"getCharFontStyle", bind<getStyle>},   {"setCharFontStyle", bind<setStyle>},
    {"getCharColor", bind<getColor>},       {"setCharColor", bind<setColor>},
    {"getCharGraphic", bind<getGraphic>},   {"setCharGraphic", bind<setGraphic>},
    {"insertGraphic", bind<insertGraphic>},
};

} // namespace

extern constinit const std::span<const Binding> textLookRoutines = list;

} // namespace app
