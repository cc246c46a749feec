/*
 * Drives dialogs, message boxes and the file and font dialogs from the outside and checks what
 * they return. A modal call comes back only when its dialog has ended, so most tests queue keys
 * first and then open the dialog, whose own loop takes them. What happens inside is noted by
 * dialog procedures, hooks or the owner's window procedure in a shared text, which commands()
 * hands over and empties. The layout tests open no window and compare the places that layOutDialog
 * computes.
 */
#include "platform/dialogs.h"

#include "platform/clock.h"
#include "platform/common_dialogs.h"
#include "platform/controls.h"
#include "platform/controls/user_test_fixture.h"
#include "platform/dialogs/dialog_rows.h"
#include "platform/dialogs/message_box.h"
#include "platform/files.h"
#include "platform/hooks.h"
#include "platform/machine.h"
#include "platform/metrics.h"
#include "platform/system.h"
#include "platform/tasks.h"

#include <cstdio>

namespace platform {
namespace {

// The procedures are lambdas without captures and cannot reach the locals of a test, so they leave
// their notes here.
struct Commands {
    std::string text;
};

// Taking the text also clears it, so a second call in the same test sees just what was noted since
// the first.
std::string commands() {
    return std::exchange(shared<Commands>().text, {});
}

// Notes its commands; OK and Cancel end it with their ids.
LResult noting(Window dialog, unsigned message, WParam wParam, LParam lParam) {
    // A result other than 0 lets the dialog give the focus to its first control, which the typing
    // tests count on.
    if (message == WM_INITDIALOG) return 1;
    // The high half of lParam is the notification code. The test keeps out messages such as
    // EN_KILLFOCUS from the field, which also come as WM_COMMAND.
    if (message != WM_COMMAND || lParam.hi() != BN_CLICKED) return 0;
    shared<Commands>().text += std::to_string(wParam) + " ";
    if (wParam == IDOK || wParam == IDCANCEL) EndDialog(dialog, wParam);
    return 1;
}

// The first row describes the dialog itself, so the control of row i is controls[i - 1] in the
// template. The order of the rows is the order of the Tab key. Ids 13 and 14 lie close enough to
// be one set of radio buttons.
constexpr DialogRow rows[] = {
    {.windowClass = "DIALOG", .text = "Paragraph"},
    {.control = -1, .windowClass = "Static", .text = "&Name:", .style = dialogStyle::label},
    {.control = 10, .windowClass = "Edit"},
    {.control = 11, .windowClass = "Button", .text = "&Wrap", .style = dialogStyle::checkBox},
    {.control = 12, .windowClass = "Button", .text = "Alignment", .style = dialogStyle::groupBox},
    {.control = 13, .windowClass = "Button", .text = "&Left", .style = dialogStyle::radioButton},
    {.control = 14, .windowClass = "Button", .text = "&Right", .style = dialogStyle::radioButton},
    {.control = -1, .windowClass = "Static", .text = "&Items:", .style = dialogStyle::label},
    {.control = 15, .windowClass = "ListBox", .style = dialogStyle::multipleSelection},
    {.control = IDOK, .windowClass = "Button", .text = "OK", .style = dialogStyle::defaultPushButton},
    {.control = IDCANCEL, .windowClass = "Button", .text = "Cancel"},
    {.control = 16, .windowClass = "Button", .text = "&More..."}};

// Gives each test a visible, enabled owner window. The constructor settles the machine before a
// test queues its first key.
struct DialogTest : UserTest {
    Window owner_ = make("owner", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {0, 0, 900, 700});

    DialogTest() { settle(); }
    // Returns what was passed to EndDialog. Queue the input that ends the dialog before this call,
    // or let the procedure end it.
    int64_t run(DialogProcedure procedure = noting) {
        return DialogBox({}, layOutDialog(rows), owner_, procedure);
    }
};

// The expected text follows the keys: Space checks 11, Down takes 14, Alt+M presses 16 and Return
// presses it again. The last Return reaches OK, which first notes the field and the three button
// states, "new" and 1, 0, 1, and then its own id 1.
TEST_F(DialogTest, KeysLeadThroughTheControls) {
    type("Text");   // the first field has the focus
    keys({VK_TAB}); // to the check box
    keys({VK_SPACE});
    keys({VK_TAB});           // into the set
    keys({VK_DOWN});          // takes the next one of it
    keys({VK_TAB});           // the list
    keys({VK_SHIFT, VK_TAB}); // back to the chosen one
    keys({VK_MENU, 'N'});     // the label names the field
    type("new");              // whose text is selected
    // Alt is held by hand here, because the letter between press and release comes through
    // typeForeign and not as a key of the chord.
    press(VK_MENU);
    typeForeign("m");
    release(VK_MENU);
    keys({VK_RETURN}); // the button with the focus
    keys({VK_MENU, 'I'});
    type("w");         // without Alt, since a list takes letters: nothing
    keys({VK_RETURN}); // the default button again
    EXPECT_EQ(run([](Window dialog, unsigned message, WParam wParam, LParam lParam) -> LResult {
                  // The controls are read before noting() ends the dialog, which is why their
                  // values stand before the "1" in the text.
                  if (message == WM_COMMAND && wParam == IDOK)
                      shared<Commands>().text += GetDlgItemText(dialog, 10) +
                                                 std::to_string(IsDlgButtonChecked(dialog, 11)) +
                                                 std::to_string(IsDlgButtonChecked(dialog, 13)) +
                                                 std::to_string(IsDlgButtonChecked(dialog, 14)) + " ";
                  return noting(dialog, message, wParam, lParam);
              }),
              IDOK);
    EXPECT_EQ(commands(), "11 14 16 16 new101 1 ");
}

// The button that had the focus is disabled by its own command. Tab must still find the next
// control, which is the field 10 after the wrap, as the "x" in it shows. Escape then ends the
// dialog with id 2.
TEST_F(DialogTest, KeysWorkWhileNoControlHasTheFocus) {
    // "More" disables itself when it is pressed. Tab leads on from there, around the end.
    keys({VK_MENU, 'M'});
    keys({VK_TAB});
    type("x");
    keys({VK_ESCAPE});
    EXPECT_EQ(run([](Window dialog, unsigned message, WParam wParam, LParam lParam) -> LResult {
                  // This runs while the press of "More" is being handled, so the focus is lost in
                  // the middle of the command.
                  if (message == WM_COMMAND && wParam == 16) EnableWindow(GetDlgItem(dialog, 16), false);
                  if (message == WM_COMMAND && wParam == IDCANCEL)
                      shared<Commands>().text += GetDlgItemText(dialog, 10) + " ";
                  return noting(dialog, message, wParam, lParam);
              }),
              IDCANCEL);
    EXPECT_EQ(commands(), "16 x 2 ");

    // A dialog whose one control is a static text has nothing to take the focus, and no Cancel
    // button either. Escape must still end it with IDCANCEL.
    constexpr DialogRow textOnly[] = {{.windowClass = "DIALOG"},
                                      {.control = 10, .windowClass = "Static", .text = "Wait"}};
    keys({VK_ESCAPE});
    EXPECT_EQ(DialogBox({}, layOutDialog(textOnly), owner_, noting), IDCANCEL);
}

// Alt+M first moves the focus away from the field, and the press comes after that. The field's
// EN_KILLFOCUS disables the button between the two steps, so "16 " must be missing from the notes.
TEST_F(DialogTest, ALetterDoesNotPressAButtonThatIsDisabledOnTheWay) {
    keys({VK_MENU, 'M'});
    keys({VK_ESCAPE});
    run([](Window dialog, unsigned message, WParam wParam, LParam lParam) -> LResult {
        if (message == WM_COMMAND && wParam == 10 && lParam.hi() == EN_KILLFOCUS)
            EnableWindow(GetDlgItem(dialog, 16), false);
        return noting(dialog, message, wParam, lParam);
    });
    EXPECT_EQ(commands(), "2 ");
}

// Here the program moves the focus with SetFocus, not the user with Tab, so the change of the
// default button cannot depend on the handling of keys in the modal loop.
TEST_F(DialogTest, TheDefaultButtonFollowsTheFocusWhoeverMovesIt) {
    const Window dialog = CreateDialog({}, layOutDialog(rows), owner_, noting);
    ShowWindow(dialog, SW_SHOW);
    // A push button answers WM_GETDLGCODE with DLGC_DEFPUSHBUTTON while it is the default one.
    const auto isDefault = [&](int id) {
        return bool(SendDlgItemMessage(dialog, id, WM_GETDLGCODE) & DLGC_DEFPUSHBUTTON);
    };
    SetFocus(GetDlgItem(dialog, IDCANCEL));
    EXPECT_TRUE(isDefault(IDCANCEL) && !isDefault(IDOK));
    // Disabling the button that has the focus must hand the default back to OK, the one the
    // template names.
    EnableWindow(GetDlgItem(dialog, IDCANCEL), false);
    EXPECT_TRUE(isDefault(IDOK) && !isDefault(IDCANCEL));
}

// The checks in the procedure are implications written with ||: the dialog is still hidden at
// WM_INITDIALOG, and its owner is disabled when a click arrives. Afterwards the owner must be
// enabled and active again.
TEST_F(DialogTest, TheOwnerRestsMeanwhileAndIsActiveAgain) {
    keys({VK_ESCAPE});
    EXPECT_EQ(run([](Window dialog, unsigned message, WParam wParam, LParam lParam) -> LResult {
                  EXPECT_TRUE(message != WM_INITDIALOG || !IsWindowVisible(dialog));
                  // A high half other than 0 marks a notification that is not a click, and those
                  // are let through unchecked.
                  EXPECT_TRUE(message != WM_COMMAND || lParam.hi() ||
                              !IsWindowEnabled(GetWindow(dialog, GW_OWNER)));
                  return noting(dialog, message, wParam, lParam);
              }),
              IDCANCEL);
    EXPECT_TRUE(IsWindowEnabled(owner_));
    EXPECT_EQ(GetActiveWindow(), owner_);
}

// Three ways to finish early. EndDialog during WM_INITDIALOG still delivers its value, 7.
// Destroying the dialog there, or naming a class that is not registered, gives -1. The owner must
// be usable after them.
TEST_F(DialogTest, MayEndBeforeItShowsAndFailsWhenRefused) {
    EXPECT_EQ(run([](Window dialog, unsigned message, WParam, LParam) -> LResult {
                  if (message == WM_INITDIALOG) EndDialog(dialog, 7);
                  return 0;
              }),
              7);
    EXPECT_EQ(run([](Window dialog, unsigned message, WParam, LParam) -> LResult {
                  if (message == WM_INITDIALOG) DestroyWindow(dialog);
                  return 0;
              }),
              -1);
    DialogTemplate unknown = layOutDialog(rows);
    unknown.windowClass = "nobody's";
    EXPECT_EQ(DialogBox({}, unknown, owner_, noting), -1);
    EXPECT_TRUE(IsWindowEnabled(owner_));
}

// The dialog loses its owner from outside, with no call of EndDialog. The result is then 0, which
// differs both from the ids of the buttons and from the -1 of a failure.
TEST_F(DialogTest, EndsWhenAnotherTaskClosesItsOwner) {
    bool isTime = false;
    const Task other = startTask("other", [&] {
        // Holds the task back until the test has set the flag. The runUntilIdle() after it lets
        // the others go on before the owner is closed.
        waitUntil([&] { return isTime; });
        runUntilIdle();
        SendMessage(owner_, WM_CLOSE);
        return 0;
    });
    isTime = true;
    wake(other);
    EXPECT_EQ(run(), 0);
    EXPECT_FALSE(IsWindow(owner_));
}

// The owner is enabled again when a box goes away, and this window ends its whole task in that
// very message. The code that closes the box must cope with never getting control back. It is
// tried after a dialog that ended and after a message box that could not be made.
TEST_F(DialogTest, AProgramMayEndWhenItHearsThatADialogHasGone) {
    RegisterClass(
        {.name = "ending", .procedure = [](Window window, unsigned message, WParam w, LParam l) -> LResult {
             // w is nonzero when the window is being enabled and 0 when it is being disabled, so
             // the task survives the opening of the box.
             if (message == WM_ENABLE && w) endTask(0);
             return DefWindowProc(window, message, w, l);
         }});
    const auto closed = [](Window window) {
        return DialogBox({}, layOutDialog(rows), window,
                         [](Window dialog, unsigned message, WParam, LParam) -> LResult {
                             if (message == WM_INITDIALOG) EndDialog(dialog, 7);
                             return 0;
                         });
    };
    const auto refused = [](Window window) -> int64_t { // as when there is no memory for the box
        // A result other than 0 for HCBT_CREATEWND refuses the window, so the box fails although
        // its owner may already have been disabled.
        const Hook hook = SetWindowsHookEx(
            WH_CBT, [](int code, WParam, LParam) -> LResult { return code == HCBT_CREATEWND; }, {},
            GetCurrentTask());
        showMessageBox(window, "Text", "Title", MB_TASKMODAL);
        UnhookWindowsHookEx(hook);
        return 0;
    };
    // Lambdas without captures convert to plain function pointers, which lets two different ones
    // share a list.
    for (int64_t (*const ask)(Window) : std::initializer_list<int64_t (*)(Window)>{closed, refused}) {
        Window window;
        const Task task = startTask("ending", [&] {
            window = CreateWindow("ending", "", WS_POPUP | WS_VISIBLE, 0, 0, 99, 99, {}, 0, {});
            ask(window);
            // The loop would keep the task alive if ask() returned. A task that is gone therefore
            // shows that it ended inside WM_ENABLE.
            for (Message message; GetMessage(message);) DispatchMessage(message);
            return 0;
        });
        runUntilIdle();
        EXPECT_FALSE(IsTask(task));
        EXPECT_FALSE(IsWindow(window));
    }
}

// A hook sees the first control before WM_INITDIALOG and may replace the procedure then.
TEST_F(DialogTest, TheProcedureCanBeReplacedWhenTheFirstControlIsMade) {
    // Carries the handle of the dialog from one call of the hook to the next, since the hook
    // cannot capture anything.
    struct Seen {
        Window dialog;
    };
    const Hook hook = SetWindowsHookEx(
        WH_CBT,
        [](int code, WParam wParam, LParam lParam) -> LResult {
            Window &dialog = shared<Seen>().dialog;
            if (code != HCBT_CREATEWND) return 0;
            // The dialog's own window is created first. Its handle is noted now and used at the
            // next creation, which is that of the first control.
            if (lParam.to<CreateData>()->windowClass.atom() == DIALOG_CLASS) {
                dialog = Window(wParam.lo());
            } else if (dialog) {
                // The dialog procedure must already be in place at this moment, or replacing it
                // would have no lasting effect.
                EXPECT_EQ(GetWindowLong(dialog, DWL_DLGPROC).procedure(), noting);
                SetWindowLong(dialog, DWL_DLGPROC,
                              WindowProcedure([](Window window, unsigned message, WParam, LParam) -> LResult {
                                  if (message == WM_INITDIALOG) EndDialog(window, 99);
                                  return 0;
                              }));
                // Clearing the handle makes the replacement happen once: later controls find no
                // dialog and pass.
                dialog = {};
            }
            return 0;
        },
        {}, GetCurrentTask());
    // 99 comes from the replacement alone, so WM_INITDIALOG went to it and not to noting().
    EXPECT_EQ(run(), 99);
    UnhookWindowsHookEx(hook);
}

// One control that cannot be created makes the whole dialog fail with -1, and the owner must be
// active again afterwards.
TEST_F(DialogTest, WithoutTheClassOfAControlItCannotBeMade) {
    constexpr DialogRow unknown[] = {{.windowClass = "DIALOG"}, {.control = 10, .windowClass = "Unknown"}};
    EXPECT_EQ(DialogBox({}, layOutDialog(unknown), owner_, noting), -1);
    EXPECT_EQ(GetActiveWindow(), owner_);
}

// Numbers must fill the field: "-12" is no unsigned number, and " 7x" has a letter after its
// digit. Both give nullopt, which a caller can tell from a real 0.
TEST_F(DialogTest, ItemsAreReachedByTheirIds) {
    const Window dialog = CreateDialog({}, layOutDialog(rows), owner_, noting);
    SetDlgItemInt(dialog, 10, -12);
    EXPECT_EQ(GetDlgItemInt(dialog, 10), -12);
    EXPECT_EQ(GetDlgItemInt(dialog, 10, false), std::nullopt);
    SetDlgItemText(dialog, 10, " 7x");
    EXPECT_EQ(GetDlgItemInt(dialog, 10), std::nullopt);
    // The low half of the answer is the id of the default button, and the high half says that
    // there is one.
    EXPECT_EQ(SendMessage(dialog, DM_GETDEFID), pack(IDOK, DC_HASDEFID));
    // Setting a new default has to change two buttons: 16 gains the mark and OK loses it.
    SendMessage(dialog, DM_SETDEFID, 16);
    EXPECT_TRUE(SendDlgItemMessage(dialog, 16, WM_GETDLGCODE) & DLGC_DEFPUSHBUTTON);
    EXPECT_TRUE(SendDlgItemMessage(dialog, IDOK, WM_GETDLGCODE) & DLGC_UNDEFPUSHBUTTON);
    EXPECT_FALSE(GetDlgItem(dialog, 99));
}

// ---- Layout ----

TEST(DialogLayout, ProgramsCountOnTheUnitsOfTheSystemFont) {
    // The machine is a test fixture used as a local object. TestBody is pure virtual in its base
    // and must be defined, though it is never run here.
    struct RealFonts : MachineTest {
        RealFonts()
            : MachineTest([] {
                  MachineOptions options = testOptions();
                  // The other tests use the test font. This one needs the real one, because the
                  // units are measured from it: 8 wide and 16 high.
                  options.testFont = false;
                  return options;
              }()) {}
        void TestBody() override {}
    } machine;
    EXPECT_EQ(GetDialogBaseUnits(), pack(8, 16));
}

// The path has hardly any spaces to break at, yet the control must be as high as one with four
// short lines. Comparing two heights keeps the test free of the height of a line.
TEST(DialogLayout, LongPathsHaveRoomForAllTheirLines) {
    struct Layouts : MachineTest {
        void TestBody() override {}
    } machine;
    const auto height = [](const char *text) {
        const DialogRow question[] = {
            {.windowClass = "DIALOG"},
            {.control = 1, .windowClass = "Static", .text = text, .style = dialogStyle::severalLines}};
        // Row 0 is the dialog, so the text in row 1 is controls[0].
        return layOutDialog(question).controls[0].place.height();
    };
    EXPECT_EQ(height("Where is C:\\a_really_long_name_of_a_directory\\another_long_name_of_a_directory\\"
                     "a_book_with_quite_a_long_name.qvn?"),
              height("1\n2\n3\n4"));
}

// Checks two dialogs, one with its controls below each other and one with two lists side by side.
// Each control must have an area, start inside the dialog and not reach past its right edge, and
// no two may overlap.
TEST(DialogLayout, ControlsLieInsideAndApart) {
    struct Layouts : MachineTest {
        void TestBody() override {}
    } machine;
    constexpr DialogRow across[] = {
        {.windowClass = "DIALOG", .text = "Report"},
        {.control = -1, .windowClass = "Static", .text = "Available", .style = dialogStyle::label},
        {.control = 101, .windowClass = "ListBox"},
        {.control = 102, .windowClass = "Button", .text = "&Add >>"},
        {.control = 103, .windowClass = "Button", .text = "Re&move <<"},
        {.control = -1, .windowClass = "Static", .text = "Print These", .style = dialogStyle::label},
        {.control = 104, .windowClass = "ListBox"},
        {.control = 105, .windowClass = "Button", .text = "From", .style = dialogStyle::radioButton},
        {.control = 106, .windowClass = "Edit"},
        {.control = -1, .windowClass = "Static", .text = "&To:", .style = dialogStyle::label},
        {.control = 107, .windowClass = "Edit", .limit = 5},
        {.control = 108, .windowClass = "Button", .text = "Print", .style = dialogStyle::defaultPushButton}};
    // The two tables differ in length and so in type. Spans give the loop one type for both.
    for (const std::span<const DialogRow> dialogRows :
         {std::span<const DialogRow>(rows), std::span<const DialogRow>(across)}) {
        const DialogTemplate dialog = layOutDialog(dialogRows);
        const Rect all = dialog.place;
        for (const DialogControl &a : dialog.controls) {
            EXPECT_TRUE(PtInRect(all, a.place.topLeft()) && a.place.right <= all.right) << a.text;
            EXPECT_FALSE(IsRectEmpty(a.place)) << a.text;
            for (const DialogControl &b : dialog.controls) {
                Rect common;
                // The low four bits of a button style hold its type. A group box is a frame around
                // other controls, so pairs with one are allowed to overlap.
                const bool frame = (a.style & 0xF) == BS_GROUPBOX || (b.style & 0xF) == BS_GROUPBOX;
                EXPECT_FALSE(&a != &b && !frame && IntersectRect(common, a.place, b.place))
                    << a.text << b.text;
            }
        }
    }
    const DialogTemplate dialog = layOutDialog(across);
    // The lists 101 and 104 are rows 2 and 6, hence controls 1 and 5.
    EXPECT_EQ(dialog.controls[1].place.top, dialog.controls[5].place.top); // the lists stand side by side
    // The radio button "From" must end before the field 106 that follows it begins.
    EXPECT_LT(dialog.controls[6].place.right, dialog.controls[7].place.left);
}

// ---- Message boxes ----

TEST_F(DialogTest, BoxesTakePreparedAnswersInTheirOrder) {
    EXPECT_EQ(MessageBox(owner_, "Save the book?", "Q", MB_YESNOCANCEL | MB_DEFBUTTON2), IDNO);
    prepareAnswer(buttonNamed("yes"), "book");
    prepareAnswer(IDYES, "page");
    prepareAnswer(IDRETRY);
    EXPECT_EQ(MessageBox(owner_, "Save the book?", "Q", MB_YESNOCANCEL), IDYES);
    EXPECT_EQ(MessageBox(owner_, "Save the book?", "Q", MB_YESNOCANCEL | MB_DEFBUTTON3), IDCANCEL);
    EXPECT_EQ(MessageBox(owner_, "No.", "Q", MB_OK), IDOK);
    EXPECT_EQ(answersLeft(), 0);
    // One entry for each of the four boxes, in the order they were shown, as answer and fault.
    std::string seen;
    for (const BoxShown &box : takeBoxesShown()) seen += box.answer + "/" + box.fault + ";";
    EXPECT_EQ(seen, "No/;Yes/;Cancel/the box does not say \"page\";OK/the box has no button Retry;");
}

// The key is queued before the box opens. Escape means OK where that is the one button, and Cancel
// where there is a Cancel. Letters work without Alt here, unlike in a dialog with a list that
// takes them.
TEST_F(DialogTest, BoxesWorkByKeys) {
    const struct {
        unsigned style;
        int key, answer;
    } cases[] = {{MB_OK, VK_ESCAPE, IDOK},
                 {MB_YESNOCANCEL, VK_ESCAPE, IDCANCEL},
                 {MB_YESNO | MB_DEFBUTTON2, VK_RETURN, IDNO},
                 {MB_ABORTRETRYIGNORE, 'R', IDRETRY},
                 {MB_YESNO | MB_TASKMODAL | MB_ICONQUESTION, 'N', IDNO}};
    for (const auto &box : cases) {
        // The letters start at 'A', 65, while the codes of Escape and Return are 27 and 13, so one
        // comparison tells text from keys.
        if (box.key >= 'A')
            type({reinterpret_cast<const char *>(&box.key), 1});
        else
            keys({box.key});
        EXPECT_EQ(showMessageBox(owner_, "Text", "Title", box.style).value, box.answer) << box.style;
        EXPECT_TRUE(IsWindowEnabled(owner_));
    }
}

// A popup that covers the given place exactly and belongs in the topmost layer.
Window topmostWindow(const Rect &place) {
    return CreateWindowEx(WS_EX_TOPMOST, "plain", "", WS_POPUP | WS_VISIBLE, place.left, place.top,
                          place.width(), place.height(), {}, 0, {});
}

// A system modal box must not take a key that was meant for something else. A "y" typed before it
// opened, or just after it became active, is dropped. The same letter counts once the box has been
// in front for a while.
TEST_F(DialogTest, OnlyWhoHasReadAQuestionAnswersForAllPrograms) {
    // The owner hears whenever the box waits.
    const auto interfere = [](Window window, unsigned message, WParam wParam, LParam lParam) -> LResult {
        if (message != WM_ENTERIDLE) return DefWindowProc(window, message, wParam, lParam);
        // For WM_ENTERIDLE from a dialog, the low half of lParam is the handle of the box.
        const Window box(lParam.lo());
        std::string &steps = shared<Commands>().text;
        // Each wait adds a dot, and the length of the text is the number of the step. The five
        // dots checked below show that both early letters left the box waiting.
        switch ((steps += '.').size()) {
        case 1: {
            const Window cover = topmostWindow(GetWindowRect(box));
            SetActiveWindow(cover);
            // Reports the cover as raised, as if the user had brought it to the front. After that
            // the box must be on top again, so the point in the middle of Yes belongs to it.
            takeInput({.kind = InputEvent::windowChange, .change = InputEvent::raised, .window = cover});
            settle();
            EXPECT_TRUE(IsChild(box, WindowFromPoint(middleOf(GetDlgItem(box, IDYES)))));
            DestroyWindow(cover);
            // These 5000 pass before the box is active again and must not count as time for
            // reading. That is why the "y" of step 2 still comes too early.
            advance(5000);
            SetActiveWindow(box);
            break;
        }
        case 2: type("y"); break; // it has just come
        // Too short a time to matter on its own. The longer one follows in the next step.
        case 3: advance(10); break;
        case 4: advance(1000); break;
        default: type("y");
        }
        return 0;
    };
    // The plus turns the lambda into a function pointer, from which the procedure can be made.
    SetWindowLong(owner_, GWL_WNDPROC, +interfere);
    type("y"); // was meant for the program
    constexpr unsigned style = MB_YESNO | MB_DEFBUTTON2 | MB_SYSTEMMODAL;
    EXPECT_EQ(showMessageBox(owner_, "Text", "Title", style).value, IDYES);
    EXPECT_EQ(commands(), ".....");
    // For the second box the letter is again too early, but Return is accepted and gives No, the
    // default. A dropped "y" must not block the keys after it.
    type("y");
    keys({VK_RETURN}); // still means the default button
    EXPECT_EQ(showMessageBox(owner_, "Text", "Title", style).value, IDNO);
}

// Tries texts that are too wide or too high for the screen: 700 characters of path without a
// space, 100 lines, and 500 letters with no place to break. Each is the title as well.
TEST_F(DialogTest, BoxesStayOnTheScreen) {
    // The owner hears when the box waits for its user.
    const auto look = [](Window window, unsigned message, WParam wParam, LParam lParam) -> LResult {
        if (message != WM_ENTERIDLE) return DefWindowProc(window, message, wParam, lParam);
        const Window box(lParam.lo());
        const Rect place = GetWindowRect(box), button = GetWindowRect(GetDlgItem(box, IDOK));
        EXPECT_GE(place.left, 0);
        EXPECT_LE(place.right, GetSystemMetrics(SM_CXSCREEN));
        EXPECT_LE(button.bottom, GetSystemMetrics(SM_CYSCREEN));
        // No button has the id 42, so this result shows that the checks above really ran before
        // the box closed.
        EndDialog(box, 42);
        return 0;
    };
    SetWindowLong(owner_, GWL_WNDPROC, +look);
    std::string path, lines;
    // The comma joins both additions into one statement, so path and lines each grow 100 times.
    for (int i = 0; i < 100; ++i) path += "folder\\", lines += "line\r\n";
    for (const std::string &text : {path, lines, std::string(500, 'x')})
        EXPECT_EQ(showMessageBox(owner_, text, text, MB_OK | MB_ICONEXCLAMATION).value, 42);
}

// ---- Files ----

struct FileDialogTest : DialogTest {
    FileDialogTest() {
        makeDirectory("C:\\BOOKS");
        // The files are empty: each is created and closed at once, so that no handle stays open.
        for (const char *name : {"C:\\BOOKS\\TOUR.QVN", "C:\\BOOKS\\NOTES.TXT", "C:\\ZOO.QVN"})
            _lclose(_lcreat(name, 0));
        setCurrentDirectory("C:\\");
    }
    // The filter has zeros inside, so its length must be given. The pairs take 32 characters, and
    // the 33rd is the end of the literal, which closes the list with a second zero. Change the
    // length together with the text.
    OPENFILENAME record_{.owner = owner_,
                         .filter = std::string("Books\0*.qvn;*.sbk\0All Files\0*.*\0", 33),
                         .flags = OFN_FILEMUSTEXIST | OFN_HIDEREADONLY,
                         .defaultExtension = "qvn"};
};

// List 15 is filled with what fits the pattern, and control 10 shows the directory. The path is an
// input and an output: afterwards just the pattern is left in it.
TEST_F(FileDialogTest, ListsShowFilesDirectoriesAndDrives) {
    const Window dialog = CreateDialog({}, layOutDialog(rows), owner_, noting);
    std::string path = "c:\\books\\*.txt";
    EXPECT_TRUE(DlgDirList(dialog, path, 15, 10, DDL_DIRECTORY | DDL_DRIVES));
    EXPECT_EQ(path, "*.txt");
    EXPECT_EQ(GetDlgItemText(dialog, 10), "c:\\books");
    char text[20];
    std::string all;
    // LB_GETTEXT gives a negative result past the last item, which ends the loop. The buffer has
    // room for 19 characters and the final zero.
    for (int i = 0; SendDlgItemMessage(dialog, 15, LB_GETTEXT, i, text) >= 0; ++i)
        all += std::string(text) + " ";
    // "notes.txt " takes 10 characters, "[..] " 5 and "[-c-] " 6, together 21. The comparison
    // stops there, since more drives may follow.
    EXPECT_EQ(all.substr(0, 21), "notes.txt [..] [-c-] "); // and the drive of temporary files
    path = "c:\\nowhere\\*.*";
    EXPECT_FALSE(DlgDirList(dialog, path, 15, 10, 0));
}

// A name that is a directory opens it and keeps the dialog, so two names and two Returns make one
// choice. "tour" becomes TOUR.QVN through the default extension.
TEST_F(FileDialogTest, AFileIsChosenByKeys) {
    type("books");
    keys({VK_RETURN}); // into the directory, where the next name can be typed at once
    type("tour");      // gets its extension
    keys({VK_RETURN});
    ASSERT_TRUE(GetOpenFileName(record_));
    EXPECT_EQ(record_.file, "C:\\BOOKS\\TOUR.QVN");
    EXPECT_EQ(record_.fileTitle, "TOUR.QVN");
    // The offset counts from the start of the full path and points behind the dot: here it is 14.
    EXPECT_EQ(record_.file.substr(static_cast<size_t>(record_.extensionOffset)), "QVN");
    // Filters are counted from 1, so this is the first pair, "Books".
    EXPECT_EQ(record_.filterIndex, 1);

    // After Escape the record must be as it was. The error 0 tells giving up from a failure.
    record_.file = "kept";
    keys({VK_ESCAPE});
    EXPECT_FALSE(GetOpenFileName(record_));
    EXPECT_EQ(record_.file, "kept");
    EXPECT_EQ(CommDlgExtendedError(), 0);
}

// While the dialog shows c:\books, the current directory of the program is still C:\. The owner's
// procedure looks at both at the first wait, changes the current directory and then cancels. That
// change must survive, so the dialog may not put back what it found at the start.
TEST_F(FileDialogTest, ScriptsKeepTheirDirectoryWhileTheUserLooksForAFile) {
    const auto look = [](Window window, unsigned message, WParam wParam, LParam lParam) -> LResult {
        if (message != WM_ENTERIDLE) return DefWindowProc(window, message, wParam, lParam);
        shared<Commands>().text +=
            GetDlgItemText(Window(lParam.lo()), directoryLabel) + " " + currentDirectory() + " ";
        setCurrentDirectory("C:\\OTHER");
        keys({VK_ESCAPE});
        return 0;
    };
    makeDirectory("C:\\OTHER");
    // The old procedure is kept, because the second half needs an owner that does not interfere.
    const WindowProcedure before = SetWindowLong(owner_, GWL_WNDPROC, +look).procedure();
    type("books");
    keys({VK_RETURN});
    EXPECT_FALSE(GetOpenFileName(record_));
    EXPECT_EQ(commands(), "c:\\books C:\\ ");
    EXPECT_EQ(currentDirectory(), "C:\\OTHER");

    // Where a file was chosen they go on, unless that is not wanted.
    SetWindowLong(owner_, GWL_WNDPROC, before);
    // The flag must come first: that round leaves C:\OTHER current, and the round without it
    // starts there and moves to C:\BOOKS.
    for (const unsigned flag : {OFN_NOCHANGEDIR, 0u}) {
        record_.flags = flag;
        record_.file.clear();
        // First a path relative to C:\OTHER, then one from the root of the drive. Both lead to the
        // same directory.
        type("..\\books");
        keys({VK_RETURN});
        type("\\books\\tour");
        keys({VK_RETURN});
        ASSERT_TRUE(GetOpenFileName(record_));
        EXPECT_EQ(record_.file, "C:\\BOOKS\\TOUR.QVN");
        EXPECT_EQ(currentDirectory(), flag ? "C:\\OTHER" : "C:\\BOOKS");
    }
}

// The directory that is current on D: is removed before the dialog opens. The dialog must fall
// back to the root of the drive, so the new file becomes D:\NEW.QVN.
TEST_F(FileDialogTest, ADriveIsShownWhoseCurrentDirectoryHasGone) {
    makeDirectory("C:\\STICK");
    mountDrive({'D', folder() + "/stick"});
    makeDirectory("D:\\PHOTOS");
    setCurrentDirectory("D:\\PHOTOS");
    removeDirectory("D:\\PHOTOS");
    // The file to save does not exist yet, so the flag that demands an existing one has to go.
    record_.flags = 0;
    keys({VK_MENU, 'V'});
    type("d");
    keys({VK_MENU, 'N'});
    type("new");
    keys({VK_RETURN});
    ASSERT_TRUE(GetSaveFileName(record_));
    EXPECT_EQ(record_.file, "D:\\NEW.QVN");
}

// Typing "other" changes the name in the field while the list keeps its old selection. The double
// click must take the item under it, although that item was selected already.
TEST_F(FileDialogTest, ADoubleClickTakesTheFileWhateverWasTypedBefore) {
    _lclose(_lcreat("C:\\OTHER.QVN", 0));
    record_.flags |= OFN_ENABLEHOOK;
    // The clicks need the places of the controls, which exist only once the dialog has been made.
    // The hook therefore queues the input during WM_INITDIALOG, and OFN_ENABLEHOOK is what gets it
    // called.
    record_.hook = [](Window dialog, unsigned message, WParam, LParam) -> LResult {
        if (message != WM_INITDIALOG) return 0;
        // The point lies in the second line of the list, which is ZOO.QVN after OTHER.QVN.
        const Point second = ClientToScreen(GetDlgItem(dialog, fileList), {5, 20});
        click(second);
        click(middleOf(GetDlgItem(dialog, fileNameEdit)));
        keys({VK_CONTROL, 'A'});
        type("other");
        click(second);
        click(second);
        // If the double click did not end the dialog, Escape would, and the test would fail
        // instead of waiting.
        keys({VK_ESCAPE});
        return 1;
    };
    ASSERT_TRUE(GetOpenFileName(record_));
    EXPECT_EQ(record_.file, "C:\\ZOO.QVN");
}

// A refused name leaves the dialog open for the next one. Spaces and quotes around a name are
// removed. No keys are queued for the message boxes, so the next name goes to the file dialog.
TEST_F(FileDialogTest, NamesAreCleanedAndRefusedWhenTheyAreNotValid) {
    type("z:\\x.qvn"); // there is no such drive
    keys({VK_RETURN});
    type("a:b:c");
    keys({VK_RETURN});
    type(" \"c:\\books\\tour.qvn\" ");
    keys({VK_RETURN});
    ASSERT_TRUE(GetOpenFileName(record_));
    EXPECT_EQ(record_.file, "C:\\BOOKS\\TOUR.QVN");
    std::string said;
    // Two boxes for three names: the quoted one was accepted without a word.
    for (const BoxShown &box : takeBoxesShown()) said += box.text + ";";
    EXPECT_EQ(said, "z:\\x.qvn\nThis file name is not valid.;a:b:c\nThis file name is not valid.;");
}

// A prepared file takes the place of the user but is checked like a typed name. A missing file is
// refused and leaves a fault with the last box, and a drive that does not exist is refused even
// without flags. The default extension is added as well.
TEST_F(FileDialogTest, PreparedFilesMustExist) {
    prepareFile("C:\\ZOO.QVN");
    EXPECT_TRUE(GetOpenFileName(record_));
    prepareFile("C:\\NONE.QVN");
    EXPECT_FALSE(GetOpenFileName(record_));
    EXPECT_FALSE(takeBoxesShown().back().fault.empty());
    prepareFile("");
    EXPECT_FALSE(GetSaveFileName(record_));
    record_.flags = 0;
    prepareFile("Z:\\NEW");
    EXPECT_FALSE(GetSaveFileName(record_));
    prepareFile("C:\\NEW");
    EXPECT_TRUE(GetSaveFileName(record_));
    EXPECT_EQ(record_.file, "C:\\NEW.QVN");
}

// The dialog starts from the given font, and what the keys do not touch must come back unchanged:
// the face and the weight.
TEST_F(DialogTest, AFontIsChosenByKeys) {
    LOGFONT font{.lfHeight = -16, .lfWeight = FW_BOLD};
    std::snprintf(font.lfFaceName, sizeof font.lfFaceName, "Arial");
    CHOOSEFONT record{
        .owner = owner_, .font = &font, .flags = CF_SCREENFONTS | CF_INITTOLOGFONTSTRUCT | CF_EFFECTS};
    keys({VK_MENU, 'S'});
    type("9.5");
    // Sizes must be whole numbers. After the refusal "24" replaces the text, without another key
    // to reach the field.
    keys({VK_RETURN}); // is refused
    type("24");
    keys({VK_MENU, 'U'});
    keys({VK_RETURN});
    ASSERT_TRUE(ChooseFont(record));
    // At 96 pixels to the inch, 24 points are 24 * 96 / 72 = 32 pixels. The negative sign means
    // the height of the characters without the space above them. pointSize counts tenths of a
    // point, hence 240.
    EXPECT_EQ(font.lfHeight, -32);
    EXPECT_EQ(font.lfWeight, FW_BOLD);
    EXPECT_TRUE(font.lfUnderline);
    EXPECT_STREQ(font.lfFaceName, "Arial");
    EXPECT_EQ(record.pointSize, 240);

    // What isn't in a list isn't what begins like it there: 72, or "Courier New".
    font = {.lfHeight = -9};
    std::snprintf(font.lfFaceName, sizeof font.lfFaceName, "Courier");
    keys({VK_RETURN});
    ASSERT_TRUE(ChooseFont(record));
    EXPECT_EQ(record.pointSize, 70);
    EXPECT_STREQ(font.lfFaceName, "Courier");
}

} // namespace
} // namespace platform
