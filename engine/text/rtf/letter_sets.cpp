#include "engine/text/rtf/letter_sets.h"

#include "platform/text.h"

#include <algorithm>

#include <iconv.h>

namespace engine {
namespace {

constexpr struct {
    int number;
    const char *codePage;
} known[] = {{161, "CP1253"}, {162, "CP1254"}, {163, "CP1258"}, {177, "CP1255"}, {178, "CP1256"},
             {186, "CP1257"}, {204, "CP1251"}, {222, "CP874"},  {238, "CP1250"}};

// What the host can't tell is as in the system's own set.
RtfLetterSet read(const char *codePage) {
    RtfLetterSet set{};
    const iconv_t converter = iconv_open("UTF-16LE", codePage);
    for (size_t i = 0; i < set.size(); ++i) {
        char code = static_cast<char>(128 + i), *from = &code, *to = reinterpret_cast<char *>(&set[i]);
        size_t length = 1, room = sizeof set[i];
        // Some sets wait for an accent behind the letter until they are told that there is none.
        if (converter == iconv_t(-1) || iconv(converter, &from, &length, &to, &room) == size_t(-1) ||
            iconv(converter, nullptr, nullptr, &to, &room) == size_t(-1))
            set[i] = platform::unicodeOf(static_cast<unsigned char>(code));
    }
    if (converter != iconv_t(-1)) iconv_close(converter);
    return set;
}

} // namespace

const RtfLetterSet *letterSet(int number) {
    const auto *const found = std::ranges::find(known, number, [](const auto &each) { return each.number; });
    if (found == std::end(known)) return nullptr;
    static const auto sets = [] {
        std::array<RtfLetterSet, std::size(known)> all;
        std::ranges::transform(known, all.begin(), [](const auto &each) { return read(each.codePage); });
        return all;
    }();
    return &sets.at(static_cast<size_t>(found - known));
}

} // namespace engine
