/*
 * Answers the messages that an object of another program gets while it is made, drawn, moved,
 * copied and removed, and makes such objects from the clipboard. The record with its reference and
 * data is what lasts; a live object is loaded from it for drawing and measuring, and can be
 * released again while its program hasn't got it open. Handlers that change or store the record
 * pass the message on afterwards, while drawing, colours, clipboard formats and waiting are
 * answered here alone. A new object is initialised, numbered, filled and then placed, as each step
 * needs what the one before has left.
 */
#include "engine/ole/ole_objects.h"

#include "engine/books/book_file.h"
#include "engine/copying/clipboard.h"
#include "engine/copying/object_stream.h"
#include "engine/display/painting.h"
#include "engine/engine_start.h"
#include "engine/objects/object_geometry.h"
#include "engine/objects/page_object.h"
#include "engine/objects/pictures.h"
#include "engine/ole/live_objects.h"
#include "engine/ole/server_wait.h"
#include "platform/clipboard.h"
#include "platform/windows.h"

namespace engine {
namespace {

using OleRequest = Request<data::OleObject>;

// ---- Coming and going ----

int64_t initialise(OleRequest object, MessageValue, const PageRect *drawn) {
    // Sets the whole byte, so any other flag is cleared. Without isShown, draw would show nothing
    // but an outline.
    object->oleFlags = oleFlag::isShown;
    object->updateType = oleUpdate::automatic;
    setReference(object.call, *object, OleReference::of(platform::OleType::unknown));
    // Without a rectangle the object gets no place here; one from the clipboard gets its place
    // from placeNew, once its picture is known.
    if (drawn) placeObject(*object, *drawn);
    return object.passOn();
}

// The live object is released before the data it was loaded from are freed, and the message is
// passed on only when both are done.
void destroy(OleRequest object) {
    releaseOle(*object);
    freeOleData(*object);
    object.passOn();
}

void unrealize(OleRequest object) {
    const LiveOle *const live = liveOle(*object);
    // An object that is open in its program stays live, as what the program has done isn't in the
    // book yet. Any other can be loaded again from the data in the record.
    if (!live || !live->isOpen) releaseOle(*object);
    object.passOn();
}

// The reference comes first and the data second; readStream takes them in the same order. An
// object without data writes an empty block.
int64_t writeStream(OleRequest object, WriteBuffer *to) {
    to->putText(referenceOf(*object).text());
    to->putBlock(oleDataOf(*object));
    return object.passOn();
}
int64_t readStream(OleRequest object, ReadBuffer *from) {
    const OleReference reference = OleReference::from(from->text());
    const auto data = from->block();
    // Both parts are read before the stream is checked, so a damaged stream leaves the record's
    // reference and data untouched.
    if (!from->isGood() || !setReference(object.call, *object, reference)) return 0;
    if (!data.empty() && !storeOleData(object.call, *object, data)) return 0;
    // Data that can't be interpreted are no failure here: they stay in the record, and only the
    // palette isn't renewed.
    if (const auto content = platform::readOleContent(data)) storeOleColors(*object, *content);
    return object.passOn();
}

// ---- Drawing ----

// Something is there that can't be shown.
void drawCrossedBox(PaintRecord &paint, const platform::Rect &box) {
    const platform::DeviceContext context = paint.hdc();
    const int middle = (box.left + box.right) / 2, centre = (box.top + box.bottom) / 2;
    const int width = paint.printing ? PrinterPenWidth(lineStyle::hairline) : 0;
    paint.dcState.SelectTablePen(lineStyle::hairline, 0, width);
    platform::Rectangle(context, box.left, box.top, box.right, box.bottom);
    // The right and bottom edges lie just outside the box, so the second diagonal starts and ends
    // one pixel higher. In a box from 0 to 10 it runs from 0,9 towards 10,-1 and thus through 9,0,
    // the last pixel at the top right.
    const platform::Point lines[][2] = {{{box.left, box.top}, {box.right, box.bottom}},
                                        {{box.left, box.bottom - 1}, {box.right, box.top - 1}},
                                        {{middle, box.top}, {middle, box.bottom}},
                                        {{box.left, centre}, {box.right, centre}}};
    for (const auto &line : lines) platform::Polyline(context, line);
}

void draw(OleRequest object, PaintRecord *paint) {
    const platform::Rect box = BoundsToPixels(onPage(object->bounds));
    const int border =
        paint->printing ? PrinterPenWidth(object->lineStyle) : PenWidthOfIndex(object->lineStyle);
    const platform::Rect inside{box.left + border, box.top + border, box.right - border, box.bottom - border};
    // With no brush, the rectangle at the end draws only the border and doesn't paint over the
    // picture inside it.
    paint->dcState.SelectBrush(displayMetrics().noBrush);
    if (!(object->oleFlags & oleFlag::isShown)) {
        platform::DrawFocusRect(paint->hdc(), box);
        return;
    }
    CallRecord own; // what can't be shown is no reason to leave out others
    const LiveOle *const live = object->data ? loadOle(own, *object) : nullptr;
    // Looked at after the attempt to load, so that a failure in this very call already gives the
    // crossed box. An object that merely has no data gets its border alone.
    if (object->client == oleLoadFailed) return drawCrossedBox(*paint, box);
    const bool isTransparent = object->displayFlags & displayFlag::transparent;
    // A small box may be all border: at a width of 10 with a border of 5, nothing is left inside,
    // and the picture is left out.
    const bool hasRoom = live && inside.width() > 0 && inside.height() > 0;
    if (hasRoom && live->picture.screen)
        live->picture.screen.draw(paint->hdc(), inside, live->picture.screen.size, isTransparent);
    else if (hasRoom && live->picture.metafile)
        drawMetafile(*paint, live->picture.metafile, live->frame, inside, {.isTransparent = isTransparent});
    platform::Rectangle(paint->hdc(), box.left, box.top, box.right, box.bottom);
}

// Answers how many colours could be read, which may be fewer than the record's count, or 0 when
// its palette is marked as invalid.
int colors(const data::OleObject &object, std::vector<ColorRef> *to) {
    *to = colorsOfOle(object);
    return static_cast<int>(to->size());
}

// ---- Moving ----

// While it follows the mouse it shows its outline.
int64_t moves(OleRequest object, MessageValue, MessageValue) {
    setFlag(object->oleFlags, oleFlag::isShown, false);
    return object.passOn();
}
MessageValue dragHandle(OleRequest object, MessageValue, MessageValue held) {
    // With tracksSize the handle that is held is given back unchanged, and the message isn't
    // passed on; otherwise the answer comes from there.
    return object->oleFlags & oleFlag::tracksSize ? held : MessageValue(object.passOn());
}
// Ends what moves began. The flag is set before the area is damaged, so that the repainting shows
// the picture and not the outline. A live object is also told its new size, in metafile units; one
// that isn't loaded has nobody to tell.
int64_t stops(OleRequest object, MessageValue, MessageValue) {
    setFlag(object->oleFlags, oleFlag::isShown, true);
    if (isPainted(*object)) DamageObjectExtent(*object);
    if (const LiveOle *const live = liveOle(*object))
        OleSetBounds(live->object, PageToMetafileExtent(onPage(object->bounds).size()));
    return object.passOn();
}

bool mayRemove(OleRequest object) {
    // Closing comes first. When it fails, the message isn't passed on and the object stays;
    // otherwise the answer from there can still refuse.
    return closeOle(object.call, *object) && object.passOn() != 0;
}

// ---- For other programs ----

void addClipboardFormats(OleRequest object, std::vector<ClipboardItem> *to) {
    const std::vector<std::byte> data = oleDataOf(*object);
    const auto content = platform::readOleContent(data);
    // Without readable content nothing is offered. What is offered is copied into the list, as
    // `data` ends with this function.
    if (!content) return;
    const platform::OleFormats formats = platform::oleFormats();
    const std::vector<std::byte> names = platform::writeOleLink(
        {std::string(content->className), std::string(content->document), std::string(content->item)});
    // A link offers only the names of its source, an embedded object its data and then the names.
    // Other types offer neither, only the picture that follows for all of them.
    if (content->type == platform::OleType::linked)
        to->push_back({.format = formats.objectLink, .data = names});
    if (content->type == platform::OleType::embedded) {
        to->push_back({.format = formats.native, .data = {content->native.begin(), content->native.end()}});
        to->push_back({.format = formats.ownerLink, .data = names});
    }
    constexpr size_t header = sizeof(platform::METAFILEPICT);
    if (content->pictureFormat == platform::CF_DIB)
        to->push_back(
            {.format = platform::CF_DIB, .data = {content->picture.begin(), content->picture.end()}});
    else if (content->pictureFormat == platform::CF_METAFILEPICT && content->picture.size() > header)
        addDrawing(*to, content->picture.subspan(header), onPage(object->bounds).size());
}

bool waitUntilReady(OleRequest object) {
    const LiveOle *const live = liveOle(*object);
    // What isn't loaded has no request under way with its program and counts as ready.
    return !live || waitForOle(object.call, live->object);
}

// The end of a drag and the end of a move share one handler, so the picture comes back after
// either.
constexpr MessageAnswer messages[] = {
    answer<objectMessage::initialise, initialise>,
    answer<objectMessage::destroy, destroy>,
    answer<objectMessage::unrealize, unrealize>,
    answer<objectMessage::writeStream, writeStream>,
    answer<objectMessage::readStream, readStream>,
    answer<objectMessage::draw, draw>,
    answer<objectMessage::mayRemove, mayRemove>,
    answer<objectMessage::waitUntilReady, waitUntilReady>,
    answer<objectMessage::colors, colors>,
    answer<objectMessage::moveBy, moves>,
    answer<objectMessage::dragHandle, dragHandle>,
    answer<objectMessage::dragEnd, stops>,
    answer<objectMessage::moveEnd, stops>,
    answer<objectMessage::addClipboardFormats, addClipboardFormats>,
};

// ---- From the clipboard ----

// What its program tells of it, and its picture.
bool fill(CallRecord &call, data::OleObject &object, std::span<const std::byte> stored) {
    const auto content = platform::readOleContent(stored);
    if (!content || !storeOleData(call, object, stored))
        return fail(call, call.status ? call.status : status::linkedObjectUnusable);
    OleReference reference = OleReference::of(content->type);
    reference.className = content->className;
    if (content->type == platform::OleType::linked) reference.document = content->document;
    reference.item = content->item;
    storeOleColors(object, *content);
    return setReference(call, object, reference);
}

} // namespace

constinit const ClassProcedures oleClass{&oleProperties, messages, {}};

// Keeps the top left corner and changes only the size. When loading fails or the picture has no
// size, 100 by 100 pixels are taken, and the failure doesn't reach the caller.
void fitToPicture(data::OleObject &object) {
    CallRecord own;
    const LiveOle *const live = loadOle(own, object);
    platform::Size size = live ? live->size : platform::Size();
    if (size.width <= 0 || size.height <= 0) size = {pixelsAcross(100), pixelsDown(100)};
    // The last pixel of the bounds lies in them.
    const int border = 2 * PenWidthOfIndex(object.lineStyle) - 1;
    const PagePoint corner = onPage(object.bounds).topLeft();
    placeObject(object, {corner.x, corner.y, corner.x + size.width + pixelsAcross(border),
                         corner.y + size.height + pixelsDown(border)});
}

void placeNew(data::OleObject &object) {
    fitToPicture(object);
    const platform::Size size = onPage(object.bounds).size();
    const platform::Rect client = platform::GetClientRect(windowAtWork());
    // The smaller ratio serves both directions, which keeps the proportions, and 1.0 as the limit
    // prevents enlarging. An object twice as wide as the window and half as high gets 0.5. A side
    // of 0 would mean a division by zero or an object without size, so the scale stays 1.0 then.
    const double scale = client.width() && client.height() && size.width && size.height
                             ? std::min({1.0, double(pixelsAcross(client.width())) / size.width,
                                         double(pixelsDown(client.height())) / size.height})
                             : 1.0;
    placeObject(object, {0, 0, static_cast<int>(size.width * scale), static_cast<int>(size.height * scale)});
}

data::OleObject *oleFromClipboard(CallRecord &call, Layer &layer, bool isLink) {
    auto *const object =
        static_cast<data::OleObject *>(NewPageObjectRecord(call, layer.record, objectClass::OLE));
    if (!object) return nullptr;
    DispatchSend(call, object, objectMessage::initialise);
    object->number =
        static_cast<uint32_t>(DispatchSend(call, layer.book->record.get(), objectMessage::nextNumber));
    // The host is made from the number, so the object must have that before the client library is
    // asked to create anything.
    const platform::OleHost host = oleHostOf(*layer.book, object->number);
    const platform::Window window = windowAtWork();
    const platform::NewOleObject made =
        isLink ? platform::OleCreateLinkFromClip(window, host) : platform::OleCreateFromClip(window, host);
    // The record is filled from what the client library saves, so placeNew measures the picture as
    // it will be loaded later, and `made` can be released afterwards.
    if (takeOleStatus(call, made.status) && fill(call, *object, OleSaveToStream(made.object)))
        placeNew(*object);
    OleRelease(made.object);
    releaseOle(*object); // it is loaded again when it is drawn, and has its final id
    if (!call.status) return object;
    // The status is put aside because freeing the object might change it, and is set again for the
    // caller.
    const uint8_t status = call.status;
    FreeObject(object);
    return fail(call, status), nullptr;
}

} // namespace engine
