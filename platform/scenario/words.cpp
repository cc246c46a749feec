/*
 * Takes one line of a scenario apart from the front: what a reader has taken is cut off left_, so
 * the calls must follow the order of the line. Texts stay UTF-8 while they are read; quoted() and
 * script() convert them to Windows-1252 at the end, and path() doesn't. Whatever can't be read is
 * thrown as Unreadable.
 */
#include "platform/scenario/words.h"

#include "platform/text.h"

#include <algorithm>
#include <charconv>
#include <utility>

namespace platform {
namespace {

constexpr std::string_view blanks = " \t\r";

std::string trimmed(std::string_view text) {
    return std::string(text.substr(0, text.find_last_not_of(blanks) + 1));
}

} // namespace

void Words::skipBlanks() {
    // With only blanks left the search gives npos, which the minimum turns into the whole length.
    // Afterwards left_ is empty or starts with neither a blank nor #.
    left_.remove_prefix(std::min(left_.find_first_not_of(blanks), left_.size()));
    if (left_.starts_with('#')) left_ = {};
}

std::string Words::word() {
    if (atEnd()) throw Unreadable{"Something is missing at the end."};
    const size_t end = std::min(left_.find_first_of(blanks), left_.size());
    const std::string word(left_.substr(0, end));
    left_.remove_prefix(end);
    skipBlanks();
    return word;
}

int Words::number() {
    const std::string text = word();
    int number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // from_chars stops without an error at the first strange character, so without the second
    // check 12x would pass as 12.
    if (error != std::errc() || end != text.data() + text.size())
        throw Unreadable{"\"" + text + "\" is no number."};
    return number;
}

Point Words::point() {
    const int x = number();
    return {x, number()};
}

std::string Words::quotedBytes() {
    if (!left_.starts_with('"')) throw Unreadable{"A text in quotes is missing."};
    std::string text;
    for (size_t at = 1; at < left_.size(); ++at) {
        if (left_[at] == '"') {
            left_.remove_prefix(at + 1);
            skipBlanks();
            return text;
        }
        if (left_[at] != '\\') {
            text += left_[at];
            continue;
        }
        // A backslash at the very end gives '\0' and so the default branch, instead of a read past
        // the end.
        switch (++at < left_.size() ? left_[at] : '\0') {
        case '"': text += '"'; break;
        case '\\': text += '\\'; break;
        case 't': text += '\t'; break;
        case 'n': text += "\r\n"; break;
        default: throw Unreadable{"Only \\\", \\\\, \\t and \\n may follow a backslash in quotes."};
        }
    }
    throw Unreadable{"The closing quote is missing."};
}

std::string Words::quoted() {
    return fromUtf8(quotedBytes());
}

std::string Words::path() {
    if (atEnd()) throw Unreadable{"A path is missing."};
    if (left_.starts_with('"')) return quotedBytes();
    return trimmed(std::exchange(left_, {}).substr(0, left_.find(" #")));
}

std::string Words::script() {
    if (atEnd()) throw Unreadable{"A script is missing."};
    bool inText = false;
    size_t end = 0;
    // A quote written twice flips inText twice, so the text goes on after it. Looking one
    // character back is within bounds, since left_ doesn't start with # here.
    for (; end < left_.size(); ++end) {
        if (left_[end] == '"') inText = !inText;
        if (left_[end] == '#' && !inText && blanks.find(left_[end - 1]) != blanks.npos) break;
    }
    return fromUtf8(trimmed(std::exchange(left_, {}).substr(0, end)));
}

} // namespace platform
