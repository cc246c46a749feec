// Messages that scripts send, by whatever way: a linked function, a message that they hand on to a window, a
// picture or an effect that tells a window of theirs what it does. Scripts choose the window, the message and
// what comes with it, so nothing of that is taken for an address of C++.
#pragma once

#include "platform/messages.h"

#include <cstdint>

namespace platform {

// SendMessage as a script may call it. Where the procedure expects the address of a text or of a buffer, it
// gets one; a message that carries a C++ structure, or is private to windows of ours, is not sent.
int64_t sendFromScript(Window window, uint16_t message, uint16_t wParam, uint32_t lParam);
bool postFromScript(Window window, uint16_t message, uint16_t wParam, uint32_t lParam);
// Something has come to its end that a script waits for. While the system asks the user something, it waits.
void tellNews(Window window, uint16_t message, uint16_t wParam, uint32_t lParam);

// Whether the window takes all that comes with a message for numbers, and scripts may send it.
bool carriesNumbers(Window window, unsigned message, LParam lParam);
// What a program asks its controls is between the two: it relies on the answer, and on nothing happening
// meanwhile.
bool isForControls(Window window, unsigned message);

// The system asks the user something, for as long as one of these lives. Scripts that run meanwhile could
// answer in their place: nothing is sent from them, and the functions that they have linked do nothing.
class SystemQuestion {
public:
    SystemQuestion();
    ~SystemQuestion();
    SystemQuestion(const SystemQuestion &) = delete;
    SystemQuestion &operator=(const SystemQuestion &) = delete;

    static bool isOpen();
};

} // namespace platform
