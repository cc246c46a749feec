/*
 * Runs a table-driven shift-reduce parser: the state on top of the stack and the next token select
 * a move, which either pushes a state or replaces the states of a production by one. The symbols
 * lie in an array beside the state stack, each at the depth of its state. Scanner and classifier
 * look at the same stack, so a token may be read only when the stack is up to date.
 */
#include "compiler/parser.h"

#include "compiler/automaton.h"
#include "data/lookup.h"
#include "platform/system.h"

namespace compiler {
namespace {

std::string describe(Token token) {
    const data::TokenInfo &info = *data::find(data::tokens, &data::TokenInfo::number, token);
    return std::to_string(int(token)) + " (" + std::string(info.name) + ")";
}

} // namespace

Parser::Parser(const std::string &text, int textKind, HandlerSink &sink)
    : scanner(text, states), classifier(scanner, states, textKind), builder(text, textKind, scanner, sink) {
    // Spans hold places in 16 bits, so a text over the limit is refused before anything is read.
    if (text.size() > MAX_TEXT_LENGTH) fail(Error::TOO_LARGE, Span{MAX_TEXT_LENGTH, 0});
}

void Parser::parse() {
    if (isTraced)
        run<true>();
    else
        run<false>();
}

template<bool traced>
void Parser::run() {
    // Each step comes as a function, so the untraced parser never builds its message.
    const auto tell = [&]([[maybe_unused]] auto step) {
        if constexpr (traced)
            platform::OutputDebugString("yydebug: state " + std::to_string(states.state()) + ", " + step());
    };
    Token token{};
    Symbol next;
    bool hasNext = false;
    for (;;) {
        // Where only one reduction is possible, the next token must not be read: what it is can depend on the
        // reduction.
        if (const int production = STATES[states.state()].onlyReduction) {
            tell([&] { return "reducing by rule " + std::to_string(production); });
            reduce(production);
            continue;
        }
        if (!hasNext) {
            token = classifier.next(next);
            hasNext = true;
            tell([&] { return "reading " + describe(token); });
        }
        const int move = moveOf(states.state(), token);
        const int target = move & ParserMove::TARGET;
        switch (move & ~ParserMove::TARGET) {
        case ParserMove::SHIFT:
            tell([&] { return "shifting to state " + std::to_string(target); });
            if (states.isFull()) fail(Error::PARSER_STACK, next.span());
            states.push(target);
            // The push comes first, so depth() is already the place of the new state.
            symbols[states.depth()] = next;
            hasNext = false;
            // The scanner must know this before the next turn of the loop reads the word behind
            // send.
            if (token == Token::TOK_SEND || token == Token::TOK_SENDBEFORE || token == Token::TOK_SENDAFTER)
                scanner.nameFollows();
            break;
        case ParserMove::REDUCE:
            tell([&] { return "reducing by rule " + std::to_string(target); });
            reduce(target);
            break;
        case ParserMove::ACCEPT: return;
        default: fail(Error::SYNTAX, next.span());
        }
    }
}

void Parser::reduce(int production) {
    const ProductionInfo &info = PRODUCTIONS[production];
    // Only an empty production makes the stack deeper. The others free at least the one place that
    // the push below needs.
    if (info.length == 0 && states.isFull()) fail(Error::PARSER_STACK, symbols[states.depth()].span());
    // At depth 7 a production of length 3 covers places 5 to 7, and its result belongs in place 5,
    // where the new state lands. A lone symbol without an action is already there, so the builder
    // is skipped.
    Symbol *right = &symbols[states.depth() - info.length + 1];
    if (info.length != 1 || info.does != ParserAction::none) builder.build(info, right);
    states.pop(info.length);
    // The pop has to come first: the new state depends on the one that the production started
    // from.
    states.push(gotoOf(states.state(), info.left));
}

std::string Parser::escapeNewWords(const std::string &text, int textKind) {
    struct : HandlerSink {
        void take(HandlerNode &, Arena &) override {}
    } nobody;
    std::vector<unsigned> places;
    Parser parser(text, textKind, nobody);
    parser.scanner.takeNewWordsAsNames(places);
    parser.parse();

    std::string escaped;
    unsigned done = 0;
    // The scanner passes through the text once, so the places ascend, and they count in the text
    // without the new signs. " alias" with place 1 gives " @alias".
    for (const unsigned place : places) {
        escaped.append(text, done, place - done) += '@';
        done = place;
    }
    return escaped.append(text, done);
}

} // namespace compiler
