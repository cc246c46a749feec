#include "engine/display/damage.h"

#include "engine/core/book_file.h"
#include "engine/core/layers.h"
#include "engine/display/object_geometry.h"
#include "engine/display/page_object.h"
#include "engine/display/record_styles.h"
#include "engine/display/view.h"

namespace engine {
namespace {

using platform::Boxes, platform::Rect;

constexpr uint8_t isTransparent = 0x02, isDirect = 0x20; // displayFlags
constexpr int mostMembers = 32;                          // of a group, to be painted one by one

// The page or background on which an object lies, if anybody knows it: only then it can be shown.
Layer *layerBelow(const void *object) {
    CallRecord own;
    const BookFile *const book = bookOfObject(object);
    return book ? LayerFind(*book, OBJOPTOOH(own, OBJPRINCIPALOO(own, object))) : nullptr;
}

void forgetLists(const void *object) {
    if (const Layer *layer = layerBelow(object))
        eachViewOf(*layer, [](View &view, int) { view.lists.reset(); });
}

// Whether it can be painted over itself: whatever it covered, it still covers.
bool coversItself(data::PageObject &object) {
    return !(object.displayFlags & isTransparent) && RecordStyles(&object).get().pattern != fillPattern::none;
}

void damage(const Layer &layer, const data::PageObject &object, const Rect &box, int direct,
            bool overItself) {
    eachViewOf(layer, [&](View &view, int onLevel) {
        Rect onPage;
        if (!platform::IntersectRect(onPage, box, view.area())) return;
        LevelDamage &its = view.damage[static_cast<size_t>(onLevel + direct)];
        if (overItself)
            its.add({Near<data::PageObject>(placeOf(object)), onPage});
        else
            its.add(Boxes(onPage));
    });
}

void damageAll(data::PageObject &object, bool overItself, bool onBothLevels) {
    const Layer *const layer = layerBelow(&object);
    if (!layer) return;
    const auto damageOne = [&](data::PageObject &one) {
        const bool direct = one.displayFlags & isDirect && !onBothLevels;
        damage(*layer, one, BoundsToPixels(ObjectVisualBounds(one)), direct ? level::backgroundDirect : 0,
               overItself && coversItself(one));
    };
    int members = 0;
    eachSingle(object, [&](data::PageObject &one) {
        if (++members <= mostMembers) damageOne(one);
    });
    if (members > mostMembers) damage(*layer, object, BoundsToPixels(ObjectVisualBounds(object)), 0, false);
}

} // namespace

void DamageObjectExtent(data::PageObject &object) {
    damageAll(object, false, false);
}

void DamageObject(data::PageObject &object, uint8_t changes) {
    const bool otherList = changes & (change::order | change::lists | change::directness);
    if (otherList) forgetLists(&object);
    if (changes & change::everything) DamageLayer(&object);
    damageAll(object, !otherList, changes & change::directness);
}

void DamageChangedObject(data::PageObject &object, uint8_t changes) {
    if (changes & change::picture) return DamageObject(object, changes);
    if (changes & (change::order | change::lists | change::directness)) forgetLists(&object);
    damageAll(object, false, changes & change::directness);
}

void DamageInObject(data::PageObject &object, const PageRect &area, bool direct) {
    const Layer *const layer = layerBelow(&object);
    if (!layer || !isPainted(object)) return;
    const bool onWindow = direct || object.displayFlags & isDirect;
    damage(*layer, object, BoundsToPixels(area), onWindow ? level::backgroundDirect : 0,
           !direct && coversItself(object));
}

void DamageLayer(const void *layer) {
    if (const Layer *known = layerBelow(layer))
        eachViewOf(*known, [](View &view, int onLevel) {
            view.lists.reset();
            view.damageAll(onLevel);
        });
}

} // namespace engine
