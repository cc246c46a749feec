// `execute` and `evaluate`: texts that run in the frame of the handler that has them, with its variables.
//
// The routine compiles the text and answers where its code begins; the handler jumps there, and the text ends
// with a jump back.
#include "app/runtime/builtin.h"
#include "app/runtime/compiler_binding.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/machine/machine_inside.h"
#include "data/records.h"

namespace app {
namespace {

using platform::FarAddress;

// Compiles a text for the frame of the running handler, decodes it and answers the address at
// which its code starts. Both routines go through start() and differ only in the kind of text they
// ask the compiler for. What has to outlast the call is kept in the TextsInFrame of the
// activation: variables for later texts, and the script and code that are about to run. A failure
// records an error and answers a null address.
std::span<const uint8_t> variableTable(const Runtime &runtime, FarAddress address) {
    const std::byte *const size = runtime.space->resolve(address, 2);
    // The first word of the table is the size of the whole table, itself included, so the address
    // is resolved for 2 bytes first and then for all of them.
    const std::byte *const table = size ? runtime.space->resolve(address, get<uint16_t>(size)) : nullptr;
    if (!table) return {};
    return {reinterpret_cast<const uint8_t *>(table), get<uint16_t>(size)};
}

FarAddress start(Runtime &runtime, uint16_t kind, uint16_t link, uint16_t it, uint32_t table,
                 std::string_view text, uint32_t resume) {
    engine::CallRecord &call = runtime.call;
    Activation &running = *runtime.machine->running();
    // Made at the first text of a frame and kept for the next ones. A handler must be running
    // here.
    if (!running.texts) running.texts = std::make_unique<TextsInFrame>();
    TextsInFrame &texts = *running.texts;

    compiler::CompileRequest request;
    request.handler = &texts.handler;
    texts.handler.variables = variableTable(runtime, FarAddress(table));
    // The words come unsigned from the stack and are meant signed: 0xFFFC becomes -4.
    texts.handler.link = static_cast<int16_t>(link);
    texts.handler.it = static_cast<int16_t>(it);
    texts.handler.self = running.handler->selfPlace;
    texts.handler.resume = resume;
    if (!compileText(runtime, request, text, kind | compiler::COMPILE_BLOCK | compiler::COMPILE_IN_HANDLER)) {
        refuseText(runtime, request, text);
        return {};
    }
    // The block only grows, so the variables of earlier texts keep their places: from 8 to 20
    // bytes, the first 8 stay and 12 zeros follow. This comes before `host`, which takes the size.
    if (texts.storage.size() < texts.handler.storageSize) texts.storage.resize(texts.handler.storageSize);

    // It begins on the evaluation stack where the call leaves its address.
    const HostFrame host{running.handler, -running.at->a, static_cast<uint16_t>(texts.storage.size())};
    engine::CodePointer script = engine::CodeImage::make(std::as_bytes(std::span(request.block)));
    if (!script) {
        engine::CDBSETPLERR(call, engine::errorNumber::noMemory);
        return {};
    }
    const std::span<const std::byte> bytes = script->bytes();
    const auto *block = reinterpret_cast<const data::CompiledScript *>(bytes.data());
    const auto *image = reinterpret_cast<const data::HandlerImage *>(&bytes[block->codeOffset]);
    try {
        auto code = decode(*runtime.machine, *script, *image,
                           bytes.size() - block->codeOffset - sizeof *image, &host);
        // Read before `code` is moved away in the next line.
        const FarAddress address = code->start;
        // Keeps the script and its code alive while the handler runs them.
        texts.running.push_back({std::move(script), std::move(code), nullptr});
        return address;
    } catch (const DecodingFailure &) {
        engine::CDBSETPLERR(call, errorNumber::damagedScript);
        return {};
    }
}

FarAddress execute(Runtime &runtime, uint32_t, uint16_t link, uint16_t it, uint32_t table,
                   std::string_view text, uint32_t resume) {
    return start(runtime, compiler::COMPILE_STATEMENTS, link, it, table, text, resume);
}
FarAddress evaluate(Runtime &runtime, uint32_t, uint16_t link, uint16_t it, uint32_t table,
                    std::string_view text, uint32_t resume) {
    return start(runtime, compiler::COMPILE_EXPRESSION, link, it, table, text, resume);
}

constexpr Binding list[] = {{"execute", bind<execute>}, {"evaluate", bind<evaluate>}};

} // namespace

// A constant at namespace scope is local to its file without `extern`.
extern constinit const std::span<const Binding> textRunningRoutines = list;

} // namespace app
