// Random messages and calls, with handles that live, are stale or never were: nothing may crash or hang.
#include "platform/controls.h"
#include "platform/controls/user_test_fixture.h"
#include "platform/menus.h"

#include <functional>
#include <random>

namespace platform {
namespace {

// Both tests draw from one generator, which they seed anew for each round, so that a round can be
// repeated by its number.
struct StaleControlsTest : UserTest {
    std::mt19937 random_;

    // From 0 to most, both included: number(5) has six outcomes, and !number(5) is true about once
    // in six. The sum is unsigned, so the largest int doesn't overflow; -1 would divide by zero.
    int number(int most) { return static_cast<int>(random_() % (static_cast<unsigned>(most) + 1)); }
    template<class Handle>
    Handle one(const std::vector<Handle> &made) {
        // About one handle in eight is any 16-bit number, and so is each one while nothing has
        // been made. The others come from the list, which also keeps those that have been
        // destroyed since: these are the stale ones.
        return made.empty() || !number(7) ? Handle(static_cast<uint16_t>(random_()))
                                          : made[random_() % made.size()];
    }
    // Loops that wait for the user end, because nobody is there.
    static void alone(const std::function<void()> &call) {
        // Only a logic_error counts as the end of such a loop; any other exception leaves the test
        // and fails it. The loop may have been left while it held the mouse, which would then
        // distort the calls that follow.
        try {
            call();
            settle();
        } catch (const std::logic_error &) {
            if (GetCapture()) ReleaseCapture();
        }
    }
};

TEST_F(StaleControlsTest, ControlsTakeAnyMessage) {
    const Window parent = make("parent", WS_POPUP | WS_VISIBLE, {0, 0, 600, 400});
    std::vector<char> buffer(1 << 20);
    for (unsigned seed = 1; seed <= 10; ++seed) {
        random_.seed(seed);
        std::vector<Window> made;
        for (int i = 0; i < 3000; ++i) {
            // About one round in 41 adds a control, so some 73 come together for each seed, and
            // the first messages mostly go to handles that never were.
            if (!number(40)) {
                constexpr const char *classes[] = {"BUTTON",   "EDIT",   "LISTBOX",
                                                   "COMBOBOX", "STATIC", "SCROLLBAR"};
                // The low 16 bits are the class's own styles, in any mixture, even ones that make
                // no sense together. Of the general styles only these few may vary.
                const uint32_t style =
                    static_cast<uint32_t>(random_()) & (0xFFFF | WS_VSCROLL | WS_HSCROLL | WS_BORDER);
                made.push_back(CreateWindow(classes[number(5)], "a text", style | WS_CHILD | WS_VISIBLE,
                                            number(300), number(300), number(200), number(100), parent, i,
                                            {}));
            }
            // Texts and structures come by an address that is good, or not at all.
            const bool own = number(3);
            // Three of four messages lie from WM_USER to WM_USER + 40, where the controls have
            // their own; the rest are general ones up to 0x310.
            const unsigned message =
                own ? WM_USER + static_cast<unsigned>(number(40)) : static_cast<unsigned>(number(0x310));
            if (message == WM_GETTEXT) continue; // means what it says about the buffer's size
            // Earlier messages may have written here. The start becomes either an empty text or a
            // long run of letters, which as a structure gives fields of zero or of large numbers.
            std::fill_n(buffer.begin(), 64, static_cast<char>(number(1) ? 0 : 'a'));
            // Two of three are small enough to be a real index or count. The others run from -100
            // to 69900, past both ends of an unsigned 16-bit number.
            const WParam wParam = number(2) ? number(10) : number(70000) - 100;
            alone([&] {
                SendMessage(one(made), message, wParam, number(2) ? LParam(buffer.data()) : LParam(0));
            });
        }
        // Some may have gone already through a message, so this can destroy a window twice.
        for (const Window window : made) DestroyWindow(window);
    }
    EXPECT_TRUE(IsWindow(parent));
}

// Nothing is compared at the end: the test passes when each round gets through without a crash, a
// hang or a foreign exception.
TEST_F(StaleControlsTest, MenusAndDialogsTakeAnyHandle) {
    for (unsigned seed = 1; seed <= 10; ++seed) {
        random_.seed(seed);
        std::vector<Menu> menus;
        std::vector<Window> windows;
        // Looks at the list anew at each call, so what one call has made is there for the next.
        const auto menu = [&] { return one(menus); };
        const auto window = [&] { return one(windows); };
        const auto flags = [&] { return static_cast<unsigned>(random_()) & 0x3FFF; };
        // The flags are random, so MF_POPUP may be among them. The menu's number is then taken as
        // a submenu, and a menu can come to lie within itself.
        const std::function<void()> calls[] = {
            [&] { menus.push_back(CreateMenu()); },
            [&] {
                windows.push_back(make("w", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {0, 0, 300, 200}));
            },
            [&] { windows.push_back(CreateDialog({}, systemDialog(719), window(), nullptr)); },
            [&] { AppendMenu(menu(), flags(), menu().number(), "&x\ty"); },
            [&] { ChangeMenu(menu(), number(5) - 1, "z", menu().number(), flags()); },
            [&] { ModifyMenu(menu(), number(5), flags(), menu().number(), "m"); },
            [&] { RemoveMenu(menu(), number(5), flags()); },
            [&] { DeleteMenu(menu(), number(5), flags()); },
            [&] { CheckMenuItem(menu(), number(5), flags()); },
            [&] { GetMenuState(menu(), number(5), flags()); },
            [&] { GetSubMenu(menu(), number(5)); },
            [&] { SetMenu(window(), menu()); },
            [&] { GetSystemMenu(window(), number(1)); },
            [&] { TrackPopupMenu(menu(), flags(), number(1000), number(700), window()); },
            [&] {
                // Covers the system commands from SC_SIZE, 0xF000, to just past SC_TASKLIST,
                // 0xF130. Moving and sizing wait for the mouse, and alone() ends them.
                SendMessage(window(), WM_SYSCOMMAND, 0xF000 + static_cast<unsigned>(number(0x133)),
                            number(1 << 25));
            },
            [&] {
                keys({number(1) ? VK_MENU : VK_TAB, number(100)});
            },
            [&] {
                // The windows made above are 300 by 200 at the corner of the screen, so some
                // clicks miss them.
                click({number(400), number(300)});
            },
            [&] { GetNextDlgTabItem(window(), window(), number(1)); },
            [&] { GetNextDlgGroupItem(window(), window(), number(1)); },
            [&] { CheckRadioButton(window(), 2402, 2405, number(3000)); },
            [&] { EndDialog(window(), 1); },
            [&] { DefDlgProc(window(), static_cast<unsigned>(number(0x1F)), number(9), 0); },
            [&] { DestroyMenu(menu()); },
            [&] {
                // Held back to one draw in six, so that windows live long enough to be used.
                if (!number(5)) DestroyWindow(window());
            },
        };
        for (int i = 0; i < 1500; ++i) alone(calls[number(std::size(calls) - 1)]);
        for (const Window made : windows) DestroyWindow(made);
        for (const Menu made : menus) DestroyMenu(made);
    }
}

} // namespace
} // namespace platform
