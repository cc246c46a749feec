// The parser's states, and the question that scanner and classifier ask them: could this token come next?
//
// Many words of the language have several meanings, and the answer picks one. Asking changes nothing.
#pragma once

#include "data/tokens.h"

#include <array>
#include <cstdint>

namespace compiler {

class StateStack {
public:
    static constexpr int CAPACITY = 600;

    bool isFull() const { return top + 1 == CAPACITY; }
    int state() const { return states[top]; }
    int depth() const { return top; }

    void push(int state) { states[++top] = uint16_t(state); }
    void pop(int count) { top -= count; }

    bool canTake(data::Token token) const;

private:
    int top = 0; // the start state stands at the bottom
    std::array<uint16_t, CAPACITY> states{};
};

} // namespace compiler
