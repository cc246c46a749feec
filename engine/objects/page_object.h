// Objects on pages: what a class of them builds on.
//
// A class of page objects has `pageObjectClass` (or, for lines, `lineShapeClass`) as its base, and says only
// what is different: at least how it is painted (painting.h). Everything that all page objects have is
// answered here: place and size, styles, moving, resizing by handles, turning, hits (hit_testing.h has the
// functions for classes that are no boxes).
//
//     constexpr MessageAnswer messages[] = {answer<objectMessage::draw, draw>};
//     constexpr PropertyAccess properties[] = {shows<property::borderstyle, borderStyle, setBorderStyle>};
//     constinit const ClassProcedures buttonClass{&pageObjectClass, messages, properties};
#pragma once

#include "data/records.h"
#include "engine/books/page_geometry.h"
#include "engine/classes/class_table.h"
#include "engine/classes/object_flags.h"
#include "engine/display/damage.h"

#include <string>

namespace engine {

// What hotwords have in common with them, though they have no place of their own: name, id, dragging, clicks.
extern const ClassProcedures commonObjectClass;
extern const ClassProcedures pageObjectClass;
extern const ClassProcedures lineShapeClass; // Line, AngledLine, Curve, Arc, Pie

using ObjectRequest = Request<data::PageObject>;

// A new object of a class on a page or background, with an id of its own; not yet in front of the others
// (PutInFront). Those with vertices begin with two. Null, with a status, when there is no room, or when
// nobody has written the class yet.
data::PageObject *NewPageObjectRecord(CallRecord &call, std::byte *layer, uint16_t classId);

// Gives the object other bounds, with nothing painted. They are put in order, and kept within 16 bits; the
// points of a line and the corners of a rounded rectangle follow.
void placeObject(data::PageObject &object, PageRect bounds);

bool isPainted(const data::PageObject &object);          // it is visible, and of a class that is painted
bool ParentChainVisible(const data::PageObject &object); // nothing that holds it is hidden
// The group, page or background that an object lies in; null when the record is damaged.
std::byte *holderOf(const data::PageObject &object);
uint16_t placeOf(const data::PageObject &object); // in the segment

// What instances are told that want to know about the states of objects (event 90).
struct ObjectStateEvent {
    uint16_t classId;
    uint32_t id;
    uint32_t layerId;
    bool onBackground;
    uint16_t parentClass;
    uint32_t parentId;
    uint16_t state;
    std::string name = {}, parentName = {};
};
// Of an object on a page or background; or of a page or viewer, whose owner is the book.
ObjectStateEvent objectState(std::byte *object, std::byte *owner, uint16_t state);
void sendObjectState(data::PageObject &object, uint16_t state);

// ---- Properties that can be seen ----

// The object is painted again after the property was set. The setter answers what else has changed
// (namespace change), or nothing.
template<auto setter>
int64_t setAndPaint(AnyRequest &request) {
    auto &object = *reinterpret_cast<data::PageObject *>(request.record);
    const bool wasPainted = isPainted(object);
    const int64_t changes = procedure::run<setter>(request);
    if (request.call.status) return 0;
    if (wasPainted) DamageChangedObject(object, static_cast<uint8_t>(changes));
    OBJTOUCH(request.record);
    return 0;
}
template<uint16_t number, auto getter, auto setter>
inline constexpr PropertyAccess shows{number, procedure::reader<getter>(), setAndPaint<setter>};

// The parts of these classes that stand in page_object_properties.cpp.
extern const ClassProcedures commonObjectProperties, pageObjectProperties;

} // namespace engine
