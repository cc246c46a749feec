// Curve: a smooth line through every other of its points; the points between them pull it.
#include "engine/display/painting.h"
#include "engine/display/record_styles.h"
#include "engine/engine_start.h"
#include "engine/objects/object_points.h"
#include "engine/objects/page_object.h"
#include "engine/objects/shapes/curve_lines.h"
#include "engine/objects/shapes/shapes.h"
#include "platform/drawing.h"
#include "utilities/units.h"

namespace engine {
namespace {

// A broken curve goes on with its dashes from one straight piece to the next, which no pen can do. The gaps
// have the fill colour.
void drawBroken(PaintRecord &paint, const Style &style, std::span<const platform::Point> line) {
    struct Run {
        platform::Pen pen;
        int length;
    };
    const bool dashed = style.penIndex == lineStyle::dashed;
    const auto penOf = [](ColorRef color) { return LockPen(lineStyle::hairline, printedColor(color)); };
    // In black and white all pens of a colour are black.
    const platform::Pen gap = isMonochrome() ? displayMetrics().whitePen : penOf(style.fill);
    const Run runs[] = {{penOf(style.stroke), utilities::FMPXTTOCXT(dashed ? 320 : 50)},
                        {gap, utilities::FMPXTTOCXT(dashed ? 110 : 50)}};
    if (const SavedDCState saved(paint.dcState); saved) {
        const platform::DeviceContext hdc = paint.hdc();
        int run = 0, pixels = 0;
        platform::Point last = line[0];
        paint.dcState.SelectPen(runs[run].pen);
        platform::MoveTo(hdc, last.x, last.y);
        for (size_t i = 1; i < line.size(); ++i) {
            // Long dashes follow the curve, dots are too short to show it.
            if (dashed && pixels) platform::LineTo(hdc, line[i - 1].x, line[i - 1].y);
            platform::LineDDA(line[i - 1].x, line[i - 1].y, line[i].x, line[i].y, [&](int x, int y) {
                if (platform::Point{x, y} == last) return;
                last = {x, y};
                if (++pixels <= runs[run].length) return;
                platform::LineTo(hdc, x, y);
                run = !run;
                pixels = 0;
                paint.dcState.SelectPen(runs[run].pen);
            });
        }
        platform::LineTo(hdc, line.back().x, line.back().y); // what has not become a whole dash
    }
    for (const Run &one : runs) UnlockPen(one.pen);
}

void draw(data::PageObject &curve, PaintRecord *paint) {
    const Style style = RecordStyles(&curve).get();
    if (style.penIndex == lineStyle::none) return;
    VerticesToPage(curve, paint->points);
    PageToDevicePoints(paint->points);
    CurveToLines(paint->points, paint->line);
    if (paint->line.empty()) return;
    if (style.penIndex == lineStyle::dotted || style.penIndex == lineStyle::dashed)
        drawBroken(*paint, style, paint->line);
    else
        platform::Polyline(paint->hdc(), paint->line);
    drawLineEnds(*paint, curve, paint->points);
}

constexpr MessageAnswer messages[] = {answer<objectMessage::draw, draw>};

} // namespace

constinit const ClassProcedures curveClass{&lineShapeClass, messages, {}};

} // namespace engine
