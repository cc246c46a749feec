// How large things can be, and that one more is an error of the script.
#include "compiler/compiled_code_test_fixture.h"

namespace compiler {
namespace {

// `between` goes between two copies and not behind the last: "INT" three times with "," gives
// `INT,INT,INT`.
std::string repeated(std::string_view text, int times, std::string_view between = "") {
    std::string all;
    for (int i = 0; i < times; ++i) {
        if (i > 0) all += between;
        all += text;
    }
    return all;
}

// Three times "p" gives `p0, p1, p2`. The names differ, so they can serve as parameters of one
// handler.
std::string numbered(std::string_view name, int times) {
    std::string all;
    for (int i = 0; i < times; ++i) all += (i ? ", " : "") + std::string(name) + std::to_string(i);
    return all;
}

struct LimitsTest : CompiledCodeTest {
    // The statement runs in a handler with the parameter p, which the tests use as a ready
    // variable. 0 means that it compiled.
    static int errorOf(const std::string &statement) {
        return compile("to handle test p\n" + statement + "\nend").error;
    }
};

TEST_F(LimitsTest, CountsWhatACallCanTake) {
    // Too many parameters in a declaration are error 8, too many arguments in a call error 17.
    EXPECT_EQ(compile("to handle a " + numbered("p", 63) + "\nend").error, 0);
    EXPECT_EQ(compile("to handle a " + numbered("p", 64) + "\nend").error, 8);
    EXPECT_EQ(errorOf("send foo " + numbered("x", 63)), 0);
    EXPECT_EQ(errorOf("send foo " + numbered("x", 64)), 17);
    EXPECT_EQ(errorOf("get foo(" + numbered("x", 64) + ")"), 17);
    EXPECT_EQ(errorOf("get expandString(" + numbered("x", 100) + ")"), 0);
    EXPECT_EQ(errorOf("get expandString(" + numbered("x", 101) + ")"), 17);
    // The type counts as well: with 62 more there are 63 arguments, as many as `send foo` can
    // take.
    EXPECT_EQ(errorOf("get isType(\"REAL\", " + numbered("x", 62) + ")"), 0);
    EXPECT_EQ(errorOf("get isType(\"REAL\", " + numbered("x", 63) + ")"), 17);
    // These two don't pin the exact limit, which lies somewhere from 40 to 59.
    EXPECT_EQ(errorOf("linkDLL \"a\"\nINT f(" + repeated("INT", 40, ",") + ")\nend"), 0);
    EXPECT_EQ(errorOf("linkDLL \"a\"\nINT f(" + repeated("INT", 60, ",") + ")\nend"), 17);
}

TEST_F(LimitsTest, TakesLongListsInParts) {
    const std::string list = numbered("x", 5000);
    EXPECT_EQ(errorOf("p = " + list), 0);
    EXPECT_EQ(errorOf("p = sum(" + list + ")"), 0);
    // The point behind `from` counts too, so 510 times `to` makes 511 points, and the 512th is
    // refused.
    EXPECT_EQ(errorOf("draw irregularPolygon from 1,1" + repeated(" to 2,2", 510)), 0);
    EXPECT_EQ(errorOf("draw irregularPolygon from 1,1" + repeated(" to 2,2", 511)), 15);
}

TEST_F(LimitsTest, DoesNotGrowWithTheLengthOfAnExpression) {
    for (const char *sign : {"+", "&", " and ", " or ", "=", "<"}) {
        EXPECT_EQ(errorOf("p = " + repeated("p", 5000, sign)), 0) << sign;
        EXPECT_EQ(errorOf("p = " + repeated("p", 10000, sign)), 8)
            << sign; // more code than a handler can have
    }
    EXPECT_EQ(errorOf("if " + repeated("true", 7000, " and ") + "\nend"), 0);
    EXPECT_EQ(errorOf("if " + repeated("true", 3500, " and true or ") + "\nend"), 0);
    EXPECT_EQ(errorOf("p = " + repeated("(", 500) + "1" + repeated(")", 500)), 0);
    // Unlike the bare parentheses above, these leave an addition open at each of the 150 levels.
    EXPECT_EQ(errorOf("p = " + repeated("(1 + ", 150) + "1" + repeated(")", 150)), 0);
}

// What lies on the stack while an expression is computed must leave room for the calls in it.
TEST_F(LimitsTest, RefusesWhatWouldFillTheStack) {
    const std::string call = "f(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, ";
    EXPECT_EQ(errorOf("get " + repeated("f(", 100) + "1" + repeated(")", 100)), 0);
    // Chains of 5000 operands with `<` pass in the test before; this one with `>` fails with 3001.
    EXPECT_EQ(errorOf("get " + repeated("p > ", 3000) + "p"), 8);
    std::string nested = "1";
    // A call has 31 arguments here, well below 63, so it is the depth of 140 calls that is
    // refused, with 8 and not 17.
    for (int i = 0; i < 140; ++i) nested = "f(" + nested + ", " + numbered("x", 30) + ")";
    EXPECT_EQ(errorOf("get " + nested), 8);
}

TEST_F(LimitsTest, RefusesScriptsThatNoBookCanHold) {
    const std::string statement = "put my price into x\n";
    EXPECT_EQ(errorOf(repeated(statement, 2000)), 0);
    EXPECT_EQ(errorOf(repeated("x = a(b,b,b,b,b,b,b,b)\n", 2800)), 8);
    std::string handlers;
    // The handlers are small and few of them would pass; it is their sum that goes too far.
    for (int i = 0; i < 1400; ++i) handlers += "to get h" + std::to_string(i) + "\nreturn a(b,b,b,b)\nend\n";
    EXPECT_EQ(compile(handlers).error, 8);
    // Line breaks make no statements, so here the length of the text alone decides, exact to one
    // character.
    EXPECT_EQ(compile(std::string(MAX_TEXT_LENGTH, '\n')).error, 0);
    EXPECT_EQ(compile(std::string(MAX_TEXT_LENGTH + 1, '\n')).error, 8);
    std::string variables;
    for (int i = 0; i < 8500; ++i) variables += "v" + std::to_string(i) + "=p\n";
    EXPECT_EQ(errorOf(variables), 8);
}

} // namespace
} // namespace compiler
