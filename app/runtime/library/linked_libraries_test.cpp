// Functions of a library take and give values of every type that scripts can declare.
#include "app/runtime/runtime_test_fixture.h"
#include "platform/modules.h"
#include "platform/script_messages.h"

namespace app {
namespace {

using platform::FarAddress;

// Gives back what it gets, so a difference between argument and answer can only come from the
// conversions around the call.
template<class T>
T same(T value) {
    return value;
}
int64_t lengthOf(std::string_view text) {
    return static_cast<int64_t>(text.size());
}
// Registered with the ordinal 7, which the case "DOUBLE f = 7(DOUBLE)" uses in place of a name.
double half(double value) {
    return value / 2;
}
void nothing() {}
// Shows how an exception inside a library reaches the script.
void fail() {
    throw std::runtime_error("There is no paper.");
}

// Constructed before the tests run, so that linkDLL "ECHO" finds these functions without a file.
const platform::ModuleRegistration library{{.name = "ECHO",
                                            .fileName = "MECHO.DLL",
                                            .entries = {{"echoNumber", same<int64_t>},
                                                        {"echoFloat", same<float>},
                                                        {"half", half, 7},
                                                        {"echoAddress", same<FarAddress>},
                                                        {"lengthOf", lengthOf},
                                                        {"nothing", nothing},
                                                        {"fail", fail}}}};

using LinkedLibrariesTest = RuntimeTest;

TEST_F(LinkedLibrariesTest, FunctionsTakeAndGiveAllTypes) {
    // Mostly the ends of each range, where a lost sign or a word cut short would show: 65535 read
    // as an INT would come back as -1.
    const struct {
        const char *declaration, *call, *answer;
    } cases[] = {
        {"CHAR f = echoNumber(CHAR)", "f(-128)", "-128"},
        {"BYTE f = echoNumber(BYTE)", "f(255)", "255"},
        {"INT f = echoNumber(INT)", "f(-32768)", "-32768"},
        {"WORD f = echoNumber(WORD)", "f(65535)", "65535"},
        {"LONG f = echoNumber(LONG)", "f(-2147483648)", "-2147483648"},
        {"DWORD f = echoNumber(DWORD)", "f(4294967295)", "4294967295"},
        {"FLOAT f = echoFloat(FLOAT)", "f(-0.25)", "-0.25"},
        {"DOUBLE f = 7(DOUBLE)", "f(0.3)", "0.15"},
        {"POINTER f = echoAddress(POINTER)", "f(\"12,34\")", "12,34"},
        {"STRING f = echoAddress(STRING)", "f(\"words\")", "words"},
        {"INT f = lengthOf(STRING)", "f(\"\")", "0"},
        {"VOID f = nothing()", "f() = null", "true"},
    };
    for (const auto &[declaration, call, answer] : cases)
        EXPECT_EQ(run("linkDLL \"ECHO\"\n" + std::string(declaration) + "\nend\nreturn " + call), answer)
            << declaration;
    // Linked as b, c, a, so the newest first is a, c, b. That differs both from the alphabet and
    // from the order of linking, so neither can pass for it.
    EXPECT_EQ(run("linkDLL \"ECHO\"\nVOID b = nothing()\nVOID c = nothing()\nVOID a = nothing()\nend\n"
                  "return items 1 to 3 of DLLfunctions(\"ECHO\")"),
              "a,c,b");
}

TEST_F(LinkedLibrariesTest, TheyDoNothingWhileTheSystemAsksTheUser) {
    // Counts as open for as long as it lives, here to the end of the test. h() would fail if it
    // were really called. f gives 0 and g an empty text, which together make "0".
    const platform::SystemQuestion question;
    EXPECT_EQ(run("linkDLL \"ECHO\"\nINT f = echoNumber(INT)\nSTRING g = echoAddress(STRING)\nVOID h = "
                  "fail()\nend\n"
                  "get h()\nreturn f(5) & g(\"words\")"),
              "0");
}

TEST_F(LinkedLibrariesTest, WhatIsMissingIsSaid) {
    EXPECT_EQ(run("linkDLL \"NOBODY\"\nINT f()\nend\nreturn 0"), "error 8108: Cannot load DLL \"NOBODY\".");
    // Only the start is compared, as the rest of the message names the library's file.
    EXPECT_TRUE(run("linkDLL \"ECHO\"\nINT f = missing()\nend\nreturn 0").starts_with("error 8022"));
    EXPECT_EQ(run("linkDLL \"ECHO\"\nVOID f = fail()\nend\nget f()\nreturn 0"),
              "error 8022: f: There is no paper.");
    // Unlinking an unknown library doesn't stop the script, so the next line can still read the
    // message.
    EXPECT_EQ(run("unlinkDLL \"NOBODY\"\nreturn sysError"), "DLL \"NOBODY\" is not loaded.");
}

} // namespace
} // namespace app
