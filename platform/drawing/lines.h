// Drawing lines with the selected pen.
#pragma once

#include "platform/drawing/painter.h"
#include "platform/drawing/shapes.h"

#include <span>

namespace platform {

// Where the pixels of a pen can lie that moves within these points or this box.
Rect reachOf(std::span<const Point> points, const Stroke &stroke);
Rect reachOf(const Rect &box, const Stroke &stroke);

// The path of a line through all points, with the last pixel, as far as a pen of this width shows there.
Boxes pathOf(std::span<const Point> points, const Stroke &stroke, const Rect &visible);

// A line through all points without its last pixel; a wide one is whole. `dashPixels` counts on in a broken
// line.
void strokeLine(Painter &painter, const Stroke &stroke, std::span<const Point> points, unsigned &dashPixels);
// Broken lines and arcs follow an outline pixel by pixel, seen or not. Of larger boxes they do not.
constexpr bool tooLargeToWalk(const Rect &box) {
    return box.width() > 1 << 16 || box.height() > 1 << 16;
}
// Draws a broken line whose path is given pixel by pixel. The whole of it shows when the object goes.
class BrokenLine {
public:
    BrokenLine(Painter &painter, const Stroke &stroke);
    ~BrokenLine();
    BrokenLine(const BrokenLine &) = delete;
    BrokenLine &operator=(const BrokenLine &) = delete;

    void add(Point pixel, unsigned position);

private:
    void fillRun();

    Painter &painter_;
    const Stroke &stroke_;
    const unsigned period_;
    Rect run_; // neighbours in a row that are still to be filled
    bool runIsGap_ = false;
    std::vector<Rect> lines_, gaps_; // of a wide one
};

} // namespace platform
