// Curves as they are drawn and hit: as lines of short straight pieces.
#pragma once

#include "engine/books/page_geometry.h"

#include <span>
#include <vector>

namespace engine {

// Through the points with even numbers, to which the others pull the curve. Too few points give no pieces.
void CurveToLines(std::span<const PagePoint> vertices, std::vector<PagePoint> &line);

} // namespace engine
