/*
 * Adds extensions to a book and removes them, answers what scripts ask about them, and brings
 * messages from extensions to scripts. The tables at the end of the first part lead scripts and
 * menus to add and remove, either with a name or, without one, through a dialog. Both send a
 * message to the book at hand and turn its result into a box for the user or an error in the
 * runtime's call record, which callers look at afterwards. sendForExtension goes the other way: it
 * converts plain data to values, sends the message and converts the answer back.
 */
#include "app/shell/books/extensions.h"
#include "app/runtime/error_numbers.h"

#include "app/runtime/builtin.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/script_errors.h"
#include "app/shell/books/books.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/dialogs/dialogs.h"
#include "app/shell/dialogs/remove_extension.h"
#include "data/default-handlers.h"
#include "data/properties.h"
#include "engine/extensions/libraries.h"
#include "engine/values/conversion.h"
#include "engine/values/numbers.h"
#include "engine/values/strings.h"
#include "platform/text.h"
#include "utilities/files.h"

#include <cmath>

namespace app {

using engine::Value;

// The call record is a local one, so a failure here leaves no trace in that of a running script.
std::vector<std::string> extensionsOf(Value book) {
    engine::CallRecord own;
    std::vector<std::string> names;
    CDBGETVALUE(own, book, data::property::extensionList, &names);
    return names;
}

// The status stays in the caller's record: classesOf needs it to tell a missing extension from one
// without classes.
engine::LibraryDetails extensionDetails(engine::CallRecord &call, Value book, std::string_view name) {
    engine::LibraryDetails details;
    CDBSENDVALUE(call, book, data::objectMessage::extensionInfo, &name, &details);
    return details;
}

namespace {

using std::string_view;
namespace objectMessage = data::objectMessage;
namespace property = data::property;

// The user has to know, also when a script has asked for it.
void tellUser(uint16_t title, uint16_t text) {
    showBox(title, text, platform::MB_OK | platform::MB_ICONINFORMATION);
}

// Chooses between two errors after adding has failed: is there no such file, or is it one that
// can't be used? If the path search finds nothing, the system gets the bare file name and looks in
// its own places.
bool isFile(string_view name) {
    constexpr uint16_t notFound = 2;
    if (!utilities::FILEINWINPATH(name).empty()) return true;
    const platform::Module module = platform::LoadLibrary(utilities::fileNameOf(name));
    if (module.number() >= platform::lowestModule) FreeLibrary(module);
    // A number below lowestModule is an error. Any but 2 still means that a file was found, so the
    // answer is true for a library that is there but doesn't load.
    return module.number() != notFound;
}

bool add(Program &program, string_view name) {
    constexpr uint16_t title = 1152, isThere = 8411;
    // The engine's error goes to a separate record, so that a more exact one can be given to the
    // script below. The client has to be the same as that of the script.
    engine::CallRecord &call = program.runtime.call, own;
    own.client = call.client;
    const auto added = static_cast<engine::AddedLibrary>(
        CDBSENDVALUEEX(own, call.client, call.book, objectMessage::addExtension, &name));
    // This comes before the look at the status, so that it keeps its own error number and names
    // the file without its folder.
    if (added == engine::AddedLibrary::elsewhere)
        return refuse(program, errorNumber::neededBeside, utilities::fileNameOf(name));
    if (own.status || added == engine::AddedLibrary::failed)
        return refuse(program, isFile(name) ? errorNumber::extensionNotAdded : errorNumber::noSuchFile,
                      std::string(name) + engine::unsearchedFolders());
    // An extension that is there already counts as success: the user gets a box, the script no
    // error.
    if (added == engine::AddedLibrary::known) tellUser(title, isThere);
    return true;
}

// Its handlers no longer answer.
void leaveSystemBook(Runtime &runtime, string_view name) {
    // The list is built anew without the book and then set as a whole, so the indexes stay right
    // during the walk. Folders and case don't count: "tools.sbk" also takes out
    // "C:\BOOKS\TOOLS.SBK".
    engine::CallRecord &call = runtime.call;
    const Value known = runtime.systemBooks.names, left = engine::VALUENEWSTACK(call);
    for (uint32_t i = 0; i < STACKGETSIZE(call, known); ++i) {
        const Value path = STACKELEMENT(call, known, i);
        const string_view file = utilities::fileNameOf(textOf(call, path));
        if (platform::lstrcmpi(file, utilities::fileNameOf(name)) != 0) appendBelow(call, left, path);
    }
    runtime.systemBooks.set(runtime, left);
}

// What has been undone may need it.
bool remove(Program &program, string_view name) {
    constexpr uint16_t title = 1155, notThere = 8412, objectsLeft = 8413, isNeeded = 8414;
    Runtime &runtime = program.runtime;
    if (!SendObjectMessage(runtime, runtime.call.book, objectMessage::closeUndo)) return false;
    engine::CallRecord own;
    // This has to be asked before the removal, because afterwards the book no longer knows the
    // extension.
    const bool isSystemBook = extensionDetails(own, runtime.call.book, name).isSystemBook;
    const auto answer = SendObjectMessage(runtime, runtime.call.book, objectMessage::removeExtension, &name);
    if (!answer) return false;
    // Within this function the name hides the other refuse: here the user reads the reason in a
    // box, and the script is stopped without an error message of its own.
    const auto refuse = [&](uint16_t reason) {
        tellUser(title, reason);
        return stopSilently(program);
    };
    switch (static_cast<engine::RemovedLibrary>(*answer)) {
    case engine::RemovedLibrary::unknown: return refuse(notThere);
    case engine::RemovedLibrary::inUse: return refuse(objectsLeft);
    case engine::RemovedLibrary::isNeeded: return refuse(isNeeded);
    default:
        if (isSystemBook) leaveSystemBook(runtime, name);
        // Changing the list of system books can fail as well, and that leaves its error here.
        return !runtime.call.error;
    }
}

// ---- By hand ----

bool addByHand(Program &program) {
    // The viewer may show another book by the time the dialog closes, so the book is remembered
    // and compared before anything is added. Cancelling counts as success.
    const engine::Reference book = program.viewers.current().book;
    std::string path;
    return !askForFile(program, FilePurpose::addExtension, path) ||
           (stillShows(program, program.viewers.current(), book) && add(program, path));
}

bool removeByHand(Program &program) {
    const engine::Reference book = program.viewers.current().book;
    // The check is repeated for each name, since removing one sends messages and shows boxes,
    // after which the viewer may show something else. The first failure ends the loop; choosing
    // nothing gives true.
    for (const std::string &name : chooseExtensionsToRemove(program))
        if (!stillShows(program, program.viewers.current(), book) || !remove(program, name)) return false;
    return true;
}

// ---- What scripts and menus do ----

template<bool (*change)(Program &, string_view), bool (*byHand)(Program &)>
void named(Runtime &runtime, string_view name) {
    // An empty name opens the dialog. The result is dropped, as these routines return nothing to
    // the script.
    name.empty() ? byHand(programOf(runtime)) : change(programOf(runtime), name);
}

// Each argument is a name, or a list of names.
template<bool (*change)(Program &, string_view), bool (*byHand)(Program &)>
Value changeExtensions(Runtime &runtime, const DefaultCall &call) {
    Program &program = programOf(runtime);
    if (call.arguments.empty()) return Value::boolean(byHand(program));
    for (const Value argument : call.arguments)
        forEachObject(runtime, argument, [&](Value given) {
            const Value name = VALUEAS(runtime.call, engine::valueType::string, given);
            // The name is copied, so that it outlives whatever happens to the value during the
            // change. What can't become text is passed over.
            if (name) change(program, std::string(textOf(runtime.call, name)));
        });
    return Value::boolean(!runtime.call.error);
}

// Without one the book at hand is meant.
Value bookOr(Runtime &runtime, Value book) {
    return book.isNull() ? Value(runtime.call.book) : book;
}

bool isAdded(Runtime &runtime, string_view name, Value book) {
    // A message that fails counts as "not added".
    return SendObjectMessage(runtime, bookOr(runtime, book), objectMessage::hasExtension, &name)
               .value_or(0) != 0;
}

Value toList(engine::CallRecord &call, const std::vector<std::string> &texts) {
    // No texts give null and not an empty list.
    if (texts.empty()) return engine::nullValue;
    const Value list = engine::VALUENEWSTACK(call);
    for (const std::string &text : texts) appendBelow(call, list, VALUENEWSTRING(call, text));
    return list;
}

Value allAdded(Runtime &runtime, Value book) {
    std::vector<std::string> names;
    // Unlike extensionsOf this goes through the runtime, since a script is asking.
    GetObjectProp(runtime, bookOr(runtime, book), property::extensionList, &names);
    return toList(runtime.call, names);
}

// The classes that it has brought.
Value classesOf(Runtime &runtime, string_view name, Value book) {
    engine::CallRecord own;
    const engine::LibraryDetails details =
        extensionDetails(own, objectBehind(runtime, bookOr(runtime, book)), name);
    // The engine's status is replaced by an error that names the extension. The details are then
    // left as they came.
    if (own.status) CDBSETPLERR(runtime.call, errorNumber::extensionNotAdded, name);
    std::vector<std::string> names;
    for (const auto &one : details.classes) names.push_back(one.name);
    return toList(runtime.call, names);
}

uint32_t uses(Runtime &runtime, string_view name, Value book) {
    return static_cast<uint32_t>(
        GetObjectProp(runtime, bookOr(runtime, book), property::extensionProperty, &name).value_or(0));
}

// These differ from the commands below in what they return: installFile gives nothing back, while
// AddExtension answers true or false. Both end in add.
constexpr Binding routines[] = {
    {"installFile", bind<named<add, addByHand>>}, {"uninstallFile", bind<named<remove, removeByHand>>},
    {"isExtensionAdded", bind<isAdded>},          {"queryObject", bind<classesOf>},
    {"queryAddedExtension", bind<allAdded>},      {"extensionRefCount", bind<uses>},
};
constexpr Command commands[] = {
    {data::DefaultRoutine::AddExtension, changeExtensions<add, addByHand>},
    {data::DefaultRoutine::RemoveExtension, changeExtensions<remove, removeByHand>},
};

} // namespace

// Without extern a const object would be visible in this file only. constinit makes sure that it
// is ready before any code runs at start.
extern constinit const Feature extensionFeature{routines, commands};

// ---- Messages from extensions ----

namespace {

Value toValue(engine::CallRecord &call, const engine::ScriptDatum &datum) {
    if (const auto *const text = std::get_if<std::string>(&datum)) return VALUENEWSTRING(call, *text);
    if (const auto *const real = std::get_if<double>(&datum)) return VALUENEWFROMDOUBLE(call, *real);
    if (const auto *const number = std::get_if<int32_t>(&datum)) return VALUENEWFROMLONG(call, *number);
    if (const auto *const logical = std::get_if<bool>(&datum)) return Value::boolean(*logical);
    return engine::nullValue;
}

engine::ScriptDatum toDatum(engine::CallRecord &call, Value value) {
    if (!value || value.isNull()) return {};
    // Logical values come first, as further down they would end as text.
    if (value == Value::boolean(true) || value == Value::boolean(false)) return value == Value::boolean(true);
    const engine::TryOnly trying(call);
    if (!value.isText()) {
        const auto real = engine::VALUEASC<double>(call, engine::valueType::double_, value);
        // Whole numbers that fit become integers: 3.0 gives 3, while 2.5 and 3000000000 stay real.
        // The range is checked before the cast, which would be undefined beyond it. Text never
        // gets here, so "12" stays text.
        const bool isWhole = real && std::abs(*real) <= INT32_MAX && std::trunc(*real) == *real;
        if (isWhole) return static_cast<int32_t>(*real);
        if (real) return *real;
    }
    return std::string(textOf(call, VALUETOSTRING(call, value)));
}

} // namespace

bool sendForExtension(Program &program, Viewer &viewer, engine::ScriptCall &request) {
    Runtime &runtime = program.runtime;
    engine::CallRecord &call = runtime.call;
    const engine::Reference kept(engine::CDBREFVALUE(request.object)); // a handler may delete it
    // The viewer is the current one for as long as this object lives, thus also while an error is
    // reported.
    const CurrentViewer current(program.viewers, viewer);
    std::vector<Value> arguments;
    for (const engine::ScriptDatum &datum : request.arguments) arguments.push_back(toValue(call, datum));
    const Value answer = runtime.machine->send({.name = request.message, .receiver = kept}, arguments);
    // That no handler took the message is forgotten here, before the next lines would treat it as
    // a failure.
    if (call.error.number == errorNumber::noHandler) CDBRESETPLERR(call);
    // An error in a script that runs already ends that one, too.
    if (call.error && !runtime.machine->isInScript()) ReportPendingScriptError(runtime);
    if (!call.error) request.answer = toDatum(call, answer);
    // Index 0 is the empty alternative, so a handler that answers null counts as none that
    // answered.
    return request.answer.index() != 0;
}

} // namespace app
