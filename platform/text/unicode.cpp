// Between Unicode and the characters of the system.
#include "platform/text.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

namespace platform {
namespace {

// Letters that the system lacks, each behind the one that comes nearest.
constexpr std::u16string_view nearestLetters =
    u"AĀĂĄǍǠȀȂȦȺḀẠẢẬẮẰẲẴẶ aāăąǎǡȁȃȧḁạảậắằẳẵặ ÂẤẦẨẪ âấầẩẫ ÄǞ äǟ ÅǺ åǻ BƁḂḄḆ bƀḃḅḇ CĆĈĊČȻ cćĉċčȼ ÇḈ çḉ "
    u"DĎḊḌḎḐḒ dďđḋḍḏḑḓ EĒĔĖĘĚƏȄȆȨɆḔḖḘḚḜẸẺẼỆ eēĕėęěǝȅȇȩɇḕḗḙḛḝẹẻẽệ ÊẾỀỂỄ êếềểễ FḞ fḟ GĜĞĠĢǤǦǴḠ "
    u"gĝğġģǥǧǵḡ HĤĦȞḢḤḦḨḪ hĥħȟḣḥḧḩḫẖ IĨĪĬĮİƗǏȈȊḬỈỊ iĩīĭįıǐȉȋḭỉị ÏḮ ïḯ JĴɈ jĵǰȷɉ KĶǨḰḲḴ kķĸǩḱḳḵ "
    u"LĹĻĽŁḶḸḺḼ lĺļľłḷḹḻḽ MḾṀṂ mḿṁṃ NŃŅŇŊǸṄṆṈṊ nńņňŋǹṅṇṉṋ OŌŎŐƠǑǪǬȌȎȮȰṐṒỌỎỘỚỜỞỠỢ "
    u"oōŏőơǒǫǭȍȏȯȱṑṓọỏộớờởỡợ ÔỐỒỔỖ ôốồổỗ ÕȬṌṎ õȭṍṏ ÖȪ öȫ PṔṖ pṕṗ RŔŖŘȐȒɌṘṚṜṞ rŕŗřȑȓɍṙṛṝṟ SŚŜŞȘṠṢṤṨ "
    u"sśŝşſșṡṣṥṩẛ ŠṦ šṧ TŢŤŦȚṪṬṮṰ tţťŧțṫṭṯṱẗ UŨŪŬŮŰŲƯǓȔȖṲṴṶṸṺỤỦỨỪỬỮỰ uũūŭůűųưǔȕȗṳṵṷṹṻụủứừửữự ÜǕǗǙǛ "
    u"üǖǘǚǜ VṼṾ vṽṿ WŴẀẂẄẆẈ wŵẁẃẅẇẉẘ XẊẌ xẋẍ YŶȲɎẎỲỴỶỸ yŷȳɏẏẙỳỵỷỹ ZŹŻƵẐẒẔ zźżƶẑẓẕ ßẞ ÆǢǼ æǣǽ ÐĐƉ ØǾ "
    u"øǿ \"ʺ″ 'ʹ′ *∗ -‐‑− /⁄∕ ·∙⋅ –‒ —― ‘ʻ‛ ’ʼ “‟ •‣▪●◦";
// Each of the characters is replaced by letters; where these are empty, it is dropped.
constexpr struct {
    std::string_view letters;
    std::u16string_view characters;
} severalLetters[] = {
    {"DZ", u"ǄǱ"},
    {"Dz", u"ǅǲ"},
    {"dz", u"ǆǳ"},
    {"ff", u"ﬀ"},
    {"ffi", u"ﬃ"},
    {"ffl", u"ﬄ"},
    {"fi", u"ﬁ"},
    {"fl", u"ﬂ"},
    {"IJ", u"Ĳ"},
    {"ij", u"ĳ"},
    {"LJ", u"Ǉ"},
    {"Lj", u"ǈ"},
    {"lj", u"ǉ"},
    {"NJ", u"Ǌ"},
    {"Nj", u"ǋ"},
    {"nj", u"ǌ"},
    {"No", u"№"},
    {"st", u"ﬅﬆ"},
    {"->", u"→"},
    {"<-", u"←"},
    {"<=", u"≤"},
    {"<>", u"≠"},
    {">=", u"≥"},
    {"L", u"Ŀ"},
    {"l", u"ŀ"},
    {"'n", u"ŉ"},
    {" ", u"\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u2007\u2008\u2009\u200A\u202F\u205F\u3000"},
    {"", u"\u200B\u200C\u200D\u200E\u200F\u2060\uFE0F\uFEFF"}};

// Accents that stand behind their letter: by turns the letter alone, and with the accent.
constexpr struct {
    char16_t accent;
    std::u16string_view pairs;
} accents[] = {{0x0300, u"AÀEÈIÌOÒUÙaàeèiìoòuù"},
               {0x0301, u"AÁEÉIÍOÓUÚYÝaáeéiíoóuúyý"},
               {0x0302, u"AÂEÊIÎOÔUÛaâeêiîoôuû"},
               {0x0303, u"AÃNÑOÕaãnñoõ"},
               {0x0308, u"AÄEËIÏOÖUÜYŸaäeëiïoöuüyÿ"},
               {0x030A, u"AÅaå"},
               {0x030C, u"SŠZŽsšzž"},
               {0x0327, u"CÇcç"}};
constexpr char32_t firstAccent = 0x0300, lastAccent = 0x036F;

// The codes 128 to 159 are searched one by one, since their Unicode values lie scattered: U+20AC
// gives 0x80. Empty when the system has no such character.
std::optional<char> codeOf(char32_t character) {
    if (character < 128 || (character >= 160 && character < 256)) return static_cast<char>(character);
    for (int code = 128; code < 160; ++code)
        if (unicodeOf(static_cast<unsigned char>(code)) == character) return static_cast<char>(code);
    return std::nullopt;
}

// Null when nothing comes near. The text belongs to a map that is built on the first call and then
// kept, so the pointer stays good.
const std::string *nearestTo(char32_t character) {
    static const auto all = [] {
        std::unordered_map<char32_t, std::string> all;
        char nearest = 0;
        // A blank ends a group, and the first character after it is what the others turn into: in
        // AĀĂ, both Ā and Ă give A. That first one must have a code, because the result of codeOf
        // is used without a test.
        for (const char16_t character : nearestLetters)
            if (character == ' ')
                nearest = 0;
            else if (!nearest)
                nearest = *codeOf(character);
            else
                all.emplace(character, std::string(1, nearest));
        for (const auto &[letters, characters] : severalLetters)
            for (const char16_t character : characters) all.emplace(character, letters);
        return all;
    }();
    const auto found = all.find(character);
    return found == all.end() ? nullptr : &found->second;
}

// Puts the accented letter in place of the last one: e and 0x0301 give 0xE9. An accent that is not
// listed, or not for this letter, is dropped and the letter stays.
void joinAccent(std::string &text, char32_t accent) {
    const auto *const known =
        std::ranges::find_if(accents, [&](const auto &each) { return each.accent == accent; });
    if (text.empty() || known == std::end(accents)) return;
    const char16_t letter = unicodeOf(static_cast<unsigned char>(text.back()));
    for (size_t i = 0; i < known->pairs.size(); i += 2)
        if (known->pairs[i] == letter) text.back() = *codeOf(known->pairs[i + 1]);
}

// Reads one character and moves position on; a broken sequence counts as one unknown character a byte.
char32_t nextCharacter(std::string_view text, size_t &position) {
    const auto byte = static_cast<unsigned char>(text[position++]);
    if (byte < 0x80) return byte;
    // The first byte tells how many follow; 0 means that it cannot begin a longer sequence.
    const int more = byte >= 0xF0 && byte < 0xF8   ? 3
                     : byte >= 0xE0 && byte < 0xF0 ? 2
                     : byte >= 0xC0 && byte < 0xE0 ? 1
                                                   : 0;
    // On failure position stays just behind the first byte, so the next call goes on from there:
    // E2 82 41 gives two unknown characters and an A.
    if (more == 0 || position + more > text.size()) return 0xFFFD;
    // The mask keeps the value bits of the first byte. For C3 A9 that is 3, and 3 << 6 | 0x29
    // makes 0xE9, é.
    char32_t value = byte & (0x3F >> more);
    for (int i = 0; i < more; ++i) {
        const auto next = static_cast<unsigned char>(text[position + i]);
        if ((next & 0xC0) != 0x80) return 0xFFFD;
        value = value << 6 | (next & 0x3F);
    }
    position += more;
    return value;
}

// With a mark in front that tells the order of the bytes.
std::string fromUtf16(std::string_view bytes) {
    // Needs the two bytes of the mark, which fromTextFile has found before it calls. high is the
    // offset of the upper byte within each unit.
    const size_t high = bytes[0] == '\xFE' ? 0 : 1;
    const auto unit = [&](size_t at) {
        return static_cast<char32_t>(static_cast<unsigned char>(bytes[at + high]) << 8 |
                                     static_cast<unsigned char>(bytes[at + 1 - high]));
    };
    std::string result;
    // Starts behind the mark and leaves out a single byte at the end. The first half of a
    // surrogate pair becomes a ?, so the whole pair gives just one.
    for (size_t at = 2; at + 1 < bytes.size(); at += 2)
        // The second half of a pair tells nothing new.
        if (const char32_t character = unit(at); character < 0xDC00 || character > 0xDFFF)
            appendUnicode(result, character);
    return result;
}

} // namespace

std::string toUtf8(std::string_view windows1252) {
    std::string result;
    result.reserve(windows1252.size());
    for (const char c : windows1252) {
        // The values stay below 0x10000, so three bytes are enough: U+20AC becomes E2 82 AC.
        const char16_t value = unicodeOf(static_cast<unsigned char>(c));
        if (value < 0x80) {
            result += static_cast<char>(value);
        } else if (value < 0x800) {
            result += static_cast<char>(0xC0 | value >> 6);
            result += static_cast<char>(0x80 | (value & 0x3F));
        } else {
            result += static_cast<char>(0xE0 | value >> 12);
            result += static_cast<char>(0x80 | (value >> 6 & 0x3F));
            result += static_cast<char>(0x80 | (value & 0x3F));
        }
    }
    return result;
}

// Goes from exact to rough: the character's own code, an accent for the letter at the end of text,
// a near replacement, then ?. An accent can join its letter only if both go to the same text, one
// after the other.
void appendUnicode(std::string &text, char32_t character) {
    if (const std::optional<char> code = codeOf(character))
        text += *code;
    else if (character >= firstAccent && character <= lastAccent)
        joinAccent(text, character);
    else if (const std::string *const nearest = nearestTo(character))
        text += *nearest;
    else
        text += '?';
}

std::string fromUtf8(std::string_view utf8) {
    std::string result;
    // This is room enough: no replacement is longer than its character in UTF-8. ﬃ takes three
    // bytes either way.
    result.reserve(utf8.size());
    for (size_t position = 0; position < utf8.size();) appendUnicode(result, nextCharacter(utf8, position));
    return result;
}

bool isUtf8(std::string_view bytes) {
    for (size_t position = 0; position < bytes.size();) {
        const size_t at = position;
        // nextCharacter also returns 0xFFFD for a text that properly contains this character, as
        // EF BF BD, so the bytes have to tell the two apart.
        if (nextCharacter(bytes, position) == 0xFFFD && bytes.substr(at, position - at) != "\xEF\xBF\xBD")
            return false;
    }
    return true;
}

// A mark in front decides. Behind the UTF-8 mark, broken bytes turn into ?; without a mark, one
// broken sequence is enough to take the text for the system's own characters and keep it as it is.
// The UTF-8 mark itself vanishes, since U+FEFF is replaced by nothing.
std::string fromTextFile(std::string_view bytes) {
    if (bytes.starts_with("\xFF\xFE") || bytes.starts_with("\xFE\xFF")) return fromUtf16(bytes);
    return bytes.starts_with("\xEF\xBB\xBF") || isUtf8(bytes) ? fromUtf8(bytes) : std::string(bytes);
}

} // namespace platform
