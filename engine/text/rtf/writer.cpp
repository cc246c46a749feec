#include "engine/text/rtf/writer.h"

#include "data/rtf-words.h"
#include "engine/classes/near_text.h"
#include "engine/classes/user_properties.h"
#include "engine/display/record_styles.h"
#include "engine/resources/images.h"
#include "engine/text/embedded.h"
#include "engine/text/hotwords.h"
#include "engine/text/looks.h"
#include "engine/text/paragraphs.h"
#include "engine/text/rtf/document.h"
#include "engine/text/rtf/pictures.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "engine/values/strings.h"
#include "platform/contexts.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

namespace engine {
namespace {

using data::Hotword, data::RtfEffect, data::RtfWord, data::StyleRun;

std::string_view wordFor(RtfEffect effect, int value) {
    const auto *const word = std::ranges::find_if(
        data::rtfWords, [&](const RtfWord &each) { return each.effect == effect && each.value == value; });
    return word == std::end(data::rtfWords) ? std::string_view() : word->word;
}

// The characters of a document. Its lines are short, for old programs and for people; readers put them
// together again.
class Output {
public:
    // Text of the document's own: braces and words.
    Output &operator<<(std::string_view word) {
        constexpr size_t longestLine = 256;
        if (document_.size() - lineStart_ + word.size() > longestLine) endLine();
        document_ += word;
        return *this;
    }
    void word(std::string_view name, int value) {
        *this << "\\" + std::string(name) + std::to_string(value) + " ";
    }
    void word(std::string_view name) { *this << "\\" + std::string(name) + " "; }
    void onOff(std::string_view name, bool on) { on ? word(name) : word(name, 0); }

    // Any characters.
    void text(std::string_view characters) {
        while (!characters.empty()) {
            const auto *const special = std::ranges::find_if(characters, isSpecial);
            size_t length = static_cast<size_t>(special - characters.begin());
            if (length == 0) {
                escaped(characters[0]);
                length = 1;
            } else {
                constexpr size_t longestPiece = 200;
                // Lines break behind words.
                if (length > longestPiece) {
                    const size_t blank = characters.rfind(' ', longestPiece - 1);
                    length = blank == characters.npos ? longestPiece : blank + 1;
                }
                *this << characters.substr(0, length);
            }
            characters.remove_prefix(length);
        }
    }
    void bytes(std::span<const std::byte> bytes) {
        constexpr size_t inLine = 32;
        for (size_t i = 0; i < bytes.size(); ++i) {
            if (i % inLine == 0) endLine();
            document_ += hexDigits[std::to_integer<size_t>(bytes[i] >> 4)];
            document_ += hexDigits[std::to_integer<size_t>(bytes[i] & std::byte{15})];
        }
    }
    void endLine() {
        document_ += "\r\n";
        lineStart_ = document_.size();
    }
    std::string take() { return std::move(document_); }

private:
    static bool isSpecial(char c) {
        return static_cast<unsigned char>(c) < ' ' || c == '\\' || c == '{' || c == '}';
    }
    void escaped(char character) {
        const std::string_view known = wordFor(RtfEffect::character, character);
        const auto code = static_cast<unsigned char>(character);
        if (known.empty())
            *this << std::string("\\'") + hexDigits[code >> 4] + hexDigits[code & 15];
        else if (isSpecial(known[0]))
            *this << "\\" + std::string(known);
        else
            word(known);
    }

    static constexpr std::string_view hexDigits = "0123456789abcdef";
    std::string document_;
    size_t lineStart_ = 0;
};

class Writer {
public:
    Writer(const Text &text, TextRange range, RtfPictures pictures)
        : text_(text), range_(range), pictures_(pictures) {
        const data::Field &field = text.field();
        colors_ = {colorOf(field.fillColor), colorOf(field.strokeColor)};
        addFormat(plainFormat);
        if (range.isEmpty()) return;
        const size_t first = text.runAt(range.from), last = text.runAt(range.to - 1);
        runs_ = text.runs().subspan(first, last - first + 1);
        for (const StyleRun &run : runs_) {
            addFormat(run.format);
            if (run.flags & runFlag::ownColor && colorNumbers_.try_emplace(run.value, colors_.size()).second)
                colors_.push_back(run.value);
        }
    }

    std::string write() {
        out_ << "{\\rtf1 \\ansi \\deff0 ";
        writeTables();
        out_.word("pard");
        writeParagraph();
        writeWords();
        out_ << "}";
        out_.endLine();
        return out_.take();
    }

private:
    struct Format {
        uint16_t format;
        size_t font;
        FontDescription description;
    };

    void addFormat(uint16_t format) {
        if (std::ranges::find(formats_, format, &Format::format) != formats_.end()) return;
        const FontDescription font =
            format == plainFormat ? TextDefaultFormat(text_) : FormatDescribe(text_.book(), format);
        const std::string_view face = font.face;
        const auto known = std::ranges::find(
            fonts_, face, [](const FontDescription &each) { return std::string_view(each.face); });
        formats_.push_back({format, static_cast<size_t>(known - fonts_.begin()), font});
        if (known == fonts_.end()) fonts_.push_back(font);
    }

    void writeTables() {
        out_ << "{\\fonttbl ";
        for (size_t i = 0; i < fonts_.size(); ++i) {
            out_ << "{";
            out_.word("f", static_cast<int>(i));
            const std::string_view family = wordFor(RtfEffect::family, fonts_[i].pitchAndFamily & 0xF0);
            if (!family.empty()) out_.word(family);
            out_.text(fonts_[i].face);
            out_ << ";}";
        }
        out_ << "}{\\colortbl ";
        for (const uint32_t color : colors_) {
            out_.word("red", color & 0xFF);
            out_.word("green", color >> 8 & 0xFF);
            out_.word("blue", color >> 16 & 0xFF);
            out_ << ";";
        }
        out_ << "}{\\stylesheet {\\s0 ";
        writeParagraph();
        writeLetters(plainFormat, ownColor);
        out_ << "\\snext0 field text;}}";
        out_.endLine();
    }

    void writeParagraph() {
        const ParagraphLook look = ParagraphGet(text_.field());
        out_.word(wordFor(RtfEffect::alignment, look.alignment));
        out_.word("fi", look.firstIndent - look.leftIndent);
        out_.word("li", look.leftIndent);
        out_.word("ri", look.rightIndent);
        const int points = wholePoints(formats_[0].description);
        out_.word("sl", look.spacing == 1 ? 30 * points : look.spacing == 2 ? 40 * points : 0);
        if (look.decimalTabs) out_.word("tqdec");
        if (look.tabSpacing) out_.word("tx", look.tabSpacing);
    }

    void writeLetters(uint16_t format, size_t color, bool isHotword = false) {
        const auto known = std::ranges::find(formats_, format, &Format::format);
        const FontDescription &font = known->description;
        const auto is = [&](uint8_t bit) { return (font.style & bit) != 0; };
        out_.onOff("b", is(fontStyle::bold));
        out_.onOff("i", is(fontStyle::italic));
        out_.onOff("strike", is(fontStyle::strikeout));
        out_.word("f", static_cast<int>(known->font));
        out_.word("fs", 2 * wholePoints(font));
        out_.word(isHotword ? "uldb" : is(fontStyle::underline) ? "ul" : "ulnone");
        constexpr int shift = 6;
        const int position = font.style & fontStyle::position;
        if (position == fontStyle::subscript) {
            out_.word("dn", shift);
        } else if (position) {
            out_.word("up", shift);
        } else {
            out_.word("up", 0);
            out_.word("dn", 0);
        }
        out_.word("cf", static_cast<int>(color));
    }

    void writeWords() {
        HotwordPlace hotword(0);
        const auto endHotword = [&] {
            if (const Hotword *const record = hotword ? nearRecord(text_.inSegment(), hotword) : nullptr)
                writeHotword(*record);
        };
        int at = range_.from;
        for (const StyleRun &run : runs_) {
            if (run.hotword != hotword) {
                endHotword();
                hotword = run.hotword;
            }
            const bool isLast = &run == &runs_.back();
            const int end = isLast ? range_.to : int{(&run)[1].start};
            const size_t color = run.flags & runFlag::ownColor ? colorNumbers_.at(run.value) : ownColor;
            writeLetters(run.format, color, bool{run.hotword});
            if (run.flags & runFlag::object) {
                writePicture(run);
                at = end;
            } else {
                writeLines(at, end);
            }
        }
        endHotword();
    }

    // A line break may begin in one run and end in the next.
    void writeLines(int &at, int end) {
        const std::string_view characters = text_.characters().substr(0, static_cast<size_t>(range_.to));
        while (at < end) {
            const size_t from = static_cast<size_t>(at);
            const size_t next = std::min(characters.find("\r\n", from), static_cast<size_t>(end));
            out_.text(characters.substr(from, next - from));
            at = static_cast<int>(next);
            if (at == end) return;
            out_.word("par");
            out_.endLine();
            at += 2;
        }
    }

    void writePicture(const StyleRun &run) {
        const ResourceReference picture = objectIn(text_.inSegment(), run);
        const data::EmbeddedObject *const object = text_.objectOf(run);
        const BookFile &book = *bookOfObject(&text_.field());
        if (!picture || !object) return;
        out_ << "{\\pict {\\*\\zorvres ";
        out_.word("restype", picture.type);
        out_.word("resid", picture.id);
        if (!book.path.empty()) {
            out_.word("resbookname");
            out_.text(book.path);
        }
        out_.word("resbookid");
        out_.text(std::to_string(book.number));
        out_.word("resmagic");
        out_.text(sessionName());
        out_ << "}";
        if (pictures_ == RtfPictures::drawn) {
            const auto millimetres = [](int units) { return units * 2540 / 1440; }; // hundredths
            out_.word("wmetafile", platform::MM_ANISOTROPIC);
            out_.word("picw", millimetres(object->width));
            out_.word("pich", millimetres(object->height));
            out_.word("picwgoal", object->width);
            out_.word("pichgoal", object->height);
            out_.bytes(metafileOf(picture, imageSize(book, picture.type, picture.id)));
        }
        out_ << "}";
    }

    // ---- Hotwords ----

    void writeHotword(const Hotword &hotword) {
        out_ << "{\\b0 \\i0 \\strike0 \\f0 \\fs20 \\ulnone \\up0 \\dn0 \\v ";
        writeProperty("Name", nearText(&hotword, hotword.name));
        size_t style = 0;
        for (size_t i = 1; i < std::size(hotwordFlag::styles); ++i)
            if (hotword.hotwordFlags & hotwordFlag::styles[i]) style = i;
        writeProperty("HotwordStyle", hotwordFlag::styleWords[style]);
        CallRecord &call = text_.call;
        const TryOnly trying(call); // some values have no text
        const Value names = UserPropertyNames(call, &hotword, hotword.userProperties);
        for (uint32_t i = 0; !names.isNull() && i < STACKGETSIZE(call, names); ++i) {
            const std::string name(textOf(call, STACKELEMENT(call, names, i)));
            const Value value = UserPropertyGet(call, &hotword, hotword.userProperties, name);
            writeProperty(name, textOf(call, VALUETOSTRING(call, value)));
        }
        out_ << "}";
    }

    void writeProperty(std::string_view name, std::string_view value) {
        constexpr size_t longestValue = 100;
        if (value.empty() || value.size() > longestValue) return;
        out_.text(escaped(name) + "=" + escaped(value) + "; ");
    }
    static std::string escaped(std::string_view text) {
        std::string result;
        for (const char c : text) {
            if (c == ';' || c == '\\' || c == '=') result += '\\';
            result += c;
        }
        return result;
    }

    static constexpr size_t ownColor = 1; // of the text

    const Text &text_;
    TextRange range_;
    RtfPictures pictures_;
    std::span<const StyleRun> runs_;
    std::vector<Format> formats_; // the first one is that of the text
    std::vector<FontDescription> fonts_;
    std::vector<uint32_t> colors_; // of the field and its letters, then those of runs
    std::unordered_map<uint32_t, size_t> colorNumbers_;
    Output out_;
};

} // namespace

std::string TextExportRtf(const Text &text, TextRange range, RtfPictures pictures) {
    return Writer(text, range, pictures).write();
}

} // namespace engine
