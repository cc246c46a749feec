// The parser: a text becomes handlers, each with its syntax tree, for a HandlerSink.
//
// It runs the tables that compiler/generate makes from data/grammar.tsv. The first error ends it with a
// Failure.
#pragma once

#include "compiler/classifier.h"
#include "compiler/tree_builder.h"

namespace compiler {

class Parser {
public:
    // Fails when the text is too long. It must stay until parse() has returned. textKind is COMPILE_SCRIPT,
    // COMPILE_STATEMENTS or COMPILE_EXPRESSION.
    Parser(const std::string &text, int textKind, HandlerSink &sink);

    void parse();

    // For COMPILE_ESCAPE: the text of an older script with an @ before each word that is a name there and
    // something else today. Fails as parse() does.
    static std::string escapeNewWords(const std::string &text, int textKind);

    // Tells the debug output each step. Productions that only rename what they hold are left out.
    void trace() { isTraced = true; }

private:
    template<bool traced>
    void run();
    void reduce(int production);

    StateStack states;
    Scanner scanner;
    Classifier classifier;
    TreeBuilder builder;
    std::array<Symbol, StateStack::CAPACITY> symbols; // what stands behind the states
    bool isTraced = false;
};

} // namespace compiler
