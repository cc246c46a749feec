/*
 * Runs scripts that make far more values than they keep, and checks both their answers and the
 * heap's figures. The first test would notice a value freed too early by a wrong answer, and one
 * kept too long by the peak. The second fills the memory on purpose and expects the script to go
 * on, and to have room again after it drops its list.
 */
#include "app/runtime/runtime_test_fixture.h"

namespace app {
namespace {

TEST_F(RuntimeTest, LongLoopsNeedLittleMemoryAndLoseNothing) {
    // `sheet` answers 16 * 256 = 4096 characters and then `n`, so sheet(0) has 4097. `note`
    // changes an array of its caller by reference and cuts the element to 4000 characters, so that
    // only discarded texts add up.
    const char *const handlers =
        "to get sheet n\n return copies(\"0123456789abcdef\", 256) & n\nend\n"
        "to get copies t, n\n r = \"\"\n step i from 1 to n\n  put t after r\n end\n"
        " return r\nend\n"
        "to get same t\n return t\nend\n"
        "to handle note a[] by ref, n\n a[1] = a[1] & n\n a[1] = chars 1 to 4000 of a[1]\nend\n";
    // `push` puts an item in front. After 9000 pushes item 4500 is therefore 4501 and item 9000 is
    // 1. In the row of short pieces the list is emptied at 7000, which leaves 3000 items with 7001
    // as the last.
    const struct {
        const char *what, *body, *shows;
        // More than one where values must pass from one run to the next: 500 calls push one note
        // each, and the last answers 500.
        int calls = 1;
    } cases[] = {
        {"copies of lists, which keep what is in them",
         "local STACK l, m, n\nstep i from 1 to 9000\n push i onto l\nend\n"
         "step i from 1 to 300\n m = l\n n = m\n item 4500 of m = i\nend\n"
         "return itemCount(l) && item 4500 of l && item 4500 of m && item 4500 of n && item 9000 of n",
         "9000 4501 300 4501 1"},
        {"long texts in lists",
         "local STACK l, m\nt = sheet(1)\nstep i from 1 to 3000\n l = null\n push t & i onto l\n push t & t "
         "& i onto l\n m = l\nend\n"
         "return charCount(item 1 of m) && charCount(item 2 of m) && last char of item 2 of m",
         "8198 4101 0"},
        {"answers of functions",
         "t = sheet(0)\nstep i from 1 to 30000\n u = same(t)\nend\nreturn charCount(u)", "4097"},
        {"short pieces of long records",
         "local STACK l\nt = sheet(0)\nstep i from 1 to 10000\n r = t && i\n push last word of r onto l\n"
         " if i mod 7000 = 0\n  l = null\n end\nend\nreturn itemCount(l) && item 3000 of l",
         "3000 7001"},
        {"elements of a system array",
         "system dynamic a[]\na[1] = \"\"\nstep i from 1 to 20000\n a[1] = a[1] & \"a line\"\n a[1] = chars "
         "1 to 4000 of a[1]\n"
         "end\nreturn charCount(a[1])",
         "4000"},
        {"an array of the handler that calls",
         "local dynamic a[]\na[1] = \"\"\nstep i from 1 to 20000\n send note a, \"a line\"\nend\nreturn "
         "charCount(a[1])",
         "4000"},
        {"what one event after the other leaves in system variables",
         "system memo\nsystem STACK notes\nmemo = sheet(0)\npush \"a note\" onto notes\nreturn "
         "itemCount(notes)",
         "500", 500},
        {"an item of a system list that is replaced",
         "system STACK notes\nnotes = \"a,b,c\"\nx = item 2 of notes\nstep i from 1 to 20000\n"
         " notes = i & \",other\"\nend\nreturn x & item 1 of notes",
         "b20000"},
        {"reals", "step i from 1 to 1000000\n x = i / 7\nend\nreturn x", "142857.142857143"},
    };
    for (const auto &test : cases) {
        load(std::string(handlers) + "to get test\n" + test.body + "\nend");
        std::string shows;
        for (int i = 0; i < test.calls; ++i) {
            // Made anew for each call and gone before the next, so the calls don't share one scope
            // of temporary values.
            const engine::TemporaryValues values(runtime.call);
            shows = call("test");
        }
        EXPECT_EQ(shows, test.shows) << test.what;
        // This is the peak, not what is left at the end. The 30000 answers of `same` alone come to
        // some 120 MB, so memory has to be freed while the loop still runs.
        EXPECT_LT(heapFigures(*runtime.call.heap).most, 4u << 20) << test.what;
    }
}

// A script that deals with errors itself comes to its end, and has the memory that it gives back.
TEST_F(RuntimeTest, FullMemoryEndsNoScriptAndStaysFullForNone) {
    runtime.errors.suspend = false;
    // Eleven doublings make `t` 16 * 2048 = 32768 characters, so 3000 copies would need about 98
    // MB. Pushes that fail are passed over, which leaves `n` below 3000. Once the list is null,
    // all 300 later pushes must succeed.
    EXPECT_EQ(
        run("local STACK l\nt = \"0123456789abcdef\"\nstep i from 1 to 11\n t = t & t\nend\n"
            "failures = 0\nstep i from 1 to 3000\n push t & i onto l\nend\nn = itemCount(l)\n"
            "l = null\nstep i from 1 to 20\n x = t & i\nend\nstep i from 1 to 300\n push t & i onto l\nend\n"
            "return (n > 1000 and n < 3000) && itemCount(l)"),
        "true 300");
    // The error stays on record although the script came to its end.
    EXPECT_NE(runtime.errors.number, 0);
}

} // namespace
} // namespace app
