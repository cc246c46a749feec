// The dialog Remove Extension: which extensions and system books a book has, what they have brought, and
// which of them the user no longer wants.
#pragma once

#include "app/shell/program.h"

#include <string>
#include <vector>

namespace app {

// Those to be removed from the book at hand; none when the user has left it at that.
std::vector<std::string> chooseExtensionsToRemove(Program &program);

} // namespace app
