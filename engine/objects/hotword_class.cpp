/*
 * Answers messages and properties for hotwords, which are stretches of a field's text and hold no
 * characters themselves. The two tables at the end lead a request to its function. What concerns
 * the words goes through inText, which finds the field, opens its text and hands over the
 * hotword's range there. Ranges that a request brings are moved to the field's counting and then
 * sent on to the field. The look comes from hotwordFlags and from presses that are held, and
 * repaint marks the characters as damaged.
 */
#include "engine/objects/hotword_class.h"

#include "engine/books/layers.h"
#include "engine/classes/id_table.h"
#include "engine/display/pressed.h"
#include "engine/display/record_styles.h"
#include "engine/objects/object_list.h"
#include "engine/objects/page_object.h"
#include "engine/text/damage.h"
#include "engine/text/hotwords.h"
#include "engine/text/ranges.h"
#include "engine/text/record_texts.h"

namespace engine {

using data::Field, data::Hotword;

// An ordinary hotword names its field by an offset in its own segment. For an RHOTWORD that offset
// isn't used: the page tells which field names the hotword, and the id found there is looked up in
// the table of the background. Statuses of these lookups stay in a record of their own, as callers
// only get null.
Field *fieldOfHotword(const void *hotword) {
    CallRecord own;
    const void *inSegment = hotword;
    Near<void> owner = static_cast<const Hotword *>(hotword)->owner;
    if (classOf(hotword) == objectClass::RHOTWORD) {
        // The field gets another place when its background is packed, without a look at the pages.
        const LayerPointer page = layerOfObject(own, hotword);
        const data::Page *const background =
            page && page->background && page->background->record ? page->background->page() : nullptr;
        const auto field =
            page ? recordFieldNaming(*page->page(), Near<Hotword>(OBJOPTOOH(own, hotword).offset))
                 : std::nullopt;
        if (!background || !field) return nullptr;
        inSegment = background;
        owner = findById(own, background, background->ids, *field);
    }
    // The offset counts in the segment chosen above, so inSegment and owner have to change
    // together.
    std::byte *const found = owner ? nearRecord(inSegment, owner.offset, sizeof(Field)) : nullptr;
    // Only a record whose class is marked as text may be read as a Field.
    return found && classFacts(found).is(classMark::text) ? reinterpret_cast<Field *>(found) : nullptr;
}

namespace {

using HotwordRequest = Request<Hotword>;

using namespace hotwordFlag;

HotwordPlace placeOf(const HotwordRequest &hotword) {
    return HotwordPlace(OBJOPTOOH(hotword.call, hotword.record).offset);
}

void destroy(HotwordRequest hotword) {
    // A failed lookup leaves its status here, so that it can't spoil the request that is passed
    // on.
    CallRecord own;
    const data::Page &layer = layerAround(hotword.record);
    // One that could not be made has no place there yet, or a namesake has it.
    if (findById(own, &layer, layer.ids, hotword->id).offset == placeOf(hotword).offset)
        IdTableRemove(own, &layer, layer.ids, hotword->id);
    hotword.passOn();
}

// ---- What its text answers ----

// With the text open. Without one, there is nothing to tell.
template<class Answer>
Answer inText(HotwordRequest &hotword, Answer none, auto work) {
    // Each caller chooses what stands for "no field": an empty string, 0, false or an empty
    // rectangle. The text is open only until work returns, so answers must not point into it; that
    // is why text copies its characters.
    Field *const field = fieldOfHotword(hotword.record);
    if (!field) return none;
    Text text(hotword.call, *field);
    return work(text, HotwordRange(text, placeOf(hotword)));
}

std::string text(HotwordRequest hotword) {
    return inText(hotword, std::string(), [](const Text &text, TextRange range) {
        return std::string(
            text.characters().substr(static_cast<size_t>(range.from), static_cast<size_t>(range.length())));
    });
}
bool setText(HotwordRequest hotword, std::string_view words) {
    return inText(hotword, false,
                  [&](Text &text, TextRange) { return HotwordSetText(text, placeOf(hotword), words); });
}
int textLength(HotwordRequest hotword) {
    return inText(hotword, 0, [](const Text &, TextRange range) { return range.length(); });
}
int textoffset(HotwordRequest hotword) {
    // Counted from 1: a hotword whose range begins at 4 answers 5. So 0 is left for one without a
    // field.
    return inText(hotword, 0, [](const Text &, TextRange range) { return range.from + 1; });
}
data::StoredRectangle bounds(HotwordRequest hotword) {
    return inText(hotword, data::StoredRectangle(),
                  [&](const Text &text, TextRange) { return stored(HotwordRect(text, placeOf(hotword))); });
}

// A range in the hotword is one further on in its text. Its length may say "to the end": that of the hotword.
int64_t inItsText(AnyRequest &request, MessageValue &range) {
    // The range is an argument of the request itself, so its new value is what Dispatch sends on.
    // For a hotword at 10 to 16, a range from 2 with length 100 becomes one from 12 with length 4.
    // A start of 9 is brought back to 6, which gives an empty range at the hotword's end.
    HotwordRequest hotword(request);
    Field *const field = fieldOfHotword(request.record);
    if (!field) return 0;
    // Only the range is taken out; the text is closed again before the field gets the request.
    const TextRange own = inText(hotword, TextRange(), [](const Text &, TextRange range) { return range; });
    const int from = std::min<int>(range.lo(), own.length());
    range = pack(own.from + from, std::min<int>(range.hi(), own.length() - from));
    return Dispatch(request.call, field, request.mode, request.number, request.a, request.b);
}
int64_t firstIsRange(AnyRequest &request) {
    return inItsText(request, request.a);
}
int64_t secondIsRange(AnyRequest &request) {
    return inItsText(request, request.b);
}

// Places count from its start here, too.
size_t chunkFind(HotwordRequest hotword, MessageValue numbers, TextChunk *chunk) {
    // An end before the start means up to the end of the hotword. The range is cut to the hotword,
    // moved into the field's text for the search, and moved back whether or not something was
    // found. With the hotword at 10 to 16, 2 to 4 is searched as 12 to 14, and a result of 13 to
    // 14 comes back as 3 to 4.
    return inText(hotword, size_t{0}, [&](const Text &text, TextRange own) {
        if (!chunk) return size_t{0};
        TextRange &range = chunk->range;
        const int length = range.to < range.from ? own.length() : std::min(range.to, own.length());
        range = {own.from + std::clamp(range.from, 0, length), own.from + length};
        const size_t found = TextChunkFind(text, numbers.lo(), numbers.hi(), *chunk);
        range = {range.from - own.from, range.to - own.from};
        return found;
    });
}

// The message packs a start and a length, while the text wants a start and an end: 3 and 4 become
// 3 to 7. The answer is 1 as soon as the field was found, whatever was removed.
int removeChunk(HotwordRequest hotword, MessageValue chunk, uint16_t type) {
    return inText(hotword, 0, [&](Text &text, TextRange own) {
        TextChunkRemove(text, {chunk.lo(), chunk.lo() + chunk.hi()}, static_cast<ChunkType>(type), own);
        return 1;
    });
}

// ---- Its look ----

void repaint(HotwordRequest &hotword) {
    inText(hotword, 0, [&](const Text &text, TextRange range) {
        if (text.field().displayFlags & displayFlag::visible) TextDamageChars(text, range);
        return 0;
    });
}

template<uint8_t flag>
bool has(const Hotword &hotword) {
    return hotword.hotwordFlags & flag;
}
void setHighlight(Hotword &hotword, bool on) {
    setFlag(hotword.hotwordFlags, highlighted, on);
}
// How it shows, which need not be what its flag says; setInvert therefore looks at both.
bool invert(const Hotword &hotword) {
    return looksInverted(&hotword, has<inverted>(hotword));
}
// Both states are read before letGo and setFlag can alter them. The look decides about the
// repaint, the flag about the answer: if it looked inverted while the flag was off, turning it on
// repaints nothing, yet answers true.
bool setInvert(HotwordRequest hotword, bool on) {
    const bool looked = invert(*hotword), was = has<inverted>(*hotword);
    letGo(hotword.record);
    setFlag(hotword->hotwordFlags, inverted, on);
    if (looked != on) repaint(hotword);
    return was != on;
}
// Without a holder the press is kept as the inverted flag. With one, the flag stays as it is and
// holdPressed notes the press.
void press(HotwordRequest hotword, bool down, const void *holder) {
    if (!holder) return void(setInvert(hotword, down));
    holdPressed(hotword.record, down, holder);
    repaint(hotword);
}
bool isPressed(const Hotword &hotword) {
    return isHeld(&hotword);
}

// The answer is the place in styles of the first flag that is set, and 0 when none is.
int hotwordstyle(const Hotword &hotword) {
    const auto *const style =
        std::ranges::find_if(styles, [&](uint8_t flag) { return (hotword.hotwordFlags & flag) != 0; });
    return style == std::end(styles) ? 0 : static_cast<int>(style - styles);
}
// All style flags are cleared first, so that at most one is set afterwards and hotwordstyle finds
// it. A number beyond the list leaves none, which then reads as 0.
void setHotwordstyle(HotwordRequest hotword, uint32_t style) {
    for (const uint8_t flag : styles) setFlag(hotword->hotwordFlags, flag, false);
    if (style < std::size(styles)) setFlag(hotword->hotwordFlags, styles[style], true);
    repaint(hotword);
}

// The record stores the opposite, so a hotword with no flags set is enabled.
bool isEnabled(const Hotword &hotword) {
    return !has<disabled>(hotword);
}
void setEnabled(Hotword &hotword, bool on) {
    setFlag(hotword.hotwordFlags, disabled, !on);
}

constexpr MessageAnswer messages[] = {
    answer<objectMessage::destroy, destroy>,
    answer<objectMessage::removeChunk, removeChunk>,
};

// The reading procedure comes first, then the setting one. Rows with firstIsRange or secondIsRange
// take the raw request, because it is rewritten for the field: textRange carries its range in the
// second argument when read and in the first when set, rangeFace and those after it in the first
// both times.
constexpr PropertyAccess properties[] = {
    engine::has<property::bounds, bounds>,
    engine::has<property::highlight, has<highlighted>, setHighlight>,
    engine::has<property::invert, invert, setInvert>,
    PropertyAccess{property::pressed, procedure::run<isPressed>, procedure::run<press>},
    engine::has<property::hotwordstyle, hotwordstyle, setHotwordstyle>,
    engine::has<property::enabled, isEnabled, setEnabled>,
    engine::has<property::text, text, setText>,
    engine::has<property::textLength, textLength>,
    engine::has<property::textoffset, textoffset>,
    {property::chunkCount, secondIsRange, nullptr},
    engine::has<property::chunkFind, chunkFind>,
    {property::textRange, secondIsRange, firstIsRange},
    {property::rangeFace, firstIsRange, firstIsRange},
    {property::rangeSize, firstIsRange, firstIsRange},
    {property::rangeStyle, firstIsRange, firstIsRange},
    {property::rangeColor, firstIsRange, firstIsRange},
    {property::graphic, firstIsRange, firstIsRange},
};

} // namespace

constinit const ClassProcedures hotwordClass{&commonObjectClass, messages, properties};

} // namespace engine
