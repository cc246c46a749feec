#include "engine/text/rtf/reader.h"

#include "engine/classes/near_text.h"
#include "engine/classes/user_properties.h"
#include "engine/text/embedded.h"
#include "engine/text/hotwords.h"
#include "engine/text/looks.h"
#include "engine/text/rtf/document.h"
#include "engine/text/text_stream.h"
#include "engine/values/strings.h"
#include "platform/text.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <unordered_map>

namespace engine {
namespace {

using data::Hotword, data::StyleRun;

// NAME=VALUE; and so on. A backslash takes the next character as it is.
template<class Take>
void forEachProperty(std::string_view properties, Take take) {
    std::string name, value;
    bool isValue = false;
    for (size_t i = 0; i <= properties.size(); ++i) {
        const bool isEnd = i == properties.size() || properties[i] == ';';
        if (isEnd && isValue) take(VALUECLEANSTRING(name), VALUECLEANSTRING(value));
        if (isEnd) {
            name.clear(), value.clear();
            isValue = false;
        } else if (properties[i] == '=' && !isValue) {
            isValue = true;
        } else {
            if (properties[i] == '\\' && i + 1 < properties.size()) ++i;
            (isValue ? value : name) += properties[i];
        }
    }
}

bool setProperties(CallRecord &call, Hotword &hotword, std::string_view properties) {
    constexpr size_t longestName = 32;
    forEachProperty(properties, [&](std::string_view name, std::string_view value) {
        if (call.status) return;
        const auto is = [](std::string_view a, std::string_view b) { return platform::lstrcmpi(a, b) == 0; };
        if (is(name, "Name")) {
            setNearText(call, &hotword, hotword.name, value.substr(0, longestName));
        } else if (is(name, "HotwordStyle")) {
            for (const uint8_t flag : hotwordFlag::styles) setFlag(hotword.hotwordFlags, flag, false);
            for (size_t i = 0; i < std::size(hotwordFlag::styles); ++i)
                if (is(value, hotwordFlag::styleWords[i]))
                    setFlag(hotword.hotwordFlags, hotwordFlag::styles[i], true);
        } else if (!name.empty() && name[0] != ':') {
            UserPropertySet(call, &hotword, hotword.userProperties, name, VALUENEWSTRING(call, value));
        }
    });
    return !call.status;
}

class RunMaker {
public:
    RunMaker(Text &text, const RtfDocument &document)
        : text_(text), document_(document), plain_(TextDefaultFormat(text)) {}

    // False: there is no font for it.
    bool make(const RtfDocument::Run &run, StyleRun &made, NewResources &pictures) {
        made = {static_cast<uint16_t>(run.start), 0, {}, 0, 0};
        const RtfLetters &letters = run.letters;
        const auto [known, isNew] =
            formats_.try_emplace({letters.font, letters.points, letters.style}, uint16_t{0});
        if (isNew)
            known->second = formatFor(text_, describe(letters));
        else
            FormatAddRef(text_.book(), known->second);
        made.format = known->second;
        if (letters.color) setColor(text_, made, *letters.color);
        return made.format &&
               (!run.picture || EmbedCreate(text_.call, text_.inSegment(), made, *run.picture, pictures));
    }

private:
    FontDescription describe(const RtfLetters &letters) {
        FontDescription font = plain_;
        const RtfDocument::Font *const wanted =
            letters.font == RtfLetters::ofField ? nullptr : &document_.fonts.at(letters.font);
        // The text knows its own face.
        if (wanted && platform::lstrcmpi(wanted->face, plain_.face) != 0) {
            const auto [known, isNew] = fonts_.try_emplace(letters.font);
            if (isNew) {
                known->second.pitchAndFamily = wanted->family;
                FontFillFromDisplay(known->second, wanted->face);
            }
            font = known->second;
            font.height = plain_.height;
        }
        // Nor does it take another size for its own.
        if (letters.points != RtfLetters::ofField && letters.points != wholePoints(plain_))
            font.height = static_cast<int16_t>(-20 * letters.points);
        font.style = static_cast<uint8_t>((font.style & ~fontStyle::look) | letters.style);
        return font;
    }

    Text &text_;
    const RtfDocument &document_;
    FontDescription plain_;
    std::unordered_map<int, FontDescription> fonts_;
    std::map<std::tuple<int, int, int>, uint16_t> formats_;
};

} // namespace

RichWords ReadRtf(Text &text, TextRange range, std::string_view document, RtfBooks books) {
    if (!text.inSegment()) return fail(text.call, status::notAllowedNow), RichWords();
    RtfDocument read;
    const FontDescription plain = TextDefaultFormat(text);
    const auto readDocument = [&] { read = ReadRtfDocument(text.field(), plain, document, books); };
    if (books == RtfBooks::open)
        readDocument();
    else if (!text.outside(readDocument))
        return {};
    RichWords words{std::move(read.characters)};
    if (range.from == 0) words.paragraph = read.paragraph;
    bool done = words.characters.size() <= longestFieldText || fail(text.call, status::textTooLong);
    RunMaker maker(text, read);
    for (const RtfDocument::Run &run : read.runs)
        if (done) done = maker.make(run, words.runs.emplace_back(), words.pictures);

    // More than a text may have stay words.
    const bool isWhole = range.length() == text.length();
    size_t room = mostHotwords - (isWhole ? 0 : std::min(hotwordsOf(text.runs()).size(), mostHotwords));
    for (const RtfDocument::MarkedWords &marked : read.hotwords) {
        if (!done || room-- == 0) break;
        const HotwordPlace hotword = newHotword(text);
        done = bool{hotword};
        for (StyleRun &run : words.runs)
            if (run.start >= marked.range.from && run.start < marked.range.to) run.hotword = hotword;
        done = done && setProperties(text.call, *nearRecord(text.inSegment(), hotword), marked.properties);
    }
    if (!done) releaseRuns(text.inSegment(), std::exchange(words.runs, {}), {});
    return words;
}

bool TextInsertRtf(Text &text, std::string_view document) {
    const TextRange all{0, text.length()};
    const bool namesBooks = document.find("\\resbookname") != document.npos;
    const RichWords words = ReadRtf(text, all, document, namesBooks ? RtfBooks::all : RtfBooks::open);
    if (words.runs.empty()) {
        const bool isEmpty = words.characters.empty() && !text.call.status;
        if (isEmpty) text.erase(all);
        return isEmpty;
    }
    const bool done = text.replace(all, words.characters, words.runs);
    releaseRuns(text.inSegment(), words.runs, text.runs());
    if (done && words.paragraph) TextSetParagraph(text, *words.paragraph);
    return done;
}

} // namespace engine
