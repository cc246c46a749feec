/*
 * Turns a search string into a pattern and looks for it, first within one string, then through the
 * fields of a layer. The constructor cuts the pattern at its stars into segments; find looks for
 * the first of them, then for the others in turn as far as the rest of the word allows, and starts
 * over further on when one is lacking. findNextText lists the fields and sends them the search
 * message one after another until one answers with a place. Its TextSearch carries that place from
 * call to call, so a caller who wants to go on has to hand in the same one again.
 */
#include "engine/text/search.h"

#include "engine/classes/class_table.h"
#include "engine/clients/clients.h"
#include "engine/editing/focus.h"
#include "engine/objects/object_list.h"
#include "engine/text/caret.h"
#include "platform/text.h"

#include <algorithm>

namespace engine {
namespace {

// As a plain char, a character above 127 may be negative. The casts keep both sides of a
// comparison between 0 and 255.
unsigned char lower(char character) {
    return static_cast<unsigned char>(platform::AnsiLower(static_cast<unsigned char>(character)));
}
bool isBreak(std::string_view text, int at) {
    return IsWordBreakChar(static_cast<unsigned char>(text[static_cast<size_t>(at)]));
}
// The end of the word that a position lies in.
int wordEnd(std::string_view text, int from, int limit) {
    while (from < limit && !isBreak(text, from)) ++from;
    return from;
}

} // namespace

// A star only sets isNew, and the next character that is added begins the segment. So "a**b" gives
// two segments and "***" none, and no segment is ever empty. A caret at the very end adds nothing.
TextPattern::TextPattern(std::string_view pattern, Options options) : options_(options) {
    bool isNew = true, isEscaped = false;
    const auto add = [&](char character, bool isPlain) {
        if (std::exchange(isNew, false)) segments_.emplace_back();
        segments_.back().push_back(
            {options.exactCase ? static_cast<unsigned char>(character) : lower(character), isPlain});
    };
    for (size_t i = 0; i < pattern.size(); ++i) {
        const char character = pattern[i];
        if (std::exchange(isEscaped, false)) {
            switch (character) {
            case 't':
            case 'T': add('\t', false); break;
            case 'n':
            case 'N': add('\n', false); break;
            case 'p':
            case 'P': add('\r', false), add('\n', false); break;
            default: add(character, false);
            }
        } else if (character == '^') {
            isEscaped = true;
        } else if (character == '*') {
            // A star at either end makes no segment. It lets find stretch the match to the border
            // of the word there, so that with whole words this end needs no border of its own.
            startsWithStar_ |= i == 0;
            endsWithStar_ |= i + 1 == pattern.size();
            isNew = true;
        } else {
            add(character, true);
        }
    }
}

bool TextPattern::matches(const Segment &segment, size_t element, std::string_view text, size_t at) const {
    const Element wanted = segment[element];
    const char character = text[at];
    // Among whole words a question mark takes no word break: "c?t" passes over "c t" and finds
    // "cut".
    if (wanted.isPlain && wanted.character == '?')
        return !options_.wholeWords || !IsWordBreakChar(static_cast<unsigned char>(character));
    // A line end of its own is none of a paragraph's.
    const bool followsReturn = element > 0 && segment[element - 1].character == '\r';
    // With "^n" in "one\r\ntwo\nthree", the line end at 4 belongs to the return at 3 and is passed
    // over; the one at 8 matches. With "^p" the element before is the return itself, so the one at
    // 4 is taken.
    if (wanted.character == '\n' && character == '\n' && at > 0 && text[at - 1] == '\r' && !followsReturn)
        return false;
    return wanted.character ==
           (options_.exactCase ? static_cast<unsigned char>(character) : lower(character));
}

// Where the first match begins; -1 when there is none.
int TextPattern::findSegment(const Segment &segment, std::string_view text, int from, int limit,
                             bool startsWord, bool endsWord) const {
    const int length = static_cast<int>(segment.size());
    for (int start = from; start + length <= limit; ++start) {
        if (startsWord && start > 0 && !isBreak(text, start - 1)) continue;
        // The border is looked for in the whole text, not at the limit: a word that goes on behind
        // the limit isn't a whole one.
        if (endsWord && start + length < static_cast<int>(text.size()) && !isBreak(text, start + length))
            continue;
        size_t element = 0;
        while (element < segment.size() &&
               matches(segment, element, text, static_cast<size_t>(start) + element))
            ++element;
        if (element == segment.size()) return start;
    }
    return -1;
}

std::optional<TextRange> TextPattern::find(std::string_view text, int from, int limit) const {
    limit = std::min(limit, static_cast<int>(text.size()));
    // An empty pattern or one of stars alone finds nothing. The code below relies on a first
    // segment.
    if (segments_.empty()) return std::nullopt;
    const auto lengthOf = [this](size_t segment) { return static_cast<int>(segments_[segment].size()); };
    const size_t last = segments_.size() - 1;
    const bool words = options_.wholeWords;
    // Where a segment was found last, or that the word lacks it, holds for all searches that begin in
    // between.
    struct Known {
        // The answer holds for searches that begin from `from` up to and including `to`; -1 there
        // makes the first look a real search.
        int from = 0, to = -1;
        int next = -1;
    };
    std::vector<Known> known(segments_.size());
    TextRange word{0, -1}; // the rest of one; a star stays within it
    for (int at = std::max(from, 0); at < limit; ++at) {
        at = findSegment(segments_[0], text, at, limit, words && !startsWithStar_,
                         words && last == 0 && !endsWithStar_);
        // If the first segment isn't found from here on, no later start can help.
        if (at < 0) return std::nullopt;
        TextRange found{at, at + lengthOf(0)};
        bool isComplete = true;
        for (size_t segment = 1; segment <= last && isComplete; ++segment) {
            Known &place = known[segment];
            if (found.to < place.from || found.to > place.to) {
                if (found.to < word.from || found.to > word.to)
                    word = {found.to, wordEnd(text, found.to, limit)};
                // A segment has to begin at the end of the word at the latest, but may reach
                // beyond it. With "a*b c*d" in "ab cab cd" the middle one begins at 5, before the
                // word ends at 6, and runs to 8, where the next star gets a new word.
                const int next = findSegment(segments_[segment], text, found.to,
                                             std::min(limit, word.to + lengthOf(segment)), false,
                                             words && segment == last && !endsWithStar_);
                // A find holds for all beginnings up to it, a failure for those up to the end of
                // the word.
                place = {found.to, next < 0 ? word.to : next, next};
            }
            isComplete = place.next >= 0;
            found.to = place.next + lengthOf(segment);
        }
        if (!isComplete) continue;
        // "*ing" meets its letters at 6 in "a testing", and the match goes back to 2.
        if (startsWithStar_)
            while (found.from > 0 && !isBreak(text, found.from - 1)) --found.from;
        if (endsWithStar_) found.to = wordEnd(text, found.to, limit);
        return found;
    }
    return std::nullopt;
}

int64_t findNextText(Request<data::Page> layer, TextSearch *search) {
    if (!search || !search->pattern) return -1;
    const Layer *const shown = context().page;
    // Fields in the order in which they lie: those of the background first.
    struct Place {
        ObjectId field;
        std::byte *layer;
        bool isOnBackground;
    };
    std::vector<Place> places;
    const auto collect = [&](std::byte *holder, bool isOnBackground) {
        std::vector<ObjectId> fields;
        constexpr uint16_t all = 32;
        DispatchSend(layer.call, holder, objectMessage::collectOfClass, pack(UINT16_MAX, all), &fields);
        for (const ObjectId &field : fields) {
            const bool isRecordField = field.classId == objectClass::RecordField;
            if (isRecordField && !shown) continue; // its words are on the pages
            // With ids given, only record fields among them count. Without, an ordinary field of
            // the background needs searchesBackground.
            const bool isWanted =
                search->onlyRecordFields.empty()
                    ? isRecordField || !isOnBackground || search->searchesBackground
                    : std::ranges::count(search->onlyRecordFields, field.id) != 0 && isRecordField;
            if (isWanted) places.push_back({field, holder, isOnBackground});
        }
    };
    if (shown && shown->background) collect(shown->background->record, true);
    collect(layer.record, false);

    // Go on behind what was found last.
    auto place = std::ranges::find_if(places, [&](const Place &one) {
        // The id is compared together with the layer, so a field of the page isn't taken for one
        // of the background.
        return one.field == search->field && one.isOnBackground == search->isOnBackground;
    });
    // Only the field of the last find is searched from behind that find; the loop sets `from` back
    // to 0 for those after it. If the field isn't listed any more, the search begins with the
    // first one.
    int from = place == places.end() ? 0 : std::max(search->found.to, 0);
    if (place == places.end()) place = places.begin();
    for (; place != places.end(); ++place, from = 0) {
        const auto found = DispatchSend(layer.call, place->layer, objectMessage::findObject, objectKind::id,
                                        place->field.id);
        auto *const object = reinterpret_cast<PageObject *>(found);
        // What is found gets selected.
        if (!object || !takesFocus(object, context().instance && context().instance->isAuthor)) continue;
        // The field learns from found.from where it has to begin.
        search->found = {from, -1};
        const int64_t start = DispatchSend(layer.call, object, objectMessage::search, search);
        if (start < 0) continue;
        search->field = place->field;
        search->isOnBackground = place->isOnBackground;
        return start;
    }
    // With the place cleared, the next call begins at the start of a text again instead of behind
    // the last find.
    search->field = {};
    search->found = {-1, -1};
    return -1;
}

} // namespace engine
