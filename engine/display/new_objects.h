// New objects on pages, as scripts draw them: a class, and the points that a hand would have drawn.
#pragma once

#include "engine/call_record.h"
#include "engine/core/page_geometry.h"
#include "engine/display/line_ends.h"
#include "engine/display/pens_and_brushes.h"

#include <cstdint>
#include <span>

namespace engine {

// How the next object looks; a class takes what it has.
struct DrawingStyle {
    uint8_t lineStyle = lineStyle::hairline;
    uint8_t pattern = fillPattern::solidFill;
    ColorRef stroke = 0x000000, fill = 0xFFFFFF;
    LineEnds lineEnds{};
};

// Makes an object on the page that the client shows (a RecordField on its background), in front of the
// others, and answers a counted reference to it.
//
//   boxes                  two corners
//   Line                   its ends, from the first to the last
//   Arc, Pie               where the hand began, where it went first, and where it ended
//   all others             their vertices
//
// Status 1: objects of the class can't be drawn; 19: the client shows nothing; 56: more than 512 points; 111:
// the object would have no size.
Value CDBNEWOBJECT(CallRecord &call, Client client, uint16_t classId, std::span<const PagePoint> points,
                   const DrawingStyle &style);

} // namespace engine
