/*
 * Collects the damage of one level, as boxes to be painted fully and as objects to be painted over
 * themselves. Changed objects wait in `changed` until `reach` moves their boxes into `area`. Both
 * stores are limited: too many boxes melt into their bounds, and objects beyond the limit go
 * straight into the area.
 */
#include "engine/display/level_damage.h"

#include <algorithm>

namespace engine {

using platform::Boxes;

namespace {
// A script can change a thousand objects before anything is painted. From here on one box around all is
// cheaper than exactness.
constexpr size_t mostBoxes = 256, mostChanged = 1024;
} // namespace

Boxes LevelDamage::everything() const {
    Boxes all = area;
    for (const Changed &one : changed) all |= Boxes(one.box);
    return all;
}

platform::Rect LevelDamage::bounds() const {
    platform::Rect all = area.bounds();
    for (const Changed &one : changed) platform::UnionRect(all, all, one.box);
    return all;
}

void LevelDamage::add(const Boxes &boxes) {
    // Only a single box is checked, where covering the bounds settles it cheaply.
    if (boxes.empty() || (area.list().size() == 1 && area.covers(boxes.bounds()))) return;
    area |= boxes;
    if (area.list().size() > mostBoxes) area = Boxes(area.bounds());
}

void LevelDamage::add(const Changed &one) {
    if (platform::IsRectEmpty(one.box) || area.covers(one.box)) return;
    if (changed.size() == mostChanged) return add(Boxes(one.box));
    if (std::find(changed.begin(), changed.end(), one) == changed.end()) changed.push_back(one);
}

void LevelDamage::addChangedIn(const platform::Rect &box) {
    platform::Rect shared;
    for (const Changed &one : changed)
        if (platform::IntersectRect(shared, one.box, box)) add(Boxes(shared));
}

bool LevelDamage::reach(Near<data::PageObject> object) {
    bool found = false;
    // The boxes go to the overload that touches only `area`; adding to `changed` here would
    // disturb the list while it is being erased from.
    std::erase_if(changed, [&](const Changed &one) {
        if (!(one.object == object)) return false;
        add(Boxes(one.box));
        return found = true;
    });
    return found;
}

} // namespace engine
