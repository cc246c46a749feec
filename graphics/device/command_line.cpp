/*
 * Splits a command into words and sorts them into verb, element, options with their values, and
 * the words of an effect. The constructor does all the sorting in one pass, and the other methods
 * look things up in its result. The words are views into the given text, which must therefore
 * outlive the object. values and textBehind use this to get from a word back to its place in the
 * text, where commas and blanks are still as written.
 */
#include "graphics/device/command_line.h"

#include "platform/text.h"

#include <algorithm>
#include <charconv>

namespace graphics {
namespace {

constexpr std::string_view blanks = " \t", separators = " ,\t\n";

// The first word of a text, which then begins behind it.
std::string_view takeWord(std::string_view &text, std::string_view between) {
    // When nothing but separators is left, std::min turns npos into the whole length: the text
    // becomes empty and so does the word, which ends the constructor's loop.
    text.remove_prefix(std::min(text.find_first_not_of(between), text.size()));
    const std::string_view word = text.substr(0, text.find_first_of(between));
    text.remove_prefix(word.size());
    return word;
}

// Those that may stand beside an effect, and have one word as their value.
constexpr std::string_view optionKeywordTable[] = {"alias", "style", "parent", "type", "state"};

} // namespace

CommandLine::CommandLine(std::string_view text) : text_(text) {
    verb = takeWord(text, blanks);
    element = takeWord(text, blanks);
    for (std::string_view word; !(word = takeWord(text, blanks)).empty();) rest.push_back(word);

    for (size_t i = 0; i < rest.size(); ++i) {
        const auto isWord = [&](std::string_view known) { return platform::lstrcmpi(rest[i], known) == 0; };
        // An option as the last word has no value and goes to the effect. "wait" and "notify" set
        // their flags and stay in the effect as well.
        if (i + 1 < rest.size() && std::ranges::any_of(optionKeywordTable, isWord)) {
            options_.push_back({rest[i], rest[i + 1]});
            ++i;
            continue;
        }
        waits |= isWord("wait");
        notifies |= isWord("notify");
        effect += (effect.empty() ? "" : " ") + std::string(rest[i]);
    }
}

std::optional<std::string_view> CommandLine::option(std::string_view name) const {
    for (const Option &option : options_)
        if (platform::lstrcmpi(option.name, name) == 0) return option.value;
    return std::nullopt;
}

std::vector<std::string_view> CommandLine::values(size_t from, size_t count) const {
    // Cut anew from the text, since commas separate here too: in "window sky position 10,20" the
    // rest has "10,20" as one word, but values(1, 2) gives "10" and "20".
    std::vector<std::string_view> values(count);
    if (from >= rest.size()) return values;
    std::string_view text = text_.substr(static_cast<size_t>(rest[from].data() - text_.data()));
    for (std::string_view &value : values) value = takeWord(text, separators);
    return values;
}

std::string_view CommandLine::textBehind(size_t word) const {
    // The word must exist. std::min covers the last one, which may have no character behind it.
    const auto end = static_cast<size_t>(rest[word].data() - text_.data()) + rest[word].size();
    return text_.substr(std::min(end + 1, text_.size()));
}

int64_t numberIn(std::string_view word) {
    // std::from_chars leaves the 0 alone when there are no digits or the number overflows. "-12px"
    // gives -12.
    int64_t number = 0;
    std::from_chars(word.data(), word.data() + word.size(), number);
    return number;
}

} // namespace graphics
