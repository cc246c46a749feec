// Programs of the host that a machine may start.
#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace platform {

// Starts it with the words of `arguments`, in which quotes hold blanks together; no shell sees them. Names of
// files on our drives are given as the host knows them. `whenEnded` and the answer are those of WinExec.
unsigned startHostProgram(const std::string &program, std::string_view arguments,
                          std::function<void(int status)> whenEnded);
// The same with a file of the host. The program inherits a descriptor.
unsigned openInHostProgram(const std::string &program, const std::string &file, int inherited,
                           std::function<void(int status)> whenEnded);

} // namespace platform
