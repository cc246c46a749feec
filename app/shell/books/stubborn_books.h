// Books that don't let the user go.
//
// Scripts hear that the user wants to leave. They may keep the book open, or ask something first. When that
// goes on, the user decides; from then on no script is asked any more.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>

namespace app {

class Program;

struct Leaving {
    std::optional<uint32_t> refusedAt;   // by scripts, the last time
    std::optional<int> acceptsQuestions; // of scripts, while they hear of it
    int closedQuestions = 0;             // of a script, one soon after the other and without an answer
    uint32_t closedAt = 0;               // the last of them
    bool isWanted = false;               // by the user, as soon as no script runs
    bool isByForce = false;              // without asking scripts
    bool isCertain = false;              // the session ends, whatever scripts do when they hear of it
};

// `tell` lets scripts know and answers whether they agree. False: the program goes on.
bool leaveIfScriptsAgree(Program &program, const std::function<bool()> &tell);
// A script wants to ask the user something. False, with the script ended: the user rather leaves.
bool mayScriptAsk(Program &program);
// A question of a script was answered, or just closed. Whoever closes one after the other can't reach the
// windows behind them, and may leave instead of the next.
void questionHasGone(Program &program, bool isAnswered);

} // namespace app
