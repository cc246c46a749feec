/*
 * Finds the handler for a message by searching the scripts from its receiver on, system books
 * included, and remembers the answer. Both tables hold only as long as the handler stamp stays the
 * same.
 */
#include "app/runtime/object_handlers.h"

#include "app/runtime/runtime.h"
#include "engine/core/handler_cache.h"
#include "engine/core/script_search.h"
#include "engine/status.h"
#include "platform/text.h"

namespace app {

ObjectHandlers::ObjectHandlers() : HandlerSource(engine::handlerStamp()) {}

FoundHandler ObjectHandlers::find(Runtime &runtime, const Message &message) {
    if (foundStamp_ != stamp()) {
        found_.clear();
        scripts_.clear();
        foundStamp_ = stamp();
    }
    // Names are compared in lower case, so "Height" and "height" share one entry.
    const Search search{platform::AnsiLower(message.name), message.receiver.word, message.hash, message.kind};
    if (const auto known = found_.find(search); known != found_.end()) return known->second;

    engine::CallRecord &call = runtime.call;
    engine::FoundScript found = CDBSCRIPTSEARCH(call, {message, message.receiver, systemBooks});
    // A failed search is not remembered, so the next such message searches again.
    if (call.status) {
        engine::CDBSETPLERR(call, call.status);
        return {};
    }
    FoundHandler handler;
    if (found) {
        // Handlers of one holder share one code image, made when the first is found.
        Script &script = scripts_[engine::Value(found.holder).word];
        if (!script.code) script = {found.holder, engine::CodeImage::make(found.script)};
        if (!script.code) {
            engine::CDBSETPLERR(call, engine::status::noMemory);
            return {};
        }
        handler = {.script = script.code.get(), .offset = found.offset, .holder = script.holder};
    }
    // Finding nothing is remembered as well, as an empty handler.
    return found_[search] = handler;
}

} // namespace app
