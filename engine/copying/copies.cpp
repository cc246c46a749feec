/*
 * Copies objects, pages and viewers by writing them to a stream and reading that into the
 * destination, so both may lie in different books. CopyObjects and CopyPageBehind do this for the
 * engine, with undo suspended. The script entry CDBCOPYOBJECTVALUE checks that source and
 * destination fit, resolves the source to its record and picks one of three helpers. Failures
 * travel in call.status and become a script error at the end.
 */
#include "engine/copying/copies.h"

#include "engine/books/book_pages.h"
#include "engine/clients/clients.h"
#include "engine/clients/reference_table.h"
#include "engine/clients/references.h"
#include "engine/clients/target.h"
#include "engine/copying/object_stream.h"
#include "engine/copying/page_stream.h"
#include "engine/copying/viewer_stream.h"
#include "engine/editing/undo.h"
#include "engine/extensions/libraries.h"
#include "engine/objects/groups.h"
#include "engine/objects/object_changes.h"
#include "engine/objects/object_list.h"
#include "engine/objects/page_object.h"

namespace engine {

std::vector<uint32_t> CopyObjects(CallRecord &call, const Layer &from,
                                  std::span<data::PageObject *const> objects, Layer &to, int offset) {
    // Suspended until the function returns, so inserting the copies is covered as well as building
    // and moving them.
    const UndoSuspended building;
    const ObjectStream stream = SerialWriteObjects(call, from, objects);
    if (call.status) return {};
    const std::vector<data::PageObject *> copies = SerialReadObjects(call, to, stream);
    if (call.status) return {};
    // The copies are moved before they join the layer; an offset of 50 means 50 to the right and
    // 50 down.
    if (offset)
        for (data::PageObject *const copy : copies)
            DispatchSend(call, copy, objectMessage::moveBy, offset, offset);
    return InsertObjects(call, to, copies);
}

LayerPointer CopyPageBehind(CallRecord &call, Layer &page, Layer &other) {
    call.status = 0;
    BookFile &book = *other.book;
    // Nothing is written or added when the libraries of the page can't be brought to the other
    // book.
    if (!bringLibraries(call, *page.book, book)) return {};
    const UndoSuspended building;
    const int position = positionOf(call, other) + 1;
    const ObjectStream stream = SerialWritePage(call, page, true);
    if (call.status) return {};
    // The position goes in and `page` comes back: behind a page at 3, the copy is asked for at 4.
    PageAdoption adoption{.position = static_cast<uint16_t>(position)};
    DispatchSend(call, book.record.get(), objectMessage::adoptPage, &stream, &adoption);
    return call.status ? LayerPointer() : layerOf(call, book, adoption.page);
}

// ---- For scripts ----

namespace {

Value copyPage(CallRecord &call, const Target &from, Value destination) {
    const LayerPointer to(layerBehind(destination));
    const LayerPointer copy =
        to && LayerLoad(call, *to) ? CopyPageBehind(call, *from.layer(), *to) : LayerPointer();
    return copy ? referenceTo(*copy) : noValue;
}

Value copyObject(CallRecord &call, const Target &from, Value destination, int offset) {
    const LayerPointer page(layerBehind(destination));
    if (!page || !LayerLoad(call, *page)) return noValue;
    auto *const object = reinterpret_cast<data::PageObject *>(from.record());
    // When a page is the destination, an object meant for backgrounds goes to the background of
    // that page.
    const LayerPointer to(page->isPage() && isForBackground(*object) ? page->background : page.get());
    const std::vector<uint32_t> ids = CopyObjects(call, *from.layer(), {&object, 1}, *to, offset);
    if (ids.empty()) return noValue;
    // InsertObjects answers ids, not records, so the copy is looked up by the one id that came
    // back.
    const auto copy = DispatchSend(call, to->record, objectMessage::findObject, objectKind::id, ids[0]);
    return copy ? ReferenceFromObject(call, reinterpret_cast<const void *>(copy)) : noValue;
}

Value copyViewer(CallRecord &call, const Target &from, Value destination) {
    BookFile *const to = bookBehind(destination);
    if (!to || !openAgain(call, *to)) return noValue;
    const uint32_t id = reinterpret_cast<const data::Viewer *>(from.record())->id;
    const BookUse use(*to);
    const ObjectStream stream = SerialWriteViewers(call, from.book(), {&id, 1});
    // Nothing is read when writing has left a status.
    const std::vector<uint32_t> ids =
        call.status ? std::vector<uint32_t>() : SerialReadViewers(call, *to, stream);
    return ids.empty() ? noValue : referenceToViewer(call, *to, ids[0]);
}

} // namespace

Value CDBCOPYOBJECTVALUE(CallRecord &call, Value source, Value destination, int offset) {
    constexpr uint16_t notThere = 8381;
    const uint16_t classId = source.referenceClass();
    const bool isPage = classId == objectClass::Page, isViewer = classId == objectClass::Viewer;
    const bool isObject = source.type() == valueType::graphicReference && !isHotword(classId);
    // A page goes behind a page, not onto a background; a viewer goes to a book; other graphic
    // objects except hotwords go to a page or background.
    const bool fits = isPage     ? destination.referenceClass() == objectClass::Page
                      : isViewer ? destination.type() == valueType::bookReference
                                 : isObject && destination.type() == valueType::layerReference;
    if (!fits) {
        CDBSETPLERR(call, notThere, destination);
        return noValue;
    }
    Value copy = noValue;
    if (const Target from(call, source); from) {
        const SavedContext saved;
        copy = isPage     ? copyPage(call, from, destination)
               : isViewer ? copyViewer(call, from, destination)
                          : copyObject(call, from, destination, offset);
    }
    // Here the error names the source, while a misfit above names the destination.
    if (!copy) CDBSETPLERR(call, call.status, source);
    return copy;
}

} // namespace engine
