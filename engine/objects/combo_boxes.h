// Combo boxes: a line of text with a button that opens a list of items to choose from.
//
// A combo box is a field with a second text, its items, one on each line. It is as high as its line, whatever
// height it is given. The list itself is a window (combo_list.h).
#pragma once

#include "engine/clients/references.h"
#include "engine/objects/fields.h"
#include "engine/text/text.h"

#include <string>
#include <vector>

namespace engine {

// In its list, if there are as many. A stored one may not say it.
inline constexpr uint16_t usualLines = 5;
inline int linesShown(const data::ComboBox &combo) {
    return combo.lineCount ? int{combo.lineCount} : int{usualLines};
}

using ComboRequest = Request<data::ComboBox>;

extern const ClassProcedures comboBoxClass;

// Its line can be typed into; otherwise it always shows one of the items.
inline bool isEditable(const data::ComboBox &combo) {
    return !(combo.textFlags & textFlag::list);
}
inline constexpr uint8_t comboSorted = 1, comboScrolls = 2; // ComboBox::comboFlags

// A line ends at a CR, with an LF or without.
std::vector<std::string> itemsOf(const data::ComboBox &combo);
// The item that a text means: the one that equals it, or else the first of which one is the beginning of the
// other. Letter case does not count. -1: there is none.
int findItem(const std::vector<std::string> &items, std::string_view text, int from = 0);

// The chosen item, while the line shows it. -1: scripts have changed the one or the other, or the user has
// typed.
int shownItem(data::ComboBox &combo);

// The line becomes that item. Scripts learn of another choice than the one that was shown before.
void chooseItem(Client client, const Reference &combo, int item, int before);

} // namespace engine
