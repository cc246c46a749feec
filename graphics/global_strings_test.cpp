/*
 * Calls the library's entries for global strings by name and compares their answers. The variables
 * stay from one call to the next, so the steps within a test build on each other and their order
 * matters.
 */
#include "graphics/library_test_fixture.h"
#include "platform/tasks.h"

namespace graphics {
namespace {

using GlobalStrings = LibraryTest;

// Setting answers 1 for a new name, 2 for a known one and 0 for removal. Numbers count only the
// places in use: once "x" is removed, "#1" is the long name, although that stands in the second
// place.
TEST_F(GlobalStrings, TakeAndGiveValues) {
    const std::string longest(32, 'n'), tooLong(33, 'n');
    const struct {
        const char *entry;
        std::vector<Argument> arguments;
        const char *answer;
    } steps[] = {
        {"GETGLOBALVAR", {""}, ""},
        {"SETGLOBALVAR", {"x", "1"}, "1"},
        {"SETGLOBALVAR", {" X", "two words"}, "2"},
        {"GETGLOBALVAR", {"x"}, "two words"},
        {"SETGLOBALVAR", {longest, std::string(100'000, 'v')}, "1"},
        {"SETGLOBALVAR", {tooLong, "1"}, "error 12008"},
        {"SETGLOBALVAR", {"1x", "1"}, "error 12008"},
        {"SETGLOBALVAR", {"a b", "1"}, "error 12008"},
        {"SETGLOBALVAR", {0, "1"}, "error 12008"},
        {"SETGLOBALVAR", {"x", "Unbound"}, "error 12009"},
        {"GETGLOBALVAR", {0}, "error 12008"},
        {"GETGLOBALVAR", {"y"}, "error 12010"},
        {"GETGLOBALVAR", {"#1"}, "X"},
        {"GETGLOBALVAR", {"#3"}, "error 12010"},
        {"GETGLOBALVAR", {"#0"}, "error 12010"},
        {"GETGLOBALVAR", {"#"}, "error 12010"},
        {"SETGLOBALVAR", {"x", ""}, "0"},
        {"SETGLOBALVAR", {"x", 0}, "0"},
        {"GETGLOBALVAR", {"#1"}, "NNNNNNNNNNNNNNNNNNNNNNNNNNNNNNNN"},
    };
    for (const auto &[entry, arguments, answer] : steps)
        EXPECT_EQ(ask(entry, arguments), answer) << entry << " " << arguments[0].text;
    EXPECT_EQ(ask("GETGLOBALVAR", {longest}).size(), 100'000u);
    // Only the long name is left, since the refused ones took no place.
    EXPECT_EQ(call("GLOBALVARCOUNT"), 1);
}

TEST_F(GlobalStrings, TakeTheFirstFreePlace) {
    for (int i = 1; i <= 64; ++i) EXPECT_EQ(ask("SETGLOBALVAR", {"v" + std::to_string(i), "full"}), "1");
    EXPECT_EQ(ask("SETGLOBALVAR", {"late", "1"}), "error 12009");
    EXPECT_EQ(ask("SETGLOBALVAR", {"v3", ""}), "0");
    EXPECT_EQ(call("GLOBALVARCOUNT"), 63);
    EXPECT_EQ(ask("SETGLOBALVAR", {"late", "1"}), "1");
    // Names come in the order of their places, so "late" stands where "v3" was freed and not at
    // the end.
    EXPECT_EQ(ask("GETGLOBALVAR", {""}).substr(0, 16), "V1,V2,LATE,V4,V5");
    EXPECT_EQ(ask("GETGLOBALVAR", {"#64"}), "V64");
}

TEST_F(GlobalStrings, OutliveTheProgramThatMadeThem) {
    const platform::Task other = platform::startTask("other", [this] {
        ask("SETGLOBALVAR", {"greeting", "hello"});
        return 0;
    });
    // The other program has ended before its variable is asked for.
    EXPECT_FALSE(platform::IsTask(other));
    EXPECT_EQ(ask("GETGLOBALVAR", {"Greeting"}), "hello");
    EXPECT_EQ(call("CLEARALLGLOBALVARS"), 0);
    EXPECT_EQ(call("GLOBALVARCOUNT"), 0);
}

} // namespace
} // namespace graphics
