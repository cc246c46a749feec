// The token classifier: what a scanned word is for the parser.
//
// "of", "or", "text", "black" and most keywords have several roles. The parser's states settle each: a word
// is the token that could come next, else a name or a value. A few words are settled by what follows them.
#pragma once

#include "compiler/scanner.h"

namespace compiler {

// What the parser keeps of each token and each part of the grammar that it has read. Some hundred thousand of
// them are written and read back at once for a long script, so each member is as wide as the register that it
// comes from.
struct Symbol {
    unsigned start = 0, end = 0;
    int number = 0;       // of a property, function, class, constant ...; the hash of a name
    void *node = nullptr; // of the tree, or the last one of a list (tree_builder.h); null for an empty part

    bool isEmpty() const { return start == end; }
    Span span() const { return {uint16_t(start), uint16_t(end - start)}; }
};

class Classifier {
public:
    // Starts with the token for the kind of text: COMPILE_SCRIPT, COMPILE_STATEMENTS or COMPILE_EXPRESSION.
    Classifier(Scanner &scanner, const StateStack &states, int textKind)
        : scanner(scanner), states(states),
          start(data::Token(int(data::Token::TOK_SCRIPTTEXT) + textKind - 1)) {}

    // The next token; tells the symbol all but its node.
    data::Token next(Symbol &symbol);

private:
    data::Token end();
    data::Token word(const ScannerToken &word, Symbol &symbol);
    data::Token settleByNext(const ScannerToken &word, Symbol &symbol);
    data::Token is(Symbol &symbol);
    data::Token name(Symbol &symbol);
    bool namesFollow(bool isClass);
    void nameNext(std::initializer_list<data::Token> exceptions);

    Scanner &scanner;
    const StateStack &states;
    data::Token start;
    bool ended = false;
};

} // namespace compiler
