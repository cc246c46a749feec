// The road of a message: the search for a handler, then what happens without one.
#include "app/runtime/messages/messages.h"

#include "app/runtime/builtin.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/machine/machine_inside.h"
#include "app/runtime/messages/default_handlers.h"
#include "app/runtime/objects/object_calls.h"
#include "data/builtins.h"
#include "data/default-handlers.h"
#include "data/lookup.h"
#include "engine/values/lists.h"
#include "engine/values/objects.h"
#include "engine/values/strings.h"
#include "platform/tasks.h"

#include <algorithm>

namespace app {

namespace builtin = data::builtin;

using engine::CDBSETPLERR;
using engine::Value;

namespace {

constexpr uint16_t noSuchCommand = 8178;
constexpr uint16_t toWindow = 225; // the message by which a window gets what scripts have passed on

// A property that no handler has answered is one of the object itself.
class PropertyCall {
public:
    explicit PropertyCall(Runtime &runtime) : runtime(runtime) {}

    PropertyCall &add(auto item) {
        const auto *bytes = reinterpret_cast<const std::byte *>(&item);
        arguments.insert(arguments.end(), bytes, bytes + sizeof item);
        return *this;
    }
    Value call(uint16_t slot) {
        return Value(runtime.machine->routines[slot](runtime, arguments.data(),
                                                     static_cast<unsigned>(arguments.size())));
    }

private:
    Runtime &runtime;
    std::vector<std::byte> arguments; // from the top of the stack up
};

} // namespace

bool Machine::deliver(const Cell &cell, std::byte *frame, Value &answer) {
    MessageSite &site = *cell.message;
    std::string_view name = site.name;
    if (site.isComputed) name = textAt(runtime_, get<platform::FarAddress>(frame + site.namePlace));
    const Value target = get<Value>(frame + site.targetPlace),
                receiver = get<Value>(frame + site.receiverPlace);
    std::byte *arguments = frame + cell.b;
    unsigned size = site.argumentBytes;
    if (site.ownArguments) {
        const Activation &running = *top_;
        size = std::max<unsigned>(running.argumentBytes, running.handler->parameterBytes);
        arguments -= size;
        std::memmove(arguments, running.frame + 8, size);
    }

    Message message{.kind = static_cast<MessageKind>(site.kind),
                    .hash = site.hash,
                    .number = site.number,
                    .name = name,
                    .receiver = receiver,
                    .target = target,
                    .origin = site.ownArguments ? top_->origin : Origin::script};
    if (!complete(message)) return false;
    FoundHandler found = search(message, size / valueBytes);
    // Who listens has heard of the message where it came from.
    if (site.ownArguments) found.hasListeners = false;
    const uint32_t stamp = runtime_.handlers.stamp(); // of this answer
    if (runtime_.call.error) return false;
    const DecodedHandler *const handler = found.script ? decoded(found) : nullptr;
    if (found.script && !handler) return false;
    // A set handler that sets what it is for keeps the value.
    const DecodedHandler *const sender = top_->handler;
    const bool isOwn = handler == sender && message.kind == MessageKind::set;
    const bool keeps = isOwn && message.receiver == targetOf(*top_);
    if (!handler || keeps || found.hasListeners) {
        std::vector<Value> values;
        for (unsigned at = 0; at < size; at += valueBytes)
            values.push_back(sound(runtime_, get<Value>(arguments + at)));
        answer = found.hasListeners ? tellListeners(found, message, values)
                                    : answerWithoutHandler(message, values);
        return false;
    }
    if (!enter(*handler, arguments, size, &cell)) return false;
    top_->origin = message.origin;
    setSystemValue(systemValue::self, found.self());
    setSystemValue(systemValue::target, message.target);
    const bool isSteady =
        !site.ownArguments && !site.isComputed && !found.holdsOnce && !isOwn && !runtime_.trace.isOn();
    site.handler = isSteady ? handler : nullptr;
    site.stamp = stamp;
    site.receiver = message.receiver;
    site.holder = found.self();
    return true;
}

// Name, number and hash from what is known of them.
bool Machine::complete(Message &message) {
    engine::CallRecord &call = runtime_.call;
    if (message.number != 0) {
        const data::Symbol *const symbol = data::findSymbol(data::SymbolTable::messages, message.number);
        if (!symbol) {
            CDBSETPLERR(call, noSuchCommand);
            return false;
        }
        message.name = symbol->name;
    }
    if (message.name.empty()) {
        CDBSETPLERR(call, errorNumber::noHandler, engine::nullValue);
        return false;
    }
    if (message.hash == 0)
        message.hash =
            static_cast<uint16_t>(data::nameHash(message.name) + static_cast<unsigned>(message.kind));
    message.target = referenceBehind(message.target);
    const Value receiver = message.receiver = referenceBehind(message.receiver);
    if (!receiver || receiver.isNull() || receiver.isEngineReference()) return true;
    // A list hands a new value on to each of its objects; a palette says itself that it takes none.
    if (message.kind == MessageKind::set && engine::isList(receiver)) return true;
    if (message.kind != MessageKind::send && isScreenElement(receiver)) return true;
    CDBSETPLERR(call, errorNumber::notAnObject, sound(runtime_, receiver));
    return false;
}

FoundHandler Machine::search(const Message &message, size_t argumentCount) {
    const Value receiver = message.receiver;
    if (!receiver.isNull() && !receiver.isEngineReference()) return {}; // only objects have scripts
    const FoundHandler found = runtime_.handlers.find(runtime_, message);
    if (runtime_.trace.isOn()) runtime_.trace.report(runtime_, message, found, argumentCount);
    return found;
}

Value Machine::answerWithoutHandler(const Message &message, std::span<const Value> arguments) {
    const bool isSent = message.kind == MessageKind::send, isGet = message.kind == MessageKind::get,
               isSet = message.kind == MessageKind::set;
    if (isSent || isGet) {
        const data::Symbol *const symbol = data::findSymbol(data::SymbolTable::messages, message.name);
        uint16_t number = symbol ? symbol->number : message.number;
        const bool isPassedOn = message.receiver != message.target;
        if (number == 0 && message.origin == Origin::window && isPassedOn) number = toWindow;
        if (isSent ? number != 0
                   : number == message::AllowDrag || number == message::AllowDrop || number == toWindow) {
            showChanges();
            return runDefaultHandler(runtime_, number, isSent ? message.receiver : message.target, arguments,
                                     message.origin == Origin::menu);
        }
    }
    if (isGet)
        if (const std::optional<Value> answer = runtime_.libraries.call(runtime_, message.name, arguments))
            return *answer;
    // Wherever a get or set has been passed on to, the property is that of the object it was sent to.
    const Value object = message.target;
    const bool hasProperties =
        object.isEngineReference() || engine::isList(object) || isScreenElement(object);
    if ((isGet || (isSet && !arguments.empty())) && hasProperties) {
        if (!message.receiver) return engine::nullValue; // on to the system, which has none
        // The new value comes first, and then what stands in brackets.
        const std::span<const Value> indexes = arguments.subspan(isSet);
        PropertyCall property(runtime_);
        property.add(object).add(nameInMemory(message.name));
        if (isSet) property.add(arguments[0]);
        if (indexes.empty())
            return property.call(isSet ? builtin::SetPropertyByName : builtin::GetPropertyByName);
        property.add(static_cast<uint16_t>(indexes.size()));
        for (const Value index : indexes) property.add(index);
        return property.call(isSet ? builtin::SetPropertyByNameWithArgs : builtin::GetPropertyByNameWithArgs);
    }
    CDBSETPLERR(runtime_.call, errorNumber::noHandler, message.name);
    return engine::nullValue;
}

// Routines take texts by their far addresses.
platform::FarAddress Machine::nameInMemory(std::string_view name) {
    if (runtime_.space->contains(name.data())) return runtime_.space->addressOf(name.data());
    const Value text = VALUENEWSTRING(runtime_.call, name);
    return text ? runtime_.space->addressOf(engine::VALUESTRINGPOINTER(runtime_.call, text))
                : platform::FarAddress();
}

// The objects that want to know come before and after the one that answers. A listener that fails ends it.
Value Machine::tellListeners(const FoundHandler &found, const Message &message,
                             std::span<const Value> arguments) {
    const auto tell = [&](MessageKind kind) {
        for (const engine::Reference &listener : runtime_.handlers.listeners(message, kind)) {
            // The handlers of those before may have cleared it, or changed its script.
            engine::CallRecord own;
            CDBQUERYVALUE(own, listener);
            if (own.status) continue;
            Message told{.kind = kind, .name = message.name, .receiver = listener, .target = listener};
            complete(told);
            if (const FoundHandler handler = search(told, arguments.size()); handler.script)
                run(handler, told, arguments);
            if (!runtime_.call.error) continue;
            if (!runtime_.errors.leavesAll) ResetScriptError(runtime_);
            return false;
        }
        return true;
    };
    if (!tell(MessageKind::notifyBefore)) return engine::nullValue;
    const Value answer =
        found.script ? run(found, message, arguments) : answerWithoutHandler(message, arguments);
    if (!runtime_.call.error) tell(MessageKind::notifyAfter);
    return answer;
}

// ---- From outside ----

namespace {

Value sendProtected(Runtime &runtime, Message message, std::span<const Value> arguments) {
    const Value answer = runtime.machine->send(message, arguments);
    const bool hasFailed = static_cast<bool>(runtime.call.error);
    if (hasFailed) ReportPendingScriptError(runtime);
    return hasFailed ? engine::nullValue : answer;
}

} // namespace

Value Machine::send(Message message, std::span<const Value> arguments) {
    if (platform::isTaskEnding()) return engine::nullValue; // a script might ask something
    if (!message.target) message.target = message.receiver;
    if (!complete(message)) return engine::nullValue;
    // What a script does causes messages, such as enterPage, and it may want none.
    const bool isSuspended = message.number && runtime_.switches.suspendsMessages && isInScript();
    const FoundHandler found = isSuspended ? FoundHandler() : search(message, arguments.size());
    if (runtime_.call.error) return engine::nullValue;
    if (found.hasListeners) return tellListeners(found, message, arguments);
    return found.script ? run(found, message, arguments) : answerWithoutHandler(message, arguments);
}

Value SendMessageProtected(Runtime &runtime, uint16_t number, MessageKind kind,
                           std::span<const Value> arguments, Value receiver) {
    return sendProtected(runtime, {.kind = kind, .number = number, .receiver = receiver}, arguments);
}
Value SendNamedProtected(Runtime &runtime, std::string_view name, MessageKind kind,
                         std::span<const Value> arguments, Value receiver, Origin origin) {
    return sendProtected(runtime, {.kind = kind, .name = name, .receiver = receiver, .origin = origin},
                         arguments);
}

} // namespace app
