// Objects that readers drag onto others.
#include "app/shell/program_test_fixture.h"

#include "app/shell/viewers/windows.h"
#include "engine/resources/resource_values.h"
#include "engine/resources/resources.h"
#include "platform/painting.h"
#include "platform/surface.h"
#include "platform/windows.h"

#include <filesystem>

namespace app {
namespace {

namespace objectClass = engine::objectClass;
namespace property = engine::property;

// A thing at 100, 119 of the screen, a basket that takes it at 200, 119 and a wall that does not at 300, 119.
class DraggingTest : public ProgramTest {
protected:
    DraggingTest() {
        std::filesystem::copy("tests/resources/sun.bmp", folder());
        const engine::ResourceReference sun =
            RESMGRIMPORT(call, bookReference(), engine::resourceType::bitmap, "sun", "C:\\SUN.BMP");
        engine::PageObject &thing = addNamed(100, "thing");
        set(thing, property::defaultAllowDrag, true);
        for (const uint16_t image : {property::dragImage, property::noDropImage})
            EXPECT_TRUE(set(thing, image, resourceValue(call, sun).word));
        set(addNamed(200, "basket"), property::defaultAllowDrop, true);
        addNamed(300, "wall");
        giveScript(bookReference(), readsNotes + handlers("") + notes("ButtonUp ButtonClick MouseLeave"));
    }
    engine::PageObject &addNamed(int left, std::string_view name) {
        constexpr int titleBar = 19, pixel = 15, side = 50;
        engine::PageObject &object =
            add(objectClass::Rectangle, {left * pixel, (119 - titleBar) * pixel, (left + side) * pixel,
                                         (119 + side - titleBar) * pixel});
        set(object, property::name, &name);
        set(object, property::enabled, true);
        return object;
    }
    // They note who gets which message with which other object, and then act.
    static std::string handlers(const std::string &action, std::string_view in = "") {
        std::string script;
        for (const std::string name :
             {"BeginDrag", "EnterDrop", "StillOverDrop", "LeaveDrop", "ObjectDropped", "endDrag"})
            script += "to handle " + name + " what, where\n system STRING told\n told = told & \"" + name +
                      " \" & name of target & \" \"\n if what <> null\n told = told & name of what & \" \"\n"
                      " end\n" +
                      (name == in ? action : "") + "\nend\n";
        for (const std::string name : {"AllowDrag", "AllowDrop"})
            if (name == in) script += "to get " + name + "\n" + action + "\n return true\nend\n";
        return script;
    }
};

// The middle of each object on the screen.
constexpr const char *pick = "press 125 160\nwait 300\nmove 126 160\n";

TEST_F(DraggingTest, BothSidesLearnOfIt) {
    EXPECT_EQ(play("press 125 160\nmove 126 160\nwait 300\nmove 127 160\n"
                   "expect \"ButtonUp BeginDrag thing \" told()\n"
                   "move 325 160\nexpect \"\" told()\n"
                   "move 225 160\nexpect \"EnterDrop basket thing \" told()\n"
                   "wait 60\nexpect \"StillOverDrop basket thing \" told()\n"
                   "move 325 160\nexpect \"LeaveDrop basket thing \" told()\n"
                   "move 225 160\nscript get told()\nrelease 225 160\n"
                   "expect \"StillOverDrop basket thing ObjectDropped basket thing endDrag thing basket "
                   "MouseLeave \" told()\n"
                   // Nobody takes it there.
                   "press 125 160\nwait 300\nmove 325 160\nrelease 325 160\n"
                   "expect \"MouseLeave ButtonUp BeginDrag thing endDrag thing MouseLeave \" told()\n"
                   // A short press is a click, and what may not be dragged stays.
                   "wait 1000\nclick 125 160\nexpect \"MouseLeave ButtonUp ButtonClick \" told()\n"
                   "press 225 160\nwait 300\nmove 226 160\nrelease 226 160\n"
                   "expect \"MouseLeave ButtonUp ButtonClick \" told()\n"),
              "");
}

// Nothing lies over the windows, and what the page shows is what painting it anew gives.
void expectCleanScreen(Program &program) {
    const platform::Surface &screen = platform::screenSurface();
    const platform::Surface before = screen;
    const auto isAsBefore = [&] {
        for (int y = 0; y < before.size().height; ++y)
            if (!std::equal(before.row(y), before.row(y) + before.stride(), screen.row(y))) return false;
        return true;
    };
    {
        const platform::PixelAccess whole(screen, screen.box());
        EXPECT_TRUE(isAsBefore());
    }
    const platform::Window client = program.viewers.main().client;
    InvalidateRect(client);
    UpdateWindow(client);
    EXPECT_TRUE(isAsBefore());
}

TEST_F(DraggingTest, AnythingMayGoMeanwhile) {
    CDBSENDVALUE(call, bookReference(), engine::objectMessage::newPage, layer->background->reference.number(),
                 1);
    act = expectCleanScreen;
    for (const char *const message : {"AllowDrag", "BeginDrag", "AllowDrop", "EnterDrop", "StillOverDrop",
                                      "LeaveDrop", "ObjectDropped", "endDrag"})
        for (const char *const action : {"clear rectangle \"thing\" of page 1",
                                         "clear rectangle \"basket\" of page 1", "go to page 2"}) {
            SCOPED_TRACE(std::string(message) + ": " + action);
            giveScript(bookReference(), readsNotes + handlers(action, message));
            const std::string errors =
                play(std::string(pick) +
                     "move 325 160\nmove 225 160\nwait 60\nmove 325 160\nmove 225 160\nrelease 225 160\n"
                     "script act\n");
            EXPECT_EQ(errors, "");
        }
}

} // namespace
} // namespace app
