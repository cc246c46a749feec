// The classes of the simple shapes.
#pragma once

#include "engine/classes/class_procedures.h"

namespace engine {

extern const ClassProcedures rectangleClass, ellipseClass, roundedRectangleClass; // boxes.cpp
extern const ClassProcedures lineClass, angledLineClass;                          // lines.cpp
extern const ClassProcedures polygonClass;                                        // polygons.cpp: both kinds
extern const ClassProcedures arcClass;                                            // arcs.cpp: Arc and Pie
extern const ClassProcedures curveClass;                                          // curves.cpp

} // namespace engine
