// Books that don't let the user go.
//
// Scripts hear that the user wants to leave. They may keep the book open, or ask something first. When that
// goes on, the user decides; from then on no script is asked any more. Nor does anybody else end the program.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>

namespace app {

class Program;

struct Leaving {
    std::optional<uint32_t> refusedAt;  // by scripts, the last time
    int closedQuestions = 0;            // of scripts, one soon after the other and without an answer
    uint32_t askedAt = 0, closedAt = 0; // the last of them
    bool isSameScript = false;          // has gone on since then
    bool isWanted = false;              // by the user, as soon as no script runs
    bool isByForce = false;             // without asking scripts
    bool isCertain = false;             // the session ends, whatever scripts do when they hear of it

    std::optional<uint32_t> goneSince, broughtAt; // all windows; the main one
    unsigned clock = 0;                           // wakes the loop meanwhile
};

// `tell` lets scripts know and answers whether they agree. False: the program goes on.
bool leaveIfScriptsAgree(Program &program, const std::function<bool()> &tell);
// A script wants to ask the user something. False, with the script ended: the user rather leaves, or must be
// able to answer the program first.
bool letScriptAsk(Program &program);
// A question of a script was answered, or just closed. Whoever closes one after the other can't reach the
// windows behind them, and may leave instead of the next.
void questionHasGone(Program &program, bool isAnswered);
// Asked while a script works, and before the program or a dialog waits: when the user can use no window for
// five seconds, the main one comes back. False: it was soon gone again, and the user rather leaves.
bool bringBackWindow(Program &program);

} // namespace app
