#include "engine/text/rtf/letter_sets.h"

#include <unordered_map>

#include <iconv.h>

namespace engine {
namespace {

RtfLetterSet read(const char *codePage) {
    RtfLetterSet set{};
    const iconv_t converter = iconv_open("UTF-16LE", codePage);
    if (converter == iconv_t(-1)) return set;
    for (size_t i = 0; i < set.size(); ++i) {
        char code = static_cast<char>(128 + i), *from = &code, *to = reinterpret_cast<char *>(&set[i]);
        size_t length = 1, room = sizeof set[i];
        iconv(converter, &from, &length, &to, &room);
    }
    iconv_close(converter);
    return set;
}

} // namespace

const RtfLetterSet *letterSet(int number) {
    static const std::unordered_map<int, RtfLetterSet> sets = {
        {161, read("CP1253")}, {162, read("CP1254")}, {163, read("CP1258")},
        {177, read("CP1255")}, {178, read("CP1256")}, {186, read("CP1257")},
        {204, read("CP1251")}, {222, read("CP874")},  {238, read("CP1250")}};
    const auto found = sets.find(number);
    return found == sets.end() ? nullptr : &found->second;
}

} // namespace engine
