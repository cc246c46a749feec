#include "compiler/state_stack.h"

#include "compiler/automaton.h"

namespace compiler {

// Does what the parser would do until it takes the token or gives up. Its reductions happen on a second stack
// above the real one: empty productions push states, and later reductions pop them again.
bool StateStack::canTake(Token token) const {
    uint16_t above[CAPACITY];
    int count = 0, bottom = top;
    int current = states[top];
    for (;;) {
        int production = STATES[current].onlyReduction;
        if (!production) {
            const int move = moveOf(current, token);
            if ((move & ParserMove::REDUCE) == 0 || move >= ParserMove::ACCEPT)
                return move != ParserMove::ERROR;
            production = move & ParserMove::TARGET;
        }
        const ProductionInfo &info = PRODUCTIONS[production];
        if (info.length <= count) {
            count -= info.length;
        } else {
            bottom -= info.length - count;
            count = 0;
        }
        current = gotoOf(count ? above[count - 1] : states[bottom], info.left);
        if (count == CAPACITY) return false;
        above[count++] = uint16_t(current);
    }
}

} // namespace compiler
