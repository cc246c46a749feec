/*
 * Turns the words of a script into an effect record, and values back into words. One table serves
 * the parser, the single look-ups and both enumerations. The parser cuts word after word from the
 * front of its view, and a custom speed or a colour takes its numbers from that same view, so they
 * must follow their keyword directly. Later words overwrite what earlier ones set. A record for
 * which no effect was named is destroyed before the parser returns.
 */
#include "support/effects/words.h"

#include "platform/text.h"

#include <algorithm>
#include <charconv>
#include <iterator>

namespace support {
namespace {

// No record stores these numbers: takeOption turns each into a flag or a colour.
enum Option : uint16_t { wait, noWait, notify, color, yield, noYield };

// What `value` means depends on the class: 1 is "out" among the directions, but "nowait" among the
// options.
struct Word {
    std::string_view keyword, name; // for people; not all words are shown to them
    WordClass wordClass;
    uint16_t value;
};
// Look-ups by keyword ignore the class, so a keyword may stand here only once. Where two words
// share a value, effectWord gives back the first: effectStyle::top becomes "top", not "vertical".
constexpr Word words[] = {
    {"none", "", WordClass::type, effect::none},
    {"wipe", "Wipe", WordClass::type, effect::wipe},
    {"dissolve", "Dissolve", WordClass::type, effect::dissolve},
    {"zoom", "Zoom", WordClass::type, effect::zoom},
    {"split", "Split", WordClass::type, effect::split},
    {"iris", "Iris", WordClass::type, effect::iris},
    {"spiral", "Spiral", WordClass::type, effect::spiral},
    {"rain", "Rain", WordClass::type, effect::rain},
    {"blinds", "Blinds", WordClass::type, effect::blinds},
    {"turnpage", "Turn Page", WordClass::type, effect::turnPage},
    {"fade", "Fade", WordClass::type, effect::fade},
    {"push", "Push", WordClass::type, effect::push},
    {"slide", "Slide", WordClass::type, effect::slide},
    {"drip", "Drip", WordClass::type, effect::drip},
    {"tear", "Tear", WordClass::type, effect::tear},
    {"puzzle", "Puzzle", WordClass::type, effect::puzzle},
    {"finefade", "Pixel Fade", WordClass::type, effect::pixelFade},
    {"top", "Top", WordClass::style, effectStyle::top},
    {"bottom", "Bottom", WordClass::style, effectStyle::bottom},
    {"left", "Left", WordClass::style, effectStyle::left},
    {"right", "Right", WordClass::style, effectStyle::right},
    {"lowerleft", "Lower Left", WordClass::style, effectStyle::lowerLeft},
    {"center", "Center", WordClass::style, effectStyle::center},
    {"upperright", "Upper Right", WordClass::style, effectStyle::upperRight},
    {"lowerright", "Lower Right", WordClass::style, effectStyle::lowerRight},
    {"upperleft", "Upper Left", WordClass::style, effectStyle::upperLeft},
    {"vertical", "Vertical", WordClass::style, effectStyle::top},
    {"horizontal", "Horizontal", WordClass::style, effectStyle::bottom},
    {"in", "In", WordClass::direction, 0},
    {"out", "Out", WordClass::direction, 1},
    {"slow", "", WordClass::speed, effectSpeed::slow},
    {"normal", "", WordClass::speed, effectSpeed::normal},
    {"fast", "", WordClass::speed, effectSpeed::fast},
    {"speed", "", WordClass::speed, effectSpeed::custom},
    {"wait", "", WordClass::option, wait},
    {"nowait", "", WordClass::option, noWait},
    {"notify", "", WordClass::option, notify},
    {"color", "", WordClass::option, color},
    {"yield", "", WordClass::option, yield},
    {"noyield", "", WordClass::option, noYield},
};

// What each effect can be told, in the order of lists; "|" begins a new group.
constexpr struct {
    // For an effect without a row, ZORVQVNFXENUMSTYLE answers false.
    uint8_t type;
    // Each word must also stand in the table above: one that is not found there is told like "|",
    // as the start of a group.
    std::string_view styles;
} stylesOf[] = {
    {effect::wipe, "top bottom left right"},
    {effect::zoom, "top bottom left right lowerleft upperleft lowerright upperright center | in out"},
    {effect::split, "vertical horizontal | in out"},
    {effect::spiral, "in out"},
    {effect::rain, "left right"},
    {effect::push, "top bottom left right"},
    {effect::slide, "top bottom left right | in out"},
    {effect::tear, "horizontal vertical"},
};

// The result points into the constant table, so it stays valid after the call.
const Word *findWord(std::string_view keyword) {
    const auto found = std::ranges::find_if(
        words, [keyword](const Word &word) { return platform::lstrcmpi(word.keyword, keyword) == 0; });
    return found == std::end(words) ? nullptr : found;
}

std::string_view takeWord(std::string_view &rest) {
    constexpr std::string_view between = " ,\t\n";
    // With only separators left the search gives npos. The minimum makes that the whole rest,
    // because remove_prefix must not go past the end.
    rest.remove_prefix(std::min(rest.find_first_not_of(between), rest.size()));
    // From "wipe, left" this takes "wipe" and leaves ", left" for the next call. The word is a
    // view into the caller's text, not a copy.
    const std::string_view word = rest.substr(0, rest.find_first_of(between));
    rest.remove_prefix(word.size());
    return word;
}

// Digits up to the first other character; 0 without any.
int64_t numberIn(std::string_view word) {
    // from_chars leaves the number alone when it finds no digits, so "abc" gives 0, while "12ab"
    // gives 12.
    int64_t number = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
    // Here too from_chars has not written the number; without this line a huge duration would
    // count as 0.
    if (error == std::errc::result_out_of_range) return word.starts_with('-') ? INT32_MIN : INT32_MAX;
    return number;
}

std::optional<platform::ColorRef> takeColour(std::string_view &rest) {
    uint8_t parts[3];
    for (uint8_t &part : parts) {
        const std::string_view word = takeWord(rest);
        // The words read up to here stay taken, so the parser does not meet them again as unknown
        // words.
        if (word.empty() || word.size() > 3) return std::nullopt;
        part = static_cast<uint8_t>(numberIn(word));
    }
    return platform::RGB(parts[0], parts[1], parts[2]);
}

void takeOption(EffectInfo &info, uint16_t option, std::string_view &rest) {
    switch (option) {
    case wait: info.isAsynchronous = false; break;
    case noWait: info.isAsynchronous = true; break;
    case notify: info.notifies = true; break;
    case yield: info.yields = true; break;
    case noYield: info.yields = false; break;
    case color:
        // Without three usable parts the record keeps the colour it had.
        if (const auto colour = takeColour(rest)) info.colour = colour;
        break;
    }
}

// False for a duration below 0.
bool takeSpeed(EffectInfo &info, uint16_t speed, std::string_view &rest) {
    constexpr int64_t longest = 3'600'000;
    if (speed == effectSpeed::normal) return true; // takes nothing back
    if (speed == effectSpeed::custom) {
        const std::string_view word = takeWord(rest);
        const int64_t duration = numberIn(word);
        // A "speed" at the very end of the text changes nothing and is no error.
        if (word.empty()) return true;
        if (duration < 0) return false;
        // Durations are cut off at the limit: "speed 5000000" gives 3600000.
        info.duration = static_cast<uint32_t>(std::min(duration, longest));
    }
    info.speed = static_cast<uint8_t>(speed);
    return true;
}

} // namespace

Effect ZORVQVNFXPARSESTRING(std::string_view text, uint16_t *error) {
    uint16_t none;
    // Lets the code below set the outcome without asking each time whether the caller wants it.
    uint16_t &outcome = error ? *error : none;
    outcome = text.empty() ? effectWords::empty : effectWords::understood;
    if (text.empty()) return {};
    const Effect made = ZORVQVNFXCREATEINFO();
    if (!made) return outcome = effectWords::noMemory, Effect();

    EffectInfo &info = *infoOf(made);
    bool isNamed = false;
    // `text` is this function's own view, so taking words from it leaves the caller's untouched.
    // An empty word means the end.
    for (std::string_view word; !(word = takeWord(text)).empty();) {
        const Word *const known = findWord(word);
        if (!known) {
            // Reading goes on, and known words that follow do not take the error back.
            outcome = effectWords::unknownWord;
            continue;
        }
        switch (known->wordClass) {
        case WordClass::type:
            info.type = static_cast<uint8_t>(known->value);
            // A zoom starts from the center, so a style has to come after it: "zoom top" keeps the
            // top, "top zoom" does not.
            if (info.type == effect::zoom) info.style = effectStyle::center;
            // Once set, this stays: a later "none" clears the type, but the record is still handed
            // out.
            isNamed |= info.type != effect::none;
            break;
        case WordClass::style: info.style = static_cast<uint8_t>(known->value); break;
        case WordClass::direction: info.isOutward = known->value; break;
        case WordClass::speed:
            if (takeSpeed(info, known->value, text)) break;
            // After a negative duration the record plays no effect, unless a later word names one
            // again.
            info.type = effect::none;
            outcome = effectWords::unknownWord;
            break;
        case WordClass::option: takeOption(info, known->value, text); break;
        }
    }
    if (isNamed) return made;
    // Nobody else knows the record yet, so it must end here. The outcome stays: "left slow"
    // returns no record, but counts as understood.
    ZORVQVNFXDESTROYINFO(made);
    return {};
}

std::optional<uint16_t> effectWordValue(WordClass wordClass, std::string_view keyword) {
    const Word *const word = findWord(keyword);
    // A word of another class is no match: "in" has no value as a style.
    if (!word || word->wordClass != wordClass) return std::nullopt;
    return word->value;
}

std::string_view effectWord(WordClass wordClass, uint16_t value, size_t size) {
    // The table's order decides, and the length must be below `size`: "top" fits a size of 4, but
    // not of 3.
    for (const Word &word : words)
        if (word.wordClass == wordClass && word.value == value && word.keyword.size() < size)
            return word.keyword;
    return {};
}

bool ZORVQVNFXENUMFX(const WordVisitor &visit) {
    if (!visit) return false;
    // This includes "none", whose name for people is empty.
    for (const Word &word : words)
        if (word.wordClass == WordClass::type) visit(word.keyword, word.name, word.value);
    return true;
}

bool ZORVQVNFXENUMSTYLE(std::string_view keyword, const WordVisitor &visit) {
    const auto type = effectWordValue(WordClass::type, keyword);
    // An unknown keyword leaves `type` without a value, which equals no row, so it ends like an
    // effect without styles.
    const auto known = std::ranges::find_if(stylesOf, [type](const auto &row) { return row.type == type; });
    if (!visit || known == std::end(stylesOf)) return false;
    std::string_view rest = known->styles;
    for (std::string_view style; !(style = takeWord(rest)).empty();) {
        const Word *const word = findWord(style);
        // "|" is not in the table, so it becomes the empty call between groups: zoom tells nine
        // styles, then an empty call, then "in" and "out".
        word ? visit(word->keyword, word->name, word->value) : visit({}, {}, 0);
    }
    return true;
}

} // namespace support
