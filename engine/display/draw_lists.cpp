/*
 * Builds the lists by which a view is painted, one for each level. Background and page are walked
 * in the order of their objects; groups give way to their visible members, and each object is
 * sorted by class and flags.
 */
#include "engine/display/draw_lists.h"

#include "engine/books/book_file.h"
#include "engine/display/record_styles.h"
#include "engine/objects/object_list.h"
#include "engine/objects/page_object.h"
#include "engine/text/text.h"

namespace engine {
namespace {

void sortInto(DrawLists &lists, const Layer &layer, size_t onLevel) {
    const ClassTable &classes = *layer.book->classes;
    const auto sort = [&](const PageObject &object) {
        const ClassRow *const row = classes.row(classOf(&object));
        // Classes that are unknown or not drawn get into no list.
        if (!row || !row->is(classMark::drawn)) return;
        const ObjectPlace place(placeOf(object));
        const bool direct = object.displayFlags & displayFlag::direct;
        // A direct object stands only in the direct list, a field with direct text in both, all
        // others only in the first.
        if (!direct) lists[onLevel].push_back(place);
        if (direct || isTextDirect(object)) lists[onLevel + level::backgroundDirect].push_back(place);
    };
    CallRecord own;
    for (const ObjectPlace place : objectsOf(own, *layer.page())) {
        PageObject *const object = nearRecord(layer.record, place);
        if (object && object->displayFlags & displayFlag::visible) eachSingle(*object, sort);
    }
}

} // namespace

std::shared_ptr<const DrawLists> buildDrawLists(const Layer &page, const Layer &background) {
    const auto lists = std::make_shared<DrawLists>();
    sortInto(*lists, background, level::background);
    // Otherwise the objects of a background shown alone would be listed twice.
    if (&page != &background) sortInto(*lists, page, level::page);
    return lists;
}

bool isTextDirect(const PageObject &object) {
    return !(object.displayFlags & displayFlag::direct) && classFacts(&object).is(classMark::text) &&
           static_cast<const data::Field &>(object).layoutFlags & layoutFlag::drawTextDirect;
}

} // namespace engine
