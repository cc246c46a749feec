/*
 * Turns changes of objects into damage on the levels of all views that show their layer. An object
 * leads to its layer, a group is split into the members that can be seen, and each box is clipped
 * to the view before it is added. Damage is kept either as an object that is painted over itself
 * or as bare boxes. Changes of order or membership also make the views drop their draw lists.
 * Scrolling may move pixels in a bitmap at once. When the layer isn't known, nothing is done.
 */
#include "engine/display/damage.h"

#include "engine/books/book_file.h"
#include "engine/books/layers.h"
#include "engine/clients/clients.h"
#include "engine/display/page_bitmaps.h"
#include "engine/display/record_styles.h"
#include "engine/display/view.h"
#include "engine/objects/object_geometry.h"
#include "engine/objects/page_object.h"
#include "platform/drawing.h"

namespace engine {
namespace {

using platform::Boxes, platform::Rect;

constexpr int mostMembers = 32; // of a group, to be painted one by one

// The page or background on which an object lies, if anybody knows it: only then it can be shown.
Layer *layerBelow(const void *object) {
    CallRecord own;
    const BookFile *const book = bookOfObject(object);
    // LayerFind makes and loads nothing: a layer that nobody has met gives null, and the callers
    // then leave.
    return book ? LayerFind(*book, OBJOPTOOH(own, OBJPRINCIPALOO(own, object))) : nullptr;
}

void forgetLists(const void *object) {
    if (const Layer *layer = layerBelow(object))
        eachViewOf(*layer, [](View &view, int) { view.lists.reset(); });
}

// Whether it can be painted over itself: whatever it covered, it still covers.
bool coversItself(data::PageObject &object) {
    // A transparent object, or one without a fill pattern, lets through what lies below, so that
    // must be painted too.
    return !(object.displayFlags & displayFlag::transparent) &&
           RecordStyles(&object).get().pattern != fillPattern::none;
}

void damageView(View &view, int onLevel, const data::PageObject &object, const Rect &box, bool overItself) {
    Rect onPage;
    // A box wholly outside the view leaves no damage there; otherwise only the common part is
    // kept.
    if (!platform::IntersectRect(onPage, box, view.area())) return;
    LevelDamage &its = view.damage[static_cast<size_t>(onLevel)];
    if (overItself)
        its.add({Near<data::PageObject>(placeOf(object)), onPage});
    else
        its.add(Boxes(onPage));
}

void damage(const Layer &layer, const data::PageObject &object, const Rect &box, int direct,
            bool overItself) {
    // `direct` is a distance between levels, 0 or level::backgroundDirect: added to the level of
    // the page, the latter gives the page's direct level.
    eachViewOf(layer,
               [&](View &view, int onLevel) { damageView(view, onLevel + direct, object, box, overItself); });
}

// Whether anything is painted over a part of an object, as far as the bitmaps go. Also true when the view
// doesn't know.
bool isCovered(const View &view, int onLevel, const data::PageObject &object, const Rect &part) {
    // In doubt the answer is true, since that only costs a repaint, while a wrong false would move
    // pixels of other objects along.
    if (!view.lists) return true;
    const Boxes boxes(part);
    bool isAbove = false;
    for (int one = onLevel; one <= level::page; ++one) {
        for (const Near<data::PageObject> place : (*view.lists)[static_cast<size_t>(one)]) {
            // Lists run from back to front, so what comes before the object lies below it and
            // doesn't count. For an object of the background, the whole list of the page comes
            // after it.
            if (!isAbove) {
                isAbove = place == Near<data::PageObject>(placeOf(object));
                continue;
            }
            data::PageObject *const other = nearRecord(view.layerOf(static_cast<size_t>(one)).record, place);
            if (other && boxes.touches(ObjectVisualBounds(*other))) return true;
        }
        // The object isn't in the list of its own level, so its place in the order is unknown.
        if (!isAbove) return true;
    }
    return false;
}

// The bitmap that a view copies into its window, if this part of it is up to date and shows the object alone.
// Bitmaps that several views share would be changed once for each of them.
DCState *bitmapWith(const View &view, int onLevel, const data::PageObject &object, const Rect &part) {
    const PageBitmaps &bitmaps = *view.bitmaps;
    DCState *const bitmap = bitmaps.stateOf(onLevel);
    // The bitmap of the object's level must also be that of the page. Where the background has a
    // bitmap of its own, moving pixels there would leave the page's bitmap as it was.
    if (!bitmap || bitmap != bitmaps.stateOf(level::page) || bitmaps.inUse || view.bitmaps.use_count() > 1)
        return nullptr;
    if (!view.isShown() || !bitmaps.show(*view.page, *view.background) || !Boxes(view.area()).covers(part))
        return nullptr;
    // Pixels that wait to be painted are out of date. Moved, they would leave the area where their
    // damage is noted.
    for (const int painted : {level::background, level::page})
        if (view.damage[static_cast<size_t>(painted)].everything().touches(part)) return nullptr;
    if (object.objectFlags & objectFlag::hiddenFromReaders || isCovered(view, onLevel, object, part))
        return nullptr;
    return bitmap;
}

void damageAll(data::PageObject &object, bool overItself, bool onBothLevels) {
    const Layer *const layer = layerBelow(&object);
    if (!layer) return;
    const auto damageOne = [&](data::PageObject &one) {
        // With onBothLevels the direct flag is passed over, and the box goes to the ordinary level
        // of the layer.
        const bool direct = one.displayFlags & displayFlag::direct && !onBothLevels;
        damage(*layer, one, ObjectVisualBounds(one), direct ? level::backgroundDirect : 0,
               overItself && coversItself(one));
    };
    // Counting goes on past the limit. Of 40 members, the first 32 are damaged singly; then the
    // box of the whole group is added, without painting over itself, which takes in the other 8.
    int members = 0;
    eachSingle(object, [&](data::PageObject &one) {
        if (++members <= mostMembers) damageOne(one);
    });
    if (members > mostMembers) damage(*layer, object, ObjectVisualBounds(object), 0, false);
}

} // namespace

void DamageObjectExtent(data::PageObject &object) {
    damageAll(object, false, false);
}

void DamageObject(data::PageObject &object, uint8_t changes) {
    // Painting over itself relies on the object's place in the order, so it is ruled out when that
    // place, or the list, has changed.
    const bool otherList = changes & (change::order | change::lists | change::directness);
    if (otherList) forgetLists(&object);
    if (changes & change::everything) DamageLayer(&object);
    damageAll(object, !otherList, changes & change::directness);
}

void DamageChangedObject(data::PageObject &object, uint8_t changes) {
    // With change::picture alone, 0x80, an opaque object may be painted over itself. With
    // change::lists alone, 0x02, the lists go and its place is painted from below.
    if (changes & change::picture) return DamageObject(object, changes);
    if (changes & (change::order | change::lists | change::directness)) forgetLists(&object);
    damageAll(object, false, changes & change::directness);
}

void DamageInObject(data::PageObject &object, const PageRect &area, bool direct) {
    const Layer *const layer = layerBelow(&object);
    if (!layer || !isPainted(object)) return;
    const bool onWindow = direct || object.displayFlags & displayFlag::direct;
    // When only the text stands on the direct level, the field's ground isn't painted there and
    // can't cover the old words.
    damage(*layer, object, BoundsToPixels(area), onWindow ? level::backgroundDirect : 0,
           !direct && coversItself(object));
}

void ScrollInObject(data::PageObject &object, const PageRect &area, int up) {
    const Layer *const layer = layerBelow(&object);
    if (!layer || !isPainted(object)) return;
    const bool overItself = coversItself(object);
    const platform::Rect part = PartToPixels(area);
    const bool isRecordField = classOf(&object) == objectClass::RecordField;
    eachViewOf(*layer, [&](View &view, int onLevel) {
        // A record field lies on a background but shows the words of the current page, so views of
        // other pages stay as they are.
        if (isRecordField && view.page.get() != context().page) return; // it shows other words there
        // Without a usable bitmap this stays the whole area. Otherwise ScrollDC replaces it with
        // the strip laid bare: with `up` 12, the pixels rise by 12 and the lowest 12 rows remain
        // to be painted.
        platform::Rect rest = BoundsToPixels(area);
        if (const DCState *bitmap = overItself ? bitmapWith(view, onLevel, object, part) : nullptr) {
            platform::ScrollDC(bitmap->hdc(), 0, -up, &part, &part, {}, &rest);
            view.damage[level::backgroundDirect].add(Boxes(part)); // to be copied into the window
        }
        damageView(view, onLevel, object, rest, overItself);
    });
}

void DamageLayer(const void *layer) {
    // An object will do as well as the layer's own record, and DamageObject passes one.
    if (const Layer *known = layerBelow(layer))
        eachViewOf(*known, [](View &view, int onLevel) {
            view.lists.reset();
            view.damageAll(onLevel);
        });
}

} // namespace engine
