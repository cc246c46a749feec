// Scripts select objects of the page that is shown, as authors do, and clear them.
#include "app/runtime/objects/selecting.h"

#include "app/runtime/builtin.h"
#include "app/runtime/engine_calls.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/shell.h"
#include "data/classes.h"
#include "data/commands.h"
#include "data/default-handlers.h"
#include "data/properties.h"
#include "engine/clients/object_texts.h"
#include "engine/editing/selection.h"
#include "engine/status.h"
#include "engine/values/conversion.h"
#include "engine/values/objects.h"
#include "platform/machine.h"

namespace app {
namespace {

using engine::CallRecord;
using engine::Point;
using engine::Value;
namespace command = data::command;
namespace objectClass = data::objectClass;
namespace property = data::property;

// Objects whose scripts learn that they go. Those that are unselected meanwhile stay.
class Removal {
public:
    // The new removal goes on top of the running ones, so that `save` can reach it for as long as
    // it lives. Removals nest when a script that is being told removes something itself.
    explicit Removal(std::vector<engine::Reference> leaving) : objects(std::move(leaving)) {
        running().push_back(this);
    }
    // Takes off the last entry, whichever that is, so removals have to end in the reverse order of
    // their beginning. As local variables they do.
    ~Removal() { running().pop_back(); }
    // The running list holds the address of the object; a copy would not be in it, yet its
    // destructor would still take an entry off.
    Removal(const Removal &) = delete;
    Removal &operator=(const Removal &) = delete;

    // Takes the object out of every running removal, not just the innermost, since an outer one
    // may be waiting for the same object. Objects are compared by what they refer to, and nothing
    // happens when none matches.
    static void save(Value object) {
        for (Removal *const removal : running())
            std::erase_if(removal->objects, [&](const engine::Reference &leaving) {
                return CDBSAMEVALUEP(leaving, object, engine::Sameness::object);
            });
    }

    // What is still to be removed. It can shrink while scripts run, so `tellLeaving` walks through
    // a list of its own and reads this one at the end.
    std::vector<engine::Reference> objects;

private:
    struct Running {
        std::vector<Removal *> removals;
    };
    // One list for all removals that are under way, the innermost last.
    static std::vector<Removal *> &running() { return platform::own<Running>().removals; }
};

constexpr uint16_t tooMany = 8116, cannotSelect = 8176;

// Sends one selection command to the client and turns a bad status into the given script error.
// The answer comes from the error of the call, not from the status alone. The flag is set even
// when the command fails, so callers that know better correct it afterwards.
bool select(Runtime &runtime, uint16_t number, uint16_t error, engine::MessageValue a = {},
            engine::MessageValue b = {}) {
    CDBSENDSELECT(runtime.call, runtime.call.client, number, a, b);
    runtime.hasSelectedObjects = true;
    if (runtime.call.status) CDBSETPLERR(runtime.call, error);
    return !runtime.call.error;
}

void deselectAll(Runtime &runtime) {
    select(runtime, command::selectNone, cannotSelect);
    // Has to follow `select`, which has just set the flag to true.
    runtime.hasSelectedObjects = false;
}
void selectAll(Runtime &runtime) {
    select(runtime, command::selectAll, cannotSelect);
}
void selectType(Runtime &runtime, uint16_t classId) {
    // Hotwords are refused here, before the engine is asked.
    if (classId == objectClass::Hotword) return CDBSETPLERR(runtime.call, cannotSelect);
    select(runtime, command::selectClass, cannotSelect, classId);
}
void selectNet(Runtime &runtime, Point a, Point b) {
    deselectAll(runtime);
    // The two corners may come in any order. With a = (300, 50) and b = (100, 200) the engine gets
    // (100, 50) and (300, 200).
    select(runtime, command::selectInside, cannotSelect, engine::pack(std::min(a.x, b.x), std::min(a.y, b.y)),
           engine::pack(std::max(a.x, b.x), std::max(a.y, b.y)));
}

// Adds one object to what is selected already; callers that want it alone deselect first.
void selectOne(Runtime &runtime, Value object) {
    const Value reference = objectBehind(runtime, object);
    if (!reference) return;
    const uint16_t classId = reference.referenceClass();
    const bool isShownPage = CDBSAMEVALUEP(reference, runtime.call.page, engine::Sameness::object);
    // Must come before the loop below, which refuses every object of class Page, the shown one
    // included.
    if (isShownPage) return void(select(runtime, command::selectPage, cannotSelect));
    for (const uint16_t other :
         {objectClass::Page, objectClass::Viewer, objectClass::Book, objectClass::Background})
        if (classId == other) return CDBSETPLERR(runtime.call, errorNumber::notShown, object);
    CDBSENDSELECT(runtime.call, runtime.call.client, command::addReference, reference.word);
    runtime.hasSelectedObjects = true;
    // Three known reasons become `cannotSelect`; every other status that isn't 0 is reported as
    // `tooMany`.
    switch (runtime.call.status) {
    case 0: return;
    case engine::status::inAnotherGroup:
    case engine::status::objectHidden:
    case engine::status::objectNotFound: return CDBSETPLERR(runtime.call, cannotSelect);
    default: CDBSETPLERR(runtime.call, tooMany);
    }
}
// Works in two passes. The first only checks that all objects have the same parent as the first
// one, the second selects them. So a list with objects of different parents is refused before any
// of them has been selected.
void selectObjects(Runtime &runtime, Value objects) {
    if (objects.isNull()) return;
    Value first = engine::noValue;
    bool areTogether = true;
    forEachAble(runtime, objects, [&](Value object) {
        const Value reference = objectBehind(runtime, object);
        if (!first) first = reference;
        areTogether = areTogether && CDBSAMEVALUEP(first, reference, engine::Sameness::parent);
    });
    // An error from the first pass goes ahead of the complaint about different parents.
    if (runtime.call.error) return;
    if (!areTogether) return CDBSETPLERR(runtime.call, errorNumber::notShown, objects);
    forEachAble(runtime, objects, [&](Value object) { selectOne(runtime, object); });
}

void unselect(Runtime &runtime, Value object) {
    CallRecord &call = runtime.call;
    const Value reference = objectBehind(runtime, object);
    if (!reference) return;
    // A selected page is the only entry of the selection, so looking at index 0 is enough. It is
    // given up as a whole rather than by reference.
    const bool isPageSelected = CDBSENDSELECT(call, call.client, command::kindAt, 0) == objectClass::Page;
    if (isPageSelected && CDBSAMEVALUEP(reference, call.page, engine::Sameness::object))
        return deselectAll(runtime);
    CDBSENDSELECT(call, call.client, command::dropReference, reference.word);
    if (call.status) return CDBSETPLERR(call, errorNumber::noLongerValid, object);
    // If a script does this while `tellLeaving` runs, the object is dropped from its answer and
    // stays on the page.
    Removal::save(reference);
    // Asked of the engine again, because the object may have been the last one selected.
    runtime.hasSelectedObjects = !getSelection(runtime).isNull();
}

// Its window goes first.
void clearViewer(Runtime &runtime, Value viewer) {
    constexpr uint16_t isMainWindow = 8322;
    CallRecord &call = runtime.call;
    const Value reference = objectBehind(runtime, viewer);
    // Read while the book is known to be the right one; after the scripts have run, the viewer is
    // selected by this number.
    const auto id = static_cast<uint32_t>(CDBGETVALUE(call, reference, property::idNumber));
    // A function, not a value, since it is asked again after the scripts have run and the current
    // book may have changed.
    const auto isInThisBook = [&] { return CDBSAMEVALUEP(reference, call.book, engine::Sameness::book); };
    if (!isInThisBook()) return CDBSETPLERR(call, cannotSelect);
    if (id == CDBGETVALUE(call, call.book, property::mainViewer)) return CDBSETPLERR(call, isMainWindow);
    // Asks the shell anew each time. A property that can't be read counts as not open.
    const auto isOpen = [&] {
        return runtime.shell.windowProperty(runtime, viewer, property::isopen) == Value::boolean(true);
    };
    if (isOpen()) runtime.shell.closeViewer(runtime, viewer);
    // Scripts that learn of the closing may come here again; the first call clears it when they are done.
    if (call.error || isOpen()) return;
    deselectAll(runtime);
    tellObject(runtime, reference, message::Destroy);
    if (call.error) return;
    // Its scripts may have gone to another book, where the id is that of another viewer.
    if (!isInThisBook()) return CDBSETPLERR(call, cannotSelect);
    // The clearing is sent only if the viewer could be selected; otherwise it would hit whatever
    // else is selected.
    if (select(runtime, command::addViewer, cannotSelect, id)) select(runtime, command::clear, cannotSelect);
}

// Pages are refused and a single viewer goes its own way. Everything else is selected in place of
// the old selection and then removed through it. A viewer inside a list gets no such treatment:
// `selectOne` refuses it.
void clear(Runtime &runtime, Value objects) {
    const Value single = engine::isList(objects) ? engine::noValue : objectBehind(runtime, objects);
    if (runtime.call.error) return;
    if (single && single.referenceClass() == objectClass::Page)
        return CDBSETPLERR(runtime.call, errorNumber::notShown, objects);
    if (single && single.referenceClass() == objectClass::Viewer) return clearViewer(runtime, objects);
    deselectAll(runtime);
    selectObjects(runtime, objects);
    if (runtime.call.error) return;
    // Reached without an error when, for instance, the list is empty.
    if (getSelection(runtime).isNull()) return CDBSETPLERR(runtime.call, errorNumber::nothingSelected);
    removeSelectedObjects(runtime, command::clear);
}

void align(Runtime &runtime, uint16_t side) {
    if (getSelection(runtime).isNull()) return CDBSETPLERR(runtime.call, errorNumber::nothingSelected);
    sendToSelection(runtime, command::align, side);
}

constexpr Binding list[] = {
    {"deselectAll", bind<deselectAll>},
    {"selectAll", bind<selectAll>},
    {"selectType", bind<selectType>},
    {"selectNet", bind<selectNet>},
    {"selectObjects", bind<selectObjects>},
    {"unselect", bind<unselect>},
    {"clear", bind<clear>},
    {"align", bind<align>},
};

} // namespace

// A const at namespace level is local to its file unless declared extern. With constinit the table
// is ready before any code runs, whatever the order in which files are initialised.
extern constinit const std::span<const Binding> selectingRoutines = list;

// Asks the engine for class and id at 0, 1, 2 and so on until a status or class 0 marks the end.
// The list is made only at the first object, which is why an empty selection gives null and not an
// empty list.
Value getSelection(Runtime &runtime) {
    CallRecord &call = runtime.call;
    // Ids count within a layer, so the objects are built for the one being edited.
    const Value layer = call.editsBackground ? call.background : call.page;
    Value objects = engine::nullValue;
    for (int i = 0;; ++i) {
        // A fresh record for each round: the status that ends the loop must not end up in the
        // script's call.
        CallRecord own;
        const auto classId = static_cast<uint16_t>(CDBSENDSELECT(own, call.client, command::kindAt, i));
        if (own.status || classId == 0) return objects;
        if (objects.isNull()) objects = engine::VALUENEWSTACK(call);
        const auto id = static_cast<uint32_t>(CDBSENDSELECT(own, call.client, command::idAt, i));
        const bool isPage = classId == objectClass::Page;
        appendBelow(call, objects,
                    isPage ? VALUEFROMCDBVALUE(call, call.page) : VALUENEWGRAPHIC(call, layer, classId, id));
        if (isPage) return objects;
    }
}

// Compares position by position, so the order counts too: A, B against B, A gives false at index
// 0.
bool isStillSelected(Runtime &runtime, Value objects) {
    CallRecord &call = runtime.call;
    const Value now = getSelection(runtime);
    const uint32_t count = STACKGETSIZE(call, objects);
    if (STACKGETSIZE(call, now) != count) return false;
    for (uint32_t i = 0; i < count; ++i)
        if (!CDBSAMEVALUEP(objectBehind(runtime, STACKELEMENT(call, objects, i)),
                           objectBehind(runtime, STACKELEMENT(call, now, i)), engine::Sameness::object))
            return false;
    return true;
}

void setSelection(Runtime &runtime, Value objects) {
    objects =
        VALUEAS(runtime.call, engine::constraintType::selectableObjects, objects); // also from their texts
    // Returns before anything is deselected, so a value that can't be converted leaves the old
    // selection as it was.
    if (!objects) return;
    deselectAll(runtime);
    const bool isEmpty = engine::isList(objects) && STACKGETSIZE(runtime.call, objects) == 0;
    if (!isEmpty) selectObjects(runtime, objects);
}

bool sendToSelection(Runtime &runtime, uint16_t number, engine::MessageValue argument) {
    CallRecord &call = runtime.call;
    callWithRetry(runtime, call, CallKind::toSelection,
                  [&] { return CDBSENDSELECT(call, call.client, number, argument); });
    // The status of the engine serves as the number of the script error here, unlike in `select`,
    // whose callers choose one.
    if (call.status) CDBSETPLERR(call, call.status);
    return !call.error;
}

void tellSelection(Runtime &runtime, uint16_t message) {
    // The list is taken once, so what scripts select meanwhile is not told.
    const Value objects = getSelection(runtime);
    for (uint32_t i = 0; i < STACKGETSIZE(runtime.call, objects) && !runtime.call.error; ++i)
        tellObject(runtime, STACKELEMENT(runtime.call, objects, i), message);
}

std::vector<engine::Reference> tellLeaving(Runtime &runtime) {
    std::vector<engine::Reference> selected;
    forEachObject(runtime, getSelection(runtime), [&](Value object) {
        selected.emplace_back(engine::CDBREFVALUE(objectBehind(runtime, object)));
    });
    const Removal removal(selected);
    // Walks through `selected` because `save` may erase from the removal during the loop. With A,
    // B and C selected, if the script of A unselects B, B is still told, but the answer is A and
    // C.
    for (const engine::Reference &object : selected) {
        tellObject(runtime, object, message::Destroy);
        if (runtime.call.error) return {};
    }
    return removal.objects;
}

bool removeSelectedObjects(Runtime &runtime, uint16_t number) {
    CallRecord &call = runtime.call;
    // Asked before any script is told, so that objects don't hear of a removal that is refused.
    if (!CDBSENDSELECT(call, call.client, command::mayRemove)) {
        if (call.status) CDBSETPLERR(call, errorNumber::clipboardFailed);
        return false; // or the object itself doesn't want to
    }
    const std::vector<engine::Reference> leaving = tellLeaving(runtime);
    // The error decides, not an empty list, for scripts may have saved every object. The list is
    // passed by address and lives until the command has returned.
    return !call.error && sendToSelection(runtime, number, &leaving);
}

} // namespace app
