/*
 * Checks the ini functions against real files in the settings folder of a test machine. A test
 * puts a file there as another program would, goes on to the next turn so that it is noticed,
 * calls the functions and then compares their answers or the bytes on the disk. Some tests start
 * further machines, on threads of their own or under another locale, to see what happens between
 * programs and in other countries.
 */
#include "platform/ini.h"

#include "platform/machine_test_fixture.h"
#include "platform/modules.h"
#include "platform/printing/setup.h"
#include "platform/tasks.h"

#include <array>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>

#include <unistd.h>

// The host's library never frees the list of folders in LOCPATH.
extern "C" const char *__lsan_default_suppressions() {
    return "leak:__argz_add_sep\n";
}

namespace platform {
namespace {

using namespace std::string_view_literals;

class IniTest : public MachineTest {
protected:
    void write(const std::string &text) {
        // Binary, as the tests compare line ends and bytes that are not UTF-8.
        std::ofstream(settings() + "/x.ini", std::ios::binary) << text;
        Yield(); // a file is looked at once in each turn of a message loop
    }
    std::string text() {
        std::ostringstream out;
        out << std::ifstream(settings() + "/x.ini", std::ios::binary).rdbuf();
        return out.str();
    }
    // Asks for "One" in "X.INI" while the tests write [one] and x.ini, so each call also checks
    // that case does not matter.
    static std::string get(std::string_view key, std::string_view missing = "?") {
        return GetPrivateProfileString("One", key, missing, "X.INI");
    }
};

TEST_F(IniTest, ReadsWhatPeopleWrite) {
    // The b of [zero] and the one behind the semicolon must both stay unseen, so that asking for b
    // gives the default, without its blanks at the end.
    write("; comment\n[zero]\nb=no\n[ONE]\r\n a = text \r\nquoted=\" x \"\nempty=\n;b=off\nn=-12 "
          "cm\nbig=65535\n");
    EXPECT_EQ(get("A"), "text");
    EXPECT_EQ(get("Quoted"), " x ");
    EXPECT_EQ(get("empty"), "");
    EXPECT_EQ(get("b", "default  "), "default");
    EXPECT_EQ(GetPrivateProfileInt("one", "n", 5, "x.ini"), -12);
    EXPECT_EQ(GetPrivateProfileInt("one", "big", 5, "x.ini"), -1) << "16 bits";
    EXPECT_EQ(GetPrivateProfileInt("one", "a", 5, "x.ini"), 0);
    EXPECT_EQ(GetPrivateProfileInt("one", "none", 5, "x.ini"), 5);
    EXPECT_EQ(profileKeys("one", "x.ini"), (std::vector<std::string>{"a", "quoted", "empty", "n", "big"}));
    // The test has read the file before, so this checks that a later turn notices the new stamp.
    write("[one]\na=changed outside\n");
    EXPECT_EQ(get("a"), "changed outside");
}

TEST_F(IniTest, WritesOnlyWhatChanges) {
    write("; mine\r\n[one]\r\na=1\r\n\r\n[two]\r\nb=2\r\n");
    EXPECT_TRUE(WritePrivateProfileString("ONE", "A", "5", "x.ini"));
    // The value ends at the line break. Written whole, it would start a section [evil].
    EXPECT_TRUE(WritePrivateProfileString("one", "c", "3\r\n[evil]", "x.ini"));
    EXPECT_TRUE(WritePrivateProfileString("three", "d", "4", "x.ini"));
    // A=5 has taken the place of a=1, c=3 stands before the blank line that ends its section, and
    // the new section got a blank line before it.
    EXPECT_EQ(text(), "; mine\r\n[one]\r\nA=5\r\nc=3\r\n\r\n[two]\r\nb=2\r\n\r\n[three]\r\nd=4\r\n");
    EXPECT_EQ(get("c"), "3");
    EXPECT_TRUE(WritePrivateProfileString("one", "a", std::nullopt, "x.ini"));
    EXPECT_TRUE(WritePrivateProfileString("two", std::nullopt, std::nullopt, "x.ini"));
    // Erasing what is not there succeeds and changes nothing.
    EXPECT_TRUE(WritePrivateProfileString("none", "a", std::nullopt, "x.ini"));
    // With [two] went the blank line after it, so one blank line is left before [three].
    EXPECT_EQ(text(), "; mine\r\n[one]\r\nc=3\r\n\r\n[three]\r\nd=4\r\n");
    EXPECT_FALSE(WritePrivateProfileString("one", "a", "1", "C:\\NONE\\X.INI"));
}

TEST_F(IniTest, AFileThatLiesBesideTheProgramCountsUntilThereIsAnother) {
    const std::string beside = programFolder() + "/INI_TEST.INI";
    std::ofstream(beside) << "[filters]\na=1\n";
    EXPECT_EQ(profileKeys("filters", "ini_test.ini").size(), 1u);
    // The first write takes the contents of the file beside the program along: a=1 and b=2 are now
    // in the user's own file, which is why a is still known after the other one is deleted.
    EXPECT_TRUE(WritePrivateProfileString("filters", "b", "2", "ini_test.ini"));
    EXPECT_EQ(profileKeys("filters", "ini_test.ini").size(), 2u);
    unlink(beside.c_str());
    Yield();
    EXPECT_EQ(GetPrivateProfileString("filters", "a", "", "ini_test.ini"), "1");
}

TEST_F(IniTest, AFreshMachineKnowsTheCustomsOfItsCountry) {
    EXPECT_EQ(profileKeys("intl").size(), 22u);
    EXPECT_EQ(GetProfileString("intl", "sShortDate", ""), "M/d/yy");
    EXPECT_TRUE(WriteProfileString("intl", "sDecimal", ","));
    EXPECT_EQ(GetProfileString("intl", "sDecimal", ""), ",");
    // The separator of lists follows the decimal sign of the country, not the entry that was just
    // changed, so it does not become a semicolon.
    EXPECT_EQ(GetProfileString("intl", "sList", ""), ",");
}

// A narrow blank between thousands, a currency with a letter of its own, and a short date with the weekday.
TEST_F(IniTest, CustomsOfOtherCountriesCanBeShown) {
    const struct {
        const char *locale, *thousand, *currency, *date;
        bool isA4;
    } customs[] = {{"pl_PL", " ", "PLN", "dd.MM.yyyy", true}, {"en_PH", ",", "PHP", "dd MMMM, yyyy", false}};
    for (const auto &[locale, thousand, currency, date, isA4] : customs) {
        // The locale is built into the test's own folder, and LOCPATH makes the C library look
        // there. The host need not have it installed, but must have its sources.
        const std::string make =
            std::string("localedef -i ") + locale + " -f UTF-8 " + folder() + "/" + locale + " 2>/dev/null";
        if (std::system(make.c_str())) GTEST_SKIP() << "The package \"locales\" is not installed.";
        setenv("LOCPATH", folder().c_str(), 1);
        setenv("LC_ALL", locale, 1);
        {
            // Each country gets a settings folder of its own, or it would find the WIN.INI of
            // another. A headless machine would not ask the locale at all.
            Machine machine({.headless = false, .settings = settings() + locale});
            const TaskHere here(machine);
            EXPECT_EQ(GetProfileString("intl", "sThousand", ""), thousand);
            EXPECT_EQ(GetProfileString("intl", "sCurrency", ""), currency);
            EXPECT_EQ(GetProfileString("intl", "sShortDate", ""), date);
            EXPECT_EQ(PrinterSetup::of("PDF").isA4, isA4);
        }
        // The environment belongs to the whole process, so later tests would see it, too.
        unsetenv("LC_ALL");
        unsetenv("LOCPATH");
    }
}

TEST_F(IniTest, EditorsMayWriteUtf8) {
    for (const char *mark : {"", "\xEF\xBB\xBF"}) {
        write(mark + std::string("[one]\nk\u00F6nig=\u017C\u00F3\u0142w \u20AC\n"));
        // Programs get Windows-1252: the z loses its dot and the l its stroke, while the euro sign
        // is 0x80. The next comparison shows that the file keeps the letters as they were, as its
        // lines are held in UTF-8.
        EXPECT_EQ(get("k\xF6nig"), "z\xF3lw \x80");
        EXPECT_TRUE(WritePrivateProfileString("one", "b", "\xE4", "x.ini"));
        EXPECT_EQ(text(),
                  mark + std::string("[one]\r\nk\u00F6nig=\u017C\u00F3\u0142w \u20AC\r\nb=\u00E4\r\n"));
    }
    // 0xFC alone is not valid UTF-8, so this file is taken for Windows-1252, and the new value is
    // written as the single byte 0xE4.
    write("[one]\na=\xFC\n"); // an older file stays as it is
    EXPECT_TRUE(WritePrivateProfileString("one", "b", "\xE4", "x.ini"));
    EXPECT_EQ(text(), "[one]\r\na=\xFC\r\nb=\xE4\r\n");
}

TEST_F(IniTest, RefusesWhatCouldNotBeReadBack) {
    write("[one]\r\na=1\r\n");
    // The suffix sv keeps the length, so "a\0b" has three characters here. "x=y" would come back
    // as the key x, ";c" as a comment and "[b]" as a heading.
    for (const std::string_view key : {"[b]"sv, ";c"sv, "x=y"sv, ""sv, " "sv, "\n"sv, "a\rb"sv, "a\0b"sv})
        EXPECT_FALSE(WritePrivateProfileString("one", key, "2", "x.ini")) << key;
    for (const std::string_view section : {"a]b"sv, "one\rx"sv, "one\n"sv, "one\0x"sv})
        EXPECT_FALSE(WritePrivateProfileString(section, "a", "2", "x.ini")) << section;
    EXPECT_EQ(text(), "[one]\r\na=1\r\n");
}

// Written anew, it would hold the new entry alone.
TEST_F(IniTest, WhatCannotBeReadIsNotWritten) {
    write("[one]\r\na=1\r\n");
    // 17 MiB, the new part all zeros: more than the functions are expected to read. The size
    // afterwards shows that nothing was written over it.
    std::filesystem::resize_file(settings() + "/x.ini", 17 << 20);
    EXPECT_FALSE(WritePrivateProfileString("one", "b", "2", "x.ini"));
    EXPECT_EQ(std::filesystem::file_size(settings() + "/x.ini"), 17u << 20);
}

TEST_F(IniTest, ProgramsKeepEachOthersSettings) {
    write("[one]\r\n");
    // Reads the file before the others write, so that this machine holds an old copy. A write
    // based on that copy would lose their 60 entries.
    EXPECT_EQ(get("a"), "?");
    std::vector<std::thread> others;
    for (int i = 0; i < 3; ++i)
        others.emplace_back([&, i] {
            Machine machine({.root = folder(), .settings = settings(), .temporary = folder()});
            const TaskHere here(machine);
            // Thread 0 writes the keys 0 to 19, thread 1 those from 20 to 39 and thread 2 those
            // from 40 to 59. With the key a that makes 61.
            for (int key = 0; key < 20; ++key)
                EXPECT_TRUE(WritePrivateProfileString("one", std::to_string(i * 20 + key), "set", "x.ini"));
        });
    for (std::thread &other : others) other.join();
    EXPECT_TRUE(WritePrivateProfileString("one", "a", "1", "x.ini")) << "in the turn in which it was read";
    EXPECT_EQ(profileKeys("one", "x.ini").size(), 61u);
}

TEST_F(IniTest, ALinkStaysOne) {
    std::ofstream(folder() + "/elsewhere") << "[one]\na=1\n";
    ASSERT_EQ(symlink((folder() + "/elsewhere").c_str(), (settings() + "/x.ini").c_str()), 0);
    EXPECT_TRUE(WritePrivateProfileString("one", "a", "2", "x.ini"));
    EXPECT_EQ(text(), "[one]\r\na=2\r\n");
    // readlink fails for a plain file, so success proves that the link is still there. The short
    // buffer does no harm, as the target is not looked at.
    EXPECT_NE(readlink((settings() + "/x.ini").c_str(), std::array<char, 9>().data(), 9), -1);
}

} // namespace
} // namespace platform
