/*
 * Keeps the objects and documents that clients hold by handle, and carries requests to the server
 * registered for an object's class. Loading, reading and converting work on the stored bytes
 * alone; requests for a server go through `ask`, or through `tell` when they matter only to an
 * open one. After `waitForRelease` an object stays busy and refuses requests until oleRequestDone
 * ends the wait and tells the client. Servers and clients may release objects while they are being
 * called, so a pointer from `find` holds only until such a call.
 */
#include "platform/handle_table.h"
#include "platform/machine.h"
#include "platform/ole/servers.h"
#include "platform/ole_classes.h"
#include "platform/text.h"

#include <map>

namespace platform {
namespace {

struct Object {
    OleHost host;
    std::vector<std::byte> stored; // empty: it is blank
    std::string className;         // of one that is still blank
    bool isOpen = false, isBusy = false;
    OleMethod method = OleMethod::none;
    // How a delayed request ended. A failure that the server returns at once is only the answer of
    // `ask`, and this stays ok.
    OleStatus error = OleStatus::ok;
};

struct Objects {
    HandleTable<Object> table;
    HandleTable<std::string> documents; // their names
    // Keys are lower case by AnsiLower, both when set and when looked up.
    std::map<std::string, OleServer, std::less<>> servers;
};
Objects &objects() {
    return shared<Objects>();
}
Object *find(OleObject object) {
    return objects().table.find(object.number());
}

std::string classNameOf(const Object &object) {
    const auto content = readOleContent(object.stored);
    return content ? std::string(content->className) : object.className;
}

// What has changed when a request is done.
void settle(Object &object) {
    // Relies on the method that `ask` has noted. Other methods leave isOpen as it was: updating a
    // closed object doesn't open it.
    if (object.method == OleMethod::activate || object.method == OleMethod::create) object.isOpen = true;
    if (object.method == OleMethod::close) object.isOpen = false;
}

OleStatus ask(const OleRequest &request) {
    Object *object = find(request.object);
    if (!object) return OleStatus::gone;
    if (object->isBusy) return OleStatus::busy;
    const std::string className = classNameOf(*object);
    const auto server = objects().servers.find(AnsiLower(className));
    // The database is consulted only when no server is registered, to tell a class it knows from
    // one it doesn't.
    if (server == objects().servers.end())
        return oleClassNamed(className).empty() ? OleStatus::unknownClass : OleStatus::notLaunched;
    object->method = request.method;
    object->error = OleStatus::ok;
    const OleServer running = server->second; // it may go meanwhile
    const OleStatus answer = running(request);
    // Looked up again, since the server may have released the object during the call and the old
    // pointer would dangle.
    object = find(request.object);
    if (!object) return OleStatus::gone;
    object->isBusy = answer == OleStatus::waitForRelease;
    if (answer == OleStatus::ok) settle(*object);
    return answer;
}

// Only a server that runs is told; any other has nothing to do with it.
OleStatus tell(const OleRequest &request) {
    const Object *const object = find(request.object);
    if (!object) return OleStatus::gone;
    return object->isOpen ? ask(request) : OleStatus::ok;
}

NewOleObject add(Object object) {
    return {OleObject(objects().table.add(std::make_unique<Object>(std::move(object))))};
}

// From its server; without one nothing is made.
NewOleObject create(const OleContent &content, const OleHost &host) {
    // Added before the server is asked, since the request names the object by its handle.
    NewOleObject made = add({.host = host, .className = std::string(content.className)});
    // From here the server can learn the file and item. OleCreate has no file, so its object stays
    // blank until oleServerTells brings bytes.
    if (content.type == OleType::linked || !content.document.empty())
        find(made.object)->stored = storedOleContent(content);
    made.status = ask({.method = OleMethod::create, .object = made.object});
    if (made.status == OleStatus::ok || made.status == OleStatus::waitForRelease) return made;
    OleRelease(made.object);
    return {{}, made.status};
}

} // namespace

// ---- Documents ----

OleDocument OleRegisterClientDoc(std::string_view name) {
    return OleDocument(objects().documents.add(std::make_unique<std::string>(name)));
}
OleStatus OleSavedClientDoc(OleDocument document) {
    if (!objects().documents.find(document.number())) return OleStatus::gone;
    objects().table.forEach([&](uint16_t number, const Object &object) {
        if (object.host.document == document)
            tell({.method = OleMethod::saveDocument, .object = OleObject(number)});
    });
    return OleStatus::ok;
}
OleStatus OleRevokeClientDoc(OleDocument document) {
    if (!objects().documents.remove(document.number())) return OleStatus::gone;
    // OleRelease takes objects out of the table while forEach walks it, so forEach must bear that,
    // and `object` must not be used after the release.
    objects().table.forEach([&](uint16_t number, const Object &object) {
        if (object.host.document == document) OleRelease(OleObject(number));
    });
    return OleStatus::ok;
}

// ---- Coming and going ----

NewOleObject OleLoadFromStream(std::vector<std::byte> stored, const OleHost &host) {
    // Checked once, then kept byte for byte. No server is asked, so an object loads without its
    // own.
    if (!readOleContent(stored)) return {{}, OleStatus::damaged};
    return add({.host = host, .stored = std::move(stored)});
}
NewOleObject OleCreate(std::string_view className, const OleHost &host) {
    return create({.type = OleType::embedded, .className = className}, host);
}
NewOleObject OleCreateFromFile(std::string_view className, std::string_view file, const OleHost &host) {
    if (file.empty()) return {{}, OleStatus::blank};
    // The content only looks at `known`, which lives until `create` has copied it. It is empty
    // when the extension leads to no served class; with no server under that name, the answer is
    // `unknownClass`.
    const std::string known = className.empty() ? oleClassOfFile(file) : std::string(className);
    return create({.type = OleType::embedded, .className = known, .document = file}, host);
}
NewOleObject OleCreateLinkFromFile(std::string_view className, std::string_view file, std::string_view item,
                                   const OleHost &host) {
    if (file.empty()) return {{}, OleStatus::blank};
    const std::string known = className.empty() ? oleClassOfFile(file) : std::string(className);
    return create({.type = OleType::linked, .className = known, .document = file, .item = item}, host);
}
OleStatus OleRelease(OleObject object) {
    // The answer doesn't matter: the object goes even if its server needs time to close, and its
    // client hears no more of it.
    OleClose(object);
    return objects().table.remove(object.number()) ? OleStatus::ok : OleStatus::gone;
}

// ---- What they hold ----

std::span<const std::byte> OleSaveToStream(OleObject object) {
    const Object *const known = find(object);
    return known ? known->stored : std::span<const std::byte>();
}
std::optional<OleContent> contentOf(OleObject object) {
    return readOleContent(OleSaveToStream(object));
}

OleStatus OleObjectConvert(OleObject object) {
    Object *const known = find(object);
    if (!known) return OleStatus::gone;
    auto content = readOleContent(known->stored);
    if (!content || !content->pictureFormat) return OleStatus::blank;
    // A picture is stored without native data, so the server's part is gone for good.
    content->type = OleType::picture;
    // The content looks into the old bytes, which are replaced only after storedOleContent has
    // built the new ones.
    known->stored = storedOleContent(*content);
    return OleStatus::ok;
}

// ---- What needs the server ----

OleStatus OleQueryOpen(OleObject object) {
    const Object *const known = find(object);
    if (!known) return OleStatus::gone;
    return known->isOpen ? OleStatus::ok : OleStatus::notOpen;
}

static bool isStatic(OleObject object) {
    // Gone and blank objects have no content and so aren't static; they go on to `ask`, which
    // answers `gone` for the former.
    const auto content = contentOf(object);
    return content && content->type == OleType::picture;
}
OleStatus OleActivate(OleObject object, int verb) {
    if (isStatic(object)) return OleStatus::isStatic;
    return ask({.method = OleMethod::activate, .object = object, .verb = verb});
}
OleStatus OleUpdate(OleObject object) {
    return isStatic(object) ? OleStatus::isStatic : ask({.method = OleMethod::update, .object = object});
}
OleStatus OleClose(OleObject object) {
    return tell({.method = OleMethod::close, .object = object});
}
OleStatus OleSetHostNames(OleObject object, std::string_view name) {
    return tell({.method = OleMethod::setHostNames, .object = object, .text = name});
}
OleStatus OleSetBounds(OleObject object, Size size) {
    return tell({.method = OleMethod::setBounds, .object = object, .size = size});
}
OleStatus OleSetLinkUpdateOptions(OleObject object, bool onCall) {
    Object *const known = find(object);
    if (!known) return OleStatus::gone;
    auto content = readOleContent(known->stored);
    if (!content || content->type != OleType::linked) return OleStatus::isStatic;
    content->updatesOnCall = onCall;
    known->stored = storedOleContent(*content);
    // The option is already in the stored form: it stays whatever the server answers, and a closed
    // object needs no server for it.
    return tell({.method = OleMethod::setUpdateOptions, .object = object});
}

OleStatus OleQueryReleaseStatus(OleObject object) {
    const Object *const known = find(object);
    if (!known) return OleStatus::gone;
    return known->isBusy ? OleStatus::busy : OleStatus::ok;
}
OleStatus OleQueryReleaseError(OleObject object) {
    const Object *const known = find(object);
    return known ? known->error : OleStatus::gone;
}

// ---- Servers ----

void setOleServer(std::string_view className, OleServer server) {
    // An empty callback unregisters the class.
    if (server)
        objects().servers[AnsiLower(className)] = std::move(server);
    else
        objects().servers.erase(AnsiLower(className));
}

void oleRequestDone(OleObject object, OleStatus error) {
    Object *const known = find(object);
    // Counts only once the server's function has returned `waitForRelease`, for only then does
    // `ask` set isBusy.
    if (!known || !known->isBusy) return;
    // Settled before the client is called, so that it can start its next request from within
    // `release`.
    known->isBusy = false;
    known->error = error;
    if (error == OleStatus::ok) settle(*known);
    const OleClient client = known->host.client; // the object may go meanwhile
    client(OleNotice::release, object);
}

void oleServerTells(OleObject object, OleNotice notice, std::vector<std::byte> stored) {
    Object *const known = find(object);
    if (!known) return;
    // No bytes means that the content stays as it was, not that it becomes blank.
    if (!stored.empty()) known->stored = std::move(stored);
    if (notice == OleNotice::closed) known->isOpen = false;
    const OleClient client = known->host.client;
    client(notice, object);
}

} // namespace platform
