// The look and the tracking of scroll bars, those of windows and those that are controls.
#pragma once

#include "platform/frames/look.h"
#include "platform/window_record.h"

#include <optional>

namespace platform {

enum class ScrollPart { none, lineBack, pageBack, thumb, pageForward, lineForward };

// Where the parts of a bar lie. `box` holds its outline; neighbours may share the lines.
class ScrollShape {
public:
    ScrollShape(const Rect &box, bool vertical, const ScrollBar &values, bool enabled);

    ScrollPart at(Point point) const;
    // Empty when the bar has no such part.
    Rect part(ScrollPart part) const;
    // The position that the thumb shows when it has been dragged by so many pixels, and the way back.
    int positionAfter(int pixels) const;
    void showAt(int position) { values_.position = position; }

    bool vertical() const { return vertical_; }
    bool works() const { return enabled_ && values_.greatest > values_.least; }
    void draw(DeviceContext context, ScrollPart pressed) const;

private:
    int travel() const; // pixels that the thumb can move
    int thumbStart() const;
    Rect span(int from, int to) const;

    Rect box_;
    bool vertical_, enabled_;
    ScrollBar values_;
    int arrow_, thumb_; // lengths, with one outline
};

// Draws the bar as it is now, also while it is tracked.
void paintScrollBar(DeviceContext context, Window window, int bar, const Rect &box);
// Follows the mouse from a press at a point of the screen until it is released. `corner` is where the box's
// coordinates begin on the screen.
void trackScrollBar(Window window, int bar, const Rect &box, Point corner, Point press);
// Tells the window, or the parent of a control, what the user does.
void sendScroll(Window window, int bar, int code, int position = 0);

} // namespace platform
