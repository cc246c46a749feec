// The effects as other libraries and scripts call them, by numbers, texts and far addresses.
#pragma once

#include "platform/modules.h"

#include <vector>

namespace support {

std::vector<platform::Entry> effectEntries();

} // namespace support
