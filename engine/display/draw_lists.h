// Draw lists: the objects of a view in the order in which they are painted, without groups and hidden
// objects.
//
// They are made when a view is painted, and shared by all views of the same page over the same background.
// Whoever adds, removes, shows, hides or reorders objects makes the views forget them (damage.h).
#pragma once

#include "engine/books/layer_check.h"
#include "engine/books/layers.h"
#include "engine/call_record.h"
#include "engine/classes/near_arrays.h"
#include "engine/classes/object_flags.h"
#include "engine/display/level_damage.h"

#include <array>
#include <memory>
#include <vector>

namespace engine {

// One for each level. The texts of some fields are painted directly while the field itself is not: these
// stand in two lists.
using DrawLists = std::array<std::vector<Near<data::PageObject>>, level::count>;

// Of loaded layers. When a background is shown alone it is also the page.
std::shared_ptr<const DrawLists> buildDrawLists(const Layer &page, const Layer &background);

// Whether a field is painted on its level, but its text directly.
bool isTextDirect(const data::PageObject &object);

// Calls visit(object) for an object or, when it is a group, for all that can be seen in it, from back to
// front.
template<class Visit>
void eachSingle(data::PageObject &object, const Visit &visit, int depth = 0) {
    if (classOf(&object) != data::Group::classId) return visit(object);
    if (depth > mostGroups) return;
    const auto &group = static_cast<const data::Group &>(object);
    CallRecord own;
    for (const auto &member : itemsOf<data::GroupMember>(own, &group, group.members, group.memberCount)) {
        auto *const found = nearRecord(&object, Near<data::PageObject>(member.object.offset));
        if (found && found->displayFlags & displayFlag::visible) eachSingle(*found, visit, depth + 1);
    }
}

} // namespace engine
