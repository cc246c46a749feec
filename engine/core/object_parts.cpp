/*
 * Leads from a record of any class to its properties, script and flags. A few classes are told by
 * their ids; all others must be marked as drawn in the class table to count as objects.
 */
#include "engine/core/object_parts.h"

#include "engine/core/class_table.h"

namespace engine {
namespace {

template<class Record, auto flags>
ObjectParts partsIn(const void *object) {
    // The parts refer into the record itself, so writing to them changes it, although the pointer
    // came in as const.
    auto *const record = const_cast<Record *>(static_cast<const Record *>(object));
    return {record->userProperties, record->script, record->*flags};
}

} // namespace

std::optional<ObjectParts> partsOf(const void *object) {
    switch (classOf(object)) {
    case objectClass::Book: return partsIn<data::Book, &data::Book::flags>(object);
    case objectClass::Page:
    case objectClass::Background: return partsIn<data::Page, &data::Page::flags>(object);
    case objectClass::Viewer: return partsIn<data::Viewer, &data::Viewer::flags>(object);
    case objectClass::Hotword:
    case objectClass::RHOTWORD: return partsIn<data::Hotword, &data::Hotword::objectFlags>(object);
    }
    CallRecord own;
    const ClassRow *const row = ClassRowOf(own, object);
    if (!row || !row->is(classMark::drawn)) return std::nullopt;
    return partsIn<data::PageObject, &data::PageObject::objectFlags>(object);
}

} // namespace engine
