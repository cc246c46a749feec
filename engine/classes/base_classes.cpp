// The classes on which all others stand. They have no objects of their own.
#include "engine/books/book_file.h"
#include "engine/classes/class_registry.h"
#include "engine/classes/object_parts.h"
#include "engine/classes/property_descriptions.h"
#include "engine/clients/clients.h"
#include "engine/objects/page_object.h"
#include "engine/scripts/notify_tables.h"
#include "engine/values/conversion.h"
#include "engine/values/strings.h"

namespace engine {
namespace {

// ---- baseClass: whatever nobody answers ends here ----

void objectComes(std::byte &object) {
    countObject(&object, 1);
}
void objectGoes(std::byte &object) {
    countObject(&object, -1);
}
int inStream(const std::byte &) {
    return 1;
}

int64_t noSuchProperty(AnyRequest &request) {
    request.call.status = status::unknownProperty;
    return 0;
}

constexpr MessageAnswer baseMessages[] = {
    answer<objectMessage::destroy, objectGoes>,
    answer<objectMessage::countObject, objectComes>,
    answer<objectMessage::writeStream, inStream>,
    answer<objectMessage::readStream, inStream>,
};
int nothing(const std::byte &) {
    return 0;
}
constexpr PropertyAccess baseProperties[] = {has<property::none, nothing>};

// ---- userClass: objects that come and go, and what a class says of itself ----

// Tells the clients that want to know about pages, viewers and what is visible on pages (event 90).
void tellOfChange(const AnyRequest &object, uint16_t change, std::byte *owner) {
    const BookFile *const book = bookOfObject(object.record);
    if (!book || !owner) return;
    std::vector<Client> listeners = instancesOfBook(*book);
    std::erase_if(listeners, [](Client client) { return !instanceOf(client)->wantsObjectStates; });
    if (listeners.empty()) return;

    CallRecord own;
    const auto idOf = [&](std::byte *record) {
        return static_cast<uint32_t>(DispatchGet(own, record, property::idNumber));
    };
    const uint16_t classId = classOf(object.record), ownerClass = classOf(owner);
    const bool isOnLayer = ownerClass == objectClass::Page || ownerClass == objectClass::Background;
    const bool isVisible = DispatchGet(own, object.record, property::visible) != 0;
    if (classId != objectClass::Page && classId != objectClass::Viewer && !(isOnLayer && isVisible)) return;
    ObjectStateEvent event{.classId = classId,
                           .id = idOf(object.record),
                           .layerId = isOnLayer ? idOf(owner) : 0,
                           .onBackground = ownerClass == objectClass::Background,
                           .parentClass = isOnLayer ? ownerClass : uint16_t{objectClass::Book},
                           .parentId = isOnLayer ? idOf(owner) : 0,
                           .state = isVisible};
    for (const Client client : listeners) CdbNotifyInstance(client, event::objectState, change, &event);
}

// To a page, background, group or book, or away from it.
void membership(AnyRequest &object, uint16_t change, std::byte *owner) {
    constexpr uint16_t added = 1, removed = 2;
    if (change == added) NotifyEntriesRegister(object.call, object.record);
    if (change == removed) NotifyEntriesWithdraw(object.record);
    const uint8_t status = object.call.status; // those who are told may use the same call record
    if (!status && (change == added || change == removed)) tellOfChange(object, change, owner);
    object.call.status = status;
}
constexpr MessageAnswer userMessages[] = {answer<objectMessage::membership, membership>};

std::string_view className(const std::byte &object) {
    CallRecord own;
    const ClassRow *const row = ClassRowOf(own, &object);
    return row ? row->name : std::string_view();
}

Value object(AnyRequest &request) {
    return VALUENEWSTRING(request.call, className(*request.record));
}

int classByName(AnyRequest &request, std::string_view name) {
    const BookFile *const book = bookOfObject(request.record);
    const ClassRow *const row = book && book->classes ? book->classes->find(name) : nullptr;
    return row ? row->id : -1;
}

Value listOfProperties(AnyRequest &request) {
    return propertyNames(request.call, classOf(request.record));
}

Value propertyInfo(AnyRequest &request, std::string_view name) {
    const auto found = propertyOfClass(classOf(request.record), name);
    return found ? PropertyDescribe(request.call, *found) : nullValue;
}

template<PropertyWords which>
Value wordsOfProperty(AnyRequest &request, std::string_view name) {
    const auto found = propertyOfClass(classOf(request.record), name);
    return found ? propertyWords(request.call, *found, which) : nullValue;
}

// The number to set when a script gives a word.
Value enumValue(AnyRequest &request, uint16_t number, Value word) {
    const auto found = propertyOfClass(classOf(request.record), number);
    const Value text = found ? VALUETOSTRING(request.call, word) : noValue;
    const auto value = text ? found->numberOf(textOf(request.call, text)) : std::nullopt;
    return value ? Value::integer(*value) : nullValue;
}

// Only extension classes have properties that the system does not know by itself.
int unknownNumber(const std::byte &) {
    return 0xFFFF;
}

constexpr PropertyAccess userProperties[] = {
    has<property::object, object>,
    has<property::propertyList, listOfProperties>,
    has<property::propertyInfo, propertyInfo>,
    has<property::propertyEnum, wordsOfProperty<PropertyWords::all>>,
    has<property::propertyEnumString, wordsOfProperty<PropertyWords::words>>,
    has<property::propertyEnumInt, wordsOfProperty<PropertyWords::numbers>>,
    has<property::propertyEnumRange, wordsOfProperty<PropertyWords::range>>,
    has<property::enumValue, enumValue>,
    has<property::classByName, classByName>,
    has<property::propertyByName, unknownNumber>,
    has<property::propertyType, unknownNumber>,
};

} // namespace

constinit const ClassProcedures baseClass{
    nullptr, baseMessages, baseProperties, {.get = noSuchProperty, .set = noSuchProperty}};
constinit const ClassProcedures userClass{&partsClass, userMessages, userProperties};
constinit const ClassProcedures bookObjectClass{&userClass, {}, {}};

} // namespace engine
