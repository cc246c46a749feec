// Painting: how the objects of a page get on the screen.
//
// An object is painted by the message `draw`. When it arrives, the context already has everything that the
// record tells: pen, brush, colours, and the pen operation (transparent objects let white through). So most
// classes only say where:
//
//     void draw(const data::Ellipse &ellipse, PaintRecord *paint) {
//         const platform::Rect box = BoundsToPixels(onPage(ellipse.bounds));
//         platform::Ellipse(paint->hdc(), box.left, box.top, box.right, box.bottom);
//     }
//
// Whoever wants another pen or brush selects it through the DCState, and brings back what the next object
// cannot know about (SavedDCState). Groups are never asked: their members are painted one by one.
#pragma once

#include "data/records.h"
#include "engine/call_record.h"
#include "engine/display/dc_state.h"
#include "engine/display/line_ends.h"
#include "platform/drawing.h"

#include <cstdint>
#include <vector>

namespace engine {

struct Instance;

struct PaintRecord {
    DCState &dcState;
    Instance *instance = nullptr; // whose view is painted; null: an object alone
    uint8_t level = 0;            // see level_damage.h
    bool printing = false;

    // Room that all objects use for their points in turn, so that none asks for memory.
    std::vector<platform::Point> points, line;

    platform::DeviceContext hdc() const { return dcState.hdc(); }
};

// Paints an object, whatever there is to say for or against it.
void DrawObject(CallRecord &call, PaintRecord &paint, data::PageObject &object);

// ---- For classes ----

// The system's colours for an object that wants them, else its own. Black and white where there are no
// others.
struct ObjectColors {
    ColorRef stroke, fill, frame;
};
ObjectColors colorsOf(const data::PageObject &object);
// Whether its book shows controls in the three-dimensional look, and not in the flat one. Two colours are not
// enough for that.
bool hasModernLook(const data::PageObject &object);

// A line end, and those of a whole line. Points are pixels.
void DrawArrowHead(PaintRecord &paint, LineEnd end, platform::Point from, platform::Point tip);
void drawLineEnds(PaintRecord &paint, data::PageObject &line, std::span<const platform::Point> path);

// A box with a shadow at its right and lower side. Answers the box without it.
platform::Rect DrawShadowedFrame(DCState &state, const platform::Rect &rect, bool systemShadow);

// A plain box, whatever pen and pen operation are selected, and the lines along the inside of one: first left
// and top, then right and bottom, which run over them at the corners.
void FillBox(DCState &state, const platform::Rect &box, ColorRef color,
             uint32_t operation = platform::PATCOPY);
void DrawEdges(DCState &state, const platform::Rect &box, ColorRef leftAndTop, ColorRef rightAndBottom);

// Shows something as disabled on a display that has no gray.
void LeaveOutPixels(DCState &state, const platform::Rect &box);

// The colour or pattern of a background, over a region of the context.
bool LayerFill(CallRecord &call, data::Background &background, platform::Region region,
               platform::DeviceContext context);

// The object alone on white, as large as its bounds. The caller deletes it. Status 13 or 72: it can't be
// made.
platform::Bitmap pictureOfObject(CallRecord &call, data::PageObject &object);

} // namespace engine
