#include "engine/objects/object_changes.h"

#include "engine/copying/object_stream.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/objects/groups.h"
#include "engine/objects/page_object.h"

#include <algorithm>
#include <optional>

namespace engine {
namespace {

// That of the way back.
uint16_t inverse(uint16_t kind) {
    using namespace objectsChange;
    constexpr std::pair<uint16_t, uint16_t> pairs[] = {{created, 6}, {cut, 15}, {pasted, 17}, {cleared, 18}};
    for (const auto &[one, other] : pairs)
        if (kind == one || kind == other) return kind == one ? other : one;
    return kind;
}

PageObject *find(CallRecord &call, const Layer &layer, uint32_t id) {
    if (!layer.exists()) return fail(call, status::objectNotFound), nullptr;
    const auto found = DispatchSend(call, layer.record, objectMessage::findObject, objectKind::id, id);
    if (!found && !call.status) call.status = status::objectNotFound;
    return reinterpret_cast<PageObject *>(static_cast<intptr_t>(found));
}

// In the list of the page, or of a group there.
struct PlaceInList {
    int index = 0;                 // -1: somebody else has removed the object
    std::optional<uint32_t> group; // its id
};
// New objects join the group that the author has opened on their page. Null: there is none.
data::Group *groupForNew(const std::byte *layer) {
    const Thread *const thread = context().thread;
    data::Group *const group = thread ? openGroup(*thread) : nullptr;
    return group && thread->layer()->record == layer ? group : nullptr;
}

// Objects that have left their page together, in the order in which they went.
struct RemovedObjects {
    ObjectStream stream;
    std::vector<PlaceInList> places; // when each left

    bool isEmpty() const { return stream.empty(); }
};

// Those who learn that an object goes may do anything, also remove others. Objects that no stream can hold go
// all the same, and don't come back.
RemovedObjects takeOut(CallRecord &call, Layer &layer, std::span<const uint32_t> ids) {
    RemovedObjects removed;
    std::vector<PageObject *> objects;
    for (const uint32_t id : ids) {
        objects.push_back(find(call, layer, id));
        if (!objects.back()) return removed;
    }
    if (isRecorded()) removed.stream = SerialWriteObjects(call, layer, objects, ObjectIds::kept);
    call.status = 0;
    for (const uint32_t id : ids) {
        CallRecord own;
        PageObject *const object = find(own, layer, id);
        PlaceInList from{-1};
        if (object) {
            const uint16_t place = placeOf(*object);
            const data::Group *const group = groupOf(*object);
            from = {static_cast<int>(DispatchSend(own, listAround(*object), objectMessage::indexOf, place)),
                    group ? std::optional(uint32_t{group->id}) : std::nullopt};
            DispatchSend(own, layer.record, objectMessage::removeObject, place);
            if (own.status)
                from.index = -1;
            else
                FreeObject(object);
        }
        removed.places.push_back(from);
    }
    return removed;
}

// Puts objects that have just been made at some places in the list of their page, the last one first. On
// failure all of them go.
bool insertAll(CallRecord &call, Layer &layer, std::span<PageObject *const> objects,
               std::span<const PlaceInList> places) {
    const std::vector<uint32_t> ids = idsOf(objects);
    size_t left = objects.size();
    while (left > 0 && !call.status) {
        --left;
        // What has been in a group that others have deleted comes back onto the page.
        const PageObject *const group =
            places[left].group ? objectWithId(layer, *places[left].group) : nullptr;
        DispatchSend(call, layer.record, objectMessage::insertObject, places[left].index,
                     pack(placeOf(*objects[left]), group ? placeOf(*group) : 0));
    }
    if (!call.status) return true;
    const uint8_t status = call.status;
    // Those who have learned of some may have removed them.
    for (size_t i = 0; i < objects.size(); ++i)
        if (PageObject *const object = i > left ? find(call, layer, ids[i]) : objects[i])
            DiscardNewObject(*object, layer.record, i > left);
    return fail(call, status);
}

bool putBack(CallRecord &call, Layer &layer, const RemovedObjects &removed) {
    std::vector<PlaceInList> places = removed.places;
    CallRecord own;
    DispatchSend(own, layer.record, objectMessage::reserve, places.size());
    std::vector<PageObject *> objects = SerialReadObjects(call, layer, removed.stream, ObjectIds::kept);
    for (size_t i = objects.size(); i-- > 0;) {
        if (places[i].index >= 0) continue;
        FreeObject(objects[i]);
        objects.erase(objects.begin() + static_cast<ptrdiff_t>(i));
        places.erase(places.begin() + static_cast<ptrdiff_t>(i));
    }
    return !call.status && insertAll(call, layer, objects, places);
}

// Objects that have come or gone together, and what was selected then.
class ObjectsChange : public Change {
public:
    ObjectsChange(uint16_t kind, LayerPointer layer, std::vector<uint32_t> ids, RemovedObjects removed = {})
        : Change(kind), layer_(std::move(layer)), ids_(std::move(ids)), removed_(std::move(removed)) {
        layer_->undoableRemovals += areGone();
        if (const Thread *const thread = threadThere(); thread && thread->selected)
            selected_ = thread->selected->objects;
    }
    ~ObjectsChange() override { layer_->undoableRemovals -= areGone(); }

    void undo(CallRecord &call) override {
        RemovedObjects removed;
        if (!LayerLoad(call, *layer_)) return;
        if (areGone()) {
            putBack(call, *layer_, removed_);
        } else {
            const auto hasGone = [&](uint32_t id) { return !objectWithId(*layer_, id); };
            if (std::ranges::all_of(ids_, hasGone)) return void(fail(call, status::objectNotFound));
            std::erase_if(ids_, hasGone);
            removed = takeOut(call, *layer_, ids_);
        }
        if (call.status) return;
        if (areGone() || !removed.isEmpty())
            RecordChange(std::make_unique<ObjectsChange>(inverse(kind), layer_, ids_, std::move(removed)));
        if (const Thread *const thread = threadThere()) selectObjects(thread->number, std::move(selected_));
    }

private:
    bool areGone() const { return !removed_.isEmpty(); }
    // Null: whoever undoes it has turned the page, and has other objects before him.
    const Thread *threadThere() const {
        const Thread *const thread = context().thread;
        return thread && thread->layer() == layer_.get() ? thread : nullptr;
    }

    LayerPointer layer_;
    std::vector<uint32_t> ids_;
    RemovedObjects removed_;
    std::vector<uint32_t> selected_;
};

} // namespace

// ---- Coming ----

bool PutInFront(CallRecord &call, std::byte *layer, PageObject &object) {
    constexpr uint16_t front = UINT16_MAX;
    data::Group *const group = groupForNew(layer);
    DispatchSend(call, layer, objectMessage::insertObject, front,
                 pack(placeOf(object), group ? placeOf(*group) : 0));
    return !call.status;
}

std::vector<uint32_t> InsertObjects(CallRecord &call, Layer &layer, std::span<PageObject *const> objects) {
    call.status = 0;
    const std::vector<uint32_t> ids = idsOf(objects);
    data::Group *const group = groupForNew(layer.record);
    void *const holder = group ? static_cast<void *>(group) : layer.record;
    const PlaceInList front{static_cast<int>(DispatchSend(call, holder, objectMessage::count)),
                            group ? std::optional(uint32_t{group->id}) : std::nullopt};
    DispatchSend(call, layer.record, objectMessage::reserve, objects.size());
    return insertAll(call, layer, objects, std::vector(objects.size(), front)) ? ids
                                                                               : std::vector<uint32_t>();
}

void DiscardNewObject(PageObject &object, std::byte *layer, bool isInList) {
    CallRecord own;
    if (isInList) DispatchSend(own, layer, objectMessage::removeObject, placeOf(object));
    if (!own.status) FreeObject(&object);
}

void RecordNewObjects(Layer &layer, std::span<const uint32_t> ids, uint16_t kind) {
    RecordChange(
        std::make_unique<ObjectsChange>(kind, LayerPointer(&layer), std::vector(ids.begin(), ids.end())));
}

// ---- Going ----

bool RemoveObjects(CallRecord &call, Layer &layer, std::span<const uint32_t> ids, uint16_t kind) {
    call.status = 0;
    const LayerPointer kept(&layer);
    RemovedObjects removed = takeOut(call, layer, ids);
    if (call.status) return false;
    if (!removed.isEmpty())
        RecordChange(std::make_unique<ObjectsChange>(kind, kept, std::vector(ids.begin(), ids.end()),
                                                     std::move(removed)));
    return true;
}

} // namespace engine
