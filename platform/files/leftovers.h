// Files and folders that must not outlive this process, however it ends. Any thread may call.
#pragma once

#include <string>

namespace platform {

void rememberLeftover(const std::string &host);
void forgetLeftover(const std::string &host); // it has gone, or become something else
void removeLeftovers();

} // namespace platform
