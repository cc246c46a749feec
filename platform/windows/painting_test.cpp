/*
 * Checks what windows, contexts, the caret and a carried picture leave on the screen. A typical
 * test shows a few windows, settles until nothing waits to be painted, changes one thing and looks
 * at damage, visible area or pixels. Damage has to be looked at before settling again, since
 * painting takes it away. Windows are filled with a colour outside of WM_PAINT to tell pixels that
 * were kept from those painted anew.
 */
#include "platform/bitmaps.h"
#include "platform/clock.h"
#include "platform/drawing.h"
#include "platform/hooks.h"
#include "platform/input.h"
#include "platform/metrics.h"
#include "platform/surface.h"
#include "platform/windows/tree.h"
#include "platform/windows/window_test_fixture.h"

namespace platform {
namespace {

class PaintingTest : public WindowTest {
protected:
    // What waits to be painted, on the screen.
    static Boxes damage(Window window) {
        WindowRecord &record = *findWindow(window);
        // What is hidden goes first, as it would before painting; this changes the window's
        // record.
        dropHiddenDamage(record);
        Boxes boxes = record.damage;
        // From the client's corner to the screen, so that tests can compare it with places of
        // windows.
        boxes.move(record.client.left, record.client.top);
        return boxes;
    }
    static Boxes area(Window window) { return visibleArea(*findWindow(window)); }
    // Reads the surface without converting, which fits a screen whose bounds begin at 0, 0.
    static uint32_t pixel(int x, int y) { return screenSurface().pixel(x, y); }
    // Draws past WM_PAINT: the damage stays as it is, and the colour remains until the window is
    // painted again.
    static void fill(Window window, const Rect &rect, ColorRef colour) {
        const DeviceContext context = GetDC(window);
        const Brush brush = CreateSolidBrush(colour);
        FillRect(context, rect, brush);
        DeleteObject(brush);
        ReleaseDC(window, context);
    }
};

// As pixels, with red in the highest byte; a ColorRef has it in the lowest, so the two must not be
// mixed.
constexpr uint32_t white = 0xFFFFFF, gray = 0xC0C0C0, red = 0xFF0000;

TEST_F(PaintingTest, WindowsInFrontCoverThoseBehind) {
    const Window back = popup("back", {0, 0, 100, 100}), front = popup("front", {50, 50, 150, 150});
    // An L remains: the lower right quarter lies under the other window.
    EXPECT_EQ(area(back), Boxes({0, 0, 100, 100}) - Boxes({50, 50, 100, 100}));
    settle();

    // Only what comes to light is damage.
    MoveWindow(front, 60, 50, 100, 100, true);
    // The front window leaves columns 50 to 60, and the one behind ends at row 100.
    EXPECT_EQ(damage(back), Boxes({50, 50, 60, 100}));
    EXPECT_EQ(damage(front), Boxes()) << "a moved window keeps its pixels";
    EXPECT_EQ(pixel(60, 149), white);
    EXPECT_EQ(pixel(55, 120), gray) << "the background of the screen is painted at once";
    settle();

    BringWindowToTop(back);
    // The part that the other window covered, which now begins at column 60.
    EXPECT_EQ(damage(back), Boxes({60, 50, 100, 100}));
    EXPECT_EQ(damage(front), Boxes());
    settle();
    DestroyWindow(back);
    // The same part as before, now missing from the other window.
    EXPECT_EQ(damage(front), Boxes({60, 50, 100, 100}));
}

TEST_F(PaintingTest, WindowsBehindPaintWhatIsToShowThrough) {
    popup("back", {0, 0, 100, 100});
    const Window front = popup("front", {50, 50, 150, 150});
    settle();
    fill(front, {0, 0, 100, 100}, RGB(255, 0, 0));
    // The strip counts from the window's corner, so on the screen it is 50, 50 to 150, 60. The
    // window behind reaches to column 100; right of that lies the screen.
    PaintBelow(front, {0, 0, 100, 10});
    EXPECT_EQ(pixel(60, 55), white) << "the window behind";
    EXPECT_EQ(pixel(120, 55), gray) << "the screen";
    // Row 65 is below the strip and keeps its colour.
    EXPECT_EQ(pixel(60, 65), red);
    // The window covers the strip again but is not asked to paint it; that is left to whoever
    // called PaintBelow.
    EXPECT_EQ(damage(front), Boxes());
    EXPECT_EQ(area(front), Boxes({50, 50, 150, 150}));
}

TEST_F(PaintingTest, ChildrenAreCutOutOnlyWhereTheStylesSaySo) {
    struct Case {
        uint32_t parentStyle, childStyle;
        Boxes parentDamage, backDamage;
    };
    // The two children overlap from 30, 30 to 40, 40. Among children the one made first lies in
    // front.
    const Boxes all({0, 0, 100, 100}), front({10, 10, 40, 40}), back({30, 30, 60, 60});
    // Plain styles damage the parent and the whole child, overlap included. WS_CLIPCHILDREN cuts
    // both children out of the parent and leaves them undamaged. WS_CLIPSIBLINGS cuts the overlap
    // out of the child behind.
    const Case cases[] = {
        {0, 0, all, back},
        {WS_CLIPCHILDREN, 0, all - front - back, Boxes()},
        {0, WS_CLIPSIBLINGS, all, back - front},
    };
    for (const Case &expected : cases) {
        const Window parent = popup("parent", {0, 0, 100, 100}, WS_VISIBLE | expected.parentStyle);
        make("front", WS_CHILD | WS_VISIBLE, {10, 10, 40, 40}, parent);
        const Window child =
            make("back", WS_CHILD | WS_VISIBLE | expected.childStyle, {30, 30, 60, 60}, parent);
        settle();
        InvalidateRect(parent);
        EXPECT_EQ(damage(parent), expected.parentDamage);
        EXPECT_EQ(damage(child), expected.backDamage);
        DestroyWindow(parent);
    }
}

TEST_F(PaintingTest, ManyInvalidationsBecomeOnePainting) {
    const Window back = popup("back", {0, 0, 100, 100}), front = popup("front", {50, 0, 150, 100});
    make("one", WS_CHILD | WS_VISIBLE, {0, 0, 20, 20}, front);
    make("two", WS_CHILD | WS_VISIBLE, {30, 0, 50, 20}, front);
    settle();
    MessageLog log;
    InvalidateRect(back, Rect{0, 0, 10, 10}, false);
    // Columns from 50 on are hidden, which leaves 5, 5 to 50, 20; together with the first part the
    // bounds are 0, 0 to 50, 20.
    InvalidateRect(back, Rect{5, 5, 60, 20}, false); // a part of it is hidden
    InvalidateRect(front);
    // The wish to erase goes with the hidden part, which is why the story has no WM_ERASEBKGND for
    // the window behind.
    InvalidateRect(back, Rect{60, 60, 70, 70}); // all of it is hidden
    EXPECT_EQ(GetUpdateRect(back), (Rect{0, 0, 50, 20}));
    settle();
    // A window comes before its children, and both before the windows behind them.
    EXPECT_EQ(story(log), "front WM_PAINT, front WM_ERASEBKGND, one WM_PAINT, one WM_ERASEBKGND, "
                          "two WM_PAINT, two WM_ERASEBKGND, back WM_PAINT");

    // It comes until somebody has painted, or said that there is nothing to do.
    Message message;
    InvalidateRect(back);
    for (int i = 0; i < 3; ++i) {
        // PM_REMOVE does not help here: WM_PAINT is made from the damage whenever it is asked for,
        // and nobody calls BeginPaint.
        ASSERT_TRUE(PeekMessage(message, {}, 0, 0, PM_REMOVE));
        EXPECT_EQ(message.number, WM_PAINT);
    }
    ValidateRect(back);
    EXPECT_FALSE(PeekMessage(message, {}, 0, 0, PM_REMOVE));
}

TEST_F(PaintingTest, APainterMayTouchOnlyTheDamage) {
    // Static, because the procedure is a lambda without captures and reaches them in no other way.
    static Window painted;
    static PaintData paint;
    RegisterClass(
        {.name = "painter", .procedure = [](Window window, unsigned message, WParam w, LParam l) -> LResult {
             // Says that nothing has been erased, which BeginPaint passes on in paint.erase.
             if (message == WM_ERASEBKGND) return 0;
             if (message != WM_PAINT) return DefWindowProc(window, message, w, l);
             const Brush brush = CreateSolidBrush(RGB(0xFF, 0, 0));
             // Asks for the whole client area; the context lets just the damage through.
             FillRect(BeginPaint(window, paint), GetClientRect(window), brush);
             DeleteObject(brush);
             EndPaint(window, paint);
             return 0;
         }});
    painted = make("painted", WS_POPUP | WS_VISIBLE, {0, 0, 100, 100}, {}, "painter");
    // Takes away the first painting, so that the red comes from the two squares alone.
    ValidateRect(painted);
    fill(painted, {0, 0, 100, 100}, RGB(0xFF, 0xFF, 0xFF));
    InvalidateRect(painted, Rect{10, 10, 20, 20}, true);
    // Not wanting to erase here does not take back the wish of the line before.
    InvalidateRect(painted, Rect{30, 30, 40, 40}, false);
    UpdateWindow(painted);
    EXPECT_EQ(paint.rect, (Rect{10, 10, 40, 40}));
    EXPECT_TRUE(paint.erase) << "the procedure has not erased";
    // 20, 20 and 35, 15 lie within the bounds but in neither square, so they stay white.
    for (const auto &[x, y, colour] :
         {std::tuple{10, 10, red}, {39, 39, red}, {20, 20, white}, {35, 15, white}})
        EXPECT_EQ(pixel(x, y), colour) << x << ' ' << y;
}

TEST_F(PaintingTest, AHeldContextFollowsItsWindow) {
    const Window window = popup("window", {0, 0, 50, 50});
    settle();
    const DeviceContext context = GetDC(window);
    // The cover comes after the context was opened, so the context has to learn of it while it is
    // held.
    const Window cover = popup("cover", {25, 0, 75, 50});
    settle();
    FillRect(context, {0, 0, 50, 50}, Brush(GetStockObject(BLACK_BRUSH)));
    EXPECT_EQ(pixel(24, 0), 0u);
    EXPECT_EQ(pixel(25, 0), white) << "it is covered there";
    DestroyWindow(cover);
    MoveWindow(window, 100, 100, 50, 50, true);
    settle();
    // Still from the client's corner, which is now at 100, 100.
    FillRect(context, {0, 0, 10, 10}, Brush(GetStockObject(BLACK_BRUSH)));
    EXPECT_EQ(pixel(100, 100), 0u);
    DestroyWindow(window);
    // The context was closed together with its window, so neither drawing nor releasing works any
    // more.
    EXPECT_FALSE(FillRect(context, {0, 0, 10, 10}, Brush(GetStockObject(WHITE_BRUSH))));
    EXPECT_FALSE(ReleaseDC(window, context));
}

TEST_F(PaintingTest, ANewSizeDamagesWhatWasNotThere) {
    // CS_HREDRAW asks for a whole new painting when the width changes, but not when the height
    // does.
    RegisterClass({.name = "whole", .procedure = DefWindowProc, .style = CS_HREDRAW});
    const Window plain = popup("plain", {0, 0, 50, 50});
    const Window whole = make("whole", WS_POPUP | WS_VISIBLE, {100, 0, 150, 50}, {}, "whole");
    struct Case {
        Window window;
        Size size;
        Boxes damage;
    };
    // The cases build on each other, each starting from the size that the one before has left.
    // Growing from 50 to 60 columns damages the 10 new ones, and shrinking damages nothing. With
    // CS_HREDRAW a new height adds 10 rows, while a new width damages all.
    const Case cases[] = {
        {plain, {60, 50}, Boxes({50, 0, 60, 50})},
        {plain, {60, 40}, Boxes()},
        {whole, {50, 60}, Boxes({100, 50, 150, 60})},
        {whole, {60, 60}, Boxes({100, 0, 160, 60})},
    };
    for (const Case &expected : cases) {
        settle();
        SetWindowPos(expected.window, {}, 0, 0, expected.size.width, expected.size.height,
                     SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
        EXPECT_EQ(damage(expected.window), expected.damage)
            << expected.size.width << ' ' << expected.size.height;
    }
}

TEST_F(PaintingTest, AChildThatMovesToWhereItsParentStillPaintsIsPaintedAfterIt) {
    constexpr uint32_t shown = WS_CHILD | WS_VISIBLE;
    // A background may be the index of a system colour plus one; this one is black, so the mark
    // shows as 0.
    RegisterClass({.name = "mark", .procedure = DefWindowProc, .background = Brush(COLOR_WINDOWTEXT + 1)});
    // With WS_CLIPCHILDREN and without, since the damage is divided differently between parent and
    // child.
    for (const uint32_t style : {0u, WS_CLIPCHILDREN}) {
        const Window frame = popup("frame", {0, 0, 400, 100}, WS_VISIBLE | style);
        const Window bar = make("bar", shown | style, {0, 0, 200, 20}, frame);
        const Window mark = make("mark", shown, {180, 0, 200, 20}, bar, "mark");
        settle();
        MoveWindow(bar, 0, 0, 300, 20, true); // a bar lays itself out as it grows
        // The bar has yet to paint columns 200 to 300, and the mark now lies in them. If the bar
        // were painted last, it would wipe out the mark.
        MoveWindow(mark, 280, 0, 20, 20, true);
        settle();
        EXPECT_EQ(pixel(290, 10), 0u);

        // To the place that another one has just left.
        const Window other = make("other", shown, {0, 50, 20, 70}, frame);
        const Window late = make("late", shown, {100, 50, 120, 70}, frame, "mark");
        settle();
        DestroyWindow(other);
        // The frame still has to paint what the destroyed window left, at the very place where
        // this one arrives.
        MoveWindow(late, 0, 50, 20, 20, true);
        settle();
        EXPECT_EQ(pixel(10, 60), 0u);
        DestroyWindow(frame);
    }
}

TEST_F(PaintingTest, AChildThatPaintsItselfBeforeItsParentIsPaintedAgain) {
    const Window parent = popup("parent", {0, 0, 100, 100}),
                 child = make("child", WS_CHILD | WS_VISIBLE, {10, 10, 40, 40}, parent);
    settle();
    InvalidateRect(parent);
    // Paints the child alone; its parent's damage stays.
    UpdateWindow(child);
    EXPECT_EQ(damage(child), Boxes());
    PaintData paint;
    // The parent has no WS_CLIPCHILDREN, so it may paint over the child, and BeginPaint damages
    // the child once more.
    BeginPaint(parent, paint);
    EndPaint(parent, paint);
    EXPECT_EQ(damage(child), Boxes({10, 10, 40, 40}));
}

TEST_F(PaintingTest, SavedPixelsComeBackUnlessTheyHaveChanged) {
    // CS_SAVEBITS keeps the pixels below a window and puts them back when it goes. Brush 1 is the
    // system colour 0, the gray of scroll bars.
    RegisterClass(
        {.name = "saving", .procedure = DefWindowProc, .style = CS_SAVEBITS, .background = Brush(1)});
    const Window below = popup("below", {0, 0, 100, 100});
    settle();
    // Red is found nowhere in the window's own painting, so seeing it again proves that pixels
    // were put back.
    fill(below, {20, 20, 30, 30}, RGB(0xFF, 0, 0));
    for (const bool changed : {false, true}) {
        // Reaches past the window below, so the saved pixels also contain some of the screen.
        const Window menu = make("menu", WS_POPUP | WS_VISIBLE, {10, 10, 110, 50}, {}, "saving");
        settle();
        EXPECT_EQ(pixel(25, 25), gray);
        // Damage under the menu spoils what it has saved, although nothing of it can be seen yet.
        if (changed) InvalidateRect(below, Rect{0, 0, 100, 100}, false);
        DestroyWindow(menu);
        // Spoiled pixels are not put back: the menu's gray stays until the window below has
        // painted.
        EXPECT_EQ(pixel(25, 25), changed ? gray : red);
        EXPECT_EQ(pixel(105, 45), gray);
        EXPECT_EQ(damage(below), changed ? Boxes({0, 0, 100, 100}) : Boxes());
    }
}

TEST_F(PaintingTest, AWindowSavesNothingThatWaitsToBePainted) {
    RegisterClass(
        {.name = "saving", .procedure = DefWindowProc, .style = CS_SAVEBITS, .background = Brush(1)});
    popup("below", {0, 0, 100, 100});
    settle();
    const Window first = make("first", WS_POPUP | WS_VISIBLE, {10, 10, 60, 60}, {}, "saving");
    settle();
    // The next window in order is the one below. Damaging it spoils the saved pixels, so the first
    // window leaves damage when it goes.
    InvalidateRect(GetWindow(first, GW_HWNDNEXT));
    settle();
    DestroyWindow(first); // what it leaves is still to be painted when the next one comes
    // Its place still shows the gray of the first window. If that were saved, it would come back
    // at the end instead of white.
    const Window second = make("second", WS_POPUP | WS_VISIBLE, {10, 10, 60, 60}, {}, "saving");
    settle();
    DestroyWindow(second);
    settle();
    EXPECT_EQ(pixel(25, 25), white);
}

TEST_F(PaintingTest, PaintingCanBeHeldBack) {
    const Window parent = popup("parent", {0, 0, 100, 100});
    const Window child = make("child", WS_CHILD | WS_VISIBLE, {0, 0, 50, 50}, parent);
    settle();

    // Here drawing and damage are simply lost until redrawing is on again; a lock, further down,
    // remembers both.
    SendMessage(parent, WM_SETREDRAW, false);
    fill(child, {0, 0, 50, 50}, RGB(0xFF, 0, 0));
    InvalidateRect(child);
    SendMessage(parent, WM_SETREDRAW, true);
    EXPECT_EQ(pixel(0, 0), white);
    EXPECT_EQ(damage(child), Boxes()) << "no damage is kept meanwhile";

    EXPECT_TRUE(LockWindowUpdate(parent));
    // There can be one locked window at a time.
    EXPECT_FALSE(LockWindowUpdate(child));
    // Nothing appears, but the place is noted as missed.
    fill(child, {0, 0, 50, 50}, RGB(0xFF, 0, 0));
    InvalidateRect(parent, Rect{60, 60, 70, 70});
    MessageLog log;
    settle();
    // Not even the damage of the line above leads to a message while the lock lasts.
    EXPECT_EQ(story(log), "");
    EXPECT_TRUE(LockWindowUpdate({}));
    EXPECT_EQ(damage(child), Boxes({0, 0, 50, 50})) << "who has drawn for nothing draws again";
    // The parent gets the missed place too, besides its own damage that was kept.
    EXPECT_EQ(damage(parent), Boxes({0, 0, 50, 50}) | Boxes({60, 60, 70, 70}));
    settle();
    EXPECT_NE(story(log), "");
}

TEST_F(PaintingTest, TheCaretStepsAside) {
    const Window window = popup("window", {0, 0, 50, 50});
    settle();
    CreateCaret(window, {}, 2, 10);
    SetCaretPos({5, 5});
    EXPECT_EQ(pixel(5, 5), white) << "a new caret is hidden";
    ShowCaret(window);
    // The caret inverts what lies below it, so white becomes 0. It is 2 wide and covers columns 5
    // and 6.
    EXPECT_EQ(pixel(5, 5), 0u);
    EXPECT_EQ(pixel(7, 5), white);
    fill(window, {0, 0, 50, 50}, RGB(0xFF, 0, 0));
    // The caret went away for the drawing and came back inverting the new colour, so it is not red
    // itself.
    EXPECT_EQ(pixel(5, 5), ~red & 0xFFFFFF);
    EXPECT_EQ(pixel(4, 5), red);
    MoveWindow(window, 10, 0, 50, 50, true);
    // It moved along by 10 columns with its window.
    EXPECT_EQ(pixel(15, 5), ~red & 0xFFFFFF);
    EXPECT_EQ(pixel(16, 20), red) << "no trace of it is left";
    HideCaret(window);
    EXPECT_EQ(pixel(15, 5), red);
    ShowCaret(window);
    const Window cover = popup("cover", {10, 0, 30, 30});
    settle();
    // The caret must not show through a window that covers it.
    EXPECT_EQ(pixel(15, 5), white);
    DestroyWindow(cover);
    settle();
    // It returns when its place can be seen again, without another ShowCaret.
    EXPECT_EQ(pixel(15, 5), 0u);
    DestroyWindow(window);
    settle();
    // Without its window there is no caret, and no inverted pixels stay on the screen.
    EXPECT_EQ(pixel(15, 5), gray);
}

TEST_F(PaintingTest, NoCopyOfTheScreenHasTheCaretInIt) {
    const Window window = popup("window", {0, 0, 50, 50});
    settle();
    CreateCaret(window, {}, 2, 10);
    ShowCaret(window);

    const DeviceContext context = GetDC(window), memory = CreateCompatibleDC(context);
    const Bitmap copy = CreateCompatibleBitmap(context, 20, 20);
    SelectObject(memory, copy);
    BitBlt(memory, 0, 0, 20, 20, context, 0, 0, SRCCOPY);
    // The caret stands at 0, 0, so the screen has 0 there; the copy has what lies below it.
    EXPECT_EQ(GetPixel(memory, 0, 0), white);
    ReleaseDC(window, context);
}

// A red square of 10 x 10 pixels whose left half shows what lies below.
bool carrySquare(Point screen) {
    const DeviceContext display = GetDC({}), memory = CreateCompatibleDC(display);
    const Bitmap picture = CreateCompatibleBitmap(display, 10, 10);
    // A row has 10 bits, padded to 2 bytes, which makes 20 bytes for 10 rows.
    std::vector<std::byte> halves(20);
    // The five upper bits stand for the five left pixels, which show what lies below. The second
    // byte of a row stays 0.
    for (size_t row = 0; row < halves.size(); row += 2) halves[row] = std::byte{0xF8};
    const Bitmap mask = CreateBitmap(10, 10, 1, 1, halves);
    SelectObject(memory, picture);
    const Brush brush = CreateSolidBrush(RGB(0xFF, 0, 0));
    FillRect(memory, {5, 0, 10, 10}, brush);
    ReleaseDC({}, display);
    const bool isCarried = carryPicture(picture, mask, screen);
    // The context goes first, since a bitmap cannot be deleted while it is selected. The carried
    // picture has to do without all of these, as it is moved later on.
    DeleteDC(memory);
    DeleteObject(picture);
    DeleteObject(mask);
    DeleteObject(brush);
    return isCarried;
}

TEST_F(PaintingTest, ACarriedPictureStepsAside) {
    const Window window = popup("window", {0, 0, 50, 50});
    settle();
    CreateCaret(window, {}, 2, 10);
    // In the right half of the picture, where it hides what lies below.
    SetCaretPos({8, 0});
    ShowCaret(window);
    ASSERT_TRUE(carrySquare({0, 0}));
    EXPECT_EQ(pixel(4, 5), white);
    EXPECT_EQ(pixel(5, 5), red);
    EXPECT_EQ(pixel(8, 5), red) << "it lies over the caret";
    HideCaret(window);
    // The red half now covers columns 8 to 13 from row 3 on, so 8, 2 is free again.
    moveCarriedPicture({3, 3});
    EXPECT_EQ(damage(window), Boxes()) << "nobody paints because it moves";
    EXPECT_EQ(pixel(5, 2), white);
    EXPECT_EQ(pixel(8, 2), white);
    EXPECT_EQ(pixel(8, 5), red);

    fill(window, {0, 0, 50, 50}, RGB(0, 0, 0xFF));
    // Column 7 is in the left half, which has to follow what is drawn below it.
    EXPECT_EQ(pixel(7, 5), 0xFFu) << "what is drawn below it shows";
    EXPECT_EQ(pixel(8, 5), red);
    MoveWindow(window, 100, 0, 50, 50, true);
    EXPECT_EQ(pixel(8, 5), red);
    // These pixels came from 8, 5, where the picture lay; it must not be copied with the window.
    EXPECT_EQ(pixel(108, 5), 0xFFu) << "the window leaves it behind";
    // The red half now covers columns -1 to 4 and ends at row 4, so 3, 3 is its last pixel on the
    // screen.
    moveCarriedPicture({-6, -6}); // most of it lies outside of the screen
    EXPECT_EQ(pixel(3, 3), red);
    dropCarriedPicture();
    // The window has moved away, so the screen's background comes back.
    EXPECT_EQ(pixel(3, 3), gray);
    // Without a picture there is nothing to carry.
    EXPECT_FALSE(carryPicture({}, {}, {}));
}

TEST_F(PaintingTest, TheCaretBlinksWhileItsTaskWaits) {
    const Window window = popup("window", {0, 0, 50, 50});
    settle();
    CreateCaret(window, {}, 2, 10);
    ShowCaret(window);
    // Waiting moves the clock on at once, so the test does not take the real time.
    setClockJumps(true);
    Message message;
    SetTimer(window, 1, 600);
    // The first look, at 600, finds the steady caret. Blinking starts there, and the next two
    // looks find it hidden and shown.
    for (const uint32_t expected : {0u, white, 0u}) {
        // The task waits in GetMessage, and that is where the caret blinks. Other messages are
        // taken and dropped.
        do GetMessage(message);
        while (message.number != WM_TIMER);
        EXPECT_EQ(pixel(0, 0), expected) << GetTickCount();
        if (GetTickCount() == 600) setCaretBlink(true); // a headless machine keeps it steady
    }
}

} // namespace
} // namespace platform
