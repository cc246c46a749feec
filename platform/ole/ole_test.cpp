/*
 * Pins down three parts of the object support: the byte form in which objects are stored, the
 * answers of the registration database, and the reading of link data. The first test compares the
 * writer with bytes set out by hand, then sends these through the reader and back. The second
 * registers a few classes and asks for them by name, title and file. The third gives the link
 * reader blocks that stop early.
 */
#include "platform/ole.h"

#include "platform/clipboard.h"
#include "platform/machine_test_fixture.h"
#include "platform/ole_classes.h"
#include "platform/registry.h"

namespace platform {
namespace {

class OleTest : public MachineTest {};

// Goes by the length of the view and not by a closing zero, so the zeros inside the stored forms
// come along.
std::vector<std::byte> bytes(std::string_view text) {
    const auto all = std::as_bytes(std::span(text));
    return {all.begin(), all.end()};
}

// As other systems store them, too.
TEST_F(OleTest, TheStoredFormIsExact) {
    using namespace std::string_view_literals;
    const std::vector<std::byte> native = bytes("data"), dib = bytes("pixels");
    // Numbers take four bytes, lowest first. A text follows its length, which includes the closing
    // zero: Chart counts 6. An empty text, as the document is here, is a bare length of 0. Raw
    // data has no closing zero, so "data" counts 4. The width 100 is stored as it is, the height
    // 50 as -50, which is 0xFFFFFFCE. Without the sv at the end the view would stop at the first
    // zero, after two bytes.
    const std::string_view embedded = "\x01\x05\0\0"
                                      "\x02\0\0\0"
                                      "\x06\0\0\0"
                                      "Chart\0"
                                      "\0\0\0\0"
                                      "\x02\0\0\0"
                                      "R\0"
                                      "\x04\0\0\0"
                                      "data"
                                      "\x01\x05\0\0"
                                      "\x05\0\0\0"
                                      "\x04\0\0\0"
                                      "DIB\0"
                                      "\x64\0\0\0"
                                      "\xCE\xFF\xFF\xFF"
                                      "\x06\0\0\0"
                                      "pixels"sv;
    EXPECT_EQ(storedOleContent({.type = OleType::embedded,
                                .className = "Chart",
                                .item = "R",
                                .native = native,
                                .pictureFormat = CF_DIB,
                                .pictureSize = {100, 50},
                                .picture = dib}),
              bytes(embedded));
    // Neither item nor picture is given: the item shrinks to a length of 0, and a single 0 follows
    // the second header.
    const std::string_view linked = "\x01\x05\0\0"
                                    "\x01\0\0\0"
                                    "\x06\0\0\0"
                                    "Chart\0"
                                    "\x02\0\0\0"
                                    "D\0"
                                    "\0\0\0\0"
                                    "\0\0\0\0"
                                    "\0\0\0\0"
                                    "\x02\0\0\0"
                                    "\x01\x05\0\0"
                                    "\0\0\0\0"sv;
    EXPECT_EQ(storedOleContent(
                  {.type = OleType::linked, .className = "Chart", .document = "D", .updatesOnCall = true}),
              bytes(linked));
    for (const std::string_view stored : {embedded, linked}) {
        const std::vector<std::byte> all = bytes(stored);
        const auto content = readOleContent(all);
        ASSERT_TRUE(content);
        // Reader and writer must agree on each field, or the bytes would differ after the round
        // trip.
        EXPECT_EQ(storedOleContent(*content), all);
        for (size_t length = 0; length < all.size(); ++length)
            readOleContent(std::span(all).first(length)); // whatever is missing
    }
}

TEST_F(OleTest, TheDatabaseKnowsClassesByNameAndTitle) {
    const std::string editing = "\\protocol\\StdFileEditing\\";
    RegSetValue("Chart", "Diagram"); // nobody serves it
    RegSetValue("Sound", "Music, loud");
    RegSetValue("Sound" + editing + "server", "SOUND.EXE");
    RegSetValue("Note" + editing + "server", "NOTE.EXE");
    // The digit verb[0] names the key, and verb + 2 is the text behind the equals sign. As 4 is
    // left out, the list expected below ends before 5.
    for (const char *const verb : {"0=&Play", "1=&Edit", "2=Re&wind", "3=&Loop", "5=Never"})
        RegSetValue("Sound" + editing + "verb\\" + verb[0], verb + 2);
    RegSetValue(".wav", "Sound");
    RegSetValue(".cht", "Chart");

    const std::vector<OleClass> classes = servedOleClasses();
    ASSERT_EQ(classes.size(), 2U);
    EXPECT_EQ(classes[0].name + "/" + classes[0].title, "Sound/Music, loud");
    EXPECT_EQ(classes[1].title, "Note") << "it has no title";
    // A name and a title do equally well, and upper or lower case makes no difference.
    for (const char *const name : {"sound", "MUSIC, LOUD"}) {
        EXPECT_EQ(oleClassNamed(name), "Sound");
        EXPECT_EQ(oleVerbs(name), (std::vector<std::string>{"&Play", "&Edit", "Re&wind", "&Loop"}));
    }
    EXPECT_TRUE(oleVerbs("Note").empty());
    EXPECT_EQ(oleClassNamed(".wav"), "");
    // What follows the last dot decides, in either case of letters; the dots in the folder and in
    // a.b don't count.
    EXPECT_EQ(oleClassOfFile("C:\\my.folder\\a.b.WAV"), "Sound");
    // The ending leads to a class, but that class has no server.
    EXPECT_EQ(oleClassOfFile("C:\\a.cht"), "");
    // The dot belongs to the folder here, and the file itself has no ending.
    EXPECT_EQ(oleClassOfFile("C:\\my.wav\\a"), "");
    const std::vector<OleFileType> types = oleFileTypes();
    // Only .wav is left, since the class behind .cht isn't served.
    ASSERT_EQ(types.size(), 1U);
    EXPECT_EQ(types[0].title, "Music, loud (*.wav)");
}

// Anybody can put anything there.
TEST_F(OleTest, LinksOnTheClipboardEndWithTheirBlock) {
    struct Case {
        std::string data;
        const char *className, *document, *item;
    };
    using namespace std::string_literals;
    // In the second block b ends with the block instead of a zero, and the item that never came is
    // empty. The s literals keep the inner zeros.
    for (const Case &each : {Case{"a\0b\0c\0\0"s, "a", "b", "c"}, Case{"a\0b"s, "a", "b", ""},
                             Case{"abc"s, "abc", "", ""}, Case{""s, "", "", ""}}) {
        const OleLink link = readOleLink(bytes(each.data));
        EXPECT_EQ(link.className, each.className);
        EXPECT_EQ(link.document, each.document);
        EXPECT_EQ(link.item, each.item);
    }
}

} // namespace
} // namespace platform
