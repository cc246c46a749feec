/*
 * Changes case, classifies, compares and converts texts of one-byte characters through tables of
 * 256 entries worked out at compile time. The letter pairs come from data::characters; the sorting
 * order builds on them, and the OEM table on the Unicode values in high and oemHigh, so each table
 * must stand behind those it reads. The functions at the end look codes up and change no shared
 * state.
 */
#include "platform/text.h"

#include "data/characters.h"

#include <algorithm>
#include <array>

namespace platform {
namespace {

struct CaseTable {
    std::array<unsigned char, 256> lower, upper;

    // upper reverses lower. Mapping each code to itself needs a loop of its own: in a single loop,
    // the entry that 'A' (65) writes for 'a' (97) would be overwritten once 97 is reached.
    constexpr CaseTable() : lower(), upper() {
        for (int c = 0; c < 256; ++c) {
            lower[c] = data::characters[c].lower;
            upper[c] = static_cast<unsigned char>(c);
        }
        for (int c = 0; c < 256; ++c)
            if (lower[c] != c) upper[lower[c]] = static_cast<unsigned char>(c);
    }
};

constexpr CaseTable cases;

// Where small letters stand in sorted texts: those with accents beside those without; å, æ, ø and þ after z.
constexpr std::array<unsigned char, 256> order = [] {
    std::array<unsigned char, 256> order = cases.lower;
    // Each pair is the plain letter, then the one sorted beside it. These are codes of the
    // character set, not Unicode values, hence \x9A for š; all must stay below 256 to index the
    // table.
    constexpr std::u16string_view pairs = u"aàaáaâaãaäcçdðeèeéeêeëiìiíiîiïnñoòoóoôoõoösßuùuúuûuüyýyÿ"
                                          u"s\x9Az\x8Ez\x9Eo\x9C"; // š, Ž, ž and œ
    for (size_t i = 0; i < pairs.size(); i += 2) order[pairs[i + 1]] = static_cast<unsigned char>(pairs[i]);
    return order;
}();

// Unicode values of the codes 128 to 159; the unassigned ones stand for themselves, so nothing is lost on the
// way.
constexpr std::array<char16_t, 32> high = {0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                           0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,
                                           0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                           0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

// The upper half of the older character set (code page 850).
constexpr std::u16string_view oemHigh =
    u"\u00C7\u00FC\u00E9\u00E2\u00E4\u00E0\u00E5\u00E7\u00EA\u00EB\u00E8\u00EF\u00EE\u00EC\u00C4\u00C5"
    u"\u00C9\u00E6\u00C6\u00F4\u00F6\u00F2\u00FB\u00F9\u00FF\u00D6\u00DC\u00F8\u00A3\u00D8\u00D7\u0192"
    u"\u00E1\u00ED\u00F3\u00FA\u00F1\u00D1\u00AA\u00BA\u00BF\u00AE\u00AC\u00BD\u00BC\u00A1\u00AB\u00BB"
    u"\u2591\u2592\u2593\u2502\u2524\u00C1\u00C2\u00C0\u00A9\u2563\u2551\u2557\u255D\u00A2\u00A5\u2510"
    u"\u2514\u2534\u252C\u251C\u2500\u253C\u00E3\u00C3\u255A\u2554\u2569\u2566\u2560\u2550\u256C\u00A4"
    u"\u00F0\u00D0\u00CA\u00CB\u00C8\u0131\u00CD\u00CE\u00CF\u2518\u250C\u2588\u2584\u00A6\u00CC\u2580"
    u"\u00D3\u00DF\u00D4\u00D2\u00F5\u00D5\u00B5\u00FE\u00DE\u00DA\u00DB\u00D9\u00FD\u00DD\u00AF\u00B4"
    u"\u00AD\u00B1\u2017\u00BE\u00B6\u00A7\u00F7\u00B8\u00B0\u00A8\u00B7\u00B9\u00B3\u00B2\u25A0\u00A0";

struct OemTable {
    std::array<unsigned char, 256> toOem, toAnsi;

    // Pairs the codes one to one, so each table undoes the other. Equal characters go first: é,
    // 0xE9, is the third entry of oemHigh and gets 130. Then the leftovers meet: 128 (€) gets 176,
    // the first code still free.
    constexpr OemTable() : toOem(), toAnsi() {
        std::array<bool, 256> ansiDone{}, oemDone{};
        const auto pair = [&](int ansi, int oem) {
            toOem[ansi] = static_cast<unsigned char>(oem);
            toAnsi[oem] = static_cast<unsigned char>(ansi);
            ansiDone[ansi] = oemDone[oem] = true;
        };
        for (int c = 0; c < 128; ++c) pair(c, c);
        for (int ansi = 128; ansi < 256; ++ansi)
            for (int oem = 128; oem < 256; ++oem)
                if (oemHigh[oem - 128] == (ansi < 160 ? high[ansi - 128] : ansi)) pair(ansi, oem);
        // What only one side has is paired in rising order.
        for (int ansi = 128, oem = 128; ansi < 256; ++ansi) {
            // Both halves have 128 codes and each pair takes one from either, so a free partner is
            // left for each code that comes here.
            if (ansiDone[ansi]) continue;
            while (oemDone[oem]) ++oem;
            pair(ansi, oem);
        }
    }
};

constexpr OemTable oem;

std::string converted(std::string_view text, const std::array<unsigned char, 256> &table) {
    std::string result(text);
    // char may be signed; without the inner cast, codes from 128 up could index before the table.
    for (char &c : result) c = static_cast<char>(table[static_cast<unsigned char>(c)]);
    return result;
}

int sign(int difference) {
    return (difference > 0) - (difference < 0);
}

} // namespace

unsigned char AnsiLower(unsigned char character) {
    return cases.lower[character];
}
unsigned char AnsiUpper(unsigned char character) {
    return cases.upper[character];
}

std::string AnsiLower(std::string_view text) {
    std::string result(text);
    for (char &c : result) c = static_cast<char>(cases.lower[static_cast<unsigned char>(c)]);
    return result;
}

std::string AnsiUpper(std::string_view text) {
    std::string result(text);
    for (char &c : result) c = static_cast<char>(cases.upper[static_cast<unsigned char>(c)]);
    return result;
}

bool IsCharUpper(unsigned char c) {
    return cases.lower[c] != c;
}
bool IsCharLower(unsigned char c) {
    // 223, ß, has no capital in the table and is named here to count as a letter.
    return cases.upper[c] != c || c == 223;
}
bool IsCharAlpha(unsigned char c) {
    return IsCharUpper(c) || IsCharLower(c);
}
bool IsCharAlphaNumeric(unsigned char c) {
    return IsCharAlpha(c) || (c >= '0' && c <= '9');
}

int lstrcmp(std::string_view a, std::string_view b) {
    // string_view compares its bytes as unsigned, so 0xE9 stands after z.
    return sign(a.compare(b));
}

// The first difference in order decides, then the length, and last the first difference in
// accents. cot\xE9 stands before c\xF4te because o is less than \xF4 at the second letter, and
// before Coten because it is shorter.
int lstrcmpi(std::string_view a, std::string_view b) {
    const size_t common = std::min(a.size(), b.size());
    int accents = 0; // decide between texts that are the same without them
    for (size_t i = 0; i < common; ++i) {
        const unsigned char inA = cases.lower[static_cast<unsigned char>(a[i])],
                            inB = cases.lower[static_cast<unsigned char>(b[i])];
        if (inA == inB) continue;
        if (order[inA] != order[inB]) return sign(order[inA] - order[inB]);
        if (accents == 0) accents = inA - inB;
    }
    if (a.size() != b.size()) return a.size() > b.size() ? 1 : -1;
    return sign(accents);
}

char16_t unicodeOf(unsigned char character) {
    // Outside 128 to 159, code and Unicode value are the same.
    return character >= 128 && character < 160 ? high[character - 128] : character;
}

std::string AnsiToOem(std::string_view text) {
    return converted(text, oem.toOem);
}

std::string OemToAnsi(std::string_view text) {
    return converted(text, oem.toAnsi);
}

} // namespace platform
