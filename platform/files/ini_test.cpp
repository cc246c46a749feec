#include "platform/ini.h"

#include "platform/machine_test_fixture.h"
#include "platform/tasks.h"

#include <fstream>
#include <sstream>

namespace platform {
namespace {

class IniTest : public MachineTest {
protected:
    void write(const std::string &text) {
        std::ofstream(settings() + "/x.ini", std::ios::binary) << text;
        Yield(); // a file is looked at once in each turn of a message loop
    }
    std::string text() {
        std::ostringstream out;
        out << std::ifstream(settings() + "/x.ini", std::ios::binary).rdbuf();
        return out.str();
    }
    static std::string get(std::string_view key, std::string_view missing = "?") {
        return GetPrivateProfileString("One", key, missing, "X.INI");
    }
};

TEST_F(IniTest, ReadsWhatPeopleWrite) {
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
    write("[one]\na=changed outside\n");
    EXPECT_EQ(get("a"), "changed outside");
}

TEST_F(IniTest, WritesOnlyWhatChanges) {
    write("; mine\r\n[one]\r\na=1\r\n\r\n[two]\r\nb=2\r\n");
    EXPECT_TRUE(WritePrivateProfileString("ONE", "A", "5", "x.ini"));
    EXPECT_TRUE(WritePrivateProfileString("one", "c", "3\r\n[evil]", "x.ini"));
    EXPECT_TRUE(WritePrivateProfileString("three", "d", "4", "x.ini"));
    EXPECT_EQ(text(), "; mine\r\n[one]\r\nA=5\r\nc=3\r\n\r\n[two]\r\nb=2\r\n\r\n[three]\r\nd=4\r\n");
    EXPECT_EQ(get("c"), "3");
    EXPECT_TRUE(WritePrivateProfileString("one", "a", std::nullopt, "x.ini"));
    EXPECT_TRUE(WritePrivateProfileString("two", std::nullopt, std::nullopt, "x.ini"));
    EXPECT_TRUE(WritePrivateProfileString("none", "a", std::nullopt, "x.ini"));
    EXPECT_EQ(text(), "; mine\r\n[one]\r\nc=3\r\n\r\n[three]\r\nd=4\r\n");
    EXPECT_FALSE(WritePrivateProfileString("one", "a", "1", "C:\\NONE\\X.INI"));
}

TEST_F(IniTest, AFreshMachineKnowsTheCustomsOfItsCountry) {
    EXPECT_EQ(profileKeys("intl").size(), 22u);
    EXPECT_EQ(GetProfileString("intl", "sShortDate", ""), "M/d/yy");
    EXPECT_TRUE(WriteProfileString("intl", "sDecimal", ","));
    EXPECT_EQ(GetProfileString("intl", "sDecimal", ""), ",");
    EXPECT_EQ(GetProfileString("intl", "sList", ""), ",");
}

} // namespace
} // namespace platform
