/*
 * Compiles a script and prints either the whole block as hex digits or a listing of its handlers.
 * The listing finds the handlers through the table of entries in the block and walks the code of
 * each one instruction by instruction. It reads directly in request.block, which must stay
 * unchanged meanwhile.
 */
#include "tools/velaxis/command.h"

#include "data/byte_code.h"
#include "data/records.h"
#include "platform/text.h"

#include <iostream>

namespace velaxis {
namespace {

void printHandler(const data::HandlerImage &image, std::string_view name) {
    const char *kind = "";
    switch (image.kind) {
    case 0: kind = "to handle "; break;
    case 1: kind = "to get "; break;
    case 2: kind = "to set "; break;
    case 4: kind = "notifyBefore "; break;
    case 8: kind = "notifyAfter "; break;
    }
    std::cout << kind << platform::toUtf8(name) << "\n";
    // The code lies between the head of the image and the name, so its length is the offset of the
    // name less the size of the head.
    const auto code = image.code(image.nameOffset - sizeof image);
    for (data::CodeStep step = data::stepAt(code, 0); step; step = data::stepAt(code, step.next)) {
        std::cout << step.offset << " " << data::textOf(step) << "\n";
        if (step.opcode() == data::Opcode::OP_END) break;
    }
}

} // namespace

// The byte code of a script, instruction by instruction; offsets count from the start of each handler. With
// --hex the compiled block as books store it.
void code(const Arguments &arguments) {
    const bool asHex = arguments.size() == 2;
    if (asHex && arguments[0] != "--hex") throw console::WrongCall();
    const std::string script = readScript(arguments.back());
    compiler::CompileRequest request;
    if (!COMPILERCOMPILETEXT(request, script, compiler::COMPILE_SCRIPT | compiler::COMPILE_BLOCK))
        throw CommandFailure{request.error, request.message, placeIn(script, request.place)};
    if (asHex) {
        for (const uint8_t byte : request.block) {
            constexpr char digits[] = "0123456789abcdef";
            std::cout << digits[byte >> 4] << digits[byte & 15];
        }
        std::cout << "\n";
        return;
    }
    const auto *block = reinterpret_cast<const data::CompiledScript *>(request.block.data());
    const size_t count = block->handlerCount(1)[0];
    // The entries follow directly behind the count.
    const auto *entries = reinterpret_cast<const data::HandlerEntry *>(block->handlerCount(1).data() + 1);
    for (size_t i = 0; i < count; ++i) {
        // The offset of an entry counts from codeOffset: with 32 there and 16 in the entry, the
        // handler starts at byte 48 of the block.
        const char *start = reinterpret_cast<const char *>(block) + block->codeOffset + entries[i].offset;
        const auto *image = reinterpret_cast<const data::HandlerImage *>(start);
        printHandler(*image, start + image->nameOffset);
    }
}

} // namespace velaxis
