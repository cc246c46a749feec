/*
 * Translates the look of a font between a FontDescription and the values that scripts use: style
 * bits to and from keywords, a face by its name, heights to and from points. One table of keywords
 * and bits serves both directions of the style.
 */
#include "engine/text/font_lists.h"

#include "engine/books/page_geometry.h"
#include "engine/status.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "engine/values/types.h"
#include "utilities/units.h"

namespace engine {
namespace {

constexpr uint16_t regular = 5; // of the keywords

// In the order in which they are pushed.
struct StyleWord {
    uint16_t keyword;
    uint8_t mask, bits;
};
// Subscript and superscript share one mask, so a word fits only if the whole position matches:
// 0x20 is subscript, 0x40 superscript, 0 neither.
constexpr StyleWord styleWords[] = {
    {3, fontStyle::strikeout, fontStyle::strikeout}, {4, fontStyle::underline, fontStyle::underline},
    {2, fontStyle::italic, fontStyle::italic},       {1, fontStyle::bold, fontStyle::bold},
    {7, fontStyle::position, fontStyle::subscript},  {8, fontStyle::position, fontStyle::superscript},
};

} // namespace

Value FontStyleToList(CallRecord &call, const FontDescription &font) {
    const Value list = VALUENEWSTACK(call);
    const auto push = [&](uint16_t keyword) {
        STACKPUSHONE(call, list, Value::keyword(keywordType::fontStyle, keyword));
    };
    for (const StyleWord &word : styleWords)
        if ((font.style & word.mask) == word.bits) push(word.keyword);
    if (!STACKGETSIZE(call, list)) push(regular);
    return list;
}

bool FontStyleFromList(CallRecord &call, FontDescription &font, Value list) {
    uint8_t style = 0;
    // Null counts as an empty list and clears the whole look, as regular alone does.
    const uint32_t count = isList(list) ? STACKGETSIZE(call, list) : !list.isNull();
    const TryOnly trying(call);
    for (uint32_t i = 0; i < count; ++i) {
        const Value item = isList(list) ? STACKELEMENT(call, list, i) : list;
        if (item.isNull()) continue;
        const Value word = VALUEAS(call, keywordType::fontStyle, item);
        if (!word) return fail(call, status::valueNotAllowed);
        if (word.keywordNumber() == regular) continue;
        const auto *const found = std::ranges::find(styleWords, word.keywordNumber(), &StyleWord::keyword);
        if (found == std::end(styleWords)) return fail(call, status::valueNotAllowed);
        style |= found->bits;
    }
    if ((style & fontStyle::position) == fontStyle::position) return fail(call, status::valueNotAllowed);
    // Reached only when all words were good, so a refused list leaves the font as it was. Bits
    // outside the look stay: 0x11 with the list italic becomes 0x12.
    font.style = static_cast<uint8_t>((font.style & ~fontStyle::look) | style);
    return true;
}

bool FontFaceFromText(CallRecord &call, FontDescription &font, std::string_view face) {
    constexpr size_t longest = 30;
    if (face.size() > longest) {
        CDBSETPLERR(call, errorNumber::textTooLong, face);
        return false;
    }
    FontFillFromDisplay(font, face);
    return true;
}

int16_t FontHeightFromPoints(int points) {
    // Negative, which to Windows means the height of the letters without internal leading. The way
    // back drops the sign.
    return stored(-utilities::CYTTOPYT(utilities::TYTTOCYT(points)));
}
int PointsFromFontHeight(int height) {
    return std::abs(utilities::CYTTOTYT(utilities::PYTTOCYT(height)));
}

} // namespace engine
