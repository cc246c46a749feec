/*
 * Keeps images that stand in a text as single characters. The run of such a character holds the
 * offset of a block in the text's segment, and the block names a resource of the book and stores
 * its size. Creating takes the resource into use, and freeing gives back resource and block once
 * no remaining run refers to them. Insertion prepares the run before it touches the text, so it
 * can be undone if the text refuses.
 */
#include "engine/text/embedded.h"

#include "engine/books/book_file.h"
#include "engine/books/page_geometry.h"
#include "engine/engine_start.h"
#include "engine/resources/images.h"
#include "engine/text/damage.h"
#include "engine/text/runs.h"

#include <algorithm>

namespace engine {
namespace {

using data::EmbeddedObject, data::StyleRun;

EmbeddedObject *blockOf(const void *inSegment, const StyleRun &run) {
    // Without this flag the value may be a colour and must not be taken for an offset.
    if (!(run.flags & runFlag::object)) return nullptr;
    return nearRecord(inSegment, Near<EmbeddedObject>(static_cast<uint16_t>(run.value)));
}

ResourceReference resourceIn(const BookFile &book, const EmbeddedObject &object) {
    if (!object.resource) return {};
    return {object.type, static_cast<uint16_t>(object.resource - 1), book.number};
}

void measure(const BookFile &book, EmbeddedObject &object) {
    const ResourceReference resource = resourceIn(book, object);
    const platform::Size size = imageSize(book, resource.type, resource.id);
    object.width = stored(pixelsAcross(size.width));
    object.height = stored(pixelsDown(size.height));
}

} // namespace

bool EmbedCreate(CallRecord &call, const void *inSegment, StyleRun &run, const KeptResource &resource,
                 NewResources &made) {
    BookFile &book = *bookOfObject(inSegment);
    const Near<EmbeddedObject> place(OBJNEWNEAR(call, inSegment, sizeof(EmbeddedObject)).offset);
    if (!place) return false;
    const uint16_t used = useResource(call, book, resource, &made);
    if (!used) {
        const uint8_t reason = call.status;
        // The block is freed with a call record of its own, so the reason for the failure is still
        // the one reported.
        CallRecord own;
        OBJFREENEAR(own, inSegment, place);
        return fail(call, reason);
    }
    EmbeddedObject &object = *nearRecord(inSegment, place);
    object.type = resource.reference.type;
    object.resource = used;
    measure(book, object);
    // Replaces the other flags: the value is an offset from now on, and ownColor would have it
    // read as a colour.
    run.flags = runFlag::object;
    run.value = place.offset;
    return true;
}

ResourceReference objectIn(const void *inSegment, const StyleRun &run) {
    const EmbeddedObject *const object = blockOf(inSegment, run);
    return object ? resourceIn(*bookOfObject(inSegment), *object) : ResourceReference();
}

void freeObjects(const void *inSegment, std::span<const StyleRun> before, std::span<const StyleRun> after) {
    for (const StyleRun &run : before) {
        const EmbeddedObject *const object = blockOf(inSegment, run);
        // Runs are compared by offset, so an object that only moved within the text is kept.
        const bool isKept = object && std::ranges::any_of(after, [&](const StyleRun &other) {
                                return other.flags & runFlag::object && other.value == run.value;
                            });
        if (!object || isKept) continue;
        // Must come before the block is freed, since type and resource are read from it.
        releaseResource(*bookOfObject(inSegment), object->type, object->resource);
        CallRecord own;
        OBJFREENEAR(own, inSegment, Near<void>(static_cast<uint16_t>(run.value)));
    }
}

ResourceReference TextObjectAt(const Text &text, int position) {
    return position < text.length() ? objectIn(text.inSegment(), text.runs()[text.runAt(position)])
                                    : ResourceReference();
}

bool TextInsertObject(Text &text, TextRange range, const KeptResource &resource) {
    NewResources made;
    StyleRun run = styleBefore(text, range.from);
    if (!EmbedCreate(text.call, text.inSegment(), run, resource, made)) return false;
    if (text.replace(range, {&embeddedCharacter, 1}, run)) return true;
    const uint8_t reason = text.call.status;
    // No run is passed as remaining, so the new block and its use of the resource are both given
    // back.
    freeObjects(text.inSegment(), {&run, 1}, {});
    return fail(text.call, reason);
}

void TextMeasureObjects(const Text &text) {
    for (const StyleRun &run : text.runs())
        if (EmbeddedObject *const object = text.objectOf(run)) measure(*bookOfObject(&text.field()), *object);
}

// `stored` is compared with the block's own number, which is one above the resource's.
bool TextObjectChanged(Text &text, uint16_t type, uint16_t stored) {
    const bool isThere = std::ranges::any_of(text.runs(), [&](const StyleRun &run) {
        const EmbeddedObject *const object = text.objectOf(run);
        return object && object->type == type && object->resource == stored;
    });
    if (!isThere) return false;
    // The new sizes must be there before the lines are laid out with them.
    TextMeasureObjects(text);
    text.layOutAgain();
    TextDamageAll(text);
    return true;
}

} // namespace engine
