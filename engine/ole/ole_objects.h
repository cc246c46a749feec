// The class of objects that other programs have made. They are drawn by the picture that was stored with
// them; whatever needs their program says that it isn't there.
#pragma once

#include "engine/classes/class_procedures.h"
#include "engine/ole/ole_data.h"

namespace engine {

struct Layer;

extern const ClassProcedures oleClass, oleProperties; // the second one is the base of the first

// Before it becomes another object.
bool RecordOleUndo(CallRecord &call, const data::OleObject &object);

// As large as its picture, which has the border around it.
void fitToPicture(data::OleObject &object);
// The same in the corner of the page, unless that would be larger than the window.
void placeNew(data::OleObject &object);

// From the clipboard, as a link to its document or with all its data. It has no place on the page yet. Null
// with a status.
data::OleObject *oleFromClipboard(CallRecord &call, Layer &layer, bool isLink);

} // namespace engine
