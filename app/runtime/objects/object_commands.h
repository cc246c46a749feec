// What the commands on objects do that no script has taken: their order, turning them, and lining them
// up. They work on the objects that come with the message, each of them one or a list, and without
// any on what is selected.
#pragma once

#include "app/runtime/messages/default_handlers.h"

namespace app {

engine::Value reorderObjects(Runtime &runtime, const DefaultCall &call);
engine::Value transformObjects(Runtime &runtime, const DefaultCall &call);
engine::Value alignSelection(Runtime &runtime, const DefaultCall &call);
engine::Value selectAllObjects(Runtime &runtime, const DefaultCall &call);
engine::Value selectShownPage(Runtime &runtime, const DefaultCall &call);
// Of what is selected, or of the next objects that are drawn.
engine::Value toggleDrawingFlag(Runtime &runtime, const DefaultCall &call);
engine::Value duplicateSelection(Runtime &runtime, const DefaultCall &call);
// What is selected becomes a group; without at least two objects, as ungrouping does. That takes a group that
// comes with the message, or the one that is selected.
engine::Value groupSelection(Runtime &runtime, const DefaultCall &call);
engine::Value ungroupSelection(Runtime &runtime, const DefaultCall &call);
engine::Value undoLast(Runtime &runtime, const DefaultCall &call);

} // namespace app
