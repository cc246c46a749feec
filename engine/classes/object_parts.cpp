/*
 * Answers the messages and properties that concern an object's user properties, script and shared
 * script. Records of different classes keep these fields in different places, so partsOf picks the
 * layout by class id and gives access to the fields in the record itself. The user property
 * functions work through it, while scripts and shared scripts are reached by calls of their own.
 * The two tables at the end tie the functions to their numbers, and partsClass joins them to
 * baseClass.
 */
#include "engine/classes/object_parts.h"

#include "engine/classes/class_table.h"
#include "engine/resources/resource_fields.h"
#include "engine/resources/resource_values.h"
#include "engine/resources/shared_scripts.h"
#include "engine/scripts/compiled_script.h"
#include "engine/scripts/handler_cache.h"
#include "engine/scripts/object_scripts.h"
#include "engine/values/lists.h"
#include "engine/values/strings.h"

namespace engine {
namespace {

// The flags are given as a member pointer because the records name that field differently. The
// const is cast away so that setters can write through the parts; a caller with a const object
// must not do so.
template<class Record, auto flags>
ObjectParts partsIn(const void *object) {
    auto *const record = const_cast<Record *>(static_cast<const Record *>(object));
    return {record->userProperties, record->script, record->*flags};
}

} // namespace

std::optional<ObjectParts> partsOf(const void *object) {
    // These classes have record layouts of their own and are recognised by id alone, without a
    // class table.
    switch (classOf(object)) {
    case objectClass::Book: return partsIn<data::Book, &data::Book::flags>(object);
    case objectClass::Page:
    case objectClass::Background: return partsIn<data::Page, &data::Page::flags>(object);
    case objectClass::Viewer: return partsIn<data::Viewer, &data::Viewer::flags>(object);
    case objectClass::Hotword:
    case objectClass::RHOTWORD: return partsIn<data::Hotword, &data::Hotword::objectFlags>(object);
    }
    // A record of its own keeps a failed class lookup from changing the caller's status.
    CallRecord own;
    const ClassRow *const row = ClassRowOf(own, object);
    // Classes marked as drawn share the layout of PageObject. For the rest there are no parts, and
    // reading their records this way would hit other data.
    if (!row || !row->is(classMark::drawn)) return std::nullopt;
    return partsIn<data::PageObject, &data::PageObject::objectFlags>(object);
}

namespace {

void destroy(AnyRequest &object) {
    if (const auto parts = partsOf(object.record)) {
        // What the record refers to is given up first, while the fields that lead there can still
        // be read.
        UserPropertyFree(object.call, object.record, parts->userProperties);
        DeleteObjectScript(object.call, object.record);
        const Near<data::SharedScript> *const place = sharedScriptPlace(object.record);
        if (auto *const named = place ? nearRecord(object.record, *place) : nullptr)
            releaseField(object.record, resourceType::sharedScript, named->resource);
    }
    // Passed on even when the object has no parts, so that the base still gets the message.
    object.passOn();
}

// ---- User properties ----

UserProperties *propertiesOf(AnyRequest &object) {
    const auto parts = partsOf(object.record);
    // The address outlives `parts`, so ObjectParts must hold references into the record, not
    // copies. The status is set here, and callers only have to answer null, 0 or false.
    return parts ? &parts->userProperties : (object.fail(status::unknownProperty), nullptr);
}

Value userProperties(AnyRequest &object) {
    const UserProperties *const list = propertiesOf(object);
    return list ? UserPropertyNames(object.call, object.record, *list) : nullValue;
}
Value userProperty(AnyRequest &object, std::string_view name) {
    const UserProperties *const list = propertiesOf(object);
    return list ? UserPropertyGet(object.call, object.record, *list, name) : nullValue;
}
bool setUserProperty(AnyRequest &object, std::string_view name, Value value) {
    UserProperties *const list = propertiesOf(object);
    return list && UserPropertySet(object.call, object.record, *list, name, value);
}
uint32_t userPropertyInfo(AnyRequest &object, std::string_view name) {
    const UserProperties *const list = propertiesOf(object);
    return list ? UserPropertyInfo(object.call, object.record, *list, name) : 0;
}
using Bytes = std::vector<std::byte>;
int64_t userPropertyRaw(AnyRequest &object, std::string_view name, Bytes *into) {
    const UserProperties *const list = propertiesOf(object);
    if (!list) return 0;
    Bytes bytes = userPropertyBytes(object.call, object.record, *list, name);
    // Taken before the move, which leaves `bytes` empty. Without `into` the caller learns just the
    // size.
    const auto size = static_cast<int64_t>(bytes.size());
    if (into) *into = std::move(bytes);
    return size;
}
bool setUserPropertyRaw(AnyRequest &object, std::string_view name, const Bytes *bytes) {
    UserProperties *const list = propertiesOf(object);
    // A null pointer counts as no bytes, the same as an empty vector.
    return list && setUserPropertyBytes(object.call, object.record, *list, name, bytes ? *bytes : Bytes());
}

// ---- Scripts ----

int64_t script(AnyRequest &object, ObjectScript *into) {
    ObjectScript found = GetObjectScript(object.call, object.record);
    // As with the raw user property, the size is read before the script is moved away.
    const auto size = static_cast<int64_t>(found.size());
    if (into) *into = std::move(found);
    return size;
}
bool setScript(AnyRequest &object, const ObjectScript *script) {
    // A null pointer sets an empty script.
    return SetObjectScript(object.call, object.record, script ? *script : ObjectScript());
}
int discardCompiled(AnyRequest &object) {
    return ScriptDiscardCompiled(object.call, object.record);
}

// A mask: a handler with either bit passes the test in visitHandlers.
constexpr uint8_t anyNotify = handlerKind::notifyBefore | handlerKind::notifyAfter;

int visitHandlers(AnyRequest &object, const HandlerVisitor *visitor, bool onlyNotify) {
    if (!visitor) return 0;
    // The block is held here for the whole walk, so a visitor may change the object's script
    // without disturbing it.
    const std::vector<std::byte> block = GetObjectScript(object.call, object.record).compiled;
    for (size_t i = 0; i < handlerCount(block); ++i) {
        const HandlerInScript handler = handlerAt(block, i);
        // A handler that can't be read, or that is filtered out, never reaches the visitor and so
        // can't stop the walk. The answer is 0 when the visitor stops it or there is none, and 1
        // when the walk reaches the end.
        if (handler && (!onlyNotify || handler.kind & anyNotify) && !(*visitor)(handler)) return 0;
    }
    return 1;
}
int listHandlers(AnyRequest &object, const HandlerVisitor *visitor) {
    return visitHandlers(object, visitor, false);
}
int walkHandlers(AnyRequest &object, const HandlerVisitor *visitor) {
    return visitHandlers(object, visitor, true);
}

// The names of the handlers of one kind.
Value handlerList(AnyRequest &object, uint16_t kind) {
    Value names = nullValue;
    const HandlerVisitor add = [&](const HandlerInScript &handler) {
        // Only the low byte of the number asked for counts: 0x0102 looks for kind 2. The kind must
        // match exactly, unlike the bit test for notify handlers. True goes on to the next
        // handler.
        if (handler.kind != (kind & 0xFF)) return true;
        // The list is made at the first match, so an object without such handlers answers null and
        // not an empty list.
        if (names.isNull()) names = VALUENEWSTACK(object.call);
        // False, when the list can't be made or extended, ends the walk.
        return names && appendBelow(object.call, names, VALUENEWSTRING(object.call, handler.name));
    };
    listHandlers(object, &add);
    return names ? names : nullValue;
}

// Fixes the kind at compile time, because these two properties come without an argument that could
// name it.
template<uint8_t kind>
Value notifyNames(AnyRequest &object) {
    return handlerList(object, kind);
}

// ---- Shared scripts: those of objects on pages stand elsewhere (page_object_properties.cpp) ----

Value sharedScript(AnyRequest &object) {
    const ResourceReference script = sharedScriptOf(object.record);
    // Without a heap there is nowhere to build the value, so the answer is null.
    return script && object.call.heap ? resourceValue(object.call, script) : nullValue;
}
bool setSharedScript(AnyRequest &object, Value script) {
    Near<data::SharedScript> *const place = sharedScriptPlace(object.record);
    if (!place) return object.fail(status::unknownProperty);
    // Taking away a shared script that was never set needs no record, so none is made.
    if ((!script || script.isNull()) && !*place) return false;
    // The record is made at the first set and used again by later ones. If there is no room, the
    // offset stays 0 and the set fails below.
    if (!*place) place->offset = OBJNEWNEAR(object.call, object.record, sizeof(data::SharedScript)).offset;
    data::SharedScript *const named = nearRecord(object.record, *place);
    if (!named || !ResolveResourceReference(object, resourceType::sharedScript, named->resource, script))
        return false;
    named->type = resourceType::sharedScript;
    // Cached handlers may still come from the script named before, so the cache is emptied once
    // the new one is in place.
    HCACHEPURGE();
    return true;
}

// A message that isn't listed here goes on to the base class.
constexpr MessageAnswer messages[] = {
    answer<objectMessage::destroy, destroy>,
    answer<objectMessage::listHandlers, listHandlers>,
    answer<objectMessage::walkHandlers, walkHandlers>,
    answer<objectMessage::discardCompiled, discardCompiled>,
};
// Entries with a single function, such as `userproperties` and `handlerList`, have no setter here.
constexpr PropertyAccess properties[] = {
    has<property::script, script, setScript>,
    has<property::userproperties, userProperties>,
    has<property::userProperty, userProperty, setUserProperty>,
    has<property::userPropertyInfo, userPropertyInfo>,
    has<property::userPropertyRaw, userPropertyRaw, setUserPropertyRaw>,
    has<property::handlerList, handlerList>,
    has<property::notifybeforemessages, notifyNames<handlerKind::notifyBefore>>,
    has<property::notifyaftermessages, notifyNames<handlerKind::notifyAfter>>,
    has<property::sharedscript, sharedScript, setSharedScript>,
};

} // namespace

// Built at compile time, so that other classes can name it as their base whatever the order in
// which files are initialised.
constinit const ClassProcedures partsClass{&baseClass, messages, properties};

} // namespace engine
