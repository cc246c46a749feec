/*
 * Finds the script that answers a message: starting at the target, it climbs from parent to
 * parent, looking at each object's own script and then its shared one, and turns to the system
 * books last. The inner searches answer true when the search is over, whether a handler was found
 * or a status stopped it, so the caller has to look at call.status as well as the offset.
 */
#include "engine/scripts/script_search.h"

#include "engine/clients/target.h"
#include "engine/resources/shared_scripts.h"
#include "engine/scripts/object_scripts.h"
#include "engine/status.h"

#include <algorithm>

namespace engine {
namespace {

// Looks into one script of an object. True: the search ends here.
bool searchIn(CallRecord &call, Value object, std::span<const std::byte> compiled,
              std::span<const std::byte> text, const ScriptSearch &search, FoundScript &found) {
    if (compiled.empty() && text.empty()) return false;
    // Text without a compiled half counts as an old version, which has to be compiled before it
    // can run.
    call.status = compiled.empty() ? status::oldVersion : scriptStatus(compiled);
    // An object listed in dead that has no text to compile from is passed over; otherwise it would
    // end the search each time.
    if (call.status == status::oldVersion && text.empty() &&
        std::ranges::find(search.dead, object.word, [](Value dead) { return dead.word; }) !=
            search.dead.end()) {
        call.status = 0;
        return false;
    }
    if (call.status) {
        // The holder tells whose script stopped the search.
        found.holder = Reference(CDBREFVALUE(object));
        return true;
    }
    const HandlerInScript handler = findHandler(compiled, search.wanted);
    if (!handler) return false;
    found.holder = Reference(CDBREFVALUE(object));
    found.script.assign(compiled.begin(), compiled.end());
    found.offset = handler.offset;
    found.textStart = handler.textStart;
    found.textLength = handler.textLength;
    return true;
}

bool searchIn(CallRecord &call, Value object, bool skipsOwn, const ScriptSearch &search, FoundScript &found) {
    const Target target(call, object);
    if (!target) return true;
    // For a message passed on, only the target's own script is left out; its shared script still
    // gets its turn.
    if (!skipsOwn) {
        const LockedScript own(call, target.record());
        if (call.status || searchIn(call, object, own.compiled, own.text, search, found)) return true;
    }
    const ResourceReference resource = sharedScriptOf(target.record());
    if (!resource) return false;
    const ObjectScript shared = GetSharedScript(call, resource);
    call.status = 0; // one that is gone answers nothing
    found.isShared = searchIn(call, object, shared.compiled, shared.text, search, found);
    return found.isShared;
}

} // namespace

FoundScript CDBSCRIPTSEARCH(CallRecord &call, const ScriptSearch &search) {
    call.status = 0;
    FoundScript found;
    if (search.target.isEngineReference())
        for (Reference object(CDBREFVALUE(search.target)); object;
             object = Reference(CDBPARENTVALUE(call, object)))
            if (searchIn(call, object, search.isPassedOn && Value(object) == search.target, search, found))
                return found;
    for (const Value book : search.systemBooks)
        if (searchIn(call, book, false, search, found)) return found;
    return found;
}

} // namespace engine
