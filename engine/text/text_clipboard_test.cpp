/*
 * Runs copying, cutting and pasting against the real clipboard, on a field whose fourteen
 * characters have three looks. The helpers each open a Text for just one step, since only one may
 * be open at a time; selection and focus carry over from one step to the next. Besides the
 * ordinary ways, the tests cover a clipboard that another window holds and data that has been
 * damaged at random.
 */
#include "engine/text/text_clipboard.h"

#include "engine/copying/clipboard.h"
#include "engine/engine_start.h"
#include "engine/text/hotwords.h"
#include "engine/text/looks.h"
#include "engine/text/text_focus.h"
#include "engine/text/text_test_fixture.h"
#include "platform/clipboard.h"
#include "platform/windows.h"

#include <random>

namespace engine {
namespace {

// The field starts as "plain bold red", with 6 to 10 bold and 11 to 14 red. The focus is given
// first, because without it there is neither a selection to copy nor a place to paste.
class TextClipboardTest : public TextTest {
protected:
    TextClipboardTest() {
        EXPECT_TRUE(CdbEnterClient(call, client, ClientKind::any));
        TextFocusGained(call, *field);
        field->displayFlags = displayFlag::visible;
        Text text(call, *field);
        text.insert(0, "plain bold red", plain());
        TextRangeSetFormat(text, {6, 10}, {FontChange::style, {.style = fontStyle::bold}});
        TextSetRangeColor(text, {11, 14}, 0xFF);
    }
    void select(int anchor, int caret) {
        Text text(call, *field);
        // TextSetSelection takes the caret before the anchor, the other way round than this
        // helper.
        TextSetSelection(text, caret, anchor);
    }
    std::string words() { return std::string(Text(call, *field).characters()); }
    std::string bold() { // the letters that are
        const Text text(call, *field);
        std::string letters;
        for (int i = 0; i < text.length(); ++i)
            if (FormatDescribe(text.book(), text.runs()[text.runAt(i)].format).style & fontStyle::bold)
                letters += text.characters()[static_cast<size_t>(i)];
        return letters;
    }
    bool copy() {
        Text text(call, *field);
        return TextCopy(text);
    }
    int paste(unsigned format = 0) {
        Text text(call, *field);
        return TextPaste(text, format);
    }
    // Puts the bytes there as they are, with no NUL added, and as the only format, so a paste
    // without a format has no choice.
    void put(unsigned format, std::string_view data) {
        const auto bytes = std::as_bytes(std::span(data));
        const ClipboardItem item{format, {bytes.begin(), bytes.end()}};
        EXPECT_TRUE(PutOnClipboard(call, {&item, 1}));
    }
};

TEST_F(TextClipboardTest, WordsKeepTheirLooks) {
    // Positions 8 to 12 hold "ld r": two bold letters, a plain blank and a red letter. Put in the
    // place of "pl", the red one lands at 3.
    select(8, 12);
    ASSERT_TRUE(copy()) << int{call.status};
    select(0, 2);
    EXPECT_EQ(paste(), 4);
    EXPECT_EQ(words(), "ld rain bold red");
    EXPECT_EQ(bold(), "ldbold");
    EXPECT_EQ(TextRangeColor(Text(call, *field), {3, 4}), 0xFFU);
    select(16, 16);
    EXPECT_EQ(paste(platform::CF_TEXT), 4);
    EXPECT_EQ(words(), "ld rain bold redld r");
    EXPECT_EQ(bold(), "ldbold") << "plain text looks like the letter before it";

    field->textFlags |= textFlag::singleLine;
    // The NUL is the sixth of the seven bytes, so C is dropped. The five before it become " A B".
    put(platform::CF_TEXT, std::string_view("\r\nA\nB\0C", 7));
    EXPECT_EQ(paste(), 4);
    EXPECT_EQ(words(), "ld rain bold redld r A B");
}

TEST_F(TextClipboardTest, RichTextBringsItsParagraphToTheStart) {
    constexpr std::string_view document = "{\\rtf1 \\qr {\\uldb A}{\\v Name=B;}\\par{\\b C}}";
    put(clipboardFormats().richText, document);
    field->alignment = textAlignment::center;
    // In the middle of the text the words come without their paragraph, and the field stays
    // centered. The second paste replaces from position 0 and brings the alignment to the right.
    select(5, 5);
    EXPECT_EQ(paste(), 4);
    EXPECT_EQ(words(), "plainA\r\nC bold red");
    EXPECT_EQ(bold(), "Cbold");
    EXPECT_EQ(hotwordsOf(Text(call, *field).runs()).size(), 1U);
    EXPECT_EQ(field->alignment, textAlignment::center);
    select(0, 5);
    EXPECT_EQ(paste(), 4);
    EXPECT_EQ(field->alignment, textAlignment::right);

    select(0, 7);
    ASSERT_TRUE(copy());
    // The copy also put the engine's own format there, which would be preferred. With only the
    // rich text put back, the paste has to read what the writer made.
    const std::vector<std::byte> copied = TakeFromClipboard(call, clipboardFormats().richText);
    ASSERT_TRUE(PutOnClipboard(call, {{{clipboardFormats().richText, copied}}}));
    select(7, 7);
    EXPECT_EQ(paste(), 7);
    EXPECT_EQ(words(), "A\r\nCA\r\nA\r\nCA\r\nC bold red");
    EXPECT_EQ(bold(), "CCCbold");
}

TEST_F(TextClipboardTest, WhatCanNotBeCopiedStays) {
    select(3, 3);
    EXPECT_FALSE(copy());
    EXPECT_EQ(call.status, 61);

    select(0, 5);
    // While this window holds the clipboard open, the engine can't open it. The cut then fails in
    // its copy and must leave the words alone.
    const platform::Window other = platform::CreateWindow("static", "", 0, 0, 0, 9, 9, {}, {}, {});
    ASSERT_TRUE(platform::OpenClipboard(other));
    {
        Text text(call, *field);
        EXPECT_FALSE(TextCut(text));
        EXPECT_EQ(call.status, 50);
        EXPECT_EQ(TextPaste(text), 0);
    }
    platform::EmptyClipboard();
    platform::CloseClipboard();
    // The clipboard can be opened again but is empty, so no format is found; the status is 50 here
    // too.
    EXPECT_EQ(paste(), 0);
    EXPECT_EQ(call.status, 50);
    EXPECT_EQ(words(), "plain bold red");
}

TEST_F(TextClipboardTest, DamagedWordsChangeNothing) {
    select(0, 14);
    ASSERT_TRUE(copy());
    const std::vector<std::byte> sound = TakeFromClipboard(call, clipboardFormats().text);
    for (unsigned seed = 0; seed < 2000; ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        ClipboardItem item{clipboardFormats().text, sound};
        // Every third seed cuts the data to between 1 byte and one less than all; the others
        // overwrite one to three bytes. The seed alone decides the damage, so a failing round can
        // be repeated.
        if (seed % 3 == 0)
            item.data.resize(1 + random() % (sound.size() - 1));
        else
            for (unsigned times = 1 + random() % 3; times > 0; --times)
                item.data[random() % sound.size()] = std::byte(random());
        ASSERT_TRUE(PutOnClipboard(call, {&item, 1}));
        const std::string before = words();
        select(2, 4);
        // Damage may still leave something readable, so a paste may succeed; the text is then set
        // back for the next round. One that answers 0 must have left the words as they were.
        if (paste()) {
            Text text(call, *field);
            ASSERT_TRUE(text.replaceAll("plain bold red", {plain()}));
        } else {
            ASSERT_EQ(words(), before);
        }
    }
}

} // namespace
} // namespace engine
