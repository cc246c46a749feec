// The order of the pages of a book, and that of its backgrounds. Tens of thousands of pages are no burden:
// finding, inserting and removing one touches a few hundred entries, and no page is loaded for it.
//
// A list in the segment of the Book record names chunks, segments of their own that hold up to 256 entries
// each. An entry says which page it is, which background that has and whether navigation skips it; whoever
// changes a page tells the order. The book's own counts and its names are not touched here.
//
// Positions count from 0. Calls that fail leave a status, 66 when there is no such page, and the order as it
// was.
#pragma once

#include "data/records.h"
#include "engine/store/store.h"

#include <cstdint>
#include <span>
#include <vector>

namespace engine {

enum class LayerKind : uint8_t { background, page };

struct OrderedLayer {
    ObjRef layer{}; // none: not found
    uint32_t id = 0;
    uint32_t background = 0; // id of a page's background
    uint16_t position = 0;
    bool isSkipped = false;

    explicit operator bool() const { return static_cast<bool>(layer); }
};

// Where a page was found by its background, so that the search for the next one can go on there.
struct PlaceOfBackground {
    uint32_t background = 0; // 0: nowhere
    size_t count = 0;        // its pages in front of that one
    size_t position = 0;
};

class PageOrder {
public:
    // Works on the locked record of a book. It must stay locked.
    PageOrder(CallRecord &call, data::Book &book, LayerKind kind);

    static bool create(CallRecord &call, data::Book &book, LayerKind kind);

    size_t size();
    OrderedLayer at(size_t position);
    OrderedLayer byId(uint32_t id);
    OrderedLayer of(ObjRef layer); // reads its record, to learn the id
    // Pages by their background: the n-th one from 0, and the next one before or behind a position.
    OrderedLayer ofBackground(uint32_t background, size_t n = 0);
    OrderedLayer besideOnBackground(size_t position, bool forward);
    // The first one from the position on that navigation does not skip; after the last one comes the first.
    // When all are skipped, that at the position.
    OrderedLayer unskipped(size_t position, bool forward);
    std::vector<OrderedLayer> all();

    bool insert(size_t position, const OrderedLayer &layer); // a position beyond the end is the end
    bool remove(size_t position);
    bool setSkipped(uint32_t id, bool isSkipped);
    // Places the entries at some positions, which ascend, anew: at the k-th of them the one that stood at the
    // permutation[k]-th.
    bool rearrange(std::span<const uint16_t> positions, std::span<const uint16_t> permutation);

private:
    struct Chunk;
    struct Place {
        size_t chunk = 0, offset = 0;
    };

    std::span<data::OrderListEntry> chunks();
    size_t chunkLimit();
    Chunk open(size_t chunk);
    Place placeOf(size_t position);
    OrderedLayer layerAt(const data::OrderEntry &entry, Place place);
    OrderedLayer nothing();

    template<class Matches>
    OrderedLayer walk(size_t position, bool forward, Matches matches);
    template<class Matches>
    OrderedLayer search(uint32_t id, Matches matches);

    PlaceOfBackground &lastFound();
    bool addChunk(size_t at);
    bool makeRoom(size_t chunk);

    CallRecord &call_;
    data::Book &book_;
    LayerKind kind_;
    PlaceOfBackground unkept_; // of a record that no open book has yet
};

} // namespace engine
