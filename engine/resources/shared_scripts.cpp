/*
 * Finds the shared script that an object names, turns scripts into resource content and back, and
 * passes on the effects of a change. Objects store the id + 1, with 0 for none, in one of two
 * places: a record of their own for books, layers and viewers, or the drag and drop settings for
 * objects with parts. SetSharedScript only packs the script and replaces the resource.
 * sharedScriptChanged compares the bytes from before and after, and does the costly work only when
 * the set of handlers differs.
 */
#include "engine/resources/shared_scripts.h"

#include "data/records.h"
#include "engine/books/book_file.h"
#include "engine/books/page_order.h"
#include "engine/classes/object_parts.h"
#include "engine/resources/resources.h"
#include "engine/scripts/compiled_script.h"
#include "engine/scripts/handler_cache.h"
#include "engine/scripts/notify_tables.h"
#include "engine/status.h"
#include "platform/text.h"

#include <algorithm>
#include <cstring>

namespace engine {
namespace {

using data::SharedScriptData;
constexpr uint8_t sharedKind = 3;

// The limit keeps an empty or short resource from being cut past its end; it gives an empty span
// instead. The span points into the resource, which has to outlive it.
std::span<const std::byte> contentOf(const ResourceBytes &resource) {
    return std::span(resource).subspan(std::min(sizeof(data::ResourceData), resource.size()));
}

// Two blocks with the same handlers, by kind and name.
bool haveSameHandlers(std::span<const std::byte> a, std::span<const std::byte> b) {
    // Handlers are compared pair by pair, so the same ones in another order count as different.
    // Their code isn't compared: a script in which only the bodies changed has the same handlers.
    const size_t count = handlerCount(a);
    if (count != handlerCount(b)) return false;
    for (size_t i = 0; i < count; ++i) {
        const HandlerInScript first = handlerAt(a, i), second = handlerAt(b, i);
        if (first.kind != second.kind || platform::lstrcmpi(first.name, second.name) != 0) return false;
    }
    return true;
}

// Its id + 1.
uint16_t storedIn(const void *object) {
    // The kinds with a place of their own are asked first. The const is cast away because looking
    // for the place may update a viewer's record.
    if (const auto *const place = sharedScriptPlace(const_cast<void *>(object))) {
        const data::SharedScript *const named = nearRecord(object, *place);
        return named ? uint16_t{named->resource} : uint16_t{0};
    }
    constexpr uint8_t presentVersion = 2;
    // Only an object with parts may be read as a PageObject below.
    if (!partsOf(object)) return 0;
    const data::DragDrop *const settings =
        nearRecord(object, static_cast<const data::PageObject *>(object)->dragDrop);
    // Settings older than version 2 count as naming no script; the field isn't read from them.
    return settings && settings->version >= presentVersion ? uint16_t{settings->sharedScript} : uint16_t{0};
}

} // namespace

Near<data::SharedScript> *sharedScriptPlace(void *object) {
    switch (classOf(object)) {
    case objectClass::Book: return &static_cast<data::Book *>(object)->sharedScript;
    case objectClass::Page:
    case objectClass::Background: return &static_cast<data::Page *>(object)->sharedScript;
    case objectClass::Viewer: {
        // A record of its own keeps the caller's status untouched. The value is dropped, and the
        // update has to happen before the address is given out.
        CallRecord own;
        DispatchGet(own, object, property::defaulttype); // brings an older record up to date
        return &static_cast<data::Viewer *>(object)->sharedScript;
    }
    }
    return nullptr;
}

ResourceReference sharedScriptOf(const void *object) {
    // A stored 101 means the resource with the id 100 in the object's own book. An object without
    // a book gives no reference.
    const uint16_t stored = storedIn(object);
    const BookFile *const book = stored ? bookOfObject(object) : nullptr;
    return book ? ResourceReference{resourceType::sharedScript, static_cast<uint16_t>(stored - 1),
                                    book->number}
                : ResourceReference();
}

ObjectScript scriptInContent(std::span<const std::byte> content) {
    SharedScriptData head;
    // This check comes first: it makes both the copy of the head and the subtraction below valid.
    if (content.size() < sizeof head) return {};
    std::memcpy(&head, content.data(), sizeof head);
    const size_t compiled = head.compiledLength, text = head.textLength;
    // With lengths of 10 and 5, at least 15 bytes must follow the head; 14 give an empty script,
    // and bytes beyond the 15 are ignored.
    if (content.size() - sizeof head < compiled + text) return {};
    const std::byte *const from = content.data() + sizeof head;
    return {{from, from + compiled}, {from + compiled, from + compiled + text}};
}

// Lays out the head, the compiled code and then the text, as scriptInContent reads them. Both
// lengths are cut to 16 bits, so the caller has to make sure that they fit, as SetSharedScript
// does.
ResourceBytes contentOfScript(const ObjectScript &script) {
    SharedScriptData head{};
    head.kind = sharedKind;
    head.compiledLength = static_cast<uint16_t>(script.compiled.size());
    head.textLength = static_cast<uint16_t>(script.text.size());
    ResourceBytes content(sizeof head);
    std::memcpy(content.data(), &head, sizeof head);
    content.insert(content.end(), script.compiled.begin(), script.compiled.end());
    content.insert(content.end(), script.text.begin(), script.text.end());
    return content;
}

ObjectScript GetSharedScript(CallRecord &call, ResourceReference resource) {
    return scriptInContent(contentOf(RESMGREXTRACT(call, resource)));
}

bool SetSharedScript(CallRecord &call, ResourceReference resource, const ObjectScript &script) {
    // Each part may have up to 65535 bytes. Beyond that its stored length would be wrong, so
    // nothing is replaced.
    if (std::max(script.compiled.size(), script.text.size()) > UINT16_MAX)
        return fail(call, status::recordTooLarge);
    return replaceResource(call, resource,
                           resourceBytes(resourceType::sharedScript, contentOfScript(script)));
}

void sharedScriptChanged(const BookFile &book, const ResourceBytes &before, const ResourceBytes &after) {
    // This is done even when the handlers are the same, since their code may have changed.
    HCACHEPURGE();
    const ObjectScript old = scriptInContent(contentOf(before)), present = scriptInContent(contentOf(after));
    if (haveSameHandlers(old.compiled, present.compiled)) return;
    CallRecord own;
    data::Book &record = *book.record;
    DispatchSet(own, &record, property::stamp, DispatchGet(own, &record, property::stamp) + 1);
    // The old script counts too: when its notify handlers are gone, the tables still have to be
    // rebuilt without them.
    if (!hasNotifyHandlers(old.compiled) && !hasNotifyHandlers(present.compiled)) return;
    // Objects on any page may be told of messages by it.
    for (const LayerKind kind : {LayerKind::background, LayerKind::page})
        for (const OrderedLayer &each : PageOrder(own, record, kind).all())
            if (const Locked<data::Page> layer(own, book.file, each.layer); layer)
                rebuildNotifyTables(own, *layer);
}

} // namespace engine
