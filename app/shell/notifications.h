// What the engine tells a viewer, and what it asks. See data/events.tsv for the events.
#pragma once

#include "app/shell/program.h"
#include "engine/clients/clients.h"

namespace app {

// Events come in the midst of engine calls, also for viewers that are not current.
int64_t answerEngine(Program &program, const engine::Event &event);

} // namespace app
