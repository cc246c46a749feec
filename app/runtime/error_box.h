// The boxes in which a program with windows shows script errors.
#pragma once

#include "app/runtime/shell.h"
#include "platform/handles.h"

namespace app {

inline constexpr uint16_t errorCaption = 5026; // a numbered text, also for other boxes that tell of failures

// What the user wants next. The numbers are those of the dialog's buttons.
enum class AfterError : uint16_t { cancel = 5004, commandWindow = 5002, variables = 5003, trace = 5005 };

// A plain box with the error, and with the line of a text that does not compile. Whoever holds Ctrl down
// while it closes gets a dialog that also tells the place.
AfterError showErrorBox(platform::Window owner, platform::Module program, const ErrorReport &error);

// Offers to remove the script of an object whose handlers can't run. While one such dialog is open, others
// are not shown and answer no.
bool askToRemoveScript(platform::Window owner, platform::Module program, const std::string &error);

} // namespace app
