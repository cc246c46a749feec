/*
 * Rewrites the page and background orders of a book from their old stored form into the present
 * one. Both old orders are read into memory first, and new ones are then built while the old ones
 * still exist. At the end one pair is freed, the old after success and the new after a failure, so
 * the book is left with a complete pair either way. The file's mark for changes is put back as it
 * was.
 */
#include "engine/books/older_orders.h"

#include "engine/books/page_order.h"
#include "engine/classes/near_arrays.h"

#include <optional>

namespace engine {
namespace {

using data::OrderChunk, data::OrderList, data::OrderListEntry;

constexpr uint8_t presentForm = 2; // flag of a chunk

struct OldEntry { // as it is stored
    data::Stored<uint32_t> background, id;
    ObjRef layer;
};
// The entries follow one another behind the chunk's header, so this size is also the step from one
// to the next.
static_assert(sizeof(OldEntry) == 12);

std::span<OrderListEntry> chunksOf(CallRecord &call, const data::Book &book, Near<OrderList> place) {
    const OrderList *const list = nearRecord(&book, place);
    // An empty result can mean damage or a list without chunks; the status alone tells them apart.
    if (!list) return fail(call, status::damaged), std::span<OrderListEntry>();
    return itemsOf<OrderListEntry>(call, &book, place, list->count, sizeof(OrderList));
}

// Nothing, with a status, when a chunk is damaged.
std::optional<std::vector<OrderedLayer>> readOld(CallRecord &call, const data::Book &book,
                                                 Near<OrderList> place) {
    std::vector<OrderedLayer> layers;
    for (const OrderListEntry &listed : chunksOf(call, book, place)) {
        const Locked<OrderChunk> chunk(call, OBJGETFILE(&book), listed.chunk);
        if (!chunk) return std::nullopt;
        // A chunk in the present form among old ones counts as damage, since its entries have
        // another size. The check after the loop turns the status into a failure.
        if (chunk->count != listed.count || chunk->flags & presentForm) call.status = status::damaged;
        for (const OldEntry &entry : itemsOf<OldEntry>(call, chunk.get(), Near<void>(listed.chunk.offset),
                                                       listed.count, sizeof(OrderChunk)))
            layers.push_back({.layer = entry.layer, .id = entry.id, .background = entry.background});
        if (call.status) return std::nullopt;
    }
    // If the list itself was damaged the loop didn't run, and the status is what shows it. The
    // status must therefore be 0 when this is called.
    return call.status ? std::nullopt : std::optional(std::move(layers));
}

void freeOrder(data::Book &book, Near<OrderList> place) {
    // Its own record, so that freeing doesn't replace the status that explains a failure.
    CallRecord own;
    if (!place) return;
    // Chunks go before the list, which is what leads to them.
    for (const OrderListEntry &listed : chunksOf(own, book, place))
        OBJFREESEG(own, OBJGETFILE(&book), listed.chunk.segment);
    OBJFREENEAR(own, &book, place);
}

bool makeOrder(CallRecord &call, data::Book &book, LayerKind kind, std::span<const OrderedLayer> layers) {
    if (!PageOrder::create(call, book, kind)) return false;
    PageOrder order(call, book, kind);
    for (const OrderedLayer &layer : layers)
        if (!order.insert(SIZE_MAX, layer)) return false;
    return true;
}

// What is wrong with a damaged one, others tell.
bool hasOldForm(const data::Book &book) {
    CallRecord own;
    const auto chunks = chunksOf(own, book, book.pageOrder);
    // A list that is empty or damaged doesn't count as old, and upgradeOrders then leaves the book
    // alone.
    if (chunks.empty()) return false;
    const Locked<OrderChunk> first(own, OBJGETFILE(&book), chunks[0].chunk);
    return first && !(first->flags & presentForm);
}

void forgetSkipping(CallRecord &call, const data::Book &book, std::span<const OrderedLayer> pages) {
    constexpr uint8_t isSkipped = 0x40;
    for (const OrderedLayer &page : pages) {
        const Locked<data::Page> record(call, OBJGETFILE(&book), page.layer);
        // Pages without the flag aren't touched and so needn't be written again.
        if (!record || !(record->flags & isSkipped)) continue;
        record->flags &= static_cast<uint8_t>(~isSkipped);
        OBJTOUCH(record.get());
    }
}

} // namespace

bool upgradeOrders(CallRecord &call, data::Book &book) {
    call.status = 0;
    if (!hasOldForm(book)) return true;
    const StoreFile file = OBJGETFILE(&book);
    const bool wasChanged = ObjFileInfo(call, file).changed;
    const auto pages = readOld(call, book, book.pageOrder);
    // Both orders are read before the book is altered, so the return below has nothing to undo.
    const auto backgrounds = pages ? readOld(call, book, book.backgroundOrder) : std::nullopt;
    if (!backgrounds) return false;

    // Emptying the fields makes room for the new orders, while the old places are remembered for
    // freeing or putting back.
    const Near<OrderList> oldPages = std::exchange(book.pageOrder, {}),
                          oldBackgrounds = std::exchange(book.backgroundOrder, {});
    const bool done = makeOrder(call, book, LayerKind::page, *pages) &&
                      makeOrder(call, book, LayerKind::background, *backgrounds);
    const uint8_t status = call.status;
    if (done) {
        freeOrder(book, oldPages);
        freeOrder(book, oldBackgrounds);
        CallRecord own; // a damaged page is told of when it is shown
        forgetSkipping(own, book, *pages);
    } else {
        // Puts the old order back and frees what was built of the new one. If pages failed, the
        // background order was not begun, its place is empty and freeOrder returns at once.
        freeOrder(book, std::exchange(book.pageOrder, oldPages));
        freeOrder(book, std::exchange(book.backgroundOrder, oldBackgrounds));
    }
    OBJTOUCH(&book);
    if (!wasChanged) ObjFileClearChanged(call, file);
    // Clearing the mark uses the same call record, so the result of the conversion is set again
    // afterwards.
    call.status = status;
    return done;
}

} // namespace engine
