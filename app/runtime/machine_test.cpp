/*
 * Evaluates expressions and runs handlers from source text, and compares what they show, error
 * messages included.
 */
#include "app/runtime/runtime_test_fixture.h"

namespace app {
namespace {

TEST_F(RuntimeTest, EvaluatesExpressions) {
    const struct {
        const char *expression, *shows;
    } cases[] = {
        {"2 + 3 * 4", "14"},
        {"7 / 2 - 1", "2.5"},
        {"2147483647 + 1", "2147483648"},
        {"word 2 of \"a b c\"", "b"},
        {"item 2 of \"1,2,3\" + 1", "3"},
        {"5 < 3 or 2 <= 2", "true"},
        {"1 / 0", "error 8110: Error: Divide by zero."},
        {"word 1 of \"x y\" + 1", "error 8144: Not a number: x."},
        {"foo(3)", "error 8029: No handler for message foo."},
        {"3 +", "error 8090: Error when compiling script: Syntax error."},
    };
    // The expression is added to the message, as the cases share this line.
    for (const auto &test : cases) EXPECT_EQ(evaluate(test.expression), test.shows) << test.expression;
}

TEST_F(RuntimeTest, HandlersCallEachOther) {
    // Each call with n of 2 or more makes two further calls, so results must survive nested
    // frames; fib(15) is 610.
    load("to get fib n\n if n < 2\n  return n\n end\n return fib(n - 1) + fib(n - 2)\nend\n"
         "to get test\n return fib(15)\nend");
    EXPECT_EQ(call("test"), "610");
}

} // namespace
} // namespace app
