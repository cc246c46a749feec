// The rows of the tables that the program in generate/ makes from data/ when the system is built.
#pragma once

#include "data/grammar.h"
#include "data/scanner-words.h"
#include "data/tokens.h"

#include <cstdint>

namespace compiler {

struct StateInfo {
    uint16_t onlyReduction; // the production, when nothing else can happen in this state; else 0
    uint16_t firstMove;     // in the table of moves: the one for terminal 0
    uint16_t firstGoto;
};

// What the parser does with a token in a state. Rows of several states share the table, so each move tells
// its terminal.
struct ParserMove {
    enum Kind : uint16_t { ERROR = 0, SHIFT = 0x4000, REDUCE = 0x8000, ACCEPT = 0xC000 };
    static constexpr uint16_t TARGET = 0x3FFF; // mask of the state or production

    int16_t terminal;
    uint16_t move;
};

// One thing that a production hands to its action.
struct Part {
    enum Kind : uint8_t {
        SYMBOL,  // what the symbol at `symbol` stands for
        WORD,    // the word at `symbol` itself, as a text
        NUMBER,  // `number`, plus the numbers of the symbols whose bits are set in `added`
        CLASS,   // the object class that the word at `symbol` names
        OMITTED, // left out by the script
        SELF,
        TARGET,
        THIS_PAGE,
        THIS_BOOK,
        THIS_BACKGROUND,
        COMMAND,
    };
    Kind kind;
    uint8_t symbol; // counted from 0
    int16_t number;
    uint16_t added;
};

struct ProductionInfo {
    uint16_t left; // counted from 0 over the nonterminals
    uint8_t length;
    uint8_t partCount;
    uint16_t firstPart;
    data::Token token;
    data::ParserAction does;
};

struct CharacterInfo {
    enum Class : uint8_t {
        LETTER = 1,
        DIGIT = 2,
        HEX_DIGIT = 4,
        WORD_START = 8,
        WORD = 16,
        BLANK = 32,
        QUOTE = 64,
    };
    uint8_t lower;
    uint8_t classes;
};

// What a word can mean; words with several meanings have them in the order in which the scanner asks.
struct Meaning {
    data::WordTable table;
    data::WordRule rule;
    uint8_t tokenCount;
    data::Token tokens[3];
    int32_t number;
    int32_t otherwise;
};

struct DictionaryWord {
    uint32_t hash;
    uint16_t text; // start in the characters of all words
    uint8_t length;
    uint8_t meaningCount; // 0 in an empty place
    uint16_t firstMeaning;
    bool reserved; // newer than the first form of the language
};

struct Operator {
    char text[4];
    uint8_t length;
    uint16_t meaning;
};

} // namespace compiler
