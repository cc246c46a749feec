// What the mouse does to the text that has the focus: it moves the caret, and selects characters, words, or
// the lines of a list. The field hands its messages over as they come; clicks on its scroll bar are its own
// business.
#pragma once

#include "engine/text/caret.h"

namespace engine {

// Messages `buttonDown`, `doubleClick`, `mouseMove` and `buttonUp`; points in page units. While the mouse is
// outside of the text, message `autoScroll` comes again and again with the direction that the last move gave.
enum class DragDirection : uint8_t { inside, back, forward };
void TextMouseDown(Text &text, platform::Point point, uint16_t keyFlags);
void TextDoubleClick(Text &text, platform::Point point);
DragDirection TextMouseMove(Text &text, platform::Point point);
void TextMouseUp(Text &text, platform::Point point);
void TextMouseStillDown(Text &text, DragDirection direction);

} // namespace engine
