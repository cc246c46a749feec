#pragma once

#include "platform/window_record.h"

namespace platform {

std::shared_ptr<ClassRecord> findClass(const NameOrAtom &name); // null when there is none

} // namespace platform
