/*
 * Keeps a long sequence of entries in two levels: a list in the book's segment that counts the
 * entries of each chunk, and the chunks, which are locked one by one when needed. To read, placeOf
 * turns a position into chunk and offset, open locks and checks the chunk, and walk goes on across
 * the borders. The count of a chunk stands in the chunk and in the list, and open refuses a chunk
 * where the two differ, so a change has to write both. What moves entries also has to reset
 * lastFound, which outlives a PageOrder when the book is open.
 */
#include "engine/books/page_order.h"

#include "engine/books/book_file.h"
#include "engine/classes/near_arrays.h"

#include <numeric>

namespace engine {

using data::OrderChunk;
using data::OrderEntry;
using data::OrderList;
using data::OrderListEntry;

namespace {

// open refuses a chunk without presentForm, so addChunk sets it for both kinds.
constexpr uint8_t holdsPages = 1, presentForm = 2; // flags of a chunk
constexpr uint8_t skipped = 1;                     // flag of an entry

// Slots of a new list, slots added when it is full, and entries a chunk can hold. A list of pages
// starts with 32 slots and goes on to 48 and 64.
struct Sizes {
    uint16_t chunks, moreChunks, chunkLimit;
};
constexpr Sizes sizesOf(LayerKind kind) {
    return kind == LayerKind::page ? Sizes{32, 16, 256} : Sizes{4, 2, 64};
}

Near<OrderList> &listOf(data::Book &book, LayerKind kind) {
    return kind == LayerKind::page ? book.pageOrder : book.backgroundOrder;
}

} // namespace

// A locked chunk with all its slots, of which the first `count` are in use.
struct PageOrder::Chunk {
    Locked<OrderChunk> record;
    std::span<OrderEntry> slots;

    // False when the record could not be locked and also when open found it unsound, since slots
    // are only handed out after the checks.
    explicit operator bool() const { return !slots.empty(); }
    size_t size() const { return record->count; }
    std::span<OrderEntry> entries() const { return slots.first(size()); }

    // Needs a free slot: the items are shifted within one more than are in use. The count in the
    // list is left to the caller, here and in remove.
    void insert(size_t at, const OrderEntry &entry) {
        insertItem(slots.first(size() + 1), at, entry);
        ++record->count;
        OBJTOUCH(record.get());
    }
    OrderEntry remove(size_t at) {
        const OrderEntry removed = slots[at];
        // The entries are closed up while the count still includes the last one.
        eraseItem(entries(), at);
        --record->count;
        OBJTOUCH(record.get());
        return removed;
    }
};

PageOrder::PageOrder(CallRecord &call, data::Book &book, LayerKind kind)
    : call_(call), book_(book), kind_(kind) {}

bool PageOrder::create(CallRecord &call, data::Book &book, LayerKind kind) {
    const Sizes sizes = sizesOf(kind);
    Near<OrderList> &place = listOf(book, kind);
    if (!resizeArray<OrderListEntry>(call, &book, place, sizes.chunks, sizeof(OrderList))) return false;
    // Looked up only now, because resizing is what gives the list its place.
    OrderList *const list = nearRecord(&book, place);
    list->capacity = sizes.chunks;
    list->chunkLimit = sizes.chunkLimit;
    return true;
}

// ---- Finding ----

std::span<OrderListEntry> PageOrder::chunks() {
    const Near<OrderList> place = listOf(book_, kind_);
    const OrderList *const list = nearRecord(&book_, place);
    // A limit of 1 could not be halved: makeRoom would move 0 entries and insert would never find
    // room.
    if (list && list->count <= list->capacity && list->chunkLimit > 1) {
        const auto slots = itemsOf<OrderListEntry>(call_, &book_, place, list->capacity, sizeof(OrderList));
        if (!slots.empty()) return slots.first(list->count);
    }
    // Callers get an empty list and have to look at the status to tell damage from a book without
    // pages.
    call_.status = status::damaged;
    return {};
}

// Adds up the counts in the list, so no chunk is locked.
size_t PageOrder::size() {
    const auto chunks = this->chunks();
    return std::accumulate(chunks.begin(), chunks.end(), size_t{0},
                           [](size_t sum, const OrderListEntry &chunk) { return sum + chunk.count; });
}

size_t PageOrder::chunkLimit() {
    // Does not check the list; callers have been through chunks() before.
    return nearRecord(&book_, listOf(book_, kind_))->chunkLimit;
}

PageOrder::Chunk PageOrder::open(size_t at) {
    const OrderListEntry entry = chunks()[at];
    Chunk chunk{Locked<OrderChunk>(call_, OBJGETFILE(&book_), entry.chunk), {}};
    if (!chunk.record) return {};
    // Both counts must agree and the capacity must be the list's limit. Only then is an offset
    // that was worked out from the list also good in the chunk.
    if (chunk.record->flags & presentForm && chunk.record->capacity == chunkLimit() &&
        chunk.record->count == entry.count && entry.count <= chunkLimit())
        chunk.slots = itemsOf<OrderEntry>(call_, chunk.record.get(), Near<void>(entry.chunk.offset),
                                          chunkLimit(), sizeof(OrderChunk));
    if (!chunk) call_.status = status::damaged;
    return chunk;
}

// A position at the border belongs to the later chunk, and empty chunks are passed by: with counts
// of 129 and 128, position 129 is offset 0 of chunk 1. A position beyond the end gives a chunk
// index equal to the number of chunks, which callers must test.
PageOrder::Place PageOrder::placeOf(size_t position) {
    const auto chunks = this->chunks();
    Place place{0, position};
    while (place.chunk < chunks.size() && place.offset >= chunks[place.chunk].count)
        place.offset -= chunks[place.chunk++].count;
    return place;
}

// Adds the counts of the chunks in front to the offset, the reverse of placeOf.
OrderedLayer PageOrder::layerAt(const OrderEntry &entry, Place place) {
    for (const OrderListEntry &chunk : chunks().first(place.chunk)) place.offset += chunk.count;
    return {entry.layer, entry.id, entry.backgroundId, static_cast<uint16_t>(place.offset),
            (entry.flags & skipped) != 0};
}

OrderedLayer PageOrder::nothing() {
    // An earlier status stays, so that damage is not reported as a missing page.
    if (!call_.status) call_.status = status::objectNotFound;
    return {};
}

// The first entry that matches, from a position to the end, or back to the beginning.
template<class Matches>
OrderedLayer PageOrder::walk(size_t position, bool forward, Matches matches) {
    // Adding SIZE_MAX takes 1 away in unsigned arithmetic. One step before 0 is then a huge
    // number, so the same `<` tests end the walk in both directions.
    const size_t count = chunks().size(), step = forward ? 1 : SIZE_MAX;
    Place place = placeOf(position);
    for (bool isFirst = true; place.chunk < count; place.chunk += step, isFirst = false) {
        if (chunks()[place.chunk].count == 0) continue;
        const Chunk chunk = open(place.chunk);
        if (!chunk) return {};
        // Only the first chunk is entered at the offset of the position; the later ones are
        // entered at the end that the walk meets first.
        if (!isFirst) place.offset = forward ? 0 : chunk.size() - 1;
        for (; place.offset < chunk.size(); place.offset += step)
            if (matches(chunk.slots[place.offset])) return layerAt(chunk.slots[place.offset], place);
    }
    return nothing();
}

// New pages have higher ids than old ones, and most books keep them in that order: halving the chunks finds
// nearly every page. The others are looked for everywhere.
template<class Matches>
OrderedLayer PageOrder::search(uint32_t id, Matches matches) {
    // A chunk is looked through as a whole before halving goes on, so ids may be out of order
    // within it. Its first id alone decides which half comes next.
    for (size_t low = 0, high = chunks().size(); low < high;) {
        const size_t middle = low + (high - low) / 2;
        // An empty chunk has no first id to compare with, so the walk below takes over.
        if (chunks()[middle].count == 0) break;
        const Chunk chunk = open(middle);
        if (!chunk) return {};
        const auto entries = chunk.entries();
        const auto found = std::ranges::find_if(entries, matches);
        if (found != entries.end())
            return layerAt(*found, {middle, static_cast<size_t>(found - entries.begin())});
        if (id < entries.front().id)
            high = middle;
        else
            low = middle + 1;
    }
    // An id that is nowhere costs the halving and a walk through all chunks.
    return walk(0, true, matches);
}

OrderedLayer PageOrder::at(size_t position) {
    call_.status = 0;
    return walk(position, true, [](const OrderEntry &) { return true; });
}

OrderedLayer PageOrder::byId(uint32_t id) {
    call_.status = 0;
    return search(id, [&](const OrderEntry &entry) { return entry.id == id; });
}

OrderedLayer PageOrder::of(ObjRef layer) {
    const Locked<data::Page> record(call_, OBJGETFILE(&book_), layer); // backgrounds have their id there too
    if (!record) return {};
    // The id only steers the halving; what has to match is the reference.
    return search(record->id, [&](const OrderEntry &entry) { return entry.layer == layer; });
}

// Kept with the open book, because a PageOrder may live for a single call. Without an open book
// the place lasts as long as this object.
PlaceOfBackground &PageOrder::lastFound() {
    BookFile *const file = bookOfObject(&book_);
    return file ? file->lastFound : unkept_;
}

OrderedLayer PageOrder::ofBackground(uint32_t background, size_t n) {
    call_.status = 0;
    PlaceOfBackground &last = lastFound();
    // The walk below only goes forward, so a lower n than last time has to start from the
    // beginning.
    if (last.background != background || last.count > n) last = {background};
    size_t left = n - last.count;
    // Only entries with this background count `left` down. If background 2 has the pages at 99,
    // 199 and so on to 599, and the first was found last, n = 5 starts at 99 with `left` 5 and
    // stops at the sixth match, 599.
    const OrderedLayer found = walk(last.position, true, [&](const OrderEntry &entry) {
        return entry.backgroundId == background && left-- == 0;
    });
    // After a failed search the old place is still true and stays.
    if (found) last = {background, n, found.position};
    return found;
}

OrderedLayer PageOrder::besideOnBackground(size_t position, bool forward) {
    const OrderedLayer from = at(position);
    if (!from) return {};
    if (!forward && position == 0) return nothing();
    // Starts one position further on, or the entry itself would be the first match.
    return walk(forward ? position + 1 : position - 1, forward,
                [&](const OrderEntry &entry) { return entry.backgroundId == from.background; });
}

OrderedLayer PageOrder::unskipped(size_t position, bool forward) {
    const auto isShown = [](const OrderEntry &entry) { return !(entry.flags & skipped); };
    const OrderedLayer start = at(position);
    if (!start || !start.isSkipped) return start;
    OrderedLayer found = walk(position, forward, isShown);
    // Only a search that reached the end goes round; any other failure goes out to the caller. The
    // second walk covers the whole order, so it needs no limit where the first began.
    if (call_.status == status::objectNotFound) {
        call_.status = 0;
        found = walk(forward ? 0 : size() - 1, forward, isShown);
    }
    if (call_.status != status::objectNotFound) return found;
    // With all entries skipped this is no failure, so the status of the second walk is cleared.
    call_.status = 0;
    return start;
}

std::vector<OrderedLayer> PageOrder::all() {
    call_.status = 0;
    std::vector<OrderedLayer> layers;
    layers.reserve(size());
    // The function never matches, so that the walk passes every entry and ends in nothing(); that
    // status is cleared below. If a chunk can't be opened, the status stays and the result holds
    // only the layers before it.
    walk(0, true, [&](const OrderEntry &entry) {
        // With chunk 0 there are no counts to add, and the offset given is already the position.
        layers.push_back(layerAt(entry, {0, layers.size()}));
        return false;
    });
    if (call_.status == status::objectNotFound) call_.status = 0;
    return layers;
}

// ---- Changing ----

bool PageOrder::addChunk(size_t at) {
    const Sizes sizes = sizesOf(kind_);
    Near<OrderList> &place = listOf(book_, kind_);
    OrderList *list = nearRecord(&book_, place);
    // Room in the list comes first and the segment second. When either fails the count has not
    // been raised yet, and the order is as before.
    if (list->count == list->capacity) {
        const uint16_t capacity = list->capacity + sizes.moreChunks;
        if (!resizeArray<OrderListEntry>(call_, &book_, place, capacity, sizeof *list)) return false;
        // Resizing may move the list, so the old pointer must not be used any more.
        list = nearRecord(&book_, place);
        list->capacity = capacity;
    }

    const StoreFile file = OBJGETFILE(&book_);
    const auto size = static_cast<uint32_t>(sizeof(OrderChunk) + list->chunkLimit * sizeof(OrderEntry));
    const ObjRef reference = OBJNEWSEG(call_, file, OrderChunk::classId, size);
    if (!reference) return false;
    const Locked<OrderChunk> chunk(call_, file, reference);
    if (!chunk) return false;
    chunk->flags = kind_ == LayerKind::page ? holdsPages | presentForm : presentForm;
    chunk->capacity = uint16_t{list->chunkLimit};
    // Raised before inserting, since chunks() only spans the slots that are counted and the new
    // one has to be among them.
    ++list->count;
    insertItem(chunks(), at, {uint16_t{0}, reference});
    OBJTOUCH(&book_);
    return true;
}

// Lets a full chunk have fewer entries: one goes to a neighbour, or half of them to a new chunk.
bool PageOrder::makeRoom(size_t at) {
    const auto hasRoom = [&](size_t chunk) {
        return chunk < chunks().size() && chunks()[chunk].count < chunkLimit();
    };
    // The previous chunk is preferred. Without room on either side a new chunk goes in behind,
    // which leaves the index of the full one as it is.
    const bool toPrevious = at > 0 && hasRoom(at - 1), toNext = !toPrevious && hasRoom(at + 1);
    if (!toPrevious && !toNext && !addChunk(at + 1)) return false;

    const size_t other = toPrevious ? at - 1 : at + 1;
    Chunk from = open(at), to = open(other);
    if (!from || !to) return false;
    // A full chunk of 256 gives 128 to a new one, but a single entry to a neighbour, whose free
    // room may be no more than that.
    const size_t moved = toPrevious || toNext ? 1 : from.slots.size() / 2;
    // First entry to the end of the previous chunk, or last entry to the front of the next: either
    // way the sequence across the border stays the same.
    for (size_t i = 0; i < moved; ++i) {
        if (toPrevious)
            to.insert(to.size(), from.remove(0));
        else
            to.insert(0, from.remove(from.size() - 1));
    }
    // Until these are written the list disagrees with the chunks, and open would refuse both.
    chunks()[at].count = uint16_t{from.record->count};
    chunks()[other].count = uint16_t{to.record->count};
    OBJTOUCH(&book_);
    return true;
}

bool PageOrder::insert(size_t position, const OrderedLayer &layer) {
    call_.status = 0;
    lastFound() = {};
    const OrderEntry entry{layer.background, layer.id, layer.layer, layer.isSkipped ? skipped : uint8_t{0}};
    position = std::min(position, size());
    // A round either makes room and looks for the place again, as entries and chunks have shifted,
    // or inserts and returns. Position 10 in a single chunk of 256 first splits it into 128 and
    // 128, then goes into the first.
    while (!call_.status) {
        // At the border of two chunks the first one takes it, if it has room.
        const auto chunks = this->chunks();
        Place place{0, position};
        for (; place.chunk < chunks.size(); place.offset -= chunks[place.chunk++].count)
            if (place.offset < chunks[place.chunk].count ||
                (place.offset == chunks[place.chunk].count && place.offset < chunkLimit()))
                break;
        // No chunk yet, or the last is full and the entry goes behind it. A new chunk at the end
        // instead of a split keeps chunks full when pages are added in order.
        if (place.chunk == chunks.size()) {
            if (!addChunk(place.chunk)) return false;
        } else if (chunks[place.chunk].count == chunkLimit()) {
            if (!makeRoom(place.chunk)) return false;
        } else {
            Chunk chunk = open(place.chunk);
            if (!chunk) return false;
            chunk.insert(place.offset, entry);
            ++chunks[place.chunk].count;
            OBJTOUCH(&book_);
            return true;
        }
    }
    return false;
}

bool PageOrder::remove(size_t position) {
    call_.status = 0;
    lastFound() = {};
    const Place place = placeOf(position);
    if (place.chunk >= chunks().size()) return static_cast<bool>(nothing());
    Chunk chunk = open(place.chunk);
    if (!chunk) return false;
    // A chunk that becomes empty stays in the list; walk passes it by and insert can fill it
    // again.
    chunk.remove(place.offset);
    --chunks()[place.chunk].count;
    OBJTOUCH(&book_);
    return true;
}

bool PageOrder::setSkipped(uint32_t id, bool isSkipped) {
    const OrderedLayer found = byId(id);
    // A flag that is already right counts as success and touches nothing. Below, it is known to
    // differ, so that flipping it sets it. No entry moves, and lastFound stays valid.
    if (!found || found.isSkipped == isSkipped) return static_cast<bool>(found);
    const Place place = placeOf(found.position);
    const Chunk chunk = open(place.chunk);
    if (!chunk) return false;
    chunk.slots[place.offset].flags ^= skipped;
    OBJTOUCH(chunk.record.get());
    return true;
}

bool PageOrder::rearrange(std::span<const uint16_t> positions, std::span<const uint16_t> permutation) {
    call_.status = 0;
    lastFound() = {};
    std::vector<char> isTaken(positions.size());
    // Strictly ascending positions can't repeat, and with the last one inside the order all are.
    bool isSound = positions.size() == permutation.size() &&
                   std::ranges::adjacent_find(positions, std::greater_equal()) == positions.end() &&
                   (positions.empty() || positions.back() < size());
    // Each source is marked when taken: {1, 1, 0} fails at the second 1. With equal lengths and no
    // repeats every entry is used exactly once.
    for (const uint16_t source : permutation)
        isSound = isSound && source < isTaken.size() && !std::exchange(isTaken[source], 1);
    if (!isSound) return call_.status || fail(call_, status::valueNotAllowed);

    // All chunks are locked before the first is changed.
    std::vector<Chunk> opened;
    std::vector<OrderEntry *> slots;
    size_t lastChunk = SIZE_MAX;
    for (const uint16_t position : positions) {
        const Place place = placeOf(position);
        // As positions ascend, those in one chunk follow each other, and comparing with the last
        // chunk is enough to open each one once.
        if (place.chunk != lastChunk) opened.push_back(open(lastChunk = place.chunk));
        if (!opened.back()) return false;
        slots.push_back(&opened.back().slots[place.offset]);
    }
    // Copied first, because a slot may be overwritten before its entry has been read for another.
    // With positions 0, 300, 599 and permutation 2, 0, 1, the entry from 599 goes to 0, that from
    // 0 to 300 and that from 300 to 599.
    std::vector<OrderEntry> old;
    for (const OrderEntry *slot : slots) old.push_back(*slot);
    for (size_t k = 0; k < slots.size(); ++k) *slots[k] = old[permutation[k]];
    for (const Chunk &chunk : opened) OBJTOUCH(chunk.record.get());
    return true;
}

} // namespace engine
