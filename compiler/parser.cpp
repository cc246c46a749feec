#include "compiler/parser.h"

#include "compiler/tables.h"

namespace compiler {

Parser::Parser(const std::string &text, int textKind, HandlerSink &sink)
    : scanner(text, states), classifier(scanner, states, textKind), builder(text, textKind, scanner, sink) {}

void Parser::parse() {
    Token token{};
    Symbol next;
    bool hasNext = false;
    for (;;) {
        // Where only one reduction is possible, the next token must not be read: what it is can depend on the
        // reduction.
        if (const int production = ONLY_REDUCTION[states.state()]) {
            reduce(production);
            continue;
        }
        if (!hasNext) token = classifier.next(next);
        hasNext = true;
        const int move = moveOf(states.state(), token);
        const int target = move & ParserMove::TARGET;
        switch (move & ~ParserMove::TARGET) {
        case ParserMove::SHIFT:
            if (states.isFull()) fail(Error::PARSER_STACK, next.span);
            states.push(target);
            symbols[states.depth()] = next;
            hasNext = false;
            if (token == Token::TOK_SEND || token == Token::TOK_SENDBEFORE || token == Token::TOK_SENDAFTER)
                scanner.nameFollows();
            break;
        case ParserMove::REDUCE: reduce(target); break;
        case ParserMove::ACCEPT: return;
        default: fail(Error::SYNTAX, next.span);
        }
    }
}

void Parser::reduce(int production) {
    const ProductionInfo &info = PRODUCTIONS[production];
    if (info.length == 0 && states.isFull()) fail(Error::PARSER_STACK, symbols[states.depth()].span);
    Symbol *right = &symbols[states.depth() - info.length + 1];
    if (info.length != 1 || info.does != ParserAction::none) *right = builder.build(info, right);
    states.pop(info.length);
    states.push(gotoOf(states.state(), info.left));
}

} // namespace compiler
