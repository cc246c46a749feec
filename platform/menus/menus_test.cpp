/*
 * Tests menus from the outside: items are built and looked up, menus are driven by simulated keys
 * and mouse, and the messages, commands and pixels that result are compared. The fixture supplies
 * one menu tree, and most positions and numbers in the tests come from it. Input is usually queued
 * first and then worked off by settle, or by runUntilIdle where other programs take part. Several
 * tests replace the window procedure, to record commands or to disturb the menu at a chosen
 * moment, such as when a popup opens or the menu becomes idle.
 */
#include "platform/menus.h"

#include "platform/clock.h"
#include "platform/controls/user_test_fixture.h"
#include "platform/drawing_log.h"
#include "platform/fonts.h"
#include "platform/machine.h"
#include "platform/menus/menu_look.h"
#include "platform/message_log.h"
#include "platform/metrics.h"
#include "platform/system.h"
#include "platform/tasks.h"

namespace platform {
namespace {

// The tree is File, Edit and Help in the bar, with Recent as item 3 of File, behind a separator.
// Copy and Paste have no access keys, so that the search by first letter is tested too, and Help
// has no popup, so that it can be chosen from the bar itself.
struct MenuTest : UserTest {
    MenuTest() {
        AppendMenu(file_, MF_STRING, 101, "&Open...\tCtrl+O");
        AppendMenu(file_, MF_GRAYED, 102, "&Save");
        AppendMenu(file_, MF_SEPARATOR);
        AppendMenu(recent_, MF_STRING, 111, "&1 one");
        AppendMenu(recent_, MF_STRING, 112, "&2 two");
        AppendMenu(file_, MF_POPUP, recent_.number(), "&Recent");
        AppendMenu(edit_, MF_STRING, 201, "Copy");
        AppendMenu(edit_, MF_STRING, 202, "Paste");
        AppendMenu(bar_, MF_POPUP, file_.number(), "&File");
        AppendMenu(bar_, MF_POPUP, edit_.number(), "&Edit");
        AppendMenu(bar_, MF_STRING, 301, "&Help");
    }
    Window window() {
        const Window made =
            CreateWindow("plain", "w", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 400, 300, {}, bar_, {});
        // The messages of creation are worked off here, so that a test which starts a log
        // afterwards sees those of the menu.
        settle();
        return made;
    }
    // These initializers run before the body of the constructor, though they stand below it, so
    // the handles exist when the items are appended.
    Menu bar_ = CreateMenu(), file_ = CreatePopupMenu(), edit_ = CreatePopupMenu(),
         recent_ = CreatePopupMenu();

    // A menu, in a program that waits until it is left.
    void openInAnotherProgram(Menu menu, Window &window, bool &left) {
        // The menu is copied because the parameter ends with this function while the task lives
        // on. The window and the flag are the caller's and must outlive the task.
        startTask("program", [&, menu] {
            window = popup("w", {0, 0, 99, 99});
            TrackPopupMenu(menu, 0, 9, 9, window);
            left = true;
            return 0;
        });
        // This returns while the program still waits in its menu, with left unchanged.
        runUntilIdle();
    }
};

TEST_F(MenuTest, ItemsAreFoundByCommandAndByPlace) {
    // The answer is the state before the change: 0 for an item that was not checked, and MF_GRAYED
    // below for the one that was built so.
    EXPECT_EQ(CheckMenuItem(bar_, 112, MF_CHECKED), 0); // two levels down
    EXPECT_EQ(GetMenuState(recent_, 1, MF_BYPOSITION), static_cast<int>(MF_CHECKED));
    EXPECT_EQ(EnableMenuItem(bar_, 102, MF_ENABLED), static_cast<int>(MF_GRAYED));
    EXPECT_EQ(EnableMenuItem(bar_, 999, MF_ENABLED), -1);
    // For an item with a popup the high byte holds the number of items in it: File has 4.
    EXPECT_EQ(GetMenuState(bar_, 0, MF_BYPOSITION), static_cast<int>(MF_POPUP | 4 << 8));
    EXPECT_EQ(GetMenuItemID(bar_, 0), -1);
    EXPECT_EQ(GetMenuItemID(file_, 0), 101);
    EXPECT_EQ(GetSubMenu(file_, 3), recent_);
    EXPECT_EQ(GetMenuString(bar_, 101, MF_BYCOMMAND), "&Open...\tCtrl+O");
    // The place is given by a command, 201, which is found inside Edit. The new item therefore
    // goes to the front of that popup and not into the bar.
    EXPECT_TRUE(ChangeMenu(bar_, 201, "Cut", 200, MF_INSERT));
    EXPECT_EQ(GetMenuString(edit_, 0, MF_BYPOSITION), "Cut");
}

TEST_F(MenuTest, OfOneProgramEndsWhenAnotherOpensOne) {
    std::string ended;
    Window windows[2];
    for (const int i : {0, 1}) {
        // i is copied, since the task runs on after the loop variable has changed.
        startTask("program", [&, i] {
            windows[i] =
                CreateWindow("plain", "w", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 400, 300, {}, {}, {});
            TrackPopupMenu(i ? edit_ : file_, 0, 10, 10, windows[i]);
            ended += static_cast<char>('1' + i);
            return 0;
        });
        runUntilIdle();
    }
    // The first program has come back from its menu, while the second is still in its own.
    EXPECT_EQ(ended, "1");
    // The second menu has a single popup, so one Escape ends it.
    PostMessage(windows[1], WM_KEYDOWN, VK_ESCAPE);
    runUntilIdle();
    EXPECT_EQ(ended, "12");
    window(); // its bar asks what is open
}

TEST_F(MenuTest, RemovedPopupsLiveAndDeletedOnesGo) {
    // Removing takes an item out and leaves its popup alive; deleting destroys the popup with it.
    EXPECT_TRUE(RemoveMenu(file_, 3, MF_BYPOSITION));
    EXPECT_TRUE(IsMenu(recent_));
    EXPECT_TRUE(DeleteMenu(bar_, 1, MF_BYPOSITION));
    EXPECT_FALSE(IsMenu(edit_));
    EXPECT_FALSE(AppendMenu(recent_, MF_POPUP, recent_.number(), "itself"));
    // Recent hangs below File again. Putting File into Recent would now close a circle, and so
    // would placing it next to item 101, which is found inside File itself.
    AppendMenu(file_, MF_POPUP, recent_.number(), "again");
    EXPECT_FALSE(AppendMenu(recent_, MF_POPUP, file_.number(), "around"));
    EXPECT_FALSE(InsertMenu(bar_, 101, MF_POPUP, file_.number(), "before an item of its own"));
    EXPECT_FALSE(ModifyMenu(bar_, 101, MF_POPUP, file_.number(), "in its place"));
    const Window window = this->window();
    // The window takes its bar along, and with it the popups below: Recent goes because it was
    // appended again.
    DestroyWindow(window);
    EXPECT_FALSE(IsMenu(recent_));
}

TEST_F(MenuTest, StoredMenusAreReadAndDamagedOnesRefused) {
    // The length is given because the data contains zero bytes; without it the string would end at
    // the first one.
    const std::string data("\0\0\2\0..\x10\0File\0\0\0\7\0Open\0\x80\0\x8\0Close\0\x80\0\x9\0Help\0", 41);
    const auto load = [&](size_t length) {
        return LoadMenuIndirect(std::as_bytes(std::span(data).first(length)));
    };
    const Menu menu = load(data.size());
    EXPECT_EQ(GetMenuItemCount(menu), 2);
    EXPECT_EQ(GetMenuString(menu, 8, MF_BYCOMMAND), "Close");
    EXPECT_EQ(GetMenuItemID(menu, 1), 9);
    // Each shorter piece, from 0 to 40 bytes, breaks off somewhere inside the menu and has to be
    // refused as a whole.
    for (size_t length = 0; length < data.size(); ++length) EXPECT_FALSE(load(length)) << length;
}

TEST_F(MenuTest, ItTellsItsWindowWhatHappens) {
    const Window window = this->window();
    MessageLog log;
    keys({VK_MENU, 'F'});
    keys({VK_DOWN});   // a grayed item can be passed over
    keys({VK_RETURN}); // but not chosen
    keys({VK_UP});
    keys({VK_RETURN});
    settle();
    std::string story;
    for (const LoggedMessage &message : log.messages()) {
        // Other windows, such as the popup, may get messages as well; the story is about the
        // owner.
        if (message.window != window) continue;
        switch (message.number) {
        case WM_INITMENU: story += "menu "; break;
        case WM_INITMENUPOPUP: story += "popup" + std::to_string(message.lParam.lo()) + " "; break;
        case WM_MENUSELECT:
            story +=
                message.lParam.lo() == 0xFFFF ? "closed " : "select" + std::to_string(message.wParam) + " ";
            break;
        case WM_COMMAND: story += "command" + std::to_string(message.wParam) + " "; break;
        default: break;
        }
    }
    // In the bar the selected item is named by the handle of its popup, in the popup by its
    // command. Return on the grayed 102 leaves no trace, and the menu is closed before the command
    // arrives.
    EXPECT_EQ(story, "menu select" + std::to_string(file_.number()) +
                         " popup0 select101 select102 select101 closed command101 ");
}

// The text is reached through shared, because a window procedure is a plain function and cannot
// capture a test's variables.
struct Chosen {
    std::string text;
};

// The commands that a window gets.
LResult choosing(Window window, unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_COMMAND || message == WM_SYSCOMMAND) {
        const unsigned command = static_cast<unsigned>(wParam) & 0xFFF0;
        // These two commands open the menu itself. They go on to the default procedure and are not
        // recorded, or no key or press could bring up a menu in these tests.
        const bool opens = message == WM_SYSCOMMAND && (command == SC_KEYMENU || command == SC_MOUSEMENU);
        if (!opens) shared<Chosen>().text += std::to_string(wParam) + " ";
        // The others are recorded and go no further, so that SC_CLOSE, for one, leaves the window
        // to the rest of the test.
        if (message == WM_SYSCOMMAND && !opens) return 0;
    }
    return DefWindowProc(window, message, wParam, lParam);
}

TEST_F(MenuTest, KeysAndMouseChoose) {
    const Window window = this->window();
    SetWindowLong(window, GWL_WNDPROC, choosing);
    // Points are counted from the window's corner, which is also the screen's here: the bar begins
    // below frame and caption, and half a row more is the middle of its items.
    const int row = GetSystemMetrics(SM_CYMENU),
              top = GetSystemMetrics(SM_CYFRAME) + GetSystemMetrics(SM_CYCAPTION);
    const Point file{20, top + row / 2}, edit{70, file.y}, help{130, file.y};
    // Each call also checks that the menu has let go of the mouse, and empties the text for the
    // next step.
    const auto chosen = [&] {
        settle();
        EXPECT_FALSE(GetCapture());
        return std::exchange(shared<Chosen>().text, {});
    };
    // Along the bar, into a popup in a popup, and by first letters.
    keys({VK_F10});
    // From File to Edit; Down then opens its popup with Copy selected, and the letter finds Paste,
    // the one item that begins with it.
    keys({VK_RIGHT});
    keys({VK_DOWN});
    type("p");
    EXPECT_EQ(chosen(), "202 ");
    keys({VK_MENU, 'F'});
    // The first letter opens Recent, the digit is an access key inside it.
    type("r2");
    EXPECT_EQ(chosen(), "112 ");
    press(VK_MENU);
    typeForeign("f");
    release(VK_MENU);
    typeForeign("r");
    type("2");
    EXPECT_EQ(chosen(), "112 ");
    // Help has no popup, so its letter alone chooses it.
    keys({VK_MENU, 'H'});
    EXPECT_EQ(chosen(), "301 ");
    keys({VK_MENU, 'F'});
    keys({VK_ESCAPE}); // the popup
    keys({VK_ESCAPE}); // the bar
    EXPECT_EQ(chosen(), "");

    // One row below the middle of the bar lies the first item of the popup. The release there
    // chooses it without a second press.
    drag(file, file + Point{0, row}); // press, pull, let go
    EXPECT_EQ(chosen(), "101 ");
    click(file);
    click(edit); // its popup takes the place of the open one
    click(edit + Point{0, 2 * row});
    EXPECT_EQ(chosen(), "202 ");
    click(help);
    EXPECT_EQ(chosen(), "301 ");
    click(file);
    // The press lies outside bar and popup and ends the menu without a command.
    click({380, 250});
    EXPECT_EQ(chosen(), "");

    // The system menu, and the double click on its box.
    keys({VK_MENU, VK_SPACE});
    type("m");
    EXPECT_EQ(chosen(), std::to_string(SC_MOVE) + " ");
    // The first click opens the system menu. The second finds it open and comes within the 500 ms,
    // so it closes the window instead of just ending the menu.
    click({10, 10});
    click({10, 10});
    EXPECT_EQ(chosen(), std::to_string(SC_CLOSE) + " ");
}

// Looks for the highlight colour along one line of pixels, just below the upper edge of the bar. A
// hit means that an item is still drawn as selected after the menu has ended.
bool isMarked(Window owner) {
    const DeviceContext context = GetWindowDC(owner);
    const int y = GetSystemMetrics(SM_CYFRAME) + GetSystemMetrics(SM_CYCAPTION) + 1;
    bool found = false;
    for (int x = 10; x < 390; ++x) found = found || GetPixel(context, x, y) == GetSysColor(COLOR_HIGHLIGHT);
    ReleaseDC(owner, context);
    return found;
}

TEST_F(MenuTest, TheBarMayChangeWhenAPopupOpens) {
    const auto change = [](Window owner, unsigned message, WParam wParam, LParam lParam) -> LResult {
        const Menu bar = GetMenu(owner);
        // Opening the first popup of the bar removes its own item; opening another puts a new item
        // in front, which moves the one being opened from place 3 to 4.
        if (message == WM_INITMENUPOPUP && wParam == GetSubMenu(bar, 0).number()) {
            RemoveMenu(bar, 0, MF_BYPOSITION); // the one that opens
            DrawMenuBar(owner);
        } else if (message == WM_INITMENUPOPUP) {
            ChangeMenu(bar, 0, "Before the others", 401, MF_INSERT | MF_BYPOSITION);
            DrawMenuBar(owner);
        }
        return choosing(owner, message, wParam, lParam);
    };
    AppendMenu(bar_, MF_POPUP, recent_.number(), "&Recent");
    const Window window = this->window();
    // The plus turns the lambda into a plain function pointer, which is possible because it
    // captures nothing.
    SetWindowLong(window, GWL_WNDPROC, +change);
    keys({VK_MENU, 'R'});
    keys({VK_RETURN});
    settle();
    EXPECT_EQ(std::exchange(shared<Chosen>().text, {}), "111 ");
    EXPECT_FALSE(isMarked(window));
    // This takes out the item inserted above, so that File is first again and the next letter
    // meets the other branch. Its item then goes while its popup opens, and the keys that follow
    // must choose nothing.
    RemoveMenu(bar_, 0, MF_BYPOSITION);
    keys({VK_MENU, 'F'});
    keys({VK_DOWN});
    keys({VK_RETURN});
    settle();
    EXPECT_EQ(shared<Chosen>().text, "");
    EXPECT_FALSE(isMarked(window));
}

TEST_F(MenuTest, TheWindowMayMoveOrLoseItsBarWhenAPopupOpens) {
    const auto move = [](Window owner, unsigned message, WParam wParam, LParam lParam) -> LResult {
        // The low word is the place in the bar: File, at 0, only moves the window, while Edit, at
        // 1, also takes the bar away.
        if (message == WM_INITMENUPOPUP && lParam.lo() == 1) SetMenu(owner, {});
        if (message == WM_INITMENUPOPUP) MoveWindow(owner, 30, 50, 400, 300, true);
        return choosing(owner, message, wParam, lParam);
    };
    const Window window = this->window();
    SetWindowLong(window, GWL_WNDPROC, +move);
    keys({VK_MENU, 'F'});
    type("o");
    settle();
    // Moving the window leaves the menu usable, so the letter still chooses Open.
    EXPECT_EQ(std::exchange(shared<Chosen>().text, {}), "101 ");
    EXPECT_FALSE(isMarked(window));
    keys({VK_MENU, 'E'});
    type("c");
    settle();
    EXPECT_EQ(shared<Chosen>().text, "");
    EXPECT_FALSE(GetCapture());
}

TEST_F(MenuTest, TheSystemMenuGoesWithItsWindow) {
    const Window window = this->window();
    const Menu menu = GetSystemMenu(window, false);
    ASSERT_TRUE(IsMenu(menu));
    DestroyWindow(window);
    EXPECT_FALSE(IsMenu(menu));
}

TEST_F(MenuTest, AProgramMayEndWhenItIsToldWhatIsSelected) {
    RegisterClass(
        {.name = "ending", .procedure = [](Window window, unsigned message, WParam w, LParam l) -> LResult {
             // The task ends in the middle of a selection, with the menu's loop still on its
             // stack.
             if (message == WM_MENUSELECT) endTask(0);
             return DefWindowProc(window, message, w, l);
         }});
    Window window;
    const Task task = startTask("ending", [&] {
        const Menu menu = CreatePopupMenu();
        AppendMenu(menu, MF_STRING, 1, "One");
        window = CreateWindow("ending", "", WS_POPUP | WS_VISIBLE, 0, 0, 99, 99, {}, 0, {});
        // The key waits in the queue until the loop reads it. It selects the one item, and the
        // message about that ends the program.
        press(VK_DOWN);
        TrackPopupMenu(menu, 0, 9, 9, window);
        return 0;
    });
    runUntilIdle();
    EXPECT_FALSE(IsTask(task));
    EXPECT_FALSE(IsWindow(window));
    EXPECT_FALSE(GetCapture());
}

TEST_F(MenuTest, IsLeftWhenAnotherProgramHasItsWindowClosed) {
    Window window;
    bool left = false;
    openInAnotherProgram(edit_, window, left);
    ASSERT_TRUE(IsWindow(window));
    EXPECT_FALSE(left);
    // The message comes from this task while the other is inside its loop, which must notice
    // afterwards that its window has gone.
    SendMessage(window, WM_CLOSE);
    runUntilIdle();
    EXPECT_FALSE(IsWindow(window));
    EXPECT_TRUE(left);
}

TEST_F(MenuTest, IsLeftWhenWhatItShowsIsDestroyed) {
    Window window;
    bool left = false;
    openInAnotherProgram(file_, window, left);
    EXPECT_FALSE(left);
    // Deleting the item destroys File, the very popup that the other program is showing.
    DeleteMenu(bar_, 0, MF_BYPOSITION);
    runUntilIdle();
    EXPECT_TRUE(left);
}

TEST_F(MenuTest, IsLeftWhenTheDesktopClosesTheWindow) {
    const auto stay = [](Window owner, unsigned message, WParam wParam, LParam lParam) -> LResult {
        // The mouse is captured while a menu is open. If the command arrived then, the extra words
        // would spoil the comparison at the end, so the menu has to be left first.
        if (message == WM_SYSCOMMAND && wParam == SC_CLOSE && GetCapture())
            shared<Chosen>().text = "in a menu ";
        return choosing(owner, message, wParam, lParam);
    };
    const Window window = this->window();
    SetWindowLong(window, GWL_WNDPROC, +stay);
    keys({VK_MENU, 'F'});
    takeInput({.kind = InputEvent::windowChange, .change = InputEvent::closed, .window = window});
    settle();
    EXPECT_EQ(shared<Chosen>().text, std::to_string(SC_CLOSE) + " ");
}

TEST_F(MenuTest, TheBarOfAResizedWindowIsLeft) {
    const auto resize = [](Window owner, unsigned message, WParam wParam, LParam lParam) -> LResult {
        // The bar gets another width just when the menu has come to rest, and the places of its
        // items may no longer hold.
        if (message == WM_ENTERIDLE) MoveWindow(owner, 0, 0, 70, 300, true);
        return choosing(owner, message, wParam, lParam);
    };
    const Window window = this->window();
    SetWindowLong(window, GWL_WNDPROC, +resize);
    keys({VK_MENU, 'E'});
    settle();
    EXPECT_FALSE(GetCapture());
    EXPECT_FALSE(isMarked(window));
}

TEST_F(MenuTest, OnlyAltOpensMenus) {
    const Window window = this->window();
    SetWindowLong(window, GWL_WNDPROC, choosing);
    const auto chosen = [&] {
        settle();
        return std::exchange(shared<Chosen>().text, {});
    };
    SetFocus({}); // as after a button that disables itself
    type("fo");
    EXPECT_EQ(chosen(), "");

    // Letting go of Alt opens the menu only if nothing else was pressed, whoever took it.
    const auto opens = [&] {
        keys({VK_DOWN});
        type("o");
        return !chosen().empty();
    };
    keys({VK_MENU});
    EXPECT_TRUE(opens());
    press(VK_MENU);
    click({200, 200});
    release(VK_MENU);
    EXPECT_FALSE(opens());
    takeInput({.kind = InputEvent::keyDown, .key = VK_MENU, .extended = true}); // makes characters
    release(VK_MENU);
    EXPECT_FALSE(opens());
    press(VK_MENU);
    press(VK_BACK);
    release(VK_MENU);
    release(VK_BACK);
    // The key went down while Alt was held, but the program keeps that message to itself instead
    // of dispatching it. The release of Alt must not open the menu even so.
    for (Message message; PeekMessage(message, {}, 0, 0, PM_REMOVE);)
        if (message.number != WM_SYSKEYDOWN || message.wParam != VK_BACK) DispatchMessage(message);
    EXPECT_FALSE(opens());
}

TEST_F(MenuTest, NamesAreShownWholeAndChecksBeforeThem) {
    CheckMenuItem(edit_, 201, MF_CHECKED);
    const Window window = this->window();
    const DeviceContext context = GetDC(window);
    const auto paint = [&](Menu menu, const MenuLayout &layout, bool isBar) {
        const DrawingLog log;
        paintMenu({context, window, menu, layout, {}, isBar, -1});
        std::string shown;
        for (const DrawingCall &call : log.calls()) {
            if (call.name == std::string_view("BitBlt")) shown += "check ";
            // A name counts only if its box is at least as wide as its text, so one that is cut
            // off would be missing from the result.
            if (call.box.width() >= GetTextExtent(context, call.text).width) shown += call.text;
        }
        return shown;
    };
    EXPECT_EQ(paint(bar_, layOutBar(bar_, window, 400), true), "FileEditHelp");
    EXPECT_EQ(paint(edit_, layOutPopup(edit_, window), false), "check CopyPaste");
    ReleaseDC(window, context);
}

TEST_F(MenuTest, LongPopupsGoOnInAnotherColumn) {
    for (int id = 1000; id < 1050; ++id) AppendMenu(edit_, MF_STRING, id, "more");
    const MenuLayout layout = layOutPopup(edit_, {});
    EXPECT_LE(layout.size.height, GetSystemMetrics(SM_CYSCREEN));
    // The last item begins where the first one ends, so there are exactly two columns and no gap
    // between them.
    EXPECT_EQ(layout.items.back().left, layout.items.front().right);
    EXPECT_EQ(layout.items.size(), 52u);
}

TEST_F(MenuTest, APopupWiderThanTheScreenShowsWhatIsSelected) {
    // So many long items make several columns, wider together than the screen.
    for (int id = 1000; id < 1100; ++id) AppendMenu(edit_, MF_STRING, id, std::string(60, 'm'));
    const Window window = this->window();
    const auto look = [](Window owner, unsigned message, WParam wParam, LParam lParam) -> LResult {
        // The menu is idle once the queued key has been handled, so the last item is selected by
        // now. The popup must have moved left until its last column ends at the screen's edge;
        // only then does Return choose.
        if (message == WM_ENTERIDLE) {
            const Rect popup = GetWindowRect(Window(lParam.lo()));
            EXPECT_LT(popup.left, 0);
            EXPECT_EQ(popup.right, GetSystemMetrics(SM_CXSCREEN));
            keys({VK_RETURN});
        }
        return choosing(owner, message, wParam, lParam);
    };
    SetWindowLong(window, GWL_WNDPROC, +look);
    // With nothing selected, Up goes to the last of the 102 items, which has the command 1099. The
    // key is queued beforehand because the call below does not return until the menu is left.
    keys({VK_UP}); // to the last one
    EXPECT_TRUE(TrackPopupMenu(edit_, TPM_LEFTBUTTON, 0, 0, window));
    settle();
    EXPECT_EQ(shared<Chosen>().text, "1099 ");
}

TEST_F(MenuTest, APopupOpensAnywhereOnTheScreen) {
    const Window window = this->window();
    SetWindowLong(window, GWL_WNDPROC, choosing);
    // No move or press comes before this release, so it must neither choose an item nor end the
    // menu. TPM_RIGHTBUTTON below matters: without it the loop would drop the release and nothing
    // would be tested.
    mouse(InputEvent::release, {1020, 760}, 1); // of the press that asked for the menu
    keys({VK_DOWN});
    keys({VK_RETURN});
    EXPECT_TRUE(TrackPopupMenu(edit_, TPM_RIGHTBUTTON, 1020, 760, window));
    settle();
    EXPECT_EQ(shared<Chosen>().text, "201 ");
}

} // namespace
} // namespace platform
