// The scripts of objects, as their book keeps them: the packed text, and the compiled script that was made
// from it.
//
// A short script lies beside its object, a long one in segments of its own, and so does one for which the
// page has no room. Compiling and packing is the script runtime's work: the engine stores what it is given,
// and finds handlers in it (script_search.h).
//
// The calls take the locked record of the object. After a change, handlers are looked for anew.
#pragma once

#include "engine/call_record.h"
#include "engine/store/store.h"

#include <cstddef>
#include <span>
#include <vector>

namespace engine {

struct ObjectScript {
    std::vector<std::byte> compiled; // empty: it must be compiled before it can run
    std::vector<std::byte> text;     // empty: it has been removed

    size_t size() const { return compiled.size() + text.size(); } // 0: no script
};

ObjectScript GetObjectScript(CallRecord &call, const void *object);
// An empty one removes the old one.
bool SetObjectScript(CallRecord &call, const void *object, const ObjectScript &script);
// As it is, for an object that is not on its page yet: there it learns of messages to others.
bool StoreObjectScript(CallRecord &call, const void *object, const ObjectScript &script);
bool DeleteObjectScript(CallRecord &call, const void *object);
// Keep one half.
bool StripScriptText(CallRecord &call, const void *object);
bool ScriptDiscardCompiled(CallRecord &call, const void *object);

// The compiled script where it lies, for as long as this object lives.
class LockedScript {
public:
    LockedScript(CallRecord &call, const void *object);

    std::span<const std::byte> compiled, text;

private:
    Locked<> records_[2];
};
bool hasHandlers(CallRecord &call, const void *object);

} // namespace engine
