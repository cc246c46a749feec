// The program's own cursors, drawn from lines: scripts choose them by the numbers that stand in
// data/pictures.tsv.
#pragma once

#include "platform/handles.h"

namespace app {

// By the id of its picture; always the same handle. 0: there is none.
platform::Cursor drawnCursor(int id);

} // namespace app
