// Undoing changes of texts. Each step is the whole text as it was.
#pragma once

#include "engine/editing/undo.h"
#include "engine/text/caret.h"

namespace engine {

// The kinds of steps; clients show the name of what can be undone.
namespace textChange {
inline constexpr uint16_t typing = 20, paste = 21, clear = 22, format = 24, cut = 28, newHotword = 50,
                          hotwordRemoved = 51;
}

// The text as it is now.
UndoStep TextUndoStep(const Text &text, uint16_t kind);
// Before a change of the text that has the focus. What is typed in one go is one step, with what was deleted
// just before: it ends when the caret is moved. False: the change must not happen.
bool TextUndoRecord(Text &text, uint16_t kind);
// After a change that could have failed, with the text as it was before.
bool TextUndoRecord(Text &text, const UndoStep &before);
// The answer to message applyUndoStep. On failure the text stays as it is.
bool TextUndoApply(Text &text, const UndoStep &step);

} // namespace engine
