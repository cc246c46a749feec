/*
 * Tests the clipboard from both sides: as a program that opens, empties and fills it, and as the
 * host that takes and brings contents. Blocks are filled by the fixture's helpers, and the message
 * log shows when an owner is told that its data are gone. Contents given to takeClipboard come in
 * only with the next look from a program, so a call such as IsClipboardFormatAvailable stands
 * after it. After a copy of our own, takeHostWork has to be called before the host's contents are
 * accepted again.
 */
#include "platform/clipboard.h"

#include "platform/bitmaps.h"
#include "platform/contexts.h"
#include "platform/drawing.h"
#include "platform/drawing/png.h"
#include "platform/host.h"
#include "platform/memory.h"
#include "platform/metafiles.h"
#include "platform/tasks.h"
#include "platform/windows/window_test_fixture.h"

#include <cstring>
#include <random>

namespace platform {
namespace {

using namespace std::literals;

class ClipboardTest : public WindowTest {
protected:
    static uint16_t block() { return GlobalAlloc(GMEM_MOVEABLE, 4).number(); }
    static uint16_t block(std::string_view text) {
        // The eight zeroed bytes behind the text end it with a NUL and make the block longer than
        // its contents.
        const Block block = GlobalAlloc(GMEM_MOVEABLE | GMEM_ZEROINIT, text.size() + 8);
        std::memcpy(blockBytes(block).data(), text.data(), text.size());
        return block.number();
    }
};

TEST_F(ClipboardTest, DataBelongToTheClipboardInTheOrderInWhichTheyWereSet) {
    const Window owner = popup("owner", {}, 0);
    EXPECT_EQ(SetClipboardData(CF_TEXT, block()), 0) << "it is closed";
    ASSERT_TRUE(OpenClipboard(owner));
    EXPECT_TRUE(EmptyClipboard());
    const unsigned own = RegisterClipboardFormat("Quorvane Objects");
    const uint16_t first = block(), second = block();
    EXPECT_EQ(SetClipboardData(own, first), first);
    SetClipboardData(CF_TEXT, block());
    EXPECT_EQ(SetClipboardData(own, second), second);
    EXPECT_EQ(GlobalSize(Block(first)), 0u) << "what is replaced is freed";
    EXPECT_EQ(EnumClipboardFormats(0), own) << "a format that is set again keeps its place";
    EXPECT_EQ(EnumClipboardFormats(own), CF_TEXT);
    EXPECT_EQ(EnumClipboardFormats(CF_TEXT), 0u);
    EXPECT_EQ(GetClipboardFormatName(own), "Quorvane Objects");
    EXPECT_EQ(GetClipboardFormatName(CF_TEXT), "");
    CloseClipboard();
    EXPECT_TRUE(IsClipboardFormatAvailable(CF_TEXT));
    // Data can be asked for only while it is open, though the format is still known to be there.
    EXPECT_EQ(GetClipboardData(own), 0);

    ASSERT_TRUE(OpenClipboard({}));
    EXPECT_EQ(GetClipboardData(own), second);
    MessageLog log;
    EmptyClipboard();
    EXPECT_EQ(story(log), "owner WM_DESTROYCLIPBOARD");
    EXPECT_EQ(GlobalSize(Block(second)), 0u);
    CloseClipboard();
}

TEST_F(ClipboardTest, ExchangesTextWithTheHost) {
    const Window owner = popup("owner", {}, 0);
    OpenClipboard(owner);
    EmptyClipboard();
    SetClipboardData(CF_TEXT, block("gr\xFC\xDF\r\ndich"));
    CloseClipboard();
    // Taking the host's work also lowers the flag, so the check below sees only what the next
    // closing sets.
    EXPECT_TRUE(takeHostWork().clipboard);
    EXPECT_EQ(clipboardIn(ClipboardForm::text), "grüß\ndich");
    OpenClipboard(owner);
    CloseClipboard();
    EXPECT_FALSE(takeHostWork().clipboard) << "nothing new";

    MessageLog log;
    takeClipboard({{ClipboardForm::text, "zurück\n"}});
    EXPECT_TRUE(IsClipboardFormatAvailable(CF_TEXT));
    EXPECT_EQ(story(log), "owner WM_DESTROYCLIPBOARD");
    OpenClipboard(owner);
    const auto bytes = blockBytes(Block(GetClipboardData(CF_TEXT)));
    EXPECT_STREQ(reinterpret_cast<const char *>(bytes.data()), "zur\xFC"
                                                               "ck\r\n");
    takeClipboard({{ClipboardForm::text, "later"}}); // not while a program has it open
    EXPECT_EQ(blockBytes(Block(GetClipboardData(CF_TEXT))).data(), bytes.data());
    EmptyClipboard();
    // A change of our own, so closing throws away the text that was waiting.
    SetClipboardData(CF_DIB, block());
    CloseClipboard();
    EXPECT_TRUE(takeHostWork().clipboard);
    EXPECT_FALSE(hasClipboard(ClipboardForm::text)) << "others do not find what was there before";
    EXPECT_TRUE(IsClipboardFormatAvailable(CF_DIB)) << "what the host brought meanwhile is older";
}

TEST_F(ClipboardTest, ExchangesPicturesAndRichTextWithTheHost) {
    const Window owner = popup("owner", {}, 0);
    const unsigned richText = RegisterClipboardFormat("Rich Text Format");
    // Two pixels, red and white, with the row padded to four bytes.
    const std::string pixels = "\0\0\xFF\xFF\xFF\xFF\0\0"s;
    // Three bytes a pixel, blue first: 6 bytes for the row and 2 to pad it to 8.
    BITMAPINFOHEADER header;
    header.biWidth = 2;
    header.biHeight = 1;
    header.biBitCount = 24;
    const std::string dib = std::string(reinterpret_cast<const char *>(&header), sizeof header) + pixels;
    OpenClipboard(owner);
    EmptyClipboard();
    SetClipboardData(CF_DIB, block(dib));
    SetClipboardData(richText, block("{\\rtf1 \\b bold}"));
    CloseClipboard();
    const std::string png = clipboardIn(ClipboardForm::picture), rtf = clipboardIn(ClipboardForm::richText);
    EXPECT_TRUE(png.starts_with("\x89PNG"));
    EXPECT_EQ(rtf, "{\\rtf1 \\b bold}");

    takeClipboard({{ClipboardForm::text, "older"}});
    EXPECT_FALSE(IsClipboardFormatAvailable(CF_TEXT)) << "the host has yet to hear of ours";
    // The host has heard of the copy now; what it brings from here on is accepted.
    takeHostWork();
    takeClipboard({{ClipboardForm::picture, png}, {ClipboardForm::richText, rtf}});
    OpenClipboard(owner);
    const auto bytes = blockBytes(Block(GetClipboardData(CF_DIB)));
    EXPECT_EQ(std::string(reinterpret_cast<const char *>(bytes.data()), bytes.size()).substr(sizeof header),
              pixels);
    EXPECT_TRUE(GetClipboardData(richText));
    CloseClipboard();
    // Half a PNG gives no picture, yet the old entries have been cleared by then, so the rich text
    // is gone as well.
    takeClipboard({{ClipboardForm::picture, png.substr(0, png.size() / 2)}});
    EXPECT_FALSE(IsClipboardFormatAvailable(CF_DIB)) << "cut off on the way";
    EXPECT_FALSE(IsClipboardFormatAvailable(richText));
}

TEST_F(ClipboardTest, ExchangesEverythingWithAnotherMachine) {
    const unsigned own = RegisterClipboardFormat("Quorvane Objects");
    // A photograph of 3 x 2 pixels in a drawing that is shown larger.
    BITMAPINFOHEADER header;
    header.biWidth = 3;
    header.biHeight = 2;
    header.biBitCount = 24;
    // Two rows of 3 pixels: 9 bytes each, padded to 12.
    const std::vector<std::byte> pixels(24, std::byte{0x40});
    const DeviceContext records = CreateMetaFile();
    SetWindowExt(records, 300, 200);
    StretchDIBits(records, 0, 0, 300, 200, 0, 0, 3, 2, pixels, std::as_bytes(std::span(&header, 1)),
                  DIB_RGB_COLORS, SRCCOPY);
    const METAFILEPICT picture{MM_ANISOTROPIC, 26, 26, CloseMetaFile(records).number()};
    const auto copyAll = [&] {
        OpenClipboard({});
        EmptyClipboard();
        SetClipboardData(own, block("\0\1\2"sv));
        SetClipboardData(CF_METAFILEPICT, block({reinterpret_cast<const char *>(&picture), sizeof picture}));
        SetClipboardData(CF_TEXT, block("words"));
        CloseClipboard();
        // Without this, takeClipboard would refuse what the test brings next.
        takeHostWork();
    };
    copyAll();
    // Of the formats copied, only the metafile can give a picture, and it is drawn at the 3 x 2
    // pixels of its photograph, not at 300 x 200.
    const std::optional<Surface> photograph = readPng(clipboardIn(ClipboardForm::picture));
    ASSERT_TRUE(photograph) << "others want pixels";
    EXPECT_EQ(photograph->size(), (Size{3, 2})) << "all of them";
    EXPECT_EQ(photograph->pixel(2, 1), 0x404040u);

    ASSERT_TRUE(hasClipboard(ClipboardForm::everything));
    const std::string all = clipboardIn(ClipboardForm::everything);
    takeClipboard({{ClipboardForm::everything, all}});
    OpenClipboard({});
    EXPECT_EQ(EnumClipboardFormats(0), own);
    // 3 bytes and the 8 spare ones: a block travels whole, not up to a NUL.
    EXPECT_EQ(GlobalSize(Block(GetClipboardData(own))), 11u);
    EXPECT_TRUE(GetClipboardData(CF_TEXT));
    CloseClipboard();
    // Packing what was unpacked gives the same bytes, so nothing is lost or put in another order
    // on the way.
    EXPECT_EQ(clipboardIn(ClipboardForm::everything), all);

    // Where a format comes twice it is there once.
    takeClipboard({{ClipboardForm::everything, all + all}});
    // Own format, metafile and text: put replaces the first copy of each by the second.
    EXPECT_EQ(CountClipboardFormats(), 3);

    // It may come from a program that means no good.
    for (unsigned seed = 0; seed < 1000; ++seed) {
        // Seeded with the round, so that a failure can be repeated.
        std::minstd_rand random(seed);
        std::string damaged = all;
        // One to four bytes are changed, and every fourth round is also cut short.
        for (unsigned times = 1 + random() % 4; times > 0; --times)
            damaged[random() % damaged.size()] = static_cast<char>(random());
        if (seed % 4 == 0) damaged.resize(random() % damaged.size());
        takeClipboard({{ClipboardForm::everything, damaged}});
        // Reads the entries of the round before; the new ones are taken in by the call after this
        // loop. Nothing is expected of the results but that the calls return.
        for (const ClipboardForm form : clipboardForms) clipboardIn(form);
        IsClipboardFormatAvailable(CF_TEXT);
    }
}

TEST_F(ClipboardTest, KeepsWhatAProgramHasCopiedWhenItEnds) {
    for (const bool isClosed : {true, false}) {
        startTask("copier", [&] {
            OpenClipboard(popup("copier", {}, 0));
            EmptyClipboard();
            SetClipboardData(CF_TEXT, block("kept"));
            // Left open in the second round, so that only the end of the task closes it.
            if (isClosed) CloseClipboard();
            return 0;
        });
        Yield();
        EXPECT_TRUE(takeHostWork().clipboard) << "others can have it, too";
        OpenClipboard({});
        const auto bytes = blockBytes(Block(GetClipboardData(CF_TEXT)));
        ASSERT_FALSE(bytes.empty());
        EXPECT_STREQ(reinterpret_cast<const char *>(bytes.data()), "kept");
        CloseClipboard();
        EXPECT_FALSE(takeHostWork().clipboard);
    }
}

TEST_F(ClipboardTest, AProgramThatHasGoneHoldsNothingOpen) {
    bool go = false;
    const Task task = startTask("holder", [&] {
        // No window, so it counts as open for as long as the task has it.
        OpenClipboard({});
        waitUntil([&] { return go; });
        return 0;
    });
    const Window window = popup("window", {}, 0);
    EXPECT_FALSE(OpenClipboard(window));
    go = true;
    wake(task);
    Yield();
    EXPECT_TRUE(OpenClipboard(window));
    EXPECT_TRUE(OpenClipboard(window)) << "the same window may open it twice";
    // The clipboard is still held by this task, but its window has gone, which frees it for
    // another opener.
    DestroyWindow(window);
    EXPECT_TRUE(OpenClipboard({}));
}

} // namespace
} // namespace platform
