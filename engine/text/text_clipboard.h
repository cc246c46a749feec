// Words on their way over the clipboard: with their looks between books, and as plain text to everybody.
#pragma once

#include "engine/text/caret.h"

#include <array>

namespace engine {

// What a text can take, the best first.
std::array<unsigned, 6> textFormats();

// What is selected in the text with the focus. Status 61: nothing is. The clipboard then stays as it is.
bool TextCopy(Text &text);
// Deletes it when it has been copied.
bool TextCut(Text &text);
// In the place of what is selected; the caret stands behind it. Of the formats that are there the best one,
// unless one is given. Answers how many characters came. A failure leaves the text as it was: status 50,
// there is nothing, 60: it is damaged, 114: the text would become too long.
int TextPaste(Text &text, unsigned format = 0);

} // namespace engine
