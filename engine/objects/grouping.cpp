#include "engine/objects/grouping.h"

#include "engine/books/layer_check.h"
#include "engine/classes/id_table.h"
#include "engine/copying/object_stream.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/objects/groups.h"
#include "engine/objects/object_changes.h"
#include "engine/objects/page_object.h"

#include <algorithm>

namespace engine {
namespace {

using data::Group;

PageObject *withId(const data::Page &layer, uint32_t id) {
    CallRecord own;
    const Near<void> place = findById(own, &layer, layer.ids, id);
    return place ? nearRecord(&layer, ObjectPlace(place.offset)) : nullptr;
}
std::vector<uint32_t> idsOf(const std::byte *holder) {
    CallRecord own;
    std::vector<uint32_t> ids;
    for (const ObjectPlace place : objectsIn(own, holder))
        if (const PageObject *const object = nearRecord(holder, place)) ids.push_back(object->id);
    return ids;
}
ObjectOrder placesOf(const data::Page &layer, std::span<const uint32_t> ids) {
    ObjectOrder places;
    for (const uint32_t id : ids)
        if (const PageObject *const object = withId(layer, id))
            places.push_back(ObjectPlace(placeOf(*object)));
    return places;
}

int depthAbove(const Group *group) {
    int depth = 0;
    for (; group && depth <= mostGroups; group = groupOf(*group)) ++depth;
    return depth;
}
int depthBelow(const PageObject &object) {
    int deepest = 0;
    for (const PageObject *const one : withMembers(const_cast<PageObject &>(object))) {
        int depth = classOf(one) == Group::classId;
        for (const PageObject *up = one; up != &object; up = groupOf(*up)) ++depth;
        deepest = std::max(deepest, depth);
    }
    return deepest;
}

// Whoever groups knows what he has selected himself.
void deselectElsewhere(const PageObject &object) {
    deselectEverywhere(&object, context().thread ? context().thread->instance : Client());
}

// ---- The two changes, without a look at what is allowed ----

// Makes objects the members of a group that has none yet, and puts it in front of them all.
bool gather(CallRecord &call, std::byte *holder, Group &group, const ObjectOrder &members) {
    ObjectOrder objects = objectsIn(call, holder);
    const auto isMember = [&](ObjectPlace place) {
        return std::ranges::find(members, place) != members.end();
    };
    const auto frontmost = std::find_if(objects.rbegin(), objects.rend(), isMember);
    if (frontmost == objects.rend()) return fail(call, status::objectNotFound);
    if (!setMembers(call, group, members)) return false;
    *frontmost = ObjectPlace(placeOf(group));
    std::erase_if(objects, isMember);
    return setObjectsIn(call, holder, objects); // which becomes shorter
}

// The group stays without members.
bool scatter(CallRecord &call, std::byte *holder, Group &group) {
    const ObjectOrder members = objectsIn(call, reinterpret_cast<std::byte *>(&group));
    ObjectOrder objects = objectsIn(call, holder);
    const auto at = std::ranges::find(objects, ObjectPlace(placeOf(group)));
    if (at == objects.end()) return fail(call, status::damaged);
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
    static constexpr uint16_t grouped = 5, ungrouped = 6;

    LayerPointer layer_;
    uint32_t group_;
    std::vector<uint32_t> members_, order_;
    ObjectStream alone_;
};

void tellMembers(CallRecord &call, const data::Page &layer, std::span<const uint32_t> members) {
    for (const uint32_t id : members)
        if (PageObject *const member = withId(layer, id))
            DispatchSend(call, member, objectMessage::ownerChanged, uint16_t{member->parent.offset}, &layer);
}

std::byte *holderIn(data::Page &layer, const PageObject &object) {
    Group *const group = groupOf(object);
    return group ? reinterpret_cast<std::byte *>(group) : reinterpret_cast<std::byte *>(&layer);
}

bool form(CallRecord &call, Layer &layer, Group &group, const std::vector<uint32_t> &members) {
    data::Page &page = *layer.page();
    const PageObject *const first = withId(page, members.front());
    if (!first) return fail(call, status::objectNotFound);
    std::byte *const holder = holderIn(page, *first);
    std::vector<uint32_t> order = idsOf(holder);
    const Near<void> place(placeOf(group));
    if (!IdTableAdd(call, &page, page.ids, group.id, place)) return false;
    if (!gather(call, holder, group, placesOf(page, members))) {
        CallRecord own;
        IdTableRemove(own, &page, page.ids, group.id);
        return false;
    }
    const uint32_t id = group.id;
    DamageObject(group, change::order);
    for (const uint32_t member : members)
        if (PageObject *const object = withId(page, member)) deselectElsewhere(*object);
    RecordChange(std::make_unique<GroupingChange>(LayerPointer(&layer), id, members, std::move(order)));
    if (PageObject *const made = withId(page, id))
        DispatchSend(call, made, objectMessage::membership, 1, &page);
    tellMembers(call, page, members);
    return true;
}

bool dissolve(CallRecord &call, Layer &layer, Group &group) {
    data::Page &page = *layer.page();
    std::byte *const holder = holderIn(page, group);
    const std::vector<uint32_t> members = idsOf(reinterpret_cast<std::byte *>(&group));
    std::vector<uint32_t> order = idsOf(holder);
    DamageObjectExtent(group);
    if (!scatter(call, holder, group)) return false;
    PageObject *const alone = &group;
    ObjectStream stream = SerialWriteObjects(call, layer, {&alone, 1});
    const uint32_t id = group.id;
    deselectElsewhere(group);
    if (PageObject *const still = withId(page, id)) {
        DispatchSend(call, still, objectMessage::membership, 2, &page);
        CallRecord own;
        IdTableRemove(own, &page, page.ids, id);
        FreeObject(still);
    }
    DamageLayer(&page);
    OBJTOUCH(&page);
    if (!stream.empty())
        RecordChange(std::make_unique<GroupingChange>(LayerPointer(&layer), id, members, std::move(order),
                                                      std::move(stream)));
    tellMembers(call, page, members);
    return true;
}

void GroupingChange::undo(CallRecord &call) {
    call.status = 0;
    if (!layer_->exists()) return void(fail(call, status::objectNotFound));
    data::Page &page = *layer_->page();
    std::byte *holder = nullptr;
    if (alone_.empty()) {
        PageObject *const group = withId(page, group_);
        if (!group || classOf(group) != Group::classId) return void(fail(call, status::objectNotFound));
        holder = holderIn(page, *group);
        if (!dissolve(call, *layer_, static_cast<Group &>(*group))) return;
    } else {
        const std::vector<PageObject *> made = SerialReadObjects(call, *layer_, alone_, ObjectIds::kept);
        if (call.status) return;
        if (!form(call, *layer_, static_cast<Group &>(*made.front()), members_)) {
            const uint8_t status = call.status;
            FreeObject(made.front());
            return void(fail(call, status));
        }
        holder = holderIn(page, *withId(page, group_));
    }
    // As it was, if nobody has added or removed anything meanwhile.
    const ObjectOrder before = placesOf(page, order_), now = objectsIn(call, holder);
    if (std::ranges::is_permutation(before, now)) setObjectsIn(call, holder, before);
    DamageLayer(&page);
    if (const Thread *const thread = context().thread)
        selectObjects(thread->number, alone_.empty() ? members_ : std::vector{group_});
}

} // namespace

// ---- For pages and backgrounds ----

int64_t groupObjects(LayerRequest layer, const std::vector<uint32_t> *ids) {
    CallRecord &call = layer.call;
    if (!ids || ids->size() < 2) return layer.fail(status::valueNotAllowed);
    const LayerPointer known = layerOfObject(call, layer.record);
    const PageObject *const first = withId(*layer, ids->front());
    if (!known || !first) return layer.fail(status::objectNotFound);
    const Group *const around = groupOf(*first);
    int deepest = 0;
    for (const uint32_t id : *ids) {
        const PageObject *const object = withId(*layer, id);
        if (!object) return layer.fail(status::objectNotFound);
        if (groupOf(*object) != around) return layer.fail(status::inAnotherGroup);
        deepest = std::max(deepest, depthBelow(*object));
    }
    if (around && ids->size() >= around->memberCount) return layer.fail(status::groupOperationImpossible);
    if (depthAbove(around) + 1 + deepest > mostGroups) return layer.fail(status::groupsTooDeep);

    std::vector<uint32_t> members = idsOf(holderIn(*layer, *first)); // in the order of their list
    std::erase_if(members, [&](uint32_t id) { return std::ranges::find(*ids, id) == ids->end(); });
    PageObject *const group = NewPageObjectRecord(call, layer.record, objectClass::Group);
    if (!group) return 0;
    const uint32_t id = group->id;
    DispatchSend(call, group, objectMessage::initialise);
    if (form(call, *known, static_cast<Group &>(*group), members)) return id;
    const uint8_t status = call.status;
    FreeObject(group);
    return layer.fail(status);
}

int ungroupObjects(LayerRequest layer, uint32_t id) {
    const LayerPointer known = layerOfObject(layer.call, layer.record);
    PageObject *const group = withId(*layer, id);
    if (!known || !group || classOf(group) != Group::classId) return layer.fail(status::wrongSelection);
    const int members = static_cast<Group *>(group)->memberCount;
    return dissolve(layer.call, *known, static_cast<Group &>(*group)) ? members : 0;
}

} // namespace engine
