// Hotwords as objects: their name, script, look, and what their text answers for them (text/hotwords.h).
#pragma once

#include "data/records.h"
#include "engine/classes/class_procedures.h"

namespace engine {

extern const ClassProcedures hotwordClass;

// The field whose text has it; null for a damaged one, and while its background is not in memory.
data::Field *fieldOfHotword(const void *hotword);

} // namespace engine
