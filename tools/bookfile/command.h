// The sub-commands of `bookfile`: one file each, one row each in main.cpp.
#pragma once

#include "tools/console.h"

namespace bookfile {

using console::Arguments;
using console::CommandFailure;

void check(const Arguments &arguments);
void list(const Arguments &arguments);
void dump(const Arguments &arguments);
void tree(const Arguments &arguments);
void make(const Arguments &arguments);

} // namespace bookfile
