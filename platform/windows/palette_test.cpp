// Windows that share the 256 colours of a palette display.
#include "platform/drawing.h"
#include "platform/drawing/display_palette.h"
#include "platform/windows/window_test_fixture.h"

#include <algorithm>
#include <climits>

namespace platform {
namespace {

// Windows of one row that show the colours of their own palettes.
struct Stripes {
    struct Painted {
        std::vector<ColorRef> colours;
        Palette palette;
    };
    std::map<Window, Painted> windows;
    int depth = 0, deepest = 0; // of the messages about palettes
};

int realise(Window window, bool update) {
    const DeviceContext context = GetDC(window);
    const Palette old = SelectPalette(context, shared<Stripes>().windows[window].palette, false);
    const int changed = RealizePalette(context);
    if (update) UpdateColors(context);
    SelectPalette(context, old, false);
    ReleaseDC(window, context);
    return changed;
}

void paint(Window window) {
    PaintData data;
    const DeviceContext context = BeginPaint(window, data);
    const Stripes::Painted &painted = shared<Stripes>().windows[window];
    const Palette old = SelectPalette(context, painted.palette, false);
    RealizePalette(context);
    for (int i = 0; i < static_cast<int>(painted.colours.size()); ++i)
        SetPixel(context, i, 0, PALETTEINDEX(i));
    SelectPalette(context, old, false);
    UpdateColors(context); // has nothing to do after painting
    EndPaint(window, data);
}

LResult showStripes(Window window, unsigned message, WParam wParam, LParam lParam) {
    Stripes &stripes = shared<Stripes>();
    if (message == WM_PAINT) paint(window);
    if (message != WM_QUERYNEWPALETTE && message != WM_PALETTECHANGED)
        return message == WM_PAINT ? 0 : DefWindowProc(window, message, wParam, lParam);
    stripes.deepest = std::max(stripes.deepest, ++stripes.depth);
    if (message == WM_QUERYNEWPALETTE) {
        if (realise(window, false)) InvalidateRect(window);
    } else if (Window(static_cast<uint16_t>(wParam)) != window) {
        realise(window, true);
    }
    --stripes.depth;
    return 1;
}

class PaletteTest : public WindowTest {
protected:
    static MachineOptions withPalette() {
        MachineOptions options = testOptions();
        options.format = ScreenFormat::palette;
        return options;
    }
    PaletteTest() : WindowTest(withPalette()) {
        RegisterClass({.name = "stripes", .procedure = showStripes});
    }

    Window striped(const char *name, int top, int count, int green) {
        std::vector<PALETTEENTRY> entries;
        Stripes::Painted painted;
        for (int i = 0; i < count; ++i) {
            entries.push_back({static_cast<uint8_t>(i), static_cast<uint8_t>(green)});
            painted.colours.push_back(RGB(i, green, 0));
        }
        painted.palette = CreatePalette(entries);
        const Window window = make(name, WS_POPUP, {0, top, count, top + 1}, {}, "stripes");
        shared<Stripes>().windows[window] = painted;
        ShowWindow(window, SW_SHOW);
        settle();
        return window;
    }

    // The greatest distance between a colour and what the window shows for it.
    static int worst(Window window) {
        const DeviceContext context = GetDC(window);
        int worst = 0, x = 0;
        for (const ColorRef colour : shared<Stripes>().windows[window].colours)
            worst = std::max(worst, colourDistance(GetPixel(context, x++, 0), colour));
        ReleaseDC(window, context);
        return worst;
    }
};

TEST_F(PaletteTest, TheActiveWindowBringsItsColours) {
    const Window a = popup("a", {0, 0, 9, 9}), b = popup("b", {0, 0, 9, 9});
    MessageLog log;
    SetActiveWindow(a);
    EXPECT_NE(story(log).find("a WM_QUERYNEWPALETTE, a WM_NCACTIVATE 1"), std::string::npos) << story(log);
    log.clear();
    const DeviceContext context = GetDC(a);
    const PALETTEENTRY colours[] = {{10, 20, 30}, {40, 50, 60}};
    const Palette palette = CreatePalette(colours);
    SelectPalette(context, palette, false);
    EXPECT_EQ(RealizePalette(context), 2);
    EXPECT_EQ(story(log), "a WM_PALETTECHANGED, b WM_PALETTECHANGED");
    EXPECT_EQ(RealizePalette(context), 0);
    ReleaseDC(a, context);
    DestroyWindow(b);
}

TEST_F(PaletteTest, TwoWindowsWithManyColoursComeToTerms) {
    const Window a = striped("a", 0, 200, 1), b = striped("b", 1, 200, 128);
    for (const Window front : {a, b, a}) {
        SetActiveWindow(front);
        settle();
        EXPECT_EQ(worst(front), 0);
    }
    EXPECT_LT(shared<Stripes>().deepest, 5);
}

TEST_F(PaletteTest, PixelsFollowTheirColours) {
    const Window a = striped("a", 0, 100, 1), b = striped("b", 1, 100, 128);
    EXPECT_EQ(worst(a) + worst(b), 0) << "there is room for both";

    const Window c = striped("c", 2, 230, 255);
    EXPECT_EQ(worst(c), 0);
    const DeviceContext context = GetDC(a);
    PALETTEENTRY shown[256];
    GetSystemPaletteEntries(context, 0, shown);
    for (int x = 0; x < 100; ++x) {
        const ColorRef colour = RGB(x, 1, 0);
        int nearest = INT_MAX;
        for (const PALETTEENTRY &entry : shown)
            nearest =
                std::min(nearest, colourDistance(RGB(entry.peRed, entry.peGreen, entry.peBlue), colour));
        EXPECT_EQ(colourDistance(GetPixel(context, x, 0), colour), nearest) << x;
    }
    ReleaseDC(a, context);
}

TEST_F(PaletteTest, AContextInMemoryTakesNoColoursFromWindows) {
    const Window a = striped("a", 0, 200, 1);
    const DeviceContext memory = CreateCompatibleDC();
    std::vector<PALETTEENTRY> entries;
    for (int i = 0; i < 200; ++i) entries.push_back({static_cast<uint8_t>(i), 77, 77});
    SelectPalette(memory, CreatePalette(entries), false);
    EXPECT_EQ(RealizePalette(memory), 36) << "only what is free";
    EXPECT_EQ(worst(a), 0);
}

} // namespace
} // namespace platform
