// Where the parts of a request go: its text in a block that is about as wide as high, below it the buttons in
// a row. Both take as much room as the words need.
#pragma once

#include "platform/handles.h"

namespace app {

// The controls have their texts already. The dialog comes to stand in the middle of the screen.
void layOutRequest(platform::Window dialog, int textControl, int firstButton, int buttons);

} // namespace app
