#include "compiler/compiler.h"

#include "data/code_check.h"
#include "data/records.h"
#include "data/trial-texts.h"
#include "platform/machine_test_fixture.h"

#include <gtest/gtest.h>

namespace compiler {
namespace {

struct GeneratorTest : platform::MachineTest {
    static void checkBlock(const CompileRequest &request, bool runsInFrame = false) {
        const auto *block = reinterpret_cast<const data::CompiledScript *>(request.block.data());
        const auto *entries = reinterpret_cast<const data::HandlerEntry *>(&block->handlerCount(1)[1]);
        for (int i = 0; i < block->handlerCount(1)[0]; ++i) {
            const size_t start = size_t(block->codeOffset + entries[i].offset) + sizeof(data::HandlerImage);
            ASSERT_LE(start, request.block.size());
            const auto &image =
                reinterpret_cast<const data::HandlerImage *>(request.block.data() + start)[-1];
            const data::CheckedCode checked =
                data::checkHandler(image, request.block.size() - start, runsInFrame);
            EXPECT_EQ(checked.fault, "") << "at " << checked.faultOffset;
        }
    }
};

// What the syntax allows can still be wrong: jumps without a structure, names that are no arrays, missing
// points.
TEST_F(GeneratorTest, CompilesTheTrialTextsOrSaysWhatIsWrong) {
    for (const data::TrialText &trial : data::trialTexts) {
        if (trial.error >= 0) continue;
        SCOPED_TRACE(trial.text);
        CompileRequest request;
        if (COMPILERCOMPILETEXT(request, trial.text, uint16_t(int(trial.form) | COMPILE_BLOCK))) {
            checkBlock(request);
            continue;
        }
        constexpr int allowed[] = {2, 7, 21, 22, 25, 27};
        EXPECT_TRUE(std::ranges::count(allowed, request.error)) << request.error << " " << request.message;
    }
}

} // namespace
} // namespace compiler
