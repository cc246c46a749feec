/*
 * Replaces a book's own path by an empty one in the references that its parts hold. It goes
 * through the user properties of the book, its viewers, backgrounds, pages and the objects on
 * them, and through the default page of each viewer. A flag in the book record notes that this is
 * done, so later saves pass over it until the flag is cleared.
 */
#include "engine/books/own_path.h"

#include "engine/books/book_file.h"
#include "engine/books/layers.h"
#include "engine/books/page_order.h"
#include "engine/books/viewers.h"
#include "engine/classes/id_table.h"
#include "engine/classes/near_text.h"
#include "engine/classes/object_parts.h"
#include "engine/clients/object_texts.h"

namespace engine {

namespace {

constexpr uint8_t isForgotten = 0x40; // Book::flags2

void shortenAll(BookFile &book) {
    const auto withoutPath = [&](std::string_view text) { return withoutOwnPath(text, book.path); };
    const auto shorten = [&](const void *object) {
        if (const auto parts = partsOf(object)) shortenReferences(object, parts->userProperties, withoutPath);
    };
    // Failures stay in this record: a part that can't be read is passed over and the rest is still
    // done.
    CallRecord own;
    shorten(book.record.get());
    for (const uint32_t id : viewerIds(own, *book.record)) {
        const LockedViewer viewer(own, *book.record, id);
        if (!viewer) continue;
        shorten(viewer.get());
        setNearText(own, viewer.get(), viewer->defaultPage,
                    withoutPath(nearText(viewer.get(), viewer->defaultPage)));
    }
    for (const LayerKind kind : {LayerKind::background, LayerKind::page})
        for (const OrderedLayer &each : PageOrder(own, *book.record, kind).all()) {
            const LayerPointer layer = layerOf(own, book, each.layer);
            if (!layer) continue; // a damaged page stays as it is
            shorten(layer->record);
            for (const IdEntry &entry : idEntries(own, layer->record, layer->page()->ids))
                shorten(nearRecord(layer->record, entry.object.offset, 1));
        }
}

} // namespace

void ForgetOwnPath(BookFile &book) {
    if (book.record->flags2 & isForgotten) return;
    // Asked before the texts are rewritten, as that may mark the file as changed.
    const bool wasChanged = book.isChanged();
    // Without a path there is nothing to look for, yet the book is marked as done.
    if (!book.path.empty()) shortenAll(book);
    book.record->flags2 |= isForgotten;
    OBJTOUCH(book.record.get());
    CallRecord own;
    if (!wasChanged) ObjFileClearChanged(own, book.file);
}

void ExpectOwnPath(BookFile &book) {
    book.record->flags2 &= ~isForgotten;
}

} // namespace engine
