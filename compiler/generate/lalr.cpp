/*
 * Turns a grammar into the states and actions of a parser that looks one terminal ahead. Builder
 * first finds the states and their shifts and gotos, then treats each goto as a numbered
 * transition and works out which terminals can follow it. Those sets start with what can be read
 * directly and grow along two relations, reads and then includes. Last, decide() places the
 * reductions and settles conflicts by precedence. The phases in build() fill members that later
 * ones use, so their order is fixed, and the result is moved out at the end.
 */
#include "compiler/generate/lalr.h"

#include <algorithm>
#include <set>

namespace compiler::generate {
namespace {

// A place in a production: what stands before it has been read.
struct Item {
    // {5, 2} stands in production 5 with two symbols read. The ordering lets a sorted list of
    // items be the key of a map.
    int production, position;
    auto operator<=>(const Item &) const = default;
};

class Bits {
public:
    // Rounds up to whole words: 64 bits take one word, 65 take two.
    explicit Bits(int size = 0) : words((size + 63) / 64) {}
    void set(int bit) { words[bit / 64] |= uint64_t(1) << bit % 64; }
    bool test(int bit) const { return words[bit / 64] >> bit % 64 & 1; }
    // Both sets must have the same size; here that is always the number of terminals.
    void operator|=(const Bits &other) {
        for (size_t i = 0; i < words.size(); ++i) words[i] |= other.words[i];
    }

private:
    std::vector<uint64_t> words;
};

class Builder {
public:
    // Keeps a reference, so the grammar must outlive the builder.
    explicit Builder(const Grammar &grammar) : grammar(grammar), productionsOf(grammar.symbols) {
        for (size_t p = 0; p < grammar.productions.size(); ++p)
            productionsOf[grammar.productions[p].left].push_back(int(p));
        findNullable();
    }

    Automaton build() {
        findStates();
        findTransitions();
        relate();
        // The order matters: includes must pass on sets that reads has already completed.
        close(reads, sets);
        close(includes, sets);
        decide();
        return std::move(automaton);
    }

private:
    bool isTerminal(int symbol) const { return symbol < grammar.terminals; }
    const std::vector<int> &right(int production) const { return grammar.productions[production].right; }

    void findNullable() {
        nullable.assign(grammar.symbols, false);
        // Repeats until a pass adds nothing, since a production may depend on a symbol found
        // later. An empty right side counts at once, because all_of holds for an empty range.
        for (bool changed = true; changed;) {
            changed = false;
            for (const Production &production : grammar.productions)
                if (!nullable[production.left] &&
                    std::all_of(production.right.begin(), production.right.end(),
                                [&](int s) { return nullable[s]; }))
                    changed = nullable[production.left] = true;
        }
    }

    // The states in the order in which they are found, following the symbols of each by number.
    void findStates() {
        std::map<std::vector<Item>, int> known;
        // State 0 starts before the first symbol of production 0. The list grows while it is
        // walked, and the loop ends when no state leads to a new kernel.
        std::vector<std::vector<Item>> kernels{{{0, 0}}};
        known[kernels[0]] = 0;
        for (size_t s = 0; s < kernels.size(); ++s) {
            std::map<int, std::vector<Item>> after;
            std::vector<bool> entered(grammar.symbols);
            std::vector<Item> items = kernels[s];
            State state;
            for (size_t i = 0; i < items.size(); ++i) {
                // Copies the item, because push_back below may move the list to other memory.
                const auto [production, position] = items[i];
                if (position == int(right(production).size())) continue;
                const int symbol = right(production)[position];
                after[symbol].push_back({production, position + 1});
                // Adds the productions of a nonterminal once per state; without this a
                // left-recursive rule would extend the list forever.
                if (isTerminal(symbol) || entered[symbol]) continue;
                entered[symbol] = true;
                for (int p : productionsOf[symbol]) items.push_back({p, 0});
            }
            for (auto &[symbol, kernel] : after) {
                if (symbol == END) { // only after the start symbol: there the parser accepts
                    state.actions[END] = {Action::ACCEPT, 0};
                    continue;
                }
                // Sorted, so that the same items found in another order give the same state. A new
                // kernel gets the index at which it is then appended.
                std::sort(kernel.begin(), kernel.end());
                const auto [place, isNew] = known.emplace(kernel, int(kernels.size()));
                if (isNew) kernels.push_back(kernel);
                if (isTerminal(symbol))
                    state.actions[symbol] = {Action::SHIFT, place->second};
                else
                    state.gotos[symbol] = place->second;
            }
            // State s is appended in round s, so kernels and states share their numbering.
            automaton.states.push_back(std::move(state));
        }
    }

    int next(int state, int symbol) const {
        const State &from = automaton.states[state];
        return isTerminal(symbol) ? from.actions.at(symbol).target : from.gotos.at(symbol);
    }

    // Every goto is a transition; what can follow it decides where its nonterminal may be reduced.
    void findTransitions() {
        for (size_t s = 0; s < automaton.states.size(); ++s)
            for (auto [symbol, target] : automaton.states[s].gotos) {
                number[{int(s), symbol}] = int(transitions.size());
                transitions.push_back({int(s), symbol});
                // At this point the actions hold only shifts and the accept, so their keys are
                // exactly the terminals readable after the goto. Once decide() has added
                // reductions this would no longer be true.
                Bits direct(grammar.terminals);
                for (auto [terminal, action] : automaton.states[target].actions) direct.set(terminal);
                sets.push_back(direct);
            }
    }

    void relate() {
        reads.resize(transitions.size());
        includes.resize(transitions.size());
        for (size_t t = 0; t < transitions.size(); ++t) {
            const auto [from, symbol] = transitions[t];
            const int target = next(from, symbol);
            // If the next nonterminal can be empty, whatever is read after it can also follow this
            // one.
            for (auto [following, state] : automaton.states[target].gotos)
                if (nullable[following]) reads[t].push_back(number[{target, following}]);
            // Walks each production of the nonterminal from the state where it begins. When
            // everything after a part can be empty, what follows the whole also follows that part:
            // for A : x B, the set of B takes in that of A. The state reached at the end is where
            // the production is reduced.
            for (int p : productionsOf[symbol]) {
                int state = from;
                for (size_t i = 0; i < right(p).size(); ++i) {
                    const int part = right(p)[i];
                    if (!isTerminal(part) && std::all_of(right(p).begin() + i + 1, right(p).end(),
                                                         [&](int s) { return nullable[s]; }))
                        includes[number[{state, part}]].push_back(int(t));
                    state = next(state, part);
                }
                lookback[{state, p}].push_back(int(t));
            }
        }
    }

    // Adds to the set of each transition those that it reaches through the relation; cycles share one set.
    void close(const std::vector<std::vector<int>> &relation, std::vector<Bits> &values) {
        // Larger than any depth on the stack, so a finished element never lowers the minimum of
        // another.
        constexpr int DONE = 1 << 30;
        std::vector<int> depth(values.size()), stack;
        // Finds the cycles with Tarjan's algorithm. If 1 leads to 2 and 2 back to 1, then 2 gets
        // depth 1 instead of its own 2 and stays on the stack; 1 keeps its depth, has gathered
        // both sets and hands the result to 2.
        auto visit = [&](auto &self, int x) -> void {
            stack.push_back(x);
            const int own = depth[x] = int(stack.size());
            for (int y : relation[x]) {
                if (!depth[y]) self(self, y);
                depth[x] = std::min(depth[x], depth[y]);
                values[x] |= values[y];
            }
            if (depth[x] != own) return;
            for (int top = -1; top != x;) {
                top = stack.back();
                stack.pop_back();
                depth[top] = DONE;
                values[top] = values[x];
            }
        };
        for (size_t x = 0; x < values.size(); ++x)
            if (!depth[x]) visit(visit, int(x));
    }

    void decide() {
        // The map is ordered by state, then production, so the lower production reaches reduce()
        // first and wins a reduce/reduce conflict.
        for (const auto &[place, sources] : lookback) {
            const auto [s, production] = place;
            // Production 0 ends in ACCEPT and is never reduced.
            if (production == 0) continue;
            State &state = automaton.states[s];
            Bits allowed(grammar.terminals);
            for (int t : sources) allowed |= sets[t];
            for (int terminal = 0; terminal < grammar.terminals; ++terminal)
                if (allowed.test(terminal)) reduce(state, terminal, production);
        }
        for (State &state : automaton.states) {
            // Every shift or accept counts as -1. A state with one reduction 7 throughout gives
            // {7}; one that also shifts gives {-1, 7} and keeps -1.
            std::set<int> reductions;
            for (auto [terminal, action] : state.actions)
                reductions.insert(action.kind == Action::REDUCE ? action.target : -1);
            if (reductions.size() == 1) state.onlyReduction = *reductions.begin();
        }
    }

    void reduce(State &state, int terminal, int production) {
        const Action reduction{Action::REDUCE, production};
        const auto [place, isFree] = state.actions.emplace(terminal, reduction);
        if (isFree) return;
        if (place->second.kind == Action::REDUCE) {
            ++automaton.reduceReduce;
            return;
        }
        // An existing shift gives way if the production has the higher level, or the same level
        // and the terminal is left-associative. Level 5 against 3 reduces, 3 against 5 shifts; a
        // level of 0 on either side leaves the shift and is counted.
        const int own = grammar.productions[production].level, other = grammar.levels[terminal];
        if (!own || !other)
            ++automaton.openShiftReduce;
        else if (own > other || (own == other && grammar.associativity[terminal] == Associativity::LEFT))
            place->second = reduction;
    }

    static constexpr int END = 0;

    const Grammar &grammar;
    std::vector<std::vector<int>> productionsOf;
    std::vector<bool> nullable;
    Automaton automaton;

    std::vector<std::pair<int, int>> transitions; // state, nonterminal
    std::map<std::pair<int, int>, int> number;
    std::vector<Bits> sets; // terminals that can follow each transition
    // For each transition, the numbers of those whose sets it takes in.
    std::vector<std::vector<int>> reads, includes;
    std::map<std::pair<int, int>, std::vector<int>>
        lookback; // (state, production) to the transitions it completes
};

} // namespace

Automaton build(const Grammar &grammar) {
    return Builder(grammar).build();
}

} // namespace compiler::generate
