// What clients do to what is selected.
#include "data/commands.h"
#include "engine/books/book_file.h"
#include "engine/books/viewers.h"
#include "engine/classes/class_table.h"
#include "engine/clients/after_call.h"
#include "engine/clients/references.h"
#include "engine/clients/target.h"
#include "engine/copying/copies.h"
#include "engine/display/damage.h"
#include "engine/display/paint_pass.h"
#include "engine/editing/selection.h"
#include "engine/editing/selection_clipboard.h"
#include "engine/editing/undo.h"
#include "engine/objects/groups.h"
#include "engine/objects/object_changes.h"
#include "engine/objects/object_list.h"
#include "engine/objects/object_points.h"
#include "engine/objects/page_object.h"
#include "engine/objects/pictures.h"
#include "engine/ole/ole_data.h"
#include "utilities/fatal.h"

namespace engine {
namespace {

using Objects = std::vector<PageObject *>;

// One call for the selection: what its functions work on.
struct SelectRequest {
    CallRecord &call;
    Client client;
    uint16_t command;
    MessageValue a, b;

    // Goes without a check for null, because enter() has succeeded before a request is made: the
    // client has a thread then, and it shows something.
    Thread &thread() const { return *threadOf(client); }
    Layer &layer() const { return *thread().layer(); }
    // Makes an empty selection if there is none, so that callers can change it at once. Code that
    // must tell whether there is one looks at thread().selected instead.
    Selection &selection() const {
        std::shared_ptr<Selection> &selected = thread().selected;
        if (!selected) selected = std::make_shared<Selection>();
        return *selected;
    }
    // The answer is 0, so a command can return it directly while the status goes into the call
    // record.
    int64_t fail(uint8_t status) const { return engine::fail(call, status); }
};

// At least one; none with a status.
Objects someObjects(const SelectRequest &request) {
    Objects objects = selectedObjects(request.thread());
    if (objects.empty()) request.fail(status::nothingSelected);
    return objects;
}
// Null comes with a status: nothingSelected for none, severalSelected for more than one.
PageObject *oneObject(const SelectRequest &request) {
    const Objects objects = someObjects(request);
    if (objects.size() > 1) request.fail(status::severalSelected);
    return objects.size() == 1 ? objects.front() : nullptr;
}

// Has to run before the property changes, since it notes the value as it is now. It describes a
// setting of the property for the undo record without carrying it out. The call record of its own
// keeps a failure here out of the command's status.
void keepProperty(PageObject &object, uint16_t property) {
    CallRecord own;
    RecordPropertyUndo({own, reinterpret_cast<std::byte *>(&object), DispatchMode::set, property, {}, {}});
}
// A group has no shape of its own to keep, so its members are noted one by one and groups are
// passed over. Objects with points of their own keep these, the others their rectangle.
void keepShape(PageObject &object) {
    for (PageObject *const one : withMembers(object))
        if (classOf(one) != objectClass::Group)
            keepProperty(*one, hasOwnPoints(*one) ? property::vertices : property::bounds);
}

// ---- What is selected ----

int64_t selectNone(const SelectRequest &request) {
    clearSelection(request.client);
    return 0;
}

int64_t selectPage(const SelectRequest &request) {
    // A new Selection, so that no objects or viewers stay selected beside the page.
    request.thread().selected = std::make_shared<Selection>(Selection{.isPage = true});
    return 0;
}

// Goes through the members of the open group, or through the whole layer when none is open, and
// selects the visible objects that the condition accepts. The answer is their number. If it is 0,
// the earlier selection is gone all the same.
template<class Wanted>
int64_t selectWhere(const SelectRequest &request, Wanted wanted) {
    std::vector<uint32_t> ids;
    const Layer &layer = request.layer();
    auto *const group = reinterpret_cast<std::byte *>(openGroup(request.thread()));
    for (const ObjectPlace place : objectsIn(request.call, group ? group : layer.record)) {
        PageObject *const object = nearRecord(layer.record, place);
        if (object && DispatchGet(request.call, object, property::visible) && wanted(*object))
            ids.push_back(object->id);
    }
    const size_t count = ids.size();
    selectObjects(request.client, std::move(ids));
    return static_cast<int64_t>(count);
}
int64_t selectAll(const SelectRequest &request) {
    return selectWhere(request, [](const PageObject &) { return true; });
}
int64_t selectClass(const SelectRequest &request) {
    return selectWhere(request, [&](const PageObject &object) { return classOf(&object) == request.a.lo(); });
}
int64_t selectInside(const SelectRequest &request) {
    const auto corner = [](MessageValue point) {
        // The halves of the value are read as signed numbers, so that a corner can lie left of the
        // page or above it: 0xFFF6 stands for -10.
        return PagePoint{static_cast<int16_t>(point.lo()), static_cast<int16_t>(point.hi())};
    };
    const PagePoint from = corner(request.a), to = corner(request.b);
    return selectWhere(request, [&](const PageObject &object) {
        const PageRect bounds = onPage(object.bounds);
        // An object must lie wholly inside; touching the edge is allowed. From (90, 0) to (400,
        // 60) a rectangle between 100 and 150 is taken, one between 80 and 150 is not. The corners
        // are not sorted, so the first must be the upper left one.
        return bounds.left >= from.x && bounds.top >= from.y && bounds.right <= to.x && bounds.bottom <= to.y;
    });
}

// Both ways of adding end here, by place and by reference. The checks come before the first change
// to the objects, so a refused object leaves those selected as they were.
int64_t add(const SelectRequest &request, PageObject *object, bool extends) {
    if (!object) return request.fail(status::objectNotFound);
    if (!DispatchGet(request.call, object, property::visible)) return request.fail(status::objectHidden);
    Selection &selection = request.selection();
    // Asking for place 0 also throws out ids at the front whose objects have gone, so the
    // comparison is with one that exists.
    const PageObject *const first = selectedObject(request.thread(), 0);
    // The same parent means the same group, or that both lie directly on the layer. A caller that
    // passes extends may mix them.
    if (!extends && first && first->parent.offset != object->parent.offset)
        return request.fail(status::inAnotherGroup);
    selection.isPage = false;
    selection.viewers.clear();
    std::vector<uint32_t> &ids = selection.objects;
    // Adding an object twice is no error and changes nothing.
    if (std::ranges::find(ids, uint32_t{object->id}) != ids.end()) return 0;
    // Behind the first one that lies in front of it.
    const auto isBehind = [&](uint32_t id) {
        // The questions asked while searching must not leave a status in the command's own record.
        CallRecord own;
        const PageObject *const other = objectWithId(request.layer(), id);
        return !other || !DispatchSend(own, listAround(*object), objectMessage::isBefore, placeOf(*object),
                                       placeOf(*other));
    };
    // The list stays ordered from the back to the front, and the search by halves relies on that.
    // If the first and the fourth object of a page are selected and the third is added, the first
    // counts as behind it and the fourth doesn't, so the new id gets index 1.
    ids.insert(std::ranges::partition_point(ids, isBehind), object->id);
    return 0;
}
// An object that isn't selected may be dropped without an error.
int64_t drop(const SelectRequest &request, const PageObject *object) {
    if (!object) return request.fail(status::objectNotFound);
    std::erase(request.selection().objects, uint32_t{object->id});
    return 0;
}

PageObject *objectAt(const SelectRequest &request) {
    return nearRecord(request.layer().record, ObjectPlace(request.a.lo()));
}
int64_t addToSelection(const SelectRequest &request) {
    return add(request, objectAt(request), false);
}
int64_t dropFromSelection(const SelectRequest &request) {
    return drop(request, objectAt(request));
}

// Null if the reference leads to another layer, or to the page or background itself instead of an
// object on it. add() and drop() answer this with objectNotFound.
PageObject *objectBehindReference(const SelectRequest &request) {
    const Target target(request.call, Value(static_cast<uint32_t>(request.a)));
    const bool isHere =
        target && target.layer() == &request.layer() && target.record() != target.layer()->record;
    return isHere ? reinterpret_cast<PageObject *>(target.record()) : nullptr;
}
int64_t addReference(const SelectRequest &request) {
    return add(request, objectBehindReference(request), request.b.lo());
}
int64_t dropReference(const SelectRequest &request) {
    return drop(request, objectBehindReference(request));
}

int64_t addViewer(const SelectRequest &request) {
    const auto id = static_cast<uint32_t>(request.a);
    // An id for which no viewer can be had ends the command before the selection is touched.
    if (!LockedViewer(request.call, *context().book->record, id)) return 0;
    std::vector<uint32_t> viewers = std::exchange(request.selection().viewers, {});
    if (std::ranges::find(viewers, id) == viewers.end()) viewers.push_back(id);
    // The viewers chosen so far are carried over into a fresh Selection, which drops objects and
    // the page, as these can't be selected beside viewers.
    request.selection() = {.viewers = std::move(viewers)};
    return 0;
}
int64_t dropViewer(const SelectRequest &request) {
    std::erase(request.selection().viewers, static_cast<uint32_t>(request.a));
    return 0;
}

// ---- Questions ----

int64_t kindAt(const SelectRequest &request) {
    const Thread &thread = request.thread();
    if (!thread.selected) return request.fail(status::wrongSelection);
    if (thread.selected->isPage) return SelectionState::page;
    if (const size_t viewers = thread.selected->viewers.size())
        return request.a.lo() < viewers ? objectClass::Viewer : 0;
    // Asks for the first object before the wanted one, to tell two cases apart: no objects at all
    // is a failure, while a place behind the last one gives 0. So a client can count up from 0
    // until it gets 0.
    if (!selectedObject(thread, 0)) return request.fail(status::wrongSelection);
    const PageObject *const object = selectedObject(thread, request.a.lo());
    return object ? classOf(object) : 0;
}
int64_t idAt(const SelectRequest &request) {
    // Viewers are looked at first. Behind the last of them the search goes on among the objects,
    // where it ends with objectNotFound if there are none.
    if (const auto &selected = request.thread().selected;
        selected && request.a.lo() < selected->viewers.size())
        return selected->viewers[request.a.lo()];
    const PageObject *const object = selectedObject(request.thread(), request.a.lo());
    return object ? uint32_t{object->id} : request.fail(status::objectNotFound);
}
int64_t countClass(const SelectRequest &request) {
    int64_t count = 0;
    const ObjectVisitor visit = [&](const std::byte *, uint32_t, uint16_t classId) {
        count += classId == request.a.lo();
        return false;
    };
    for (PageObject *const object : selectedObjects(request.thread())) {
        count += classOf(object) == request.a.lo();
        // The members of a selected group are not in the selection themselves, so the group is
        // asked to pass them to the visitor.
        if (classOf(object) == objectClass::Group)
            DispatchSend(request.call, object, objectMessage::enumerate, &visit);
    }
    return count;
}

// The objects are asked in the order of the selection, from the back to the front, until one gives
// an answer other than 0. Those after it are not asked.
template<uint16_t message>
int64_t ask(const SelectRequest &request) {
    int64_t answer = 0;
    for (PageObject *const object : selectedObjects(request.thread())) {
        answer = DispatchSend(request.call, object, message, request.a, request.b);
        if (answer) break;
    }
    return answer;
}

// The client draws them.
template<uint16_t message, uint8_t event>
int64_t drawRects(const SelectRequest &request) {
    std::vector<PageRect> all;
    for (PageObject *const object : selectedObjects(request.thread())) {
        std::vector<PageRect> rects;
        DispatchSend(request.call, object, message, &rects);
        all.insert(all.end(), rects.begin(), rects.end());
    }
    // One event brings the rectangles of all objects together. It is sent even when nothing is
    // selected, with a count of 0.
    CdbNotifyInstance(request.thread().instance, event, all.data(), all.size());
    return 0;
}

// ---- Changes ----

// By hand: each command has a first step, some in between, and a last one, which may come alone.
struct DragCommands {
    uint16_t start, end;
};
// Turns several commands into one change that can be undone. In the first step keep notes how each
// object was; move then does the work of this step with undo suspended. Whether a drag is under
// way is remembered in the selection between the calls. The answer is that of the last object
// moved, and the first status ends the round.
template<class Keep, class Move>
int64_t drag(const SelectRequest &request, DragCommands commands, Keep keep, Move move) {
    const Objects objects = someObjects(request);
    if (objects.empty()) return 0;
    Selection &selection = request.selection();
    // Start, step and end note the objects once, at the start. An end that comes alone finds
    // isDragged false and notes them itself. A new start counts as first even if the drag before
    // it had no end.
    const bool isFirst = request.command == commands.start || !selection.isDragged;
    if (isFirst) {
        // Ends with this block, before anything moves. It holds the notes on all objects together,
        // so that one undo puts them all back.
        const UndoGroup group(request.client);
        std::ranges::for_each(objects, [&](PageObject *object) { keep(*object); });
    }
    selection.isDragged = request.command != commands.end;
    // So many places are not painted one by one anyway.
    constexpr size_t most = 256;
    if (objects.size() > most) DamageLayer(request.layer().record);
    // The places in between must not become changes of their own; what the first step has noted is
    // enough to go back.
    const UndoSuspended kept;
    int64_t answer = 0;
    for (PageObject *const object : objects) {
        answer = move(*object);
        if (request.call.status) break;
    }
    return answer;
}

int64_t moveObjects(const SelectRequest &request) {
    return drag(
        request, {data::command::moveStart, data::command::moveEnd},
        [](PageObject &object) { keepProperty(object, property::bounds); },
        [&](PageObject &object) {
            DispatchSend(request.call, &object, objectMessage::moveBy, request.a.lo(), request.a.hi());
            // The last step moves like the others before it is finished, because it may be the
            // only one.
            if (request.command == data::command::moveEnd)
                DispatchSend(request.call, &object, objectMessage::moveEnd);
            return 0;
        });
}

int64_t resizeObjects(const SelectRequest &request) {
    return drag(request, {data::command::resizeStart, data::command::resizeEnd}, keepShape,
                [&](PageObject &object) {
                    // The client gets the answer of dragHandle. It is kept in a variable because
                    // dragEnd has to follow, whose answer isn't passed on.
                    const int64_t handle =
                        DispatchSend(request.call, &object, objectMessage::dragHandle, request.a, request.b);
                    if (request.command == data::command::resizeEnd)
                        DispatchSend(request.call, &object, objectMessage::dragEnd);
                    return handle;
                });
}

int64_t moveVertex(const SelectRequest &request) {
    PageObject *const only = oneObject(request);
    if (!only) return 0;
    const bool isLast = request.command == data::command::vertexEnd;
    // There is no start command here, hence the 0. The first step is recognised by isDragged
    // alone.
    return drag(request, {0, data::command::vertexEnd}, keepShape, [&](PageObject &object) {
        return DispatchSend(request.call, &object,
                            isLast ? objectMessage::setVertexEnd : objectMessage::setVertexStep, request.a,
                            request.b);
    });
}

// To all objects, and undone at once.
template<uint16_t message>
int64_t change(const SelectRequest &request) {
    const UndoGroup group(request.client);
    int64_t answer = 0;
    for (PageObject *const object : someObjects(request)) {
        // Noted while undo is still recording. The suspension in the next line ends with each
        // round, otherwise the shape of the next object would not be kept.
        keepShape(*object);
        const UndoSuspended kept;
        answer = DispatchSend(request.call, object, message, request.a, request.b);
        if (request.call.status) break;
    }
    return answer;
}

// They keep their order among themselves: by single steps none passes the one before.
int64_t reorder(const SelectRequest &request) {
    const UndoGroup group(request.client);
    const auto mode = static_cast<Reorder>(request.a.lo());
    Objects objects = someObjects(request);
    // For steps forward the frontmost object goes first and makes room. If the one behind it went
    // first, it would pass its neighbour, which would then pass it in turn, and the two would be
    // where they started.
    if (mode == Reorder::before || mode == Reorder::forward) std::ranges::reverse(objects);
    const bool isStep = mode == Reorder::forward || mode == Reorder::back;
    // The place that the next object must not pass. It is 0 for the first one, and stays 0 when
    // objects don't move by single steps.
    uint16_t before = 0;
    for (PageObject *const object : objects) {
        keepProperty(*object, property::layer);
        DispatchSend(request.call, listAround(*object), objectMessage::reorder,
                     pack(before, placeOf(*object)), request.a.lo());
        if (request.call.status) break;
        // Read after the move, as the next object has to stop at the new place and not at the old
        // one.
        if (isStep) before = placeOf(*object);
    }
    return 0;
}

int64_t align(const SelectRequest &request) {
    enum Side : uint16_t { left, right, top, bottom, horizontal, vertical };
    const UndoGroup group(request.client);
    // Measured once, before the first object moves. If it were measured in each round, the frame
    // would change under the objects still to come.
    const PageRect all = selectionState(request.thread()).bounds;
    for (PageObject *const object : someObjects(request)) {
        const PageRect bounds = onPage(object->bounds);
        // Starts from where the object is, so that the cases below change one coordinate and leave
        // the other.
        PagePoint to{bounds.left, bounds.top};
        switch (request.a.lo()) {
        case left: to.x = all.left; break;
        // With a frame that ends at 900 and an object 200 wide, the left edge goes to 700.
        case right: to.x = all.right - bounds.width(); break;
        case top: to.y = all.top; break;
        case bottom: to.y = all.bottom - bounds.height(); break;
        // Puts the centres on one horizontal line, so it is y that changes. With a frame from 100
        // that is 600 high and an object 200 high, the top goes to 100 + (600 - 200) / 2 = 300.
        case horizontal: to.y = all.top + (all.height() - bounds.height()) / 2; break;
        case vertical: to.x = all.left + (all.width() - bounds.width()) / 2; break;
        default: return request.fail(status::valueNotAllowed);
        }
        // Nothing is noted by hand and undo is not suspended, so the keeping is left to the
        // setting itself. The group holds the settings together.
        DispatchSet(request.call, object, property::position, pack(to.x, to.y));
        if (request.call.status) break;
    }
    return 0;
}

// The copies are selected instead, so that they can be moved at once.
int64_t duplicate(const SelectRequest &request) {
    Thread &thread = request.thread();
    // A selected page is copied behind itself. This case comes first, because a page has no
    // selected objects and would otherwise fail in someObjects.
    if (thread.selected && thread.selected->isPage)
        return static_cast<bool>(CopyPageBehind(request.call, *thread.page, *thread.page));
    const Objects objects = someObjects(request);
    if (objects.empty()) return 0;
    std::vector<uint32_t> copies = CopyObjects(request.call, request.layer(), objects, request.layer(),
                                               static_cast<int16_t>(request.a.lo()));
    // Without copies nothing is recorded, and the originals stay selected.
    if (copies.empty()) return 0;
    RecordNewObjects(request.layer(), copies, objectsChange::pasted);
    selectObjects(request.client, std::move(copies));
    return 1;
}

// A picture that the client has brought, with the colours and lines of its tools.
int64_t insertPicture(const SelectRequest &request) {
    // Both values are pointers from the client and may be null. Without a picture nothing is made
    // and the answer is 0; without a style the picture keeps its own look.
    const auto *const picture = request.a.to<const ImportedPicture>();
    Layer &layer = request.layer();
    Picture *const made = picture ? newPicture(request.call, layer.record, *picture) : nullptr;
    return made && InsertNewObject(request.call, request.client, layer, *made,
                                   request.b.to<const DrawingStyle>(), objectsChange::created);
}

int64_t removeObjects(const SelectRequest &request, const ChosenObjects &objects) {
    const uint16_t kind = request.command == data::command::cut ? objectsChange::cut : objectsChange::cleared;
    const bool done = RemoveChosen(request.call, objects, kind);
    // Scripts may have run during the removal, so the thread is looked up again before its
    // selection is cleared.
    if (threadOf(request.client)) clearSelection(request.client);
    return done;
}
ChosenObjects chosenObjects(const SelectRequest &request) {
    // Holds the layer that is shown now, so that the removal keeps to it even if a script turns
    // the page meanwhile.
    return {LayerPointer(&request.layer()), idsOf(selectedObjects(request.thread()))};
}

// Objects of one page whose scripts have learned that they go. Since then these may have selected others, or
// turned the page.
int64_t removeNamed(const SelectRequest &request, const std::vector<Reference> &objects) {
    ChosenObjects chosen;
    for (const Reference &object : objects) {
        // A reference whose object has gone is passed over. Its status stays in this record and
        // doesn't spoil the command.
        CallRecord own;
        const Target target(own, object);
        if (!target) continue;
        const auto &record = *reinterpret_cast<const PageObject *>(target.record());
        // The first object that is still there gives the layer for all of them, so references to
        // several pages must not be mixed.
        if (!chosen.layer) chosen.layer = layerOfObject(own, &record);
        chosen.ids.push_back(record.id);
    }
    // If none is left, nothing remains to be done, and that counts as success.
    return chosen.ids.empty() || removeObjects(request, chosen);
}

// Cut and Clear: what is selected, or the references to which `a` points.
int64_t remove(const SelectRequest &request) {
    if (const auto *const named = request.a.to<const std::vector<Reference>>())
        return removeNamed(request, *named);
    // A copy, because the selection is cleared below while the ids of the viewers are still
    // needed.
    const Selection selected = request.selection();
    const bool isCut = request.command == data::command::cut;
    if (isCut && selected.isPage) return request.fail(status::inUse);
    if (selected.viewers.empty())
        return someObjects(request).empty() ? 0 : removeObjects(request, chosenObjects(request));
    // Viewers are removed after they have reached the clipboard; if that fails, they stay and stay
    // selected.
    if (isCut && !CopySelection(request.call, request.thread())) return 0;
    clearSelection(request.client);
    // Stops at the first viewer that can't be removed, and leaves those after it.
    return std::ranges::all_of(selected.viewers, [&](uint32_t id) {
        return removeViewer(request.call, *context().book->record, id);
    });
}

// ---- Groups: what comes of it is selected instead ----

int64_t group(const SelectRequest &request) {
    const std::vector<uint32_t> ids = request.selection().objects;
    if (ids.size() < 2) return request.fail(status::wrongSelection);
    // The answer is the id of the new group, or 0 if there is none. In that case the objects stay
    // selected as they were.
    const auto made =
        static_cast<uint32_t>(DispatchSend(request.call, request.layer().record, objectMessage::group, &ids));
    if (!made) return 0;
    selectObjects(request.client, {made});
    return 1;
}
int64_t ungroup(const SelectRequest &request) {
    PageObject *const only = oneObject(request);
    if (!only) return 0;
    if (classOf(only) != objectClass::Group) return request.fail(status::wrongSelection);
    std::vector<ObjectId> members;
    // The members must be asked for before the group is taken apart, since it can't name them
    // afterwards.
    DispatchGet(request.call, only, property::objects, &members);
    if (!DispatchSend(request.call, request.layer().record, objectMessage::ungroup, uint32_t{only->id}))
        return 0;
    std::vector<uint32_t> ids;
    for (const ObjectId &member : members) ids.push_back(member.id);
    selectObjects(request.client, std::move(ids));
    return 1;
}
// From now on its members are worked on, and nothing else stays selected. Without a group it is the page
// again, and what had been selected in the group stands for all of it.
int64_t editGroup(const SelectRequest &request) {
    Thread &thread = request.thread();
    const Objects selected = selectedObjects(thread);
    // A value other than 0 is the place of the group to open. 0 closes the one that is open.
    if (request.a.lo()) {
        const PageObject *const group = objectAt(request);
        if (!group || classOf(group) != objectClass::Group) return 0;
        thread.openGroup = uint32_t{group->id};
        std::vector<uint32_t> ids;
        // Takes over direct members that are visible. If none is left, the group stays open
        // nevertheless, because reportSelection changes it only when objects are selected.
        for (PageObject *const object : selected)
            if (groupOf(*object) == group && DispatchGet(request.call, object, property::visible))
                ids.push_back(object->id);
        selectObjects(request.client, std::move(ids));
        return 0;
    }
    const bool wasOpen = std::exchange(thread.openGroup, std::nullopt).has_value();
    // If no group was open and the first object lies on the page itself, the selection is already
    // one of the page and stays.
    if (selected.empty() || (!wasOpen && !groupOf(*selected.front()))) return 0;
    // Climbs through nested groups up to the one that lies directly on the page. For a button in a
    // group that is itself in a group, the outer group gets selected.
    PageObject *outermost = selected.front();
    while (data::Group *const around = groupOf(*outermost)) outermost = around;
    // A hidden object can't be selected, so the selection then stays as it is.
    if (DispatchGet(request.call, outermost, property::visible))
        selectObjects(request.client, {uint32_t{outermost->id}});
    return 0;
}

// ---- The clipboard ----

// A page can be named, by a reference in `a`: one that is about to be removed is not shown any more.
int64_t copy(const SelectRequest &request) {
    if (!request.a) return CopySelection(request.call, request.thread());
    const Target page(request.call, Value(static_cast<uint32_t>(request.a)));
    return page && page.layer() && CopyPageToClipboard(request.call, *page.layer());
}
int64_t paste(const SelectRequest &request) {
    // Both paste commands come here. The difference matters for formats of OLE alone, as
    // PasteToSelection passes it on to no others.
    return PasteToSelection(request.call, request.client, request.a.lo(), request.b.to<const DrawingStyle>(),
                            request.command == data::command::pasteLink);
}
// Whether pictures and objects of other programs are shown, or only their frames.
int64_t setImageOption(const SelectRequest &request) {
    const bool on = request.a.lo() & 1;
    for (PageObject *const object : selectedObjects(request.thread())) {
        const uint16_t classId = classOf(object);
        if (classId == objectClass::OLE)
            setFlag(static_cast<data::OleObject *>(object)->oleFlags, oleFlag::isShown, on);
        else if (classId == objectClass::Picture || classId == objectClass::PaintObject)
            setFlag(static_cast<Picture *>(object)->pictureFlags, pictureFlag::isShown, on);
        else
            continue;
        // The flag is set directly in the record, so the place has to be marked for painting here.
        // Other classes have been skipped before this.
        DamageObjectExtent(*object);
    }
    return 0;
}
// Puts the question that RemoveChosen also asks, for a client that wants to know beforehand.
// Nothing is removed.
int64_t mayRemove(const SelectRequest &request) {
    return MayRemove(request.call, chosenObjects(request));
}

// Messages that only one object can answer.
template<uint16_t message, int withoutObjects = 0>
int64_t toOne(const SelectRequest &request) {
    const Objects objects = selectedObjects(request.thread());
    if (objects.empty()) return withoutObjects;
    if (objects.size() > 1) return 0;
    const SavedContext saved;
    return DispatchSend(request.call, objects.front(), message, request.a, request.b);
}

// Gives its number a row in the table, since a number that isn't there is a fatal error.
int64_t nothing(const SelectRequest &) {
    return 0;
}

// What CDBSENDSELECT does when a command is over. After silent ones the client hears nothing,
// after the other two it gets the new state if there was no status. closesUndo also ends the undo
// record before that, even after a failure.
enum Afterwards : uint8_t { silent, reported, closesUndo };

// One command and the function that carries it out. Several numbers can share a function, which
// then tells them apart by the command in the request.
struct Command {
    uint16_t number;
    int64_t (*run)(const SelectRequest &);
    Afterwards afterwards;
};

// Searched from the top at each call. The first match counts, so a number must not appear twice,
// but the order is free otherwise.
constexpr Command commands[] = {
    {data::command::cut, remove, reported},
    {data::command::copy, copy, silent},
    {data::command::clear, remove, reported},
    {data::command::paste, paste, reported},
    {data::command::selectNone, selectNone, closesUndo},
    {data::command::selectAll, selectAll, closesUndo},
    {data::command::addToSelection, addToSelection, closesUndo},
    {data::command::dropFromSelection, dropFromSelection, closesUndo},
    {data::command::handleHit, ask<objectMessage::handleHit>, silent},
    {data::command::group, group, reported},
    {data::command::ungroup, ungroup, reported},
    {data::command::kindAt, kindAt, silent},
    {data::command::reorder, reorder, reported},
    {data::command::handleRects, drawRects<objectMessage::handleRects, event::handleRects>, silent},
    {data::command::resizeStart, resizeObjects, silent},
    {data::command::resizeStep, resizeObjects, silent},
    {data::command::resizeEnd, resizeObjects, reported},
    {data::command::moveStart, moveObjects, silent},
    {data::command::moveStep, moveObjects, silent},
    {data::command::moveEnd, moveObjects, reported},
    {data::command::buttonDown, toOne<objectMessage::buttonDown>, reported},
    {data::command::selectPage, selectPage, closesUndo},
    {data::command::vertexStep, moveVertex, silent},
    {data::command::vertexEnd, moveVertex, reported},
    {data::command::transform, change<objectMessage::transform>, reported},
    {data::command::vertexRects, drawRects<objectMessage::vertexRects, event::vertexRects>, silent},
    {data::command::vertexHit, ask<objectMessage::vertexHit>, silent},
    {data::command::align, align, reported},
    {data::command::selectInside, selectInside, closesUndo},
    {data::command::idAt, idAt, silent},
    {data::command::selectClass, selectClass, closesUndo},
    {data::command::nothing, nothing, silent},
    {data::command::countClass, countClass, silent},
    {data::command::createFromDescription, insertPicture, reported},
    {data::command::setImageOption, setImageOption, silent},
    {data::command::transformAll, change<objectMessage::transform>, reported},
    {data::command::pasteLink, paste, reported},
    {data::command::duplicate, duplicate, reported},
    {data::command::deleteVertex, change<objectMessage::deleteVertex>, reported},
    {data::command::insertVertex, change<objectMessage::insertVertex>, reported},
    {data::command::addViewer, addViewer, silent},
    {data::command::dropViewer, dropViewer, silent},
    {data::command::addReference, addReference, closesUndo},
    {data::command::dropReference, dropReference, closesUndo},
    {data::command::editGroup, editGroup, reported},
    {data::command::mayRemove, mayRemove, silent},
    {data::command::selectCommand1, toOne<objectMessage::selectCommand1>, silent},
    {data::command::selectCommand2, toOne<objectMessage::selectCommand2>, reported},
    {data::command::selectCommand3, toOne<objectMessage::selectCommand3, 1>, reported},
    {data::command::selectCommand4, toOne<objectMessage::selectCommand4>, reported},
};

// The order matters: the context belongs to this client once it has been entered. A thread that
// shows nothing has no layer to work on and is turned away here, so the functions behind this
// needn't ask.
bool enter(CallRecord &call, Client client) {
    return CdbEnterClient(call, client, ClientKind::any) && context().thread->shows != Thread::Shows::nothing;
}

} // namespace

int64_t CDBSENDSELECT(CallRecord &call, Client client, uint16_t command, MessageValue a, MessageValue b) {
    const auto *const known = std::ranges::find(commands, command, &Command::number);
    // An unknown number is not reported by a status but ends as a fatal error.
    if (known == std::end(commands)) {
        utilities::QUORVANEFATAL(__FILE__, __LINE__);
        return 0;
    }
    if (!enter(call, client)) return 0;
    return runCall(call, [&] {
        const BookUse use(*context().book);
        const LayerPointer kept(context().thread->layer()); // clients may turn the page meanwhile
        // Taken from the layer held above and not from the thread, so it stays with the same
        // record even if the command shows another page.
        const KeepInMemory atWork(kept->record);
        const int64_t answer = known->run({call, client, command, a, b});
        // Closing the undo record, reporting and bringing the screens up to date may change the
        // status. The command's own is noted here and put back at the end.
        const uint8_t status = call.status;
        if (known->afterwards == closesUndo) closeUndoRecord(client);
        if (!status && known->afterwards != silent) reportSelection(client);
        CDBSYNCSCREENS(call, client);
        call.status = status;
        // Some commands stop halfway, such as a drag whose third object fails. The status then
        // makes their answer 0, whatever the objects before had answered.
        return status ? 0 : answer;
    });
}

int64_t CDBGETSELECTPROP(CallRecord &call, Client client, uint16_t property, MessageValue a, MessageValue b) {
    if (!enter(call, client)) return 0;
    // oneObject needs no more than the call and the client, so the command is left 0.
    PageObject *const object = oneObject({call, client, 0, a, b});
    return object ? DispatchGet(call, object, property, a, b) : 0;
}

int64_t CDBSETSELECTPROP(CallRecord &call, Client client, uint16_t property, MessageValue a, MessageValue b) {
    if (!enter(call, client)) return 0;
    const LayerPointer kept(context().thread->layer());
    const KeepInMemory atWork(kept->record);
    // Keeps ids instead of pointers, as setting the property of one object may let scripts remove
    // another.
    const std::vector<uint32_t> ids = idsOf(someObjects({call, client, 0, a, b}));
    if (ids.empty()) return 0;
    {
        // The block ends the group before the client is told, so that the report shows the
        // finished change as what can be undone.
        const UndoGroup group(client);
        // From the front to the back. The index is lowered in the condition, so three objects are
        // visited as 2, 1, 0 without the unsigned number passing below zero.
        for (size_t i = ids.size(); i-- > 0;) {
            PageObject *const object = objectWithId(*kept, ids[i]); // scripts may have run since
            if (!object) continue;
            DispatchSet(call, object, property, a, b);
            // An object without such a property is passed over. A different status ends the
            // command at once; what has been set by then stays, and the group lets it be undone
            // together.
            if (call.status && call.status != status::unknownProperty) return 0;
        }
    }
    CDBSYNCSCREENS(call, client);
    reportSelection(client);
    // Clears what an object without the property may have left. Passing over objects is no
    // failure, so the answer is 1 even if none of them has it.
    call.status = 0;
    return 1;
}

} // namespace engine
