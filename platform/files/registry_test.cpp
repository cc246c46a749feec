/*
 * Takes one tree of keys through setting, listing, querying and deleting, then checks the file
 * itself. The steps build on each other, so their order matters.
 */
#include "platform/registry.h"

#include "platform/files/settings_files.h"
#include "platform/machine_test_fixture.h"

namespace platform {
namespace {

using RegistryTest = MachineTest;
using Names = std::vector<std::string>;

TEST_F(RegistryTest, IsATreeInItsOwnOrder) {
    EXPECT_EQ(RegEnumKey(), Names());
    EXPECT_TRUE(RegSetValue("Picture", "A picture"));
    EXPECT_TRUE(RegSetValue("Chart\\protocol\\StdFileEditing\\server", "\"C:\\CHART.EXE\" \"%1\" a=b"));
    // The literal is split because "be" would otherwise count as further hexadecimal digits.
    EXPECT_TRUE(RegSetValue("chart", "Diagramm \xFC"
                                     "ber Jahre"));
    EXPECT_TRUE(RegSetValue("Chart\\PROTOCOL\\StdFileEditing\\verb\\0", "&Edit"));
    // The spelling "Chart" comes from the longer path, which was stored before "chart".
    EXPECT_EQ(RegEnumKey(), (Names{"Picture", "Chart"}));
    EXPECT_EQ(RegEnumKey("CHART\\protocol\\stdfileediting"), (Names{"server", "verb"}));
    EXPECT_EQ(RegQueryValue("Chart"), "Diagramm \xFC"
                                      "ber Jahre");
    EXPECT_EQ(RegQueryValue("chart\\Protocol"), "");
    EXPECT_EQ(RegQueryValue("Char"), std::nullopt);
    EXPECT_EQ(RegQueryValue("chart\\protocol\\stdfileediting\\server"), "\"C:\\CHART.EXE\" \"%1\" a=b");
    for (const char *key : {"", "a=b", "\\a", "a\\", "a\\\\b", "a\nb"})
        EXPECT_FALSE(RegSetValue(key, "x")) << key;

    // This removes both keys below it, while "chart" keeps its own line and text.
    EXPECT_TRUE(RegDeleteKey("Chart\\protocol"));
    EXPECT_EQ(RegEnumKey("Chart"), Names());
    EXPECT_EQ(readHostFile(settings() + "/registry.txt"),
              "Picture=A picture\nchart=Diagramm \u00FCber Jahre\n");
}

} // namespace
} // namespace platform
