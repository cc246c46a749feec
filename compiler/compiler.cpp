/*
 * Compiles, packs and unpacks script text, and hashes variable names. COMPILERCOMPILETEXT is the
 * centre: the parser reads the text and drives a HandlerCompiler, from which the block, the tables
 * and the handler's new state are taken once parsing is done. CFUNEXECUTE and CFUNEVALUATE go
 * through it with the running handler and turn a refusal into a script error of the call. The
 * trace flags are the one state that outlasts a call.
 */
#include "compiler/answer.h"
#include "compiler/handler_compiler.h"
#include "compiler/packer.h"
#include "compiler/parser.h"
#include "data/compile-messages.h"
#include "data/lookup.h"
#include "engine/call_record.h"
#include "platform/machine.h"
#include "platform/system.h"
#include "platform/text.h"

namespace compiler {
namespace {

constexpr uint16_t TRACE_PARSER = 0x80;

struct DebugFlags {
    uint16_t flags = 0;
};

// An empty result counts as a lack of memory, so callers never store an empty packed text.
std::string pack(std::string_view text, uint16_t flags) {
    std::string packed = packText(text, flags & COMPILE_ESCAPE);
    if (packed.empty()) fail(Error::NO_MEMORY, Span{});
    return packed;
}

} // namespace

// The error number picks status and text from the message table, so each error needs an entry
// there. A failure that brings its own message keeps it, but the status still comes from the
// table.
void refuse(CompileRequest &request, const Failure &failure) {
    constexpr size_t MESSAGE_LENGTH = 89; // what callers have room for
    const auto number = uint8_t(failure.error);
    const data::CompileMessage *message =
        data::find(data::compileMessages, &data::CompileMessage::number, number);
    request.error = number;
    request.status = CompileStatus(message->status);
    request.place = failure.place;
    request.message = failure.message.empty() ? std::string(message->text) : failure.message;
    if (request.message.size() > MESSAGE_LENGTH) request.message.resize(MESSAGE_LENGTH);
}

// The fault's text goes to the debug output only; the caller sees the general internal error.
void refuseForFault(CompileRequest &request, const char *fault) {
    platform::OutputDebugString("The compiler has failed: " + std::string(fault));
    refuse(request, {Error::INTERNAL, {}});
}

} // namespace compiler

using namespace compiler;

bool COMPILERCOMPILETEXT(CompileRequest &request, std::string_view text, uint16_t flags) {
    return answer(request, [&](CompileRequest &made) {
        // Without kind bits the text is a script: flags of 0x20 give kind 0, which becomes
        // COMPILE_SCRIPT.
        const int textKind = flags & COMPILE_KIND ? flags & COMPILE_KIND : COMPILE_SCRIPT;
        std::string script(text);
        // Escaping comes first, since the compiler, the parser and the packed text must all work
        // on the same characters. Places in the text therefore count the added @ signs too.
        if (flags & COMPILE_ESCAPE) script = Parser::escapeNewWords(script, textKind);
        HandlerCompiler handlers(script, flags, flags & COMPILE_IN_HANDLER ? made.handler : nullptr);
        Parser parser(script, textKind, handlers);
        if (platform::shared<DebugFlags>().flags & TRACE_PARSER) parser.trace();
        parser.parse();
        if (flags & COMPILE_BLOCK) {
            const bool isPacked = !(flags & COMPILE_IN_HANDLER);
            if (isPacked) made.packedText = pack(script, flags);
            made.block = handlers.block.block(isPacked);
        }
        if (flags & COMPILE_DEBUG_ENTRIES) made.debugEntries = handlers.block.debugEntries();
        made.variables.assign(handlers.variables.begin(), handlers.variables.end());
        // The handler's state is replaced last, when nothing more can fail, so a text that does
        // not compile leaves its added variables as they were.
        if (flags & COMPILE_IN_HANDLER) *made.handler = std::move(handlers.suspended);
    });
}

namespace {

// The caller's block is replaced only on success.
bool compileInFrame(engine::CallRecord &call, SuspendedHandler &handler, std::string_view text, int kind,
                    std::vector<uint8_t> &block) {
    constexpr uint16_t DOES_NOT_COMPILE = 8090;
    CompileRequest request;
    request.handler = &handler;
    if (!COMPILERCOMPILETEXT(request, text, uint16_t(kind | COMPILE_IN_HANDLER | COMPILE_BLOCK))) {
        engine::CDBSETPLERR(call, DOES_NOT_COMPILE, request.message);
        return false;
    }
    block = std::move(request.block);
    return true;
}

} // namespace

bool CFUNEXECUTE(engine::CallRecord &call, SuspendedHandler &handler, std::string_view text,
                 std::vector<uint8_t> &block) {
    return compileInFrame(call, handler, text, COMPILE_STATEMENTS, block);
}

bool CFUNEVALUATE(engine::CallRecord &call, SuspendedHandler &handler, std::string_view text,
                  std::vector<uint8_t> &block) {
    return compileInFrame(call, handler, text, COMPILE_EXPRESSION, block);
}

bool COMPILERJUSTSETTEXT(CompileRequest &request, std::string_view text, uint16_t flags) {
    return answer(request, [&](CompileRequest &made) {
        if (text.size() > MAX_TEXT_LENGTH) fail(Error::TOO_LARGE, Span{});
        made.packedText = pack(text, flags);
    });
}

bool COMPILEREXPANDTEXT(std::string &text, std::string_view packed) {
    return unpackText(text, packed);
}

uint32_t COMPILERHASHVARNAME(std::string_view name) {
    constexpr uint32_t places = 8123;
    uint32_t hash = 0;
    // The cast keeps characters above 127 positive. For "ab" the hash goes from 97 to (98 + 97 *
    // 128) % 8123 = 4391.
    for (const char character : name)
        hash = (platform::AnsiLower(static_cast<unsigned char>(character)) + hash * 128) % places;
    // The step lies between 1 and 8121, and 8123 is prime, so repeated steps reach every place
    // before one comes again. Hash 4391 gives step 8121 - 4391 = 3730.
    return hash << 16 | (places - 2 - hash % (places - 2));
}

// All the flags are stored, but only bit 7 is returned: 0x83 gives 0x80.
uint16_t COMPILERDEBUG(uint16_t flags) {
    platform::shared<DebugFlags>().flags = flags;
    return flags & TRACE_PARSER;
}
