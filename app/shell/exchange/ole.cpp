/*
 * Runs verbs of the selected OLE object, inserts new objects, edits links, and tells scripts which
 * classes and verbs there are. Nearly all changes are made by setting a property of the object,
 * and those that may need another program go through succeeds, which reports their errors.
 * References travel as text: they are read from a property, parsed into an OleReference, and
 * written back as text when changed. The menu item is built from the same verbs that oleAction
 * later receives as text, so the wording there and the test in oleAction belong together.
 */
#include "app/shell/exchange/ole.h"

#include "app/runtime/builtin.h"
#include "app/runtime/objects/object_calls.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/dialogs/ole_dialogs.h"
#include "app/shell/input/cursors.h"
#include "app/shell/menus/menu_commands.h"
#include "data/commands.h"
#include "data/default-handlers.h"
#include "engine/editing/undo.h"
#include "engine/engine_start.h"
#include "engine/objects/new_objects.h"
#include "engine/objects/object_list.h"
#include "engine/values/conversion.h"
#include "engine/values/strings.h"
#include "platform/menus.h"
#include "platform/ole_classes.h"

namespace app {

using engine::OleReference, engine::Reference, engine::Value;
using platform::OleType;
namespace property = engine::property;

namespace {

// Lets the engine do something for which it may need another program. The user is told why it can't be done.
template<class Call>
bool succeeds(Program &program, Call call) {
    // A record of its own keeps a failure out of runtime.call, so it is shown to the user here and
    // doesn't stop the script as well.
    engine::CallRecord own;
    {
        // The inner block ends the wait cursor before showError opens its box.
        const WaitCursor working(program);
        call(own);
    }
    if (own.status) showError(own.status, platform::MB_OK);
    return own.status == 0;
}

// ---- The selected object ----

bool isOleSelected(const Viewer &viewer) {
    return viewer.selection.count == 1 && viewer.selection.kind == engine::objectClass::OLE;
}
OleReference selectedReference(const Viewer &viewer) {
    engine::CallRecord own;
    std::string text;
    // With anything but a single OLE object selected the engine isn't asked, and an empty text is
    // parsed.
    if (isOleSelected(viewer)) CDBGETSELECTPROP(own, viewer.instance, property::reference, &text);
    return OleReference::from(text);
}

// With the text of an item in the menu, or with a verb.
Value oleAction(Runtime &runtime, const DefaultCall &call) {
    Program &program = programOf(runtime);
    const Viewer &viewer = program.viewers.current();
    std::string action;
    if (!call.arguments.empty()) {
        const Value text = VALUEAS(runtime.call, engine::valueType::string, call.arguments[0]);
        // The conversion ran on runtime.call, so its error stays there for the script, unlike
        // those of the action itself.
        if (!text) return engine::nullValue;
        action = textOf(runtime.call, text);
    }
    // Items with a single verb say more than that.
    const std::vector<std::string> verbs = platform::oleVerbs(selectedReference(viewer).className);
    // With one verb "Edit" the menu item reads something like "Edit Chart Object...", which is no
    // verb, so the text is dropped. With two or more the items are the bare verbs and the text is
    // kept. Text from a script is left alone.
    if (call.isFromMenu && verbs.size() < 2) action.clear();
    return Value::boolean(succeeds(program, [&](engine::CallRecord &own) {
        const std::string_view wanted = action;
        CDBSETSELECTPROP(own, viewer.instance, property::action, &wanted);
    }));
}

// ---- New objects ----

Value insertOleObject(Runtime &runtime, const DefaultCall &) {
    Program &program = programOf(runtime);
    const std::string className = askForOleClass(program);
    // No class chosen: leaves before the undo group is opened or anything is made.
    if (className.empty()) return Value::boolean(false);
    const engine::Client client = program.viewers.current().instance;
    const int width = engine::pixelsAcross(100), height = engine::pixelsDown(100);
    const std::string reference = "embedded," + className;
    // The engine is given the address of this view, so both it and the string behind it must live
    // until the calls are over.
    const std::string_view wanted = reference;
    // Lasts to the end of the function, so that making the object, setting its reference and a
    // possible clearing belong to one group.
    const engine::UndoGroup together(client);
    const bool isDone = succeeds(program, [&](engine::CallRecord &own) {
        const engine::PagePoint corners[] = {{0, 0}, {width, height}};
        const Reference object(
            CDBNEWOBJECT(own, client, engine::objectClass::OLE, corners, styleOfNewObjects(runtime)));
        // Nothing to fill or to clear away; succeeds still judges by own.status.
        if (!object) return;
        constexpr int newlyInserted = 1;
        CDBSETVALUE(own, object, property::reference, &wanted);
        // The second record protects the first: clearing with own could overwrite the status that
        // succeeds is about to show.
        engine::CallRecord other;
        // An object whose reference was refused must not stay on the page. The clear command works
        // on the selection, so this counts on the new object being selected. A failure recorded in
        // other doesn't change the result.
        if (own.status)
            CDBSENDSELECT(other, client, data::command::clear);
        else
            CDBSETVALUE(other, object, property::insertOptions, newlyInserted);
    });
    return Value::boolean(isDone);
}

// ---- Links ----

std::vector<Reference> linkedObjects(const Viewer &viewer) {
    std::vector<Reference> linked;
    engine::CallRecord own;
    // Objects of the page come first, then those of the background; oleLinks relies on this order
    // only in that it stays fixed between reading and writing.
    for (const Reference &layer : {viewer.page, viewer.background}) {
        std::vector<engine::ObjectId> found;
        CDBSENDVALUE(own, layer, engine::objectMessage::collectOfClass,
                     platform::pack(UINT16_MAX, engine::objectClass::OLE), &found);
        for (const engine::ObjectId &each : found) {
            if (each.classId != engine::objectClass::OLE) continue;
            Reference object(CDBCREATEGRAPHICREF(own, layer, each.classId, each.id));
            // Embedded objects and plain pictures have the same class, so only the type tells a
            // link from them.
            if (CDBGETVALUE(own, object, property::oleType) == int64_t(OleType::linked))
                linked.push_back(std::move(object));
        }
    }
    return linked;
}

// The two values of the updatetype property; oleLinks compares with manual, carryOut writes
// either.
constexpr uint16_t automatic = 115, manual = 116;

// Applies what was chosen for one link. Each step shows its own error, and a failed one ends the
// work on this link only; oleLinks goes on with the next.
void carryOut(Program &program, Value object, const OleLinkEntry &link) {
    const auto set = [&](uint16_t number, engine::MessageValue value) {
        return succeeds(program, [&](engine::CallRecord &own) { CDBSETVALUE(own, object, number, value); });
    };
    OleReference reference = link.reference;
    // Only the type changes, to that of a picture; the other parts of the reference stay.
    if (link.isSeparated) reference.type = OleReference::of(OleType::picture).type;
    const std::string text = reference.text();
    const std::string_view wanted = text;
    // A new reference takes precedence: wantsUpdate is looked at only when the link is neither
    // changed nor separated.
    if (link.isChanged || link.isSeparated) {
        if (!set(property::reference, &wanted)) return;
    } else if (link.wantsUpdate && !set(property::uptodate, 1)) {
        return;
    }
    // A separated object is a picture now and has no update mode to set.
    if (link.hasNewMode && !link.isSeparated) set(property::updatetype, link.isManual ? manual : automatic);
}

Value oleLinks(Runtime &runtime, const DefaultCall &) {
    Program &program = programOf(runtime);
    // objects and links run in parallel: links[i] describes objects[i], so the dialog must neither
    // reorder nor remove entries.
    const std::vector<Reference> objects = linkedObjects(program.viewers.current());
    std::vector<OleLinkEntry> links;
    engine::CallRecord own;
    for (const Reference &object : objects) {
        std::string reference;
        CDBGETVALUE(own, object, property::reference, &reference);
        links.push_back({.reference = OleReference::from(reference),
                         .isManual = CDBGETVALUE(own, object, property::updatetype) == manual});
    }
    // Up to here the objects have only been read, so leaving changes nothing.
    if (!editOleLinks(program, links)) return Value::boolean(false);
    // The result is true even if a link failed, as carryOut has told the user already.
    for (size_t i = 0; i < links.size(); ++i) carryOut(program, objects[i], links[i]);
    return Value::boolean(true);
}

// ---- What programs can do ----

Value toList(engine::CallRecord &call, const std::vector<std::string> &texts) {
    const Value list = engine::VALUENEWSTACK(call);
    for (const std::string &text : texts) appendBelow(call, list, VALUENEWSTRING(call, text));
    return list;
}
Value oleclasslist(Runtime &runtime) {
    std::vector<std::string> titles;
    for (platform::OleClass &each : platform::servedOleClasses()) titles.push_back(std::move(each.title));
    return toList(runtime.call, titles);
}
Value oleactionlist(Runtime &runtime, std::string_view className) {
    std::vector<std::string> verbs = platform::oleVerbs(className);
    // A script gets "Edit" for the verb "&Edit"; updateOleItem keeps the ampersand, which marks
    // the access key in a menu.
    for (std::string &verb : verbs) verb = platform::withoutAmpersands(std::move(verb));
    return toList(runtime.call, verbs);
}

constexpr Binding routines[] = {
    {"oleclasslist", bind<oleclasslist>},
    {"oleactionlist", bind<oleactionlist>},
};
constexpr Command commands[] = {
    {data::DefaultRoutine::OleAction, oleAction},
    {data::DefaultRoutine::InsertOleObject, insertOleObject},
    {data::DefaultRoutine::OleLinks, oleLinks},
};

} // namespace

extern constinit const Feature oleFeature{routines, commands};

bool hasOleLinks(const Viewer &viewer) {
    // Collects the links of page and background anew at each call, so the cost grows with the
    // number of OLE objects.
    return !linkedObjects(viewer).empty();
}

// ---- The menu ----

void updateOleItem(const Viewer &viewer, MenuBar &bar, const MenuPlace &place) {
    // The item is removed and built again each time, because it may have to change between a plain
    // item and a popup.
    constexpr uint16_t objectWord = 5649, anyProgram = 5604;
    constexpr size_t mostVerbs = 21;
    const std::string name(nameOfMessage(message::OleAction));
    const MenuEntry entry{.message = name, .number = message::OleAction};
    const OleReference reference = selectedReference(viewer);
    const bool canAct = reference.kind() != OleType::unknown && reference.kind() != OleType::picture;
    std::vector<std::string> verbs =
        canAct ? platform::oleVerbs(reference.className) : std::vector<std::string>();
    // Longer lists are cut: of 30 verbs the first 21 appear.
    verbs.resize(std::min(verbs.size(), mostVerbs));
    const std::string object = textOrNumber(objectWord),
                      ofClass = platform::oleTitleOf(reference.className) + ' ' + object;

    bar.remove(place);
    // Counted after the removal. Of 5 items the last, at 4, leaves 4 behind, and 4 < 4 fails, so
    // -1 appends; an item at 2 goes back before position 2. Either way it ends up at
    // place.position, where the popup is looked for below.
    const MenuPlace before =
        place.position < GetMenuItemCount(place.menu) ? place : MenuPlace{place.menu, -1};
    // For the title "Chart" and the word "Object": no verbs give "Chart Object...", a single
    // "Edit" gives "Edit Chart Object...", and more give a popup "Chart Object" with one item for
    // each verb. Without a usable object the item is grayed.
    if (!canAct || reference.className.empty())
        bar.insertItem(before, textOrNumber(anyProgram) + ' ' + object, entry, platform::MF_GRAYED);
    else if (verbs.empty())
        bar.insertItem(before, ofClass + "...", entry);
    else if (verbs.size() == 1)
        bar.insertItem(before, verbs[0] + ' ' + ofClass + "...", entry);
    else if (bar.insertPopup(before, ofClass, {.message = name, .help = menuHelp(message::OleAction)}))
        for (const std::string &verb : verbs)
            bar.insertItem({MenuPlace{place.menu, place.position}.popup(), -1}, verb, entry);
}

} // namespace app
