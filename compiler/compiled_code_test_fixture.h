// The fixture of tests that look at compiled scripts. Everything that is compiled has to pass the check that
// the script machine makes.
#pragma once

#include "compiler/compiler.h"
#include "data/code_check.h"
#include "platform/machine_test_fixture.h"

#include <gtest/gtest.h>

namespace compiler {

// Compiles real text and reads the block back as the machine would see it. A test calls compile,
// picks an image with handlersOf and compares bodyOf or nameOf with what it expects. The images
// are pointers into the block, so the request must outlive them.
struct CompiledCodeTest : platform::MachineTest {
    static CompileRequest compile(std::string_view text, int flags = COMPILE_SCRIPT) {
        CompileRequest request;
        // COMPILE_BLOCK is added whatever the test asks for, because check walks the handlers of
        // the block.
        const bool compiled = COMPILERCOMPILETEXT(request, text, uint16_t(flags | COMPILE_BLOCK));
        EXPECT_EQ(compiled, request.status == CompileStatus::SUCCESS);
        if (compiled) check(request);
        return request;
    }

    // The code of a handler behind its prologue, without the way out: "PUSH_BYTE 1; CALL_BUILTIN_B 19". Jumps
    // lead to places counted from there.
    static std::string bodyOf(const data::HandlerImage &image) {
        // The name lies behind the code and its offset counts from the start of the image, so the
        // image's own size is taken off to get the length.
        const auto code = image.code(image.nameOffset - sizeof image);
        std::string text;
        for (data::CodeStep step = data::stepAt(code, image.prologueEnd); step;
             step = data::stepAt(code, step.next)) {
            const data::Opcode opcode = step.opcode();
            // The first way out ends the text, so code behind an early return does not show.
            if (opcode == data::Opcode::OP_LEAVE_RETURN || opcode == data::Opcode::OP_LEAVE_RETURN_VALUE ||
                opcode == data::Opcode::OP_END)
                break;
            // With a prologue that ends at 6, a jump to 20 is shown as 14, so expected texts don't
            // depend on the prologue's length.
            for (size_t i = 0; i < step.instruction->operands.size(); ++i)
                if (step.instruction->operands[i] == data::Operand::rel)
                    step.operands[i] -= image.prologueEnd;
            if (!text.empty()) text += "; ";
            text += data::textOf(step).substr(3); // without OP_
        }
        return text;
    }

    static std::string nameOf(const data::HandlerImage &image) {
        return reinterpret_cast<const char *>(&image) + image.nameOffset;
    }

    static std::vector<const data::HandlerImage *> handlersOf(const std::vector<uint8_t> &block) {
        const auto *header = reinterpret_cast<const data::CompiledScript *>(block.data());
        // The entries begin right behind the count, and their offsets count from codeOffset.
        const auto *entries =
            reinterpret_cast<const data::HandlerEntry *>(header->handlerCount(1).data() + 1);
        std::vector<const data::HandlerImage *> images;
        for (int i = 0; i < header->handlerCount(1)[0]; ++i)
            images.push_back(reinterpret_cast<const data::HandlerImage *>(block.data() + header->codeOffset +
                                                                          entries[i].offset));
        return images;
    }

    static void check(const CompileRequest &request, bool runsInFrame = false) {
        for (const data::HandlerImage *image : handlersOf(request.block)) {
            // What is left runs to the end of the whole block, not of this handler.
            const size_t left =
                request.block.data() + request.block.size() - reinterpret_cast<const uint8_t *>(image + 1);
            const data::CheckedCode checked = data::checkHandler(*image, left, runsInFrame);
            EXPECT_EQ(checked.fault, "") << "at " << checked.faultOffset;
        }
    }
};

} // namespace compiler
