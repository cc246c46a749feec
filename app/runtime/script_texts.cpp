/*
 * Moves scripts between their stored form, a compiled block with a packed text, and the plain text
 * that people edit. For objects, a call turns its target into a reference, checks the passwords of
 * the book, and then reads and expands the text or compiles a new one and stores both halves
 * together. Shared scripts take the same path through a resource, without the passwords. When a
 * message meets a script that must be compiled anew, RecompileForSearch does so and asks the user
 * what to do if it fails. Failures are left in the call record, silent where the user has already
 * been told.
 */
#include "app/runtime/script_texts.h"

#include "app/runtime/compiler_binding.h"
#include "app/runtime/error_box.h"
#include "app/runtime/passwords.h"
#include "app/runtime/runtime.h"
#include "app/runtime/shell.h"
#include "engine/classes/class_table.h"
#include "engine/clients/object_texts.h"
#include "engine/clients/references.h"
#include "engine/resources/resource_values.h"
#include "engine/resources/shared_scripts.h"
#include "engine/scripts/compiled_script.h"
#include "engine/scripts/object_scripts.h"
#include "engine/status.h"
#include "engine/values/objects.h"
#include "engine/values/strings.h"
#include "platform/dialogs.h"
#include "platform/format.h"
#include "platform/text.h"
#include "utilities/texts.h"

namespace app {

using engine::CDBSETPLERR;
using engine::ObjectScript;
using engine::Reference;
using engine::Value;

namespace {

// These go into the call record as error numbers. RecompileForSearch also looks for textRemoved,
// to recognise a script of which just the compiled half is left.
constexpr uint16_t textRemoved = 8280, noRoom = 8246, noNotifyHandlers = 8308, objectDeleted = 4043;
constexpr uint16_t recompileTitle = 8249, saveUncompiled = 8250, saveWithoutMemory = 8251;
constexpr uint16_t withBlock = compiler::COMPILE_SCRIPT | compiler::COMPILE_BLOCK;

enum class Access { read, write };

// What the engine knows the object by.
Value referenceTo(Runtime &runtime, Value target) {
    return target.isObject() ? referenceOf(runtime.call, target) : target;
}

// A target without a book is open to everyone. Writing needs both passwords, the author's first; a
// refusal there stops the check, so the user isn't asked for the second. KnowsBookPassword has
// then recorded the silent error.
bool isAllowed(Runtime &runtime, Value target, Access access) {
    engine::CallRecord &call = runtime.call;
    const Reference book(CDBBOOKOFVALUE(call, target));
    return !book || (KnowsBookPassword(runtime, book, BookPassword::author) &&
                     (access == Access::read || KnowsBookPassword(runtime, book, BookPassword::save)));
}

std::string_view bytesAsText(const std::vector<std::byte> &bytes) {
    return {reinterpret_cast<const char *>(bytes.data()), bytes.size()};
}
// Copies both halves out of the request, which can then go or be used again.
ObjectScript scriptOf(const compiler::CompileRequest &request) {
    const auto block = std::as_bytes(std::span(request.block)),
               text = std::as_bytes(std::span(request.packedText));
    return {{block.begin(), block.end()}, {text.begin(), text.end()}};
}

// Nothing, with the error recorded: it doesn't compile.
std::optional<ObjectScript> compiledScript(Runtime &runtime, std::string_view text) {
    compiler::CompileRequest request;
    if (compileText(runtime, request, text, withBlock)) return scriptOf(request);
    refuseText(runtime, request, text);
    return std::nullopt;
}

// Tells three cases apart: with neither half stored the answer is null, with just the compiled
// half it is the error textRemoved, and otherwise the text is expanded. Callers rely on noValue
// coming with a recorded error.
Value readText(Runtime &runtime, Value target) {
    engine::CallRecord &call = runtime.call;
    ObjectScript script;
    CDBGETVALUE(call, target, engine::property::script, &script);
    if (call.status) return CDBSETPLERR(call, call.status), engine::noValue;
    if (script.text.empty()) {
        if (script.compiled.empty()) return engine::nullValue;
        return CDBSETPLERR(call, textRemoved, target), engine::noValue;
    }
    std::string text;
    if (!expandText(runtime, text, bytesAsText(script.text))) {
        CDBSETPLERR(call, engine::errorNumber::noMemory);
        return engine::noValue;
    }
    return TextToValue(call, text);
}

// ---- Storing ----

uint16_t box(uint16_t title, const std::string &text, unsigned flags) {
    return static_cast<uint16_t>(
        platform::MessageBox({}, text, std::string(utilities::LOADRESSTR(title).value_or("")), flags));
}

// Notify handlers belong to the objects of a page.
bool mayNotify(Value target) {
    const uint8_t classId = target.referenceClass();
    return classId != engine::objectClass::Book && classId != engine::objectClass::Page &&
           classId != engine::objectClass::Background && classId != engine::objectClass::Viewer;
}

bool store(Runtime &runtime, Value target, const ObjectScript &script) {
    using namespace engine::status;
    engine::CallRecord &call = runtime.call;
    // Tested before anything is written, so a refused script leaves the stored one as it was.
    if (engine::hasNotifyHandlers(script.compiled) && !mayNotify(target)) {
        CDBSETPLERR(call, noNotifyHandlers);
        return false;
    }
    // Goes round again just when the user chooses to retry; all other outcomes return. Where a box
    // has told the user the reason, the error left behind is silent, so that they don't hear of it
    // twice.
    for (;;) {
        CDBSETVALUE(call, target, engine::property::script, &script);
        const std::string reason(utilities::LOADRESSTR(call.status).value_or(""));
        switch (call.status) {
        case success: return true;
        case noNumberLeft:
        case recordTooLarge: CDBSETPLERR(call, noRoom); return false;
        case diskFull:
        case readWriteFailure:
        case engine::status::noMemory:
        case noLocalMemory:
        case fileNotOpened:
            if (box(errorCaption, reason, platform::MB_RETRYCANCEL) == platform::IDRETRY) continue;
            setSilentError(call);
            return false;
        case objectNotFound: CDBSETPLERR(call, objectDeleted); return false;
        case damaged:
        case fileServerNotStarted: box(errorCaption, reason, platform::MB_OK); [[fallthrough]];
        default: setSilentError(call); return false;
        }
    }
}

} // namespace

namespace {

// Without a question.
bool isPasswordKnown(Runtime &runtime, Value book, BookPassword kind) {
    std::string password;
    CDBGETVALUE(runtime.call, book, engine::property::password, &password, kind);
    // The book's password is stored scrambled, and so are the known ones, so both are unscrambled
    // before they are compared. The comparison ignores case.
    const std::string clear = UnscramblePassword(password), &offered = runtime.offeredPassword;
    const auto isRight = [&](const std::string &known) {
        return platform::lstrcmpi(UnscramblePassword(known), clear) == 0;
    };
    // The offered password counts for opening a book and for nothing else. It may have come
    // scrambled or in plain form, so both readings are tried.
    const bool isOffered =
        kind == BookPassword::open && (isRight(offered) || platform::lstrcmpi(offered, clear) == 0);
    return password.empty() || isOffered || std::ranges::any_of(runtime.knownPasswords, isRight);
}

} // namespace

// The user is asked just when the password isn't known already. With the base Shell, which has
// nobody to ask, an unknown password is refused at once.
bool KnowsBookPassword(Runtime &runtime, Value book, BookPassword kind) {
    if (isPasswordKnown(runtime, book, kind) || runtime.shell.askBookPassword(runtime, book, kind))
        return true;
    setSilentError(runtime.call);
    return false;
}

std::optional<std::string> KnownScriptText(Runtime &runtime, Value target) {
    const engine::TryOnly attempt(runtime.call);
    const Reference book(CDBBOOKOFVALUE(runtime.call, target));
    // A target without a book gives nothing here, whereas isAllowed lets it pass. A password that
    // isn't known yet gives nothing as well, instead of a question.
    if (!book || !isPasswordKnown(runtime, book, BookPassword::author)) return std::nullopt;
    const Value text = readText(runtime, target);
    return text.isText() ? std::optional(std::string(textOf(runtime.call, text))) : std::nullopt;
}

Value ReadScriptText(Runtime &runtime, Value target) {
    target = referenceTo(runtime, target);
    return isAllowed(runtime, target, Access::read) ? readText(runtime, target) : engine::noValue;
}

bool HasScript(Runtime &runtime, Value target) {
    return CDBGETVALUE(runtime.call, referenceTo(runtime, target), engine::property::script) != 0;
}

// The text is compiled before anything is stored, so one that doesn't compile leaves the old
// script in place. An empty text skips the compiler and stores two empty halves.
bool StoreScriptText(Runtime &runtime, Value target, std::string_view text) {
    target = referenceTo(runtime, target);
    if (!isAllowed(runtime, target, Access::write)) return false;
    if (text.empty()) return store(runtime, target, {});
    const auto script = compiledScript(runtime, text);
    return script && store(runtime, target, *script);
}

bool RemoveScriptText(Runtime &runtime, Value target) {
    target = referenceTo(runtime, target);
    if (!isAllowed(runtime, target, Access::write)) return false;
    ObjectScript stored;
    CDBGETVALUE(runtime.call, target, engine::property::script, &stored);
    // Without a text there is nothing to remove. If this read has failed, the code goes on to
    // readText, which reads again and records the error.
    if (!runtime.call.status && stored.text.empty()) return true;
    // What is stored may be empty, because the text did not compile.
    const Value text = readText(runtime, target);
    // The text is cleared just after it has compiled, since it can't be compiled again once it is
    // gone.
    auto script = text ? compiledScript(runtime, std::string(textOf(runtime.call, text))) : std::nullopt;
    if (!script) return false;
    script->text.clear();
    return store(runtime, target, *script);
}

// ---- Shared scripts ----

namespace {

// None, with the error recorded, for all others.
engine::ResourceReference sharedScript(engine::CallRecord &call, Value resource) {
    constexpr uint16_t notAScript = 8401;
    // A value with no resource behind it and a resource of another type end in the same error.
    const engine::ResourceReference found = resourceBehind(call, resource);
    if (found && found.type == engine::resourceType::sharedScript) return found;
    CDBSETPLERR(call, notAScript, resource);
    return {};
}

// Unlike readText, this answers null for a script without a text, even if it has a compiled half.
Value readShared(Runtime &runtime, engine::ResourceReference resource) {
    engine::CallRecord &call = runtime.call;
    const ObjectScript script = GetSharedScript(call, resource);
    if (call.status) return CDBSETPLERR(call, call.status), engine::noValue;
    if (script.text.empty()) return engine::nullValue;
    std::string text;
    if (expandText(runtime, text, bytesAsText(script.text))) return TextToValue(call, text);
    CDBSETPLERR(call, engine::errorNumber::noMemory);
    return engine::noValue;
}

bool storeShared(Runtime &runtime, engine::ResourceReference resource, std::string_view text) {
    const auto script = compiledScript(runtime, text);
    if (!script) return false;
    if (SetSharedScript(runtime.call, resource, *script)) return true;
    CDBSETPLERR(runtime.call, runtime.call.status);
    return false;
}

} // namespace

Value ReadSharedScriptText(Runtime &runtime, Value resource) {
    const engine::ResourceReference script = sharedScript(runtime.call, resource);
    return script ? readShared(runtime, script) : engine::noValue;
}

// An empty text has no special meaning here: it goes through the compiler like any other and
// doesn't remove the resource.
bool StoreSharedScriptText(Runtime &runtime, Value resource, std::string_view text) {
    const engine::ResourceReference script = sharedScript(runtime.call, resource);
    return script && storeShared(runtime, script, text);
}

// Reads the text of the shared script and stores it back freshly compiled. A step that fails gives
// an empty value, which stops the later ones and leaves its error recorded.
bool CompileSharedScript(Runtime &runtime, Value holder) {
    engine::CallRecord &call = runtime.call;
    const Value named(static_cast<uint32_t>(CDBGETVALUE(call, holder, engine::property::sharedscript)));
    const engine::ResourceReference resource = sharedScript(call, named);
    const Value text = resource ? readShared(runtime, resource) : engine::noValue;
    return text && storeShared(runtime, resource, std::string(textOf(call, text)));
}

// ---- During a search ----

namespace {

// Asks once whether to remove a script that has lost its text and comes from an older system. Until then, and
// when it stays, nobody hears of it: see CDBSCRIPTSEARCH.
void buryScript(Runtime &runtime, Value holder) {
    std::vector<Reference> &dead = runtime.deadScripts;
    // The holder joins the list before the question, so that it counts as dead while the dialog is
    // open. If the list had 2 entries and another script joined meanwhile, it has 4 now: it is cut
    // to 3 when the script stays, and to 2 when it is removed.
    const size_t before = dead.size();
    dead.emplace_back(engine::CDBREFVALUE(holder));
    // Taken before the reset, because the dialog shows this message and the record is emptied
    // next.
    const std::string reason = runtime.call.error.message;
    CDBRESETPLERR(runtime.call);
    const bool removes = askToRemoveScript(runtime.shell.dialogOwner(), runtime.shell.module(), reason);
    // Others that came up meanwhile were not asked about.
    dead.resize(before + !removes);
    if (removes) store(runtime, holder, {});
}

} // namespace

bool RecompileForSearch(Runtime &runtime, Value holder) {
    const Value value = readText(runtime, holder);
    // Without a window nobody can be asked, so the error stays and the search ends below. After
    // the question the record holds an error just if the removal failed.
    if (!value && runtime.call.error.number == textRemoved && runtime.shell.dialogOwner()) {
        buryScript(runtime, holder);
        return !runtime.call.error;
    }
    if (!value) return false;
    const std::string text(textOf(runtime.call, value));
    compiler::CompileRequest request;
    // Calls compileText itself rather than compiledScript, as a failure here leads to a question,
    // chosen by the request's status, and not to the error of a text that doesn't compile.
    if (compileText(runtime, request, text, withBlock)) return store(runtime, holder, scriptOf(request));
    if (request.status == compiler::CompileStatus::TOO_LARGE) {
        box(recompileTitle, request.message, platform::MB_OK);
        setSilentError(runtime.call);
        return false;
    }
    const uint16_t question =
        request.status == compiler::CompileStatus::OUT_OF_MEMORY ? saveWithoutMemory : saveUncompiled;
    const Value name = OBJECTNAME(runtime.call, holder, engine::textOption::name);
    const std::string message =
        platform::wsprintf(utilities::LOADRESSTR(question).value_or(""), textOf(runtime.call, name));
    if (box(recompileTitle, message, platform::MB_OKCANCEL) != platform::IDOK) {
        setSilentError(runtime.call);
        return false;
    }
    // A compiled script without handlers is the answer to all further messages.
    ObjectScript script;
    // The stored script is read again to keep its packed text. The compiled half comes from a
    // single blank, which has no handlers, and replaces the one that was there.
    CDBGETVALUE(runtime.call, holder, engine::property::script, &script);
    compileText(runtime, request, " ", withBlock);
    script.compiled = scriptOf(request).compiled;
    return store(runtime, holder, script);
}

} // namespace app
