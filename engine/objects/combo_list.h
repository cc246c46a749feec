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

// The user is done with it. The combo box gets the marked item when that was chosen, or when its line already
// shows it; else what was typed there stays. After Escape it has again what it had before.
enum class ListEnd { chosen, left, givenUp };
void leaveComboList(const void *combo, ListEnd end);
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
