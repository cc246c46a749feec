#include "compiler/compiler.h"

#include "data/byte_code.h"
#include "data/records.h"
#include "data/trial-texts.h"
#include "platform/machine_test_fixture.h"

#include <gtest/gtest.h>

namespace compiler {
namespace {

struct GeneratorTest : platform::MachineTest {};

// What the syntax allows can still be wrong: jumps without a structure, names that are no arrays, missing
// points.
TEST_F(GeneratorTest, CompilesTheTrialTextsOrSaysWhatIsWrong) {
    for (const data::TrialText &trial : data::trialTexts) {
        if (trial.error >= 0) continue;
        SCOPED_TRACE(trial.text);
        CompileRequest request;
        if (COMPILERCOMPILETEXT(request, trial.text, uint16_t(int(trial.form) | COMPILE_BLOCK))) {
            EXPECT_FALSE(request.block.empty());
            continue;
        }
        constexpr int allowed[] = {2, 7, 21, 22, 25, 27};
        EXPECT_TRUE(std::ranges::count(allowed, request.error)) << request.error << " " << request.message;
    }
}

} // namespace
} // namespace compiler
