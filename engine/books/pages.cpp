// What pages and backgrounds have in common, and what tells them apart.
#include "engine/books/pages.h"

#include "data/default-handlers.h"
#include "engine/books/book_file.h"
#include "engine/books/name_index.h"
#include "engine/books/page_order.h"
#include "engine/classes/id_table.h"
#include "engine/clients/clients.h"
#include "engine/display/damage.h"
#include "engine/display/hit_testing.h"
#include "engine/display/stored_images.h"
#include "engine/display/view.h"
#include "engine/objects/grouping.h"
#include "engine/objects/object_list.h"
#include "engine/scripts/notify_tables.h"
#include "engine/text/record_texts.h"
#include "engine/text/search.h"
#include "platform/windows.h"

#include <optional>

namespace engine {

using data::Background;
using data::Book;
using data::Page;

namespace {

// Kept in the record of the layer. For a page the order's entry holds the same fact in a bit of
// its own, and setSkipNavigation writes both.
constexpr uint8_t isSkipped = 0x40; // flag of both

// Decides by the class in the record; whatever is not a page is treated as a background here.
bool isPage(const void *layer) {
    return classOf(layer) == Page::classId;
}
LayerKind kindOf(const void *layer) {
    return isPage(layer) ? LayerKind::page : LayerKind::background;
}

// The open book of a layer, with its record.
BookFile *bookOf(const AnyRequest &layer) {
    // Also fails for a book that is known but has no record, so callers can use `record` once the
    // result is not null.
    BookFile *const book = bookOfObject(layer.record);
    if (!book || !book->record) layer.fail(status::objectNotFound);
    return book && book->record ? book : nullptr;
}

// ---- Life ----

bool initialise(LayerRequest layer, const LayerDescriptor *descriptor) {
    if (!descriptor) return layer.fail(status::valueNotAllowed);
    layer->layerFlags = 512;
    layer->id = descriptor->id;
    layer->book = descriptor->book;
    // Both tables are made in the segment of the layer itself. If one is missing, initialisation
    // fails and newLayerRecord gives the whole segment back.
    layer->ids = newIdTable(layer.call, layer.record);
    layer->objects = newObjectTable(layer.call, layer.record);
    if (!layer->ids || !layer->objects) return false;
    layer.passOn();
    // passOn gives no result that is used here, so the status tells whether it went well.
    return !layer.call.status;
}

bool initialisePage(Request<Page> page, const LayerDescriptor *descriptor) {
    // The common part goes first; a page that fails there gets no list of record texts.
    if (!initialise(page, descriptor)) return false;
    page->background = descriptor->background;
    constexpr uint16_t isBound = 0x8000;
    page->recordTexts.offset = OBJNEWNEAR(page.call, page.record, sizeof(data::RecordTextList)).offset;
    // The count starts with only its top bit set.
    if (page->recordTexts) nearRecord(page.record, page->recordTexts)->count = isBound;
    return static_cast<bool>(page->recordTexts);
}

bool initialiseBackground(Request<Background> background, const LayerDescriptor *descriptor) {
    // These are set ahead of the common part, which doesn't touch them; if that fails the record
    // is freed with them.
    background->pattern = 254;
    background->fillColor = {0xFF, 0xFF, 0xFF, 0xFF};
    background->boundPosition = -1;
    return initialise(LayerRequest(background), descriptor);
}

// Objects give back what they have outside of the segment; their records go with it.
void destroy(LayerRequest layer) {
    // Goes through a snapshot, as destroying objects may change the order itself. A place that no
    // longer leads to an object is passed by.
    for (const ObjectPlace place : orderSnapshot(layer))
        if (PageObject *object = nearRecord(layer.record, place)) {
            CallRecord own; // one that can't be freed doesn't keep the others
            DispatchSend(own, object, objectMessage::destroy);
        }
    // Only pages get a list of record texts in initialisePage.
    if (isPage(layer.record)) FreeRecordTexts(*layer);
    // A separate record again, so that trouble with stored pictures does not end up in the status
    // of the request.
    CallRecord own;
    dropStoredImages(own, *layer);
    layer.passOn();
}

// The record of the background changes here, not that of the page that uses it, so it is this one
// that has to be marked.
void addPageUse(Background &background) {
    ++background.pageCount;
    OBJTOUCH(&background);
}

// ---- Names and places ----

bool setName(LayerRequest layer, std::string_view name) {
    const BookFile *const book = bookOf(layer);
    if (!book) return false;
    CallRecord &call = layer.call;
    // Cut at the first zero byte or at the length of the field, whichever comes first. The index
    // would otherwise hold a longer name than the record, and a later lookup or change by the
    // record's name would miss it.
    name = name.substr(0, std::min(name.find('\0'), sizeof layer->name)); // as it will be read
    const ObjRef self = OBJOPTOOH(call, layer.record);
    Book &record = *book->record;
    Near<NameIndex> &index = isPage(layer.record) ? record.pageNames : record.backgroundNames;
    // An empty name is not looked up and counts as the layer's own, so that many layers can be
    // without a name.
    const ObjRef bearer = name.empty() ? self : NameIndexLookup(call, &record, index, name);
    // Not finding the name is the good case here: it is free. Any other status ends the change.
    if (call.status && call.status != status::objectNotFound) return false;
    // The layer may already bear the name itself; only another bearer is refused.
    if (bearer && !(bearer == self)) return layer.fail(status::valueNotAllowed);
    // The index changes before the record. If it can't, the record keeps its old name and the two
    // still agree.
    if (!changeName(call, &record, index, std::string(layer->name), name, self)) return false;
    layer->name = name;
    return true;
}

int position(LayerRequest layer) {
    const BookFile *const book = bookOf(layer);
    if (!book) return 0;
    const ObjRef self = OBJOPTOOH(layer.call, layer.record);
    // Counts from 0 and is also 0 when the layer is not found, so only the status tells the first
    // page from a failure.
    return PageOrder(layer.call, *book->record, kindOf(layer.record)).of(self).position;
}

ObjRef bookReference(LayerRequest layer) {
    const BookFile *const book = bookOf(layer);
    return book ? book->reference : ObjRef{};
}

// ---- Properties of both ----

bool skipNavigation(const Page &layer) {
    return layer.flags & isSkipped;
}
bool setSkipNavigation(LayerRequest layer, bool skipped) {
    // Only pages are marked in their order, which navigation reads without loading them. It
    // changes first: when that fails the record keeps its old flag and both still say the same.
    if (isPage(layer.record)) {
        const BookFile *const book = bookOf(layer);
        if (!book || !PageOrder(layer.call, *book->record, LayerKind::page).setSkipped(layer->id, skipped))
            return false;
    }
    // Clears the bit and then sets it if wanted, leaving the other flags alone.
    layer->flags = static_cast<uint8_t>((layer->flags & ~isSkipped) | (skipped ? isSkipped : 0));
    return true;
}

// The selector is a template argument so that the property table can name a function for each
// count. Besides class numbers the table uses 0 for drawnCount and -1 for objectCount.
template<int selector>
int count(LayerRequest layer) {
    return countOfClass(layer, selector);
}
int fieldCount(LayerRequest layer) {
    // Combo boxes count as fields too: 3 fields and 2 combo boxes make 5.
    return countOfClass(layer, objectClass::Field) + countOfClass(layer, objectClass::ComboBox);
}

Point size(AnyRequest &layer) {
    const platform::Size size = layerSize(layer.call, layer.record);
    return {static_cast<int16_t>(size.width), static_cast<int16_t>(size.height)};
}

int freeSpace(LayerRequest layer) {
    return freeRoom(layer.call, layer.file(), OBJOPTOOH(layer.call, layer.record));
}
int storeFlag(LayerRequest layer) {
    return segmentChanged(layer.call, layer.record);
}

bool setObjectsVisible(LayerRequest layer, bool visible) {
    // The snapshot keeps the loop steady if an object changes the order while it is shown or
    // hidden.
    for (const ObjectPlace place : orderSnapshot(layer))
        if (PageObject *object = nearRecord(layer.record, place)) {
            CallRecord own; // an object that can't be shown doesn't keep the others
            DispatchSet(own, object, property::visible, visible);
        }
    return true;
}

// ---- Stored pictures ----

bool imageInvalid(LayerRequest layer) {
    return storedImagesAreInvalid(layer.call, *layer);
}
// A line for each display: its name, width and height in pixels, bits a pixel, and how many bytes it takes
// up.
std::string imageList(LayerRequest layer) {
    std::string text;
    for (const data::ImageEntry &image : storedImages(layer.call, *layer)) {
        // The line break goes in front of all lines but the first, so the text does not end with
        // one. A line looks like DISPLAY,640,480,4,9000.
        if (!text.empty()) text += "\r\n";
        text += image.driver;
        // The values are widened to one type because a list in braces that is looped over must
        // have a single one.
        for (const uint32_t figure : {uint32_t{image.width}, uint32_t{image.height},
                                      uint32_t{image.bitsPerPixel}, uint32_t{image.codedLength}})
            text += "," + std::to_string(figure);
    }
    return text;
}
bool storesImage(const Page &layer) {
    return layer.flags & 4;
}
bool setStoresImage(LayerRequest layer, bool stores) {
    // Switching it off throws away what is stored at once. Switching it on only sets the flag.
    if (!stores) dropStoredImages(layer.call, *layer);
    setFlag(layer->flags, 4, stores);
    return true;
}

// Tells others that have copied scripts and classes of the layer when those have changed.
data::LayerExtension *extensionOf(LayerRequest layer) {
    constexpr uint16_t version = 1;
    data::LayerExtension *found = nearRecord(layer.record, layer->extension);
    if (found && found->version == version) return found;
    // Noted before the allocation, which changes the segment. A file that was unchanged is marked
    // so again below, so that merely asking for the stamp does not make a book look changed.
    const bool wasChanged = ObjFileInfo(layer.call, layer.file()).changed;
    layer->extension.offset = OBJNEWNEAR(layer.call, layer.record, sizeof *found).offset;
    // Looked up anew, and null if there was no room for it.
    found = nearRecord(layer.record, layer->extension);
    if (!found) return layer.fail(status::damaged), nullptr;
    found->version = version;
    if (!wasChanged) ObjFileClearChanged(layer.call, layer.file());
    return found;
}
// Reading can create the extension, so even this call may need room in the segment. Without one
// the answer is 0, with a status.
uint32_t stamp(LayerRequest layer) {
    const data::LayerExtension *const extension = extensionOf(layer);
    return extension ? uint32_t{extension->stamp} : 0;
}
bool setStamp(LayerRequest layer, uint32_t stamp) {
    // Taken here as well as in extensionOf, because the new stamp and OBJTOUCH come after that has
    // returned.
    const bool wasChanged = ObjFileInfo(layer.call, layer.file()).changed;
    data::LayerExtension *const extension = extensionOf(layer);
    if (!extension) return false;
    // The same stamp again leaves the record untouched.
    if (extension->stamp == stamp) return true;
    extension->stamp = stamp;
    OBJTOUCH(layer.record);
    // For a page the stamp alone does not count as a change of the file, if there was none before.
    // For a background the mark stays.
    if (!wasChanged && isPage(layer.record)) ObjFileClearChanged(layer.call, layer.file());
    return true;
}

// The client whose window has the focus, if it works in the book of the layer.
Client focusedClient(const AnyRequest &layer) {
    const BookFile *const book = bookOf(layer);
    const platform::Window focus = platform::GetFocus();
    if (book && focus)
        for (const Client client : instancesOfBook(*book))
            if (instanceOf(client)->window == focus) return client;
    return {};
}

// ---- Messages that go on to the objects ----

int displayChanged(LayerRequest layer) {
    // With `a` at 0 the focused client is asked first, and if it refuses, the objects hear
    // nothing. Without such a client, or with another `a`, the message goes straight to them.
    if (layer.a == 0)
        if (const Client client = focusedClient(layer);
            client && !CdbNotifyInstance(client, event::mayChangeTool))
            return 0;
    return sendToObjects(layer, classMark::listener);
}
int viewerFocus(LayerRequest layer) {
    return sendToObjects(layer, classMark::focusNotice);
}
int viewScrolled(LayerRequest layer) {
    return sendToObjects(layer, classMark::ownsWindows);
}
int leave(LayerRequest layer) {
    return sendToObjects(layer, classMark::ownsWindows);
}
int saving(LayerRequest layer) {
    return sendToObjects(layer, 0);
}

// What both kinds answer alike. `initialise` is missing because pages and backgrounds each have
// their own, which call the common part themselves.
constexpr MessageAnswer layerMessages[] = {
    answer<objectMessage::findNextText, findNextText>,
    answer<objectMessage::destroy, destroy>,
    answer<objectMessage::insertObject, insertObject>,
    answer<objectMessage::removeObject, removeObject>,
    answer<objectMessage::hitTest, ObjectAtPoint>,
    answer<objectMessage::countOfClass, countOfClass>,
    answer<objectMessage::count, objectCount>,
    answer<objectMessage::findObject, findObject>,
    answer<objectMessage::isBefore, isBefore>,
    answer<objectMessage::group, groupObjects>,
    answer<objectMessage::ungroup, ungroupObjects>,
    answer<objectMessage::groupByIds, groupByIds>,
    answer<objectMessage::reorder, reorder>,
    answer<objectMessage::position, position>,
    answer<objectMessage::indexOf, indexOf>,
    answer<objectMessage::moveToIndex, moveToIndex>,
    answer<objectMessage::nextId, nextId>,
    answer<objectMessage::idOf, idOf>,
    answer<objectMessage::orderSnapshot, orderSnapshot>,
    answer<objectMessage::restoreOrder, restoreOrder>,
    answer<objectMessage::recordFieldCount, recordFieldCount>,
    answer<objectMessage::recordFieldAt, recordFieldAt>,
    answer<objectMessage::enumerate, enumerateObjects>,
    answer<objectMessage::collectOfClass, collectOfClass>,
    answer<objectMessage::setNextId, setNextId>,
    answer<objectMessage::reorderById, reorderById>,
    answer<objectMessage::displayChanged, displayChanged>,
    answer<objectMessage::enter, restackWindows>, // and `restack`, which is the same number
    answer<objectMessage::leave, leave>,
    answer<objectMessage::viewerFocus, viewerFocus>,
    answer<objectMessage::usesResource, askObjects>,
    answer<objectMessage::viewScrolled, viewScrolled>,
    answer<objectMessage::reserve, reserve>,
    answer<objectMessage::saving, saving>,
    answer<objectMessage::walk, walkObjects>,
    answer<objectMessage::setStamp, setStamp>,
};

Value notifyObjects(Request<data::Page> layer) {
    return notifyingObjects(layer.call, *layer);
}

// The members are named through Page but serve backgrounds as well, so both records must have
// these fields in the same places. objectsVisible is given a setter alone, and entries without a
// second function, such as pagenumber, only a getter.
constexpr PropertyAccess layerProperties[] = {
    has<property::idNumber, &Page::id>,
    has<property::name, &Page::name, setName>,
    has<property::imageInvalid, imageInvalid>,
    has<property::objects, objectIds>,
    has<property::notifyObjects, notifyObjects>,
    has<property::pagenumber, position>,
    has<property::size, size>,
    has<property::storedimages, imageList>,
    has<property::storeimage, storesImage, setStoresImage>,
    has<property::bookOfLayer, bookReference>,
    has<property::buttonCount, count<objectClass::Button>>,
    has<property::storeFlag, storeFlag>,
    has<property::fieldCount, fieldCount>,
    has<property::drawnCount, count<0>>,
    has<property::objectCount, count<-1>>,
    has<property::percentFreeSpace, freeSpace>,
    has<property::skipnavigation, skipNavigation, setSkipNavigation>,
    setting<property::objectsVisible, setObjectsVisible>,
    has<property::memberObjects, listObjects>,
    has<property::stamp, stamp, setStamp>,
};

// constinit has the compiler build this before any code runs. The classes below point to it, and
// no order of initialisation between files can get in the way.
constinit const ClassProcedures layerClass{&userClass, layerMessages, layerProperties};

// ---- Pages alone ----

// Scripts learn of a click on the page itself, and of a key that no object has taken.
template<uint16_t message>
int64_t tellScripts(AnyRequest &page) {
    // Without a focused client in this book no script is told, but the result is the same.
    if (const Client client = focusedClient(page))
        sendScriptMessage(client, message, page.record, page.a, page.b);
    // Depends on the message alone: 1 for a key, 0 for a click.
    return message == data::message::KeyMnemonic;
}

// tellScripts already has the plain form that takes any request and returns a number, so it stands
// here without `answer`.
constexpr MessageAnswer pageMessages[] = {
    {objectMessage::click, tellScripts<data::message::ButtonClick>},
    {objectMessage::pageMnemonic, tellScripts<data::message::KeyMnemonic>},
    answer<objectMessage::initialise, initialisePage>,
};
constexpr PropertyAccess pageProperties[] = {
    has<property::backgroundOfPage, &Page::background>,
    bits<property::defaultAllowDrop, &Page::dropFlags, 0>,
};

// ---- Backgrounds alone ----

bool setSize(Request<Background> background, uint16_t width, uint16_t height) {
    if (background->width == width && background->height == height) return false;
    // Written before the views are resized, so that layerSize gives the new size to whoever asks
    // meanwhile.
    background->width = width;
    background->height = height;
    if (BookFile *book = bookOf(background)) ResizeViewsOfBook(background.call, *book);
    return true;
}

// Its looks; every view of it is painted again.
template<auto member>
void setLook(AnyRequest &background) {
    // The field is set before the damage is reported, so that painting finds the new value.
    procedure::setField<member>(background);
    DamageLayer(background.record);
}
// Reads the member directly and writes it through setLook, so that a property in the table can't
// forget the repainting.
template<uint16_t number, auto member>
inline constexpr PropertyAccess look = has<number, member, setLook<member>>;

bool usesWindowsColors(const Background &background) {
    return background.colorFlags & 1;
}
void setUsesWindowsColors(Background &background, bool on) {
    // Only the lowest bit is replaced; the others in the byte are kept.
    background.colorFlags = static_cast<uint8_t>((background.colorFlags & ~1) | (on ? 1 : 0));
    DamageLayer(&background);
}
// The system's colours have changed.
void windowsColors(Background &background) {
    DamageLayer(&background);
}

constexpr MessageAnswer backgroundMessages[] = {
    answer<objectMessage::windowsColors, windowsColors>,
    answer<objectMessage::addPageUse, addPageUse>,
    answer<objectMessage::initialise, initialiseBackground>,
};
// fillColor and rgbFill reach the same field, and so do strokecolor and rgbStroke. `size` stands
// here with a setter, while a page has only the one in layerProperties, which can't be set.
constexpr PropertyAccess backgroundProperties[] = {
    look<property::fillColor, &Background::fillColor>,
    look<property::rgbFill, &Background::fillColor>,
    look<property::strokecolor, &Background::strokeColor>,
    look<property::rgbStroke, &Background::strokeColor>,
    look<property::pattern, &Background::pattern>,
    has<property::pageCount, &Background::pageCount>,
    has<property::size, size, setSize>,
    has<property::useWindowsColors, usesWindowsColors, setUsesWindowsColors>,
};

} // namespace

// Both kinds have layerClass above them, which holds what they share.
constinit const ClassProcedures pageClass{&layerClass, pageMessages, pageProperties};
constinit const ClassProcedures backgroundClass{&layerClass, backgroundMessages, backgroundProperties};

// ---- For the book ----

ObjRef newLayerRecord(CallRecord &call, StoreFile file, uint16_t classId, const LayerDescriptor &descriptor) {
    // Any class other than Page gets the size of a background.
    const size_t size = classId == Page::classId ? sizeof(Page) : sizeof(Background);
    const ObjRef layer = OBJNEWSEG(call, file, classId, static_cast<uint32_t>(size));
    if (!layer) return layer;
    if (DispatchSend(call, file, layer, objectMessage::initialise, &descriptor)) return layer;
    // A class may refuse without saying why; the caller still finds a status together with the
    // empty reference.
    if (!call.status) call.status = status::generalFailure;
    // Freed under a separate record, so that the status which explains the failure is not
    // overwritten.
    CallRecord ignored;
    OBJFREESEG(ignored, file, layer.segment);
    return {};
}

bool freeLayerRecord(CallRecord &call, StoreFile file, ObjRef layer) {
    // Has to come while the segment is still there, as the objects are reached through it. The
    // answer is not looked at: the segment is freed in any case.
    DispatchSend(call, file, layer, objectMessage::destroy);
    return OBJFREESEG(call, file, layer.segment);
}

// A page has no size of its own. It takes that of its background, and where this is 0 x 0, that of
// the book: in a book of 9000 x 6000 such a page is 9000 x 6000. Without an open book the result
// is 0 x 0.
platform::Size layerSize(CallRecord &call, const void *layer) {
    const BookFile *const book = bookOfObject(layer);
    if (!book || !book->record) return {};
    // Declared out here so that the background of a page stays locked until its size has been read
    // below. For a background it stays empty.
    std::optional<Locked<Background>> named;
    const auto *background = static_cast<const Background *>(layer);
    if (isPage(layer)) {
        named.emplace(call, book->file, static_cast<const Page *>(layer)->background);
        background = named->get();
    }
    // Also covers a background that could not be locked. One figure other than 0 is enough for
    // both to be taken from the background.
    if (background && (background->width || background->height))
        return {background->width, background->height};
    return {book->record->pageWidth, book->record->pageHeight};
}

} // namespace engine
