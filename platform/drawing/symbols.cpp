/*
 * Maps the character codes of a symbol font to Unicode and draws signs from a table of strokes.
 * drawSign finds the sign, scales its grid points to the font size, collects the pixels of the
 * lines between them and thickens these with the disc of sweep. Signs without an entry get width 0
 * and no pixels. The table's form is checked at compile time, because drawSign steps through the
 * strokes without checks of its own.
 */
#include "platform/drawing/symbols.h"

#include "platform/drawing/mapping.h"
#include "platform/drawing/shapes.h"

#include <string_view>

namespace platform {

namespace {

// Codes 32 to 126 and 160 to 254. The second forms of theta and phi are drawn as the first ones.
constexpr std::u32string_view lowCodes =
    U" !∀#∃%&∋()*+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙθΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_‾αβχδεφγηιφκλμνοπθρστυϖωξψζ{|}~";
constexpr std::u32string_view highCodes =
    U"€Υ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√·¬∧∨⇔⇐⇑⇒⇓◊‹®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪ ›∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭";
// 95 is the number of codes in each range, so the lookups in unicodeOfSymbol stay inside the
// strings.
static_assert(lowCodes.size() == 95 && highCodes.size() == 95);

// Strokes on a grid of 10 x 10 (A is 10), x to the right and y upwards, as tall as a capital; pieces of
// brackets fill the cell from top to bottom, so that they join.
struct Sign {
    char32_t code;
    int width; // tenths of the em square
    // Two digits make a point, x before y, and a space begins a new stroke: "0A50AA 2686" runs
    // from the top left to the bottom middle and the top right, then draws a bar from (2, 6) to
    // (8, 6).
    std::string_view strokes;
    bool wholeCell = false;
};

constexpr Sign signs[] = {
    {U'∀', 7, "0A50AA 2686"},
    {U'∃', 6, "0AAAA000 15A5"},
    {U'∋', 7, "0A7AA7A37000 05A5"},
    {U'∈', 7, "AA3A070330A0 05A5"},
    {U'∉', 7, "AA3A070330A0 05A5 208A"},
    {U'≅', 6, "083A77A9 05A5 02A2"},
    {U'ϖ', 8, "07A7 2703205280A387"},
    {U'∴', 8, "5859 1112 9192"},
    {U'⊥', 7, "5A50 00A0"},
    {U'∝', 7, "A878321205183872A2"},
    {U'⏐', 6, "505A", true},
    {U'⎯', 10, "05A5"},
    {U'↵', 7, "AAA404 370431"},
    {U'ℵ', 8, "0AA0 AAA774 000437"},
    {U'ℑ', 7, "2A8AA8 5A5332 0020A0"},
    {U'ℜ', 8, "0A3A30 3A8AA76535 65A0"},
    {U'℘', 7, "30385A8AA78434"},
    {U'⊗', 8, "3A7AA7A3703003073A 2288 2882"},
    {U'⊕', 8, "3A7AA7A3703003073A 5A50 05A5"},
    {U'∅', 8, "3A7AA7A3703003073A 00AA"},
    {U'∪', 8, "0A033070A3AA"},
    {U'⊃', 7, "0979A7A47202"},
    {U'⊇', 7, "0979A7A47202 00A0"},
    {U'⊂', 7, "A939070432A2"},
    {U'⊆', 7, "A939070432A2 00A0"},
    {U'⊄', 7, "A939070432A2 208A"},
    {U'∠', 8, "AA00A0"},
    {U'∇', 7, "0AAA500A"},
    {U'∧', 6, "005AA0"},
    {U'∨', 6, "0A50AA"},
    {U'⇔', 10, "2787 2383 3A0530 7AA570"},
    {U'⇐', 10, "27A7 23A3 4A0540"},
    {U'⇒', 10, "0787 0383 6AA560"},
    {U'⇑', 6, "3038 7078 065AA6"},
    {U'⇓', 6, "3A32 7A72 0450A4"},
    {U'⎛', 4, "8A4740", true},
    {U'⎜', 4, "404A", true},
    {U'⎝', 4, "4A4380", true},
    {U'⎡', 4, "8A4A40", true},
    {U'⎢', 4, "404A", true},
    {U'⎣', 4, "4A4080", true},
    {U'⎧', 5, "8A5850", true},
    {U'⎨', 5, "5A57255350", true},
    {U'⎩', 5, "5A5280", true},
    {U'⎪', 5, "505A", true},
    {U'⎮', 7, "505A", true},
    {U'⎞', 4, "2A6760", true},
    {U'⎟', 4, "606A", true},
    {U'⎠', 4, "6A6320", true},
    {U'⎤', 4, "2A6A60", true},
    {U'⎥', 4, "606A", true},
    {U'⎦', 4, "6A6020", true},
    {U'⎫', 5, "2A5850", true},
    {U'⎬', 5, "5A57855350", true},
    {U'⎭', 5, "5A5220", true},
};

constexpr int digit(char c) {
    return c == 'A' ? 10 : c - '0';
}

// Checks the length of each stroke, not whether its characters are valid digits. Skipping length +
// 1 passes the space, or ends the loop after the last stroke.
constexpr bool complete() {
    for (const Sign &sign : signs)
        for (size_t at = 0; at < sign.strokes.size();) {
            const size_t length = std::min(sign.strokes.find(' ', at), sign.strokes.size()) - at;
            if (length % 2 != 0 || length < 4) return false;
            at += length + 1;
        }
    return true;
}
static_assert(complete(), "a stroke has at least two points of two digits");

const Sign *findSign(char32_t code) {
    const auto sign = std::ranges::find(signs, code, &Sign::code);
    return sign == std::end(signs) ? nullptr : sign;
}

} // namespace

// Codes outside both ranges become a space.
char32_t unicodeOfSymbol(unsigned char character) {
    if (character >= 32 && character < 127) return lowCodes[character - 32];
    return character >= 160 && character < 255 ? highCodes[character - 160] : U' ';
}

int widthOfSign(char32_t code, int size) {
    const Sign *const sign = findSign(code);
    return sign ? scaled(size, sign->width, 10) : 0;
}

Boxes drawSign(char32_t code, int size, const RealFont::Figures &figures) {
    const Sign *const sign = findSign(code);
    if (!sign) return {};
    const int width = widthOfSign(code, size), pen = std::max(1, size / 18);
    // Grid height 0 lies on the last row above the baseline, or for whole cells at the cell's full
    // height, where the next cell below begins.
    const int bottom = sign->wholeCell ? figures.height : figures.ascent - 1;
    const int height = sign->wholeCell ? figures.height : scaled(size, 6, 10);
    // Half the pen is added because sweep widens the lines beyond their points.
    const int side = sign->wholeCell ? 0 : size / 10 + pen / 2; // left free at both sides
    const auto pointAt = [&](size_t at) {
        // The 1 is taken off so that x = 10 falls on the last column before the right margin, not
        // on the one after it.
        return Point{side + scaled(width - 2 * side - 1, digit(sign->strokes[at]), 10),
                     bottom - scaled(height, digit(sign->strokes[at + 1]), 10)};
    };
    std::vector<Rect> pixels;
    const auto add = [&](const Rect &run) {
        // Steep lines yield runs several rows high, which are cut into single rows for fromRows.
        for (int y = run.top; y < run.bottom; ++y) pixels.push_back({run.left, y, run.right, y + 1});
    };
    const std::string_view strokes = sign->strokes;
    for (size_t at = 2; at < strokes.size(); at += 2) {
        // In "0A50AA 2686" the space is at 6, so at becomes 9: the line then goes from the point
        // at 7 to the one at 9, and no line joins the two strokes.
        if (strokes[at] == ' ') at += 3; // the next stroke's second point
        const Point from = pointAt(at - 2), to = pointAt(at);
        Line(from, to).eachRun({-size, -size, 3 * size, 3 * size}, add);
        // Line leaves out its last point, so it is added here. At small sizes both points may
        // coincide; Line then yields nothing and this pixel alone remains.
        add({to.x, to.y, to.x + 1, to.y + 1});
    }
    return sweep(Boxes::fromRows(std::move(pixels)), pen);
}

} // namespace platform
