/*
 * Walks the objects of a page or background and answers whether its lists can be followed. Each
 * object is entered in a bitmap by its offset, so a single pass finds repeats as well as circles;
 * groups are followed by recursion that counts its depth. The table of ids is looked at last, once
 * the objects are sound.
 */
#include "engine/books/layer_check.h"

#include "data/lookup.h"
#include "data/parts.h"
#include "engine/classes/id_table.h"
#include "engine/classes/names.h"
#include "engine/classes/near_arrays.h"
#include "engine/objects/object_list.h"

#include <bitset>

namespace engine {
namespace {

class Check {
public:
    Check(CallRecord &call, const data::Page &layer) : call_(call), layer_(layer) {
        seen_.set(principalOffset); // the layer itself
    }

    bool isSound() {
        for (const ObjectPlace place : objectsOf(call_, layer_))
            if (!isSound(place, 0)) return false;
        if (call_.status) return false;
        idEntries(call_, &layer_, layer_.ids); // leaves a status when the table counts more than it holds
        return !call_.status;
    }

private:
    // Of a class that pages have, and as long as its class wants it: everybody writes to its fields.
    bool isObject(Near<void> place) const {
        const std::span<uint8_t> bytes = nearBytes(&layer_, place.offset);
        if (bytes.empty()) return false;
        const uint16_t classId = classOf(bytes.data());
        const auto *const facts = data::find(data::classes, &data::ObjectClass::id, classId);
        const bool isOnPages =
            isFromLibrary(classId) || isHotword(classId) || (facts && facts->marks & classMark::drawn);
        // The visitor does nothing; what counts is the answer, which is false when the bytes are
        // too few for a record of that class.
        return isOnPages && data::visitByClass(classId, bytes, [](auto &) {});
    }

    bool isSound(ObjectPlace place, int depth) {
        const PageObject *const object = nearRecord(&layer_, place);
        if (!object || !isObject(Near<void>(place.offset)) || depth > mostGroups || seen_[place.offset])
            return false;
        // Set before the members are visited, so a group that contains itself, even through other
        // groups, meets its own bit. Objects in the layer's own list have depth 0: one inside 16
        // groups passes, one inside 17 does not.
        seen_.set(place.offset);
        if (classOf(object) != data::Group::classId) return true;
        const auto *const group = nearRecord(&layer_, Near<data::Group>(place.offset));
        if (!group) return false;
        const auto members = itemsOf<data::GroupMember>(call_, group, group->members, group->memberCount);
        return !call_.status && std::ranges::all_of(members, [&](const data::GroupMember &member) {
            return isSound(ObjectPlace(member.object.offset), depth + 1);
        });
    }

    CallRecord &call_;
    const data::Page &layer_;
    std::bitset<UINT16_MAX + 1> seen_; // by their places
};

} // namespace

bool CheckObjects(CallRecord &call, const data::Page &layer) {
    call.status = 0;
    return Check(call, layer).isSound() || fail(call, status::damaged);
}

} // namespace engine
