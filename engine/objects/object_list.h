// The objects of a page or background in drawing order: the first lies at the back, the last in front.
// Members of a group are not in the list; the group stands for them.
//
// The functions take the locked record of the page or background (both begin alike, as data::Page does), and
// are what the two classes answer to messages: see pages.cpp. Objects are named by their near handles.
// Each object is also in the id table of its layer, members of groups included.
#pragma once

#include "data/records.h"
#include "engine/books/layers.h"
#include "engine/books/pages.h"
#include "engine/classes/class_table.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace engine {

using data::ObjectTable;
using data::PageObject;
using ObjectPlace = Near<PageObject>;

Near<ObjectTable> newObjectTable(CallRecord &call, const void *layer);

std::span<ObjectPlace> objectsOf(CallRecord &call, const data::Page &layer);

// Functions that take a holder work on groups as well (groups.h), and answer for what lies in these.
using ObjectOrder = std::vector<ObjectPlace>;
ObjectOrder objectsIn(CallRecord &call, const std::byte *holder);
// The page or background around it, which knows the ids of them all.
data::Page &layerAround(const std::byte *holder);
// Puts others in their place, or the same in another order. On failure all is as it was.
bool setObjectsIn(CallRecord &call, std::byte *holder, const ObjectOrder &objects);

// ---- Finding ----

namespace objectKind {                                 // how `findObject` and `idOf` take their key
inline constexpr uint16_t index = 0, id = 1, name = 2; // const std::string_view *
}
PageObject *findObject(LayerRequest layer, uint16_t kind, MessageValue key);
// For those who keep ids while others may do anything. Null: it has gone, perhaps with its layer.
PageObject *objectWithId(const Layer &layer, uint32_t id);
std::vector<uint32_t> idsOf(std::span<PageObject *const> objects);
// In whose list an object lies: that of a group, or of the page or background itself.
std::byte *listAround(const PageObject &object);
int64_t idOf(LayerRequest layer, uint16_t kind, MessageValue key); // status 66: there is none
int objectCount(AnyRequest &holder);
int indexOf(AnyRequest &holder, ObjectPlace object); // status 7: it is not in the list
bool isBefore(AnyRequest &holder, ObjectPlace a, ObjectPlace b);
// Members of groups and hotwords included. -1: of all classes, 0: of all but buttons, texts and hotwords.
int countOfClass(LayerRequest layer, int16_t classId);

// ---- Changing ----

// An object that has been made in the layer's segment, with all that lies in it. An index beyond the end is
// the front. The high word names a group into which it goes.
int insertObject(LayerRequest layer, uint16_t index, MessageValue objectAndGroup);
// The record stays; the caller frees it. Status 66: those who have learned of it have removed it already.
int removeObject(LayerRequest layer, ObjectPlace object);
int reserve(LayerRequest layer, uint16_t more);
int64_t nextId(LayerRequest layer); // status 87: all are used up
int setNextId(LayerRequest layer, MessageValue, uint32_t id);

enum class Reorder : uint16_t { behind, before, forward, back };
// Behind or before the object in a.lo; without one to the front or to the back.
int reorder(AnyRequest &holder, MessageValue objects, Reorder mode);
int reorderById(AnyRequest &holder, uint32_t id, Reorder mode);
int moveToIndex(AnyRequest &holder, ObjectPlace object, uint16_t index);

ObjectOrder orderSnapshot(LayerRequest layer);
int restoreOrder(LayerRequest layer, const ObjectOrder *order);

// Grows whenever a name may lead to another object than before: objects have come, gone or changed places, or
// have got other names.
uint32_t &nameChanges();

// ---- Visiting ----
//
// The visitor may do anything: objects that go meanwhile are passed over.

namespace enumerate { // flags
inline constexpr uint16_t groupsAfterwards = 1, onlyTheList = 2, frontFirst = 4, notIntoFields = 0x10;
}
// 1 when the visitor stopped it. `flags` stand in the high word.
int enumerateObjects(AnyRequest &holder, const ObjectVisitor *visitor, MessageValue flags);

std::vector<ObjectId> objectIds(AnyRequest &holder);
// Objects of a class (32: fields) and all record fields, those in groups included.
int collectOfClass(AnyRequest &holder, MessageValue classAndRoom, std::vector<ObjectId> *into);
int recordFieldCount(LayerRequest layer);
int64_t recordFieldAt(LayerRequest layer, uint16_t index); // its id; status 56: there is none

// Record fields live on backgrounds. Some books have one on a page, too, where it can only be seen: visits
// and the mouse pass it over.
bool isStrayRecordField(const PageObject &object);

struct ObjectDetails {
    uint32_t id = 0;
    uint16_t classId = 0;
    std::string name;
    bool isVisible = false, hasMembers = false;
};
using ObjectWalker = std::function<bool(const ObjectDetails &)>; // false stops
int walkObjects(AnyRequest &holder, const ObjectWalker *walker); // 1 when all were visited

// Which objects a list wants: references to them are pushed onto it.
struct ObjectEnumeration {
    std::vector<bool> classes; // by class id; empty: all
    bool onlyWithHandlers = false;
    Value list;
};
int listObjects(AnyRequest &holder, const ObjectEnumeration *wanted);

// Sends the message that has come to the layer on to its objects, members of groups included, as far as their
// class has a mark (0: to all).
int sendToObjects(LayerRequest layer, uint16_t mark);
// Asks all of them; 1 when one has said yes.
int askObjects(LayerRequest layer);

// Objects of extensions can have windows in a view, which lie behind one another as the objects do. From the
// front to the back, each is told behind which window its own belongs, and puts its last one in that place.
// Those of the background follow when it is shown anew, too. An object makes its window when it hears of a
// view for the first time, and closes it by message `leave`.
int restackWindows(LayerRequest layer, const uint16_t *withBackground, uint16_t client);
// In all views, after the order of the objects has changed.
void restackInAllViews(std::byte *layer);

} // namespace engine
