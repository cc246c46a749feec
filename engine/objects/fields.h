// The classes of fields: texts in a border, to be read, typed into, or to choose lines from.
//
// What happens to the text itself is told in engine/text; the classes give it its place among the objects of
// pages. A RecordField lies on a background and has other words on each page; while the background alone is
// shown it has none.
#pragma once

#include "engine/classes/class_procedures.h"
#include "engine/display/painting.h"

namespace engine {

using FieldRequest = Request<data::Field>;

extern const ClassProcedures fieldClass, recordFieldClass;

// Whether it reacts to clicks as a button does. Lists always do.
bool isActivated(const data::Field &field);

// The parts of fieldClass in the other files.
extern const ClassProcedures fieldProperties;           // field_properties.cpp
void drawField(FieldRequest field, PaintRecord *paint); // field_drawing.cpp

} // namespace engine
