// The scanner: script text to words, numbers, texts and signs.
//
// It skips blanks, comments and continued line ends, and looks each word up. What a word means can depend on
// what the parser could take next, so the scanner asks the parser's states; only while the classifier reads
// ahead it must not, because the parser has not seen the tokens before that point.
#pragma once

#include "compiler/failure.h"
#include "compiler/state_stack.h"
#include "compiler/table_types.h"

#include <string>
#include <vector>

namespace compiler {

// Any of them begins and ends a text; two in a row stand for the second one.
constexpr bool isQuote(unsigned char character) {
    return character == '"' || character == 0x93 || character == 0x94;
}

struct ScannerToken {
    enum Kind { END, LINE_END, TEXT, NUMBER, WORD }; // signs are words
    Kind kind = END;
    unsigned start = 0, end = 0;
    uint32_t hash = 0;                // of a word in lower case; 0 for a sign
    const Meaning *meaning = nullptr; // null: a plain name

    Span span() const { return {uint16_t(start), uint16_t(end - start)}; }
    bool isName() const { return kind == WORD && !meaning; }
    bool is(data::Token keyword) const {
        return kind == WORD && meaning && meaning->table == data::WordTable::keywords &&
               meaning->number == int(keyword);
    }
};

class Scanner {
public:
    // The text must have at most MAX_TEXT_LENGTH characters and stay where it is.
    Scanner(const std::string &text, const StateStack &states);

    void next(ScannerToken &token);
    // Reads a token beyond the one that the parser waits for.
    ScannerToken readAhead();
    // Gives a token back; the last one comes first.
    void putBack(const ScannerToken &token);

    // For older scripts: words that are newer than the first form of the language are names, and their places
    // are noted.
    void takeNewWordsAsNames(std::vector<unsigned> &places) { newWords = &places; }

    // The next word is a name, whatever else it could mean.
    void nameFollows() { forced = 1; }

    // True when no word and no text comes next. Spares the classifier most of its reading ahead.
    bool signFollows();

    // What a word means in one of the word tables; null when it is not there.
    static const Meaning *meaningOf(std::string_view word, data::WordTable table);
    // The hash that a token with this text has.
    static uint32_t hashOfWord(std::string_view word);

private:
    using Character = unsigned char;

    void scan(ScannerToken &token);
    bool scanWord(ScannerToken &token, bool isName);
    bool canMean(const Meaning &meaning) const;
    void scanText(ScannerToken &token);
    void scanNumber(ScannerToken &token);
    void scanSign(ScannerToken &token);
    void skipBlanks();
    void skipComment();
    void finish(ScannerToken &token, ScannerToken::Kind kind, const Character *start);
    Span spanFrom(const Character *start, const Character *end) const;

    const Character *begin;
    const Character *at;
    const StateStack &states;
    std::array<ScannerToken, 4> waiting;
    size_t waitingCount = 0;
    int forced = 0; // 1: the next token; 2: while it is scanned
    bool ahead = false;
    std::vector<unsigned> *newWords = nullptr;
};

} // namespace compiler
