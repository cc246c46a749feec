// The handlers in the scripts of objects, one at a time: scripts list them, read their texts, and put others
// in their place. Shared scripts are asked like objects.
#include "app/runtime/builtin.h"
#include "app/runtime/compiler_binding.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/objects/list_words.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/script_texts.h"
#include "data/properties.h"
#include "engine/resources/resource_values.h"
#include "engine/resources/shared_scripts.h"
#include "engine/scripts/compiled_script.h"
#include "engine/values/strings.h"
#include "platform/text.h"
#include "utilities/texts.h"

#include <algorithm>

namespace app {
namespace {

using engine::CallRecord;
using engine::HandlerInScript;
using engine::Value;
using std::string_view;
namespace handlerKind = engine::handlerKind;

// ---- Naming them: "to get price", "notifyBefore buttonClick" ----

struct Kind {
    string_view word;
    uint8_t number;
    // Whether "to" may come before the word: "to get" is taken just like "get", but "to
    // notifyAfter" is refused.
    bool followsTo;
    uint16_t heading; // the text before the name
};
// The address of a row stands for its kind elsewhere: takeKind hands it out and listHandlers
// compares it.
constexpr Kind kinds[] = {
    {"handle", handlerKind::send, true, 5746},
    {"get", handlerKind::get, true, 5747},
    {"set", handlerKind::set, true, 5748},
    {"notifyAfter", handlerKind::notifyAfter, false, 5749},
    {"notifyBefore", handlerKind::notifyBefore, false, 5750},
};

// An unknown number gives the end of the table and not null, so callers must compare with that
// before they read it.
const Kind *kindOf(uint8_t number) {
    return std::ranges::find(kinds, number, &Kind::number);
}

// Takes a kind off the text. Null, with the error recorded, when it begins with anything else.
const Kind *takeKind(CallRecord &call, ListWords &words) {
    const string_view all = words.rest();
    const auto is = [](string_view a, string_view b) { return platform::lstrcmpi(a, b) == 0; };
    string_view word = words.next();
    // With a comma behind it, "to" is no introduction but a word of its own, which then matches no
    // kind.
    const bool isAfterTo = is(word, "to") && !words.hadComma();
    if (isAfterTo) word = words.next();
    const Kind *const found =
        std::ranges::find_if(kinds, [&](const Kind &kind) { return is(word, kind.word); });
    if (found != std::end(kinds) && (!isAfterTo || found->followsTo)) return found;
    CDBSETPLERR(call, errorNumber::invalidParameter, all);
    return nullptr;
}

// The name is a view into the text that was given, which must outlive it.
struct WantedHandler {
    uint8_t kind;
    string_view name;
};
std::optional<WantedHandler> wantedHandler(CallRecord &call, string_view text) {
    ListWords words(text);
    const Kind *const kind = takeKind(call, words);
    if (!kind) return std::nullopt;
    const string_view name = words.hadComma() ? string_view() : words.next();
    // One handler at a time: "get price, set price" fails here, and so does "get price now". So
    // does a comma right after the kind, which left the name empty.
    if (words.hadComma() || !words.rest().empty())
        return CDBSETPLERR(call, errorNumber::invalidParameter, text), std::nullopt;
    // A kind alone, such as "to get", has an error of its own.
    if (name.empty()) return CDBSETPLERR(call, errorNumber::noHandler, engine::nullValue), std::nullopt;
    return WantedHandler{kind->number, name};
}

// ---- Finding them ----

bool isResource(Value holder) {
    return holder.type() == engine::valueType::resourceRef;
}

// An object or a shared script; noValue, with the error recorded, for anything else.
Value scriptHolder(Runtime &runtime, Value given) {
    const engine::ResourceReference resource = resourceBehind(runtime.call, given);
    // A shared script is passed on as it came, since its text and its compiled form are reached
    // through the resource. Anything else must lead to a single object.
    return resource.type == engine::resourceType::sharedScript && resource ? given
                                                                           : soleObject(runtime, given);
}

Value readText(Runtime &runtime, Value holder) {
    return isResource(holder) ? ReadSharedScriptText(runtime, holder) : ReadScriptText(runtime, holder);
}

// The names point into the bytes, so the two must stay together. Moving keeps the bytes in place,
// while a copy would have names that lie in the first one's bytes.
struct Handlers {
    std::vector<std::byte> script; // in which their names lie
    std::vector<HandlerInScript> inOrder;

    const HandlerInScript *find(const WantedHandler &wanted) const {
        const auto found = std::ranges::find_if(inOrder, [&](const HandlerInScript &handler) {
            return handler.kind == wanted.kind && platform::lstrcmpi(handler.name, wanted.name) == 0;
        });
        return found == inOrder.end() ? nullptr : &*found;
    }
};

// Nothing, with the error recorded, when they can't be read.
std::optional<std::vector<std::byte>> compiledScript(Runtime &runtime, Value holder) {
    CallRecord &call = runtime.call;
    engine::ObjectScript script;
    if (isResource(holder))
        script = GetSharedScript(call, resourceBehind(call, holder));
    else
        GetObjectProp(runtime, holder, data::property::script, &script);
    // A status without an error gets one, so that the next test covers both.
    if (call.status && !call.error) CDBSETPLERR(call, call.status);
    if (call.error) return std::nullopt;
    // An empty script, or one with status 0, is used as it stands. Otherwise the text is compiled
    // anew, and the result serves this question without being stored.
    if (script.size() == 0 || engine::scriptStatus(script.compiled) == 0) return std::move(script.compiled);

    const Value text = readText(runtime, holder);
    if (!text) return std::nullopt;
    compiler::CompileRequest request;
    if (!compileText(runtime, request, textOf(call, text),
                     compiler::COMPILE_SCRIPT | compiler::COMPILE_BLOCK))
        return refuseText(runtime, request, textOf(call, text)), std::nullopt;
    const auto block = std::as_bytes(std::span(request.block));
    // Copied, because the block goes away with the request at the end of the function.
    return std::vector(block.begin(), block.end());
}

std::optional<Handlers> handlersOf(Runtime &runtime, Value holder) {
    auto script = compiledScript(runtime, holder);
    if (!script) return std::nullopt;
    // The bytes must be at their place before handlers are read from them, because the names will
    // point there.
    Handlers handlers{.script = std::move(*script), .inOrder = {}};
    for (size_t i = 0; i < engine::handlerCount(handlers.script); ++i)
        if (const HandlerInScript handler = engine::handlerAt(handlers.script, i))
            handlers.inOrder.push_back(handler);
    // Puts the handlers in the order of the script's text, whatever their order in the compiled
    // script.
    std::ranges::sort(handlers.inOrder, {}, &HandlerInScript::textStart);
    return handlers;
}

// ---- The functions ----

// Each item names a handler as the other two functions want it.
Value listHandlers(Runtime &runtime, Value object, string_view kindsWanted) {
    CallRecord &call = runtime.call;
    const Value holder = scriptHolder(runtime, object);
    if (!holder) return engine::nullValue;
    std::vector<const Kind *> wanted;
    ListWords words(kindsWanted);
    // Empty text asks for no kind in particular and so lists all that have a row; "get, set" lists
    // two.
    for (bool goesOn = !words.rest().empty(); goesOn; goesOn = words.hadComma()) {
        wanted.push_back(takeKind(call, words));
        if (!wanted.back()) return engine::nullValue;
    }
    const std::optional<Handlers> handlers = handlersOf(runtime, holder);
    if (!handlers) return engine::nullValue;
    std::vector<Value> items;
    for (const HandlerInScript &handler : handlers->inOrder) {
        const Kind *const kind = kindOf(handler.kind);
        // Handlers of kinds without a row are left out, even when no kind was named.
        if (kind == std::end(kinds) || !(wanted.empty() || std::ranges::count(wanted, kind))) continue;
        items.push_back(joinTexts(call, {*utilities::LOADRESSTR(kind->heading), handler.name}));
    }
    return ValuesToList(call, items);
}

// Views that give the whole script when put together in this order. With a start of 10 and a
// length of 5 in a script of 40 characters they hold 10, 5 and 25.
struct Part {
    string_view before, text, after;
};
Part partOf(string_view script, const HandlerInScript *handler) {
    // No handler, or one that reaches past the end of the text, makes the whole script the part
    // before. A replacement is then added at the end.
    if (!handler || size_t{handler->textStart} + handler->textLength > script.size()) return {script, {}, {}};
    const size_t end = size_t{handler->textStart} + handler->textLength;
    return {script.substr(0, handler->textStart), script.substr(handler->textStart, handler->textLength),
            script.substr(end)};
}

Value getHandler(Runtime &runtime, Value object, string_view kindAndName) {
    const Value holder = scriptHolder(runtime, object);
    // Each step runs only if the one before gave something. A handler that isn't in the script is
    // no failure: the answer is made from empty text.
    const auto wanted = holder ? wantedHandler(runtime.call, kindAndName) : std::nullopt;
    const Value script = wanted ? readText(runtime, holder) : engine::noValue;
    const auto handlers = script ? handlersOf(runtime, holder) : std::nullopt;
    if (!handlers) return engine::nullValue;
    return TextToValue(runtime.call, partOf(textOf(runtime.call, script), handlers->find(*wanted)).text);
}

constexpr string_view lineEnd = "\r\n";

// The new text stands on lines of its own, and an old one takes its line along.
Value replacePart(CallRecord &call, Part part, string_view text) {
    while (text.starts_with(lineEnd)) text.remove_prefix(lineEnd.size());
    while (text.ends_with(lineEnd)) text.remove_suffix(lineEnd.size());
    const bool beginsLine = part.before.empty() || part.before.ends_with(lineEnd);
    if (text.empty()) {
        // Without this the line of the old handler would stay behind as an empty one between its
        // neighbours.
        if (beginsLine && part.after.starts_with(lineEnd)) part.after.remove_prefix(lineEnd.size());
        return joinTexts(call, {part.before, part.after});
    }
    // Added to a script that doesn't close with a line end, the new text gets one before it and
    // none after.
    const bool endsLine = part.after.empty() || part.after.starts_with(lineEnd);
    return joinTexts(call,
                     {part.before, beginsLine ? "" : lineEnd, text, endsLine ? "" : lineEnd, part.after});
}

// Answers the old text. The new one may hold several handlers, or none.
Value setHandler(Runtime &runtime, Value object, string_view kindAndName, string_view text) {
    CallRecord &call = runtime.call;
    const Value holder = scriptHolder(runtime, object);
    const auto wanted = holder ? wantedHandler(call, kindAndName) : std::nullopt;
    if (!wanted) return engine::nullValue;
    compiler::CompileRequest request;
    // The new text must compile by itself before the script is even read, so a refusal changes
    // nothing. Empty text skips this and takes the handler out.
    if (!text.empty() && !compileText(runtime, request, text, compiler::COMPILE_SCRIPT))
        return refuseText(runtime, request, text), engine::nullValue;

    const Value script = readText(runtime, holder);
    const auto handlers = script ? handlersOf(runtime, holder) : std::nullopt;
    if (!handlers) return engine::nullValue;
    const Part part = partOf(textOf(call, script), handlers->find(*wanted));
    // Both are made before anything is stored, since the part consists of views into the script as
    // it was read.
    const Value old = TextToValue(call, part.text), changed = replacePart(call, part, text);
    const bool isStored =
        changed && (isResource(holder) ? StoreSharedScriptText(runtime, holder, textOf(call, changed))
                                       : StoreScriptText(runtime, holder, textOf(call, changed)));
    // The old text comes back only once the changed script is stored. Null therefore means that
    // nothing was replaced.
    return isStored ? old : engine::nullValue;
}

constexpr Binding list[] = {
    {"GetHandlerList", bind<listHandlers>},
    {"GetHandlerScript", bind<getHandler>},
    {"SetHandlerScript", bind<setHandler>},
};

} // namespace

extern constinit const std::span<const Binding> handlerTextRoutines = list;

} // namespace app
