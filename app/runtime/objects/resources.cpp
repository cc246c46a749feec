// Resources of books as scripts name and use them: `import bitmap resource "sun.bmp" as "sun"`.
#include "app/runtime/objects/resources.h"

#include "app/runtime/builtin.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/objects/object_calls.h"
#include "data/properties.h"
#include "engine/clients/object_texts.h"
#include "engine/resources/bitmap_data.h"
#include "engine/resources/filter.h"
#include "engine/resources/resource_values.h"
#include "engine/resources/resources.h"
#include "engine/status.h"
#include "engine/values/numbers.h"
#include "engine/values/objects.h"
#include "platform/memory.h"

#include <algorithm>

namespace app {
namespace {

using engine::CallRecord;
using engine::ResourceReference;
using engine::Value;
using std::string_view;
namespace property = data::property;
namespace resourceType = engine::resourceType;

// A status of the engine is the number of the error that tells it.
bool succeeded(CallRecord &call, string_view what = {}) {
    // The text names what failed, such as the file; it stays empty where the caller has nothing to
    // add.
    if (call.status) CDBSETPLERR(call, call.status, what);
    return !call.status;
}

// Callers test the result before they go on. When it is empty the error is already set, so they
// just return.
ResourceReference given(CallRecord &call, Value resource) {
    const ResourceReference found = resourceBehind(call, resource);
    if (!found) CDBSETPLERR(call, engine::errorNumber::notAResource, resource);
    return found;
}

// ---- Naming them ----

// An object stands for its book.
Value bookOf(Runtime &runtime, Value owner, engine::Reference &kept) {
    // The reference is stored in the caller's variable and the returned value is made from it. The
    // caller's variable therefore has to outlive the use of that value.
    kept = engine::Reference(CDBBOOKOFVALUE(runtime.call, objectBehind(runtime, owner)));
    return kept;
}
Value resourceById(Runtime &runtime, Value owner, uint32_t id, uint16_t type) {
    // Declared ahead of the call so that the book's reference lasts until the resource value has
    // been built.
    engine::Reference book;
    return VALUENEWRESOURCE(runtime.call, bookOf(runtime, owner, book), type, id);
}
Value resourceByName(Runtime &runtime, Value owner, string_view name, uint16_t type) {
    engine::Reference book;
    return VALUENEWRESOURCE(runtime.call, bookOf(runtime, owner, book), type, name);
}

uint16_t resourceCount(Runtime &runtime, uint16_t type, Value book) {
    // The enumeration is counted only after the status is checked. A failure gives 0 with an error
    // set, while a book without such resources gives 0 and no error.
    const auto all = RESMGRENUM(runtime.call, objectBehind(runtime, book), type);
    return succeeded(runtime.call) ? static_cast<uint16_t>(all.size()) : uint16_t{0};
}
Value resourceList(Runtime &runtime, uint16_t type, Value book) {
    CallRecord &call = runtime.call;
    const auto all = RESMGRENUM(call, objectBehind(runtime, book), type);
    // One status check below covers both the enumeration and the new list; a failure of either
    // gives null.
    const Value list = engine::VALUENEWSTACK(call);
    if (!succeeded(call)) return engine::nullValue;
    // The list receives names as text, not references. The first push that fails ends the loop,
    // and the list is returned as far as it got.
    for (const ResourceReference resource : all)
        if (!STACKPUSHONE(call, list,
                          OBJECTNAME(call, resourceValue(call, resource), engine::textOption::name)))
            break;
    return list;
}

// ---- Between books and files ----

void importResource(CallRecord &call, uint16_t type, string_view file, string_view name) {
    // The resource goes into the book of the call. The engine takes the name before the file, the
    // reverse of this function's parameters, and both are string_views, so the compiler would not
    // notice a swap.
    RESMGRIMPORT(call, call.book, type, name, file);
    succeeded(call, file);
}
void exportResource(CallRecord &call, Value resource, string_view file) {
    if (const ResourceReference source = given(call, resource)) {
        RESMGREXPORT(call, source, file);
        succeeded(call, file);
    }
}
void copyResource(Runtime &runtime, Value resource, Value book) {
    CallRecord &call = runtime.call;
    const ResourceReference source = given(call, resource);
    // Without a source the target stays empty and the book isn't looked up, so the single test
    // below covers both.
    const Value target = source ? objectBehind(runtime, book) : engine::noValue;
    if (!target) return;
    RESMGRCOPY(call, target, source);
    succeeded(call);
}
void removeResource(CallRecord &call, Value resource) {
    if (const ResourceReference unwanted = given(call, resource)) {
        RESMGRDELETE(call, unwanted);
        succeeded(call);
    }
}
void replaceResource(CallRecord &call, Value resource, string_view file) {
    if (const ResourceReference old = given(call, resource)) {
        // The qualifier picks the engine's function, which takes a ResourceReference, over this
        // one of the same name.
        engine::replaceResource(call, old, file);
        succeeded(call, file);
    }
}

// ---- For libraries that scripts call ----

uint16_t resourceHandle(CallRecord &call, Value resource) {
    // Copies the resource's bytes into a new global memory block and returns its number. Nothing
    // here frees the block, so it outlives the call and belongs to whoever receives the handle.
    const ResourceReference source = given(call, resource);
    if (!source) return 0;
    const engine::ResourceBytes data = RESMGREXTRACT(call, source);
    if (!succeeded(call)) return 0;
    // Movable memory is known by a handle, not an address; a library has to lock it to reach the
    // bytes.
    const platform::Block block = platform::GlobalAlloc(platform::GMEM_MOVEABLE, data.size());
    if (block) std::ranges::copy(data, platform::blockBytes(block).begin());
    return block.number();
}
uint16_t gdiHandle(CallRecord &call, Value resource) {
    const ResourceReference source = given(call, resource);
    if (!source) return 0;
    // The engine's 64-bit result is narrowed to a 16-bit handle, and only once the status shows
    // success; otherwise the script gets 0.
    const int64_t handle = RESMGREXTRACTGDI(call, source);
    return succeeded(call) ? static_cast<uint16_t>(handle) : uint16_t{0};
}

// ---- Properties ----

// How often it is used, and what its filter tells of it.
Value resourceInfo(CallRecord &call, ResourceReference resource) {
    namespace query = engine::filterQuery;
    // The length and meaning of the list depend on the type: the usage count is added for each
    // resource, the rest only where the filter is asked. A type that matches none of the tests
    // yields the count alone. Failures aren't checked here; getResourceProperty looks at the
    // status afterwards.
    const Value list = engine::VALUENEWSTACK(call);
    const auto add = [&](int64_t number) {
        appendBelow(call, list, engine::VALUENEWLONG(call, static_cast<int32_t>(number)));
    };
    const auto ask = [&](uint16_t code) { return engine::MessageValue(queryResource(call, resource, code)); };
    // The filter packs two 16-bit numbers into one answer, and the low half is added first. The
    // signed cast keeps negatives: 0xFFFF becomes -1, not 65535.
    const auto addBoth = [&](engine::MessageValue pair) {
        add(static_cast<int16_t>(pair.lo()));
        add(static_cast<int16_t>(pair.hi()));
    };
    add(RESMGRGETREFCNT(call, resource));
    if (engine::isGraphic(resource.type)) {
        addBoth(ask(query::extent));
        add(ask(query::bitsPerPixel));
    }
    if (resource.type == resourceType::cursor) addBoth(ask(query::hotSpot));
    if (resource.type == resourceType::bitmap) add(ask(query::size));
    if (resource.type == resourceType::palette) add(ask(query::paletteSize));
    return list;
}

// Ends a property call: with a clear status the value passes through, otherwise the error is set
// and the result is empty. An unknown property is reported as not supported; other statuses serve
// as the error number themselves.
std::optional<int64_t> answer(CallRecord &call, Value resource, int64_t made) {
    if (!call.status) return made;
    CDBSETPLERR(call,
                call.status == engine::status::unknownProperty ? errorNumber::notSupported : call.status,
                resource);
    return std::nullopt;
}

// The two property functions below are not bound here; they stand outside the unnamed namespace so
// that other code can call them directly.
constexpr Binding list[] = {
    {"resourceById", bind<resourceById>},
    {"resourceByName", bind<resourceByName>},
    {"resourceCount", bind<resourceCount>},
    {"resourceList", bind<resourceList>},
    {"importResource", bind<importResource>},
    {"exportResource", bind<exportResource>},
    {"copyResource", bind<copyResource>},
    {"removeResource", bind<removeResource>},
    {"replaceResource", bind<replaceResource>},
    {"ResourceHandle", bind<resourceHandle>},
    {"GDIhandle", bind<gdiHandle>},
};

} // namespace

std::optional<int64_t> getResourceProperty(Runtime &runtime, Value value, uint16_t number,
                                           engine::MessageValue into) {
    CallRecord &call = runtime.call;
    const ResourceReference resource = resourceBehind(call, value);
    // answer judges by this status, so one left from earlier would turn a good result into an
    // error.
    call.status = 0;
    switch (number) {
    // Needs no engine call after the status was cleared, so it skips answer.
    case property::idNumber: return resource.id;
    case property::name: {
        const std::string name = RESMGRGETNAME(call, resource);
        // Without a destination just the length is returned. Otherwise into has to point to a
        // std::string, which is overwritten.
        if (into) *into.to<std::string>() = name;
        return answer(call, value, static_cast<int64_t>(name.size()));
    }
    case property::resourceInfo: {
        const Value info = resourceInfo(call, resource);
        // The list travels as the raw word of its value, since the result is a plain integer.
        return answer(call, value, info.word);
    }
    case property::usechromakey: {
        const bool isUsed = keyColorOf(call, resource).isUsed;
        return answer(call, value, isUsed);
    }
    case property::keyColor: {
        const uint32_t color = keyColorOf(call, resource).color;
        return answer(call, value, color);
    }
    }
    // Reached by numbers that no case handles; the 0 passed on is dropped because the status is
    // set.
    call.status = engine::status::unknownProperty;
    return answer(call, value, 0);
}

bool setResourceProperty(Runtime &runtime, Value value, uint16_t number, engine::MessageValue to) {
    CallRecord &call = runtime.call;
    const ResourceReference resource = resourceBehind(call, value);
    call.status = 0;
    switch (number) {
    // A null value sets an empty name.
    case property::name: RESMGRSETNAME(call, resource, to ? *to.to<string_view>() : string_view()); break;
    case property::usechromakey:
    case property::keyColor: {
        // Colour and switch are stored together, so the current pair is read, one half changed and
        // the whole written back; setting the colour leaves isUsed as it was.
        engine::KeyColor key = keyColorOf(call, resource);
        // If the pair can't be read, nothing is written, and answer reports the status below.
        if (call.status) break;
        if (number == property::keyColor)
            key.color = static_cast<uint32_t>(to);
        else
            key.isUsed = to != 0;
        setKeyColor(call, resource, key);
        break;
    }
    default: call.status = engine::status::unknownProperty;
    }
    // The 1 is never seen by the caller; what counts is whether answer returned a value or set an
    // error.
    return answer(call, value, 1).has_value();
}

extern constinit const std::span<const Binding> resourceRoutines = list;

} // namespace app
