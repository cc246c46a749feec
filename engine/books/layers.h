// Layers: the pages and backgrounds that the engine has met.
//
// One Layer stands for one page or background for as long as anybody refers to it, so two references to a
// page are equal when they lead to the same Layer. When the page is deleted, its Layer stays behind without
// one, and using it fails with status 66.
//
// Whoever works with a Layer holds it in a LayerPointer. As long as there is one, the record of the page, and
// that of its background, stay in memory and where they are, once LayerLoad has brought them there.
// References that clients keep hold no memory. Calls that hand out a LayerPointer have loaded it.
#pragma once

#include "data/records.h"
#include "engine/store/store.h"

#include <cstdint>
#include <utility>

namespace engine {

struct BookFile;
struct CallRecord;

struct Layer {
    uint16_t number = 0; // in reference values
    BookFile *book = nullptr;
    ObjRef reference{};          // none: the page no longer exists
    std::byte *record = nullptr; // null while it is not loaded
    uint32_t id = 0;
    Layer *background = nullptr; // of a page; null for a background
    bool isAttached = false;     // the display has given its records pens, fonts and the like
    bool isChecked = false;      // its objects have been found sound
    int undoableRemovals = 0;    // what has been removed may come back

    int position = -1;          // see positionOf
    uint32_t positionStamp = 0; // an older one than that of all layers: it may have changed
    unsigned uses = 0;          // LayerPointers, references, and pages of a background
    unsigned pins = 0;          // LayerPointers, and loaded pages of a background

    bool isPage() const { return background != nullptr; }
    bool exists() const { return static_cast<bool>(reference); }
    // While it is loaded. Up to `notifyAfter` both have the same fields at the same places.
    data::Page *page() const { return reinterpret_cast<data::Page *>(record); }
    data::Background *asBackground() const { return reinterpret_cast<data::Background *>(record); }
};

void LayerAddRef(Layer &layer);
void LayerRelease(Layer &layer);
void pin(Layer &layer);
void unpin(Layer &layer);

class LayerPointer {
public:
    LayerPointer() = default;
    explicit LayerPointer(Layer *layer) : layer_(layer) {
        if (layer_) pin(*layer_);
    }
    LayerPointer(const LayerPointer &other) : LayerPointer(other.layer_) {}
    LayerPointer(LayerPointer &&other) noexcept : layer_(std::exchange(other.layer_, nullptr)) {}
    LayerPointer &operator=(LayerPointer other) noexcept {
        std::swap(layer_, other.layer_);
        return *this;
    }
    ~LayerPointer() {
        if (layer_) unpin(*layer_);
    }

    Layer *get() const { return layer_; }
    Layer *operator->() const { return layer_; }
    Layer &operator*() const { return *layer_; }
    explicit operator bool() const { return layer_ != nullptr; }

private:
    Layer *layer_ = nullptr;
};

// The Layer of a page or background, by its store reference. Empty, with the status set, when there is no
// such record.
LayerPointer layerOf(CallRecord &call, BookFile &book, ObjRef reference);
// That of a locked page or background record, or of an object on it.
LayerPointer layerOfObject(CallRecord &call, const void *object);
// Only when somebody refers to it already; not loaded, and null otherwise.
Layer *LayerFind(const BookFile &book, ObjRef reference);
Layer *layerByNumber(uint16_t number);

// Brings it into memory, for a caller with a LayerPointer. Status 66: it is gone, 116: its objects are
// damaged.
bool LayerLoad(CallRecord &call, Layer &layer);
// Where it stands among the pages, or the backgrounds, of its book. -1, with a status, when it is gone.
int positionOf(CallRecord &call, Layer &layer);
void keepPosition(Layer &layer, int position); // that somebody has just found

// ---- For those who change books ----

// The page or background has been deleted. Call it before its segment is freed.
void LayerReset(BookFile &book, ObjRef reference);
// Pages or backgrounds have come, gone or moved.
void forgetPositions();
// Before the book closes: nothing of it stays locked.
void unloadLayers(const BookFile &book);
// The book has been opened anew, from a file that may have changed or is a copy of the old one. Its pages and
// backgrounds are found again by their ids; those that are not there are gone for whoever refers to them.
void findLayersAgain(BookFile &book);

// Lookups that found a Layer, lookups that did not, and Layers whose page has gone.
struct LayerCounters {
    uint32_t found = 0, notFound = 0, reset = 0, known = 0;
};
LayerCounters layerCounters(bool pages);

} // namespace engine
