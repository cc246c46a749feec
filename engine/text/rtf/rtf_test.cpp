#include "engine/classes/near_text.h"
#include "engine/text/hotwords.h"
#include "engine/text/looks.h"
#include "engine/text/rtf/reader.h"
#include "engine/text/rtf/writer.h"
#include "engine/text/text_test_fixture.h"

#include <random>

namespace engine {
namespace {

class RichText : public TextTest {
protected:
    // Each run with what is special about it: "[Arial 10 b red]words".
    std::string looks() {
        const Text text(call, *field);
        std::string all;
        for (size_t run = 0; run < text.runs().size(); ++run) {
            const data::StyleRun &each = text.runs()[run];
            const TextLook look = lookOf(text, each);
            all += "[";
            if (look.font) {
                all += std::string(std::string_view(look.font->face)) + " " +
                       std::to_string(-look.font->height / 20);
                constexpr std::string_view letters = "biu-.v^";
                for (size_t bit = 0; bit < letters.size(); ++bit)
                    if (look.font->style & fontStyle::look & 1 << bit) all += letters[bit];
            }
            if (look.color) all += "#" + std::to_string(*look.color);
            if (each.hotword)
                all += "@" + std::string(nearText(text.inSegment(),
                                                  nearRecord(text.inSegment(), each.hotword)->name));
            all += "]";
            all += text.characters().substr(static_cast<size_t>(text.runStart(run)),
                                            static_cast<size_t>(text.runEnd(run) - text.runStart(run)));
        }
        return all;
    }
    bool read(std::string_view document) {
        Text text(call, *field);
        return TextInsertRtf(text, document);
    }
    std::string write() {
        const Text text(call, *field);
        return TextExportRtf(text, {0, text.length()}, RtfPictures::drawn);
    }
};

TEST_F(RichText, IsReadAsItsWordsAndLooks) {
    constexpr std::string_view head = "{\\rtf1\\ansi\\deff7{\\fonttbl{\\f0\\froman Times;}{\\f1 Courier;}"
                                      "{\\f2\\fcharset238 Arial;}{\\f3\\fcharset204 Arial;}"
                                      "{\\f4\\fcharset163 Arial;}}"
                                      "{\\colortbl;\\red255\\green0\\blue0;}";
    const struct {
        std::string_view document, looks;
    } cases[] = {
        {"\\b bold\\b0  plain", "[Arial 10b]bold[] plain"},
        {"a{\\i b{\\f0\\fs25 c}d}e", "[]a[Arial 10i]b[Times 12i]c[Arial 10i]d[]e"},
        {"\\cf1 red \\b and bold}", "[#255]red [Arial 10b#255]and bold"},
        {"H{\\sub 2}O\\up6 3\\up0 !", "[]H[Arial 10v]2[]O[Arial 10^]3[]!"},
        {"\\u8364?\\u-10179?{\\uc0\\u8217 s}\\u8211\\'96\\u233e\\par", "[]\x80?\x92s\x96\xE9\r\n"},
        {"caf\\'e9 \\\\\\{\\}\\~x\\PAR\\tab\\line\\kpcr y", "[]caf\xE9 \\{} x\r\n\t\n\ry"},
        {"a\r\nb\\\r\nc", "[]ab\r\nc"},
        {"\\'ec{\\f2 \\'ec\\u345\\'f8}{\\f3 \\'e4\\'96}e\\u769 \\u1076?", "[]\xEC"
                                                                          "er?\x96\xE9?"},
        {"{\\f4 \\'e9\\'91}", "[]\xE9\x91"},
        {"\\intbl\\par\\u769\\cell\\cell", "[]\t"},
        {"\\pard x\\par\\intbl a{\\b b\\par}\\cell c\\par\\par\\cell\\row\\cell",
         "[]x\r\na[Arial 10b]b[]\tc\r\n\t\r\n\t"},
        {"\\intbl a\\par{\\pict\\wmetafile8\\picw100\\pich100 010009000003090000000000000000000000}\\cell",
         "[]a\r\n[]\1[]\t"},
        {"{\\field{\\*\\fldinst x}{\\*\\fldrslt link}}", "[]link"},
        {"{\\*\\unknown {x}}{\\header top}{\\footnote {\\}} below}a\\bin3 }}}b", "[]ab"},
        {"{\\pict\\wmetafile8 0a0b{\\bin2 {{}}c", "[]c"},
        {"{\\uldb Go}{\\v Name=next; HotwordStyle=Frame;} on", "[@next]Go[] on"},
        {"{\\uldb a}{\\v Name=x}{\\uldb b}{\\v Name=y\\\\;z;}{\\uldb c}", "[@x]a[@y;z]b[]c"},
        {"a{\\v hidden}b\\plain\\fs99999999999 c", "[]ab[Arial 1024]c"},
        {"a\\plain b", "[]a[Arial 12]b"},
        {"\\f9\\cf9 a}behind", "[]a"},
        {"{{{{{{{\\b a}b", "[Arial 10b]a[]b"},
    };
    for (const auto &each : cases) {
        SCOPED_TRACE(each.document);
        EXPECT_TRUE(read(std::string(head) + std::string(each.document) + "}")) << int{call.status};
        EXPECT_EQ(looks(), each.looks);
    }
}

TEST_F(RichText, OfWordProcessorsHasMuchThatIsNoText) {
    ASSERT_TRUE(read(
        R"({\rtf1\ansi\ansicpg1252\deff0\deflang1033{\fonttbl{\f0\froman\fcharset0\fprq2{\*\panose 020206}Times{\*\falt Tms};}
{\f1\fswiss\fcharset0\fprq2 Courier;}}{\colortbl;\red0\green0\blue255;}{\stylesheet{\widctlpar \fs20 \snext0 Normal;}
{\*\cs10 \additive Default Paragraph Font;}}{\info{\title T}{\creatim\yr1996\mo5}{\nofpages1}}\paperw12240\ftnbj \sectd \linex0
{\*\pnseclvl1\pnucrm\pnstart1{\pntxta .}}{\header \pard\plain {\fs20 Header\par }}{\footer \pard Page \chpgn}
\pard\plain \qc\sb120\widctlpar \f1\fs28 {\b Caf\'e9}\par
\pard\plain \widctlpar \fs20 {A {\i nested {\cf1 blue}} word{\super \chftn {\footnote \pard\plain {\super \chftn} A note.}}, a
 {\field{\*\fldinst {HYPERLINK x}}{\fldrslt {\ul link}}} \endash  }{\*\bkmkstart b}{\pict\wmetafile8\picw100\pich100 
0100090000}\u233\'e9nd{\*\bkmkend b}
\par })"));
    EXPECT_EQ(looks(), "[Courier 14b]Caf\xE9[Courier 14]\r\n[Times 10]A [Times 10i]nested [Times "
                       "10i#16711680]blue[Times 10] word, a "
                       "[Times 10u]link[Times 10] \x96 \xE9nd\r\n");
    EXPECT_EQ(field->alignment, textAlignment::center);
}

TEST_F(RichText, ComesBackAsItWasWritten) {
    const std::string document = "{\\rtf1\\deff0{\\fonttbl{\\f0 Odd \\{\\\\\\} Face;}{\\f1 "
                                 "Courier;}}{\\colortbl;\\red9\\green8\\blue7;}"
                                 "\\pard\\qc\\li720\\fi-360\\ri100\\sl400\\tqdec\\tx500 A{\\f0\\b\\fs40 "
                                 "B{\\cf1\\dn3 C}}\\line\\kpcr\\par\\par "
                                 "{\\ul\\strike D\\tab}{\\uldb\\f1 two \\i words}{\\v Name=a\\\\=b; "
                                 "HotwordStyle=Dundl; size=12;} end \\'02\\{ \\}}";
    ASSERT_TRUE(read(document));
    const std::string before = looks();
    EXPECT_EQ(field->alignment, textAlignment::center);
    EXPECT_EQ(field->firstIndent, 360);
    EXPECT_EQ(field->spacing, 2);
    const std::string written = write();
    ASSERT_TRUE(read("{\\pard plain}"));
    EXPECT_EQ(field->leftIndent, 0);
    ASSERT_TRUE(read(written)) << written;
    EXPECT_EQ(looks(), before) << written;
    EXPECT_EQ(write(), written);
}

TEST_F(RichText, SaysWhatKindOfTabsThereAre) {
    const struct {
        const char *words;
        bool decimal;
        int spacing;
    } cases[] = {{"\\tqdec\\tx500", true, 500},
                 {"\\tx700", false, 700},
                 {"\\tqdec", true, 700},
                 {"", true, 700},
                 {"\\tqr\\tx800\\tqdec\\tx900", false, 800}};
    for (const auto &each : cases) {
        ASSERT_TRUE(read(std::string("{\\pard") + each.words + " 1,5}"));
        EXPECT_EQ(ParagraphGet(*field).decimalTabs, each.decimal) << each.words;
        EXPECT_EQ(field->tabSpacing, each.spacing) << each.words;
    }
    field->tabSpacing = 0;
    EXPECT_EQ(write().find("\\tx"), std::string::npos);
}

TEST_F(RichText, FollowsAFieldWhoseSizeFitsTheScreen) {
    field->spacing = 2;
    {
        Text text(call, *field);
        FontDescription font = TextDefaultFormat(text);
        font.height = -165; // 8 points
        ASSERT_TRUE(TextSetDefaultFormat(text, font));
        ASSERT_TRUE(text.insert(0, "words", plain()));
    }
    ASSERT_TRUE(read(write()));
    EXPECT_EQ(looks(), "[]words") << "they have no look of their own";
    EXPECT_EQ(field->spacing, 2);
}

TEST_F(RichText, DamagedDocumentsEndSoon) {
    ASSERT_TRUE(
        read("{\\rtf1{\\fonttbl{\\f0 Times;}}{\\colortbl;\\red9;}\\f0\\b A\\par\\cf1 {\\uldb B}{\\v Name=C; "
             "x=y;}{\\pict 0102}\\'e9\\bin3 abc}"));
    const std::string sound = write();
    for (size_t length = 0; length < sound.size(); ++length) read(std::string_view(sound).substr(0, length));
    for (unsigned seed = 0; seed < 2000; ++seed) {
        std::mt19937 random(seed);
        std::string damaged = sound;
        for (unsigned times = 1 + random() % 8; times > 0; --times)
            damaged[random() % damaged.size()] = "\\{}*;0'\n\xFF z"[random() % 11];
        read(damaged);
        call.status = 0;
        ASSERT_LE(Text(call, *field).length(), longestFieldText);
    }
    std::string deep(1'000'000, '{');
    EXPECT_TRUE(read(deep += "deep"));
    EXPECT_EQ(looks(), "[]deep");
    EXPECT_FALSE(read(std::string(40'000, 'x')));
    EXPECT_EQ(call.status, 114);
    EXPECT_EQ(looks(), "[]deep");
}

} // namespace
} // namespace engine
