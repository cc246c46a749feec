// What the keyboard and the mouse do to the text that has the focus. The field hands its messages over as
// they come; clicks on its scroll bar are its own business.
//
// A list at reader level (Text::selectsLines) has no caret: there the same calls move the line from which the
// keys start, and select lines.
#pragma once

#include "engine/text/caret.h"

namespace engine {

namespace keyFlag { // as in messages
inline constexpr uint16_t shift = 4, control = 8;
}

// Messages `character` and `keyDown`. A failure leaves the text as it was, with a status.
void TextTypeKey(Text &text, unsigned char character, uint16_t keyFlags);
void TextKeyDown(Text &text, uint16_t key, uint16_t keyFlags);
// Whether the next key that waits will probably put a character into the text as well.
bool TypingPending();

// Messages `buttonDown`, `doubleClick`, `mouseMove` and `buttonUp`; points in page units. While the mouse is
// outside of the text, message `autoScroll` comes again and again with the direction that the last move gave.
enum class DragDirection : uint8_t { inside, back, forward };
void TextMouseDown(Text &text, platform::Point point, uint16_t keyFlags);
void TextDoubleClick(Text &text, platform::Point point);
DragDirection TextMouseMove(Text &text, platform::Point point);
void TextMouseUp(Text &text, platform::Point point);
void TextMouseStillDown(Text &text, DragDirection direction);

// Message `focus`: it comes to a field in some mode, the mode changes, or it leaves. The text must not be
// open.
void TextFocusGained(CallRecord &call, data::Field &field, uint16_t mode = TextEdit::edited);
void TextFocusChanged(CallRecord &call, data::Field &field, uint16_t mode);
void TextFocusLost(CallRecord &call, data::Field &field);
// Message `displayChanged`: lists look and work in another way for their readers.
void FieldPrepareText(CallRecord &call, data::Field &field);

// Deletes what is selected. False: nothing was.
bool TextDeleteSelection(Text &text);

} // namespace engine
