// Script texts that come from outside of all books: the steps `script` and `expect` of scenarios.
#pragma once

#include "platform/scenario.h"

namespace app {

platform::ScenarioScripts scenarioScripts();

} // namespace app
