// The properties that all objects on pages have.
#include "engine/objects/page_object.h"

#include "engine/books/book_file.h"
#include "engine/classes/near_text.h"
#include "engine/clients/clients.h"
#include "engine/display/painting.h"
#include "engine/display/record_styles.h"
#include "engine/editing/focus.h"
#include "engine/editing/selection.h"
#include "engine/objects/object_list.h"
#include "engine/objects/object_points.h"
#include "engine/resources/resource_fields.h"
#include "engine/scripts/handler_cache.h"
#include "engine/scripts/notify_tables.h"
#include "engine/values/lists.h"

namespace engine {
namespace {

using data::DragDrop, data::PageObject;

// Reads and sets the place, points, styles, visibility, names and drag settings of objects. A
// setter changes the record and answers with bits of `change`; `setAndPaint`, which `shows` wraps
// around it, then paints the object again if it was painted before and the call has no error.
// Setters entered with `has` go without this, so `setVisible` and `setReaderVisible` see to the
// painting themselves. The drag settings lie in a record of their own, which is made by the first
// setter that needs it.
constexpr uint8_t movedOrResized = change::picture | change::fields;

// ---- Place and size ----

uint8_t moveTo(ObjectRequest object, const PageRect &bounds, bool tellGroup) {
    // The old extent is damaged while the bounds still say where it is; the new one follows in
    // `setAndPaint`, by the changes answered here. The group is told last, so that it finds the
    // new bounds.
    DamageObjectExtent(*object);
    placeObject(*object, bounds);
    if (tellGroup) tellGroupOf(*object);
    return movedOrResized;
}

// The corners may come in either order, since `placeObject` puts the sides right.
uint8_t setBounds(ObjectRequest object, PagePoint topLeft, PagePoint bottomRight) {
    return moveTo(object, {topLeft.x, topLeft.y, bottomRight.x, bottomRight.y}, true);
}
// For the group itself, when it has been resized.
uint8_t setBoundsNoNotify(ObjectRequest object, PagePoint topLeft, PagePoint bottomRight) {
    return moveTo(object, {topLeft.x, topLeft.y, bottomRight.x, bottomRight.y}, false);
}

PagePoint position(const PageObject &object) {
    return {object.bounds.left, object.bounds.top};
}
uint8_t setPosition(ObjectRequest object, PagePoint position) {
    const PageRect bounds = onPage(object->bounds);
    // Moving by the difference keeps the size: (100, 100, 300, 200) set to (150, 120) moves by
    // (50, 20) and becomes (150, 120, 350, 220).
    return moveTo(object, moved(bounds, position.x - bounds.left, position.y - bounds.top), true);
}

PagePoint size(const PageObject &object) {
    const PageRect bounds = onPage(object.bounds);
    // Sides have 16 bits, but the distance between them can need more: from -20000 to 20000 it is
    // 40000. `stored` brings it back into range.
    return {stored(bounds.width()), stored(bounds.height())};
}
uint8_t setSize(ObjectRequest object, int16_t width, int16_t height) {
    const PageRect bounds = onPage(object->bounds);
    // The top left corner stays unless a size is negative: from left 300 a width of -100 leads to
    // 200, and once the sides are put in order the object lies from 200 to 300.
    return moveTo(object, {bounds.left, bounds.top, bounds.left + width, bounds.top + height}, true);
}

// ---- Points ----

size_t npoints(PageObject &object) {
    return PointStoreOf(object).size();
}

// Objects without a vertex list do not have this property, while `npoints` gives a number for
// them, too.
int polysides(ObjectRequest object) {
    return hasVertexList(*object) ? static_cast<int>(npoints(*object)) : object.fail(status::unknownProperty);
}

// The list is flat, x before y: the points (1, 2) and (3, 4) become 1, 2, 3, 4.
Value vertices(ObjectRequest object) {
    std::vector<Value> coordinates;
    for (const PagePoint point : VerticesToPage(*object))
        coordinates.insert(coordinates.end(), {Value::integer(point.x), Value::integer(point.y)});
    return ValuesToList(object.call, coordinates);
}
uint8_t setVertices(ObjectRequest object, const PagePoint *points, uint16_t count) {
    constexpr int most = 511;
    if (!hasOwnPoints(*object)) return object.fail(status::unknownProperty);
    // More than 511 points are refused, unless the object has just as many now: inserting can
    // bring it to 513, and a list that was read from it can then be set again.
    if (!points || (count > most && count != npoints(*object))) return object.fail(status::numberOutOfRange);
    ReplaceVertices(object.call, *object, {points, count});
    return change::fields;
}

PagePoint vertexAt(ObjectRequest object, uint16_t index) {
    const std::vector<PagePoint> points = VerticesToPage(*object);
    // An index past the end and an object without points of its own give different errors, so the
    // second question is asked again below.
    if (hasOwnPoints(*object) && index < points.size()) return points[index];
    object.fail(hasOwnPoints(*object) ? status::numberOutOfRange : status::unknownProperty);
    return {};
}
bool setVertexAt(ObjectRequest object, PagePoint point, uint16_t index) {
    if (!hasOwnPoints(*object)) return object.fail(status::unknownProperty);
    return SetVertex(object.call, *object, index, point);
}

// ---- Styles ----

int linestyle(ObjectRequest object) {
    const RecordStyles styles(object.record);
    // A null `penIndex` means that the record has no place for a pen, and the property is then
    // unknown to it.
    return styles.penIndex ? styles.get().penIndex : object.fail(status::unknownProperty);
}
uint8_t setLinestyle(ObjectRequest object, uint16_t penIndex) {
    const RecordStyles styles(object.record);
    if (!styles.penIndex) return object.fail(status::unknownProperty);
    // Done before the pen changes, since a thinner line would no longer cover the edges of the old
    // one.
    if (isPainted(*object)) DamageObjectExtent(*object); // a wider line takes more room
    // Pen and pattern are set together, so the pattern goes back in as it was; `setPattern` does
    // the same with the pen.
    SetObjectPenAndPattern(object.call, object.record, penIndex, styles.get().pattern);
    return change::fields;
}

int pattern(ObjectRequest object) {
    const RecordStyles styles(object.record);
    return styles.pattern ? styles.get().pattern : object.fail(status::unknownProperty);
}
uint8_t setPattern(ObjectRequest object, uint16_t pattern) {
    const RecordStyles styles(object.record);
    if (!styles.pattern) return object.fail(status::unknownProperty);
    SetObjectPenAndPattern(object.call, object.record, styles.get().penIndex, pattern);
    // Without a filling, what lies below comes to light.
    return pattern == fillPattern::none ? change::fields : change::fields | change::picture;
}

// One setter serves four properties: `fillColor` and `rgbFill` share a field, and so do
// `strokecolor` and `rgbStroke`.
template<bool isStroke>
uint8_t setColor(ObjectRequest object, uint32_t color) {
    SetObjectColor(object.call, object.record, color, isStroke);
    return change::picture;
}

template<uint8_t flag>
bool hasFlag(const PageObject &object) {
    return object.displayFlags & flag;
}

uint8_t setTransparent(PageObject &object, bool transparent) {
    setFlag(object.displayFlags, displayFlag::transparent, transparent);
    // The 0 does not keep the object from being painted: `setAndPaint` damages what was painted
    // before, whatever the bits are.
    return transparent ? 0 : change::picture;
}
uint8_t setUseWindowsColors(PageObject &object, bool on) {
    if (hasFlag<displayFlag::windowsColors>(object) == on) return 0;
    setFlag(object.displayFlags, displayFlag::windowsColors, on);
    return change::picture;
}

// ---- Whether it is seen ----

uint8_t setDrawdirect(ObjectRequest object, bool direct) {
    // The views are told even when the flag has this value already. Without a book the flag is set
    // all the same.
    if (const BookFile *book = bookOfObject(object.record))
        CdbNotifyBookViews(*book, event::objectsRestacked);
    setFlag(object->displayFlags, displayFlag::direct, direct);
    return change::directness | change::fields;
}

// The flag is kept the other way round, so an object with no flags set can be seen by readers.
bool readerVisible(const PageObject &object) {
    return !(object.objectFlags & objectFlag::hiddenFromReaders);
}
bool setReaderVisible(ObjectRequest object, bool visible) {
    if (readerVisible(*object) == visible) return false;
    setFlag(object->objectFlags, objectFlag::hiddenFromReaders, !visible);
    // Painted here, as this property does not go through `setAndPaint`. An object that is hidden
    // altogether needs no painting, whatever readers may see.
    if (isPainted(*object)) DamageChangedObject(*object, visible ? change::picture : 0);
    if (!visible) RefreshFocusOfObject(object.record);
    return true;
}

// `setAndPaint` would not do for this: it asks before the change whether the object is painted,
// and one that is about to be shown is not. So the flag is set first and the damage follows here.
bool setVisible(ObjectRequest object, bool visible) {
    if (hasFlag<displayFlag::visible>(*object) == visible) return false;
    setFlag(object->displayFlags, displayFlag::visible, visible);
    DamageChangedObject(*object, visible ? change::picture | change::fields | change::lists
                                         : change::fields | change::lists);
    // Inside a hidden group nothing changes for whoever looks at the page, so no state is sent.
    if (ParentChainVisible(*object)) sendObjectState(*object, visible);
    // What is hidden must not stay selected, and the focus has to be looked at again, as it could
    // be on this object.
    if (!visible) deselectEverywhere(object.record), RefreshFocusOfObject(object.record);
    return true;
}

// ---- Names and places in lists ----

std::string_view name(const PageObject &object) {
    return nearText(&object, object.name);
}
bool setName(ObjectRequest object, std::string_view name) {
    // Counted before the name is stored, so the number goes up even if that fails.
    ++nameChanges();
    return setNearText(object.call, object.record, object->name, name);
}

uint16_t classIdOf(const std::byte &object) {
    return classOf(&object);
}

// The parent knows the order of what it holds.
int layer(ObjectRequest object) {
    std::byte *const parent = holderOf(*object);
    return parent
               ? static_cast<int>(DispatchSend(object.call, parent, objectMessage::indexOf, placeOf(*object)))
               : 0;
}
uint8_t setLayer(ObjectRequest object, uint16_t index) {
    // Without a parent nothing is moved, just as `layer` answers 0 then. The parent does the
    // sorting; the painting follows from the changes answered here.
    if (std::byte *const parent = holderOf(*object))
        DispatchSend(object.call, parent, objectMessage::moveToIndex, placeOf(*object), index);
    return change::order | change::fields;
}

// ---- Dragging by readers, and what the object shares ----

// Older records lack the shared script.
data::DragDrop *DragDropRecordOf(ObjectRequest object, bool make) {
    constexpr uint8_t version = 2;
    constexpr uint32_t oldSize = 10;
    // Readers do not make a record: they get null and answer with a default. Setters ask for one,
    // and a new one has the present version from the start.
    if (!object->dragDrop && make) {
        object->dragDrop.offset = OBJNEWNEAR(object.call, object.record, sizeof(data::DragDrop)).offset;
        if (data::DragDrop *const made = nearRecord(object.record, object->dragDrop)) made->version = version;
    }
    // Asks for just the old size, so that records of either length are found. A reader can thus
    // get a short one and must look at the version before it touches the shared script.
    auto *found =
        reinterpret_cast<data::DragDrop *>(nearRecord(object.record, object->dragDrop.offset, oldSize));
    if (!found || found->version >= version || !make) return found;
    // Growing can move the record, so the offset is stored and the pointer fetched anew. If there
    // is no room, the object keeps its old offset and the setter gets null.
    const Near<void> grown =
        OBJREALLOCNEAR(object.call, object.record, object->dragDrop, sizeof(data::DragDrop));
    if (!grown) return nullptr;
    object->dragDrop.offset = grown.offset;
    found = nearRecord(object.record, object->dragDrop);
    // Raised once the room is there, since a version above 1 promises a shared script to
    // `sharedScript` and to `destroy`.
    found->version = version;
    return found;
}

template<uint8_t flag>
bool dragFlag(ObjectRequest object) {
    const data::DragDrop *const record = DragDropRecordOf(object, false);
    // An object without a record has both flags off.
    return record && record->flags & flag;
}
template<uint8_t flag>
bool setDragFlag(ObjectRequest object, bool on) {
    // Even switching a flag off makes the record. The answer is false when there was no room for
    // it.
    data::DragDrop *const record = DragDropRecordOf(object, true);
    if (record) setFlag(record->flags, flag, on);
    return record;
}

// The two arguments name members that belong together, the type of a resource and the reference to
// it, so `dragImage` and `noDropImage` share this code.
template<auto type, auto field>
Value image(ObjectRequest object) {
    const data::DragDrop *const record = DragDropRecordOf(object, false);
    return record ? ResourceRefValue(object, record->*type, record->*field) : nullValue;
}
template<auto type, auto field>
bool setImage(ObjectRequest object, Value value) {
    data::DragDrop *const record = DragDropRecordOf(object, true);
    return record && resolveGraphic(object, record->*type, record->*field, value);
}

Value sharedScript(ObjectRequest object) {
    const data::DragDrop *const record = DragDropRecordOf(object, false);
    return record && record->version > 1
               ? ResourceRefValue(object, resourceType::sharedScript, record->sharedScript)
               : nullValue;
}
bool setSharedScript(ObjectRequest object, Value value) {
    data::DragDrop *const record = DragDropRecordOf(object, true);
    if (!record || !ResolveResourceReference(object, resourceType::sharedScript, record->sharedScript, value))
        return false;
    // The type follows the reference: once that is cleared, the type is 0 as well.
    record->sharedScriptType = record->sharedScript ? resourceType::sharedScript : uint16_t{0};
    // Handlers in the cache may come from the script that was there before, so it is emptied, and
    // the notify entries are registered anew. Both wait until the new reference stands in the
    // record.
    HCACHEPURGE();
    return NotifyEntriesRegister(object.call, object.record);
}

// ---- For the engine itself ----

uint16_t parentOffset(const PageObject &object) {
    return object.parent.offset;
}
platform::Bitmap objectBitmap(ObjectRequest object) {
    return pictureOfObject(object.call, *object);
}
// Answers for classes that have nothing of their own under these properties, so that asking gives
// 0, or `nullValue` from the function below, and no error.
int zero(const PageObject &) {
    return 0;
}
Value null(const PageObject &) {
    return nullValue;
}

// Hotwords have these as well, so nothing here may need a place on the page. No entry goes through
// `setAndPaint`: setting a name or a drag image paints nothing.
constexpr PropertyAccess commonProperties[] = {
    has<property::idNumber, &PageObject::id>,
    has<property::name, name, setName>,
    has<property::object2, classIdOf>,
    has<property::defaultAllowDrag, dragFlag<1>, setDragFlag<1>>,
    has<property::defaultAllowDrop, dragFlag<2>, setDragFlag<2>>,
    has<property::dragImage, image<&DragDrop::dragImageType, &DragDrop::dragImage>,
        setImage<&DragDrop::dragImageType, &DragDrop::dragImage>>,
    has<property::noDropImage, image<&DragDrop::noDropImageType, &DragDrop::noDropImage>,
        setImage<&DragDrop::noDropImageType, &DragDrop::noDropImage>>,
    has<property::sharedscript, sharedScript, setSharedScript>,
};

// With `shows`, the number that a setter answers is read as bits of `change`. An entry cannot go
// from `has` to `shows` while its setter answers a bool, as true would be taken for one of these
// bits.
constexpr PropertyAccess properties[] = {
    shows<property::bounds, &PageObject::bounds, setBounds>,
    shows<property::boundsNoNotify, &PageObject::bounds, setBoundsNoNotify>,
    shows<property::position, position, setPosition>,
    shows<property::size, size, setSize>,
    has<property::npoints, npoints>,
    has<property::polysides, polysides>,
    shows<property::vertices, vertices, setVertices>,
    has<property::vertexAt, vertexAt, setVertexAt>,
    shows<property::linestyle, linestyle, setLinestyle>,
    shows<property::pattern, pattern, setPattern>,
    shows<property::fillColor, &PageObject::fillColor, setColor<false>>,
    shows<property::rgbFill, &PageObject::fillColor, setColor<false>>,
    shows<property::strokecolor, &PageObject::strokeColor, setColor<true>>,
    shows<property::rgbStroke, &PageObject::strokeColor, setColor<true>>,
    shows<property::transparent, hasFlag<displayFlag::transparent>, setTransparent>,
    shows<property::useWindowsColors, hasFlag<displayFlag::windowsColors>, setUseWindowsColors>,
    shows<property::drawdirect, hasFlag<displayFlag::direct>, setDrawdirect>,
    has<property::readerVisible, readerVisible, setReaderVisible>,
    has<property::visible, hasFlag<displayFlag::visible>, setVisible>,
    shows<property::layer, layer, setLayer>,
    has<property::parentOffset, parentOffset>,
    has<property::memberObjects, listObjects>,
    has<property::objectBitmap, objectBitmap>,
    has<property::customFlag, zero>,
    has<property::customInfo, zero>,
    has<property::customString, null>,
    has<property::customList, null>,
};

} // namespace

// These two carry properties and no messages. The classes in page_object.cpp have them as bases,
// and so a question that is not answered there comes here and then goes on to `bookObjectClass`.
constinit const ClassProcedures commonObjectProperties{&bookObjectClass, {}, commonProperties};
constinit const ClassProcedures pageObjectProperties{&commonObjectClass, {}, properties};

} // namespace engine
