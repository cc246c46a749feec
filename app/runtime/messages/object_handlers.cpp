#include "app/runtime/messages/object_handlers.h"

#include "app/runtime/machine/machine.h"
#include "app/runtime/runtime.h"
#include "app/runtime/script_texts.h"
#include "data/lookup.h"
#include "data/properties.h"
#include "engine/clients/target.h"
#include "engine/scripts/handler_cache.h"
#include "engine/scripts/notify_tables.h"
#include "engine/scripts/object_scripts.h"
#include "engine/scripts/script_search.h"
#include "engine/status.h"
#include "platform/text.h"

namespace app {

namespace {

constexpr size_t mostKnown = 10000;

bool hasText(engine::CallRecord &call, engine::Value holder) {
    engine::ObjectScript script;
    CDBGETVALUE(call, holder, data::property::script, &script);
    return !script.text.empty();
}

} // namespace

ObjectHandlers::ObjectHandlers() : HandlerSource(engine::handlerStamp()) {}

void ObjectHandlers::forgetOld() {
    if (foundStamp_ == stamp()) return;
    found_.clear();
    scripts_.clear();
    foundStamp_ = stamp();
}

// Scripts that an older system has compiled are compiled again on the way.
FoundHandler ObjectHandlers::searchScripts(Runtime &runtime, const Message &message,
                                           std::span<const engine::Value> books, bool isPassedOn) {
    engine::CallRecord &call = runtime.call;
    const auto search = [&] {
        return CDBSCRIPTSEARCH(call, {message, message.receiver, books, isPassedOn, runtime.deadScripts});
    };
    engine::FoundScript found = search();
    while (call.status == engine::status::oldVersion &&
           (found.isShared ? CompileSharedScript(runtime, found.holder)
                           : RecompileForSearch(runtime, found.holder)))
        found = search();
    if (call.error) return {};
    const Activation *const running = runtime.machine->running();
    if (call.status == engine::status::objectNotFound && running && message.receiver != call.page &&
        message.receiver == runtime.machine->holderOf(*running->handler)) {
        // The script has deleted the object to which it belongs. What it still says, it says to the page.
        Message toPage = message;
        toPage.receiver = call.page;
        FoundHandler handler = searchScripts(runtime, toPage, books, isPassedOn);
        handler.holdsOnce = true;
        return handler;
    }
    if (call.status) {
        engine::CDBSETPLERR(call, call.status);
        return {};
    }
    forgetOld(); // compiling has changed scripts
    if (!found) return {};
    Script &script = scripts_[{engine::Value(found.holder).word, found.isShared}];
    if (!script.code) script = {found.holder, engine::CodeImage::make(found.script)};
    if (!script.code) {
        engine::CDBSETPLERR(call, engine::status::noMemory);
        return {};
    }
    script.code->isShared = found.isShared;
    return {.script = script.code, .offset = found.offset, .holder = script.holder};
}

FoundHandler ObjectHandlers::find(Runtime &runtime, const Message &message) {
    forgetOld();
    // The system books; behind the one whose handler passes the message on, if one does.
    const auto known = runtime.systemBooks.books();
    std::vector<engine::Value> books(known.begin(), known.end());
    const engine::Value forwarding = std::exchange(runtime.systemBooks.forwarding, engine::noValue);
    bool isPassedOn = false;
    if (message.receiver.isNull() && forwarding)
        for (size_t i = books.size(); i-- > 0 && !isPassedOn;)
            if (CDBSAMEVALUEP(books[i], forwarding, engine::Sameness::book)) {
                books.erase(books.begin(), books.begin() + static_cast<ptrdiff_t>(i) + 1);
                isPassedOn = true;
            }

    // Or the shared script of an object whose own one has passed the message on.
    const engine::Value sharing = std::exchange(runtime.systemBooks.forwardingToShared, engine::noValue);
    const bool toShared = sharing && sharing == message.receiver;
    isPassedOn |= toShared;

    const Search search{platform::AnsiLower(message.name), message.receiver.word, message.hash, message.kind};
    if (const auto known = found_.find(search); known != found_.end() && !isPassedOn) {
        engine::countSparedSearch(static_cast<bool>(known->second.script));
        return known->second;
    }

    FoundHandler handler = searchScripts(runtime, message, books, toShared);
    if (handler.script && !handler.script->isShared && !runtime.machine->decoded(handler) &&
        hasText(runtime.call, handler.holder)) {
        // The compiled script is damaged, so it is made anew.
        engine::CDBRESETPLERR(runtime.call);
        if (RecompileForSearch(runtime, handler.holder))
            handler = searchScripts(runtime, message, books, toShared);
    }
    if (runtime.call.error) return {};
    handler.holdsOnce |= isPassedOn;
    if (handler.holdsOnce) return handler;
    handler.hasListeners =
        message.kind == MessageKind::send && (!listeners(message, MessageKind::notifyBefore).empty() ||
                                              !listeners(message, MessageKind::notifyAfter).empty());
    engine::countLearnedAnswer(static_cast<bool>(handler.script));
    // Whoever leafs through a large book for hours meets more objects than are worth knowing.
    if (found_.size() >= mostKnown) engine::HCACHEPURGE();
    forgetOld(); // what has been done here may have changed the stamp
    return found_[search] = handler;
}

// Objects on the page or background that the message has reached, and on the background of that page.
std::vector<engine::Reference> ObjectHandlers::listeners(const Message &message, MessageKind kind) {
    std::vector<engine::Reference> objects;
    if (!message.receiver.isEngineReference()) return objects;
    engine::CallRecord own;
    const engine::Reference layer(message.receiver.type() == engine::valueType::layerReference
                                      ? CDBREFVALUE(message.receiver)
                                      : CDBLAYEROFVALUE(own, message.receiver));
    if (!layer) return objects;
    const auto hash = static_cast<uint16_t>(data::nameHash(message.name) + static_cast<unsigned>(kind));
    const engine::HandlerName wanted{hash, static_cast<uint8_t>(kind), message.name, message.number};
    const auto addFrom = [&](const engine::Reference &holder) {
        const engine::Target target(own, holder);
        if (!target) return;
        for (const data::NotifyItem &item :
             notifiedObjects(own, *reinterpret_cast<const data::Page *>(target.record()), wanted)) {
            // A record field has the words of the page.
            const bool isOfPage = item.classId == engine::objectClass::RecordField;
            if (engine::Reference object{
                    CDBCREATEGRAPHICREF(own, isOfPage ? layer : holder, item.classId, item.id)})
                objects.push_back(std::move(object));
        }
    };
    addFrom(layer);
    if (engine::Value(layer).referenceClass() == engine::objectClass::Page)
        addFrom(engine::Reference(CDBPARENTVALUE(own, layer)));
    return objects;
}

} // namespace app
