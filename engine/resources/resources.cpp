/*
 * Carries out the operations on resources of books: import, export, copy, replace, delete, lookup
 * and the counting of uses. Calls that get a reference open its book through Home, while those
 * that get a book as a value go through Target; both then work on a ResourceDirectory. Conversions
 * between files, bytes and system objects are left to the filters. Changes made through addTo,
 * replaceResource and RESMGRDELETE end in tellViews. Uses are handed out as id + 1, which the
 * holder stores and later passes to releaseResource.
 */
#include "engine/resources/resources.h"

#include "data/records.h"
#include "engine/clients/clients.h"
#include "engine/clients/target.h"
#include "engine/resources/directory.h"
#include "engine/resources/filters.h"
#include "engine/resources/images.h"
#include "engine/resources/shared_scripts.h"
#include "engine/status.h"

#include <algorithm>
#include <cstring>
#include <optional>

namespace engine {
namespace {

// The book of a resource, open for as long as this lives, and its table.
class Home {
public:
    // Clears the status first, so callers can test it afterwards. On failure there is a status:
    // the one that openAgain left, or else noResource. book_ is set last, so the object counts as
    // true only when the use and the directory are both there.
    Home(CallRecord &call, ResourceReference resource) {
        call.status = 0;
        BookFile *const book = resource ? bookByNumber(resource.book) : nullptr;
        if (!book || !openAgain(call, *book)) {
            if (!call.status) call.status = status::noResource;
            return;
        }
        use_.emplace(*book);
        directory_.emplace(call, *book, resource.type);
        book_ = book;
    }
    explicit operator bool() const { return book_; }
    BookFile &book() const { return *book_; }
    ResourceDirectory *operator->() { return &*directory_; }

private:
    BookFile *book_ = nullptr;
    std::optional<BookUse> use_;
    // Declared after use_ and so destroyed before it: the directory needs the book open for as
    // long as it lives.
    std::optional<ResourceDirectory> directory_;
};

void tellViews(const BookFile &book, uint16_t type, uint16_t id) {
    // The cached image goes first, so that a view that draws when it is told gets the new content.
    forgetImage(book, type, id);
    CdbNotifyBookViews(book, event::resourceChanged, type, id);
}

ResourceBytes import(CallRecord &call, uint16_t type, std::string_view file) {
    FilterRequest request{.type = type, .message = filterRequest::import, .name = file};
    askFilter(call, request);
    return std::move(request.made);
}

// Compares the type in the head of the data, after making sure that there is a whole head to read.
bool isOfType(std::span<const std::byte> data, uint16_t type) {
    return data.size() >= sizeof(data::ResourceData) &&
           reinterpret_cast<const data::ResourceData *>(data.data())->type == type;
}

ResourceReference addTo(CallRecord &call, Value book, uint16_t type, std::string_view name,
                        const ResourceBytes &data) {
    // Callers pass on what they just read or converted without checking it; a failure there ends
    // here with its status kept.
    if (call.status || data.empty()) return {};
    const Target target(call, book);
    const uint16_t id = target ? ResourceDirectory(call, target.book(), type).add(name, data) : uint16_t{0};
    if (!id) return {};
    tellViews(target.book(), type, id);
    // The resource is in the book by now, so the call reports success whatever status is left
    // over.
    call.status = 0;
    return {type, id, target.book().number};
}

} // namespace

ResourceReference RESMGRIMPORT(CallRecord &call, Value book, uint16_t type, std::string_view name,
                               std::string_view file) {
    // The import runs as an argument, so its status is there when addTo looks at it.
    return addTo(call, book, type, name, import(call, type, file));
}
ResourceReference importPicture(CallRecord &call, Value book, std::span<const std::byte> packed) {
    FilterRequest request{.type = resourceType::bitmap,
                          .message = filterRequest::fromObject,
                          .data = packed,
                          .code = bitmapSource::packed};
    askFilter(call, request);
    return addTo(call, book, resourceType::bitmap, {}, request.made);
}

bool RESMGREXPORT(CallRecord &call, ResourceReference resource, std::string_view file) {
    const ResourceBytes data = RESMGREXTRACT(call, resource);
    if (call.status) return false;
    FilterRequest request{
        .type = resource.type, .message = filterRequest::export_, .data = data, .name = file};
    // Both are needed: the filter must answer with something other than 0, and its outcome must
    // not have become a status.
    return askFilter(call, request) && !call.status;
}

ResourceReference RESMGRCOPY(CallRecord &call, Value book, ResourceReference resource) {
    const Target target(call, book);
    if (!target) return {};
    if (target.book().number == resource.book)
        return fail(call, status::copyIntoOwnBook), ResourceReference();
    const std::string name = RESMGRGETNAME(call, resource);
    // RESMGREXTRACT clears the status when it starts, so addTo sees the result of reading the
    // content, not that of reading the name.
    return addTo(call, book, resource.type, name, RESMGREXTRACT(call, resource));
}

bool RESMGRDELETE(CallRecord &call, ResourceReference resource) {
    Home home(call, resource);
    if (!home) return false;
    if (!home->remove(resource.id)) return false;
    tellViews(home.book(), resource.type, resource.id);
    call.status = 0;
    return true;
}

bool replaceResource(CallRecord &call, ResourceReference resource, const ResourceBytes &data) {
    // Data of another type is refused before the book is touched: bytes with a bitmap's head can't
    // replace an icon.
    if (!isOfType(data, resource.type)) return fail(call, status::resourceOfAnotherType);
    Home home(call, resource);
    const bool isScript = resource.type == resourceType::sharedScript;
    // The old script has to be read before replace overwrites it, because sharedScriptChanged gets
    // both versions.
    const ResourceBytes before = home && isScript ? home->data(resource.id) : ResourceBytes();
    if (!home || !home->replace(resource.id, data)) return false;
    if (isScript) sharedScriptChanged(home.book(), before, data);
    tellViews(home.book(), resource.type, resource.id);
    call.status = 0;
    return true;
}
bool replaceResource(CallRecord &call, ResourceReference resource, std::string_view file) {
    const ResourceBytes data = import(call, resource.type, file);
    return !call.status && replaceResource(call, resource, data);
}
bool replaceResource(CallRecord &call, ResourceReference resource, ResourceReference by) {
    const ResourceBytes data = RESMGREXTRACT(call, by);
    return !call.status && replaceResource(call, resource, data);
}

// Returns a copy with the head included. An empty result can be told from a failure by
// call.status, which Home clears at the start.
ResourceBytes RESMGREXTRACT(CallRecord &call, ResourceReference resource) {
    Home home(call, resource);
    return home ? home->data(resource.id) : ResourceBytes();
}

// The answer of the filter is the handle of a new system object, or 0. Nothing here keeps or
// destroys it; images.cpp, for one, destroys its icons when they leave the cache.
int64_t RESMGREXTRACTGDI(CallRecord &call, ResourceReference resource) {
    const ResourceBytes data = RESMGREXTRACT(call, resource);
    if (call.status) return 0;
    FilterRequest request{.type = resource.type, .message = filterRequest::makeObject, .data = data};
    return askFilter(call, request);
}

std::vector<ResourceReference> RESMGRENUM(CallRecord &call, Value book, uint16_t type) {
    std::vector<ResourceReference> all;
    const Target target(call, book);
    if (!target) return all;
    for (const uint16_t id : ResourceDirectory(call, target.book(), type).ids())
        all.push_back({type, id, target.book().number});
    return all;
}

ResourceReference findResource(CallRecord &call, Value book, uint16_t type, uint32_t id) {
    const Target target(call, book);
    if (!target) return {};
    const auto known = static_cast<uint16_t>(id);
    // Ids have 16 bits. Without this test 65537 would be cut to 1 and find a resource that nobody
    // asked for.
    if (known != id) return fail(call, status::objectNotFound), ResourceReference();
    if (!ResourceDirectory(call, target.book(), type).has(known)) return {};
    return {type, known, target.book().number};
}
ResourceReference findResource(CallRecord &call, Value book, uint16_t type, std::string_view name) {
    const Target target(call, book);
    if (!target) return {};
    // When the name is unknown the id is 0, though type and book are filled in. Test such a result
    // as a bool; comparing it with an empty reference would not do.
    return {type, ResourceDirectory(call, target.book(), type).named(name), target.book().number};
}

std::string RESMGRGETNAME(CallRecord &call, ResourceReference resource) {
    Home home(call, resource);
    return home ? home->name(resource.id) : std::string();
}
bool RESMGRSETNAME(CallRecord &call, ResourceReference resource, std::string_view name) {
    Home home(call, resource);
    return home && home->setName(resource.id, name);
}
uint16_t RESMGRGETREFCNT(CallRecord &call, ResourceReference resource) {
    Home home(call, resource);
    return home ? home->uses(resource.id) : uint16_t{0};
}

int64_t queryResource(CallRecord &call, ResourceReference resource, uint16_t code) {
    const ResourceBytes data = RESMGREXTRACT(call, resource);
    if (call.status) return 0;
    FilterRequest request{.type = resource.type, .message = filterRequest::query, .data = data, .code = code};
    return askFilter(call, request);
}

ResourceBytes resourceBytes(uint16_t type, std::span<const std::byte> content) {
    constexpr uint16_t presentFormat = 513;
    ResourceBytes made(sizeof(data::ResourceData) + content.size());
    // The size in the head counts the head as well as the content, so empty content still gives a
    // resource with a size above 0.
    const data::ResourceData head{presentFormat, type, static_cast<uint32_t>(made.size())};
    std::memcpy(made.data(), &head, sizeof head);
    std::ranges::copy(content, made.begin() + sizeof head);
    return made;
}

// ---- Uses ----

uint16_t useResource(CallRecord &call, BookFile &book, ResourceReference resource) {
    // A record can name only resources of its own book, so one from elsewhere is brought over with
    // its name and content. The status after RESMGREXTRACT decides whether there is anything to
    // bring.
    if (resource.book != book.number) {
        const std::string name = RESMGRGETNAME(call, resource);
        const ResourceBytes data = RESMGREXTRACT(call, resource);
        return call.status ? uint16_t{0} : useResource(call, book, resource.type, name, data);
    }
    Home home(call, resource);
    // Id 7 comes back as 8, ready to be stored in a record; 0 means that no use was counted.
    return home && home->use(resource.id) ? static_cast<uint16_t>(resource.id + 1) : uint16_t{0};
}

uint16_t useResource(CallRecord &call, BookFile &book, uint16_t type, std::string_view name,
                     std::span<const std::byte> data, NewResources *made) {
    if (!isOfType(data, type)) return fail(call, status::noResource), uint16_t{0};
    call.status = 0;
    ResourceDirectory directory(call, book, type);
    // A resource with the same name and content is shared, so using the same one repeatedly
    // doesn't fill the book with copies. Only one that was really added goes into made, so that
    // undoing can't touch what was there before.
    uint16_t id = directory.same(name, data);
    if (!id) {
        id = directory.add(name, data);
        if (id && made) made->add({type, id, book.number});
    }
    return id && directory.use(id) ? static_cast<uint16_t>(id + 1) : uint16_t{0};
}

// Takes back the resources that were added but found no user. The directory refuses to remove one
// that is still used, so those stay. Books that are gone or have no file are passed over, and
// failures remain in the local call record.
NewResources::~NewResources() {
    for (const ResourceReference resource : resources_) {
        CallRecord own;
        BookFile *const book = bookByNumber(resource.book);
        if (book && book->file) ResourceDirectory(own, *book, resource.type).remove(resource.id);
    }
}

// Keeps name and content beside the reference, so that the resource can be put back after it has
// been removed. If it can't be read, the data stays empty and a later useResource fails with
// noResource.
KeptResource keepResource(ResourceReference resource) {
    if (!resource) return {};
    CallRecord own;
    return {resource, RESMGRGETNAME(own, resource), RESMGREXTRACT(own, resource)};
}
uint16_t useResource(CallRecord &call, BookFile &book, const KeptResource &resource, NewResources *made) {
    const ResourceReference &known = resource.reference;
    // In its own book the original is tried first. If it is gone, or the book is another one, the
    // kept bytes are used, which again prefer an equal resource to a new copy.
    const uint16_t used = known.book == book.number ? useResource(call, book, known) : uint16_t{0};
    return used ? used : useResource(call, book, known.type, resource.name, resource.data, made);
}

void releaseResource(BookFile &book, uint16_t type, uint16_t stored) {
    CallRecord own;
    // Stored 8 releases id 7, and 0 is ignored, as it names nothing. Unlike Home this doesn't open
    // the book, so it must be open already. The local call record keeps a failure from reaching
    // the caller's status.
    if (stored) ResourceDirectory(own, book, type).release(static_cast<uint16_t>(stored - 1));
}

} // namespace engine
