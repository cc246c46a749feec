// The report of a fault inside the system: something that no user can bring about is not as it must be.
#pragma once

namespace utilities {

// Tells the user, who may go on or end the program. When the call returns, the caller follows its own way
// out: it answers a failure, or leaves out what cannot be done. `where` names the file and may be null.
void QUORVANEFATAL(const char *where, int line, bool mayContinue = true);

} // namespace utilities
