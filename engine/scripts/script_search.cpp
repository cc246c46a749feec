#include "engine/scripts/script_search.h"

#include "engine/clients/target.h"
#include "engine/scripts/object_scripts.h"
#include "engine/status.h"

#include <algorithm>

namespace engine {
namespace {

// Looks into the script of one object. True: the search ends here.
bool searchIn(CallRecord &call, Value object, const ScriptSearch &search, FoundScript &found) {
    const Target target(call, object);
    if (!target) return true;
    const LockedScript script(call, target.record());
    if (call.status) return true;
    if (script.compiled.empty() && script.text.empty()) return false;
    call.status = script.compiled.empty() ? status::oldVersion : scriptStatus(script.compiled);
    if (call.status == status::oldVersion && script.text.empty() &&
        std::ranges::find(search.dead, object.word, [](Value dead) { return dead.word; }) !=
            search.dead.end()) {
        call.status = 0;
        return false;
    }
    if (call.status) {
        found.holder = Reference(CDBREFVALUE(object));
        return true;
    }
    const HandlerInScript handler = findHandler(script.compiled, search.wanted);
    if (!handler) return false;
    found = {Reference(CDBREFVALUE(object)),
             {script.compiled.begin(), script.compiled.end()},
             handler.offset,
             handler.textStart,
             handler.textLength};
    return true;
}

} // namespace

FoundScript CDBSCRIPTSEARCH(CallRecord &call, const ScriptSearch &search) {
    call.status = 0;
    FoundScript found;
    if (search.target.isEngineReference())
        for (Reference object(CDBREFVALUE(search.target)); object;
             object = Reference(CDBPARENTVALUE(call, object)))
            if (searchIn(call, object, search, found)) return found;
    for (const Value book : search.systemBooks)
        if (searchIn(call, book, search, found)) return found;
    return found;
}

} // namespace engine
