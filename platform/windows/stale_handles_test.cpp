// Random calls with handles that live, are stale, or never were: nothing may crash, hang or leave something
// behind.
#include "platform/clipboard.h"
#include "platform/drawing.h"
#include "platform/hooks.h"
#include "platform/host.h"
#include "platform/input.h"
#include "platform/tasks.h"
#include "platform/windows/tree.h"
#include "platform/windows/window_test_fixture.h"

#include <functional>
#include <random>

namespace platform {
namespace {

class StaleHandlesTest : public WindowTest {};

// Draws the numbers for the calls from one seeded generator and remembers the handles that came
// out of them. Handles are not taken off the lists when their objects go, so stale ones become
// more common as a run goes on.
class Dice {
public:
    explicit Dice(unsigned seed) : random_(seed) {}
    // The upper end is included: number(9) gives 0 to 9, and so a one in ten chance for each.
    int number(int most) { return static_cast<int>(random_() % static_cast<unsigned>(most + 1)); }
    // From -200 to 1000, so things also land partly or wholly beyond the left and top edges.
    int place() { return number(1200) - 200; }
    // The corners are drawn apart from each other, so rectangles may be empty or turned inside
    // out.
    Rect rect() { return {place(), place(), place(), place()}; }
    Window window() {
        // One in ten is a random number, which may hit a living window by chance. One in ten is
        // the null handle, and the rest come from the list.
        const int kind = number(9);
        if (kind == 0) return Window(static_cast<uint16_t>(random_()));
        if (kind == 1 || windows_.empty()) return {};
        return windows_[random_() % windows_.size()]; // many of them are gone
    }
    DeviceContext context() {
        // As long as nothing is kept, a random number stands in. Later that happens one time in
        // ten.
        return contexts_.empty() || !number(9) ? DeviceContext(static_cast<uint16_t>(random_()))
                                               : contexts_[random_() % contexts_.size()];
    }
    // A creation that failed adds its null handle here as well.
    void keep(Window window) { windows_.push_back(window); }
    void keep(DeviceContext context) { contexts_.push_back(context); }
    uint32_t style() {
        constexpr uint32_t bits = WS_CHILD | WS_POPUP | WS_VISIBLE | WS_DISABLED | WS_CLIPSIBLINGS |
                                  WS_CLIPCHILDREN | WS_BORDER | WS_DLGFRAME | WS_THICKFRAME | WS_VSCROLL |
                                  WS_HSCROLL | WS_SYSMENU | WS_MINIMIZE | WS_MAXIMIZE;
        // Three times in four both size bits are cleared, so that open windows prevail. Otherwise
        // they are random, and both may be set together.
        return static_cast<uint32_t>(random_()) & bits & ~(number(3) ? sizeStates : 0);
    }

private:
    static constexpr uint32_t sizeStates = WS_MINIMIZE | WS_MAXIMIZE;
    std::mt19937 random_;
    std::vector<Window> windows_;
    std::vector<DeviceContext> contexts_;
};

TEST_F(StaleHandlesTest, RandomCallsFailPolitely) {
    // An own context, saved pixels and extra bytes bring in paths that a bare class would not
    // reach. With 8 extra bytes, the random offsets up to 12 used below also go past the end.
    RegisterClass({.name = "rich",
                   .procedure = DefWindowProc,
                   .style = CS_OWNDC | CS_SAVEBITS | CS_DBLCLKS | CS_HREDRAW,
                   .windowExtra = 8,
                   .background = Brush(2)});
    for (unsigned seed = 1; seed <= 12; ++seed) {
        // The other task holds a reference to this, so that task must have ended before the round
        // is over.
        Dice dice(seed);
        // Another program takes part with some windows of its own.
        const Task other = startTask("other", [&dice] {
            // Two visible windows and a hidden one go into the same list, so the random calls also
            // cross from one task to another.
            for (const uint32_t style : {WS_POPUP | WS_VISIBLE, WS_OVERLAPPEDWINDOW | WS_VISIBLE, WS_POPUP})
                dice.keep(CreateWindow("plain", "other", style, 50, 50, 300, 200, {}, 0, {}));
            // GetMessage answers false for the quit message that is posted at the end of the
            // round; that ends the loop and the task.
            Message message;
            while (GetMessage(message)) DispatchMessage(message);
            return 0;
        });
        // Each entry is one call or a short sequence, and all are equally likely. Results are
        // mostly ignored, since a refusal is as good as a success here.
        const std::vector<std::function<void()>> calls = {
            [&] {
                // Up to 63 fills the six lowest bits of the extended style. Every fourth window or
                // so is of the class with saved pixels, and the parent or owner may be stale.
                dice.keep(CreateWindowEx(static_cast<uint32_t>(dice.number(63)),
                                         dice.number(3) ? "plain" : "rich", "x", dice.style(), dice.place(),
                                         dice.place(), dice.place(), dice.place(), dice.window(), 0, {}));
            },
            [&] { DestroyWindow(dice.window()); },
            [&] { ShowWindow(dice.window(), dice.number(9)); },
            [&] {
                // The four special values and a real or stale window are equally likely.
                const Window after[] = {HWND_TOP, HWND_BOTTOM, HWND_TOPMOST, HWND_NOTOPMOST, dice.window()};
                // Up to 255 covers the eight lowest flags, so showing and hiding may be asked for
                // in the same call.
                SetWindowPos(dice.window(), after[dice.number(4)], dice.place(), dice.place(), dice.place(),
                             dice.place(), static_cast<unsigned>(dice.number(255)));
            },
            [&] {
                // Width and height are places too and may be negative.
                MoveWindow(dice.window(), dice.place(), dice.place(), dice.place(), dice.place(),
                           dice.number(1));
            },
            [&] { SetParent(dice.window(), dice.window()); },
            [&] { SetWindowLong(dice.window(), GWW_HWNDPARENT, dice.window()); },
            [&] { SetWindowLong(dice.window(), GWL_STYLE, dice.style()); },
            [&] { SetWindowLong(dice.window(), dice.number(12), dice.place()); },
            [&] { EnableWindow(dice.window(), dice.number(1)); },
            [&] { SetActiveWindow(dice.window()); },
            [&] { SetFocus(dice.window()); },
            [&] { SetCapture(dice.window()); },
            [&] { ReleaseCapture(); },
            [&] { LockWindowUpdate(dice.window()); },
            [&] { SendMessage(dice.window(), WM_SETREDRAW, dice.number(1)); },
            [&] { InvalidateRect(dice.window(), dice.rect(), dice.number(1)); },
            [&] { InvalidateRgn(dice.window(), Region(static_cast<uint16_t>(dice.number(200)))); },
            [&] { ValidateRect(dice.window(), dice.rect()); },
            [&] { UpdateWindow(dice.window()); },
            [&] { GetUpdateRect(dice.window(), true); },
            [&] { dice.keep(dice.number(1) ? GetDC(dice.window()) : GetWindowDC(dice.window())); },
            [&] { ReleaseDC(dice.window(), dice.context()); },
            [&] { FillRect(dice.context(), dice.rect(), Brush(GetStockObject(GRAY_BRUSH))); },
            [&] {
                PaintData paint;
                // Kept in a variable, because each call of window() draws another one and EndPaint
                // has to get the one that began.
                const Window window = dice.window();
                BeginPaint(window, paint);
                // This may hit the very window that is being painted, or one it lies in. EndPaint
                // must then cope with a handle that went in between.
                DestroyWindow(dice.window());
                EndPaint(window, paint);
            },
            [&] {
                // Half the time or a little more the number is 0, the null bitmap. The others may
                // or may not name a bitmap.
                const Bitmap bitmap(static_cast<uint16_t>(dice.number(1) ? dice.number(100) : 0));
                CreateCaret(dice.window(), bitmap, dice.number(9), dice.number(9));
            },
            [&] { ShowCaret(dice.window()); },
            [&] { HideCaret(dice.window()); },
            [&] {
                SetCaretPos({dice.place(), dice.place()});
            },
            [&] { SetTimer(dice.window(), static_cast<unsigned>(dice.number(3)), 1); },
            [&] { KillTimer(dice.window(), static_cast<unsigned>(dice.number(3))); },
            [&] { PostMessage(dice.window(), WM_USER, dice.number(9)); },
            [&] { SetProp(dice.window(), "name", dice.number(9)), RemoveProp(dice.window(), "name"); },
            [&] { ShowScrollBar(dice.window(), dice.number(4), dice.number(1)); },
            [&] {
                // Bar numbers up to 4 include SB_BOTH and one that names nothing. The two ends
                // come in any order, so reversed ranges occur.
                SetScrollRange(dice.window(), dice.number(4), dice.place(), dice.place(), dice.number(1));
            },
            [&] { SetScrollPos(dice.window(), dice.number(4), dice.place(), dice.number(1)); },
            [&] {
                // The later steps run even if the clipboard could not be opened, so they are also
                // tried without owning it.
                OpenClipboard(dice.window()), EmptyClipboard(), SetClipboardData(CF_TEXT, 5),
                    CloseClipboard();
            },
            [&] { SetWindowText(dice.window(), "y"), GetWindowText(dice.window()); },
            [&] {
                // GetWindow knows 0 to 5, and 6 has to end in its default case.
                for (const unsigned relation : {0u, 1u, 2u, 3u, 4u, 5u, 6u})
                    GetWindow(dice.window(), relation);
                // Two different windows are drawn for the questions about pairs, and at times the
                // same one twice.
                GetParent(dice.window()), GetLastActivePopup(dice.window()),
                    IsChild(dice.window(), dice.window());
                // Offsets from 0 down to -40 meet the numbered class values as well as the gaps
                // between them.
                GetClassLong(dice.window(), -dice.number(40)), GetClassName(dice.window());
                MapWindowPoints(dice.window(), dice.window(), dice.rect());
            },
            [&] {
                const Point point{dice.place(), dice.place()};
                // Buttons run from -1 to 3 and are drawn anew for the release, so a press may stay
                // without its release and a release may come alone.
                takeInput({.kind = InputEvent::press, .point = point, .button = dice.number(4) - 1});
                takeInput({.kind = InputEvent::release, .point = point, .button = dice.number(4) - 1});
            },
            [&] {
                // Letters from A to U. No release follows here, so keys count as held and repeat.
                takeInput({.kind = InputEvent::keyDown, .key = static_cast<uint16_t>('A' + dice.number(20))});
            },
            [&] {
                SetCursorPos({dice.place(), dice.place()});
            },
            [&] { SetWindowsHookEx(dice.number(9), HookProcedure(), {}, {}), UnhookWindowsHookEx(Hook(7)); },
            [&] { advance(1); },
        };
        // The draw is over the size of the list, so a new entry takes part without further
        // changes.
        for (int step = 0; step < 3000; ++step) {
            calls[static_cast<size_t>(dice.number(static_cast<int>(calls.size()) - 1))]();
            // Messages pile up for 20 steps and are then worked off, 150 times in a round. Thus
            // many of them reach windows that have changed or gone since.
            if (step % 20) continue;
            // A hundred timers never leave the queue empty. And modal loops of frames would wait for input.
            Message message;
            for (int i = 0; i < 200 && PeekMessage(message, {}, 0, 0, PM_REMOVE); ++i)
                if (message.number < WM_NCMOUSEMOVE || message.number > WM_NCMBUTTONDBLCLK)
                    DispatchMessage(message);
        }
        // The quit has to be posted from within the other task, as it goes to the queue of the
        // task that runs.
        runInTask(other, [] { PostQuitMessage(0); });
        runUntilIdle();
        // A task still alive would go on using `dice` after its end.
        EXPECT_FALSE(IsTask(other));
        while (const Window window = GetWindow({}, GW_CHILD)) ASSERT_TRUE(DestroyWindow(window));
        // A random call may have left a lock, which would reach into the next round.
        LockWindowUpdate({});
        // With all windows destroyed, a handle that is still active, focused or capturing would be
        // a stale one.
        EXPECT_FALSE(GetActiveWindow());
        EXPECT_FALSE(GetFocus());
        EXPECT_FALSE(GetCapture());
        // A record that outlived its window is reported by its number, which helps to find the
        // call that made it.
        tree().windows.forEach(
            [](uint16_t number, WindowRecord &) { ADD_FAILURE() << number << " is left"; });
    }
}

} // namespace
} // namespace platform
