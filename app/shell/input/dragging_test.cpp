// Objects that readers drag onto others.
#include "app/shell/program_test_fixture.h"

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
        // The picture is copied first, since the import reads it from the disk as C:\SUN.BMP.
        std::filesystem::copy("tests/resources/sun.bmp", folder());
        const engine::ResourceReference sun =
            RESMGRIMPORT(call, bookReference(), engine::resourceType::bitmap, "sun", "C:\\SUN.BMP");
        engine::PageObject &thing = addNamed(100, "thing");
        set(thing, property::defaultAllowDrag, true);
        // Both looks get the same picture, so it is carried whether or not the object below takes
        // the thing.
        for (const uint16_t image : {property::dragImage, property::noDropImage})
            EXPECT_TRUE(set(thing, image, resourceValue(call, sun).word));
        set(addNamed(200, "basket"), property::defaultAllowDrop, true);
        addNamed(300, "wall");
        // No message matches the empty default of handlers, so here the handlers note and do
        // nothing else. Three mouse messages are noted too, because the tests check where they
        // fall among those of the drag.
        giveScript(bookReference(), readsNotes + handlers("") + notes("ButtonUp ButtonClick MouseLeave"));
    }
    engine::PageObject &addNamed(int left, std::string_view name) {
        // The page has 15 units to a pixel and begins 19 pixels down the screen. The thing, at
        // 100, thus lies from 1500 to 2250 on the page both ways, which is 100 to 150 across and
        // 119 to 169 down on the screen.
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
        // The note is written before the action runs, so it is kept even if the action opens a
        // dialog or removes the object. The receiver comes first: "EnterDrop basket thing ". At
        // the end of a drag without a target the other object is null, which leaves "endDrag thing
        // ".
        for (const std::string name :
             {"BeginDrag", "EnterDrop", "StillOverDrop", "LeaveDrop", "ObjectDropped", "endDrag"})
            script += "to handle " + name + " what, where\n system STRING told\n told = told & \"" + name +
                      " \" & name of target & \" \"\n if what <> null\n told = told & name of what & \" \"\n"
                      " end\n" +
                      (name == in ? action : "") + "\nend\n";
        // These two answer a question and note nothing. They are written just for the test that
        // names them; otherwise the default properties set above decide.
        for (const std::string name : {"AllowDrag", "AllowDrop"})
            if (name == in) script += "to get " + name + "\n" + action + "\n return true\nend\n";
        return script;
    }
};

// Takes the thing in its middle.
constexpr const char *pick = "press 125 160\nwait 300\nmove 126 160\n";

// Nothing lies over the windows, and what the page shows is what painting it anew gives.
void expectCleanScreen(Program &program) {
    // This is a reference and follows what is painted later, while the next line takes a copy to
    // compare it with.
    const platform::Surface &screen = platform::screenSurface();
    const platform::Surface before = screen;
    const auto isAsBefore = [&] {
        for (int y = 0; y < before.size().height; ++y)
            if (!std::equal(before.row(y), before.row(y) + before.stride(), screen.row(y))) return false;
        return true;
    };
    {
        // The first comparison is made while access to the whole screen is held. The block ends
        // that access before the window paints again.
        const platform::PixelAccess whole(screen, screen.box());
        EXPECT_TRUE(isAsBefore());
    }
    // UpdateWindow paints at once, so the second comparison sees the new pixels. Remains of a
    // carried picture in this window would be painted over and show as a difference.
    const platform::Window client = program.viewers.main().client;
    InvalidateRect(client);
    UpdateWindow(client);
    EXPECT_TRUE(isAsBefore());
}

// An empty result of play means that all expectations held. Reading told() also empties it, so an
// expectation covers what came since the last reading, and a bare "get told()" throws away notes
// that don't matter. At 225 the mouse is over the basket, at 325 over the wall, which is told
// nothing.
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

// The objects end at 169 down the screen, so the colour at 180, 300 can come from nothing but the
// carried picture. The constant is static because the lambda captures nothing and EXPECT_EQ binds
// it by reference.
TEST_F(DraggingTest, ThePictureGoesAlong) {
    static constexpr uint32_t sun = 0xFFD020;
    act = [](Program &) { EXPECT_EQ(platform::screenSurface().pixel(180, 300), sun); };
    EXPECT_EQ(play(std::string(pick) + "move 125 300\nmove 180 300\nscript act\n"), "");
}

// `return true` answers a text.
TEST_F(DraggingTest, AScriptAllowsItByAWord) {
    // The roles are exchanged: the basket has no property that lets it be dragged and the thing
    // none that lets it take something, so the scripts alone decide. "EnterDrop thing basket " has
    // 23 characters, and the notes behind it are cut off.
    giveScript(bookReference(),
               readsNotes + handlers("", "AllowDrag") + "to get AllowDrop\n return true\nend\n");
    EXPECT_EQ(play("press 225 160\nwait 300\nmove 226 160\nscript get told()\nmove 125 160\nrelease 125 160\n"
                   "expect \"EnterDrop thing basket \" chars 1 to 23 of told()\n"),
              "");
}

// The area is given in units of the page: 2000 of them are about 133 pixels, while the basket
// begins at 3000. The mouse gets there, but the wall doesn't, so no EnterDrop comes. In the silent
// drag the wall becomes the target without being asked, and the thing still learns of it at the
// end.
TEST_F(DraggingTest, ScriptsBeginItToo) {
    // They need no button that is held: a click lets it go.
    EXPECT_EQ(
        play("script drag rectangle \"wall\"\nmove 225 160\nclick 225 161\n"
             "expect \"BeginDrag wall EnterDrop basket wall StillOverDrop basket wall ObjectDropped basket "
             "wall endDrag wall basket \" told()\n"
             // It can't leave the area.
             "script drag rectangle \"wall\" within \"0,0,2000,2000\"\nmove 225 160\nclick 225 160\n"
             "expect \"BeginDrag wall endDrag wall MouseLeave \" told()\n"
             // Everything is a target, and only the source is told.
             "script drag rectangle \"thing\" silently\nmove 325 160\nclick 325 160\n"
             "expect \"BeginDrag thing endDrag thing wall MouseLeave \" told()\n"),
        "");
}

TEST_F(DraggingTest, OtherWindowsTakePart) {
    // The book answers with a number, and the reference through which the viewer gets its name is
    // made from that.
    const auto id =
        static_cast<uint32_t>(CDBSENDVALUE(call, bookReference(), engine::objectMessage::newViewer));
    const engine::Reference second(
        CDBCREATEGRAPHICREF(call, bookReference(), engine::objectClass::Viewer, id));
    const std::string_view name = "second";
    CDBSETVALUE(call, second, property::name, &name);
    const std::string open = "script show viewer \"second\" at 400,200\n"
                             "script size of viewer \"second\" = 380,300\nscript get told()\n";
    // The second window has a thing and a basket too, 100 pixels apart as in the first, here met
    // at 548 and 648. The point 590, 100 lies above that window, whose top is at 200, so the
    // basket is left there and entered again.
    EXPECT_EQ(
        play(open + pick +
             "move 648 384\nmove 590 100\n"
             "expect \"ButtonUp BeginDrag thing EnterDrop basket thing LeaveDrop basket thing \" told()\n"
             "move 648 384\nrelease 648 384\nexpect \"EnterDrop basket thing StillOverDrop basket thing "
             "ObjectDropped basket thing endDrag thing basket MouseLeave \" told()\n"),
        "");
    // The window from which it came closes, and then the one in which it would be dropped.
    act = expectCleanScreen;
    // The first path has its source in the closing window, the second its target. The button is
    // let go over the main window in both cases, and what counts is that no error comes and
    // nothing stays on the screen.
    for (const std::string from : {"press 548 384\nwait 300\nmove 549 384\nmove 225 160\n",
                                   "press 125 160\nwait 300\nmove 126 160\nmove 648 384\n"})
        EXPECT_EQ(play(open + from + "script close viewer \"second\"\nrelease 225 160\nscript act\n"), "");
}

// The question is asked inside EnterDrop, after its note, so the handler is still running while
// the dialog is open. Enter closes it. Whether the button is still held by then decides between an
// end without a target and a drag that goes on to a drop.
TEST_F(DraggingTest, ADialogKeepsItWaiting) {
    giveScript(bookReference(), readsNotes + handlers(" ask \"Sure?\"", "EnterDrop"));
    // The button is let go over the dialog: nothing is dropped.
    EXPECT_EQ(
        play(
            std::string(pick) +
            "move 225 160\nrelease 300 160\nkey Enter\n"
            "expect \"BeginDrag thing EnterDrop basket thing LeaveDrop basket thing endDrag thing \" told()\n"
            // It is held all the time.
            + pick +
            "move 225 160\nkey Enter\nrelease 225 160\n"
            "expect \"BeginDrag thing EnterDrop basket thing StillOverDrop basket thing StillOverDrop basket "
            "thing ObjectDropped basket thing endDrag thing basket \" told()\n"),
        "");
}

// F10 normally leads to the menu bar, which would then get the mouse. The release has to reach the
// drag all the same, with the basket as target.
TEST_F(DraggingTest, NoMenuTakesItsEnd) {
    EXPECT_EQ(play(std::string(pick) +
                   "move 225 160\nscript get told()\nkey F10\nrelease 225 160\n"
                   "expect \"StillOverDrop basket thing ObjectDropped basket thing endDrag thing "
                   "basket MouseLeave \" told()\n"),
              "");
}

TEST_F(DraggingTest, WhatIsNotShownAnyMoreTakesNothing) {
    // The new page shares the background but not the basket, which belongs to page 1.
    CDBSENDVALUE(call, bookReference(), engine::objectMessage::newPage, layer->background->reference.number(),
                 1);
    // Resting over the basket for 60 milliseconds brings StillOverDrop, whose handler turns the
    // page. The basket still hears that it is left, but gets no ObjectDropped, and the thing
    // learns of no target.
    giveScript(bookReference(), readsNotes + handlers(" go to page 2", "StillOverDrop"));
    EXPECT_EQ(play(std::string(pick) + "move 225 160\nwait 60\nscript get told()\nrelease 225 160\n"
                                       "expect \"LeaveDrop basket thing endDrag thing \" told()\n"),
              "");
}

TEST_F(DraggingTest, AnErrorEndsIt) {
    // No page has that name, so the question whether the basket takes the thing fails. The answer
    // to the error box stands before the move because the box opens during it. The drag is over
    // without any release.
    giveScript(bookReference(), readsNotes + handlers(" go to page \"none\"", "AllowDrop"));
    EXPECT_EQ(play(std::string(pick) + "answer OK\nmove 225 160\n"
                                       "expect \"BeginDrag thing endDrag thing \" told()\n"),
              "");
}

TEST_F(DraggingTest, AnythingMayGoMeanwhile) {
    CDBSENDVALUE(call, bookReference(), engine::objectMessage::newPage, layer->background->reference.number(),
                 1);
    act = expectCleanScreen;
    // Eight messages with three actions give 24 runs. The messages aren't compared, since they
    // differ with what has gone; a run passes when there is no error and the screen is clean.
    for (const char *const message : {"AllowDrag", "BeginDrag", "AllowDrop", "EnterDrop", "StillOverDrop",
                                      "LeaveDrop", "ObjectDropped", "endDrag"})
        for (const char *const action : {"clear rectangle \"thing\" of page 1",
                                         "clear rectangle \"basket\" of page 1", "go to page 2"}) {
            SCOPED_TRACE(std::string(message) + ": " + action);
            giveScript(bookReference(), readsNotes + handlers(action, message));
            // The way leads over the basket twice, so that LeaveDrop comes up as well as the drop
            // itself.
            const std::string errors =
                play(std::string(pick) +
                     "move 325 160\nmove 225 160\nwait 60\nmove 325 160\nmove 225 160\nrelease 225 160\n"
                     "script act\n");
            EXPECT_EQ(errors, "");
        }
}

} // namespace
} // namespace app
