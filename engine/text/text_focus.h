// What becomes of caret and selection when a field gets the focus, or loses it. The text must not be open.
#pragma once

#include "engine/text/caret.h"

namespace engine {

// Message `focus`: it comes to a field in some mode, the mode changes, or it leaves.
void TextFocusGained(CallRecord &call, data::Field &field, uint16_t mode = TextEdit::edited);
void TextFocusChanged(CallRecord &call, data::Field &field, uint16_t mode);
void TextFocusLost(CallRecord &call, data::Field &field);
// Message `displayChanged`: lists look and work in another way for their readers.
void FieldPrepareText(CallRecord &call, data::Field &field);

} // namespace engine
