// Messages from the program to scripts.
#pragma once

#include "app/runtime/machine/machine.h"
#include "app/runtime/messages/messages.h"
#include "app/shell/program.h"

#include <cstdint>
#include <optional>
#include <span>

namespace app {

// Sends a message to an object of the viewer, which is current meanwhile. Errors have been shown. False: one
// of them ends everything that runs.
bool tell(Program &program, Viewer &viewer, uint16_t message, engine::Value receiver,
          std::span<const engine::Value> arguments = {});
// Asks an object whether something may happen. Nothing: its getter has failed, or the object is gone.
std::optional<bool> ask(Program &program, Viewer &viewer, uint16_t message, engine::Value receiver,
                        std::span<const engine::Value> arguments = {});
// What scripts answer to such questions may also be the text "true", as `return true` gives it.
bool isTrue(engine::CallRecord &call, engine::Value answer);
// Whether a reference still leads to something.
bool isThere(engine::Value object);
// As tell, for an object that is left. `break to system` keeps the user there: the answer is false then, too.
// When the handler goes elsewhere by itself the object is not told again.
bool tellLeft(Program &program, Viewer &viewer, uint16_t message, engine::Value receiver);

// While it lives the user is asked something, and the script that wants to know waits. What else sends
// messages to scripts makes events of their own: their errors don't end the script that waits, and what they
// have drawn is shown. Afterwards that one finds the viewer, the selection and the locked screen that it has
// left.
class ScriptPause {
public:
    explicit ScriptPause(Program &program);
    ~ScriptPause();
    ScriptPause(const ScriptPause &) = delete;
    ScriptPause &operator=(const ScriptPause &) = delete;

private:
    Program &program_;
    Viewer &current_;
    const bool isScript_, hasSelectedObjects_, suspendsMessages_, locksScreen_;
    const bool leavesAll_, breaksToSystem_, endsLater_; // it is ending, and the user is told why
    std::string *const errorInstead_;                   // takes only the errors of the script that waits
    std::optional<Machine::WaitingScript> waiting_;
};

} // namespace app
