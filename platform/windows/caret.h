// The caret as the rest of the windows needs it: it blinks while its task waits, and steps aside when pixels
// move.
#pragma once

#include "platform/geometry.h"
#include "platform/handles.h"
#include "platform/windows/carried_picture.h"

#include <cstdint>
#include <optional>

namespace platform {

Window caretOwner();

// When the caret of a task changes next; nothing while it is hidden or steady.
std::optional<uint64_t> nextBlink(Task task);
void blinkCaret(); // if it is time

// The caret is off the screen while one of these lives, and the picture that is carried over it.
class CaretPause {
public:
    CaretPause();
    ~CaretPause();
    CaretPause(const CaretPause &) = delete;
    CaretPause &operator=(const CaretPause &) = delete;

private:
    const CarriedPause carried_;
};
// The same for one drawing call that touches a part of the screen: the second follows the first.
void takeCaretOff(const Rect &touched);
void putCaretBack();

} // namespace platform
