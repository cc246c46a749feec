// Groups: objects that hold others, which may be groups in turn. On the page the group stands in their place;
// its bounds lie around them.
//
// A group knows how its members lay in it when one of them last changed by itself. It is always resized from
// there, so that members are exactly as they were when it gets its old size back.
#pragma once

#include "engine/objects/object_list.h"

namespace engine {

extern const ClassProcedures groupClass;

// An object and, when it is a group, all that lies in it, however deep. Holders come before what they hold.
std::vector<PageObject *> withMembers(PageObject &object);
// Record fields can only lie on a background, and so can groups that hold one.
bool isForBackground(PageObject &object);
// The group in which an object lies; null when that is the page or background itself.
data::Group *groupOf(const PageObject &object);

// How many groups lie one in the other: around an object that is put into this one (null: none), and in an
// object with itself. Together they may be `mostGroups` (layer_check.h).
int groupsAround(const data::Group *group);
int groupsWithin(const PageObject &object);

// Gives a group these members, and nobody else. On failure it keeps the old ones.
bool setMembers(CallRecord &call, data::Group &group, const ObjectOrder &members);

// Whether a property belongs to the group itself. All others are set on its members.
bool isOfGroupItself(uint16_t property);

} // namespace engine
