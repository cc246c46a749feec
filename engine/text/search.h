// Finding words in texts.
//
// A pattern may hold stars, each for the rest of a word or a part of it, question marks for single
// characters, and signs behind a caret: ^t a tab, ^n a line end, ^p the two characters of a paragraph end, ^^
// a caret.
#pragma once

#include "engine/classes/class_procedures.h"
#include "engine/text/text.h"

#include <optional>
#include <string_view>
#include <vector>

namespace engine {

class TextPattern {
public:
    struct Options {
        bool wholeWords = false, exactCase = false;
    };
    TextPattern(std::string_view pattern, Options options);

    // The first match that begins at `from` or later and ends before `limit`. Costs little more than a look
    // at each character, whatever the pattern.
    std::optional<TextRange> find(std::string_view text, int from = 0, int limit = longestFieldText) const;

private:
    struct Element {
        unsigned char character; // in lower case, unless the case counts
        bool isPlain;            // not behind a caret: a question mark stands for anything
    };
    using Segment = std::vector<Element>; // what lies between two stars

    bool matches(const Segment &segment, size_t element, std::string_view text, size_t at) const;
    int findSegment(const Segment &segment, std::string_view text, int from, int limit, bool startsWord,
                    bool endsWord) const;

    Options options_;
    std::vector<Segment> segments_;
    bool startsWithStar_ = false, endsWithStar_ = false;
};

// What messages `findNextText` of a page or background and `search` of a field are given.
struct TextSearch {
    const TextPattern *pattern;
    std::vector<uint32_t> onlyRecordFields; // their ids; empty: all fields
    bool searchesBackground = false;        // its fields with the same words on all pages

    // The field and the place behind which to go on, and then what was found.
    ObjectId field;
    bool isOnBackground = false;
    TextRange found{-1, -1};
};
// On a page with its background, or on a background alone. -1: there is no more.
int64_t findNextText(Request<data::Page> layer, TextSearch *search);

} // namespace engine
