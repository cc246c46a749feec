#include "engine/ole/live_objects.h"

#include "data/lookup.h"
#include "engine/books/book_file.h"
#include "engine/classes/class_table.h"
#include "engine/clients/reference_table.h"
#include "engine/engine_start.h"
#include "engine/ole/server_notices.h"
#include "engine/ole/server_wait.h"
#include "engine/status.h"
#include "platform/clipboard.h"
#include "platform/dialogs.h"
#include "platform/format.h"
#include "platform/handle_table.h"
#include "platform/machine.h"

#include <cstring>
#include <map>

namespace engine {
namespace {

using platform::OleContent, platform::OleStatus;

struct LiveObjects {
    platform::HandleTable<LiveOle> table;
    std::map<uint16_t, platform::OleDocument> documents; // by the numbers of their books
    uint32_t registered = 0;
};
LiveObjects &liveObjects() {
    return platform::shared<LiveObjects>();
}

template<class Wanted>
uint16_t find(Wanted wanted) {
    uint16_t found = 0;
    liveObjects().table.forEach([&](uint16_t number, const LiveOle &live) {
        if (wanted(live)) found = number;
    });
    return found;
}

// ---- Pictures ----

bool takeMetafile(CallRecord &call, LiveOle &live, const OleContent &content) {
    platform::METAFILEPICT header;
    if (content.picture.size() <= sizeof header) return fail(call, status::damaged);
    std::memcpy(&header, content.picture.data(), sizeof header);
    live.picture.metafile = metafileFrom(call, content.picture.subspan(sizeof header));
    live.frame = {header.mm, {0, 0, header.xExt, header.yExt}};
    live.size = MetafileExtentToPage(header.mm, {header.xExt, header.yExt});
    return static_cast<bool>(live.picture.metafile);
}

Dib dibOf(CallRecord &call, const OleContent &content) {
    if (content.pictureFormat == platform::CF_DIB) return DibFromPacked(call, content.picture);
    platform::BITMAP header;
    if (content.picture.size() <= sizeof header) return fail(call, status::damaged), Dib();
    std::memcpy(&header, content.picture.data(), sizeof header);
    const platform::Bitmap bitmap =
        platform::CreateBitmapIndirect(header, content.picture.subspan(sizeof header));
    Dib dib = dibOfBitmap(call, bitmap, {});
    platform::DeleteObject(bitmap);
    return dib;
}

bool takeBitmap(CallRecord &call, LiveOle &live, const OleContent &content) {
    Dib dib = dibOf(call, content);
    const auto facts = dib.facts();
    if (!facts) return fail(call, status::damaged);
    live.size = {pixelsAcross(facts->size.width), pixelsDown(facts->size.height)};
    live.picture.screen = screenPicture(call, std::move(dib), facts->size, std::nullopt);
    return static_cast<bool>(live.picture.screen);
}

void dropPicture(LiveOle &live) {
    live.picture.screen.destroy();
    platform::DeleteMetaFile(live.picture.metafile);
    live.picture = {};
}

// An object without a picture is sound.
bool takePicture(CallRecord &call, LiveOle &live) {
    dropPicture(live);
    const auto content = contentOf(live.object);
    if (!content || !content->pictureFormat) return true;
    return content->pictureFormat == platform::CF_METAFILEPICT ? takeMetafile(call, live, *content)
                                                               : takeBitmap(call, live, *content);
}

// That of a record, which may be no object.
void releaseNumber(uint32_t client) {
    if (client > UINT16_MAX) return;
    const std::unique_ptr<LiveOle> live = liveObjects().table.remove(static_cast<uint16_t>(client));
    if (!live) return;
    dropPicture(*live);
    OleRelease(live->object);
    LayerRelease(*live->layer);
}

// The object of the client library is the record's from now on, whatever comes of it.
LiveOle *add(CallRecord &call, data::OleObject &object, platform::OleObject made) {
    const LayerPointer layer = layerOfObject(call, &object);
    if (!layer) return OleRelease(made), nullptr;
    auto live = std::make_unique<LiveOle>();
    live->layer = layer.get();
    live->id = object.id;
    live->object = made;
    LayerAddRef(*layer);
    object.client = liveObjects().table.add(std::move(live));
    return liveOle(object);
}

} // namespace

// ---- Coming and going ----

LiveOle *liveOle(const data::OleObject &object) {
    return object.client <= UINT16_MAX ? liveObjects().table.find(static_cast<uint16_t>(object.client))
                                       : nullptr;
}
LiveOle *liveOle(platform::OleObject object) {
    return liveObjects().table.find(find([&](const LiveOle &live) { return live.object == object; }));
}

LiveOle *loadOle(CallRecord &call, data::OleObject &object) {
    if (LiveOle *const live = liveOle(object)) return live;
    if (object.client == oleLoadFailed) return fail(call, status::linkedObjectUnusable), nullptr;
    // Its page may have left memory while its program had it open.
    const Layer *const layer = layerOfObject(call, &object).get();
    object.client = find([&](const LiveOle &live) { return live.layer == layer && live.id == object.id; });
    if (LiveOle *const live = liveOle(object)) return live;
    if (!object.data) return fail(call, status::blankObject), nullptr;
    const platform::NewOleObject loaded =
        OleLoadFromStream(oleDataOf(object), oleHostOf(*bookOfObject(&object), object.number));
    LiveOle *const live = takeOleStatus(call, loaded.status) ? add(call, object, loaded.object) : nullptr;
    if (live && takePicture(call, *live)) return live;
    releaseOle(object);
    object.client = oleLoadFailed;
    return nullptr;
}

LiveOle *replaceOle(CallRecord &call, data::OleObject &object, const platform::NewOleObject &made) {
    if (!takeOleStatus(call, made.status)) return nullptr;
    const uint32_t before = object.client;
    if (!add(call, object, made.object)) return nullptr;
    const bool isDone = finishOleRequest(call, made.object, made.status);
    LiveOle *const live = liveOle(made.object);
    if (live && isDone && saveOle(call, object)) {
        live->isOpen = OleQueryOpen(made.object) == OleStatus::ok;
        releaseNumber(before);
        return live;
    }
    if (live) {
        releaseOle(object);
        object.client = before;
    } else { // the object has gone while its program was at work
        releaseNumber(before);
        fail(call, status::objectNotFound);
    }
    return nullptr;
}

bool closeOle(CallRecord &call, data::OleObject &object) {
    LiveOle *const live = liveOle(object);
    if (!live || OleQueryOpen(live->object) != OleStatus::ok) return true;
    if (!finishOleRequest(call, live->object, OleClose(live->object))) return false;
    live->isOpen = false;
    live->action.clear();
    return saveOle(call, object);
}

bool saveOle(CallRecord &call, data::OleObject &object) {
    LiveOle *const live = liveOle(object);
    if (!live) return fail(call, status::linkedObjectUnusable);
    const auto data = OleSaveToStream(live->object);
    const auto content = platform::readOleContent(data);
    if (!content) return true; // it is still blank
    if (!storeOleData(call, object, data)) return false;
    storeOleColors(object, *content);
    return takePicture(call, *live);
}

void releaseOle(data::OleObject &object) {
    releaseNumber(object.client);
    object.client = 0;
}

// ---- Books ----

platform::OleHost oleHostOf(const BookFile &book, uint32_t number) {
    constexpr uint16_t objectName = 250, unnamedBook = 251;
    const auto name = [](uint16_t text, uint32_t number) {
        return platform::wsprintf(*data::findText(data::TextBlock::names, text), number);
    };
    platform::OleDocument &document = liveObjects().documents[book.number];
    if (!document) {
        const uint32_t serial = ++liveObjects().registered;
        document = platform::OleRegisterClientDoc(book.path.empty() ? name(unnamedBook, serial) : book.path);
    }
    return {.document = document, .name = name(objectName, number), .client = OLENOTIFY};
}

void tellOleSaved(const BookFile &book) {
    const auto document = liveObjects().documents.find(book.number);
    if (document != liveObjects().documents.end()) OleSavedClientDoc(document->second);
}

void releaseOleObjects(const BookFile &book) {
    liveObjects().table.forEach([&](uint16_t number, const LiveOle &live) {
        if (live.layer->book == &book) releaseNumber(number);
    });
    const auto document = liveObjects().documents.find(book.number);
    if (document == liveObjects().documents.end()) return;
    OleRevokeClientDoc(document->second);
    liveObjects().documents.erase(document);
}

int closeOpenOle(CallRecord &call, const BookFile &book, const std::function<int()> *ask) {
    std::vector<platform::OleObject> open;
    liveObjects().table.forEach([&](uint16_t, const LiveOle &live) {
        if (live.layer->book == &book && live.isOpen) open.push_back(live.object);
    });
    if (open.empty()) return platform::IDOK;
    if (std::ranges::any_of(open, isOleBusy)) return fail(call, status::serverBusy);
    const int answer = ask ? (*ask)() : platform::IDNO;
    if (answer == platform::IDCANCEL) return answer;
    for (const platform::OleObject ole : open) {
        const LiveOle *const live = liveOle(ole); // it may have gone
        const LayerPointer layer(live ? live->layer : nullptr);
        auto *const object =
            layer && LayerLoad(call, *layer) ? objectOn(call, *layer, objectClass::OLE, live->id) : nullptr;
        if (!object) continue;
        if (answer != platform::IDNO && !finishOleRequest(call, ole, OleUpdate(ole))) return 0;
        if (!closeOle(call, *reinterpret_cast<data::OleObject *>(object))) return 0;
    }
    return answer;
}

// ---- Statuses ----

bool takeOleStatus(CallRecord &call, OleStatus status) {
    static constexpr std::pair<OleStatus, uint8_t> known[] = {
        {OleStatus::ok, status::success},
        {OleStatus::notOpen, status::success},
        {OleStatus::waitForRelease, status::success},
        {OleStatus::busy, status::serverBusy},
        {OleStatus::isStatic, status::staticObject},
        {OleStatus::blank, status::blankObject},
        {OleStatus::unknownClass, status::classWithoutServer},
        {OleStatus::noDrive, status::linkDriveMissing},
        {OleStatus::noNetwork, status::networkDriveMissing},
        {OleStatus::notCreated, status::serverCannotCreate},
        {OleStatus::notEdited, status::serverCannotEdit},
        {OleStatus::notOpened, status::serverCannotOpen},
        {OleStatus::notLaunched, status::serverNotStarted},
        {OleStatus::connectionLost, status::noServerConnection},
        {OleStatus::terminated, status::serverEnded},
        {OleStatus::notShown, status::serverCannotShow},
        {OleStatus::verbFailed, status::serverCannotAct},
        {OleStatus::noPictureAdvice, status::serverCannotReport},
        {OleStatus::noRenameAdvice, status::serverCannotRename},
        {OleStatus::noPicture, status::noServerPicture},
        {OleStatus::notUpdated, status::serverCannotUpdate},
    };
    const auto *const found = std::ranges::find(known, status, &std::pair<OleStatus, uint8_t>::first);
    const uint8_t own = found == std::end(known) ? uint8_t{status::linkedObjectUnusable} : found->second;
    return own == status::success || fail(call, own);
}

} // namespace engine
