/*
 * Keeps what is selected in a thread and tells its client about changes. A selection holds ids,
 * which become pointers at the moment of use, so that an object that has gone simply drops out.
 * Changing and reporting are separate steps: reportSelection brings the open group in line with
 * the first selected object and then sends what selectionState has worked out. Whoever changes a
 * selection therefore reports afterwards, as keepSelection and deselectEverywhere do.
 */
#include "engine/editing/selection.h"

#include "engine/editing/undo.h"
#include "engine/objects/groups.h"
#include "engine/objects/object_list.h"

namespace engine {

// The answer keeps the order of the ids and can be shorter than their list.
std::vector<PageObject *> objectsWithIds(const Layer &layer, std::span<const uint32_t> ids) {
    std::vector<PageObject *> objects;
    if (!layer.record) return objects;
    for (const uint32_t id : ids)
        if (PageObject *const object = objectWithId(layer, id)) objects.push_back(object);
    return objects;
}

std::vector<PageObject *> selectedObjects(const Thread &thread) {
    const Layer *const layer = thread.selected ? thread.layer() : nullptr;
    return layer ? objectsWithIds(*layer, thread.selected->objects) : std::vector<PageObject *>();
}

// Unlike selectedObjects this one tidies the list: an id without an object is erased, and the next
// one moves up into its place. With ids 7, 8 and 9, where 8 has gone, place 1 erases 8 and answers
// object 9, so a caller that goes on with place 2 misses nobody.
PageObject *selectedObject(const Thread &thread, size_t place) {
    const Layer *const layer = thread.selected ? thread.layer() : nullptr;
    if (!layer || !layer->record) return nullptr;
    std::vector<uint32_t> &ids = thread.selected->objects;
    while (place < ids.size()) {
        if (PageObject *const object = objectWithId(*layer, ids[place])) return object;
        ids.erase(ids.begin() + static_cast<ptrdiff_t>(place));
    }
    return nullptr;
}

SelectionState selectionState(const Thread &thread) {
    SelectionState state;
    // Comes before the early returns, because there can be something to undo whatever is selected,
    // even nothing.
    if (const Change *const next = thread.undo ? thread.undo->next() : nullptr) {
        state.undoKind = next->kind;
        state.undoIsRedo = next->isRedo;
    }
    // The page goes before viewers, and these before objects. Neither of the two sets the bounds.
    if (thread.selected && thread.selected->isPage) {
        state.kind = SelectionState::page;
        state.count = 1;
        return state;
    }
    if (thread.selected && !thread.selected->viewers.empty()) {
        state.kind = objectClass::Viewer;
        state.count = thread.selected->viewers.size();
        return state;
    }
    const std::vector<PageObject *> objects = selectedObjects(thread);
    state.count = objects.size();
    if (objects.empty()) return state;
    state.kind = objects.size() == 1 ? classOf(objects.front()) : SelectionState::several;
    for (const PageObject *const object : objects) {
        const PageRect bounds = onPage(object->bounds);
        // The first object gives the starting value. From {100, 100, 200, 200} and {150, 50, 300,
        // 120} comes {100, 50, 300, 200}.
        if (object == objects.front()) state.bounds = bounds;
        state.bounds = {std::min(state.bounds.left, bounds.left), std::min(state.bounds.top, bounds.top),
                        std::max(state.bounds.right, bounds.right),
                        std::max(state.bounds.bottom, bounds.bottom)};
    }
    return state;
}

// An empty list leaves no Selection at all. Otherwise a new one replaces the old, so the page,
// viewers and a drag under way are forgotten too.
void selectObjects(Client client, std::vector<uint32_t> objects) {
    Thread *const thread = threadOf(client);
    if (!thread) return;
    if (objects.empty())
        thread->selected = nullptr;
    else
        thread->selected = std::make_shared<Selection>(Selection{.objects = std::move(objects)});
}

void clearSelection(Client client) {
    selectObjects(client, {});
}

// The id is checked at each use: it may name something that has gone, or that isn't a group on the
// layer shown now.
data::Group *openGroup(const Thread &thread) {
    const Layer *const layer = thread.openGroup ? thread.layer() : nullptr;
    PageObject *const group = layer && layer->record ? objectWithId(*layer, *thread.openGroup) : nullptr;
    return group && classOf(group) == objectClass::Group ? static_cast<data::Group *>(group) : nullptr;
}

void reportSelection(Client client) {
    Thread *const thread = threadOf(client);
    const Instance *const instance = thread ? instanceOf(thread->instance) : nullptr;
    if (!instance) return;
    // Authors are in the group whose members they have selected. What scripts draw stays on the page.
    if (const auto objects = selectedObjects(*thread); instance->isAuthor && !objects.empty()) {
        // The first object speaks for the others. One that lies on the page itself closes the open
        // group; without selected objects the group stays as it is.
        const data::Group *const group = groupOf(*objects.front());
        thread->openGroup = group ? std::optional(uint32_t{group->id}) : std::nullopt;
    }
    const SelectionState state = selectionState(*thread);
    CdbNotifyInstance(thread->instance, event::selection, &state);
}

std::shared_ptr<Selection> takeSelection(Client client) {
    Thread *const thread = threadOf(client);
    return thread ? std::exchange(thread->selected, {}) : nullptr;
}
// The thread must show the copy by now, since the report looks the ids up on its present layer.
void keepSelection(Client client, std::shared_ptr<Selection> selection) {
    if (Thread *const thread = threadOf(client)) thread->selected = std::move(selection);
    reportSelection(client);
}

// The object must still be readable, as its id comes from its record. Clients whose selection
// didn't hold it hear nothing.
void deselectEverywhere(const void *object, Client butFor) {
    CallRecord own;
    const uint32_t id = static_cast<const PageObject *>(object)->id;
    const LayerPointer layer = layerOfObject(own, object);
    if (!layer) return;
    for (const Client client : instancesShowing(*layer)) {
        const Thread *const thread = client == butFor ? nullptr : threadOf(client);
        if (thread && thread->layer() == layer.get() && thread->selected &&
            std::erase(thread->selected->objects, id))
            reportSelection(client);
    }
}

} // namespace engine
