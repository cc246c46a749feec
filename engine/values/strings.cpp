/*
 * Finds, trims and compares texts, and reads those that lie outside the heap. The functions work
 * on views and copy no characters, so a result that is a view lives only as long as the text
 * behind it. Comparing names first notes where the words begin and then picks words by number.
 */
#include "engine/values/strings.h"

#include "engine/values/operations.h"
#include "platform/text.h"

#include <algorithm>
#include <vector>

namespace engine {
namespace {

bool isBlank(char character) {
    return character == ' ' || character == '\t';
}

// Where the words of a name begin. Blanks at the end begin no further word.
std::vector<size_t> wordStarts(std::string_view name) {
    std::vector<size_t> starts;
    for (size_t i = 0; i < name.size(); ++i)
        if (!isBlank(name[i]) && (i == 0 || isBlank(name[i - 1]))) starts.push_back(i);
    return starts;
}

} // namespace

std::string_view textInPlace(const CallRecord &call, Value text) {
    return call.heap->space->resolveText(addressInPlace(*call.heap, text));
}

std::optional<size_t> VALUESTRSTRI(std::string_view text, std::string_view pattern) {
    if (text.empty() || pattern.empty()) return std::nullopt;
    // The casts matter for characters from 0x80 up, which are negative where char is signed.
    const auto same = [](char a, char b) {
        return platform::AnsiLower(static_cast<unsigned char>(a)) ==
               platform::AnsiLower(static_cast<unsigned char>(b));
    };
    const auto found = std::search(text.begin(), text.end(), pattern.begin(), pattern.end(), same);
    if (found == text.end()) return std::nullopt;
    return static_cast<size_t>(found - text.begin());
}

std::string_view VALUECLEANSTRING(std::string_view text) {
    skipBlanks(text);
    while (!text.empty() && isBlank(text.back())) text.remove_suffix(1);
    return text;
}

// Word number 2 is asked for first and falls back to the last word of a shorter name. "Anna Berg"
// and "Carl Berg" thus tie on "Berg", and "Anna " decides.
int COMPAREASNAME(std::string_view a, std::string_view b) {
    const std::vector<size_t> inA = wordStarts(a), inB = wordStarts(b);
    // A word with the blanks behind it; the last one when there are fewer.
    const auto word = [](std::string_view name, const std::vector<size_t> &starts, size_t number) {
        if (starts.empty()) return std::string_view();
        number = std::min(number, starts.size() - 1);
        const size_t end = number + 1 < starts.size() ? starts[number + 1] : name.size();
        return name.substr(starts[number], end - starts[number]);
    };
    const size_t words = std::min(inA.size(), inB.size());
    if (const int last = platform::lstrcmpi(word(a, inA, 2), word(b, inB, 2))) return last;
    // With equal last words, the name that has nothing more comes first: "Berg" against "Anna
    // Berg" gives 0 - 1, below.
    if (words < 2) return (inA.size() > 1) - (inB.size() > 1);
    if (const int first = platform::lstrcmpi(word(a, inA, 0), word(b, inB, 0))) return first;
    if (words < 3) return (inA.size() > 2) - (inB.size() > 2);
    return platform::lstrcmpi(word(a, inA, 1), word(b, inB, 1));
}

} // namespace engine
