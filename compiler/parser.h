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
    // The text must stay until parse() has returned. textKind is COMPILE_SCRIPT, COMPILE_STATEMENTS or
    // COMPILE_EXPRESSION.
    Parser(const std::string &text, int textKind, HandlerSink &sink);

    void parse();

private:
    void reduce(int production);

    StateStack states;
    Scanner scanner;
    Classifier classifier;
    TreeBuilder builder;
    std::array<Symbol, StateStack::CAPACITY> symbols; // what stands behind the states
};

} // namespace compiler
