// What all objects on pages do: they come and go, are moved, resized, turned and reshaped.
#include "engine/objects/page_object.h"

#include "data/default-handlers.h"
#include "engine/books/book_file.h"
#include "engine/books/layer_check.h"
#include "engine/clients/clients.h"
#include "engine/display/hit_testing.h"
#include "engine/display/record_styles.h"
#include "engine/engine_start.h"
#include "engine/objects/object_handles.h"
#include "engine/objects/object_points.h"
#include "engine/objects/object_transforms.h"
#include "engine/resources/resource_fields.h"
#include "engine/store/parts.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "utilities/fatal.h"
#include "utilities/units.h"

#include <array>

namespace engine {

using data::PageObject;

namespace {

// Answers the messages that a class of page objects leaves to its base, and has the functions that
// make, place and describe such objects. `moveBy` and `resize` go through `repaint`, where
// `placeObject` sets the new bounds between the two paintings. Vertices are read as page
// coordinates, changed in a copy and stored back whole. Handles travel as a number in the low
// word: `handleHit` and `vertexHit` answer it, and resizing and the vertex messages take it back.
// Errors are left in the call, while side questions use a CallRecord of their own so that they
// cannot disturb it.
constexpr uint8_t movedOrResized = change::picture | change::fields;

// Changes the object between painting over where it was and as it is now.
template<class Change>
void repaint(ObjectRequest object, uint8_t changes, Change change) {
    // The old extent has to be damaged before `change` runs, as afterwards the record no longer
    // says where the object was. Hidden objects are changed without painting, but their record is
    // touched all the same.
    const bool visible = object->displayFlags & displayFlag::visible;
    if (visible) DamageObjectExtent(*object);
    change();
    if (visible) DamageObject(*object, changes);
    OBJTOUCH(object.record);
}

// ---- The end ----

void destroy(ObjectRequest object) {
    unlockStyles(RecordStyles(object.record));
    // Older ones end before the shared script.
    constexpr uint32_t oldSize = offsetof(data::DragDrop, sharedScriptType);
    // Asking for no more than the old size lets short records through, too. That is why the shared
    // script may be touched only after the version has said that it is there: in an older record
    // it would lie past the end.
    if (auto *const settings =
            reinterpret_cast<data::DragDrop *>(nearRecord(object.record, object->dragDrop.offset, oldSize))) {
        releaseField(object.record, settings->dragImageType, settings->dragImage);
        releaseField(object.record, settings->noDropImageType, settings->noDropImage);
        if (settings->version > 1)
            releaseField(object.record, resourceType::sharedScript, settings->sharedScript);
    }
    // The settings above are released first, since they could no longer be read once the parts are
    // freed.
    object.passOn();
    FreeParts(object.record);
}

// ---- Moving and resizing ----

void moveBy(ObjectRequest object, int16_t dx, int16_t dy) {
    repaint(object, movedOrResized, [&] { placeObject(*object, moved(onPage(object->bounds), dx, dy)); });
}

// The handle that is held stands in the low word of b; the high word is the sender's, and comes back.
MessageValue resize(ObjectRequest object, PagePoint by, MessageValue held, bool centred) {
    const PageRect reference = referenceOf(*object);
    const bool isFlat = hasVertexList(*object);
    // An object with vertices that has no width cannot be stretched sideways, as there is nothing
    // to scale, so that part of the step is dropped. A vertical line pulled by (50, 30) gets (0,
    // 30).
    const int dx = isFlat && reference.width() == 0 ? 0 : by.x,
              dy = isFlat && reference.height() == 0 ? 0 : by.y;
    int handle = held.lo();
    repaint(object, movedOrResized, [&] {
        PageRect bounds = onPage(object->bounds);
        // The handle is taken from what the resizing answers, not from what was held, and the
        // sender has to go on with that one in its next step.
        handle = centred ? ResizeSymmetric(*object, handle, dx, dy, bounds)
                         : ResizeByHandle(*object, handle, dx, dy, bounds, ObjectLineWidth(*object));
        placeObject(*object, bounds);
    });
    return pack(handle, held.hi());
}

// While an object is drawn with the mouse, the first step makes its first two points, and all others move the
// last one. A Polygon has its own way (polygons.cpp).
bool isDrawnByPoints(PageObject &object) {
    return hasVertexList(object) && classOf(&object) != objectClass::Polygon;
}

// For objects drawn by points `centred` makes no difference; the others are resized by the held
// handle. The bounds give the start: from (100, 100, 100, 100) and a step of (30, 20) come the
// points (100, 100) and (130, 120). With fewer than two points nothing changes and `held` goes
// back.
template<bool centred>
MessageValue dragStart(ObjectRequest object, PagePoint by, MessageValue held) {
    if (!isDrawnByPoints(*object)) return resize(object, by, held, centred);
    const PageRect bounds = onPage(object->bounds);
    std::vector<PagePoint> points = VerticesToPage(*object);
    if (points.size() < 2) return held;
    points[0] = {bounds.left, bounds.top};
    points[1] = {bounds.right + by.x, bounds.bottom + by.y};
    storePoints(*object, points);
    return held;
}

// Here `by` counts from the step before, since it is added to where the last point is now: (130,
// 120) and a step of (5, -10) give (135, 110). Sending the same step twice would move the point
// twice.
template<bool centred>
MessageValue dragStep(ObjectRequest object, PagePoint by, MessageValue held) {
    if (!isDrawnByPoints(*object)) return resize(object, by, held, centred);
    std::vector<PagePoint> points = VerticesToPage(*object);
    if (points.empty()) return held;
    points.back() = points.back() + by;
    storePoints(*object, points);
    return held;
}

// Resizes even the objects that are drawn by points, where `dragStep` would move the last point
// instead.
MessageValue dragHandle(ObjectRequest object, PagePoint by, MessageValue held) {
    return resize(object, by, held, false);
}

// A parent that is a group is left out here, though `moveEnd` tells groups, too. The parent gets
// the final bounds in two packed values, left and top first.
void dragEnd(ObjectRequest object) {
    std::byte *const parent = holderOf(*object);
    if (parent && classOf(parent) != objectClass::Group)
        DispatchSend(object.call, parent, objectMessage::memberChanged,
                     pack(object->bounds.left, object->bounds.top),
                     pack(object->bounds.right, object->bounds.bottom));
}
void moveEnd(ObjectRequest object) {
    if (std::byte *const parent = holderOf(*object))
        DispatchSend(object.call, parent, objectMessage::memberMoveEnd, placeOf(*object), object.a);
}

int transform(ObjectRequest object, uint16_t how) {
    // The number is unsigned, so this one comparison keeps the cast below within the known
    // transforms.
    if (how >= transforms) return object.fail(status::valueNotAllowed);
    const auto transform = static_cast<Transform>(how);
    if (hasOwnPoints(*object)) return TransformPoints(object.call, *object, transform);
    // An object without points of its own has nothing but its bounds to turn. Without a swap of
    // the axes there is nothing to do, and the answer is 0.
    if (!swapsAxes(transform)) return 0;
    const data::StoredRectangle turned = stored(transformed(transform, onPage(object->bounds)));
    // Set as a property and not by `placeObject`, so that `setBounds` and `setAndPaint` follow,
    // unless a class has a setter of its own: the object is painted again and its group is told.
    DispatchSet(object.call, object.record, property::bounds, pack(turned.left, turned.top),
                pack(turned.right, turned.bottom));
    return 1;
}

// A list of 4, the number of coordinates, and these.
int boundsFromList(ObjectRequest object, MessageValue, Value list) {
    CallRecord &call = object.call;
    const TryOnly trying(call);
    const auto number = [&](uint32_t index) {
        return VALUEASC<int32_t>(call, constraintType::long_, STACKELEMENT(call, list, index));
    };
    const auto kind = number(0), count = number(1);
    // The count is checked before the loop, since it also limits the writes into `sides`. A number
    // that cannot be read ends the call here as well.
    if (kind != 4 || !count || *count < 0 || *count > 4) return object.fail(status::generalFailure);
    // Sides that the list does not give keep their present value. With bounds of (10, 20, 300,
    // 400) the list 4, 2, 50, 60 gives (50, 60, 300, 400).
    std::array<int, 4> sides{object->bounds.left, object->bounds.top, object->bounds.right,
                             object->bounds.bottom};
    for (int i = 0; i < *count; ++i) {
        const auto side = number(static_cast<uint32_t>(i + 2));
        if (!side) return object.fail(status::generalFailure);
        sides[static_cast<size_t>(i)] = stored(*side);
    }
    DispatchSet(call, object.record, property::bounds, pack(sides[0], sides[1]), pack(sides[2], sides[3]));
    return call.status == 0;
}

// ---- Handles ----

std::vector<PageRect> handlesAround(std::span<const PagePoint> points) {
    // The lengths are pixels in page units, so handles keep their size on the screen. Two pixels
    // before the point and three after it put the point in the middle of five, as `PtInRect`
    // leaves out the right and bottom edges.
    const DisplayMetrics &display = displayMetrics();
    std::vector<PageRect> handles;
    for (const PagePoint point : points)
        handles.push_back({point.x - display.twoPixelsX, point.y - display.twoPixelsY,
                           point.x + display.threePixelsX, point.y + display.threePixelsY});
    return handles;
}

// Which handle is hit stands in the low word. The other one is never 0, so that handle 0 counts, too.
int64_t hitHandle(ObjectRequest object, std::span<const PageRect> handles, PagePoint point, ObjectHit *hit) {
    // The first match wins: where the handles of a small object overlap, the one that stands
    // earlier in the list is taken.
    const auto found = std::ranges::find_if(
        handles, [&](const PageRect &handle) { return platform::PtInRect(handle, point); });
    if (found == handles.end()) return 0;
    // Filled in after a hit; after a miss the sender's `hit` stays as it was.
    if (hit) hit->object = {classOf(object.record), object->id}, hit->bounds = onPage(object->bounds);
    return pack(static_cast<int>(found - handles.begin()), placeOf(*object));
}

// The order of the eight points gives a handle its number, row by row: 0 is top left, 3 is the
// middle of the left side, 7 is bottom right. `handleHit` answers with this number, so the order
// must stay. A side from 100 to 301 has its middle at 100 + 201 / 2 = 200.
std::vector<PageRect> handleRects(ObjectRequest object) {
    const PageRect bounds = onPage(object->bounds);
    const int x = bounds.left + bounds.width() / 2, y = bounds.top + bounds.height() / 2;
    const PagePoint points[] = {{bounds.left, bounds.top},  {x, bounds.top},
                                {bounds.right, bounds.top}, {bounds.left, y},
                                {bounds.right, y},          {bounds.left, bounds.bottom},
                                {x, bounds.bottom},         {bounds.right, bounds.bottom}};
    return handlesAround(points);
}
int64_t handleHit(ObjectRequest object, PagePoint point, ObjectHit *hit) {
    return hitHandle(object, handleRects(object), point, hit);
}

// The handles stand in the order of the points, so the number that `vertexHit` answers is the
// index that `setVertex`, `insertVertex` and `deleteVertex` take.
std::vector<PageRect> vertexRects(ObjectRequest object) {
    return handlesAround(VerticesToPage(*object));
}
int64_t vertexHit(ObjectRequest object, PagePoint point, ObjectHit *hit) {
    return hitHandle(object, vertexRects(object), point, hit);
}

// ---- Vertices ----

MessageValue setVertex(ObjectRequest object, PagePoint point, MessageValue index) {
    if (!hasOwnPoints(*object)) return 0;
    // Success gives the index back as it came. For vertex 0 the high word must not be 0, or the
    // answer would look like a failure; in what `vertexHit` answers it is not.
    return SetVertex(object.call, *object, index.lo(), point) ? index : MessageValue(0);
}

// Appending, inserting and deleting all come through here, so the limit is checked before the
// object is touched. A list of 513 points passes; one of 514 fails, and the object keeps its old
// points.
bool replaceVertices(ObjectRequest object, const std::vector<PagePoint> &points) {
    constexpr size_t most = 513;
    if (points.size() > most) return object.fail(status::numberOutOfRange);
    return ReplaceVertices(object.call, *object, points);
}

// The new point lies on the old end. For what is drawn by points, the next `dragStep` moves the
// new one and leaves the old end in place.
void appendVertex(ObjectRequest object) {
    std::vector<PagePoint> points = VerticesToPage(*object);
    if (!hasVertexList(*object) || points.empty()) return;
    points.push_back(points.back());
    replaceVertices(object, points);
}

// Between the points of a curve there are others that pull it: they come and go with them.
MessageValue insertVertex(ObjectRequest object, MessageValue, MessageValue after) {
    std::vector<PagePoint> points = VerticesToPage(*object);
    if (!hasVertexList(*object)) return 0;
    // This also catches an empty list, since no index is below a size of 0.
    if (after.lo() >= points.size()) return object.fail(status::numberOutOfRange);
    const PagePoint point = points[after.lo()];
    // Inside a curve two points come at once, after its last point a single one. With a point at
    // (100, 100), index 0 of 3, the new ones are (190, 100) and (370, 100), at places 1 and 2.
    const bool isPair = classOf(object.record) == objectClass::Curve && after.lo() + 1u < points.size();
    const auto place = points.begin() + after.lo() + 1;
    if (isPair)
        points.insert(place, {point + PagePoint{90, 0}, point + PagePoint{270, 0}});
    else
        points.insert(place, point + PagePoint{90, 0});
    if (!replaceVertices(object, points)) return 0;
    // The new vertex becomes the one that is held; of a pair it is the first.
    return pack(after.lo() + 1, after.hi());
}

MessageValue deleteVertex(ObjectRequest object, MessageValue, MessageValue index) {
    std::vector<PagePoint> points = VerticesToPage(*object);
    if (!hasVertexList(*object)) return 0;
    if (index.lo() >= points.size()) return object.fail(status::numberOutOfRange);
    const uint16_t classId = classOf(object.record);
    const bool isClosed = classId == objectClass::Polygon || classId == objectClass::IrregularPolygon;
    // With the fewest points that the shape can have, the vertex stays. The index comes back as
    // after a deletion, with no error.
    if (points.size() <= (isClosed ? 3 : 2)) return index;
    const bool isPair = classId == objectClass::Curve && index.lo() + 1u < points.size() && points.size() > 3;
    // Clearing the lowest bit starts the pair at an even place: of five points, index 2 and index
    // 3 both take away places 2 and 3. As the test above asks for another point after the index,
    // the pair cannot run past the end. Of three points a single one goes, so that two are left.
    const auto first = points.begin() + (isPair ? index.lo() & ~1 : index.lo());
    points.erase(first, first + (isPair ? 2 : 1));
    return replaceVertices(object, points) ? index : MessageValue(0);
}

// ---- The rest ----

// Comes when the page is shown for the first time, and `unrealize` when it leaves memory. An object that is
// made in between gets on without pen and brush of its own.
void realize(ObjectRequest object, uint16_t flags) {
    constexpr uint16_t forView = 2;
    // Cleared whatever the flags say; the styles follow only when the page is realized for a view.
    setFlag(object->objectFlags, objectFlag::prepared, false);
    if (!(flags & forView)) return;
    const RecordStyles styles(object.record);
    // Unlocked first, so that a second `realize` without an `unrealize` in between does not hold
    // the same styles twice.
    unlockStyles(styles);
    lockStyles(object.call, styles);
}
void unrealize(PageObject &object) {
    unlockStyles(RecordStyles(&object));
}
int displayChanged(PageObject &object) {
    if (isPainted(object)) DamageObjectExtent(object);
    return 1;
}

// The instance with the focus is told; without one the click goes no further.
void click(ObjectRequest object) {
    if (const Client focused = instanceWithFocus())
        sendScriptMessage(focused, data::message::ButtonClick, object.record, object.a, object.b);
}
void mnemonic(ObjectRequest object) {
    if (const Client focused = instanceWithFocus())
        sendScriptMessage(focused, data::message::KeyMnemonic, object.record, -1, 0);
}

// Hidden objects keep quiet here. `setVisible` calls `sendObjectState` directly, as the news that
// an object has been hidden would otherwise stop at this test.
void stateEvent(PageObject &object, uint16_t state) {
    if (object.displayFlags & displayFlag::visible) sendObjectState(object, state);
}

// Stands for a message that has no common answer: a class that expects it must bring its own.
int refused(ObjectRequest object) {
    return object.fail(status::generalFailure);
}
// The class has to answer `pointInObject` itself, as nothing here knows its shape. A message that
// arrives here has found no such answer and ends in a fatal error.
int impossible(const PageObject &) {
    utilities::QUORVANEFATAL(__FILE__, __LINE__);
    return 1;
}
template<int answer>
int always(const PageObject &) {
    return answer;
}

// Hotwords use these, too, so nothing that needs bounds belongs in this table.
constexpr MessageAnswer commonMessages[] = {
    answer<objectMessage::destroy, destroy>,
    answer<objectMessage::buttonDown, always<1>>,
    answer<objectMessage::click, click>,
};

// Both messages that set a vertex share `setVertex`, and the centred drags differ from the plain
// ones by a template argument alone.
constexpr MessageAnswer messages[] = {
    answer<objectMessage::handleHit, handleHit>,
    answer<objectMessage::moveBy, moveBy>,
    answer<objectMessage::realize, realize>,
    answer<objectMessage::unrealize, unrealize>,
    answer<objectMessage::handleRects, handleRects>,
    answer<objectMessage::dragStart, dragStart<false>>,
    answer<objectMessage::dragStep, dragStep<false>>,
    answer<objectMessage::dragStartCentred, dragStart<true>>,
    answer<objectMessage::dragStepCentred, dragStep<true>>,
    answer<objectMessage::dragHandle, dragHandle>,
    answer<objectMessage::appendVertex, appendVertex>,
    answer<objectMessage::dragEnd, dragEnd>,
    answer<objectMessage::setVertexStep, setVertex>,
    answer<objectMessage::setVertexEnd, setVertex>,
    answer<objectMessage::vertexRects, vertexRects>,
    answer<objectMessage::vertexHit, vertexHit>,
    answer<objectMessage::deleteVertex, deleteVertex>,
    answer<objectMessage::insertVertex, insertVertex>,
    answer<objectMessage::boundsFromList, boundsFromList>,
    answer<objectMessage::transform, transform>,
    answer<objectMessage::moveEnd, moveEnd>,
    answer<objectMessage::pointInObject, impossible>,
    answer<objectMessage::prepareColors, refused>,
    answer<objectMessage::displayChanged, displayChanged>,
    answer<objectMessage::mnemonic, mnemonic>,
    answer<objectMessage::selectCommand1, always<0>>,
    answer<objectMessage::selectCommand2, always<0>>,
    answer<objectMessage::selectCommand3, always<1>>,
    answer<objectMessage::mayRemove, always<1>>,
    answer<objectMessage::stateEvent, stateEvent>,
};

} // namespace

// Messages and properties make one chain: `pageObjectClass`, `pageObjectProperties`,
// `commonObjectClass`, `commonObjectProperties`, then `bookObjectClass`. With `constinit` the
// links stand before any code runs, whatever the order in which the files are initialized.
constinit const ClassProcedures commonObjectClass{&commonObjectProperties, commonMessages, {}};
constinit const ClassProcedures pageObjectClass{&pageObjectProperties, messages, {}};

// ---- For all classes of page objects ----

PageObject *NewPageObjectRecord(CallRecord &call, std::byte *layer, uint16_t classId) {
    const BookFile *const book = bookOfObject(layer);
    const ClassRow *const row = book && book->classes ? book->classes->row(classId) : nullptr;
    // An unknown class, or one that is not drawn, gives `noClass`; one that stands in the table
    // without procedures gives `notAvailable`.
    if (!row || !row->is(classMark::drawn)) return fail(call, status::noClass), nullptr;
    if (!row->procedures) return fail(call, status::notAvailable), nullptr;
    const Near<PageObject> place(OBJNEWNEAR(call, layer, row->size, classId).offset);
    PageObject *const object = place ? nearRecord(layer, place) : nullptr;
    if (!object) return nullptr;
    object->displayFlags = displayFlag::visible;
    object->parent.offset = OBJOPTOOH(call, layer).offset;
    // Lines of text are kept by the id, so it has one before it gets any words.
    object->id = static_cast<uint32_t>(DispatchSend(call, layer, objectMessage::nextId));
    const bool wantsPoints = hasVertexList(*object) && classId != objectClass::Polygon;
    // Two points are what `dragStart` needs, which gives up with fewer. The status is asked first,
    // so no points are stored after `nextId` has failed.
    if (!call.status && (!wantsPoints || ReplaceVertices(call, *object, std::array<PagePoint, 2>{})))
        return object;
    // Freeing goes through a CallRecord of its own, so that `call` keeps the status of what went
    // wrong.
    CallRecord own;
    OBJFREENEAR(own, layer, place);
    return nullptr;
}

void placeObject(PageObject &object, PageRect bounds) {
    utilities::ORIENTRECT(bounds);
    // The points of a line are carried over from the old bounds to the new, so the old ones must
    // be read before they are overwritten.
    const PageRect before = onPage(object.bounds);
    object.bounds = stored(bounds);
    if (classOf(&object) == objectClass::Line) {
        LinePointsFollowBounds(static_cast<data::Line &>(object), before);
    } else if (classOf(&object) == objectClass::RoundedRectangle) {
        auto &rectangle = static_cast<data::RoundedRectangle &>(object);
        // A third of the shorter side goes to both measures: 900 by 600 gives corners of 200 by
        // 200.
        rectangle.cornerWidth = rectangle.cornerHeight =
            stored(std::min(bounds.width(), bounds.height()) / 3);
    }
}

// Asks the object alone: a hidden group around it does not count here. `ParentChainVisible`
// answers for what lies above.
bool isPainted(const PageObject &object) {
    return object.displayFlags & displayFlag::visible && classFacts(&object).is(classMark::drawn);
}

std::byte *holderOf(const PageObject &object) {
    return object.parent ? nearRecord(&object, object.parent.offset, sizeof(PageObject)) : nullptr;
}

bool ParentChainVisible(const PageObject &object) {
    const std::byte *holder = holderOf(object);
    // Climbs until a holder is of a class that is not drawn, which is the page or background. The
    // limit stops a chain that runs in a circle; this counts as hidden, and so does a chain that
    // breaks off. The object's own flag is not looked at.
    for (int depth = 0; holder && depth <= mostGroups; ++depth) {
        if (!classFacts(holder).is(classMark::drawn)) return true;
        const auto &group = *reinterpret_cast<const PageObject *>(holder);
        if (!(group.displayFlags & displayFlag::visible)) return false;
        holder = holderOf(group);
    }
    return false;
}

uint16_t placeOf(const PageObject &object) {
    // With a CallRecord of its own, the question leaves the status of a call that is under way
    // alone.
    CallRecord own;
    return OBJOPTOOH(own, &object).offset;
}

ObjectStateEvent objectState(std::byte *object, std::byte *owner, uint16_t state) {
    CallRecord own;
    // Ids come through the property and not from a field, as the record can also be a page, a
    // viewer or a book object that is no PageObject.
    const auto idOf = [&](std::byte *record) {
        return static_cast<uint32_t>(DispatchGet(own, record, property::idNumber));
    };
    const uint16_t ownerClass = classOf(owner);
    const bool isOnLayer = ownerClass == objectClass::Page || ownerClass == objectClass::Background;
    // For a button in a group on a page, `layerId` is the page's and `parentId` the group's. If no
    // holder is found, the owner takes its place. Where the owner is a book, both ids are 0 and
    // the parent's name stays empty.
    std::byte *const holder = isOnLayer ? holderOf(*reinterpret_cast<const PageObject *>(object)) : nullptr;
    std::byte *const parent = holder ? holder : owner;
    ObjectStateEvent event{.classId = classOf(object),
                           .id = idOf(object),
                           .layerId = isOnLayer ? idOf(owner) : 0,
                           .onBackground = ownerClass == objectClass::Background,
                           .parentClass = classOf(parent),
                           .parentId = isOnLayer ? idOf(parent) : 0,
                           .state = state};
    DispatchGet(own, object, property::name, &event.name);
    if (isOnLayer) DispatchGet(own, parent, property::name, &event.parentName);
    return event;
}

void sendObjectState(PageObject &object, uint16_t state) {
    constexpr uint16_t shownOrHidden = 4;
    const Instance *const instance = context().instance;
    const BookFile *const book = bookOfObject(&object);
    // These tests come before ids and names are gathered, so a change of state costs little when
    // the instance does not want to know.
    if (!instance || !instance->wantsObjectStates || !book || !holderOf(object)) return;
    CallRecord own;
    ObjectStateEvent event =
        objectState(reinterpret_cast<std::byte *>(&object), OBJPRINCIPALOO(own, &object), state);
    CdbNotifyBookViews(*book, event::objectState, shownOrHidden, &event);
}

} // namespace engine
