// What the routines of the language answer, asked for as authors do: by expressions and statements.
#include "app/runtime/builtin.h"
#include "app/runtime/runtime_test_fixture.h"
#include "platform/clock.h"

namespace app {
namespace {

struct Case {
    const char *script, *shows;
};

class LibraryTest : public RuntimeTest {
protected:
    void evaluateAll(std::initializer_list<Case> cases) {
        for (const Case &test : cases) EXPECT_EQ(evaluate(test.script), test.shows) << test.script;
    }
    // Statements of a handler.
    void runAll(std::initializer_list<Case> cases) {
        for (const Case &test : cases)
            EXPECT_EQ(run(std::string(test.script) + "\nreturn null"), test.shows) << test.script;
    }
};

TEST_F(LibraryTest, Operators) {
    evaluateAll({
        {"65536 * 65536", "4294967296"},
        {"-2147483648 - 1", "-2147483649"},
        {"6 / 3 & 7 / 2", "23.5"},
        {"-6 div 4", "-1"},
        {"7 mod -3", "-2"},
        {"-7 mod 3 & 6 mod -3", "20"},
        {"(-2147483647 - 1) div -1 & (-2147483647 - 1) mod -1", "21474836480"},
        {"5 mod 0", "5"},
        {"1 mod 0.1", "0"},
        {"2 ^ 10", "1024"},
        {"(-8) ^ 0.5", "error 8022: Domain error in pow(-8,0.5)"},
        {"\"a\" & 5 && \"b\"", "a5 b"},
        {"\"\" && \"\"", " "},
        {"\"Hello\" contains \"ELL\"", "true"},
        {"\"\" is in \"a\"", "false"},
        {"\"a\" is not in \"\"", "true"},
        {"not (1 = 2)", "true"},
        {"5 bitAnd 3 & 5 bitOr 3 & 5 bitXor 3 & bitNot 5", "176-6"},
        {"1 bitShiftLeft 31", "-2147483648"},
        {"1 bitShiftLeft 32", "0"},
        {"1 bitShiftLeft 256", "1"},
        {"5 bitShiftLeft -1", "2"},
        {"-8 bitShiftRight 1", "-4"},
        {"-1 bitShiftRight 40", "-1"},
        {"5 bitShiftRight 33", "0"},
        {"4294967297 bitAnd 3", "1"},
    });
}

TEST_F(LibraryTest, Comparisons) {
    evaluateAll({
        {"\"5\" = 5.0", "true"},
        {"\"ABC\" = \"abc\"", "true"},
        {"\"TRUE\" = true", "true"},
        {"\"x\" = true", "false"},
        {"null = \"\"", "true"},
        {"null = 0", "false"},
        {"null <> null", "false"},
        {"\"10\" > 9", "true"},
        {"\"10\" > 9 as text", "false"},
        {"\"12/31/98\" < \"1/1/99\" as date", "true"},
        {"\"1/1/1999\" = \"01/01/1999\" as date", "true"},
        {"\"John Adams\" < \"Ann Brown\" as name", "true"},
    });
}

TEST_F(LibraryTest, Mathematics) {
    evaluateAll({
        {"abs(-3) & floor(-2.5) & ceiling(-2.5)", "3-3-2"},
        {"round(2.5) & round(-2.5)", "3-3"},
        {"round(0.495) & round(0.4999999999995)", "01"},
        {"round(1234.5678, -2)", "1234.57"},
        {"round(1234.5678, 2)", "1200"},
        {"truncate(-3.7)", "-3"},
        {"truncate(2.9999999999999996)", "3"},
        {"truncate(1e4000)", "error 8110: Error: Overflow."},
        {"atan2(1, 0) * 2 = atan2(0, -1)", "true"},
        {"hypotenuse(3, 4) & log(8, 2)", "53"},
        {"sqrt(-1)", "error 8022: Domain error in sqrt(-1,0)"},
        {"ln(0)", "error 8022: Singularity error in log(0,0)"},
        {"log(8, 1)", "error 8110: Error: Divide by zero."},
        {"random(1)", "1"},
        {"random(0)", "error 8030: Random(0) is outside the range of 1 to 32767."},
        {"sum(1, \"2\", 3) & average(1, 2, 3) & max(7) & min(4, -1)", "627-1"},
        {"sum(1, \"x\")", "error 8144: Not a number: x."},
    });
    runAll({{"local STACK s\ns = 1, 2, 3\nreturn sum(s, 4)", "10"},
            {"local STACK s\nreturn sum(s)", "error 8043: Wrong number of vertices for this object."},
            {"local a\nseed 5\na = random(1000)\nreturn a && random(1000)", "157 865"}});
}

TEST_F(LibraryTest, Finance) {
    evaluateAll({
        {"pmt(0, 12, 1200, 0, false)", "-100"},
        {"pmt(0, 0, 1200, 0, false)",
         "error 8278: Zeros passed for nper and rate parameters of pmt function."},
        {"nper(0, -100, 1200, 0, false)", "12"},
        {"nper(0, 0, 1200, 0, false)",
         "error 8277: Zeros passed for pmt and rate parameters of nper function."},
        {"round(fv(0.01, 12, -100, 0, false), -2)", "1268.25"},
        {"round(pv(0.01, 12, -100, 0, false), -2)", "1125.51"},
        {"round(npv(0.1, \"100,100\", false), -2) & \" \" & round(npv(0.1, \"100,100\", true), -2)",
         "173.55 190.91"},
        {"round(irr(\"-100,110\", 5), -6)", "0.1"},
        {"round(rate(12, -100, 1000, 0, false, 0.1) * 100, -4)", "2.9229"},
        {"round(ppmt(0.1, 1, 3, 1000, 0, false), -2) & \" \" & round(ipmt(0.1, 1, 3, 1000, 0, false), -2)",
         "-302.11 -100"},
        {"ipmt(0.1, 1, 3, 1000, 0, true)", "0"},
        {"annuityFactor(0, 3)", "error 8110: Error: Divide by zero."},
        {"round(compoundFactor(0.1, 2), -2)", "1.21"},
        {"ddb(1000, 100, 5, 1, 2) & \" \" & ddb(1000, 100, 5, 5, 2)", "400 29.6"},
        {"ddb(1000, 100, 5, 6, 2)", "error 8095: Value \"6\" is out of range."},
        {"syd(1000, 100, 5, 1) & syd(1000, 100, 5, 0)", "3000"},
    });
    runAll(
        {{"local x\nx = rate(1, -100, -100, 0, false, 0)\nreturn sysError", "Calculated value may be bad."}});
}

TEST_F(LibraryTest, Texts) {
    evaluateAll({
        {"upperCase(\"a\xE4z\") & lowerCase(\"A\xC4Z\")", "A\xC4Za\xE4z"},
        {"charToAnsi(\"\") & charToAnsi(\"A\") & ansiToChar(66) & ansiToChar(0)", "065B"},
        {"offset(\"bc\", \"ABCD\") & offset(\"\", \"A\")", "20"},
        {"itemCount(\"a,\" & quote & \"b,c\" & quote & \",d\")", "3"},
        {"wordCount(\"  \") & textLineCount(\"a\" & CRLF & \"b\") & charCount(\"abc\")", "023"},
        {"expandString(\"%1 and %2, 100%% %3 %\", \"x\", 2)", "x and 2, 100% %3 %"},
        {"middle item of \"a,b,c,d\" & last word of \"x y\"", "by"},
    });
    runAll({
        {"local t\nt = \"a,b,c\"\nclear last item of t\nclear item 1 of t\nreturn t", "b"},
        {"local t\nt = \"a b\"\nclear word 5 of t\nreturn t", "a b"},
        {"local t\nput \"x\" into item 5 of t\nreturn t", ",,,,x"},
    });
}

TEST_F(LibraryTest, Formats) {
    const auto format = [this](std::string value, std::string how) {
        return run("local x\nx = " + value + "\nformat " + how + "\nreturn x");
    };
    const struct {
        const char *value, *how, *shows;
    } cases[] = {
        {"1234.5", "x as \"#,##0.00\"", "1,234.50"},
        {"-1234567.891", "number x as \"#,##0.00\"", "-1,234,567.89"},
        {"-0.005", "x as \"0.00\"", "-0.01"},
        {"1.005", "x as \"0.00\"", "1.01"},
        {"99.95", "x as \"##0.0\"", "100.0"},
        {"0.5", "x as \"0\"", "1"},
        {"1.5", "x as \"0.0##\"", "1.5  "},
        {"7", "x as \"$###0 kg\"", "$   7 kg"},
        {"5", "x as \"00@@0\"", "005@"},
        {"12345", "x as \"0.00E+00\"", "1.23E+04"},
        {"0.00012", "x as \"0.0E-00\"", "1.2E-04"},
        {"12", "x as \"0.0E-0\"", "1.2E 1"},
        {"0", "x as \"0.0E+0\"", "0.0E+0"},
        {"-255", "x as \"@H\"", "-FF"},
        {"255", "x as \"@h0000\"", "00ff"},
        {"5", "x as \"@B\"", "101"},
        {"1", "x as \"@B@H\"", "error 107: Not a valid number format."},
        {"1", "x as \"0E\"", "error 107: Not a valid number format."},
        {"1e300", "x as \"0\"", "error 18: Internal Error - Buffer supplied is too small."},
        {"0.25", "x as \"?\"", "0.25"},
        {"\"$1,234.50\"", "x from \"#,##0.00\"", "1234.5"},
        {"\"1.2E-04\"", "x from \"0.0E+00\"", "1.2e-004"},
        {"\"-12 kg\"", "x from \"0 kg\"", "-12"},
        {"\"12.  %\"", "x from \"0.##%\"", "12"},
        {"\"ff\"", "x as \"0\" from \"@H\"", "255"},
        {"\"abc\"", "x from \"#\"", "error 8144: Not a number: abc."},
        {"\"-\"", "x from \"#\"", "error 8144: Not a number: -."},
        {"\"\"", "x from \"#\"", "error 8144: Not a number: ."},
        {"\"0\"", "x from \"#\"", "0"},
        {"\"5-6\"", "x from \"0/0\"", "error 107: Not a valid number format."},
        {"\"24.12.1999\"", "date x as \"yyyy-mm-dd\" from \"d.m.y\"", "1999-12-24"},
        {"\"1/2/1999\"", "date x as \"M d, yyyy\"", "January 2, 1999"},
        {"\"soon\"", "date x from \"d.m.y\"", "error 8050: Not a date: soon."},
        {"\"14:05\"", "time x as \"h:min AMPM\" from \"h24:min\"", "2:05 PM"},
        {"\"1:00:05 AM\"", "time x as \"seconds\"", "3605"},
    };
    for (const auto &test : cases)
        EXPECT_EQ(format(test.value, test.how), test.shows) << test.value << ' ' << test.how;
    evaluateAll({
        {"isType(DATE, \"d.m.y\", \"24.12.1999\", \"1.1.2000\")", "true"},
        {"isType(DATE, \"d.m.y\", \"24.12.1999\", \"12/24/99\")", "false"},
        {"isType(TIME, \"h24:min\", \"14:05\") & isType(REAL, \"0.0\", \"2.5\", \"two\")", "truefalse"},
    });
    EXPECT_EQ(run("local x\nsysNumberFormat = \"0.0\"\nx = \"7\"\nformat x from \"0\"\nreturn x"), "7.0");
}

TEST_F(LibraryTest, Lists) {
    runAll({
        {"local s, x\npush 1 onto s\npush \"a,b\" onto s\npop s into x\nreturn x & \":\" & s", "a:b,1"},
        {"local s, x\npop s into x", "error 8098: Cannot pop from empty stack."},
        {"local STACK s\nitem 3 of s = \"x\"\nreturn s & \":\" & item 9 of s", ",,x:"},
        {"local STACK a, b\na = 1,2\nb = a\nitem 1 of b = 9\nreturn a & b", "1,29,2"},
        {"local POINT p\np = 3,4\nq = p\npop q into x\nreturn x & \":\" & q & \":\" & sum(p)", "3:4:7"},
        {"return argument(0)", "error 8077: Cannot get argument 0. Handler has only 0 arguments."},
    });
    load(
        "to get given\n return argument(1) & argCount & argList\nend\nto get test\n return given(5, 6)\nend");
    EXPECT_EQ(call("test"), "525,6");
    load("to get changed STACK s\n item 2 of s = 7\n return s\nend\n"
         "to get test\n return changed(\"a,b\")\nend");
    EXPECT_EQ(call("test"), "a,7");
}

TEST_F(LibraryTest, Arrays) {
    runAll({
        {"local a[3]\nlocal LONG b[2][2]\nlocal REAL dynamic c[]\na[2] = \"x\"\nb[2][1] = 70000\nc[4] = 1.5\n"
         "return a[1] & a[2] & b[2][1] & c[4] & c[9] & \":\" & dimensions(b) & \":\" & dimensions(c)",
         "x700001.50:2,2:4"},
        {"local POINT p[2]\np[2] = 3,4\nreturn p[2] & p[1]", "3,40,0"},
        {"local a[3]\na[4] = 1", "error 8272: Attempt to access element outside bounds of the array."},
        {"local INT a[2][3]\nfill a with \"1,2\" & CRLF & \"4,5,6\" in [textLine][item] order\n"
         "return a[1][2] & a[1][3] & a[2][3]",
         "206"},
        {"local dynamic a[]\nfill a with \"x,\" in [item] order\nreturn dimensions(a)", "2"},
        {"local dynamic a[][]\nfill a with \"1\" & tab & \"2,3\" & CRLF & tab in [textLine][tab] order\n"
         "return a[1][2] && dimensions(a)",
         "2,3 2,2"},
        {"local a[2][2]\nfill a with \"1\" in [item][item] order",
         "error 8181: Repeated [type] in FILL, each must be different."},
        {"local a[2][2]\nfill a with \"1\" in [item] order",
         "error 8271: Cannot initialize array values as requested."},
        {"local a[20000]\nfill a with 7\nreturn a[20000]", "7"},
        {"local a[20000]\nfill a with \"x\"",
         "error 8409: Can't fill an array with a string, try to reduce the array size."},
        {"local dynamic a[], fixed b[2]\na[5] = 1\nreset a\nreturn dimensions(a)", "0"},
        {"local b[2]\nreset b", "error 8388: Only a dynamic array can be used with RESET statement."},
        {"local LONG a[2][2], b[2][2]\na[2][1] = 5\nput a into b\na[2][1] = 6\nreturn b[2][1]", "5"},
        {"local LONG a[2], b[3]\nput a into b",
         "error 8312: Array does not match requirements for operation"},
    });
    // What a declaration of a system variable finds.
    load("to get test\n system LONG a[3]\n a[1] = a[1] + 1\n return a[1]\nend\n"
         "to get other\n system LONG a[4]\n return null\nend");
    EXPECT_EQ(call("test"), "1");
    EXPECT_EQ(call("test"), "2");
    EXPECT_EQ(call("other"), "error 8275: Attempt to redefine array.");
}

TEST_F(LibraryTest, SystemProperties) {
    platform::setDate({.year = 1999, .month = 12, .day = 24, .hour = 14, .minute = 5, .second = 9});
    runAll({
        {"return sysDate & \" \" & sysTime", "12/24/99 2:05:09 PM"},
        {"sysDateFormat = \"d.m.yyyy\"\nreturn sysDate", "24.12.1999"},
        {"sysDateFormat = null\nreturn sysDate", "12/24/99"},
        {"sysCurrency = \"DM marks\"\nsysICurrency = 3\nreturn sysCurrency & sysICurrency", "DM 3"},
        {"sysIDate = 3", "error 8095: Value \"3\" is out of range."},
        {"sysDecimal = \",\"\nsysThousand = \".\"\nlocal x\nx = 1234.5\nformat x as \"#.##0,00\"\nreturn x",
         "1.234,50"},
        {"sysDecimal = \",\"\nsysThousand = \",\"\nlocal x\nx = \"2,5\"\nformat x as \"0,00\"\nreturn x",
         "2,50"},
        {"sysSuspend = false\nlocal x\nx = 1 / 0\nsysSuspend = true\nreturn sysErrorNumber && sysError",
         "8110 Error: Divide by zero."},
        {"sysError = \"mine\"\nreturn sysError", "mine"},
        {"return printerBorders", "error 8021: Cannot execute this command in runtime version."},
    });
}

TEST_F(LibraryTest, PointersReachOnlyMemoryThatIsThere) {
    const platform::FarAddress block = runtime.space->allocate(platform::SelectorKind::block, 8);
    const std::string pointer = std::to_string(block.selector()) + ",0";
    const auto expect = [&](std::string expression, const char *shows) {
        EXPECT_EQ(evaluate(expression), shows) << expression;
    };
    expect("pointerWord(2, \"" + pointer + "\", 65000)", "0");
    expect("pointerWord(2, \"" + pointer + "\")", "65000");
    expect("pointerInt(2, \"" + pointer + "\")", "-536");
    expect("pointerPointer(4, \"" + pointer + "\", \"12,34\")", "0,0");
    expect("pointerWord(4, \"" + pointer + "\") && pointerPointer(4, \"" + pointer + "\")", "34 12,34");
    expect("pointerString(0, \"" + pointer + "\", \"1234567\")", "");
    expect("pointerString(3, \"" + pointer + "\")", "4567");
    expect("pointerString(0, \"" + pointer + "\", \"12345678\")",
           ("error 8311: Not a valid pointer: " + pointer + ".").c_str());
    expect("pointerDouble(4, \"" + pointer + "\")",
           ("error 8311: Not a valid pointer: " + pointer + ".").c_str());
    expect("pointerByte(0, \"0,0\")", "error 8311: Not a valid pointer: 0,0.");
    runtime.space->release(block);
}

} // namespace
} // namespace app
