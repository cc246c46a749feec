// Compiled scripts come from books, and a book can be damaged or made by anybody.
#include "app/runtime/machine/damaged_script_test_fixture.h"
#include "app/runtime/runtime_test_fixture.h"

namespace app {
namespace {

using DamagedCodeTest = RuntimeTest;

// No answer is checked: the test holds when the run gets to its end. With n = 3, sum(3, 0) is 6
// and x starts as 1.5, so `note` is sent in the second round of the loop alone, b[n - 1] is the
// last element of b, and the while loop breaks once x has become -0.5.
TEST_F(DamagedCodeTest, EveryByteCanBeWrong) {
    DamagedScript(runtime, handlers)
        .run("to get sum n, LONG m\n if n < 1\n  return m\n end\n return sum(n - 1, m + n)\nend\n"
             "to handle note t\n system s\n system LONG c\n s = t\n increment c\n forward\nend\n"
             "to get test n, given\n"
             " x = sum(n, 0) / 4\n"
             " step i from 1 to n\n"
             "  put item i of given & x after word 2 of y\n"
             "  if i = 2 or x > 100.5\n   send note y\n  end\n"
             " end\n"
             " local a[3]\n local LONG b[2]\n"
             " push x onto l\n a[2] = l\n b[n - 1] = a[1] * 3\n"
             " get evaluate(\"x + n\")\n"
             " while x <> 0\n  decrement x by 2\n  if x < 0\n   break while\n  end\n end\n"
             " return given\n"
             "end",
             engine::nullValue, {engine::Value::integer(3), engine::VALUENEWSTRING(runtime.call, "a,b,c")},
             [] {});
}

} // namespace
} // namespace app
