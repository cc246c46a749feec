// The pages and backgrounds of a book as records: making them, and what their classes answer.
//
// Both kinds of record begin alike, so a background can be read as a data::Page as far as they do.
#pragma once

#include "data/records.h"
#include "engine/classes/class_procedures.h"
#include "engine/store/store.h"
#include "platform/geometry.h"

#include <cstdint>

namespace engine {

using LayerRequest = Request<data::Page>; // to a page or a background

// What message `initialise` gets.
struct LayerDescriptor {
    ObjRef book{}, background{}; // background: of a page
    uint32_t id = 0;
};
// A new page or background in a segment of its own; the book doesn't know of it yet. None, with a status,
// when it can't be made.
ObjRef newLayerRecord(CallRecord &call, StoreFile file, uint16_t classId, const LayerDescriptor &descriptor);
// A page and its background that are made like that.
struct NewLayers {
    ObjRef page{}, background{};
    bool isNewBackground = false; // else the book has it already
};
// Gives back all that belongs to one, and the record itself. Nobody may refer to it any more.
bool freeLayerRecord(CallRecord &call, StoreFile file, ObjRef layer);

// What message `viewScrolled` brings to the objects of a page: how a client sees it now.
struct PageView {
    int16_t magnification, originX, originY; // the pixel of the page in the corner of the window
};

// The size of what is shown: a page has that of its background, which may have that of the book.
platform::Size layerSize(CallRecord &call, const void *layer);

extern const ClassProcedures pageClass, backgroundClass;

} // namespace engine
