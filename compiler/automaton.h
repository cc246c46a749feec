// The parser's automaton: what it does in each state, from the generated tables.
#pragma once

#include "compiler/tables.h"

namespace compiler {

// What happens in a state with a token (ParserMove).
inline int moveOf(int state, Token token) {
    const int terminal = TERMINAL[int(token)];
    const ParserMove &found = MOVES[STATES[state].firstMove + terminal];
    return found.terminal == terminal ? found.move : int(ParserMove::ERROR);
}

// Where a state leads when a nonterminal has been read.
inline int gotoOf(int state, int nonterminal) {
    return GOTO[STATES[state].firstGoto + nonterminal];
}

} // namespace compiler
