// What scripts call by `linkDLL` about objects of other programs. No program is here that could make or
// change some, so they learn that nothing was chosen. The dialogs of our own commands belong to the program
// (app/shell/dialogs).
#pragma once

#include "platform/modules.h"

#include <vector>

namespace support {

std::vector<platform::Entry> oleEntries();

} // namespace support
