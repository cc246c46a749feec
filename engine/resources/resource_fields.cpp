/*
 * Reads and changes the fields in which records name a resource of their book. A script's value
 * first goes through wanted, which finds the resource, then through setField, which counts the new
 * use, writes the field and gives the old use back. An empty result of wanted can mean a null
 * value or a failure, so callers must look at call.status to tell them apart.
 */
#include "engine/resources/resource_fields.h"

#include "engine/books/book_file.h"
#include "engine/resources/directory.h"
#include "engine/resources/resource_values.h"
#include "engine/resources/resources.h"
#include "engine/values/strings.h"

#include <algorithm>
#include <initializer_list>
#include <string>

namespace engine {
namespace {

// A resource, or the name of one in the same book. None, with a status, when there is no such resource.
ResourceReference wanted(const AnyRequest &object, Value value, std::initializer_list<uint16_t> types) {
    object.call.status = 0;
    if (!value || value.isNull()) return {};
    ResourceReference found = resourceBehind(object.call, value);
    BookFile *const book = bookOfObject(object.record);
    if (value.isText() && book) {
        const std::string name(textOf(object.call, value));
        // The types are tried in the order given and the first match wins.
        for (const uint16_t type : types)
            if (!found) found = {type, ResourceDirectory(object.call, *book, type).named(name), book->number};
    }
    // Lookups that found nothing may have left a status, even if a later one succeeded; the result
    // alone decides below.
    object.call.status = 0;
    if (!found)
        object.fail(status::noResource);
    else if (std::ranges::find(types, found.type) == types.end())
        object.fail(status::resourceOfAnotherType);
    return found;
}

bool setField(const AnyRequest &object, uint16_t oldType, data::Stored<uint16_t> &stored,
              ResourceReference resource) {
    BookFile *const book = bookOfObject(object.record);
    if (!book) return object.fail(status::bookNotOpen);
    // Stored 8 stands for id 7 in the book of the record. Setting the same resource again, or none
    // to an empty field, leaves the use counts alone.
    const bool isSame =
        stored ? resource == ResourceReference{oldType, static_cast<uint16_t>(stored - 1), book->number}
               : !resource;
    if (isSame) return false;
    // The new use is counted before the old one is given back, so a failure leaves the field and
    // the old count untouched. A resource of another book is copied into this one, so the stored
    // id can differ from the one that was asked for.
    const uint16_t used = resource ? useResource(object.call, *book, resource) : uint16_t{0};
    if (resource && !used) return false;
    const uint16_t old = stored;
    stored = used;
    releaseResource(*book, oldType, old);
    return true;
}

} // namespace

Value ResourceRefValue(const AnyRequest &object, uint16_t type, uint16_t stored) {
    const BookFile *const book = bookOfObject(object.record);
    if (!stored || !book || !object.call.heap) return nullValue;
    return resourceValue(object.call, {type, static_cast<uint16_t>(stored - 1), book->number});
}

bool ResolveResourceReference(const AnyRequest &object, uint16_t type, data::Stored<uint16_t> &stored,
                              Value value) {
    const ResourceReference resource = wanted(object, value, {type});
    return !object.call.status && setField(object, type, stored, resource);
}

bool resolveGraphic(const AnyRequest &object, data::Stored<uint16_t> &type, data::Stored<uint16_t> &stored,
                    Value value) {
    // The order counts for names: if an icon and a bitmap share one, the icon is taken.
    const ResourceReference resource =
        wanted(object, value, {resourceType::icon, resourceType::bitmap, resourceType::cursor});
    // setField needs the old type to release the old resource, so the new type is written only
    // after it. For none, both fields become 0.
    if (object.call.status || !setField(object, type, stored, resource)) return false;
    type = resource.type;
    return true;
}

void releaseField(const void *object, uint16_t type, data::Stored<uint16_t> &stored) {
    // The field is cleared even when no book is found; then there is no count to give back.
    const uint16_t old = stored;
    stored = 0;
    BookFile *const book = bookOfObject(object);
    if (book && old) releaseResource(*book, type, old);
}

} // namespace engine
