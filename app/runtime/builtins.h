// The built-in routines of the script language, all families together.
#pragma once

#include "app/runtime/feature.h"

#include <vector>

namespace app {

// What answers each slot of data/builtins.tsv: the runtime's own routines and those of the features. Never
// null: a slot without a routine raises the script error "Cannot execute this command in runtime version".
std::vector<Adapter *> routineTable(std::span<const Feature *const> features);

// Those that read and change objects, show and move them, or calculate, in the order of their addresses. They
// neither wait for anything nor draw.
std::vector<Adapter *> routinesThatOnlyChange();

} // namespace app
