/*
 * Answers the messages and properties of the objects that show pictures; the tables at the end tie
 * each to its handler. A handler does what concerns the picture and mostly passes the request on
 * to the class below, before or after its own step as the order matters. The data lives with the
 * record, while the form for the display is made from it, so whatever changes the image, its size
 * or its key colour has to make the form anew. Conversion builds a second object beside the first
 * and swaps them in one undo group.
 */
#include "engine/objects/pictures.h"

#include "engine/books/book_file.h"
#include "engine/copying/clipboard.h"
#include "engine/copying/object_items.h"
#include "engine/copying/object_stream.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/engine_start.h"
#include "engine/objects/groups.h"
#include "engine/objects/object_changes.h"
#include "engine/objects/object_geometry.h"
#include "engine/objects/object_list.h"
#include "engine/objects/page_object.h"
#include "engine/status.h"

namespace engine {
namespace {

using PictureRequest = Request<Picture>;

// Kind none counts as a bitmap, so an object without a picture has the properties of one.
bool isBitmap(const Picture &picture) {
    return picture.kind != pictureKind::metafile;
}
void show(Picture &picture) {
    setFlag(picture.pictureFlags, pictureFlag::isShown, true);
}

// What the display keeps of it is made anew.
void realizeAgain(Picture &picture) {
    // Without a form there is nothing to renew: realize makes one from the record as it is by
    // then.
    CallRecord own; // it stays empty then, and everything else goes on
    if (deviceFormOf(picture)) realizePicture(own, picture);
}

// ---- Properties ----

template<uint8_t flag>
int displayFlagOf(PictureRequest picture) {
    return isBitmap(*picture) ? (picture->displayFlags & flag) != 0 : picture.fail(status::unknownProperty);
}
template<uint16_t property>
int64_t setBitmapsOnly(PictureRequest picture, MessageValue) {
    // The class below does the setting; here metafiles are just turned away.
    return isBitmap(*picture) ? picture.passOn() : picture.fail(status::unknownProperty);
}

bool usechromakey(const Picture &picture) {
    return picture.pictureFlags & pictureFlag::usesKeyColor;
}
uint8_t setUsechromakey(PictureRequest picture, bool on) {
    if (!isBitmap(*picture)) return picture.fail(status::unknownProperty);
    // Setting the same value again must not cost a new form.
    if (usechromakey(*picture) == on) return 0;
    setFlag(picture->pictureFlags, pictureFlag::usesKeyColor, on);
    realizeAgain(*picture);
    return 0;
}
// It is the key colour, too.
int64_t setFillColor(PictureRequest picture, MessageValue) {
    // Passed on first, so that the new colour is in the record when the form is made. The other
    // way round, the form would still leave out the old colour.
    const int64_t answer = picture.passOn();
    if (isBitmap(*picture) && usechromakey(*picture)) {
        realizeAgain(*picture);
        if (isPainted(*picture)) DamageObjectExtent(*picture);
    }
    return answer;
}

bool solidcolorsenabled(const Picture &picture) {
    return picture.pictureFlags & pictureFlag::solidColors;
}
uint8_t setSolidcolorsenabled(PictureRequest picture, bool on) {
    // Reading accepts either bit of the mask, but setting clears both and writes this one: 0x46
    // becomes 0x26 when on and 0x06 when off. The form stays, as drawPicture looks at the flag
    // each time.
    constexpr uint8_t solid = 0x20;
    if (isBitmap(*picture)) return picture.fail(status::unknownProperty);
    setFlag(picture->pictureFlags, pictureFlag::solidColors, false);
    setFlag(picture->pictureFlags, solid, on);
    return 0;
}

uint8_t setImageSize(Picture &picture, PagePoint size) {
    // Stored before the form is made, which reads the record.
    picture.imageSize = stored(size);
    realizeAgain(picture);
    return 0;
}
uint8_t setImport(PictureRequest picture, const ImportedPicture *by) {
    // Without a picture, or when it can't be replaced, the form stays as it is.
    if (by && replacePicture(picture.call, *picture, *by)) realizeAgain(*picture);
    return change::lists; // it has other colours
}

// ---- Coming and going ----

void destroy(PictureRequest picture) {
    // Both go before the request is passed on, while the record is still sure to be there.
    releasePicture(*picture);
    freePictureData(*picture);
    picture.passOn();
}

void realize(PictureRequest picture, uint16_t flags) {
    constexpr uint16_t releaseFirst = 1, forView = 2, forget = 4;
    picture.passOn();
    // A number from an earlier showing may now belong to another form. It is dropped without being
    // released, and before realizePicture could take it for this picture's. The flags combine: 6
    // forgets the number and makes a form, 4 alone just forgets.
    if (flags & forget) picture->realized = 0;
    if (flags & (releaseFirst | forView)) realizePicture(picture.call, *picture);
}
void unrealize(PictureRequest picture) {
    // In the opposite order to realize: the picture's own part goes first.
    releasePicture(*picture);
    picture.passOn();
}

// On a page that is shown, a new picture is prepared like those that were there before.
int64_t membership(PictureRequest picture, uint16_t how) {
    enum : uint16_t { added = 1, removed = 2 };
    // A picture that can't be prepared still joins the page: the failure stays in this record, and
    // the request goes on.
    CallRecord own;
    const LayerPointer layer = layerOfObject(own, picture.record);
    show(*picture);
    if (how == added && layer && layer->isAttached) realizePicture(own, *picture);
    // Just the form is given up. The data remains with the object, which may come back by undo.
    if (how == removed) releasePicture(*picture);
    return picture.passOn();
}

// An object that nobody has given a picture shows its frame alone.
int64_t initialise(PictureRequest picture, MessageValue, const PageRect *drawn) {
    // Without a rectangle the object keeps its place.
    if (drawn) placeObject(*picture, *drawn);
    show(*picture);
    return picture.passOn();
}

int64_t writeStream(PictureRequest picture, WriteBuffer *to) {
    // The header and as many colours as are counted; the smaller of this and the block is written,
    // so a wrong count reads nothing beyond it.
    const size_t size = sizeof(data::PictureColors) + picture->colorCount * sizeof(data::StoredColor);
    const auto colors = nearBytes(picture.record, picture->colors.offset); // may be longer
    to->putBlock(std::as_bytes(colors.first(std::min(size, colors.size()))));
    // This block is written even when there is no data, since readStream takes two blocks in this
    // order.
    to->putBlock(picture->data ? PictureLoadData(picture.call, *picture) : std::vector<std::byte>());
    return picture.passOn();
}
int64_t readStream(PictureRequest picture, ReadBuffer *from) {
    const auto colors = from->block(), data = from->block();
    // Cleared before anything can fail, so that a picture whose block is empty claims neither a
    // size nor packing.
    picture->dataSize = picture->packedSize = 0;
    setFlag(picture->pictureFlags, pictureFlag::inLargeBlock | pictureFlag::isPacked, false);
    if (!colors.empty()) {
        picture->colors.offset =
            OBJNEWNEAR(picture.call, picture.record, static_cast<uint32_t>(colors.size())).offset;
        // No room: the class below is not asked, and the status tells why.
        if (!picture->colors) return 0;
        const auto place = nearBytes(picture.record, picture->colors.offset);
        std::memcpy(place.data(), colors.data(), std::min(place.size(), colors.size()));
    }
    // An empty block is no failure; the object then shows its frame alone.
    if (!data.empty() && !PictureStoreData(picture.call, *picture, data, true)) return 0;
    return picture.passOn();
}

int colors(const Picture &picture, std::vector<ColorRef> *to) {
    *to = colorsOfPicture(picture);
    return static_cast<int>(to->size());
}

// ---- For other programs ----

void addClipboardFormats(PictureRequest picture, std::vector<ClipboardItem> *to) {
    // A bitmap goes out as it is. The records of a drawing get a window from its reference frame,
    // and the size of the object goes with them.
    CallRecord own; // what can't be made is left out
    if (isBitmap(*picture)) return addBitmap(*to, dibOf(own, *picture));
    addDrawing(*to, withWindow(PictureLoadData(own, *picture), onPage(picture->reference)),
               onPage(picture->bounds).size());
}

// ---- Moving ----

// A drawing that follows the mouse shows its outline.
template<class Answer>
Answer moves(PictureRequest picture, MessageValue, MessageValue) {
    // Off for a metafile, on for a bitmap. Set before the request is passed on, so that any
    // painting during the move already finds it.
    setFlag(picture->pictureFlags, pictureFlag::isShown, isBitmap(*picture));
    return static_cast<Answer>(picture.passOn());
}
void stops(PictureRequest picture) {
    // The flag tells whether an outline stands there now; a bitmap kept it on and needs no
    // painting.
    if (!(picture->pictureFlags & pictureFlag::isShown)) {
        show(*picture);
        if (isPainted(*picture)) DamageObjectExtent(*picture);
    }
    picture.passOn();
}

// ---- Conversion ----

// What an object keeps when another one takes its place. Its name, script and properties are its own. False,
// with a status: there is no room for all of it.
bool takeOver(CallRecord &call, PageObject &from, PageObject &to, BookFile &book) {
    constexpr uint16_t properties[] = {
        property::defaultAllowDrag, property::defaultAllowDrop, property::dragImage,    property::noDropImage,
        property::sharedscript,     property::linestyle,        property::drawdirect,   property::strokecolor,
        property::fillColor,        property::visible,          property::readerVisible};
    // The new object is not on the page yet. What is set here must not become steps of undo;
    // convertToBitmap records the whole exchange.
    const UndoSuspended building;
    std::string name;
    DispatchGet(call, &from, property::name, &name);
    const std::string_view text = name;
    if (!name.empty()) DispatchSet(call, &to, property::name, &text);
    if (call.status) return false;
    for (const uint16_t property : properties) {
        const int64_t value = DispatchGet(call, &from, property);
        if (!call.status) DispatchSet(call, &to, property, value);
        // Lack of room ends the copying. Any other status does not, and is cleared below, before
        // the script is written.
        if (call.status == status::recordTooLarge) return false;
    }
    placeObject(to, onPage(from.bounds));
    WriteBuffer written(*book.classes);
    call.status = 0;
    // Script and user properties go through a stream in memory, and are read in the order in which
    // they were written.
    if (!writeScript(call, &from, written) || !writeUserProperties(call, &from, written)) return false;
    const ObjectStream stream = written.finish();
    ReadBuffer read(stream, book);
    return readScript(call, &to, read) && readUserProperties(call, &to, read);
}

// A Picture becomes a PaintObject with the same number, in the same place.
int convertToBitmap(PictureRequest picture, Client client) {
    CallRecord &call = picture.call;
    // Already done counts as success, so this may be sent to an object of either class.
    if (isBitmap(*picture)) return 1;
    const LayerPointer layer = layerOfObject(call, picture.record);
    // Without a layer the metafile stays empty, and one test covers both.
    const platform::Metafile metafile = layer ? metafileOf(call, *picture) : platform::Metafile();
    if (!metafile) return 0;
    // The bitmap gets the pixels that the drawing covers now: 300 by 150 units at 15 a pixel make
    // 20 by 10.
    const platform::Size size = BoundsToPixels(onPage(picture->bounds)).size();
    const Dib dib = MetafileToDib(call, metafile, frameOf(*picture), size, {});
    // It is this method's own, and goes before the result is looked at, so that failure leaves
    // nothing behind.
    platform::DeleteMetaFile(metafile);
    if (!dib) return 0;
    Picture *const made =
        newPicture(call, layer->record, {.kind = ImportedPicture::bitmap, .data = dib.packed()});
    // From here until it is inserted, no list holds the new object, so each way out has to free
    // it.
    if (!made) return 0;
    if (!takeOver(call, *picture, *made, *layer->book)) {
        // Kept over the freeing, so that the caller learns of the first failure.
        const uint8_t status = call.status;
        FreeObject(made);
        return fail(call, status);
    }
    // Number, group and index are read while the old object is still in its list; afterwards they
    // could not be found. A group place of 0 means none.
    const uint32_t id = picture->id;
    const data::Group *const group = groupOf(*picture);
    const uint16_t groupPlace = group ? placeOf(*group) : uint16_t{0};
    const auto index = DispatchSend(call, listAround(*picture), objectMessage::indexOf, placeOf(*picture));
    if (call.status) return FreeObject(made), 0;

    openUndoGroup(client);
    // The number is given on once the old object is out, so two on a page never share it. Removal
    // and insertion are recorded in one group, and a single undo brings the drawing back.
    if (RemoveObjects(call, *layer, {&id, 1})) {
        made->id = id;
        DispatchSend(call, layer->record, objectMessage::insertObject, index,
                     pack(placeOf(*made), groupPlace));
        RecordNewObjects(*layer, {&id, 1});
        selectObjects(client, {id});
    } else {
        FreeObject(made);
    }
    closeUndoGroup(client);
    return call.status == 0;
}

constexpr MessageAnswer messages[] = {
    answer<objectMessage::destroy, destroy>,
    answer<objectMessage::initialise, initialise>,
    answer<objectMessage::membership, membership>,
    answer<objectMessage::realize, realize>,
    answer<objectMessage::unrealize, unrealize>,
    answer<objectMessage::draw, drawPicture>,
    answer<objectMessage::moveBy, moves<int64_t>>,
    answer<objectMessage::dragHandle, moves<int64_t>>,
    answer<objectMessage::dragEnd, stops>,
    answer<objectMessage::moveEnd, stops>,
    answer<objectMessage::colors, colors>,
    answer<objectMessage::convertToBitmap, convertToBitmap>,
    answer<objectMessage::addClipboardFormats, addClipboardFormats>,
    answer<objectMessage::writeStream, writeStream>,
    answer<objectMessage::readStream, readStream>,
};
// Both fill colours go through one setter, so the form follows the key colour whichever of them is
// set.
constexpr PropertyAccess properties[] = {
    has<property::transparent, displayFlagOf<displayFlag::transparent>,
        setBitmapsOnly<property::transparent>>,
    has<property::useWindowsColors, displayFlagOf<displayFlag::windowsColors>,
        setBitmapsOnly<property::useWindowsColors>>,
    shows<property::usechromakey, usechromakey, setUsechromakey>,
    setting<property::fillColor, setFillColor>,
    setting<property::rgbFill, setFillColor>,
    shows<property::solidcolorsenabled, solidcolorsenabled, setSolidcolorsenabled>,
    shows<property::imageSize, &Picture::imageSize, setImageSize>,
    shows<property::pictureImport, usechromakey, setImport>,
};

} // namespace

constinit const ClassProcedures pictureClass{&pageObjectClass, messages, properties};

} // namespace engine
