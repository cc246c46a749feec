// What stands behind the references to objects. Books and pages have their BookFile and Layer; an object has
// an ObjectReference for as long as somebody refers to it. Ids are never given out twice, so an id is enough
// to find the object again, wherever its record has gone.
#pragma once

#include "engine/books/layers.h"
#include "engine/values/value.h"

#include <cstdint>

namespace engine {

struct BookFile;

struct ObjectReference {
    uint16_t number = 0;
    uint16_t classId = 0;
    uint32_t id = 0;
    Layer *layer = nullptr; // counted; null for a viewer
    BookFile *book = nullptr;
    unsigned uses = 0;
};

// Null for a value that is no such reference, or a stale one.
BookFile *bookBehind(Value reference);
Layer *layerBehind(Value reference);
ObjectReference *objectBehind(Value reference);
// The page or background that a reference names, or on which its object lies.
Layer *layerOfReference(Value reference);
BookFile *bookOfReference(Value reference);

// Counted references to an object whose class and id are known to be right.
Value referenceTo(CallRecord &call, Layer &layer, uint16_t classId, uint32_t id);
Value referenceToViewer(CallRecord &call, BookFile &book, uint32_t id);

// On which layer the record of an object lies: record fields of a page lie on its background.
Layer &holderOf(Layer &layer, uint16_t classId);
// The locked record of an object. Null with a status: 66 there is none, 9 it has another class.
std::byte *objectOn(CallRecord &call, Layer &layer, uint16_t classId, uint32_t id);
std::byte *recordOf(CallRecord &call, const ObjectReference &object); // which is no viewer

struct ReferenceCounters {
    uint32_t found = 0, made = 0, dead = 0, known = 0;
};
const ReferenceCounters &referenceCounters();

} // namespace engine
