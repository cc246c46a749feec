// Layers: the pages and backgrounds that the engine has met.
//
// One Layer stands for one page or background for as long as anybody refers to it, whether it is in memory or
// not, so two references to a page are equal when they lead to the same Layer. It knows where the page is
// (id, position, reference), and keeps its record locked while it is loaded. When the page is deleted, its
// Layer stays behind empty, and every use of it fails with status 66.
//
// Hold one in a LayerPointer. A plain `Layer *` is good until anything calls out of the engine.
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
    ObjRef reference;            // none: the page no longer exists
    std::byte *record = nullptr; // locked; null while it is not loaded
    uint32_t id = 0;
    int position = -1;           // among the pages, or the backgrounds; -1: unknown
    Layer *background = nullptr; // of a page, counted; null for a background
    unsigned uses = 0;

    bool isPage() const { return background != nullptr; }
    bool exists() const { return static_cast<bool>(reference); }
    // While it is loaded. What pages and backgrounds have in common stands at the same places in both.
    data::Page *page() const { return reinterpret_cast<data::Page *>(record); }
    data::Background *asBackground() const { return reinterpret_cast<data::Background *>(record); }
};

void LayerAddRef(Layer &layer);
void LayerRelease(Layer &layer);

class LayerPointer {
public:
    LayerPointer() = default;
    explicit LayerPointer(Layer *layer) : layer_(layer) {
        if (layer_) LayerAddRef(*layer_);
    }
    LayerPointer(const LayerPointer &other) : LayerPointer(other.layer_) {}
    LayerPointer(LayerPointer &&other) noexcept : layer_(std::exchange(other.layer_, nullptr)) {}
    LayerPointer &operator=(LayerPointer other) noexcept {
        std::swap(layer_, other.layer_);
        return *this;
    }
    ~LayerPointer() {
        if (layer_) LayerRelease(*layer_);
    }

    Layer *get() const { return layer_; }
    Layer *operator->() const { return layer_; }
    Layer &operator*() const { return *layer_; }
    explicit operator bool() const { return layer_ != nullptr; }
    // Hands the count over to whoever takes the pointer.
    Layer *release() { return std::exchange(layer_, nullptr); }

private:
    Layer *layer_ = nullptr;
};

// The Layer of a page or background by its store reference; made and loaded when need be. Empty, with the
// status set, when there is no such record.
LayerPointer layerOf(CallRecord &call, BookFile &book, ObjRef reference);
// The same when it is known already; null otherwise.
Layer *LayerFind(const BookFile &book, ObjRef reference);
Layer *findLayerById(const BookFile &book, bool isPage, uint32_t id);
// That of a locked page or background record, or of an object on it.
LayerPointer layerOfObject(CallRecord &call, const void *object);

// Makes sure that the record, and that of a page's background, are in memory. Status 66: it is gone.
bool LayerLoad(CallRecord &call, Layer &layer);
// Unloads what no instance shows and no call uses. Called when memory is short.
void PurgeUnusedLayers();

// ---- What the Book class tells when pages or backgrounds come, go or move ----

void LayerReset(Layer &layer); // its page has been deleted
void pagesInserted(BookFile &book, bool pages, int position, int count);
void pageRemoved(BookFile &book, bool pages, int position);
void pageMoved(BookFile &book, int from, int to);
// Positions have changed in other ways, or the whole book has: they are asked from the book when next needed.
void forgetPositions(BookFile &book);

// Unloads all layers of a book, before it is closed.
void unloadLayers(BookFile &book);
// Sends a message to every loaded page and background; stops at the first failure.
bool sendToLayers(CallRecord &call, BookFile &book, uint16_t message, int64_t argument);

} // namespace engine
