// What the keyboard does to the text that has the focus. The field hands its messages over as they come.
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

// Deletes what is selected. False: nothing was.
bool TextDeleteSelection(Text &text);

} // namespace engine
