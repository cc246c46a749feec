/*
 * Takes pictures in a text through editing, undo, the clipboard, copying and rich text, and checks
 * what then stands in the text and how often the book counts its resources as used. The fixture
 * leaves a field that reads "I Btwo": an icon at 0, a bitmap at 2, letters and a space elsewhere,
 * and the tests name places by these numbers. Both counts are read as one figure, uses(sun) * 10 +
 * uses(stop), so 11 means one use of each.
 */
#include "engine/text/embedded.h"

#include "engine/copying/clipboard.h"
#include "engine/copying/copies.h"
#include "engine/engine_start.h"
#include "engine/images/metafiles.h"
#include "engine/objects/page_test_fixture.h"
#include "engine/objects/pictures_test_fixture.h"
#include "engine/resources/bitmap_data.h"
#include "engine/resources/images.h"
#include "engine/text/lines.h"
#include "engine/text/looks.h"
#include "engine/text/rtf/pictures.h"
#include "engine/text/rtf/reader.h"
#include "engine/text/rtf/writer.h"
#include "engine/text/text_clipboard.h"
#include "engine/text/text_focus.h"
#include "engine/text/text_undo.h"
#include "platform/clipboard.h"

#include <filesystem>
#include <random>
#include <regex>

namespace engine {
namespace {

class EmbeddedTest : public PageTest {
protected:
    EmbeddedTest() : field(add<data::Field>(objectClass::Field, {0, 0, 4000, 2000})) {
        for (const char *const file : {"sun.bmp", "stop.ico"})
            std::filesystem::copy(std::string("tests/resources/") + file, folder());
        sun = RESMGRIMPORT(call, bookReference(), resourceType::bitmap, "sun", "C:\\SUN.BMP");
        stop = RESMGRIMPORT(call, bookReference(), resourceType::icon, "stop", "C:\\STOP.ICO");
        CdbEnterClient(call, client, ClientKind::any);
        TextFocusGained(call, field);
        Text text(call, field);
        text.insert(0, "one two", {0, plainFormat, {}, 0, 0});
        // The bitmap goes in first, between the space and "two", then the icon takes the place of
        // "one". The other way round, the 4 would fall inside "two".
        EXPECT_TRUE(TextInsertObject(text, {4, 4}, keepResource(sun))) << int{call.status};
        EXPECT_TRUE(TextInsertObject(text, {0, 3}, keepResource(stop))) << int{call.status};
    }

    // Letters, with B for a bitmap and I for an icon.
    static std::string shownIn(const Text &text) {
        // Only the places of pictures are overwritten, so the result is as long as the text and an
        // index into one is an index into the other.
        std::string shown(text.characters());
        for (int i = 0; i < text.length(); ++i)
            if (const ResourceReference object = TextObjectAt(text, i))
                shown[static_cast<size_t>(i)] = object.type == resourceType::bitmap ? 'B' : 'I';
        return shown;
    }
    std::string words() { return shownIn(Text(call, field)); }
    int uses(ResourceReference resource) { return RESMGRGETREFCNT(call, resource); }

    data::Field &field;
    ResourceReference sun, stop;
};

TEST_F(EmbeddedTest, ALineIsAsHighAsAPictureThatIsCutOff) {
    field.textFlags = textFlag::singleLine;
    field.layoutFlags |= layoutFlag::scrollsSideways | layoutFlag::layoutWanted;
    field.bounds = {0, 0, 800, 300};
    const Text text(call, field); // the second picture is beyond the right edge
    // Character 2 is the bitmap. The line ends right behind it, at 3, and is as wide as the field
    // allows, yet its ascent has to hold the full height of the picture.
    EXPECT_GE(LineAt(text, 0).ascent, text.objectOf(text.runs()[text.runAt(2)])->height);
    EXPECT_EQ(LineAt(text, 0).width, LineAvailWidth(text, 0));
    EXPECT_EQ(LineAt(text, 0).end, 3);
}

TEST_F(EmbeddedTest, PicturesGoWithTheirCharacters) {
    EXPECT_EQ(words(), "I Btwo");
    {
        Text text(call, field);
        EXPECT_EQ(uses(sun) * 10 + uses(stop), 11);
        // A new style for a range with both pictures must leave them pictures, and the x that
        // follows the icon must not become part of the icon's run.
        TextRangeSetFormat(text, {0, 6}, {FontChange::style, {.style = fontStyle::bold}});
        text.insert(1, "x", {0, plainFormat, {}, 0, 0});
        EXPECT_EQ(shownIn(text), "Ix Btwo");
        // Taken before the erasing, while the characters that undo has to bring back are still
        // there.
        const UndoStep step = TextUndoStep(text, textChange::cut);
        text.erase({2, 5});
        EXPECT_EQ(shownIn(text), "Ixwo");
        // The range 2 to 5 of "Ix Btwo" is the space, the bitmap and the t. With the bitmap's
        // character its use goes too: 0 * 10 + 1.
        EXPECT_EQ(uses(sun) * 10 + uses(stop), 1);
        // With no use left the bitmap can be deleted from the book, so undo has to bring back the
        // picture itself and not just a reference to it.
        ASSERT_TRUE(text.outside([&] { EXPECT_TRUE(RESMGRDELETE(call, sun)); }));
        EXPECT_TRUE(TextUndoApply(text, step)) << int{call.status};
        EXPECT_EQ(shownIn(text), "Ix Btwo");
    }
    reopen("C:\\WORDS.QVN");
    CDBVIEWPAGE(call, client, pageKind::first);
    EXPECT_EQ(RESMGRENUM(call, bookReference(), resourceType::bitmap).size(), 1u);
}

// Also as pictures for other programs, which see whether there is a mark.
TEST_F(EmbeddedTest, BitmapsKeepTheirKeyColour) {
    for (const KeyColor key : {KeyColor{true, 0x123456}, KeyColor{}}) {
        const ResourceReference bitmap = TextObjectAt(Text(call, field), 2);
        ASSERT_TRUE(setKeyColor(call, bitmap, key));
        Text text(call, field);
        // Selects the one character at 2, the bitmap, from its end to its start. The paste below
        // replaces it, so the second round works on the bitmap that the first one pasted.
        TextSetSelection(text, 3, 2);
        ASSERT_TRUE(TextCopy(text)) << int{call.status};
        EXPECT_TRUE(platform::IsClipboardFormatAvailable(clipboardFormats().chromaKey));
        EXPECT_EQ(TextPaste(text, platform::CF_DIB), 1);
        const KeyColor pasted = keyColorOf(call, TextObjectAt(text, 2));
        EXPECT_EQ(pasted.isUsed, key.isUsed);
        EXPECT_EQ(pasted.color, key.color);
    }
}

TEST_F(EmbeddedTest, ArePastedNoLargerThanTheirText) {
    const auto sizeOf = [&](ResourceReference bitmap) {
        return imageSize(*bookOfObject(&field), bitmap.type, bitmap.id);
    };
    const platform::Size whole = sizeOf(sun);
    Text text(call, field);
    TextSetSelection(text, 3, 2);
    ASSERT_TRUE(TextCopy(text)) << int{call.status};
    // Room for half the picture's height and two pixels more, while the width would hold all of
    // it. The height alone forces the smaller size, and the width has to be halved with it.
    const int height = pixelsDown(whole.height / 2 + 2) + LineAt(text, 0).descent;
    ASSERT_TRUE(text.outside([&] { // what lies below the baseline has its room, too
        field.bounds = {0, 0, stored(pixelsAcross(whole.width + 40)), stored(height)};
    }));
    EXPECT_EQ(TextPaste(text, platform::CF_DIB), 1) << int{call.status};
    EXPECT_EQ(sizeOf(TextObjectAt(text, 2)), (platform::Size{whole.width / 2, whole.height / 2}));
}

TEST_F(EmbeddedTest, NoneStaysInTheBookWhenThePageIsFull) {
    const auto bitmaps = [&] { return RESMGRENUM(call, bookReference(), resourceType::bitmap).size(); };
    {
        Text text(call, field);
        TextSetSelection(text, 3, 2);
        ASSERT_TRUE(TextCopy(text)) << int{call.status};
        // The clipboard still has the picture, but text and book lose theirs, so a bitmap found in
        // the book later can only come from a paste.
        text.erase({2, 3});
    }
    ASSERT_TRUE(RESMGRDELETE(call, sun)) << int{call.status};
    // Fills the page with ever smaller objects, 30000, 15000 and so on down to 1, each size until
    // no more fits. After that there is no room even for a small change.
    for (uint32_t size = 30000; size > 0; size = size > 1 ? size / 2 : 0)
        while (OBJNEWNEAR(call, &field, size)) {
        }
    for (const unsigned format :
         {unsigned{platform::CF_DIB}, clipboardFormats().text, clipboardFormats().richText}) {
        {
            Text text(call, field);
            // A paste may have made its bitmap before the text turns out not to fit. It must then
            // take that back, whichever format it read.
            EXPECT_EQ(TextPaste(text, format), 0);
            EXPECT_EQ(call.status, status::recordTooLarge);
            EXPECT_EQ(shownIn(text), "I two");
        }
        EXPECT_EQ(bitmaps(), 0u) << format;
    }
}

TEST_F(EmbeddedTest, TheyTravelWithTheirTexts) {
    const Reference copy(
        CDBCOPYOBJECTVALUE(call, Reference(ReferenceFromObject(call, &field)), page(pageKind::first)));
    ASSERT_TRUE(copy) << int{call.status};
    // The copied field counts as a second user of each picture, hence 2 * 10 + 2.
    EXPECT_EQ(uses(sun) * 10 + uses(stop), 22);
    for (const MessageValue at : {pack(0, 1), pack(2, 1)})
        EXPECT_NE(CDBGETVALUE(call, copy, property::graphic, at), nullValue.word);

    Text text(call, field);
    TextSetSelection(text, 3, 2);
    ASSERT_TRUE(TextCopy(text)) << int{call.status};
    // An empty selection at the end, so the pastes that follow add to the text. Four of them, the
    // metafile included, give the four bitmaps behind "I Btwo".
    TextSetSelection(text, 6, 6);
    EXPECT_EQ(TextPaste(text), 1);
    for (const unsigned format : {platform::CF_DIB, platform::CF_BITMAP})
        EXPECT_EQ(TextPaste(text, format), 1) << int{call.status};
    const platform::METAFILEPICT drawing{platform::MM_ANISOTROPIC, 100, 100,
                                         metafileFrom(call, someDrawing().data).number()};
    const auto bytes = std::as_bytes(std::span(&drawing, 1));
    const ClipboardItem item{platform::CF_METAFILEPICT, {bytes.begin(), bytes.end()}};
    text.outside([&] { EXPECT_TRUE(PutOnClipboard(call, {&item, 1})); });
    EXPECT_EQ(TextPaste(text), 1) << int{call.status};
    EXPECT_EQ(shownIn(text), "I BtwoBBBB");

    // An icon goes to others as a drawing.
    TextSetSelection(text, 0, 1);
    ASSERT_TRUE(TextCopy(text)) << int{call.status};
    EXPECT_EQ(TextPaste(text, platform::CF_METAFILEPICT), 1) << int{call.status};
    EXPECT_EQ(shownIn(text), "B BtwoBBBB");
}

TEST_F(EmbeddedTest, RichTextNamesAndDrawsThem) {
    Text text(call, field);
    const auto asRichText = [&](RtfPictures pictures) {
        return TextExportRtf(text, {0, text.length()}, pictures);
    };
    const std::string drawn = asRichText(RtfPictures::drawn);
    ASSERT_TRUE(TextInsertRtf(text, asRichText(RtfPictures::named))) << int{call.status};
    // The text has not doubled: what is inserted takes the place of what was there, and the counts
    // below stay at one each.
    EXPECT_EQ(shownIn(text), "I Btwo");
    EXPECT_EQ(TextObjectAt(text, 2), sun);
    EXPECT_EQ(uses(sun) * 10 + uses(stop), 11);

    // Where nobody knows them by name, the drawing is all there is.
    const std::string foreign = std::regex_replace(drawn, std::regex("resid"), "other");
    // With the keyword changed the names are lost, so both pictures arrive as new bitmaps, the
    // icon too, and the old resources have no use left.
    ASSERT_TRUE(TextInsertRtf(text, foreign)) << int{call.status};
    EXPECT_EQ(shownIn(text), "B Btwo");
    EXPECT_EQ(uses(sun) * 10 + uses(stop), 0);
    const auto pixels = [&](ResourceReference bitmap) { // as they are drawn
        const platform::Size size = imageSize(*bookOfObject(&field), bitmap.type, bitmap.id);
        return metafileOf(bitmap, size);
    };
    // Without this check, two empty drawings would pass as equal below.
    EXPECT_FALSE(pixels(sun).empty());
    EXPECT_EQ(pixels(TextObjectAt(text, 2)), pixels(sun));

    // Up to six characters of the rich text are replaced, mostly by digits, braces and
    // backslashes, which upset its structure. Whether the reader accepts the result does not
    // matter, only that it comes back. The seed makes each round repeatable.
    for (unsigned seed = 0; seed < 300; ++seed) {
        std::mt19937 random(seed);
        std::string damaged = foreign;
        for (unsigned times = 1 + random() % 6; times > 0; --times)
            damaged[random() % damaged.size()] = "0123456789f\\{} "[random() % 15];
        TextInsertRtf(text, damaged);
        call.status = 0;
    }
}

} // namespace
} // namespace engine
