// New objects on pages, drawn at once by scripts, or step by step by hand. They come to lie in front of the
// others, are selected, and can be undone.
#pragma once

#include "engine/books/page_geometry.h"
#include "engine/call_record.h"
#include "engine/objects/drawing_style.h"
#include "platform/messages.h"

#include <cstdint>
#include <span>

namespace engine {

// Makes an object on the page that the client shows (a RecordField on its background), from the points that a
// hand would have drawn, and answers a counted reference to it.
//
//   boxes                  two corners
//   Line                   its ends, from the first to the last
//   Arc, Pie               where the hand began, where it went first, and where it ended
//   Polygon                its centre and a corner, or all corners
//   all others             their vertices
//
// Status 1: objects of the class can't be drawn; 19: the client shows nothing; 56: more than 512 points; 111:
// the object would have no size.
Value CDBNEWOBJECT(CallRecord &call, Client client, uint16_t classId, std::span<const PagePoint> points,
                   const DrawingStyle &style);

// Colours, lines and filling, as far as its class has them.
void giveStyle(data::PageObject &object, const DrawingStyle &style);

struct DrawingStart {
    uint16_t classId = 0;
    PagePoint at;
    DrawingStyle style;
};
// One step of drawing by hand; one object is drawn at a time.
//
//   command drawStart       a: the address of a DrawingStart
//   message dragStart       the first move, for lines, arcs and all that have vertices. a: how far, b: 0
//           dragStep        all other moves. a: how far from the last point, b: the answer of the last move
//           appendVertex    the next points go on from here. Status 56: there are too many
//   command drawEnd         a: whether the object is kept
//
// The object has gone when a step fails with another status than 56. Status 19: something else is being
// drawn, or nothing; 111 at the end: the object has no size.
int64_t CDBSENDCREATE(CallRecord &call, Client client, uint16_t step, platform::MessageValue a = {},
                      platform::MessageValue b = {});

} // namespace engine
