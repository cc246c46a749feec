/*
 * Keeps one Layer for each page or background that somebody refers to, and brings its record into
 * memory and out again. Two counts steer this: uses keep the Layer itself alive, pins keep its
 * record locked. A page holds a use of its background for life and a pin while it is loaded.
 * layerOf finds or makes a Layer, pins it and loads it; the calls for those who change books cut
 * Layers loose from their records or tie them to new ones.
 */
#include "engine/books/layers.h"

#include "engine/books/book_file.h"
#include "engine/books/layer_check.h"
#include "engine/books/page_order.h"
#include "engine/books/reference_numbers.h"
#include "engine/clients/clients.h"
#include "engine/clients/references.h"
#include "engine/display/view.h"
#include "engine/extensions/older_objects.h"
#include "engine/objects/object_list.h"
#include "engine/status.h"
#include "platform/machine.h"

#include <unordered_map>

namespace engine {
namespace {

// The first member owns the Layers; byReference only points to those whose page still exists, so a
// Layer that was reset is found by number but no longer by reference.
struct LayerData {
    ReferenceNumbers<Layer> layers;
    std::unordered_map<uint64_t, Layer *> byReference;
    LayerCounters counters[2];  // of backgrounds, of pages
    uint32_t positionStamp = 0; // grows when pages or backgrounds have come, gone or moved
};
LayerData &layerData() {
    return platform::shared<LayerData>();
}

// Book 2 and reference number 5 give 0x0000000200000005, so equal references in two books stay
// apart.
uint64_t keyOf(const BookFile &book, ObjRef reference) {
    return uint64_t{book.number} << 32 | reference.number();
}

// Layers whose page is gone are visited too, since they keep their book; a visitor that needs a
// reference has to ask exists().
template<class Visit>
void forEachLayer(const BookFile &book, Visit visit) {
    layerData().layers.forEach([&](uint16_t, Layer &layer) {
        if (layer.book == &book) visit(layer);
    });
}

// Does nothing when no record is loaded. The views let go while the record is still in place, and
// the background is unpinned last, which gives back the pin that LayerLoad took. The page's own
// use keeps the background's Layer from vanishing here.
void unload(Layer &layer) {
    if (!layer.record) return;
    if (layer.isAttached) ReleaseObjectFromViews(layer);
    unlockRecord(std::exchange(layer.record, nullptr));
    if (layer.background) unpin(*layer.background);
}

// Both kinds begin alike; a page names its background.
Layer *newLayer(CallRecord &call, BookFile &book, ObjRef reference) {
    const Locked<data::Page> record(call, book.file, reference);
    if (!record) return nullptr;
    const uint16_t classId = classOf(record.get());
    const bool isPage = classId == data::Page::classId;
    if (!isPage && classId != data::Background::classId) return fail(call, status::damaged), nullptr;

    LayerPointer background;
    if (isPage) {
        const Locked<data::Background> named(call, book.file, record->background);
        if (!named) return nullptr;
        // Without this look at the class, a page that names itself as its background would send
        // layerOf and newLayer round in circles. So the recursion goes one level deep at most.
        if (classOf(named.get()) != data::Background::classId) return fail(call, status::damaged), nullptr;
        background = layerOf(call, book, record->background);
        if (!background) return nullptr;
    }
    const uint16_t number = layerData().layers.add(std::make_unique<Layer>());
    if (!number) return fail(call, status::noLocalMemory), nullptr;
    Layer &layer = *layerData().layers.find(number);
    layer.number = number;
    layer.book = &book;
    layer.reference = reference;
    layer.id = record->id;
    layer.background = background.get();
    // Held until the page's Layer goes, loaded or not. The new Layer itself still has no uses;
    // layerOf puts it into a LayerPointer at once.
    if (layer.background) LayerAddRef(*layer.background);
    addReference(book);
    layerData().byReference[keyOf(book, reference)] = &layer;
    ++layerData().counters[isPage].known;
    ++layerData().counters[isPage].notFound;
    return &layer;
}

} // namespace

// ---- Counting ----

void LayerAddRef(Layer &layer) {
    ++layer.uses;
}

// With the last use the Layer goes. Its key and its kind are read while it is still whole, and
// `last` then owns it until the end, so that its background and its book can be released after it
// has left the table.
void LayerRelease(Layer &layer) {
    if (--layer.uses != 0) return;
    SavedContext::forget(&layer);
    if (layer.exists()) layerData().byReference.erase(keyOf(*layer.book, layer.reference));
    --layerData().counters[layer.isPage()].known;
    const auto last = layerData().layers.remove(layer.number);
    if (last->background) LayerRelease(*last->background);
    releaseReference(*last->book);
}

// A pin is also a use, so there are never fewer uses than pins. A background with one loaded page
// and one LayerPointer has 2 pins and 3 uses; the third is the one its page took in newLayer.
void pin(Layer &layer) {
    LayerAddRef(layer);
    ++layer.pins;
}

void unpin(Layer &layer) {
    // Unloading comes first, because the release below may destroy the Layer.
    if (--layer.pins == 0) unload(layer);
    LayerRelease(layer);
}

// ---- Finding ----

LayerPointer layerOf(CallRecord &call, BookFile &book, ObjRef reference) {
    Layer *layer = LayerFind(book, reference);
    if (!layer) layer = newLayer(call, book, reference);
    const LayerPointer found(layer);
    // If loading fails, `found` drops its pin on return, and a Layer that nobody else uses
    // disappears again.
    return found && LayerLoad(call, *found) ? found : LayerPointer();
}

LayerPointer layerOfObject(CallRecord &call, const void *object) {
    BookFile *const book = bookOfObject(object);
    if (!book) return fail(call, status::objectNotFound), LayerPointer();
    return layerOf(call, *book, OBJOPTOOH(call, OBJPRINCIPALOO(call, object)));
}

Layer *LayerFind(const BookFile &book, ObjRef reference) {
    LayerData &data = layerData();
    const auto found = data.byReference.find(keyOf(book, reference));
    if (found == data.byReference.end()) return nullptr;
    // Misses are counted in newLayer, where the record tells whether it is a page or a background.
    ++data.counters[found->second->isPage()].found;
    return found->second;
}

Layer *layerByNumber(uint16_t number) {
    return layerData().layers.find(number);
}

bool LayerLoad(CallRecord &call, Layer &layer) {
    call.status = 0;
    if (layer.record) return true;
    if (!layer.exists()) return fail(call, status::objectNotFound);
    if (!openAgain(call, *layer.book)) return false;
    // Keeps the background loaded while the page follows. On success the page takes a pin of its
    // own below; on failure this one lets go and nothing stays behind.
    const LayerPointer background(layer.background);
    if (background && !LayerLoad(call, *background)) return false;
    const size_t size = layer.isPage() ? sizeof(data::Page) : sizeof(data::Background);
    layer.record = lockRecord(call, layer.book->file, layer.reference, static_cast<uint32_t>(size));
    if (!layer.record) return false;
    // The check is made once for a Layer, the lengthening at each load, and only on objects
    // already found sound.
    if ((!layer.isChecked && !CheckObjects(call, *layer.page())) ||
        !lengthenOlderObjects(call, *layer.page(), *layer.book->classes)) {
        unlockRecord(std::exchange(layer.record, nullptr));
        return false;
    }
    layer.isChecked = true;
    if (background) pin(*background);
    return true;
}

int positionOf(CallRecord &call, Layer &layer) {
    call.status = 0;
    if (!layer.exists()) return fail(call, status::objectNotFound), -1;
    // A position of -1 is never taken from here, so a layer that was not found is looked for again
    // each time.
    if (layer.position >= 0 && layer.positionStamp == layerData().positionStamp) return layer.position;
    if (!openAgain(call, *layer.book)) return -1;
    const LayerKind kind = layer.isPage() ? LayerKind::page : LayerKind::background;
    const OrderedLayer found = PageOrder(call, *layer.book->record, kind).of(layer.reference);
    keepPosition(layer, found ? found.position : -1);
    return layer.position;
}

void keepPosition(Layer &layer, int position) {
    layer.position = position;
    layer.positionStamp = layerData().positionStamp;
}

// ---- For those who change books ----

void LayerReset(BookFile &book, ObjRef reference) {
    Layer *const layer = LayerFind(book, reference);
    if (!layer) return;
    // In a damaged book there may still be pages on a background that goes.
    forEachLayer(book, [&](Layer &page) {
        if (page.background == layer) unload(page);
    });
    // LayerPointers may still hold it. When they let go later, unload finds no record and does
    // nothing.
    unload(*layer);
    layerData().byReference.erase(keyOf(book, reference));
    ++layerData().counters[layer->isPage()].reset;
    ++nameChanges(); // its id may come back
    layer->reference = {};
    layer->position = -1;
}

void forgetPositions() {
    // Positions kept under the older stamp no longer count, in any book, without a walk over the
    // Layers.
    ++layerData().positionStamp;
}

void unloadLayers(const BookFile &book) {
    // The order does not matter: a background unlocked before its page keeps the page's pin until
    // that page is unloaded.
    forEachLayer(book, unload);
}

void findLayersAgain(BookFile &book) {
    ++nameChanges();
    LayerData &data = layerData();
    std::erase_if(data.byReference, [&](const auto &known) { return known.second->book == &book; });
    const auto find = [&](const Layer &layer) -> OrderedLayer {
        // A status of its own: a layer that is not found again is no failure for the caller.
        CallRecord own;
        const LayerKind kind = layer.isPage() ? LayerKind::page : LayerKind::background;
        const OrderedLayer found = PageOrder(own, *book.record, kind).byId(layer.id);
        const Locked<data::Page> record(own, book.file, found.layer);
        // An equal id is not enough. The class must fit, and a page must lie on the same
        // background, whose reference has been renewed by then because backgrounds go first.
        const bool isSame = record && (layer.isPage() ? classOf(record.get()) == data::Page::classId &&
                                                            record->background == layer.background->reference
                                                      : classOf(record.get()) == data::Background::classId);
        return isSame ? found : OrderedLayer();
    };
    // Pages are known by their backgrounds, too.
    for (const bool pages : {false, true})
        forEachLayer(book, [&](Layer &layer) {
            if (layer.isPage() != pages || !layer.exists()) return;
            const OrderedLayer found = find(layer);
            layer.reference = found.layer;
            layer.position = -1;
            // The file may hold other objects now, so the next load checks them again.
            layer.isChecked = false;
            if (found)
                data.byReference[keyOf(book, found.layer)] = &layer;
            else
                ++data.counters[pages].reset;
        });
}

LayerCounters layerCounters(bool pages) {
    return layerData().counters[pages];
}

} // namespace engine
