// Damage: what must be painted anew. Objects tell it here, and every view that shows them follows.
//
// An object that changes is damaged twice: where it was (DamageObjectExtent, before the change) and as it is
// now (DamageObject, after it). An opaque object that stays in its place is painted over itself, together
// with what lies above it; in all other cases what lies below is painted as well. Nothing is painted yet
// when these calls return: that happens when the views are brought up to date.
#pragma once

#include "data/records.h"
#include "engine/books/page_geometry.h"

#include <cstdint>

namespace engine {

// What has changed besides the picture of the object itself.
namespace change {
inline constexpr uint8_t order = 0x01, // the objects of the layer, or their order
    lists = 0x02,                      // in which list of the views the object belongs
    fields = 0x04,                     // fields may have become covered, or free
    everything = 0x08,                 // the whole layer must be painted
    text = 0x10,                       // only the text of a field
    directness = 0x20,                 // whether the object is drawn straight into the window
    picture = 0x80;                    // the object must be painted, not only its place
}

// Its place, with whatever is there.
void DamageObjectExtent(data::PageObject &object);
void DamageObject(data::PageObject &object, uint8_t changes = 0);
// After a property has been set: either of the two, as the changes want it.
void DamageChangedObject(data::PageObject &object, uint8_t changes);
// A part of it, which it can paint by itself: the words of a field that have changed. `direct`: on the level
// of direct objects, for fields whose text alone stands there.
void DamageInObject(data::PageObject &object, const PageRect &area, bool direct = false);
// What an object shows in an area, on a ground of one colour, has moved up by so many pixels, or down if that
// is below 0. Where nothing covers it, views move the pixels in their bitmap at once, and only the rest is
// damaged.
void ScrollInObject(data::PageObject &object, const PageRect &area, int up);

// A whole page or background, by its record: its colours, or the order of its objects.
void DamageLayer(const void *layer);

} // namespace engine
