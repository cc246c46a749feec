// The list of a combo box while it is open: a window over all others, one at a time.
//
// The focus stays with the combo box, which hands on its keys. The list has the mouse, except while the press
// that has opened it is still held: the combo box then hands on that, too. Authors get a text with the items
// instead, which they can change.
#pragma once

#include "engine/clients/clients.h"

namespace engine {

// For the instance that works now. `isHeld`: by a press of the mouse.
void openComboList(const data::ComboBox &combo, bool isHeld);
// Null: whichever is open.
bool isComboListOpen(const void *combo);

// The user is done with it: the combo box gets the item that is marked, or has again what it had before.
void leaveComboList(const void *combo, bool takesItem);
// It goes because the combo box does, or has other items. Nobody is told.
void closeComboList(const void *combo);
// Whether the list has just been closed by this press on its combo box, which must not open it again.
bool takeClosingPress(const void *combo);

// Each answers whether the list is open, and has used it.
bool keyInComboList(const void *combo, uint16_t key);
bool showInComboList(const void *combo, int item);
bool dragInComboList(const void *combo);
bool releaseInComboList(const void *combo);

} // namespace engine
