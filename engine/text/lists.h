// Lists: fields whose lines are items to be chosen, one at a time or several.
//
// Which lines are selected stays with the line numbers when the text changes. For readers, the caret's line
// is the one from which the keys start, and the selection of characters covers it.
#pragma once

#include "engine/text/caret.h"

#include <span>
#include <vector>

namespace engine {

std::vector<int> SelectedLines(const Text &text);
int FirstSelectedLine(const Text &text); // -1: none is
// Lines that the text does not have are left out; where only one can be selected, it is the first of them.
void ListSetSelection(Text &text, std::span<const int> lines);

// As scripts have it: a list of line numbers, counted from 1; the null value when no line is selected.
Value ListSelectionValue(const Text &text);

// The next line after this one that begins with a character, whatever its case; wraps around.
int ListFindByFirstChar(const Text &text, unsigned char character, int line);

// ---- For readers (Text::selectsLines) ----

// The keys start from this line now.
void ListFocusLine(Text &text, int line);
void ListTypeKey(Text &text, unsigned char character);
void ListKeyDown(Text &text, uint16_t key);
// `isNew`: the button went down here. Otherwise the mouse is dragged, and a list of single lines follows it.
void ListPointAt(Text &text, platform::Point point, bool isNew);

} // namespace engine
