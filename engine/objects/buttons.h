// The class of buttons: a caption in a border of ten kinds, four of which can be checked.
//
// Readers press buttons, but the program follows the mouse and sends the messages: it shows a button pressed
// with property `pressed`, and has it told by message `click`.
#pragma once

#include "engine/classes/class_procedures.h"
#include "engine/display/painting.h"
#include "engine/objects/button_layout.h"

namespace engine {

extern const ClassProcedures buttonClass;

void drawButton(data::Button &button, PaintRecord *paint); // button_drawing.cpp

} // namespace engine
