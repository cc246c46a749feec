/*
 * Carries the selection to the clipboard and back, and takes objects off their page or background.
 * Copying writes the page, the viewers or the objects into streams and hands them over together.
 * Pasting chooses its way by the format; a stream of objects is inserted while undo is suspended,
 * and is recorded once all of it is in place. Removing first asks whether it may happen, copies if
 * it is a cut, and then looks the objects up by their ids again.
 */
#include "engine/editing/selection_clipboard.h"

#include "engine/books/book_file.h"
#include "engine/books/book_pages.h"
#include "engine/books/viewers.h"
#include "engine/copying/clipboard.h"
#include "engine/copying/object_stream.h"
#include "engine/copying/page_stream.h"
#include "engine/copying/viewer_stream.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/engine_start.h"
#include "engine/objects/groups.h"
#include "engine/objects/new_objects.h"
#include "engine/objects/object_changes.h"
#include "engine/objects/object_list.h"
#include "engine/objects/page_object.h"
#include "engine/objects/pictures.h"
#include "engine/ole/ole_objects.h"
#include "platform/clipboard.h"

#include <cstring>

namespace engine {

// ---- Copying ----

namespace {

// Looks at all items before the clipboard is touched, so one stream that couldn't be written stops
// the whole copy. An item without data passes if it has an object. A status that the writing has
// left is kept, as it tells more than the general one.
bool put(CallRecord &call, const BookFile &book, std::span<const ClipboardItem> items) {
    for (const ClipboardItem &item : items)
        if (item.data.empty() && !item.object)
            return fail(call, call.status ? call.status : status::clipboardDataNotMade);
    return PutOnClipboard(call, book, items);
}
// Lets callers list the items in braces. The list lives until the call is over, and so does what
// the span refers to.
bool put(CallRecord &call, const BookFile &book, std::initializer_list<ClipboardItem> items) {
    return put(call, book, std::span(items.begin(), items.size()));
}

bool isPageSelected(const Thread &thread) {
    return thread.selected && thread.selected->isPage;
}
std::vector<uint32_t> selectedViewers(const Thread &thread) {
    return thread.selected ? thread.selected->viewers : std::vector<uint32_t>();
}

} // namespace

// Offers the page twice, with its background first and alone second. If either can't be written,
// neither is offered.
bool CopyPageToClipboard(CallRecord &call, Layer &page) {
    return put(call, *page.book,
               {{clipboardFormats().pageAndBackground, SerialWritePage(call, page, true)},
                {clipboardFormats().page, SerialWritePage(call, page, false)}});
}

namespace {

bool copyObjects(CallRecord &call, const Layer &layer, std::span<PageObject *const> objects) {
    if (objects.empty()) return fail(call, status::nothingSelected);
    std::vector<ClipboardItem> items{{clipboardFormats().objects, SerialWriteObjects(call, layer, objects)}};
    // Without this the object would be asked for more formats although the copy has already
    // failed.
    if (call.status) return false;
    // One alone may mean something to other programs.
    if (objects.size() == 1) DispatchSend(call, objects.front(), objectMessage::addClipboardFormats, &items);
    return put(call, *layer.book, items);
}

} // namespace

// Whatever is neither the page nor viewers is treated as objects, so an empty selection ends in
// copyObjects with the status nothingSelected.
bool CopySelection(CallRecord &call, const Thread &thread) {
    if (isPageSelected(thread)) return CopyPageToClipboard(call, *thread.page);
    if (const std::vector<uint32_t> viewers = selectedViewers(thread); !viewers.empty())
        return put(call, *thread.book,
                   {{clipboardFormats().viewer, SerialWriteViewers(call, *thread.book, viewers)}});
    return copyObjects(call, *thread.layer(), selectedObjects(thread));
}

// ---- Removing ----

bool MayRemove(CallRecord &call, const ChosenObjects &chosen) {
    const std::vector<PageObject *> objects = objectsWithIds(*chosen.layer, chosen.ids);
    if (objects.empty()) return true;
    const std::byte *const holder = holderOf(*objects.front());
    // Two members have to remain. Of four, two may go, as 4 is not less than 2 + 2; three may not,
    // as 4 is less than 3 + 2. Taking out all members of a group is refused by the same sum.
    if (holder && classOf(holder) == objectClass::Group &&
        reinterpret_cast<const data::Group *>(holder)->memberCount < objects.size() + 2)
        return fail(call, status::groupOperationImpossible);
    // Goes by ids and not by the pointers from above: an object that is asked may run scripts, and
    // these may remove the next one.
    for (const uint32_t id : chosen.ids)
        if (PageObject *const object = objectWithId(*chosen.layer, id))
            if (!DispatchSend(call, object, objectMessage::mayRemove)) return false;
    return true;
}

bool RemoveChosen(CallRecord &call, const ChosenObjects &chosen, uint16_t kind) {
    // Looked up anew at each use, because asking and copying let others act in between and an
    // older pointer may lead nowhere.
    const auto objects = [&] { return objectsWithIds(*chosen.layer, chosen.ids); };
    if (!MayRemove(call, chosen)) return false;
    if (kind == objectsChange::cut && !copyObjects(call, *chosen.layer, objects())) return false;
    return RemoveObjects(call, *chosen.layer, idsOf(objects()), kind); // others have learned of the clipboard
}

// ---- Pasting ----

namespace {

int64_t pastePage(CallRecord &call, const Thread &thread, const ObjectStream &stream) {
    const LayerPointer page(thread.page);
    BookFile &book = *page->book;
    // The new page gets the position behind the shown one, for example 4 when that is at 3, and is
    // given the background of the shown page. The reference in adoption.page is read after the
    // message to find the id for the answer.
    PageAdoption adoption{.position = static_cast<uint16_t>(positionOf(call, *page) + 1),
                          .background = page->background->reference};
    const UndoSuspended building;
    DispatchSend(call, book.record.get(), objectMessage::adoptPage, &stream, &adoption);
    const LayerPointer made = call.status ? LayerPointer() : layerOf(call, book, adoption.page);
    return made ? made->id : 0;
}

// What can only lie on a background goes there. All others go where the user is.
std::vector<uint32_t> pasteObjects(CallRecord &call, Layer &layer, const ObjectStream &stream,
                                   bool onlyForBackground) {
    // Undo is suspended here because the caller records the new objects itself, when the page and
    // its background are both done.
    const UndoSuspended building;
    std::vector<PageObject *> objects = SerialReadObjects(call, layer, stream);
    // On a page this sorts out what belongs on backgrounds, and in the second run, for the
    // background, everything else. So two runs over one stream place each object once. When a
    // background itself is shown, nothing is sorted out.
    std::erase_if(objects, [&](PageObject *object) {
        const bool goesElsewhere =
            layer.isPage() ? isForBackground(*object) : onlyForBackground && !isForBackground(*object);
        // It goes into no list of objects, so it has to be freed here.
        if (goesElsewhere) FreeObject(object);
        return goesElsewhere;
    });
    return call.status || objects.empty() ? std::vector<uint32_t>() : InsertObjects(call, layer, objects);
}

int64_t pasteObjects(CallRecord &call, Client client, const ObjectStream &stream) {
    const LayerPointer layer(threadOf(client)->layer());
    // On a page the same stream is read a second time, for what has to lie on its background.
    std::vector<uint32_t> ids = pasteObjects(call, *layer, stream, false), below;
    if (!call.status && layer->isPage()) below = pasteObjects(call, *layer->background, stream, true);
    if (call.status) { // whoever makes room tries again with all of them
        const UndoSuspended building;
        // The removal gets a call record of its own, so that the status of the failed paste is
        // still in the caller's.
        CallRecord own;
        RemoveObjects(own, *layer, ids);
        return 0;
    }
    // One group for both layers, so that one undo takes back what came to the page and to its
    // background.
    const UndoGroup together(client);
    if (!ids.empty()) RecordNewObjects(*layer, ids, objectsChange::pasted);
    if (!below.empty()) RecordNewObjects(*layer->background, below, objectsChange::pasted);
    // Selects what has come to the layer shown. If everything went to the background, nothing is
    // selected afterwards.
    selectObjects(client, std::move(ids));
    return 1;
}

Picture *pictureFromClipboard(CallRecord &call, std::byte *layer, unsigned format) {
    // A bitmap is on the clipboard as a handle, with its palette under a format of its own. The
    // other formats are taken as bytes.
    if (format == platform::CF_BITMAP) {
        const platform::Bitmap bitmap(objectOnClipboard(format).number());
        if (!bitmap) return fail(call, status::clipboardNotOpened), nullptr;
        return PaintObjectFromBitmap(call, layer, bitmap,
                                     platform::Palette(objectOnClipboard(platform::CF_PALETTE).number()));
    }
    const std::vector<std::byte> data = TakeFromClipboard(call, format);
    if (data.empty()) return nullptr;
    if (format == platform::CF_DIB)
        return newPicture(call, layer, {.kind = ImportedPicture::bitmap, .data = data});
    platform::METAFILEPICT picture;
    std::memcpy(&picture, data.data(), std::min(data.size(), sizeof picture));
    return PictureFromMetafilePict(call, layer, picture);
}

int64_t pastePicture(CallRecord &call, Client client, unsigned format, const DrawingStyle *style) {
    const LayerPointer layer(threadOf(client)->layer());
    Picture *const picture = layer ? pictureFromClipboard(call, layer->record, format) : nullptr;
    return picture && InsertNewObject(call, client, *layer, *picture, style, objectsChange::pasted);
}

// These numbers are asked for at run time, so they can't be compared like the constants of the
// other formats.
bool isOleFormat(unsigned format) {
    const platform::OleFormats formats = platform::oleFormats();
    return format == formats.native || format == formats.ownerLink || format == formats.objectLink;
}
int64_t pasteOle(CallRecord &call, Client client, bool isLink, const DrawingStyle *style) {
    const LayerPointer layer(threadOf(client)->layer());
    data::OleObject *const object = layer ? oleFromClipboard(call, *layer, isLink) : nullptr;
    return object && InsertNewObject(call, client, *layer, *object, style, objectsChange::pasted);
}

} // namespace

bool InsertNewObject(CallRecord &call, Client client, Layer &layer, PageObject &object,
                     const DrawingStyle *style, uint16_t kind) {
    // Without a style the object keeps the look it was made with.
    if (style) giveStyle(object, *style);
    // The layer gives out the id before the object is inserted, because undo and selection both go
    // by ids.
    object.id = static_cast<uint32_t>(DispatchSend(call, layer.record, objectMessage::nextId));
    PageObject *const only = &object;
    std::vector<uint32_t> ids = InsertObjects(call, layer, {&only, 1});
    // Nothing is recorded or selected then, and the earlier selection stays.
    if (ids.empty()) return false;
    RecordNewObjects(layer, ids, kind);
    selectObjects(client, std::move(ids));
    return true;
}

int64_t PasteToSelection(CallRecord &call, Client client, unsigned format, const DrawingStyle *style,
                         bool asLink) {
    if (format == platform::CF_METAFILEPICT || format == platform::CF_DIB || format == platform::CF_BITMAP)
        return pastePicture(call, client, format, style);
    if (isOleFormat(format)) return pasteOle(call, client, asLink, style);
    const ClipboardFormats &formats = clipboardFormats();
    const auto isOneOf = [&](std::initializer_list<unsigned> known) {
        return std::ranges::find(known, format) != known.end();
    };
    // Asked before the clipboard is read, so that bytes in some other format are not taken for a
    // stream of objects.
    if (!isOneOf({formats.objects, formats.page, formats.pageAndBackground, formats.viewer}))
        return fail(call, status::notAvailable);
    const ObjectStream stream = TakeFromClipboard(call, format);
    const Thread *const thread = threadOf(client);
    if (stream.empty() || !thread || !thread->layer()) return 0;
    if (format == formats.objects) return pasteObjects(call, client, stream);
    // Both page formats go the same way, whether or not the stream brings a background.
    if (format != formats.viewer) return pastePage(call, *thread, stream);
    return !SerialReadViewers(call, *thread->book, stream).empty();
}

} // namespace engine
