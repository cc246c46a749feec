// What scripts learn of mouse and keys.
#include "app/shell/input/cursors.h"
#include "app/shell/program_test_fixture.h"

#include "engine/objects/object_list.h"
#include "platform/host.h"
#include "platform/images.h"
#include "platform/input.h"

namespace app {
namespace {

namespace objectClass = engine::objectClass;
namespace property = engine::property;

// Places objects by screen pixels, so that a test can compare their places with the points its
// steps name. Steps go to play as text, one to a line, and what comes back is compared with an
// empty string: anything else is an error.
class MouseTest : public ProgramTest {
protected:
    // Pages begin at 0, 0 of the client window, which lies at 0, 19 of the screen; 15 page units are a pixel.
    engine::PageObject &addNamed(uint16_t classId, const engine::PageRect &pixels, std::string_view name) {
        // The left edge is only scaled, the top first loses the 19 pixels above the page: 100, 119
        // becomes 1500, 1500 in page units.
        engine::PageObject &object = add(classId, {pixels.left * 15, (pixels.top - 19) * 15,
                                                   pixels.right * 15, (pixels.bottom - 19) * 15});
        set(object, property::name, &name);
        set(object, property::enabled, true);
        return object;
    }
    // For notes(), which makes handlers that write down the names of these messages. As the
    // expectations show, told() gives what has been noted since it was last called, so many tests
    // begin by calling it once to drop what the start has left.
    static constexpr const char *ofMouse =
        "MouseEnter MouseLeave ButtonDown ButtonStillDown ButtonUp ButtonClick ButtonDoubleClick "
        "RightButtonDown RightButtonDoubleClick RightButtonUp";
};

// The box notes all of the press, the button only whether the mouse comes and goes. That is enough
// to show that a release over the button neither reaches it nor counts as entering it: its
// MouseEnter comes with the next move.
TEST_F(MouseTest, AnObjectLearnsOfThePress) {
    giveScript(referenceTo(addNamed(objectClass::Rectangle, {100, 119, 200, 219}, "box")), notes(ofMouse));
    giveScript(referenceTo(addNamed(objectClass::Button, {220, 119, 280, 169}, "button")),
               notes("MouseEnter MouseLeave"));
    // Moving within the box from 150 to 151 tells nothing new, and 210 lies in the gap between the
    // box, which ends at 200, and the button, which begins at 220. The waits of 1000 keep a press
    // from counting as the second half of a double click. In a double click the second press tells
    // ButtonDoubleClick instead of ButtonDown, and its release brings no second ButtonClick.
    EXPECT_EQ(play("script get told()\n"
                   "move 150 169\nmove 151 169\nmove 210 169\n"
                   "expect \"MouseEnter MouseLeave \" told()\n"
                   "click 150 169\n"
                   "expect \"MouseEnter ButtonDown ButtonUp ButtonClick \" told()\n"
                   "wait 1000\ndblclick 150 169\n"
                   "expect \"ButtonDown ButtonUp ButtonClick ButtonDoubleClick ButtonUp \" told()\n"
                   // A press that ends somewhere else is no click. What lies there learns nothing of it.
                   "wait 1000\npress 150 169\nmove 152 169\nwait 300\nrelease 250 169\n"
                   "expect \"ButtonDown ButtonStillDown ButtonUp \" told()\n"
                   "move 251 169\nexpect \"MouseLeave MouseEnter \" told()\n"
                   "rclick 150 169\n"
                   "expect \"MouseLeave MouseEnter RightButtonDown RightButtonUp \" told()\n"),
              "");
}

// Each of three neighbours removes itself in the handler of a different message, so that the
// machine is left with a reference to something that has gone: after a click, in the middle of a
// press, and on entering.
TEST_F(MouseTest, AnObjectMayGoWhileTheMouseIsOverIt) {
    // Every one is 50 pixels wide, so they fill 100 to 250 without a gap and the box follows at
    // 250. A move from one to the next never crosses the bare page.
    const auto addWhichGoes = [&](int left, const char *name, const char *message) {
        giveScript(referenceTo(addNamed(objectClass::Rectangle, {left, 119, left + 50, 219}, name)),
                   std::string("to handle ") + message + "\n clear self\nend\n");
    };
    addWhichGoes(100, "clicked", "buttonClick");
    addWhichGoes(150, "pressed", "buttonDown");
    addWhichGoes(200, "entered", "mouseEnter");
    giveScript(referenceTo(addNamed(objectClass::Rectangle, {250, 119, 300, 219}, "box")), notes(ofMouse));
    testing::internal::CaptureStdout();
    // The box must hear MouseEnter alone, with nothing left over from the presses before, and be
    // the one object that remains. What the steps print is captured, and has to be nothing.
    const std::string errors = play("script get told()\nclick 120 169\nmove 170 169\nclick 170 169\n"
                                    "move 220 169\nmove 270 169\nexpect \"MouseEnter \" told()\n"
                                    "expect \"1\" objectCount of this page\nboxes\n");
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
    EXPECT_EQ(errors, "");
}

TEST_F(MouseTest, AFieldIsLeftOnceAlsoWhenItsHandlerTurnsThePage) {
    // A second page is needed for the handler to turn to.
    CDBSENDVALUE(call, bookReference(), engine::objectMessage::newPage, layer->background->reference.number(),
                 1);
    const char *const goesOn = " LeaveField \"\n send next\nend\n";
    // The handler writes its note before it turns the page, so LeaveField stands ahead of
    // LeavePage. Turning the page takes the focus from the field as well; a second LeaveField
    // would show up in the expected text.
    giveScript(referenceTo(addNamed(objectClass::Field, {10, 39, 150, 79}, "field")),
               std::string("to handle LeaveField\n system STRING told\n told = told & \"") + goesOn);
    addNamed(objectClass::Button, {160, 39, 220, 79}, "button");
    EXPECT_EQ(play("script get told()\nclick 40 79\nclick 190 79\n"
                   "expect \"2\" pageNumber of this page\n"
                   "expect \" LeaveField LeavePage EnterPage \" told()\n"),
              "");
}

// The click on the button makes the field lose the focus, and its handler then removes it. The
// button has to get the focus all the same.
TEST_F(MouseTest, TheFocusGoesOnFromAFieldThatRemovesItself) {
    giveScript(referenceTo(addNamed(objectClass::Field, {10, 39, 150, 79}, "field")),
               "to handle LeaveField\n send clear self\nend\n");
    addNamed(objectClass::Button, {160, 39, 220, 79}, "button");
    EXPECT_EQ(play("click 40 79\nclick 190 79\nexpect \"button\" name of focus\n"), "");
}

// The mouse is at a height of 10, above the client window, which begins at 19. Number 4 would show
// the waiting cursor over a page, as the next test has it, but here the arrow stays.
TEST_F(MouseTest, OnlyPagesShowTheCursorOfScripts) {
    act = [](Program &) {
        EXPECT_EQ(platform::shownCursor(), platform::LoadCursor({}, platform::IDC_ARROW));
    };
    EXPECT_EQ(play("move 100 10\nscript sysCursor = 4\nscript act\n"), "");
}

TEST_F(MouseTest, ScriptsChooseTheCursor) {
    giveScript(bookReference(), notes("SystemRestored") + readsNotes);
    act = [](Program &program) { // what comes next may take long
        // The cursor is checked straight after each call, with no step between: it has to change
        // at once and not with the next move of the mouse.
        for (const auto &[number, shown] :
             {std::pair(4, platform::IDC_WAIT), std::pair(1, platform::IDC_ARROW)}) {
            setCursorNumber(program, static_cast<uint16_t>(number));
            EXPECT_EQ(platform::shownCursor(), platform::LoadCursor({}, shown));
        }
    };
    // All numbers from 0 to 44 are accepted and the last one stays. Then some system properties
    // are changed, and restoring must bring back 1, true, 4 and null, and tell SystemRestored.
    EXPECT_EQ(
        play("script act\n"
             "script step i from 0 to 44; sysCursor = i; end\n"
             "expect \"44\" sysCursor\n"
             "script sysPasswords = \"a\"; sysChangesDB = false; sysPolygonShape = 7\n"
             "script restore system\n"
             "expect \"1 true 4 SystemRestored \" sysCursor && sysChangesDB && sysPolygonShape && told()\n"
             "expect \"true\" sysPasswords = null\n"),
        "");
}

TEST_F(MouseTest, TabComesBackToTheOnlyField) {
    giveScript(referenceTo(addNamed(objectClass::Field, {10, 39, 150, 79}, "field")),
               notes("EnterField LeaveField"));
    // LeaveField comes first although no step has clicked the field: it had the focus from the
    // beginning. Tab finds no other object and enters the same field again, which is told like any
    // other change.
    EXPECT_EQ(play("script get told()\nkey Tab\nexpect \"LeaveField EnterField \" told()\n"), "");
}

// While a field is activated, a click tells it the button messages but leaves the focus on the
// button. Tab does give it the focus, yet EnterField isn't told and the typed x doesn't get into
// its text.
TEST_F(MouseTest, AnActivatedFieldIsClickedAndNotEdited) {
    addNamed(objectClass::Button, {10, 39, 80, 79}, "button");
    engine::PageObject &field = addNamed(objectClass::Field, {100, 39, 250, 79}, "field");
    set(field, property::activated, true);
    giveScript(referenceTo(field), notes("EnterField ButtonDown ButtonUp ButtonClick"));
    EXPECT_EQ(play("script get told()\nclick 150 79\ntype \"x\"\n"
                   "expect \"ButtonDown ButtonUp ButtonClick button\" told() & name of focus\n"
                   "key Tab\ntype \"x\"\n"
                   "expect \"field\" name of focus & text of focus & told()\n"),
              "");
}

TEST_F(MouseTest, APressedButtonIsKeptAsItIsOtherwise) {
    // Each handler runs while the button is drawn pressed, and saves, copies, removes or disables
    // it in that state. The second string is the step that brings the button back where it has
    // gone, or a wait of 0 where it is still there.
    const struct {
        const char *handler, *then;
    } cases[] = {
        {"note of this page = \"changed\"; save changes to this book; go to book \"other.qvn\"",
         "script go to book \"book.qvn\""},
        {"save as \"copy.qvn\", true", "wait 0"},
        {"select self; send duplicate; name of self = \"pressed\"", "wait 0"},
        {"clear self", "script send undo"},
        {"enabled of self = false", "wait 0"},
    };
    // A first press and release show that the button does look pressed while it is held. Only then
    // does it get the handler, and after the click its invert must be false, also when it comes
    // from a saved book or from undo. The book is saved as other.qvn first, so that the first case
    // has somewhere to go.
    for (const auto &[handler, then] : cases)
        EXPECT_EQ(
            play("script save as \"other.qvn\", true; draw button from 1500,1500 to 3000,2250\n"
                 "script name of selection = \"button\"; save as \"book.qvn\", true\n"
                 "press 150 160\nexpect \"true\" invert of button \"button\"\nrelease 150 160\nwait 1000\n"
                 "script script of button \"button\" =\n  to handle buttonDown\n    " +
                 std::string(handler) + "\n  end\nclick 150 160\n" + then +
                 "\nexpect \"false\" invert of button \"button\"\n"),
            "")
            << handler;
}

// Mouse and Space press the same button, then Space presses another one while the mouse still
// holds the first. The end of a key press must not take away the look that the mouse holds, and
// after the release neither button may stay inverted.
TEST_F(MouseTest, AKeyAndTheMousePressAtTheSameTime) {
    EXPECT_EQ(
        play("script draw button from 1500,1500 to 3000,2250; name of selection = \"held\"\n"
             "script draw button from 1500,2400 to 3000,3000; name of selection = \"next\"; select null\n"
             "press 150 160\nkey Space\nexpect \"true\" invert of button \"held\"\n"
             "key Tab\nkey Space\nexpect \"true\" invert of button \"held\"\n"
             "release 150 160\nwait 1000\n"
             "expect \"false false\" invert of button \"held\" && invert of button \"next\"\n"),
        "");
}

TEST_F(MouseTest, ADialogEndsThePress) {
    // With highlight set, the button is one that looks pressed, so the test can see that this look
    // ends with the press.
    engine::PageObject &button = addNamed(objectClass::Button, {100, 119, 200, 169}, "button");
    set(button, property::highlight, true);
    // ButtonDown replaces the notes by the answer, while the other handlers add to them. If the
    // press outlived the dialog, the wait of 300 or the release would add ButtonStillDown,
    // ButtonUp or ButtonClick after "Ada".
    giveScript(referenceTo(button), notes("ButtonUp ButtonStillDown ButtonClick") +
                                        "to handle ButtonDown\n ask \"Name?\"\n system STRING told\n"
                                        " told = it\nend\n");
    EXPECT_EQ(play("script get told()\npress 150 169\ntype \"Ada\"\nkey Enter\nwait 300\nmove 151 169\n"
                   "expect \"Ada false\" told() && invert of button \"button\"\n"
                   "release 151 169\nexpect \"\" told()\n"),
              "");
}

TEST_F(MouseTest, TheFocusFollowsTheMouse) {
    const auto addWithNotes = [&](uint16_t classId, const engine::PageRect &place, const char *name,
                                  const std::string &messages) -> engine::PageObject & {
        engine::PageObject &object = addNamed(classId, place, name);
        giveScript(referenceTo(object), notes(messages));
        return object;
    };
    engine::PageObject &field =
        addWithNotes(objectClass::Field, {10, 39, 150, 79}, "field", "LeaveField ButtonDown ButtonUp");
    const std::string_view words = "one two three";
    set(field, property::text, &words);
    // Who selects in a text that is entered finds the caret there already.
    giveScript(referenceTo(field),
               notes("LeaveField ButtonDown") + "to handle EnterField\n select text of self\nend\n");
    engine::PageObject &list = addWithNotes(objectClass::Field, {10, 89, 100, 129}, "list",
                                            "EnterField LeaveField ButtonDown ButtonUp ButtonClick");
    const std::string_view lines = "one\r\ntwo\r\nthree\r\nfour\r\nfive";
    set(list, property::text, &lines);
    // A list that scrolls, of which one line can be chosen; a click on its second line must give 2
    // as the selected line.
    constexpr int singleSelect = 1905, scrolling = 2;
    set(list, property::fieldtype, singleSelect);
    set(list, property::borderstyle, scrolling);
    // It is inverted from the start, and a press must leave it so: what is restored is the state
    // before, not simply false.
    engine::PageObject &button =
        addWithNotes(objectClass::Button, {160, 39, 220, 79}, "button", "EnterButton ButtonUp");
    set(button, property::invert, true);
    // It can be clicked but is left out of the tab order: its ButtonClick is told, EnterButton
    // isn't, and the focus stays in the field.
    engine::PageObject &aside =
        addWithNotes(objectClass::Button, {230, 39, 290, 79}, "aside", "EnterButton ButtonClick");
    set(aside, property::excludetab, true);

    // Typing "new" replaces the whole text because the EnterField handler has selected it, and the
    // click that entered the field must not undo that selection. Ctrl+Tab writes a tab into the
    // field instead of moving the focus.
    EXPECT_EQ(play("click 190 79\nclick 40 79\n"
                   "expect \"one two three\" selectedText\n"
                   "type \"new\"\nkey Ctrl+Tab\n"
                   "expect \"true\" text of field \"field\" = \"new\" & tab\n"
                   "script get told()\n"
                   "click 260 79\n"
                   "expect \"ButtonClick field\" told() & name of focus\n"
                   "click 190 79\n"
                   "expect \"LeaveField EnterButton ButtonUp \" told()\n"
                   "expect \"true button\" invert of button \"button\" && name of focus\n"
                   "click 40 134\n"
                   "expect \"EnterField ButtonDown ButtonUp ButtonClick 2\" told() & "
                   "selectedTextlines of field \"list\"\n"),
              "");
}

// Over a text that has more to show it moves that, up to its ends, and else the page.
TEST_F(MouseTest, TheWheelScrollsTexts) {
    constexpr int scrolling = 2;
    engine::PageObject &text = addNamed(objectClass::Field, {10, 39, 150, 109}, "text");
    const std::string_view lines = "1\r\n2\r\n3\r\n4\r\n5\r\n6\r\n7\r\n8\r\n9";
    set(text, property::text, &lines);
    set(text, property::borderstyle, scrolling);
    giveScript(referenceTo(text), notes("TextScrolled", true));
    // One turn moves three lines, and the text ends at 5: from 0 down to 3, then to 5 instead of
    // 6, then nowhere, so that nothing is told. Upwards it goes from 5 to 2, then to 0.
    std::vector<int> turns{-1, -1, -9, 1, 9};
    // Each call uses up one turn, so there must be as many turns as expected texts below: front()
    // of an empty vector is undefined.
    act = [&](Program &) {
        platform::turnWheel({60, 90}, turns.front());
        turns.erase(turns.begin());
    };
    std::string steps = "script get told()\n";
    for (const char *const told :
         {"TextScrolled 3 ", "TextScrolled 5 ", "", "TextScrolled 2 ", "TextScrolled 0 "})
        steps += std::string("script act\nexpect \"") + told + "\" told()\n";
    // Scrolling is no change to the book, so nobody is asked to save it.
    EXPECT_EQ(play(steps + "expect \"false\" isChanged of this book\n"), "");
}

} // namespace
} // namespace app
