/*
 * Lets one object hold others and keeps its bounds and theirs in step, in both directions.
 * Upwards, settleBounds takes the union of the members, remembers where they lie and repeats this
 * for the groups around. Downwards, fitMembers scales the remembered rectangles from
 * Group::reference to the group's present bounds. Whatever sends messages to members goes through
 * eachMember, since the member array may change meanwhile. The two tables tie these functions to
 * requests, and setOther decides whether a property stays with the group or goes to its members.
 */
#include "engine/objects/groups.h"

#include "engine/books/layer_check.h"
#include "engine/classes/id_table.h"
#include "engine/classes/near_arrays.h"
#include "engine/copying/object_stream.h"
#include "engine/editing/focus.h"
#include "engine/editing/undo.h"
#include "engine/engine_start.h"
#include "engine/objects/button_layout.h"
#include "engine/objects/object_points.h"
#include "engine/objects/object_transforms.h"
#include "engine/objects/page_object.h"
#include "utilities/units.h"

namespace engine {

using data::Group, data::GroupMember;

namespace {

constexpr uint8_t autoRadioButtons = 1; // Group::groupFlags

// The span lies over the group's own array: writing to an entry changes the group, even through a
// const reference. Take it anew after resizeArray.
std::span<GroupMember> entriesOf(const Group &group) {
    CallRecord own;
    return itemsOf<GroupMember>(own, &group, group.members, group.memberCount);
}

void collect(PageObject &object, std::vector<PageObject *> &all, int depth) {
    all.push_back(&object);
    // The depth limit ends the recursion even if groups should hold one another in a circle.
    if (classOf(&object) != Group::classId || depth > mostGroups) return;
    for (const GroupMember &member : entriesOf(static_cast<Group &>(object)))
        if (PageObject *const found = nearRecord(&object, member.object)) collect(*found, all, depth + 1);
}

// Members may go while others are told something: each is looked up when its turn comes. False stops.
template<class Work>
void eachMember(const Group &group, Work work) {
    CallRecord own;
    std::vector<std::pair<PageObject *, uint32_t>> members; // with their ids
    // Gathered before any work starts, because work may change the very array this loop reads.
    for (const GroupMember &entry : entriesOf(group))
        if (PageObject *const member = nearRecord(&group, entry.object))
            members.emplace_back(member, member->id);
    const auto &layer = *reinterpret_cast<data::Page *>(OBJPRINCIPALOO(own, &group));
    // Nobody else knows of a new group, whose members have no ids there yet.
    const bool isOnLayer = findById(own, &layer, layer.ids, group.id).offset == placeOf(group);
    for (auto [member, id] : members) {
        if (isOnLayer) {
            // The id still finds an object whose record has moved, which the pointer from above
            // might not. One that is gone, or no longer lies in this group, is skipped.
            const ObjectPlace place(findById(own, &layer, layer.ids, id).offset);
            member = place ? nearRecord(&layer, place) : nullptr;
            if (!member || groupOf(*member) != &group) continue;
        }
        if (!work(*member)) return;
    }
}

// ---- Bounds ----

void rememberMembers(Group &group) {
    for (GroupMember &member : entriesOf(group))
        if (const PageObject *const found = nearRecord(&group, member.object)) member.bounds = found->bounds;
    // Entries and reference belong together, as fitMembers maps the first by the second. Renewing
    // only one would shift or stretch the members at the next resize.
    group.reference = group.bounds;
    OBJTOUCH(&group);
}

// After members have come, gone or changed. Groups around this one follow.
void settleBounds(Group &innermost) {
    Group *group = &innermost;
    // The inner group must be finished first, because the next one out reads its bounds as those
    // of a member. The limit ends the climb should the holders run in a circle.
    for (int depth = 0; group && depth <= mostGroups; ++depth, group = groupOf(*group)) {
        std::optional<PageRect> all;
        for (const GroupMember &member : entriesOf(*group)) {
            const PageObject *const found = nearRecord(group, member.object);
            if (!found) continue;
            const PageRect one = onPage(found->bounds);
            all = all ? PageRect{std::min(all->left, one.left), std::min(all->top, one.top),
                                 std::max(all->right, one.right), std::max(all->bottom, one.bottom)}
                      : one;
        }
        if (all) {
            // The bounds become the reference that fitMembers scales from, and a rectangle without
            // width or height gives no scale.
            if (all->width() == 0) all->right += displayMetrics().pixelWidth;
            if (all->height() == 0) all->bottom += displayMetrics().pixelHeight;
            group->bounds = stored(*all);
        }
        rememberMembers(*group);
    }
}

// The group has other bounds now.
void fitMembers(CallRecord &call, Group &group) {
    // Starts from what was remembered, not from where members lie now, so rounding doesn't pile up
    // over several resizes. With a reference from 0 to 1500 and bounds from 0 to 3000, a member
    // remembered from 301 to 801 goes to 602 and 1602.
    const PageRect from = onPage(group.reference), to = onPage(group.bounds);
    std::vector<PageRect> wanted;
    for (const GroupMember &member : entriesOf(group)) {
        PagePoint corners[] = {{member.bounds.left, member.bounds.top},
                               {member.bounds.right, member.bounds.bottom}};
        MapPoints(from, to, corners);
        wanted.push_back({corners[0].x, corners[0].y, corners[1].x, corners[1].y});
        utilities::ORIENTRECT(wanted.back());
    }
    size_t next = 0;
    eachMember(group, [&](PageObject &member) {
        const data::StoredRectangle bounds = stored(wanted[next++]);
        // For a member that is a group this ends in setBoundsNoNotify, which fits its own members
        // in turn and doesn't report back. A report could lead to memberChanged and replace the
        // reference halfway through.
        DispatchSet(call, &member, property::boundsNoNotify, pack(bounds.left, bounds.top),
                    pack(bounds.right, bounds.bottom));
        member.bounds = bounds; // also of one that can't be so small
        return call.status == 0;
    });
}

int64_t resized(AnyRequest &request) {
    // The new bounds have to be in the record before fitMembers reads them there.
    const int64_t answer = request.passOn();
    fitMembers(request.call, *reinterpret_cast<Group *>(request.record));
    return answer;
}

void setGroupBounds(Request<Group> group, const PageRect &bounds, bool tellGroup) {
    // Members are fitted to the bounds just placed, and the group around hears of it last, when
    // everything inside has been dealt with.
    placeObject(*group, bounds);
    fitMembers(group.call, *group);
    if (tellGroup) tellGroupOf(*group);
}
void setBounds(Request<Group> group, PagePoint topLeft, PagePoint bottomRight) {
    setGroupBounds(group, {topLeft.x, topLeft.y, bottomRight.x, bottomRight.y}, true);
}
void setBoundsNoNotify(Request<Group> group, PagePoint topLeft, PagePoint bottomRight) {
    setGroupBounds(group, {topLeft.x, topLeft.y, bottomRight.x, bottomRight.y}, false);
}
void setSize(Request<Group> group, int16_t width, int16_t height) {
    const PageRect bounds = onPage(group->bounds);
    setGroupBounds(group, {bounds.left, bounds.top, bounds.left + width, bounds.top + height}, true);
}

void moveBy(Request<Group> group, int16_t dx, int16_t dy) {
    // Members are placed from the remembered layout again, not shifted by dx and dy, so moving a
    // squeezed group costs no precision. Unlike setPosition, this doesn't call tellGroupOf.
    placeObject(*group, moved(onPage(group->bounds), dx, dy));
    fitMembers(group.call, *group);
}
void setPosition(Request<Group> group, PagePoint position) {
    const PageRect bounds = onPage(group->bounds);
    setGroupBounds(group, moved(bounds, position.x - bounds.left, position.y - bounds.top), true);
}

// Each member turns by itself, and takes its place among the others.
int transform(Request<Group> group, uint16_t how) {
    if (how >= transforms) return group.fail(status::valueNotAllowed);
    const auto transform = static_cast<Transform>(how);
    // Both are taken before a member moves, because memberChanged may rewrite the group's bounds
    // in the meantime.
    const PageRect before = onPage(group->bounds), after = transformed(transform, before);
    const UndoGroup together;
    eachMember(*group, [&](PageObject &member) {
        const PageRect old = onPage(member.bounds);
        DispatchSend(group.call, &member, objectMessage::transform, how);
        // The edge that becomes the left one gives the new x, the edge that becomes the top one
        // the new y. In a group of 1500 by 1300, a member at 0, 0, 500, 300 is 1000 from the
        // bottom and 0 from the left. turnRight therefore puts it at 1000, 0; being 300 wide now,
        // it ends at 1300, the new width.
        const int fromLeft = old.left - before.left, fromTop = old.top - before.top,
                  fromRight = before.right - old.right, fromBottom = before.bottom - old.bottom;
        PagePoint inside{fromLeft, fromTop};
        switch (transform) {
        case Transform::flipHorizontally: inside.x = fromRight; break;
        case Transform::flipVertically: inside.y = fromBottom; break;
        case Transform::reflectRising: inside = {fromBottom, fromRight}; break;
        case Transform::reflectFalling: inside = {fromTop, fromLeft}; break;
        case Transform::turnLeft: inside = {fromTop, fromRight}; break;
        case Transform::halfTurn: inside = {fromRight, fromBottom}; break;
        case Transform::turnRight: inside = {fromBottom, fromLeft}; break;
        }
        DispatchSet(group.call, &member, property::position,
                    pack(after.left + inside.x, after.top + inside.y));
        return group.call.status == 0;
    });
    return 1;
}

void memberChanged(Group &group) {
    settleBounds(group);
}

// ---- Properties ----

// On all that have it, until one fails.
int64_t setOnMembers(AnyRequest &set) {
    eachMember(*reinterpret_cast<Group *>(set.record), [&](PageObject &member) {
        DispatchSet(set.call, &member, set.number, set.a, set.b);
        // A member without the property is no failure, so a mixed group can be set as a whole.
        // Other errors end the loop, and members already set aren't set back here.
        if (set.call.status == status::unknownProperty) set.call.status = 0;
        return set.call.status == 0;
    });
    return 0;
}
int64_t setOnAll(AnyRequest &set) {
    set.passOn();
    // If the group's own value is refused, no member is touched.
    return set.call.status ? 0 : setOnMembers(set);
}
int64_t unknown(AnyRequest &get) {
    return get.fail(status::unknownProperty);
}

void refreshFocusInside(const Group &group) {
    eachMember(group, [](PageObject &member) {
        if (classOf(&member) == Group::classId)
            refreshFocusInside(static_cast<const Group &>(member));
        else
            RefreshFocusOfObject(&member);
        return true;
    });
}

// A hidden group hides its members, and takes the focus from them.
int64_t setVisible(AnyRequest &set) {
    set.passOn();
    if (set.call.status) return 0;
    eachMember(*reinterpret_cast<Group *>(set.record), [&](PageObject &member) {
        // A record of its own keeps a member's error out of the answer to the set.
        CallRecord own;
        DispatchSend(own, &member, objectMessage::stateEvent, set.a);
        return true;
    });
    refreshFocusInside(*reinterpret_cast<Group *>(set.record));
    return 0;
}
int64_t stateEvent(AnyRequest &event) {
    event.passOn();
    eachMember(*reinterpret_cast<Group *>(event.record), [&](PageObject &member) {
        DispatchSend(event.call, &member, event.number, event.a, event.b);
        return true;
    });
    return 1;
}

// One radio button is pressed, the others are not.
bool radioClick(Request<Group> group, const PageObject *clicked) {
    if (!(group->groupFlags & autoRadioButtons)) return false;
    eachMember(*group, [&](PageObject &member) {
        // The class is tested first, because only a Button record has this style. Radio buttons in
        // a group inside this one are left as they are.
        const bool isRadio = classOf(&member) == objectClass::Button &&
                             isRadioStyle(static_cast<data::Button &>(member).borderStyle);
        if (isRadio) DispatchSet(group.call, &member, property::setChecked, &member == clicked);
        return true;
    });
    return true;
}

// ---- Life, and on the way ----

int64_t initialise(Request<Group> group) {
    group->groupFlags = autoRadioButtons;
    return group.passOn();
}

void destroy(Request<Group> group) {
    // The places are copied out before the count is cleared, as objectsIn needs the list. With the
    // count at 0, code that goes by the list while members are freed doesn't come upon them.
    const ObjectOrder members = objectsIn(group.call, group.record);
    group->memberCount = 0;
    for (const ObjectPlace member : members)
        if (PageObject *const object = nearRecord(group.record, member)) FreeObject(object);
    group.passOn();
}

int64_t writeStream(Request<Group> group, WriteBuffer *to) {
    for (const GroupMember &member : std::vector(entriesOf(*group).begin(), entriesOf(*group).end())) {
        // Bounds first, then the object: readStream takes the pairs back in this order.
        to->putBytes(std::as_bytes(std::span(&member.bounds, 1)));
        if (!SerialWriteObject(group.call, nearRecord(group.record, member.object), *to)) return 0;
    }
    return group.passOn();
}

int64_t readStream(Request<Group> group, ReadBuffer *from, std::byte *layer) {
    // The count tells how many pairs follow. It stays 0 until setMembers has succeeded, so a
    // failure on the way leaves an empty group, not one that names objects it doesn't have.
    const uint16_t count = std::exchange(group->memberCount, uint16_t{0});
    // Kept aside because setMembers calls settleBounds, which writes over both.
    const data::StoredRectangle reference = group->reference, bounds = group->bounds;
    std::vector<data::StoredRectangle> remembered;
    ObjectOrder members;
    for (uint16_t left = count; left > 0 && from->isGood(); --left) {
        const auto bytes = from->bytes(sizeof(data::StoredRectangle));
        if (bytes.empty()) break;
        remembered.push_back(*reinterpret_cast<const data::StoredRectangle *>(bytes.data()));
        std::byte *const member = SerialReadObject(group.call, layer, *from);
        if (!member) {
            from->fail();
            break;
        }
        members.push_back(ObjectPlace(placeOf(*reinterpret_cast<PageObject *>(member))));
    }
    if (!from->isGood() || !setMembers(group.call, *group, members)) {
        // The group hasn't taken these objects, so they are freed here.
        for (const ObjectPlace member : members) FreeObject(nearRecord(group.record, member));
        return 0;
    }
    // As they were remembered there, so that it still finds back to its old size.
    group->reference = reference;
    group->bounds = bounds;
    // setMembers filled the entries in the order of `members`, so one index fits both lists. A
    // group squeezed from 1500 to 7 wide before it was written can thus be widened again without
    // loss.
    for (size_t i = 0; i < members.size(); ++i) entriesOf(*group)[i].bounds = remembered[i];
    return group.passOn();
}

constexpr MessageAnswer messages[] = {
    answer<objectMessage::initialise, initialise>,
    answer<objectMessage::destroy, destroy>,
    answer<objectMessage::count, objectCount>,
    answer<objectMessage::isBefore, isBefore>,
    answer<objectMessage::reorder, reorder>,
    answer<objectMessage::reorderById, reorderById>,
    answer<objectMessage::indexOf, indexOf>,
    answer<objectMessage::moveToIndex, moveToIndex>,
    answer<objectMessage::enumerate, enumerateObjects>,
    answer<objectMessage::collectOfClass, collectOfClass>,
    answer<objectMessage::walk, walkObjects>,
    answer<objectMessage::moveBy, moveBy>,
    {objectMessage::dragStep, resized},
    {objectMessage::dragStepCentred, resized},
    {objectMessage::dragHandle, resized},
    answer<objectMessage::transform, transform>,
    answer<objectMessage::memberChanged, memberChanged>,
    answer<objectMessage::radioClick, radioClick>,
    {objectMessage::stateEvent, stateEvent},
    answer<objectMessage::writeStream, writeStream>,
    answer<objectMessage::readStream, readStream>,
};

// With setOnAll the group takes the value as well as its members. Fonts and drag defaults go to
// members alone, so reading them from the group fails.
constexpr PropertyAccess properties[] = {
    shows<property::bounds, &PageObject::bounds, setBounds>,
    shows<property::boundsNoNotify, &PageObject::bounds, setBoundsNoNotify>,
    setting<property::position, setPosition>,
    setting<property::size, setSize>,
    has<property::objects, objectIds>,
    has<property::memberCount, &Group::memberCount>,
    bits<property::autoradiobuttons, &Group::groupFlags, 0>,
    {property::visible, nullptr, setVisible},
    {property::transparent, nullptr, setOnAll},
    {property::drawdirect, nullptr, setOnAll},
    {property::fillColor, nullptr, setOnAll},
    {property::rgbFill, nullptr, setOnAll},
    {property::strokecolor, nullptr, setOnAll},
    {property::rgbStroke, nullptr, setOnAll},
    {property::fontface, unknown, setOnMembers},
    {property::fontsize, unknown, setOnMembers},
    {property::fontstyle, unknown, setOnMembers},
    {property::fontDescription, unknown, setOnMembers},
    {property::defaultAllowDrag, unknown, setOnMembers},
    {property::defaultAllowDrop, unknown, setOnMembers},
};

// What belongs to the group alone, and is set as on any other object.
constexpr uint16_t own[] = {property::name,         property::script,         property::layer,
                            property::dragImage,    property::noDropImage,    property::userProperty,
                            property::sharedscript, property::userPropertyRaw};

int64_t setOther(AnyRequest &set) {
    // isOfGroupItself reads the same list, so a new entry in `own` changes both answers.
    return std::ranges::find(own, set.number) == std::end(own) ? setOnMembers(set) : set.passOn();
}

} // namespace

constinit const ClassProcedures groupClass{&pageObjectClass, messages, properties, {.set = setOther}};

std::vector<PageObject *> withMembers(PageObject &object) {
    std::vector<PageObject *> all;
    collect(object, all, 0);
    return all;
}

bool isForBackground(PageObject &object) {
    return std::ranges::any_of(
        withMembers(object), [](const PageObject *one) { return classOf(one) == objectClass::RecordField; });
}

Group *groupOf(const PageObject &object) {
    std::byte *const holder = holderOf(object);
    return holder && classOf(holder) == Group::classId ? reinterpret_cast<Group *>(holder) : nullptr;
}

int groupsAround(const Group *group) {
    int depth = 0;
    // Counts `group` itself: one that lies in a single other gives 2. The count stops at
    // mostGroups + 1, which is already too many.
    for (; group && depth <= mostGroups; group = groupOf(*group)) ++depth;
    return depth;
}
int groupsWithin(const PageObject &object) {
    if (classOf(&object) != Group::classId) return 0;
    // A group of plain objects gives 1, a group around that one 2.
    int deepest = 0;
    for (const GroupMember &member : entriesOf(static_cast<const Group &>(object)))
        if (const PageObject *const found = nearRecord(&object, member.object))
            deepest = std::max(deepest, groupsWithin(*found));
    return deepest + 1;
}

namespace {

// The same members in another order keep what the group remembers of them. False: they are not the same.
bool reorderMembers(Group &group, const ObjectOrder &members) {
    const auto place = [](const GroupMember &member) { return uint16_t{member.object.offset}; };
    const std::span<GroupMember> entries = entriesOf(group);
    if (members.size() != entries.size()) return false;
    // Sorting the old entries by place allows a binary search for each new one. With entries at
    // 40, 16 and 24, the order 24, 40, 16 finds all three and takes their remembered bounds along.
    std::vector before(entries.begin(), entries.end()), after = before;
    std::ranges::sort(before, {}, place);
    for (size_t i = 0; i < members.size(); ++i) {
        const auto found = std::ranges::lower_bound(before, uint16_t{members[i].offset}, {}, place);
        if (found == before.end() || place(*found) != members[i].offset) return false;
        after[i] = *found;
    }
    // Written only when every place was found, so a false answer leaves the group as it was.
    std::ranges::copy(after, entries.begin());
    OBJTOUCH(&group);
    return true;
}

} // namespace

bool setMembers(CallRecord &call, Group &group, const ObjectOrder &members) {
    // A mere change of order ends here, without settleBounds. That would make the present layout,
    // perhaps a squeezed one, the new reference, and the old proportions would be lost.
    if (reorderMembers(group, members)) return true;
    if (!resizeArray<GroupMember>(call, &group, group.members, members.size())) return false;
    group.memberCount = static_cast<uint16_t>(members.size());
    const std::span<GroupMember> entries = entriesOf(group);
    for (size_t i = 0; i < members.size(); ++i) {
        entries[i].object = members[i];
        if (PageObject *const member = nearRecord(&group, members[i])) member->parent.offset = placeOf(group);
    }
    // Also fills in the bounds of the entries, which the loop above leaves alone.
    settleBounds(group);
    return true;
}

bool isOfGroupItself(uint16_t number) {
    // These have setters in the property table. `visible` is among them because members aren't
    // given the property itself; they get a stateEvent instead.
    constexpr uint16_t others[] = {property::bounds, property::boundsNoNotify,   property::position,
                                   property::size,   property::autoradiobuttons, property::visible};
    return std::ranges::find(own, number) != std::end(own) ||
           std::ranges::find(others, number) != std::end(others);
}

} // namespace engine
