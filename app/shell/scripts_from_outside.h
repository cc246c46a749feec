// Script texts that come from outside of all books: the steps `script` and `expect` of scenarios, and what
// other programs of this machine send.
#pragma once

#include "platform/messages.h"
#include "platform/scenario.h"

#include <optional>

namespace app {

class Program;

platform::ScenarioScripts scenarioScripts();

// For the windows of viewers: the messages QVM_EXECUTE and QVM_EVALUATE, unless scripts have suspended them.
// Nothing: it is another message.
std::optional<platform::LResult> answerOtherProgram(Program &program, unsigned message,
                                                    platform::WParam wParam, platform::LParam lParam);

} // namespace app
