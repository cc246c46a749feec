/*
 * Makes objects of one list into a group and puts a group's members back where it lay, and takes
 * back either step. The entry points at the end check the request and then call form or dissolve,
 * which change the lists through gather or scatter, keep the layer's id table in step, record a
 * change and tell the objects. Undoing a grouping runs dissolve, undoing an ungrouping runs form,
 * so either records its counterpart on the way. Objects are remembered by id, because messages and
 * undo can replace the records behind them.
 */
#include "engine/objects/grouping.h"

#include "engine/books/layer_check.h"
#include "engine/classes/id_table.h"
#include "engine/copying/object_stream.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/objects/groups.h"
#include "engine/objects/page_object.h"
#include "engine/scripts/notify_tables.h"

#include <algorithm>

namespace engine {
namespace {

using data::Group;

// Others may do anything when they are told something: each object is looked up anew afterwards.
template<class Work>
void eachStill(const Layer &layer, std::span<const uint32_t> ids, Work work) {
    for (const uint32_t id : ids)
        if (PageObject *const object = objectWithId(layer, id)) work(*object);
}

std::vector<uint32_t> idsOf(const std::byte *holder) {
    CallRecord own;
    std::vector<uint32_t> ids;
    for (const ObjectPlace place : objectsIn(own, holder))
        if (const PageObject *const object = nearRecord(holder, place)) ids.push_back(object->id);
    return ids;
}
// Ids without an object are skipped, so the result can be shorter than what was asked for; undo
// relies on this to notice a removed object.
ObjectOrder placesOf(const Layer &layer, std::span<const uint32_t> ids) {
    ObjectOrder places;
    eachStill(layer, ids, [&](const PageObject &object) { places.push_back(ObjectPlace(placeOf(object))); });
    return places;
}

// Whoever groups knows what he has selected himself.
void deselectElsewhere(const PageObject &object) {
    deselectEverywhere(&object, context().thread ? context().thread->instance : Client());
}

// ---- The two changes, without a look at what is allowed ----

// Makes objects the members of a group that has none yet, and puts it in front of them all.
bool gather(CallRecord &call, std::byte *holder, Group &group, const ObjectOrder &members) {
    // The list runs from back to front. With A B C D and members A and C, C is the frontmost: its
    // place goes to the group G, A is erased, and B G D remains.
    ObjectOrder objects = objectsIn(call, holder);
    const auto isMember = [&](ObjectPlace place) {
        return std::ranges::find(members, place) != members.end();
    };
    const auto frontmost = std::find_if(objects.rbegin(), objects.rend(), isMember);
    if (frontmost == objects.rend()) return fail(call, status::objectNotFound);
    // Comes before the holder's list is written, so a failure here leaves that list as it was.
    if (!setMembers(call, group, members)) return false;
    *frontmost = ObjectPlace(placeOf(group));
    // Must follow the assignment through frontmost, since erasing makes that iterator invalid. The
    // group is no member of itself and stays.
    std::erase_if(objects, isMember);
    return setObjectsIn(call, holder, objects); // which becomes shorter
}

// The group stays without members.
bool scatter(CallRecord &call, std::byte *holder, Group &group) {
    // The group's own record is the holder of its members' list.
    const ObjectOrder members = objectsIn(call, reinterpret_cast<std::byte *>(&group));
    ObjectOrder objects = objectsIn(call, holder);
    const auto at = std::ranges::find(objects, ObjectPlace(placeOf(group)));
    if (at == objects.end()) return fail(call, status::damaged);
    // erase answers the position behind the group, and the members go in there in their own order:
    // B G D with members A and C becomes B A C D.
    objects.insert(objects.erase(at), members.begin(), members.end());
    return setObjectsIn(call, holder, objects) && setMembers(call, group, {});
}

// ---- Undo ----

class GroupingChange : public Change {
public:
    // `alone`: the group without its members, when it has gone; `order`: of the list in which it lay, before.
    GroupingChange(LayerPointer layer, uint32_t group, std::vector<uint32_t> members,
                   std::vector<uint32_t> order, ObjectStream alone = {})
        : Change(alone.empty() ? grouped : ungrouped), layer_(std::move(layer)), group_(group),
          members_(std::move(members)), order_(std::move(order)), alone_(std::move(alone)) {}

    void undo(CallRecord &call) override;

private:
    // An empty stream marks a grouping, a filled one an ungrouping; undo chooses its direction by
    // the same test.
    static constexpr uint16_t grouped = 5, ungrouped = 6;

    LayerPointer layer_;
    uint32_t group_;
    // order_ is needed because scatter puts members side by side. Grouping A and C of A B C D and
    // dissolving them again gives B A C D; only the stored A B C D restores the rest.
    std::vector<uint32_t> members_, order_;
    ObjectStream alone_;
};

// Reads the parent at the moment of sending, so it belongs after the lists have been changed.
void tellMembers(CallRecord &call, const Layer &layer, std::span<const uint32_t> members) {
    eachStill(layer, members, [&](PageObject &member) {
        DispatchSend(call, &member, objectMessage::ownerChanged, uint16_t{member.parent.offset},
                     layer.record);
    });
}

// Needs at least one member and a group record that lies in no list yet. On false the group still
// belongs to the caller, who frees it.
bool form(CallRecord &call, Layer &layer, Group &group, const std::vector<uint32_t> &members) {
    const PageObject *const first = objectWithId(layer, members.front());
    if (!first) return fail(call, status::objectNotFound);
    std::byte *const holder = listAround(*first);
    std::vector<uint32_t> order = idsOf(holder);
    const uint32_t id = group.id;
    const Near<data::IdTable> ids = layer.page()->ids;
    if (!IdTableAdd(call, layer.record, ids, id, Near<void>(placeOf(group)))) return false;
    if (!gather(call, holder, group, placesOf(layer, members))) {
        // A record of its own keeps the status of the failed step in call.
        CallRecord own;
        IdTableRemove(own, layer.record, ids, id);
        return false;
    }
    DamageObject(group, change::order);
    OBJTOUCH(layer.record);
    // Recorded before the messages go out, so that a change made by somebody in answer comes after
    // this one.
    RecordChange(std::make_unique<GroupingChange>(LayerPointer(&layer), id, members, std::move(order)));
    eachStill(layer, members, deselectElsewhere);
    // From here on the group is reached by its id only, since those told before may have removed
    // it.
    eachStill(layer, {&id, 1}, [&](PageObject &made) {
        DispatchSend(call, &made, objectMessage::membership, 1, layer.record);
    });
    tellMembers(call, layer, members);
    return true;
}

// The group is told while it still has its members. Only afterwards is its pointer fetched and its
// class checked, as the answer to the message may have changed either.
bool dissolve(CallRecord &call, Layer &layer, uint32_t id) {
    eachStill(layer, {&id, 1}, deselectElsewhere);
    eachStill(layer, {&id, 1}, [&](PageObject &group) {
        DispatchSend(call, &group, objectMessage::membership, 2, layer.record);
    });
    PageObject *const group = objectWithId(layer, id);
    if (!group || classOf(group) != Group::classId) return fail(call, status::objectNotFound);
    std::byte *const holder = listAround(*group);
    const std::vector<uint32_t> members = idsOf(reinterpret_cast<std::byte *>(group));
    std::vector<uint32_t> order = idsOf(holder);
    if (!scatter(call, holder, static_cast<Group &>(*group))) {
        CallRecord own;
        NotifyEntriesRegister(own, group); // it stays, and goes on hearing what it has asked for
        return false;
    }
    // Written after scatter, so the stream holds the group without members, and before the record
    // is freed.
    ObjectStream alone = SerialWriteObjects(call, layer, {&group, 1}, ObjectIds::kept);
    IdTableRemove(call, layer.record, layer.page()->ids, id);
    FreeObject(group);
    DamageLayer(layer.record);
    OBJTOUCH(layer.record);
    // Without a stream nothing is recorded, for GroupingChange would take an empty one for a
    // grouping.
    if (!alone.empty())
        RecordChange(std::make_unique<GroupingChange>(LayerPointer(&layer), id, members, std::move(order),
                                                      std::move(alone)));
    tellMembers(call, layer, members);
    return true;
}

void GroupingChange::undo(CallRecord &call) {
    if (!LayerLoad(call, *layer_)) return;
    if (alone_.empty()) {
        if (!dissolve(call, *layer_, group_)) return;
    } else {
        const std::vector<PageObject *> made = SerialReadObjects(call, *layer_, alone_, ObjectIds::kept);
        if (call.status) return;
        if (!form(call, *layer_, static_cast<Group &>(*made.front()), members_)) {
            // Kept across the freeing and then set again, so the caller learns why form failed.
            const uint8_t status = call.status;
            FreeObject(made.front());
            return void(fail(call, status));
        }
    }
    // All in their old order, if nobody has added or removed anything meanwhile.
    const std::vector<uint32_t> changed = alone_.empty() ? members_ : std::vector{group_};
    if (const PageObject *const one = objectWithId(*layer_, changed.front())) {
        std::byte *const holder = listAround(*one);
        const ObjectOrder before = placesOf(*layer_, order_);
        // An added object makes the list longer and a removed one makes the stored order shorter;
        // in both cases the order that form or dissolve has made stays.
        if (std::ranges::is_permutation(before, objectsIn(call, holder))) setObjectsIn(call, holder, before);
        DamageLayer(layer_->record);
    }
    // Whoever has turned the page has other objects before him.
    if (const Thread *const thread = context().thread; thread && thread->layer() == layer_.get())
        selectObjects(thread->number, changed);
}

} // namespace

// ---- For pages and backgrounds ----

int64_t groupObjects(LayerRequest layer, const std::vector<uint32_t> *ids) {
    CallRecord &call = layer.call;
    if (!ids || ids->size() < 2) return layer.fail(status::valueNotAllowed);
    const LayerPointer known = layerOfObject(call, layer.record);
    const PageObject *const first = known ? objectWithId(*known, ids->front()) : nullptr;
    if (!first) return layer.fail(status::objectNotFound);
    // Null when the first object lies in no group; the others must have the same answer, which
    // keeps them in one list.
    const Group *const around = groupOf(*first);
    int deepest = 0;
    for (const uint32_t id : *ids) {
        const PageObject *const object = objectWithId(*known, id);
        if (!object) return layer.fail(status::objectNotFound);
        if (groupOf(*object) != around) return layer.fail(status::groupOperationImpossible);
        deepest = std::max(deepest, groupsWithin(*object));
    }
    // Of a group with three members two can be grouped, but not all three, which would leave it
    // with the new group alone.
    if (around && ids->size() >= around->memberCount) return layer.fail(status::groupOperationImpossible);
    // Counts the groups outside, the new one and the deepest nesting among the objects: 2 around
    // and 1 within give 2 + 1 + 1 = 4 to compare with the limit.
    if (groupsAround(around) + 1 + deepest > mostGroups) return layer.fail(status::groupsTooDeep);

    std::vector<uint32_t> members = idsOf(listAround(*first)); // in the order of their list
    std::erase_if(members, [&](uint32_t id) { return std::ranges::find(*ids, id) == ids->end(); });
    PageObject *const group = NewPageObjectRecord(call, layer.record, objectClass::Group);
    if (!group) return 0;
    // Read now, because the record may be gone once form has sent its messages.
    const uint32_t id = group->id;
    DispatchSend(call, group, objectMessage::initialise);
    // The group gets the flag only if every member has it; one member without it clears it.
    bool areDirect = true;
    eachStill(*known, members, [&](const PageObject &member) {
        areDirect &= (member.displayFlags & displayFlag::direct) != 0;
    });
    setFlag(group->displayFlags, displayFlag::direct, areDirect);
    if (form(call, *known, static_cast<Group &>(*group), members)) return id;
    const uint8_t status = call.status;
    FreeObject(group);
    return layer.fail(status);
}

int64_t groupByIds(LayerRequest layer, uint16_t count, const uint32_t *ids) {
    const std::vector all(ids, ids + count);
    return groupObjects(layer, &all);
}

int ungroupObjects(LayerRequest layer, uint32_t id) {
    const LayerPointer known = layerOfObject(layer.call, layer.record);
    PageObject *const group = known ? objectWithId(*known, id) : nullptr;
    if (!group || classOf(group) != Group::classId) return layer.fail(status::wrongSelection);
    // Read before dissolve, which frees the group. A 0 from here means failure, with the reason in
    // the status.
    const int members = static_cast<Group *>(group)->memberCount;
    return dissolve(layer.call, *known, id) ? members : 0;
}

} // namespace engine
