// Script texts that come from outside of all books: the steps `script` and `expect` of scenarios, and what
// other programs of this machine send.
#pragma once

#include "platform/messages.h"
#include "platform/scenario.h"

#include <optional>

namespace app {

class Program;

platform::ScenarioScripts scenarioScripts();

// What other programs send under names.
struct OutsideMessages {
    OutsideMessages();
    unsigned execute, evaluate, watch;
    unsigned help; // a dialog wants its window at the very top to show help
};

// For the windows of viewers: statements and questions, unless scripts have suspended them, and which
// messages are to be reported (app/runtime/messages/trace_window.h). Nothing: it is another message.
std::optional<platform::LResult> answerOtherProgram(Program &program, unsigned message,
                                                    platform::WParam wParam, platform::LParam lParam);

} // namespace app
