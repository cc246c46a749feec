// Objects become a group, and a group becomes its members again. Both can be undone: the group then has its
// old id, name and script.
#pragma once

#include "engine/objects/object_list.h"

namespace engine {

// The group takes the place of the frontmost of them. Answers its id; 0 with a status: 54 fewer than two
// objects, 163 they don't lie in one list, or are all that their group has, 106 groups are nested too deeply.
// Nothing has changed then.
int64_t groupObjects(LayerRequest layer, const std::vector<uint32_t> *ids);
int64_t groupByIds(LayerRequest layer, uint16_t count, const uint32_t *ids);
// Its members take its place, and it goes with its name and script. Answers how many there are. Status 62: it
// is no group.
int ungroupObjects(LayerRequest layer, uint32_t id);

} // namespace engine
