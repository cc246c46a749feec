/*
 * Keeps the viewers of a book as records in one list segment, finds them by id or name, and
 * answers their messages and properties. createViewers has to run first, since the other list
 * functions lock the segment it makes and check its class. A property that is set reaches
 * viewerClass, which passes it on to recordClass, where the packed fields are written, and then
 * tells the windows that show this viewer. Records of older versions are converted in place, when
 * a procedure first needs a field whose layout has changed.
 */
#include "engine/books/viewers.h"

#include "engine/books/book_file.h"
#include "engine/classes/id_table.h"
#include "engine/classes/near_text.h"
#include "engine/clients/clients.h"
#include "engine/clients/object_texts.h"
#include "engine/clients/references.h"
#include "engine/resources/resource_fields.h"
#include "engine/store/parts.h"
#include "platform/metrics.h"
#include "platform/text.h"

namespace engine {

using data::Viewer;
using data::ViewerList;

namespace {

constexpr uint16_t presentVersion = 516, oldestVersion = 512;
constexpr uint16_t thickFrame = 20;
constexpr uint8_t normalCaption = 2;

// A status that is already in the call is kept, so the first failure is the one reported; damaged
// is filled in only where there is none.
ViewerList *listIn(CallRecord &call, const Locked<ViewerList> &list) {
    if (list && classOf(list.get()) == ViewerList::classId) return list.get();
    if (!call.status) call.status = status::damaged;
    return nullptr;
}

// Sets no status of its own: a null list, a place without a record and a record of another class
// all give nullptr, and the caller has to report it.
Viewer *viewerAt(const ViewerList *list, Near<void> place) {
    Viewer *const viewer = list ? nearRecord(list, Near<Viewer>(place.offset)) : nullptr;
    return viewer && classOf(viewer) == Viewer::classId ? viewer : nullptr;
}

} // namespace

// ---- The list ----

LockedViewer::LockedViewer(CallRecord &call, const data::Book &book, uint32_t id)
    : list_(call, OBJGETFILE(&book), book.viewers) {
    // viewer_ points into the segment that list_ locks, so it may be used only as long as this
    // LockedViewer lives. It stays null on failure.
    const ViewerList *const list = listIn(call, list_);
    if (!list) return;
    viewer_ = viewerAt(list, findById(call, list, list->viewers, id));
    if (!viewer_ && !call.status) call.status = status::objectNotFound;
}

LockedViewer::LockedViewer(CallRecord &call, const data::Book &book, std::string_view name)
    : list_(call, OBJGETFILE(&book), book.viewers) {
    const ViewerList *const list = listIn(call, list_);
    if (!list) return;
    for (const IdEntry &entry : idEntries(call, list, list->viewers)) {
        Viewer *const viewer = viewerAt(list, entry.object);
        // The comparison ignores case. The name looked for is first cut to the size of the field,
        // so an overlong name is compared only as far as a record could hold it.
        if (viewer && platform::lstrcmpi(viewer->name, name.substr(0, sizeof viewer->name)) == 0)
            viewer_ = viewer;
        if (viewer_) return;
    }
    if (!call.status) call.status = status::objectNotFound;
}

bool createViewers(CallRecord &call, data::Book &book) {
    const StoreFile file = OBJGETFILE(&book);
    book.viewers = OBJNEWSEG(call, file, ViewerList::classId, sizeof(ViewerList));
    if (!book.viewers) return false;
    {
        // This lock ends with the block, before addViewer takes one of its own. The id table must
        // exist by then, as addViewer enters the new viewer in it.
        const Locked<ViewerList> list(call, file, book.viewers);
        if (!list) return false;
        list->owner = OBJOPTOOH(call, &book);
        list->viewers = newIdTable(call, list.get());
        if (!list->viewers) return false;
    }
    const int64_t main = addViewer(call, book);
    if (main < 0) return false;
    const LockedViewer viewer(call, book, static_cast<uint32_t>(main));
    if (!viewer) return false;
    book.mainViewer = static_cast<uint32_t>(main);
    constexpr uint8_t twoBuffers = 2, withStatusBar = 4, noState = 4;
    // Replaces what initialise has set: 2 | 4 | 2 << 4 is 0x26 instead of 0x25, so the main viewer
    // has two image buffers where others start with one.
    viewer->bars = twoBuffers | withStatusBar | normalCaption << 4;
    viewer->defaults = noState << 4;
    return true;
}

// Gives the new id, or -1. The result is wider than an id, so that -1 can't be mistaken for one.
int64_t addViewer(CallRecord &call, const data::Book &book) {
    const Locked<ViewerList> locked(call, OBJGETFILE(&book), book.viewers);
    ViewerList *const list = listIn(call, locked);
    if (!list) return -1;
    const Near<void> place = OBJNEWNEAR(call, list, sizeof(Viewer), Viewer::classId);
    Viewer *const viewer = viewerAt(list, place);
    if (!viewer) return -1;
    const uint32_t id = list->nextId;
    DispatchSend(call, viewer, objectMessage::initialise, id);
    // The record is freed with a call record of its own, so that the status of the failure reaches
    // the caller unchanged.
    if (call.status || !IdTableAdd(call, list, list->viewers, id, place)) {
        CallRecord ignored;
        OBJFREENEAR(ignored, list, place);
        return -1;
    }
    // Counted up only when the table has taken the entry, so a failed attempt uses up no id.
    ++list->nextId;
    // The 1 stands for joining the list; removeViewer sends the same message with 2 before the
    // viewer leaves it.
    DispatchSend(call, viewer, objectMessage::membership, 1, list);
    return id;
}

bool removeViewer(CallRecord &call, const data::Book &book, uint32_t id) {
    // book.mainViewer would otherwise name an id that is no longer in the table.
    if (id == book.mainViewer) return fail(call, status::valueNotAllowed);
    const LockedViewer viewer(call, book, id);
    if (!viewer) return false;
    auto *const list = reinterpret_cast<ViewerList *>(OBJPRINCIPALOO(call, viewer.get()));
    // Both messages go out while the record is still whole and in the table. Then the table gives
    // back the place of the record, which is needed to free it; without an entry nothing is freed
    // and the answer is false.
    DispatchSend(call, viewer.get(), objectMessage::membership, 2, list);
    DispatchSend(call, viewer.get(), objectMessage::destroy);
    const Near<void> place = IdTableRemove(call, list, list->viewers, id);
    return place && OBJFREENEAR(call, list, place);
}

// The ids are copied, so the caller can add or remove viewers while going through them. An empty
// result may also mean that the list couldn't be read; the status tells.
std::vector<uint32_t> viewerIds(CallRecord &call, const data::Book &book) {
    const Locked<ViewerList> locked(call, OBJGETFILE(&book), book.viewers);
    const ViewerList *const list = listIn(call, locked);
    std::vector<uint32_t> ids;
    if (!list) return ids;
    for (const IdEntry &entry : idEntries(call, list, list->viewers)) ids.push_back(entry.id);
    return ids;
}

// ---- The viewer itself ----

namespace {

void initialise(Request<Viewer> viewer, uint32_t id) {
    const auto size = [](int x, int y) {
        return data::StoredPoint{static_cast<int16_t>(platform::GetSystemMetrics(x)),
                                 static_cast<int16_t>(platform::GetSystemMetrics(y))};
    };
    viewer->version = presentVersion;
    viewer->id = id;
    // From the lowest four bits up: defaultposition 1, defaultclientsize 3, maximumsize 1,
    // minimumsize 1.
    viewer->sizeCodes = 0x1131;
    // One image buffer in bits 0 and 1, the author's status bar in bit 2, and the normal caption,
    // 2, in the upper four bits.
    viewer->bars = 0x25;
    viewer->largestSize = size(platform::SM_CXSCREEN, platform::SM_CYSCREEN);
    viewer->smallestSize = size(platform::SM_CXMINTRACK, platform::SM_CYMINTRACK);
    viewer->borderStyle = thickFrame;
    viewer->style = 30;
    // Bits 2, 6 and 7: hideondeactivate, autosize and centerClient are on.
    viewer->options = 0xC4;
    viewer->matColor = {0x80, 0x80, 0x80, 0};
    viewer.passOn();
}

// Brings the record of an older book up to date. False: it is damaged.
bool bringUpToDate(const Request<Viewer> &viewer) {
    // The steps add up: version 512 goes through all of them, 515 only through the move of the
    // default type. Since getters call this too, merely reading a property can change the record.
    uint16_t version = viewer->version;
    if (version == presentVersion) return true;
    if (version < oldestVersion || version > presentVersion) return viewer.fail(status::damaged);
    if (version <= 513) viewer->options &= ~2; // autoClose
    // Zero in the upper four bits makes captionBar derive the kind from the style when it is next
    // asked.
    if (version <= 514) viewer->bars &= 0x0F;  // captionBar
    // The low three bits of the old field go to bits 1 to 3 of defaults; the others stay. With 3
    // there and defaults 0x41, the result is 0x47.
    viewer->defaults = static_cast<uint8_t>((viewer->defaults & ~0x0E) | (viewer->sharedScript.offset & 7)
                                                                             << 1); // defaulttype stood there
    // The old field is emptied because it now has another meaning. The new version keeps the
    // conversion from running twice: a second run would read 0 here and lose the default type.
    viewer->sharedScript = {};
    viewer->version = presentVersion;
    OBJTOUCH(viewer.record);
    return true;
}

// ---- Properties ----

std::string_view caption(const Viewer &viewer) {
    return nearText(&viewer, viewer.caption);
}
bool setCaption(Request<Viewer> viewer, std::string_view text) {
    return setNearText(viewer.call, viewer.record, viewer->caption, text);
}
std::string defaultPage(const Viewer &viewer) {
    return withOwnPath(nearText(&viewer, viewer.defaultPage), bookOfObject(&viewer)->path);
}
// The text is stored without the book's own path, and defaultPage puts the path back on reading,
// so the stored text doesn't depend on where the book is.
bool setDefaultPage(Request<Viewer> viewer, std::string_view text) {
    return setNearText(viewer.call, viewer.record, viewer->defaultPage,
                       withoutOwnPath(text, bookOfObject(viewer.record)->path));
}

bool setBorderStyle(Request<Viewer> viewer, int style) {
    constexpr int allowed[] = {1, 3, thickFrame, 21, 22};
    if (std::ranges::find(allowed, style) == std::end(allowed)) return viewer.fail(status::numberOutOfRange);
    viewer->borderStyle = static_cast<uint16_t>(style);
    return true;
}
bool setImageBuffers(Request<Viewer> viewer, int count) {
    if (count < 0 || count > 2) return viewer.fail(status::numberOutOfRange);
    // Only bits 0 and 1 hold the count; the status bars and the caption kind in the same byte must
    // survive.
    viewer->bars = static_cast<uint8_t>((viewer->bars & ~3) | count);
    return true;
}
int imageBuffers(const Viewer &viewer) {
    return viewer.bars & 3;
}

bool fitsInto(data::StoredPoint small, data::StoredPoint large) {
    return small.x <= large.x && small.y <= large.y;
}
// Neither limit may pass the other in width or height, though they may be equal. So the order of
// two changes matters: to go from 100 x 100 and 640 x 480 to 800 x 600 and 1024 x 768, the largest
// size has to be set first.
bool setLargestSize(Request<Viewer> viewer, Point size) {
    const data::StoredPoint stored{static_cast<int16_t>(size.x), static_cast<int16_t>(size.y)};
    if (!fitsInto(viewer->smallestSize, stored)) return viewer.fail(status::numberOutOfRange);
    viewer->largestSize = stored;
    return true;
}
bool setSmallestSize(Request<Viewer> viewer, Point size) {
    const data::StoredPoint stored{static_cast<int16_t>(size.x), static_cast<int16_t>(size.y)};
    if (!fitsInto(stored, viewer->largestSize)) return viewer.fail(status::numberOutOfRange);
    viewer->smallestSize = stored;
    return true;
}

// The frame of an older viewer follows from its style.
int captionBar(Request<Viewer> viewer) {
    constexpr int none = 1, normal = 2, thin = 3;
    if (!bringUpToDate(viewer)) return 0;
    // Zero means that no kind has been stored yet. The derived one is then kept, so later changes
    // of the style don't affect it. Bit 0x20 goes before bit 1: style 0x21 gives thin, 3, and puts
    // 0x30 into bars.
    if (const int stored = viewer->bars >> 4) return stored;
    const uint16_t style = viewer->style;
    const int derived = style & 0x20 ? thin : style & 1 ? normal : none;
    viewer->bars = static_cast<uint8_t>(viewer->bars | derived << 4);
    return derived;
}
bool setCaptionBar(Request<Viewer> viewer, uint8_t kind) {
    // Converting must come first: done later, it would wipe out the kind set here in a record of
    // version 514 or older. Storing kind 0 lets captionBar derive it from the style again.
    if (!bringUpToDate(viewer)) return false;
    viewer->bars = static_cast<uint8_t>((viewer->bars & 0x0F) | kind << 4);
    return true;
}
int defaultType(Request<Viewer> viewer) {
    // Bits 1 to 3 hold the type. A damaged record answers 0, which is also a possible type, so
    // only the status tells them apart.
    return bringUpToDate(viewer) ? viewer->defaults >> 1 & 7 : 0;
}
bool setDefaultType(Request<Viewer> viewer, uint8_t type) {
    if (!bringUpToDate(viewer)) return false;
    viewer->defaults = static_cast<uint8_t>((viewer->defaults & ~0x0E) | (type & 7) << 1);
    return true;
}
bool autoClose(Request<Viewer> viewer) {
    return bringUpToDate(viewer) && viewer->options & 2;
}
bool setAutoClose(Request<Viewer> viewer, bool on) {
    // As with the caption bar, a later conversion of a record up to version 513 would clear the
    // bit again.
    if (!bringUpToDate(viewer)) return false;
    viewer->options = static_cast<uint8_t>((viewer->options & ~2) | (on ? 2 : 0));
    return true;
}

Value icon(Request<Viewer> viewer) {
    return ResourceRefValue(viewer, resourceType::icon, viewer->icon);
}
bool setIcon(Request<Viewer> viewer, Value value) {
    return ResolveResourceReference(viewer, resourceType::icon, viewer->icon, value);
}
Value menuBar(Request<Viewer> viewer) {
    return ResourceRefValue(viewer, resourceType::menuBar, viewer->menuBar);
}
bool setMenuBar(Request<Viewer> viewer, Value value) {
    return ResolveResourceReference(viewer, resourceType::menuBar, viewer->menuBar, value);
}

// Asks about the whole segment, which this viewer shares with the list and the other viewers, and
// not about this record alone.
int isChanged(AnyRequest &request) {
    return segmentChanged(request.call, request.record);
}

// ---- Messages ----

void destroy(Request<Viewer> viewer) {
    // The resources are released while the fields still name them, and the parts go after the base
    // class has had the message. The record itself is left for removeViewer to free.
    releaseField(viewer.record, resourceType::icon, viewer->icon);
    releaseField(viewer.record, resourceType::menuBar, viewer->menuBar);
    viewer.passOn();
    FreeParts(viewer.record);
}

int describe(Request<Viewer> viewer, WindowDescription *into) {
    if (!into) return viewer.fail(status::valueNotAllowed);
    // The initialisers below run in their written order, and defaultType, the first, may convert
    // the record. The bits read after it through this reference, such as autoClose, are therefore
    // up to date; defaultType has to stay in front.
    const Viewer &record = *viewer;
    const uint16_t codes = record.sizeCodes;
    *into = {.defaultType = defaultType(viewer),
             .defaultState = record.defaults >> 4,
             .borderStyle = record.borderStyle,
             .captionBar = captionBar(viewer),
             .style = record.style,
             .tile = record.flags >> 4,
             .imageBuffers = imageBuffers(record),
             .alwaysReader = (record.options & 0x20) != 0,
             .autoSize = (record.options & 0x40) != 0,
             .alwaysOnTop = (record.options & 0x10) != 0,
             .revertFocus = (record.options & 8) != 0,
             .autoClose = (record.options & 2) != 0,
             .readerStatusBar = (record.bars & 8) != 0,
             .authorStatusBar = (record.bars & 4) != 0,
             .useWindowsColors = (record.defaults & 1) != 0,
             .matColor = static_cast<uint32_t>(record.matColor.red | record.matColor.green << 8 |
                                               record.matColor.blue << 16),
             .clientSizeCode = codes >> 4 & 15,
             .positionCode = codes & 15,
             .clientSize = {record.defaultClientSize.x, record.defaultClientSize.y},
             .position = {record.defaultPosition.x, record.defaultPosition.y},
             .caption = std::string(caption(record))};
    return 0;
}

int sizeLimits(Request<Viewer> viewer, SizeLimits *into) {
    if (!into) return viewer.fail(status::valueNotAllowed);
    // The upper byte holds the two codes, the smallest size first: 0x1131 gives 1 and 1. The lower
    // byte is for describe.
    const uint16_t codes = viewer->sizeCodes;
    *into = {codes >> 12,
             codes >> 8 & 15,
             {viewer->smallestSize.x, viewer->smallestSize.y},
             {viewer->largestSize.x, viewer->largestSize.y}};
    return 0;
}

constexpr MessageAnswer messages[] = {
    answer<objectMessage::destroy, destroy>,
    answer<objectMessage::initialise, initialise>,
    answer<objectMessage::describe, describe>,
    answer<objectMessage::sizeLimits, sizeLimits>,
};

// Rows with bits or field reach the record without bringing it up to date. That works because the
// conversion leaves those bits alone; a property whose bits it changes, like autoClose, captionBar
// or defaulttype, needs functions that convert first. A row with has and no setter can only be
// read.
constexpr PropertyAccess properties[] = {
    has<property::idNumber, &Viewer::id>,
    field<property::name, &Viewer::name>,
    has<property::caption, caption, setCaption>,
    has<property::captionText, caption, setCaption>,
    has<property::defaultpage, defaultPage, setDefaultPage>,
    field<property::defaultPositionPoint, &Viewer::defaultPosition>,
    field<property::defaultClientSizePoint, &Viewer::defaultClientSize>,
    bits<property::defaultposition, &Viewer::sizeCodes, 0, 4>,
    bits<property::defaultclientsize, &Viewer::sizeCodes, 4, 4>,
    bits<property::maximumsize, &Viewer::sizeCodes, 8, 4>,
    bits<property::minimumsize, &Viewer::sizeCodes, 12, 4>,
    has<property::imageBuffers, imageBuffers, setImageBuffers>,
    bits<property::authorStatusBar, &Viewer::bars, 2>,
    bits<property::readerStatusBar, &Viewer::bars, 3>,
    has<property::captionBar, captionBar, setCaptionBar>,
    bits<property::useWindowsColors, &Viewer::defaults, 0>,
    has<property::defaulttype, defaultType, setDefaultType>,
    bits<property::defaultstate, &Viewer::defaults, 4, 4>,
    has<property::largestSize, &Viewer::largestSize, setLargestSize>,
    has<property::smallestSize, &Viewer::smallestSize, setSmallestSize>,
    has<property::borderstyle, &Viewer::borderStyle, setBorderStyle>,
    field<property::style, &Viewer::style>,
    has<property::icon, icon, setIcon>,
    has<property::menubar, menuBar, setMenuBar>,
    bits<property::autoshow, &Viewer::options, 0>,
    has<property::autoClose, autoClose, setAutoClose>,
    bits<property::hideondeactivate, &Viewer::options, 2>,
    bits<property::revertfocus, &Viewer::options, 3>,
    bits<property::alwaysontop, &Viewer::options, 4>,
    bits<property::alwaysReader, &Viewer::options, 5>,
    bits<property::autosize, &Viewer::options, 6>,
    bits<property::centerClient, &Viewer::options, 7>,
    bits<property::tile, &Viewer::flags, 4, 4>,
    field<property::matcolor, &Viewer::matColor>,
    has<property::storeFlag, isChanged>,
};

// Kept apart from viewerClass so that setAndTell can look up here whether a property is one of a
// viewer's own.
constinit const ClassProcedures recordClass{&userClass, messages, properties};

// ---- What the windows learn ----

// What a window does when a property has changed; with all others it looks at its frame and style.
struct Change {
    uint16_t property;
    uint8_t number;
};
// Properties missing here are sent as 1, so the numbers begin at 2. The icon and the menu bar are
// missing because they are announced as changed resources instead.
constexpr Change changes[] = {
    {property::caption, 2},          {property::captionText, 2},   {property::alwaysReader, 3},
    {property::alwaysontop, 4},      {property::tile, 5},          {property::matcolor, 6},
    {property::revertfocus, 7},      {property::centerClient, 8},  {property::authorStatusBar, 9},
    {property::readerStatusBar, 10}, {property::imageBuffers, 11}, {property::useWindowsColors, 12},
    {property::autoClose, 13},       {property::smallestSize, 14}, {property::largestSize, 15},
};

// An icon or a menu bar is another one, as when its resource has been replaced.
std::optional<uint16_t> typeOfResource(uint16_t property) {
    switch (property) {
    case property::icon: return resourceType::icon;
    case property::menubar: return resourceType::menuBar;
    default: return std::nullopt;
    }
}

// Sets a property, and tells the windows of this viewer. They know it by its reference.
int64_t setAndTell(AnyRequest &request) {
    // Taken before the request is passed on, so that the windows get the value as it came in.
    const MessageValue value = request.a;
    const int64_t done = request.passOn();
    const BookFile *const book = bookOfObject(request.record);
    // Nothing is announced when setting failed, when the viewer has no book, or when the property
    // isn't in the table of recordClass.
    if (request.call.status || !book || !recordClass.find(DispatchMode::set, request.number)) return done;
    const auto *const change = std::ranges::find(changes, request.number, &Change::property);
    const auto resource = typeOfResource(request.number);
    // The property is already set by now, so trouble with making the reference stays out of the
    // caller's status. Without a reference no window is told.
    CallRecord own;
    const Reference viewer(ReferenceFromObject(own, request.record));
    // The book's instances may show other viewers too; only those registered with this viewer's
    // reference are told. A new matcolor arrives as viewerSetting with 6 and the value, a new
    // borderstyle with 1, and a new icon as resourceChanged with the resource type but no value.
    for (const Client client : instancesOfBook(*book))
        if (const Instance *instance = instanceOf(client);
            instance && viewer && instance->registration == Value(viewer).word) {
            if (resource)
                CdbNotifyInstance(client, event::resourceChanged, *resource);
            else
                CdbNotifyInstance(client, event::viewerSetting,
                                  change != std::end(changes) ? change->number : 1, value);
        }
    return done;
}

} // namespace

// Adds nothing but the handling of set; its own message and property tables are empty, and
// recordClass answers for them.
constinit const ClassProcedures viewerClass{&recordClass, {}, {}, {.set = setAndTell}};

} // namespace engine
