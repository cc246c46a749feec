// Functions on texts.
#include "app/runtime/builtin.h"
#include "app/runtime/library/text_chunks.h"
#include "engine/values/strings.h"
#include "platform/text.h"

#include <charconv>

namespace app {
namespace {

using engine::CallRecord;
using engine::ChunkType;
using engine::Value;
using std::string_view;

Value uppercase(CallRecord &call, string_view text) {
    return VALUENEWSTRING(call, platform::AnsiUpper(text));
}
Value lowercase(CallRecord &call, string_view text) {
    return VALUENEWSTRING(call, platform::AnsiLower(text));
}

// Goes through unsigned char because a plain char may be negative: the byte 0xE9 gives 233, not
// 65513. An empty text gives 0, which ansiToChar turns back into an empty text.
uint16_t charToAnsi(string_view text) {
    return text.empty() ? 0 : static_cast<unsigned char>(text[0]);
}
// Texts end with the character 0, so it makes an empty one.
Value ansiToChar(CallRecord &call, uint16_t code) {
    // The cast keeps the low byte: 321 gives the same character as 65, and 256 an empty text, as 0
    // does.
    const char character = static_cast<char>(code);
    return VALUENEWSTRING(call, {&character, character ? 1u : 0u});
}

uint16_t charCount(string_view text) {
    return static_cast<uint16_t>(text.size());
}
template<ChunkType type>
uint16_t chunkCount(string_view text) {
    return static_cast<uint16_t>(engine::CDBCHUNKLAST(type, text).count);
}

// Places count from 1, which leaves 0 to say that the part isn't there: a match at the very start
// gives 1.
uint16_t offset(string_view part, string_view text) {
    const std::optional<size_t> found = engine::VALUESTRSTRI(text, part);
    return found ? static_cast<uint16_t>(*found + 1) : 0;
}

Value clearChunk(Runtime &runtime, ChunkRange chunk) {
    const std::string_view text = textAt(runtime, platform::FarAddress(chunk.holderWord()));
    if (!text.data()) return engine::nullValue;
    const std::string_view part = textOfChunk(chunk, text);
    engine::TextSpan gone;
    // part has to be a view into text, as its offset is the distance between the two pointers.
    // CDBCHUNKREMOVE decides what is cut out, so the text is split around gone and not around
    // part.
    if (chunk.isThere())
        gone = CDBCHUNKREMOVE(static_cast<ChunkType>(chunk.kind), text,
                              {static_cast<size_t>(part.data() - text.data()), part.size()});
    return joinTexts(runtime.call, {text.substr(0, gone.offset), text.substr(gone.offset + gone.length)});
}

// Puts the further values where the template, the first one, has their numbers: %1. Two percent signs are
// one.
Value expandString(Runtime &runtime, uint16_t, Span<platform::FarAddress> values) {
    const auto textOfValue = [&](size_t number) { return textAt(runtime, values[number]); };
    string_view rest = values.size() ? textOfValue(0) : string_view();
    // A template without values is returned as it stands, so %% stays two signs here.
    if (values.size() == 1) return VALUENEWSTRING(runtime.call, rest);
    std::string text;
    // Values are added to text and never to rest, so a percent sign within a value isn't expanded
    // again.
    for (size_t sign; (sign = rest.find('%')) != rest.npos;) {
        text += rest.substr(0, sign);
        rest.remove_prefix(sign);
        size_t number = 0;
        // Takes all digits that follow: %12 is value 12, not value 1 and a 2. Without digits, or
        // with a number too large for size_t, number stays 0 and the sign counts as text.
        const char *const end = std::from_chars(rest.data() + 1, rest.data() + rest.size(), number).ptr;
        if (number >= 1 && number < values.size()) {
            text += textOfValue(number);
            rest.remove_prefix(static_cast<size_t>(end - rest.data()));
        } else {
            text += '%';
            // Both signs of %%1 go at once, so it gives %1 and no value. Of a %9 without a ninth
            // value only the sign is taken, and the 9 follows as plain text.
            rest.remove_prefix(rest.starts_with("%%") ? 2 : 1);
        }
        if (text.size() > engine::longestText) break; // it won't get shorter
    }
    return VALUENEWSTRING(runtime.call, text.append(rest));
}

constexpr Binding list[] = {
    {"uppercase", bind<uppercase>},
    {"lowercase", bind<lowercase>},
    {"chartoansi", bind<charToAnsi>},
    {"ansitochar", bind<ansiToChar>},
    {"charcount", bind<charCount>},
    {"wordcount", bind<chunkCount<ChunkType::word>>},
    {"textlinecount", bind<chunkCount<ChunkType::line>>},
    {"itemcount", bind<chunkCount<ChunkType::item>>},
    {"offset", bind<offset>},
    {"clearTextChunk", bind<clearChunk>},
    {"expandstring", bind<expandString>},
};

} // namespace

extern constinit const std::span<const Binding> textRoutines = list;

} // namespace app
