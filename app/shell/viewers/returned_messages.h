// Controls that extensions put onto a page tell their parent, the client window, what happens to them, and
// have to be asked for their colours and items. Only the extension knows the answers: a control whose class
// begins with "Nimbra" gets such messages back, with other numbers.
#pragma once

#include "platform/messages.h"

#include <optional>

namespace app {

inline constexpr unsigned returnedMessage = 0x2000; // and the number of the message

// What the control has answered; nothing for messages that don't go back.
std::optional<platform::LResult> returnToControl(platform::Window parent, unsigned message,
                                                 platform::WParam wParam, platform::LParam lParam);

} // namespace app
