// The scripts of objects as texts: reading them, and compiling and storing new ones.
//
// A book may have passwords for its authors and for saving it. Who reads a script must know the first, who
// stores one the second as well. A refusal ends the running script without another word.
#pragma once

#include "app/runtime/shell.h"

#include <optional>
#include <string>
#include <string_view>

namespace app {

// The targets are references to books, pages, backgrounds, objects and viewers, or values that hold one.

// Null: the object has no script. noValue, with the error recorded: it can't be read.
engine::Value ReadScriptText(Runtime &runtime, engine::Value target);
bool HasScript(Runtime &runtime, engine::Value target);
// For whoever only wants to show something of it: nobody is asked for a password, and nothing is recorded.
std::optional<std::string> KnownScriptText(Runtime &runtime, engine::Value target);
// An empty text removes the script. False, with the error recorded: the object keeps its old script.
bool StoreScriptText(Runtime &runtime, engine::Value target, std::string_view text);
// The compiled script stays, so that the object goes on as before. False, with the error recorded: it has
// kept its text, for instance because that doesn't compile.
bool RemoveScriptText(Runtime &runtime, engine::Value target);

// The same for a shared script, which is a resource.
engine::Value ReadSharedScriptText(Runtime &runtime, engine::Value resource);
bool StoreSharedScriptText(Runtime &runtime, engine::Value resource, std::string_view text);

// Whether the user may do what a password of the book is for. Asks for it; a refusal ends the running script.
bool KnowsBookPassword(Runtime &runtime, engine::Value book, BookPassword kind);

// Compiles the script of an object that has none compiled, or one of an older system, because a message has
// come. Only the user can be asked when that fails: the script then stays as a text without handlers. False,
// with the error recorded: the search for a handler must end.
bool RecompileForSearch(Runtime &runtime, engine::Value holder);
bool CompileSharedScript(Runtime &runtime, engine::Value holder); // the one that it shares

} // namespace app
