#pragma once

#include "platform/hooks.h"

namespace platform {

void removeHooks(Task task); // those that it has set

} // namespace platform
