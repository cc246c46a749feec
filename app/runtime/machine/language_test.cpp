// What scripts mean: compiled, run, and judged by what they answer.
#include "app/runtime/runtime_test_fixture.h"

#include <fstream>
#include <iterator>

namespace app {
namespace {

// Scripts are run here and the texts they answer are compared with the expected ones, so numbers,
// truth values, lists and failures are all judged by how they read as text. Bare statements go
// through run; scripts that need several handlers are given to load first and then started by name
// with call. A script that fails also has an answer, one that begins with "error" and a number, so
// wrong input is tested in the same tables as right input. A new rule of the language usually
// needs just another row in the table of the test it belongs to.
TEST_F(RuntimeTest, ChangesPartsOfWhatVariablesHold) {
    // Missing items and lines are filled up: putting "x" into item 3 of an empty text gives ",,x".
    // In a list, push and pop work at the front, and clearing an element removes it. So "1,2,3,4"
    // with "a,b" as its third element loses 2, then the whole "a,b"; clearing the missing item 3
    // does nothing, and clearing the last leaves "1". A loop leaves its counter one step past the
    // end, here at 2.5, yet one that ends at 2147483647 must still stop after its last round.
    const struct {
        const char *statements, *answer;
    } cases[] = {
        {"t = \"one two\" & CRLF & \"three four\" & CRLF & \"six\"\nchar 2 of word 2 of textLine 2 of t = "
         "\"O\"\n"
         "put \"X\" after first char of last textLine of t\nput \"-\" before word 2 of t\nreturn t",
         "one -two\r\nthree fOur\r\nsXix"},
        {"t = \"\"\nput \"x\" into item 3 of t\nput \"y\" into textLine 2 of t\nreturn t", ",,x\r\ny"},
        {"t = \"a,b,c,d\"\nitems 2 to 3 of t = \"x\"\nclear first item of t\nreturn t", "x,d"},
        {"t = \"12 13\"\nincrement word 2 of t by 4\ndecrement char 1 of t\nreturn t", "02 17"},
        // Elements of a list stay what they are, whatever is done to one of them.
        {"local STACK s\ns = \"1,2,3\"\nput \"a\" before item 2 of s\nput 5 after item 3 of s\n"
         "increment item 1 of s by 2\nput \"z\" after item 5 of s\nreturn s",
         "3,a2,35,,z"},
        {"local STACK s\ns = \"1,2,3\"\npush \"x\" onto item 2 of s\npop s into item 1 of s\nreturn s",
         "1,3"},
        {"local STACK s\ns = \"1,2,3,4\"\nitem 3 of s = \"a,b\"\nclear item 2 of s\nclear item 2 of s\n"
         "clear item 3 of s\nclear last item of s\nreturn s",
         "1"},
        {"s = \"1,2,3\"\nt = \"ab\"\npop s after t\npop s before t\npop s\nreturn s & t & it", "2ab13"},
        // Two variables never share a list.
        {"local STACK a\na = \"1,2\"\nb = a\npush 3 onto a\nreturn b & \"|\" & a", "1,2|3,1,2"},
        {"local a[2]\na[1] = \"1,2\"\nb = a[1]\npush 3 onto b\nreturn b & \"|\" & a[1]", "3,1,2|1,2"},
        {"local REAL a[2][2]\na[1][2] = 1.5\nincrement a[1][2] by 2\nreturn a[1][2] * 2", "7"},
        {"local a[3]\na[2] = 4\nput \"x\" after a[2]\nchar 1 of a[3] = 9\nreturn a[2] & a[3]", "4x9"},
        {"x = \"7\"\ny = x + 1\nreturn (x & y) + 1", "79"},
        {"t = \"\"\nstep i from 1 to 5000\n put \"12345678\" after t\nend\nput \"end\" into chars 39999 to "
         "40000 of t\n"
         "return chars 39998 to 50000 of t && charCount(chars 1 to 32767 of t)",
         "6end 32767"},
        {"system LONG count\ncount = 5\nclear count\nincrement count\nreturn count", "1"},
        // Nobody has set them, so there is nothing that could be a wrong date.
        {"system DATE day\nsystem COLOR paint\nreturn day = null and paint = null", "true"},
        {"r = \"\"\nstep i from 1 to 2 by 0.5\n put i & \" \" after r\nend\nreturn r & i", "1 1.5 2 2.5"},
        {"local LONG s\ns = -4\nr = \"\"\nstep i from 9 to 1 by s\n put i after r\nend\nreturn r", "951"},
        {"r = \"\"\nstep i from 2147483646 to 2147483647\n put \"x\" after r\nend\nreturn r", "xx"},
    };
    // EXPECT lets the remaining cases run after one has failed, and the statements are printed
    // because the line number is the same for the whole table.
    for (const auto &test : cases) EXPECT_EQ(run(test.statements), test.answer) << test.statements;
}

TEST_F(RuntimeTest, ComparesNumbersAsNumbersAndOthersAsTexts) {
    // Texts that look like numbers on both sides compare as numbers, so "10" > "9" is true; with
    // "as text" it is false, since "1" sorts before "9". One side that is no number, like "nine",
    // makes both texts. A LONG or the result of a sum forces numbers, and then "old" is an error.
    const struct {
        const char *statements, *answer;
    } cases[] = {
        {"who = \"Ann\"\nif who < \"zebra\" then\n return who > \"\"\nend\nreturn 0", "true"},
        {"a = \"10\"\nb = \"9\"\nreturn a > b", "true"},
        {"a = \"10\"\nb = \"9\"\nreturn a > b as text", "false"},
        {"a = \"10\"\nb = \"nine\"\nreturn a <= b and b >= a and not (b < a)", "true"},
        {"a = 2.5\nn = 0\nwhile n < a\n increment n\nend\nreturn n", "3"},
        // Where one side is a number by its type, the other one must be one.
        {"local LONG age\na = \"old\"\nreturn a > age", "error 8144: Not a number: old."},
        {"a = \"old\"\nreturn a + 1 > a", "error 8144: Not a number: old."},
    };
    for (const auto &test : cases) EXPECT_EQ(run(test.statements), test.answer) << test.statements;
}

// Loops do several steps at once where numbers are small integers and elements exist. Elsewhere they must do
// the same, step by step.
TEST_F(RuntimeTest, GoesOnWhereTheQuickWayDoesNotFit) {
    // The cases sit at the borders of small integers. An element declared LONG fails when
    // 2147483647 + 1 leaves its range, but an undeclared variable goes on: 2147483647 + 1 + 2.5
    // gives 2147483650.5. Index 4 of a[3] is an error, while a[] without a size takes new
    // elements. In the last case x is 1, 1.5 and 2, so the conditions choose b, b and c.
    const struct {
        const char *statements, *answer;
    } cases[] = {
        {"local LONG a[3]\nstep i from 1 to 3\n a[i] = a[i] - 5\n a[i] = a[i] + i\nend\nreturn a[1] & a[2] & "
         "a[3]",
         "-4-3-2"},
        {"local LONG a[3]\na[1] = 2147483647\nstep i from 1 to 1\n a[i] = a[i] + i\nend\nreturn a[1]",
         "error 8140: Outside the range -2147483648 to 2147483647: 2147483648."},
        {"local LONG a[3]\nstep i from 3 to 4\n a[i] = a[i] + i\nend\nreturn 0",
         "error 8272: Attempt to access element outside bounds of the array."},
        {"local LONG a[]\nstep i from 1 to 3\n a[i] = a[i] + i\nend\nreturn a[1] & a[2] & a[3]", "123"},
        {"a = 33554431\nb = \"33554431\"\nc = a + a\nreturn c + b & \" \" & a + 0.5 && a + -a",
         "100663293 33554431.5 0"},
        {"local LONG a[2]\nstep i from 1 to 3\n increment a[2] by round(5)\nend\nreturn a[2]", "15"},
        {"v = null\nv = 7\nlocal REAL r\nr = v\nincrement r by r\nreturn r", "14"},
        {"v = 5\nlocal REAL r\nr = v\nv = r + 1\nreturn r & v", "56"},
        {"s = 2147483647\nlocal STACK l\nl = \"1,2.5\"\nstep i from 1 to 2\n s = s + item i of "
         "l\nend\nreturn s",
         "2147483650.5"},
        {"r = \"\"\nx = 1\nstep i from 1 to 3\n conditions\n  when x < 1\n   put \"a\" after r\n  when x < "
         "2\n   put "
         "\"b\" after r\n  else\n   put \"c\" after r\n end\n x = x + 0.5\nend\nreturn r",
         "bbc"},
    };
    for (const auto &test : cases) EXPECT_EQ(run(test.statements), test.answer) << test.statements;
}

// Whatever else the handler does with it, and also when it runs texts.
TEST_F(RuntimeTest, DeclaredVariablesThatAreCountedStartWithZero) {
    // The last row is the counterpart: without "local", n stands for its own name, and
    // incrementing that text fails. A declared n still equals "" before it is set, and putting 1
    // after a declared t gives "1", not "01".
    const struct {
        const char *script, *result;
    } cases[] = {
        {"local n\nstep i from 1 to 3\n n = n + i\nend\nreturn n", "6"},
        {"local n\nincrement n\nreturn n & n & n", "111"},
        {"local n\nincrement n\nexecute \"increment n\"\nreturn n", "2"},
        {"local done\nwhile not done\n done = true\n i = 5\nend\nreturn i", "5"},
        {"local n\nif n = \"\" then\n n = 5\nend\nincrement n\nreturn n & n", "66"},
        {"local t\nput 1 after t\nreturn t", "1"},
        {"increment n\nreturn n", "error 8144: Not a number: n."},
    };
    for (const auto &test : cases) EXPECT_EQ(run(test.script), test.result) << test.script;
}

// A variable that holds only numbers is one from the beginning, also where the script passes by its
// assignment.
TEST_F(RuntimeTest, NumbersThatNobodyHasSetAreZero) {
    // In the first row the assignment is skipped because 20 is not below 18, so discount counts as
    // 0 and the answer stays 20. In the second the loop has no rounds, and the unset found acts as
    // false.
    const struct {
        const char *statements, *answer;
    } cases[] = {
        {"age = 20\nif age < 18\n discount = 5\nend\nreturn 20 - discount", "20"},
        {"step i from 1 to 0\n found = i > 0\nend\nif found\n return 1\nend\nreturn 2", "2"},
        {"clear total\ntotal = total + 1\nreturn total", "1"},
        {"total = 5\nclear total\nincrement total\nreturn total", "1"},
        // One that is read first, or holds texts, is its own name until then.
        {"put thing & \"s\" into t\nthing = 1\nreturn t", "things"},
        {"if 1 > 2\n t = \"x\"\nend\nreturn t & \"!\"", "t!"},
    };
    for (const auto &test : cases) EXPECT_EQ(run(test.statements), test.answer) << test.statements;
}

TEST_F(RuntimeTest, AnyWordCanBeAName) {
    // The @ makes a name of a word that the language otherwise uses itself, both where it is
    // assigned and where it is read.
    EXPECT_EQ(run("@the = 5\n@array = @the + 1\n@if = @array\nreturn @if && @the"), "6 5");
}

// What a list holds is one thing, the items of its text another.
TEST_F(RuntimeTest, ListsHaveTheItemsOfTheirTexts) {
    // factsOf reads a list from three sides: an item by number, the count, and the last item.
    // taken pops both system lists while an expression that uses them is still being evaluated,
    // and returns 1 to serve as the item number.
    const std::string handlers =
        "to get factsOf a\n return item 3 of a && itemCount(a) && last item of a\nend\n"
        "to get given a, b, c, d\n return factsOf(argList)\nend\n"
        "to get taken\n system s\n system STACK d\n pop s\n pop d\n return 1\nend\n";
    // An element with a comma counts as two items: "x", "a,b", "y" reads as x,a,b,y, so item 3 is
    // b and the count 4. Commas between quotes do not separate, which leaves three items in the
    // second case. With taken, each list is fetched before the call changes it: first a from
    // a,b,c, then b from b,c, and afterwards both hold c.
    const struct {
        const char *body, *answer;
    } cases[] = {
        {"return given(\"x\", \"a,b\", \"y\")", "b 4 y"},
        {"return given(quote & \"x\", \"a\" & quote, \"y\", 5)", "5 3 5"},
        {"return given(1, 2.5, null, 4)", " 4 4"},
        {"local STACK l\nl = \"1,2,3\"\nm = l\nx = factsOf(m)\npop l\nitem 1 of l = \"a,b\"\nreturn x && "
         "factsOf(l)",
         "3 3 3 3 3 3"},
        // Texts have at most 65,535 characters, and lists as many elements.
        {"local STACK l\nstep i from 1 to 20000\n push i onto l\nend\nm = l\nn = 0\nx = factsOf(m)\n"
         "while m <> null\n pop m into y\n n = n + 1\nend\nreturn x && n && y",
         "19998 20000 1 20000 1"},
        {"t = \"\"\nstep i from 1 to 32771\n put \",\" after t\nend\nn = itemCount(t)\nreturn n",
         "error 8143: Outside the range 0 to 32767: 32772."},
        // The one from before, whatever happens to the list meanwhile.
        {"system s\nsystem STACK d\nlocal STACK l\nl = \"a,b,c\"\ns = l\nd = l\n"
         "return item taken() of s && item taken() of d && s && d",
         "a b c c"},
        {"return itemCount(\"a,b\") && item 2 of \"a,b\" && (null = \"\") && (\"a,b\" = null)",
         "2 b true false"},
    };
    for (const auto &test : cases) {
        // The line break after the body is needed, as the bodies don't end with one and "end" must
        // stand on a line of its own.
        load(handlers + "to get test\n" + test.body + "\nend");
        EXPECT_EQ(call("test"), test.answer) << test.body;
    }
}

TEST_F(RuntimeTest, HandsArraysOverByValueOrByReference) {
    // changed answers 5 but leaves x[1] at 1, so y is "51". shared writes through to x, and
    // because x[1] is read after that call, "66" follows.
    load("to get changed LONG a[]\n a[1] = 5\n return a[1]\nend\n"
         "to get shared LONG a[] by ref\n a[1] = 6\n return a[1]\nend\n"
         "to get test\n local LONG x[2]\n x[1] = 1\n y = changed(x) & x[1]\n return y & shared(x) & "
         "x[1]\nend");
    EXPECT_EQ(call("test"), "5166");
}

TEST_F(RuntimeTest, RunsAWholeScript) {
    // The path is relative, so the test depends on the directory it is started in.
    std::ifstream file("compiler/testdata/warehouse.txt");
    // ASSERT ends the test here; otherwise an empty script would be loaded and the failure would
    // point to the wrong place.
    ASSERT_TRUE(file);
    // Stream buffer iterators keep blanks and line breaks, which the script needs, since its
    // statements are separated by lines.
    load(std::string(std::istreambuf_iterator<char>(file), {}));
    // The answer is a single text, with CR LF between its lines and none after the last.
    EXPECT_EQ(call("main"), "39.5 37.5 3.2 \r\n"
                            "saw=2;hammer=3;nut=80/85\r\n"
                            "3628800\r\n"
                            "60/70\r\n"
                            "XXVII XIV XXXIX\r\n"
                            "25:4,1\r\n"
                            "The very slow brown!The20\r\n"
                            "1234true\r\n"
                            "11 30.25 3 9 7.5\r\n"
                            "42,22\r\n"
                            "first second second 2\r\n"
                            "4\r\n"
                            "shelf4full");
}

} // namespace
} // namespace app
