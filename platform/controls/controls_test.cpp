/*
 * Drives the controls as a user and a program would, and checks texts, selections, pixels, the
 * capture and what the parent is told. A test makes child windows in one popup parent, produces
 * input with helpers such as keys, click and mouse, and calls settle to have it handled before it
 * looks. The parent adds notifications to a shared text, which told hands out and empties, so a
 * comparison covers only what came since the last one. Some tests replace the parent's procedure
 * to disturb a control in the middle of its work.
 */
#include "platform/controls.h"

#include "platform/controls/user_test_fixture.h"
#include "platform/images.h"
#include "platform/machine.h"
#include "platform/metrics.h"

namespace platform {
namespace {

// What the parent of the controls was told: "10:0 10:0".
struct Told {
    // Shared, as a window procedure is a plain function and has no test object to write to.
    std::string text;
};

// Empties the text as it returns it. Call it after the preparations of a test too, or their
// notifications turn up in the next comparison.
std::string told() {
    return std::exchange(shared<Told>().text, {});
}

// Adds one entry for each notification and passes the message on, so that default answers, as for
// colours, still come. WM_COMMAND gives id and code: notify(1) of control 10 becomes "10:1".
// WM_VSCROLL gives code and position, as in "5@51". Entries are parted by a blank, with none
// before the first.
LResult parentProcedure(Window window, unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_COMMAND)
        shared<Told>().text += (shared<Told>().text.empty() ? "" : " ") + std::to_string(wParam) + ":" +
                               std::to_string(static_cast<int16_t>(lParam.hi()));
    if (message == WM_VSCROLL)
        shared<Told>().text += (shared<Told>().text.empty() ? "" : " ") + std::to_string(wParam) + "@" +
                               std::to_string(lParam.lo());
    return DefWindowProc(window, message, wParam, lParam);
}

// The parent is a popup without a frame at the corner of the screen, so its client coordinates are
// screen coordinates too, until a test moves it. That is why some tests click at the same numbers
// they gave for a control's place.
class ControlsTest : public UserTest {
protected:
    ControlsTest() {
        RegisterClass(
            {.name = "parent", .procedure = parentProcedure, .background = Brush(COLOR_WINDOW + 1)});
        parent_ = make("parent", WS_POPUP | WS_VISIBLE, {0, 0, 600, 400}, {}, "parent");
    }
    // The place is left, top, right and bottom, not a size: {0, 30, 80, 54} makes a control 80
    // wide and 24 high. Controls get the id 10 unless a test needs to tell them apart.
    Window control(const char *windowClass, uint32_t style, const Rect &place, int id = 10,
                   const char *text = "") {
        return CreateWindow(windowClass, text, WS_CHILD | WS_VISIBLE | style, place.left, place.top,
                            place.width(), place.height(), parent_, id, {});
    }
    // Reads only the upper left 260 by 100 pixels of the screen. A control compared by this must
    // lie within them, after any resizing as well, or differences outside go unnoticed.
    static std::vector<uint32_t> picture() {
        std::vector<uint32_t> pixels;
        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 260; ++x) pixels.push_back(screenSurface().pixel(x, y));
        return pixels;
    }
    // Whatever happens to a control, it looks as if all of it were painted.
    static void expectPainted(Window control, std::initializer_list<std::function<void()>> changes) {
        // Each change starts from the state that the one before has left, so their order matters.
        // The number in the message of a failure is the place of the change in the list, from 0.
        for (const auto &change : changes) {
            change();
            settle();
            const auto changed = picture();
            InvalidateRect(control);
            // InvalidateRect covers the client area only. The frame and its scroll bars need this
            // message, where 1 stands for the whole frame.
            SendMessage(control, WM_NCPAINT, 1);
            settle();
            EXPECT_TRUE(changed == picture()) << GetClassName(control) << ' ' << &change - changes.begin();
        }
    }
    Window parent_;
};

// ---- EDIT ----

struct EditTest : ControlsTest {
    // ES_AUTOHSCROLL is always added, so these fields scroll sideways and neither wrap lines nor
    // refuse what is wider than they are. Tests of wrapping or of the width call control directly.
    // The last told() drops what creation and focus have caused.
    Window edit(uint32_t style, const char *text = "") {
        const Window window = control("EDIT", style | ES_AUTOHSCROLL, {0, 0, 200, 100}, 10, text);
        SetFocus(window);
        settle();
        told();
        return window;
    }
    // Typed keys are still waiting until settle has them handled; the text read before that would
    // be the old one.
    std::string textAfter(Window edit) {
        settle();
        return GetWindowText(edit);
    }
};

TEST_F(EditTest, TypingReplacesTheSelectionAndCanBeUndone) {
    const Window field = edit(0, "one two three");
    EXPECT_EQ(told(), "");
    keys({VK_END});
    // From the end, this selects "three", the last word, which the "4" then replaces.
    keys({VK_CONTROL, VK_SHIFT, VK_LEFT});
    type("4");
    EXPECT_EQ(textAfter(field), "one two 4");
    // One pair for the whole replacement: EN_UPDATE (1024) before EN_CHANGE (768). Removing the
    // selection and putting in the new text do not count as two changes.
    EXPECT_EQ(told(), "10:1024 10:768");
    keys({VK_BACK});
    settle();
    keys({VK_HOME});
    keys({VK_DELETE});
    EXPECT_EQ(textAfter(field), "ne two ");
    EXPECT_TRUE(SendMessage(field, EM_CANUNDO));
    SendMessage(field, EM_UNDO);
    EXPECT_EQ(GetWindowText(field), "one two ");
    // There is one step of undo, and undoing is itself a step that can be undone. The second call
    // therefore takes the "o" away again and does not go back to the "4".
    SendMessage(field, EM_UNDO);
    EXPECT_EQ(GetWindowText(field), "ne two ");
}

TEST_F(EditTest, TextGoesThroughTheClipboard) {
    const Window field = edit(0, "abcdef");
    // Ctrl with Alt is how AltGr arrives, so it must not be taken for the Ctrl+X that cuts.
    keys({VK_CONTROL, VK_MENU, 'X'});
    EXPECT_EQ(textAfter(field), "abcdef") << "a Polish keyboard has a letter there";
    // The start is in the low half and the end in the high half: 1 to 3 is "bc". Cutting leaves
    // "adef", and the two ways to paste each add "bc" at the end.
    SendMessage(field, EM_SETSEL, 0, pack(1, 3));
    keys({VK_CONTROL, 'X'});
    keys({VK_END});
    keys({VK_SHIFT, VK_INSERT});
    keys({VK_CONTROL, 'V'});
    EXPECT_EQ(textAfter(field), "adefbcbc");
    // A field that is read-only must refuse a paste too, not only typed letters.
    SendMessage(field, EM_SETREADONLY, 1);
    keys({VK_CONTROL, 'V'});
    EXPECT_EQ(textAfter(field), "adefbcbc");
}

TEST_F(EditTest, WhatDoesNotFitIsRefused) {
    const Window field = edit(0, "abc");
    // The limit counts the whole text. With "abc" there is room for one more: "d" brings the usual
    // pair of notifications, "e" only EN_MAXTEXT (1281). The message that replaces the selection
    // is held to the same limit.
    SendMessage(field, EM_LIMITTEXT, 4);
    keys({VK_END});
    type("de");
    EXPECT_EQ(textAfter(field), "abcd");
    EXPECT_EQ(told(), "10:1024 10:768 10:1281");
    SendMessage(field, EM_REPLACESEL, 0, "x");
    EXPECT_EQ(GetWindowText(field), "abcd");

    // Without ES_AUTOHSCROLL the width is the limit: three letters take 24 of the 30 pixels, a
    // fourth would need 32.
    const Window narrow = control("EDIT", 0, {0, 0, 30, 20});
    SetFocus(narrow);
    type("abcdef"); // eight pixels each
    EXPECT_EQ(textAfter(narrow), "abc");
}

TEST_F(EditTest, UndoBringsBackMoreThanCouldBeWritten) {
    const Window field = edit(0, "abcdefgh");
    // The limit may be lower than what is there already, and cuts nothing. The eight letters stay,
    // and after the clearing six are left, still above 4. Undo must not measure its text by the
    // limit, or it would lose what the user had.
    SendMessage(field, EM_LIMITTEXT, 4);
    SendMessage(field, EM_SETSEL, 0, pack(0, 2));
    SendMessage(field, WM_CLEAR);
    SendMessage(field, EM_UNDO);
    EXPECT_EQ(GetWindowText(field), "abcdefgh");
    SendMessage(field, EM_UNDO);
    EXPECT_EQ(GetWindowText(field), "cdefgh");
}

TEST_F(EditTest, SeveralLinesAreCountedByTheirStarts) {
    // Each line end counts as two characters, so the lines start at 0, 5, 10 and 12. Position 10
    // is the empty third line, number 2, and position 6 lies in "two", whose length is 3.
    const Window field = edit(ES_MULTILINE | ES_AUTOVSCROLL | ES_WANTRETURN, "one\r\ntwo\r\n\r\nfour");
    EXPECT_EQ(SendMessage(field, EM_GETLINECOUNT), 4);
    EXPECT_EQ(SendMessage(field, EM_LINEINDEX, 3), 12);
    EXPECT_EQ(SendMessage(field, EM_LINEFROMCHAR, 10), 2);
    EXPECT_EQ(SendMessage(field, EM_LINELENGTH, 6), 3);
    // EM_GETLINE reads the room in the buffer from its first 16 bits, low byte first: here 5. The
    // answer is the count of characters, and the text is taken by that count, not by a closing
    // zero.
    char line[10] = {5, 0};
    EXPECT_EQ(SendMessage(field, EM_GETLINE, 3, line), 4);
    EXPECT_EQ(std::string(line, 4), "four");

    keys({VK_DOWN});
    keys({VK_DOWN});
    keys({VK_DOWN});
    keys({VK_RIGHT});
    keys({VK_RETURN});
    EXPECT_EQ(textAfter(field), "one\r\ntwo\r\n\r\nf\r\nour");
    keys({VK_BACK}); // takes the whole line end
    // The caret stands behind the "f", at 13. One line up is the empty line at 10, so the
    // selection is its line end and the "f", and the deletion leaves "our" on the third line.
    keys({VK_SHIFT, VK_UP});
    keys({VK_DELETE});
    EXPECT_EQ(textAfter(field), "one\r\ntwo\r\nour");
}

TEST_F(EditTest, AFieldOfOneLineShowsAllLinesInIt) {
    const Window field = edit(0, "a\r\nb");
    // End goes behind the last character of the text, not to the first line end, although the
    // field has only one line.
    keys({VK_END});
    type("c");
    EXPECT_EQ(textAfter(field), "a\r\nbc");
}

TEST_F(EditTest, PositionsBeyondHalfOf16BitsCanBeSelected) {
    const Window field = edit(ES_MULTILINE, std::string(50000, 'x').c_str());
    // 40000 does not fit a signed 16-bit number and would be read as -25536. Both halves have to
    // be taken as unsigned, here and in the answer of EM_GETSEL.
    SendMessage(field, EM_SETSEL, 0, pack(40000, 40010));
    EXPECT_EQ(SendMessage(field, EM_GETSEL), pack(40000, 40010));
}

TEST_F(EditTest, AllLinesThatChangeArePainted) {
    const Window field = edit(ES_MULTILINE, "first line\r\nsecond line\r\nthird");
    // Positions 0 to 23 are the first two lines, 12 characters with the line end and 11 more.
    // After the replacement "third" starts at 11, and the selection moves there. The undo then
    // changes lines above the selection, which painting only from the caret downwards would miss.
    expectPainted(field, {[&] { SendMessage(field, EM_SETSEL, 0, pack(0, 23)); },
                          [&] { SendMessage(field, EM_REPLACESEL, 0, "new\r\ntext"); },
                          [&] { SendMessage(field, EM_SETSEL, 0, pack(11, 15)); },
                          [&] { SendMessage(field, EM_UNDO); }}); // of lines above
}

TEST_F(EditTest, LongLinesAreWrappedBetweenWords) {
    const Window field =
        control("EDIT", ES_MULTILINE, {0, 0, 84, 100}, 10, "aaaa bbbb cccc"); // ten characters wide
    // At eight pixels a letter, "aaaa bbbb " with its last blank fills the ten places, so "cccc"
    // starts at 10. The blank stays on the line it ends.
    EXPECT_EQ(SendMessage(field, EM_GETLINECOUNT), 2);
    EXPECT_EQ(SendMessage(field, EM_LINEINDEX, 1), 10);
    SetWindowText(field, "aaaaaaaaaaaaaaa"); // a word that is too long breaks anywhere
    EXPECT_EQ(SendMessage(field, EM_LINEINDEX, 1), 10);
}

TEST_F(EditTest, TheMouseSelects) {
    const Window field = edit(0, "one two three");
    const Rect box = [&] {
        Rect rect;
        SendMessage(field, EM_GETRECT, 0, &rect);
        return rect;
    }();
    // Measured from the rectangle of the text, not of the window: 8 pixels in is the gap behind
    // the first letter. The drag of 32 pixels passes four letters, from 1 to 5.
    const Point start = ClientToScreen(field, {box.left + 8, box.top + 2});
    drag(start, start + Point{32, 0});
    settle();
    EXPECT_EQ(SendMessage(field, EM_GETSEL), pack(1, 5));
    // Two clicks at one place make a double click. It falls into "two", and the word is selected
    // with the blank that follows, 4 to 8.
    click(start + Point{40, 0});
    click(start + Point{40, 0});
    settle();
    EXPECT_EQ(SendMessage(field, EM_GETSEL), pack(4, 8));
}

// ---- LISTBOX ----

struct ListTest : ControlsTest {
    // The height of 64 holds four lines of 16 pixels, on which the scrolling tests rely. Items
    // come by LB_ADDSTRING, so LBS_SORT puts them in order; without it they stay as given.
    Window list(uint32_t style, std::initializer_list<const char *> items) {
        const Window window = control("LISTBOX", LBS_NOTIFY | style, {0, 0, 100, 64}); // four lines
        for (const char *item : items) SendMessage(window, LB_ADDSTRING, 0, item);
        SetFocus(window);
        settle();
        told();
        return window;
    }
    // The item must exist. The buffer has one place more than the length for the closing zero,
    // which is then taken off.
    static std::string textOf(Window list, int index) {
        std::string text(static_cast<size_t>(SendMessage(list, LB_GETTEXTLEN, index)) + 1, '\0');
        SendMessage(list, LB_GETTEXT, index, text.data());
        text.pop_back();
        return text;
    }
    // One digit for each item from the top, so "1010" means that the first and third are selected.
    static std::string selection(Window list) {
        std::string all;
        for (int i = 0; i < SendMessage(list, LB_GETCOUNT); ++i)
            all += SendMessage(list, LB_GETSEL, i) ? '1' : '0';
        return all;
    }
};

TEST_F(ListTest, FindsAndSortsWithoutRegardToCase) {
    const Window window = list(LBS_SORT, {"pear", "Apple", "banana", "apricot"});
    EXPECT_EQ(textOf(window, 0) + textOf(window, 1) + textOf(window, 2), "Appleapricotbanana");
    // The search begins after the given index and -1 means from the top. The order is Apple,
    // apricot, banana, pear: from 0 it finds apricot at 1, and from 1 it goes round to Apple.
    EXPECT_EQ(SendMessage(window, LB_FINDSTRING, -1, "AP"), 0);
    EXPECT_EQ(SendMessage(window, LB_FINDSTRING, 0, "AP"), 1);
    EXPECT_EQ(SendMessage(window, LB_FINDSTRING, 1, "AP"), 0); // around the end
    EXPECT_EQ(SendMessage(window, LB_FINDSTRINGEXACT, -1, "pea"), LB_ERR);
    EXPECT_EQ(SendMessage(window, LB_SELECTSTRING, -1, "ban"), 2);
    EXPECT_EQ(SendMessage(window, LB_GETCURSEL), 2);
    EXPECT_EQ(told(), ""); // messages do not notify
    // LB_ERR is the regular answer here: -1 removes the selection, and the next line shows that it
    // is gone.
    EXPECT_EQ(SendMessage(window, LB_SETCURSEL, -1), LB_ERR);
    EXPECT_EQ(SendMessage(window, LB_GETCURSEL), LB_ERR);
    EXPECT_EQ(SendMessage(window, LB_GETTEXTLEN, 9), LB_ERR);
}

TEST_F(ListTest, KeysMoveTheSelectionAndScroll) {
    const Window window = list(0, {"a", "b", "c", "d", "e", "bb"});
    keys({VK_DOWN});
    keys({VK_END});
    settle();
    EXPECT_EQ(SendMessage(window, LB_GETCURSEL), 5);
    // Six items in four lines: to show the last, number 2 must be on top.
    EXPECT_EQ(SendMessage(window, LB_GETTOPINDEX), 2);
    // A letter looks for the next item that starts with it. From "bb", the last, the search goes
    // round and meets "b" at 1.
    type("b");
    settle();
    EXPECT_EQ(SendMessage(window, LB_GETCURSEL), 1);
    EXPECT_EQ(told(), "10:1 10:1 10:1");
}

TEST_F(ListTest, ExtendedSelectionWorksByMouseAndKeys) {
    const Window window = list(LBS_EXTENDEDSEL, {"a", "b", "c", "d"});
    const auto item = [&](int index) { return ClientToScreen(window, {20, index * 16 + 8}); };
    drag(item(0), item(2));
    settle();
    EXPECT_EQ(selection(window), "1110");
    // Ctrl and a click turn one item over and leave the others alone, so 1110 becomes 1010. The
    // plain click after it leaves only the last item, from which Shift and Up extend to the third.
    press(VK_CONTROL);
    click(item(1));
    release(VK_CONTROL);
    settle();
    EXPECT_EQ(selection(window), "1010");
    EXPECT_EQ(SendMessage(window, LB_GETSELCOUNT), 2);
    click(item(3));
    keys({VK_SHIFT, VK_UP});
    settle();
    EXPECT_EQ(selection(window), "0011");
    // One notification for each of the four actions. The drag passes several items but counts
    // once.
    EXPECT_EQ(told(), "10:1 10:1 10:1 10:1");
}

TEST_F(ListTest, NoLineStaysBlankWhileThereAreItemsBefore) {
    const Window window = list(0, {"a", "b", "c", "d", "e", "f"});
    // Items 2 to 5 fill the four lines. With the last two deleted only four are left, so the list
    // must go back to 0.
    SendMessage(window, LB_SETTOPINDEX, 2);
    for (const int last : {5, 4}) SendMessage(window, LB_DELETESTRING, last);
    EXPECT_EQ(SendMessage(window, LB_GETTOPINDEX), 0);
    SendMessage(window, LB_ADDSTRING, 0, "e");
    SendMessage(window, LB_SETTOPINDEX, 1);
    // Of five items, 1 is the highest top index while four lines show. At a height of 90 there is
    // room for five lines, and the same top would leave one blank.
    MoveWindow(window, 0, 0, 100, 90, true);
    EXPECT_EQ(SendMessage(window, LB_GETTOPINDEX), 0);
}

TEST_F(ListTest, ColumnsShowWholeItemsAboveTheirBar) {
    const Window window = control("LISTBOX", LBS_MULTICOLUMN | WS_HSCROLL | WS_BORDER, {0, 0, 100, 68});
    const auto shown = [&] {
        Rect last;
        SendMessage(window, LB_GETITEMRECT, 3, &last);
        return last;
    };
    for (int i = 0; i < 4; ++i) SendMessage(window, LB_ADDSTRING, 0, "item");
    // Of the 68 pixels, the client area has just four whole lines of 16, with item 3 at the top
    // 48.
    EXPECT_EQ(GetClientRect(window).height(), 64);
    EXPECT_EQ(shown().top, 48);
    // Thirteen items do not fit one column, so the bar comes and takes a line away. Three items
    // now stand in a column, and item 3 becomes the first of the second one, 120 pixels to the
    // right. Without items the bar goes and the line returns.
    for (int i = 0; i < 9; ++i) SendMessage(window, LB_ADDSTRING, 0, "item");
    EXPECT_EQ(GetClientRect(window).height(), 48) << "one line less than before";
    EXPECT_EQ(shown().left, 120);
    SendMessage(window, LB_RESETCONTENT);
    EXPECT_EQ(GetClientRect(window).height(), 64);
}

TEST_F(ListTest, ItemsWithoutTextsAreFoundByWhatTheOwnerKeeps) {
    // An owner that compares by tens only: 20 and 25 count as equal. This shows whether the list
    // has asked the owner or compared the numbers itself.
    SetWindowLong(
        parent_, GWL_WNDPROC, +[](Window window, unsigned message, WParam wParam, LParam lParam) -> LResult {
            if (message != WM_COMPAREITEM) return DefWindowProc(window, message, wParam, lParam);
            const auto &items = *lParam.to<CompareItem>();
            return items.data1 / 10 - items.data2 / 10;
        });
    // Unsorted, the order stays 30, 10, 20 and numbers must match exactly: 20 is at 2 and 25 is
    // not found. Sorted, the owner decides: 20 is at 1 and 25 is found there too. Its tens differ
    // from those of 99 for every item.
    for (const uint32_t sorted : {0u, LBS_SORT}) {
        const Window window = list(LBS_OWNERDRAWFIXED | sorted, {});
        for (const int data : {30, 10, 20}) SendMessage(window, LB_ADDSTRING, 0, data);
        EXPECT_EQ(SendMessage(window, LB_FINDSTRING, -1, 20), sorted ? 1 : 2);
        EXPECT_EQ(SendMessage(window, LB_SELECTSTRING, -1, 25), sorted ? 1 : LB_ERR);
        EXPECT_EQ(SendMessage(window, LB_FINDSTRINGEXACT, -1, 99), LB_ERR);
        DestroyWindow(window);
    }
}

// The steps build on each other. Scrolling and the nine added items move the thumb; disabling and
// enabling change the look of items and bar. The range 0 to 14 then selects all fifteen items, and
// the keys move the focus frame while the selection shrinks and grows.
TEST_F(ListTest, BarAndFocusFrameAreAlwaysRight) {
    const Window window = list(WS_VSCROLL | LBS_EXTENDEDSEL, {"a", "b", "c", "d", "e", "f"});
    expectPainted(
        window, {[&] { SendMessage(window, LB_SETTOPINDEX, 1); },
                 [&] { // more below: the thumb moves up
                     for (int i = 0; i < 9; ++i) SendMessage(window, LB_ADDSTRING, 0, "more");
                 },
                 [&] { EnableWindow(window, false); }, [&] { EnableWindow(window, true), SetFocus(window); },
                 [&] { SendMessage(window, LB_SELITEMRANGE, 1, pack(0, 14)); }, [&] { keys({VK_END}); },
                 [&] {
                     keys({VK_SHIFT, VK_UP});
                 },
                 [&] {
                     keys({VK_SHIFT, VK_DOWN});
                 }});
}

TEST_F(ListTest, ASentPressTakesOverARunningDrag) {
    const Window window = list(0, {"a", "b", "c", "d"});
    // The real press falls on the parent, beside the list, and keeps the button down.
    mouse(InputEvent::press, {500, 300});
    settle();
    // The sent press gives client coordinates, 1 and 8, in the first item. From then on the list
    // must follow the real mouse: 40 pixels down is item 2, and the release there must give the
    // capture back.
    SendMessage(window, WM_LBUTTONDOWN, MK_LBUTTON, pack(1, 8));
    mouse(InputEvent::move, ClientToScreen(window, {20, 40}));
    mouse(InputEvent::release, ClientToScreen(window, {20, 40}));
    settle();
    EXPECT_EQ(SendMessage(window, LB_GETCURSEL), 2);
    EXPECT_FALSE(GetCapture());
}

// ---- COMBOBOX ----

struct ComboTest : ControlsTest {
    // The height of 90 includes the room for the list. The field alone is lower, 22 pixels in the
    // test with the mouse.
    Window combo(uint32_t kind) {
        const Window window = control("COMBOBOX", kind, {0, 0, 100, 90});
        for (const char *item : {"one", "two", "three"}) SendMessage(window, CB_ADDSTRING, 0, item);
        SetFocus(window);
        settle();
        told();
        return window;
    }
};

TEST_F(ComboTest, TheListOpensAndClosesByKeys) {
    const Window window = combo(CBS_DROPDOWNLIST);
    keys({VK_F4});
    settle();
    EXPECT_TRUE(SendMessage(window, CB_GETDROPPEDSTATE));
    keys({VK_DOWN});
    keys({VK_DOWN});
    keys({VK_RETURN});
    settle();
    EXPECT_FALSE(SendMessage(window, CB_GETDROPPEDSTATE));
    EXPECT_EQ(GetWindowText(window), "two");
    // In order: the list opens (7), two arrows choose (1, 1), the choice is accepted (9), the list
    // closes (8). The acceptance must come before the closing, as an owner may act on either.
    // CB_SETCURSEL below says nothing.
    EXPECT_EQ(told(), "10:7 10:1 10:1 10:9 10:8");

    SendMessage(window, CB_SETCURSEL, 0);
    EXPECT_EQ(GetWindowText(window), "one");
    EXPECT_EQ(told(), "");
}

TEST_F(ComboTest, TheListStandsOnTheFieldAtTheEndOfTheScreen) {
    const Window window = combo(CBS_DROPDOWNLIST);
    for (int i = 0; i < 10; ++i) SendMessage(window, CB_ADDSTRING, 0, "more");
    // The field now starts 30 rows above the end of the screen, too little for thirteen items
    // below it.
    SetWindowPos(parent_, {}, 0, GetSystemMetrics(SM_CYSCREEN) - 30, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    SendMessage(window, CB_SHOWDROPDOWN, 1);
    // The first child of the desktop is the window on top of the others, which must be the list
    // just opened. The class is asserted first, so that the comparison of places is not made with
    // some other window.
    const Window list = GetWindow({}, GW_CHILD);
    ASSERT_EQ(GetClassName(list), "ComboLBox");
    EXPECT_EQ(GetWindowRect(list).bottom, GetWindowRect(window).top + 1) << "they share a line";
}

TEST_F(ComboTest, TheMouseChoosesFromTheOpenList) {
    const Window window = combo(CBS_DROPDOWN);
    EXPECT_EQ(GetWindowRect(window).height(), 22); // only its field
    const Rect box = GetWindowRect(window);
    // Lines are 16 pixels high, so 40 pixels below the field is the third item. The button is held
    // from the field into the list, and its release there chooses and closes.
    const Point button{box.right - 5, box.top + 5}, third{box.left + 10, box.bottom + 40};
    drag(button, third); // in one sweep
    settle();
    EXPECT_EQ(GetWindowText(window), "three");
    EXPECT_FALSE(SendMessage(window, CB_GETDROPPEDSTATE));
    told();
    click(button);
    click({400, 300}); // elsewhere
    settle();
    EXPECT_FALSE(SendMessage(window, CB_GETDROPPEDSTATE));
    // A click elsewhere gives the choice up: open (7), cancelled (10), closed (8), without a
    // change of selection.
    EXPECT_EQ(told(), "10:7 10:10 10:8");
    // What is typed stays as typed and chooses nothing, although "two" begins with it.
    type("tw");
    settle();
    EXPECT_EQ(GetWindowText(window), "tw");
    EXPECT_EQ(SendMessage(window, CB_GETCURSEL), CB_ERR);
}

TEST_F(ComboTest, TheOpenListShowsAllItemsWhateverIsChosen) {
    const Window window = combo(CBS_DROPDOWNLIST);
    // Three items fit the open list. Scrolling to the chosen last one would hide the others
    // without need.
    SendMessage(window, CB_SETCURSEL, 2);
    SendMessage(window, CB_SHOWDROPDOWN, 1);
    EXPECT_EQ(SendMessage(GetWindow({}, GW_CHILD), LB_GETTOPINDEX), 0);
}

TEST_F(ComboTest, EscapeTakesBackWhatTheArrowsHaveChosen) {
    for (const uint32_t kind : {CBS_DROPDOWNLIST, CBS_DROPDOWN}) {
        const Window window = combo(kind);
        SendMessage(window, CB_SETCURSEL, 0);
        for (const int code : {VK_F4, VK_DOWN, VK_DOWN, VK_ESCAPE}) keys({code});
        settle();
        EXPECT_EQ(GetWindowText(window), "one");
        EXPECT_EQ(SendMessage(window, CB_GETCURSEL), 0);
        // The third "10:1" belongs to Escape: going back to the first item is a change too, and it
        // is told before the cancelling (10) and the closing (8). An owner that follows the
        // changes thus ends with the right choice.
        EXPECT_EQ(told(), "10:7 10:1 10:1 10:1 10:10 10:8");
        DestroyWindow(window);
    }
}

TEST_F(ComboTest, TheChoiceStaysWhenItemsComeAndGoBeforeIt) {
    const Window window = combo(CBS_DROPDOWNLIST);
    SendMessage(window, CB_SETCURSEL, 1);
    // The choice moves from 1 to 2 with its item. Opening and cancelling puts back the choice
    // remembered at the opening, which shows whether the remembered index has moved along. The
    // deletion before it must move it back to 1 in the same way.
    SendMessage(window, CB_INSERTSTRING, 0, "zero");
    for (const int code : {VK_F4, VK_ESCAPE}) keys({code});
    settle();
    EXPECT_EQ(GetWindowText(window), "two");
    SendMessage(window, CB_DELETESTRING, 0);
    for (const int code : {VK_F4, VK_ESCAPE}) keys({code});
    settle();
    EXPECT_EQ(GetWindowText(window), "two");
    SendMessage(window, CB_INSERTSTRING, 0, "zero");
    told();
    // The items are zero, one, two, three with "two" chosen at 2. A single Up must give "one";
    // from an index left at 1 it would give "zero".
    keys({VK_UP});
    settle();
    EXPECT_EQ(GetWindowText(window), "one");
    EXPECT_EQ(told(), "10:1");
    // With the item gone there is nothing to return to. Cancelling must not choose the item that
    // has moved to its place.
    SendMessage(window, CB_DELETESTRING, 1); // the choice itself
    for (const int code : {VK_F4, VK_ESCAPE}) keys({code});
    settle();
    EXPECT_EQ(SendMessage(window, CB_GETCURSEL), CB_ERR);
}

TEST_F(ComboTest, TheChoiceStaysWhenFilesAreSortedInBeforeIt) {
    const Window window = combo(CBS_DROPDOWNLIST | CBS_SORT);
    // In order the items are one, three, two, so the choice is at 2. The files a and b go to the
    // front and push it to 4. Here the list finds the places itself, and the choice has to follow
    // without an index from the caller.
    SendMessage(window, CB_SELECTSTRING, -1, "two");
    for (const char *name : {"/a", "/b"}) fclose(fopen((folder() + name).c_str(), "w"));
    SendMessage(window, CB_DIR, 0, "C:\\*.*");
    ASSERT_EQ(SendMessage(window, CB_GETCOUNT), 5);
    for (const int code : {VK_F4, VK_ESCAPE}) keys({code});
    settle();
    EXPECT_EQ(GetWindowText(window), "two");
}

TEST_F(ComboTest, ATextThatWasSetStaysWhenTheListOnlyOpensAndCloses) {
    const Window window = combo(CBS_DROPDOWN);
    SendMessage(window, CB_SETCURSEL, 1);
    // The text differs from item 1, which is still chosen. Return accepts the list without an
    // arrow having moved in it, so "two" must not be written over "four".
    SetWindowText(window, "four");
    for (const int code : {VK_F4, VK_RETURN}) keys({code});
    settle();
    EXPECT_EQ(GetWindowText(window), "four");
}

TEST_F(ComboTest, AnOpenListGoesWhenItsWindowMovesOrHides) {
    const Window window = combo(CBS_DROPDOWNLIST);
    // The list is a window of the desktop and does not move or hide with the parent by itself. It
    // has to be closed, and the capture given back, before the call returns: nothing is settled
    // here.
    for (const bool hides : {false, true}) {
        SendMessage(window, CB_SHOWDROPDOWN, 1);
        ASSERT_TRUE(SendMessage(window, CB_GETDROPPEDSTATE));
        hides ? ShowWindow(parent_, SW_HIDE) : MoveWindow(parent_, 50, 50, 600, 400, true);
        EXPECT_FALSE(SendMessage(window, CB_GETDROPPEDSTATE));
        EXPECT_FALSE(GetCapture());
    }
    EXPECT_NE(GetClassName(GetActiveWindow()), "ComboLBox");
}

TEST_F(ComboTest, AListThatAlwaysShowsLetsTheMouseGo) {
    const Window window = combo(CBS_SIMPLE);
    const Window button = control("BUTTON", BS_PUSHBUTTON, {300, 0, 380, 24}, 11, "OK");
    const Rect box = GetWindowRect(window);
    // 22 pixels of field and 16 of the first line, then 4 into the second, which is "two".
    const Point second{box.left + 10, box.top + 22 + 16 + 4};
    click(second);
    settle();
    EXPECT_EQ(GetWindowText(window), "two");
    // From the first line out of the control. With CBS_SIMPLE the list does not close, so the end
    // of the drag has to release the mouse; else the click on the button would go to the list.
    drag({second.x, second.y - 16}, {400, 300});
    settle();
    EXPECT_FALSE(GetCapture());
    told();
    click(middleOf(button));
    settle();
    // The combo box loses the focus (4), and the same click presses the button, whose code is 0.
    EXPECT_EQ(told(), "10:4 11:0");
}

TEST_F(ComboTest, TheClickThatClosesTheListCountsWhereItLands) {
    const Window window = combo(CBS_DROPDOWNLIST);
    const Window button = control("BUTTON", BS_PUSHBUTTON, {300, 0, 380, 24}, 11, "OK");
    keys({VK_F4});
    click(middleOf(button));
    settle();
    // The click first cancels (10) and closes (8) the list, then takes the focus (4) and still
    // reaches the button. It must not be used up by the closing.
    EXPECT_EQ(told(), "10:7 10:10 10:8 10:4 11:0");
    SetFocus(window);
    keys({VK_F4});
    click(middleOf(window)); // else it would open again at once
    settle();
    EXPECT_FALSE(SendMessage(window, CB_GETDROPPEDSTATE));
}

// ---- BUTTON ----

TEST_F(ControlsTest, ButtonsAreClickedByMouseAndBlank) {
    const Window button = control("BUTTON", BS_PUSHBUTTON, {0, 0, 80, 24}, 10, "OK");
    SetCursor(LoadCursor({}, IDC_WAIT)); // of the page below
    click(middleOf(button));
    // A release outside is no click, so the two presses give a single "10:0". The press alone has
    // already taken the focus.
    drag(middleOf(button), {400, 300}); // let go elsewhere
    settle();
    EXPECT_EQ(told(), "10:0");
    EXPECT_EQ(GetFocus(), button);
    EXPECT_EQ(shownCursor(), LoadCursor({}, IDC_ARROW));
    press(VK_SPACE);
    settle();
    // 4 for pressed and 8 for the focus. The blank clicks only at its release, like the mouse.
    EXPECT_EQ(SendMessage(button, BM_GETSTATE), 12);
    release(VK_SPACE);
    settle();
    EXPECT_EQ(told(), "10:0");
}

TEST_F(ControlsTest, AButtonThatIsHeldIsLetGoWhenItsWindowCannotBeUsed) {
    const Window button = control("BUTTON", BS_PUSHBUTTON, {0, 0, 80, 24}, 10, "OK");
    const std::pair<const char *, std::function<void()>> reasons[] = {
        {"a box", [&] { MessageBox(parent_, "Text", "Title", MB_OK); }},
        {"hidden", [&] { ShowWindow(parent_, SW_HIDE), ShowWindow(parent_, SW_SHOW); }},
        {"disabled", [&] { EnableWindow(parent_, false), EnableWindow(parent_, true); }}};
    for (const auto &[name, happen] : reasons) {
        // The button is held while the reason happens, and bit 4 shows that it looks pressed.
        // Afterwards the release falls on it again but must not count as a click, since the press
        // is over.
        mouse(InputEvent::press, middleOf(button));
        settle();
        ASSERT_TRUE(SendMessage(button, BM_GETSTATE) & 4);
        happen();
        EXPECT_FALSE(SendMessage(button, BM_GETSTATE) & 4) << name;
        mouse(InputEvent::release, middleOf(button));
        settle();
        EXPECT_EQ(told(), "") << name;
    }
}

TEST_F(ControlsTest, AutomaticButtonsCheckThemselves) {
    const Window box = control("BUTTON", BS_AUTO3STATE | WS_GROUP, {0, 0, 80, 24});
    const Window first = control("BUTTON", BS_AUTORADIOBUTTON | WS_GROUP, {0, 30, 80, 54}, 11);
    const Window second = control("BUTTON", BS_AUTORADIOBUTTON, {0, 60, 80, 84}, 12);
    const Window other = control("BUTTON", BS_AUTORADIOBUTTON | WS_GROUP, {0, 90, 80, 114}, 13);
    // Two clicks take the box with three states from 0 over 1 to 2. The second radio button clears
    // the first but not the other, as WS_GROUP starts a new group there.
    for (const Window window : {box, box, first, other, second}) click(middleOf(window));
    settle();
    EXPECT_EQ(SendMessage(box, BM_GETCHECK), 2);
    EXPECT_EQ(SendMessage(first, BM_GETCHECK), 0);
    EXPECT_EQ(SendMessage(second, BM_GETCHECK), 1);
    EXPECT_EQ(SendMessage(other, BM_GETCHECK), 1);
}

// ---- SCROLLBAR ----

TEST_F(ControlsTest, AScrollBarSaysWhatIsDoneToIt) {
    const Window bar = control("SCROLLBAR", SBS_VERT, {0, 0, 17, 200});
    SetScrollRange(bar, SB_CTL, 0, 100, false);
    click({8, 195}); // the arrow
    click({8, 120}); // the shaft
    settle();
    // Each click is an action and its end (8): a line down (1) from the arrow, a page down (3)
    // from the shaft below the thumb.
    EXPECT_EQ(told(), "1@0 8@0 3@0 8@0");
    // The parent has not moved the bar, so the thumb is still at the top to be caught. A drag
    // tells where the thumb is (5), then where it was let go (4), then the end.
    drag({8, 25}, {8, 100});
    settle();
    EXPECT_EQ(told(), "5@51 4@51 8@0");
    EXPECT_EQ(GetScrollPos(bar, SB_CTL), 0); // the owner moves it
}

TEST_F(ControlsTest, AnArrowThatIsHeldDownRepeats) {
    const Window bar = control("SCROLLBAR", SBS_VERT, {0, 0, 17, 200});
    SetScrollRange(bar, SB_CTL, 0, 100, false);
    // The release comes 620 ms after the timer is set. Repeats are due at 500, 550 and 600, and
    // the next at 650 is too late: with the first step this makes four.
    SetTimer(parent_, 1, 620, [](Window, unsigned, unsigned, uint32_t) {
        mouse(InputEvent::release, {8, 195});
    });
    mouse(InputEvent::move, {8, 195});
    mouse(InputEvent::press, {8, 195});
    setClockJumps(true);
    settle();
    EXPECT_EQ(told(), "1@0 1@0 1@0 1@0 8@0"); // at once, after 500, 550 and 600 ms
}

// ---- All of them ----

TEST_F(ControlsTest, AControlIsDrawnAnewWhenItIsResized) {
    for (const auto &[name, style] :
         {std::pair{"SCROLLBAR", SBS_HORZ}, {"BUTTON", BS_PUSHBUTTON}, {"STATIC", SS_CENTER}}) {
        const Window made = control(name, style, {0, 0, 200, 40}, 10, "Words");
        settle();
        // The new size of 250 by 50 still lies within the compared picture. Centred words and the
        // far edges depend on the size, so painting only the strip that was added would leave old
        // ones behind.
        expectPainted(made, {[&] { MoveWindow(made, 0, 0, 250, 50, true); }});
        DestroyWindow(made);
    }
}

// Whoever loses the focus by a press may ask the user something, who has let the button go by then.
TEST_F(ControlsTest, APressThatWasInterruptedByAQuestionIsOver) {
    const Window field = control("EDIT", 0, {0, 100, 80, 124}, 9);
    SetWindowLong(
        parent_, GWL_WNDPROC,
        WindowProcedure([](Window window, unsigned message, WParam wParam, LParam lParam) -> LResult {
            // Settling here handles the waiting release while the pressed control is still inside
            // its SetFocus. When that returns the button is up, the case for which
            // Control::takeFocus answers false. A control that captured the mouse now would wait
            // for a release that has already been.
            if (message == WM_COMMAND && wParam == 9 && lParam.hi() == EN_KILLFOCUS) settle();
            return DefWindowProc(window, message, wParam, lParam);
        }));
    const Window button = control("BUTTON", 0, {0, 0, 80, 24}), edit = control("EDIT", 0, {0, 30, 80, 54}),
                 list = control("LISTBOX", 0, {100, 0, 180, 64});
    SendMessage(list, LB_ADDSTRING, 0, "an item");
    for (const Window pressed : {button, edit, list}) {
        SetFocus(field);
        click(ClientToScreen(pressed, {5, 5}));
        settle();
        EXPECT_FALSE(GetCapture()) << GetClassName(pressed);
        // Keeps a failure with one control from spoiling the round of the next.
        ReleaseCapture();
    }
    EXPECT_FALSE(SendMessage(button, BM_GETSTATE) & 4) << "looks pressed";
}

TEST_F(ControlsTest, AButtonThatIsDisabledByItsPressIsNotClicked) {
    const Window field = control("EDIT", 0, {0, 100, 80, 124}, 9);
    const Window button = control("BUTTON", 0, {0, 0, 80, 24});
    SetFocus(field);
    SetWindowLong(
        parent_, GWL_WNDPROC,
        WindowProcedure([](Window window, unsigned message, WParam wParam, LParam lParam) -> LResult {
            // Disables the button from within its own SetFocus, then lets parentProcedure write
            // down the notification as usual.
            if (message == WM_COMMAND && wParam == 9 && lParam.hi() == EN_KILLFOCUS)
                EnableWindow(GetDlgItem(window, 10), false);
            return parentProcedure(window, message, wParam, lParam);
        }));
    told();
    click(middleOf(button));
    settle();
    // Only the loss of the focus, EN_KILLFOCUS (512), and no "10:0": the mouse button is still
    // down, but the control may no longer be used.
    EXPECT_EQ(told(), "9:512");
    EXPECT_FALSE(GetCapture());
}

TEST_F(ControlsTest, ADragEndsWhenAnotherWindowTakesTheMouse) {
    const Window edit = control("EDIT", ES_AUTOHSCROLL, {0, 0, 80, 24}, 10, "some words"),
                 list = control("LISTBOX", 0, {0, 30, 80, 94}),
                 button = control("BUTTON", BS_AUTOCHECKBOX, {0, 100, 80, 124});
    for (const char *item : {"a", "b", "c"}) SendMessage(list, LB_ADDSTRING, 0, item);
    for (const Window pressed : {edit, list, button}) {
        mouse(InputEvent::press, ClientToScreen(pressed, {3, 5}));
        settle();
        // The parent takes the mouse in the middle of the press, so the release at 500, 300 does
        // not reach the control. It has to learn from the loss of the capture that its drag is
        // over.
        SetCapture(parent_);
        mouse(InputEvent::release, {500, 300});
        settle();
        ReleaseCapture();
        // 22 pixels down is the second item of the list, and 60 across lies well inside the words.
        // A control that still believed in its press would select there, or check the box.
        mouse(InputEvent::move, ClientToScreen(pressed, {60, 22}));
        mouse(InputEvent::release, ClientToScreen(pressed, {60, 22})); // of a press elsewhere
        settle();
    }
    EXPECT_EQ(SendMessage(edit, EM_GETSEL), 0);
    EXPECT_EQ(SendMessage(list, LB_GETCURSEL), 0);
    EXPECT_FALSE(SendMessage(button, BM_GETCHECK));
}

// Whoever is told may destroy the window that tells.
TEST_F(ControlsTest, AControlMayGoWhileItNotifies) {
    SetWindowLong(
        parent_, GWL_WNDPROC,
        WindowProcedure([](Window window, unsigned message, WParam wParam, LParam lParam) -> LResult {
            if (message == WM_COMMAND) DestroyWindow(Window(lParam.lo()));
            if (message == WM_MEASUREITEM) DestroyWindow(GetDlgItem(window, wParam.lo()));
            return DefWindowProc(window, message, wParam, lParam);
        }));
    // It asks for the height of its items while it is being created, so CreateWindow has no window
    // left to return. So far it is the only child with the id 10, by which the parent finds it.
    EXPECT_FALSE(control("COMBOBOX", CBS_DROPDOWN | CBS_OWNERDRAWFIXED, {0, 130, 80, 224}));
    const Window edit = control("EDIT", 0, {0, 0, 80, 24});
    const Window list = control("LISTBOX", LBS_NOTIFY, {0, 30, 80, 94});
    SendMessage(list, LB_ADDSTRING, 0, "a");
    const Window button = control("BUTTON", BS_AUTOCHECKBOX, {0, 100, 80, 124});
    const Window combo = control("COMBOBOX", CBS_DROPDOWNLIST, {0, 130, 80, 224});
    SetFocus(edit);
    type("a");
    click(middleOf(button));
    click(ClientToScreen(list, {5, 5}));
    click(middleOf(combo));
    settle();
    for (const Window window : {edit, list, button, combo}) EXPECT_FALSE(IsWindow(window));
}

// Its number comes back after a long time: a window of today has no list to be closed.
TEST_F(ControlsTest, AComboBoxThatGoesWhileItsListOpensIsForgotten) {
    SetWindowLong(
        parent_, GWL_WNDPROC,
        WindowProcedure([](Window window, unsigned message, WParam wParam, LParam lParam) -> LResult {
            // The combo box goes in the middle of opening, when it has said that the list comes
            // but has not yet finished.
            if (message == WM_COMMAND && lParam.hi() == CBN_DROPDOWN) DestroyWindow(Window(lParam.lo()));
            return DefWindowProc(window, message, wParam, lParam);
        }));
    const Window combo = control("COMBOBOX", CBS_DROPDOWNLIST, {0, 0, 80, 94});
    SendMessage(combo, CB_SHOWDROPDOWN, 1);
    Window later = control("plain", 0, {0, 0, 9, 9});
    // Makes and destroys windows until one gets the number of the combo box. Only one of them
    // exists at a time, and the last is kept.
    for (; later != combo; later = control("plain", 0, {0, 0, 9, 9})) DestroyWindow(later);
    SetCapture(later);
    // Moving the parent closes an open list and releases its capture. If the old combo box were
    // still noted as open under this number, the new window would lose the mouse here.
    MoveWindow(parent_, 5, 5, 600, 400, true);
    EXPECT_EQ(GetCapture(), later);
}

} // namespace
} // namespace platform
