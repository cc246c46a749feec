#include "app/shell/program_test_fixture.h"
#include "engine/ole/ole_test_fixture.h"
#include "platform/registry.h"

namespace app {
namespace {

class OleProgramTest : public ProgramTest {
protected:
    void addChart(std::string_view reference = "embedded,Chart,,") {
        auto &chart = add<data::OleObject>(engine::objectClass::OLE, {300, 300, 2300, 1300});
        send(chart, engine::objectMessage::initialise);
        ASSERT_TRUE(storeOleData(call, chart, engine::someOleData("Chart", {})));
        setReference(call, chart, engine::OleReference::from(reference));
    }
};

TEST_F(OleProgramTest, ADoubleClickSaysWhyNothingOpens) {
    addChart();
    act = [](Program &) { platform::RegSetValue("Chart", "Diagram"); };
    EXPECT_EQ(play("answer OK \"Unknown OLE server.\"\n"
                   "dblclick 80 80\n"
                   "script act\n"
                   "answer OK \"The object's application could not be started.\"\n"
                   "dblclick 80 80\n"
                   "expect \"embedded,Diagram,,\" reference of first item of objects of this page\n"
                   "expect \"false none\" isOpen of item 1 of objects of this page && "
                   "action of item 1 of objects of this page\n"),
              "");
}

} // namespace
} // namespace app
