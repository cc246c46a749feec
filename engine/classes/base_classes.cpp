// The classes on which all others stand. They have no objects of their own.
#include "engine/books/book_file.h"
#include "engine/classes/class_registry.h"
#include "engine/classes/object_parts.h"
#include "engine/classes/property_descriptions.h"
#include "engine/clients/clients.h"
#include "engine/display/record_styles.h"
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
    // Takes back the one that countObject added. A class that answers destroy itself has to pass
    // it on, or the object stays counted.
    countObject(&object, -1);
}
int inStream(const std::byte &) {
    return 1;
}

// Stands behind the property table of baseClass, so a get or set that no class on the way has
// answered ends here. The 0 means nothing; the status tells the sender.
int64_t noSuchProperty(AnyRequest &request) {
    request.call.status = status::unknownProperty;
    return 0;
}

// baseClass has no fallback for messages as it has for properties: for a message not listed here,
// find answers null and no status is set.
constexpr MessageAnswer baseMessages[] = {
    answer<objectMessage::destroy, objectGoes>,
    answer<objectMessage::countObject, objectComes>,
    answer<objectMessage::writeStream, inStream>,
    answer<objectMessage::readStream, inStream>,
};
int nothing(const std::byte &) {
    return 0;
}
// Reading property none gives 0 without a failure. It has no setter, so a set falls through to
// noSuchProperty and fails.
constexpr PropertyAccess baseProperties[] = {has<property::none, nothing>};

// ---- userClass: objects that come and go, and what a class says of itself ----

// Tells the clients that want to know about pages, viewers and what is visible on pages (event 90).
void tellOfChange(const AnyRequest &object, uint16_t change, std::byte *owner) {
    const BookFile *const book = bookOfObject(object.record);
    if (!book || !owner) return;
    std::vector<Client> listeners = instancesOfBook(*book);
    // Keeps only the clients that asked for object states; with none left, the work below is
    // spared.
    std::erase_if(listeners, [](Client client) { return !instanceOf(client)->wantsObjectStates; });
    if (listeners.empty()) return;

    // A record of its own, so that asking for visibility can't disturb the status of the call
    // being served.
    CallRecord own;
    const uint16_t classId = classOf(object.record), ownerClass = classOf(owner);
    const bool isOnLayer = ownerClass == objectClass::Page || ownerClass == objectClass::Background;
    const bool isVisible = DispatchGet(own, object.record, property::visible) != 0;
    // Pages and viewers are reported whether visible or not. Anything else must be visible and
    // have a page or background as the owner given here: a visible button whose owner is a group
    // brings no event.
    if (classId != objectClass::Page && classId != objectClass::Viewer && !(isOnLayer && isVisible)) return;
    ObjectStateEvent event = objectState(object.record, owner, isVisible);
    for (const Client client : listeners) CdbNotifyInstance(client, event::objectState, change, &event);
}

// To a page, background, group or book, or away from it.
void membership(AnyRequest &object, uint16_t change, std::byte *owner) {
    constexpr uint16_t added = 1, removed = 2;
    // Registering comes before the clients are told, and may fail. The status is tested
    // afterwards, so a failed addition is not announced.
    if (change == added) NotifyEntriesRegister(object.call, object.record);
    if (change == removed) NotifyEntriesWithdraw(object.record);
    const uint8_t status = object.call.status; // those who are told may use the same call record
    if (!status && (change == added || change == removed)) tellOfChange(object, change, owner);
    object.call.status = status;
}
// Into a group, or out of one.
void ownerChanged(AnyRequest &object, uint16_t, std::byte *layer) {
    // Unlike membership, this tells the clients even when the call already carries a status, and
    // puts that status back afterwards.
    constexpr uint16_t moved = 3;
    const uint8_t status = object.call.status;
    tellOfChange(object, moved, layer);
    object.call.status = status;
}
constexpr MessageAnswer userMessages[] = {answer<objectMessage::membership, membership>,
                                          answer<objectMessage::ownerChanged, ownerChanged>};

// Answers -1 when the object has no book, the book has no classes of its own, or none has this
// name.
int classByName(AnyRequest &request, std::string_view name) {
    const BookFile *const book = bookOfObject(request.record);
    const ClassRow *const row = book && book->classes ? book->classes->find(name) : nullptr;
    return row ? row->id : -1;
}

Value object(AnyRequest &request) {
    return VALUENEWSTRING(request.call, classFacts(request.record).name);
}

Value listOfProperties(AnyRequest &request) {
    return propertyNames(request.call, classFacts(request.record));
}

Value propertyInfo(AnyRequest &request, std::string_view name) {
    const auto found = propertyOfClass(classFacts(request.record), name);
    return found ? PropertyDescribe(request.call, *found) : nullValue;
}

// One body for four properties, which differ only in the part of the word list they ask for.
template<PropertyWords which>
Value wordsOfProperty(AnyRequest &request, std::string_view name) {
    const auto found = propertyOfClass(classFacts(request.record), name);
    return found ? propertyWords(request.call, *found, which) : nullValue;
}

// The number to set when a script gives a word.
Value enumValue(AnyRequest &request, uint16_t number, Value word) {
    const auto found = propertyOfClass(classFacts(request.record), number);
    const Value text = found ? VALUETOSTRING(request.call, word) : noValue;
    // Three cases end in null: an unknown property, a value that can't become text, and a word the
    // property doesn't have. The second also leaves the script error of the conversion.
    const auto value = text ? found->numberOf(textOf(request.call, text)) : std::nullopt;
    return value ? Value::integer(*value) : nullValue;
}

// Properties that the system does not know by itself: their numbers by their names, and their types.
constexpr int unknownNumber = 0xFFFF;

int propertyByName(AnyRequest &request, std::string_view name) {
    const ClassRow &row = classFacts(request.record);
    const auto found = row.extension ? propertyOfClass(row, name) : std::nullopt;
    // A name may also lead to a property numbered below 0x9000. That counts as unknown here:
    // 0x4010 would be answered as 0xFFFF, 0x9002 as itself.
    return found && found->number >= firstLibraryProperty ? int{found->number} : unknownNumber;
}
// Asks by number and, unlike propertyByName, doesn't first check that the class comes from a
// library; the limit of 0x9000 alone sorts out the system's properties.
int propertyType(AnyRequest &request, uint16_t number) {
    const auto found = propertyOfClass(classFacts(request.record), number);
    return found && number >= firstLibraryProperty ? static_cast<int>(found->type) : unknownNumber;
}

// Empty for a class that comes from no library. The view points into the class row, and the text
// is copied to the sender when the answer is handed over.
std::string_view libraryOfClass(AnyRequest &request) {
    const ClassRow &row = classFacts(request.record);
    return row.extension ? std::string_view(row.extension->library) : std::string_view();
}

// All of these can only be read. A set finds no procedure in this table and goes on to partsClass.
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
    has<property::propertyByName, propertyByName>,
    has<property::propertyType, propertyType>,
    has<property::libraryOfClass, libraryOfClass>,
};

} // namespace

// The end of the chain: it has no base, so its two fallbacks must answer what is left. These
// objects refer to each other by address and are built before any code runs, so the order in which
// files are initialized doesn't matter.
constinit const ClassProcedures baseClass{
    nullptr, baseMessages, baseProperties, {.get = noSuchProperty, .set = noSuchProperty}};
constinit const ClassProcedures userClass{&partsClass, userMessages, userProperties};
// Lists nothing, so each request goes on to userClass.
constinit const ClassProcedures bookObjectClass{&userClass, {}, {}};

} // namespace engine
