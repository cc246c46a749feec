// Running script text that belongs to no object: what other programs send, what menus and dialogs hold, what
// is typed at a console. Errors are left in the call record for the caller to report.
#pragma once

#include "engine/values/code_image.h"
#include "engine/values/value.h"

#include <string>
#include <string_view>

namespace app {

struct Runtime;

// An expression, ready to be evaluated any number of times. Null, with error 8090: the text is none.
engine::CodePointer CompileExpressionText(Runtime &runtime, std::string_view text);
engine::Value EvaluateCompiledExpression(Runtime &runtime, const engine::CodePointer &expression);

// Whether the last text was one, and ran to its end. An error that was shown has ended it, too.
bool hasRunToItsEnd(const Runtime &runtime);

// Runs statements; `it` is what they find in it. True when they have run to their end.
bool ExecuteScriptText(Runtime &runtime, std::string_view text, engine::Value it = engine::nullValue);
// Where these statements are just now: "line 3". Nothing for a single line.
std::string placeInRunningText(Runtime &runtime);

} // namespace app
