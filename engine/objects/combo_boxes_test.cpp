/*
 * Opens combo boxes in real windows, for authors and for readers, and looks at their items, their
 * colours and their painting. Tests with a list first call showIn, because a list needs a window
 * to open from, and then press the button by message. Tests of sorting and of the look of the
 * closed box do without it. The instance of the fixture is shared state: showIn gives it a window,
 * a role and a receiver of notifications.
 */
#include "engine/objects/combo_boxes.h"

#include "data/default-handlers.h"
#include "engine/display/view_test_fixture.h"
#include "engine/objects/combo_list.h"
#include "platform/controls.h"
#include "platform/drawing/canvas.h"
#include "platform/input.h"
#include "platform/painting.h"
#include "platform/windows.h"

namespace engine {
namespace {

class ComboBoxesTest : public PageTest {
protected:
    // Shows the page in a window of its own, so that lists can open.
    platform::Window showIn(bool isAuthor) {
        // The size is in pixels and leaves room below the combo boxes for their lists.
        const platform::Window window =
            platform::CreateWindow("STATIC", "", platform::WS_VISIBLE, 0, 0, 400, 300, {}, {}, {});
        Instance &instance = *instanceOf(client);
        instance.window = window;
        instance.isAuthor = isAuthor;
        instance.notify = [](const Event &event) -> int64_t {
            // Returns the point as it came, so in these tests page units are also pixels of the
            // window. Other notifications are answered with 0.
            return event.number == event::pageToClient ? int64_t{event.argument} : 0;
        };
        return window;
    }
    void pressButton(data::ComboBox &combo) {
        // Three units inside the upper right corner, where the button is: 297, 3 for bounds that
        // end at 300.
        send(combo, objectMessage::buttonDown, pack(combo.bounds.right - 3, combo.bounds.top + 3));
    }
};

TEST_F(ComboBoxesTest, AuthorsWriteTheirItems) {
    const platform::Window window = showIn(true);
    auto &combo = add<data::ComboBox>(objectClass::ComboBox, {0, 0, 300, 20});
    send(combo, objectMessage::initialise);
    set(combo, property::sortitems, 1);
    const auto items = [&] {
        std::string text;
        get(combo, property::dropdownitems, &text);
        return text;
    };
    const auto open = [&] {
        pressButton(combo);
        EXPECT_TRUE(isComboListOpen(&combo));
        // The list of an author is a text to write in and takes the focus when it opens, so this
        // is its window.
        return platform::GetFocus();
    };
    const std::string_view fruit = "Pear\r\nApple";
    set(combo, property::dropdownitems, &fruit);

    const platform::Window text = open();
    // Sorting was turned on before the items were set, so they are already in order when the list
    // opens.
    EXPECT_EQ(GetWindowText(text), "Apple\r\nPear");
    SetWindowText(text, "Plum\r\nFig\r\nCherry");
    // Escape keeps what an author has written, and the items are sorted again on the way back.
    SendMessage(text, platform::WM_KEYDOWN, platform::VK_ESCAPE);
    EXPECT_FALSE(isComboListOpen(&combo));
    EXPECT_EQ(items(), "Cherry\r\nFig\r\nPlum");

    SetWindowText(open(), "");
    // Losing the focus closes the list as well, and an emptied text leaves no items.
    SetFocus(window);
    EXPECT_FALSE(isComboListOpen(&combo));
    EXPECT_EQ(items(), "");
}

TEST_F(ComboBoxesTest, HaveListsInTheirColours) {
    constexpr platform::ColorRef yellow = platform::RGB(255, 255, 0);
    auto &combo = add<data::ComboBox>(objectClass::ComboBox, {0, 0, 300, 20});
    send(combo, objectMessage::initialise);
    set(combo, property::rgbFill, yellow);
    const std::string_view items = "a\r\nb\r\nc";
    set(combo, property::dropdownitems, &items);
    // Readers get a list of items and authors a text, so the colour is checked for both.
    for (const bool isAuthor : {false, true}) {
        const platform::Window window = showIn(isAuthor);
        pressButton(combo);
        // The list is found by its place on the screen, 30 pixels below the combo box.
        const platform::Window list = platform::WindowFromPoint({290, combo.bounds.bottom + 30});
        // Paints at once; otherwise the pixel could be read before the list has drawn itself.
        UpdateWindow(list);
        const platform::DeviceContext context = GetDC(list);
        EXPECT_EQ(GetPixel(context, 100, 20), yellow) << isAuthor;
        ReleaseDC(list, context);
        // The list is closed before its window goes, so the next round starts without one.
        closeComboList(&combo);
        DestroyWindow(window);
    }
}

TEST_F(ComboBoxesTest, OpenNoListWhenTheScriptOfAnotherOneHasClosedTheViewer) {
    auto &first = add<data::ComboBox>(objectClass::ComboBox, {0, 0, 300, 20}),
         &second = add<data::ComboBox>(objectClass::ComboBox, {0, 1000, 300, 1020});
    for (data::ComboBox *const combo : {&first, &second}) send(*combo, objectMessage::initialise);
    showIn(false);
    pressButton(first);
    ASSERT_TRUE(isComboListOpen(&first));
    // Opening the second list closes the first, and the message about that arrives here, in the
    // middle of the press. The answer removes view, book and instance, so the press must then stop
    // without using its combo box.
    instanceOf(client)->notify = [this](const Event &event) -> int64_t {
        CallRecord own;
        if (event.number == event::scriptMessage && event.argument == data::message::LeaveDropDown) {
            CDBVIEWNONE(own, client);
            CDBFILECLOSE(own, client, true);
            CDBDESTROYINSTANCE(own, client);
        }
        return 0;
    };
    pressButton(second);
    EXPECT_FALSE(instanceOf(client));
    // Both combo boxes have gone with their book, so neither may be named here.
    EXPECT_FALSE(isComboListOpen(nullptr));
}

TEST_F(ComboBoxesTest, LoseNoItemBySorting) {
    auto &combo = add<data::ComboBox>(objectClass::ComboBox, {0, 0, 300, 20});
    send(combo, objectMessage::initialise);
    // Umlauts in Windows-1252; line ends in every form; an empty line in the middle.
    const std::string_view items = "zoo\r\xC4pfel\r\n\r\nOfen\rapfel\r\n\xD6l\r";
    set(combo, property::dropdownitems, &items);
    const std::vector<std::string> before = itemsOf(combo);
    // The items are "zoo", "\xC4pfel", an empty one, "Ofen", "apfel" and "\xD6l". The CR at the
    // end closes the last one and adds no seventh.
    EXPECT_EQ(before.size(), 6u);
    set(combo, property::sortitems, 1);
    // Finds a lost or doubled item whatever the order is; the next line then checks the order.
    EXPECT_TRUE(std::ranges::is_permutation(itemsOf(combo), before));
    // Umlauts stand beside their plain letters, where an order by bytes would put them behind
    // "zoo".
    EXPECT_EQ(itemsOf(combo), (std::vector<std::string>{"", "apfel", "\xC4pfel", "Ofen", "\xD6l", "zoo"}));
}

TEST_F(ComboBoxesTest, KeepTheirFlatButtonApartWhenOneCanType) {
    ViewWindow window({100, 40});
    window.show(client);
    PaintCheck check({100, 40});
    // 420 units are 28 pixels, which with the last line make 29 columns. The height of 400 is cut
    // to that of the line, so the lower border is already in row 20.
    auto &combo = add<data::ComboBox>(objectClass::ComboBox, {0, 0, 420, 400});
    send(combo, objectMessage::initialise);
    set(combo, property::rgbFill, platform::Canvas::colour('g'));
    const auto picture = [&] {
        // A new canvas for each picture, so nothing of the one before shows through.
        const platform::Canvas canvas({30, 20});
        paint(canvas.context);
        return canvas.text();
    };
    EXPECT_EQ(picture(), "#########...#################.\n"
                         "#ggggggg#...#..............?#.\n"
                         "#ggggggg#...#.??????????????#.\n"
                         "#ggggggg#...#.??????????????#.\n"
                         "#ggggggg#...#.??????????????#.\n"
                         "#ggggggg#...#.?????###??????#.\n"
                         "#ggggggg#...#.?????###??????#.\n"
                         "#ggggggg#...#.?????###??????#.\n"
                         "#ggggggg#...#.???#######????#.\n"
                         "#ggggggg#...#.????#####?????#.\n"
                         "#ggggggg#...#.?????###??????#.\n"
                         "#ggggggg#...#.??????#???????#.\n"
                         "#ggggggg#...#.??????????????#.\n"
                         "#ggggggg#...#.???#######????#.\n"
                         "#ggggggg#...#.??????????????#.\n"
                         "#ggggggg#...#.??????????????#.\n"
                         "#ggggggg#...#.??????????????#.\n"
                         "#ggggggg#...#.??????????????#.\n"
                         "#ggggggg#...#???????????????#.\n"
                         "#########...#################.\n");
    set(combo, property::editable, 0);
    // A row has 30 letters and a line end, so the second one begins at 31. The gap of three pixels
    // has gone: the line is now 11 pixels wide inside instead of 7 and shares its right border
    // with the button.
    EXPECT_EQ(picture().substr(31, 30), "#ggggggggggg#..............?#.");
    EXPECT_FALSE(check.wrongPixel(client));
    set(combo, property::editable, 1);
    // Checked in both directions, since the gap has to be cleared when it comes back.
    EXPECT_FALSE(check.wrongPixel(client));
}

} // namespace
} // namespace engine
