// The built-in routines of the script language, all families together.
#pragma once

#include "app/runtime/builtin.h"

namespace app {

// What answers a slot of data/builtins.tsv. Never null: a slot without a routine raises the script error
// "Cannot execute this command in runtime version".
Adapter *builtinRoutine(uint16_t slot);

} // namespace app
