/*
 * Tests the library's plain entries: the length limit of packing, the hash of names, escaping and
 * the parser's trace. The tests call the entries as a program would and look at the request, the
 * unpacked text or the machine's log.
 */
#include "compiler/compiler.h"

#include "platform/machine_test_fixture.h"
#include "platform/system.h"

namespace compiler {
namespace {

using CompilerTest = platform::MachineTest;

TEST_F(CompilerTest, PacksTextsUpToTheLimit) {
    CompileRequest request;
    EXPECT_TRUE(COMPILERJUSTSETTEXT(request, std::string(65450, 'a'), 0));
    EXPECT_FALSE(request.packedText.empty());
    // The same request is used again, so the empty packedText below also shows that a failure
    // removes the earlier answer.
    EXPECT_FALSE(COMPILERJUSTSETTEXT(request, std::string(65451, 'a'), 0));
    EXPECT_TRUE(request.packedText.empty());
    EXPECT_EQ(request.error, 8);
    EXPECT_EQ(request.status, CompileStatus::TOO_LARGE);
    EXPECT_EQ(request.message, "This script is too large to compile.");
}

TEST_F(CompilerTest, HashesVariableNamesWithoutRegardToCase) {
    // An empty name has hash 0, which leaves just the step, 8121.
    EXPECT_EQ(COMPILERHASHVARNAME(""), 8121u);
    EXPECT_EQ(COMPILERHASHVARNAME("svTotal\xC9"), COMPILERHASHVARNAME("SVTOTAL\xE9"));
    EXPECT_NE(COMPILERHASHVARNAME("ab"), COMPILERHASHVARNAME("ba"));
    EXPECT_EQ(COMPILERHASHVARNAME("ab") >> 16, ('b' + 'a' * 128) % 8123u);
}

// Both the block and the text that is stored are those of the escaped script.
TEST_F(CompilerTest, EscapesOlderScripts) {
    CompileRequest request;
    ASSERT_TRUE(
        COMPILERCOMPILETEXT(request, "to handle a\r\n alias = 1\r\nend", COMPILE_BLOCK | COMPILE_ESCAPE));
    EXPECT_EQ(request.packedText[0], '\xF8');
    std::string text;
    ASSERT_TRUE(COMPILEREXPANDTEXT(text, request.packedText));
    EXPECT_EQ(text, "to handle a\r\n @alias = 1\r\nend");
}

// The text "put" does not compile, yet its trace is written, and the flags hold from one call to
// the next until they are set again.
TEST_F(CompilerTest, TracesTheParser) {
    const std::vector<std::string> &log = platform::machineLog();
    CompileRequest request;
    EXPECT_EQ(COMPILERDEBUG(0x83), 0x80);
    EXPECT_FALSE(COMPILERCOMPILETEXT(request, "put", COMPILE_STATEMENTS));
    ASSERT_GE(log.size(), 2u);
    // The first token read stands for the kind of text and comes before any word of it.
    EXPECT_EQ(log[0], "yydebug: state 0, reading 297 (TOK_COMMANDSTATEMENTS)");
    EXPECT_EQ(log[1], "yydebug: state 0, shifting to state 2");

    const size_t steps = log.size();
    EXPECT_EQ(COMPILERDEBUG(0), 0);
    EXPECT_FALSE(COMPILERCOMPILETEXT(request, "put", COMPILE_STATEMENTS));
    EXPECT_EQ(log.size(), steps);
}

} // namespace
} // namespace compiler
