// LALR(1) parser tables from a grammar, by the method of DeRemer and Pennello.
//
// Symbols are numbered: terminals first, from 0, then nonterminals. Production 0 is `$accept : start end`.
#pragma once

#include <cstdint>
#include <map>
#include <stdexcept>
#include <string>
#include <vector>

namespace compiler::generate {

struct Production {
    int left = 0;
    std::vector<int> right;
    int level = 0; // precedence; 0 = none
};

enum class Associativity : uint8_t { LEFT, RIGHT };

struct Grammar {
    int terminals = 0, symbols = 0;
    std::vector<Production> productions;
    std::vector<int> levels; // of the terminals; 0 = none
    std::vector<Associativity> associativity;
};

struct Action {
    enum Kind : uint8_t { SHIFT, REDUCE, ACCEPT } kind;
    int target; // state or production
};

struct State {
    std::map<int, Action> actions; // by terminal
    std::map<int, int> gotos;      // by nonterminal
    int onlyReduction = -1;        // all its actions are this one reduction
};

struct Automaton {
    std::vector<State> states;
    int openShiftReduce = 0; // conflicts that no precedence settles: they shift
    int reduceReduce = 0;
};

Automaton build(const Grammar &grammar);

} // namespace compiler::generate
