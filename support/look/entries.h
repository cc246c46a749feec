// What scripts call of the look, by `linkDLL`.
#pragma once

#include "platform/modules.h"

#include <vector>

namespace support {

std::vector<platform::Entry> lookEntries();

} // namespace support
