// Starting other programs.
#pragma once

#include <cstdint>
#include <string_view>

namespace app {

struct Runtime;

// The first word names a program or a file; quotes hold blanks together. No host shell sees any of it. When
// nothing has been started, `syserror` or the script error tells why.
void StartProgram(Runtime &runtime, std::string_view command, uint16_t minimized);

} // namespace app
