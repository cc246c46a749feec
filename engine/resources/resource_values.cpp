/*
 * Wraps references to resources as script values and unwraps them again. A value points to a block
 * on the script heap that holds type, id and book number, not the resource itself, so it can
 * outlive the resource. The two VALUENEWRESOURCE calls look a resource up and pass the result
 * through found, which makes the value or records the script error.
 */
#include "engine/resources/resource_values.h"

#include "data/lookup.h"
#include "engine/resources/resources.h"
#include "engine/values/objects.h"
#include "engine/values/script_heap.h"
#include "engine/values/types.h"

#include <new>
#include <string>

namespace engine {
namespace {

struct ResourceDatum {
    ResourceReference resource;
    uint32_t reserved = 0;
};

Value found(CallRecord &call, ResourceReference resource, const std::string &wanted) {
    if (resource) return resourceValue(call, resource);
    // An error that is already recorded is kept, as it is nearer to the cause.
    if (!call.error) CDBSETPLERR(call, errorNumber::notAResource, wanted);
    return noValue;
}

Value referenceOfBook(const CallRecord &call, Value book) {
    return book.isObject() ? referenceOf(call, book) : book;
}

} // namespace

std::string_view resourceTypeName(uint16_t type) {
    const data::Symbol *const symbol = data::findSymbol(data::SymbolTable::resourceTypes, type);
    return symbol ? symbol->name : std::string_view();
}

Value resourceValue(CallRecord &call, ResourceReference resource) {
    void *const block = newBlock(call, sizeof(ResourceDatum), valueType::resourceRef);
    // The datum is built in place inside the heap block; it needs no destructor, so the block can
    // simply be dropped.
    return block ? HEAPPOINTERTOVALUE(*call.heap, new (block) ResourceDatum{resource}) : noValue;
}

ResourceReference resourceBehind(const CallRecord &call, Value value) {
    // The type is tested before the cast, since other values have different contents behind them.
    if (value.type() != valueType::resourceRef || !call.heap) return {};
    return reinterpret_cast<const ResourceDatum *>(HEAPVALUETOPOINTER(*call.heap, value))->resource;
}

Value VALUENEWRESOURCE(CallRecord &call, Value book, uint16_t type, uint32_t id) {
    // The last argument is the text for the error: for a bitmap with id 5 it reads "bitmap id 5".
    return found(call, findResource(call, referenceOfBook(call, book), type, id),
                 std::string(resourceTypeName(type)) + " id " + std::to_string(id));
}
Value VALUENEWRESOURCE(CallRecord &call, Value book, uint16_t type, std::string_view name) {
    return found(call, findResource(call, referenceOfBook(call, book), type, name),
                 std::string(resourceTypeName(type)) + ' ' + std::string(name));
}

} // namespace engine
