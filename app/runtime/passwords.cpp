#include "app/runtime/passwords.h"

#include "platform/ini.h"

#include <algorithm>

namespace app {
namespace {

// The range that is turned by the letters of the key; everything above is shifted.
constexpr int first = 'A', last = 'z', span = last - first + 1;

std::string key() {
    constexpr std::string_view usual = "QRVQRVQRV";
    std::string letters = platform::GetPrivateProfileString(platform::settingsSection, "passwordKey", usual,
                                                            platform::settingsFile);
    const bool isSound =
        !letters.empty() && std::ranges::all_of(letters, [](char c) { return c >= 'A' && c <= 'Z'; });
    return isSound ? letters : std::string(usual);
}

template<class Turn>
std::string turned(std::string_view text, Turn turn) {
    const std::string letters = key();
    std::string result(text);
    for (size_t i = 0; i < result.size(); ++i)
        result[i] = static_cast<char>(turn(static_cast<unsigned char>(text[i]), letters[i % letters.size()]));
    return result;
}

} // namespace

std::string passwordCharacters(std::string_view typed) {
    std::string kept;
    for (const char c : typed) {
        const auto code = static_cast<unsigned char>(c);
        const bool fits = (code >= 'A' && code <= 'Z') || code >= 'a';
        if (fits && kept.size() < longestPassword) kept += c;
    }
    return kept;
}

std::string ScramblePassword(std::string_view clear) {
    return turned(clear, [](int c, int k) {
        if (c <= last) return (c + k - 2 * first) % span + first;
        const int shifted = (k + c - first) % 256;
        return shifted ? shifted : 27; // texts end at a zero
    });
}

std::string UnscramblePassword(std::string_view scrambled) {
    return turned(scrambled, [](int c, int k) {
        if (c >= first && c <= last) return (c - k < 0 ? c - k + span : c - k) + first;
        return ((c == 27 ? 0 : c) - k + first + 256) % 256;
    });
}

} // namespace app
