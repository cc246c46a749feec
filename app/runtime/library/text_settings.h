// System properties about texts: how those of new objects look, and where the caret is. Failures leave the
// script error.
#pragma once

#include "app/runtime/runtime.h"

namespace app {

void setNewStyle(Runtime &runtime, engine::Value list);
// 1, 1.5 or 2.
engine::Value getLineSpacing(Runtime &runtime);
void setLineSpacing(Runtime &runtime, engine::Value value);

// A point: the line of text, counted from 1, and the characters before the caret on it. Null when no text has
// the focus. `home` and `end` are places, too.
engine::Value getCaretLocation(engine::CallRecord &call);
void setCaretLocation(engine::CallRecord &call, engine::Value value);

} // namespace app
