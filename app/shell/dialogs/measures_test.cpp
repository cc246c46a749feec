/*
 * Checks both directions of the conversion, first with the default decimal point and then with a
 * comma written to the profile.
 */
#include "app/shell/dialogs/measures.h"
#include "platform/ini.h"
#include "platform/machine_test_fixture.h"

namespace app {
namespace {

class Measures : public platform::MachineTest {};

TEST_F(Measures, AreReadAsPeopleTypeThem) {
    const struct {
        const char *text;
        bool isMetric;
        int units; // -1: it is none
    } table[] = {
        {"", false, 0},
        {"1.5", false, 2160},
        {"+2", false, 2880},
        {"1.2345", false, 1778},
        {"-1", false, -1},
        {"1.2.3", false, -1},
        {"two", false, -1},
        {"23", false, -1},
        {"2.54", true, 1440},
        {".5", false, 720},
        {"99999999999999", false, -1},
    };
    // No accepted text gives negative units, so -1 can stand for an empty result.
    for (const auto &row : table)
        EXPECT_EQ(MeasureTextToUnits(row.text, row.isMetric).value_or(-1), row.units) << row.text;
    EXPECT_EQ(UnitsToMeasureText(1440, false), "1.0");
    EXPECT_EQ(UnitsToMeasureText(1800, false), "1.25");
    EXPECT_EQ(UnitsToMeasureText(720, false), "0.5");
    // This comes after the expectations with a point, because the sign is read from the profile at
    // each call.
    platform::WriteProfileString("intl", "sDecimal", ",");
    EXPECT_EQ(MeasureTextToUnits("1,5", false), 2160);
    // 1440 units are 2540 thousandths of a centimetre, which round to 2550.
    EXPECT_EQ(UnitsToMeasureText(1440, true), "2,55") << "in steps of half a millimetre";
}

} // namespace
} // namespace app
