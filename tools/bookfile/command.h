// The sub-commands of `bookfile`: one file each, one row each in main.cpp.
#pragma once

#include "tools/console.h"

namespace bookfile {

using console::Arguments;

void check(const Arguments &arguments);
void list(const Arguments &arguments);
void dump(const Arguments &arguments);
void tree(const Arguments &arguments);

} // namespace bookfile
