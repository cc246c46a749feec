// What must be painted anew on one level of a view.
//
// A page is painted in four levels, each over the one below: the objects of the background, those of the
// page, then, straight into the window, the objects of both that are drawn directly. What has been painted on
// a level is damage on all levels above it.
//
// Damage comes in two kinds. In an `area` everything is painted, whatever lies there. An object that has
// `changed` but still covers what it covered is painted over itself: nothing below it, and all that lies
// above. Since each view knows which objects have changed, one view that is painted takes nothing from the
// others.
#pragma once

#include "data/records.h"
#include "engine/store/store.h"
#include "platform/boxes.h"

#include <cstdint>
#include <vector>

namespace engine {

namespace level {
inline constexpr int background = 0, page = 1, backgroundDirect = 2, pageDirect = 3, count = 4;
constexpr bool isOfPage(size_t level) {
    return level == page || level == pageDirect;
}
} // namespace level

struct LevelDamage {
    struct Changed {
        Near<data::PageObject> object;
        platform::Rect box;
        friend bool operator==(const Changed &, const Changed &) = default;
    };
    platform::Boxes area; // pixels of the page
    std::vector<Changed> changed;

    bool empty() const { return area.empty() && changed.empty(); }
    platform::Boxes everything() const;
    platform::Rect bounds() const;

    void add(const platform::Boxes &boxes);
    void add(const Changed &one);
    // In this box, what lies below changed objects is painted as well.
    void addChangedIn(const platform::Rect &box);
    // The object's turn has come: its boxes belong to the area from now on. False: it has none.
    bool reach(Near<data::PageObject> object);
};

} // namespace engine
