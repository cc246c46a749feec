#pragma once

#include "platform/dialogs.h"

namespace platform {

// The box itself, on any machine. MessageBox shows it where there is a user.
DialogEnd showMessageBox(Window owner, std::string_view text, std::string_view title, unsigned style);

} // namespace platform
