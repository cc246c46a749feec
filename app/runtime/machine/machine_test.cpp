/*
 * Loads or evaluates small scripts through the fixture and compares the text that they answer, in
 * which an error shows as "error", its number and its message. The expressions and calls come
 * first, then texts run by `execute` and `evaluate`, then what a script does behind a failing
 * statement. The last tests drive the machine to its edges: a million rounds, `break to system`
 * through nested runs, and recursion until no frame is left. Where `runtime.errors.suspend` is
 * set, it decides whether an error ends the script.
 */
#include "app/runtime/runtime_test_fixture.h"

namespace app {
namespace {

// The rows also tell apart when an error is found. A text literal that can't be a number fails
// while compiling, with 8090, but `word 1 of "x y"` is known only when it runs and gives 8144. The
// sum 2147483647 + 1 must leave the 32-bit integers without wrapping to a negative number.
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
        {"\"x\" + 1", "error 8090: Error when compiling script: Not a number: x."},
        {"3 +", "error 8090: Error when compiling script: Syntax error."},
    };
    for (const auto &test : cases) EXPECT_EQ(evaluate(test.expression), test.shows) << test.expression;
}

TEST_F(RuntimeTest, HandlersCallEachOther) {
    // Each level calls twice, so `n` must still be its own after the first call has returned. An
    // `n` below 2 answers itself, which makes fib(15) 610.
    load("to get fib n\n if n < 2\n  return n\n end\n return fib(n - 1) + fib(n - 2)\nend\n"
         "to get test\n return fib(15)\nend");
    EXPECT_EQ(call("test"), "610");
}

TEST_F(RuntimeTest, TextsRunInTheFrameOfTheirHandler) {
    // The first text makes x 7 and y 14. The second can read y only because variables stay in the
    // frame from one text to the next, and makes z 15. Then a is 7 * 100 + 15 = 715, the loop adds
    // 1, 2 and 3 from a text inside a text, and 721 - 1 is 720.
    EXPECT_EQ(run("x = 5\n"
                  "execute \"x = x + 2; y = x * 2\"\n"
                  "execute \"put y + 1 into z\"\n"
                  "a = evaluate(\"x * 100 + z\")\n"
                  "step i from 1 to 3\n execute \"execute \"\"a = a + i\"\"\"\nend\n"
                  "return evaluate(\"a - 1\")"),
              "720");
}

TEST_F(RuntimeTest, AScriptGoesOnBehindAStatementThatFails) {
    // `t` is "a b" and can't be a number. Each marks in `r` what has run.
    const struct {
        // The marks, followed by what `x` holds at the end. So "2x" says that the second branch
        // ran and that a failed assignment would have left `x` alone.
        const char *statement, *result;
        uint16_t error;
    } cases[] = {
        {"x = t + 1", "x", 8144},
        {"increment x by t", "x", 8144},
        {"put t / 0 into word 2 of x", "x", 8144},
        {"put foo(1) into x", "x", 8029},
        {"x = 1 / 0", "x", 8110},
        {"get t * 2", "x", 8144},
        {"send foo 1", "x", 8029},
        {"my price = 4", "x", 8029},
        {"go to page 3", "x", 8162},
        {"if t > 1\n put \"1\" after r\nelse\n put \"2\" after r\nend", "2x", 8144},
        {"while t > 1\n put \"1\" after r\n break while\nend", "x", 8144},
        {"do\n put \"1\" after r\nuntil t > 1", "1x", 8144},
        {"conditions\nwhen t > 1\n put \"1\" after r\nwhen x = 2\n put \"2\" after r\nelse\n put \"3\" after "
         "r\nend",
         "3x", 8144},
        {"step i from 1 to 2\n x = t + 1\n put i after r\nend", "12x", 8144},
        {"if t > 1 or t <> \"\" then\n put \"1\" after r\nend", "x", 8144},
        {"if (t > 1 and t <> \"\") or t <> \"\" then\n put \"1\" after r\nend", "x", 8144},
        {"if not (t > 1 and t <> \"\") then\n put \"1\" after r\nelse\n put \"2\" after r\nend", "2x", 8144},
        {"do\n put \"1\" after r\nuntil t > 1 and t = \"\"", "1x", 8144},
        {"do\n put \"1\" after r\nuntil t = \"\" or t > 1", "1x", 8144},
        {"step i from 1 to 3 by t\n put i after r\nend", "x", 8144},
        {"step i from 1.5 to 3 by t\n put i after r\nend", "x", 8144},
        // A loop counts from what its variable holds when it gets nothing else.
        {"step i from t to 0\n put \"1\" after r\nend", "1x", 8144},
        // Nothing has run before, so the end that is missing here is 0.
        {"step i from 1 to t\n put \"1\" after r\nend", "x", 8144},
        {"n = \"1\"\nincrement n\nx = t + 1\nput n after r", "2x", 8144},
        {"execute \"x = \"", "x", 8090},
        {"execute \"x = t + 1; put 1 after r\"", "1x", 8144},
        {"x = evaluate(\"t + 1\")", "x", 8144},
        {"x = 1 + evaluate(\"1 + evaluate(t & t)\")", "x", 8090},
        {"return t + 1", "", 8144},
    };
    // With this off, an error is recorded and the script continues. A failed condition counts as
    // not met, even under `not`, so `else` runs; a failed `until` ends its loop. A failed `return`
    // still leaves the handler, with null: its row expects "" and not "x".
    runtime.errors.suspend = false;
    for (const auto &test : cases) {
        // Otherwise the error of the row before could pass for that of this one.
        runtime.errors.number = 0;
        EXPECT_EQ(run("t = \"a b\"\nx = \"x\"\nr = \"\"\n" + std::string(test.statement) +
                      "\nput x after r\nreturn r"),
                  test.result)
            << test.statement;
        EXPECT_EQ(runtime.errors.number, test.error) << test.statement;
    }
}

TEST_F(RuntimeTest, AMillionRoundsNeedLittleMemory) {
    // The last 1000 rounds also send a message whose handler puts a new text into a system
    // variable, so values that outlive their handler are replaced too.
    load("to handle note t\n put t after t\n system s\n s = t\nend\n"
         "to get test\n step i from 1 to 1000000\n"
         "  x = \"\"\n  put i after x\n  put \"some more text\" after x\n  y = word 2 of x\n"
         "  if i > 999000\n   send note x\n  end\n"
         " end\n put y after x\n return x\nend");
    EXPECT_EQ(call("test"), "1000000some more textmore");
    // The bound is 2 MB, about two bytes for each round, so the rounds can't each leave a text
    // behind.
    EXPECT_LT(heapFigures(*runtime.call.heap).held, 2u << 20);
}

TEST_F(RuntimeTest, BreakToSystemLeavesEverything) {
    // The break comes from a handler that a text has called, so it has to leave that handler, the
    // text and `test` itself.
    load("to handle inner\n break to system\nend\n"
         "to get test\n system s\n s = 1\n execute \"send inner\"\n s = 2\n return 5\nend\n"
         "to get after\n system s\n return s\nend");
    // A break is no error: it must end the run also when scripts go on behind errors.
    for (const bool suspend : {true, false}) {
        runtime.errors.suspend = suspend;
        EXPECT_EQ(call("test"), "");
        // The system variable outlasts the run. Its 1 shows that the statement behind `execute`
        // didn't run.
        EXPECT_EQ(call("after"), "1");
    }
}

TEST_F(RuntimeTest, RecursionWithoutEndIsAnError) {
    // `deeper` nests by function calls, `again` by messages sent from texts. Machine::enter
    // refuses both with the same error once the stack or the heap frames run out.
    load("to get deeper n\n return deeper(n + 1)\nend\nto handle again\n execute \"send again\"\nend\n"
         "to get test\n return 5\nend\nto get nested\n send again\n return 6\nend");
    EXPECT_EQ(call("deeper", {engine::Value::integer(1)}),
              "error 8118: Calls to handlers are nested too deeply. Try making fewer nested calls.");
    EXPECT_EQ(call("nested"),
              "error 8118: Calls to handlers are nested too deeply. Try making fewer nested calls.");
    // The refused runs must have given back their frames, or this plain call would fail as well.
    EXPECT_EQ(call("test"), "5");

    // Also when each level would try again, and errors are not to end a script.
    load("to handle again\n send again\n send again\nend\nto get twice\n send again\n return 6\nend");
    // If this error left the script running, each level would go on to its second `send`, and the
    // calls would double with every level. So it ends the run under both settings, and `twice`
    // doesn't get to its 6.
    for (const bool suspend : {true, false}) {
        runtime.errors.suspend = suspend;
        EXPECT_EQ(call("twice"),
                  "error 8118: Calls to handlers are nested too deeply. Try making fewer nested calls.");
    }
}

} // namespace
} // namespace app
