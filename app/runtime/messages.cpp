// The road of a message: the search for a handler, then what happens without one.
#include "app/runtime/messages.h"

#include "app/runtime/builtins.h"
#include "app/runtime/default_handlers.h"
#include "app/runtime/machine_inside.h"
#include "data/lookup.h"
#include "engine/values/conversion.h"
#include "engine/values/objects.h"
#include "engine/values/strings.h"

namespace app {

using engine::CDBSETPLERR;
using engine::Value;

namespace {

// Both numbers go into the call record through CDBSETPLERR, which here takes the offending name or
// value along with the number.
constexpr uint16_t noHandler = 8029, notAnObject = 8151;

// What the engine knows the receiver by. False: it is no object, and the error is recorded.
bool toReference(Runtime &runtime, Value &receiver) {
    receiver = sound(runtime, receiver);
    if (receiver.isObject()) receiver = referenceOf(runtime.call, receiver);
    // The empty value, which search() treats as the system, and null pass as they are. Anything
    // else that has not become a reference by now is refused, and the error carries the value.
    if (!receiver || receiver.isNull() || receiver.isEngineReference()) return true;
    CDBSETPLERR(runtime.call, notAnObject, receiver);
    return false;
}

// A property that no handler has answered is one of the object itself.
class PropertyCall {
public:
    explicit PropertyCall(Runtime &runtime) : runtime(runtime) {}

    // Copies the item byte for byte, so its type decides how much room it takes: a count has to
    // come as uint16_t to fill exactly two bytes. The order of the add() calls is the order in
    // which the routine finds its arguments.
    PropertyCall &add(auto item) {
        const auto *bytes = reinterpret_cast<const std::byte *>(&item);
        arguments.insert(arguments.end(), bytes, bytes + sizeof item);
        return *this;
    }
    PropertyCall &add(const std::byte *from, size_t size) {
        arguments.insert(arguments.end(), from, from + size);
        return *this;
    }
    Value call(uint16_t slot) {
        // Being a local, the section lasts until the routine has returned and its result has been
        // made into a Value.
        const engine::ProtectedSection section(*runtime.call.heap);
        return Value(
            builtinRoutine(slot)(runtime, arguments.data(), static_cast<unsigned>(arguments.size())));
    }

private:
    Runtime &runtime;
    std::vector<std::byte> arguments; // from the top of the stack up
};

} // namespace

// True means that a script handler has been entered and its answer is still to come. False means
// that the message is finished: either the answer is set or an error stands in the call record, so
// both matter to the caller.
bool Machine::deliver(const Cell &cell, std::byte *frame, Value &answer) {
    MessageSite &site = *cell.message;
    std::string_view name = site.name;
    if (site.how == MessageSite::Name::computed)
        name = textAt(runtime_, get<platform::FarAddress>(frame + site.namePlace));
    const Value target = get<Value>(frame + site.targetPlace),
                receiver = get<Value>(frame + site.receiverPlace);
    std::byte *arguments = frame + cell.b;
    unsigned size = site.argumentBytes;
    // The message takes along the arguments of the running handler, copied from its frame to just
    // below the usual place. The larger size counts: with 4 bytes passed and 12 declared as
    // parameters, 12 are moved. The two ranges may overlap, hence memmove.
    if (site.ownArguments) {
        const Activation &running = activations_[depth_];
        size = std::max<unsigned>(running.argumentBytes, running.handler->parameterBytes);
        arguments -= size;
        std::memmove(arguments, running.frame + 8, size);
    }

    Message message{.kind = static_cast<MessageKind>(site.kind),
                    .hash = site.hash,
                    .number = site.number,
                    .name = name,
                    .receiver = receiver,
                    .target = target};
    // From here on the message holds references, while the local receiver stays as the script gave
    // it. The property routines and the site get that one.
    if (!complete(message)) return false;
    const FoundHandler found = search(message);
    // The search can record an error of its own, and then an empty result does not mean that there
    // is no handler.
    if (runtime_.call.error) return false;
    if (!found.script) {
        answer = answerWithoutHandler(message, receiver, arguments, size);
        return false;
    }
    const DecodedHandler *const handler = decoded(found);
    if (!handler || !enter(*handler, arguments, size, &cell)) return false;
    setSystemValue(systemValue::self, found.holder);
    setSystemValue(systemValue::target, message.target);
    // Objects that scripts hold have another value in each handler; these are not worth keeping.
    const bool isSteady = !receiver.isHeapValue() && !target.isHeapValue() && !site.ownArguments &&
                          site.how != MessageSite::Name::computed;
    // The handler is kept together with the stamp, receiver and holder that it was found for. An
    // unsteady result writes null, so that no handler from an earlier delivery stays behind in the
    // site.
    site.handler = isSteady ? handler : nullptr;
    site.stamp = runtime_.handlers.stamp();
    site.receiver = receiver;
    site.holder = found.holder;
    return true;
}

// Name, number and hash from what is known of them.
bool Machine::complete(Message &message) {
    engine::CallRecord &call = runtime_.call;
    // A number outranks a name: the name of its symbol replaces whatever the sender gave. Only
    // number 0 leaves the given name in force.
    if (message.number != 0) {
        const data::Symbol *const symbol = data::findSymbol(data::SymbolTable::messages, message.number);
        if (!symbol) {
            CDBSETPLERR(call, 8178);
            return false;
        }
        message.name = symbol->name;
    }
    if (message.name.empty()) {
        CDBSETPLERR(call, noHandler, engine::nullValue);
        return false;
    }
    // The kind is part of the hash, so a send and a get of the same name are told apart. The sum
    // is cut to 16 bits: 65537 is kept as 1. A message that brings its hash skips the work.
    if (message.hash == 0)
        message.hash =
            static_cast<uint16_t>(data::nameHash(message.name) + static_cast<unsigned>(message.kind));
    return toReference(runtime_, message.receiver) && toReference(runtime_, message.target);
}

FoundHandler Machine::search(const Message &message) {
    if (!message.receiver) return {}; // the system has no scripts
    return runtime_.handlers.find(runtime_, message);
}

Value Machine::answerWithoutHandler(const Message &message, Value receiver, const std::byte *arguments,
                                    unsigned size) {
    engine::CallRecord &call = runtime_.call;
    const bool isObject = message.receiver.isEngineReference();
    // The handler of a property gets the new value first, and then what stands in brackets.
    const std::byte *const indexes = arguments + (message.kind == MessageKind::set ? valueBytes : 0);
    const auto indexBytes = size - static_cast<unsigned>(indexes - arguments);
    // Counted without the new value: three values make two indexes for a set, but three for a get.
    const auto count = static_cast<uint16_t>(indexBytes / valueBytes);
    const platform::FarAddress name = nameInMemory(message.name);
    switch (message.kind) {
    case MessageKind::send: {
        uint16_t number = message.number;
        // The table is asked by name, so a standard message reaches its default even when it was
        // sent without a number. If neither source gives a number, the message ends in the error
        // below.
        if (const data::Symbol *const symbol = data::findSymbol(data::SymbolTable::messages, message.name))
            number = symbol->number;
        if (number != 0)
            return runDefaultHandler(runtime_, number, Span<Value>(arguments, size / valueBytes));
        break;
    }
    case MessageKind::get:
        // Null and the system have no properties, so a get or set sent to them also ends as a
        // message without a handler.
        if (!isObject) break;
        // The plain routine takes no count. The one with arguments gets a 16-bit count just ahead
        // of the indexes.
        if (count == 0)
            return PropertyCall(runtime_).add(receiver).add(name).call(builtin::GetPropertyByName);
        return PropertyCall(runtime_)
            .add(receiver)
            .add(name)
            .add(count)
            .add(indexes, indexBytes)
            .call(builtin::GetPropertyByNameWithArgs);
    case MessageKind::set: {
        if (!isObject) break;
        const Value value = get<Value>(arguments);
        if (count == 0)
            return PropertyCall(runtime_).add(receiver).add(name).add(value).call(builtin::SetPropertyByName);
        return PropertyCall(runtime_)
            .add(receiver)
            .add(name)
            .add(value)
            .add(count)
            .add(indexes, indexBytes)
            .call(builtin::SetPropertyByNameWithArgs);
    }
    default: break;
    }
    CDBSETPLERR(call, noHandler, message.name);
    return engine::nullValue;
}

// Routines take texts by their far addresses.
platform::FarAddress Machine::nameInMemory(std::string_view name) {
    // A name that already lies in the runtime's own memory is used in place. Any other is first
    // made into an engine string, and if that fails the address is empty.
    if (runtime_.space->contains(name.data())) return runtime_.space->addressOf(name.data());
    const Value text = VALUENEWSTRING(runtime_.call, name);
    return text ? runtime_.space->addressOf(engine::VALUESTRINGPOINTER(runtime_.call, text))
                : platform::FarAddress();
}

// ---- From outside ----

namespace {

Value sendProtected(Runtime &runtime, Message message, std::span<const Value> arguments) {
    const Value answer = runtime.machine->send(message, arguments);
    // Noted before the report, so that the result does not depend on what reporting does to the
    // error record.
    const bool hasFailed = static_cast<bool>(runtime.call.error);
    if (hasFailed) ReportPendingScriptError(runtime);
    return hasFailed ? engine::nullValue : answer;
}

} // namespace

// The way in for C++ callers. Unlike deliver(), it runs the handler through run() and returns its
// answer directly; null may also mean an error, which stays in the call record.
Value Machine::send(Message message, std::span<const Value> arguments) {
    const Value receiver = message.receiver;
    if (!message.target) message.target = receiver;
    if (!complete(message)) return engine::nullValue;
    const FoundHandler found = search(message);
    if (runtime_.call.error) return engine::nullValue;
    if (found.script) return run(found, message, arguments);
    return answerWithoutHandler(message, receiver, reinterpret_cast<const std::byte *>(arguments.data()),
                                static_cast<unsigned>(arguments.size_bytes()));
}

Value SendMessageProtected(Runtime &runtime, uint16_t number, MessageKind kind,
                           std::span<const Value> arguments, Value receiver) {
    return sendProtected(runtime, {.kind = kind, .number = number, .receiver = receiver}, arguments);
}
Value SendNamedProtected(Runtime &runtime, std::string_view name, MessageKind kind,
                         std::span<const Value> arguments, Value receiver) {
    return sendProtected(runtime, {.kind = kind, .name = name, .receiver = receiver}, arguments);
}

} // namespace app
