#include "engine/books/layer_check.h"

#include "engine/classes/id_table.h"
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
        for (const IdEntry &entry : idEntries(call_, &layer_, layer_.ids))
            if (!isRecord(entry.object)) return false;
        return !call_.status;
    }

private:
    bool isRecord(Near<void> place) const { return nearRecord(&layer_, place.offset, 1); }

    bool isSound(ObjectPlace place, int depth) {
        const PageObject *const object = nearRecord(&layer_, place);
        if (!object || depth > mostGroups || seen_[place.offset]) return false;
        seen_.set(place.offset);
        if (object->parent && !isRecord(object->parent)) return false;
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
