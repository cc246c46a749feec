#include "engine/objects/object_changes.h"

#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/objects/object_list.h"
#include "engine/objects/page_object.h"

namespace engine {
namespace {

namespace changeKind {
inline constexpr uint16_t created = 5, uncreated = 6, cleared = 14, clearedAgain = 18;
}
constexpr uint16_t inverse(uint16_t kind) {
    using namespace changeKind;
    return kind == created     ? uncreated
           : kind == uncreated ? created
           : kind == cleared   ? clearedAgain
                               : cleared;
}

struct Member {
    uint32_t id;
    ObjectPlace place;
    uint16_t index = 0; // in the list of the layer when it left
};

PageObject *recordOf(const Layer &layer, const Member &member) {
    PageObject *const object = layer.exists() ? nearRecord(layer.record, member.place) : nullptr;
    return object && object->id == member.id ? object : nullptr;
}

bool takeOut(CallRecord &call, const Layer &layer, Member &member) {
    const auto place = static_cast<int>(member.place.offset);
    member.index = static_cast<uint16_t>(DispatchSend(call, layer.record, objectMessage::indexOf, place));
    if (!call.status) DispatchSend(call, layer.record, objectMessage::removeObject, place);
    return !call.status;
}

// Objects that have come or gone together, and what was selected then.
class ObjectsChange : public Change {
public:
    ObjectsChange(uint16_t kind, LayerPointer layer, std::vector<Member> members, bool areGone)
        : Change(kind), layer_(std::move(layer)), members_(std::move(members)), areGone_(areGone) {
        layer_->undoableRemovals += areGone_;
        if (const Thread *const thread = context().thread; thread && thread->selected)
            selected_ = thread->selected->objects;
    }
    ~ObjectsChange() override {
        if (!areGone_) return;
        --layer_->undoableRemovals;
        const SavedContext saved;
        for (const Member &member : members_) {
            PageObject *const object = recordOf(*layer_, member);
            if (!object) continue;
            CallRecord own;
            DispatchSend(own, object, objectMessage::destroy);
            if (recordOf(*layer_, member)) OBJFREENEAR(own, layer_->record, member.place);
        }
    }

    void undo(CallRecord &call) override {
        if (!layer_->exists()) {
            call.status = status::objectNotFound;
            return;
        }
        std::vector<uint32_t> selected = std::move(selected_);
        auto back = std::make_unique<ObjectsChange>(inverse(kind), layer_, std::vector<Member>(), !areGone_);
        // The last one that went is the first to come back, so that each finds its old place.
        for (; !members_.empty() && !call.status; members_.pop_back()) {
            Member &member = members_.back();
            if (!recordOf(*layer_, member))
                call.status = status::objectNotFound;
            else if (areGone_)
                DispatchSend(call, layer_->record, objectMessage::insertObject, member.index,
                             uint16_t{member.place.offset});
            else
                takeOut(call, *layer_, member);
            if (call.status) break;
            back->members_.push_back(member);
        }
        const uint8_t status = call.status;
        RecordChange(std::move(back));
        if (const Thread *const thread = context().thread) selectObjects(thread->number, std::move(selected));
        call.status = status;
    }

private:
    LayerPointer layer_;
    std::vector<Member> members_;
    std::vector<uint32_t> selected_;
    bool areGone_;
};

Member memberOf(CallRecord &call, const Layer &layer, uint32_t id) {
    const auto found = DispatchSend(call, layer.record, objectMessage::findObject, objectKind::id, id);
    const auto *const object = reinterpret_cast<const PageObject *>(static_cast<intptr_t>(found));
    if (object) return {id, ObjectPlace(OBJOPTOOH(call, object).offset)};
    if (!call.status) call.status = status::objectNotFound;
    return {};
}

} // namespace

bool PutInFront(CallRecord &call, std::byte *layer, PageObject &object) {
    constexpr uint16_t front = UINT16_MAX;
    DispatchSend(call, layer, objectMessage::insertObject, front, placeOf(object));
    return !call.status;
}

void DiscardNewObject(PageObject &object, std::byte *layer, bool isInList) {
    CallRecord own;
    const Near<PageObject> place(placeOf(object));
    if (isInList) DispatchSend(own, layer, objectMessage::removeObject, placeOf(object));
    DispatchSend(own, &object, objectMessage::destroy);
    if (nearRecord(layer, place)) OBJFREENEAR(own, layer, place);
}

void RecordNewObject(Layer &layer, uint32_t id) {
    CallRecord own;
    if (const Member member = memberOf(own, layer, id); member.place)
        RecordChange(std::make_unique<ObjectsChange>(changeKind::created, LayerPointer(&layer),
                                                     std::vector{member}, false));
}

bool RemoveObjects(CallRecord &call, Layer &layer, std::span<const uint32_t> ids) {
    call.status = 0;
    const LayerPointer kept(&layer);
    std::vector<Member> gone;
    for (const uint32_t id : ids) {
        Member member = memberOf(call, layer, id);
        if (!member.place || !takeOut(call, layer, member)) break;
        gone.push_back(member);
    }
    const uint8_t status = call.status;
    if (!gone.empty())
        RecordChange(std::make_unique<ObjectsChange>(changeKind::cleared, kept, std::move(gone), true));
    call.status = status;
    return status == 0;
}

} // namespace engine
