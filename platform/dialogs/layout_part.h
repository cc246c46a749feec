// Boxes that lay themselves out: controls, and rows, columns and frames of boxes. All sizes are dialog units.
#pragma once

#include "platform/geometry.h"

#include <string>
#include <vector>

namespace platform {

struct LayoutPart {
    enum Kind { control, across, down, frame } kind = control;
    int index = -1;    // of a control, and of the group box around a frame
    Size least;        // of a control
    bool wide = false; // takes more width when there is some
    bool high = false; // more height
    int gap = 4;       // between the parts
    bool even = false; // across: all parts are equally wide
    std::vector<LayoutPart> parts;

    Size size() const;
    // Gives every control its place: places[index].
    void place(const Rect &box, std::vector<Rect> &places) const;

private:
    bool grows(bool sideways) const;
    void share(const Rect &box, std::vector<Rect> &places) const;
};

} // namespace platform
