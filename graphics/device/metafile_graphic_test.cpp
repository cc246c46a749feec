/*
 * Opens metafiles by script commands and compares the answers and the pixels on the display with
 * what was drawn. The fixture records one small metafile, and the tests write it to the machine's
 * folder as it is, behind a header of their choice, or with damaged bytes. A second fixture runs
 * the same drawing on a display with a palette. Each graphic is opened under the alias "it", so a
 * test that opens several closes each before the next.
 */
#include "graphics/device/display_test_fixture.h"
#include "platform/bitmaps.h"
#include "platform/fonts.h"
#include "platform/metafiles.h"

#include <fstream>
#include <iterator>
#include <random>

namespace graphics {
namespace {

constexpr ColorRef green = RGB(20, 180, 60), brown = RGB(120, 80, 10); // no fixed colours of any display

class MetafileWindows : public Display {
protected:
    explicit MetafileWindows(MachineOptions options = testOptions()) : Display(std::move(options)) {}

    // 100 units wide and high: green, but for the right half of its lower half, with a thin frame, a word,
    // and a red picture at (10, 10) of 20 x 20.
    std::string drawing() {
        const DeviceContext context = CreateMetaFile("C:\\drawn.wmf");
        const PALETTEENTRY colours[] = {{20, 180, 60}, {120, 80, 10}};
        const Palette palette = CreatePalette(colours);
        SelectPalette(context, palette, false);
        RealizePalette(context);
        // The brushes name places in the selected palette and not colours: 0 is green and 1 is
        // brown. So the drawing comes out right only if the palette is recorded and used as well.
        const Brush brushes[] = {CreateSolidBrush(PALETTEINDEX(0)), CreateSolidBrush(PALETTEINDEX(1))};
        SelectObject(context, brushes[0]);
        Rectangle(context, 0, 0, 100, 100);
        TextOut(context, 10, 60, "Word");
        const BITMAPINFOHEADER header{.biWidth = 1, .biHeight = 1, .biBitCount = 24};
        // One pixel in the order blue, green, red, and a fourth byte because rows of a bitmap are
        // filled up to four bytes.
        constexpr std::byte bits[] = {std::byte{0}, std::byte{0}, std::byte{255}, std::byte{0}};
        StretchDIBits(context, 10, 10, 20, 20, 0, 0, 1, 1, bits, std::as_bytes(std::span(&header, 1)),
                      DIB_RGB_COLORS, SRCCOPY);
        // The brown fill below is asked for everywhere but reaches only 50 to 98, which leaves the
        // frame at the right and bottom as it was.
        IntersectClipRect(context, 50, 50, 99, 99);
        SelectObject(context, brushes[1]);
        PatBlt(context, 0, 0, 100, 100, PATCOPY);
        // Closing completes the file on disk; deleting the handle then leaves that file where it
        // is.
        DeleteMetaFile(CloseMetaFile(context));
        for (const Brush brush : brushes) DeleteObject(brush);
        DeleteObject(palette);
        std::ifstream file(folder() + "/drawn.wmf", std::ios::binary);
        // The name may have been written in capitals, which matters where the host's file system
        // tells them apart.
        if (!file) file.open(folder() + "/DRAWN.WMF", std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    static std::string header(int right, int bottom, int unitsPerInch) {
        const PlaceableHeader header{.right = static_cast<int16_t>(right),
                                     .bottom = static_cast<int16_t>(bottom),
                                     .unitsPerInch = static_cast<uint16_t>(unitsPerInch)};
        // Made with a length, since the header contains zero bytes that would end a plain C
        // string.
        return {reinterpret_cast<const char *>(&header), sizeof header};
    }
    void write(const char *name, const std::string &bytes) {
        std::ofstream(folder() + '/' + name, std::ios::binary) << bytes;
    }
};

// At 1440 units to the inch, 1440 by 720 units are 1 by half an inch, here 96 by 48 pixels. "huge"
// has a sound header, but 30000 inches on each side are too many pixels to render. "longer" has
// two bytes more than its own length field says.
TEST_F(MetafileWindows, AreAsLargeAsTheFileSays) {
    const std::string plain = drawing();
    write("plain.wmf", plain);
    write("placed.wmf", header(1440, 720, 1440) + plain);
    write("empty.wmf", header(0, 720, 1440) + plain);
    write("huge.wmf", header(30000, 30000, 1) + plain);
    write("longer.wmf", plain + "..");
    const std::pair<const char *, const char *> files[] = {{"plain", "100,100"},
                                                           {"placed", "96,48"},
                                                           {"empty", "error 12002"},
                                                           {"huge", "error 10107"},
                                                           {"longer", "error 12002"}};
    for (const auto &[name, extent] : files) {
        // With the type given, the error is that of the metafile reader or of rendering, and no
        // other reader is tried.
        const std::string opened = tell("open " + std::string(name) + ".wmf type Metafile alias it");
        EXPECT_EQ(opened.starts_with("error") ? opened : tell("status it extent"), extent) << name;
        tell("close it");
    }
}

TEST_F(MetafileWindows, AreDrawnAnewAtEachSize) {
    write("plain.wmf", drawing());
    tell("open plain.wmf alias it style popup");
    EXPECT_EQ(tell("where it source"), "0,0,100,100");
    tell("put it destination at 0 0 200 200");
    // Two pixels more than the destination. The picture begins at pixel 1 of the window, so unit
    // 10, doubled to 20, is expected at 21, and unit 50 at 101.
    tell("window it size 202,202");
    tell("window it state show");
    EXPECT_EQ(pixel(1, 100), RGB(0, 0, 0));
    EXPECT_EQ(pixel(2, 100), green) << "the frame is still one pixel wide";
    EXPECT_EQ(pixel(21, 21), red);
    EXPECT_EQ(pixel(60, 60), red);
    EXPECT_EQ(pixel(61, 61), green);
    EXPECT_EQ(pixel(100, 150), green);
    EXPECT_EQ(pixel(101, 150), brown);
    // The source lies inside the brown part and away from the frame, so both corners of the
    // destination must be brown.
    tell("put it source at 50 50 25 25"); // four times as large, and brown all over
    settle();
    EXPECT_EQ(pixel(1, 1), brown);
    EXPECT_EQ(pixel(200, 200), brown);
}

class MetafilesWithPalette : public MetafileWindows {
protected:
    MetafilesWithPalette() : MetafileWindows(withPalette()) {}

    // Static, because it is called for the argument of the base's constructor, before there is an
    // object.
    static MachineOptions withPalette() {
        MachineOptions options = testOptions();
        options.format = ScreenFormat::palette;
        return options;
    }
};

TEST_F(MetafilesWithPalette, ShowInTheirOwnColours) {
    write("plain.wmf", drawing());
    tell("open plain.wmf alias it style popup");
    tell("window it state show");
    settle();
    // The picture has a palette only because drawing it has collected the colours that the
    // metafile selects.
    EXPECT_NE(tell("status it palette"), "0");
    EXPECT_EQ(pixel(40, 20), green);
    EXPECT_EQ(pixel(80, 80), brown);

    // Another program takes all colours of the display, and gives them back.
    const Window other = makeMain();
    std::vector<PALETTEENTRY> reds;
    // The entries differ in their red part, so no two of them can share a place in the display's
    // palette.
    for (int i = 0; i < 236; ++i) reds.push_back({static_cast<uint8_t>(i), 1, 2});
    const Palette palette = CreatePalette(reds);
    const DeviceContext context = GetDC(other);
    // Realizing works on the palette that is selected, so this order is needed.
    SelectPalette(context, palette, false);
    RealizePalette(context);
    ReleaseDC(other, context);
    DestroyWindow(other);
    SetActiveWindow(windowOf("it"));
    settle();
    EXPECT_EQ(pixel(40, 20), green);
    EXPECT_EQ(pixel(80, 80), brown);
}

TEST_F(MetafileWindows, SurviveDamagedRecords) {
    const std::string sound = header(100, 100, 0) + drawing();
    std::ifstream file("tests/pictures/house.wmf", std::ios::binary);
    const std::string house(std::istreambuf_iterator<char>(file), {});
    // A fixed seed: each run damages the same bytes, and a failure can be repeated.
    std::mt19937 random(1);
    int opened = 0;
    for (int i = 0; i < 2'000; ++i) {
        std::string damaged = i % 2 ? sound : house;
        for (unsigned changes = 1 + random() % 6; changes > 0; --changes) {
            // Between one and six bytes are changed, all behind the length of a placeable header.
            // So the box of the sound drawing stays valid and the damage falls on its records.
            const size_t at = sizeof(PlaceableHeader) + random() % (damaged.size() - sizeof(PlaceableHeader));
            // One change in three, on average, writes a zero; the others write a random byte.
            damaged[at] = static_cast<char>(random() % 3 ? random() : 0);
        }
        write("damaged.wmf", damaged);
        // Refusing a damaged file is a good answer too.
        if (tell("open damaged.wmf alias it style popup").starts_with("error")) continue;
        ++opened;
        tell("window it state show");
        // Has it drawn a second time from another part, where a palette found at first leads to
        // the other way of playing.
        tell("put it source at 10 10 30 30");
        tell("close it");
    }
    // Keeps the test from passing merely because nearly all files were refused.
    EXPECT_GT(opened, 500);
}

} // namespace
} // namespace graphics
